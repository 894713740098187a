#pragma once

#include <optional>

#include "System/QORHolder.h"
#include "reps/QORRepGeometry.h"

class QORRep;

// The graphic primitives of a rep as transactions number them. Classes that keep none, or show only some,
// have those that readers of geometry get.
class QORSGPrimitiveList {
 public:
  explicit QORSGPrimitiveList(QORRep& rep);

  unsigned GetCount() const;
  // Meshes of whatever kind come as faces, and arcs as lines; null beyond the last. Of a custom rep's
  // primitive that shows surfaces and lines only the surfaces come, as each has one number.
  QORHolder<QORGraphicPrimitive> Get(unsigned position) const;

 private:
  QORRep& _rep;
  std::optional<QORRepGeometry> _geometry;  // of other classes than those whose GetGeomElement tells all
};
