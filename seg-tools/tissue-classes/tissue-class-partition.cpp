// Classifies the voxels of one or two echoes of a volume into tissues. The first stage uses the
// same class means everywhere, the second one lets them vary over the volume.
#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <filesystem>

#include "lib/program/arguments.h"
#include "lib/program/command_line.h"
#include "lib/program/result_log.h"
#include "lib/program/waiting_threads.h"
#include "lib/volume/volume_files.h"
#include "seg-tools/tissue-classes/adaptive_kmean.h"
#include "seg-tools/tissue-classes/option_scanner.h"

namespace {

const char *const usage[] = {"                                                 ",
                             "Usage: tissue-class-partition [options] input_file",
                             "       -e #  : Number of echoes (default=1)",
                             "       -r #  : Number of regions (default=5)",
                             "       -t #  : Image type (default=1 (byte))",
                             "       -s #  : Standard deviation of single echo (default=6)",
                             "       -S ## : Standard deviation of dual echoes (default=6,6)",
                             "       -d ## : Rows and columns (default=256,256)",
                             "       -z ## : First and last slice (default=AUTO)",
                             "       -Z #  : Total number of slices (default=124)",
                             "       -v ## : Voxel dimensions (default=0.9375,1.5)",
                             "                                  "};

// These hints are also printed when the mistake is made.
const char *const separatorHint = "Separate two numbers with a space, not a comma: -d 256 256",
                  *const echoHint = "With -e 2, give the file of the second echo after the first";

[[noreturn]] void showUsage() {
  printForHelp(
      "The background must be 0. Writes the tissues to Adpml_NAME (for data/a: Adpml_data/a), and "
      "their mean intensities to Adpmean.img. ml_NAME and Mean.img are overwritten, too. With 3 "
      "regions, and also with 5, the result has three labels, 83, 166 and 249, which are not "
      "sorted by intensity. If fluid is very dark, or there is none around the brain, tissues can "
      "be wrong: see guide/tissues.md");
  printForHelp(
      "Slices are counted from 1. Image types are 1 (bytes), 2 (unsigned 16-bit), -2 (signed "
      "16-bit), 4 (32-bit integers) and -4 (floats). Voxel dimensions are the width and the slice "
      "spacing, in mm");
  printForHelp(separatorHint);
  printForHelp(echoHint);
  for (const char *line : usage) fprintf(stderr, "%s\n", line);
  exit(255);
}

// N is the number of rows and M the number of columns. First and Last count slices from 1, and
// First = 0 means that findSliceRange has yet to find the range. Total is the number of slices
// read from each echo and written to each result, whatever the range.
struct Settings {
  int echo_12 = 1, NoRegion = 5, type = byteType, N = 256, M = 256, First = 0, Last = 124,
      Total = 124;
  float sigmas[2] = {6, 6};
  VoxelSize voxel;
  std::string names[2];  // file names of the echoes

