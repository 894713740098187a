/*
 * Holds a camera together with the layers of reps seen through it, and measures how much space
 * those layers take. Each viewpoint makes its own bags and a scene graph attached to the main one;
 * reps reach a bag by their role, and those of the scene go below the root of the graph. Copies
 * take the camera and the stereo viewpoints but begin with new bags, which the cloning methods
 * then share with the source as far as needed. The planes mutex guards the camera where threads
 * copy it or adjust its planes. Bounds are gathered layer by layer and then adapted to the scale
 * of the world, where some reps keep their size.
 */
#include "viewpoint/QOR3DViewpoint.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <mutex>
#include <ranges>
#include <utility>
#include <vector>

#include "System/QORCheck.h"
#include "System/QORFatalError.h"
#include "System/QORHolder.h"
#include "System/QORMutex.h"
#include "System/QORNewOrThrow.h"
#include "base/QORTimeStampedEvent.h"
#include "culling/QORCullingRender.h"
#include "format/LinkArrival.h"
#include "geometry/QOR3DBoundingSphere.h"
#include "geometry/QOR3DViewport.h"
#include "render/QORWorldScale.h"
#include "reps/QOR3DFilterBagRep.h"
#include "reps/QOR3DLodBagRep.h"
#include "reps/QORPlainReps.h"
#include "reps/QORSorted3DBagRep.h"
#include "reps/QORVizBasePathElementRep.h"
#include "reps/Vis3DNodeGroupRep.h"
#include "scenegraph/QORSceneGraph.h"
#include "scenegraph/QORSceneGraphImpl.h"
#include "settings/QORVisualizationSettings.h"
#include "viewpoint/QORHiddenBounds.h"

// Held while the camera of a viewpoint is copied that several threads use, and while picks change its planes.
static constinit QORMutex planesMutex;

QORImplementClass(QOR3DViewpoint, QORViewpoint);
QORImplementEvent(QOR3DViewpoint, VIEWPOINT3D_DESTROYED);

// A setting other than 1 or 2 means the z axis.
static QORMathDirectionf GravityAxis() {
  switch (QORGetGravityAxis()) {
    case 1:
      return QORMathDirectionf(1, 0, 0);
    case 2:
      return QORMathDirectionf(0, 1, 0);
    default:
      return QORMathDirectionf(0, 0, 1);
  }
}

QOR3DViewpoint::QOR3DViewpoint() {
  _camera.gravityMode = static_cast<QORViewpointGravityMode>(QORGetGravity());
  _camera.gravityDirection = GravityAxis();
  SetViewport(new QOR3DViewport);
  CreateBags();
  Orthogonalize();
}

QOR3DViewpoint::QOR3DViewpoint(const QORMathPointf& origin, const QORMathDirectionf& sight,
                               const QORMathDirectionf& up, float nearPlane, float farPlane,
                               QORProjectionType projection, float focusDistance)
    : QOR3DViewpoint() {
  _matrix = QOR4x4Matrix();  // no former frame
  _camera.eyePosition = _camera.origin = origin;
  _camera.sight = _camera.projectionDirection = sight;
  _camera.up = up;
  _camera.modelNear = _camera.boundedNear = _camera.clippingNear = nearPlane;
  _camera.modelFar = _camera.clippingFar = farPlane;
  _camera.projectionType = projection;
  _camera.focusDistance = focusDistance;
  // The constructor called first has already orthogonalized its default directions; the ones given
  // here need it once more.
  Orthogonalize();
}

// The lock is a temporary inside the initializer of the camera, so it is held for just that copy
// and is free again before the stereo viewpoints are copied, which take it themselves. The
// children of the bags are not copied: the new bags start without them.
QOR3DViewpoint::QOR3DViewpoint(const QOR3DViewpoint& source)
    : QORViewpoint(source),
      _camera((std::lock_guard(planesMutex), source._camera)),
      _matrix(source._matrix),
      _inverseMatrix(source._inverseMatrix),
      _worldScale(source._worldScale) {
  CreateBags();
  for (int eye = 0; eye < 2; ++eye) {
    if (source._stereo[eye]) _stereo[eye] = new QOR3DViewpoint(*source._stereo[eye]);
    if (source._innerStereo[eye]) _innerStereo[eye] = new QOR3DViewpoint(*source._innerStereo[eye]);
  }
}

