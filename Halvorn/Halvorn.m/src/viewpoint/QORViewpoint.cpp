/*
 * Holds what cameras in space and on sheets have in common: zoom, layers of reps, display lists,
 * the place on the drawing and the link to the host's viewer. Changes go through Modify, which
 * tells the subscribers at once or, between BeginModification and EndModification, leaves a mark
 * for the outermost end. There are two ways to copy: the constructor makes a viewpoint of its own,
 * while CloneBytes fills a raw block that shares the pointers of its source. The display list pool
 * is made on demand, under a lock that CloneBytes takes as well.
 */
#include "viewpoint/QORViewpoint.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <mutex>

#include "Engine/QORIVisView.h"
#include "System/QORCallbackManager.h"
#include "System/QORFatalError.h"
#include "System/QORMutex.h"
#include "base/HalvornToVisuFConnectTool.h"
#include "base/QORTimeStampedEvent.h"
#include "base/QORVisBaseEnv.h"
#include "base/QORVizBaseAbstractManager.h"
#include "culling/QORDLPool.h"
#include "culling/QORPooledDisplayList.h"
#include "geometry/QORViewport.h"
#include "graph/QORRep.h"
#include "graph/QORRepPath.h"
#include "reps/QORVizBasePathElementRep.h"
#include "settings/QORVisualizationSettings.h"
#include "twod/QORVizBasePathElement2DRep.h"
#include "viewpoint/QOR2DViewpoint.h"
#include "viewpoint/QOR3DViewpoint.h"

QORImplementClass(QORViewpoint, QOREventSubscriber);
QORImplementEvent(QORViewpoint, VIEWPOINT_MODIFIED);
QORImplementEvent(QORViewpoint, VIEWPOINT_DESTROYED);
QORImplementEvent(QORViewpoint, VIEWPOINT_ALGO_MODIFIED);
QORImplementEvent(QORViewpoint, VIEWPORT_MV_MODIFIED);
QORImplementEvent(QORViewpoint, VIEWPOINT_ACTION_ENDED);
QORImplementEvent(QORViewpoint, VIEWPOINT_ANIMATION_STARTED);
QORImplementEvent(QORViewpoint, VIEWPOINT_ANIMATION_STOPED);

QORViewpoint::QORViewpoint() = default;

// With a zoom given, the viewpoint counts as initialised from the start; a default one waits for
// its first change.
QORViewpoint::QORViewpoint(float zoom) : _zoom(zoom), _initDone(1) {}

// Reps, display lists, indicator, priority and pending modifications are not taken over and start
// from their defaults. The viewport is cloned because each destructor releases its own.
QORViewpoint::QORViewpoint(const QORViewpoint& source)
    : QOREventSubscriber(source),
      _zoom(source._zoom),
      _ratioWH(source._ratioWH),
      _minimumZoom(source._minimumZoom),
      _maximumZoom(source._maximumZoom),
      _animated(source._animated),
      _viewport(source._viewport ? source._viewport->Clone() : nullptr),
      _vizViewer(source._vizViewer),
      _showSpace(source._showSpace),
      _aaMode(source._aaMode),
      _initDone(source._initDone),
      _printingState(source._printingState),
      _stretched(source._stretched),
      _plmViewMode(source._plmViewMode),
      _mainDialog(source._mainDialog),
      _v3d(source._v3d),
      _isForTop(source._isForTop),
      _algo{source._algo[0], source._algo[1], source._algo[2]} {
  std::copy_n(source._glViewport, 4, _glViewport);
  std::copy_n(source._accurateGLViewport, 4, _accurateGLViewport);
}

// Reps, viewport, viewer and the place on the drawing stay those of the target.
QORViewpoint& QORViewpoint::operator=(const QORViewpoint& source) {
  _animated = source._animated;
  _showSpace = source._showSpace;
  CopyForSynchro(source);
  return *this;
}

void QORViewpoint::CopyForSynchro(const QORViewpoint& source) {
  _zoom = source._zoom;
  _minimumZoom = source._minimumZoom;
  _maximumZoom = source._maximumZoom;
  _initDone = source._initDone;
  _plmViewMode = source._plmViewMode;
  // Takes back an earlier DoNotResetFilledDisplayList. Modify has to come last, so that
  // subscribers find the new values.
  _resetAllowed = 1;
  Modify();
}

