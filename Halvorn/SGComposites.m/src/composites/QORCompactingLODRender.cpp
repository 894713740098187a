/*
 * Limits forced downloads with a counter that starts from an environment setting.
 */
#include "composites/QORCompactingLODRender.h"

#include <cstdlib>

#include "System/QORGetEnv.h"

QORImplementClass(QORCompactingLODRender, QORRepRender);

namespace {

unsigned GetMaximum() {
  // Read once, so later changes of the variable have no effect. Unset or empty gives 100; "-5" or
  // "abc" gives 0.
  static const unsigned maximum = [] {
    const char* const value = QORGetEnv("LDH_DL_MAX");
    return static_cast<unsigned>(value && *value ? std::max(std::atoi(value), 0) : 100);
  }();
  return maximum;
}

}  // namespace

QORCompactingLODRender::QORCompactingLODRender(const QORSupport& support)
    : QORRepRender(support), _forcedDownloads(GetMaximum()) {}

unsigned char QORCompactingLODRender::AllowForceDownload() {
  if (_forcedDownloads == 0) return 0;
  --_forcedDownloads;
  return 1;
}

void QORCompactingLODRender::ResetForceDownloadCount() {
  _forcedDownloads = GetMaximum();
}
