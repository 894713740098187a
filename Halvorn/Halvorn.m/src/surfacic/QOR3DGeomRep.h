#pragma once

#include "reps/QOR3DRep.h"
#include "surfacic/QORGeomType.h"

class IVisSG3DBody;
class QOR3DEdgeGP;
class QOR3DFaceGP;
class QOR3DLineGP;
class QORBodyIdentificators;
class QORGroupOfFacesWithMaterials;
class QORVizVertexBuffer;
enum QORZRWScaleCategory : int32_t;

// Base of the reps that show one piece of modelled geometry: faces, their edges, typed elements,
// isoparametric lines and levels of detail, with the settings that they were tessellated by.
//
// A rep takes over the references on primitives and the attribute sets, which come from malloc. It does so
// even when adding fails. Outside its lists it answers null, 0 or E_FAIL.
class QOR_EXPORT QOR3DGeomRep : public QOR3DRep {
  QORDeclareClass;

  using Attributes = QORGraphicAttributeSet;

  static void* operator new(size_t size) noexcept;
  static void operator delete(void* rep);
  using QOR3DRep::QueryInterface;
  HRESULT QueryInterface(const IID& iid, void** out) override;
  IVisSG3DBody* GetIVisSG3DBody() const;
  unsigned GetSizeInBytes(int mode) override;
  vDrawInformation* GetDrawInformation() override;
  // With the settings, but not the geometry.
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;

  // The settings. Negative values become 0; nobody is told of a change.
  float GeomSag() const { return _sag; }
  float GeomAngle() const { return _angle; }
  float GeomStep() const { return _step; }
  QORZRWScaleCategory GeomScale() const { return _scale; }
  int RegularizationSettingForTessellation() const { return _regularization; }
  int AdaptiveQualityForTessellation() const { return _adaptiveQuality; }
  unsigned MaxTriangleThresholdForTessellation() const { return _maxTriangles; }
  void SetGeomSag(float sag) { _sag = sag > 0 ? sag : 0; }
  void SetGeomAngle(float angle) { _angle = angle > 0 ? angle : 0; }
  void SetGeomStep(float step) { _step = step > 0 ? step : 0; }
  void SetGeomScale(QORZRWScaleCategory scale) { _scale = scale; }
  void SetRegularizationSettingForTessellation(int value) {
    _regularization = static_cast<uint16_t>(value > 0 ? value : 0);
  }
  void SetAdaptiveQualityForTessellation(int value) {
    _adaptiveQuality = static_cast<uint16_t>(value > 0 ? value : 0);
  }
  void SetMaxTriangleThresholdForTessellation(unsigned count) { _maxTriangles = count; }
  // They stay the caller's.
  QORBodyIdentificators* GetBodyIdentificators() const { return _identificators; }
  void SetBodyIdentificators(QORBodyIdentificators* identificators) { _identificators = identificators; }

  virtual int IsWire() const { return 0; }
  virtual int IsMonoWire() const { return 0; }
  virtual int IsSurfacic() const { return 0; }
  // The one that all faces share, if any.
  virtual QORVizVertexBuffer* GetVertexBuffer() const { return nullptr; }

  virtual HRESULT AddGeomFace(QORGraphicPrimitive* face, Attributes* attributes) = 0;
  virtual int GeomNumberOfFaces() const = 0;
  virtual QOR3DFaceGP* GeomFace(int index) const = 0;
  virtual HRESULT GetGeomFaceAttribut(int index, Attributes& attributes) const = 0;
  virtual HRESULT SetGeomFaceAttribut(int index, const Attributes& attributes) = 0;

  virtual HRESULT AddGeomEdge(QORGraphicPrimitive* edge) = 0;
  virtual int GeomNumberOfEdges() const = 0;
  virtual QOR3DEdgeGP* GeomEdge(int index) const = 0;
  virtual HRESULT GetGeomEdgesAttribut(Attributes& attributes) const = 0;
  virtual HRESULT SetGeomEdgesAttribut(const Attributes& attributes) = 0;

  // An iso is a group of lines. The array itself stays the caller's.
  virtual HRESULT AddGeomIso(QOR3DLineGP** lines, Attributes* attributes, int count) = 0;
  virtual int GeomNumberOfIsos() const = 0;
  virtual QOR3DLineGP** GeomIso(int index, int* count) const = 0;
  virtual HRESULT GetGeomIsoAttribut(int index, Attributes& attributes) const = 0;
  virtual HRESULT SetGeomIsoAttribut(int index, const Attributes& attributes) = 0;

  // For types with one attribute set for all, the index of an attribute set doesn't matter.
  virtual HRESULT AddGeomElt(QORGeomType type, QORGraphicPrimitive* gp, Attributes* attributes) = 0;
  // A primitive that is refused stays the caller's.
  virtual HRESULT ReplaceGeomElt(QORGeomType type, QORGraphicPrimitive* gp, int index) = 0;
  virtual int GeomNumberOfElt(QORGeomType type) const = 0;
  virtual QORGraphicPrimitive* GeomElt(QORGeomType type, int index) const = 0;
  virtual HRESULT GetGeomEltAttribut(QORGeomType type, int index, Attributes& attributes) const = 0;
  virtual HRESULT SetGeomEltAttribut(QORGeomType type, int index, const Attributes& attributes) = 0;

  // A level of detail is one face that stands for all, the finest first.
  virtual int NumberOfLODs() const { return 0; }
  virtual QOR3DFaceGP* LODFace(int) const { return nullptr; }
  virtual float LODSag(int) const { return 0; }
  virtual HRESULT GetLODFaceAttribut(int, Attributes&) const { return E_FAIL; }
  virtual HRESULT SetLODFaceAttribut(int, const Attributes&) { return E_FAIL; }

  // The materials of single faces and of groups. An output must come in empty, or the answer is E_INVALIDARG;
  // what it gets stays the rep's. The base answers E_NOTIMPL.
  virtual bool HasGeomFaceMaterials() const { return false; }
  virtual HRESULT GetGeomFaceMaterial(int index, QORGraphicMaterial*& material) const;
  virtual HRESULT GetGeomFaceMappingOperator(int index, QORMappingOperator*& mapping) const;
  virtual HRESULT GetGeomFaceMaterialApplication(int index, QORMaterialApplication*& application) const;
  virtual HRESULT GetGeomFaceListOfMaterialApplication(int index,
                                                       list<QORMaterialApplication>& applications) const;
  virtual unsigned GetNumberOfGroups() const { return 0; }
  virtual HRESULT GetGroupOfFacesWithMaterials(unsigned index, QORGroupOfFacesWithMaterials*& group) const;

  // Its bounds are those of its primitives.
  void DropDerived(bool isOtherShape) override;

 protected:
  QOR3DGeomRep() = default;
  QOR3DGeomRep(QORModelIdentificator& identificator, void* unused) : QOR3DRep(identificator, unused) {}
  QOR3DGeomRep(const QOR3DGeomRep& source) = default;
  QOR3DGeomRep& operator=(const QOR3DGeomRep& source) = default;
  ~QOR3DGeomRep() override;

  // Lets go of both, and answers E_FAIL.
  static HRESULT Refuse(QORGraphicPrimitive* gp, Attributes* attributes);

  // Whether a rep that lies on a path is drawn in the space that the render shows.
  bool IsShownOnPath(const QORRender& render) const;

 private:
  QORBodyIdentificators* _identificators = nullptr;
  float _sag = 0, _angle = 0, _step = 0;
  QORZRWScaleCategory _scale{};
  uint16_t _regularization = 0, _adaptiveQuality = 0;
  uint32_t _maxTriangles = 10'000'000;
};
