/*
 * Gives 3D reps their bounding sphere, their applied materials and a few small settings, and tells
 * others when these change. The last item of the material list is the one in force; the list is
 * null rather than empty. Attached decals tie materials to bounds: they widen the sphere, while
 * the bounds the host gave are put aside in the list until they can come back. Setting new bounds
 * invalidates the holders, material changes pass through TellMaterialChange, and layer, view mode
 * and pick mode report through NotifyAttribChange.
 */
#include "reps/QOR3DRep.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <memory>
#include <utility>

#include "System/QORCheck.h"
#include "System/QORGetEnv.h"
#include "adapters/VisSG3DNodeAdapter.h"
#include "base/QORSizeInBytes.h"
#include "geometry/CreateBoundingSphere.h"
#include "geometry/QOR4x4Matrix.h"
#include "geometry/QORPlace.h"
#include "graph/QORGraphRevision.h"
#include "graph/QORRepChange.h"
#include "materials/QORDecalProjector.h"
#include "materials/QORHeldApplication.h"
#include "materials/QORMappingOperator.h"
#include "materials/QORMaterialApplicationOperations.h"
#include "primitives/QORGraphicPrimitive.h"
#include "render/QORRender.h"
#include "reps/QORRepGeometry.h"

QORImplementClass(QOR3DRep, QORRep);

namespace {

// A smaller number lies above, so this one sinks below ordinary layers.
constexpr uint32_t NoMaterialLayer = 0xFFFFFFFE;

// The list owns the result, and RemoveApplications deletes it. The callback leads to
// TellMaterialChange, so setters that work on a held application send nothing themselves. The rep
// is a bare pointer here, so the application must not outlive it.
QORMaterialApplication* Hold(const QORMaterialApplication& application, QOR3DRep& rep) {
  return new QORHeldApplication(
      application, [](void* holder, bool) { static_cast<QOR3DRep*>(holder)->TellMaterialChange(); }, &rep);
}

// The projector of a decal that is laid from this rep, or null.
const QORDecalProjector* AttachedDecal(const QORMaterialApplication& application) {
  return QORMaterialApplicationOperations::IsDecalAttached(&application)
             ? QORMaterialApplicationOperations::GetDecalProjector(&application)
             : nullptr;
}

// What a rep holds. Bounds that its host gave, and that nobody measures anew, come back once a decal that
// widened them has moved or gone.
struct Applications final : list<QORMaterialApplication> {
  static Applications& Of(list<QORMaterialApplication>& materials) {
    return static_cast<Applications&>(materials);
  }
  void WidenBounds(QOR3DBoundingSphere& sphere);
  void TakeDecalsOut(QOR3DBoundingSphere& sphere);

  struct Bounds {
    // The widened sphere is kept for comparison: while the rep's sphere still equals it, the host
    // has given nothing new and its own bounds may come back.
    QOR3DBoundingSphere own, widened;
  };
  std::unique_ptr<Bounds> bounds;  // while there are decals
};

// Whether the first one lies above the second.
bool IsAbove(const QORMaterialApplication& a, const QORMaterialApplication& b) {
  // Layer 1 lies above layer 2; within a layer the higher inheritance wins. Equal ones each count
  // as above the other, so the order of the arguments decides ties.
  return a.GetLayer() < b.GetLayer() ||
         (a.GetLayer() == b.GetLayer() && a.GetMaterialInheritance() >= b.GetMaterialInheritance());
}

// A rep stores an index into this table, so only these combinations can be kept. SetViewMode turns
// any other into 0x0: 0x8 added to 0x3 gives 0xB, which is not listed.
constexpr int ViewModes[] = {0x0, 0x1, 0x2, 0x3, 0x81, 0x27, 0x6, 0x7, 0x67, 0x100, 0x9};

// Shading, hidden lines and their like exclude one another: some bits bring others along, some push them out.
int AddViewMode(int current, int mode) {
  // Bits that come along join the old ones first, so that the masks below see them too: 0x20 added
  // to 0x0 gives 0x27.
  if (mode & 0x80) current |= 0x1;
  if (mode & 0x40) current |= 0x3;
  if (mode & 0x20) current |= 0x7;
  int result = current | mode;
  if ((mode & 0x27) && (result & 0x40)) result |= 0x3;
  if (mode & 0x40) {
    result &= mode & 0x80 ? ~0xE0 : ~0x80;
  } else if (mode & 0x80) {
    result &= ~0x60;
  }
  // Asked for together, 0x20 wins over 0x80: 0xA0 added to 0x0 is 0xA7 at first, 0x87 after the
  // step above and 0x27 here.
  if (mode & 0x20) result = (result & (mode & 0x80 ? ~0xE0 : ~0x80)) | 0x20;
  return result;
}

// Also removes what builds on a bit: 0x27 without 0x4 loses 0x20 too and becomes 0x3, and without
// 0x1 it becomes 0x6.
int RemoveViewMode(int current, int mode) {
  int removed = mode & 0x1 ? mode | 0x80 : mode;
  if (mode & 0x3) {
    removed |= 0x60;
  } else if (mode & 0x4) {
    removed |= 0x20;
  }
  return current & ~removed;
}

}  // namespace

