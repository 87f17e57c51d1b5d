// Two earlier forms of the subject's search for model driving voxels to pull. Here a subject voxel
// pulls the nearest one that is similar enough, and looks no further. No program calls them.
#pragma once

#include "registration/engine/matching.h"

// The offsets that they try, the nearest first.
class SearchArea {
 public:
  explicit SearchArea(int search_resolution);

  // Leaves fewer offsets in use the more of the iterations are done.
  void narrow(float ratio);

  std::vector<Ivector3d> MyHood;
  int pixelNumIn_MyHood;  // how many of them are in use

 private:
  int side_;
};

// The threshold is the least similarity of two driving voxels.
void SearchTheNearestVertexForEachLandmark(Registration<ImgAttribute> &run, const SearchArea &area,
                                           float threshold);

// Also compares the voxels around them. With large ventricles, voxels near them match whatever else
// they look like.
void SearchTheNearestVertexForEachLandmark_NewFeb2002(Registration<ImgAttribute> &run,
                                                      const SearchArea &area, float threshold,
                                                      bool BigVN);
