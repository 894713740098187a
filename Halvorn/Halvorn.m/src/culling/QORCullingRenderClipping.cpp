// Clipping filters become records around the primitives that they cut; the driver does the cutting.

#include <algorithm>
#include <atomic>
#include <cmath>
#include <ranges>
#include <utility>

#include "bounds/QORExtent.h"
#include "clouds/QOR3DBlockCloudRep.h"
#include "culling/QORCullingRender.h"
#include "culling/QORDisplayList.h"
#include "filters/QORCuts.h"
#include "filters/QORVisClippingVolume.h"
#include "filters/QORVisFilter.h"
#include "filters/l_QORVisClippingSectionsFilter.h"
#include "filters/l_QORVisClippingSphereFilter.h"
#include "filters/l_QORVisClippingVolumesFilter.h"
#include "filters/l_QORVisCurveClippingFilter.h"
#include "reps/QOR3DRep.h"
#include "support/QORSupport.h"

using Code = QORDLOpcode;

namespace {

// While the draw type asks for it, furtive elements are clipped whatever the flags say.
constexpr int ClipsFurtiveElements = 1;
constexpr int FurtiveClipped = 3, FurtiveUnclipped = 0;

// Outside the furtive pass, RecordClipping writes a section record into these lists one by one;
// the other kinds go through the overload that takes no list.
constexpr int SectionLists[] = {QORVizVolumes,
                                QORVizSkins,
                                QORVizAlphaTestedElements,
                                QORVizSparseElements,
                                QORVizTransparentElements,
                                QORVizOutlines,
                                QORVizEdges,
                                QORVizHighlightedEdges,
                                QORVizHiddenEdges,
                                QORVizSmoothEdges,
                                QORVizHighlightedElements,
                                QORVizDefaultElements};

// The count is clamped to the arrays, so a negative or oversized one reads no flags outside them;
// with no planes the answer is false.
bool HasCaps(const VisClipPlaneDesc& planes) {
  return std::any_of(planes.flags, planes.flags + std::clamp(planes.count, 0, planes.MaxPlanes),
                     [](uint32_t flags) { return flags & VisClipPlaneDesc::Capped; });
}

// A frame may draw what several renders have recorded.
int32_t MakePlaneId() {
  static constinit std::atomic<uint32_t> last{0};
  // The mask keeps numbers from turning negative, since ApplyPlanes takes anything below 0 for "no
  // number yet". After 0x7fffffff the counter holds 0x80000000, which is masked to 0, and
  // numbering starts over.
  return static_cast<int32_t>(++last & INT32_MAX);
}

}  // namespace

// Those of the support.
void QORCullingRender::AddOwnClippingPlanes() {
  // Without points, normals or a display list nothing is added, and _addedOwnPlanes stays as it
  // was.
  if (!_displayList || !_clippingPoints || !_clippingNormals) return;
  VisClipPlaneDesc planes{};
  planes.count = _clippingPlaneCount;
  for (int i = 0; i < planes.count; ++i) {
    std::copy_n(_clippingPoints + 3 * i, 3, planes.points[i]);
    std::copy_n(_clippingNormals + 3 * i, 3, planes.normals[i]);
    // All planes get the same flags, so the first one, whose flags decide for the whole set in
    // Cuts, speaks for the rest too.
    planes.flags[i] = _clippingFlag;
  }
  AddClippingPlanes(reinterpret_cast<float*>(&planes));
  _addedOwnPlanes = true;
}

// The pointer must lead to a whole VisClipPlaneDesc, whatever its type says: it is cast back and
// copied.
void QORCullingRender::AddClippingPlanes(float* planes) {
  if (!_displayList || !planes) return;
  // The set enters the history even if uncut mode holds it back. RemoveClippingPlanes needs an
  // entry for each addition, and SetUncutMode replays the history when the mode changes.
  VisClipPlaneDesc& added = _planeHistory.emplace_back(*reinterpret_cast<VisClipPlaneDesc*>(planes));
  // Numbers that come with the caller's description are discarded. ApplyPlanes writes the new ones
  // into this entry, where they outlast a replay.
  std::ranges::fill(added.runIds, -1);
  if (Cuts(added)) ApplyPlanes(added);
  std::vector<KeptSpace::Plane> kept;
  for (int i = 0; i < std::clamp(added.count, 0, added.MaxPlanes); ++i)
    kept.push_back({QORMathPoint(QORMathPointf(added.points[i])), -QORMathVector(added.normals[i])});
  // The null letter marks the space of a plane set; RemoveClippingPlanes looks for it under the
  // same letter. Normals point to the side that is kept, hence the minus sign above.
  KeepSpace(nullptr, added.flags[0] & VisClipPlaneDesc::SparesUncut, std::move(kept));
}