// The derived part is already gone here, so subscribers to this event can rely only on what the
// base holds. They are told first, while its members are still whole.
QORViewpoint::~QORViewpoint() {
  if (QORVisBaseEnv::GetCheckLifecycle() == 1) QORAssertFatal(m_cRef == 1 || m_cRef == 0);
  QORTimeStampedEvent event;
  Notify(VIEWPOINT_DESTROYED(), &event);
  // Comes before the pool is let go, since the filled lists are released one by one here.
  ResetFilledDisplayList();
  delete _filledDisplayLists;
  // Gives back the references that ShareBag took. The mode must be the same at both times, or the
  // counts no longer match.
  if (QORVisBaseEnv::IsQORRepAddRefReleaseMode()) {
    for (QORRep* const bag : _sharedBags) bag->Release();
  }
  SetDisplayListPool(nullptr);
  if (_viewport && _viewport->IsMalloced()) _viewport->Release();
}

void QORViewpoint::Notify(const char* event, QORNotification* notification) {
  if (QORCallbackManager* const manager = GetExistingCallbackManager())
    manager->DispatchCallbacks(event, notification, this);
}

// Several supports may show a viewpoint, and clicks copy it meanwhile.
static constinit QORMutex displayListPoolMutex;

// Fills the block at `*block`, or allocates one and stores it there when it is null. Answers null
// only if memory runs out. The rep lists and the viewport are still those of this viewpoint, so
// the clone is of use only as long as they live.
QORViewpoint* QORViewpoint::CloneBytes(QORViewpoint** block) {
  // One block serves viewpoints of all kinds.
  constexpr size_t largest = std::max(sizeof(QOR3DViewpoint), sizeof(QOR2DViewpoint));
  // SizeOf is virtual: the members of the derived class are copied, too.
  const size_t size = SizeOf();
  QORViewpoint* clone = *block;
  // Tells who owns the block, not what is in it, so it is saved before the bytes are overwritten
  // and put back afterwards. A new block gets 0.
  const int malloced = clone ? clone->_malloced : 0;
  if (!clone) {
    clone = static_cast<QORViewpoint*>(std::malloc(std::max(size, largest)));
    if (!clone) return nullptr;
    *block = clone;
  }
  // Others may hold and watch this one meanwhile. Of the root only the class goes over.
  constexpr size_t root = sizeof(QORBaseUnknown);
  auto* const bytes = reinterpret_cast<char*>(clone);
  const auto* const own = reinterpret_cast<const char*>(this);
  ::new (bytes) QORBaseUnknown;
  // The first pointer of the object leads to its virtual functions; with it, calls on the clone
  // reach the source's class. The rest of the root keeps what its constructor has just set.
  std::memcpy(bytes, own, sizeof(void*));
  {
    // GetDisplayListPool may be storing a new pool in this viewpoint at the same moment.
    const std::lock_guard lock(displayListPoolMutex);
    std::memcpy(bytes + root, own + root, size - root);
  }
  clone->_malloced = malloced;
  // The bytes brought the pointer along without a reference, so keeping it would let the clone use
  // a pool that it does not hold.
  clone->_displayListPool = nullptr;
  clone->_displayListToFill = nullptr;
  clone->_filledDisplayLists = nullptr;
  // Changes of the clone are nobody's business.
  clone->m_manager.store(nullptr, std::memory_order_relaxed);
  return clone;
}

QORViewpoint* QORViewpoint::CloneCameraForTop() {
  QORViewpoint* const clone = Clone();
  clone->_isForTop = true;
  return clone;
}

bool QORViewpoint::Is3D() const {
  return false;
}

float QORViewpoint::GetZoom() const {
  return _zoom;
}

float QORViewpoint::GetMinimumZoomBound() const {
  return _minimumZoom;
}

float QORViewpoint::GetMaximumZoomBound() const {
  return _maximumZoom;
}

// The bounds may come in either order: 5 and 2 give a minimum of 2 and a maximum of 5.
void QORViewpoint::SetZoomBounds(float a, float b) {
  _minimumZoom = std::min(a, b);
  _maximumZoom = std::max(a, b);
  // Sends the present zoom through the derived class again, which can then apply the new bounds.
  SetZoom(GetZoom());
}

void QORViewpoint::BeginModification() {
  ++_modificationDepth;
}

