// How the picking render leaves out what filters clip away, and finds the cuts that they show.

#include <algorithm>

#include "System/QORCheck.h"
#include "filters/QORVisClippingFilter.h"
#include "filters/l_QORVisClippingSectionsFilter.h"
#include "filters/l_QORVisClippingVolumesFilter.h"
#include "picking/QORPickedCaps.h"
#include "picking/QORPickingRender.h"

namespace {

constexpr uint32_t ClipsOverlays = 16;  // a flag of planes: also what is drawn over everything

QOR3DViewport ToPlanes(const VisClipPlaneDesc& description) {
  // A count from outside may be anything, and both local arrays hold MaxPlanes entries: -1 becomes
  // 0, which gives a viewport without planes.
  const int count = std::clamp(description.count, 0, VisClipPlaneDesc::MaxPlanes);
  QORMathPointf points[VisClipPlaneDesc::MaxPlanes];
  QORMathDirectionf outwards[VisClipPlaneDesc::MaxPlanes];
  for (int i = 0; i < count; ++i) {
    points[i] = QORMathPointf(description.points[i]);
    // The viewport takes its normals the other way round: (0, 0, 1) in the description is handed
    // on as (0, 0, -1).
    outwards[i] = -QORMathDirectionf(description.normals[i]);
  }
  return {count, points, outwards};
}

}  // namespace

void QORPickingRender::CheckClippingIsOver() const {
  const auto check = [](bool holds, const char* expression) {
    if (!holds) Check_TRUE_Failed__(expression, __FILE__, __LINE__);
  };
  check(_planeSets.empty(), "_rejectedByClippingPlane.empty ()");
  check(_planeSets.empty(), "_pickPathCountBeforeClippingPlane.empty ()");
  check(_planeSets.empty(), "_colinerTriangleData.empty()");
}

// Planes.

void QORPickingRender::AddClippingPlanes(float* planes) {
  AddClippingPlanes(reinterpret_cast<VisClipPlaneDesc*>(planes), nullptr);
}

void QORPickingRender::RemoveClippingPlanes(float* planes) {
  RemoveClippingPlanes(reinterpret_cast<VisClipPlaneDesc*>(planes), nullptr);
}

// Pushes one set, then rebuilds the planes in force from the whole stack. A flattened picture
// still gets its set, with flags but without planes from the description, so that the matching
// removal has something to pop.
void QORPickingRender::AddClippingPlanes(VisClipPlaneDesc* planes, QORVisClippingFilter* filter) {
  if (!planes) return;
  if (_caps) _caps->Close();
  PlaneSet& set = _planeSets.emplace_back();
  set.filter = filter;
  std::ranges::copy(planes->flags, set.flags);
  if (!IsFlattened()) {  // the picture isn't cut there
    set.planes = ToPlanes(*planes);
    // The matrix on top is applied once, here. Sets that are applied again later, under another
    // matrix, therefore stay where they were put.
    if (const QOR4x4Matrix* const top = GetTopMatrix()) set.planes *= *top;
  }
  ApplyPlaneSets();
  if (filter && (filter->IsCappingPickingActivated() || filter->IsContourPickingActivated())) FindCaps();
}

void QORPickingRender::FindCaps() {
  if (!_caps && !LooksBeyondWindow() && !JudgesWholeElements())
    _caps = std::make_unique<QORPickedCaps>(*this);
}

// Pops the newest set whatever planes are passed, so additions and removals must nest. Null is
// skipped here as it is when adding, which keeps the pairs balanced.
void QORPickingRender::RemoveClippingPlanes(VisClipPlaneDesc* planes, QORVisClippingFilter*) {
  if (!planes || _planeSets.empty()) return;
  if (_caps) _caps->Close();
  _planeSets.pop_back();
  ApplyPlaneSets();
}

// In place of those in force.
void QORPickingRender::ApplyPlaneSets() {
  // ApplyPlanes only adds, and a flag merged by "or" can't be taken out again, so everything is
  // cleared and built up from the sets that remain.
  RemoveBasicClippingPlanes(nullptr);
  for (const PlaneSet& set : _planeSets) ApplyPlanes(set.planes, set.flags);
}

void QORPickingRender::ApplyPlanes(const QOR3DViewport& planes, const uint32_t* flags) {
  // The first plane's flags decide for the whole set.
  _filterClipping.AddPlanes(planes, flags[0] & ClipsOverlays, flags[0] & VisClipPlaneDesc::SparesUncut);
  _filterClippingFlags |= flags[0];
  // Later planes contribute their Capped bit alone: a 16 in flags[1] is ignored, while a 16 in
  // flags[0] counts.
  for (int i = 1; i < planes.GetNbPlanes(); ++i) _filterClippingFlags |= flags[i] & VisClipPlaneDesc::Capped;
  // The trap carries a clipping of its own, so it is out of date once the planes change.
  _trapIsHere = false;
  if (_caps) _caps->ForgetPlanes();
}

