#include "reps/QOR3DCustomRep.h"

#include <algorithm>
#include <bit>
#include <cstdlib>
#include <utility>

#include "base/QORSizeInBytes.h"
#include "drawing/VisSG3DPrimitiveGroupAdapter.h"
#include "occurrence/VisSGOccurrenceHook.h"
#include "primitives/QORGraphicPrimitive.h"
#include "primitives/QORIGPVisitor.h"
#include "services/VisSGObservableStatus.h"

QORImplementClass(QOR3DCustomRep, QOR3DRep);

namespace {

// What observers hear about the geometry, and the render property that texts bring along.
constexpr uint32_t PrimitivesChanged = 1;
constexpr uint32_t TextureCoordinatesChanged = 3;
constexpr uint32_t TextProperty = 5;

class TextFinder : public QORGPDefaultVisitor {
 public:
  void VisitGraphicPrimitive(const QORGraphicPrimitive&) override {}
  void Visit3DAnnotationTextGP(const QOR3DAnnotationTextGP&) override { found = true; }

  bool found = false;
};

}  // namespace

QOR3DCustomRep::QOR3DCustomRep() {
  GetSphere().SetInfinite();
}

QOR3DCustomRep::QOR3DCustomRep(QORGraphicPrimitive* gp, const QORGraphicAttributeSet& attributes)
    : QOR3DCustomRep() {
  QOR3DCustomRep::AddGP(gp, attributes);
}

QOR3DCustomRep::QOR3DCustomRep(QORGraphicPrimitive* gp, const QORGraphicAttributeSet& attributes,
                               QORModelIdentificator& identificator, void* unused)
    : QOR3DRep(identificator, unused) {
  GetSphere().SetInfinite();
  QOR3DCustomRep::AddGP(gp, attributes);
}

QOR3DCustomRep::~QOR3DCustomRep() {
  delete _extension;
  ReleaseGPs();
}

QOR3DCustomRep* QOR3DCustomRep::CreateRep() {
  QOR3DCustomRep* const rep = new QOR3DCustomRep;
  if (rep) VisSGObservableStatus::SetObservable(*rep, 1);
  return rep;
}

QOR3DCustomRep* QOR3DCustomRep::CreateRep(QORGraphicPrimitive* gp, const QORGraphicAttributeSet& attributes) {
  QOR3DCustomRep* const rep = new QOR3DCustomRep(gp, attributes);
  if (rep) VisSGObservableStatus::SetObservable(*rep, 1);
  return rep;
}

void* QOR3DCustomRep::operator new(size_t size) noexcept {
  return VisSGAllocate<VisSG3DPrimitiveGroupAdapter>(size);
}
void QOR3DCustomRep::operator delete(void* rep) {
  VisSGFree(rep);
}

HRESULT QOR3DCustomRep::QueryInterface(const IID& iid, void** out) {
  const bool isOwn = iid == IID_IVisSG3DPrimitiveGroup || iid == IID_IVisSG3DPrimitiveIterator;
  return QOR3DRep::QueryInterface(isOwn ? IID_IVisSGNode : iid, out);
}

IVisSG3DPrimitiveGroup* QOR3DCustomRep::GetIVisSG3DPrimitiveGroup() const {
  return static_cast<IVisSG3DPrimitiveGroup*>(GetInterface());
}

void QOR3DCustomRep::Destroy() {
  ReleaseGPs();
  QOR3DRep::Destroy();
}

// A primitive in several slots has one reference of the rep.
void QOR3DCustomRep::ReleaseGPs() {
  Slot* const slots = Slots();
  const int count = _count;
  if (count > 1) std::sort(slots, slots + count, [](const Slot& a, const Slot& b) { return a.gp < b.gp; });
  for (int i = 0; i < count; ++i) {
    if (i == 0 || slots[i].gp != slots[i - 1].gp) QORGraphicPrimitive::Destroy(slots[i].gp);
  }
  _count = 0;
  if (count > 1) std::free(slots);
}

unsigned QOR3DCustomRep::GetSizeInBytes(int mode) {
  size_t owned = 0;
  for (int i = 0; i < _count && mode != 2 && mode != 3; ++i) owned += Slots()[i].gp->GetSizeInBytes(1);
  return QORSizeInBytes(mode, sizeof(QOR3DCustomRep), _count > 1 ? _count * sizeof(Slot) : 0, owned,
                        [this](int m) { return QOR3DRep::GetSizeInBytes(m); });
}

// Arrays double: their room is the next power of two of the count. After removals there may be more.
bool QOR3DCustomRep::MakeRoom(int count) {
  const auto roomFor = [](int slots) { return std::bit_ceil(static_cast<size_t>(slots)); };
  const int total = _count + count;
  if (total < _count) return false;
  if (total <= 1 || (_count > 1 && roomFor(total) == roomFor(_count))) return true;
  Slot* const old = _count > 1 ? _slots.array : nullptr;
  Slot* const slots =
      static_cast<Slot*>(std::realloc(static_cast<void*>(old), roomFor(total) * sizeof(Slot)));
  if (!slots) return false;
  if (_count == 1) slots[0] = _slots.single;
  _slots.array = slots;
  return true;
}

void QOR3DCustomRep::GPsChanged(QORGraphicPrimitive* const* added, int addedCount,
                                QORGraphicPrimitive* const* removed, int removedCount) {
  ClearDrawInformation(0, true);
  if (!GetObserverHook()) return;
  TextFinder texts;
  for (int i = 0; i < addedCount; ++i) added[i]->Visit(texts);
  for (int i = 0; i < removedCount; ++i) removed[i]->Visit(texts);
  VisSGOccurrenceUpdateData change;
  if (texts.found) {
    change.kind = VisSGFeature_RenderProperties;
    change.parameter = TextProperty;
    VisSGOccurrenceHook::FeatureModified(*this, change);
  }
  change.kind = VisSGFeature_Geometry;
  change.parameter = PrimitivesChanged;
  change.object = added;
  change.objectValue = addedCount;
  change.object2 = removed;
  change.objectValue2 = removedCount;
  VisSGOccurrenceHook::FeatureModified(*this, change);
}

