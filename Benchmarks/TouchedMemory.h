#pragma once

#include <fstream>
#include <malloc.h>
#include <string>

// In bytes: the objects of the process, with all that the allocators need to keep them.
inline double GetTouchedMemory() {
  malloc_trim(0);
  std::ifstream summary("/proc/self/smaps_rollup");
  for (std::string word; summary >> word && word != "Anonymous:";) {
  }
  double kilobytes = 0;
  summary >> kilobytes;
  return 1024 * kilobytes;
}
