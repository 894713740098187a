#pragma once

#include "drawables/vExtIDrawable.h"

class QORGraphicAttributeSet;

// What the drawables of tessellated bodies share: all but the few questions to the rep below.
class QOR_EXPORT vImplDrawable_Body : public vExtIDrawable {
 public:
  // Not with elements that only the rep can draw, unless the environment variable
  // VisForceSurfacicRepObservationForOffscreenRaytracing is set. With VisUseZRWIdForObservation, every rep
  // that has a modeller's identifier is.
  HRESULT IsCompilable(QORRep& rep, bool checkRoot, bool& compilable, bool& observable,
                       vDrawableData*& data) override;
  HRESULT ComputeDrawInfo(QORRep& rep, unsigned lod, vDrawInformation*& info) override;
  HRESULT ComputeDrawInfoWithFactory(QORRep& rep, unsigned lod, vDrawInformation*& info,
                                     BufferFactory& factory, DrawInfoLifecycle lifecycle,
                                     vDrawableData* data) override;
  HRESULT ClearDrawInformation(QORRep& rep) override { return Serves(rep) ? ClearWithData(rep) : E_FAIL; }
  // One application for each material of the faces.
  HRESULT EnumerateMaterials(QORRep& rep, MaterialEnumerator& enumerator) override;

 protected:
  // The other two are only asked about reps that it serves.
  virtual bool Serves(QORRep& rep) const = 0;
  virtual bool HasOtherElements(QORRep& rep) const = 0;
  virtual const QORGraphicAttributeSet* GetDominantAttribute(QORRep& rep) const = 0;
};

class QOR_EXPORT vImplDrawable_QORSurfacicRep final : public vImplDrawable_Body {
 public:
  HRESULT EnumerateMaterials(QORRep& rep, MaterialEnumerator& enumerator) override;

 protected:
  bool Serves(QORRep& rep) const override;
  bool HasOtherElements(QORRep& rep) const override;
  const QORGraphicAttributeSet* GetDominantAttribute(QORRep& rep) const override;
};

// It needs no more of a proxy than that it is a vertex-buffer rep.
class QOR_EXPORT vImplDrawable_QORVizSurfacicRepProxy : public vImplDrawable_Body {
 protected:
  bool Serves(QORRep& rep) const override;
  bool HasOtherElements(QORRep& rep) const override;
  const QORGraphicAttributeSet* GetDominantAttribute(QORRep& rep) const override;
};

// No observer follows a bare vertex-buffer rep, but exports ask for what it shows.
class QOR_EXPORT vImplDrawable_QORVizVertexBufferRep final : public vImplDrawable_QORVizSurfacicRepProxy {
 protected:
  HRESULT IsRepObservable(QORRep& rep, bool checkRoot, bool& compilable, bool& observable,
                          vDrawableData*& data) override;
};