QOR3DRep::QOR3DRep() = default;
QOR3DRep::QOR3DRep(QORModelIdentificator& identificator, void* unused) : QORRep(identificator, unused) {}

QOR3DRep::QOR3DRep(const QOR3DRep& source) : QORRep(source) {
  QOR3DRep::operator=(source);
}

QOR3DRep& QOR3DRep::operator=(const QOR3DRep& source) {
  // Otherwise the materials would be deleted before they are copied.
  if (this == &source) return *this;
  QORRep::operator=(source);
  _zrwId = source._zrwId;
  QORGraphRevision::Structure.Change();
  // Before the sphere is copied, because taking out decals may write this rep's former bounds into
  // it.
  RemoveApplications([](const QORMaterialApplication&) { return true; });
  _sphere = source._sphere;
  if (source.HasHiddenContent())
    KeepBounds(new QOR3DBoundingSphere(source.GetKeptSphere(QORContent::Shown)),
               new QOR3DBoundingSphere(source.GetKeptSphere(QORContent::Whole)));
  InvalidateHolders();
  _layer = source._layer;
  _viewModeIndex = source._viewModeIndex;
  _modes = source._modes & (Lasting | RenewsBelow | ValidTC);
  _viewModeFlag = source._viewModeFlag;
  _namingContext = source._namingContext;
  // Each is held anew, so that its callback reaches this rep and not the source. Appending keeps
  // the order, and so the top one at the end.
  for (const QORMaterialApplication* application : source.GetListOfMaterialApplication()) {
    QORMaterialApplication* const held = Hold(*application, *this);
    if (!_materials) _materials = new Applications;  // never an empty one
    _materials->AppendItem(held);
  }
  // Without these the copy would take its widened sphere for one that the host gave.
  if (const auto* const bounds = _materials ? Applications::Of(*source._materials).bounds.get() : nullptr)
    Applications::Of(*_materials).bounds = std::make_unique<Applications::Bounds>(*bounds);
  return *this;
}

QOR3DRep::~QOR3DRep() {
  RemoveApplications([](const QORMaterialApplication&) { return true; });
}

QOR3DRep* QOR3DRep::CreateRep() {
  return new QOR3DRep;
}

// Being noexcept, a null from here makes the new expression yield null without running the
// constructor. Memory goes back through VisSGFree.
void* QOR3DRep::operator new(size_t size) noexcept {
  return VisSGAllocate<VisSG3DNodeAdapter<IVisSG3DNode>>(size);
}
void QOR3DRep::operator delete(void* rep) {
  VisSGFree(rep);
}

HRESULT QOR3DRep::QueryInterface(const IID& iid, void** out) {
  return QORRep::QueryInterface(iid == IID_IVisSG3DNode ? IID_IVisSGNode : iid, out);
}

IVisSG3DNode* QOR3DRep::GetIVisSG3DNode() const {
  return static_cast<IVisSG3DNode*>(GetInterface());
}

int QOR3DRep::IsA3DRep() {
  return 1;
}

unsigned QOR3DRep::GetSizeInBytes(int mode) {
  // Counts the list and its pointers, not the applications they lead to.
  const size_t materials = _materials ? sizeof(Applications) + _materials->Size() * sizeof(void*) : 0;
  return QORSizeInBytes(mode, sizeof(QOR3DRep), materials, 0,
                        [this](int m) { return QORRep::GetSizeInBytes(m); });
}

// Bounds.

QORBoundingElement* QOR3DRep::GetBoundingCube() {
  return &_sphere;
}

int QOR3DRep::IsInvalid() {
  return _sphere.IsInvalid();
}

void QOR3DRep::SetInvalid() {
  // Holders are not told again for a sphere that is invalid already.
  if (_sphere.IsInvalid()) return;
  _sphere.SetInvalid();
  InvalidateHolders();
}

