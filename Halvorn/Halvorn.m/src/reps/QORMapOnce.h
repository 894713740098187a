#pragma once

#include "materials/QORMappingOperator.h"

class QORRep;
struct QORMaterialStackEntry;

// A mapping operator has texture coordinates computed when a rep is first looked into, for which its vertices
// may move. Several threads look at once: the first one sees to it, and all others wait until it is done.
// From then on nothing changes before the next edit.

// For renders that show materials, with the one that lies on the rep.
void QORMapOnce(QORRep& rep, const QORMaterialStackEntry& material);
// For all others, which don't know what lies on the reps that they read. Next to nothing where no mapping
// operator is in use.
QOR_EXPORT void QORMapUnlessDone(QORRep& rep);
inline void QORMapBeforeReading(QORRep& rep) {
  if (QORMappingOperator::IsInUse()) QORMapUnlessDone(rep);
}
