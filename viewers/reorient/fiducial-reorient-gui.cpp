// Turns a volume upright, guided by points that the user marks in three views.
#include <X11/Xlib.h>

#include <algorithm>
#include <clocale>
#include <filesystem>

#include "lib/program/option_lines.h"
#include "lib/volume/byte_scaling.h"
#include "lib/volume/volume_files.h"
#include "viewers/reorient/window.h"

namespace {

struct Settings {
  int width = 256, height = 256;
  Fvector3d resolution = {0.9375f, 0.9375f, 1.5f};
  bool words = false;  // voxels have 16 bits
  int scaling = 1;
  std::string converted;
  DisplaySettings display;
};

constexpr char names[] =
    "<input_file> <output_file>\n"
    "\tHelp > Show Usage explains the steps.\n"
    "\t<output_file> is only written by Operation > Angleresample. The File menu writes\n"
    "\treslicedImage and angles.deg to the current folder and overwrites existing ones.";

Settings readSettings(int argc, char **argv) {
  Settings s;
  readOptionLines(argc, argv, 2, names,
                  {{'w', "number of columns in each slice", &s.width},
                   {'h', "number of rows in each slice", &s.height},
                   {'x', "voxel width, in mm", &s.resolution.x},
                   {'y', "voxel height, in mm", &s.resolution.y},
                   {'z', "slice spacing, in mm", &s.resolution.z},
                   {'g', "gamma correction; values above 1 brighten the views", &s.display.gamma},
                   {'c', "colour map file; without it, the views are grey", &s.display.colourMap},
                   {followedBy({'2', &s.scaling}, [&] { s.words = true; }),
                    "16-bit input, which is converted to 8 bits; the value is the intensity that "
                    "becomes white: 1 = the maximum of the volume, -1 = no scaling, keep the low "
                    "byte of each voxel",
                    {"<int>", ""}},
                   {'o', "also write the volume, converted to 8 bits, to this file", &s.converted}},
                  UnknownOption::showsUsage);
  // Later divisions rely on these checks: the voxel sizes are divisors in the view scaling and in
  // Orientation's mapping, and gamma is the divisor in transferred.
  requirePositive('w', s.width);
  requirePositive('h', s.height);
  requirePositive('g', s.display.gamma);
  requirePositive('x', s.resolution.x);
  requirePositive('y', s.resolution.y);
  requirePositive('z', s.resolution.z);
  s.display.input = argv[1];
  s.display.output = argv[2];
  // A relative path refers to the program's folder.
  s.display.documentation =
      std::filesystem::canonical("/proc/self/exe").parent_path() / DOCUMENTATION;
  return s;
}

Volume<unsigned char> readVolume(const std::string &path, const Settings &s) {
  announceOpenFailure(path, "rb", "Failed opening first image.\n");
  if (!s.words) return ReadImg<unsigned char>(path, s.height, s.width);
  // The voxels are read as signed 16-bit values and then reduced; everything after this function
  // works on bytes.
  const auto values = ReadImg<short>(path, s.height, s.width);
  auto bytes = Volume<unsigned char>::like(values);
  fitOrKeepLowBytes(values.data(), bytes.data(), values.size(), s.scaling, 0);
  return bytes;
}

void checkViewSizes(const Volume<unsigned char> &image, const Fvector3d &resolution) {
  constexpr double largest = 32767;  // maximum size of an X window
  // The sagittal view is scaled by the voxel height and the coronal view by the voxel width, so
  // the smaller of the two gives the higher view. For example, 124 slices at 1.5 mm with pixels of
  // 0.9375 mm make 198.4 pixels.
  const double height =
      double(image.slices()) * resolution.z / std::min(resolution.x, resolution.y);
  if (std::max({height, double(image.rows()), double(image.columns())}) > largest)
    fail("a view of this volume would be wider or higher than %g pixels", largest);
}

}  // namespace

int main(int argc, char **argv) {
  const Settings settings = readSettings(argc, argv);
  printf("width=%d, height=%d, xres=%f, yres=%f, zres=%f\n", settings.width, settings.height,
         settings.resolution.x, settings.resolution.y, settings.resolution.z);
  Volume<unsigned char> image = readVolume(argv[1], settings);
  if (!settings.converted.empty()) WriteImg(settings.converted, image);
  checkViewSizes(image, settings.resolution);
  // The size check has to come first, because the volume is moved away here.
  Orientation orientation(std::move(image), settings.resolution);

  // The null arguments install the toolkit's default language procedure. This must happen before
  // the application is opened, which is when the procedure is called.
  XtSetLanguageProc(nullptr, nullptr, nullptr);
  XtAppContext context;
  // The toolkit is shown only the program name, so it does not try to interpret the options and
  // file names that readSettings has already handled.
  int names = 1;
  const Widget shell = XtVaOpenApplication(&context, const_cast<char *>("test"), nullptr, 0, &names,
                                           argv, nullptr, applicationShellWidgetClass, nullptr);
  XtVaSetValues(shell, XmNtitle, (PROGRAM " " + settings.display.input).c_str(), nullptr);
  // The gamma field is filled and read back with functions that follow this locale, and the angles
  // for angleresample are formatted with it too, so it must be set before the window is built.
  setlocale(LC_NUMERIC, "C");  // the toolkit may have chosen decimal commas
  ReorientWindow window(shell, orientation, settings.display);
  // The constructor has already drawn the views into pixmaps. Their windows exist only from here
  // on, and expose events then copy the pixmaps into them.
  XtRealizeWidget(shell);
  fflush(stdout);
  XtAppMainLoop(context);
}
