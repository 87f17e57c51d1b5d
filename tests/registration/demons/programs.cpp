/*
 * Runs the command-line programs for histogram channels and image registration on small synthetic
 * images, and checks their exit status, printed text and written files. A test builds images with
 * makeImage and saves them in its working folder, by default as f.mha and m.mha, with the channel
 * files listed in fh and mh. makeHistograms has the first program produce those channels, and
 * registerImages passes images and lists to the second, so the input files must exist before
 * either call. Repeated runs reuse output.mha, so a result has to be read back before the next run
 * replaces it.
 */
#include <itkImageRegionConstIteratorWithIndex.h>
#include <itkImageRegionIteratorWithIndex.h>

#include <cmath>
#include <cstring>
#include <iterator>
#include <sstream>

#include "lib/image/image_files.h"
#include "tests/support/support.h"

template <unsigned D>
using Image = itk::Image<float, D>;
// A displacement field. Its vectors are in physical units, so the tests divide by the spacing to
// get voxels.
template <unsigned D>
using Field = itk::Image<itk::Vector<float, D>, D>;

// Creates an image with the values value(index). If `turned` is set, it has spacing 2, an origin
// other than 0 and a flipped axis.
template <class Result, class Value>
static typename Result::Pointer makeImage(typename Result::SizeType size, Value value,
                                          bool turned = false) {
  const auto image = Result::New();
  image->SetRegions(size);
  image->Allocate();
  for (itk::ImageRegionIteratorWithIndex<Result> voxel(image, image->GetLargestPossibleRegion());
       !voxel.IsAtEnd(); ++voxel)
    voxel.Set(value(voxel.GetIndex()));
  // The callback sees indices only, so a turned image has the same buffer as an unturned one. What
  // changes is the mapping of indices to physical space.
  if (turned) {
    typename Result::SpacingType spacing;
    spacing.Fill(2);
    typename Result::PointType origin;
    origin.Fill(-30);
    typename Result::DirectionType direction;
    direction.SetIdentity();
    // Index i of the first axis now lies at -30 - 2i, so index 5 is at -40.
    direction[0][0] = -1;
    image->SetSpacing(spacing);
    image->SetOrigin(origin);
    image->SetDirection(direction);
  }
  return image;
}

// The values of a smooth blob. `centre` is its position along the first axis.
template <unsigned D>
static auto blob(double centre) {
  // The centre is captured by value because the lambda outlives this call. The peak is 200 at
  // index 10 of the other axes. Five voxels away the value is 200/e, about 74.
  return [=](const itk::Index<D> &index) {
    double distance = std::pow(index[0] - centre, 2);
    for (unsigned d = 1; d < D; d++) distance += std::pow(index[d] - 10, 2);
    return float(200 * std::exp(-distance / 25));
  };
}

// For base "h" and two channels this gives "h0000.mha\nh0001.mha\n", the names under which
// kernel-bin-maps stores its bins.
static std::string channelList(const std::string &base, int channels) {
  std::string list;
  for (int n = 0; n < channels; n++) {
    char name[64];
    snprintf(name, sizeof name, "%s%04d.mha\n", base.c_str(), n);
    list += name;
  }
  return list;
}

// Computes the histogram field of an image and writes its list file, as a user would.
static void makeHistograms(const std::string &image, const std::string &base) {
  // The program takes a list of images, not an image, so a list with a single name is written
  // first.
  writeText(base + "-images", image);
  const Outcome outcome =
      run("kernel-bin-maps", {"-i", base + "-images", "-o", base, "-b", "16", "-w", "32"});
  // This assertion leaves only this helper. The calling test records the failure and goes on.
  ASSERT_EQ(outcome.status, 0) << outcome.out;
  // The number of names must equal the 16 bins requested above. The list is stored under the base
  // name itself, without an extension, which is what -F and -M receive.
  writeText(base, channelList(base, 16));
}

// Splits at white space without any quoting, so an argument cannot contain a blank. An empty
// string gives no arguments at all.
static std::vector<std::string> split(const std::string &words) {
  std::istringstream text(words);
  return {std::istream_iterator<std::string>(text), {}};
}

