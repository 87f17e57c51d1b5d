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

// Calls work(volume, slice, row) for every row of several volumes, which have nothing in common. In
// each of them this has the effect of doing slice after slice, row after row, provided that two
// calls touch common voxels only when their rows are at most `lag` apart. Every thread makes its
// own `work` with makeWork().
//
// A thread works on a slice of its own, and a row waits until the slice before is `lag` rows ahead:
// then of two calls that touch each other, the one that comes first in the order is always made
// first.
template <class MakeWork>
void orderedPipelines(int volumes, int slices, int rows, int lag, MakeWork makeWork) {
  std::vector<RowsDone> done(size_t(volumes) * slices);
#pragma omp parallel
  {
    auto work = makeWork();
    // Slices start in ascending order, or a thread could wait for one that nobody has taken.
#pragma omp for schedule(monotonic : dynamic, 1)
    for (int n = 0; n < volumes * slices; n++)
      for (int row = 0; row < rows; row++) {
        if (n >= volumes) done[n - volumes].waitFor(std::min(row + lag + 1, rows));
        work(n % volumes, n / volumes, row);
        done[n].set(row + 1);
      }
  }
}

// The same for a single volume: work(slice, row).
template <class MakeWork>
void orderedPipeline(int slices, int rows, int lag, MakeWork makeWork) {
  orderedPipelines(1, slices, rows, lag, [&] {
    return [work = makeWork()](int, int slice, int row) mutable { work(slice, row); };
  });
}
