/*
 * Keeps a box for reps whose content may be absent, with a sphere to match. The box lives in the
 * rep's drawable: StoreBox writes it, then sets the sphere and tells of the change, and FetchBox
 * reads it back. An empty bag is measured by this box and gives its corners to a bounding box
 * render; with children it leaves both to its base class. Bags also move the profiler's indicators
 * as they come and go.
 */
#include "reps/QOR3DLDHReps.h"

#include <algorithm>

#include "Engine/VKLMath.h"
#include "System/QORCallbackManager.h"
#include "base/QORVizStaticCodeExtension.h"
#include "bounds/QOR3DBoundingBoxRender.h"
#include "composites/QORSGCompositeRing.h"
#include "composites/QORSGContext.h"
#include "composites/QORSGDrawOverride.h"
#include "composites/QORSGProfiler.h"
#include "drawinfo/vDrawInformation.h"
#include "drawinfo/vIDrawable.h"
#include "drawinfo/vImplDrawableUtils.h"
#include "geometry/QORAABox.h"
#include "graph/QORRepChange.h"
#include "io/QORCompOutOfCore.h"

QORImplementClass(QOR3DLDHBagRep, QOR3DPLMBagRep);
QORImplementClass(QOR3DLDHGeomRep, QOR3DRep);

namespace {

constexpr char Created[] = "LDH_LOADINDICATOR_NBINIT", Boxed[] = "LDH_LOADINDICATOR_NBCALLEDBACK",
               Loaded[] = "LDH_LOADINDICATOR_NBLOADED";

void Count(const char* indicator, bool up) {
  if (const auto& profiler = QORSGContext::Get(QORSGContext::Default).GetSGProfiler())
    up ? profiler->IncrementStatValue(indicator) : profiler->DecrementStatValue(indicator);
}

// The composite of a bag whose content is in core takes it off the indicator by itself.
bool IsCountedByRing(QORSGCompositeRing* ring) {
  struct Finder : QORSGTraverse<QORSGCompositeRing::CompositePtr> {
    bool operator()(QORSGCompositeRing::CompositePtr& composite) override {
      QOROnStackBorrowPtr<QORCompOutOfCore> view;
      if (composite) composite->BorrowOutOfCoreView(view);
      isInCore |= view && view->GetLoadState() == QORCompOutOfCore::InCore;
      return true;
    }
    bool isInCore = false;
  } finder;
  const QORSGCompositeRing::Ptr held(ring);
  // Without a ring the answer is false. A traversal that fails counts as true, so the destructor
  // then leaves the loaded indicator alone.
  return ring && (FAILED(ring->TraverseAll(finder)) || finder.isInCore);
}

bool HasExtent(const QOR3DBoundingSphere& sphere) {
  return !sphere.IsInvalid() && sphere.HasVolume() && sphere.GetRadius() > 0;
}

QORAABox GetCube(const QOR3DBoundingSphere& sphere) {
  const float radius = sphere.GetRadius();
  return {sphere.GetCenter(), QORMathVectorf(radius, radius, radius)};
}

// The radius is half the diagonal: half sides of 1, 2 and 2 give 3. The sphere also carries the
// exact box.
QOR3DBoundingSphere GetSphereAround(const QORAABox& box) {
  QOR3DBoundingSphere sphere(box.GetCenter(), box.GetHalfSize().Norm());
  sphere.SetBox(box.GetMin(), box.GetMax());
  return sphere;
}

// Reps of a host's own classes may have no place for it yet.
HRESULT StoreBox(QOR3DRep& rep, const QORAABox& box) {
  std::shared_ptr<vIDrawable> drawable;
  RetrievevIDrawable(drawable, &rep);
  if (!drawable) return E_FAIL;
  QORWithDrawInfo(&rep);
  const HRESULT result = drawable->SetBoundingBox(rep, box);
  if (FAILED(result)) return result;
  // Reached only when the drawable has taken the box, so a failure leaves the old sphere. The
  // change is told last, when both agree.
  rep.SetBoundingElement(GetSphereAround(box));
  QORTellChange(rep, QORChange::Extent);
  return result;
}

HRESULT FetchBox(QOR3DRep& rep, QORAABox& box) {
  std::shared_ptr<vIDrawable> drawable;
  RetrievevIDrawable(drawable, &rep);
  return drawable ? drawable->GetBoundingBox(rep, box) : E_FAIL;
}

}  // namespace

QOR3DLDHBagRep::QOR3DLDHBagRep() = default;

QOR3DLDHBagRep::QOR3DLDHBagRep(const QOR3DLDHBagRep& source)
    : QOR3DPLMBagRep(source), _visibleAtFrame(source._visibleAtFrame), _modelIds(source._modelIds) {
  // A copy doesn't pass through CreateRep, so it is counted here, with the same test for a box as
  // in the destructor.
  Count(Created, true);
  if (HasExtent(GetSphere())) Count(Boxed, true);
}

QOR3DLDHBagRep& QOR3DLDHBagRep::operator=(const QOR3DLDHBagRep& source) {
  QOR3DPLMBagRep::operator=(source);
  _visibleAtFrame = source._visibleAtFrame, _modelIds = source._modelIds;
  return *this;
}

QOR3DLDHBagRep::~QOR3DLDHBagRep() {
  Count(Created, false);
  if (HasExtent(GetSphere())) Count(Boxed, false);
  if (!IsCountedByRing(GetCompositeRing())) Count(Loaded, false);
}

QOR3DLDHBagRep* QOR3DLDHBagRep::CreateRep() {
  auto* const bag = QORWithDrawInfo(new QOR3DLDHBagRep);
  if (bag) Count(Created, true);
  return bag;
}

