#include "pressure-warp/settings.h"

#include <climits>
#include <cmath>

#include "lib/program/command_line.h"
#include "lib/volume/volume_files.h"
#include "pressure-warp/ventricles.h"

namespace {

constexpr char usage[] =
    R"(Usage: transform input_img inp_bound1 inp_bound2 out_img  data_edge_1 
-N image_size 
-I ITER  
-C num_cort_points  
-f output deformation field 
-L lambda (default:20,000)
-M mu (default:10,000)
-o offset  
-s (0-> show outlines   1-> show target data and not outline, other-> show only warped data ) 
-b (0->no B.Cs, 1-> B.C.'s)  
-r(center_mass_rad_min) -R(center_mass_rad_max) 
-d downsampling (2, 4)  
-Q (the number input with -p is used as stress, not as volumetric change)
-p pressure   
-T (1->Tal. space)  
-V (6chars) ventricles being warped  -v target ventricles 
-G <grad_force_weight*100> (enter 0 for default 100)
-m (min_bnd_mass)  
-t voxelratio (default: 1.5) 
-n (use normals in ven forces) 
-l window (for landmark placement) -F (for reading the file mixedlands000 containing the landmarks) 
-z voxel_size of the image being warped (default: 1.5/0.94)
-i interpolation scheme (0->NNB, 1->trilinear) (default=0)
-g (0->does not fill gaps, 2-> uses only NNB interpolation for filling gaps), 1-> uses interpolation for filling the gaps
-a (fineness of tesselation for forward transformation)
-e erosion/dilation window (default=1)
-c (for tumor growth)--It makes the tumor region black
-w omega (overrelaxation parameter)
-D (scale factor of the deformation function)
-W (atlas_contours_file) --> Creates the file *.warped with the mapped structure boundaries
-O outputs only the warped surface and does not create a warped image
-S smoothing window (for count-preserving mapping)
-A (Count-preserving Tissue Volume Mapping)
-B scale_factor for round-off error reduction in TESSAL
-P Count-preserving PET image mapping
-E (solves the reference map instead of the forward transformation
)";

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
  s.elasticity = numberOrZero<float>('V', value);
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
  if (s.boundaryPull && (!s.ventricles || s.targetMask.empty()))
    fail("option -G: the ventricles of both volumes are needed (-V and -v)");
  if (s.boundaryPull) requirePositive('z', s.sliceRatio);
  if (s.tumour && s.referenceMap && !s.ventricles)
    fail("option -c: with -E the tumour is needed (-V)");
  if (!s.ventricles) return;
  if (s.targetMask.empty())
    fail("ERROR: Cannot open file (-V needs the target's ventricles, too: option -v)");
  requirePositive('t', s.voxelRatio);
  requirePositive('e', s.closing);
  if (s.scaledStiffness && !(s.elasticity > 0 && std::isfinite(s.stiffening())))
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
  readCommandLine(
      argc, argv, 5, usage,
      {lenientOption('N', &s.side),
       ignoredOption('C', true),
       lenientOption('L', &lambda),
       ignoredOption('M', true),
       {'I', [&](const char *value) { s.sweeps = std::max(numberOrZero<int>('I', value), 0); }},
       {'o', with(readOffset)},
       lenientOption('s', &s.display),
       lenientOption('b', &s.boundary),
       {'V', with(readSourceMask)},
       {'v', &s.targetMask},
       lenientOption('t', &s.voxelRatio),
       {'G', with(readPullWeight)},
       {'F', &s.reuseLandmarks},
       lenientOption('R', &s.largestRadius),
       lenientOption('r', &s.smallestRadius),
       {'p', with(readPressure)},
       lenientOption('d', &s.spacing),
       switchWithValue('T', &talairach),
       switchWithValue('H', &s.scaledStiffness),
       lenientOption('w', &s.omega),
       lenientOption('m', &s.smallestMass),
       {'f', &s.writeFields},
       {'l',
        [&](const char *value) {
          s.placeLandmarks = true;
          s.window = numberOrZero<int>('l', value);
        }},
       {'n', &s.useNormals},
       lenientOption('z', &s.sliceRatio),
       lenientOption('i', &s.interpolation),
       lenientOption('a', &s.fineness),
       lenientOption('e', &s.closing),
       {'c', &s.tumour},
       {'g', with(readGapFilling)},
       {'D',
        [&](const char *value) {
          s.writeDeformation = true;
          s.deformationScale = numberOrZero<float>('D', value);
        }},
       lenientOption('S', &s.smoothing),
       {'W', &s.contours},
       {'A', &s.tissueMaps},
       {'P', &s.countMap},
       lenientOption('B', &s.roundOffScale),
       {'Q', [&] { expectStrain(s); }},
       {'E', &s.referenceMap},
       {'O', &s.contoursOnly},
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
