#pragma once

#include "mesh/QORVizPrimitiveSet.h"

class QOR3DRep;
class QORRender;

// The kinds of elements of a modelled body, whichever class of rep holds them.
class QORBodyElements {
 public:
  using Attributes = QORGraphicAttributeSet;

  virtual bool HasElements(QORVizGeomType type) const = 0;
  // Those of the first element; null when it has none.
  virtual const Attributes* FindLook(QORVizGeomType type) const = 0;
  // Those that cover most of the faces.
  virtual const Attributes* FindDominantLook() const = 0;

 protected:
  ~QORBodyElements() = default;
};

namespace QORBodyLook {

// What edges of this type look like when they stand for faces, and what outlines look like where no kind of
// edges says it.
QORGraphicAttributeSet GeomDrawingEdgeAttribute(const QORRender& render, const QORBodyElements& body,
                                                QORVizGeomType type);
QORGraphicAttributeSet ComputeAttDMU(const QORRender& render, const QORBodyElements& body);
// Ends the faces of a rep whose outline the render finds: they look like the edges of the body.
void DrawOutlines(QORRender& render, QOR3DRep& rep, const QORBodyElements& body);

}  // namespace QORBodyLook