void QOR3DLDHBagRep::Destroy() {
  const bool hasFurtherIds = !_modelIds.empty();
  // Each id becomes the bag's identifier in turn before the manager is asked to let go. With A as
  // its own and B added, B goes first and A last.
  for (; !_modelIds.empty(); _modelIds.pop_back()) {
    QORModelIdentificator identificator(_modelIds.back());
    SetNewId(identificator);
    UnreferenceRepFromManager(0);
  }
  // Otherwise the base class would still find the last id from the loop, which the manager has
  // already been asked to drop.
  if (QORModelIdentificator none; hasFurtherIds) SetNewId(none);
  QOR3DPLMBagRep::Destroy();
}

HRESULT QOR3DLDHBagRep::SetBoundingBox(const QORAABox& box) {
  Count(Boxed, true);
  return StoreBox(*this, box);
}

HRESULT QOR3DLDHBagRep::GetBoundingBox(QORAABox& box) {
  return FetchBox(*this, box);
}

// A bag without an id of its own takes no further ones. With its own A, registering B gives {A,
// B}, B again changes nothing, and C gives {A, B, C}. While the list is empty, Destroy leaves A to
// the base class.
void QOR3DLDHBagRep::RegisterModelId(const QORModelIdentificator& identificator) {
  const QORModelIdentificator* const first = GetIdentificator();
  void* const own = first ? first->GetVoidId() : nullptr;
  void* const id = identificator.GetVoidId();
  if (!own || id == own) return;
  if (_modelIds.empty()) _modelIds.push_back(own);
  if (!std::ranges::count(_modelIds, id)) _modelIds.push_back(id);
}

void QOR3DLDHBagRep::UnregisterModelId(const QORModelIdentificator& identificator) {
  std::erase(_modelIds, identificator.GetVoidId());
}

void QOR3DLDHBagRep::DispatchEvent(const char* event) {
  // A callback may destroy the bag.
  if (const auto sender = QORHold(_eventSubscriber.get()))
    GetDefaultCallbackManager(sender.get())->DispatchCallbacks(event, nullptr, sender.get());
}

QOREventSubscriber* QOR3DLDHBagRep::GetAndInitializeEventSubscriber() {
  if (!_eventSubscriber) _eventSubscriber.reset(new QOREventSubscriber);
  return _eventSubscriber.get();
}

void QOR3DLDHBagRep::_NotifyObservers() {
  QORTellChange(*this, QORChange::Extent);
}

bool QOR3DLDHBagRep::MeasureContent(QORContent content) {
  if (!IsEmpty()) return QOR3DPLMBagRep::MeasureContent(content);
  // What was in it may have been smaller, or hidden.
  if (QORAABox box; GetBoundingBox(box) == S_OK) GetSphere() = GetSphereAround(box);
  // Also without a box: the sphere that was there before then stays in force.
  GetSphere().SetValid();
  return false;
}

void QOR3DLDHBagRep::DrawShading(QORRender& render, int inside) {
  auto* const measure = IsEmpty() ? dynamic_cast<QOR3DBoundingBoxRender*>(&render) : nullptr;
  if (!measure) return QOR3DPLMBagRep::DrawShading(render, inside);
  QORAABox box;
  if (GetBoundingBox(box) != S_OK) {
    if (!HasExtent(GetSphere())) return;
    box = GetCube(GetSphere());
  }
  // All corners: a bag above may turn the box.
  const QORMathPointf ends[] = {box.GetMin(), box.GetMax()};
  // Bits 0, 1 and 2 of i choose between minimum and maximum in x, y and z: 5 gives maximum x,
  // minimum y, maximum z.
  for (int i = 0; i < 8; ++i) {
    const float corner[] = {ends[i & 1].x, ends[i >> 1 & 1].y, ends[i >> 2].z};
    measure->EvaluateAsNewExtremityPoint(corner, 0);
  }
}

QOR3DLDHGeomRep::~QOR3DLDHGeomRep() = default;

QOR3DLDHGeomRep* QOR3DLDHGeomRep::CreateRep() {
  return QORWithDrawInfo(new QOR3DLDHGeomRep);
}

HRESULT QOR3DLDHGeomRep::SetBoundingBox(const QORAABox& box) {
  return StoreBox(*this, box);
}

// Prefers the box in the source's draw information, and takes a cube around its sphere when that
// is missing or invalid. With neither it returns E_FAIL, but the sphere is taken over all the
// same.
HRESULT QOR3DLDHGeomRep::SetBoundingBox(QOR3DRep* source) {
  if (!source) return E_FAIL;
  const QOR3DBoundingSphere sphere = source->GetBoundingElement();
  const vDrawInformation* const info = source->GetDrawInformation();
  QORAABox box;
  if (const VKL::vBoxVolume* const known = info ? info->GetOSBoudingBox() : nullptr) {
    const auto& center = known->GetCenter();
    const auto& half = known->GetHalfSize();
    box = QORAABox(QORMathPointf(center.x, center.y, center.z), QORMathVectorf(half.x, half.y, half.z));
  }
  if (!box.IsValid() && HasExtent(sphere)) box = GetCube(sphere);
  const HRESULT result = box.IsValid() ? SetBoundingBox(box) : E_FAIL;
  // Replaces the wider sphere that StoreBox has set: a source radius of 3 makes a cube whose
  // sphere has about 5.2, and this brings back 3.
  SetBoundingElement(sphere);
  return result;
}

HRESULT QOR3DLDHGeomRep::GetBoundingBox(QORAABox& box) {
  return FetchBox(*this, box);
}

void QOR3DLDHGeomRep::DrawShading(QORRender& render, int inside) {
  // OkToDraw gets the address of inside, so the override receives whatever value it leaves there.
  if (OkToDraw(render, &inside)) QORSGDrawShadingOverride(this, &render, inside, nullptr);
}
