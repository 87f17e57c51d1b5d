// Threads for loops that change a volume in place, whose results depend on the order of the voxels.
#pragma once

#include <algorithm>
#include <atomic>
#include <thread>
#include <vector>

// Calls work(slice, row) for every row with the effect of doing slice after slice, row after row,
// provided that two calls touch common voxels only when their rows are at most `lag` apart. Every
// thread makes its own `work` with makeWork().
//
// A thread works on a slice of its own, and a row waits until the slice before is `lag` rows ahead:
// then of two calls that touch each other, the one that comes first in the order is always made
// first.
template <class MakeWork>
void orderedPipeline(int slices, int rows, int lag, MakeWork makeWork) {
  std::vector<std::atomic<int>> rowsDone(slices);
#pragma omp parallel
  {
    auto work = makeWork();
    // Slices start in ascending order, or a thread could wait for one that nobody has taken.
#pragma omp for schedule(monotonic : dynamic, 1)
    for (int slice = 0; slice < slices; slice++)
      for (int row = 0; row < rows; row++) {
        if (slice > 0)
          while (rowsDone[slice - 1].load(std::memory_order_acquire) <
                 std::min(row + lag + 1, rows))
            std::this_thread::yield();
        work(slice, row);
        rowsDone[slice].store(row + 1, std::memory_order_release);
      }
  }
}