// Rare, and apart from what each rep of a scene goes through.
[[gnu::noinline]] void Applications::WidenBounds(QOR3DBoundingSphere& sphere) {
  // Each widening starts from the host's bounds, so repeated calls do not pile up.
  TakeDecalsOut(sphere);
  for (const QORMaterialApplication* application : *this) {
    const QORDecalProjector* const decal = AttachedDecal(*application);
    if (!decal) continue;
    QOR4x4Matrix placement;
    decal->GetMatrix(placement);
    // The sphere around a unit cube at the origin, which the decal's matrix then places: its
    // radius is half the diagonal, sqrt(3 * 0.25), about 0.866.
    QOR3DBoundingSphere cube(QORMathPointf(), std::sqrt(0.75f));
    // Saved at the first decal, before the sphere grows.
    if (!bounds) bounds = std::make_unique<Bounds>(sphere);
    sphere += cube *= placement;
  }
  if (bounds) bounds->widened = sphere;
}

// Also knows where their boxes differ.
static bool AreSame(const QOR3DBoundingSphere& a, const QOR3DBoundingSphere& b) {
  QORMathPoint minA, maxA, minB, maxB;
  a.GetBox(minA, maxA), b.GetBox(minB, maxB);
  return a == b && minA == minB && maxA == maxB;
}

// The saved bounds are given up in any case, but return only if the sphere is still the widened
// one; a sphere set since then stays. The valid or invalid state is that of the present sphere,
// not of the saved one.
void Applications::TakeDecalsOut(QOR3DBoundingSphere& sphere) {
  const std::unique_ptr<Bounds> former = std::move(bounds);
  if (!former || !AreSame(sphere, former->widened)) return;
  const bool isInvalid = sphere.IsInvalid();
  sphere = former->own;
  isInvalid ? sphere.SetInvalid() : sphere.SetValid();
}

const QOR3DBoundingSphere& QOR3DRep::GetOwnBounds() const {
  const auto* const bounds = _materials ? Applications::Of(*_materials).bounds.get() : nullptr;
  return bounds && AreSame(_sphere, bounds->widened) ? bounds->own : _sphere;
}

// True means that the points do not fit even a widened box; nothing has changed then, and the
// caller has to measure anew. False means that they were inside, that the widened bounds have been
// set, or that there was nothing to test: no points, or infinite bounds.
bool QOR3DRep::LeaveBounds(const float* points, int count) {
  const QOR3DBoundingSphere& own = GetOwnBounds();
  if (!points || count <= 0 || own.IsInfinite() || own.Holds(points, count)) return false;
  QOR3DBoundingSphere wider = own;
  wider.WidenBox(points, count);
  if (!wider.Holds(points, count)) return true;
  // Named in full so that an override in a derived class does not run.
  QOR3DRep::SetBoundingElement(wider);
  return false;
}

void QOR3DRep::FollowPoints(const float* points, int count) {
  if (LeaveBounds(points, count))
    QOR3DRep::SetBoundingElement(QORGetSphereAround(points, count, GetOwnBounds().GetRadiusMM()));
}

// Measures no shape: it keeps the sphere it has, widens it by the decals and marks it valid.
void QOR3DRep::ComputeBoundingElement(int) {
  if (_materials) Applications::Of(*_materials).WidenBounds(_sphere);
  _sphere.SetValid();
}

void QOR3DRep::SetBoundingElement(const QOR3DBoundingSphere& sphere) {
  KeepBounds(nullptr, nullptr);
  _sphere = sphere;
  if (QORCheckExtent(_sphere))
    CheckFailure__("Bounds without a place: the rep is never culled, and left out where others are measured",
                   __FILE__, __LINE__, IsA());
  // After the assignment, so that the sphere just given is what gets saved beside the widened one.
  if (_materials) Applications::Of(*_materials).WidenBounds(_sphere);
  InvalidateHolders();
}

// With hidden content the kept sphere of the whole stays as it is; without it, one sphere serves
// for both.
void QOR3DRep::SetBoundsOfShown(const QOR3DBoundingSphere& sphere) {
  if (!HasHiddenContent()) return SetBoundingElement(sphere);
  GetKeptSphere(QORContent::Shown) = _sphere = sphere;
  InvalidateHolders();
}

