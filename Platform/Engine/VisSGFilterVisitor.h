#pragma once

#include "System/QORExport.h"

class QORRepPath;
class QORVisAnnotation;
class QORVisAnnotationValue;
class QORVisClippingVolume;
class QORVisClippingVolumesDataComputer;

// Learns what filters do: each filter calls the operations that describe it. Those that a visitor doesn't
// override do nothing.
class QOR_EXPORT VisSGFilterVisitor {
 public:
  // What an annotation reports.
  enum VisitType {
    VisitFilters = 2,  // itself, with VisitAnnotation
    VisitAnnotations = 3,
    VisitAllPaths = 4,  // with VisitPath
    VisitAddedPath = 5,
    VisitRemovedPath = 6,  // with a default value
    VisitModifiedPath = 7
  };
  // Whose flags SetClippingDescription brings.
  enum ClippingKind {
    ClippingPlanes = 0,
    ClippingSpheres = 1,
    ClippingSections = 2,
    ClippingVolumes = 3,
    ClippingCurves = 4
  };

  virtual ~VisSGFilterVisitor();

  virtual int GetVisitType();
  virtual void VisitAnnotation(const QORVisAnnotation&);
  virtual void VisitPath(const QORRepPath&, const QORVisAnnotationValue&);

  virtual void VisitClippingPlane(const float* point, const float* normal, unsigned flags, bool section);
  virtual void VisitClippingSections();
  // The volumes follow one by one, then the end. The identifier is that of the filter.
  virtual void BeginClippingVolumes(const void* id, unsigned method, unsigned direction,
                                    const QORVisClippingVolumesDataComputer*);
  virtual void VisitClippingVolume(const QORVisClippingVolume*);
  virtual void EndClippingVolumes();
  virtual void VisitClippingCurve(int count, const float* points, const float* vector, int option);
  virtual void VisitClippingSphere(const float* center, float radius);
  virtual void SetClippingDescription(int kind, unsigned flags);
};
