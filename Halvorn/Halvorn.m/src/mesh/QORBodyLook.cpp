/*
 * Decides how the faces, edges and points of a body look and which of them a render shows. Free
 * functions work on attribute sets passed in, and GetEdgeLook combines several of them into the
 * final look of an edge. SolidAsSkins, OwnMaterial and MarkByEdges pass extra state to the kinds
 * of render that take it and do nothing for others. OwnMaterial and MarkByEdges undo or end in
 * their destructors what they began, so their scope must enclose the drawing. ColorWeights picks
 * the face whose colour covers the largest sum of radii.
 */
#include "mesh/QORBodyLook.h"

#include "culling/QORCullingRender.h"
#include "geometry/QOR3DBoundingSphere.h"
#include "graph/QORInsideHidden.h"
#include "graph/QORRep.h"
#include "graph/QORShownOnPath.h"
#include "materials/QORMaterialApplication.h"
#include "materials/QORVisAppliedMaterial.h"
#include "materials/VisMaterialApplication.h"
#include "picking/QORPickingRender.h"
#include "render/QORRepRender.h"
#include "settings/QORVisualizationSettings.h"

namespace QORBodyLook {

// The mode for transparent smooth edges wins over the one that leaves them out.
bool IsLeftOut(QORVizGeomType edges, const QORRender& render) {
  return edges == QORVizInternalSmoothEdge && !render.ViewMode(QORViewTransparentSmoothEdges) &&
         render.ViewMode(QORViewWithoutSmoothEdges);
}

bool ShowsPoints(QORVizGeomType type, const QORRender& render, bool bodyHasWires) {
  if (!IsPointType(type)) return false;
  // Relies on the order of QORVizGeomType: the types up to QORVizInternalSmoothPoint go with the
  // wires, if the body has any.
  if (type <= QORVizInternalSmoothPoint && bodyHasWires && render.ViewMode(QORViewWithoutWires)) return false;
  if (type == QORVizFreePoint && render.ViewMode(QORViewWithoutPoints)) return false;
  // Picking finds points even where they are not drawn; otherwise surfacic points stay out and the
  // rest need the edges mode.
  return render.IsAPickingRender() || (type != QORVizSurfacicPoint && render.ViewMode(QORViewEdges));
}

bool ShowsSurfaces(int viewMode) {
  return viewMode & QORViewFaces && !(viewMode & (QORViewHiddenLines | QORViewMonochromeFaces));
}

QORGraphicAttributeSet Mark(QORGraphicAttributeSet attributes, QORVizGeomType type, bool isFlat) {
  // Indexed by the type, so each type up to QORVizIsopar needs an entry here.
  constexpr unsigned char colors[] = {244, 245, 243, 244, 245, 243, 246, 248, 246, 242, 247, 248, 247};
  if (QORVisBaseEnv::IsDebugLightSceneGraph() && type <= QORVizIsopar)
    attributes.SetColor(isFlat ? InheritedColor : colors[type]);
  return attributes;
}

void TakeColor(QORGraphicAttributeSet& attributes, const QORGraphicAttributeSet& source) {
  // The top byte of the first word is the colour index, the rest is kept: 0x05001234 with a source
  // colour of 7 becomes 0x07001234. The second word, with the RGBA value, is taken whole.
  attributes = {(attributes.GetFirstWord() & 0x00FFFFFF) | source.GetColor() << 24, source.GetSecondWord()};
}

QORGraphicAttributeSet WithoutHighlights(QORGraphicAttributeSet ofRep) {
  ofRep.SetHighlightMode(0);
  ofRep.SetLowlightMode(0);
  return ofRep;
}

// Halves each channel with integer division and makes the result an opaque true colour: 200, 100,
// 51 becomes 100, 50, 25, packed as 0x643219FF.
void Darken(QORGraphicAttributeSet& attributes) {
  const uint32_t half =
      attributes.GetRed() / 2 << 24 | attributes.GetGreen() / 2 << 16 | attributes.GetBlue() / 2 << 8;
  TakeColor(attributes, {QORGraphicAttributeSet::RGBAColor << 24, half | 255});
}

// A true colour of 0, 0, 0 counts as inherited too, whatever its alpha, since the shift drops the
// lowest byte.
bool InheritsColor(const QORGraphicAttributeSet& attributes) {
  return attributes.GetColor() == InheritedColor ||
         (attributes.GetColor() == QORGraphicAttributeSet::RGBAColor && attributes.GetSecondWord() >> 8 == 0);
}

void TakeBorderLook(QORGraphicAttributeSet& attributes) {
  unsigned red = 0, green = 0, blue = 0;
  QORGetBorderEdgesRGB(&red, &green, &blue);
  attributes.SetColorRGBA(red, green, blue, 255);
  attributes.SetThickness(static_cast<unsigned>(QORGetBorderEdgesThickness()));
}

EdgeLook GetEdgeLook(const QORGraphicAttributeSet* attributes, QORVizGeomType type, int viewMode,
                     const QORGraphicAttributeSet* plain, const QORGraphicAttributeSet* faces) {
  EdgeLook look;
  QORGraphicAttributeSet& own = look.attributes;
  if (attributes) {
    own = *attributes;
  } else {
    own.SetType(QORTypeEdge);
    own.SetLineType(plain ? plain->GetLineType() : 1);
    // Without plain attributes the edge gets thickness 2; a thickness beyond LastThickness falls
    // back to 1.
    own.SetThickness(!plain                                                          ? 2
                     : plain->GetThickness() > QORGraphicAttributeSet::LastThickness ? 1
                                                                                     : plain->GetThickness());
  }

  if (!attributes || InheritsColor(own)) {
    // Edges follow the plain attributes while surfaces are shown, and the faces when they are not.
    // A missing source leaves the inherited look.
    const QORGraphicAttributeSet* const source = ShowsSurfaces(viewMode) ? plain : faces;
    TakeColor(own, source ? *source : InheritedLook);
  }

  // Comes after the colour is settled, as Darken and AsFaint work on the final one. The border
  // look replaces even a colour of the edge's own.
  if (type == QORVizBoundaryEdge && QORGetBorderEdgesMode()) {
    TakeBorderLook(own);
  } else if (type == QORVizInternalSharpEdge) {
    Darken(own);
  } else if (type == QORVizInternalSmoothEdge && viewMode & QORViewTransparentSmoothEdges) {
    own = AsFaint(own);
    look.isTransparent = true;
  }
  return look;
}

// Replaces just the alpha byte: 0x643219FF becomes 0x64321940, about a quarter opaque.
QORGraphicAttributeSet AsFaint(const QORGraphicAttributeSet& attributes) {
  constexpr uint32_t Alpha = 64;
  return {attributes.GetFirstWord() | QORGraphicAttributeSet::Transparent,
          (attributes.GetSecondWord() & ~0xFFu) | Alpha};
}

EdgeLook AsHidden(EdgeLook look) {
  look.attributes.SetThickness(1);
  look.attributes.SetLineType(2);
  return look;
}

QORGraphicAttributeSet AsPlainOutline(QORGraphicAttributeSet attributes) {
  attributes.SetType(QORTypeEdge);
  // Only the index changes to the inherited one; the second word is passed back to itself.
  TakeColor(attributes, {InheritedColor << 24, attributes.GetSecondWord()});
  attributes.SetThickness(2);
  attributes.SetLineType(1);
  return attributes;
}

QORGraphicAttributeSet GetOutlineLook(const QORRender& render, const QORGraphicAttributeSet& faces) {
  QORGraphicAttributeSet look = AsPlainOutline({});
  look.TakeThickness(faces.GetThickness());
  // Without surfaces to stand out from, the outline carries the colour of the faces.
  if (!ShowsSurfaces(render)) TakeColor(look, faces);
  return look;
}

bool IsShownOnPath(const QORRep& rep, const QORRender& render, bool alsoWhenHidden) {
  // A filtered rep stays out even when hidden ones are wanted.
  return !rep.IsFiltered() && (alsoWhenHidden || QORIsInDrawnSpace(rep.GetRepGAS(), render));
}

void SolidAsSkins::TellRender() const {
  // The cast to a picking render is tried only after the one to a culling render fails and the
  // render says it picks.
  if (auto* const recorder = dynamic_cast<QORCullingRender*>(&_render))
    recorder->SetSkinsBoundSolid(_isOfSolid);
  else if (auto* const pick =
               _render.IsAPickingRender() ? dynamic_cast<QORPickingRender*>(&_render) : nullptr)
    pick->SetSkinsBoundSolid(_isOfSolid);
}

OwnMaterial::OwnMaterial(QORRender& render, const QORVisAppliedMaterial* own) {
  if (!own || !own->GetGraphicMaterial()) return;
  _render = dynamic_cast<QORRepRender*>(&render);
  // The destructor passes the same address to PopLookOfFace, so this object must stay in place
  // between push and pop.
  void* pushed = &_pushed;
  const list<QORMaterialApplication>& applications = own->GetListOfMaterialApplication();
  if (_render)
    _render->PushLookOfFace(VisMaterialApplication::ChooseForRep(applications),
                            VisMaterialApplication::ListDecalsOfFace(applications), pushed);
}

OwnMaterial::~OwnMaterial() {
  void* pushed = &_pushed;
  // Null when nothing was pushed, be it for lack of a material or of a QORRepRender.
  if (_render) _render->PopLookOfFace(pushed);
}

HighlightedFaces::HighlightedFaces(const QORRender& render, bool hasEdges) {
  // A culling render with the usual selection mode shows highlighted faces only when there are no
  // edges, and then as wires. In the other cases the faces are shown and not as wires.
  const bool areForced = QORGetNoZBufferSelectionMode() || !render.IsACullingRender();
  areShown = areForced || !hasEdges;
  areWires = areShown && !areForced;
}

MarkByEdges::MarkByEdges(QORRender& render, const QOR3DBoundingSphere& bounds, bool isOn,
                         QORVizElementType list)
    : _render(render), _list(list) {
  constexpr float Smallest = 8;  // pixels: of less, any edge shows enough
  // Compares the diameter with 8 pixels in model units: at 0.5 units per pixel the limit is 4, so
  // a radius of 2 is marked and one of 1.9 is not.
  if (isOn && 2 * bounds.GetRadius() >= Smallest * render.GetPixelFromModelRatio(bounds.GetCenter()))
    _recorder = dynamic_cast<QORCullingRender*>(&render);
  if (_recorder) _recorder->SetMarkStep(QORMarkByEdges, _list);
}

MarkByEdges::~MarkByEdges() {
  // Ends the step opened in the constructor; with no recorder there is none to end.
  if (_recorder) _recorder->SetMarkStep(QORMarkEnds, _list);
}

void MarkByEdges::StandIn(const std::function<void()>& drawFaces) {
  if (!_recorder) return;
  // The edges belong between the constructor and this call; the faces drawn from here on are
  // recorded under the step QORMarkIfUnseen.
  _recorder->SetMarkStep(QORMarkIfUnseen, _list);
  const ElementType type(_render, _list);
  drawFaces();
}

void ColorWeights::Add(int face, const QORGraphicAttributeSet& attributes, float radius) {
  const bool isTrueColor = attributes.GetColor() == QORGraphicAttributeSet::RGBAColor;
  // The second word enters the key only for a true colour, so leftovers in it can't split an
  // indexed colour into several entries.
  const uint64_t color =
      uint64_t{attributes.GetColor()} << 32 | (isTrueColor ? attributes.GetSecondWord() : 0);
  // The first face of a colour stays its representative: faces 3 and 5 with radii 2 and 4 give
  // face 3 and a sum of 6.
  _weights.try_emplace(color, Weight{face, 0}).first->second.radii += radius;
}

int ColorWeights::GetHeaviest() const {
  Weight best{-1, 0};
  for (const auto& [color, weight] : _weights) {
    // Equal sums go to the smaller face, so the answer doesn't depend on the order of iteration. A
    // negative face marks that nothing is chosen yet, and -1 is returned when nothing was added.
    if (best.firstFace < 0 || weight.radii > best.radii ||
        (weight.radii == best.radii && weight.firstFace < best.firstFace))
      best = weight;
  }
  return best.firstFace;
}

}  // namespace QORBodyLook
