// Prints statistics of a volume of unsigned 16-bit voxels, and shows its histogram on the terminal,
// in a text file and as a plot.
#include <sys/ioctl.h>
#include <unistd.h>

#include <algorithm>
#include <csignal>
#include <cstring>
#include <numeric>
#include <string>
#include <vector>

#include "lib/program/option_lines.h"
#include "lib/volume/grey_landmarks.h"
#include "lib/volume/volume_files.h"
#include "lib/volume/voxel_value.h"
#include "volume-tools/stretch.h"

constexpr char histogramFile[] = "hist.dat";

using Voxels = Volume<unsigned short>;

// Filled by the options in main and then passed on unchanged. With z = 0 the number of slices is
// not given, and readVolume leaves it to ReadImg. There is a single mode, so if several mode
// options are given, the last one processed decides.
struct Settings {
  int x = 256, y = 256, z = 0;
  Fvector3d spacing = {0.9375, 0.9375, 1.5};
  enum Mode { nothing, count, sum, histogram, labels } mode = nothing;
  float percentage = 100;
  int threshold = 0;
  std::vector<int> labelList;
  std::string byteOutput;
  bool verbose = false, batch = false;
};

// If the number of slices is given, the volume is read from the end of the file, and everything
// before it is skipped as a header.
Voxels readVolume(const std::string &path, const Settings &s) {
  if (s.z == 0) return ReadImg<unsigned short>(path, s.x, s.y);
  InputFile file(path);
  // The factor 2LL is the size of a voxel and makes the whole product 64 bits wide.
  const long long bytes = 2LL * s.x * s.y * s.z;
  if (file.length() < bytes)
    fail("%s: the file is shorter than %d x %d x %d voxels", path.c_str(), s.x, s.y, s.z);
  // The offset is whatever the voxels do not fill. For 256 x 256 x 10 voxels, 1310720 bytes are
  // needed, so a file of 1311072 bytes has its first 352 skipped.
  return ReadImg<unsigned short>(path, s.x, s.y, s.z, file.length() - bytes);
}

// Reads comma-separated labels.
void readLabels(const char *value, Settings &s) {
  // A repeated option replaces the earlier list.
  s.labelList.clear();
  // Each search starts at the current label and stops at the comma behind it, which the next pass
  // steps over. For "3,7" the passes read 3 and 7; then strchr returns null and the loop ends.
  for (const char *next = value; next; next = strchr(next, ',')) {
    if (*next == ',') next++;
    int label;
    if (readNumbers(next, &label) != 1) failForOption('l', value);
    s.labelList.push_back(label);
    if (s.verbose) printf("labels you want to pick is %d\n", label);
  }
}

// Counts the voxels of each value above the threshold.
GreyCounts countValues(const Voxels &volume, int threshold) {
  // One counter for each possible 16-bit value, so any voxel is a valid index.
  GreyCounts counts(65536);
  for (unsigned short voxel : volume) counts[voxel] += voxel > threshold;
  return counts;
}

void printLabelVolumes(const GreyCounts &counts, const Settings &s) {
  // The default spacing gives 1.318 mm^3 per voxel, so a label with 100 voxels prints 131.8.
  const double voxel = double(s.spacing.x) * s.spacing.y * s.spacing.z;
  for (int label : s.labelList) {
    // Labels outside 1 to 65535 print 0 instead of indexing beyond the counters, so the output
    // keeps one number per label, in the order of the list.
    const long voxels = label > 0 && label < 65536 ? counts[label] : 0;
    printf("%1.1f ", voxel * voxels);
  }
  puts("");
}

// Returns the smallest value that at least `percentage` per cent of the counted voxels do not
// exceed, or 0 if there is none.
int findPercentile(const GreyCounts &counts, long long total, float percentage) {
  // Value 0 is left out of the search. If 50, 30 and 20 voxels have the values 1, 2 and 3, 80 per
  // cent gives 2. If nothing was counted, the condition holds at once and the result is 1; a
  // percentage above 100 of a non-empty count gives 0.
  long long sum = 0;
  for (size_t p = 1; p < counts.size(); p++) {
    sum += counts[p];
    if (sum >= total * double(percentage) / 100) return p;
  }
  return 0;
}

