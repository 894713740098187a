/*
 * Draws a shape as numbered sub-elements, edges first and faces after them.
 * Draw3DCanonicalRepDefault turns the view mode and the path into two questions, whether faces and
 * whether edges show, and DrawShape sets up attributes and the shared vertex buffer before
 * DrawRange goes through the numbers. View modes are changed by scope objects for a while, so the
 * order in which modes are read and scopes are opened matters.
 */
#include "shapes/Draw3DCanonicalRepDefault.h"

#include "graph/QORRepPath.h"
#include "mesh/QORBodyLook.h"
#include "mesh/QORViz3DEdge.h"
#include "mesh/QORViz3DFace.h"
#include "render/QORViewModeScope.h"
#include "shapes/QOR3DCanonicalTopologyIterator.h"

namespace {

void DrawSubElement(QORRender& render, const QOR3DCanonicalTopologyIterator& shape, int number) {
  // Negative for an edge. With 12 edges, number 11 gives -1 and is an edge, number 13 is face 1.
  const int face = number - shape.GetNbEdges();
  QORVizPrimitive* primitive = shape.GetCachedSubElement(number);
  // Holds a primitive made just for this call until it is drawn; one from the cache is only
  // borrowed.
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
  // Chosen numbers are drawn without asking the render. The same list serves the calls for edges
  // and for faces, so each call skips numbers outside its range.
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
  // Switches the faces mode off while outlines are drawn. It must follow onlyLines, which reads
  // the mode that is changed here.
  const QORViewModeScope shaded(render, QORViewFaces, !outlines && render.ViewMode(QORViewFaces));
  QORGraphicAttributeSet faces = QORBodyLook::WithoutHighlights(ofRep);
  if (outlines) faces.SetType(QORTypeEdge), faces.SetThickness(2);
  QORGraphicAttributeSet edges = faces;
  edges.SetType(QORTypeEdge);
  // Beside faces, edges take the default colour; when only lines show, they keep the colour of the
  // rep.
  if (!onlyLines) edges.SetColor(QORGraphicAttributeSet::DefaultColor);
  if (!onlyLines && outlines) faces.SetColor(QORBodyLook::InheritedColor);

  const QORHolder<QORVizVertexBuffer> buffer(shape.GetVertexBuffer());
  render.SetCurrentVertexBuffer(buffer.get());
  if (showsEdges && render.IsDrawable(edges)) {
    DrawRange(render, shape, 0, shape.GetNbEdges(), chosen);
    // Draws the same edges a second time with the hidden look, after the visible ones.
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
  // The render must let go of the buffer before the holder does at the end of this function.
  render.SetCurrentVertexBuffer(nullptr);
}

}  // namespace

void Draw3DCanonicalRepDefault(QORRender& render, QOR3DCanonicalRep& rep, const QORRepPath* path,
                               VizPrimitiveCacheBehavior behavior) {
  const bool isPick = render.IsAPickingRender();
  // A pick bypasses the primitive cache, and it ends here if KeepNear returns false.
  QOR3DCanonicalTopologyIterator shape(rep, isPick ? VizPrimitiveCacheNone : behavior);
  if (isPick && !shape.KeepNear(render)) return;
  const list<int>* const chosen = path && path->HasSubElement() ? &path->GetSubElementList() : nullptr;
  // A chosen face shows as a whole.
  const QORViewModeScope search(render, QORViewOutlines, !chosen && render.ViewMode(QORViewOutlines));
  // Read after the scope above, which switches outlines off for chosen sub-elements. Faces and
  // edges are then both true, and the numbers in the list decide what is drawn.
  const bool outlines = render.ViewMode(QORViewOutlines);
  const bool faces = outlines || chosen || render.ViewMode(QORViewFaces);
  const bool edges = !outlines && (chosen || render.ViewMode(QORViewEdges));
  if (faces || edges) DrawShape(render, shape, rep.GetRepGAS(), faces, edges, chosen);
  // In this mode the whole rep is also added as an instance, even if the path chose only parts of
  // it.
  if (!render.ViewMode(QORViewHiddenLines)) return;
  QORGraphicAttributeSet attributes = rep.GetRepGAS();
  attributes.SetThickness(2);
  if (render.IsDrawable(attributes)) render.AddInstance(&rep);
}