  // Last is not checked while First is 0, since findSliceRange replaces both. The limit of 250
  // regions keeps the label scale 250 / NoRegion at 1 or more, and lets each label fit into a
  // byte.
  bool arePossible() const {
    const bool hasRange = First == 0 || (First >= 1 && First <= Last && Last <= Total);
    return (echo_12 == 1 || echo_12 == 2) && NoRegion >= 1 && NoRegion <= 250 &&
           isImageType(type) && N > 0 && M > 0 && Total > 0 && hasRange && sigmas[0] > 0 &&
           (echo_12 == 1 || sigmas[1] > 0) && voxel.inPlane > 0 && voxel.thickness > 0;
  }
};

// Reads the options with getopts, then takes the file names from the words after them. An option
// with two numbers gets the first through optsarg and the second through nextWord, which moves
// optsind on so that getopts resumes behind it.
Settings readOptions(int argc, char **argv) {
  Settings settings;
  const auto nextWord = [&]() -> const char * {
    if (optsind >= argc) {
      warn("a file name is missing; options must come before the file names");
      showUsage();
    }
    return argv[optsind++];
  };
  bool hasError = false, hasTotal = false;
  const auto read = [&](const std::string &value, auto &number) {
    if (value.find(',') != value.npos) warn("%s", separatorHint);
    if (readNumbers(value.c_str(), &number) != 1) hasError = true;
  };
  for (int option; (option = getopts(argc, argv, "e:r:t:s:S:d:z:Z:v:")) != -1;) switch (option) {
      case 'e':
        read(optsarg, settings.echo_12);
        break;
      case 'r':
        read(optsarg, settings.NoRegion);
        break;
      case 't':
        read(optsarg, settings.type);
        break;
      case 's':
        read(optsarg, settings.sigmas[0]);
        break;
      case 'S':
        read(optsarg, settings.sigmas[0]);
        read(nextWord(), settings.sigmas[1]);
        break;
      case 'd':
        read(optsarg, settings.N);
        read(nextWord(), settings.M);
        break;
      case 'z':
        read(optsarg, settings.First);
        read(nextWord(), settings.Last);
        break;
      case 'Z':
        read(optsarg, settings.Total);
        hasTotal = true;
        break;
      case 'v':
        read(optsarg, settings.voxel.inPlane);
        read(nextWord(), settings.voxel.thickness);
        break;
      default:
        hasError = true;
    }
  // -z 1 150 without -Z raises Total from 124 to 150, so the range passes the check below. An
  // explicit -Z is kept, and a Last beyond it is then refused.
  if (!hasTotal && settings.First > 0) settings.Total = std::max(settings.Total, settings.Last);
  if (hasError || !settings.arePossible()) {
    printf("Error: unknown option or parameter out of range.\n");
    showUsage();
  }
  if (optsind == argc - 1 && settings.echo_12 == 2) warn("%s", echoHint);
  for (int e = 0; e < settings.echo_12; e++) settings.names[e] = nextWord();
  warnAboutSurplus(argc, argv, optsind);
  return settings;
}

// Reads the first Total slices of one echo as floats. The name is passed by reference because
// open_file may replace it, and the result names are later built from the new one. First stays 1
// here; main sets it when the range is known.
Echo readEcho(std::string &name, const Settings &settings, float sigma) {
  open_file(name, "r");
  InputFile file(name);
  const int voxelBytes = std::abs(settings.type);
  const int slices = sliceCount(file, settings.N, settings.M, voxelBytes);
  if (slices == 0) failWithoutSlice(file, settings.N, settings.M);
  if (slices > settings.Total)
    warn("%s: only the first %d of %d slices are read; use -Z %d to read them all", name.c_str(),
         settings.Total, slices, slices);
  // Computed as long long, since the product can exceed an int: 1024 x 1024 x 512 voxels of 4
  // bytes are 2147483648 bytes.
  const long long wanted = (long long)settings.N * settings.M * settings.Total * voxelBytes;
  if (file.length() < wanted) warnAboutShortFile(file, file.length(), wanted);
  // The weight is 1 / (2 * sigma * sigma), so a sigma of 6 gives about 0.0139, and an echo with a
  // larger sigma counts less in dataEnergy.
  Echo echo = {alloc_3Dimg(settings.N, settings.M, settings.Total), 1, 0.5f / (sigma * sigma)};
  for (int k = 0; k < settings.Total; k++)
    read_matrix(file, echo.volume[k], settings.N, settings.M, settings.type);
  if (settings.type == byteType) {
    auto bytes = Volume<unsigned char>::like(echo.volume);
    std::copy(echo.volume.begin(), echo.volume.end(), bytes.begin());
    warnIfVoxelsAreWider(name, bytes);
  }
  return echo;
}

// All input is read before any file is written, since an input file may have the same name as a
// result.
Echoes readEchoes(Settings &settings) {
  // With automatic slices, an unreadable first echo ends the program here. Otherwise readEcho gets
  // to open_file, which asks for another name.
  if (settings.First == 0 && !canOpen(settings.names[0])) {
    printf("I/O Error: could not read file '%s'.\n", settings.names[0].c_str());
    myopen(settings.names[0], "r");  // reports the reason and ends the program
  }
  Echoes echoes;
  for (int e = 0; e < settings.echo_12; e++)
    echoes.push_back(readEcho(settings.names[e], settings, settings.sigmas[e]));
  return echoes;
}

// Returns 1 for voxels that are not 0 in the first echo and finite in all echoes.
Labels findForeground(const Echoes &echoes) {
  const auto &first = echoes[0].volume;
  Labels foreground = alloc_3Dchar(first.rows(), first.columns(), first.slices());
  for (size_t i = 0; i < first.size(); i++) {
    // NaN differs from 0 and would pass this test, so the loop below clears it, along with
    // infinities. One such value in either echo removes the voxel from the classification.
    foreground.data()[i] = first.data()[i] != 0;
    for (const Echo &echo : echoes)
      if (!std::isfinite(echo.volume.data()[i])) foreground.data()[i] = 0;
  }
  return foreground;
}

[[noreturn]] void endWithoutContent(const Settings &settings) {
  err_msg(settings.echo_12 == 1 ? "Kmean2D_1echo: zero image." : "Kmean3D_2echo: zero image.");
}

// Sets First and Last to the outermost slices with foreground. Empty slices between them stay in
// the range. If content starts at k = 10 and ends at k = 89, First and Last become 11 and 90.
void findSliceRange(Settings &settings, const Labels &foreground) {
  settings.First = settings.Last = 0;
  for (int k = 0; k < foreground.slices(); k++) {
    const unsigned char *slice = foreground[k][0];
    if (!std::count(slice, slice + settings.N * settings.M, 1)) continue;
    if (settings.First == 0) settings.First = k + 1;
    settings.Last = k + 1;
  }
  if (settings.First == 0) endWithoutContent(settings);
  printf("First slice found: %d   Last slice: %d\n", settings.First, settings.Last);
}

// Returns the file name of a result: ml_data/a for the scan data/a. Replaces the slash before "..",
// because ml_scripts/../data/a, for example, would be the scan data/a itself.
std::string resultName(const std::string &prefix, std::string scan) {
  // Each pass removes one slash, so the loop ends. scripts/../data/a becomes scripts_../data/a,
  // and with the prefix ml_scripts_../data/a. A leading ../ is not matched, but the prefix already
  // turns it into a plain folder name such as ml_..
  for (size_t at; (at = scan.find("/../")) != scan.npos;) scan[at] = '_';
  return prefix + scan;
}

// Writes a volume of labels and a volume of class means. The constructor checks that both files can
// be written, and asks for other names if not. So the user is asked before the long computation,
// not after it.
class Results {
 public:
  Results(const Settings &settings, std::string labelName, std::string meanName)
      : settings_(settings), labelName_(std::move(labelName)), meanName_(std::move(meanName)) {
    std::error_code none;  // ignored: if there is no folder, open_file asks for another name
    std::filesystem::create_directories(std::filesystem::path(labelName_).parent_path(), none);
    // Opening for appending creates a missing file but leaves the contents of an existing one
    // until write replaces them.
    open_file(labelName_, "a");
    open_file(meanName_, "a");
  }

