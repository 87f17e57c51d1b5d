#include "pressure-warp/settings.h"

#include <climits>
#include <cmath>

#include "lib/program/option_lines.h"
#include "lib/volume/volume_files.h"
#include "pressure-warp/ventricles.h"

namespace {

void readOffset(const char *value, Settings &s) {
  s.offset = numberOrZero<int>('o', value);
  if (s.offset != 0) return;
  puts("^G^G\n Offset must be >=1 --- Setting offset to 1");
  s.offset = 1;
}

void expectStrain(Settings &s) {
  if (s.strainGiven) fail("Please provide the -Q option first, then the -p option");
  s.numberIsStrain = true;
}

void readPressure(const char *value, Settings &s) {
  const float number = numberOrZero<float>('p', value);
  s.strain = s.numberIsStrain ? number : strainOfRatio(number);
  s.strainGiven = s.numberIsStrain || number != 0;
}

void readSourceMask(const char *value, Settings &s) {
  s.ventricles = true;
  s.sourceMask = value;
  // Names such as infant.vent begin with no number, whatever it looks like.
  if (readNumbers(value, &s.elasticity) < 1) s.elasticity = 0;
  printf("Will allow vetricular enlargement by an elasticity factor %f\n", s.elasticity);
}

void readPullWeight(const char *value, Settings &s) {
  const float percent = numberOrZero<float>('G', value);
  s.boundaryPull = true;
  s.pullWeight = std::fabs(percent) < 1 ? 1 : percent / 100;
  printf("Will allow gradient forces of weight %f\n", s.pullWeight);
}

void readGapFilling(const char *value, Settings &s) {
  const int filling = numberOrZero<int>('g', value);
  if (filling >= Settings::none && filling <= Settings::copied) s.gapFilling = filling;
}

void checkSizes(const Settings &s) {
  if (!(s.spacing >= 1)) fail("option -d: %g is below 1", s.spacing);
  if (s.spacing > s.side / 2 || s.side % s.wholeSpacing() != 0)
    fail("option -N: a side of %d is not twice the downsampling (-d %g) or a larger multiple of it",
         s.side, s.spacing);
  if (s.offset < 0) fail("option -o: %d is below 0", s.offset);
  if (s.fineness < 1 || s.fineness > 1000)
    fail("option -a: %d is not between 1 and 1000", s.fineness);
  if (s.sweeps > INT_MAX / 3) fail("option -I: %d sweeps are too many", s.sweeps);
  for (int radius : {s.smoothing, s.smallestRadius, s.largestRadius})
    if (radius > 1000) fail("options -S, -r and -R: a radius of %d voxels is too large", radius);
  requirePositive('L', s.laplacian);
}

void checkVentricles(const Settings &s) {
  if (s.boundaryPull && !s.ventricles)
    fail("option -G: the ventricles of both volumes are needed (-V and -v)");
  if (s.boundaryPull) requirePositive('z', s.sliceRatio);
  if (s.tumour && s.referenceMap && !s.ventricles)
    fail("option -c: with -E the tumour is needed (-V)");
  if (!s.ventricles) return;
  if (s.targetMask.empty())
    fail("ERROR: Cannot open file (-V needs the target's ventricles, too: option -v)");
  requirePositive('t', s.voxelRatio);
  requirePositive('e', s.closing);
  if (s.scaledStiffness && !(s.elasticity > 0))
    fail("option -H: %s does not begin with an elasticity factor above 0", s.sourceMask.c_str());
}

// The slices that the file holds, at least one.
int slicesIn(const std::string &path, int side) {
  requireFile(path);
  const InputFile file(path);
  const int slices = sliceCount(file, side, side, 1);
  if (slices == 0) failWithoutSlice(file, side, side);
  return slices;
}

}  // namespace