// The lists can be replaced as a whole, which lets a test pass unsuitable ones. The options come
// last and may be empty.
static Outcome registerImages(const std::string &options,
                              const std::string &program = "distribution-warp-alt",
                              const std::string &lists = "-F fh -M mh") {
  return run(program, split("-f f.mha -m m.mha " + lists + " " + options));
}

static bool contains(const std::string &text, const std::string &part) {
  return text.find(part) != std::string::npos;
}

// With the default settings there are 128 bins, each 255/128 = 1.9921875 wide. The window around
// 250 reaches up to 266, past the last bin centre at about 254.
TEST(KernelBinMaps, AddsWeightsToTheBinsAroundAValue) {
  WorkingFolder folder;
  writeImage("250.nii", makeImage<Image<3>>(
                            {{3, 2, 1}}, [](auto) { return 250; }, true));
  // The image is listed twice, which corresponds to the factor 2 in the expected weights.
  writeText("list", "250.nii 250.nii");
  const Outcome outcome = run("kernel-bin-maps", {"-i", "list", "-o", "h"});
  EXPECT_EQ(outcome.status, 0);
  EXPECT_TRUE(contains(outcome.out,
                       "index overflowed, current index[0, 0, 0]\n"
                       "mean:250, max:250, min:250\ntotal pixel numbers:6\n"));
  for (int bin = 0; bin < 128; bin++) {
    char name[32];
    snprintf(name, sizeof name, "h%04d.mha", bin);
    const auto channel = readImage<Image<3>>(name);
    // The distance from the centre of the bin to the value. Bin 125 has its centre at 250.0195 and
    // so a weight of almost 2. Bin 117, at 234.08, is the first within 16 of the value; bin 116
    // must be 0.
    const double distance = 1.9921875 * bin + 0.99609375 - 250;
    const double weight = std::fabs(distance) <= 16 ? 2 * std::exp(-distance * distance / 16) : 0;
    for (int i = 0; i < 6; i++) {
      // Outside the window the tolerance is 0, so even a tiny weight would fail.
      EXPECT_NEAR(channel->GetBufferPointer()[i], weight, weight == 0 ? 0 : 2e-6) << bin;
    }
    // The input was turned, but the channels have unit spacing, origin 0 and no flip. The geometry
    // of the input is not carried over.
    EXPECT_EQ(channel->GetSpacing(), (Image<3>::SpacingType(1.0)));
    EXPECT_EQ(channel->GetOrigin(), Image<3>::PointType());
    EXPECT_TRUE(channel->GetDirection().GetVnlMatrix().is_identity());
  }
  EXPECT_FALSE(exists("h0128.mha"));
  expectCheckedOutput("kernel-bin-maps", {"-i", "list", "-o", "h"});
}

