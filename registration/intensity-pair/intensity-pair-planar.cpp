// Registers one grey-level slice to another. Treats them as volumes with a single slice, without
// displacements across slices.
#include "lib/volume/plane_edges.h"
#include "registration/intensity-pair/grey_pair.h"

namespace {

// The offsets of a square, centre first.
std::vector<Ivector3d> offsetsInPlane(int side) {
  // remove_if keeps the relative order of what remains, so the square is listed in the order that
  // offsetsByShell gave, and the centre stays first.
  std::vector<Ivector3d> offsets = offsetsByShell(side);
  offsets.erase(
      std::remove_if(offsets.begin(), offsets.end(), [](const Ivector3d &o) { return o.z != 0; }),
      offsets.end());
  return offsets;
}

// Compares only the edge strengths and the intensities.
float planarSimilarity(const IntensityAttribute &a, const IntensityAttribute &b) {
  // The two factors are multiplied, so a poor agreement in either one pulls the result down. The
  // attributes taken from the surrounding disc play no part here.
  return likeness(a.edge, b.edge) * likeness(a.grey, b.grey);
}

struct Range {
  int min, max;
};
// The 1st and 99th percentiles of the differences between two images. shares[d + 255] is the
// fraction of the pixels with the difference d.
Range middleOf(const std::vector<float> &shares) {
  // The walk starts at the lowest possible difference, whose share is already in sum. Index d +
  // 255 therefore runs from 0 to 510.
  int d = -255;
  float sum = shares[0];
  // Both calls share d and sum, so the second walk continues where the first one stopped. This
  // makes max at least as large as min, and it needs min to be computed first. The limit d < 255
  // ends a walk whose condition is never met through rounding.
  auto walkUntil = [&](auto reached) {
    while (!reached() && d < 255) sum += shares[++d + 255];
    return d;
  };
  // With shares of 0.005 at -3, 0.02 at -2 and nothing below, the sum passes 0.01 at -2, so min is
  // -2. The walk for max then goes on from there until 0.99 is reached.
  const int min = walkUntil([&] { return sum > 0.01; }),
            max = walkUntil([&] { return sum >= 0.99; });
  printf("Max=%d Min=%d\n", max, min);
  return {min, max};
}

}  // namespace

// Supplies the planar case of the steps in a registration: reading, sampling size, attributes,
// comparison of pixels, smoothing and output. Slices are removed from each neighbourhood used for
// attributes and search, and the rate in wholeRate_ links the size of the grid, the padding and
// the names of the output.
struct PlanarPair final : GreyPair {
  int Pad = 0, AdditionalSmth = 3;

  PlanarPair() {
    settings.search_resolution = 2;
    settings.edges.leastStartPercent = 0.05f;
    const std::string pixels =
        "the images must have one byte per pixel, and 256 x 256 pixels or the size given by -X";
    files = "<model.original.image> <obj.original.image>" +
            usageNotes(pixels, "DeformationField.3D.img.1", "the model to the subject (obj)") +
            " Try -R 0.1, which is often more accurate.";
    expectedInput = "; " + pixels;
    modelRead = "modle image";
    subjectRead = "object image";
    backgroundInShares_ = Background::counts;
    mostSubjectVoxels = 5000;
    allCount = true;
    dimensions = 2;
    localDivisor = 1;
  }
  OptionLines options() override {
    return joined(
        {without("as", searchOptions(settings)),
         edgePairOptions(),
         {{'s', subsampling(settings), &wholeRate_,
           [&] {
             // The rate is kept twice: as an integer for the divisions in gridSize and
             // clearBorder, and in the settings for hierarchicalSmoothing. Setting both here keeps
             // them equal. It must be positive because those functions divide by it.
             settings.XYZres = wholeRate_;
             requirePositive('s', wholeRate_);
           }},
          {'p', "width of the padding around the image, in pixels; edges there are ignored", &Pad},
          hierarchicalOption('a', AdditionalSmth)}});
  }
  void printSettings() const override {
    printf(
        "\n\n search_resolution=%d\n iter=%d\n Deform_RATE=%f\n "
        "MatchingDegreeOfMdlOnImgEdge=%f\n",
        settings.search_resolution, settings.iterations, settings.Deform_RATE,
        settings.MatchingDegreeOfMdlOnImgEdge);
    printf(" smoothFactor=%f\n", settings.smoothFactor);
    printf(" Model directory: %s\n", settings.statistics.MdlDirtory.c_str());
    printf(" Sampling rate: %d\n", wholeRate_);
    printEdgePairSettings();
    printf(" Pad=%d\n", Pad);
    printf(" AdditionalSmth=%d\n", AdditionalSmth);
  }