// A set is held back only while uncut mode is on and its first plane carries SparesUncut. The
// answer depends on the current mode, so a set has to be ended before the mode changes.
bool QORCullingRender::Cuts(const VisClipPlaneDesc& planes) const {
  return !_isUncut || !(planes.flags[0] & VisClipPlaneDesc::SparesUncut);
}

// A plane keeps the number that it gets the first time.
void QORCullingRender::ApplyPlanes(VisClipPlaneDesc& planes) {
  VisClipPlaneDesc merged{};
  std::ranges::fill(merged.runIds, -1);
  // Two sets share one record if they fit into one description. Otherwise merged starts empty, and
  // the new record opens inside the outer one, which stays in force.
  const bool isMerged =
      !_planeStack.empty() && _planeStack.back().planes.count + planes.count <= planes.MaxPlanes;
  if (isMerged) {
    merged = _planeStack.back().planes;
    // The outer record ends here because the merged one repeats its planes. EndTopPlanes opens it
    // again later.
    RecordPlanes(merged, QORDLOpcode::EndClippingPlanes);
  }
  const int outerCount = merged.count;
  QORVisFilter::MergeClippingPlanes(&merged, &planes);
  _planesCutSurfacicReps = false;
  // Only the planes that were just added need numbers. With 2 outer planes and 3 new ones, i runs
  // from 2 to 4 and reads runIds 0 to 2 of the history entry; the outer two keep what was copied
  // with them.
  for (int i = outerCount; i < merged.count; ++i) {
    int32_t& id = planes.runIds[i - outerCount];
    if (id < 0) id = MakePlaneId();
    merged.runIds[i] = id;
    _planesCutSurfacicReps |= merged.flags[i] & VisClipPlaneDesc::Capped;
  }
  // isMerged remembers that the record below was ended, which the planes alone wouldn't tell.
  _planeStack.push_back({merged, isMerged});
  // Clippings are counted per stack entry and not per open record: the entry below stays counted
  // although a merge has ended its record.
  CountClipping(1, HasCaps(merged));
  RecordPlanes(merged, QORDLOpcode::ClippingPlanes);
}

// Always the set that came last.
void QORCullingRender::RemoveClippingPlanes(float*) {
  if (!_displayList || _planeHistory.empty()) return;
  // Cuts gives the same answer as at the time of adding, since SetUncutMode rebuilds the stack
  // whenever the answer changes for a set. So the top of the stack belongs to the last of the
  // history, if that cuts.
  if (Cuts(_planeHistory.back())) EndTopPlanes();
  _planeHistory.pop_back();
  ForgetSpace(nullptr);
}

void QORCullingRender::EndTopPlanes() {
  // A copy, because the entry is popped before isMerged is read.
  const PlanesInForce ended = _planeStack.back();
  RecordPlanes(ended.planes, QORDLOpcode::EndClippingPlanes);
  CountClipping(-1, HasCaps(ended.planes));
  _planeStack.pop_back();
  // A merged entry has one below it, so back() is valid here. That set returns with the numbers it
  // had.
  if (ended.isMerged) RecordPlanes(_planeStack.back().planes, QORDLOpcode::ClippingPlanes);
  if (_planeStack.empty()) _planesCutSurfacicReps = false;
}

void QORCullingRender::RecordPlanes(const VisClipPlaneDesc& planes, int opcode) {
  // The record gets a duplicate from the display list, as the description passed in may be a local
  // or a stack entry that soon goes.
  RecordClipping(_displayList->Duplicate(planes), opcode);
}

// The other kinds.