  // Outside the classified slices, labels are 0 and means are copied from the echo. meanAt(slice,
  // row, column) is only called for labelled voxels.
  template <class MeanAt>
  void write(const Echo &echo, const Labels &labels, int scale, MeanAt meanAt) const {
    const int rows = settings_.N, columns = settings_.M;
    // Needed after the last classified slice, when labelSlice still holds the labels of that
    // slice.
    const auto empty = alloc_img(rows, columns);
    auto labelSlice = alloc_img(rows, columns), meanSlice = alloc_img(rows, columns);
    OutputFile labelFile(labelName_), meanFile(meanName_);
    for (int k = 0; k < settings_.Total; k++) {
      // Converts k, which counts from 0 in the whole volume, to an index into labels. With First =
      // 11, k = 10 gives 0, and k = 9 gives -1, which is outside.
      const int slice = k + 1 - settings_.First;
      const bool isClassified = slice >= 0 && slice < labels.slices();
      for (int i = 0; isClassified && i < rows; i++)
        for (int j = 0; j < columns; j++) {
          const int label = labels[slice][i][j];
          labelSlice[0][i][j] = label * scale;
          meanSlice[0][i][j] = label ? meanAt(slice, i, j) : 0;
        }
      write_matrix(labelFile, isClassified ? labelSlice[0] : empty[0], rows, columns, byteType);
      write_matrix(meanFile, isClassified ? meanSlice[0] : echo.volume[k], rows, columns,
                   settings_.type);
    }
    labelFile.close();
    meanFile.close();
  }