  Volume<unsigned char> read(const std::string &path) const override {
    return ReadImg<unsigned char>(path, settings.Img_XY, settings.Img_XY, 1);
  }
  WorkingGrid gridSize(const Volume<unsigned char> &) const override {
    // The integer division drops a remainder: 256 pixels at a rate of 3 give a grid of 85 x 85.
    const int side = settings.Img_XY / wholeRate_;
    printf("Im_XY=%d\n", settings.Img_XY);
    printf("image_size=%d\n\n", side);
    return {side, 1};
  }

  // The order of the steps matters. Grey values and disc statistics come first, then the edges,
  // then the normalisation. The border is cleared before the last threshold search, so that edges
  // in the padding do not use up the share of driving pixels.
  Volume<IntensityAttribute> computeAttributes(const Volume<unsigned char> &grey, int radius,
                                               Role role,
                                               IntensityThresholds &thresholds) override {
    auto attributes = attributesWith(&IntensityAttribute::grey, grey);
    puts("Compute geometric features for each edge voxel.");
    // Dropping the offsets with z != 0 leaves the disc through the centre. The others would point
    // to slices that this volume does not have.
    std::vector<Fvector3d> disc = calculate_hood_special(radius);
    disc.erase(
        std::remove_if(disc.begin(), disc.end(), [](const Fvector3d &o) { return o.z != 0; }),
        disc.end());
    printf("bubble_size=%d, pixelNumInBubble=%d\n", radius, int(disc.size()));
    // A margin across slices would exclude the only slice, so it is 0. Inside the slice, pixels
    // nearer to the border than the radius are left out because their disc would extend beyond the
    // image.
    const Margins margins = {0, radius};
    describeGreyValues(attributes, disc, margins, Background::counts);
    auto strengths = Volume<unsigned char>::like(attributes);
    detectInPlanes(grey, Planes::slices, strengths, ByteEdges(settings.edges.CannyGuassianSigma));
    // The weakest edge strength to keep comes from the counts over the whole image. The padding
    // still takes part here, since clearBorder runs later.
    thresholds.CannyMinimalRequiredEdgeValue =
        weakestEdgeKept(countValues(strengths), settings.edges.PercentOfLowCannyEdge);
    setByte(attributes, &IntensityAttribute::edge, strengths);
    IntensityAttribute greatest = greatestOfModel(attributes, margins, role);
    greatest.grey = 255;  // intensities are not normalised
    normaliseAttributes(attributes, margins, greatest, Background::counts);
    clearBorder(attributes);
    SearchThresholdForObtainingTopXPercentOfDrivingVoxels(
        {&attributes}, thresholds, settings.edges.StartPercent, Background::counts);
    return attributes;
  }
  void printUnusedSearchArea() const override {
    // The integer division makes the side odd, so that the square has a centre: a
    // search_resolution of 2 or 3 gives 5, and 4 gives 7.
    printSearchArea(offsetsInPlane(settings.search_resolution / 2 * 2 + 3));
  }

