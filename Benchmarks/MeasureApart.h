#pragma once

#include <cstdio>
#include <new>
#include <optional>
#include <sys/mman.h>
#include <sys/wait.h>
#include <type_traits>
#include <unistd.h>

// Measures in a process of its own, which has a fresh heap and needn't take its scene apart: memory that was
// used before is cheaper. No figures when that process failed.
template <class Measure>
std::optional<std::invoke_result_t<Measure>> MeasureApart(const Measure& measure) {
  using Figures = std::invoke_result_t<Measure>;
  static_assert(std::is_trivially_copyable_v<Figures>);
  void* const shared =
      mmap(nullptr, sizeof(Figures), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
  if (shared == MAP_FAILED) return {};
  std::fflush(nullptr);  // the other process would write it too
  const pid_t process = fork();
  if (process == 0) {
    new (shared) Figures(measure());
    std::fflush(nullptr);
    _exit(0);
  }
  int status = 1;
  const bool isGood = process > 0 && waitpid(process, &status, 0) == process && status == 0;
  std::optional<Figures> figures;
  if (isGood) figures = *static_cast<const Figures*>(shared);
  munmap(shared, sizeof(Figures));
  return figures;
}
