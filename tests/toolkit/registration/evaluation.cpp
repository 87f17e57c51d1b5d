#include "toolkit/registration/evaluation.h"

#include "tests/support/support.h"

// The subject's labels are those of the model, shifted by two columns. The label at the border is
// lost.
TEST(Evaluation, CountsTheLabelsThatStillDiffer) {
  WorkingFolder folder;
  Volume<unsigned char> model(4, 6, 3), subject(4, 6, 3);
  for (int j : {1, 2, 5}) model[1][2][j] = 150;
  for (int j : {3, 4}) subject[1][2][j] = 150;
  Volume<Fvector3d> field(4, 6, 3);
  EvaluationOfRegistration(model, subject, field, 2, 7);
  EXPECT_EQ(readText("Diff.sample2.7"), "Diff.sample2.7:  5\n");
  std::fill(field.begin(), field.end(), Fvector3d{0, 2.9f, 0.9f});
  EvaluationOfRegistration(model, subject, field, 1, 0);
  EXPECT_EQ(readText("Diff.sample1.0"), "Diff.sample1.0:  1\n");
}