// Listeners are told first, while bags and scene graph still exist. The graph must let go of the
// main bag before either of them is destroyed. Setting empty pairs releases the stereo viewpoints.
QOR3DViewpoint::~QOR3DViewpoint() {
  QORTimeStampedEvent event;
  Notify(VIEWPOINT3D_DESTROYED(), &event);
  UnreferenceViewpointFromManager();
  _sceneGraph->DetachFrom(_bag);
  delete _sceneGraph;
  SetStereoViewpoint(nullptr, nullptr);
  SetInnerStereoViewpoint(nullptr, nullptr);
  for (QOR3DBagRep* const bag :
       {_bag, _furtiveBag, _onTopBag, _prehighlightBag, static_cast<QOR3DBagRep*>(_highlightBag),
        static_cast<QOR3DBagRep*>(_multiColorHighlightBag), _dialogBag})
    DestroyBag(*bag);
}

// Gives null for no viewpoint, for one that isn't 3D and for a 3D one that isn't a main viewpoint,
// so callers need only one test.
QOR3DViewpoint* QOR3DViewpoint::AsMain(QORViewpoint* viewpoint) {
  QOR3DViewpoint* const viewpoint3D =
      viewpoint && viewpoint->Is3D() ? static_cast<QOR3DViewpoint*>(viewpoint) : nullptr;
  return viewpoint3D && viewpoint3D->IsMain3DViewpoint() ? viewpoint3D : nullptr;
}

void QOR3DViewpoint::CreateBags() {
  _bag = QOROrThrow(QOR3DBagRep::CreateRep());
  _dialogBag = QOROrThrow(QOR3DBagRep::CreateRep());
  _furtiveBag = QOROrThrow(QOR3DBagRep::CreateRep());
  _onTopBag = QOROrThrow(QOR3DBagRep::CreateRep());
  _prehighlightBag = QOROrThrow(QOR3DBagRep::CreateRep());
  _highlightBag = QOROrThrow(QORSorted3DBagRep::Create());
  _multiColorHighlightBag = QOROrThrow(QORSorted3DBagRep::Create());
  _dialogBag->SetIn3DBackground(0);
  // The list pointers must lead to the new bags before anything reads them; UseListsOf can point
  // them at another viewpoint later.
  UseListsOf(*this);
  _sceneGraph = new QORSceneGraph;
  _sceneGraph->AttachTo(_bag);
  _sceneGraph->GetImpl()->SetDisplayed(1);
  _sceneGraph->GetImpl()->SetDisplayBag(_bag);
}

// Redirects only the list pointers and leaves the bags as they are; ShareBagsOf deals with the
// bags. The list for highlighting in several colours is the exception, as it stays that of this
// viewpoint.
void QOR3DViewpoint::UseListsOf(const QOR3DViewpoint& source) {
  _repList = source._bag->GetChildren();
  _dialogRepList = source._dialogBag->GetChildren();
  _furtiveRepList = source._furtiveBag->GetChildren();
  _onTopRepList = source._onTopBag->GetChildren();
  _prehighlightRepList = source._prehighlightBag->GetChildren();
  _highlightRepList = source._highlightBag->GetChildren();
  _multiColorHighlightRepList = _multiColorHighlightBag->GetChildren();
}

// Leaves out the bag for highlighting in several colours, which FullClone shares by itself.
// Without the layer on top, the target keeps its own reps there.
void QOR3DViewpoint::ShareBagsOf(const QOR3DViewpoint& source, bool withOnTop) {
  ShareBag(*_bag, *source._bag);
  ShareBag(*_dialogBag, *source._dialogBag);
  ShareBag(*_furtiveBag, *source._furtiveBag);
  if (withOnTop) ShareBag(*_onTopBag, *source._onTopBag);
  ShareBag(*_prehighlightBag, *source._prehighlightBag);
  ShareBag(*_highlightBag, *source._highlightBag);
}

// Copies.

void QOR3DViewpoint::CopyCamera(const QOR3DViewpoint& source) {
  // Treats each eye by itself. One that both sides have is assigned in place, so pointers to it
  // stay valid; one that only the source has is copied; one that only the target has is released.
  const auto copyStereo = [](const StereoPair& from, StereoPair& to) {
    for (int eye = 0; eye < 2; ++eye) {
      if (from[eye] && to[eye]) {
        *to[eye] = *from[eye];
      } else if (from[eye]) {
        to[eye] = new QOR3DViewpoint(*from[eye]);
      } else if (to[eye]) {
        to[eye]->Release();
        to[eye] = nullptr;
      }
    }
  };
  copyStereo(source._stereo, _stereo);
  copyStereo(source._innerStereo, _innerStereo);
  SetRatioWH(source.GetRatioWH());
  _camera = source._camera;
  // The lock of gravity and the roll belong to a movement of the former camera and start again
  // from zero with the new one.
  _gravityLock = 0;
  _rollAngle = 0;
  // Made anew from directions, they would be rounded otherwise.
  _matrix = source._matrix;
  _inverseMatrix = source._inverseMatrix;
}