Settings readSettings(int argc, char **argv) {
  Settings s;
  const auto with = [&](void (*read)(const char *, Settings &)) {
    return [&s, read](const char *value) { read(value, s); };
  };
  float lambda = 20000;
  bool talairach = false;
  const auto number = [](char letter, const char *meaning, auto *setting) {
    return lenientLine(letter, meaning, setting);
  };
  readOptionLines(
      argc, argv, 5, "<brain> <brain.points> <target.points> <result> <target>",
      {number('N', "side of the slices, in voxels", &s.side),
       number('d', "grid points lie so many voxels apart; -N is a multiple of it", &s.spacing),
       {Option('o', with(readOffset)), "empty grid slices above and below the brain",
        textOf(&s.offset)},
       {Option('I',
               [&](const char *value) { s.sweeps = std::max(numberOrZero<int>('I', value), 0); }),
        "sweeps in which the brain settles", textOf(&s.sweeps)},
       number('L', "stiffness of the brain; 2000 is soft", &lambda),
       number('w', "how far a sweep moves a point, 1: into balance with its neighbours", &s.omega),
       number('b', "1: begin with the box around the points scaled onto the target's, 0: without",
              &s.boundary),
       {'E', "solve the way back, from the target to the brain; the point files change places",
        &s.referenceMap},
       {Option('V', with(readSourceMask)),
        "mask of the brain's ventricles, marked by 1; needs -v",
        {"<string>", ""}},
       {'v', "mask of the target's ventricles", &s.targetMask},
       {Option('p', with(readPressure)),
        "the ventricles become so many times larger; else the masks tell",
        {"<float>", ""}},
       {'Q', "the number of -p, which comes behind, is a strain", [&] { expectStrain(s); }},
       {switchWithValue('H', &s.scaledStiffness),
        "ventricles aren't as elastic as tissue; the name of -V begins with their share"},
       number('t', "distance of the slices by the width of a voxel", &s.voxelRatio),
       number('e', "radius of the closing that fills holes in the masks, in voxels", &s.closing),
       {'c', "the mask of -V is a tumour: 200 in the result, with -E 255", &s.tumour},
       {Option('G', with(readPullWeight)),
        "pull the ventricles' boundary onto the target's, too; 100: as strongly as points",
        {"<float>", ""}},
       number('z', "the same as -t for -G", &s.sliceRatio),
       number('r', "-G looks for boundary in a ball of this radius", &s.smallestRadius),
       number('R', "and of up to this radius, as long as there is too little", &s.largestRadius),
       number('m', "boundary voxels that are enough", &s.smallestMass),
       {'n', "only boundary that faces the same way counts for -G", &s.useNormals},
       number('i', "0: take voxels whole, 1: mix their values", &s.interpolation),
       {Option('g', with(readGapFilling)),
        "gaps in the result, with -i 0: 0 stay, 1 take a mean, 2 a neighbour's value",
        textOf(&s.gapFilling)},
       number('a', "samples of a voxel along each axis, with -i 1", &s.fineness),
       number('s',
              "lay over the result: 0 the target's voxels of 255, 1 those of 0 and 2, 2 nothing",
              &s.display),
       {switchWithValue('T', &talairach), "two slices for each of the target"},
       {'f', "write the positions and displacements of the grid points, too", &s.writeFields},
       {Option('D',
               [&](const char *value) {
                 s.writeDeformation = true;
                 s.deformationScale = numberOrZero<float>('D', value);
               }),
        "write the growth of the volume times this to the file deformation, too",
        {"<float>", ""}},
       {'W', "carry the points of this list along, into a file with .warped behind its name",
        &s.contours},
       {'O', "with -W: write no image", &s.contoursOnly},
       {'A', "write density maps of grey matter, white matter and ventricles, and no image",
        &s.tissueMaps},
       number('B', "what a voxel counts in them, and with -i 1 a count of -P", &s.roundOffScale),
       {'P', "the brain holds counts, which are kept; the result has 16 bits a voxel", &s.countMap},
       number('S', "radius to smooth the results of -A and -P, in voxels", &s.smoothing),
       {Option('l',
               [&](const char *value) {
                 s.placeLandmarks = true;
                 s.window = numberOrZero<int>('l', value);
               }),
        "place points by hand in outside programs first, which get this window",
        {"<int>", ""}},
       {'F', "with -l: take those of mixedlands000", &s.reuseLandmarks},
       ignoredOption('C', true),
       ignoredOption('M', true),
       ignoredOption('Z', false)},
      UnknownOption::showsUsage);
  s.input = argv[1];
  s.sourcePoints = argv[2];
  s.targetPoints = argv[3];
  s.output = argv[4];
  s.target = argv[5];
  s.laplacian = lambda / 100000;
  s.talairach = talairach ? 2 : 1;

  if (s.tissueMaps && s.countMap) fail("You can only map Tissue volumes or PET counts, not both");
  checkSizes(s);
  checkVentricles(s);
  return s;
}

void requireFile(const std::string &path) {
  if (!canOpen(path)) fail("ERROR: Cannot open file %s", path.c_str());
}

void measureVolumes(Settings &s) {
  requireFile(s.sourcePoints);
  requireFile(s.targetPoints);
  printf("IMAGE_SIZE=%d\n", s.side);
  s.otherSlices = slicesIn(s.target, s.side);
  s.solvedSlices = slicesIn(s.input, s.side);
  if (s.referenceMap) std::swap(s.otherSlices, s.solvedSlices);
  printf("Z_SIZE=%d       Z_SIZE1=%d\n", s.solvedSlices, s.otherSlices);
}

void layGrid(Settings &s) {
  printf("ORIGINAL Z_SIZE=%d\n", s.solvedSlices);
  const int d = s.wholeSpacing();
  s.gridSide = s.side / d;
  const long long slices = (s.solvedSlices + d - 1LL) / d + 2LL * s.offset;
  if (slices > INT_MAX) fail("option -o: %d slices are too many", s.offset);
  s.gridSlices = int(slices);
  printf("Z_SIZE=%d\n", s.gridSlices);
}
