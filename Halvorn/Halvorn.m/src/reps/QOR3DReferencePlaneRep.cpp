/*
 * Shows a plane as a rectangle or as a symbol of fixed size, as the zoomable flag of its
 * properties says. The properties live in the primitive, not in the rep: getters read them there,
 * and the setters of single values edit a copy in Change, which hands it back only if it differs.
 * Bounds are measured from the primitive, so they come after it. Drawing tries the draw
 * information first and otherwise draws the primitive itself.
 */
#include "reps/QOR3DReferencePlaneRep.h"

#include <new>

#include "base/QORVisBaseEnv.h"
#include "composites/QORSGDrawOverride.h"
#include "drawinfo/vImplDrawableUtils.h"
#include "graph/QORRepChange.h"
#include "graph/QORSettingChange.h"
#include "graph/QORSupportTypes.h"
#include "primitives/QOR3DFixedPlanGP.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QOR3DReferencePlaneGP.h"
#include "primitives/QORPrimitiveStream.h"
#include "render/QORViewModeScope.h"
#include "reps/QOR3DAxisSystemRep.h"
#include "reps/QORRepGeometry.h"
#include "shapes/QORShapeDrawing.h"
#include "stream/QORStreamer.h"

QORImplementClass(QOR3DReferencePlaneRep, QOR3DRep);

using Rep = QOR3DReferencePlaneRep;
using Properties = QOR3DReferencePlaneProperties;

namespace {

// Old streams hold only what is drawn of a plane.
bool Recover(QORGraphicPrimitive& gp, Properties& properties) {
  if (const auto* const plane = dynamic_cast<QOR3DReferencePlaneGP*>(&gp)) {
    plane->GetReferencePlaneProperties(properties);
    return true;
  }
  // Sum and difference lie halfway between the symbol's directions: (1,0,0) and (0,1,0) give
  // directions along (1,1,0) and (1,-1,0). The sizes become 0.
  if (const auto* const symbol = dynamic_cast<QOR3DFixedPlanGP*>(&gp)) {
    QORMathPointf origin;
    QORMathDirectionf first, second;
    symbol->Get(origin, first, second);
    properties.SetZoomable(0);
    properties.SetDimensions(origin, 0, 0);
    properties.SetDirections(QORMathDirectionf(first + second), QORMathDirectionf(first - second));
    return true;
  }
  // The pointer stays null unless the primitive is a line, so one test covers a wrong type and a
  // wrong count. Three corners are enough: (0,0,0), (0,2,0) and (4,2,0) give the middle (2,1,0),
  // width 4 and height 2.
  const float* points = nullptr;
  int count = 0, kind;
  if (const auto* const line = dynamic_cast<QOR3DLineGP*>(&gp)) line->GetReadOnly(&points, &count, &kind);
  if (!points || count != 4) return false;
  const QORMathPointf a(points), b(points + 3), c(points + 6);
  properties.SetDimensions(c + (a - c) * 0.5f, b.DistanceTo(c), a.DistanceTo(b));
  properties.SetDirections(QORMathDirectionf(b - c), QORMathDirectionf(a - b));
  return true;
}

}  // namespace

Rep::QOR3DReferencePlaneRep(const Properties& properties) {
  _gp = new QOR3DReferencePlaneGP(properties);
  if (!_gp) throw std::bad_alloc();
  UpdateBoundingElement();
  FollowSetting();
}

Rep::~QOR3DReferencePlaneRep() = default;

Rep* Rep::CreateRep(const Properties& properties) {
  Rep* const rep = new Rep(properties);
  return QORVisBaseEnv::IsActivateNewRefPlaneVisu() ? QORWithDrawInfo(rep) : rep;
}

Rep* Rep::CreateRep(const QORMathPointf& origin, const QORMathDirectionf& first, float width,
                    const QORMathDirectionf& second, float height, QOR3DReferencePlaneSizeMode mode) {
  Properties properties;
  properties.SetDimensions(origin, width, height);
  properties.SetDirections(first, second);
  properties.SetZoomable(mode == QORReferencePlaneZoomable);
  return CreateRep(properties);
}

// The cast holds because the constructor makes this kind of primitive and UnStream puts in only
// the same kind.
QOR3DReferencePlaneGP& Rep::GetPlane() const {
  return static_cast<QOR3DReferencePlaneGP&>(*_gp);
}

const Properties& Rep::GetProperties() const {
  return GetPlane()._properties;
}

void Rep::UpdateBoundingElement() {
  QOR3DBoundingSphere sphere;
  GetPlane().GetBoundingSphere(sphere);
  SetBoundingElement(sphere);
}

// Symbols are as long as it says.
void Rep::FollowSetting() {
  // The callback registers again first, even for a rectangle, so that one that later becomes a
  // symbol still hears of the setting. A symbol computes its primitive before its bounds, which
  // are measured from it.
  QORFollowSetting(QORSettingUse::SymbolLength, *this, [](QORRep& rep) {
    auto& plane = static_cast<Rep&>(rep);
    plane.FollowSetting();
    if (plane.GetProperties().GetZoomable()) return;
    plane.GetPlane().ComputePrimitive();
    plane.UpdateBoundingElement();
    QORTellChange(plane, QORChange::Shape);
  });
}

void Rep::SetReferencePlaneProperties(const Properties& properties) {
  GetPlane().SetReferencePlaneProperties(properties);
  UpdateBoundingElement();
  QORTellChange(*this, QORChange::Shape);
}