QOR3DViewpoint& QOR3DViewpoint::operator=(const QOR3DViewpoint& source) {
  if (this == &source) return *this;
  CopyCamera(source);
  QORViewpoint::operator=(source);
  return *this;
}

void QOR3DViewpoint::CopyForSynchro(const QOR3DViewpoint& source) {
  if (this == &source) return;
  CopyCamera(source);
  QORViewpoint::CopyForSynchro(source);
}

// Reads the source before taking the lock, which covers comparing and changing the target. Planes
// that already agree are not set again. The bounded near plane is compared last, so that it ends
// up equal whatever setting the others did to it.
void QORTellPlanes(const QOR3DViewpoint& from, QOR3DViewpoint& to) {
  float near, far, toldNear, toldFar;
  from.GetModelNearAndFarPlanes(near, far);
  const std::lock_guard lock(planesMutex);
  to.GetModelNearAndFarPlanes(toldNear, toldFar);
  if (near != toldNear || far != toldFar) to.SetModelNearAndFarPlanes(near, far);
  if (from.GetBoundedNear() != to.GetBoundedNear()) to.SetBoundedNear(from.GetBoundedNear());
}

QORViewpoint* QOR3DViewpoint::Clone(QORViewpoint** block) {
  const std::lock_guard lock(planesMutex);
  return CloneBytes(block);
}

// The copy constructor doesn't name _main3D among what it takes over, so it is handed on here. The
// bags of the clone are its own and still lack the reps.
QOR3DViewpoint* QOR3DViewpoint::Clone() {
  QOR3DViewpoint* const clone = QORNewOrThrow<QOR3DViewpoint>(*this);
  clone->_main3D = _main3D;
  return clone;
}

// The holder keeps the clone until everything is shared, and the caller takes it over at the end.
// The bag for several colours is shared separately because ShareBagsOf passes over it.
QOR3DViewpoint* QOR3DViewpoint::FullClone() {
  QORHolder<QOR3DViewpoint> clone(Clone());
  clone->ShareBagsOf(*this);
  clone->ShareBag(*clone->_multiColorHighlightBag, *_multiColorHighlightBag);
  clone->SetDisplayListPool(GetDisplayListPool());
  return clone.release();
}

// Near and far planes are those of the reps.
QOR3DViewpoint* QOR3DViewpoint::CloneCameraForTop() {
  QOR3DViewpoint* const clone = static_cast<QOR3DViewpoint*>(QORViewpoint::CloneCameraForTop());
  clone->_bag->SetBoundingElement(_onTopBag->GetBoundsOf(GetDrawnContent()));
  return clone;
}

// Returns null if nothing lies on top, so callers must be ready for that. Otherwise the layer on
// top becomes the main bag of the clone, and the marks come from the two highlight layers through
// ShareMarksOnTop.
QOR3DViewpoint* QOR3DViewpoint::CloneOnTop() {
  const std::lock_guard lock(QORCullingRender::GetCullingMutex());  // the paths of marks lead into the scene
  if (_onTopBag->GetChildren()->Size() == 0) return nullptr;
  QORHolder<QOR3DViewpoint> clone(CloneCameraForTop());
  clone->ShareBag(*clone->_bag, *_onTopBag);
  ShareMarksOnTop(*clone, *clone->_highlightBag, *_highlightBag);
  ShareMarksOnTop(*clone, *clone->_prehighlightBag, *_prehighlightBag);
  clone->SetDisplayListPool(GetDisplayListPool());
  return clone.release();
}

QOR3DViewpoint* QOR3DViewpoint::CloneForSlaveViewpoint() {
  QORHolder<QOR3DViewpoint> clone(Clone());
  _CopyRep(this, clone.get());
  clone->SetSpriteUpToDateFlag(GetSpriteUpToDateFlag());
  return clone.release();
}

// Needs both steps: the shared bags and the list pointers, which would otherwise still lead to the
// former children of the target.
void QOR3DViewpoint::_CopyRep(QOR3DViewpoint* source, QOR3DViewpoint* target) {
  if (!source || !target) return;
  target->ShareBagsOf(*source);
  target->UseListsOf(*source);
}

