// Parallel loops that change a volume in place although the result depends on the order of the
// voxels.
#pragma once

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <mutex>
#include <vector>

// The number of finished rows of a slice.
class RowsDone {
 public:
  void set(int rows) {
    {
      std::lock_guard<std::mutex> lock(mutex_);
      rows_ = rows;
    }
    changed_.notify_all();
  }
  // Spins first, as most waits are short, then sleeps.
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

// Calls work(volume, slice, row) for every row of several independent volumes. The result is the
// same as with a sequential loop over slices and rows, provided that calls whose rows are more than
// `lag` apart never use the same voxels. Each thread creates its own `work` with makeWork().
//
// Each thread works on one slice. A row is started when the thread of the previous slice has
// finished the row that is `lag` rows further on. So calls that use the same voxels run in
// sequential order.
template <class MakeWork>
void orderedPipelines(int volumes, int slices, int rows, int lag, MakeWork makeWork) {
  std::vector<RowsDone> done(size_t(volumes) * slices);
#pragma omp parallel
  {
    auto work = makeWork();
    // Slices must be started in ascending order. Otherwise, a thread could wait for a slice that no
    // thread is working on.
#pragma omp for schedule(monotonic : dynamic, 1)
    for (int n = 0; n < volumes * slices; n++)
      for (int row = 0; row < rows; row++) {
        if (n >= volumes) done[n - volumes].waitFor(std::min(row + lag + 1, rows));
        work(n % volumes, n / volumes, row);
        done[n].set(row + 1);
      }
  }
}

// The same for one volume: work(slice, row).
template <class MakeWork>
void orderedPipeline(int slices, int rows, int lag, MakeWork makeWork) {
  orderedPipelines(1, slices, rows, lag, [&] {
    return [work = makeWork()](int, int slice, int row) mutable { work(slice, row); };
  });
}