void QOR3DRep::AddBoundingElement(const QOR3DBoundingSphere& added) {
  if (!QORHasPlace(added)) {
    QOR3DBoundingSphere sphere = added;
    QORCheckExtent(sphere);
    // The copy has been through QORCheckExtent; this call ends only if QORHasPlace then accepts
    // it.
    return AddBoundingElement(sphere);
  }
  _sphere += added;
  if (!HasHiddenContent()) return;
  for (const QORContent content : {QORContent::Shown, QORContent::Whole}) GetKeptSphere(content) += added;
}

void QOR3DRep::ResetBoundingElement() {
  KeepBounds(nullptr, nullptr);
  _sphere.SetEmpty();
}

// The flag is set to 1 but never to 0, so the caller has to start it at 0.
const QOR3DBoundingSphere& QOR3DRep::GetNoshowBoundingElement(int& hidden) {
  const QOR3DBoundingSphere& whole = GetBoundsOf(QORContent::Whole);
  if (IsHidden() || HasHiddenContent()) hidden = 1;
  return whole;
}

const QOR3DBoundingSphere& QOR3DRep::GetShowBoundingElement() {
  return GetBoundsOf(QORContent::Shown);
}

// The inside flag goes both ways: a rep wholly inside sets it, and a call that comes with it set
// checks only attributes and size, not place. The environment is read once, at the first call.
int QOR3DRep::OkToDraw(QORRender& render, int* inside) {
  // Renders that measure test everything.
  static const bool trustsParents = QORGetEnv("VisOkToDrawModif") != nullptr;
  if (*inside && !trustsParents && render.IsA3DBoundingBoxRender()) *inside = 0;
  const QORGraphicAttributeSet& attributes = GetRepGAS();
  const QOR3DBoundingSphere& sphere = GetBoundsFor(render);
  if (*inside) return render.IsDrawable(attributes, *this, nullptr) && !render.IsToSmall(sphere);
  if (!render.IsDrawable(attributes, sphere, *this, nullptr) || render.IsToSmall(sphere)) return 0;
  if (render.IsInside(sphere)) *inside = 1;
  return 1;
}

// Materials.

void QOR3DRep::SendMaterialChange() {
  ForgetTextureCoordinates();
  TellMaterialChange();
}
void QOR3DRep::TellMaterialChange() {
  if (QORMappingOperator::IsInUse()) CheckOtherPlaces();
  QORTellChange(*this, QORChange::Materials);
}

const list<QORMaterialApplication>& QOR3DRep::GetListOfMaterialApplication() const {
  return _materials ? *_materials : QORRep::GetListOfMaterialApplication();
}

// Reads the last item without a test of size, so an empty list must never be kept.
QORMaterialApplication* QOR3DRep::GetMaterialApplication() const {
  return _materials ? (*_materials)[_materials->Size() - 1] : nullptr;
}

// Goes up from the bottom and stops at the first one above: among layers 5, 3, 1 a new 2 lands
// between 3 and 1. An equal one counts as above, so the newcomer goes beneath it.
void QOR3DRep::StoreApplication(const QORMaterialApplication& application) {
  QORMaterialApplication* const held = Hold(application, *this);
  if (!_materials) _materials = new Applications;
  int place = 0;
  while (place < _materials->Size() && !IsAbove(*(*_materials)[place], application)) ++place;
  _materials->InsertItem(place, held);
}

// A material is held once per layer. If it is there already, the held one moves to the end and
// takes over the inheritance, but only when the new one would beat or equal the present top; its
// UV values are not taken.
void QOR3DRep::AddMaterialApplication(const QORMaterialApplication& application) {
  const QORMaterialApplication* const top = GetMaterialApplication();
  const bool onTop = top && IsAbove(application, *top);
  for (QORMaterialApplication* same : GetListOfMaterialApplication()) {
    if (same->GetGraphicMaterial() != application.GetGraphicMaterial() ||
        same->GetLayer() != application.GetLayer()) {
      continue;
    }
    if (onTop) {
      same->SetMaterialInheritance(application.GetMaterialInheritance());
      _materials->RemoveItem(same);
      _materials->AppendItem(same);
    }
    SendMaterialChange();
    // The list may have been reordered, so the loop must not go on.
    return;
  }
  StoreApplication(application);
  if (AttachedDecal(application)) QORTellChange(*this, QORChange::DecalAdded);
  SendMaterialChange();
}