void QOR3DViewpoint::InitializeSlaveStereoViewpoint(QOR3DViewpoint* slave) {
  if (!slave) return;
  *slave = *this;
  slave->_vizViewer = _vizViewer;
  slave->ShareBagsOf(*this, false);
  slave->UseListsOf(*this);
  // UseListsOf has just pointed this list at the master. As the bag on top was not shared, the
  // pointer must go back to the slave's own bag.
  slave->_onTopRepList = slave->_onTopBag->GetChildren();
}

int QOR3DViewpoint::SizeOf() {
  return sizeof(QOR3DViewpoint);
}

// Takes over a reference to each viewpoint that the pair doesn't hold yet, on either side.
static void SetPair(QOR3DViewpoint* (&held)[2], QOR3DViewpoint* left, QOR3DViewpoint* right) {
  QOR3DViewpoint* taken[] = {left, right};
  // The new pair is in place before anything is released. A former viewpoint found among the new
  // ones is kept, and its entry is struck out so that it counts for one reference only. Going from
  // A and B to B and C releases A, keeps B and takes over the reference to C; swapping A and B
  // releases nothing.
  for (QOR3DViewpoint* const former : {std::exchange(held[0], left), std::exchange(held[1], right)}) {
    const auto kept = std::ranges::find(taken, former);
    if (kept != std::end(taken)) {
      *kept = nullptr;
    } else if (former) {
      former->Release();
    }
  }
}

void QOR3DViewpoint::GetStereoViewpoint(QOR3DViewpoint*& left, QOR3DViewpoint*& right) {
  left = _stereo[0];
  right = _stereo[1];
}

void QOR3DViewpoint::SetStereoViewpoint(QOR3DViewpoint* left, QOR3DViewpoint* right) {
  SetPair(_stereo, left, right);
}

void QOR3DViewpoint::GetInnerStereoViewpoint(QOR3DViewpoint*& left, QOR3DViewpoint*& right) {
  left = _innerStereo[0];
  right = _innerStereo[1];
}

void QOR3DViewpoint::SetInnerStereoViewpoint(QOR3DViewpoint* left, QOR3DViewpoint* right) {
  SetPair(_innerStereo, left, right);
}

// Reps.

QOR3DBagRep* QOR3DViewpoint::GetBag() const {
  return _bag;
}
QOR3DBagRep* QOR3DViewpoint::GetBagFurtive() const {
  return _furtiveBag;
}
QOR3DBagRep* QOR3DViewpoint::GetBagOnTop() const {
  return _onTopBag;
}
QOR3DBagRep* QOR3DViewpoint::GetBagPrehighlight() const {
  return _prehighlightBag;
}
QOR3DBagRep* QOR3DViewpoint::GetBagDialog() const {
  return _dialogBag;
}
QOR3DBagRep* QOR3DViewpoint::GetBagHighlight() const {
  return _highlightBag;
}
QOR3DBagRep* QOR3DViewpoint::GetBagMultiColorHighlight() const {
  return _multiColorHighlightBag;
}
QORSceneGraph* QOR3DViewpoint::GetBagSG() const {
  return _sceneGraph;
}

list<QORRep>& QOR3DViewpoint::GetMultiColorHighlightRepList() {
  return *_multiColorHighlightRepList;
}

// Where the reps of the scene go: below the root of the scene graph, or to the dialog layer while that is
// asked for.
QORRep& QOR3DViewpoint::GetSceneBag() const {
  if (_addToDialog) return *_dialogBag;
  QORRep* const root = _sceneGraph->GetRootRep();
  return root ? *root : *_bag;
}

void QOR3DViewpoint::AddRep(QOR3DRep* rep) {
  if (!rep) return;
  // A graph that was cleared begins anew.
  if (!_addToDialog && !_sceneGraph->GetRootRep()) _sceneGraph->AttachTo(_bag);
  QORRep& bag = GetSceneBag();
  // A root without a list of children cannot take the rep, which is then not added.
  if (QORCheckTrue(bag.GetChildren(), "The root of the scene graph is no bag")) bag.AddChild(rep);
}

// Looks in the bag that is in use at this moment, so a rep that went to the dialog layer has to be
// removed while _addToDialog is set.
void QOR3DViewpoint::RemoveRep(QOR3DRep* rep) {
  if (rep) GetSceneBag().RemoveChild(rep);
}

