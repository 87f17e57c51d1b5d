/*
 * Turns the command line into a filled Settings object and then derives the volume and grid sizes
 * from it. readSettings lets an option table write into the settings, directly or through the
 * small reader functions, then copies the five file names, converts two raw values and runs the
 * consistency checks. measureVolumes takes the slice counts from the files, and layGrid turns them
 * into grid dimensions. The three must run in that order, because layGrid divides by a spacing
 * that the checks have limited and needs the measured slice count. Bad values end the program
 * through fail, so later code relies on the checked ranges.
 */
#include "pressure-warp/settings.h"

#include <climits>
#include <cmath>

#include "lib/field/field_files.h"
#include "lib/program/option_lines.h"
#include "lib/volume/volume_files.h"
#include "pressure-warp/ventricles.h"

namespace {

// Only 0 is replaced by 1 here. A negative offset is stored as it is and ends the program later,
// in checkSizes. Without -o, the default from Settings stays.
void readOffset(const char *value, Settings &s) {
  s.offset = numberOrZero<int>('o', value);
  if (s.offset != 0) return;
  puts("^G^G\n Offset must be >=1 --- Setting offset to 1");
  s.offset = 1;
}

// readPressure converts its number at once, depending on numberIsStrain. A -Q that came after -p
// could not undo that conversion, so it is refused.
void expectStrain(Settings &s) {
  if (s.strainGiven) fail("Please provide the -Q option first, then the -p option");
  s.numberIsStrain = true;
}

// Without -Q the number is a volume ratio: 1.5 becomes a strain of (1.5 - 1) * 1.66 = 0.83. With
// -Q, 1.5 is the strain itself.
void readPressure(const char *value, Settings &s) {
  const float number = numberOrZero<float>('p', value);
  s.strain = s.numberIsStrain ? number : strainOfRatio(number);
  // A ratio of 0 means "not given", so ventricularStrain takes the ratio from the masks. A strain
  // of 0 is a real request and counts as given.
  s.strainGiven = s.numberIsStrain || number != 0;
  if (s.strainGiven && !s.numberIsStrain) warnAboutLimits("option -p", number);
}

// The one value serves twice: all of it is the path of the mask, and a number at its start is the
// elasticity. A name such as 0.5vent sets 0.5. A name without a leading number sets 0, which
// checkVentricles rejects if -H needs the elasticity.
void readSourceMask(const char *value, Settings &s) {
  s.ventricles = true;
  s.sourceMask = value;
  // "inf" and "nan" are not read as numbers: the name may be infant.vent.
  if (readNumbers(value, &s.elasticity) < 1) s.elasticity = 0;
  printf("Will allow vetricular enlargement by an elasticity factor %f\n", s.elasticity);
}

void readPullWeight(const char *value, Settings &s) {
  const float percent = numberOrZero<float>('G', value);
  s.boundaryPull = true;
  // Percent becomes a factor, so 50 gives 0.5. A magnitude below 1, including 0, gives the full
  // weight 1, so -G cannot be switched off by its value.
  s.pullWeight = std::fabs(percent) < 1 ? 1 : percent / 100;
  printf("Will allow gradient forces of weight %f\n", s.pullWeight);
}

void readGapFilling(const char *value, Settings &s) {
  const int filling = numberOrZero<int>('g', value);
  // A number outside 0 to 2 is dropped without a message, and the earlier setting stays.
  if (filling >= Settings::none && filling <= Settings::copied) s.gapFilling = filling;
}

// The order matters: each check may rely on those before it, because fail does not return.
void checkSizes(const Settings &s) {
  // Written as a negated comparison so that NaN is refused, too. From here on, wholeSpacing is at
  // least 1 and can be a divisor.
  if (!(s.spacing >= 1)) fail("option -d: %g is below 1", s.spacing);
  // The first condition also refuses a side of 0 or less and keeps the grid at 2 or more points
  // per side, which the start map needs because it divides by gridSide - 1. The second uses the
  // spacing without its fraction. With -N 256 and -d 4 the remainder is 0 and the grid has 64
  // points per side.
  if (s.spacing > s.side / 2 || s.side % s.wholeSpacing() != 0)
    fail("option -N: %d must be a multiple of the grid spacing (-d %g) and at least twice as large",
         s.side, s.spacing);
  // 0 cannot come from -o, since readOffset has already made it 1.
  if (s.offset < 0) fail("option -o: %d is below 0", s.offset);
  if (s.fineness < 1 || s.fineness > 1000)
    fail("option -a: %d is not between 1 and 1000", s.fineness);
  // The sweep counter runs on through the stages: expand_vents ends at 2 * sweeps, and -G adds the
  // same number again. The limit keeps three times the number within an int.
  if (s.sweeps > INT_MAX / 3) fail("option -I: %d sweeps are too many", s.sweeps);
  for (int radius : {s.smoothing, s.smallestRadius, s.largestRadius})
    if (radius > 1000) fail("options -S, -r and -R: a radius of %d voxels is too large", radius);
  // Tests the scaled value, so readSettings must have converted -L before it calls this function.
  requirePositive('L', s.laplacian);
}

// Checks the options that depend on each other. This has to wait until the whole command line is
// read, because -V, -v, -G, -c and -H may come in different orders.
void checkVentricles(const Settings &s) {
  if (s.boundaryPull && !s.ventricles)
    fail("option -G: requires the ventricles of both volumes (-V and -v)");
  // The ratio matters only to the search of -G, so a bad -z without -G is let through.
  if (s.boundaryPull) requirePositive('z', s.sliceRatio);
  if (s.tumour && s.referenceMap && !s.ventricles)
    fail("option -c: with -E, requires a mask of the tumour (-V)");
  // Without -V the mask settings below are not needed, so their values are not checked. A lone -v
  // only causes a warning.
  if (!s.ventricles) {
    if (!s.targetMask.empty()) warn("option -v: is ignored without -V");
    return;
  }
  if (s.targetMask.empty())
    fail("ERROR: Cannot open file (-V needs the target's ventricles, too: option -v)");
  requirePositive('t', s.voxelRatio);
  requirePositive('e', s.closing);
  // stiffening divides by the elasticity, so 0 must not get through. This also catches the 0 that
  // readSourceMask stores for a name without a number.
  if (s.scaledStiffness && !(s.elasticity > 0))
    fail("option -H: %s does not begin with an elasticity factor above 0", s.sourceMask.c_str());
}

// Returns the number of slices in the file. Ends the program if there is none.
int slicesIn(const std::string &path, int side) {
  // Tested first, so that a missing file is reported by its path before its length is used.
  requireFile(path);
  const InputFile file(path);
  const int slices = sliceCount(file, side, side, 1);
  // At least one slice is guaranteed to the caller, so layGrid never starts from an empty volume.
  if (slices == 0) failWithoutSlice(file, side, side);
  return slices;
}

}  // namespace

