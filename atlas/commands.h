// The commands that the atlas programs have in common.
#pragma once

#include <cstdio>
#include <string>

#include "lib/program/start_program.h"

// An image and its header, given by their name without .img and .hdr.
inline std::vector<std::string> pairOf(const std::string &image) {
  return {image + ".img", image + ".hdr"};
}

class ImageCommands : public CommandSequence {
 public:
  // Where there is no room for the copy, the old file stays.
  void copy(const std::string &from, const std::string &to) { run({{"cat", from}, {}, {}, to}); }
  void copyPair(const std::string &from, const std::string &to) {
    for (const char *ending : {".img", ".hdr"}) copy(from + ending, to + ending);
  }
};

// A volume of a series, as the registration of the series leaves it.
inline std::string registeredVolume(const std::string &series, int number) {
  return series + "0" + std::to_string(number) + "_qmv.img.iso_y1";
}

// For volumes of one size. Images that are made are named without .img: they get headers, too.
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
  // The float image may be the program's own, made of other files.
  void exportBytes(const std::string &floatImage, const std::string &image,
                   const Files &madeOf = {}) {
    const std::string output = image + ".img";
    run({{"scaled-8bit-export", floatImage, output, "-d", side_ + "," + side_}, {output}, madeOf});
    writeHeader(image);
  }
  // A point is moved by the second field, then by the first.
  void compose(const std::string &first, const std::string &second, const std::string &field) {
    run({{"warp-pair-chain", first, second, field, "-d", side_ + "," + side_ + "," + slices_},
         {field}});
  }
  // Registers volumes 1 to `count` of a series, and leaves fields between the first one and the
  // others. Returns whether that worked.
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
