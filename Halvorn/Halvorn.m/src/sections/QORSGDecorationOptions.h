#pragma once

#include "System/QORExport.h"
#include "System/QORSysTypes.h"

// How exact shapes are written into the decorations of primitives, for the whole process. Every version can
// be read at any time.
class QOR_EXPORT QORSGDecorationOptions {
 public:
  enum Version : int {
    BinaryHeader = 1,  // doubles behind a header of two integers
    PaddedHeader = 2,  // doubles behind a header of two digits, padded to 8 bytes
    Floats = 3,        // floats, and only what the facets can't tell
    Doubles = 4,       // doubles behind two digits
    KindOnly = 5       // the facets tell the rest
  };

  // At first Doubles, or Floats when the environment defines DecorationsRollBackToV3.
  static int GetDecorationVersion();
  // With a version that doesn't exist nothing can be written. E_FAIL when another thread came between.
  static HRESULT SetDecorationVersion(int version);
  // The environment defines DecorationsDeactivated: all shapes are written as unknown.
  static bool AreDecorationsDeactivated();
};
