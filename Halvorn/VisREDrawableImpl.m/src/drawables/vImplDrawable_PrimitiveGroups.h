/*
 * Declares how groups of primitives are compiled and, for the 3D group, which view modes show
 * which kind of primitive. Read as mask and value, {1, 1} and {3, 2} show triangles when bit 1 is
 * set, or when bit 2 is set without it. Mode 3 thus fits only the first of them, and triangles are
 * not drawn twice.
 */
#pragma once

#include "drawables/vExtIDrawable.h"
#include "drawinfo/vDrawDesc.h"

// The drawables of groups of VisPrimitives.

class QOR_EXPORT vImplDrawable_VisPrimitiveGroupRep final : public vExtIDrawable {
 public:
  // A key that fits no view mode ends a row.
  static constexpr ViewModeKey Never{0, 1};
  // For triangles, lines and points.
  static constexpr ViewModeKey viewModes[3][3] = {
      {{1, 1}, {3, 2}, Never}, {{2, 2}, Never, {}}, {{0, 0}, Never, {}}};

  HRESULT IsCompilable(QORRep& rep, bool checkRoot, bool& compilable, bool& observable,
                       vDrawableData*& data) override;
  HRESULT ComputeDrawInfoWithFactory(QORRep& rep, unsigned lod, vDrawInformation*& info,
                                     BufferFactory& factory, DrawInfoLifecycle lifecycle,
                                     vDrawableData* data) override;
  // Only the drawable's data.
  HRESULT ClearDrawInformation(QORRep& rep) override;
  HRESULT GetGeomBE(QORRep& rep, unsigned lod, QOR3DBoundingSphere& sphere) override;
  // Succeeds without calling the enumerator, so a caller can't tell from the result that no
  // material was reported.
  HRESULT EnumerateMaterials(QORRep&, MaterialEnumerator&) override { return S_OK; }
  HRESULT EnumerateGPGPUPrimitives(QORRep& rep, GPGPUPrimitiveEnumerator& enumerator) override;
};

class QOR_EXPORT vImplDrawable_Vis2DPrimitiveGroupRep final : public vExtIDrawable {
 public:
  HRESULT ComputeDrawInfoWithFactory(QORRep& rep, unsigned lod, vDrawInformation*& info,
                                     BufferFactory& factory, DrawInfoLifecycle lifecycle,
                                     vDrawableData* data) override;
};