void QORCullingRender::AddClippingSections(l_QORVisClippingSectionsFilter* filter) {
  if (!filter) return;
  int count = 0;
  filter->GetClippingGeomCount(count);
  // Sections have no flag for this: a filter with at least one clipping geometry counts as one
  // that spares the uncut. They add no kept space, so FindCutSide doesn't know of them.
  AddFilter(filter, Code::ClippingSections, Code::EndClippingSections, count >= 1);
}

void QORCullingRender::AddClippingVolumes(l_QORVisClippingVolumesFilter* filter) {
  if (!filter) return;
  const bool sparesUncut = filter->GetClippingDescFlags() & QORCuts::SparesUncut;
  AddFilter(filter, Code::ClippingVolumes, Code::EndClippingVolumes, sparesUncut);
  // If the inside is removed, what remains has no bounds that a box could describe, so there is a
  // record but no kept space.
  if (filter->GetClippingDirectionMode() != l_QORVisClippingVolumesFilter::KeepsInside) return;
  QORExtent box;
  // One box holds the vertices of all volumes. What lies between two of them is therefore not
  // culled here, but left to the driver.
  for (unsigned i = 0; const QORVisClippingVolume* const volume = filter->GetVolume(i); ++i)
    for (const QORMathPoint& point : std::span(volume->GetVertices(), volume->GetVerticesCount()))
      box.Add(point);
  KeepSpace(filter, sparesUncut, box);
}

void QORCullingRender::AddClippingSpheres(l_QORVisClippingSphereFilter* filter) {
  if (!filter) return;
  const bool sparesUncut = filter->GetClippingDescFlags() & QORCuts::SparesUncut;
  AddFilter(filter, Code::ClippingSpheres, Code::EndClippingSpheres, sparesUncut);
  QORExtent box;
  QORMathPoint center;
  float radius;
  // The index runs until the filter has no further sphere. The box around them all is larger than
  // the spheres, which errs towards recording too much.
  for (unsigned i = 0; filter->GetClippingSphereInfo(i, center, radius); ++i)
    box.Add(QORExtent::Around(center, {radius, radius, radius}));
  KeepSpace(filter, sparesUncut, box);
}

void QORCullingRender::AddCurveClipping(l_QORVisCurveClippingFilter* filter) {
  if (filter)
    AddFilter(filter, Code::CurveClipping, Code::EndCurveClipping,
              filter->GetClippingDescFlags() & QORCuts::SparesUncut);
}

void QORCullingRender::AddFilter(void* letter, int opcode, int endOpcode, bool sparesUncut) {
  if (!_displayList) return;
  const QOR4x4Matrix* const top = GetTopMatrix();
  // The matrix is copied because the top one will have changed by the time SetUncutMode begins the
  // filter again. The entry is made even if the filter doesn't cut at present.
  _clippingFilters.push_back({letter, opcode, endOpcode, sparesUncut, top ? *top : QOR4x4Matrix()});
  if (Cuts(_clippingFilters.back())) BeginFilter(_clippingFilters.back());
}

// A bag may end its filters in any order.
void QORCullingRender::RemoveFilter(const void* letter) {
  // The search runs from the back, so of a filter that was added twice the inner one ends first.
  const auto last =
      std::ranges::find(_clippingFilters | std::views::reverse, letter, &ClippingFilter::letter);
  if (!_displayList || last == _clippingFilters.rend()) return;
  if (Cuts(*last)) EndFilter(*last);
  // The base of a reverse iterator lies one element behind the one it shows; std::next makes up
  // for that.
  _clippingFilters.erase(std::next(last).base());
  ForgetSpace(letter);
}

void QORCullingRender::BeginFilter(const ClippingFilter& filter) {
  const bool isSections = filter.opcode == Code::ClippingSections;
  // This must come before the push below: the end record names _sections.back(), which still has
  // to be the filter that the beginning named.
  if (isSections) EndElementSections();
  CountClipping(1, isSections);
  RecordClipping(filter.letter, filter.opcode);
  if (!isSections) return;
  _sections.push_back(filter.letter);
  BeginElementSections();
}