Settings readSettings(int argc, char **argv) {
  Settings s;
  // Adapts a reader function to a callback that takes the value alone. The callback keeps a
  // reference to s, so it may only be used while this function runs.
  const auto with = [&](void (*read)(const char *, Settings &)) {
    return [&s, read](const char *value) { read(value, s); };
  };
  // Holds -L in the units of the command line. It is divided by 100000 after the options are read,
  // so the default 20000 becomes 0.2.
  float lambda = 20000;
  bool talairach = false;
  // The pointer type is left open so that the same helper serves int and float settings.
  const auto number = [](char letter, const char *meaning, auto *setting) {
    return lenientLine(letter, meaning, setting);
  };
  // Table entries store into s as the options are read. The two locals, lambda and talairach, are
  // converted only afterwards.
  readOptionLines(
      argc, argv, 5,
      "<brain> <brain.points> <target.points> <result> <target>" + pointListFormat +
          " Both can be empty.\n\tPulls the brain's first point towards the target's first point, "
          "and so on. Writes <result>.correspondence, or <result>.pressure with -V.\n\tAlso writes "
          "the displacement of each voxel, in units of the grid spacing (-d), to "
          "<brain>.vector_field_full_correspondence or <brain>.vector_field_full_pressure.\n\tThe "
          "outermost voxels of the result are empty, up to n on each side with -d n: pad volumes "
          "if tissue reaches them.\n\tWith -A, -O or -P, the exit status is 1 even on success.",
      {number('N', "width and height of the slices, in voxels", &s.side),
       number('d',
              "spacing of the elastic grid, in voxels; must divide -N; finer grids need more "
              "sweeps (-I)",
              &s.spacing),
       {Option('o', with(readOffset)),
        "number of empty grid slices added at each end, above and below the brain",
        textOf(&s.offset)},
       {Option('I',
               [&](const char *value) { s.sweeps = std::max(numberOrZero<int>('I', value), 0); }),
        "number of relaxation sweeps; -G adds the same number again", textOf(&s.sweeps)},
       number('L',
              "stiffness of the brain; with lower values, such as 2000, it follows the landmarks "
              "more closely",
              &lambda),
       number('w', "over-relaxation factor; values above 1 converge faster but may diverge",
              &s.omega),
       number('b',
              "1: first fit the bounding box of the brain's landmarks to that of the target's; 0: "
              "don't, which is better if only part of the brain has landmarks",
              &s.boundary),
       {'E',
        "compute the displacements from the target to the brain; you must then give the target's "
        "points before the brain's, and exchange the masks of -V and -v; don't combine with -i 1, "
        "-A, -P or -W, which would move everything the wrong way",
        &s.referenceMap},
       {Option('V', with(readSourceMask)),
        "mask of the brain's ventricles, 1 inside; requires -v",
        {"<string>", ""}},
       {'v', "mask of the target's ventricles, 1 inside", &s.targetMask},
       {Option('p', with(readPressure)),
        "factor by which the ventricles' volume grows, 0.3 to 4, by default taken from the masks; "
        "small ventricles change less if the grid is coarse (-d)",
        {"<float>", ""}},
       {'Q', "read -p as a strain, not a ratio; must come before -p", [&] { expectStrain(s); }},
       {switchWithValue('H', &s.scaledStiffness),
        "give the ventricles an elasticity of their own, relative to tissue: the file name given "
        "to -V must begin with this number"},
       number('t', "slice spacing divided by voxel width, for the pressure", &s.voxelRatio),
       number('e',
              "radius of the closing that fills holes in the masks, in voxels; with -G, the masks "
              "are only dilated",
              &s.closing),
       {'c', "the mask given to -V is a tumour, drawn into the result as 200 (255 with -E)",
        &s.tumour},
       {Option('G', with(readPullWeight)),
        "also pull the ventricles' boundary onto the target's; strength as a percentage of a "
        "landmark's pull; values below 1 are read as 100. For ventricles that shrink, add -p 1",
        {"<float>", ""}},
       number('z', "slice spacing divided by voxel width, for the search of -G", &s.sliceRatio),
       number(
           'r',
           "initial radius of the ball in which -G searches for the target's boundary, in voxels",
           &s.smallestRadius),
       number('R',
              "largest radius of the ball for -G, which grows until it contains enough boundary "
              "voxels (-m)",
              &s.largestRadius),
       number('m', "number of boundary voxels at which the ball for -G stops growing",
              &s.smallestMass),
       {'n', "with -G, weight boundary voxels by how well their normals match the brain's",
        &s.useNormals},
       number('i', "interpolation: 0 = nearest neighbour, 1 = weighted mean", &s.interpolation),
       {Option('g', with(readGapFilling)),
        "with -i 0, fill gaps in the result: 0 = no, 1 = with the neighbours' mean, 2 = with a "
        "neighbour's value",
        textOf(&s.gapFilling)},
       number('a', "samples per voxel along each axis, for -i 1 and for the displacement field",
              &s.fineness),
       number('s',
              "overlay on the result: 0 = target voxels of value 255, 1 = target voxels of value 0 "
              "or 2, 2 = nothing",
              &s.display),
       {switchWithValue('T', &talairach), "write two slices per slice of the target"},
       {'f', "also write the positions and displacements of the grid points", &s.writeFields},
       {Option('D',
               [&](const char *value) {
                 // The flag is set by the option's presence, so the field is requested even if the
                 // factor is 0.
                 s.writeDeformation = true;
                 s.deformationScale = numberOrZero<float>('D', value);
               }),
        "also write the local volume change, times this factor, to a file named 'deformation': one "
        "byte per cell of the elastic grid, 0 at landmarks",
        {"<float>", ""}},
       {'W', "also warp the points in this file; the result has .warped appended to the file name",
        &s.contours},
       {'O', "with -W: write no image", &s.contoursOnly},
       {'A',
        "write density maps instead of an image: <result>.gm (grey matter, label 150), .wm (white "
        "matter, 250) and .vn (ventricles, 50)",
        &s.tissueMaps},
       number('B',
              "value that one voxel adds to a density map (-A); with -i 1, also the value that one "
              "count adds to the result of -P",
              &s.roundOffScale),
       {'P',
        "treat voxel values, one byte each, as counts and preserve their sum; writes <result>, "
        "with 16 bits per voxel",
        &s.countMap},
       number('S', "smoothing radius for -A and -P, in voxels", &s.smoothing),
       {Option('l',
               [&](const char *value) {
                 // As with -D, the option's presence turns the step on, and its number only sets
                 // the window.
                 s.placeLandmarks = true;
                 s.window = numberOrZero<int>('l', value);
               }),
        "first place landmarks by hand in external programs; the value is the window for "
        "split_markers",
        {"<int>", ""}},
       {'F', "with -l: reuse the landmarks in the file mixedlands000", &s.reuseLandmarks},
       ignoredOption('C', true),
       ignoredOption('M', true),
       ignoredOption('Z', false)},
      UnknownOption::showsUsage);
  // These positions are read without a check of argc, so this must stay after readOptionLines,
  // which is told to expect five arguments.
  s.input = argv[1];
  s.sourcePoints = argv[2];
  s.targetPoints = argv[3];
  s.output = argv[4];
  s.target = argv[5];
  s.laplacian = lambda / 100000;
  // The switch becomes a multiplier for outputSlices: with 2, a target of 60 slices gives 120.
  s.talairach = talairach ? 2 : 1;

  if (s.tissueMaps && s.countMap) fail("You can only map Tissue volumes or PET counts, not both");
  // Only a warning, because the run may still produce other results. It is skipped if no image is
  // made, as with -A or -P.
  if (s.makesImage() && s.interpolation != Settings::nearest &&
      s.interpolation != Settings::weighted)
    warn("option -i: %d is neither 0 nor 1, so the image will be empty", s.interpolation);
  // Both checks need the finished settings, including the converted laplacian.
  checkSizes(s);
  checkVentricles(s);
  return s;
}

