/*
 * Finds one look for the outline of a body, from its edges or failing them its faces, and adds the
 * rep to the render with it. DrawOutlines starts from ComputeAttDMU and replaces that look by
 * GeomDrawingEdgeAttribute of the first kind of edge present, unless the body has plain edges.
 * Where the view mode has hidden edges, the rep is added again as an overlay in their list.
 */
#include "mesh/QORBodyOutline.h"

#include "mesh/QORBodyLook.h"
#include "reps/QOR3DRep.h"
#include "settings/QORVisualizationSettings.h"

namespace QORBodyLook {

QORGraphicAttributeSet GeomDrawingEdgeAttribute(const QORRender& render, const QORBodyElements& body,
                                                QORVizGeomType type) {
  constexpr QORGraphicAttributeSet Border(0xFF014410, 255);
  if (type == QORVizBoundaryEdge && QORGetBorderEdgesMode())
    return GetEdgeLook(&Border, type, render, nullptr, nullptr).attributes;
  const QORGraphicAttributeSet *const own = body.FindLook(type), *plain = body.FindLook(QORVizEdge);
  // Only in a body without faces may wires speak for missing edges.
  if (!own && !plain && !body.HasElements(QORVizFace)) plain = body.FindLook(QORVizWireEdge);
  const bool followsFaces = !ShowsSurfaces(render) && !render.HighlightInheritance();
  // As plain edges they are neither darkened nor faint.
  QORGraphicAttributeSet look =
      GetEdgeLook(own, QORVizEdge, render, plain, followsFaces ? body.FindDominantLook() : nullptr)
          .attributes;
  look.SetType(QORTypeEdge);
  return look;
}

QORGraphicAttributeSet ComputeAttDMU(const QORRender& render, const QORBodyElements& body) {
  const QORGraphicAttributeSet* const plain = body.FindLook(QORVizEdge);
  QORGraphicAttributeSet look = plain ? *plain : AsPlainOutline({});
  // A colour other than black wins over that of the faces.
  if (ShowsSurfaces(render) || !InheritsColor(look)) return look;
  if (const QORGraphicAttributeSet* const faces = body.FindDominantLook()) TakeColor(look, *faces);
  return look;
}

void DrawOutlines(QORRender& render, QOR3DRep& rep, const QORBodyElements& body) {
  QORGraphicAttributeSet look = ComputeAttDMU(render, body);
  for (const auto type : {QORVizBoundaryEdge, QORVizInternalSharpEdge, QORVizInternalSmoothEdge}) {
    // Plain edges end the loop in its first round, so the look from ComputeAttDMU stays.
    if (body.HasElements(QORVizEdge)) break;
    // While borders have the user's look they don't speak for the outline: sharp edges are asked
    // next, then smooth ones.
    if (!body.HasElements(type) || (type == QORVizBoundaryEdge && QORGetBorderEdgesMode())) continue;
    look = GeomDrawingEdgeAttribute(render, body, type);
    if (type == QORVizInternalSharpEdge) Darken(look);  // as these edges are
    break;
  }
  look.SetShowMode(0);  // bodies don't hide single elements
  if (render.IsDrawable(look)) render.AddInstance(&rep);
  if (!render.ViewMode(QORViewHiddenEdges)) return;
  const ElementType hidden(render, QORVizHiddenEdges);
  look.SetType(QORTypeOverlay);
  if (render.IsDrawable(AsHidden({look}).attributes)) render.AddInstance(&rep);
}

}  // namespace QORBodyLook