TEST(KernelBinMaps, RefusesUnsuitableImagesAndSettings) {
  WorkingFolder folder;
  writeImage("a.mha", makeImage<Image<3>>({{2, 2, 2}}, [](auto i) { return float(10 * i[0]); }));
  writeImage("other.mha", makeImage<Image<3>>({{2, 2, 3}}, [](auto) { return 1; }));
  // The first three characters of the number become the file name: 271.mha, -16.mha, 100.mha for
  // 1e30, and nan.mha. Voxels with first index 0 keep the value 1, so the unsuitable value is not
  // in the first voxel.
  for (const float value : {271.f, -16.f, 1e30f, std::nanf("")})
    writeImage(std::to_string(value).substr(0, 3) + ".mha",
               makeImage<Image<3>>({{2, 2, 2}}, [=](auto i) { return i[0] ? value : 1; }));
  // The values 271 and -16 just miss the bins: 271 - 16 = 255 is above the last centre, 254.004,
  // and -16 + 16 = 0 is below the first, 0.996. With -b 8 -M 1200 a bin is 1200/8 = 150 wide.
  const struct {
    std::string images, options, message;
  } cases[] = {
      {"a.mha", "-b 0", "0 bins"},
      {"a.mha", "-w 0", "window width of 0"},
      {"a.mha", "-m 255", "delta_r>1e-6"},
      {"", "", "list of images is empty"},
      {"a.mha other.mha", "", "other.mha: the size of the image differs"},
      {"271.mha", "", "lower_idx<para.nBins"},
      {"a.mha", "-b 8 -M 1200", "a window width of 4 is too narrow for bins 150 wide"},
      {"-16.mha", "", "upper_idx>=0"},
      {"100.mha", "", "lower_idx<para.nBins"},
      {"nan.mha", "", "nan.mha: a voxel is not a number"},
      {"missing.mha", "", "missing.mha"},
  };
  // The cases share one folder, so a channel left behind by one refused run would also fail the
  // checks of the cases after it.
  for (const auto &c : cases) {
    writeText("list", c.images);
    const Outcome outcome = run("kernel-bin-maps", split("-i list -o h " + c.options));
    EXPECT_EQ(outcome.status, 1) << c.message;
    EXPECT_TRUE(contains(outcome.err + outcome.out, c.message)) << outcome.out << outcome.err;
    EXPECT_FALSE(exists("h0000.mha"));
  }
  // Here the list itself is missing, not an image named in it, and the message has to be on the
  // standard output.
  const Outcome outcome = run("kernel-bin-maps", {"-i", "nolist", "-o", "h"});
  EXPECT_EQ(outcome.status, 1);
  EXPECT_TRUE(contains(outcome.out, "Could not open file list:nolist\n"));
}

TEST(DistributionWarp, ReadsItsCommandLine) {
  WorkingFolder folder;
  // The images do not exist. The settings are printed before the program notices that.
  const struct {
    // In -i, an x separates the levels, so 0x10 means no iterations and then ten, not a
    // hexadecimal number. A leading zero does select octal: 010 is 8. For the default name of the
    // field, the extension is cut off, including a double one like .nii.gz, but the dot in the
    // folder v1.2 stays.
    std::string options, output;
  } cases[] = {
      {"",
       "Output image file: output.mha\n  Output field file: \n  True field file: \n"
       "  Number of multiresolution levels: 3\n  Number of demons iterations: [ 15 10 5 ]\n"
       "  Deformation field sigma: 1.5\n  Update field sigma: 0\n"
       "  Maximum update step length: 2\n"
       "  Update rule: exponentialize and compose (Diffeomorphic)\n"
       "  Type of gradient: symmetrized (ESM for diffeomorphic and compositive)\n"
       "  Use histogram matching: false\n  Algorithm verbosity (debug level): 0\n\n"
       "start running.....................\nCould not read the fixed image information.\n"},
      {"", "f.mha: cannot be read\n"},
      {"-i 3,4", "option -i: '3,4' is not a number of iterations\n"},
      {"-i 0x10", "[ 0 10 ]"},
      {"-i 010x5", "[ 8 5 ]"},
      {"-i 10xx5", "\nCannot parse integer. Contains non-digits or is empty.\n"},
      {"-i 15X10", "\nCannot parse integer. Contains non-digits or is empty.\n"},
      {"-i 2147483647", "\nCannot parse integer. Out of bound.\n"},
      {"-i 10x-5", "\nCannot parse integer. Out of bound.\n"},
      {"-i 1x1x1x1x1x1x1x1x1x1x1", "size() : Value (11) is not in the range [1,10]\n"},
      {"-o result.nii.gz -O", "Output field file: result-field.mha\n"},
      {"-o ../v1.2/out.mha -O", "Output field file: ../v1.2/out-field.mha\n"},
      {"-O my.mha -o out", "Output field file: my.mha\n"},
      {"-O -o out", "Output field file: out-field.mha\n"},
      {"-d", "(debug level): 1\n"},
      {"-a 1", "Update rule: add (ITK basic implementation)\n"},
      {"-t 2", "Type of gradient: warped moving image (Gauss-Newton for diffeomorphic"},
      {"-e", "Use histogram matching: true\n"},
      {"-s 1,5", "Value (1,5) is not a number\noption -s: '1,5' is not a number\n"},
      {"-a 3", "is not in the range [0,2]"},
      {"-z", "-z is not a valid argument"},
      {"-s", "Not enough parameters"},
      {"result.mha", "information.\nToo many arguments"},  // the error stream follows
      {"-h", "OUTPUTIMAGENAME-field.mha"},
  };
  for (const auto &c : cases) {
    const Outcome outcome = registerImages(c.options);
    EXPECT_EQ(outcome.status, 1) << c.options;
    // The error stream is appended to the output, so an expected text may begin at the end of one
    // and continue in the other.
    EXPECT_TRUE(contains(outcome.out + outcome.err, c.output)) << c.options << ":\n" << outcome.out;
    // Asking for help also ends with status 1, but it is the one case that must leave the error
    // stream empty.
    EXPECT_EQ(outcome.err.empty(), c.options == "-h") << c.options;
  }
}

