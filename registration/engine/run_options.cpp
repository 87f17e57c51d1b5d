/*
 * Builds the tables of command-line options and prints the settings that result. A builder ties a
 * letter and its usage text to a field of a settings object, in some cases with a check that
 * rejects or adjusts the value or changes another setting. Larger tables are joined from smaller
 * ones. Usage texts are put together when a table is built, but the checks read the settings
 * later, so defaults that shape a text must be set before the builder is called. The print
 * functions only read the settings and show the final values if called after parsing.
 */
#include "registration/engine/run_options.h"

#include <algorithm>
#include <cstdio>

#include "lib/volume/plane_edges.h"

std::string subsampling(const RunSettings &s) {
  // The order goes from coarse to fine because each run starts from the field that the coarser one
  // wrote. With an empty `finerRun` this advice is left out.
  const std::string steps =
      ". Run with -s 4 first, then with -s 2 " + s.finerRun + ", then with -s 1 " + s.finerRun;
  return "subsample by this factor along each axis" + (s.finerRun.empty() ? "" : steps);
}

// The lines point into `s` and their checks refer to it, so `s` must outlive the table and stay at
// the same address. `finerRun` and `ConfidenceUpdates` must be set before the call, as the texts
// for -s and -U depend on them.
OptionLines searchOptions(RunSettings &s) {
  return {
      fractionLine('R',
                   "step size: how much of each displacement found is applied, 0 to 1; above about "
                   "0.1, the field overshoots",
                   &s.Deform_RATE),
      {'r', "width of the search range at the start, in subsampled voxels; shrinks during the run",
       &s.search_resolution,
       [&] {
         // Exactly 10000 is still accepted.
         if (s.search_resolution > 10000)
           fail("option -r: a search range of %d voxels is too large", s.search_resolution);
       }},
      {'i', "number of iterations", &s.iterations},
      {'s', subsampling(s), &s.XYZres, [&] { requirePositive('s', s.XYZres); }},
      {'m',
       "how well two neighbourhoods must match before a voxel moves, 0 to 1; higher is stricter",
       &s.MatchingDegreeOfMdlOnImgEdge,
       [&] {
         if (s.MatchingDegreeOfMdlOnImgEdge > 1)  // nothing matches better than 1
           fail("option -m: must be 0 to 1, not %g", s.MatchingDegreeOfMdlOnImgEdge);
       }},
      {'c',
       "how strongly a moving voxel is pulled towards the mean displacement of its neighbours, 0 "
       "to 1",
       &s.smoothFactor},
      {'X', "width and height of the slices, in voxels", &s.Img_XY},
      {'D', "folder of the model, ending in /; it is put before the model's name",
       &s.statistics.MdlDirtory},
      {'F',
       "start from the result of a coarser run, DeformationField.float.img in the current folder",
       &s.readsPreviousField},
      {'C',
       "with -F: use 1, which rescales all displacements to the finer grid; 0 keeps them too "
       "short",
       &s.ConfidenceOnLastDeformation,
       [&] {
         requireFraction('C', s.ConfidenceOnLastDeformation);
         // Any accepted value has this effect, 0 included. With InitialUpdate set,
         // warnIfRepeated() has nothing to report, which is why the text for -U calls that option
         // unnecessary.
         if (s.ConfidenceUpdates) s.InitialUpdate = true;
       }},
      {'U',
       s.ConfidenceUpdates
           ? "not needed: -C has the same effect"
           : "with -F -C 1: always add this, or the displacements are applied twice",
       &s.InitialUpdate},
      Option('a', &s.Affine_Degree),
  };
}

// Already contains searchOptions(), so a program should not join the two again. An empty
// `originalObject` means that no further volume is warped.
OptionLines volumeOptions(RunSettings &s) {
  return joined(
      {searchOptions(s),
       {{'d',
         "not recommended: also use a statistical shape model, TraningResults.3D and "
         "MDL.ver.norm.nbr in the model's folder, by default the current folder",
         &s.StatisticsEmployedOrNot},
        {'b', "with -d: strength of the correction, 0 to 1", &s.statistics.Statistical_factor},
        {'O',
         "also warp this grey-level volume of the subject, as Warped.OriginalImg.*, numbered by "
         "iteration (999 = start)",
         &s.originalObject},
        {'h', "only for mesh files: maximum number of neighbours per vertex",
         &s.statistics.max_nbr},
        ignoredOption('l', true),
        Option('t', &s.AddMthdOfAvoidingContraction)}});
}

