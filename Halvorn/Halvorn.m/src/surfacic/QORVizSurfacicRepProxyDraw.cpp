// How renders draw a proxy: by its draw information where they take that, else as any vertex-buffer rep.
#include "composites/QORSGDrawOverride.h"
#include "graph/QORRepPath.h"
#include "mesh/QORBodyLook.h"
#include "mesh/QORBodyReplay.h"
#include "settings/QORVisualizationSettings.h"
#include "surfacic/QORVizSurfacicRepProxy.h"

using namespace QORBodyLook;
using Proxy = QORVizSurfacicRepProxy;

void Proxy::MergeColorsInFirst(Attributes& attributes, const Attributes*& dominant) {
  // The result is written to the caller's pointer too, so that further calls with it need no new
  // search.
  if (!dominant) dominant = DominantAttribute();
  if (!dominant) return;
  // The mean is rounded down for each channel, and red goes to the top byte: 200 and 101 give 150.
  // The low byte becomes 255, so the mixed colour is opaque.
  const uint32_t mean = (attributes.GetRed() + dominant->GetRed()) / 2 << 24 |
                        (attributes.GetGreen() + dominant->GetGreen()) / 2 << 16 |
                        (attributes.GetBlue() + dominant->GetBlue()) / 2 << 8;
  TakeColor(attributes, {Attributes::RGBAColor << 24, mean | 255});
}

int Proxy::HasTransparencyFace(QORRender& render) const {
  QORVizPrimitiveSet* const faces = GetSet(QORVizFace);
  const bool areOpaque = render.ViewMode(QORViewMonochromeFaces) && QORGetOpaqueFaces();
  int answer = 0;
  // Without attributes of their own the primitives share one look, so a single turn is enough.
  for (unsigned i = 0; faces && i < (faces->WithGAS() ? faces->GetNumberOfPrimitives() : 1); ++i) {
    const Attributes* const look = faces->GetGraphicAttributeSet(i);
    // One transparent face settles the answer. Where faces are shown opaque, only -1 or 0 can come
    // out.
    if (look && look->GetTransparentMode() && !areOpaque) return 1;
    if (look) answer = -1;
  }
  return answer;
}

// As the full rep does; they have no number.
void Proxy::DrawIsopars(QORRender& render) const {
  QORVizPrimitiveSet* const isos = render.ViewMode(QORViewEdges) ? GetSet(QORVizIsopar) : nullptr;
  for (unsigned i = 0; isos && i < isos->GetNumberOfPrimitives(); ++i) {
    const Attributes* const look = isos->GetGraphicAttributeSet(i);
    if (look && isos->GetPrimitive(i) && render.IsDrawable(Mark(*look, QORVizIsopar)))
      isos->GetPrimitive(i)->Draw(render);
  }
}

void Proxy::DrawShading(QORRender& render, int inherited) {
  int inside = inherited, decision = -1;
  // `decision` stays -1 where the override leaves the question open; only then is OkToDraw asked
  // during a replay.
  if (QORSGDrawShadingOverride(this, &render, inside, &decision)) return;
  const bool isReplayed = QORBodyReplay::IsWanted(render);
  if (isReplayed && !(decision == -1 ? OkToDraw(render, &inside) : decision)) return;
  const vDrawInformation* const info = isReplayed ? GetDrawInformation() : nullptr;
  // The base starts again from `inherited`, so nothing that was found out here about `inside`
  // reaches it.
  if (!info) return QORVizVertexBufferRep::DrawShading(render, inherited);
  // Below a parent that lies inside, the clipping test is skipped.
  if (!inherited && IsClippedAway(render)) return;
  render.SetInside(inside);
  DrawOutlines(render);
  QORBodyReplay(render, *this, *info).Draw();
  Attributes look;
  if (render.ViewMode(QORViewHiddenLines) && GetSet(QORVizFace)) {
    OutlinesAttribute(render, look);
    if (render.IsDrawable(look)) render.AddInstance(this);
  }
  // Restored for what the render draws next.
  render.SetInside(inherited);
}

void Proxy::DrawPath(QORRender& render, int inside, QORRepPath& path) {
  if (QORSGDrawPathOverride(this, &render, inside, path) ||
      !IsShownOnPath(*this, render, HighlightsHidden(render)))
    return;
  // With sprites the path is not followed further: the whole proxy is drawn as in shading.
  if (render.AreSpritesActivated()) return DrawShading(render, inside);
  QORVizVertexBufferRep::DrawPath(render, inside, path);
}
