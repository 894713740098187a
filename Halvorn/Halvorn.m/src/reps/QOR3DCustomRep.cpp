/*
 * Holds primitives, each in a slot with its own attributes. Edits change the slots first, then
 * correct whether the render engine can draw the rep whole, then tell the change; the later steps
 * read the new slots, so the order matters. Bounds are either set by a caller and kept, or
 * measured from the primitives. Measured ones are only marked as outgrown by an edit and worked
 * out again in ComputeBoundingElement, so a series of edits costs one measurement.
 */
#include "reps/QOR3DCustomRep.h"

#include <algorithm>
#include <cstdlib>

#include "System/QORCheck.h"
#include "System/QORGetEnv.h"
#include "adapters/VisSG3DPrimitiveGroupAdapter.h"
#include "base/QORSizeInBytes.h"
#include "drawinfo/vDrawableData.h"
#include "drawinfo/vGPSetSupportVisitor.h"
#include "drawinfo/vImplDrawableUtils.h"
#include "graph/QORLastLink.h"
#include "graph/QORRepCallbackManager.h"
#include "graph/QORRepChange.h"
#include "occurrence/VisSGObservableStatus.h"
#include "primitives/QOR3DMarkerGP.h"
#include "primitives/QORGraphicPrimitive.h"
#include "primitives/QORIGPVisitor.h"
#include "primitives/QORPrimitiveStream.h"
#include "reps/QORRepGeometry.h"
#include "stream/QORStreamer.h"
#include "surfacic/QORPrimitiveBounds.h"

QORImplementClass(QOR3DCustomRep, QOR3DRep);

namespace {

// Read once per process; a missing or non-numeric value gives 0. With 0, attributes don't affect
// support. With 1, an overlay primitive rules it out, and above 1 a marker that is the only
// primitive is exempt from that.
int GetAttributeRule() {
  static const int rule = [] {
    const char* const value = QORGetEnv("VisSGObserver_3DCustomRep_GP");
    return value ? std::atoi(value) : 0;
  }();
  return rule;
}

}  // namespace

QOR3DCustomRep::QOR3DCustomRep() {
  GetSphere().SetInfinite();
}

QOR3DCustomRep::QOR3DCustomRep(QORGraphicPrimitive* gp, const QORGraphicAttributeSet& attributes)
    : QOR3DCustomRep() {
  // Named with the class because a virtual call from a constructor wouldn't reach an override in a
  // derived class anyway.
  QOR3DCustomRep::AddGP(gp, attributes);
}

QOR3DCustomRep::QOR3DCustomRep(QORGraphicPrimitive* gp, const QORGraphicAttributeSet& attributes,
                               QORModelIdentificator& identificator, void* unused)
    : QOR3DRep(identificator, unused) {
  GetSphere().SetInfinite();
  QOR3DCustomRep::AddGP(gp, attributes);
}

QOR3DCustomRep::~QOR3DCustomRep() {
  // Sent while the slots are still filled, so receivers can look at the primitives.
  QORRepCallbackManager::GetQORRepCallbackManager()->DispatchQORRepCallbacks(RepEvent::QOR3DCustomRepDeleted,
                                                                             this);
  delete _extension;
  Slots().ReleaseAll();
}

QOR3DCustomRep* QOR3DCustomRep::CreateRep() {
  QOR3DCustomRep* const rep = new QOR3DCustomRep;
  // operator new is noexcept here, so a failed allocation gives null.
  if (rep) VisSGObservableStatus::SetObservable(*rep, 1);
  return rep;
}

QOR3DCustomRep* QOR3DCustomRep::CreateRep(QORGraphicPrimitive* gp, const QORGraphicAttributeSet& attributes) {
  QOR3DCustomRep* const rep = new QOR3DCustomRep(gp, attributes);
  if (rep) VisSGObservableStatus::SetObservable(*rep, 1);
  return rep;
}

void* QOR3DCustomRep::operator new(size_t size) noexcept {
  // Memory from here must go back through VisSGFree, which is why the two operators are defined as
  // a pair.
  return VisSGAllocate<VisSG3DPrimitiveGroupAdapter>(size);
}
void QOR3DCustomRep::operator delete(void* rep) {
  VisSGFree(rep);
}