// These planes are taken without the top matrix and aren't put on the stack, so the next
// ApplyPlaneSets drops them.
void QORPickingRender::AddBasicClippingPlanes(float* description) {
  const VisClipPlaneDesc& planes = *reinterpret_cast<VisClipPlaneDesc*>(description);
  ApplyPlanes(ToPlanes(planes), planes.flags);
}

void QORPickingRender::RemoveBasicClippingPlanes(float*) {
  _filterClipping.ClearPlanes();
  _filterClippingFlags = 0;
  _trapIsHere = false;
  if (_caps) _caps->ForgetPlanes();
}

// A cap is told from all triangles of a solid.
bool QORPickingRender::StopsAfterFirstPick() const {
  // The Capped flag counts only while a set is on the stack; a capped support is enough by itself.
  const bool areCutsCapped =
      _isSupportCapped || (!_planeSets.empty() && _filterClippingFlags & VisClipPlaneDesc::Capped);
  return _stopAfterFirstPick && !areCutsCapped;
}

// Shortens the segment to what the planes leave of it. When nothing is left it returns false and
// both ends stay untouched.
bool QORPickingRender::ApplyClippingPlanesToVectors(QORMathPointf& a, QORMathPointf& b) const {
  const Trap& trap = GetTrap();
  const QORMathPoint start = trap.Place(QORMathPoint(a)), end = trap.Place(QORMathPoint(b));
  QORMathPoint from = start, to = end;
  if (!trap.clipping.ClipByPlanes(from, to)) return false;
  // The cut was found on the flattened segment, so its distances are carried over to the original
  // one. If 10 units flatten to 5, a step is 2 long, and a cut 1 from the start lands 2 along the
  // original.
  if (trap.flattening) {
    const double length = start.DistanceTo(end);
    // Flattened to a single point, the segment can't be divided by its length; it has passed the
    // planes and is kept whole.
    if (length == 0) return true;
    const QORMathVector step = (QORMathPoint(b) - QORMathPoint(a)) / length;
    from = QORMathPoint(a) + step * start.DistanceTo(from);
    to = QORMathPoint(a) + step * start.DistanceTo(to);
  }
  a = QORMathPointf(from);
  b = QORMathPointf(to);
  return true;
}

// Caps.

// What the current path would be for a face that is hit here.
QORPickPath QORPickingRender::MakeFacePath(const QORMathVector& normal) const {
  QORPickPath path = GetCurrentPath();
  path.SetNormal(QORMathDirectionf(QORMathDirection(normal)));
  path.SetDimension(2);
  path.SetOnSkin(_currentAttribute.GetType() == QORTypeSkin);
  // A face is in front when its normal points against the ray or is square to it: ray (0, 0, -1)
  // and normal (0, 0, 1) give -1.
  path.SetFrontSide(normal * _trap._pickRay <= 0);
  path.SetPriority(ComputePriority(0));
  return path;
}

bool QORPickingRender::FindBeside(std::span<const QORPlaneCut::Segment>, QORMathPoint&, float&) const {
  return false;
}

void QORPickingRender::LeaveFrameOfCaps() {
  _caps->LeaveFrame();
}

template <class Number>
void QORPickingRender::CutTriangle(const Number* a, const Number* b, const Number* c) {
  if (_caps && a && b && c && _caps->TakeTriangles()) _caps->Add(a, b, c);
}
// The template's body is in this source file, so the number types that other files use must be
// instantiated here.
template void QORPickingRender::CutTriangle(const float*, const float*, const float*);
template void QORPickingRender::CutTriangle(const double*, const double*, const double*);

void QORPickingRender::CutMesh(const Mesh& mesh) {
  if (_caps && _caps->TakeTriangles()) _caps->Add(mesh);
}

void QORPickingRender::FindCutElements(const QORBoxTree& boxes, std::vector<unsigned>& found) {
  if (_caps) _caps->FindCut(boxes, found);
}

// The other kinds.

template <class Letter>
void QORPickingRender::BeginCut(const Letter* letter) {
  if (!QORCheckTrue(letter != nullptr)) return;
  const QOR4x4Matrix* const top = GetTopMatrix();
  // The matrix is handed over along with the filter, as the cut is placed by the one on top at
  // this moment.
  _filterClipping.Push(*letter, top ? *top : QOR4x4Matrix());
  _trapIsHere = false;
}
template void QORPickingRender::BeginCut(const l_QORVisClippingSectionsFilter*);
template void QORPickingRender::BeginCut(const l_QORVisClippingVolumesFilter*);
template void QORPickingRender::BeginCut(const l_QORVisClippingSphereFilter*);
template void QORPickingRender::BeginCut(const l_QORVisCurveClippingFilter*);

void QORPickingRender::EndCut(const void* letter) {
  _filterClipping.Pop(letter);
  _trapIsHere = false;
}

// A change of mode is handled like a change of planes, for the trap and the caps alike. Setting
// the same mode again leaves both alone.
void QORPickingRender::SetUncutMode(bool on) {
  if (on == _isUncut) return;
  _trapIsHere = false;
  _isUncut = on;
  if (!_caps) return;
  _caps->Close();
  _caps->ForgetPlanes();
}