void printBars(const GreyCounts &counts, int percentile, long largest) {
  // The structure starts zeroed, so if the output is not a terminal and ioctl fails, the width
  // falls back to 80.
  winsize window = {};
  ioctl(STDOUT_FILENO, TIOCGWINSZ, &window);
  const int width = window.ws_col ? window.ws_col : 80;
  // Fifteen columns are left for the value and the count. With 80 columns and a largest count of
  // 6500, each dot stands for 100 voxels.
  const long step = std::max(1L, largest / std::max(1, width - 15));
  printf("for the below histogram, each point represents %ld points\n", step);
  for (int p = 1; p < percentile; p++) {
    // Values that would get a single dot are left out. Longer bars are rounded up: at 100 per dot,
    // 250 voxels get 3 dots.
    if (counts[p] <= step) continue;
    const std::string bar((counts[p] + step - 1) / step, '.');
    printf("%5d\33[33m%s\33[0m%ld\n", p, bar.c_str(), counts[p]);
  }
}

void writeHistogram(const GreyCounts &counts, int percentile, long largest) {
  announceOpenFailure(histogramFile, "a", "ERROR open file hist.dat\n");
  OutputFile file(histogramFile);
  // The curve starts at the origin, and the file has a point to plot even if no value passes the
  // filter below.
  file.print("0 0\n");
  // The percentile itself is excluded. The division is between integers: below a highest count of
  // 100 the limit is 0, and every value that occurs is written.
  for (int p = 1; p < percentile; p++)
    if (counts[p] > largest / 100) file.print("%d %ld\n", p, counts[p]);
}

// Plots the histogram file until the user presses Enter, then deletes it.
void plot() {
  // If gnuplot ends early, writing to it must not kill this program. Its exit status is checked
  // below.
  signal(SIGPIPE, SIG_IGN);
  // popen starts a shell and would succeed even if the plotter did not exist, so the file is
  // checked first.
  FILE *plotter = access(GNUPLOT, X_OK) == 0 ? popen("'" GNUPLOT "' >dump1", "w") : nullptr;
  if (!plotter) fail("%s cannot be started; the histogram is in %s", GNUPLOT, histogramFile);
  for (const char *command : {"set terminal x11;set title 'histgrams of the input image volume'\n",
                              "set xlabel 'Intensity';set ylabel 'Points'\n", "set autoscale y\n",
                              "plot 'hist.dat' with impulses,'hist.dat' with lines"}) {
    fprintf(plotter, "%s\n", command);
    // Without flushing, the commands could stay in the buffer of the pipe, and no plot would
    // appear while the program waits for the key.
    fflush(plotter);
  }
  printf("press any key to quit.....");
  fflush(stdout);
  getchar();
  // pclose ends the input of the plotter and waits for it to exit. The histogram file is deleted
  // only after this check, because the error message refers to it.
  if (pclose(plotter) != 0) fail("%s failed; the histogram is in %s", GNUPLOT, histogramFile);
  unlink(histogramFile);
}

