#pragma once

#include "System/QORExport.h"
#include "System/QORSysTypes.h"

class QOR3DCanonicalRep;
class QORRep;
class QORSurfacicRep;

// Makes new reps of the same shape and attributes. The first face of a surfacic one knows the exact sphere,
// cylinder, pointed cone or torus. After a failure the output is null.
class QOR_EXPORT QOR3DCanonicalRepConverter {
 public:
  // The values of the switches that convert shapes when they are written or read.
  enum Setting : int { NoConversion = 0, FacesAndEdges = 1, Faces = 2, OneFace = 3 };

  // Recognises cylinders, cones and tori in the finest level of a cylinder or pipe rep; E_NOTIMPL for other
  // reps. Success with null means that no canonical shape takes what was found.
  static HRESULT ConvertToCanonicalRep(QORRep& rep, QOR3DCanonicalRep*& shape);

  // With one face, or with those of the shape.
  static HRESULT ConvertToSurfacicRep(QOR3DCanonicalRep& shape, QORSurfacicRep*& body, bool withEdges);
  static HRESULT ConvertToSurfacicRepWithTopology(QOR3DCanonicalRep& shape, QORSurfacicRep*& body,
                                                  bool withEdges);
  static HRESULT ConvertToSurfacicRepAccordingToSettings(int setting, QOR3DCanonicalRep& shape,
                                                         QORSurfacicRep*& body);
};
