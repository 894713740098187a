/*
 * Builds, resizes and draws the symbol of an axis system from primitives whose places in the list
 * depend on the layout. A Frame carries origin, directions, kinds and labels only while Build
 * makes primitives of the current size mode from it. To switch between zooming and fixed size, the
 * frame is read back from the old primitives before they are replaced. A new length is set on
 * fixed primitives in place, while zooming ones are made anew. SizeChanged then renews the bounds
 * and tells of the change. Drawing takes two passes when outlines are on.
 */
#include "reps/QOR3DAxisSystemRep.h"

#include <algorithm>
#include <cstdlib>

#include "composites/QORSGDrawOverride.h"
#include "drawinfo/vImplDrawableUtils.h"
#include "graph/QORRepChange.h"
#include "graph/QORSettingChange.h"
#include "graph/QORSupportTypes.h"
#include "graph/QORVizElementType.h"
#include "mesh/QORBodyLook.h"
#include "primitives/QOR3DArrowGP.h"
#include "primitives/QOR3DFixedArrowGP.h"
#include "primitives/QOR3DFixedPlanGP.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QOR3DMarkerGP.h"
#include "render/QORViewModeScope.h"
#include "reps/QOR3DLeafRep.h"
#include "settings/QORVisualizationSettings.h"
#include "shapes/QORShapeDrawing.h"
#include "stream/QORStreamer.h"

QORImplementClass(QOR3DAxisSystemRep, QOR3DCustomRep);

using System = QOR3DAxisSystemRep;

namespace {

// The visu modes of plane symbols.
constexpr int FullPlane = 0, HalfPlane = 1;
// By so many millimetres the diagonal of a full plane is longer than an arrow, and labels stick out.
constexpr int Margin = 5;

// Cuts off the fraction, so 12.7 gives 12. The limit keeps the cast within the range of int, and a
// negative length or NaN fails the comparison and gives 0.
int ToWholeLength(float length) {
  constexpr float Longest = 1e9f;
  return length > 0 ? static_cast<int>(std::min(length, Longest)) : 0;
}

// The limit is applied before the margin is added, so the sum can't overflow. A length of 50 gives
// 55 for a full plane and 50 for a half one.
int GetPlaneSize(int pixelLength, int kind) {
  return std::min(pixelLength, INT32_MAX - Margin) + (kind == FullPlane ? Margin : 0);
}

}  // namespace

// An aggregate: what an initializer leaves out keeps the defaults below, which are half planes and
// the labels x, y and z.
struct System::Frame {
  // Accepts arrows of both size modes, as the old ones are read after the new mode has been
  // stored. Every arrow writes the same origin, so the last one read counts.
  bool ReadArrow(int axis, QORGraphicPrimitive* gp) {
    QORMathVectorf side;
    int length, headLength, offset;
    labels[axis] = QORUnicodeString();
    if (const auto* const fixed = dynamic_cast<QOR3DFixedArrowGP*>(gp)) {
      fixed->Get(origin, directions[axis], side, length, headLength, offset, labels[axis]);
      return true;
    }
    const auto* const arrow = dynamic_cast<QOR3DArrowGP*>(gp);
    char* text = nullptr;
    if (arrow) arrow->Get(origin, directions[axis], side, length, headLength, offset, text);
    labels[axis] = QORUnicodeString(text);
    // The text of a zoomable arrow comes as an allocated copy that is the caller's to free; it is
    // still null if gp was no arrow.
    std::free(text);
    return arrow;
  }

  // A line has no visu mode, so kinds[plane] keeps what the caller put there: HalfPlane from the
  // defaults, or FullPlane from ReadMonoPlane. Other primitives, null and fixed planes of a
  // further mode are refused.
  bool ReadKind(int plane, QORGraphicPrimitive* gp) {
    const auto* const fixed = dynamic_cast<QOR3DFixedPlanGP*>(gp);
    if (!fixed) return dynamic_cast<QOR3DLineGP*>(gp);
    kinds[plane] = fixed->GetVisuMode();
    return kinds[plane] == FullPlane || kinds[plane] == HalfPlane;
  }

