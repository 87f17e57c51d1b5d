// Lists the subjects of a longitudinal study that have an image from one of the first visits.
#include <string>

#include "lib/program/files.h"
#include "lib/program/option_lines.h"

// Tries the 676 codes from AA to ZZ in alphabetical order and prints those with an image that can
// be opened. For each code, hasImage goes through the visits from 0 and stops at the first hit, so
// a subject is printed at most once.
constexpr char defaultFolder[] = "/data/study";

bool hasImage(const std::string &folder, const std::string &subject, int visits) {
  for (int k = 0; k < visits; k++) {
    // The 0 is a fixed prefix and not padding: visit 3 of AB gives AB03, visit 10 gives AB010.
    const std::string visit = std::to_string(k), code = subject + "0" + visit;
    const std::string image = folder + "/year" + visit + "/" + code + "/MRI/" + code + "_acpc.img";
    if (canOpen(image) || canOpen(image + ".Z")) return true;
  }
  return false;
}

int main(int argc, char **argv) {
  std::string folder = defaultFolder;
  int visits = 9;
  readOptionLines(argc, argv, 0,
                  "\n\tLooks for subjects AA to ZZ and images such as "
                  "year3/AB03/MRI/AB03_acpc.img or year10/AB010/MRI/AB010_acpc.img, or compressed "
                  "ones, with .Z appended.",
                  {{'d', "folder of the study", &folder},
                   {'y', "number of visits to search, starting with year0", &visits}});
  printf("Dir=%s\ntotalYear=%d\n", folder.c_str(), visits);

  bool found = false;
  for (char first = 'A'; first <= 'Z'; first++)
    for (char second = 'A'; second <= 'Z'; second++) {
      const std::string subject = {first, second};
      if (!hasImage(folder, subject, visits)) continue;
      puts(subject.c_str());
      found = true;
    }
  // Images that can't be opened are passed over silently, so a mistyped folder shows up only here.
  if (!found) warn("%s: no subject has an image in this folder", folder.c_str());
}
