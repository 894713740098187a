// How renders draw a proxy: by its draw information where they take that, else as any vertex-buffer rep.
#include "System/QORRecord.h"
#include "composites/QORSGDrawOverride.h"
#include "drawinfo/vImplDrawableUtils.h"
#include "graph/QORRepPath.h"
#include "mesh/QORBodyLook.h"
#include "mesh/QORBodyReplay.h"
#include "settings/QORVisualizationSettings.h"
#include "shapes/QORShapeDrawing.h"
#include "surfacic/QORVizSurfacicRepProxy.h"

using namespace QORBodyLook;
using Proxy = QORVizSurfacicRepProxy;

namespace {

// Old recordings of a user's work were made with points that faces hide.
bool DrawsPointsOverAll() {
  static const bool overAll = [] {
    const QORRecord* const record = QORRecord::GetMain();
    if (!record || !record->IsReplay()) return true;
    int level = 0;
    record->GetSoftwareRecordLevel("IADRecordLevel", level);
    return level > 1;
  }();
  return overAll;
}

}  // namespace

QORVizPrimitiveSet* Proxy::GetFilledSet(QORVizGeomType type) const {
  QORVizPrimitiveSet* const set = GetSet(type);
  return set && set->GetNumberOfPrimitives() != 0 ? set : nullptr;
}

const QORGraphicAttributeSet* Proxy::FindLook(QORVizGeomType type) const {
  QORVizPrimitiveSet* const set = GetFilledSet(type);
  return set ? set->GetGraphicAttributeSet(0) : nullptr;
}

QORGraphicAttributeSet Proxy::GeomDrawingEdgeAttribute(QORRender& render, QORVizGeomType type,
                                                       const Attributes*& dominant) {
  constexpr Attributes Border(0xFF014410, 255);
  if (type == QORVizBoundaryEdge && QORGetBorderEdgesMode())
    return QORBodyLook::GetEdgeLook(&Border, type, render, nullptr, nullptr).attributes;
  const Attributes *const own = FindLook(type), *plain = FindLook(QORVizEdge);
  if (!own && !plain && !GetFilledSet(QORVizFace)) plain = FindLook(QORVizWireEdge);
  if (!dominant && !ShowsSurfaces(render) && !render.HighlightInheritance()) dominant = DominantAttribute();
  // As plain edges they are neither darkened nor faint.
  Attributes look = QORBodyLook::GetEdgeLook(own, QORVizEdge, render, plain, dominant).attributes;
  const bool isEnd = type >= QORVizBoundaryPoint && type <= QORVizInternalSmoothPoint;
  look.SetType(isEnd && DrawsPointsOverAll() ? QORTypeOverlay : QORTypeEdge);
  return look;
}

void Proxy::ComputeAttDMU(QORRender& render, Attributes& attributes, const Attributes*& dominant) {
  if (render.ViewMode(QORViewEdges | QORViewOutlines | QORViewHiddenLines)) {
    const Attributes* const plain = FindLook(QORVizEdge);
    attributes = plain ? *plain : AsPlainOutline(attributes);
  }
  if (ShowsSurfaces(render) || !InheritsColor(attributes)) return;
  if (!dominant) dominant = DominantAttribute();
  if (dominant) TakeColor(attributes, *dominant);
}

void Proxy::MergeColorsInFirst(Attributes& attributes, const Attributes*& dominant) {
  if (!dominant) dominant = DominantAttribute();
  if (!dominant) return;
  const uint32_t mean = (attributes.GetRed() + dominant->GetRed()) / 2 << 24 |
                        (attributes.GetGreen() + dominant->GetGreen()) / 2 << 16 |
                        (attributes.GetBlue() + dominant->GetBlue()) / 2 << 8;
  TakeColor(attributes, {Attributes::RGBAColor << 24, mean | 255});
}

