/*
 * Collects the reps that a traversal meets into a list of instances, with their position, look and
 * layout view, instead of drawing them. The overridden draws of primitives ask TakesInstance,
 * which passes the current rep to AddInstance; what is furtive, highlighted or an overlay goes on
 * to the base render. DrawRepresentation clears the mark by which a rep with many primitives is
 * taken once. Cuts become volumes on the same list, opened before the instances that they cut and
 * closed after them, so calls that begin and end cuts must nest.
 */
#include "silhouettes/QORHLRCullingRender.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdlib>
#include <utility>

#include "Math/QORMathPlane.h"
#include "System/QORClassNames.h"
#include "System/QORHolder.h"
#include "filters/QORVisHLRClippingVolume.h"
#include "filters/l_QORVisClippingSectionsFilter.h"
#include "filters/l_QORVisClippingSphereFilter.h"
#include "filters/l_QORVisClippingVolumesFilter.h"
#include "filters/l_QORVisCurveClippingFilter.h"
#include "geometry/QORPredicates.h"
#include "graph/QORSupportTypes.h"
#include "reps/QOR3DSemanticBagRep.h"
#include "reps/QORPlainReps.h"
#include "silhouettes/QORSpareStorage.h"
#include "support/QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"

QORImplementClass(QORHLRCullingRender, QORCullingRender);

namespace {

// Beside that of hidden lines, the support's switches for smooth edges, wires, axes and points hold.
constexpr int SupportBits = 0xE8000;

// Semantic bags of this type stand for one object.
constexpr int ClippedObject = 2;

constexpr const char* LayoutView = "QOR2DLayoutViewBackground";

// An identifier whose number is 0 counts as no name.
bool IsNamed(QORRep& rep) {
  const QORModelIdentificator* const id = rep.GetIdentificator();
  return id && id->GetIntId();
}

bool IsSamePlace(const QOR4x4Matrix& a, const QOR4x4Matrix& b) {
  return std::equal(a.GetElements(), a.GetElements() + 16, b.GetElements(),
                    [](double x, double y) { return IsZerof(static_cast<float>(x - y)); });
}

}  // namespace

// Instances by the cell that they lie in.
class QORHLRCullingRender::Places {
 public:
  ~Places() {
    QORSpareStorage<Instance>::Give(std::move(_instances));
    QORSpareStorage<unsigned>::Give(std::move(_last));
  }

  // Instances come in order.
  void Add(uint64_t cell, unsigned instance) {
    // Instances under a clipping volume are not entered here, so the gap is filled to keep index
    // and instance number equal. After three entered and two clipped ones the next is 5, and
    // entries 3 and 4 are fillers.
    _instances.resize(instance, {0, None});
    _instances.push_back({cell, None});
    if (_instances.size() <= _last.size() / 2) return Link(instance);
    // The table keeps at least two slots for each instance and a size that is a power of two, as
    // GetSlot masks with it. From 1024 slots the 513th instance makes it 2048. All are then linked
    // anew, since their slots depend on the size.
    _last.assign(std::max<size_t>(2 * _last.size(), 1024), None);
    for (unsigned i = 0; i <= instance; ++i) Link(i);
  }
  bool Holds(uint64_t cell, auto&& isSame) const {
    // Goes from the newest instance in the slot to the oldest. Different cells can share a slot,
    // so the cell is compared before the dearer test.
    for (unsigned i = _last.empty() ? None : _last[GetSlot(cell)]; i != None; i = _instances[i].before) {
      if (_instances[i].cell == cell && isSame(i)) return true;
    }
    return false;
  }
  size_t GetSize() const { return _instances.size(); }
  void Clear() {
    QORSpareStorage<Instance>::Empty(_instances);
    QORSpareStorage<unsigned>::Empty(_last);
  }

 private:
  static constexpr unsigned None = ~0u;
  struct Instance {
    uint64_t cell;
    unsigned before;  // in the same slot
  };

  size_t GetSlot(uint64_t cell) const { return cell & (_last.size() - 1); }
  void Link(unsigned instance) {
    _instances[instance].before = std::exchange(_last[GetSlot(_instances[instance].cell)], instance);
  }

  std::vector<Instance> _instances = QORSpareStorage<Instance>::Take();
  std::vector<unsigned> _last = QORSpareStorage<unsigned>::Take();
};

QORHLRCullingRender::QORHLRCullingRender(const QORSupport& support)
    : QORCutReceiver(support), _places(new Places), _hasLayoutViews(QORIsClassKnown(LayoutView)) {
  SetEnableVDrawInfo(false);
  _viewMode = QORViewHiddenLines | (support.GetViewMode() & SupportBits);
}

