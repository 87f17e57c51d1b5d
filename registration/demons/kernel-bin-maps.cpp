// Computes the histogram field of a list of images.
#include <iostream>

#include "lib/image/guard.h"
#include "lib/program/text_files.h"
#include "registration/demons/OptionTable.h"
#include "registration/demons/SoftHistogram.h"

namespace {

// parseOpts hands out the addresses of the members, and main then keeps the filled struct as a
// constant for the rest of the run.
struct arguments {
  std::string outputHistogramBase, inputImageList;
  HistogramPara histogram;
};

// Returns the stream, so that main can go on writing after the settings.
std::ostream &operator<<(std::ostream &out, const arguments &args) {
  return out << "Arguments structure:\n"
             << "  Output base name for the computed histogram field: " << args.outputHistogramBase
             << "\n  Input list of images: " << args.inputImageList
             << "\n  Width of the Gaussian window function: " << args.histogram.windowWidth
             << "\n\t Number of bins in the histogram: " << args.histogram.nBins
             << "\n\t Range of the histogram value: " << args.histogram.rangeMinimum << " to "
             << args.histogram.rangeMaximum << std::endl;
}

const char notes[] =
    "Writes one image per bin, BASE0000.mha and so on, with the weight of that bin at each voxel, "
    "summed over the input images.\nTo register two histogram fields, make both from the same "
    "number of images. With 128 bins, the registration takes 0.4 to 1.4 GB of memory per million "
    "voxels, and is hardly more accurate than registering the images themselves.\n";

arguments parseOpts(int argc, char **argv) {
  MetaCommand command;
  command.SetDescription("Build soft-histograms for Jensen-Shannon Demons.");
  // The option table below holds pointers into this local variable, which are valid only until the
  // function returns.
  arguments args;
  // With the defaults, 128 bins over 0 to 255 are about 2 apart, so the window of 4 spans two
  // bins. By the formula in the help text, a bin 4 away from the intensity gets the weight
  // exp(-1), about 0.37, and one 8 away gets exp(-4), about 0.02.
  parseOptions(
      command, argc, argv, notes,
      {{"OutputHistogramBase", "o", "histogram-basename", "Base name of the output histogram",
        "filename", &args.outputHistogramBase, "", true},
       {"InputImageList", "i", "input-list", "Filename containing list of input images", "filename",
        &args.inputImageList, "", true},
       {"HistogramWindowWidth", "w", "gauss-window-width",
        "Width w of the Gaussian window, at least the width of a bin: a bin whose centre differs "
        "from the intensity by d has the weight exp(-(d/w)^2)",
        "floatval", &args.histogram.windowWidth, "4.0"},
       {"NumberOfBins", "b", "bin-number", "Number of bins in the histogram", "intval",
        &args.histogram.nBins, "128"},
       {"RangeMinimum", "m", "range-minimum", "Minimum value of the histogram ", "floatval",
        &args.histogram.rangeMinimum, "0"},
       {"RangeMaximum", "M", "range-maximum", "Maximum value of the histogram", "floatval",
        &args.histogram.rangeMaximum, "255"}});
  return args;
}

}  // namespace

int main(int argc, char **argv) {
  const arguments args = parseOpts(argc, argv);
  // std::endl flushes, so the settings are out before the long computation starts.
  std::cout << "Starting demons registration with the following arguments:\n"
            << args << "\n\nstart running....................." << std::endl;
  // Reading, computing and writing run inside the guarded call, parsing and the printout before
  // it. If guarded returns, main ends without a return statement, so the exit status is 0.
  guarded({"", stdout}, [&] {
    // The list file is read first, as a constructor argument. The temporary builder lives until
    // the end of the statement, so it still exists while WriteToFiles runs.
    HistogramBuilder(ReadFileList(args.inputImageList), args.histogram)
        .WriteToFiles(args.outputHistogramBase);
  });
}
