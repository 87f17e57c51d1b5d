/*
 * Runs viewer programs on a virtual X server and lets tests operate them like a user. TestScreen
 * starts the server and puts its display name into the environment, which the processes started
 * later inherit. Viewer starts a program, waits for its window, sends it key, mouse and text input
 * and reads its pictures back. Because a viewer reacts in its own time, after and picture wait
 * until the window is still before they return. A Viewer uses the connection of its TestScreen, so
 * the screen must outlive it.
 */
#include "tests/viewers/screen.h"

#include <X11/XKBlib.h>
#include <X11/Xutil.h>
#include <X11/extensions/XTest.h>
#include <fcntl.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <fstream>
#include <stdexcept>
#include <thread>

namespace {

using Clock = std::chrono::steady_clock;
constexpr auto patience = std::chrono::seconds(60);  // long enough for a busy machine
constexpr char outputPath[] = "viewer.output";
constexpr auto stillness = std::chrono::milliseconds(100);

// Checks the condition at least once and then about every 10 milliseconds. An exception thrown by
// the condition ends the wait at once.
void waitUntil(const std::string &what, const std::function<bool()> &happened) {
  for (const auto end = Clock::now() + patience; !happened();) {
    if (Clock::now() > end) throw std::runtime_error("timed out waiting for " + what);
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
  }
}

pid_t start(const std::function<void()> &code) {
  const pid_t child = fork();
  if (child != 0) return child;
  code();
  // Reached only if code returns, for example because execvp failed. _exit skips the exit handlers
  // and buffered output copied from the test process, and 127 is the status a shell gives for a
  // command it cannot find.
  _exit(127);
}

// Returns only on failure. The pointers refer to the strings in words, which stay alive until the
// program is replaced, and execvp needs the null pointer to find the end.
void become(const std::vector<std::string> &words) {
  std::vector<char *> arguments;
  for (const std::string &word : words) arguments.push_back(const_cast<char *>(word.c_str()));
  arguments.push_back(nullptr);
  execvp(arguments[0], arguments.data());
  perror(arguments[0]);
}

void stop(pid_t process) {
  kill(process, SIGKILL);
  waitpid(process, nullptr, 0);
}

void redirect(int stream, const std::string &path, int flags) {
  dup2(open(path.c_str(), flags, 0666), stream);
}

bool isAsleep(pid_t process) {
  std::ifstream file("/proc/" + std::to_string(process) + "/stat");
  std::string text;
  std::getline(file, text);
  // The program name stands in parentheses and may itself contain spaces or parentheses, so the
  // last one is searched. In "12 (a b) S 1" the state follows two characters later. A process that
  // is gone gives an empty text and counts as not asleep.
  const size_t name = text.rfind(')');
  return name != std::string::npos && text[name + 2] == 'S';
}

// Extracts one colour channel of a pixel value, as 0 to 255.
int channel(unsigned long pixel, unsigned long mask) {
  // Dividing by the mask removes its shift: for the mask 0xff00, the pixel 0x8000 gives 0x8000 *
  // 255 / 0xff00 = 128. Visuals without masks have a mask of 0, which must not be divided by.
  return mask ? int((pixel & mask) * 255 / mask) : 0;
}

}  // namespace

// The server chooses a free display number and writes it to the pipe, so tests can run in parallel.
TestScreen::TestScreen(int depth) {
  int numbers[2];
  if (pipe(numbers) != 0) throw std::runtime_error("cannot create a pipe");
  server_ = start([&] {
    close(numbers[0]);
    redirect(STDERR_FILENO, "/dev/null", O_WRONLY);
    // With -noreset the server keeps its state when the last client disconnects.
    become({"Xvfb", "-displayfd", std::to_string(numbers[1]), "-screen", "0",
            "1280x1024x" + std::to_string(depth), "-nolisten", "tcp", "-noreset"});
  });
  // The server must hold the only writing end. If it dies without an answer, fscanf then sees the
  // end of the pipe instead of waiting forever.
  close(numbers[1]);
  FILE *const answer = fdopen(numbers[0], "r");
  int number;
  const bool answered = fscanf(answer, "%d", &number) == 1;
  fclose(answer);
  if (!answered) throw std::runtime_error("cannot start Xvfb");
  // Ignore X errors: a window can disappear while the test inspects it.
  XSetErrorHandler([](Display *, XErrorEvent *) { return 0; });
  const std::string name = ":" + std::to_string(number);
  setenv("DISPLAY", name.c_str(), 1);
  setenv("LIBGL_ALWAYS_SOFTWARE", "1", 1);
  setenv("ASAN_OPTIONS", "detect_leaks=0", 1);  // the toolkits do not free their memory
  display_ = XOpenDisplay(name.c_str());
  if (!display_) throw std::runtime_error("cannot open the display " + name);
}