// Registers an image to itself and expects a zero field.
template <unsigned D>
static void expectIdentity() {
  WorkingFolder folder;
  typename Image<D>::SizeType size;
  size.Fill(20);
  if (D == 3)
    size[2] = 1;  // a single slice must also work, although there is no derivative across it
  const auto image = makeImage<Image<D>>(size, blob<D>(9), true);
  // The fixed image, the moving image and the first channel are the same data, so every difference
  // that drives the registration is 0.
  for (const char *name : {"f.mha", "m.mha", "h0000.mha"}) writeImage(name, image);
  writeImage("h0001.mha", makeImage<Image<D>>(size, blob<D>(5), true));
  // Both lists name the same two files. The channels of the two images therefore agree exactly.
  writeText("fh", channelList("h", 2));
  writeText("mh", channelList("h", 2));
  // The true field for -r. As the expected result is no displacement, the printed distances to it
  // must be 0 too.
  writeImage("zero.mha",
             makeImage<Field<D>>(size, [](auto) { return itk::Vector<float, D>(0.f); }));
  // Iterations are counted from 0, so the last of the three is number 2 in the texts below.
  const Outcome outcome = registerImages("-i 3 -d -O -r zero.mha");
  EXPECT_EQ(outcome.status, 0) << outcome.out;
  EXPECT_TRUE(contains(outcome.out,
                       "2: MSE 0 - d(.,true) 0 - d(.,Jac(true)) 0 - harmo. 0 - max|Jac| 1 - "
                       "min|Jac| 1 - ratio(|Jac|<=0) 0\n"));
  // The leading line break ties the 2 to the start of a row. Without it, the text could match
  // inside a longer number.
  EXPECT_TRUE(contains(readText("metricvalues.csv"), "\n2, 0, 0, 1, 1, 1, 1, 1, 1, 0, 0, 0\n"));
  EXPECT_TRUE(contains(outcome.out,
                       "MSE fixed image vs. warped moving image: 0\n"
                       "Minimum of the determinant of the Jacobian of the warp: 1\n"
                       "Maximum of the determinant of the Jacobian of the warp: 1\n"));
  const auto output = readImage<Image<D>>("output.mha");
  // The bytes are compared, so resampling through a zero field must return each value exactly,
  // without interpolation error.
  EXPECT_EQ(memcmp(output->GetBufferPointer(), image->GetBufferPointer(),
                   sizeof(float) * output->GetPixelContainer()->Size()),
            0);
  EXPECT_EQ(output->GetDirection(), image->GetDirection());
  // -O was given without a name, so the field's name is derived from the default output.mha.
  const auto field = readImage<Field<D>>("output-field.mha");
  for (size_t i = 0; i < output->GetPixelContainer()->Size(); i++)
    ASSERT_EQ(field->GetBufferPointer()[i].GetNorm(), 0);
  // Of these images only the existence is checked, not the content.
  for (const char *name :
       {"WarpedGridImage.mha", "ForwardWarpedGridImage.mha", "TransformJacobianDeteminant.mha"})
    EXPECT_TRUE(exists(name));
}
TEST(DistributionWarp, EqualImagesStayInPlace) {
  expectIdentity<2>();
  expectIdentity<3>();
}

