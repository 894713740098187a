#pragma once

#include "drawables/vExtIDrawable.h"

class vBodyBuild;

// Base of the drawables of cylinders and pipes, which are always compilable: their faces by level of detail,
// their end circles, and from afar their centre line.
class QOR_EXPORT vImplDrawable_QORBaseObserverRep : public vExtIDrawable {
 public:
  HRESULT IsCompilable(QORRep& rep, bool checkRoot, bool& compilable, bool& observable,
                       vDrawableData*& data) override;
  // E_FAIL for a rep that has no place for draw information, whatever the lifecycle.
  HRESULT GetNumberOfGeometries(QORRep& rep, DrawInfoLifecycle lifecycle, unsigned& count,
                                const QOR4x4Matrix*& matrices, const QOR3DBoundingSphere*& spheres,
                                vDrawableData*& data) override;
  HRESULT ComputeDrawInfoWithFactory(QORRep& rep, unsigned lod, vDrawInformation*& info,
                                     BufferFactory& factory, DrawInfoLifecycle lifecycle,
                                     vDrawableData* data) override;
  HRESULT ClearDrawInformation(QORRep& rep) override;
  HRESULT EnumerateMaterials(QORRep&, MaterialEnumerator&) override { return S_OK; }

 protected:
  // A rep of another class ends the process.
  virtual void CheckRep(QORRep& rep) const = 0;
  // Otherwise the centre line stands for the circles.
  virtual bool CenterLineStandsForFaces() const = 0;

 private:
  void CreateLineOptimizedCommands(const QORRep& rep, vBodyBuild& build) const;
};

class QOR_EXPORT vImplDrawable_QOR3DCylinderRep final : public vImplDrawable_QORBaseObserverRep {
 protected:
  void CheckRep(QORRep& rep) const override;
  bool CenterLineStandsForFaces() const override { return false; }
};

class QOR_EXPORT vImplDrawable_QOR3DCurvedPipeRep final : public vImplDrawable_QORBaseObserverRep {
 protected:
  void CheckRep(QORRep& rep) const override;
  bool CenterLineStandsForFaces() const override { return true; }
};
