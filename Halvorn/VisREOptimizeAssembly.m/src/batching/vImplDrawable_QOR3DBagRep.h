#pragma once

#include "drawables/vExtIDrawable.h"

// Draws a bag by what is below it, merged into few draws: each of these is one geometry of the bag. That is
// done for bags whose draw-information composite has batching parameters; and for exports, which ask without
// regard to the composite, unless a part occurs several times.
class QOR_EXPORT vImplDrawable_QOR3DBagRep final : public vExtIDrawable {
 public:
  HRESULT IsCompilable(QORRep& rep, bool checkRoot, bool& compilable, bool& observable,
                       vDrawableData*& data) override;
  // Data that comes from IsCompilable is used, and else made.
  HRESULT GetNumberOfGeometries(QORRep& rep, DrawInfoLifecycle lifecycle, unsigned& count,
                                const QOR4x4Matrix*& matrices, const QOR3DBoundingSphere*& spheres,
                                vDrawableData*& data) override;
  HRESULT ComputeDrawInfo(QORRep& rep, unsigned geometry, vDrawInformation*& info) override;
  HRESULT ComputeDrawInfoWithFactory(QORRep& rep, unsigned geometry, vDrawInformation*& info,
                                     BufferFactory& factory, DrawInfoLifecycle lifecycle,
                                     vDrawableData* data) override;
  HRESULT GetGeomBE(QORRep& rep, unsigned geometry, QOR3DBoundingSphere& sphere) override;
  HRESULT EnumerateMaterials(QORRep& rep, MaterialEnumerator& enumerator) override;
};