  bool ReadMonoPlane(QORGraphicPrimitive* gp) {
    kinds[0] = FullPlane;
    if (!ReadKind(0, gp)) return false;
    if (const auto* const fixed = dynamic_cast<QOR3DFixedPlanGP*>(gp)) {
      QORMathDirectionf first, second;
      fixed->Get(origin, first, second);
      // Sum and difference turn two diagonals back into sides: (1, 1) and (1, -1) give the
      // directions of (1, 0) and (0, 1).
      directions[0] = QORMathDirectionf(first + second), directions[1] = QORMathDirectionf(first - second);
      return true;
    }
    const float* points;
    int count, kind;
    // The cast holds because ReadKind has let through only fixed planes and lines, and the fixed
    // ones have returned above.
    static_cast<QOR3DLineGP*>(gp)->GetReadOnly(&points, &count, &kind);
    if (!points || count != 4 || kind != QORLineClosed) return false;
    // The order is that of CreatePlane: origin + a, origin + b, origin - a, origin - b. So the
    // middle between the first and the third point is the origin, the second minus the third runs
    // along u, and the first minus the second along v.
    const QORMathPointf a(points), b(points + 3), c(points + 6);
    origin = c + (a - c) * 0.5f;
    directions[0] = QORMathDirectionf(b - c), directions[1] = QORMathDirectionf(a - b);
    return true;
  }

  QORMathPointf origin;
  QORMathDirectionf directions[3];
  int kinds[3] = {HalfPlane, HalfPlane, HalfPlane};
  QORUnicodeString labels[3] = {"x", "y", "z"};
};

// The length already equals the setting here, so FollowSetting only registers the rep and doesn't
// touch the primitives, of which there are none yet.
System::QOR3DAxisSystemRep() : _pixelLength(QORGetAxisSystemLength()) {
  FollowSetting();
}
System::~QOR3DAxisSystemRep() = default;

System* System::CreateRep() {
  return QORWithDrawInfo(new System);
}

System* System::CreateRep(const QORMathPointf& origin, const QORMathDirectionf& x, const QORMathDirectionf& y,
                          const QORMathDirectionf& z) {
  return Create(ThreeAxes, {origin, {x, y, z}}, SizeOfSetting, 0);
}

System* System::CreateRep(const QORMathPointf& origin, const QORMathDirectionf& x, const QORMathDirectionf& y,
                          const QORMathDirectionf& z, float length) {
  return Create(ThreeAxes, {origin, {x, y, z}}, Zoomable, length);
}

System* System::CreateRep(const QORMathPointf& origin, const QORMathDirectionf& u,
                          const QORMathDirectionf& v) {
  // The third direction only fills its slot: a single plane is made from the first two.
  return Create(MonoPlane, {origin, {u, v, u}, {FullPlane}}, SizeOfSetting, 0);
}

System* System::CreateRep(const QORMathPointf& origin, const QORMathDirectionf& u, const QORMathDirectionf& v,
                          float length) {
  return Create(MonoPlane, {origin, {u, v, u}, {FullPlane}}, Zoomable, length);
}

System* System::Create(Layout layout, const Frame& frame, SizeMode mode, float length) {
  System* const rep = new System;
  if (!rep) return nullptr;
  rep->_layout = layout;
  // Negative, infinite and NaN lengths become 0 here, while SetSizeModeAndLength refuses them.
  rep->StoreSize(mode, std::isfinite(length) ? std::max(length, 0.f) : 0);
  // The marker must go in before Build, so that the arrows get the places 1 to 3 and the planes 4
  // to 6.
  if (layout == ThreeAxes) rep->Put(0, new QOR3DMarkerGP(&frame.origin.x, 1, FULLCIRCLE, QORCopyPoints));
  rep->Build(frame);
  return QORWithDrawInfo(rep);
}

template <class GP>
GP* System::Find(Layout layout, bool zoomable, int index) const {
  return _layout == layout && (_sizeMode == Zoomable) == zoomable ? dynamic_cast<GP*>(GetGP(index)) : nullptr;
}

QOR3DMarkerGP* System::GetOrigin() const {
  // Passing the rep's own mode makes that test always hold, as the marker is the same in both
  // kinds of size.
  return Find<QOR3DMarkerGP>(ThreeAxes, _sizeMode == Zoomable, 0);
}
QOR3DFixedPlanGP* System::GetPlane() const {
  return Find<QOR3DFixedPlanGP>(MonoPlane, false, 0);
}
QOR3DLineGP* System::GetZoomablePlane() const {
  return Find<QOR3DLineGP>(MonoPlane, true, 0);
}
QOR3DFixedArrowGP* System::InternalGetAxisSystemArrow(int index) const {
  return Find<QOR3DFixedArrowGP>(ThreeAxes, false, index);
}
QOR3DFixedPlanGP* System::InternalGetAxisSystemPlane(int index) const {
  return Find<QOR3DFixedPlanGP>(ThreeAxes, false, index);
}
QOR3DArrowGP* System::InternalGetAxisSystemZoomableArrow(int index) const {
  return Find<QOR3DArrowGP>(ThreeAxes, true, index);
}
QOR3DLineGP* System::InternalGetAxisSystemZoomablePlane(int index) const {
  return Find<QOR3DLineGP>(ThreeAxes, true, index);
}

