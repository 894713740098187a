#pragma once

#include "drawables/vExtIDrawable.h"

// The drawables of reps whose content is loaded on demand. They build nothing, but keep a box with the rep,
// which tells the engine where that content will be.
class QOR_EXPORT vImplDrawable_QOR3DLDHGeomRep : public vExtIDrawable {
 public:
  HRESULT IsCompilable(QORRep& rep, bool checkRoot, bool& compilable, bool& observable,
                       vDrawableData*& data) override;
  HRESULT GetNumberOfGeometries(QORRep& rep, DrawInfoLifecycle lifecycle, unsigned& count,
                                const QOR4x4Matrix*& matrices, const QOR3DBoundingSphere*& spheres,
                                vDrawableData*& data) override;
  HRESULT ComputeDrawInfo(QORRep&, unsigned, vDrawInformation*&) override { return E_NOTIMPL; }
  HRESULT ClearDrawInformation(QORRep&) override { return S_OK; }

  HRESULT GetGeomBE(QORRep&, unsigned, QOR3DBoundingSphere&) override { return E_NOTIMPL; }
  HRESULT SetBoundingBox(QORRep& rep, const QORAABox& box) override;
  // S_FALSE when the rep has data without a box.
  HRESULT GetBoundingBox(QORRep& rep, QORAABox& box) override;
  HRESULT EnumerateMaterials(QORRep&, MaterialEnumerator&) override { return E_NOTIMPL; }
  HRESULT EnumerateGPGPUPrimitives(QORRep&, GPGPUPrimitiveEnumerator&) override { return E_NOTIMPL; }

  // Such reps are shown in the view mode that is asked for.
  virtual HRESULT ResolveViewMode(uint32_t asked, uint32_t* resolved) {
    *resolved = asked;
    return S_OK;
  }
};

class QOR_EXPORT vImplDrawable_QOR3DLDHBagRep final : public vImplDrawable_QOR3DLDHGeomRep {
 public:
  // S_FALSE while the bag has children.
  HRESULT IsCompilable(QORRep& rep, bool checkRoot, bool& compilable, bool& observable,
                       vDrawableData*& data) override;
};