 private:
  const Settings &settings_;
  std::string labelName_, meanName_;
};

// Returns the number of voxels of each class, with class 1 at index 0; the background count is
// dropped. No label may exceed classes, or the increment would write past the end.
std::vector<int> countLabels(const Labels &labels, int classes) {
  std::vector<int> counts(classes + 1);
  for (unsigned char label : labels) counts[label]++;
  return {counts.begin() + 1, counts.end()};
}

// Runs the first stage and writes its results.
void Kmean(const Settings &settings, const Echoes &echoes, Labels &labels) {
  KmeanSettings kmean;
  kmean.NoRegion = settings.NoRegion;
  // Other slices count as neighbours if they are less than 1.2 voxel widths apart: 1 / 0.9375 is
  // about 1.07 and qualifies, 1.5 / 0.9375 = 1.6 does not.
  kmean.throughPlane = settings.voxel.thickness / settings.voxel.inPlane < 1.2;
  printf("NoRegion=%d, N=%d, M=%d, Total=%d\n", settings.NoRegion, settings.N, settings.M,
         settings.Total);
  printf("First=%d, Last=%d, Voxel=%fx%f\n", settings.First, settings.Last, settings.voxel.inPlane,
         settings.voxel.thickness);
  printf("echo_12=%d,Perturb=%f,Epsilon=%f,GibbsPotential=%f\n", settings.echo_12, kmean.Perturb,
         kmean.Epsilon, kmean.GibbsPotential);
  printf("Weight_1=%f, Weight_2=%f\n", echoes[0].weight,
         0.5f / (settings.sigmas[1] * settings.sigmas[1]));
  if (kmean.GibbsPotential != 0)
    puts(kmean.throughPlane ? "True 3D Gibbs potential used." : "Weak 3D Gibbs potential applied.");

  const Results results(settings, resultName("ml_", settings.names[0]), "Mean.img");
  const std::vector<float> means = Kmean3D(echoes, labels, kmean);
  for (int c = 0; c < settings.NoRegion; c++) printf("Mean[%d] = %f \n", c + 1, means[c]);
  // Five regions give a scale of 50, so the classes are written as 50, 100, 150, 200 and 250.
  results.write(echoes[0], labels, 250 / settings.NoRegion,
                [&](int k, int i, int j) { return means[labels[k][i][j] - 1]; });
  const std::vector<int> counts = countLabels(labels, settings.NoRegion);
  for (int c = 0; c < settings.NoRegion; c++)
    printf("Voxel No. of Tissue Type %d = %d \n", c + 1, counts[c]);
  puts("print ok\nwrite ok\nfile close ok\nfree 1 ok\nfree 2 ok");
}

void logCounts(const std::string &name, const std::vector<int> &counts) {
  std::string entry;
  for (size_t k = 0; k < counts.size(); k++) {
    printf("k = %zu\nVoxel No. of Tissue Type %zu = %d\n", k, k + 1, counts[k]);
    entry += name + ": Voxel No. of tissue type " + std::to_string(k + 1) + "  = " +
             std::to_string(counts[k]) + "\n";
  }
  appendResult("Vol_Measure.dat", SetOff::never, entry);
}

}  // namespace

int main(int argc, char **argv) {
  letWaitingThreadsSleep(argv);
  // Unbuffered, so that in a `while read` loop the program only uses up the lines that it reads as
  // answers, not the rest of the loop's list.
  setvbuf(stdin, nullptr, _IONBF, 0);
  if (argc < 2) showUsage();
  Settings settings = readOptions(argc, argv);
  Echoes echoes = readEchoes(settings);
  const Labels foreground = findForeground(echoes);
  if (settings.First == 0) findSliceRange(settings, foreground);

  const int slices = settings.Last - settings.First + 1;
  Labels labels = alloc_3Dchar(settings.N, settings.M, slices);
  // The slices of a volume are contiguous, so one copy starting at slice First fills the whole
  // range. Index 0 in labels is therefore slice First of the scan.
  std::copy_n(foreground[settings.First - 1][0], labels.size(), labels.begin());
  const int count = std::count(labels.begin(), labels.end(), 1);
  // A range given with -z can hold only background, which findSliceRange has not ruled out.
  if (count == 0) endWithoutContent(settings);
  // From here on, echo[0] is slice First, which lines up the echoes with labels. This must come
  // before Kmean and the grids, which get both.
  for (Echo &echo : echoes) echo.First = settings.First;

  Kmean(settings, echoes, labels);
  puts("Kmean out");

  const std::string labelName = resultName("Adpml_", settings.names[0]);
  puts(labelName.c_str());
  const Results results(settings, labelName, "Adpmean.img");
  printf("Total numbers of non-background pixel = %d (%e)\ntest 4\n", count,
         count * settings.voxel.volume());
  std::vector<WindowMeanGrid> grids;
  for (const Echo &echo : echoes) grids.emplace_back(echo, labels);
  // The number of classes can differ from NoRegion, so everything below uses the returned count.
  const int classes = adpKmean3D(echoes, labels, grids, settings.NoRegion, settings.voxel);
  puts("out");

  // With three classes or fewer the scale is 250 / 3 = 83, which gives 83, 166 and 249, and the
  // log gets three counts, 0 for a missing class.
  const int reported = std::max(classes, 3);
  grids[0].Total_Mn(classes);
  puts("test 5");
  // One buffer serves all voxels: Interp_Mn fills it for the current position, and the label picks
  // an entry. This relies on write calling the function for one voxel at a time.
  std::vector<float> means(classes);
  results.write(echoes[0], labels, 250 / reported, [&](int k, int i, int j) {
    grids[0].Interp_Mn(k, i, j, means.data());
    return means[labels[k][i][j] - 1];
  });
  puts("I am here");
  logCounts(settings.names[0], countLabels(labels, reported));
  puts("finished");
}