  // Reads a planar field file: the number of rows and columns as one integer, then two floats per
  // pixel.
  Volume<Fvector3d> readField() const override {
    InputFile file(fieldFile);
    const int side = file.value<int>();
    // The length must fit the side exactly: 256 needs 4 + 8 * 65536 = 524292 bytes. The test for
    // side < 1 is needed as well, because a negative side has the same square as a positive one.
    // 8LL makes the product 64 bits wide.
    if (side < 1 || file.length() != 4 + 8LL * side * side)
      fail("%s: is not the field of a slice of %d x %d pixels", fieldFile, side, side);
    // The slice is stored twice, because interpolation needs a next slice.
    Volume<Fvector3d> field(side, side, 2);
    std::vector<Fvector2d> row(side);
    for (int i = 0; i < side; i++) {
      // Rows are read one at a time into a planar buffer, since the file has no z. The
      // displacement across slices is set to 0 in both copies.
      file.readAll(row.data(), side);
      for (int j = 0; j < side; j++) field[0][i][j] = field[1][i][j] = {row[j].x, row[j].y, 0};
    }
    return field;
  }
  void takeOver(const Volume<Fvector3d> &previous, Volume<Fvector3d> &field) const override {
    printf("Last_image_size=%d ", previous.rows());
    // With 64 rows before and 128 now, the ratio is 0.5. The factor for the displacements is then
    // 1 at confidence 0, 1.8 at 0.8 and 2 at 1, where lengths in pixels grow fully with the grid.
    const float ratio = float(previous.rows()) / field.rows(),
                confidence = settings.ConfidenceOnLastDeformation;
    carryField(previous, ratio, (1 - confidence) + double(confidence) * (1 / ratio), field);
    // Enlarged displacements can point beyond the border of the new grid, so they are limited
    // after the transfer.
    clampToVolume(field);
  }
  void writeField(const Run &run) const override {
    const int side = run.field.rows();
    // The layout must stay the one that readField expects: the side as an integer, then x and y as
    // floats for each pixel. The z component is dropped.
    OutputFile file(fieldFile);
    file.value(side);
    for (const Fvector3d &v : run.field) file.value(Fvector2d{v.x, v.y});
    file.close();
    WriteImg("DeformationField.3D.img." + std::to_string(wholeRate_), run.field);
    // At a rate of 1 the grid has as many pixels per side as the images, so the difference images
    // are written only then.
    if (wholeRate_ == 1) SaveDifferenceImg(run);
  }

  // Falls linearly from 0.8 at ratio 0 through 0.55 at 0.5 to 0.3 at ratio 1, so matching is
  // strict at first and tolerant later.
  float threshold(float ratio) const override { return (1 - ratio) * 0.5 + 0.3; }
  // All three tests must pass, in this order: the edge class, the similarity of the edges, and
  // last the product of edge and intensity agreement. The same threshold serves the last two.
  bool attracts(const IntensityAttribute &model, const IntensityAttribute &subject,
                float threshold) const override {
    return sameEdgeClass(model, subject) && similarEdges(model, subject, threshold) &&
           planarSimilarity(model, subject) > threshold;
  }
  bool matches(const IntensityAttribute &model, const IntensityAttribute &subject, float threshold,
               float &similarity) const override {
    if (!sameEdgeClass(model, subject)) return false;
    // The yes or no of attracts becomes 1 or 0, so every accepted match has the same similarity of
    // 1, however close the pixels are.
    similarity = attracts(model, subject, threshold);
    return similarity != 0;
  }
  float agreement(const IntensityAttribute &model,
                  const IntensityAttribute &subject) const override {
    return planarSimilarity(model, subject);
  }
  bool countsMore(const IntensityAttribute &model) const override { return model.edge != 0; }

  bool computesForces(float ratio) const override { return ratio <= 0.5; }
  Fvector3d displacementByForce(const Fvector3d &force, const Fvector3d &start,
                                const Fvector3d &now, float, int) const override {
    // The result is relative to the present position, so that the pixel ends at start + force.
    // With start 10, now 12 and force 3 it is 1, which leads to 13. The other two arguments are
    // not used.
    return force + start - now;
  }
  std::vector<Ivector3d> offsets(int side, const VoxelProportions &) const override {
    std::vector<Ivector3d> offsets = offsetsInPlane(side);
    printSearchArea(offsets);
    return offsets;
  }
  float distance(const Ivector3d &o) const override {
    // Half the city-block distance: the offset (2, 1) gives 1.5. Dividing by 2.0 keeps the half,
    // and z can be ignored because the offsets lie in the plane.
    return (std::abs(o.x) + std::abs(o.y)) / 2.0;
  }
  Candidates candidates(int reach, int increment) const override {
    return candidatesInPlane(reach, increment);
  }
  float localShare(float) const override { return 1; }

  void printSubvolume() const override {
    printSearchArea(offsetsInPlane(41));
    puts("Subvolume num:41 with rad 1681");
  }
  void printDegree(int pixel, const Match &match) const override {
    printf("s=%d  WtDegree=%f  DrivingVoxelSimilarity=%f\n", pixel, match.degree, match.similarity);
  }
  void printUpdate(int pixels, int pixel, const Match &match) const override {
    printf("%d->   OL(%d)=%f: (%f,%f)\n", pixels, pixel, match.degree, match.displacement.x,
           match.displacement.y);
  }

