#pragma once

#include <memory>

#include "System/QORSysTypes.h"

class QORGraphicPrimitive;
class QORSGPrimitiveReadOnlyTransactionImpl;
class QORUnicodeString;
class VisPrimitive;

// Indices draw separate points, segments or triangles; the others have so many floats for each vertex.
enum QORSGPrimitiveBufferType : int32_t {
  SGBufferVertices = 0,  // 3
  SGBufferIndices16 = 1,
  SGBufferIndices32 = 2,
  SGBufferTexCoords2D = 3,
  SGBufferTexCoords3D = 4,
  SGBufferUVCoords = 5,  // 2
  SGBufferNormals = 6    // 3
};

// A cursor over the primitives of one rep, which must outlive it. It copies the geometry of faces, edges,
// lines, markers and primitives of the render engine into flat buffers. Analytic shapes have faces and edges,
// too. Of instances it shows the primitive once. A read-only transaction creates and closes it.
class QOR_EXPORT QORSGPrimitiveReadOnlyTransaction {
 public:
  // One of the two is null. No reference is added.
  QORGraphicPrimitive* GetCurrentPrimitive() const;
  VisPrimitive* GetCurrentVisPrimitive() const;
  HRESULT MoveToNextSibling();
  HRESULT MoveToPrevSibling();
  // That of the rep, and one segment more.
  HRESULT GetPrimitiveID(QORUnicodeString& id) const;

  // In bytes; 0 for what the primitive doesn't have.
  unsigned GetBufferSize(QORSGPrimitiveBufferType type) const;
  // Fails, and writes nothing, for a smaller buffer, for what isn't there, and when 16 bits can't hold an
  // index.
  HRESULT FillBuffer(void* buffer, unsigned size, QORSGPrimitiveBufferType type) const;

  bool IsASeamPrimitive() const;
  bool IsCurrentAVisPrimitive() const { return GetCurrentVisPrimitive() != nullptr; }
  bool IsCurrentAQOR2DAnnotationTextGP() const { return IsCurrentA("QOR2DAnnotationTextGP"); }
  bool IsCurrentAQOR2DArcCircleGP() const { return IsCurrentA("QOR2DArcCircleGP"); }
  bool IsCurrentAQOR2DArcEllipseGP() const { return IsCurrentA("QOR2DArcEllipseGP"); }
  bool IsCurrentAQOR2DFixedArrowGP() const { return IsCurrentA("QOR2DFixedArrowGP"); }
  bool IsCurrentAQOR2DGeometricTextGP() const { return IsCurrentA("QOR2DGeometricTextGP"); }
  bool IsCurrentAQOR2DImagePixelGP() const { return IsCurrentA("QOR2DImagePixelGP"); }
  bool IsCurrentAQOR2DLineGP() const { return IsCurrentA("QOR2DLineGP"); }
  bool IsCurrentAQOR2DMarkerGP() const { return IsCurrentA("QOR2DMarkerGP"); }
  bool IsCurrentAQOR2DNurbsGP() const { return IsCurrentA("QOR2DNurbsGP"); }
  bool IsCurrentAQOR2DPolyBezierGP() const { return IsCurrentA("QOR2DPolyBezierGP"); }
  bool IsCurrentAQOR2DPolyPolygonGP() const { return IsCurrentA("QOR2DPolyPolygonGP"); }
  bool IsCurrentAQOR2DPolygonGP() const { return IsCurrentA("QOR2DPolygonGP"); }
  bool IsCurrentAQOR2DRectangleGP() const { return IsCurrentA("QOR2DRectangleGP"); }
  bool IsCurrentAQOR2DTextGP() const { return IsCurrentA("QOR2DTextGP"); }
  bool IsCurrentAQOR3DEdgeGP() const { return IsCurrentA("QOR3DEdgeGP"); }
  bool IsCurrentAQOR3DFaceGP() const { return IsCurrentA("QOR3DFaceGP"); }
  bool IsCurrentAQOR3DFixedArrowGP() const { return IsCurrentA("QOR3DFixedArrowGP"); }
  bool IsCurrentAQOR3DFixedPlanGP() const { return IsCurrentA("QOR3DFixedPlanGP"); }
  bool IsCurrentAQOR3DLineGP() const { return IsCurrentA("QOR3DLineGP"); }
  bool IsCurrentAQOR3DMarkerGP() const { return IsCurrentA("QOR3DMarkerGP"); }
  bool IsCurrentAQOR3DPlanarFaceGP() const { return IsCurrentA("QOR3DPlanarFaceGP"); }

 private:
  friend class QORSGReadOnlyTransactionImpl;

  explicit QORSGPrimitiveReadOnlyTransaction(std::unique_ptr<QORSGPrimitiveReadOnlyTransactionImpl> impl);
  virtual ~QORSGPrimitiveReadOnlyTransaction();

  bool IsCurrentA(const char* className) const;

  const std::unique_ptr<QORSGPrimitiveReadOnlyTransactionImpl> _impl;
};
