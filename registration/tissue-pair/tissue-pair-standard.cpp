// Registers a segmented subject volume to a segmented model volume.
#include "registration/tissue-pair/tissue_pair.h"

struct Standard final : TissuePair {};

int main(int argc, char **argv) {
  PairRegistration<Standard>().run(argc, argv);
}
