// Asks the user for needle positions, and tests them on new samples.
#include "seg-tools/biopsy.h"

// Asks for the position of a needle until the answer is valid.
Fvector3d askForPosition(int number) {
  // scanf stops at the first character that doesn't fit, so text after a third number stays in the
  // input. For "138,140,54,7" the position is accepted, and the ",7" makes the next question fail
  // once, which discards the rest of that line. A plain line end does no harm, because %f skips
  // white space.
  while (true) {
    printf("%dth needle position (x,y,z):", number);
    fflush(stdout);
    Fvector3d needle;
    const int given = scanf("%f,%f,%f", &needle.x, &needle.y, &needle.z);
    // EOF is returned only if the input ends before the first number. If it ends after "138,",
    // `given` is 1, and the next round gets here.
    if (given == EOF) fail("standard input ends before the position of needle %d", number);
    if (given == 3) {
      printf("%f %f %f\n", needle.x, needle.y, needle.z);
      return needle;
    }
    warn("Enter row, column and slice, separated by commas, for example 138,140,54");
    // Without this, scanf would meet the same unreadable character again in each round, and the
    // loop would never end.
    for (int c = getchar(); c != '\n' && c != EOF;) c = getchar();
  }
}

int main(int argc, char **argv) {
  SampleReader reader;
  bool help = false;
  int NumNeddle = 6, Num_Prostates = 20, NeedleRadius = 2, OrderOfBeginning = 65;
  const std::string usage = readOptionLines(
      argc, argv, 0, "",
      {{'K',
        "number of needles; the program asks for their positions: row, column and slice, counted "
        "from 0 and separated by commas",
        &NumNeddle, 0},
       {'M', "number of samples", &Num_Prostates, 1},
       reader.option(),
       {'R',
        "radius of a needle, in voxels; needles are small boxes: a radius of 2 gives 5 x 5 x 5 "
        "voxels",
        &NeedleRadius, 0},
       {'B', "number of the first sample file, such as 65 for PREFIX65.img", &OrderOfBeginning},
       {'h', "print this text", &help}});
  if (help) showUsage(usage.c_str());
  printf(" NumNeddle=%d\n Num_Prostates=%d\n NeedleRadius=%d\n OrderOfBeginning=%d\n", NumNeddle,
         Num_Prostates, NeedleRadius, OrderOfBeginning);
  puts(reader.prefix.c_str());

  std::vector<Fvector3d> needles;
  for (int n = 0; n < NumNeddle; n++) needles.push_back(askForPosition(n + 1));
  const NeedleBox cube(NeedleRadius, 1);
  int successes = 0;
  // With -B 65 and -M 20, this tests files 65 to 84. The first of them sets the number of slices
  // for the rest.
  for (int number = OrderOfBeginning; number < OrderOfBeginning + Num_Prostates; number++) {
    puts(reader.name(number).c_str());
    const Sample sample = reader.read(number);
    const bool succeeds = cube.anyHits(sample, needles);
    printf("%s in detecting cancer in the %d-th subject %d\n\n", succeeds ? "Succeed" : "Failed",
           number, succeeds);
    successes += succeeds;
  }
  printf("sucess: %d out %d\n", successes, Num_Prostates);
}
