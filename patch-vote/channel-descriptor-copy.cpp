// Copies the header of a patient's first feature map to all others.
#include "lib/program/arguments.h"
#include "lib/program/command_table.h"

int main(int argc, char **argv) {
  printForHelp(
      "Copies PA_<PatientID>_f1.hdr to PA_<PatientID>_f2.hdr and so on, up to number "
      "DimOfFeatures");
  requireArguments(argc, argv, 2, "Usage: \n%s PatientID DimOfFeatures\n");
  runSteps({{"", {count("d", 2, toInteger(argv[2]))}, {{"cp PA_<id>_f1.hdr PA_<id>_f<d>.hdr"}}}},
           {{"id", argv[1]}});
}