// Already contains volumeOptions(), and through it the search options. -e and -F don't mix because
// findStart() in PairRegistration estimates the scaling first and then passes the same field to
// takeOver(). It reads the surface only if the factor is exactly 1; with another factor, -S
// produces no surface files.
OptionLines basicOptions(RunSettings &s) {
  return joined(
      {volumeOptions(s),
       {{'e',
         "first scale the model to fit the subject, by a factor of 0.85 to 1.35 along each axis; "
         "only accurate with -s 1; don't combine with -F",
         &s.EstimateTransformOrNot},
        {'S',
         "also deform the model's surface in this mesh vertex file, as SurfaceMdl.Deformed.*, "
         "numbered by iteration (999 = start); only with -s 1",
         &s.surface}}});
}

// The last value is what the option stores: giving -N switches UsingForcesFromObject off.
OptionLine forcesOption(MatchingSettings &s) {
  return {'N', "match in one direction only, from the model to the subject",
          &s.UsingForcesFromObject, false};
}

// Giving the option stores false. PairRegistration then still writes the volumes of the start and
// of the last iteration, and it writes deformed surfaces after every iteration regardless of this
// setting.
OptionLine temporaryOption(char letter, RunSettings &s) {
  return {letter, "write warped volumes only at the start and the end, not after every iteration",
          &s.OutputTemporayResults, false};
}

OptionLines brainOptions(RunSettings &s) {
  return {{'B',
           "for large ventricles: also match voxels that look different, as long as their "
           "neighbourhoods agree (-m)",
           &s.BigVN},
          {'Y', "for young brains with little fluid: match voxels away from edges more strictly",
           &s.YoungBrain}};
}

OptionLine edgeSmoothingOption(SmoothingSettings &s) {
  return {'E',
          "extra smoothing passes per iteration, inside the brain; use at most 3, as higher "
          "numbers also change the matching and the effect of -F",
          &s.SmoothingTimes, [&s] {
            constexpr int OverSmoothTimes = SmoothingSettings::OverSmoothTimes;
            // Above the limit, GMVN_EDGE takes the value that the log prints as WMVN_EDGE, so the
            // two kinds of edge can no longer be told apart by it. A number equal to the limit
            // changes nothing, and nothing here restores the earlier value.
            if (s.SmoothingTimes > OverSmoothTimes) s.GMVN_EDGE = tissue::whiteNextToVentricle;
            printf("SmoothingTimes=%d, OverSmoothTimes=%d, GMVN_EDGE=%d, WMVN_EDGE=%d\n",
                   s.SmoothingTimes, OverSmoothTimes, s.GMVN_EDGE, tissue::whiteNextToVentricle);
          }};
}

// The text describes hierarchicalSmoothing(): the number 2 with -s 4 gives 8 passes at the start
// and 4 at ratio 1. The line keeps the address of `AdditionalSmth`, which must therefore outlive
// it.
OptionLine hierarchicalOption(char letter, int &AdditionalSmth) {
  return {letter,
          "smoothing passes per iteration, in addition to others: this number times -s at the "
          "start, half as many at the end",
          &AdditionalSmth};
}

OptionLine framesOption(char letter, RunSettings &s) {
  // The flag is needed because `t_size` alone can't show whether the user gave a number that
  // happens to equal the default.
  return {followedBy({letter, &s.t_size, 1}, [&s] { s.t_sizeGiven = true; }),
          "number of frames: for a name NAME, they are the files NAME1, NAME2 and so on",
          textOf(&s.t_size)};
}

OptionLines smoothingOptions(SeriesSmoothing &s) {
  return {
      {'E', "extra smoothing passes per iteration", &s.SmoothingTimes},
      fractionLine('S', "strength of the smoothing within each frame, 0 (none) to 1",
                   &s.Laplacian_SmoothCoeff_Spatial),
      fractionLine(
          'L',
          "strength of the smoothing over time, 0 (none) to 1; higher values flatten the motion",
          &s.Laplacian_SmoothCoeff_Temporal)};
}

