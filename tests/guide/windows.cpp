// Tests guide/windows.md: starts the programs with the page's commands and checks their windows.
#include <sstream>

#include "tests/guide/pages.h"
#include "tests/viewers/screen.h"

namespace {

bool isGrid(const Colour &c) {
  return c == Colour{110, 180, 110};
}

}  // namespace

TEST(Guide, OpensTheFiveWindows) {
  const TestScreen screen;
  const Page page("guide/windows.md");
  std::istringstream commands(commandsOf("guide/windows.md", "console"));
  int windows = 0;
  for (std::string command; std::getline(commands, command); windows++) {
    SCOPED_TRACE(command);
    std::istringstream words(command);
    std::string program, word;
    std::vector<std::string> arguments;
    words >> program;
    while (words >> word) arguments.push_back(word);

    Viewer viewer(screen, program, arguments);
    if (program == "warp-lattice-viewer") {
      EXPECT_TRUE(viewer.picture(true).blank());
      EXPECT_FALSE(viewer.after([&] { viewer.key("m"); }).blank());
      continue;
    }
    const Picture picture = viewer.picture();
    if (program != "displacement-arrow-viewer") continue;
    // The grid fills the box. Near the box's first corner, the deformation moves the grid beyond
    // the first row.
    const PixelArea grid = picture.area(isGrid);
    const double half = 127 * 512 / 600.0;
    EXPECT_NEAR(grid.left, 256 - half, 2);
    EXPECT_NEAR(grid.right, 256 + half, 6);
    EXPECT_GT(grid.bottom, 256 + half + 2);
  }
  EXPECT_EQ(windows, 5);
}
