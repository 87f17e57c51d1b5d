// Tests typed needle positions on new samples.
#include "seg-tools/biopsy.h"

constexpr char usage[] =
    "USAGE: biopsy-plan-holdout \n"
    "\t -K <int>               : the number of needles \n"
    "\t -M <int>               : the number of test prostate samples \n"
    "\t -C <file name>         : common file name for prostate samples \n"
    "\t -R <int>               : needle radius\n"
    "\t -B <int>               : the order of beginning sample (i.e. 65) \n"
    "\t -h                     : help \n";

// Asks again when a line is no position.
Fvector3d askForPosition(int number) {
  while (true) {
    printf("%dth needle position (x,y,z):", number);
    fflush(stdout);
    Fvector3d needle;
    const int given = scanf("%f,%f,%f", &needle.x, &needle.y, &needle.z);
    if (given == EOF) fail("standard input ends before the position of needle %d", number);
    if (given == 3) {
      printf("%f %f %f\n", needle.x, needle.y, needle.z);
      return needle;
    }
    fputs("A position is three numbers with commas between them, such as 138,140,54\n", stderr);
    for (int c = getchar(); c != '\n' && c != EOF;) c = getchar();
  }
}

int main(int argc, char **argv) {
  SampleReader reader;
  int NumNeddle = 6, Num_Prostates = 20, NeedleRadius = 2, OrderOfBeginning = 65;
  readCommandLine(argc, argv, 0, usage,
                  {{'K', &NumNeddle, 0},
                   {'M', &Num_Prostates, 1},
                   reader.option(),
                   {'R', &NeedleRadius},
                   {'B', &OrderOfBeginning},
                   {'h', [] { showUsage(usage); }}});
  printf(" NumNeddle=%d\n Num_Prostates=%d\n NeedleRadius=%d\n OrderOfBeginning=%d\n", NumNeddle,
         Num_Prostates, NeedleRadius, OrderOfBeginning);
  puts(reader.prefix.c_str());

  std::vector<Fvector3d> needles;
  for (int n = 0; n < NumNeddle; n++) needles.push_back(askForPosition(n + 1));
  const NeedleBox cube(NeedleRadius, 1);
  int successes = 0;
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