HRESULT QOR3DCustomRep::QueryInterface(const IID& iid, void** out) {
  // Both interfaces of the primitive group are asked for as the plain node, and every other
  // identifier goes to the base class unchanged.
  const bool isOwn = iid == IID_IVisSG3DPrimitiveGroup || iid == IID_IVisSG3DPrimitiveIterator;
  return QOR3DRep::QueryInterface(isOwn ? IID_IVisSGNode : iid, out);
}

IVisSG3DPrimitiveGroup* QOR3DCustomRep::GetIVisSG3DPrimitiveGroup() const {
  return static_cast<IVisSG3DPrimitiveGroup*>(GetInterface());
}

void QOR3DCustomRep::Destroy() {
  // The primitives are released by a callback, and the base class goes on only if QOREndContent
  // agrees.
  if (QOREndContent(*this, [this] { Slots().ReleaseAll(); })) QOR3DRep::Destroy();
}

unsigned QOR3DCustomRep::GetSizeInBytes(int mode) {
  size_t owned = 0;
  // Modes 2 and 3 leave out what the primitives take. The slots themselves are counted only from
  // two on: one adds nothing, three add 3 * sizeof(QORGPSlot).
  for (int i = 0; i < _count && mode != 2 && mode != 3; ++i) owned += Slots()[i].gp->GetSizeInBytes(1);
  return QORSizeInBytes(mode, sizeof(QOR3DCustomRep), _count > 1 ? _count * sizeof(QORGPSlot) : 0, owned,
                        [this](int m) { return QOR3DRep::GetSizeInBytes(m); });
}

void QOR3DCustomRep::Stream(QORStreamer& streamer, int writeTag) {
  QOR3DRep::Stream(streamer, writeTag);
  QORPrimitiveStream::Write(streamer, Slots().GetAll());
}
void QOR3DCustomRep::UnStream(QORStreamer& streamer) {
  QOR3DRep::UnStream(streamer);
  QORPrimitiveStream::Read(streamer, Slots());
  // Needs the slots, so it comes after they are read. Streams from before BoxVersion get the box
  // from the primitives.
  if (streamer.GetCurrentVersion() < QOR3DBoundingSphere::BoxVersion) QORGiveBox(GetSphere(), GetSlots());
  // Reading fills the slots without UpdateSupport, so earlier draw information can't be kept.
  ClearDrawInformation(0, true);
}

bool QOR3DCustomRep::IsGPCompilable(int index) const {
  const QORGPSlot& slot = Slots()[index];
  // Under rule 2 an overlay marker passes while it is alone and fails once a second primitive
  // joins it, so the answer for a slot can depend on the others.
  return vGPSetSupportVisitor::Supports(*slot.gp) &&
         (GetAttributeRule() == 0 || slot.attributes.GetType() != QORTypeOverlay ||
          (GetAttributeRule() > 1 && _count == 1 && slot.gp->GetMetaObject() == QOR3DMarkerGP::MetaObject()));
}

bool QOR3DCustomRep::AreGPsCompilable() const {
  for (int i = 0; i < _count; ++i) {
    if (!IsGPCompilable(i)) return false;
  }
  return true;
}

// Observers follow only reps that the render engine can draw whole.
void QOR3DCustomRep::UpdateSupport(int first, int count, bool hasLost) {
  using Data = QOR3DCustomRepDrawableData;
  Data* const data = Data::Retrieve(*this);
  // Without an earlier verdict there is nothing to correct.
  if (!data || data->HasFlag(Data::NotEvaluated)) return;
  const bool was = !data->HasFlag(Data::Unsupported);
  // A supported rep needs a look only at the changed slots, plus slot 0 when slot 1 is the first
  // new one. An unsupported rep can only improve if something was lost or altered, and then every
  // slot is tested.
  bool is =
      was ? first != 1 || IsGPCompilable(0) : hasLost && AreGPsCompilable();  // a marker may be alone no more
  // Clamped at both ends: a `first` of -1 with count 1 tests nothing, as does the count of 0 that
  // RemoveGP passes.
  for (int i = std::max(first, 0); was && is && i < std::min(first + count, _count); ++i)
    is = IsGPCompilable(i);
  if (is == was) return;
  // Stored before observers are dealt with, and even if the data isn't compilable.
  data->SetSupported(is);
  if (!data->IsCompilable()) return;
  // Observers have left it out though it says that it may be followed.
  is&& IsObservable() ? VisSGObservableStatus::ObserveAnew(*this)
                      : VisSGObservableStatus::SetObservable(*this, is);
}

