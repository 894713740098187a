#pragma once

#include "System/QORExport.h"

class QORRep;

// Each scene graph holds a reference on its root. That of the root's creation is its caller's from then on,
// who gives it back by Release, as any other, or by Destroy. Here stands for which roots that is still to
// come.
class QOR_EXPORT QORRootReferences {
 public:
  // For scene graphs. What hangs in bags already stays theirs.
  static void Hold(QORRep& root);
  static void Leave(QORRep& root);

  // For reps that are released. Once only bags and scene graphs hold one, its caller has given back all that
  // was his. Whether it was that before: Destroy can't tell the reference of the creation from that of
  // somebody else, who may then give back his own as well.
  static bool IsOnlyRoot(const QORRep& rep);
  // Whether the caller still has it. From now on he hasn't.
  static bool TakeFromCaller(const QORRep& rep);
};
