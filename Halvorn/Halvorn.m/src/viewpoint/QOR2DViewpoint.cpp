/*
 * Manages the layers of a flat view: five bags of reps, the filters, the clones and the boxes
 * measured over the layers. Constructors make fresh bags and point the lists of the base class at
 * their children, so a copy starts empty until a clone method shares bags with it. Reps come and
 * go by named methods or by role, and both ways end in the same bags. Batch removals leave the
 * bounds alone, and an End call or ComputeBoundingElement brings them up to date. Filters are
 * counted by hand wherever their list changes.
 */
#include "viewpoint/QOR2DViewpoint.h"

#include "System/QORHolder.h"
#include "System/QORNewOrThrow.h"
#include "base/HalvornToVisuFConnectTool.h"
#include "base/QORTimeStampedEvent.h"
#include "culling/QORDLPool.h"
#include "filters/QORVisRepTypeFilter.h"
#include "geometry/QOR2DBoundingBox.h"
#include "geometry/QOR2DViewport.h"
#include "geometry/QOR3x3Matrix.h"
#include "twod/QOR2DBagRep.h"
#include "twod/QORVizBasePathElement2DRep.h"
#include "viewpoint/QORHiddenBounds.h"

QORImplementClass(QOR2DViewpoint, QORViewpoint);
QORImplementEvent(QOR2DViewpoint, VIEWPOINT2D_DESTROYED);

QOR2DViewpoint::QOR2DViewpoint() {
  SetViewport(new QOR2DViewport);
  CreateBags();
}

QOR2DViewpoint::QOR2DViewpoint(const QORMathPoint2Df& origin, float zoom) : QORViewpoint(zoom) {
  _sheet.origin = origin;
  SetViewport(new QOR2DViewport);
  CreateBags();
}

QOR2DViewpoint::QOR2DViewpoint(const QOR2DViewpoint& source)
    : QORViewpoint(source), _sheet(source._sheet), _matrix(source._matrix) {
  CreateBags();
  // The own list is still empty here, so this only adds references.
  CopyFilters(source);
}

QOR2DViewpoint& QOR2DViewpoint::operator=(const QOR2DViewpoint& source) {
  if (this == &source) return *this;
  // The bags are not assigned: the target keeps its own layers and the reps in them.
  _sheet = source._sheet;
  CopyFilters(source);
  QORViewpoint::operator=(source);
  return *this;
}

QOR2DViewpoint::~QOR2DViewpoint() {
  QORTimeStampedEvent event;
  // Listeners are told first, while the filters and bags still exist.
  Notify(VIEWPOINT2D_DESTROYED(), &event);
  for (QORVisFilter* const filter : _filters) filter->Release();
  UnreferenceViewpointFromManager();
  for (QOR2DBagRep* const bag : _bags) DestroyBag(*bag);
}

void QOR2DViewpoint::CreateBags() {
  for (QOR2DBagRep*& bag : _bags) bag = QOROrThrow(QOR2DBagRep::CreateRep());
  // The lists of the base class are those of the bags, not copies. Whoever replaces a bag has to
  // set its list again.
  _repList = _bags[Main]->GetChildren();
  _furtiveRepList = _bags[Furtive]->GetChildren();
  _onTopRepList = _bags[OnTop]->GetChildren();
  _prehighlightRepList = _bags[Prehighlight]->GetChildren();
  _highlightRepList = _bags[Highlight]->GetChildren();
}

void QOR2DViewpoint::CopyFilters(const QOR2DViewpoint& source) {
  // The list holds bare pointers, so references are counted here. New ones are taken before old
  // ones go: a filter in both lists at a count of 2 goes to 3 and back to 2, never down in
  // between.
  for (QORVisFilter* const filter : source._filters) filter->AddRef();
  for (QORVisFilter* const filter : _filters) filter->Release();
  _filters = source._filters;
}

// Clones.

QORViewpoint* QOR2DViewpoint::Clone(QORViewpoint** block) {
  return CloneBytes(block);
}

QOR2DViewpoint* QOR2DViewpoint::Clone() {
  return QORNewOrThrow<QOR2DViewpoint>(*this);
}

QOR2DViewpoint* QOR2DViewpoint::FullClone() {
  // The holder frees the clone if a later step throws; release then hands its reference to the
  // caller.
  QORHolder<QOR2DViewpoint> clone(Clone());
  for (int i = 0; i < BagCount; ++i) clone->ShareBag(*clone->_bags[i], *_bags[i]);
  // The getter makes the pool if there is none yet, so both viewpoints end up with the same one.
  clone->SetDisplayListPool(GetDisplayListPool());
  return clone.release();
}

QOR2DViewpoint* QOR2DViewpoint::CloneOnTop() {
  // Marks alone are no reason for a clone; only the layer on top counts.
  if (_bags[OnTop]->GetChildren()->Size() == 0) return nullptr;
  QORHolder<QOR2DViewpoint> clone(static_cast<QOR2DViewpoint*>(CloneCameraForTop()));
  // What is on top here becomes the main layer there. Furtive reps are not taken along.
  clone->ShareBag(*clone->_bags[Main], *_bags[OnTop]);
  for (const int marks : {Prehighlight, Highlight})
    ShareMarksOnTop(*clone, *clone->_bags[marks], *_bags[marks]);
  clone->SetDisplayListPool(GetDisplayListPool());
  return clone.release();
}

