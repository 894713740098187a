#pragma once

#include <map>

#include "System/QORHolder.h"
#include "materials/QORMaterialApplication.h"
#include "reps/QOR3DRep.h"
#include "surfacic/QORGeomGPSet.h"

class QOR3DEdgeGP;
class QOR3DFaceGP;
class QOR3DLineGP;

// The tessellated form of one modelled body: faces, their edges, typed elements and isoparametric lines. Each
// face has its own vertices. The bounding sphere is that of the faces.
//
// The rep takes over the references on primitives and the attribute sets, which come from malloc and may be
// null. It does so even when adding fails. Outside its lists it answers null, 0 or E_FAIL.
class QOR_EXPORT QORSurfacicRep : public QOR3DRep {
  QORDeclareClass;

  using Attributes = QORGraphicAttributeSet;

  static QORSurfacicRep* CreateRep();

  virtual HRESULT AddGeomFace(QORGraphicPrimitive* face, Attributes* attributes);
  // It stores copies of the applications, and references on material and operator.
  virtual HRESULT AddGeomFace(QORGraphicPrimitive* face, Attributes* attributes,
                              const list<QORMaterialApplication>& applications, QORMappingOperator* mapping);
  virtual HRESULT AddGeomFace(QORGraphicPrimitive* face, Attributes* attributes, QORGraphicMaterial* material,
                              QORMappingOperator* mapping);
  // A face that is refused stays the caller's.
  HRESULT ReplaceFaceGP(int index, QOR3DFaceGP* former, QOR3DFaceGP* face);
  virtual int GeomNumberOfFaces() const { return _faces->GetSize(); }
  virtual QOR3DFaceGP* GeomFace(int index) const;
  virtual HRESULT GetGeomFaceAttribut(int index, Attributes& attributes) const;
  virtual HRESULT SetGeomFaceAttribut(int index, const Attributes& attributes);
  // Without a reference; the output must come in null.
  virtual HRESULT GetGeomFaceMaterial(int index, QORGraphicMaterial*& material) const;
  virtual HRESULT GetGeomFaceMappingOperator(int index, QORMappingOperator*& mapping) const;

  virtual HRESULT AddGeomEdge(QORGraphicPrimitive* edge);
  virtual int GeomNumberOfEdges() const { return _edges->GetSize(); }
  virtual QOR3DEdgeGP* GeomEdge(int index) const;
  virtual HRESULT GetGeomEdgesAttribut(Attributes& attributes) const;
  virtual HRESULT SetGeomEdgesAttribut(const Attributes& attributes);

  // An iso is a group of lines. The array itself stays the caller's.
  virtual HRESULT AddGeomIso(QOR3DLineGP** lines, Attributes* attributes, int count);
  virtual int GeomNumberOfIsos() const { return static_cast<int>(_isos.size()); }
  virtual QOR3DLineGP** GeomIso(int index, int* count) const;
  virtual HRESULT GetGeomIsoAttribut(int index, Attributes& attributes) const;
  virtual HRESULT SetGeomIsoAttribut(int index, const Attributes& attributes);

  // For types with one attribute set for all, the index of an attribute set doesn't matter.
  virtual HRESULT AddGeomElt(QORGeomType type, QORGraphicPrimitive* gp, Attributes* attributes);
  // A primitive that is refused stays the caller's.
  virtual HRESULT ReplaceGeomElt(QORGeomType type, QORGraphicPrimitive* gp, int index);
  virtual int GeomNumberOfElt(QORGeomType type) const;
  virtual QORGraphicPrimitive* GeomElt(QORGeomType type, int index) const;
  virtual QORGraphicPrimitive* GeomEltByDIZId(QORGeomType type, unsigned id) const;
  virtual HRESULT GetGeomEltAttribut(QORGeomType type, int index, Attributes& attributes) const;
  virtual HRESULT SetGeomEltAttribut(QORGeomType type, int index, const Attributes& attributes);
  // All typed elements. The rep takes the list over and deletes the one it had.
  virtual HRESULT SetGeomGPSet(QORGeomGPSet* sets);
  virtual QORGeomGPSet* GetGeomGPSet() const { return _elements.get(); }

  // By one numbering, which is also that of picks and paths: faces, edges, then the elements by type.
  QORGraphicPrimitive* GetGeomElement(int index) override;
  int GetGeomIndex(const QORGraphicPrimitive* gp) override;
  // The place of a face takes only a face, that of an edge only an edge.
  virtual void SetGeomElement(int index, QORGraphicPrimitive* gp);
  virtual HRESULT GetGraphicAttribut(int index, Attributes& attributes) const;
  virtual HRESULT SetGraphicAttribut(int index, const Attributes& attributes);
  // From 0 for a point to 3 for a volume; -1 when there is none or it is unknown.
  int GetGPDimension(int index) const;

  void ComputeBoundingElement(int show) override;
  void DrawShading(QORRender& render, int inside) override;
  void DrawPath(QORRender& render, int inside, QORRepPath& path) override;

 protected:
  QORSurfacicRep();
  ~QORSurfacicRep() override;

 private:
  friend class SurfacicRepForm;

  struct Place {
    QORGraphicPrimitive* GetGP() const { return set ? set->GetGP(index) : nullptr; }
    // Null when it has none.
    Attributes* FindAttributes() const {
      return !set ? nullptr : set->WithGAS() ? set->GetGAS(index) : set->GetGAS();
    }

    QORGeomGPSet* set = nullptr;
    int index = 0;
  };
  struct FaceMaterials {
    std::vector<QORMaterialApplication> applications;  // the last one is in force
    QORHolder<QORMappingOperator> mapping;
  };
  struct Iso {
    std::unique_ptr<QORGeomGPSet> set;
    mutable std::vector<QOR3DLineGP*> lines;  // the same, as GeomIso shows them
  };

  QORGeomGPSet* FindSet(QORGeomType type) const { return _elements ? _elements->Get(type) : nullptr; }
  QORGeomGPSet* FindIso(int index) const;
  // In the order of the numbering; null after the last.
  QORGeomGPSet* GetSetAfter(const QORGeomGPSet& set) const;
  Place Locate(int index) const;
  bool Fits(const QORGeomGPSet& set, const QORGraphicPrimitive* gp) const;

  HRESULT Append(QORGeomGPSet& set, QORGraphicPrimitive* gp, Attributes* attributes);
  HRESULT Replace(Place place, QORGraphicPrimitive* gp);
  static HRESULT GetAttributes(Place place, Attributes& attributes);
  HRESULT SetAttributes(Place place, const Attributes& attributes);
  void GeometryChanged();

  bool IsShown(const QORGeomGPSet& set, const QORRender& render) const;
  void DrawElement(QORRender& render, Place place, int number) const;

  const std::unique_ptr<QORGeomGPSet> _faces;
  const std::unique_ptr<QORGeomGPSet> _edges;
  std::unique_ptr<QORGeomGPSet> _elements;
  std::vector<Iso> _isos;
  std::map<int, FaceMaterials> _materialsOfFaces;
};
