#pragma once

#include "System/QORSysTypes.h"

class QORRep;
class QORSurfacicRep;

// A body may have a twin of the same structure, such as a deformed one. It is drawn and highlighted in the
// body's place while the support asks for alternate reps, and the body's attribute setters reach it too.
class QOR_EXPORT QORVisAlternateRepManager {
 public:
  // The rep holds a reference; null takes the twin off. E_FAIL unless both have as many elements of each
  // kind.
  static HRESULT SetAlternateRep(QORRep* rep, QORSurfacicRep* alternate);
  static QORSurfacicRep* GetAlternateRep(const QORRep* rep);
  // Those of all elements, with the materials of the faces. The first that the target refuses ends it.
  static HRESULT CopyGraphicAttributes(QORRep* source, QORSurfacicRep* target);
};