// Goes to the root of the scene in any case, even while reps are being added to the dialog layer,
// and does nothing once the graph has no root.
void QOR3DViewpoint::RemoveReps(QOR3DRep* rep) {
  QORRep* const root = _sceneGraph->GetRootRep();
  if (rep && root) root->RemoveChild(rep);
}

void QOR3DViewpoint::AddFurtiveRep(QOR3DRep* rep) {
  if (rep) _furtiveBag->AddChild(rep);
}
void QOR3DViewpoint::RemoveFurtiveRep(QOR3DRep* rep) {
  if (rep) _furtiveBag->RemoveChild(rep);
}
void QOR3DViewpoint::RemoveFurtiveReps(QOR3DRep* rep) {
  RemoveFurtiveRep(rep);
}
void QOR3DViewpoint::AddOnTopRep(QOR3DRep* rep) {
  if (rep) _onTopBag->AddChild(rep);
}
void QOR3DViewpoint::RemoveOnTopRep(QOR3DRep* rep) {
  if (rep) _onTopBag->RemoveChild(rep);
}
void QOR3DViewpoint::RemoveOnTopReps(QOR3DRep* rep) {
  RemoveOnTopRep(rep);
}
void QOR3DViewpoint::AddPrehighlightRep(QOR3DRep* rep) {
  if (rep) _prehighlightBag->AddChild(rep);
}
void QOR3DViewpoint::RemovePrehighlightRep(QOR3DRep* rep) {
  if (rep) _prehighlightBag->RemoveChild(rep);
}
void QOR3DViewpoint::RemovePrehighlightReps(QOR3DRep* rep) {
  RemovePrehighlightRep(rep);
}

void QOR3DViewpoint::AddRepForHighlight(QOR3DRep* rep) {
  if (rep) _highlightBag->AddChild(rep);
}
void QOR3DViewpoint::RemoveRepFromHighlight(QOR3DRep* rep) {
  if (rep) _highlightBag->RemoveChildFromSortedSet(rep);
}
void QOR3DViewpoint::AddRepForMultiColorHighlight(QOR3DRep* rep) {
  if (rep) _multiColorHighlightBag->AddChild(rep);
}
void QOR3DViewpoint::RemoveRepFromMultiColorHighlight(QOR3DRep* rep) {
  if (rep) _multiColorHighlightBag->RemoveChildFromSortedSet(rep);
}

// The highlighting in several colours goes along with the plain one here and in RemoveAll, but it
// can be emptied alone.
void QOR3DViewpoint::EmptyHighlightBag() {
  _highlightBag->Reset();
  _multiColorHighlightBag->Reset();
}

void QOR3DViewpoint::EmptyMultiColorHighlightBag() {
  _multiColorHighlightBag->Reset();
}

// Belongs after a series of removals: the bounds are computed once for all of them instead of
// after each.
void QOR3DViewpoint::EndRemoveReps() {
  ComputeBoundingElement(QORVisRoleMain);
}
void QOR3DViewpoint::EndRemoveFurtiveReps() {
  ComputeBoundingElement(QORVisRoleFurtive);
}
void QOR3DViewpoint::EndRemoveRepsFromHighlight() {
  ComputeBoundingElement(QORVisRoleHighlight);
}

// Fails only for a rep that isn't 3D. A role without a case of its own adds nothing and still
// returns S_OK, so success doesn't prove that the rep is in a bag.
HRESULT QOR3DViewpoint::AddRep(QORRep& rep, QORVisRepresentationRole role) {
  if (!rep.IsA3DRep()) return E_FAIL;
  QOR3DRep* const rep3D = static_cast<QOR3DRep*>(&rep);
  switch (role) {
    case QORVisRoleMain:
      AddRep(rep3D);
      break;
    case QORVisRoleFurtive:
      AddFurtiveRep(rep3D);
      break;
    case QORVisRoleHighlight:
      AddRepForHighlight(rep3D);
      break;
    case QORVisRoleMultiColorHighlight:
      AddRepForMultiColorHighlight(rep3D);
      break;
    case QORVisRolePrehighlight:
      AddPrehighlightRep(rep3D);
      break;
    default:
      break;
  }
  return S_OK;
}

HRESULT QOR3DViewpoint::RemoveRep(QORRep& rep, QORVisRepresentationRole role, int) {
  if (!rep.IsA3DRep()) return E_FAIL;
  QOR3DRep* const rep3D = static_cast<QOR3DRep*>(&rep);
  switch (role) {
    case QORVisRoleMain:
      RemoveRep(rep3D);
      break;
    case QORVisRoleFurtive:
      RemoveFurtiveRep(rep3D);
      break;
    case QORVisRoleHighlight:
      RemoveRepFromHighlight(rep3D);
      break;
    case QORVisRoleMultiColorHighlight:
      RemoveRepFromMultiColorHighlight(rep3D);
      break;
    case QORVisRolePrehighlight:
      RemovePrehighlightRep(rep3D);
      break;
    default:
      break;
  }
  return S_OK;
}

