#include <algorithm>

#include "lib/numeric/matrix_numeric.h"
#include "lib/numeric/normal_deviates.h"
#include "lib/program/fail.h"

void nrerrorKOLT(const char *message) {
  fail("Numerical Recipes run-time error...\n%s\n...now exiting to system...", message);
}

namespace {

// The multiplicative generator of Park and Miller: 16807 * seed modulo 2^31 - 1, without overflow.
long nextSeed(long seed) {
  const long k = seed / 127773;
  const long next = 16807 * (seed - k * 127773) - 2836 * k;
  return next < 0 ? next + 2147483647 : next;
}

}  // namespace

float ran1(long *seed) {
  // The numbers are shuffled: each call returns a stored number and replaces it with a new one.
  constexpr int tableSize = 32;
  static long iv[tableSize], iy = 0;
  if (*seed <= 0 || iy == 0) {
    *seed = std::max(-*seed, 1L);
    for (int j = tableSize + 7; j >= 0; j--) {
      *seed = nextSeed(*seed);
      if (j < tableSize) iv[j] = *seed;
    }
    iy = iv[0];
  }
  *seed = nextSeed(*seed);
  long &stored = iv[iy / 67108864];
  iy = stored;
  stored = *seed;
  const float deviate = float(iy * (1 / 2147483647.0));
  constexpr double largest = 1 - 1.2e-7;
  return deviate > largest ? float(largest) : deviate;
}

float gasdev(long *seed) {
  static NormalDeviates deviates;
  return deviates.next([=] { return ran1(seed); });
}