TEST(DistributionWarp, WarpsByTheInitialFieldIfThereAreNoIterations) {
  WorkingFolder folder;
  const itk::Size<3> size{{8, 7, 6}};
  // Each voxel has its own value, because the first two indices stay below 10. The added 1 keeps 0
  // free as a sign of a position outside the image.
  const auto moving = makeImage<Image<3>>(
      size, [](auto i) { return float(1 + i[0] + 10 * i[1] + 100 * i[2]); }, true);
  writeImage("m.mha", moving);
  writeImage("f.mha", moving);
  writeImage("h0000.mha", moving);
  writeText("fh", "h0000.mha");
  writeText("mh", "h0000.mha");
  // Voxels are 2 mm wide, so this field shifts by +2 voxels along the first axis, which is flipped,
  // and by -1 along the third.
  writeImage("b.mha", makeImage<Field<3>>(
                          size,
                          [](auto) {
                            const float shift[] = {-4, 0, -2};
                            return itk::Vector<float, 3>(shift);
                          },
                          true));
  // The same shift in millimetres as in b.mha, so both runs must give the same output.
  writeText(
      "t.txt",
      "#Insight Transform File V1.0\n#Transform 0\nTransform: TranslationTransform_double_3_3\n"
      "Parameters: -4 0 -2\nFixedParameters:\n");
  // With -b, the transform given with -p is not read. Otherwise the second run would fail.
  for (const char *options : {"-p t.txt", "-b b.mha -p missing"}) {
    const Outcome outcome = registerImages(std::string("-i 0 ") + options);
    // This has to stop the test, because after a failed second run the output of the first would
    // still be there and would pass.
    ASSERT_EQ(outcome.status, 0) << outcome.out << outcome.err;
    const auto output = readImage<Image<3>>("output.mha");
    for (itk::ImageRegionConstIteratorWithIndex<Image<3>> voxel(output,
                                                                output->GetLargestPossibleRegion());
         !voxel.IsAtEnd(); ++voxel) {
      // The output at an index is the moving image at that index plus the shift. Index (0, 0, 1)
      // reads from (2, 0, 0), which holds 3.
      const itk::Index<3> from{
          {voxel.GetIndex()[0] + 2, voxel.GetIndex()[1], voxel.GetIndex()[2] - 1}};
      // With 8 voxels along the first axis, indices 6 and 7 read from 8 and 9, outside the image,
      // and must be 0.
      const bool inside = moving->GetLargestPossibleRegion().IsInside(from);
      ASSERT_NEAR(voxel.Get(), inside ? moving->GetPixel(from) : 0, 1e-3)
          << options << voxel.GetIndex();
    }
  }
}

// The smoothing lowers waves. It depends on the number of levels, not on the size of the voxels.
TEST(DistributionWarp, SmoothsTheInitialField) {
  // There are no iterations at any level, so what changes the initial field is the smoothing
  // alone.
  const struct {
    std::string levels;
    int waveLength;  // in voxels
    double height;
  } cases[] = {{"0", 4, 0.79}, {"0x0x0", 16, 0.53}};
  WorkingFolder folder;
  // Each image serves as its own single channel. The lists hold names, so they stay valid when
  // f.mha is rewritten in the loop.
  writeText("fh", "f.mha");
  writeText("mh", "f.mha");
  for (const auto &c : cases)
    for (const float spacing : {0.125f, 1.0f}) {
      const auto image = makeImage<Image<2>>({{64, 64}}, blob<2>(10));
      // The wave is one voxel high whatever the spacing, because the vectors are physical lengths.
      // A spacing of 0.125 gives vectors of at most 0.125.
      const auto initial = makeImage<Field<2>>({{64, 64}}, [&](auto i) {
        const double wave = std::cos(2 * itk::Math::pi * i[0] / c.waveLength);
        return itk::Vector<float, 2>(float(spacing * wave));
      });
      // The spacing is set by hand because makeImage only offers 1 or 2.
      image->SetSpacing(itk::Vector<double, 2>(spacing));
      initial->SetSpacing(itk::Vector<double, 2>(spacing));
      writeImage("f.mha", image);
      writeImage("m.mha", image);
      writeImage("b.mha", initial);
      ASSERT_EQ(registerImages("-b b.mha -O u.mha -i " + c.levels).status, 0);
      // Index 32 is a crest for both wave lengths, as 32/4 and 32/16 are whole numbers, and it is
      // far from the borders. The value divided by the spacing is thus the share of the height
      // that is left.
      EXPECT_NEAR(readImage<Field<2>>("u.mha")->GetPixel({{32, 32}})[0] / spacing, c.height, 0.01);
    }
}

