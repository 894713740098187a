#pragma once

#include "render/QORRender.h"

// Hands primitives to the render that owns it, past that render's own decisions: it forwards the basic
// primitives and answers all else from a state of its own.
class QOR_EXPORT QORDelegateRender : public QORRender {
  QORDeclareClass;

 public:
  explicit QORDelegateRender(QORRender& owner);
  QORDelegateRender(const QORDelegateRender&) = delete;
  QORDelegateRender& operator=(const QORDelegateRender&) = delete;

  int IsSeen(const float* point, const float* normal) override;
  using QORRender::SetCurrentAttribute;
  void SetCurrentAttribute(const QORGraphicAttributeSet& attributes) override;
  void Draw3DMarker(QOR3DMarkerGP& gp) override;
  void Draw3DLine(QOR3DLineGP& gp) override;
  void Draw3DIndexedLine(QOR3DIndexedLineGP& gp) override;
  void Draw3DEdge(QOR3DEdgeGP& gp) override;
  void Draw3DFace(QOR3DFaceGP& gp) override;
  void Draw3DPlanarFace(QOR3DPlanarFaceGP& gp) override;
  void Draw3DCylinder(QOR3DCylinderGP& gp, int facing) override;
  void Draw3DCylinder1DTexture(QOR3DCylinderGP& gp, int facing) override;
  void Draw3DCylinder2DTexture(QOR3DCylinderGP& gp, int facing) override;
  void Draw3DCurvedPipe(QOR3DCurvedPipeGP& gp) override;
  void Draw3DCurvedPipe1DTexture(QOR3DCurvedPipeGP& gp) override;
  void Draw3DCurvedPipe2DTexture(QOR3DCurvedPipeGP& gp) override;
  void DrawDynamicGP(QORDynamicGP& gp) override;
  void DrawQORViz3DFace(QORViz3DFace* face) override;

  // Prepares for `count` primitives of one kind; 0 when they cannot be taken.
  virtual int PrepareGPMaps(unsigned kind, unsigned count, unsigned lodCount);
  virtual void UpdateOwnerFrameCounter(unsigned storage, unsigned space);

  // The primitive that comes next, by its place in the rep.
  void SetGPIndex(unsigned index) { _gpIndex = index; }
  unsigned GetGPIndex() const { return _gpIndex; }
  void SetLODFlag(unsigned char flag) { _lodFlag = flag; }
  unsigned char GetLODFlag() const { return _lodFlag; }

 protected:
  QORRender& _owner;
  unsigned _gpIndex = 0;
  unsigned char _lodFlag = 0;
};