// Sizes.

void System::StoreSize(SizeMode mode, float length) {
  // Keeps just one of the two lengths and sets the other to 0. With SizeOfSetting the length
  // passed in is ignored.
  _sizeMode = mode;
  _modelLength = mode == Zoomable ? length : 0;
  _pixelLength = mode == Zoomable ? 0 : mode == FixedSize ? ToWholeLength(length) : QORGetAxisSystemLength();
}

HRESULT System::SetSizeModeAndLength(SizeMode mode, float length) {
  const bool isValid = mode == SizeOfSetting ||
                       ((mode == FixedSize || mode == Zoomable) && length > 0 && std::isfinite(length));
  if (_layout == NoLayout || !isValid) return E_FAIL;
  const bool wasZoomable = _sizeMode == Zoomable;
  // Must be read before StoreSize, because GetLength picks its field by the size mode.
  const float oldLength = GetLength();
  StoreSize(mode, length);
  // Fixed and zooming primitives are of different classes, so crossing between them needs new
  // ones. From FixedSize to SizeOfSetting at equal length nothing has to be redone.
  if (wasZoomable != (mode == Zoomable)) return Rebuild();
  return GetLength() == oldLength ? S_OK : ResizePrimitives();
}

System* System::GetFallbackRep(unsigned char& isNew) {
  isNew = _sizeMode != SizeOfSetting;
  if (!isNew) return this;
  System* const fallback = CreateRep();
  if (!fallback) return nullptr;
  // The new rep first shares the primitives, with a reference for each one added. Rebuild then
  // puts fixed ones in place of its arrows and planes, so this rep keeps its own, and the marker
  // stays shared.
  for (int i = 0; QORGraphicPrimitive* const gp = GetGP(i); ++i) {
    if (SUCCEEDED(fallback->AddGP(gp, GetAttribut(i)))) gp->AddRef();
  }
  // Needed before Rebuild, since ReadFrame fails without a layout.
  fallback->_layout = _layout;
  if (SUCCEEDED(fallback->Rebuild())) return fallback;
  fallback->Destroy();
  return nullptr;
}

// Fails if an arrow or plane isn't in its place or is of another class, for instance after a host
// has removed one.
bool System::ReadFrame(Frame& frame) const {
  if (_layout != ThreeAxes) return _layout == MonoPlane && frame.ReadMonoPlane(GetGP(0));
  for (int i = 0; i < 3; ++i) {
    if (!frame.ReadArrow(i, GetGP(FirstArrow + i)) || !frame.ReadKind(i, GetGP(FirstPlane + i))) return false;
  }
  return true;
}

QORGraphicPrimitive* System::CreateArrow(const Frame& frame, int axis) const {
  if (_sizeMode == Zoomable) {
    auto* const arrow =
        new QOR3DArrowGP(frame.origin, frame.directions[axis], ToWholeLength(_modelLength), 0, 0);
    if (arrow) arrow->AssociateText(frame.labels[axis].ConvertToChar());
    return arrow;
  }
  auto* const arrow = new QOR3DFixedArrowGP(frame.origin, frame.directions[axis], _pixelLength, 0, 0);
  if (arrow) arrow->AssociateUCText(frame.labels[axis]);
  return arrow;
}

