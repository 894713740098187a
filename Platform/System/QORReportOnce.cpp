/*
 * Passes a report on only if its text and detail are new as a pair; file and line do not count.
 */
#include "System/QORReportOnce.h"

#include <mutex>
#include <set>
#include <string>
#include <utility>

#include "System/QORCheck.h"

void QORReportOnce(const char* text, const char* sourceFile, int32_t line, const char* detail) {
  static constinit std::mutex mutex;
  static auto* const told = new std::set<std::pair<std::string, std::string>>;  // may be needed until the end
  {
    const std::lock_guard lock(mutex);
    if (!told->emplace(text, detail).second) return;
  }
  // Called without the lock, so a sink may report again.
  CheckFailure__(text, sourceFile, line, detail);
}
