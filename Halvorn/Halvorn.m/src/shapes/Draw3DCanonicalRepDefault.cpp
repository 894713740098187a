#include "shapes/Draw3DCanonicalRepDefault.h"

#include <algorithm>
#include <span>

#include "graph/QORRepPath.h"
#include "mesh/QORBodyLook.h"
#include "mesh/QORViz3DEdge.h"
#include "mesh/QORViz3DFace.h"
#include "picking/QORNearElements.h"
#include "render/QORViewModeScope.h"
#include "shapes/QOR3DCanonicalTopologyIterator.h"

namespace {

void DrawSubElement(QORRender& render, const QOR3DCanonicalTopologyIterator& shape, int number) {
  const int face = number - shape.GetNbEdges();
  QORVizPrimitive* primitive = shape.GetCachedSubElement(number);
  QORHolder<QORVizPrimitive> made;
  if (!primitive) {
    face < 0 ? made.reset(shape.GetEdge(number)) : made.reset(shape.GetFace(face, nullptr));
    primitive = made.get();
  }
  if (!primitive) return;
  if (face < 0) return render.DrawQORViz3DEdge(static_cast<QORViz3DEdge*>(primitive));
  render.DrawQORViz3DFace(static_cast<QORViz3DFace*>(primitive));
}

// All of a range of numbers, or those that are chosen.
void DrawRange(QORRender& render, const QOR3DCanonicalTopologyIterator& shape, int first, int count,
               const list<int>* chosen) {
  for (int number = first; !chosen && number < first + count; ++number) {
    if (render.IsDrawable(number)) DrawSubElement(render, shape, number);
  }
  for (int i = 0; chosen && i < chosen->Size(); ++i) {
    const int number = *(*chosen)[i];
    if (number >= first && number < first + count) DrawSubElement(render, shape, number);
  }
}

void DrawShape(QORRender& render, const QOR3DCanonicalTopologyIterator& shape,
               const QORGraphicAttributeSet& ofRep, bool showsFaces, bool showsEdges,
               const list<int>* chosen) {
  const bool outlines = render.ViewMode(QORViewOutlines);
  const bool onlyLines = render.ViewMode(QORViewFaces | QORViewEdges) == QORViewEdges ||
                         render.ViewMode(QORViewHiddenLines | QORViewMonochromeFaces) ||
                         render.ViewMode(QORViewFaces | QORViewEdges | QORViewOutlines) == QORViewOutlines;
  const QORViewModeScope shaded(render, QORViewFaces, !outlines && render.ViewMode(QORViewFaces));
  QORGraphicAttributeSet faces = QORBodyLook::WithoutHighlights(ofRep);
  if (outlines) faces.SetType(QORTypeEdge), faces.SetThickness(2);
  QORGraphicAttributeSet edges = faces;
  edges.SetType(QORTypeEdge);
  if (!onlyLines) edges.SetColor(QORGraphicAttributeSet::DefaultColor);
  if (!onlyLines && outlines) faces.SetColor(QORBodyLook::InheritedColor);

  const QORHolder<QORVizVertexBuffer> buffer(shape.GetVertexBuffer());
  render.SetCurrentVertexBuffer(buffer.get());
  if (showsEdges && render.IsDrawable(edges)) {
    DrawRange(render, shape, 0, shape.GetNbEdges(), chosen);
    if (render.ViewMode(QORViewHiddenEdges) && !render.GetFurtive()) {
      const QORBodyLook::ElementType hidden(render, QORVizHiddenEdges);
      render.SetCurrentAttribute(QORBodyLook::AsHidden({edges}).attributes);
      DrawRange(render, shape, 0, shape.GetNbEdges(), chosen);
    }
  }
  // A wire frame would show nothing of a shape without edges.
  const bool asWires = onlyLines && showsEdges && !showsFaces && shape.GetNbEdges() == 0;
  {
    const QORBodyLook::ElementType type(render, QORVizEdges, asWires, QORBodyLook::AnyElement);
    const QORBodyLook::Polygons polygons(render, asWires);
    if ((showsFaces || asWires) && render.IsDrawable(faces))
      DrawRange(render, shape, shape.GetNbEdges(), shape.GetNbFaces(), chosen);
  }
  render.SetCurrentVertexBuffer(nullptr);
}

// Primitives are made for each pick, and long pipes lie beside most whose ray meets their sphere.
bool IsMissed(QORRender& render, QOR3DCanonicalRep& rep) {
  QOR3DCanonical::Mesh* found = nullptr;
  if (FAILED(rep.GetMesh(found))) return false;
  const QORHolder<QOR3DCanonical::Mesh> mesh(found);
  const auto& [vertices, normals, strips, stripLengths, edges, edgeLengths] = mesh->GetArrays();
  // They come in order; each lies between rows of vertices.
  const int* first = strips.data();
  const auto getStrip = [&](int i) {
    const auto [low, high] = std::ranges::minmax(std::span(first, size_t(stripLengths[i])));
    first += stripLengths[i];
    return QORNearElements::Element(&vertices[3 * size_t(low)], size_t(high - low) + 1);
  };
  constexpr int MoreThanABox = 8;
  const int count = static_cast<int>(stripLengths.size());
  const QORNearElements near(render, static_cast<const QORRep*>(&rep), count, getStrip, MoreThanABox);
  return near.From(0) >= count;
}

}  // namespace

void Draw3DCanonicalRepDefault(QORRender& render, QOR3DCanonicalRep& rep, const QORRepPath* path,
                               VizPrimitiveCacheBehavior behavior) {
  if (render.IsAPickingRender() && IsMissed(render, rep)) return;
  const list<int>* const chosen = path && path->HasSubElement() ? &path->GetSubElementList() : nullptr;
  // A chosen face shows as a whole.
  const QORViewModeScope search(render, QORViewOutlines, !chosen && render.ViewMode(QORViewOutlines));
  const bool outlines = render.ViewMode(QORViewOutlines);
  const bool faces = outlines || chosen || render.ViewMode(QORViewFaces);
  const bool edges = !outlines && (chosen || render.ViewMode(QORViewEdges));
  if (faces || edges) DrawShape(render, {rep, behavior}, rep.GetRepGAS(), faces, edges, chosen);
  if (!render.ViewMode(QORViewHiddenLines)) return;
  QORGraphicAttributeSet attributes = rep.GetRepGAS();
  attributes.SetThickness(2);
  if (render.IsDrawable(attributes)) render.AddInstance(&rep);
}
