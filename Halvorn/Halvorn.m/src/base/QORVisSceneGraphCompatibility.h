#pragma once

#include "System/QORExport.h"

// Sets the compatibility level of the process while it lives. A level above 0 declares that the work in hand
// may take ways that UV reps don't support. Sections nest, on one thread at a time.
class QOR_EXPORT QORVisSceneGraphCompatibilitySection {
 public:
  explicit QORVisSceneGraphCompatibilitySection(unsigned level);
  QORVisSceneGraphCompatibilitySection(const QORVisSceneGraphCompatibilitySection&) = delete;
  QORVisSceneGraphCompatibilitySection& operator=(const QORVisSceneGraphCompatibilitySection&) = delete;
  ~QORVisSceneGraphCompatibilitySection();

 private:
  unsigned _previous;
};

QOR_EXPORT unsigned QORGetSceneGraphCompatibility();

// A mode to find such ways: on when the process starts with "UVImpactMode" and without "DisableUVImpactMode".
QOR_EXPORT bool QORGetUVImpactMode();
// Marks such a way. In that mode, at level 0, it prints the call stack and ends the process with code 324.
QOR_EXPORT void DumpUVNonCompatibleStack();