HRESULT QOR3DViewpoint::RemoveAll(QORVisRepresentationRole role) {
  if (role == QORVisRoleHighlight || role == QORVisRoleMultiColorHighlight) {
    if (role == QORVisRoleHighlight) _highlightBag->Reset();
    _multiColorHighlightBag->Reset();
    return S_OK;
  }
  QORRep* const root = _sceneGraph->GetRootRep();
  // A role not named here means the scene, which is the root of the graph or, without one, the
  // main bag.
  QORRep* const bag = role == QORVisRoleFurtive        ? _furtiveBag
                      : role == QORVisRolePrehighlight ? _prehighlightBag
                      : root                           ? root
                                                       : _bag;
  const list<QORRep>* const children = bag == root ? root->GetChildren() : nullptr;
  if (children) {
    // Once it was emptied, a root that knows its file would read it again.
    const std::vector<QORRep*> parts(children->begin(), children->end());
    // Removing changes the list of children, so the loop runs over a copy of it, from the last
    // part to the first.
    for (QORRep* const part : parts | std::views::reverse) root->RemoveChildren(*part);
  } else {
    bag->Empty();
  }
  bag->SetInvalid();
  return S_OK;
}

// Main, furtive and prehighlight layers get new bounds, while the highlight bags have their sorted
// children brought up to date instead. The bags on top and for dialogs are not touched by any
// role.
HRESULT QOR3DViewpoint::ComputeBoundingElement(QORVisRepresentationRole role) {
  const bool all = role == QORVisRoleAll;
  if (all || role == QORVisRoleMain) _bag->ComputeBoundingElement(IsShowSpace());
  if (all || role == QORVisRoleFurtive) _furtiveBag->ComputeBoundingElement(IsShowSpace());
  if (all || role == QORVisRolePrehighlight) _prehighlightBag->ComputeBoundingElement(IsShowSpace());
  if (all || role == QORVisRoleHighlight) {
    _highlightBag->UpdateSortedChildren();
    _multiColorHighlightBag->UpdateSortedChildren();
  }
  return S_OK;
}

// The bounds of a layer, which doesn't hear of reps that a host puts into its list by himself.
static QOR3DBoundingSphere MeasureLayer(QOR3DRep& bag, QORContent content) {
  // The bag answers for the children that know it as their parent. Those without any parent are
  // added one by one, and hidden ones among them count only when the whole content is asked for.
  QOR3DBoundingSphere sphere = bag.GetBoundsOf(content);
  for (QORRep* const rep : *bag.GetChildren())
    if (rep->GetNbParents() == 0 && (!rep->IsHidden() || content == QORContent::Whole))
      sphere += static_cast<QOR3DRep*>(rep)->GetBoundsOf(content);
  return sphere;
}

QOR3DBoundingSphere QOR3DViewpoint::GetBoundingSphere() {
  return GetSphereOf(GetDrawnContent());
}

// Measures the layers without the scale of the world first; ScaleWithWorld then either scales the
// result or replaces it.
QOR3DBoundingSphere QOR3DViewpoint::GetSphereOf(QORContent content) {
  auto sphere = QORMeasureLayers<QOR3DBoundingSphere>(*this, content, MeasureLayer);
  ScaleWithWorld(sphere, content);
  return sphere;
}

// Whether the rounded centre lies far beside the middle of what is that small.
static bool IsRough(const QOR3DBoundingSphere& sphere) {
  // Floats near 1000000 are uncertain by about 0.12. That is more than a thousandth of a radius of
  // 50, which is rough, but less than that of a radius of 1000, which is not.
  constexpr float ShareOfRadius = 1e-3f;
  const QORMathPointf& centre = sphere.GetCenter();
  const float away = std::max({std::fabs(centre.x), std::fabs(centre.y), std::fabs(centre.z)});
  return sphere.HasVolume() &&
         away * std::numeric_limits<float>::epsilon() > ShareOfRadius * sphere.GetRadius();
}