QORHLRCullingRender::~QORHLRCullingRender() = default;

void QORHLRCullingRender::ReleasePendingElements() {
  // Places refer to instances by their number in the list, so both are cleared together.
  _instances.Clear();
  _places->Clear();
}

// The planes of the support come first, and cut all that the viewpoint shows.
void QORHLRCullingRender::BeginDraw(QORViewpoint& viewpoint, unsigned pass) {
  _visitedSphere = QOR3DBoundingSphere();
  _visitedSphere.SetEmpty();
  // MakeVolume measures planes against this sphere, so it must be complete before the base class
  // begins and planes arrive.
  for (QORRep* const rep : viewpoint.GetRepList()) {
    if (rep->IsA3DRep()) _visitedSphere += static_cast<QOR3DRep*>(rep)->GetBoundsFor(*this);
  }
  QORCullingRender::BeginDraw(viewpoint, pass);
}

// Looks.

void QORHLRCullingRender::SetCurrentAttribute(const QORGraphicAttributeSet& attributes) {
  _instanceAttributes = attributes;
  QORCullingRender::SetCurrentAttribute(attributes);
}

void QORHLRCullingRender::PushToleranceScale(float scale) {
  QORCullingRender::PushToleranceScale(scale);
  // The test also turns away a scale that is not a number. Of the others the largest stays: 0.5, 2
  // and 1 leave 2.
  if (!(scale > 0)) return;
  _sceneToleranceScale = _hasToleranceScale ? std::max(_sceneToleranceScale, scale) : scale;
  _hasToleranceScale = true;
}

// Reps.

void QORHLRCullingRender::Views::Enter() {
  // A view inside another one counts as part of the outer, which alone takes a number. Outside of
  // views the current number is 0.
  if (depth++ != 0) return;
  isEmpty = true;
  current = ++last;
}

// A view without content leaves its number to the next one.
void QORHLRCullingRender::Views::Leave() {
  if (depth == 0 || --depth != 0) return;
  if (isEmpty) --last;
  current = 0;
}

// An identifier may be any number. It is taken for an object only where the application has the class.
bool QORHLRCullingRender::IsLayoutView(QORRep& rep) const {
  return _hasLayoutViews && IsNamed(rep) && rep.GetIdentificator()->GetId()->IsAKindOf(LayoutView);
}

int QORHLRCullingRender::DrawRepresentation(QORRep& rep, int mode, void*& data) {
  // From here on the next instance counts for this rep; without this the first rep would be the
  // only one taken.
  _isTaken = false;
  if (IsLayoutView(rep)) _views.Enter();
  if (rep.GetChildren() && rep.IsA3DRep()) {
    _visitedSphere = static_cast<QOR3DRep&>(rep).GetBoundsFor(*this);
    // The sphere goes where the top matrix puts the rep, as MakeVolume moves the planes by the
    // same matrix before it compares them.
    if (const QOR4x4Matrix* const top = GetTopMatrix()) _visitedSphere *= *top;
    if (rep.GetMetaObject()->IsAKindOf(QOR3DSemanticBagRep::MetaObject()) && IsNamed(rep) &&
        static_cast<QOR3DSemanticBagRep&>(rep).GetType() == ClippedObject) {
      _clippedBag = &rep;
      _clippedId = rep.GetIdentificator();
    }
  }
  return QORCullingRender::DrawRepresentation(rep, mode, data);
}

int QORHLRCullingRender::EndDrawRepresentation(QORRep& rep, void*& data) {
  // Bag and view are left after the base class has ended the rep, so an instance added meanwhile
  // still belongs to them.
  const int result = QORCullingRender::EndDrawRepresentation(rep, data);
  if (&rep == _clippedBag) {
    _clippedBag = nullptr;
    _clippedId = nullptr;
    _clippedIsTaken = false;
  }
  if (_views.depth != 0 && IsLayoutView(rep)) _views.Leave();
  return result;
}

const QOR4x4Matrix& QORHLRCullingRender::GetPosition() const {
  static const QOR4x4Matrix identity;
  const QOR4x4Matrix* const top = GetTopMatrix();
  return top ? *top : identity;
}