void requireFile(const std::string &path) {
  if (!canOpen(path)) fail("ERROR: Cannot open file %s", path.c_str());
}

// Checks the landmark files first, so that a wrong path stops the run before the volumes are
// opened. Needs the side from readSettings, since the slice count depends on it.
void measureVolumes(Settings &s) {
  requireFile(s.sourcePoints);
  requireFile(s.targetPoints);
  printf("IMAGE_SIZE=%d\n", s.side);
  s.otherSlices = slicesIn(s.target, s.side);
  s.solvedSlices = slicesIn(s.input, s.side);
  // The grid has to cover the target with -E, so the counts change places. With 100 slices in the
  // input and 120 in the target, solvedSlices becomes 120 and otherSlices 100.
  if (s.referenceMap) std::swap(s.otherSlices, s.solvedSlices);
  printf("Z_SIZE=%d       Z_SIZE1=%d\n", s.solvedSlices, s.otherSlices);
}

// Needs solvedSlices from measureVolumes and a spacing that has passed checkSizes.
void layGrid(Settings &s) {
  printf("ORIGINAL Z_SIZE=%d\n", s.solvedSlices);
  const int d = s.wholeSpacing();
  s.gridSide = s.side / d;
  // Rounds up, so that a partly filled last layer still gets a grid slice, then adds the empty
  // slices at both ends. With d = 4 and an offset of 5, 124 slices give 31 + 10 = 41, and 125 give
  // 42. The sum is a long long because a huge -o would overflow an int before the test below.
  const long long slices = (s.solvedSlices + d - 1LL) / d + 2LL * s.offset;
  if (slices > INT_MAX) fail("option -o: %d slices are too many", s.offset);
  s.gridSlices = int(slices);
  printf("Z_SIZE=%d\n", s.gridSlices);
  // With d slices or fewer, the rounded count is 1, so the data fills no more than a single grid
  // slice.
  if (s.makesImage() && s.solvedSlices <= d)
    warn("option -d: %d slices are too few for a grid spacing of %d, so the image will be empty",
         s.solvedSlices, d);
}
