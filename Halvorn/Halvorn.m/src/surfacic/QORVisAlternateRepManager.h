#pragma once

#include "System/QORSysTypes.h"

class QORRep;
class QORSurfacicRep;

// A body may have a twin of the same structure, such as a deformed one. It is drawn and highlighted in the
// body's place while the support asks for alternate reps, and the body's attribute setters reach it too. The
// bounds of the body hold both; a twin that has been deformed further is set again, for them to follow.
class QOR_EXPORT QORVisAlternateRepManager {
 public:
  // The rep holds a reference; null takes the twin off. E_FAIL unless both have as many elements of each
  // kind.
  static HRESULT SetAlternateRep(QORRep* rep, QORSurfacicRep* alternate);
  static QORSurfacicRep* GetAlternateRep(const QORRep* rep);
  // Those of all elements, with the materials of the faces. The first that the target refuses ends it.
  static HRESULT CopyGraphicAttributes(QORRep* source, QORSurfacicRep* target);
};
