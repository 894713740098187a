#pragma once

// The kinds of elements that a modelled body has beside its faces. Up to the wire edges QORVizGeomType has
// the same numbers.
enum QORGeomType : int {
  QORBoundaryEdge = 0,
  QORInternalSharpeEdge = 1,
  QORInternalSmoothEdge = 2,
  QORBoundaryPoint = 3,
  QORInternalSharpePoint = 4,
  QORInternalSmoothPoint = 5,
  QORSurfacicPoint = 6,
  QORFreePoint = 7,
  QORWireEdge = 8,
  QOROtherElement = 9,
  QORVolumeElement = 10
};