// The sum of the squared differences between two images.
static double distance(const Image<3> &a, const Image<3> &b) {
  // Voxels are paired by their place in the buffer, ignoring spacing and origin. The second image
  // needs at least as many voxels as the first.
  double sum = 0;
  for (size_t i = 0; i < a.GetPixelContainer()->Size(); i++)
    sum += std::pow(a.GetBufferPointer()[i] - b.GetBufferPointer()[i], 2);
  return sum;
}

TEST(DistributionWarp, FindsAShiftForAnySpacingAndDirection) {
  double straight = 0;
  // The order matters: the unturned pass stores its result in straight, and the turned pass is
  // compared with it.
  for (const bool turned : {false, true}) {
    WorkingFolder folder;
    const itk::Size<3> size{{20, 20, 20}};
    const auto fixed = makeImage<Image<3>>(size, blob<3>(9), turned);
    const auto moving = makeImage<Image<3>>(size, blob<3>(11), turned);
    writeImage("f.mha", fixed);
    writeImage("m.mha", moving);
    makeHistograms("f.mha", "fh");
    makeHistograms("m.mha", "mh");
    const Outcome outcome = registerImages("-i 6x4 -d -O");
    ASSERT_EQ(outcome.status, 0) << outcome.out << outcome.err;
    const double after = distance(*fixed, *readImage<Image<3>>("output.mha"));
    EXPECT_LT(after, distance(*fixed, *moving) / 10);
    if (!turned) straight = after;
    // Trivially true in the first pass. In the second, geometry may change the remaining
    // difference by no more than 0.1 percent.
    EXPECT_NEAR(after, straight, 1e-3 * straight);
    const auto shift = readImage<Field<3>>("output-field.mha")->GetPixel({{9, 10, 10}});
    // The blobs are 2 voxels apart, measured at the centre of the fixed one. In the turned image
    // that is -4 mm, since voxels are 2 mm wide and the axis is flipped, and -4 / -2 = 2.
    EXPECT_NEAR(shift[0] / (turned ? -2 : 1), 2, 1);

    // The table has a header and one row for each of the ten iterations.
    const std::string table = readText("metricvalues.csv");
    EXPECT_EQ(std::count(table.begin(), table.end(), '\n'), 11);
    EXPECT_EQ(table.substr(0, 11), "Iteration, ");
    EXPECT_TRUE(contains(outcome.out, "level: 1\nFinished Multi-resolution iteration :1\n" +
                                          std::string(30, '=') + "\n\n"));

    // These variants run fewer iterations or other update settings, so the bound is a quarter of
    // the initial difference instead of a tenth.
    for (const char *options : {"-i 4 -a 2", "-i 4 -l 0", "-i 4 -g 1 -s 0.1"}) {
      EXPECT_EQ(registerImages(options).status, 0);
      EXPECT_LT(distance(*fixed, *readImage<Image<3>>("output.mha")), distance(*fixed, *moving) / 4)
          << options;
    }
  }
}

