/*
 * Declares a rep for one wire that owns its edge and two end markers, with one set of attributes
 * for the edge and one that both points share. The drawing indices tie the picking and filtering
 * of primitives to their places here, and the quality decides whether drawing refines them.
 */
#pragma once

#include "System/QORHolder.h"
#include "mesh/QORViz3DLine.h"
#include "mesh/QORViz3DMarker.h"
#include "reps/QOR3DRep.h"

class IVisSG3DBody;

// One wire with the points at its ends, refined as UV bodies are once it has a quality. It takes over the
// references on its primitives, which may be null; its maker sets the sphere.
class QOR_EXPORT QORVizMonoWireRep : public QOR3DRep {
  QORDeclareClass;

  // The values of the points are also their places in _points, so the two must change together.
  enum DrawingIndex : unsigned { FirstPoint = 0, LastPoint = 1, WireEdge = 2 };

  static QORVizMonoWireRep* CreateRep();
  static void* operator new(size_t size) noexcept;
  static void operator delete(void* rep);
  using QOR3DRep::QueryInterface;
  HRESULT QueryInterface(const IID& iid, void** out) override;
  IVisSG3DBody* GetIVisSG3DBody() const;

  void SetWireEdge(QORViz3DLine* edge, const QORGraphicAttributeSet& attributes);
  void SetWirePoints(QORViz3DMarker* first, QORViz3DMarker* last, const QORGraphicAttributeSet& attributes);
  // The getters lend their pointers: the reference stays with the holder, and null means that the
  // place is empty.
  QORViz3DLine* GetWireEdge() const { return _edge.get(); }
  QORViz3DMarker* GetFirstPoint() const { return _points[0].get(); }
  QORViz3DMarker* GetLastPoint() const { return _points[1].get(); }
  const QORGraphicAttributeSet& GetWireEdgeAttributes() const { return _edgeAttributes; }
  const QORGraphicAttributeSet& GetWirePointsAttributes() const { return _pointAttributes; }
  QORVizPrimitive* RetrievePrimitiveFromDrawingIndex(unsigned index) const;

  float GetMesh0Quality() const { return _mesh0Quality; }
  // With 0, the initial value, refinement stays off at any distance.
  void SetMesh0Quality(float quality) { _mesh0Quality = quality; }
  float GetSag() const { return _sag; }
  void SetSag(float sag) { _sag = sag; }

  HRESULT ActivateRefinement(QORRender& render, int inside);
  void DrawShading(QORRender& render, int inside) override;
  void ListGeometry(QORRepGeometry& geometry) override;

 protected:
  QORVizMonoWireRep() = default;
  ~QORVizMonoWireRep() override;

 private:
  bool IsClippedAway(QORRender& render) const;

  QORHolder<QORViz3DLine> _edge;
  QORHolder<QORViz3DMarker> _points[2];
  QORGraphicAttributeSet _edgeAttributes, _pointAttributes;
  float _mesh0Quality = 0, _sag = 0;
};