// A filter stands where its record does, so that goes back to the frame of its bag.
void QORCullingRender::BeginFilterAgain(const ClippingFilter& filter) {
  QOR4x4Matrix fromRoot;
  if (const QOR4x4Matrix* const top = GetTopMatrix()) top->GetInvertedMatrix(fromRoot);
  // The pushed matrix is relative to the current one, whose inverse cancels it. If the current
  // frame is moved by 5 and the filter was added at 2, the push moves by -3 and the record stands
  // at 2 again.
  _displayList->PushMatrix(filter.placement * fromRoot);
  BeginFilter(filter);
  _displayList->PopMatrix();
}

void QORCullingRender::EndFilter(const ClippingFilter& filter) {
  const bool isSections = filter.opcode == Code::ClippingSections;
  if (isSections) {
    // As in BeginFilter, the open element sections end while _sections.back() is still the filter
    // they began with.
    EndElementSections();
    _sections.erase(std::next(std::ranges::find(_sections | std::views::reverse, filter.letter)).base());
  }
  RecordClipping(filter.letter, filter.endOpcode);
  CountClipping(-1, isSections);
}

// Each transparent primitive carries its sections, for drivers that sort them.
void QORCullingRender::BeginElementSections() {
  // Elements carry sections only when shown with materials or when the transparency mode isn't 0,
  // and neither in the furtive pass nor in monochrome.
  if (_sections.empty() || _furtive || _viewMode & QORViewMonochromeFaces || !_support ||
      !(_viewMode & QORViewMaterials || _support->GetTransparencyMode() != 0))
    return;
  _displayList->AddSpecialGeometry(QORVizTransparentElements, _sections.back(), Code::ElementSections);
  _elementSectionsOpen = true;
}

void QORCullingRender::EndElementSections() {
  // The flag is cleared as it is read, so a second call records nothing and callers needn't know
  // whether sections are open.
  if (std::exchange(_elementSectionsOpen, false))
    _displayList->AddSpecialGeometry(QORVizTransparentElements, _sections.back(), Code::EndElementSections);
}

// All kinds.

void QORCullingRender::SetUncutMode(int on) {
  if (_isUncut == (on != 0)) return;
  const bool changesPlanes =
      _displayList && std::ranges::any_of(_planeHistory, [](const VisClipPlaneDesc& planes) {
        return planes.flags[0] & VisClipPlaneDesc::SparesUncut;
      });
  // Cuts end in the order of their nesting: those within one that changes end too, and begin again.
  const std::span filters(_displayList ? std::ranges::find_if(_clippingFilters, &ClippingFilter::sparesUncut)
                                       : _clippingFilters.end(),
                          _clippingFilters.end());
  while (changesPlanes && !_planeStack.empty()) EndTopPlanes();
  // Cuts still answers for the old mode here, so just what was begun is ended. Take A, B and C,
  // nested in this order, where only B spares the uncut: when uncut mode comes on, C and B end, C
  // begins again, and A stays open throughout.
  for (const ClippingFilter& filter : filters | std::views::reverse) {
    if (Cuts(filter)) EndFilter(filter);
  }
  // Between the two halves: from here on Cuts answers for the new mode, which decides what begins
  // again.
  _isUncut = on != 0;
  // Sets are applied again in the order they came, so they merge as they would have in this mode
  // from the start.
  for (VisClipPlaneDesc& planes : _planeHistory) {
    if (changesPlanes && Cuts(planes)) ApplyPlanes(planes);
  }
  for (const ClippingFilter& filter : filters) {
    if (Cuts(filter)) BeginFilterAgain(filter);
  }
  ForgetCutSide();
}

// Whoever looks at one storey of a tower waits for no other: what the cuts leave nothing of isn't recorded.