// The percentile is needed first, as it sets the white level of the byte volume and the end of
// both histograms. The histogram file must be written before plot reads it. In batch mode plot is
// not called, so the file remains.
void showHistogram(const Voxels &volume, const Settings &s) {
  const GreyCounts counts = countValues(volume, s.threshold);
  const long long total = std::accumulate(counts.begin(), counts.end(), 0LL);
  const int percentile = findPercentile(counts, total, s.percentage);
  // Value 0 is skipped, so that the background cannot set the scale of the bars.
  const long largest = *std::max_element(counts.begin() + 1, counts.end());
  if (s.verbose) {
    printf("byteNumber=2,histLen=65536\nsigned short input points below zero is 0\n");
    printf("the value at %f%% of the hist is %d\n", s.percentage, percentile);
  }
  if (!s.byteOutput.empty()) {
    // With 1000 at the percentile, white is 1200 and voxel 600 becomes 127. A voxel equal to the
    // threshold is not counted in the histogram but is still converted here.
    const double white = 1.2 * percentile;
    WriteImg(s.byteOutput, stretchToBytes(volume, [&](unsigned short voxel) {
               return voxel < s.threshold ? 0 : limitToVoxel<unsigned char>(255 * voxel / white);
             }));
  }
  if (!s.batch) printBars(counts, percentile, largest);
  writeHistogram(counts, percentile, largest);
  if (!s.batch) plot();
}

int main(int argc, char **argv) {
  Settings s;
  // Makes an action that selects a mode. The mode is captured by value because the parameter no
  // longer exists when the action runs.
  auto mode = [&](Settings::Mode mode) { return [&s, mode] { s.mode = mode; }; };
  readOptionLines(
      argc, argv, 1, "<input, unsigned 16-bit>\n\tGive one of the options -S, -s, -l and -h.",
      {{'x', "number of rows in each slice", &s.x},
       {'y', "number of columns in each slice", &s.y},
       {Option('z', &s.z, 1),
        "number of slices, read from the end of the file; anything before them is skipped as a "
        "header",
        {"<int>", ""}},
       {'S', "print the number of voxels that are not 0", mode(Settings::count)},
       {'s', "print the sum of the voxels", mode(Settings::sum)},
       {Option('l',
               [&](const char *value) {
                 s.mode = Settings::labels;
                 readLabels(value, s);
               }),
        "print the volumes of these labels, in mm^3",
        {"<int,int,...>", ""}},
       {followedBy({'V', &s.spacing.x, &s.spacing.y, &s.spacing.z},
                   [&] {
                     if (s.verbose)
                       printf("resolution (%f,%f,%f)\n", s.spacing.z, s.spacing.y, s.spacing.x);
                   }),
        "size of the voxels for -l, in mm", textOf(&s.spacing.x, &s.spacing.y, &s.spacing.z)},
       {followedBy(partialOption('h', &s.percentage, &s.threshold), mode(Settings::histogram)),
        "show the histogram of the values below a percentile: the percentile, then a threshold "
        "that voxels must exceed to be counted; the plot needs the package gnuplot-x11",
        {"<float,int>", ""}},
       {Option('o',
               [&](const char *value) {
                 s.byteOutput = value;
                 printf("output file is in byte mode with name %s\n", value);
               }),
        "with -h: also write the volume as bytes; 1.2 times the value at the percentile becomes "
        "255, and voxels below the threshold 0",
        {"<string>", ""}},
       {'b',
        "with -h: only write the histogram to hist.dat, without showing it; values with at most 1% "
        "of the highest count are left out",
        &s.batch},
       {'v',
        "explain the printed numbers, and with -h print the value at the percentile; must come "
        "before -l and -V",
        &s.verbose}},
      UnknownOption::showsUsage);
  // Checked only after all options have been read, since -o may come before -h.
  if (!s.byteOutput.empty() && s.mode != Settings::histogram)
    warn("option -o: is ignored without -h");

  const Voxels volume = readVolume(argv[1], s);
  if (s.mode == Settings::count)
    printf("%td\n", volume.end() - volume.begin() - std::count(volume.begin(), volume.end(), 0));
  // The start value 0LL makes the sum 64 bits wide; an int could overflow on a large volume.
  if (s.mode == Settings::sum)
    printf(s.verbose ? "sum of nonZero Vols intensity is %lld\n" : "%lld\n",
           std::accumulate(volume.begin(), volume.end(), 0LL));
  if (s.mode == Settings::labels) printLabelVolumes(countValues(volume, 0), s);
  if (s.mode == Settings::histogram) showHistogram(volume, s);
}
