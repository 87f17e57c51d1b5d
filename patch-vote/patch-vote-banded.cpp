#include "patch-vote/vote.h"

int main(int argc, char **argv) {
  VoteSettings vote;
  int lower, upper;
  readArguments(
      argc, argv,
      scaledPartArguments(vote, {{"LabelLowerValue", &lower}, {"LabelUpperValue", &upper}}));
  vote.votesFor = [=](float label) { return label >= float(lower) && label <= float(upper); };
  return runVote(vote);
}