TEST(DistributionWarp, TheMovingImageMayHaveAnotherOriginOrGrid) {
  WorkingFolder folder;
  const itk::Size<3> size{{20, 20, 20}};
  const auto fixed = makeImage<Image<3>>(size, blob<3>(9));
  const auto moving = makeImage<Image<3>>(size, blob<3>(11));
  const double before = distance(*fixed, *moving);
  writeImage("f.mha", fixed);
  writeImage("m.mha", moving);
  // The channels are computed once, before the geometry of the moving image changes, and serve all
  // the runs below.
  makeHistograms("f.mha", "fh");
  makeHistograms("m.mha", "mh");

  // With origin 5, the moving blob at index 11 lies at 16 mm, 7 mm from the fixed one at 9 instead
  // of 2.
  const double origin[] = {5, 0, 0}, spacing[] = {1, 1, 0.5};
  moving->SetOrigin(origin);
  writeImage("m.mha", moving);
  const Outcome near = registerImages("-i 15x10");
  EXPECT_EQ(near.status, 0);
  // An overlapping image must not cause the warning that is expected for the distant one below.
  EXPECT_EQ(near.err, "");
  EXPECT_LT(distance(*fixed, *readImage<Image<3>>("output.mha")), before / 10);
  // The moving image now starts at 100 mm, while the fixed one ends at 19 mm. Without overlap
  // there is nothing to sample.
  const double farOrigin[] = {100, 0, 0};
  moving->SetOrigin(farOrigin);
  writeImage("m.mha", moving);
  EXPECT_TRUE(contains(registerImages("-i 1").err, "output.mha: contains only zeros"));

  // The histogram field is still that of the image after resampling to the fixed image's grid.
  const auto fine = makeImage<Image<3>>({{20, 20, 40}}, [](const itk::Index<3> &index) {
    // The same blob on slices half as thick: its centre is slice 20, which is 10 mm. Dividing by
    // 2.0 rather than 2 keeps the odd slices from being rounded to the even ones.
    return float(200 * std::exp(-(std::pow(index[0] - 11, 2) + std::pow(index[1] - 10, 2) +
                                  std::pow(index[2] / 2.0 - 10, 2)) /
                                25));
  });
  fine->SetSpacing(spacing);
  writeImage("m.mha", fine);
  EXPECT_EQ(registerImages("-i 15x10").status, 0);
  EXPECT_LT(distance(*fixed, *readImage<Image<3>>("output.mha")), before / 10);
}

TEST(DistributionWarp, TheTwoProgramsDifferOnlyInTheLinesOnChannels) {
  WorkingFolder folder;
  const itk::Size<3> size{{20, 20, 4}};
  writeImage("f.mha", makeImage<Image<3>>(size, blob<3>(9)));
  writeImage("m.mha", makeImage<Image<3>>(size, blob<3>(9)));
  makeHistograms("f.mha", "fh");
  makeHistograms("m.mha", "mh");
  const Outcome quiet = registerImages("-i 3 -O -o a.mha");
  // The options must equal those of the first run, including the output name, because the printed
  // settings are compared too.
  const Outcome verbose = registerImages("-i 3 -O -o a.mha", "distribution-warp-solver");
  ASSERT_EQ(quiet.status, 0) << quiet.out;
  std::string rest;
  int lines = 0;
  std::istringstream text(verbose.out);
  // Sorts the output into the counted channel lines and the rest. The line break removed by
  // getline is put back so that the rest can be compared as one text.
  for (std::string line; std::getline(text, line);)
    if (line == "Number of Channels: 16")
      lines++;
    else
      rest += line + "\n";
  EXPECT_EQ(rest, quiet.out);
  // One line for each voxel in each of the three iterations: 3 x 1600 = 4800.
  EXPECT_EQ(lines, 3 * 20 * 20 * 4);
}