// Works on a copy, since GetProperties refers to the primitive's own and the comparison needs the
// old values. Equal ones cause no notice, unlike a direct call of SetReferencePlaneProperties.
void Rep::Change(auto change) {
  Properties properties = GetProperties();
  change(properties);
  if (properties != GetProperties()) SetReferencePlaneProperties(properties);
}

void Rep::SetDimensions(const QORMathPointf& origin, float width, float height) {
  Change([&](Properties& properties) { properties.SetDimensions(origin, width, height); });
}

void Rep::SetDirections(const QORMathDirectionf& first, const QORMathDirectionf& second) {
  Change([&](Properties& properties) { properties.SetDirections(first, second); });
}

void Rep::SetLabel(const QORUnicodeString& label) {
  Change([&](Properties& properties) { properties.SetLabel(label); });
}

void Rep::SetSizeMode(QOR3DReferencePlaneSizeMode mode) {
  Change([&](Properties& properties) { properties.SetZoomable(mode == QORReferencePlaneZoomable); });
}

QOR3DReferencePlaneSizeMode Rep::GetSizeMode() const {
  return GetProperties().GetZoomable() ? QORReferencePlaneZoomable : QORReferencePlaneFixedSize;
}

QOR3DRep* Rep::GetFallbackRep() const {
  QOR3DRep* rep;
  if (GetProperties().GetZoomable()) {
    rep = QOR3DCustomRep::CreateRep(GetPlane().GetFallbackGP(), QORGraphicAttributeSet());
    if (rep) rep->SetBoundingElement(GetBoundingElement());
  } else {
    QORMathDirectionf first, second;
    GetDirections(first, second);
    QORMathPointf origin;
    float width, height;
    GetDimensions(origin, width, height);
    rep = QOR3DAxisSystemRep::CreateRep(origin, first, second);
  }
  if (rep && rep->GetGeomElement(0)) rep->GetGeomElement(0)->SetZRWId(_gp->GetZRWId());
  return rep;
}

void Rep::ListGeometry(QORRepGeometry& geometry) {
  if (GetProperties().GetZoomable())
    geometry.Add(QORHolder<QORGraphicPrimitive>(GetPlane().GetFallbackGP()), GetRepGAS());
}

vDrawInformation* Rep::GetDrawInformation() {
  return vImplDrawableUtils::NeedDrawInformation(*this);
}

// False means that nothing was drawn and DrawShading has to go on. The transparent type is passed
// down only for the length of the call and must be taken back, or it would stay on in the render.
bool Rep::DrawCompiled(QORRender& render) {
  constexpr int TransparentElement = 6;
  if (!IsObservable() || !QORShapeDrawing::FindDrawLists(render, *this)) return false;
  const QOR3DReferencePlaneRenderingProperties& rendering = GetProperties().GetRenderingProperties();
  const bool isFilled = !rendering.GetWireframeMode() && !rendering.GetForceWireframeMode();
  if (isFilled) render.InheritElementType(TransparentElement, 1);
  vImplDrawableUtils::RenderDrawInformation(render, *this);
  if (isFilled) render.InheritElementType(TransparentElement, 0);
  return true;
}

void Rep::DrawShading(QORRender& render, int inside) {
  if (render.ViewMode(QORViewWithoutAxes) || !render.ViewMode(QORViewAnyBits)) return;
  if (DrawCompiled(render) || QORSGDrawShadingOverride(this, &render, inside, nullptr) ||
      !OkToDraw(render, &inside))
    return;
  const auto isDrawable = [&] { return render.IsDrawable(GetRepGAS(), 0); };
  // A plane known to be wholly inside, perhaps only since OkToDraw just above, skips this finer
  // test.
  if (!inside && QORHasClippingBox(render) && !(isDrawable() && _gp->DetailCulling(&render))) return;
  const auto drawWithout = [&](QORViewModeBit bit) {
    const QORViewModeScope without(render, bit, false);
    if (isDrawable()) _gp->Draw(render);
  };
  // Outlines and faces get a pass each, with the other's bit switched off. Whether the plane is
  // drawable is asked again in each, under the view mode of that pass.
  if (render.ViewMode(QORViewOutlines)) drawWithout(QORViewFaces);
  drawWithout(QORViewOutlines);
}

// The record of the primitive lacks the factor.
void Rep::Stream(QORStreamer& streamer, int writeTag) {
  QOR3DLeafRep::Stream(streamer, writeTag);
  streamer.WriteFloat(GetProperties().GetRangeScaleFactor());
}

// The primitive is read here and not by QOR3DLeafRep, because it may be of a kind that GetPlane
// cannot cast; Recover then turns it into properties. The factor comes last, as Stream writes it.
void Rep::UnStream(QORStreamer& streamer) {
  QOR3DRep::UnStream(streamer);
  auto* const gp = QORPrimitiveStream::ReadOptional<QORGraphicPrimitive>(streamer);
  Properties properties;
  if (!gp || !Recover(*gp, properties)) streamer.SetCorrupted();
  float factor;
  streamer.ReadFloat(factor);
  properties.SetRangeScaleFactor(factor);
  if (dynamic_cast<QOR3DReferencePlaneGP*>(gp)) {
    ReplacePrimitive(gp);
  } else if (gp) {
    // Of another kind of primitive only the id and the recovered properties live on; the rep keeps
    // the primitive it had.
    _gp->SetZRWId(gp->GetZRWId());
    QORGraphicPrimitive::Destroy(gp);
  }
  // After the replacement, so that the factor reaches the primitive that stays.
  GetPlane().SetReferencePlaneProperties(properties);
  if (!properties.GetZoomable()) UpdateBoundingElement();
}
