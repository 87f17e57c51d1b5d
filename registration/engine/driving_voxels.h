// Selects the driving voxels of a volume by a rule that the program supplies.
#pragma once

#include <string>

#include "lib/volume/volume_files.h"
#include "registration/engine/matching.h"

// Returns the driving voxels of a volume. timesChosen(attributes) returns how many times a voxel is
// included. Also writes a mask file that contains 255, or the attribute `shown`, at the selected
// voxels.
template <class Attribute, class Rule>
DrivingVoxels<Attribute> selectDrivingVoxels(const Volume<Attribute> &attributes, Rule timesChosen,
                                             const std::string &maskFile,
                                             unsigned char Attribute::*shown = nullptr) {
  DrivingVoxels<Attribute> chosen;
  auto mask = Volume<unsigned char>::like(attributes);
  for (int k = 0; k < attributes.slices(); k++)
    for (int i = 0; i < attributes.rows(); i++)
      for (int j = 0; j < attributes.columns(); j++) {
        const Attribute &voxel = attributes[k][i][j];
        const int times = timesChosen(voxel);
        if (times == 0) continue;
        chosen.voxels.insert(chosen.voxels.end(), times, {i, j, k});
        chosen.attributes.insert(chosen.attributes.end(), times, voxel);
        mask[k][i][j] = shown ? voxel.*shown : 255;
      }
  WriteImg(maskFile, mask);
  return chosen;
}

template <class Attribute, class Rule>
void Select3DEdgePointsInModelTO1D(Registration<Attribute> &run, Rule isChosen) {
  run.MdlVer = selectDrivingVoxels(run.model, isChosen, "MdlImg_FocuedEdges");
  printf("There are %d focused edge points in model image!\n", run.MdlVer.size());
  run.MdlVer.positions.resize(run.MdlVer.size());
  run.MdlVer.forces.resize(run.MdlVer.size());
  run.updatePositions();
}

template <class Attribute, class Rule>
void Select3DEdgePointsInObjectTO1D(Registration<Attribute> &run, Rule isChosen) {
  run.ObjVer = selectDrivingVoxels(run.subject, isChosen, "ObjImg_FocuedEdges");
  printf("There are %d focued edge points in the object image!\n", run.ObjVer.size());
}
