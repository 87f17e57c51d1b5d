/*
 * Builds the option tables that the fitting programs combine, and prints the settings they share.
 * The entries point into the caller's settings, so parsing writes straight into them, and the
 * settings must stay in place until it is done. Some letters occur in more than one table, so a
 * program has to choose between them or remove one before joining.
 */
#include "surface-models/fit_settings.h"

#include <cstdio>

// -r is a full width: 36 means up to 18 voxels to each side. -v excludes the first ring: with 8,
// FitRules starts at 1 + 8 = 9 rings and is down to 1 + 0.75 x 8 = 7 halfway through.
OptionLines fitOptions(FitSettings &s) {
  return {fractionLine('R',
                       "step size at the start: how much of each displacement found is applied, 0 "
                       "to 1; values from about 0.1 on can destroy the surface",
                       &s.Deform_RATE),
          {'l', "number of the first result file", &s.last_order},
          {'r', "width of the search range at the start, in voxels", &s.search_resolution, 0},
          {'i', "number of iterations", &s.iterations},
          {'h', "maximum number of neighbours per vertex in the model", &s.max_nbr},
          {'v',
           "how many rings of neighbours, besides the first, move along with a vertex at the start",
           &s.MaxNeighborSize}};
}

OptionLines searchOptions(FitSettings &s, const std::string &target) {
  return joined(
      {fitOptions(s),
       {{'a',
         "how much a movement may change the local shape: small values keep the surface stiff; "
         "with 1, it can grow and shrink",
         &s.Affine_Degree},
        {'m', "how well a position must match before a vertex moves there, 0 to 1",
         &s.MatchingDegreeOfMdlOnImgEdge},
        {'t', "keep vertices near " + target + " that they have reached",
         &s.AddMthdOfAvoidingContraction},
        {'e',
         "first scale the whole model, and shift it by up to 15 voxels along each axis, to the "
         "best fit",
         &s.EstimateTransformOrNot}}});
}

// The switch is not part of FitSettings, so the caller has to keep it alive as well. Don't join
// this with pullOption, which also uses -b.
OptionLines shapeOptions(FitSettings &s, bool &StatisticsEmployedOrNot) {
  return {
      {'d',
       "keep the surface close to the shapes learnt in TraningResults.3D, in the model's folder",
       &StatisticsEmployedOrNot},
      fractionLine('b', "strength of -d, 0 to 1", &s.Statistical_factor)};
}

OptionLine pullOption(FitSettings &s) {
  return fractionLine(
      'b',
      "how strongly the surface is kept close to the shapes learnt in TraningResults.3D, in the "
      "model's folder, 0 to 1",
      &s.Statistical_factor);
}

OptionLine smoothingOption(FitSettings &s) {
  return fractionLine('c', "how strongly a vertex is pulled towards its neighbours, 0 to 1",
                      &s.smoothFactor);
}

OptionLines ignoredOptions(const std::string &letters) {
  OptionLines options;
  // A colon belongs to the letter before it and is skipped: "x:d" gives x with a value and d
  // without. For the last letter, `i + 1` is the size of the string, where std::string guarantees
  // a null character.
  for (size_t i = 0; i < letters.size(); i++)
    if (letters[i] != ':') options.push_back(ignoredOption(letters[i], letters[i + 1] == ':'));
  return options;
}

void printSettings(const FitSettings &settings, const std::string &more, const char *sizeName) {
  // `more` is inserted as it is, so it must end with a line break unless it is empty.
  printf(
      "\n\n search_resolution=%d\n%s iter=%d\n Deform_RATE=%f\n max_nbr=%d\n Affine_Degree=%f\n"
      " Statistical_factor=%f\n MatchingDegreeOfMdlOnImgEdge=%f\n %s=%d\n"
      " AddMthdOfAvoidingContraction=%d\n",
      settings.search_resolution, more.c_str(), settings.iterations, settings.Deform_RATE,
      settings.max_nbr, settings.Affine_Degree, settings.Statistical_factor,
      settings.MatchingDegreeOfMdlOnImgEdge, sizeName, settings.MaxNeighborSize,
      settings.AddMthdOfAvoidingContraction);
}
