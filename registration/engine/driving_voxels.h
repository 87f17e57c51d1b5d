// The choice of driving voxels: one routine, each program with its own rule.
#pragma once

#include <string>

#include "libvolume/files.h"
#include "registration/engine/matching.h"

// The voxels whose attributes pass the rule. A volume that shows them, 255 at each, goes to the
// mask file.
template <class Attribute, class Rule>
DrivingVoxels<Attribute> selectDrivingVoxels(const Volume<Attribute> &attributes, Rule isChosen,
                                             const std::string &maskFile) {
  DrivingVoxels<Attribute> chosen;
  auto mask = Volume<unsigned char>::like(attributes);
  for (int k = 0; k < attributes.slices(); k++)
    for (int i = 0; i < attributes.rows(); i++)
      for (int j = 0; j < attributes.columns(); j++) {
        if (!isChosen(attributes[k][i][j])) continue;
        chosen.voxels.push_back({i, j, k});
        chosen.attributes.push_back(attributes[k][i][j]);
        mask[k][i][j] = 255;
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