// Between this direction and the next one.
QORGraphicPrimitive* System::CreatePlane(const Frame& frame, int first) const {
  // The index wraps around: the planes lie between 0 and 1, 1 and 2, and 2 and 0, which is why the
  // last one is the XZ plane.
  const QORMathDirectionf &u = frame.directions[first], &v = frame.directions[(first + 1) % 3];
  const int kind = frame.kinds[first];
  if (_sizeMode != Zoomable) {
    auto* const plane =
        new QOR3DFixedPlanGP(frame.origin, u, v, static_cast<float>(GetPlaneSize(_pixelLength, kind)));
    if (plane) plane->SetVisuMode(kind);
    return plane;
  }
  // Half diagonals of a square around the origin. For u = (1, 0), v = (0, 1) and a length of 10, a
  // is about (3.54, 3.54) and b (3.54, -3.54).
  const QORMathVectorf a = QORMathDirectionf(u + v) * (_modelLength / 2),
                       b = QORMathDirectionf(u - v) * (_modelLength / 2);
  const QORMathPointf corner = frame.origin + a;
  if (kind == HalfPlane) {
    // Two strokes leading away from the corner, parallel to u and v. With the numbers above they
    // run from (7.07, 3.54) over (3.54, 3.54) to (3.54, 7.07).
    const QORMathPointf points[] = {corner + (a + b) * 0.5f, corner, corner + (a - b) * 0.5f};
    return new QOR3DLineGP(&points[0].x, 3, QORCopyPoints, QORLineOpen);
  }
  const QORMathPointf points[] = {corner, frame.origin + b, frame.origin - a, frame.origin - b};
  return new QOR3DLineGP(&points[0].x, 4, QORCopyPoints, QORLineClosed);
}

// Takes over the reference. A primitive that is there passes on its attributes and its identifier.
bool System::Put(int index, QORGraphicPrimitive* gp) {
  // Creation may have failed; what is at the index then stays.
  if (!gp) return false;
  QORGraphicPrimitive* const old = GetGP(index);
  if (old) gp->SetZRWId(old->GetZRWId());
  const bool isPut = SUCCEEDED(old ? Modify(old, gp) : AddGP(gp, QORGraphicAttributeSet()));
  // Drops the reference that is no longer needed: the replaced primitive, or the new one if it
  // found no place. After a first add old is null, and the new one is kept.
  QORGraphicPrimitive::Destroy(isPut ? old : gp);
  return isPut;
}

HRESULT System::Build(const Frame& frame) {
  bool isBuilt = _layout == ThreeAxes || Put(0, CreatePlane(frame, 0));
  if (_layout == ThreeAxes) {
    // After a failure nothing more is created or put, or later primitives would end up in the
    // wrong places.
    for (int i = 0; i < 3; ++i) isBuilt = isBuilt && Put(FirstArrow + i, CreateArrow(frame, i));
    for (int i = 0; i < 3; ++i) isBuilt = isBuilt && Put(FirstPlane + i, CreatePlane(frame, i));
  }
  SizeChanged(frame.origin, _modelLength);
  return isBuilt ? S_OK : E_FAIL;
}

HRESULT System::Rebuild() {
  Frame frame;
  // The frame is read completely before Build destroys the first old primitive. If reading fails,
  // the primitives stay as they are.
  return ReadFrame(frame) ? Build(frame) : E_FAIL;
}

HRESULT System::ResizePrimitives() {
  if (_sizeMode == Zoomable) return Rebuild();
  // Three arrows and three planes, or the one plane; the marker has no length to set. Fixed
  // primitives added by a host count too, so the number may fall below 0.
  int missing = _layout == ThreeAxes ? 6 : 1;
  for (int i = 0; QORGraphicPrimitive* const gp = GetGP(i); ++i) {  // a host may have taken out some
    auto* const arrow = dynamic_cast<QOR3DFixedArrowGP*>(gp);
    auto* const plane = dynamic_cast<QOR3DFixedPlanGP*>(gp);
    if (arrow) arrow->SetLengthInMM(_pixelLength);
    if (plane) plane->SetLengthInMM(GetPlaneSize(_pixelLength, plane->GetVisuMode()));
    if (arrow || plane) --missing;
  }
  SizeChanged(GetSphere().GetCenter(), GetSphere().GetRadius());  // with what a host has added
  return missing <= 0 ? S_OK : E_FAIL;
}

void System::SizeChanged(const QORMathPointf& centre, float radius) {
  const auto length = static_cast<float>(_pixelLength);
  // The part of the radius that keeps its size on the screen. Three axes need the margin for their
  // labels even when they zoom and length is 0. For a fixed plane of 50 this gives max(51, 27.5) =
  // 51; the second term wins only below 3.
  const float radiusMM = _layout == ThreeAxes    ? length + Margin
                         : _sizeMode == Zoomable ? 0
                                                 : std::max(length + 1, (length + Margin) / 2);
  SetBoundingElement(QOR3DBoundingSphere(centre, radius, radiusMM));
  QORTellChange(*this, QORChange::Primitives);
}