// The planes are those of the current frame.
void QORCullingRender::KeepSpace(const void* letter, bool sparesUncut, std::vector<KeptSpace::Plane> planes) {
  // Planes are moved to the outer frame once, so that spheres from deeper matrices can be compared
  // with them later.
  if (!_displayList) return;
  if (const QOR4x4Matrix* const top = GetTopMatrix()) {
    const double* const m = top->GetElements();
    const QORMathVector u(m), v(m + 4), w(m + 8);
    // A matrix that mirrors turns the cross products round, and this sign turns them back. With u
    // = (-1, 0, 0) and the other axes unchanged, (1, 0, 0) becomes (-1, 0, 0), as it should.
    const double side = u * (v ^ w) < 0 ? -1 : 1;
    for (auto& [point, outwards] : planes) {
      point = *top * point;
      // Normals go by the cross products of the axes and stay perpendicular under uneven scaling.
      // With x doubled, (1, 1, 0) becomes (1, 2, 0), while the direction (1, -1, 0) in the plane
      // becomes (2, -1, 0): their product is still 0.
      outwards = ((v ^ w) * outwards.x + (w ^ u) * outwards.y + (u ^ v) * outwards.z) * side;
    }
  }
  // FindCutSide compares distances with radii, so it needs unit length. A zero normal turns into
  // NaN here and is erased by the next line.
  for (KeptSpace::Plane& plane : planes) plane.outwards = plane.outwards * (1 / plane.outwards.Norm());
  std::erase_if(planes, [](const KeptSpace::Plane& plane) { return !std::isfinite(plane.outwards.Norm()); });
  // The space is kept even if no plane is left in it, so that ForgetSpace finds it and not an
  // outer one with the same letter.
  _keptSpaces.push_back({letter, sparesUncut, std::move(planes)});
  ForgetCutSide();
}

void QORCullingRender::KeepSpace(const void* letter, bool sparesUncut, const QORExtent& box) {
  // A box that isn't finite adds no space; ForgetSpace copes with a letter that it doesn't find.
  if (!box.IsFinite()) return;
  KeepSpace(letter, sparesUncut,
            {{box.min, {-1, 0, 0}},
             {box.min, {0, -1, 0}},
             {box.min, {0, 0, -1}},
             {box.max, {1, 0, 0}},
             {box.max, {0, 1, 0}},
             {box.max, {0, 0, 1}}});
}

void QORCullingRender::ForgetSpace(const void* letter) {
  const auto last = std::ranges::find(_keptSpaces | std::views::reverse, letter, &KeptSpace::letter);
  if (last != _keptSpaces.rend()) _keptSpaces.erase(std::next(last).base());
  ForgetCutSide();
}

void QORCullingRender::ForgetCutSide() {
  // Between stands for "not known yet" and makes DrawPlain ask FindCutSide; Inside spares it the
  // question when there is no kept space.
  _cutSide = _keptSpaces.empty() ? QORBallSide::Inside : QORBallSide::Between;
}

QORBallSide QORCullingRender::FindCutSide(const QOR3DBoundingSphere& sphere) const {
  double radius;
  const QORMathPoint center = MapToOuterFrame(sphere, radius);
  // The tolerance grows with the coordinates, as their rounding errors do: a radius of 1 around
  // (1000, 0, 0) gets about 0.001.
  const double rounding = 1e-6 * (radius + std::abs(center.x) + std::abs(center.y) + std::abs(center.z));
  QORBallSide side = QORBallSide::Inside;
  for (const KeptSpace& space : _keptSpaces) {
    if (_isUncut && space.sparesUncut) continue;
    for (const auto& [point, outwards] : space.planes) {
      const double distance = (center - point) * outwards;
      // One plane is enough, since whatever is shown must lie within all spaces. For a plane at x
      // = 10 facing +x and a radius of 2, a center at x = 13 is Outside, one at 9 Between and one
      // at 7 Inside.
      if (distance > radius + rounding) return QORBallSide::Outside;
      // Written as a negation so that a NaN distance ends as Between, which culls nothing.
      if (!(distance < -radius - rounding)) side = QORBallSide::Between;
    }
  }
  return side;
}

// Of one that holds nothing but primitives.
QORBallSide QORCullingRender::FindCutSide(QORRep& rep) const {
  if (_keptSpaces.empty()) return QORBallSide::Inside;
  if (!rep.IsA3DRep() || rep.GetChildren()) return QORBallSide::Between;
  const QOR3DBoundingSphere& sphere = static_cast<QOR3DRep&>(rep).GetBoundsFor(*this);
  const bool isKnown = !sphere.IsEmpty() && !sphere.IsInfinite() && !sphere.IsContain();
  // Whatever can't be judged by a plain radius counts as Between and is recorded.
  return isKnown && sphere.GetRadiusMM() == 0 ? FindCutSide(sphere) : QORBallSide::Between;
}

