// Registers a segmented subject volume to a segmented model volume.
#include "registration/tissue-pair/tissue_pair.h"

struct Standard final : TissuePair {
  static constexpr char usage[] = TISSUE_PAIR_USAGE FURTHER_PAIR_USAGE;
};

int main(int argc, char **argv) {
  return PairRegistration<Standard>().run(argc, argv);
}
