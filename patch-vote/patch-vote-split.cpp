#include "patch-vote/vote.h"

int main(int argc, char **argv) {
  VoteSettings vote;
  vote.without5And7 = true;
  readArguments(argc, argv, scaledPartArguments(vote));
  return runVote(vote);
}
