/*
 * Holds one compatibility level for the process, which a section replaces and its destructor puts
 * back. DumpUVNonCompatibleStack reads that level and the environment mode to decide whether to
 * end the process.
 */
#include "base/QORVisSceneGraphCompatibility.h"

#include <atomic>
#include <cstdlib>

#include "System/QORGetEnv.h"
#include "System/QORStackTrace.h"

static constinit std::atomic<unsigned> compatibility{0};

QORVisSceneGraphCompatibilitySection::QORVisSceneGraphCompatibilitySection(unsigned level)
    : _previous(compatibility.exchange(level)) {}

QORVisSceneGraphCompatibilitySection::~QORVisSceneGraphCompatibilitySection() {
  compatibility = _previous;
}

unsigned QORGetSceneGraphCompatibility() {
  return compatibility;
}

bool QORGetUVImpactMode() {
  // Read at the first call only, so later changes to the environment have no effect.
  static const bool on = QORGetEnv("UVImpactMode") && !QORGetEnv("DisableUVImpactMode");
  return on;
}

void DumpUVNonCompatibleStack() {
  constexpr int ExitCode = 324;
  if (!QORGetUVImpactMode() || compatibility != 0) return;
  const QORStackTrace stack;
  std::puts("UV incompatible stack encountered : ");
  char frame[256];
  for (int i = 0; stack.GetFrame(i, frame, sizeof frame); ++i) std::puts(frame);
  std::exit(ExitCode);
}
