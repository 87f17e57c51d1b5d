// Threads for loops that change a volume in place, whose results depend on the order of the voxels.
#pragma once

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <mutex>
#include <vector>

// How many rows of a slice are done.
class RowsDone {
 public:
  void set(int rows) {
    {
      std::lock_guard<std::mutex> lock(mutex_);
      rows_ = rows;
    }
    changed_.notify_all();
  }
  // As a rule the wait is short. On a busy machine it is not: then the thread sleeps.
  void waitFor(int rows) {
    for (int looks = 0; looks < 2000; looks++)
      if (rows_.load(std::memory_order_acquire) >= rows) return;
    std::unique_lock<std::mutex> lock(mutex_);
    changed_.wait(lock, [&] { return rows_ >= rows; });
  }

 private:
  std::atomic<int> rows_{0};
  std::mutex mutex_;
  std::condition_variable changed_;
};

// Calls work(slice, row) for every row with the effect of doing slice after slice, row after row,
// provided that two calls touch common voxels only when their rows are at most `lag` apart. Every
// thread makes its own `work` with makeWork().
//
// A thread works on a slice of its own, and a row waits until the slice before is `lag` rows ahead:
// then of two calls that touch each other, the one that comes first in the order is always made
// first.
template <class MakeWork>
void orderedPipeline(int slices, int rows, int lag, MakeWork makeWork) {
  std::vector<RowsDone> done(slices);
#pragma omp parallel
  {
    auto work = makeWork();
    // Slices start in ascending order, or a thread could wait for one that nobody has taken.
#pragma omp for schedule(monotonic : dynamic, 1)
    for (int slice = 0; slice < slices; slice++)
      for (int row = 0; row < rows; row++) {
        if (slice > 0) done[slice - 1].waitFor(std::min(row + lag + 1, rows));
        work(slice, row);
        done[slice].set(row + 1);
      }
  }
}
