#pragma once

#include <span>

#include "drawinfo/vIndexBufferRange.h"
#include "render/QORDelegateRender.h"

class vDrawInformation;

// Through it the culling render draws the primitives of a rep that has draw information: each as a range of
// the buffers that were made for the whole rep. Those without a range go to the owner as they are.
class QOR_EXPORT QORCullingDelegateRender : public QORDelegateRender {
 public:
  explicit QORCullingDelegateRender(QORRender& owner);
  void Clean(const QORSupport& support);

  // Forgets the ranges of the one before.
  void SetDrawInformation(const vDrawInformation* information);
  int PrepareGPMaps(unsigned kind, unsigned count, unsigned lodCount) override;
  bool SelectGPMap(unsigned kind, unsigned count, unsigned lodCount) {
    return PrepareGPMaps(kind, count, lodCount) != 0;
  }

  void Draw3DMarker(QOR3DMarkerGP& gp) override;
  void Draw3DLine(QOR3DLineGP& gp) override;
  void Draw3DEdge(QOR3DEdgeGP& gp) override;
  void Draw3DFace(QOR3DFaceGP& gp) override;
  void Draw3DPlanarFace(QOR3DPlanarFaceGP& gp) override;
  void Draw3DCylinder(QOR3DCylinderGP& gp, int facing) override;
  void Draw3DCylinder1DTexture(QOR3DCylinderGP& gp, int facing) override { Draw3DCylinder(gp, facing); }
  void Draw3DCylinder2DTexture(QOR3DCylinderGP& gp, int facing) override { Draw3DCylinder(gp, facing); }
  void Draw3DCurvedPipe(QOR3DCurvedPipeGP& gp) override;
  void Draw3DCurvedPipe1DTexture(QOR3DCurvedPipeGP& gp) override { Draw3DCurvedPipe(gp); }
  void Draw3DCurvedPipe2DTexture(QOR3DCurvedPipeGP& gp) override { Draw3DCurvedPipe(gp); }

 private:
  struct Map {
    std::span<const vIndexBufferRange> ranges;
    const vIndexBufferRange* second = nullptr;
  };

  // Sets the assembly of the current primitive, and answers its range; null without one.
  const vIndexBufferRange* Begin();
  bool Push(QORGraphicPrimitive& gp, const QORVizMetaClass& kind);
  bool PushFace(QORGraphicPrimitive& gp);

  const vDrawInformation* _drawInformation = nullptr;
  Map _map, _lodMap;
};

using QORVDrawInformationRender = QORCullingDelegateRender;
