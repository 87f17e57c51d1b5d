// Makes the final atlas of every age. The scans that growth-template has warped to this age are
// registered to each other and averaged. Built twice, with different programs for this step.
#include "atlas/commands.h"
#include "atlas/subject_folder.h"
#include "lib/image/float_image.h"
#include "lib/image/guard.h"
#include "lib/program/arguments.h"
#include "lib/program/files.h"
#include "lib/program/program_start.h"

// Throws an exception if a scan is missing or the mean is incomplete. If the registration fails,
// `commands` reports it.
static void makeAtlas(ImageCommands &commands, const std::string &age,
                      const std::string &iterations) {
  constexpr bool quick = QUICK;
  const int total = readCount(age + "TotalNum.txt");
  const auto header = [&](int i) { return age + "M" + iterations + std::to_string(i) + ".hdr"; };
  // The total includes scans of subjects who are left out, so fewer images may exist.
  int made = 0;
  while (made < total && canOpen(header(made))) made++;
  for (int i = made + 1; i < total; i++)
    if (canOpen(header(i)))
      throw std::runtime_error(header(made) + ": missing, although " + header(i) + " exists");
  const int count = made > 0 ? made : total;

  const std::string list = age + "RF.txt";
  OutputFile file(list);
  for (int i = 0; i < count; i++) file.print("%s\n", header(i).c_str());
  file.close();
  const std::string mean = quick ? "CurrentMeanImage" : "mean_output_reg";
  const bool worked = commands.run(
      {quick ? std::vector<std::string>{"population-mean-demons", std::to_string(count), list, "15",
                                        "10", "5", "2", "1"}
             : std::vector<std::string>{"ZORVAN_command", "-f", list},
       pairOf(mean)});
  if (!worked || total == 0) return;
  // Read the mean to check it: an incomplete one must not replace the atlas of an earlier run.
  readFloatImage<3>(mean + ".img");
  commands.copyPair(mean, age + "Atlas");
}

int main(int argc, char **argv) {
  printForHelp(
      "growth-template-* make the input and run template-polish-* themselves. To repeat this step, "
      "give the same number of iterations. The results are 70Atlas.img and so on");
  if (QUICK) printForHelp(flirtInFolder);
  std::string iterations;
  int years;
  const std::vector<std::string> ages = readCountedArguments(
      argc, argv, "Parameter Error!",
      {{"Number of Iterations: ", &iterations}, {"Number of Years: ", &years}}, "Ages: ");
  ImageCommands commands;
  for (const std::string &age : ages) {
    try {
      makeAtlas(commands, age, iterations);
    } catch (const std::exception &error) {
      printError(error);
      warn("%sAtlas.img: not made because of this error", age.c_str());
      hasFailed = true;
    }
  }
}