void QORHLRCullingRender::AddInstance(QORRep* rep) {
  // The order matters: a null rep leaves the mark alone, while a rep that is turned away further
  // on is still marked, so its other primitives don't ask again. Once a clipped bag has given its
  // instance, the rest of the bag is passed over.
  if (!rep || std::exchange(_isTaken, true) || _clippedIsTaken) return;
  const QOR4x4Matrix& position = GetPosition();
  // Under a clipping volume the same rep at the same place may be cut differently, so repeats are
  // dropped just where nothing clips.
  if (!_instances.IsClipping() && IsKnown(rep, position)) return;

  const QORImposedLook& look = GetImposedLook();
  unsigned imposed = look.kinds & (QORInheritThickness | QORInheritLineType);
  if (look.kinds & QORImposedLook::Colors) imposed |= QORInheritColor;

  const QORModelIdentificator* id = nullptr;
  // The first part without a name stands for the whole clipped bag and takes its identifier, which
  // is then used up. Parts with names that come before it are added under their own.
  if (_clippedId && !IsNamed(*rep)) {
    id = std::exchange(_clippedId, nullptr);
    _clippedIsTaken = true;
  }
  _instances.AddInstance(rep, position, look.Apply(_instanceAttributes), imposed, id, _views.current);
  _views.isEmpty = false;
}

bool QORHLRCullingRender::TakesPlainParts() const {
  constexpr int Modes = QORViewHiddenLines | QORViewRayTracing | QORViewWithoutAxes | QORViewWithoutPoints |
                        QORViewOutlines | QORViewFaces;
  // A derived class may treat parts in its own way, so the class must be exactly this one. Of the
  // modes listed, hidden lines must be on and the others off.
  return QORIsExactly<QORHLRCullingRender>(*this) && (_viewMode & Modes) == QORViewHiddenLines &&
         !_hasLayoutViews && !_clippedBag && !_furtive;
}

void QORHLRCullingRender::AddPlainPart(QORRep& part) {
  // Does what a visit would do for the part: clears the mark and sets a default look, so that
  // nothing is left over from the rep before.
  _isTaken = false;
  SetCurrentAttribute(QORGraphicAttributeSet());
  AddInstance(&part);
}

// Highlights choose the list that they are drawn in.
bool QORHLRCullingRender::TakesInstance() {
  if (_furtive || _elementTypeMode != 0 || !_currentRep || GetCurrentAttribute().GetType() == QORTypeOverlay)
    return false;
  AddInstance(_currentRep);
  // True even when AddInstance dropped a repeat: the primitive is dealt with, and the base class
  // must not draw it.
  return true;
}

void QORHLRCullingRender::Draw3DFace(QOR3DFaceGP& gp) {
  if (!TakesInstance()) QORCullingRender::Draw3DFace(gp);
}
void QORHLRCullingRender::Draw3DBufferedFace(QOR3DFaceGP& gp, int index) {
  if (!TakesInstance()) QORCullingRender::Draw3DBufferedFace(gp, index);
}
void QORHLRCullingRender::Draw3DPlanarFace(QOR3DPlanarFaceGP& gp) {
  if (!TakesInstance()) QORCullingRender::Draw3DPlanarFace(gp);
}
void QORHLRCullingRender::Draw3DCylinder(QOR3DCylinderGP& gp, int facing) {
  if (!TakesInstance()) QORCullingRender::Draw3DCylinder(gp, facing);
}
void QORHLRCullingRender::Draw3DCurvedPipe(QOR3DCurvedPipeGP& gp) {
  if (!TakesInstance()) QORCullingRender::Draw3DCurvedPipe(gp);
}
void QORHLRCullingRender::DrawQORViz3DFace(QORViz3DFace* face) {
  if (!TakesInstance()) QORCullingRender::DrawQORViz3DFace(face);
}
void QORHLRCullingRender::Draw3DEdge(QOR3DEdgeGP& gp) {
  if (!TakesInstance()) QORCullingRender::Draw3DEdge(gp);
}
void QORHLRCullingRender::Draw3DBufferedEdge(QOR3DEdgeGP& gp) {
  if (!TakesInstance()) QORCullingRender::Draw3DBufferedEdge(gp);
}
void QORHLRCullingRender::DrawQORViz3DEdge(QORViz3DEdge* edge) {
  if (!TakesInstance()) QORCullingRender::DrawQORViz3DEdge(edge);
}
void QORHLRCullingRender::Draw3DLine(QOR3DLineGP& gp) {
  if (!TakesInstance()) QORCullingRender::Draw3DLine(gp);
}
void QORHLRCullingRender::Draw3DIndexedLine(QOR3DIndexedLineGP& gp) {
  if (!TakesInstance()) QORCullingRender::Draw3DIndexedLine(gp);
}
void QORHLRCullingRender::Draw3DBufferedIndexedLine(QOR3DIndexedLineGPVBO& gp) {
  if (!TakesInstance()) QORCullingRender::Draw3DBufferedIndexedLine(gp);
}
void QORHLRCullingRender::DrawQORViz3DLine(QORViz3DLine* line) {
  if (!TakesInstance()) QORCullingRender::DrawQORViz3DLine(line);
}
void QORHLRCullingRender::DrawPrimitiveSet(QORVizPrimitiveSet* set) {
  if (!TakesInstance()) QORCullingRender::DrawPrimitiveSet(set);
}

