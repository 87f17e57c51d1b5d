// Tests two searches: the one used for sequences, and a newer one that also compares
// neighbourhoods.
#include "toolkit/registration/subject_search.h"

#include "registration/engine/similarity.h"
#include "tests/support/support.h"

namespace {

constexpr ImgAttribute white = {255, 250, 100, 0, 0}, grey = {120, 150, 100, 0, 0};

struct Rules : MatchingRules<ImgAttribute> {
  RunSettings settings;

  bool attracts(const ImgAttribute &model, const ImgAttribute &subject,
                float threshold) const override {
    return agreement(model, subject) > threshold;
  }
  bool matches(const ImgAttribute &model, const ImgAttribute &subject, float threshold,
               float &) const override {
    return settings.BigVN || attracts(model, subject, threshold);
  }
  float agreement(const ImgAttribute &model, const ImgAttribute &subject) const override {
    return similarity(subject, model);
  }
};

void add(DrivingVoxels<ImgAttribute> &list, Volume<ImgAttribute> &volume, const Ivector3d &voxel,
         const ImgAttribute &attribute) {
  list.voxels.push_back(voxel);
  list.attributes.push_back(attribute);
  list.positions.push_back({float(voxel.x), float(voxel.y), float(voxel.z)});
  list.forces.push_back({9, 9, 9});
  volume[voxel] = attribute;
}

// Makes a run with one driving voxel in the subject and three around it in the model. The first of
// the three is grey matter.
Registration<ImgAttribute> smallRun(const ImgAttribute &subject, const ImgAttribute &model) {
  Registration<ImgAttribute> run;
  run.model = Volume<ImgAttribute>(12, 12, 12);
  run.subject = Volume<ImgAttribute>(12, 12, 12);
  run.field = Volume<Fvector3d>(12, 12, 12);
  add(run.ObjVer, run.subject, {5, 5, 5}, subject);
  add(run.MdlVer, run.model, {5, 4, 5}, grey);
  add(run.MdlVer, run.model, {6, 5, 5}, model);
  add(run.MdlVer, run.model, {3, 5, 5}, model);
  return run;
}

std::string forces(const Registration<ImgAttribute> &run) {
  std::string text;
  for (const Fvector3d &f : run.MdlVer.forces)
    text += "(" + std::to_string(int(f.x)) + " " + std::to_string(int(f.y)) + " " +
            std::to_string(int(f.z)) + ")";
  return text;
}

}  // namespace

TEST(SubjectSearch, TheAreaNarrows) {
  SearchArea area = makeSearchArea(6);
  const std::pair<float, int> counts[] = {{0, 6859}, {0.04f, 5832}, {0.92f, 125}, {1, 125}};
  for (const auto &[ratio, count] : counts) {
    narrow(area, ratio);
    EXPECT_EQ(area.pixelNumIn_MyHood, count) << ratio;
  }
}

TEST(SubjectSearch, PullTheNearestThatIsSimilar) {
  const SearchArea area = makeSearchArea(6);
  Rules rules;
  auto run = smallRun(white, white);
  SearchTheNearestVertexForEachLandmark(Frames<ImgAttribute>{&run}, rules, area, 0.5f);
  EXPECT_EQ(forces(run), "(0 0 0)(-1 0 0)(0 0 0)");

  // The newer search tries every second offset, so it misses the model voxel at the offset (1, 0,
  // 0).
  run = smallRun(white, white);
  SearchTheNearestVertexForEachLandmark_NewFeb2002(run, rules, area, 0.5f);
  EXPECT_EQ(forces(run), "(0 0 0)(0 0 0)(2 0 0)");

  // The neighbourhoods must agree as well.
  run = smallRun(white, white);
  for (int k = 4; k <= 6; k++)
    for (int j = 4; j <= 6; j++) run.model[k][2][j] = white;
  SearchTheNearestVertexForEachLandmark_NewFeb2002(run, rules, area, 0.9f);
  EXPECT_EQ(forces(run), "(0 0 0)(0 0 0)(0 0 0)");

  // With BigVN, a low similarity is enough near ventricles.
  for (bool BigVN : {false, true}) {
    rules.settings.BigVN = BigVN;
    run = smallRun({180, 250, 100, 90, 0}, {180, 250, 100, 20, 0});
    SearchTheNearestVertexForEachLandmark_NewFeb2002(run, rules, area, 0.8f);
    EXPECT_EQ(forces(run), BigVN ? "(0 0 0)(0 0 0)(2 0 0)" : "(0 0 0)(0 0 0)(0 0 0)");
  }
}
