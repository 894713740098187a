#pragma once

#include <cstdint>

#include "System/QORSysTypes.h"

class QOR2DArcEllipseGP;
class QOR2DLineGP;
class QORFont;
class QORSupport;

// Lines whose type is a symbol: a character of a font, repeated along the line.
//
// For one thread at a time. The accuracy is a length in the model; what is a thousandth of it counts as
// nothing.
class QOR_EXPORT Vis2DLineTypeServices {
 public:
  // The outlines of so many symbols as fit the line, as a new line of separate segments. Along a tessellated
  // curve they are bent. E_FAIL and null when there is nothing to be seen, or more than anybody could.
  static HRESULT Apply2DLineType(const QOR2DLineGP& line, const char16_t& code, const float& glyphHeight,
                                 QORFont* font, QOR2DLineGP*& out, float accuracy);
  // A new line that counts as a tessellated curve.
  static HRESULT GetPolylineFromEllipse(const QOR2DArcEllipseGP* arc, QOR2DLineGP*& out, float accuracy);

  // Once in a process: writes what the services get for the sheet of the current viewer, and their font, into
  // the folder of the environment variable "QORTemp".
  static void DrawLineWithCaptureRender(QORSupport& support);
};
