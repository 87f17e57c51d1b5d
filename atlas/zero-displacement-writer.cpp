// Writes a zero-filled displacement field to every subject's folder.
#include "atlas/subject_folder.h"
#include "lib/program/arguments.h"
#include "lib/volume/volume_files.h"

int main(int argc, char **argv) {
  printForHelp("Writes S1/IdentityField and so on, without the field's size at the start");
  int count, side, slices;
  readLabelledArguments(argc, argv, "Parameter Error!",
                        {{"Number of Subjects: ", &count, 1},
                         {"X and Y Dimension Size: ", &side, 1},
                         {"Z Dimension Size: ", &slices, 1}});
  const std::vector<SubjectFolder> subjects = findSubjects(count);
  // All subjects share one size, so a single field is made and written to each folder.
  const Volume<Fvector3d> field(side, side, slices);
  // The name must stay the same as in subject-deform-catalog, which lists IdentityField as the
  // field from the first scan to itself.
  for (const SubjectFolder &subject : subjects) WriteImg(subject.file("IdentityField"), field);
  return 0;
}