void System::FollowSetting() {
  // Registers in every size mode, as the rep may go over to SizeOfSetting later. The test below
  // then ignores the setting for other modes.
  QORFollowSetting(QORSettingUse::SymbolLength, *this,
                   [](QORRep& rep) { static_cast<System&>(rep).FollowSetting(); });
  if (_sizeMode != SizeOfSetting || _pixelLength == QORGetAxisSystemLength()) return;
  _pixelLength = QORGetAxisSystemLength();
  ResizePrimitives();
}

// Drawing.

// Also makes the attributes current.
bool System::IsShown(QORRender& render, int index) const {
  const QORGraphicAttributeSet& attributes = GetAttribut(index);
  return render.IsDrawable(attributes, index) && !(render.IsShowSpace() && attributes.GetShowMode());
}

void System::DrawPrimitives(QORRender& render, int withoutBit, bool facesAsEdges) const {
  // Switches one view bit off for the whole loop, while the two scopes inside it last for one
  // primitive and must outlive its Draw.
  const QORViewModeScope bit(render, withoutBit, false);
  for (int i = 0; QORGraphicPrimitive* const gp = GetGP(i); ++i) {
    const bool asPolygon = facesAsEdges && GetAttribut(i).GetType() >= QORTypeSkin;
    const QORBodyLook::ElementType type(render, QORVizEdges, asPolygon, QORBodyLook::AnyElement);
    const QORBodyLook::Polygons polygons(render, asPolygon);
    // Must come right before Draw, which uses the attributes that IsShown has made current.
    if (IsShown(render, i)) gp->Draw(render);
  }
}

void System::InternalDrawShading(QORRender& render, int inside) {
  if (render.ViewMode(QORViewWithoutAxes) || !render.ViewMode(QORViewAnyBits) ||
      QORSGDrawShadingOverride(this, &render, inside, nullptr))
    return;
  // OkToDraw gets the address of inside and may change it, so the box test below has to come after
  // it.
  if (!OkToDraw(render, &inside)) return;
  bool isInBox = inside || !QORHasClippingBox(render);
  // Only a symbol that may cross the clipping box is tested by its primitives; one that is shown
  // and passes is enough to draw them all.
  for (int i = 0; !isInBox && i < GetGPSize(); ++i)
    isInBox = IsShown(render, i) && GetGP(i)->DetailCulling(&render);
  if (!isInBox) return;
  // With outlines on, the first pass leaves out the faces and the second the outlines. In the
  // second, faces are drawn as edges if the view has edges but no faces.
  if (render.ViewMode(QORViewOutlines)) DrawPrimitives(render, QORViewFaces, false);
  DrawPrimitives(render, QORViewOutlines, !render.ViewMode(QORViewFaces) && render.ViewMode(QORViewEdges));
}

void System::DrawContentOnPath(QORRender& render, const QORRepPath& path) {
  if (render.ViewMode(QORViewWithoutAxes)) return;
  // As in any frame, elements also show in views of outlines.
  if (render.ViewMode(QORViewOutlines)) QOR3DCustomRep::DrawContentOnPath(render, path);
  const QORViewModeScope elements(render, QORViewOutlines, false);
  QOR3DCustomRep::DrawContentOnPath(render, path);
}

void System::Stream(QORStreamer& streamer, int writeTag) {
  QOR3DCustomRep::Stream(streamer, writeTag);
  // UnStream reads these four in the same order, so the two must change together.
  streamer.WriteInt(_pixelLength);
  streamer.WriteFloat(_modelLength);
  streamer.WriteInt(_layout);
  streamer.WriteInt(_sizeMode);
}

void System::UnStream(QORStreamer& streamer) {
  QOR3DCustomRep::UnStream(streamer);
  int layout, mode;
  streamer.ReadInt(_pixelLength);
  streamer.ReadFloat(_modelLength);
  streamer.ReadInt(layout);
  streamer.ReadInt(mode);
  // The numbers are checked before they become enum values; on failure layout and size mode keep
  // their old values.
  if (layout < NoLayout || layout > MonoPlane || mode < FixedSize || mode > SizeOfSetting)
    return streamer.SetCorrupted();
  _layout = Layout{layout}, _sizeMode = SizeMode{mode};
  // Comes last because it may resize the primitives, which needs layout and mode. If 50 was stored
  // and the setting is now 70, a rep that follows it goes to 70.
  FollowSetting();
}