  void smoothField(Run &run) const override { smooth(run.field, 1); }
  // One pass is always made, and the configured passes are added to it: SmoothingTimes = 3 gives
  // four in total. The test avoids a second group of log lines when there is nothing to add.
  void smoothAfterStep(Run &run) const override {
    smoothField(run);
    if (settings.smoothing.SmoothingTimes > 0) smooth(run.field, settings.smoothing.SmoothingTimes);
  }
  void correctPositions(Run &) const override {}
  void afterStep(Run &run, int iteration) const override {
    const int times =
        hierarchicalSmoothing(AdditionalSmth, settings.XYZres, run.ratio_iteration, iteration);
    // Each extra pass goes through smoothField, so each one writes its own lines to the log.
    for (int i = 0; i < times; i++) smoothField(run);
  }
  void saveWarped(const Run &run, const Stage &stage) const override {
    WriteImg(resultName("Warped.OriginalImg.sample", stage) + ".raw", warpedSubject(run));
  }

 private:
  // Works on the field in place, so each pass starts from the result of the one before it.
  static void smooth(Volume<Fvector3d> &field, int times) {
    puts("smoothing ...");
    printSearchArea(offsetsInPlane(3));
    for (int pass = 0; pass < times; pass++)
      smoothInPlace(field, offsetsByShell(3), PlainSmoothing{0.5f});
    puts("End");
  }

  // Clears all attributes except the intensity in the padding and in the one or two pixels next to
  // it, so that no pixels are selected there.
  void clearBorder(Volume<IntensityAttribute> &attributes) const {
    // Pad is in pixels of the image and is converted to pixels of the grid. With Pad = 8, a rate
    // of 2 and 128 rows, band is 5, and rows 0 to 5 and 123 to 127 are cleared, as are the same
    // columns.
    const int n = attributes.rows(), band = Pad / wholeRate_ + 1;
    auto isBorder = [=](int at) { return at <= band || at >= n - band; };
    for (int i = 0; i < n; i++)
      for (int j = 0; j < n; j++)
        if (isBorder(i) || isBorder(j))
          attributes[0][i][j] = {attributes[0][i][j].grey, 0, 0, 0, 0};
  }

  static Volume<unsigned char> warpedSubject(const Run &run) {
    return warpVolume(byteOf(run.subject, &IntensityAttribute::grey), run.field, false);
  }

  // Writes two difference images: the model minus the warped subject, and the model minus the
  // original subject. Both have the same intensity range, so that they can be compared.
  static void SaveDifferenceImg(const Run &run) {
    const auto model = byteOf(run.model, &IntensityAttribute::grey), warped = warpedSubject(run);
    // Differences of two bytes run from -255 to 255, which makes 511 bins. The bytes are promoted
    // to int before the subtraction, so negative differences survive, and adding 255 turns them
    // into indices.
    std::vector<float> shares(511);
    for (size_t i = 0; i < model.size(); i++) shares[model.data()[i] - warped.data()[i] + 255]++;
    // middleOf compares running sums with 0.01 and 0.99, so the counts must become fractions
    // first.
    for (float &share : shares) share /= model.size();
    // The range comes from the warped subject alone and is then used for both images by the lambda
    // below.
    const Range range = middleOf(shares);
    auto write = [&](const char *path, const Volume<unsigned char> &subject) {
      auto image = Volume<unsigned char>::like(model);
      // With a range from -20 to 30 the width is 50, and a difference of 5 becomes 25 / 50 * 255 =
      // 127.5. Differences outside the range fall below 0 or above 255, hence the call of
      // limitToVoxel. Equal percentiles give a width of 0, and the division is then skipped.
      const float width = range.max - range.min;
      if (width != 0)
        for (size_t i = 0; i < model.size(); i++)
          image.data()[i] = limitToVoxel<unsigned char>(
              float(model.data()[i] - subject.data()[i] - range.min) / width * 255.0f);
      WriteImg(path, image);
    };
    write("Diff.img.raw", warped);
    write("Diff.before.img.raw", byteOf(run.subject, &IntensityAttribute::grey));
  }

  // The sampling rate, in pixels of the image per pixel of the grid. The option s sets it together
  // with settings.XYZres.
  int wholeRate_ = 1;
};

int main(int argc, char **argv) {
  PairRegistration<PlanarPair>().run(argc, argv);
}
