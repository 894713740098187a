#pragma once

#include "drawinfo/vIDrawable.h"

// Base of the drawables of this library. It knows where draw information is kept and when it is built; a
// derived class builds it, in ComputeDrawInfoWithFactory.
class QOR_EXPORT vExtIDrawable : public vIDrawable {
 public:
  // Base of the factories that have options.
  class QOR_EXPORT VisuBufferFactory : public BufferFactory {
   public:
    bool GetFactoryOption(FactoryPropertyOption option) const override;

   protected:
    // UniquePositionBuffer also needs the environment variable VisEnableUniquePosBuffer.
    void SetFactoryOption(FactoryPropertyOption option);

   private:
    std::vector<FactoryPropertyOption> _options;
  };

  HRESULT IsCompilable(QORRep& rep, bool checkRoot, bool& compilable, bool& observable,
                       vDrawableData*& data) override;
  HRESULT GetNumberOfGeometries(QORRep& rep, DrawInfoLifecycle lifecycle, unsigned& count,
                                const QOR4x4Matrix*& matrices, const QOR3DBoundingSphere*& spheres,
                                vDrawableData*& data) override;
  HRESULT ComputeDrawInfo(QORRep& rep, unsigned lod, vDrawInformation*& info) override;
  HRESULT ClearDrawInformation(QORRep& rep) override;

  HRESULT GetGeomBE(QORRep& rep, unsigned lod, QOR3DBoundingSphere& sphere) override;
  HRESULT SetBoundingBox(QORRep&, const QORAABox&) override { return E_FAIL; }
  HRESULT GetBoundingBox(QORRep&, QORAABox&) override { return E_FAIL; }
  HRESULT EnumerateMaterials(QORRep&, MaterialEnumerator&) override { return E_FAIL; }
  HRESULT EnumerateGPGPUPrimitives(QORRep&, GPGPUPrimitiveEnumerator&) override { return S_OK; }
  bool SkipDrawsForViewMode(uint32_t) override { return false; }

 protected:
  // What a build with this lifecycle answers without building; null for none.
  static vDrawInformation* FindKept(const QORRep& rep, DrawInfoLifecycle lifecycle);
  // Also drops the drawable's data. E_FAIL for a rep that has no place for either.
  static HRESULT ClearWithData(QORRep& rep);

  // What IsCompilable answers as long as nothing is stored with the rep.
  virtual HRESULT IsRepObservable(QORRep& rep, bool checkRoot, bool& compilable, bool& observable,
                                  vDrawableData*& data);
};