static constexpr char NotHeld[] = "A rep doesn't hold this primitive";

// Reports the first reason that applies: no primitive, then one in edition, then the text of the
// caller.
static HRESULT Refuse(const QORGraphicPrimitive* gp, const char* otherwise) {
  const char* const why = !gp                 ? "A rep is given no primitive"
                          : gp->IsInEdition() ? "A primitive in edition can't be added, replaced or removed"
                                              : otherwise;
  CheckFailure__(why, __FILE__, __LINE__, gp ? gp->IsA() : nullptr);
  return E_FAIL;
}

HRESULT QOR3DCustomRep::AddGP(QORGraphicPrimitive* gp, const QORGraphicAttributeSet& attributes) {
  const QORGraphicAttributeSet* const own = &attributes;
  if (!Slots().Add(&gp, &own, 1)) return Refuse(gp, "There is no memory for another primitive");
  // The new primitive is in the last slot. Adding can't make an unsupported rep supported, hence
  // false.
  UpdateSupport(_count - 1, 1, false);
  TellChange({&gp, 1}, {});
  return S_OK;
}

HRESULT QOR3DCustomRep::AddListOfGPs(QORGraphicPrimitive** gps, QORGraphicAttributeSet** attributes,
                                     int count) {
  if (!Slots().Add(gps, attributes, count)) return E_FAIL;
  // On success this method frees the attribute sets, so callers must have allocated them with
  // malloc. On failure they are left alone and still belong to the caller.
  for (int i = 0; i < count; ++i) std::free(attributes[i]);
  UpdateSupport(_count - count, count, false);
  TellChange({gps, size_t(count)}, {});
  return S_OK;
}

HRESULT QOR3DCustomRep::RemoveGP(QORGraphicPrimitive* gp) {
  if (!Slots().Remove(gp)) return Refuse(gp, NotHeld);
  // No slot is new, but the one that stood in the way may be gone.
  UpdateSupport(0, 0, true);
  TellChange({}, {&gp, 1});
  return S_OK;
}

HRESULT QOR3DCustomRep::Modify(QORGraphicPrimitive* oldGP, QORGraphicPrimitive* newGP,
                               const QORGraphicAttributeSet* attributes) {
  // The message names the new primitive if that is null or in edition, otherwise the old one as
  // not held.
  if (!Slots().Replace(oldGP, newGP, attributes))
    return Refuse(!newGP || newGP->IsInEdition() ? newGP : oldGP, NotHeld);
  // All slots of the new one tell the same, unless attributes count.
  if (GetAttributeRule() == 0)
    UpdateSupport(Slots().FindFirst(newGP), 1, true);
  else
    UpdateSupport(0, _count, true);
  // Told as one primitive added and one removed, so nobody has to know of replacement.
  TellChange({&newGP, 1}, {&oldGP, 1});
  return S_OK;
}

int QOR3DCustomRep::GetGPSize() const {
  return _count;
}

QORGraphicPrimitive* QOR3DCustomRep::GetGP(int index) const {
  return Slots().GetGP(index);
}

QORGraphicPrimitive* QOR3DCustomRep::GetGeomElement(int index) {
  return GetGP(index);
}

int QOR3DCustomRep::GetGeomIndex(const QORGraphicPrimitive* gp) {
  return Slots().FindFirst(gp);
}

void QOR3DCustomRep::ListGeometry(QORRepGeometry& geometry) {
  for (int i = 0; i < GetGPSize(); ++i) {
    QORGraphicAttributeSet look;
    GetAttribut(i, look);
    geometry.Add(QORHold(GetGP(i)), look);
  }
  // A rep that contributed nothing is reported as incomplete and not as an empty shape.
  if (geometry.GetCount() == 0) geometry.SetIncomplete();
}