// Adds what a rep shows, in a frame where it is told exactly: `way` leads there from that of its parents. In
// their own frames most parts lie near the origin.
static void AddExactly(QOR3DRep& rep, const QOR4x4Matrix& way, QORSphereAroundAll& all) {
  QOR3DBoundingSphere sphere = rep.GetBoundsOf(QORContent::Shown);
  const QORBagNesting nesting;
  // Goes deeper only through plain bags whose own sphere is rough. Derived bags, bags with a look
  // of their own and those nested too deeply are added as a whole, as is everything already exact
  // enough.
  const bool isPlainBag = QORIsExactly<QOR3DBagRep>(rep) && !rep.HasOwnLook() && !nesting.IsTooDeep();
  if (!isPlainBag || !IsRough(sphere)) return all.Add(sphere *= way);
  // The placement is joined with the way before any sphere is moved, so a large offset and the
  // shift back to the origin cancel in the matrix and not in rounded floats.
  const QOR4x4Matrix inner = rep.GetPlacement() ? *rep.GetPlacement() * way : way;
  for (QORRep* const child : *rep.GetChildren())
    if (!child->IsHidden()) AddExactly(static_cast<QOR3DRep&>(*child), inner, all);
}

// The place is told by `centre`, not by the sphere: in the refined case the sphere that is
// returned lies in a frame shifted by the rough centre, and only its radius can be used directly.
// Without show space, the hidden content is measured instead.
QOR3DBoundingSphere QOR3DViewpoint::GetShownSphere(QORMathPoint& centre) {
  const QORArrivalLock lock;
  // Marks don't hear where their parts went.
  for (QORRep* const child : *_prehighlightBag->GetChildren())
    if (auto* const mark = QORSysDynamicCast<QORVizBasePathElementRep>(child)) mark->UpdateRepPath();
  if (IsShowSpace()) {
    const QOR3DBoundingSphere sphere = GetSphereOf(QORContent::Shown);
    centre = sphere.GetCenter();
    // The second pass knows nothing of a scaled world, so there the rough sphere has to do.
    if (!IsRough(sphere) || GetDrawnWorldScale() != QORNoWorldScale) return sphere;
    QORSphereAroundAll all;
    const QOR4x4Matrix way(QORMathVector(1, 0, 0), QORMathVector(0, 1, 0), QORMathVector(0, 0, 1),
                           QORMathPoint() - centre);
    for (QOR3DBagRep* const bag : {_bag, _furtiveBag, _onTopBag, _prehighlightBag})
      AddExactly(*bag, way, all);
    const QOR3DBoundingSphere exact = all.Get();
    // Adds the small correction to the rough centre: 1000000 and 0.3 make 1000000.3, which a float
    // could not hold as well.
    centre += QORMathVector(exact.GetCenter());
    return exact;
  }
  QORHiddenBounds<QOR3DRep, QOR3DBoundingSphere> hidden([](QOR3DRep& bag, QOR3DBoundingSphere& sphere) {
    // Levels of detail are asked apart from the children, and one counts if it is hidden or holds
    // something hidden.
    if (auto* const withLevels = QORSysDynamicCast<QOR3DLodBagRep>(&bag))
      for (QOR3DRep* const level : withLevels->GetLevels().GetReps())
        if (level && (level->IsHidden() || level->HasHiddenContent()))
          sphere += level->GetBoundsOf(QORContent::Whole);
    // Must come after the levels were added: they are measured in the frame of the bag, and the
    // placement takes all of it to the frame of the parent.
    if (const QOR4x4Matrix* const placement = bag.GetPlacement()) sphere *= *placement;
  });
  QOR3DBoundingSphere sphere = hidden.Get(*_bag);
  sphere += hidden.Get(*_onTopBag);
  // With nothing hidden there would be no place to look at, so the bounds of what is drawn
  // normally serve instead.
  if (!sphere.HasVolume()) {
    const QOR3DBoundingSphere all = GetBoundingSphere();
    centre = all.GetCenter();
    return all;
  }
  // Some of it may keep its size in a scaled world.
  if (_bag->GetBoundsOf(QORContent::Whole).IsContain()) {
    QOR3DBoundingSphere infinite;
    infinite.SetInfinite();
    sphere += infinite;
  }
  // A sphere with an infinite part is not scaled here but measured anew from the layers, which is
  // why that part had to be added first.
  ScaleWithWorld(sphere, QORContent::Whole);
  centre = sphere.GetCenter();
  return sphere;
}

// Then its own bounds tell how large its content is drawn.
static bool HasFixedSize(QOR3DRep& bag) {
  const auto* const group = QORSysDynamicCast<Vis3DNodeGroupRep>(&bag);
  return group && group->HasFixedSize();
}