bool QOR3DRep::RemoveApplications(auto&& isWanted) {
  if (!_materials) return false;
  const QORMaterialApplication* const top = GetMaterialApplication();
  const int before = _materials->Size();
  bool decalRemoved = false, topRemoved = false;
  // Backwards, so that a removal shifts none of the items still to be visited.
  for (int i = before - 1; i >= 0; --i) {
    QORMaterialApplication* const application = (*_materials)[i];
    if (!isWanted(*application)) continue;
    decalRemoved = decalRemoved || AttachedDecal(*application);
    topRemoved = topRemoved || application == top;
    _materials->RemoveAt(i);
    delete application;
  }
  if (_materials->Size() == before) return false;
  // Before the list may be deleted below, as the saved bounds are kept in it.
  if (decalRemoved) Applications::Of(*_materials).TakeDecalsOut(_sphere);
  if (_materials->Size() == 0) {
    delete &Applications::Of(*std::exchange(_materials, nullptr));
  } else if (topRemoved) {
    // The order cannot be relied on, because SetTopMaterialLayer does not move the item. In 5, 3
    // the top set to 9 and then a new 4 make 5, 9, 4; once the 4 goes, the 5 has to move to the
    // end.
    QORMaterialApplication* best = (*_materials)[0];
    for (QORMaterialApplication* application : *_materials) {
      if (IsAbove(*application, *best)) best = application;
    }
    _materials->RemoveItem(best);
    _materials->AppendItem(best);
  }
  if (decalRemoved) QORTellChange(*this, QORChange::DecalRemoved);
  return true;
}

void QOR3DRep::RemoveMaterialApplication(const QORMaterialApplication& application) {
  // The argument may be one of the list.
  const QORGraphicMaterial* const material = application.GetGraphicMaterial();
  const unsigned layer = application.GetLayer();
  if (RemoveApplications([=](const QORMaterialApplication& held) {
        return held.GetGraphicMaterial() == material && held.GetLayer() == layer;
      })) {
    SendMaterialChange();
  }
}

// Compares addresses, so only a pointer from this rep's list finds anything; the application once
// given to AddMaterialApplication does not, as a new object is held for it. After a removal the
// pointer is dangling.
void QOR3DRep::RemoveMaterialApplication(QORMaterialApplication* application) {
  if (RemoveApplications([=](const QORMaterialApplication& held) { return &held == application; })) {
    SendMaterialChange();
  }
}

void QOR3DRep::RemoveAllMaterialApplication() {
  if (RemoveApplications([](const QORMaterialApplication&) { return true; })) SendMaterialChange();
}

void QOR3DRep::SetGraphicMaterial(QORGraphicMaterial* material) {
  // Read first, since the removal may delete the application it comes from.
  const int inheritance = GetMaterialInheritance();
  RemoveApplications(
      [=](const QORMaterialApplication& held) { return held.GetGraphicMaterial() != material; });
  // What already had this material stays with its own layer and values; otherwise a new
  // application takes over the former inheritance.
  if (_materials) {
    QORTellChange(*this, QORChange::MaterialReplaced);
    SendMaterialChange();
  } else {
    AddMaterialApplication(QORMaterialApplication(material, inheritance, NoMaterialLayer));
  }
}

QORGraphicMaterial* QOR3DRep::GetGraphicMaterial() const {
  const QORMaterialApplication* const top = GetMaterialApplication();
  return top ? top->GetGraphicMaterial() : nullptr;
}

void QOR3DRep::SetMaterialInheritance(int inheritance) {
  // An application without a material is made just to carry the value; the comparison below then
  // ends the call.
  if (!_materials) AddMaterialApplication(QORMaterialApplication(nullptr, inheritance, NoMaterialLayer));
  if (GetMaterialInheritance() == inheritance) return;
  GetMaterialApplication()->SetMaterialInheritance(inheritance);
}

int QOR3DRep::GetMaterialInheritance() {
  const QORMaterialApplication* const top = GetMaterialApplication();
  return top ? static_cast<int>(top->GetMaterialInheritance()) : 0;
}

// The item stays last, and so in force, even if its new layer lies below others.
void QOR3DRep::SetTopMaterialLayer(unsigned layer) {
  QORMaterialApplication* const top = GetMaterialApplication();
  if (!top || top->GetLayer() == layer) return;
  top->SetLayer(layer);
}

unsigned QOR3DRep::GetTopMaterialLayer() const {
  const QORMaterialApplication* const top = GetMaterialApplication();
  return top ? top->GetLayer() : NoMaterialLayer;
}

