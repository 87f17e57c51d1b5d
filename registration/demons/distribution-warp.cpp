// Registers two images with a diffeomorphic demons method that compares soft histograms.
#include <itkGridForwardWarpImageFilter.h>
#include <itkMinimumMaximumImageCalculator.h>
#include <itkTransformFileReader.h>
#include <itkTransformToDisplacementFieldFilter.h>
#include <itkTxtTransformIOFactory.h>

#include <cerrno>
#include <climits>
#include <functional>
#include <iostream>
#include <memory>

#include "lib/image/guard.h"
#include "lib/image/image_files.h"
#include "lib/image/warp_image.h"
#include "lib/program/files.h"
#include "lib/program/freed_memory.h"
#include "registration/demons/LabelMultiResolutionPDEDeformableRegistration.h"
#include "registration/demons/OptionTable.h"

namespace {

// Filled by parseOpts, then only read. An empty name in an optional file member means that the
// step using the file is skipped, while numIterations has at least one entry after parsing.
struct arguments {
  std::string fixedImageFile, movingImageFile, fixedHistogramListFile, movingHistogramListFile;
  std::string inputFieldFile, inputTransformFile, outputImageFile, outputFieldFile, trueFieldFile;
  // One entry per resolution level, coarsest first, so the size of this vector is also the number
  // of levels.
  std::vector<unsigned> numIterations;
  float sigmaDef, sigmaUp, maxStepLength;
  // Both numbers index the tables of names in operator<<, so the ranges declared for -a and -t in
  // parseOpts must match the lengths of those tables.
  int updateRule, gradientType;
  bool matchHistograms;
  int verbosity;
};

// The two table lookups are not checked here. They rely on parseOpts having limited the update
// rule to 0 to 2 and the gradient type to 0 to 3. The table also has a text for rule 1, because
// main prints the arguments before makeFilter refuses that rule.
std::ostream &operator<<(std::ostream &out, const arguments &args) {
  const char *const rules[] = {"exponentialize and compose (Diffeomorphic)",
                               "add (ITK basic implementation)", "compose (Thirion's proposal?)"};
  const char *const gradients[] = {
      "symmetrized (ESM for diffeomorphic and compositive)",
      "fixed image (Thirion's vanilla forces)",
      "warped moving image (Gauss-Newton for diffeomorphic and compositive)",
      "mapped moving image (Gauss-Newton for additive)"};
  out << "Arguments structure:\n"
      << "  Fixed image file: " << args.fixedImageFile << "\n"
      << "  Moving image file: " << args.movingImageFile << "\n"
      << "  List of images in the fixed group contained in: " << args.fixedHistogramListFile << "\n"
      << "  List of images in the moving group contained in: " << args.movingHistogramListFile
      << "\n"
      << "  Input field file: " << args.inputFieldFile << "\n"
      << "  Input transform file: " << args.inputTransformFile << "\n"
      << "  Output image file: " << args.outputImageFile << "\n"
      << "  Output field file: " << args.outputFieldFile << "\n"
      << "  True field file: " << args.trueFieldFile << "\n"
      << "  Number of multiresolution levels: " << args.numIterations.size() << "\n"
      << "  Number of demons iterations: [ ";
  for (unsigned count : args.numIterations) out << count << " ";
  return out << "]\n"
             << "  Deformation field sigma: " << args.sigmaDef << "\n"
             << "  Update field sigma: " << args.sigmaUp << "\n"
             << "  Maximum update step length: " << args.maxStepLength << "\n"
             << "  Update rule: " << rules[args.updateRule] << "\n"
             << "  Type of gradient: " << gradients[args.gradientType] << "\n"
             << "  Use histogram matching: " << (args.matchHistograms ? "true" : "false") << "\n"
             << "  Algorithm verbosity (debug level): " << args.verbosity;
}

// Prints the message and ends the program with status 1. `cause`, or else the message, also goes to
// the error stream. `cause` names the file or value at fault if the message does not.
[[noreturn]] void stop(const std::string &message, const std::string &cause = "") {
  // Standard output gets the message in any case. The error stream gets the cause, which is often
  // more specific, for example the option and the value at fault.
  std::cout << message << std::endl;
  std::cerr << (cause.empty() ? message : cause) << std::endl;
  exit(1);
}

// Converts one piece of the -i value. Base 0 lets strtol choose the base from the prefix, so "10"
// is 10 but "010" is 8. A lower-case "0x" prefix does not get here, because parseUIntVector splits
// at each x.
int atoi_check(const char *text) {
  const std::string cause = std::string("option -i: '") + text + "' is not a number of iterations";
  char *end;
  // strtol sets errno when the number overflows but does not clear it on success, so an old ERANGE
  // would otherwise be taken for a failure of this call.
  errno = 0;
  const long value = strtol(text, &end, 0);
  // The range is tested before the format. Text without digits yields 0, passes this test and is
  // caught by the next one.
  if (errno == ERANGE || value > INT_MAX - 1 || value < 0)
    stop("\nCannot parse integer. Out of bound.", cause);
  // The first condition catches text without a number, such as the empty piece after the x in
  // "15x". The second catches leftovers, such as the a in "15a".
  if (end == text || *end) stop("\nCannot parse integer. Contains non-digits or is empty.", cause);
  return int(value);
}

// Reads numbers separated by the letter x.
std::vector<unsigned> parseUIntVector(const std::string &text) {
  // For "15x10x5" the separators are found at 2 and 5, the pieces start at 0, 3 and 6, and the
  // result is {15, 10, 5}.
  std::vector<unsigned> counts;
  size_t from = 0, to;
  do {
    to = text.find('x', from);
    // In the last piece `to` is npos, and substr shortens the huge length to the end of the text.
    // An empty text still gives one empty piece, which atoi_check refuses, so the result is never
    // empty.
    counts.push_back(atoi_check(text.substr(from, to - from).c_str()));
    // After the last piece this wraps around to 0, which does no harm because the loop ends before
    // `from` is used again.
    from = to + 1;
  } while (to != std::string::npos);
  return counts;
}

const char notes[] =
    "Warps the moving image to the fixed one with diffeomorphic demons.\nThe images to compare "
    "(-F, -M) must have as many rows, columns and slices as the fixed image, and every tissue must "
    "be equally bright in both. The headers of -f and -m must place the contents at about the same "
    "position.\n";
// REPORT_CHANNELS also sets filter.Force.ReportChannels in makeFilter, so the usage text and the
// behaviour change together. This has to be a std::string, because parseOpts appends it to a plain
// character array with +.
const std::string logNote =
    REPORT_CHANNELS
        ? "The log often exceeds a gigabyte. If you don't need it, use distribution-warp-alt.\n"
        : "";

// parseOptions stores the values through the pointers in the rows. The code after it handles what
// a row cannot express: the list of iterations, the derived name of the field file, and the
// difference between an absent option and one given without a value.
arguments parseOpts(int argc, char **argv) {
  MetaCommand command;
  command.SetAuthor("The authors of this collection");
  command.SetAcknowledgments("This work adapts a published demons method to distribution fields.");
  command.SetDescription("Basic image registration tool with the diffeomorphic demons algorithm.");
  arguments args;
  std::string iterations;
  // Serves both as the default shown in the usage text and as a marker: if -O is given without a
  // value, this exact text arrives in outputFieldFile and is replaced below.
  const std::string derivedName = "OUTPUTIMAGENAME-field.mha";
  // The rows hold pointers into `args` and `iterations`, so both must exist until this call
  // returns.
  parseOptions(
      command, argc, argv, notes + logNote,
      {{"FixedImageFile", "f", "fixed-image", "Fixed image filename", "filename",
        &args.fixedImageFile, "", true},
       {"MovingImageFile", "m", "moving-image", "Moving image filename", "filename",
        &args.movingImageFile, "", true},
       {"FixedHistogramField", "F", "fixed-histogram",
        "Text file that names the images to compare: only the fixed image, or one image per "
        "histogram bin",
        "filename", &args.fixedHistogramListFile, "", true},
       {"MovingHistogramField", "M", "moving-histogram", "The same for the moving image",
        "filename", &args.movingHistogramListFile, "", true},
       {"InputFieldFile", "b", "input-field", "Start from the field in this file", "filename",
        &args.inputFieldFile},
       {"InputTransformFile", "p", "input-transform",
        "Start from the transform in this file; ignored with -b", "filename",
        &args.inputTransformFile},
       {"OutputImageFile", "o", "output-image", "Output image filename", "filename",
        &args.outputImageFile, "output.mha"},
       {"OutputFieldFile", "O", "output-field",
        "Write the field. OUTPUTIMAGENAME is the path from -o up to the first dot in the file name",
        "filename", &args.outputFieldFile, derivedName, false, false},
       {"TrueFieldFile", "r", "true-field",
        "Known field with which the result is compared. Requires -d and a single level in -i",
        "filename", &args.trueFieldFile},
       {"NumberOfIterationsPerLevels", "i", "num-iterations",
        "Number of iterations at each resolution level, from coarse to fine", "uintvect",
        &iterations, "15x10x5"},
       {"DeformationFieldSigma", "s", "def-field-sigma",
        "Smoothing of the field: sigma in voxels, or 0 for none", "floatval", &args.sigmaDef,
        "1.5"},
       {"UpdateFieldSigma", "g", "up-field-sigma",
        "Smoothing of each update: sigma in voxels, or 0 for none", "floatval", &args.sigmaUp,
        "0.0"},
       {"MaximumUpdateStepLength", "l", "max-step-length",
        "Maximum step of each update, in voxels, or 0 for no limit", "floatval",
        &args.maxStepLength, "2.0"},
       {"UpdateRule", "a", "update-rule",
        "Update rule: 0 = diffeomorphic, without folds, 2 = compositive", "type", &args.updateRule,
        "0", false, true, "0", "2"},
       {"GradienType", "t", "gradient-type", "Type of gradient: only 0, symmetrized, is available",
        "type", &args.gradientType, "0", false, true, "0", "3"},
       {"UseHistogramMatching", "e", "use-histogram-matching", "Histogram matching. Not available",
        "boolval", &args.matchHistograms, "", false, false},
       {"AlgorithmVerbosity", "d", "verbose",
        "Print statistics after every iteration and write diagnostic images", "intval",
        &args.verbosity, "1", false, false, "0", "100"}});

  args.numIterations = parseUIntVector(iterations);
  if (args.numIterations.size() > 10)
    stop("NumberOfIterationsPerLevels.uintvect.size() : Value (" +
         std::to_string(args.numIterations.size()) + ") is not in the range [1,10]");
  // The default arrives in the target even if -O is absent. It must be cleared then, or a field
  // would be written that nobody asked for.
  if (!command.GetOptionWasSet("OutputFieldFile")) {
    args.outputFieldFile = "";
  } else if (args.outputFieldFile == derivedName) {
    // The search for the dot starts after the last slash, so dots in directory names do not count:
    // "out/run.1/warped.nii.gz" becomes "out/run.1/warped-field.mha". Without a slash, npos + 1 is
    // 0 and the search covers the whole name. Without a dot, the whole path is kept before the
    // suffix.
    const std::string &image = args.outputImageFile;
    args.outputFieldFile = image.substr(0, image.find('.', image.rfind('/') + 1)) + "-field.mha";
  }
  // The default of 1 is meant for -d without a value. If the option is absent, the level has to be
  // 0, which turns off the observer and the diagnostic images.
  if (!command.GetOptionWasSet("AlgorithmVerbosity")) args.verbosity = 0;
  return args;
}

// Gives the guarded steps below the same settings, so that they differ only in their message.
Complaint saying(const char *message) {
  return {message, stdout, 1, true};
}

// Reads a histogram field and gives it the spacing, origin and direction of the image that it
// describes, because its files do not contain them. fits(region) decides whether its size is right.
template <unsigned D>
MultiChannelImage<D> loadHistograms(const char *side, const std::string &listFile,
                                    const ScalarImage<D> &image,
                                    const std::function<bool(itk::ImageRegion<D>)> &fits) {
  // The order matters: the channels are loaded first, then placed like the image, and only then
  // checked. Problems are thrown as exceptions instead of going through stop, so that the guarded
  // call around readInputs handles them like a file that cannot be read.
  std::cout << "start loading the " << side << " group...";
  MultiChannelImage<D> histograms;
  histograms.LoadFromList(listFile);
  std::cout << "done" << std::endl;
  histograms.PlaceLike(image);
  if (!histograms.ConsistencyCheck())
    itkGenericExceptionMacro("Channels of the histogram field image must be consistent");
  // A field without channels skips the size test and is returned as it is.
  if (histograms.GetNumberOfChannels() > 0 &&
      !fits(histograms.GetGrid().GetLargestPossibleRegion()))
    itkGenericExceptionMacro("The size of the "
                             << side << " histogram field does not match the fixed image");
  return histograms;
}

// Reads the images and their histogram fields. Voxels are compared by their index, so the moving
// histogram field must have the same size as the fixed image. The fixed histogram field may be
// larger, but must cover the fixed image.
template <unsigned D>
RegistrationInputs<D> readInputs(const arguments &args) {
  using Region = itk::ImageRegion<D>;
  const auto fixed = readImage<ScalarImage<D>>(args.fixedImageFile);
  const auto moving = readImage<ScalarImage<D>>(args.movingImageFile);
  const Region region = fixed->GetLargestPossibleRegion();
  // If the moving image has a different size, its histogram field must have been computed after
  // resampling it to the fixed image's grid.
  const auto channelGrid = moving->GetLargestPossibleRegion() == region ? moving : fixed;
  // The braces guarantee evaluation from left to right, so the fixed group is loaded and reported
  // first. For a fixed image of 100 x 100 voxels, a fixed histogram field of 120 x 120 with the
  // same start index is accepted, but a moving one of that size is not. The comparison of regions
  // includes the start index. The null pointer is the place of the initial field, which
  // DemonsRegistrationFunction fills in later.
  return {fixed, moving,
          loadHistograms<D>("fixed", args.fixedHistogramListFile, *fixed,
                            [&](const Region &own) { return own.IsInside(region); }),
          loadHistograms<D>("moving", args.movingHistogramListFile, *channelGrid,
                            [&](const Region &own) { return own == region; }),
          nullptr};
}

// A field file takes precedence over a transform file. With neither, the result is null and the
// registration gets no initial field.
template <unsigned D>
typename DisplacementField<D>::Pointer readInitialField(const arguments &args,
                                                        const ScalarImage<D> &fixedImage) {
  using Field = DisplacementField<D>;
  if (!args.inputFieldFile.empty())
    return guarded(saying("Could not read the input field."),
                   [&] { return readNumbers<Field>(args.inputFieldFile); });
  if (args.inputTransformFile.empty()) return nullptr;

  // The factory must be registered before the reader runs, because ITK asks the registered
  // factories for a class that can read the file.
  itk::TxtTransformIOFactory::RegisterOneFactory();
  const auto reader = itk::TransformFileReader::New();
  reader->SetFileName(args.inputTransformFile);
  guarded(saying("Could not read the input transform."), [&] { reader->Update(); });
  const auto &transforms = *reader->GetTransformList();
  if (transforms.empty()) stop("Could not read the input transform.");
  // Only the first transform would be used below, so a longer list is refused rather than partly
  // ignored.
  if (transforms.size() > 1) stop("The input transform file contains more than one transform.");
  if (!transforms.front()) stop("Could not read the input transform.");
  // The list holds pointers to a base class without dimensions. The cast gives null if the
  // transform does not map D to D dimensions in double precision, for example a 3D transform with
  // 2D images.
  const auto *transform =
      dynamic_cast<const itk::Transform<double, D, D> *>(transforms.front().GetPointer());
  if (!transform) stop("Could not cast input transform to a usable transform.");
  return guarded(saying("Could not generate the input field."), [&] {
    const auto source = itk::TransformToDisplacementFieldFilter<Field, double>::New();
    source->SetTransform(transform);
    // The field is sampled on the grid of the fixed image. The reference image takes effect only
    // together with the switch on the next line.
    source->SetReferenceImage(&fixedImage);
    source->UseReferenceImageOn();
    source->Update();
    const typename Field::Pointer field = source->GetOutput();
    // Detaches the field from the filter that made it, so that a later update of the field does
    // not try to run that filter again.
    field->DisconnectPipeline();
    return field;
  });
}

template <unsigned D>
typename DisplacementField<D>::Pointer readTrueField(const arguments &args,
                                                     const ScalarImage<D> &fixedImage) {
  // Each level but the last works on a coarser grid than the true field. With -i 15x10x5 the
  // program therefore stops here, before reading the file.
  if (args.numIterations.size() > 1)
    stop("You cannot compare the results with a true field in a multiresolution setting yet.",
         "option -r: requires a single level in -i");
  return guarded(saying("Could not read the true field."), [&] {
    const auto field = readImage<DisplacementField<D>>(args.trueFieldFile);
    // The true field may be larger than the fixed image, but must contain each of its voxels.
    if (!field->GetLargestPossibleRegion().IsInside(fixedImage.GetLargestPossibleRegion()))
      itkGenericExceptionMacro(<< args.trueFieldFile << " does not cover the fixed image");
    return field;
  });
}

template <unsigned D>
LabelDiffeomorphicDemonsRegistrationFilter<D> makeFilter(const arguments &args) {
  // The declared range of -a is 0 to 2 and so admits 1, which has to be refused separately here.
  if (args.updateRule == 1) stop("Unsupported update rule.", "option -a: 1 is not available");
  LabelDiffeomorphicDemonsRegistrationFilter<D> filter;
  filter.Force.MaximumUpdateStepLength = args.maxStepLength;
  filter.Force.UseGradientType = enGradientType(args.gradientType);
  filter.Force.ReportChannels = REPORT_CHANNELS;
  // Only rules 0 and 2 are left at this point. Both use the same filter, and rule 2 differs in
  // this switch alone.
  filter.UseFirstOrderExp = args.updateRule == 2;
  // A sigma of 0.1 or less is not passed on, and the filter keeps the value it was constructed
  // with. The suffix f matters: a float 0.1 is slightly larger than the double 0.1, so without it
  // an option value of exactly 0.1 would pass.
  if (args.sigmaDef > 0.1f) filter.StandardDeviation = args.sigmaDef;
  if (args.sigmaUp > 0.1f) filter.UpdateFieldStandardDeviation = args.sigmaUp;
  return filter;
}

// Writes images of a regular grid warped by the field and an image of the local volume change.
// Prints how well the fixed and the warped image agree.
template <unsigned D>
void writeDiagnostics(const ScalarImage<D> &fixedImage, const ScalarImage<D> &movingImage,
                      const ScalarImage<D> &warpedImage, const DisplacementField<D> &field) {
  using Bytes = itk::Image<unsigned char, D>;
  const auto grid = allocateLike<Bytes>(movingImage);
  // Draws lines at the indices 0, 8, 16 and so on along the first two axes. In a 3D image they
  // become planes, because the third index is not tested.
  for (itk::ImageRegionIteratorWithIndex<Bytes> voxel(grid, grid->GetLargestPossibleRegion());
       !voxel.IsAtEnd(); ++voxel)
    voxel.Set(voxel.GetIndex()[0] % 8 == 0 || voxel.GetIndex()[1] % 8 == 0 ? 255 : 0);
  writeImage("WarpedGridImage.mha", warpImage(*grid, field), Voxels::compressed);

  const auto forward = itk::GridForwardWarpImageFilter<DisplacementField<D>, Bytes>::New();
  forward->SetInput(alongGrid<D>(field));
  forward->SetForegroundValue(255);
  forward->Update();
  writeImage("ForwardWarpedGridImage.mha", forward->GetOutput(), Voxels::compressed);

  double squares = 0;
  const size_t count = fixedImage.GetLargestPossibleRegion().GetNumberOfPixels();
  // The voxels are paired by their position in the buffers, so the warped image must have the same
  // size as the fixed one. The sum is kept in double precision, because a float would lose small
  // terms in a large image.
  for (size_t i = 0; i < count; i++) {
    const float difference = fixedImage.GetBufferPointer()[i] - warpedImage.GetBufferPointer()[i];
    squares += difference * difference;
  }
  std::cout << "MSE fixed image vs. warped moving image: " << squares / count << std::endl;

  // A determinant of 1 means that the local volume is unchanged, and 0.5 that it is halved. A
  // minimum of 0 or less shows that the field folds somewhere.
  const auto determinant = jacobianDeterminant<D>(field);
  writeImage("TransformJacobianDeteminant.mha", determinant, Voxels::compressed);
  const auto range = itk::MinimumMaximumImageCalculator<ScalarImage<D>>::New();
  range->SetImage(determinant);
  range->Compute();
  std::cout << "Minimum of the determinant of the Jacobian of the warp: " << range->GetMinimum()
            << "\nMaximum of the determinant of the Jacobian of the warp: " << range->GetMaximum()
            << std::endl;
}

// Reads all inputs, sets up the filter and the optional observer, runs the registration, and
// writes the results. Settings that are not available stop the program before the registration
// starts.
template <unsigned D>
void DemonsRegistrationFunction(const arguments &args) {
  auto inputs = guarded(saying("Could not read one of the input images."),
                        [&] { return readInputs<D>(args); });
  // These pointers keep the two images alive for the warping and the diagnostics, after `inputs`
  // has been moved into the registration.
  const auto fixedImage = inputs.fixedImage, movingImage = inputs.movingImage;
  inputs.initialField = readInitialField<D>(args, *fixedImage);
  if (args.matchHistograms)
    stop("Histogram matching is not available.", "option -e: not available");

  auto filter = makeFilter<D>(args);
  // Using one list for two different images is suspicious but allowed, so this only warns. It
  // stays silent for -i 0, a single level without iterations, but not for -i 0x0, which is a
  // vector of two zeros.
  if (args.fixedHistogramListFile == args.movingHistogramListFile &&
      args.fixedImageFile != args.movingImageFile && args.numIterations != std::vector{0u})
    warn("options -F and -M: both name %s, but each image needs its own list",
         args.fixedHistogramListFile.c_str());
  // The filter gets only a plain pointer to the observer. The owner is declared out here so that
  // the observer lives until the registration has finished.
  std::unique_ptr<CommandIterationUpdate<D>> observer;
  // The true field is read only at this verbosity. Without -d the option -r has no effect, and its
  // file is not even opened.
  if (args.verbosity > 0) {
    const auto trueField =
        args.trueFieldFile.empty() ? nullptr : readTrueField<D>(args, *fixedImage);
    observer = std::make_unique<CommandIterationUpdate<D>>();
    observer->SetTrueField(trueField);
    filter.Observer = observer.get();
  }

  guarded(saying("Unexpected error."), [&] {
    // Moving the inputs hands over the histogram fields, so that this function does not keep them
    // in memory during the registration. `inputs` must not be used after this.
    const auto field = LabelMultiResolutionPDEDeformableRegistration<D>(filter, std::move(inputs),
                                                                        args.numIterations);
    // Drops whatever the filter still holds before the warping and writing below need memory.
    filter = {};
    if (!args.outputFieldFile.empty()) writeImage(args.outputFieldFile, field, Voxels::compressed);
    // The field is applied to the moving image itself, not to its histograms, which served only
    // for the comparison.
    const auto warpedImage = warpImage(*movingImage, *field);
    writeImage(args.outputImageFile, warpedImage, Voxels::compressed);
    warnIfEmpty(args.outputImageFile, *warpedImage, args.fixedImageFile, args.movingImageFile);
    if (args.verbosity > 0) writeDiagnostics<D>(*fixedImage, *movingImage, *warpedImage, *field);
  });
}

}  // namespace

int main(int argc, char **argv) {
  keepFreedMemory();
  const arguments args = parseOpts(argc, argv);
  std::cout << "Starting demons registration with the following arguments:\n"
            << args << "\n\nstart running....................." << std::endl;
  // The dimension is a template argument and must be known before the images can be read, so the
  // header is read on its own first.
  const auto header = guarded(saying("Could not read the fixed image information."),
                              [&] { return readImageHeader(args.fixedImageFile); });
  if (!header)
    stop("Could not read the fixed image information.", args.fixedImageFile + ": cannot be read");
  // Checks the outputs before the long computation, so that a bad path does not show up only at
  // the end. The name of the field file is empty if no field was requested.
  for (const std::string &file : {args.outputImageFile, args.outputFieldFile})
    if (!file.empty()) requireWritable(file);
  // Turns the dimension found at run time into one of the two compiled versions. The moving image
  // is then read with the same dimension.
  switch (header->GetNumberOfDimensions()) {
    case 2:
      DemonsRegistrationFunction<2>(args);
      break;
    case 3:
      DemonsRegistrationFunction<3>(args);
      break;
    default:
      stop("Unsuported dimension");
  }
}
