#include "surface-models/fit_settings.h"

#include <algorithm>
#include <cstdio>

std::vector<Option> fitOptions(FitSettings &settings, const std::string &ignored,
                               std::vector<Option> own) {
  std::vector<Option> common = {{'R', &settings.Deform_RATE},
                                {'l', &settings.last_order},
                                {'r', &settings.search_resolution, 0},
                                {'i', &settings.iterations},
                                {'h', &settings.max_nbr, 1},
                                {'a', &settings.Affine_Degree},
                                {'b', &settings.Statistical_factor},
                                {'m', &settings.MatchingDegreeOfMdlOnImgEdge},
                                {'v', &settings.MaxNeighborSize},
                                {'t', &settings.AddMthdOfAvoidingContraction},
                                {'e', &settings.EstimateTransformOrNot}};
  const size_t ownOptions = own.size();
  for (const Option &option : common)
    if (std::none_of(own.begin(), own.begin() + ownOptions,
                     [&](const Option &other) { return other.letter == option.letter; }))
      own.push_back(option);
  for (size_t i = 0; i < ignored.size(); i++)
    if (ignored[i] != ':') own.push_back(ignoredOption(ignored[i], ignored[i + 1] == ':'));
  return own;
}

std::string fitUsage(const std::string &heading, const std::string &letters,
                     const std::vector<OptionLine> &own) {
  static const std::vector<OptionLine> common = {
      {"R <int>", "deformation rate, i.e. 0.05"},
      {"l <int>", "last interation order"},
      {"r <int>", "search resolution"},
      {"f <int>", "flash number used to display the deformed part"},
      {"s <float>", "scale used to display 3D surface"},
      {"i <int>", "# of initial iterations (18)"},
      {"x <float>", "x resolution (default 1.0)"},
      {"y <float>", "y resolution (default 1.0)"},
      {"z <float>", "z resolution (default 1.0)"},
      {"h <int>", "number of maximum neighborhood (10)"},
      {"a <float>", "degree for expressing local affine transformation (0.2)"},
      {"b <float>", "statistical factor (0.1)"},
      {"m <float>", "Matching degree between model and image edge (0.1)"},
      {"v <int>", "max neighbor size to describe the local connection of the current point (8)"},
      {"t", "add the method of stopping surface constraction"},
      {"e",
       "add estimation procedure for estimating scaling and shift of 3D model from image data"},
      {"d", "add statistics information to constrain deformation procedure"},
      {"w <float>", "threshold for edge value (i.e. 100. (0~255.))"},
      {"c <float>", "smooth factor(0.05))"},
      {"I", "don't use image edge map for initialization"},
      {"n", "directly read the intialization file from the file Tulv.ver.norm.nbr999!"},
  };
  std::string text = "USAGE: " + heading + "\n";
  for (char letter : letters)
    for (const std::vector<OptionLine> *lines : {&own, &common}) {
      const OptionLine *found = nullptr;
      for (const OptionLine &line : *lines)
        if (line.option[0] == letter) found = &line;
      if (!found) continue;
      std::string option = std::string(" -") + found->option;
      option.resize(24, ' ');
      text += "\t" + option + ": " + found->description + "\n";
      break;
    }
  return text;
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