OptionLine adaptiveOption(char letter, SeriesSmoothing &s) {
  return {letter, "with -E 2 or more: smooth edges less than other voxels", &s.AdaptiveSmoothing};
}

// A value for -P outside its range is moved to the nearest limit without a message: with a least
// value of 0.01, 0.7 becomes 0.5 and 0 becomes 0.01. `leastStartPercent` must not exceed 0.5, as
// std::clamp requires ordered limits, and must be set before the call to appear correctly in the
// text. drivingShareAt() starts from the result and applies the limit of -A.
OptionLines edgeOptions(EdgeSettings &s) {
  return {
      {'P',
       "fraction of the voxels that are matched at the start, the most distinctive ones, " +
           textOf(&s.leastStartPercent).initial + " to 0.5",
       &s.StartPercent,
       [&s] { s.StartPercent = std::clamp(s.StartPercent, s.leastStartPercent, 0.5f); }},
      {'G', "sigma of the Gaussian for edge detection, in subsampled voxels", &s.CannyGuassianSigma,
       [&s] { requireEdgeSigma('G', s.CannyGuassianSigma); }},
      {'M', "at the start, ignore this fraction of the edge voxels, the weakest ones",
       &s.PercentOfLowCannyEdge},
      {'A',
       "upper limit for the fraction of matched voxels, which grows from -P in the second half of "
       "the run",
       &s.MaxPercentOfAllowedDrivingVoxels},
  };
}

void printFileSettings(const RunSettings &s, bool folder) {
  printf(" smoothFactor=%f\n", s.smoothFactor);
  // Without `folder`, the line about the model's directory is left out and the others stay the
  // same.
  if (folder) printf(" Model directory: %s\n", s.statistics.MdlDirtory.c_str());
  printf(" Sampling rate: %f\n", s.XYZres);
}

void printBasicSettings(const RunSettings &s, bool folder) {
  printf(
      "\n\n search_resolution=%d\n iter=%d\n Deform_RATE=%f\n Affine_Degree=%f\n "
      "Statistical_factor=%f\n MatchingDegreeOfMdlOnImgEdge=%f\n AddMthdOfAvoidingContraction=%d\n",
      s.search_resolution, s.iterations, s.Deform_RATE, s.Affine_Degree,
      s.statistics.Statistical_factor, s.MatchingDegreeOfMdlOnImgEdge,
      s.AddMthdOfAvoidingContraction);
  printFileSettings(s, folder);
  // Prints 1 or 0 for whether a volume was given, not its path.
  printf(" InputOriginalObjImg=%d\n\n", !s.originalObject.empty());
  if (!s.originalObject.empty()) puts(" Warping result on orignal image will be saved!");
}

void printMatchingSettings(const RunSettings &s) {
  printf("\n\n SmoothingTimes=%d\n UsingForcesFromObject=%d\n", s.smoothing.SmoothingTimes,
         s.UsingForcesFromObject);
  if (s.BigVN) puts("\n\n *************\n  big ventricle\n *************");
  printf(" InitialUpdate=%d\n", s.InitialUpdate);
  printf(" Img_XY=%d\n", s.Img_XY);
  if (s.YoungBrain) puts("\n\n ... YoungBrain!\n");
}

// Prints the matching settings first, so a program calls either this function or
// printMatchingSettings(), or those lines appear twice.
void printFurtherSettings(const RunSettings &s) {
  printMatchingSettings(s);
  if (!s.OutputTemporayResults) puts(" Will not output temporary warping results.");
  printf(" DfmSmthCoeff=%f, DfmSmthTimes=%d\n\n", s.smoothing.DfmSmthCoeff,
         s.smoothing.DfmSmthTimes);
  printf(" ConfidenceOnLastDeformation=%f\n", s.ConfidenceOnLastDeformation);
}

void printEdgeSettings(const EdgeSettings &s, bool most) {
  printf(" StartPercent=%f\n CannyGuassianSigma=%f\n", s.StartPercent, s.CannyGuassianSigma);
  printf(" PercentOfLowCannyEdge=%f\n", s.PercentOfLowCannyEdge);
  // The limit is printed only on request; the other edge settings always are.
  if (most) printf(" MaxPercentOfAllowedDrivingVoxels=%f\n", s.MaxPercentOfAllowedDrivingVoxels);
}
