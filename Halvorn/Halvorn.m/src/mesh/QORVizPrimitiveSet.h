#pragma once

#include <cstddef>

#include "System/QORSysTypes.h"

class QORGraphicAttributeSet;
class QORGraphicMaterial;
class QORGroupOfFacesWithMaterials;
class QORMappingOperator;
class QORStreamer;
class QORVisAppliedMaterial;
class QORVizPrimitive;
class QORVizVertexBuffer;

// What the primitives of a set are in their body.
enum QORVizGeomType : int {
  QORVizBoundaryEdge = 0,
  QORVizInternalSharpEdge = 1,
  QORVizInternalSmoothEdge = 2,
  QORVizBoundaryPoint = 3,
  QORVizInternalSharpPoint = 4,
  QORVizInternalSmoothPoint = 5,
  QORVizSurfacicPoint = 6,
  QORVizFreePoint = 7,
  QORVizWireEdge = 8,
  QORVizOtherGeom = 9,
  QORVizFace = 10,
  QORVizEdge = 11,
  QORVizIsopar = 12
};

// Primitives of one kind over one vertex buffer. Behind the ordinary ones a set may hold merged primitives,
// which its rep makes for drawing and which are never streamed. Derived sets add attributes and materials,
// which this one does not have: it answers null.
class QOR_EXPORT QORVizPrimitiveSet {
 public:
  QORVizPrimitiveSet() = default;
  // Takes over the array, from malloc, and a new reference on each primitive.
  QORVizPrimitiveSet(unsigned count, QORVizPrimitive** primitives, QORVizGeomType type,
                     unsigned char arrayPool);
  QORVizPrimitiveSet(const QORVizPrimitiveSet&) = delete;
  QORVizPrimitiveSet& operator=(const QORVizPrimitiveSet&) = delete;
  // Now, or with the frame that may still draw it.
  void Destroy();

  QORVizGeomType GetGeomType() const { return static_cast<QORVizGeomType>(_type); }
  // Whether the set has references on its ordinary primitives.
  int GetAllocMode() const { return _allocMode; }
  void SetAllocMode(int mode) { _allocMode = mode & 1; }
  // Null outside the set, and where a damaged stream left a gap.
  unsigned GetNumberOfPrimitives() const { return _count; }
  QORVizPrimitive* GetPrimitive(unsigned index) const {
    return index < _count ? _primitives[index] : nullptr;
  }
  unsigned GetNumberOfVBOPrimitives() const { return _vboCount; }
  QORVizPrimitive* GetVBOPrimitive(unsigned index) const {
    return index < _vboCount ? _primitives[_count + index] : nullptr;
  }

  virtual ~QORVizPrimitiveSet();
  virtual void Stream(QORStreamer& streamer, int withTag);
  // For a new set.
  virtual void UnStream(QORStreamer& streamer);

  virtual const QORGraphicAttributeSet* GetVBOGraphicAttributeSet(unsigned index);
  virtual QORGraphicMaterial* GetVBOGraphicMaterial(unsigned index);
  // New empty places for merged primitives; the old ones go.
  virtual void AllocateVBOPrimitives(unsigned count);
  virtual void SetVBOPrimitive(unsigned index, QORVizPrimitive* primitive,
                               const QORGraphicAttributeSet* attributes, QORGraphicMaterial* material);
  // Takes over the caller's reference. The merged primitives go.
  virtual void SetPrimitive(unsigned index, QORVizPrimitive* primitive);

  virtual const QORGraphicAttributeSet* GetGraphicAttributeSet();
  virtual const QORGraphicAttributeSet* GetGraphicAttributeSet(unsigned index);
  virtual bool WithGAS();
  virtual bool WithVertexBuffer();
  virtual QORVizVertexBuffer* GetVertexBuffer(unsigned index);
  virtual bool WithGraphicMaterial();
  virtual QORGraphicMaterial* GetGraphicMaterial(unsigned index);
  virtual QORMappingOperator* GetMappingOperator(unsigned index);
  // 3 the object, 2 the object and its places, 0 what it holds, 1 everything.
  virtual unsigned GetSizeInBytes(int mode);
  virtual bool WithGroupsOfFacesWithMaterials() const;
  virtual QORVisAppliedMaterial* GetVisAppliedMaterial(unsigned index) const;
  virtual QORGroupOfFacesWithMaterials* GetGroupOfFacesWithMaterials(unsigned index) const;
  virtual unsigned GetNumberOfGroups() const;

 private:
  uint32_t _type : 5 = 13;  // none
  uint32_t _allocMode : 1 = 1;
  uint32_t _count : 25 = 0;
  uint32_t _vboCount = 0;
  QORVizPrimitive** _primitives = nullptr;  // the ordinary ones, then the merged ones
};