// Only the outermost end acts, and its `notify` alone decides. After two begins, any number of
// changes and two ends, one event is sent, by the second end. With `notify` 0 the change is
// dropped for good: the mark is cleared, and no later end will report it.
void QORViewpoint::EndModification(int notify) {
  --_modificationDepth;
  if (!_modificationPending || _modificationDepth != 0) return;
  _modificationPending = 0;
  // The sprite is out of date even if nobody is told.
  _spriteUpToDate = 0;
  if (!notify) return;
  _initDone = 1;
  Notify(VIEWPOINT_MODIFIED());
}

void QORViewpoint::Modify() {
  if (_modificationDepth != 0) {
    _modificationPending = 1;
    return;
  }
  _modificationPending = 0;
  _spriteUpToDate = 0;
  _initDone = 1;
  Notify(VIEWPOINT_MODIFIED());
}

void QORViewpoint::StartAnimation(void* data) {
  HalvornToVisuFConnectTool::StartAnimation(this, data);
}

void QORViewpoint::StopAnimation(void* data) {
  HalvornToVisuFConnectTool::StopAnimation(this, data);
}

void QORViewpoint::Stretch(int, int, int, int) {}

void QORViewpoint::ComputeModelFromPixel(float x, float y, QORMathPoint& nearPoint, QORMathPoint& farPoint,
                                         float width, float height, float pixelsPerMM, float ratio) {
  // Computed in float and only then widened, so the result is no more exact than that of the other
  // form.
  QORMathPointf nearPointf, farPointf;
  ComputeModelFromPixel(x, y, nearPointf, farPointf, width, height, pixelsPerMM, ratio);
  nearPoint = nearPointf;
  farPoint = farPointf;
}

// Reps.

static list<QORRep>& ListOrEmpty(list<QORRep>* reps) {
  // One list for all viewpoints, so callers may only read it: a rep appended here would turn up in
  // every layer that was never set.
  static list<QORRep> empty;
  return reps ? *reps : empty;
}

list<QORRep>& QORViewpoint::GetRepList() {
  return ListOrEmpty(_repList);
}
list<QORRep>& QORViewpoint::GetDialogRepList() {
  return ListOrEmpty(_dialogRepList);
}
list<QORRep>& QORViewpoint::GetFurtiveRepList() {
  return ListOrEmpty(_furtiveRepList);
}
list<QORRep>& QORViewpoint::GetOnTopRepList() {
  return ListOrEmpty(_onTopRepList);
}
list<QORRep>& QORViewpoint::GetPrehighlightRepList() {
  return ListOrEmpty(_prehighlightRepList);
}
list<QORRep>& QORViewpoint::GetHighlightRepList() {
  return ListOrEmpty(_highlightRepList);
}

void QORViewpoint::ShareBag(QORRep& own, QORRep& shared) {
  _sharedBags.AppendItem(&shared);  // first: it would end with this viewpoint otherwise
  if (QORVisBaseEnv::IsQORRepAddRefReleaseMode()) shared.AddRef();
  own.AddChild(&shared);
}

// Null for those of a host, which may lie in no bag.
static QORRep* FindBag(const QORRep& rep, const list<QORRep>* children) {
  // A bag is known by its list of children, compared by address and not by content.
  for (int i = 0; i < rep.GetNbParents(); ++i)
    if (rep.GetRepParents(i)->GetChildren() == children) return rep.GetRepParents(i);
  return nullptr;
}

// Needs the layer on top to be set, and `marks` to have a list of children.
void QORViewpoint::ShareMarksOnTop(QORViewpoint& clone, QORRep& cloneBag, QORRep& marks) const {
  // What lies on top may also stand in the scene, and the path lead there.
  const auto share = [&](auto* mark) {
    if (!mark) return;
    const QORRepPath& path = mark->GetRepPath();
    // Goes on after a hit, as several reps of one path may lie on top. If the first one does, the
    // mark is shared whole; for a path A, B, C with B on top, a mark of the rest from index 1 is
    // made instead.
    for (int i = 0; i < path.Size(); ++i) {
      if (!path[i] || _onTopRepList->Find(path[i]) < 0) continue;
      if (i == 0)
        clone.ShareBag(cloneBag, *mark);
      else
        cloneBag.AddChild(mark->MarkRest(i, FindBag(*path[i], _onTopRepList)));
    }
  };
  for (QORRep* const rep : *marks.GetChildren()) {
    // A mark is of one kind or the other; the cast that fails gives null, which `share` passes
    // over.
    share(QORSysDynamicCast<QORVizBasePathElementRep>(rep));
    share(QORSysDynamicCast<QORVizBasePathElement2DRep>(rep));
  }
}

