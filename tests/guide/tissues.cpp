// Tests guide/tissues.md: removes the skull from a head and segments the brain.
#include <algorithm>
#include <cstdlib>

#include "tests/guide/pages.h"

namespace {

using Bytes = std::vector<unsigned char>;

// Adds a neck to a head: muscle as bright as the brain, connected to it by the spinal cord.
void growNeck(Bytes &head, Bytes &labels, int side) {
  for (int k = 150; k < side; k++)
    for (int i = 0; i < side; i++)
      for (int j = 0; j < side; j++) {
        const int wide = std::max(std::abs(i - side / 2), std::abs(j - side / 2));
        if (wide >= 60 || (wide >= 5 && k < 165)) continue;
        const size_t at = (size_t(k) * side + i) * side + j;
        head[at] = wide < 5 ? 200 : 160;
        labels[at] = wide < 5 ? 0 : 255;
      }
}

// Expects at most the fraction `allowedRest` of the other tissues to be left, and the brain to be
// almost complete, including its ventricles.
void expectBrain(const Bytes &labels, double allowedRest) {
  const auto brain = readFile<unsigned char>("brain");
  ASSERT_EQ(brain.size(), labels.size());
  int all[256] = {}, kept[256] = {};
  for (size_t i = 0; i < labels.size(); i++) {
    all[labels[i]]++;
    kept[labels[i]] += brain[i] != 0;
  }
  EXPECT_LE(kept[255], allowedRest * all[255]);
  EXPECT_GT(kept[250], 0.99 * all[250]);
  EXPECT_GT(kept[150], 0.93 * all[150]);
  EXPECT_GT(kept[50], 0.99 * all[50]);
}

}  // namespace

TEST(Guide, StripsAHeadAndFindsItsTissues) {
  const Page page("guide/tissues.md");
  expectFigures("overlaps.txt", {0.05, 0.07}, 0.005);
  EXPECT_EQ(readText("look.png").substr(1, 3), "PNG");
  auto labels = readFile<unsigned char>("labels"), head = readFile<unsigned char>("head");
  expectBrain(labels, 0);

  // The same commands must also work for a head that was scanned with its neck.
  growNeck(head, labels, 192);
  writeFile("head", head);
  const std::string commands = commandsOf("guide/tissues.md", "sh");
  const size_t begin = commands.find("calc() {"), end = commands.find("tissue-class-partition");
  const Outcome outcome = runCommands("PATH='" BUILD_FOLDER "/bin':$PATH; side=192\n" +
                                      commands.substr(begin, end - begin));
  ASSERT_EQ(outcome.status, 0) << outcome.err;
  expectBrain(labels, 0.02);
}