// Without materials the argument is left alone, so the caller has to give it a value beforehand.
void QOR3DRep::GetUVRotation(float& rotation) const {
  if (const QORMaterialApplication* const top = GetMaterialApplication()) top->GetUVRotation(rotation);
}
void QOR3DRep::GetUVScale(float& scale) const {
  if (const QORMaterialApplication* const top = GetMaterialApplication()) top->GetUVScale(scale);
}
void QOR3DRep::GetUVTranslation(float& u, float& v) const {
  if (const QORMaterialApplication* const top = GetMaterialApplication()) top->GetUVTranslation(u, v);
}

void QOR3DRep::SetUVRotation(float rotation) {
  float current = rotation;
  GetUVRotation(current);
  if (!GetMaterialApplication() || current == rotation) return;
  GetMaterialApplication()->SetUVRotation(rotation);
}
void QOR3DRep::SetUVScale(float scale) {
  float current = scale;
  GetUVScale(current);
  if (!GetMaterialApplication() || current == scale) return;
  GetMaterialApplication()->SetUVScale(scale);
}
void QOR3DRep::SetUVTranslation(float u, float v) {
  float currentU = u, currentV = v;
  GetUVTranslation(currentU, currentV);
  if (!GetMaterialApplication() || (currentU == u && currentV == v)) return;
  GetMaterialApplication()->SetUVTranslation(u, v);
}

void QOR3DRep::DropDerived(bool isOtherShape) {
  QORRep::DropDerived(isOtherShape);
  if (isOtherShape) ForgetTextureCoordinates();
}

// Settings.

void QOR3DRep::SetZRWId(unsigned id) {
  _zrwId = id;
  QORGraphRevision::Structure.Change();
}
unsigned QOR3DRep::GetZRWId() {
  return _zrwId;
}

void QOR3DRep::SetNamingContext(int context) {
  _namingContext = context;
}
int QOR3DRep::GetNamingContext() {
  return static_cast<int>(_namingContext);
}

void QOR3DRep::SetLayerNumber(int layer) {
  if (layer == static_cast<int>(_layer)) return;
  _layer = layer;
  NotifyAttribChange();
}
int QOR3DRep::GetLayerNumber() {
  return _layer == NoLayer ? -1 : static_cast<int>(_layer);
}

void QOR3DRep::SetViewMode(int mode, int add, int flag) {
  const int current = ViewModes[_viewModeIndex];
  const int wanted = add ? AddViewMode(current, mode) : RemoveViewMode(current, mode);
  const int* const found = std::find(std::begin(ViewModes), std::end(ViewModes), wanted);
  const uint32_t index = found == std::end(ViewModes) ? 0 : static_cast<uint32_t>(found - ViewModes);
  // Only adding changes the flag, of which the lowest bit counts; removing leaves it.
  const uint32_t newFlag = add ? flag & 1 : _viewModeFlag;
  if (index == _viewModeIndex && newFlag == _viewModeFlag) return;
  _viewModeIndex = index;
  _viewModeFlag = newFlag;
  NotifyAttribChange();
}
int QOR3DRep::ViewMode(int mask, int* flag) const {
  if (flag) *flag = static_cast<int>(_viewModeFlag);
  return ViewModes[_viewModeIndex] & mask;
}

void QOR3DRep::SetRepPickMode(int mode, int on) {
  const uint32_t old = _modes & PickModes;
  uint32_t wanted = old;
  if (!on) {
    wanted &= ~mode;
  } else if (mode & 3) {
    wanted |= mode & 3;
  } else if (mode & 4) {
    wanted = 4;
  }
  if (wanted == old) return;
  // Flips just the bits that differ and leaves the rest of the modes alone.
  _modes ^= old ^ wanted;
  NotifyAttribChange();
}
int QOR3DRep::GetRepPickMode(int mask) const {
  return _modes & PickModes & mask;
}

QOROutlineBuilder* QOR3DRep::GetOutlineBuilder() {
  return nullptr;
}
QOROutlineBuilder& QOR3DRep::FindOutlineBuilder() {
  QOROutlineBuilder* const own = GetOutlineBuilder();
  return own ? *own : KeepOutlineBuilder();
}

void QOR3DRep::ListGeometry(QORRepGeometry& geometry) {
  // The first null ends the list, so primitives must be numbered without gaps.
  for (int i = 0; QORGraphicPrimitive* const gp = GetGeomElement(i); ++i)
    geometry.Add(QORHold(gp), GetRepGAS());
  if (geometry.GetCount() == 0) geometry.SetIncomplete();
}
