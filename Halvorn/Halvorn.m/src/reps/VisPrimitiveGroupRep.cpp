#include "reps/VisPrimitiveGroupRep.h"

#include <algorithm>
#include <ranges>

#include "adapters/VisSG3DNodeAdapter.h"
#include "graph/QORSupportTypes.h"
#include "occurrence/VisSGObservableStatus.h"
#include "render/QORRender.h"

QORImplementClass(VisPrimitiveGroupRep, QOR3DRep);

namespace {

void* ToEntry(intptr_t index) {
  return reinterpret_cast<void*>(index);
}

VisPrimitive* ToPrimitive(IVisSGPrimitive* primitive) {
  void* found = nullptr;
  if (!primitive || FAILED(primitive->QueryInterface(IID_IVisSGCustomPrimitive, &found))) return nullptr;
  primitive->Release();
  return static_cast<VisPrimitive*>(primitive->GetObject());
}

// Iterates from the last primitive to the first.
class Adapter final : public VisSG3DNodeAdapter<IVisSG3DPrimitiveGroup> {
 public:
  HRESULT StartIteration(void*& state) override {
    state = ToEntry(Group().GetVisPrimitiveSize());
    return S_OK;
  }
  HRESULT GetNext(void*& state, void*& entry) override {
    const intptr_t left =
        std::min<intptr_t>(reinterpret_cast<intptr_t>(state), Group().GetVisPrimitiveSize());
    if (left <= 0) return E_FAIL;
    state = entry = ToEntry(left - 1);
    return S_OK;
  }
  HRESULT EndIteration(void*& state) override {
    state = ToEntry(-1);
    return S_OK;
  }
  HRESULT GetPrimitive(void* entry, IVisSGPrimitive*& out) override {
    const VisPrimitive* const primitive =
        Group().GetVisPrimitive(static_cast<int>(reinterpret_cast<intptr_t>(entry)));
    if (primitive) out = primitive->GetIVisSGCustomPrimitive();
    return primitive ? S_OK : E_FAIL;
  }
  HRESULT GetPrimitiveAttribute(void* entry, _VisAttributeID id, _VisDataType type, void* value) override {
    return Group().GetPrimitiveAttribute(entry, id, type, value);
  }
  HRESULT SetPrimitiveAttribute(void* entry, _VisAttributeID id, _VisDataType type, void* value) override {
    return Group().SetPrimitiveAttribute(entry, id, type, value);
  }
  HRESULT AddPrimitive(IVisSGPrimitive* added, void*& entry) override {
    VisPrimitive* const primitive = ToPrimitive(added);
    if (!primitive) return added ? E_FAIL : E_INVALIDARG;
    entry = ToEntry(Group().GetVisPrimitiveSize());
    Group().AddVisPrimitive(QORHold(primitive).release(), *QORHolder<VisAttribute>(new VisAttribute));
    return S_OK;
  }
  HRESULT RemovePrimitive(IVisSGPrimitive* removed) override {
    const int count = Group().GetVisPrimitiveSize();
    Group().RemoveVisPrimitive(ToPrimitive(removed));
    if (Group().GetVisPrimitiveSize() == count) return removed ? E_FAIL : E_INVALIDARG;
    removed->Release();
    return S_OK;
  }
  HRESULT SetBoundingElement(const QOR3DBoundingSphere& sphere) override {
    Group().SetBoundingElement(sphere);
    return S_OK;
  }

 private:
  VisPrimitiveGroupRep& Group() { return *static_cast<VisPrimitiveGroupRep*>(Rep()); }
};

// Kinds of elements: 0 is drawn in every view mode, 1 with edges, the others with surfaces.
bool IsInViewMode(const QORRender& render, unsigned kind) {
  return kind == 0 || render.ViewMode(kind == 1 ? QORViewEdges : QORViewFaces);
}

}  // namespace

VisPrimitiveGroupRep::VisPrimitiveGroupRep() = default;
VisPrimitiveGroupRep::~VisPrimitiveGroupRep() = default;

VisPrimitiveGroupRep* VisPrimitiveGroupRep::CreateRep() {
  auto* const rep = new VisPrimitiveGroupRep;
  if (rep) VisSGObservableStatus::SetObservable(*rep, 1);
  return rep;
}

void* VisPrimitiveGroupRep::operator new(size_t size) noexcept {
  return VisSGAllocate<Adapter>(size);
}
void VisPrimitiveGroupRep::operator delete(void* rep) {
  VisSGFree(rep);
}

HRESULT VisPrimitiveGroupRep::QueryInterface(const IID& iid, void** out) {
  const bool isOwn = iid == IID_IVisSG3DPrimitiveGroup || iid == IID_IVisSG3DPrimitiveIterator;
  return QOR3DRep::QueryInterface(isOwn ? IID_IVisSGNode : iid, out);
}

IVisSG3DPrimitiveGroup* VisPrimitiveGroupRep::GetIVisSG3DPrimitiveGroup() const {
  return static_cast<IVisSG3DPrimitiveGroup*>(GetInterface());
}

void VisPrimitiveGroupRep::AddVisPrimitive(VisPrimitive* primitive, const VisAttribute& attribute) {
  if (!primitive) return;
  _entries.push_back({QORHolder<VisPrimitive>(primitive), QORHold(const_cast<VisAttribute*>(&attribute))});
  ClearDrawInformation();
}

void VisPrimitiveGroupRep::RemoveVisPrimitive(VisPrimitive* primitive) {
  const auto entry = std::ranges::find(_entries | std::views::reverse, primitive,
                                       [](const Entry& other) { return other.primitive.get(); });
  if (entry == _entries.rend()) return;
  static_cast<void>(entry->primitive.release());
  _entries.erase(std::next(entry).base());
  ClearDrawInformation();
}

VisPrimitive* VisPrimitiveGroupRep::GetVisPrimitive(int index) const {
  return index >= 0 && index < GetVisPrimitiveSize() ? QORHold(_entries[index].primitive.get()).release()
                                                     : nullptr;
}

VisAttribute* VisPrimitiveGroupRep::FindAttribute(const void* entry) const {
  const auto index = reinterpret_cast<uintptr_t>(entry);
  return index < _entries.size() ? _entries[index].attribute.get() : nullptr;
}

HRESULT VisPrimitiveGroupRep::GetPrimitiveAttribute(const void* entry, _VisAttributeID id, _VisDataType type,
                                                    void* value) const {
  const VisAttribute* const attribute = FindAttribute(entry);
  return attribute ? attribute->GetValue(id, type, value) : E_FAIL;
}

HRESULT VisPrimitiveGroupRep::SetPrimitiveAttribute(const void* entry, _VisAttributeID id, _VisDataType type,
                                                    void* value) {
  VisAttribute* const attribute = FindAttribute(entry);
  const HRESULT result = attribute ? attribute->SetValue(id, type, value) : E_FAIL;
  if (SUCCEEDED(result) && id != VisAttributeID_InstanceCount) ClearDrawInformation();
  return result;
}

void VisPrimitiveGroupRep::DrawShading(QORRender& render, int inside) {
  if (!OkToDraw(render, &inside)) return;
  for (int i = 0; i < GetVisPrimitiveSize(); ++i) {
    const auto& [primitive, attribute] = _entries[i];
    const QORGraphicAttributeSet& set = *attribute->GetGAS();
    if (IsInViewMode(render, set.GetType()) && render.IsDrawable(set, i) && render.IsDrawable(*attribute, i))
      primitive->Draw(render);
  }
}
