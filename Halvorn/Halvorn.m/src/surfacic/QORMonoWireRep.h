#pragma once

#include <optional>
#include <vector>

#include "System/QORHolder.h"
#include "surfacic/QOR3DGeomRep.h"

// One modelled wire. Its elements are boundary points, which share their attributes, and wire edges, each
// with its own; it has nothing else. Picks and paths number the points first, then the edges.
class QOR_EXPORT QORMonoWireRep : public QOR3DGeomRep {
  QORDeclareClass;

  static QORMonoWireRep* CreateRep();
  int IsMonoWire() const override { return 1; }

  // Attributes must come along, though those of a point are not kept.
  HRESULT AddGeomElt(QORGeomType type, QORGraphicPrimitive* gp, Attributes* attributes) override;
  HRESULT ReplaceGeomElt(QORGeomType type, QORGraphicPrimitive* gp, int index) override;
  int GeomNumberOfElt(QORGeomType type) const override;
  QORGraphicPrimitive* GeomElt(QORGeomType type, int index) const override;
  // A negative index does nothing, with success.
  HRESULT GetGeomEltAttribut(QORGeomType type, int index, Attributes& attributes) const override;
  HRESULT SetGeomEltAttribut(QORGeomType type, int index, const Attributes& attributes) override;
  QORGraphicPrimitive* GetGeomElement(int index) override;
  int GetGeomIndex(const QORGraphicPrimitive* gp) override;
  void ListGeometry(QORRepGeometry& geometry) override;

  HRESULT AddGeomFace(QORGraphicPrimitive* face, Attributes* attributes) override {
    return Refuse(face, attributes);
  }
  int GeomNumberOfFaces() const override { return 0; }
  QOR3DFaceGP* GeomFace(int) const override { return nullptr; }
  HRESULT GetGeomFaceAttribut(int, Attributes&) const override { return E_FAIL; }
  HRESULT SetGeomFaceAttribut(int, const Attributes&) override { return E_FAIL; }
  HRESULT AddGeomEdge(QORGraphicPrimitive* edge) override { return Refuse(edge, nullptr); }
  int GeomNumberOfEdges() const override { return 0; }
  QOR3DEdgeGP* GeomEdge(int) const override { return nullptr; }
  HRESULT GetGeomEdgesAttribut(Attributes&) const override { return E_FAIL; }
  HRESULT SetGeomEdgesAttribut(const Attributes&) override { return E_FAIL; }
  HRESULT AddGeomIso(QOR3DLineGP** lines, Attributes* attributes, int count) override;
  int GeomNumberOfIsos() const override { return 0; }
  QOR3DLineGP** GeomIso(int index, int* count) const override;
  HRESULT GetGeomIsoAttribut(int, Attributes&) const override { return E_FAIL; }
  HRESULT SetGeomIsoAttribut(int, const Attributes&) override { return E_FAIL; }

  unsigned GetSizeInBytes(int mode) override;
  void ComputeBoundingElement(int show) override;
  void DrawShading(QORRender& render, int inside) override;
  void DrawPath(QORRender& render, int inside, QORRepPath& path) override;
  // What points look like on a path; the default attributes for other types.
  Attributes GeomDrawingEdgeAttribute(QORRender& render, QORGeomType type) const;

 protected:
  QORMonoWireRep();
  ~QORMonoWireRep() override;

  virtual void DrawPath_Legacy(QORRender& render, int inside, QORRepPath& path);

 private:
  using GPs = std::vector<QORHolder<QORGraphicPrimitive>>;

  // Null for a type that a wire doesn't have.
  const GPs* FindList(QORGeomType type) const;
  int GetPointCount() const { return static_cast<int>(_points.size()); }
  bool IsClippedAway(QORRender& render) const;
  bool DrawCompiled(QORRender& render);
  void DrawPoints(QORRender& render) const;
  void DrawSubElement(QORRender& render, int number, bool furtive) const;

  GPs _points, _edges;
  std::vector<Attributes> _edgeAttributes;
  std::optional<Attributes> _pointAttributes;
};