// Matrices that differ by no more than the tolerance have nearly the same sum, and others hardly ever: the
// weights have no common measure. The sum chooses a cell, or two where it lies near the border between them.
bool QORHLRCullingRender::IsKnown(const QORRep* rep, const QOR4x4Matrix& position) {
  // This is the number that the next instance will get. After an answer of false the caller must
  // add the instance at once, or the places no longer match the list.
  const auto count = static_cast<unsigned>(_instances.NbInstances());
  if (_places->GetSize() > count) _places->Clear();  // somebody removed instances from the list
  constexpr double CellSize = 1e-3, GoldenRatio = 0.6180339887498949;
  // Weights are below 2, so 16 elements that are each off by the tolerance move the sum by less
  // than this.
  const double margin = 16 * 2 * QORGetDefaultTolerance().GetEpsilon();
  double sum = 0;
  for (int i = 0; i < 16; ++i) {
    const double turns = i * GoldenRatio;
    // The weights begin 1, 1.618, 1.236, 1.854. With equal ones, matrices that have the same
    // elements in another order would share a sum.
    sum += (1 + turns - static_cast<int>(turns)) * position.GetElements()[i];
  }
  const auto getCell = [&](double at) {
    const double cell = std::floor(at / CellSize) + 0.0;  // no -0
    constexpr uint64_t Spread = 0x9E3779B97F4A7C15;
    // The rep goes into the hash, so different reps at one place seldom meet. The upper half is
    // folded down because GetSlot uses the low bits.
    const uint64_t hash =
        (std::bit_cast<uint64_t>(cell) ^ reinterpret_cast<uintptr_t>(rep) * Spread) * Spread;
    return hash ^ hash >> 32;
  };
  const auto holds = [&](uint64_t cell) {
    return _places->Holds(cell, [&](unsigned instance) {
      return _instances.GetInstanceRep(instance) == rep &&
             IsSamePlace(_instances.GetInstancePosition(instance), position);
    });
  };
  // A sum of 2 lies on the border between cells 1999 and 2000, so both are searched.
  const uint64_t lower = getCell(sum - margin), upper = getCell(sum + margin);
  if (holds(lower) || (upper != lower && holds(upper))) return true;
  // One entry is enough, in the cell of the sum itself, as a search looks to both sides.
  _places->Add(getCell(sum), count);
  return false;
}

// Cuts.

// Null when the planes cut nothing of the bag at hand.
QORVisHLRClippingVolume* QORHLRCullingRender::MakeVolume(const VisClipPlaneDesc& planes) const {
  const QOR4x4Matrix position = GetPosition();
  const bool isBounded = !_visitedSphere.IsInfinite() && !_visitedSphere.IsContain();
  list<QORMathPlane> cutting;
  std::vector<int> identifiers;
  for (int i = 0; i < std::min(planes.count, VisClipPlaneDesc::MaxPlanes); ++i) {
    const QORMathPlane own(QORMathPoint(planes.points[i]), QORMathVector(planes.normals[i]));
    const QORMathVector side = position * QORMathVector(own.GetNormal());
    // A matrix that stretches unevenly does not keep normals upright, so the normal is made from
    // two directions in the plane. With x doubled, the plane across (1, 1, 0) needs (1, 2, 0),
    // while the moved normal is (2, 1, 0). That one just tells the side, which a mirroring matrix
    // or the order of the directions may turn round.
    QORMathVector normal = (position * QORMathVector(own.GetFirstDirection())) ^
                           (position * QORMathVector(own.GetSecondDirection()));
    if (normal * side < 0) normal = -normal;
    // A matrix that flattens the plane to a line leaves no normal to cut with.
    if (!(normal.SquareNorm() > 0)) continue;
    const QORMathPlane plane(position * own.GetOrigin(), normal);
    const double height =
        (QORMathPoint(_visitedSphere.GetCenter()) - plane.GetOrigin()) * QORMathVector(plane.GetNormal());
    // The whole sphere lies on the side that is kept. With radius 2 a height of 3 drops the plane,
    // while -3 keeps it, since it cuts everything away.
    if (isBounded && height >= _visitedSphere.GetRadius()) continue;
    cutting.AppendItem(new QORMathPlane(plane));
    // Stays in step with the planes that were kept, not with those given.
    identifiers.push_back(planes.options[i]);
  }
  if (cutting.Size() == 0) return nullptr;
  return new QORVisHLRClippingVolumeByPlanes(cutting, _visitedSphere, identifiers.data());
}