int QOR2DViewpoint::SizeOf() {
  return sizeof(QOR2DViewpoint);
}

QORDLPool* QOR2DViewpoint::GetDisplayListPool() {
  // Only a call that finds no pool goes to the base, which fills the member returned below. The
  // type is thus set once, before anybody gets a display list from it.
  if (!_displayListPool) QORViewpoint::GetDisplayListPool()->SetType(DisplayList2D);
  return _displayListPool;
}

QORPooledDisplayList* QOR2DViewpoint::GetPooledDisplayList() {
  return GetDisplayListPool()->GetDL(1, 0);
}

void QOR2DViewpoint::AttachIndicator(QORIndicator* indicator) {
  HalvornToVisuFConnectTool::QOR2DViewpoint_AttachIndicator(this, indicator);
}

// Reps.

QOR2DBagRep* QOR2DViewpoint::GetBag() const {
  return _bags[Main];
}
QOR2DBagRep* QOR2DViewpoint::GetBagFurtive() const {
  return _bags[Furtive];
}
QOR2DBagRep* QOR2DViewpoint::GetBagOnTop() const {
  return _bags[OnTop];
}
QOR2DBagRep* QOR2DViewpoint::GetBagPrehighlight() const {
  return _bags[Prehighlight];
}

void QOR2DViewpoint::AddRep(QOR2DRep* rep) {
  _bags[Main]->AddChild(rep);
}
void QOR2DViewpoint::RemoveRep(QOR2DRep* rep) {
  // Null has to stop here, as the bag takes a reference.
  if (rep) _bags[Main]->RemoveChild(*rep);
}
void QOR2DViewpoint::AddFurtiveRep(QOR2DRep* rep) {
  _bags[Furtive]->AddChild(rep);
}
void QOR2DViewpoint::RemoveFurtiveRep(QOR2DRep* rep) {
  if (rep) _bags[Furtive]->RemoveChild(*rep);
}
void QOR2DViewpoint::AddOnTopRep(QOR2DRep* rep) {
  _bags[OnTop]->AddChild(rep);
}
void QOR2DViewpoint::RemoveOnTopRep(QOR2DRep* rep) {
  if (rep) _bags[OnTop]->RemoveChild(*rep);
}
void QOR2DViewpoint::AddPrehighlightRep(QOR2DRep* rep) {
  _bags[Prehighlight]->AddChild(rep);
}
void QOR2DViewpoint::RemovePrehighlightRep(QOR2DRep* rep) {
  // For this layer even a single removal leaves the bounds alone, as RemoveRep by role does.
  // EndRemovePRehighlightReps computes them.
  RemovePrehighlightReps(rep);
}
void QOR2DViewpoint::AddRepForHighlight(QOR2DRep* rep) {
  _bags[Highlight]->AddChild(rep);
}
void QOR2DViewpoint::RemoveRepFromHighlight(QOR2DRep* rep) {
  if (rep) _bags[Highlight]->RemoveChild(*rep);
}
void QOR2DViewpoint::EmptyHighlightBag() {
  RemoveAll(QORVisRoleHighlight);
}

void QOR2DViewpoint::RemoveReps(QOR2DRep* rep) {
  if (rep) _bags[Main]->RemoveChildren(*rep);
}
void QOR2DViewpoint::RemoveFurtiveReps(QOR2DRep* rep) {
  if (rep) _bags[Furtive]->RemoveChildren(*rep);
}
void QOR2DViewpoint::RemoveOnTopReps(QOR2DRep* rep) {
  if (rep) _bags[OnTop]->RemoveChildren(*rep);
}
void QOR2DViewpoint::RemovePrehighlightReps(QOR2DRep* rep) {
  if (rep) _bags[Prehighlight]->RemoveChildren(*rep);
}
void QOR2DViewpoint::EndRemoveReps() {
  ComputeBoundingElement(QORVisRoleMain);
}
void QOR2DViewpoint::EndRemoveFurtiveReps() {
  ComputeBoundingElement(QORVisRoleFurtive);
}
void QOR2DViewpoint::EndRemovePRehighlightReps() {
  ComputeBoundingElement(QORVisRolePrehighlight);
}
void QOR2DViewpoint::EndRemoveRepsFromHighlight() {
  // This computes the main bag, see ComputeBoundingElement.
  ComputeBoundingElement(QORVisRoleHighlight);
}

QOR2DBagRep* QOR2DViewpoint::GetBagOf(QORVisRepresentationRole role) const {
  switch (role) {
    case QORVisRoleMain:
      return _bags[Main];
    case QORVisRoleFurtive:
      return _bags[Furtive];
    case QORVisRoleHighlight:
      return _bags[Highlight];
    case QORVisRolePrehighlight:
      return _bags[Prehighlight];
    default:
      // The layer on top has no role here, so it is reached only by its named methods.
      return nullptr;
  }
}

