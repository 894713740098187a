#pragma once

#include "System/QORExport.h"
#include "System/QORSysTypes.h"
#include "System/list.h"

class QORRep;
class QORRepGeometry;
class QORVizMeasurableIterator;
class QORVizPrimitive;

// What hosts ask of UV bodies: QORVizUV3DRep and QORVizMonoWireRep.

// A new surfacic or mono-wire rep, refined once and for all, whose primitives know their exact shapes. Null
// for other reps, and without a refiner. `sag` gets that of the source.
QOR_EXPORT QORRep* QORVizConvertUVRepToStdRep(QORRep& rep, float& sag);
// Lists what such a rep shows. False when it would be null.
bool QORVizListRefined(QORRep& rep, QORRepGeometry& geometry);
// Everywhere below the bag; the new reps come last in their bags. One that several bags share is converted
// once, and stays in those that lie elsewhere.
QOR_EXPORT HRESULT QORVizReplaceAllUVRep(QORRep* bag);

// Faces count where they exist, all others by their places.
struct QORVizRepInfo {
  unsigned faces, planarFaces;
  unsigned edges, boundaryEdges, internalSharpEdges, internalSmoothEdges, wireEdges;
  unsigned boundaryPoints, internalSharpPoints, internalSmoothPoints, surfacicPoints, freePoints;
  unsigned others, isopars;
};
// Both answer E_FAIL for other reps.
QOR_EXPORT HRESULT QORVizGetRepInfo(QORRep& rep, QORVizRepInfo& info);
QOR_EXPORT HRESULT QORVizIsABody(QORRep& rep);

// Appends an iterator, or null, for each index. Those of a vertex-buffer rep count the places of its faces,
// then of its other sets by type, without the plain edges.
QOR_EXPORT HRESULT GetCanonicalInformation(QORRep& rep, list<int>& indices,
                                           list<QORVizMeasurableIterator>& iterators);
QOR_EXPORT QORVizMeasurableIterator* GetCanonicalInformation(QORVizPrimitive* primitive);