const QORGraphicAttributeSet& QOR3DCustomRep::GetAttribut(int index) const {
  return Slots().GetAttributes(index);
}

HRESULT QOR3DCustomRep::GetAttribut(int index, QORGraphicAttributeSet& attributes) const {
  attributes = GetAttribut(index);
  return S_OK;
}

HRESULT QOR3DCustomRep::SetAttribut(int index, const QORGraphicAttributeSet& attributes) {
  // If the slots report no change, nobody is told, and the result is still S_OK.
  if (!Slots().SetAttributes(index, attributes)) return S_OK;
  // Under rule 0 attributes can't change the support, so the test is saved.
  if (GetAttributeRule() != 0) UpdateSupport(index, 1, true);
  QORTellChange(*this, QORChange::PrimitiveLooks);
  return S_OK;
}

void QOR3DCustomRep::SetPickMode(unsigned unpickable) {
  QORGraphicAttributeSet attributes = GetRepGAS();
  // Only the lowest bit counts: 3 makes the rep unpickable, 2 doesn't. The same bit is written to
  // every slot below.
  attributes.SetPickMode(unpickable & 1);
  SetGraphicAttributeSet(attributes);
  for (int i = 0; i < _count; ++i) Slots()[i].attributes.SetPickMode(unpickable & 1);
}

void QOR3DCustomRep::TellChange(std::span<QORGraphicPrimitive* const> added,
                                std::span<QORGraphicPrimitive* const> removed) {
  // Bounds set by a caller stay as they are, whatever is added or removed.
  if (IsMeasured()) OutgrowBounds();
  QORTellChange(*this, added, removed);
}

// Bounds.

void QOR3DCustomRep::SetBoundingElement(const QOR3DBoundingSphere& sphere) {
  // From here on the bounds are the caller's, and edits no longer outgrow them.
  SetMeasured(false);
  QOR3DRep::SetBoundingElement(sphere);
}

// Those of several primitives are measured once for all edits, and from then on after each.
void QOR3DCustomRep::FollowPoints(const float* points, int count) {
  // LeaveBounds is asked only if the bounds aren't already measured from several primitives; if it
  // declines, they stay.
  if (!(IsMeasured() && _count > 1) && !LeaveBounds(points, count)) return;
  SetMeasured(true);
  // The points are those of one primitive, enough when it is the only one. With several, all must
  // be measured again.
  _count > 1 ? OutgrowBounds() : QOR3DRep::FollowPoints(points, count);
}

void QOR3DCustomRep::OutgrowBounds() {
  // Nothing is measured yet; holders are told at once because their own bounds depend on these.
  GetSphere().SetOutgrown();
  InvalidateHolders();
}

void QOR3DCustomRep::ComputeBoundingElement(int show) {
  if (GetSphere().IsOutgrown()) {
    // Copied, since the sphere is overwritten below while its former radius is still needed.
    const QOR3DBoundingSphere former = GetOwnBounds();
    QORPrimitiveBounds all;
    bool isKnown = _count > 0 && !former.IsContain();
    // &= doesn't stop at the first unknown primitive, so all known ones still count. If one is
    // unknown, or the rep is empty, the former bounds are added and the result doesn't fall short
    // of them.
    for (const QORGPSlot& slot : GetSlots()) isKnown &= all.AddIfKnown(slot.gp);
    if (!isKnown) all.Add(former);
    GetSphere() = all.Get(former.GetRadiusMM());
  }
  QOR3DRep::ComputeBoundingElement(show);
}

void QOR3DCustomRep::UpdateTextureCoordinates(QORMappingOperator* mapping) {
  // Collected by slot, so a primitive that sits in two slots is listed twice.
  std::vector<QORGraphicPrimitive*> primitives;
  for (int i = 0; i < _count; ++i) primitives.push_back(Slots()[i].gp);
  MapPrimitives(mapping, primitives);
}

vDrawInformation* QOR3DCustomRep::GetDrawInformation() {
  return vImplDrawableUtils::NeedDrawInformation(*this);
}
