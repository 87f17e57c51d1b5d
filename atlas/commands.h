// Commands that several atlas programs run.
#pragma once

#include <cstdio>
#include <string>

#include "lib/program/start_program.h"

// For the help texts of programs that call flirt by a fixed path.
constexpr char flirtInFolder[] =
    "First link flirt into the current folder: ln -s $(command -v flirt) flirt";
constexpr char flirtInParent[] =
    "First link flirt into the folder above: ln -s $(command -v flirt) ../flirt_old";

// The two files of an Analyze image, whose name is given without .img and .hdr.
inline std::vector<std::string> pairOf(const std::string &image) {
  return {image + ".img", image + ".hdr"};
}

class ImageCommands : public CommandSequence {
 public:
  // Uses `cat`, not `cp`: a command's standard output replaces the old file only once it is
  // complete.
  void copy(const std::string &from, const std::string &to) { run({{"cat", from}, {}, {}, to}); }
  void copyPair(const std::string &from, const std::string &to) {
    for (const char *ending : {".img", ".hdr"}) copy(from + ending, to + ending);
  }
};

// File in which registerSeries() saves volume `number` of a series.
inline std::string registeredVolume(const std::string &series, int number) {
  return series + "0" + std::to_string(number) + "_qmv.img.iso_y1";
}

// Commands for volumes that all have the same size. Output images are named without .img, and a
// header is written for each of them.
class VolumeCommands : public ImageCommands {
 public:
  VolumeCommands(const std::string &side, const std::string &slices)
      : side_(side), slices_(slices) {}

  void writeHeader(const std::string &image) {
    run({{"makeaheader", image + ".hdr", "0", side_, side_, slices_, "1", "1", "1"},
         {image + ".hdr"},
         {image + ".img"}});
  }
  void warp(const std::string &field, const std::string &input, const std::string &image) {
    const std::string output = image + ".img";
    run({{"warp-apply-byte", field, input, output, "-v", side_, "-s", side_}, {output}});
    writeHeader(image);
  }
  // Rescales a float image to bytes. `madeOf` lists the files from which this program has made the
  // float image: if one is missing, the image is outdated and is not exported.
  void exportBytes(const std::string &floatImage, const std::string &image,
                   const Files &madeOf = {}) {
    const std::string output = image + ".img";
    run({{"scaled-8bit-export", floatImage, output, "-d", side_ + "," + side_}, {output}, madeOf});
    writeHeader(image);
  }
  // Composes two fields: a point is moved by the second field first, then by the first one.
  void compose(const std::string &first, const std::string &second, const std::string &field) {
    run({{"warp-pair-chain", first, second, field, "-d", side_ + "," + side_ + "," + slices_},
         {field}});
  }
  // Registers volumes 1 to `count` of a series and writes the fields from the first one to each of
  // the others and back. Returns whether this worked.
  bool registerSeries(const std::string &program, const std::string &series, int count,
                      const std::string &years, const std::string &iterations,
                      const std::string &weight) {
    std::vector<std::string> images, registered;
    for (int u = 1; u <= count; u++) {
      images.push_back(series + "0" + std::to_string(u) + "_qmv.img");
      registered.push_back(registeredVolume(series, u));
      for (const char *direction : {"", ".reverse"})
        if (u > 1) registered.push_back("Field.1.img.1to" + std::to_string(u) + direction);
    }
    return run({{program, series, years, side_, iterations, weight, "0.75", "0", "0.58", "0.58",
                 "0", "1", "1", "1"},
                registered,
                images});
  }

 private:
  std::string side_, slices_;
};
