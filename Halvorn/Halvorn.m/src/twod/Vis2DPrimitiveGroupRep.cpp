/*
 * Keeps pairs of a primitive and its attributes and draws them in the order they came in. The
 * adapter answers the scene graph interface by calling back into the group, with list indexes as
 * iteration items, so both ways of access share one list and the same bounds checks. Each pair
 * owns a reference on both objects, and the getters hand out further ones for the caller to
 * release. Adding and removing both tell of a change of shape.
 */
#include "twod/Vis2DPrimitiveGroupRep.h"

#include "System/QORCheck.h"
#include "adapters/VisSG2DNodeAdapter.h"
#include "adapters/VisSGIndexIteration.h"
#include "drawinfo/vImplDrawableUtils.h"
#include "graph/QORRepChange.h"
#include "render/QORRender.h"

using Group = Vis2DPrimitiveGroupRep;

QORImplementClass(Vis2DPrimitiveGroupRep, QOR2DRep);

namespace {

class Adapter final : public VisSG2DNodeAdapter<IVisSG2DPrimitiveGroup> {
 public:
  HRESULT StartIteration(void*& state) override { return VisSGIndexIteration::Start(state, Count()); }
  HRESULT GetNext(void*& state, void*& item) override {
    return VisSGIndexIteration::GetNext(state, Count(), item);
  }
  HRESULT EndIteration(void*& state) override { return VisSGIndexIteration::End(state); }

  HRESULT GetPrimitive(void* item, IVisSGPrimitive*& primitive) override {
    const int index = VisSGIndexIteration::ToIndex(item);
    // A negative index stops here, because GetVisPrimitive would take it for the size of the list.
    const VisPrimitive* const held = index < 0 ? nullptr : Own().GetVisPrimitive(index);
    if (held) primitive = held->GetIVisSGCustomPrimitive();
    return held ? S_OK : E_FAIL;
  }
  HRESULT GetPrimitiveAttribute(void* item, _VisAttributeID id, _VisDataType type, void* value) override {
    const int index = VisSGIndexIteration::ToIndex(item);
    // The holder gives back the reference that GetAttribut took.
    return index < 0 ? E_FAIL : QORHolder<VisAttribute>(Own().GetAttribut(index))->GetValue(id, type, value);
  }

  HRESULT AddPrimitive(IVisSGPrimitive* primitive, const QORGraphicAttributeSet& set) override {
    VisPrimitive* const added = VisPrimitive::From(primitive);
    if (!added) return primitive ? E_FAIL : E_INVALIDARG;
    // AddVisPrimitive takes a reference of its own, so the attribute outlives this holder.
    const QORHolder<VisAttribute> attribute(new VisAttribute);
    attribute->SetGAS(set);
    Own().AddVisPrimitive(added, *attribute);
    return S_OK;
  }
  HRESULT RemovePrimitive(IVisSGPrimitive* primitive) override {
    const int count = Count();
    Own().RemoveVisPrimitive(VisPrimitive::From(primitive));
    // RemoveVisPrimitive answers nothing, so a shorter list, say 2 after 3, stands for success.
    return Count() < count ? S_OK : primitive ? E_FAIL : E_INVALIDARG;
  }
  HRESULT SetBoundingElement(const QOR2DBoundingBox& box) override {
    Own().SetBoundingElement(box);
    return S_OK;
  }

 private:
  Group& Own() { return *static_cast<Group*>(Rep()); }
  int Count() { return Own().GetVisPrimitiveSize(); }
};

}  // namespace

Group::Vis2DPrimitiveGroupRep() = default;
Group::~Vis2DPrimitiveGroupRep() = default;

Group* Group::CreateRep() {
  auto* const rep = new Group;
  // Null after a failed allocation: operator new is noexcept, so no constructor runs and nothing
  // is thrown.
  if (rep) vImplDrawableUtils::MarkRepAsObservableAndCreateDrawInfo(*rep);
  return rep;
}

void* Group::operator new(size_t size) noexcept {
  return VisSGAllocate<Adapter>(size);
}
void Group::operator delete(void* rep) {
  VisSGFree(rep);
}

HRESULT Group::QueryInterface(const IID& iid, void** out) {
  // Both ids of the group get what the base gives for a node.
  const bool isOwn = iid == IID_IVisSG2DPrimitiveGroup || iid == IID_IVisSG2DPrimitiveIterator;
  return QOR2DRep::QueryInterface(isOwn ? IID_IVisSGNode : iid, out);
}

IVisSG2DPrimitiveGroup* Group::GetIVisSG2DPrimitiveGroup() const {
  return static_cast<IVisSG2DPrimitiveGroup*>(GetInterface());
}

void Group::AddVisPrimitive(VisPrimitive* ipVisPrimitive, const VisAttribute& attribute) {
  if (!QORCheckPointer(ipVisPrimitive)) return;
  // The caller's attribute is shared, not copied, and the const is cast away for its reference
  // count.
  m_List.emplace_back(QORHold(ipVisPrimitive), QORHold(const_cast<VisAttribute*>(&attribute)));
  QORTellChange(*this, QORChange::Shape);
}

void Group::RemoveVisPrimitive(VisPrimitive* primitive) {
  const auto itr = std::ranges::find(m_List, primitive, [](const auto& entry) { return entry.first.get(); });
  if (!primitive || !QORCheckTrue(itr != m_List.end())) return;
  const auto removed = std::move(*itr);  // frames that are recorded may draw it yet
  m_List.erase(itr);
  // The local still holds both references here; with erase alone they would be gone before the
  // change is told.
  QORTellChange(*this, QORChange::Shape);
}

VisPrimitive* Group::GetVisPrimitive(int iIndex) const {
  // With 3 entries, -1 becomes 3, which fails the check below like an index past the end.
  if (iIndex < 0) iIndex = GetVisPrimitiveSize();
  return QORCheckTrue(iIndex < GetVisPrimitiveSize()) ? QORHold(m_List[iIndex].first.get()).release()
                                                      : nullptr;
}

VisAttribute* Group::GetAttribut(int iIndex) const {
  if (iIndex < 0) iIndex = GetVisPrimitiveSize();
  return QORCheckTrue(iIndex < GetVisPrimitiveSize()) ? QORHold(m_List[iIndex].second.get()).release()
                                                      : VisAttribute::GetDefault();
}

void Group::DrawShading(QORRender& render, int inside) {
  if (!OkToDraw(render, inside)) return;
  for (int i = 0; i < GetVisPrimitiveSize(); ++i) {
    // A refused entry is skipped, and those after it still get their turn.
    if (render.IsDrawable(*m_List[i].second, i)) m_List[i].first->Draw(render);
  }
}