// Adds the bounds that a bag has in a scaled world. What keeps its size there only moves with the origin of
// its frame; bags that hold such reps have infinite bounds besides their sphere. So have those that hold
// lights: false, and nothing is added, for what takes the scale as a whole.
static bool AddScaled(QOR3DRep& bag, const QOR4x4Matrix& toRoot, const QOR4x4Matrix& scaling,
                      QORContent content, QOR3DBoundingSphere& sphere) {
  const QOR4x4Matrix frame = bag.GetPlacement() ? *bag.GetPlacement() * toRoot : toRoot;
  const QORMathPoint origin = frame * QORMathPoint();
  QOR3DBoundingSphere scaled, unscaled;  // in the frame of the bag
  QOR3DBoundingSphere mixed;             // in that of the world
  bool holdsUnscaled = false;
  // A filter decides which content counts, for its levels and children as well, so it must be
  // asked before they are measured.
  if (const auto* const filtered = QORSysDynamicCast<QOR3DFilterBagRep>(&bag))
    content = filtered->GetMeasuredContent(content);
  if (auto* const withLevels = QORSysDynamicCast<QOR3DLodBagRep>(&bag))
    for (QOR3DRep* const level : withLevels->GetLevels().GetReps())
      if (level) scaled += level->GetBoundsOf(content);
  for (QORRep* const child : *bag.GetChildren()) {
    if (!child->IsA3DRep() || (child->IsHidden() && content == QORContent::Shown)) continue;
    auto& rep = static_cast<QOR3DRep&>(*child);
    const QOR3DBoundingSphere& bounds = rep.GetBoundsOf(content);
    const QORBagNesting nesting;
    // Only a bag with an infinite part can hold something that keeps its size, so only such bags
    // are searched. A group of fixed size is taken by its own bounds, and nesting that is too deep
    // ends the search.
    const bool isBag = bounds.IsContain() && rep.GetChildren() && !HasFixedSize(rep) && !nesting.IsTooDeep();
    // Sorts each child into one of three sums. A bag that returns false has added nothing to
    // `mixed`, so its bounds can go whole to what is scaled without being counted twice.
    if (!rep.IsWorldScalable())
      unscaled += bounds, holdsUnscaled = true;
    else if (isBag && AddScaled(rep, frame, scaling, content, mixed))
      holdsUnscaled = true;
    else
      scaled += bounds;
  }
  // Without anything unscaled below, the caller can scale the bounds of this bag in one go, which
  // spares it the separate sums.
  if (!holdsUnscaled) return false;
  sphere += mixed;
  sphere += scaled *= frame * scaling;
  // What keeps its size is only shifted by as much as the origin of its frame moves. With the
  // origin at x = 10 and a scale of 2, a sphere of radius 1 there goes to x = 20 and still has a
  // radius of 1.
  sphere += unscaled *= frame * QOR4x4Matrix(QORMathVectorf(scaling * origin - origin));
  return true;
}

QOR3DBoundingSphere QORMeasureInWorld(QOR3DRep& bag, const QORMathVector& scale, QORContent content) {
  QOR3DBoundingSphere sphere = MeasureLayer(bag, content);
  if (scale == QORNoWorldScale) return sphere;
  const QOR4x4Matrix scaling = QORMakeWorldScaling(scale);
  // An infinite part may come from reps of fixed size or from lights, and AddScaled finds out
  // which. The sum starts as infinite so that this part isn't lost; if nothing keeps its size, the
  // sphere is scaled as a whole below.
  if (sphere.IsContain() && bag.GetChildren()->Size() != 0) {
    QOR3DBoundingSphere mixed;
    mixed.SetInfinite();
    if (AddScaled(bag, {}, scaling, content, mixed)) return mixed;
  }
  return sphere *= scaling;
}

void QOR3DViewpoint::ScaleWithWorld(QOR3DBoundingSphere& sphere, QORContent content) const {
  const QORMathVector& scale = GetDrawnWorldScale();
  if (scale == QORNoWorldScale) return;
  if (!sphere.IsContain()) {
    sphere *= QORMakeWorldScaling(scale);
    return;
  }
  // The sum of the layers no longer tells which part keeps its size, so it is dropped and each
  // layer is measured again by itself.
  sphere = {};
  for (QOR3DRep* const bag : {_bag, _furtiveBag, _onTopBag, _prehighlightBag})
    sphere += QORMeasureInWorld(*bag, scale, content);
}