TEST(DistributionWarp, ErrorsNameTheirCauseAndNothingIsWritten) {
  WorkingFolder folder;
  const itk::Size<3> size{{8, 8, 8}};
  // scan.nii.gz is a proper image, but it is passed as a list below, where a text file is
  // required.
  for (const char *name : {"f.mha", "m.mha", "h0000.mha", "h0001.mha", "scan.nii.gz"})
    writeImage(name, makeImage<Image<3>>(size, blob<3>(4)));
  writeImage("small.mha", makeImage<Image<3>>({{8, 8, 7}}, blob<3>(4)));
  // Same size as the others but turned, so a list that contains it is refused for its geometry
  // alone.
  writeImage("wide.mha", makeImage<Image<3>>(size, blob<3>(4), true));
  writeImage("smallfield.mha",
             makeImage<Field<3>>({{8, 8, 7}}, [](auto) { return itk::Vector<float, 3>(0.f); }));
  writeText("none", "");
  writeText("one", "h0000.mha");
  // The lists differ in their separators: line breaks with or without one at the end, and blanks.
  // The names are separated by any white space.
  writeText("two", "h0000.mha\nh0001.mha");
  writeText("short", "small.mha\nsmall.mha\n");
  writeText("mixed", "h0000.mha wide.mha");
  writeText("lost", "h0000.mha lost.mha h0001.mha");
  // Only the voxels with first index 0 are not numbers.
  writeImage("nan.mha", makeImage<Image<3>>(size, [](auto i) { return i[0] ? 1 : std::nanf(""); }));
  writeText("nan", "h0000.mha nan.mha");
  const std::string translation =
      "#Transform 0\nTransform: TranslationTransform_double_3_3\nParameters: 0 0 "
      "0\nFixedParameters:\n";
  // A well-formed file whose two transforms are each usable. What is refused is their number.
  writeText("t2.txt", "#Insight Transform File V1.0\n" + translation + translation);
  writeText(
      "flat.txt",
      "#Insight Transform File V1.0\n#Transform 0\nTransform: TranslationTransform_double_2_2\n"
      "Parameters: 0 0\nFixedParameters:\n");
  const struct {
    std::string lists, options, message;
  } cases[] = {
      {"-F two -M lost", "", "loading file:lost.mha...\nCould not read one of the input images.\n"},
      {"-F two -M nan", "", "nan.mha: a voxel is not a number"},
      {"-F two -M mixed", "", "Could not read one of the input images.\n"},
      {"-F short -M two", "", "Could not read one of the input images.\n"},
      {"-F two -M short", "", "Could not read one of the input images.\n"},
      {"-F two -M nolist", "", "Could not open file list:nolist\n"},
      {"-F scan.nii.gz -M two", "", "scan.nii.gz: this is a binary file, not a text file\n"},
      {"-F two -M two", "-b h0000.mha", "Could not read the input field.\n"},
      {"-F two -M two", "-p missing.txt", "Could not read the input transform.\n"},
      {"-F two -M two", "-p t2.txt",
       "The input transform file contains more than one transform.\n"},
      {"-F two -M two", "-p flat.txt", "Could not cast input transform to a usable transform.\n"},
      {"-F two -M two", "-e", "Histogram matching is not available.\n"},
      {"-F two -M two", "-a 1", "Unsupported update rule.\noption -a: 1 "},
      {"-F two -M two", "-t 1", "Unexpected error.\n"},
      {"-F two -M one", "", "Unexpected error.\n"},
      {"-F none -M none", "", "Unexpected error.\n"},
      {"-F two -M two", "-d -r small.mha", "You cannot compare the results with a true field in a"},
      {"-F two -M two", "-d -i 1 -r smallfield.mha", "Could not read the true field.\n"},
      {"-F two -M two", "-o missing/a.mha", "missing/a.mha: No such file or directory\n"},
  };
  // No case may leave an output.mha, and the folder is shared, so the successful run at the end
  // has to stay after this loop.
  for (const auto &c : cases) {
    const Outcome outcome = registerImages(c.options, "distribution-warp-alt", c.lists);
    EXPECT_EQ(outcome.status, 1) << c.lists << c.options;
    EXPECT_TRUE(contains(outcome.out + outcome.err, c.message)) << c.message << outcome.out;
    EXPECT_FALSE(exists("output.mha"));
  }
  // Without -d, the file given with -r is not read.
  EXPECT_EQ(registerImages("-i 1 -r missing", "distribution-warp-alt", "-F two -M two").status, 0);
}