// A volume has one profile: several polygons become one by a way from each to the first one and back.
QORVisHLRClippingVolume* QORHLRCullingRender::MakeVolume(const float* polygons) const {
  const QORViewpoint* const viewpoint = GetOuterViewpoint();
  if (!polygons || !viewpoint || !viewpoint->Is3D()) return nullptr;
  // The array holds the number of polygons, the number of points of each, and then the points as
  // pairs. With two polygons the points begin at index 3. The sign of the first number is ignored.
  const int count = std::abs(static_cast<int>(polygons[0]));
  std::vector<float> profile;
  const float* points = polygons + 1 + count;
  for (int i = 1; i <= count; ++i) {
    const int length = 2 * std::max(0, static_cast<int>(polygons[i]));
    profile.insert(profile.end(), points, points + length);
    // Triangles A B C and D E F become A B C A D E F D A: each is closed, and the way back to A
    // runs along the way out. A single polygon stays as it is, and empty ones add nothing.
    if (count > 1 && length != 0) profile.insert(profile.end(), points, points + 2);
    if (i > 1 && length != 0) profile.insert(profile.end(), {profile[0], profile[1]});
    points += length;
  }
  return new QORVisHLRClippingVolumeBy2DProfile(static_cast<unsigned>(profile.size() / 2), profile.data(),
                                                GetPosition(), _visitedSphere,
                                                static_cast<const QOR3DViewpoint&>(*viewpoint));
}

void QORHLRCullingRender::Cuts::Push(QORHLRDisplayList& list, QORVisHLRClippingVolume* volume) {
  const QORHolder<QORVisHLRClippingVolume> made(volume);
  list.PushClippingVolume(volume);
  // An entry is made for null as well, so that the matching Pop knows whether the list has a
  // volume to give up.
  _haveVolumes.push_back(volume != nullptr);
}

void QORHLRCullingRender::Cuts::Pop(QORHLRDisplayList& list) {
  // An end without a beginning is ignored.
  if (_haveVolumes.empty()) return;
  if (_haveVolumes.back()) list.PopClippingVolume();
  _haveVolumes.pop_back();
}

void QORHLRCullingRender::AddClippingPlanes(float* planes) {
  // The pointer must be the address of a VisClipPlaneDesc, though its type says float. Null still
  // makes an entry, for the call that removes the planes.
  _planes.Push(_instances, planes ? MakeVolume(*reinterpret_cast<const VisClipPlaneDesc*>(planes)) : nullptr);
  QORCullingRender::AddClippingPlanes(planes);
}

void QORHLRCullingRender::RemoveClippingPlanes(float* planes) {
  _planes.Pop(_instances);
  QORCullingRender::RemoveClippingPlanes(planes);
}

void QORHLRCullingRender::DrawScissor(float* polygons, const QORGraphicAttributeSet& attributes) {
  // Scissors have their own stack, so ending one can't take the entry of a set of planes.
  _scissors.Push(_instances, MakeVolume(polygons));
  QORCullingRender::DrawScissor(polygons, attributes);
}

void QORHLRCullingRender::EndDrawScissor() {
  _scissors.Pop(_instances);
  QORCullingRender::EndDrawScissor();
}

template <class Letter>
void QORHLRCullingRender::BeginCut(Letter* letter) {
  _otherCuts.Push(
      _instances,
      letter ? new QORVisHLRClippingVolumeByLetter(*letter, GetPosition(), _visitedSphere) : nullptr);
}
// The template is defined here and not in the header, so each kind of filter that begins a cut
// elsewhere needs a line of its own.
template void QORHLRCullingRender::BeginCut(l_QORVisClippingSectionsFilter*);
template void QORHLRCullingRender::BeginCut(l_QORVisClippingVolumesFilter*);
template void QORHLRCullingRender::BeginCut(l_QORVisClippingSphereFilter*);
template void QORHLRCullingRender::BeginCut(l_QORVisCurveClippingFilter*);
