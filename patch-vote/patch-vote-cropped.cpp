#include "patch-vote/vote.h"

int main(int argc, char **argv) {
  VoteSettings vote;
  vote.useCtNames();
  readArguments(argc, argv, scaledPartArguments(vote));
  return runVote(vote);
}