HRESULT QOR2DViewpoint::AddRep(QORRep& rep, QORVisRepresentationRole role) {
  if (rep.IsA3DRep()) return E_FAIL;
  // A role without a bag is passed over, and the answer is still S_OK, which therefore does not
  // prove that the rep was added.
  if (QOR2DBagRep* const bag = GetBagOf(role)) bag->AddChild(rep);
  return S_OK;
}

HRESULT QOR2DViewpoint::RemoveRep(QORRep& rep, QORVisRepresentationRole role, int) {
  if (rep.IsA3DRep()) return E_FAIL;
  QOR2DBagRep* const bag = GetBagOf(role);
  if (bag && role == QORVisRolePrehighlight)
    bag->RemoveChildren(rep);
  else if (bag)
    bag->RemoveChild(rep);
  return S_OK;
}

HRESULT QOR2DViewpoint::RemoveAll(QORVisRepresentationRole role) {
  if (role == QORVisRoleMultiColorHighlight) return S_OK;  // a sheet has no such layer
  // Other roles without a bag fall back to the main layer. QORVisRoleAll is one of them, so it
  // empties that layer and not the rest.
  QOR2DBagRep* const bag = GetBagOf(role) ? GetBagOf(role) : _bags[Main];
  bag->Empty();
  if (role != QORVisRoleHighlight) bag->SetInvalid();
  return S_OK;
}

HRESULT QOR2DViewpoint::ComputeBoundingElement(QORVisRepresentationRole role) {
  const bool all = role == QORVisRoleAll;
  // The highlight bag gets no bounds of its own; its role stands for the main bag.
  if (all || role == QORVisRoleMain || role == QORVisRoleHighlight)
    _bags[Main]->ComputeBoundingElement(IsShowSpace());
  if (all || role == QORVisRoleFurtive) _bags[Furtive]->ComputeBoundingElement(IsShowSpace());
  if (all || role == QORVisRolePrehighlight) _bags[Prehighlight]->ComputeBoundingElement(IsShowSpace());
  return S_OK;
}

// Not every removal touches the bounds of a layer, so its reps are asked.
static QOR2DBoundingBox MeasureLayer(QOR2DBagRep& bag, QORContent content) {
  QOR2DBoundingBox box;
  for (QORRep* const rep : *bag.GetChildren())
    static_cast<QOR2DRep*>(rep)->HandBounds(content, [&](QOR2DBoundingBox own) {
      // The box is passed by value, so the matrix of the bag does not change what the rep holds.
      // Under a matrix that shifts x by 10, a rep from 0 to 2 counts as 10 to 12.
      if (bag.GetMatrix()) own *= *bag.GetMatrix();
      box += own;
    });
  return box;
}

QOR2DBoundingBox QOR2DViewpoint::GetBoundingBox() {
  return QORMeasureLayers<QOR2DBoundingBox>(*this, GetDrawnContent(), MeasureLayer);
}

// In the shown space the layers are measured as usual. In the other space only the hidden parts of
// the main layer and the one on top count. The marks are updated before either, since measuring
// relies on the bounds they hold.
QOR2DBoundingBox QOR2DViewpoint::GetShownBox() {
  // Marks don't hear where their parts went.
  for (QORRep* const child : *_bags[Prehighlight]->GetChildren())
    if (auto* const mark = QORSysDynamicCast<QORVizBasePathElement2DRep>(child))
      mark->UpdateBoundingElement();
  if (IsShowSpace()) return QORMeasureLayers<QOR2DBoundingBox>(*this, QORContent::Shown, MeasureLayer);
  // Gets the matrix of a bag applied to its box, as MeasureLayer does for the shown space.
  QORHiddenBounds<QOR2DRep, QOR2DBoundingBox> hidden([](QOR2DRep& bag, QOR2DBoundingBox& box) {
    if (const QOR3x3Matrix* const matrix = static_cast<QOR2DBagRep&>(bag).GetMatrix()) box *= *matrix;
  });
  QOR2DBoundingBox box = hidden.Get(*_bags[Main]);
  box += hidden.Get(*_bags[OnTop]);
  // With nothing hidden to measure, the box of what is drawn stands in, so that the caller still
  // gets a place to look at.
  return box.HasVolume() ? box : GetBoundingBox();
}

HRESULT QOR2DViewpoint::AddRepTypeFilter(QORVisRepTypeFilter* filter) {
  // A filter is listed once at most, so one reference per filter is enough to take and give back.
  if (!filter || _filters.Find(filter) >= 0) return E_FAIL;
  _filters.AppendItem(filter);
  filter->AddRef();
  return S_OK;
}

HRESULT QOR2DViewpoint::RemoveRepTypeFilter(QORVisRepTypeFilter* filter) {
  // A filter that was not listed is not released, because no reference was taken on it.
  if (!filter || _filters.RemoveItem(filter) < 0) return E_FAIL;
  filter->Release();
  return S_OK;
}
