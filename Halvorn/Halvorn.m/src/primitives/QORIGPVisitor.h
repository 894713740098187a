/*
 * Lets code act on the kind of a primitive without casts. The interface has one operation for each
 * kind and demands them all, while the default visitor fills in all but VisitGraphicPrimitive by
 * passing a primitive on to a more general visit. A derived visitor thus overrides the most
 * general operation and, besides, just the kinds it treats differently.
 */
#pragma once

#include "System/QORExport.h"

// Names suffice here because the operations take references; a visitor includes the headers of
// those primitives that it looks into.
class QOR2DAnnotationTextGP;
class QOR2DArcCircleGP;
class QOR2DGeometricTextGP;
class QOR2DLineGP;
class QOR2DMarkerGP;
class QOR2DPolygonGP;
class QOR2DQuadStripGP;
class QOR2DRectangleGP;
class QOR3DAnnotationTextGP;
class QOR3DArrowGP;
class QOR3DBoundingGP;
class QOR3DCurvedPipeGP;
class QOR3DCylinderGP;
class QOR3DEdgeGP;
class QOR3DFaceGP;
class QOR3DFixedArrowGP;
class QOR3DFixedPlanGP;
class QOR3DIndexedLineGP;
class QOR3DLineGP;
class QOR3DMarkerGP;
class QOR3DMirrorGP;
class QOR3DPlanarFaceGP;
class QORDynamicGP;
class QORGraphicPrimitive;

// Visitor of primitives: each one's Visit calls the operation of its kind.
class QOR_EXPORT QORIGPVisitor {
 public:
  // Stays pure in QORGPDefaultVisitor, too, so that class cannot be instantiated by itself.
  virtual void VisitGraphicPrimitive(const QORGraphicPrimitive& gp) = 0;
  // A new kind needs a pure operation here and a forward in the default visitor; visitors that
  // derive from this interface directly stop compiling until they provide it.
  virtual void VisitDynamicGP(const QORDynamicGP& gp) = 0;
  virtual void Visit3DBoundingGP(const QOR3DBoundingGP& gp) = 0;
  virtual void Visit3DCylinderGP(const QOR3DCylinderGP& gp) = 0;
  virtual void Visit3DCurvedPipeGP(const QOR3DCurvedPipeGP& gp) = 0;
  virtual void Visit3DFaceGP(const QOR3DFaceGP& gp) = 0;
  virtual void Visit3DPlanarFaceGP(const QOR3DPlanarFaceGP& gp) = 0;
  virtual void Visit3DMirrorGP(const QOR3DMirrorGP& gp) = 0;
  virtual void Visit3DEdgeGP(const QOR3DEdgeGP& gp) = 0;
  virtual void Visit3DLineGP(const QOR3DLineGP& gp) = 0;
  virtual void Visit3DIndexedLineGP(const QOR3DIndexedLineGP& gp) = 0;
  virtual void Visit3DMarkerGP(const QOR3DMarkerGP& gp) = 0;
  virtual void Visit2DQuadStripGP(const QOR2DQuadStripGP& gp) = 0;
  virtual void Visit2DPolygonGP(const QOR2DPolygonGP& gp) = 0;
  virtual void Visit2DRectangleGP(const QOR2DRectangleGP& gp) = 0;
  virtual void Visit2DLineGP(const QOR2DLineGP& gp) = 0;
  virtual void Visit2DMarkerGP(const QOR2DMarkerGP& gp) = 0;
  virtual void Visit2DArcCircleGP(const QOR2DArcCircleGP& gp) = 0;
  virtual void Visit2DGeometricTextGP(const QOR2DGeometricTextGP& gp) = 0;
  virtual void Visit2DAnnotationTextGP(const QOR2DAnnotationTextGP& gp) = 0;
  virtual void Visit3DAnnotationTextGP(const QOR3DAnnotationTextGP& gp) = 0;
  virtual void Visit3DFixedPlanGP(const QOR3DFixedPlanGP& gp) = 0;
  virtual void Visit3DFixedArrowGP(const QOR3DFixedArrowGP& gp) = 0;
  virtual void Visit3DArrowGP(const QOR3DArrowGP& gp) = 0;
  // Virtual, so that a visitor may be deleted through this interface.
  virtual ~QORIGPVisitor() = default;
};

// Hands each kind to the visit of the more general one, up to VisitGraphicPrimitive, which derived visitors
// provide.
class QOR_EXPORT QORGPDefaultVisitor : public QORIGPVisitor {
 public:
  // An override receives arcs, texts, arrows and fixed plans, unless their own visits are
  // overridden as well.
  void VisitDynamicGP(const QORDynamicGP& gp) override;
  // An override receives cylinders, pipes and faces with their planar and mirror forms. It must
  // call VisitGraphicPrimitive itself if they are to go further up.
  void Visit3DBoundingGP(const QOR3DBoundingGP& gp) override;
  void Visit3DCylinderGP(const QOR3DCylinderGP& gp) override;
  void Visit3DCurvedPipeGP(const QOR3DCurvedPipeGP& gp) override;
  // Planar faces and mirrors arrive here as well, cylinders and pipes do not.
  void Visit3DFaceGP(const QOR3DFaceGP& gp) override;
  void Visit3DPlanarFaceGP(const QOR3DPlanarFaceGP& gp) override;
  void Visit3DMirrorGP(const QOR3DMirrorGP& gp) override;
  void Visit3DEdgeGP(const QOR3DEdgeGP& gp) override;
  // Indexed lines and edges do not come by here; they go straight to VisitGraphicPrimitive.
  void Visit3DLineGP(const QOR3DLineGP& gp) override;
  void Visit3DIndexedLineGP(const QOR3DIndexedLineGP& gp) override;
  void Visit3DMarkerGP(const QOR3DMarkerGP& gp) override;
  void Visit2DQuadStripGP(const QOR2DQuadStripGP& gp) override;
  void Visit2DPolygonGP(const QOR2DPolygonGP& gp) override;
  void Visit2DRectangleGP(const QOR2DRectangleGP& gp) override;
  void Visit2DLineGP(const QOR2DLineGP& gp) override;
  void Visit2DMarkerGP(const QOR2DMarkerGP& gp) override;
  void Visit2DArcCircleGP(const QOR2DArcCircleGP& gp) override;
  void Visit2DGeometricTextGP(const QOR2DGeometricTextGP& gp) override;
  void Visit2DAnnotationTextGP(const QOR2DAnnotationTextGP& gp) override;
  void Visit3DAnnotationTextGP(const QOR3DAnnotationTextGP& gp) override;
  void Visit3DFixedPlanGP(const QOR3DFixedPlanGP& gp) override;
  void Visit3DFixedArrowGP(const QOR3DFixedArrowGP& gp) override;
  void Visit3DArrowGP(const QOR3DArrowGP& gp) override;
};
