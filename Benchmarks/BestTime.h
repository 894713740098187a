#pragma once

#include <algorithm>
#include <ctime>

// Of the processor, in nanoseconds: others who use the machine matter little.
inline double ProcessorTime() {
  timespec time;
  clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &time);
  return 1e9 * static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_nsec);
}

// The best of several passes.
double BestTime(int passes, auto step) {
  double best = 1e18;
  for (int pass = 0; pass < passes; ++pass) {
    const double start = ProcessorTime();
    step();
    best = std::min(best, ProcessorTime() - start);
  }
  return best;
}
