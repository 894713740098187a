#include "mesh/QORBodyReplay.h"

#include <algorithm>
#include <tuple>

#include "drawinfo/vDrawInformation.h"
#include "drawinfo/vImplDrawableUtils.h"
#include "drawinfo/vSmallVector.h"
#include "mesh/QORBodyLook.h"
#include "reps/QOR3DRep.h"
#include "settings/QORVisualizationSettings.h"

using enum vDrawableSemantic::Type;
using QORBodyLook::ElementType;
using Look = vImplDrawableUtils::Look;
using Utils = vImplDrawableUtils;

bool QORBodyReplay::IsWanted(QORRender& render) {
  return render.GetGPUStorageManager() && Utils::AsRecorder(render) && Utils::DriverDrawsRanges(render);
}

// What a batch got from above shows as it is.
static void TakeBorderLook(const DrawRecord& draw, Look& look) {
  const QORGraphicAttributeSet own = look.attributes;
  QORBodyLook::TakeBorderLook(look.attributes);
  if (draw.flags & DrawRecord::ImposedColor) QORBodyLook::TakeColor(look.attributes, own);
  if (draw.flags & DrawRecord::HiddenEdges)
    look.attributes = QORBodyLook::AsHidden({look.attributes}).attributes;
  if (draw.flags & DrawRecord::ImposedThickness) look.attributes.SetThickness(own.GetThickness());
}

// Of parts of a batch that are no bodies, triangles count as faces, lines as wires, and points as free ones.
static uint32_t GetKindInBody(uint32_t kind) {
  return kind == kTriangle ? kFace : kind == kLine ? kWireEdge : kind == kPoint ? kFreePoint : kind;
}

// In the order of display lists, whatever that of the draw lists is: points lie on lines, isopars on wires,
// these on edges, and all of them on faces.
static auto GetDraws(const vDrawInformation& info, int viewMode, float sag) {
  vSmallVector<const DrawRecord*, 16> draws;  // few bodies have more
  Utils::ForEachRecord(info, viewMode, sag, [&](const DrawRecord& draw) { draws.push_back(&draw); });
  std::ranges::sort(draws, {}, [](const DrawRecord* draw) {
    return std::tuple(draw->range.primitive == vTopology_Points, GetKindInBody(draw->kind), draw);
  });
  return draws;
}

// Beside transparent faces, the others of a solid count as skins. A batch was told which parts are solids.
void QORBodyReplay::ForEachDraw(auto action) const {
  const bool bordersStandOut = QORGetBorderEdgesMode();
  const bool areOpaque = _render.ViewMode(QORViewMonochromeFaces) && QORGetOpaqueFaces();
  const bool mayBeOpen = !areOpaque && (_rep.GetChildren() || QORBodyLook::IsSolid(_rep.GetRepGAS()));
  QORBodyLook::SolidAsSkins skins(_render);
  const float sag = _render.Get3DModelSag(_rep.GetBoundingElement());
  for (const DrawRecord* const record : GetDraws(_info, _render.ViewMode(~0), sag)) {
    const DrawRecord& draw = *record;
    Look look = Utils::GetLook(_info, draw, {});
    if (draw.kind == kFace && draw.flags & DrawRecord::Transparent && mayBeOpen)
      skins.Convert(look.attributes);
    else
      skins.Leave();
    // A colour that a batch got from above shows as it is.
    if (draw.kind == kInternalSharpEdge && !(draw.flags & DrawRecord::ImposedColor))
      QORBodyLook::Darken(look.attributes);
    if (draw.kind == kBoundaryEdge && bordersStandOut) TakeBorderLook(draw, look);
    action(draw, look);
  }
  _render.SetVertexAssembly(nullptr);
}

// No rep around a part of a batch tells that it is highlighted, in whatever colour the bag imposes, that its
// colour is that of an assembly, nor that a colour of the table has an alpha.
static int GetImposedOnPart(const QORGraphicAttributeSet& look, const DrawRecord& draw) {
  const bool hasImposedAlpha = look.GetColor() != QORGraphicAttributeSet::RGBAColor &&
                               look.GetTransparentMode() && look.GetAlpha() != 255;
  return (look.GetHighlightMode() ? QORInheritHighlight : 0) | (hasImposedAlpha ? QORInheritAlpha : 0) |
         (draw.flags & DrawRecord::AssemblyColor ? QORInheritASMColor : 0);
}

void QORBodyReplay::Draw() const {
  const int viewMode = _render.ViewMode(~0);
  if (viewMode == 0) return;
  _render.BeginDrawSurfacicRep();
  ForEachDraw([&](const DrawRecord& draw, Look& look) {
    if (draw.kind == kSurfacicPoint) return;
    const bool isFaint = draw.kind == kInternalSmoothEdge && viewMode & QORViewTransparentSmoothEdges;
    const bool asWires = vDrawableSemantic::IsTriangles(draw.kind) && !(viewMode & QORViewFaces);
    if (isFaint) look.attributes = QORBodyLook::AsFaint(look.attributes);
    const ElementType hidden(_render, QORVizHiddenEdges, draw.flags & DrawRecord::HiddenEdges);
    const QORBodyLook::Polygons polygons(_render, asWires);
    // Clear ones lie among the clear faces.
    const ElementType edges(
        _render, QORVizEdges,
        asWires || (draw.kind == kWireEdge && look.attributes.GetType() != QORTypeOverlay &&
                    !look.attributes.GetTransparentMode()));
    const ElementType faint(_render, QORVizSmoothEdges, isFaint);
    const int imposed = _rep.GetChildren() ? GetImposedOnPart(look.attributes, draw) : 0;
    _render.InheritAttributes(&look.attributes, imposed);
    if (_render.IsDrawable(look.attributes)) Utils::PushDraw(_render, _info, draw, look);
    _render.InheritAttributes(&look.attributes, QOREndInheritance(imposed));
  });
  _render.EndDrawSurfacicRep();
}