TestScreen::~TestScreen() {
  if (display_) XCloseDisplay(display_);
  kill(server_, SIGTERM);  // not SIGKILL, so that the server removes its lock file
  waitpid(server_, nullptr, 0);
}

// An empty picture, as capture returns on failure, also counts as blank; pixels[0] is not read
// then.
bool Picture::blank() const {
  return std::all_of(pixels.begin(), pixels.end(),
                     [&](const Colour &colour) { return colour == pixels[0]; });
}

PixelArea Picture::area(const ColourTest &matches) const {
  PixelArea area;
  for (int y = 0; y < height; y++)
    for (int x = 0; x < width; x++) {
      if (!matches(at(x, y))) continue;
      area.count++;
      area.left = std::min(area.left, x);
      area.right = std::max(area.right, x);
      area.top = std::min(area.top, y);
      area.bottom = std::max(area.bottom, y);
      // x and y collect sums first and become the mean position below: matches at x = 2 and x = 4
      // give 6 / 2 = 3. Without a match the division is skipped.
      area.x += x;
      area.y += y;
    }
  if (area.count) {
    area.x /= area.count;
    area.y /= area.count;
  }
  return area;
}

void Picture::save(const std::string &name) const {
  const std::string path = std::filesystem::temp_directory_path() / (name + ".ppm");
  std::ofstream file(path, std::ios::binary);
  file << "P6 " << width << " " << height << " 255\n";
  for (const Colour &colour : pixels)
    file << char(colour.red) << char(colour.green) << char(colour.blue);
  fprintf(stderr, "the picture was saved as %s\n", path.c_str());
}

bool isLit(const Colour &colour) {
  return colour.brightness() > 0;
}

Viewer::Viewer(const TestScreen &screen, const std::string &program,
               const std::vector<std::string> &arguments)
    : Viewer(screen, [&] { become(with({PROGRAM_FOLDER "/" + program}, arguments)); }) {}

Viewer::Viewer(const TestScreen &screen, const std::function<void()> &code)
    : display_(screen.display()) {
  int ends[2];
  if (pipe(ends) != 0) throw std::runtime_error("cannot create a pipe");
  terminal_ = ends[1];
  process_ = start([&] {
    // The child must give up its copy of the writing end, or it would not see the end of its input
    // after typeEnd.
    close(ends[1]);
    dup2(ends[0], STDIN_FILENO);
    redirect(STDOUT_FILENO, outputPath, O_WRONLY | O_CREAT | O_TRUNC);
    // Messages and errors go to the same file, so output returns both.
    dup2(STDOUT_FILENO, STDERR_FILENO);
    code();
  });
  close(ends[0]);
  waitUntil("the window to open", [&] {
    // waitpid returns 0 as long as the viewer runs. Any other result ends the wait early and
    // reports what the viewer printed.
    if (waitpid(process_, nullptr, WNOHANG) != 0)
      throw std::runtime_error("the viewer ended early: " + output());
    window_ = findWindow(DefaultRootWindow(display_));
    return window_ != 0;
  });
  const Picture size = capture();
  // Simulated buttons act on the window under the pointer, and moveBy counts from its present
  // position, so both need the pointer inside the window.
  XWarpPointer(display_, None, window_, 0, 0, 0, 0, size.width / 2, size.height / 2);
  XSync(display_, False);
}

Viewer::~Viewer() {
  typeEnd();
  // process_ is 0 once exitStatus has collected the process. Calling kill with 0 would signal the
  // test's own process group.
  if (process_ > 0) stop(process_);
  // Without this, the next viewer could find this window instead of its own.
  waitUntil("the window to close", [&] { return !findWindow(DefaultRootWindow(display_)); });
}

// Returns the innermost child of the first visible window.
Window Viewer::findWindow(Window parent) const {
  Window root, above, *children = nullptr;
  unsigned count = 0;
  Window found = 0;
  if (!XQueryTree(display_, parent, &root, &above, &children, &count)) return 0;
  for (unsigned i = 0; i < count && !found; i++) {
    XWindowAttributes attributes;
    // Skip the window that Motif keeps outside the screen for drag and drop.
    if (!XGetWindowAttributes(display_, children[i], &attributes) ||
        attributes.map_state != IsViewable || attributes.x + attributes.width <= 0)
      continue;
    // Goes down before accepting a window: for a shell that contains a drawing area, the drawing
    // area is returned. The child itself is the answer only if nothing visible lies inside it.
    const Window deeper = findWindow(children[i]);
    found = deeper ? deeper : children[i];
  }
  if (children) XFree(children);
  return found;
}

