// Progress display for steps that print nothing for a long time.
//
//   Progress progress("fusing", points);
//   for (...) progress.step();
//
// On a terminal, the error stream shows the percentage done about once a second, in a line that is
// erased at the end. Otherwise nothing is printed. Several threads may call step().
#pragma once

#include <unistd.h>

#include <atomic>
#include <chrono>
#include <cstdio>
#include <mutex>
#include <string>
#include <utility>

class Progress {
 public:
  Progress(std::string what, long long steps) : what_(std::move(what)), steps_(steps) {}
  ~Progress() {
    if (shown_) fputs("\r\033[K", stderr);
  }
  Progress(const Progress &) = delete;
  Progress &operator=(const Progress &) = delete;

  void step(long long count = 1) {
    const long long done = done_ += count;
    if (!isShown_ || !mutex_.try_lock()) return;
    const auto now = Clock::now();
    if (now >= next_) {
      next_ = now + std::chrono::seconds(1);
      fprintf(stderr, "\r%s: %d %%\033[K", what_.c_str(), int(100 * done / steps_));
      shown_ = true;
    }
    mutex_.unlock();
  }

 private:
  using Clock = std::chrono::steady_clock;

  const std::string what_;
  const long long steps_;
  const bool isShown_ = isatty(STDERR_FILENO);
  std::atomic<long long> done_{0};
  std::mutex mutex_;
  Clock::time_point next_ = Clock::now() + std::chrono::seconds(2);
  bool shown_ = false;
};
