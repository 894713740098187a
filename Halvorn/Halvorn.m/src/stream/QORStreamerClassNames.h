#pragma once

#include "System/QORExport.h"

// The classes of reps that streams know. Each has a code, which shares its range with the codes of primitives
// and filters.
class QOR_EXPORT QORStreamerClassNames {
 public:
  static constexpr int Count = 55;
  static constexpr unsigned char Undefined = 255;

  // Null outside the table.
  const char* operator[](int index) const;
  // `Undefined` for a class that is not in the table.
  static unsigned char GetCode(const char* className);
  // Null for codes that never stand for reps, "Undefined" for those that stand for nothing yet.
  static const char* GetClassName(unsigned char code);
};