int Proxy::HasTransparencyFace(QORRender& render) const {
  QORVizPrimitiveSet* const faces = GetSet(QORVizFace);
  const bool areOpaque = render.ViewMode(QORViewMonochromeFaces) && QORGetOpaqueFaces();
  int answer = 0;
  for (unsigned i = 0; faces && i < (faces->WithGAS() ? faces->GetNumberOfPrimitives() : 1); ++i) {
    const Attributes* const look = faces->GetGraphicAttributeSet(i);
    if (look && look->GetTransparentMode() && !areOpaque) return 1;
    if (look) answer = -1;
  }
  return answer;
}

void Proxy::DrawOutlines(QORRender& render, const Attributes& attributes, const Attributes*& dominant) {
  QORVizPrimitiveSet* const faces = GetFilledSet(QORVizFace);
  if (!faces) return;
  Attributes look = attributes;
  for (const auto type : {QORVizBoundaryEdge, QORVizInternalSharpEdge, QORVizInternalSmoothEdge}) {
    if (GetFilledSet(QORVizEdge)) break;
    if (!GetFilledSet(type) || (type == QORVizBoundaryEdge && QORGetBorderEdgesMode())) continue;
    look = GeomDrawingEdgeAttribute(render, type, dominant);
    break;
  }
  const QORShapeDrawing::ViewModeBit unshaded(render, QORViewFaces, false);
  if (render.IsDrawable(look)) {
    for (unsigned i = faces->GetNumberOfPrimitives(); i-- > 0;) {
      render.SetCurrentVertexBuffer(GetVertexBuffer());
      if (QORVizPrimitive* const face = faces->GetPrimitive(i)) face->Draw(render);
    }
    render.SetCurrentVertexBuffer(nullptr);
    render.AddInstance(this);
  }
  if (!render.ViewMode(QORViewHiddenEdges)) return;
  const ElementType hidden(render, QORVizHiddenEdges);
  look.SetType(QORTypeOverlay);
  render.IsDrawable(AsHidden({look}).attributes);
  render.AddInstance(this);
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

// The coordinates for the materials of single faces must be there before the streams are sized.
const vDrawInformation* Proxy::FindDrawInformation(QORRender& render) {
  if (!QORBodyReplay::IsWanted(render)) return nullptr;
  if (render.ViewMode(QORViewMaterials) && !vImplDrawableUtils::GetRepDrawInformation(*this, 0)) MapFaces();
  return GetDrawInformation();
}

void Proxy::DrawShading(QORRender& render, int inherited) {
  int inside = inherited, decision = -1;
  if (QORSGDrawShadingOverride(this, &render, inside, &decision)) return;
  if (QORBodyReplay::IsWanted(render) && !(decision == -1 ? OkToDraw(render, &inside) : decision)) return;
  const vDrawInformation* const info = FindDrawInformation(render);
  if (!info) return QORVizVertexBufferRep::DrawShading(render, inherited);
  render.SetInside(inside);
  QORBodyReplay(render, *this, *info).Draw();
  if (render.ViewMode(QORViewOutlines | QORViewHiddenLines)) {
    Attributes look;
    const Attributes* dominant = nullptr;
    ComputeAttDMU(render, look, dominant);
    if (render.ViewMode(QORViewOutlines)) {
      DrawOutlines(render, look, dominant);
    } else if (GetFilledSet(QORVizFace) && render.IsDrawable(look)) {
      render.AddInstance(this);
    }
  }
  render.SetInside(inherited);
}

void Proxy::DrawPath(QORRender& render, int inside, QORRepPath& path) {
  if (QORSGDrawPathOverride(this, &render, inside, path) ||
      !IsShownOnPath(*this, render, HighlightsHidden(render)))
    return;
  if (render.AreSpritesActivated()) return DrawShading(render, inside);
  const vDrawInformation* const info = path.HasSubElement() ? nullptr : FindDrawInformation(render);
  if (!info) return QORVizVertexBufferRep::DrawPath(render, inside, path);
  void* context = nullptr;
  if (render.DrawRepresentation(*this, inside, context))
    QORBodyReplay(render, *this, *info).DrawOnPath(path.GetFurtive(), HasEdges());
  render.EndDrawRepresentation(*this, context);
}
