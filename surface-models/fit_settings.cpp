#include "surface-models/fit_settings.h"

#include <cstdio>

OptionLines fitOptions(FitSettings &s) {
  return {
      {'R', "share of a movement that one step makes", &s.Deform_RATE},
      {'l', "number of the first result", &s.last_order},
      {'r', "search range at first, in voxels: half of it to each side", &s.search_resolution, 0},
      {'i', "iterations", &s.iterations},
      {'h', "neighbours for which the model's mesh has room", &s.max_nbr},
      {'v', "rings of neighbours that move with a vertex at first", &s.MaxNeighborSize}};
}

OptionLines searchOptions(FitSettings &s) {
  return joined(
      {fitOptions(s),
       {{'a', "how much a movement may change the shape around it; small is stiff",
         &s.Affine_Degree},
        {'m', "how well a place must suit to move a vertex, 0 to 1",
         &s.MatchingDegreeOfMdlOnImgEdge},
        {'t', "a surface that has reached an edge stays near it", &s.AddMthdOfAvoidingContraction},
        {'e', "scale and shift the model first so that it fits best", &s.EstimateTransformOrNot}}});
}

OptionLines shapeOptions(FitSettings &s, bool &StatisticsEmployedOrNot) {
  return {{'d', "pull the surface towards the shapes of TraningResults.3D, beside the model",
           &StatisticsEmployedOrNot},
          {'b', "how much -d pulls, 0 to 1", &s.Statistical_factor}};
}

OptionLine pullOption(FitSettings &s) {
  return {'b', "pull towards the shapes of TraningResults.3D, beside the model, 0 to 1",
          &s.Statistical_factor};
}

OptionLine smoothingOption(FitSettings &s) {
  return {'c', "how much a vertex is drawn to its neighbours, 0 to 1", &s.smoothFactor};
}

OptionLines ignoredOptions(const std::string &letters) {
  OptionLines options;
  for (size_t i = 0; i < letters.size(); i++)
    if (letters[i] != ':') options.push_back(ignoredOption(letters[i], letters[i + 1] == ':'));
  return options;
}

void printSettings(const FitSettings &settings, const std::string &more, const char *sizeName) {
  printf(
      "\n\n search_resolution=%d\n%s iter=%d\n Deform_RATE=%f\n max_nbr=%d\n Affine_Degree=%f\n"
      " Statistical_factor=%f\n MatchingDegreeOfMdlOnImgEdge=%f\n %s=%d\n"
      " AddMthdOfAvoidingContraction=%d\n",
      settings.search_resolution, more.c_str(), settings.iterations, settings.Deform_RATE,
      settings.max_nbr, settings.Affine_Degree, settings.Statistical_factor,
      settings.MatchingDegreeOfMdlOnImgEdge, sizeName, settings.MaxNeighborSize,
      settings.AddMthdOfAvoidingContraction);
}