// With the reps that were added to it; the bags of others live on.
void QORViewpoint::DestroyBag(QORRep& own) {
  // The shared bags must be out before Destroy. They may hang below different bags of this
  // viewpoint, so each is looked up before it is removed.
  for (QORRep* const shared : _sharedBags) {
    if (const list<QORRep>* const children = own.GetChildren(); children && children->Find(shared) >= 0)
      own.RemoveChild(*shared);
  }
  own.Destroy();
}

int QORViewpoint::IsEmpty() {
  const auto isSetAndEmpty = [](const list<QORRep>* reps) { return reps && reps->Size() == 0; };
  // Without a model, the view is empty if dialogs, reps on top and prehighlight were never set
  // either. With one, the other layers must be set and have no reps, but for the dialogs, which
  // may be missing.
  if (!_repList) return !_dialogRepList && !_onTopRepList && !_prehighlightRepList;
  return isSetAndEmpty(_repList) && isSetAndEmpty(_furtiveRepList) && isSetAndEmpty(_onTopRepList) &&
         isSetAndEmpty(_prehighlightRepList) && (!_dialogRepList || _dialogRepList->Size() == 0);
}

// Hidden reps that show when they are highlighted count as well.
QORContent QORViewpoint::GetDrawnContent() const {
  const bool seesHidden =
      !_showSpace || QORGetHiddenObjectsHighlightActivation() || QORGetHiddenObjectsPreHighlightActivation();
  return seesHidden ? QORContent::Whole : QORContent::Shown;
}

void QORViewpoint::RefreshBoundingElement() {
  for (QORRep* const rep : GetRepList()) {
    if (!rep) return;
    rep->ComputeIfInvalid();
  }
}

// The base has lists to read but no bags to fill. This operation and the next three report failure
// unless a derived class overrides them.
HRESULT QORViewpoint::AddRep(QORRep&, QORVisRepresentationRole) {
  return E_NOTIMPL;
}

HRESULT QORViewpoint::RemoveRep(QORRep&, QORVisRepresentationRole, int) {
  return E_NOTIMPL;
}

HRESULT QORViewpoint::ComputeBoundingElement(QORVisRepresentationRole) {
  return E_FAIL;
}

HRESULT QORViewpoint::RemoveAll(QORVisRepresentationRole) {
  return E_FAIL;
}

void QORViewpoint::AddVIDRep(QORRep& rep, QORVisRepresentationRole role) {
  ++_vidRepCount;
  AddRep(rep, role);
}

void QORViewpoint::RemoveVIDRep(QORRep& rep, QORVisRepresentationRole role, int unused) {
  // Below zero, the next rep added would bring the count only to 0, and ContainsVIDReps would miss
  // it.
  if (_vidRepCount > 0) --_vidRepCount;
  RemoveRep(rep, role, unused);
}

// Display lists.

QORDLPool* QORViewpoint::GetDisplayListPool() {
  // Two threads that ask at once must get the same pool.
  const std::lock_guard lock(displayListPoolMutex);
  if (!_displayListPool) _displayListPool = new QORDLPool;
  return _displayListPool;
}

void QORViewpoint::SetDisplayListPool(QORDLPool* pool) {
  // The new pool is held before the old one is let go, so that setting the same pool again cannot
  // end it in between.
  if (pool) pool->AddRef();
  if (_displayListPool) _displayListPool->Release();
  _displayListPool = pool;
}

QORPooledDisplayList* QORViewpoint::GetPooledDisplayList() {
  return GetPooledDisplayList3D(0);
}

QORPooledDisplayList* QORViewpoint::GetPooledDisplayList3D(int key) {
  return GetDisplayListPool()->GetDL(1, key);
}

QORPooledDisplayList* QORViewpoint::GetPooledDisplayList2D(int key) {
  // The type is given only to a pool that is made here; one that was set from outside keeps its
  // own.
  if (!_displayListPool) GetDisplayListPool()->SetType(DisplayList2D);
  return _displayListPool->GetDL(1, key);
}

list<QORPooledDisplayList>& QORViewpoint::GetFilledDisplayList() {
  if (!_filledDisplayLists) _filledDisplayLists = new list<QORPooledDisplayList>;
  return *_filledDisplayLists;
}

