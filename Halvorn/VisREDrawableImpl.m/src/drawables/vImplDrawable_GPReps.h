#pragma once

#include "drawables/vExtIDrawable.h"

// The drawables of reps that are plain lists of primitives, which they hand to a VisGPSetDrawInfoGenerator.

class QOR_EXPORT vImplDrawable_QOR3DCustomRep : public vExtIDrawable {
 public:
  // When all its primitives are. That is found out once; from then on the rep keeps the answer right.
  HRESULT IsCompilable(QORRep& rep, bool checkRoot, bool& compilable, bool& observable,
                       vDrawableData*& data) override;
  HRESULT GetNumberOfGeometries(QORRep& rep, DrawInfoLifecycle lifecycle, unsigned& count,
                                const QOR4x4Matrix*& matrices, const QOR3DBoundingSphere*& spheres,
                                vDrawableData*& data) override;
  // Without hidden primitives, and those that can't be compiled.
  HRESULT ComputeDrawInfoWithFactory(QORRep& rep, unsigned lod, vDrawInformation*& info,
                                     BufferFactory& factory, DrawInfoLifecycle lifecycle,
                                     vDrawableData* data) override;
  HRESULT GetGeomBE(QORRep& rep, unsigned lod, QOR3DBoundingSphere& sphere) override;
  HRESULT EnumerateGPGPUPrimitives(QORRep&, GPGPUPrimitiveEnumerator&) override { return E_FAIL; }
  bool SkipDrawsForViewMode(uint32_t viewMode) override;
};

class QOR_EXPORT vImplDrawable_QORMonoWireRep final : public vExtIDrawable {
 public:
  HRESULT ComputeDrawInfoWithFactory(QORRep& rep, unsigned lod, vDrawInformation*& info,
                                     BufferFactory& factory, DrawInfoLifecycle lifecycle,
                                     vDrawableData* data) override;
  bool SkipDrawsForViewMode(uint32_t viewMode) override;
};

class QOR_EXPORT vImplDrawable_QOR3DCuboidRep final : public vExtIDrawable {
 public:
  HRESULT ComputeDrawInfoWithFactory(QORRep& rep, unsigned lod, vDrawInformation*& info,
                                     BufferFactory& factory, DrawInfoLifecycle lifecycle,
                                     vDrawableData* data) override;
};

class QOR_EXPORT vImplDrawable_QOR3DSimpleSphereRep final : public vExtIDrawable {
 public:
  HRESULT ComputeDrawInfoWithFactory(QORRep& rep, unsigned lod, vDrawInformation*& info,
                                     BufferFactory& factory, DrawInfoLifecycle lifecycle,
                                     vDrawableData* data) override;
};
