// The commands that the atlas programs have in common.
#pragma once

#include <string>

#include "lib/program/start_program.h"

class ImageCommands : public CommandSequence {
 public:
  void copy(const std::string &from, const std::string &to) { run({"cp", from, to}); }
  // An image and its header, given by their names without .img and .hdr.
  void copyPair(const std::string &from, const std::string &to) {
    for (const char *ending : {".img", ".hdr"}) copy(from + ending, to + ending);
  }
};

// For volumes of one size. Images that are made are named without .img: they get headers, too.
class VolumeCommands : public ImageCommands {
 public:
  VolumeCommands(const std::string &side, const std::string &slices)
      : side_(side), slices_(slices) {}

  void writeHeader(const std::string &image) {
    run({"makeaheader", image + ".hdr", "0", side_, side_, slices_, "1", "1", "1"});
  }
  void warp(const std::string &field, const std::string &input, const std::string &image) {
    run({"warp-apply-byte", field, input, image + ".img", "-v", side_, "-s", side_});
    writeHeader(image);
  }
  void exportBytes(const std::string &floatImage, const std::string &image) {
    run({"scaled-8bit-export", floatImage, image + ".img", "-d", side_ + "," + side_});
    writeHeader(image);
  }
  // A point is moved by the second field, then by the first.
  void compose(const std::string &first, const std::string &second, const std::string &field) {
    run({"warp-pair-chain", first, second, field, "-d", side_ + "," + side_ + "," + slices_});
  }

 private:
  std::string side_, slices_;
};