void QORViewpoint::AddFilledDisplayList(QORPooledDisplayList* displayList) {
  list<QORPooledDisplayList>& filled = GetFilledDisplayList();
  // Each list is kept once, because ResetFilledDisplayList releases every entry.
  if (displayList && filled.Find(displayList) < 0) filled.AppendItem(displayList);
}

void QORViewpoint::ResetFilledDisplayList() {
  if (!_filledDisplayLists) return;
  // After DoNotResetFilledDisplayList the lists are only forgotten: they keep their content and
  // are not released here.
  if (_resetAllowed) {
    for (QORPooledDisplayList* const displayList : *_filledDisplayLists) {
      displayList->Reset();
      displayList->ReleaseDL();
    }
  }
  ResetFilledDisplayListList();
}

void QORViewpoint::ResetFilledDisplayListList() {
  if (_filledDisplayLists) _filledDisplayLists->Empty();
}

// Place on the drawing.

void QORViewpoint::GetGLViewport(int& x, int& y, int& width, int& height) const {
  x = _glViewport[0];
  y = _glViewport[1];
  width = _glViewport[2];
  height = _glViewport[3];
}

// Overwrites the accurate rectangle as well, so SetAccurateGLViewport has to be called after this
// one. That call sends no event.
void QORViewpoint::SetGLViewport(int x, int y, int width, int height) {
  const int viewport[4] = {x, y, width, height};
  std::copy_n(viewport, 4, _glViewport);
  std::copy_n(viewport, 4, _accurateGLViewport);
  Notify(VIEWPORT_MV_MODIFIED());
}

void QORViewpoint::GetAccurateGLViewport(float& x, float& y, float& width, float& height) const {
  x = _accurateGLViewport[0];
  y = _accurateGLViewport[1];
  width = _accurateGLViewport[2];
  height = _accurateGLViewport[3];
}

void QORViewpoint::SetAccurateGLViewport(float x, float y, float width, float height) {
  const float viewport[4] = {x, y, width, height};
  std::copy_n(viewport, 4, _accurateGLViewport);
}

void QORViewpoint::SetPriority(QORViewpointPriority priority) {
  _priority = ConvertPriority(priority);
}

// The host.

HRESULT QORViewpoint::Invalidate(void* token, QORVisRepresentationRole role) {
  // Without a viewer of the host there is nobody to pass the request to.
  if (!_vizViewer) return E_FAIL;
  HalvornToVisuFConnectTool::Invalidate(this, token, role);
  return S_OK;
}

QORViewer* QORViewpoint::GetViewer() const {
  QORViewer* viewer = nullptr;
  if (_vizViewer) HalvornToVisuFConnectTool::GetQORViewer(_vizViewer, viewer);
  return viewer;
}

// The rectangle belonged to the old viewer. Zeros stand for the whole drawing, so a view in a part
// of it needs SetGLViewport again afterwards; no event tells of the reset.
void QORViewpoint::SetViewer(QORVizViewer* viewer) {
  _vizViewer = viewer;
  std::fill_n(_glViewport, 4, 0);
  std::fill_n(_accurateGLViewport, 4, 0.f);
}

void QORViewpoint::UnreferenceViewpointFromManager() {
  if (QORVizBaseAbstractManager* const manager = sGetVizBaseManager()) manager->UnreferenceViewpoint(this);
}

// An indicator of one's own and the default one exclude each other, so each of these three
// functions sets both members. The indicator is not owned: the destructor leaves it alone.
void QORViewpoint::AttachIndicator(QORIndicator* indicator) {
  _indicator = indicator;
  _defaultIndicator = 0;
}

void QORViewpoint::AttachDefaultIndicator() {
  _indicator = nullptr;
  _defaultIndicator = 1;
}

void QORViewpoint::ResetIndicator() {
  _indicator = nullptr;
  _defaultIndicator = 0;
}

// The second name counts only together with the first, while the third stands for itself. The
// event is sent even if nothing has changed.
void QORViewpoint::SetAlgo(const char* first, const char* second, const char* third) {
  _algo[0] = QORUnicodeString(first);
  _algo[1] = QORUnicodeString(first ? second : nullptr);
  _algo[2] = QORUnicodeString(third);
  Notify(VIEWPOINT_ALGO_MODIFIED());
}

const char* QORViewpoint::GetAlgo(int index) const {
  // Any index but 0, 1 and 2 gives null.
  return index >= 0 && index < 3 ? _algo[index].ConvertToChar() : nullptr;
}