void QORCullingRender::RecordClipping(void* value, int opcode) {
  const bool isSections = opcode == Code::ClippingSections || opcode == Code::EndClippingSections;
  if (_furtive) {
    // In the furtive pass sections go to the elements alone, the other kinds to the edges as well.
    if (!isSections) _displayList->AddSpecialGeometry(QORVizFurtiveEdges, value, opcode);
    _displayList->AddSpecialGeometry(QORVizFurtiveElements, value, opcode);
  } else if (isSections) {
    for (const int type : SectionLists) _displayList->AddSpecialGeometry(type, value, opcode);
  } else {
    _displayList->AddSpecialGeometry(value, opcode);
  }
}

// Before the record of a beginning, and behind that of an end.
void QORCullingRender::CountClipping(int step, bool caps) {
  const bool wasClipped = _activeClippings > 0;
  _activeClippings += step;
  if (caps) _cappingClippings += step;
  // The state changes only when the first clipping begins or the last one ends. Of two nested
  // ones, the outer writes FurtiveClipped as the count goes from 0 to 1 and FurtiveUnclipped as it
  // returns to 0; the inner writes nothing.
  if (!_furtive || _drawType != ClipsFurtiveElements || wasClipped == (_activeClippings > 0)) return;
  for (const int type : {QORVizFurtiveEdges, QORVizFurtiveElements})
    _displayList->AddState(type, QORDLValue::From(wasClipped ? FurtiveUnclipped : FurtiveClipped),
                           Code::Furtive);
}

// The driver must know which faces make one solid, in whichever lists they are.
void QORCullingRender::RecordSolid() {
  const int type = _currentElementType;
  const unsigned list = 1u << type;
  const bool isInSolid = type == QORVizVolumes || _currentAttribute.GetType() == QORTypeVolume ||
                         (_skinsBoundSolid && _currentAttribute.GetType() == QORTypeSkin);
  if (isInSolid) {
    // The first face of the solid lends it its attributes and materials; a later face that differs
    // from them in any marks it as mixed.
    if (!_solid)
      _solid = _displayList->Duplicate(QORDLSolid{_currentAttribute, _currentMaterial, _currentVisMaterial});
    _solid->isMixed |= !(_solid->attributes == _currentAttribute) || _solid->material != _currentMaterial ||
                       _solid->visMaterial != _currentVisMaterial;
  }
  // A list that already has the right state gets no further record. Its first face always does, as
  // its bit in _listsWithRep is still missing.
  if (_listsWithRep & list && isInSolid == ((_listsInSolid & list) != 0)) return;
  _listsWithRep |= list;
  _listsInSolid = isInSolid ? _listsInSolid | list : _listsInSolid & ~list;
  if (!isInSolid) return _displayList->AddState(type, nullptr, Code::EndSurfacicRep);
  // Scattered means that another list already holds faces of this solid, for instance volumes when
  // the first skin comes.
  _solid->isScattered |= (_listsInSolid & ~list) != 0;
  _displayList->BeginSolid(type, _solid);
}

void QORCullingRender::RecordCapped(const void* gp, int opcode) {
  const int type = _currentElementType;
  // This relies on the order of the opcodes: whatever stands from Face3D up to, but not including,
  // Mirror3D is a face.
  const bool isFace = (opcode >= Code::Face3D && opcode < Code::Mirror3D) || opcode == Code::NewPrimitive;
  if (type <= QORVizSparseElements) RecordSolid();
  _displayList->AddGeometry(type, const_cast<void*>(gp), opcode);
  if (!isFace || type != QORVizTransparentElements) return;
  // The sections close behind each transparent face and open anew for the next, so that a driver
  // can move one face together with its sections.
  EndElementSections();
  BeginElementSections();
}

void QORCullingRender::DrawBlockCloud(QOR3DBlockCloudRep& cloud) {
  if (_planeHistory.empty()) return cloud.SetClippingPlanes(nullptr, nullptr, 0);
  // The cloud takes one set of planes: that of the outermost record or, if uncut mode holds all
  // sets back, the first of the history.
  const VisClipPlaneDesc& first = _planeStack.empty() ? _planeHistory.front() : _planeStack.front().planes;
  cloud.SetClippingPlanes(first.points[0], first.normals[0], first.count);
}