Picture Viewer::capture() const {
  Picture picture;
  XWindowAttributes attributes;
  // The window may disappear at any time, so a failed request gives an empty picture instead of an
  // error.
  if (!XGetWindowAttributes(display_, window_, &attributes)) return picture;
  XImage *const image =
      XGetImage(display_, window_, 0, 0, attributes.width, attributes.height, AllPlanes, ZPixmap);
  if (!image) return picture;
  picture.width = image->width;
  picture.height = image->height;
  for (int y = 0; y < image->height; y++)
    for (int x = 0; x < image->width; x++) {
      const unsigned long pixel = XGetPixel(image, x, y);
      picture.pixels.push_back({channel(pixel, image->red_mask), channel(pixel, image->green_mask),
                                channel(pixel, image->blue_mask)});
    }
  XDestroyImage(image);
  return picture;
}

Picture Viewer::settled(const std::function<bool(const Picture &)> &isNew) {
  Picture picture = capture();
  waitUntil("the picture to change and settle", [&] {
    const Picture before = std::move(picture);
    std::this_thread::sleep_for(stillness);
    picture = capture();
    // An unchanged picture alone is not enough, because the viewer may still be computing the next
    // one. It must also be asleep, and isNew must accept the picture.
    return isAsleep(process_) && picture == before && isNew(picture);
  });
  return last_ = picture;
}

// A picture of one colour normally means that nothing has been drawn yet, so it is accepted only
// if blank is true.
Picture Viewer::picture(bool blank) {
  return settled([&](const Picture &picture) { return blank || !picture.blank(); });
}

// The old picture is taken before the action, so a fast reaction is not missed. An action that
// leaves the picture as it was ends in a timeout.
Picture Viewer::after(const std::function<void()> &action) {
  const Picture before = capture();
  action();
  return settled([&](const Picture &picture) { return !(picture == before); });
}

void Viewer::key(const std::string &name) {
  const KeyCode code = XKeysymToKeycode(display_, XStringToKeysym(name.c_str()));
  XTestFakeKeyEvent(display_, code, True, 0);
  XTestFakeKeyEvent(display_, code, False, 0);
  XSync(display_, False);
}

// Sends no release, so the server repeats the key by itself, starting after 10 milliseconds.
void Viewer::hold(const std::string &name) {
  XkbSetAutoRepeatRate(display_, XkbUseCoreKbd, 10, 10);  // in milliseconds
  XTestFakeKeyEvent(display_, XKeysymToKeycode(display_, XStringToKeysym(name.c_str())), True, 0);
  XSync(display_, False);
}

void Viewer::press(int button) {
  XTestFakeButtonEvent(display_, button, True, 0);
  XSync(display_, False);
}

void Viewer::release(int button) {
  XTestFakeButtonEvent(display_, button, False, 0);
  XSync(display_, False);
}

void Viewer::moveBy(int dx, int dy) {
  XTestFakeRelativeMotionEvent(display_, dx, dy, 0);
  XSync(display_, False);
}

void Viewer::resize(int width, int height) {
  // window_ is the innermost window, so the size is changed at the outermost one, which contains
  // it.
  XResizeWindow(display_, topWindow(), width, height);
  XSync(display_, False);
}

void Viewer::type(const std::string &text) {
  if (write(terminal_, text.data(), text.size()) != ssize_t(text.size()))
    throw std::runtime_error("the viewer does not read its input");
}

// Closing the pipe gives the viewer the end of its input. The value -1 allows a second call, which
// the destructor makes.
void Viewer::typeEnd() {
  if (terminal_ != -1) close(terminal_);
  terminal_ = -1;
}

int Viewer::exitStatus() {
  int state = 0;
  waitUntil("the viewer to end", [&] { return waitpid(process_, &state, WNOHANG) != 0; });
  // The process has been collected and its number may be used again, so the destructor must not
  // signal it.
  process_ = 0;
  // Follows the shell's convention for signals: a viewer ended by signal 9 gives 137.
  return WIFEXITED(state) ? WEXITSTATUS(state) : 128 + WTERMSIG(state);
}

std::string Viewer::output() const {
  return readText(outputPath);
}

// The window's ancestor directly below the root window.
Window Viewer::topWindow() const {
  Window root, above = window_, window, *children = nullptr;
  unsigned count = 0;
  // Climbs until the parent is the root window. If a window on the way has disappeared, window_ is
  // the fallback.
  do {
    window = above;
    if (!XQueryTree(display_, window, &root, &above, &children, &count)) return window_;
    if (children) XFree(children);
  } while (above != root);
  return window;
}

std::string Viewer::title() const {
  char *name = nullptr;
  if (!XFetchName(display_, topWindow(), &name)) return "";
  // Copied first, because the text belongs to Xlib and is released on the next line.
  const std::string title = name;
  XFree(name);
  return title;
}
