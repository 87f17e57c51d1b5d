#include "registration/engine/run_options.h"

#include <algorithm>
#include <cstdio>

#include "lib/volume/plane_edges.h"

OptionLines searchOptions(RunSettings &s) {
  const std::string andMoves = s.ConfidenceUpdates ? ", and does what -U does" : "";
  return {
      {'R', "share of a movement that one step makes", &s.Deform_RATE},
      {'r', "search range at first, in sampled voxels: half of it to each side",
       &s.search_resolution,
       [&] {
         if (s.search_resolution > 10000)
           fail("option -r: a search over %d voxels would not end", s.search_resolution);
       }},
      {'i', "iterations", &s.iterations},
      {'s', "sampling rate: along each axis one of so many voxels counts", &s.XYZres,
       [&] { requirePositive('s', s.XYZres); }},
      {'m', "how well surroundings must fit to move a voxel, 0 to 1",
       &s.MatchingDegreeOfMdlOnImgEdge},
      {'c', "how much a voxel's neighbours hold it back, 0 to 1", &s.smoothFactor},
      {'X', "side of the slices, in voxels", &s.Img_XY},
      {'D', "folder of the model, with a / at its end", &s.statistics.MdlDirtory},
      {'F', "begin with the field of a coarser run, DeformationField.float.img",
       &s.readsPreviousField},
      {'C', "how far -F scales displacements to the finer voxels, 0 to 1" + andMoves,
       &s.ConfidenceOnLastDeformation,
       [&] {
         if (s.ConfidenceUpdates) s.InitialUpdate = true;
       }},
      {'U', "the driving voxels begin where the field of -F leads", &s.InitialUpdate},
      Option('a', &s.Affine_Degree),
  };
}

OptionLines volumeOptions(RunSettings &s) {
  return joined(
      {searchOptions(s),
       {{'d', "pull the driving voxels towards the shapes of TraningResults.3D, beside the model",
         &s.StatisticsEmployedOrNot},
        {'b', "how much -d pulls, 0 to 1", &s.statistics.Statistical_factor},
        {'O', "the subject's grey values, to be warped as well", &s.originalObject},
        {'h', "neighbours for which the model's mesh has room", &s.statistics.max_nbr},
        ignoredOption('l', true),
        Option('t', &s.AddMthdOfAvoidingContraction)}});
}

OptionLines basicOptions(RunSettings &s) {
  return joined({volumeOptions(s),
                 {{'e', "scale the model along each axis first so that it fits best",
                   &s.EstimateTransformOrNot},
                  {'S', "a mesh of the model, to be moved as well at -s 1", &s.surface}}});
}

OptionLine forcesOption(MatchingSettings &s) {
  return {'N', "the subject's voxels don't pull on the model's", &s.UsingForcesFromObject, false};
}

OptionLine temporaryOption(char letter, RunSettings &s) {
  return {letter, "write warped volumes after the last iteration only", &s.OutputTemporayResults,
          false};
}

OptionLines brainOptions(RunSettings &s) {
  return {{'B', "large ventricles: voxels near them match whatever else they look like", &s.BigVN},
          {'Y', "young brain with little fluid: surroundings must fit better", &s.YoungBrain}};
}

OptionLine edgeSmoothingOption(SmoothingSettings &s) {
  return {
      'E',
      "further smoothings inside the brain after each step; with more than 3, -F scales by half",
      &s.SmoothingTimes, [&s] {
        constexpr int OverSmoothTimes = SmoothingSettings::OverSmoothTimes;
        if (s.SmoothingTimes > OverSmoothTimes) s.GMVN_EDGE = 180;
        printf("SmoothingTimes=%d, OverSmoothTimes=%d, GMVN_EDGE=%d, WMVN_EDGE=%d\n",
               s.SmoothingTimes, OverSmoothTimes, s.GMVN_EDGE, 180);
      }};
}

OptionLine hierarchicalOption(char letter, int &AdditionalSmth) {
  return {letter,
          "further smoothings after each step: so many times -s at first, half of that at last",
          &AdditionalSmth};
}

OptionLines smoothingOptions(SeriesSmoothing &s) {
  return {{'E', "further smoothings of the fields after each step", &s.SmoothingTimes},
          {'S', "smoothing within frames, 0 to 1", &s.Laplacian_SmoothCoeff_Spatial},
          {'L', "smoothing over time, 0 to 1", &s.Laplacian_SmoothCoeff_Temporal}};
}

OptionLine adaptiveOption(char letter, SeriesSmoothing &s) {
  return {letter, "with -E 2 and more, smooth edges less", &s.AdaptiveSmoothing};
}

OptionLines edgeOptions(EdgeSettings &s) {
  return {
      {'P',
       "share of the voxels that drive at first, " + textOf(&s.leastStartPercent).initial +
           " to 0.5",
       &s.StartPercent,
       [&s] { s.StartPercent = std::clamp(s.StartPercent, s.leastStartPercent, 0.5f); }},
      {'G', "width of the Gaussian with which edges are found, in sampled voxels",
       &s.CannyGuassianSigma, [&s] { requireEdgeSigma('G', s.CannyGuassianSigma); }},
      {'M', "share of the edge voxels that are too weak to drive at first",
       &s.PercentOfLowCannyEdge},
      {'A', "share of the voxels that drive at most", &s.MaxPercentOfAllowedDrivingVoxels},
  };
}

void printFileSettings(const RunSettings &s, bool folder) {
  printf(" smoothFactor=%f\n", s.smoothFactor);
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
  if (most) printf(" MaxPercentOfAllowedDrivingVoxels=%f\n", s.MaxPercentOfAllowedDrivingVoxels);
}