void QOR3DCustomRep::AttributesChanged() {
  ClearDrawInformation(0, true);
  if (!GetObserverHook()) return;
  VisSGOccurrenceUpdateData change;
  change.kind = VisSGFeature_Attributes;
  change.flag1 = 1;
  VisSGOccurrenceHook::FeatureModified(*this, change);
}

HRESULT QOR3DCustomRep::AddGP(QORGraphicPrimitive* gp, const QORGraphicAttributeSet& attributes) {
  const Slot slot{gp, attributes};  // the attributes may be in the array
  if (!gp || gp->IsInEdition() || !MakeRoom(1)) return E_FAIL;
  const int index = _count++;
  Slots()[index] = slot;
  GPsChanged(&gp, 1, nullptr, 0);
  return S_OK;
}

HRESULT QOR3DCustomRep::AddListOfGPs(QORGraphicPrimitive** gps, QORGraphicAttributeSet** attributes,
                                     int count) {
  if (count <= 0 || !gps || !attributes) return E_FAIL;
  for (int i = 0; i < count; ++i) {
    if (!gps[i] || gps[i]->IsInEdition() || !attributes[i]) return E_FAIL;
  }
  if (!MakeRoom(count)) return E_FAIL;
  const int first = std::exchange(_count, _count + count);
  for (int i = 0; i < count; ++i) {
    Slots()[first + i] = {gps[i], *attributes[i]};
    std::free(attributes[i]);
  }
  GPsChanged(gps, count, nullptr, 0);
  return S_OK;
}

int QOR3DCustomRep::FindLast(const QORGraphicPrimitive* gp) const {
  int index = _count - 1;
  while (index >= 0 && Slots()[index].gp != gp) --index;
  return index;
}

HRESULT QOR3DCustomRep::RemoveGP(QORGraphicPrimitive* gp) {
  const int index = gp && !gp->IsInEdition() ? FindLast(gp) : -1;
  if (index < 0) return E_FAIL;
  Slot* const slots = Slots();
  std::move(slots + index + 1, slots + _count, slots + index);
  if (--_count == 1) {
    _slots.single = Slot(slots[0]);
    std::free(slots);
  }
  // The caller gets the rep's reference; another slot needs one of its own.
  if (FindLast(gp) >= 0) gp->AddRef();
  GPsChanged(nullptr, 0, &gp, 1);
  return S_OK;
}

HRESULT QOR3DCustomRep::Modify(QORGraphicPrimitive* oldGP, QORGraphicPrimitive* newGP,
                               const QORGraphicAttributeSet* attributes) {
  const int index = oldGP && newGP ? FindLast(oldGP) : -1;
  if (index < 0 || oldGP->IsInEdition() || newGP->IsInEdition()) return E_FAIL;
  Slot& slot = Slots()[index];
  slot.gp = newGP;
  if (attributes) slot.attributes = *attributes;
  if (oldGP != newGP && FindLast(oldGP) >= 0) oldGP->AddRef();
  GPsChanged(&newGP, 1, &oldGP, 1);
  return S_OK;
}

int QOR3DCustomRep::GetGPSize() const {
  return _count;
}

QORGraphicPrimitive* QOR3DCustomRep::GetGP(int index) const {
  return index >= 0 && index < _count ? Slots()[index].gp : nullptr;
}

QORGraphicPrimitive* QOR3DCustomRep::GetGeomElement(int index) {
  return GetGP(index);
}

int QOR3DCustomRep::GetGeomIndex(const QORGraphicPrimitive* gp) {
  for (int i = 0; gp && i < _count; ++i) {
    if (Slots()[i].gp == gp) return i;
  }
  return -1;
}

const QORGraphicAttributeSet& QOR3DCustomRep::GetAttribut(int index) const {
  static constexpr QORGraphicAttributeSet defaults;
  if (_count == 0) return defaults;
  return Slots()[index >= 0 && index < _count ? index : 0].attributes;
}

HRESULT QOR3DCustomRep::GetAttribut(int index, QORGraphicAttributeSet& attributes) const {
  attributes = GetAttribut(index);
  return S_OK;
}

HRESULT QOR3DCustomRep::SetAttribut(int index, const QORGraphicAttributeSet& attributes) {
  if (index < 0 || index >= _count || Slots()[index].attributes == attributes) return S_OK;
  Slots()[index].attributes = attributes;
  AttributesChanged();
  return S_OK;
}

void QOR3DCustomRep::SetPickMode(unsigned unpickable) {
  QORGraphicAttributeSet attributes = GetRepGAS();
  attributes.SetPickMode(unpickable & 1);
  SetGraphicAttributeSet(attributes);
  for (int i = 0; i < _count; ++i) Slots()[i].attributes.SetPickMode(unpickable & 1);
}

void QOR3DCustomRep::UpdateTextureCoordinates(QORMappingOperator* mapping) {
  if (!mapping) return;
  for (int i = _count - 1; i >= 0; --i) Slots()[i].gp->ComputeTextureCoordinates(*mapping);
  if (GetIsValidTC()) return;
  ClearDrawInformation(0, true);
  NotifyObservers(TextureCoordinatesChanged);
  SetIsValidTC(1);
}
