/*
 * Keeps primitives and their attributes in one vector, and offers it in two ways: by index to
 * callers of the class, and through Adapter to the render engine as a scene graph group. Both ways
 * end in the same entries, but differ in who owns the references. An entry handed to the engine is
 * its index, so a removal shifts those behind it. Changes are told through QORTellChange with the
 * narrowest kind that fits, since a change of shape costs the draw information, which is rebuilt
 * on demand.
 */
#include "reps/VisPrimitiveGroupRep.h"

#include <algorithm>
#include <set>

#include "adapters/VisSG3DNodeAdapter.h"
#include "adapters/VisSGIndexIteration.h"
#include "base/QORSizeInBytes.h"
#include "drawinfo/vDrawInformation.h"
#include "drawinfo/vImplDrawableUtils.h"
#include "graph/QORLastLink.h"
#include "graph/QORRepChange.h"
#include "primitives/QORGraphicPrimitive.h"
#include "primitives/QORMadePrimitives.h"
#include "primitives/VisInstanceRun.h"
#include "reps/QORRepGeometry.h"
#include "reps/VisPickingAlgorithm.h"

QORImplementClass(VisPrimitiveGroupRep, QOR3DRep);

using VisSGIndexIteration::ToIndex;

namespace {

// The scene graph face of a rep. It has no state of its own: calls go on to the rep, which also
// decides about failures. The one exception is SetBoundingElement, which returns nothing there and
// so reports S_OK here.
class Adapter final : public VisSG3DNodeAdapter<IVisSG3DPrimitiveGroup> {
 public:
  HRESULT StartIteration(void*& state) override { return Group().StartIteration(state); }
  HRESULT GetNext(void*& state, void*& entry) override { return Group().GetNext(state, entry); }
  HRESULT EndIteration(void*& state) override { return Group().EndIteration(state); }
  HRESULT GetPrimitive(void* entry, IVisSGPrimitive*& out) override {
    return Group().GetPrimitive(entry, out);
  }
  HRESULT GetPrimitiveAttribute(void* entry, _VisAttributeID id, _VisDataType type, void* value) override {
    return Group().GetPrimitiveAttribute(entry, id, type, value);
  }
  HRESULT SetPrimitiveAttribute(void* entry, _VisAttributeID id, _VisDataType type, void* value) override {
    return Group().SetPrimitiveAttribute(entry, id, type, value);
  }
  HRESULT AddPrimitive(IVisSGPrimitive* added, void*& entry) override {
    return Group().AddPrimitive(added, entry);
  }
  HRESULT RemovePrimitive(IVisSGPrimitive* removed) override { return Group().RemovePrimitive(removed); }
  HRESULT SetBoundingElement(const QOR3DBoundingSphere& sphere) override {
    Group().SetBoundingElement(sphere);
    return S_OK;
  }

 private:
  // The cast holds because this class is placed only by VisPrimitiveGroupRep::operator new, so the
  // rep behind it is of that class or derived from it.
  VisPrimitiveGroupRep& Group() { return *static_cast<VisPrimitiveGroupRep*>(Rep()); }
};

// The buffers that something holds, each once.
class Buffers {
 public:
  // Takes over the reference; null is allowed.
  void Add(VisRawBuffer* buffer) {
    // The set keeps bare addresses for comparison. Positions and normals that share one buffer of
    // 1200 bytes add 1200, not 2400.
    const QORHolder<VisRawBuffer> held(buffer);
    if (buffer && _known.insert(buffer).second) _bytes += buffer->GetSizeInBytes();
  }
  void AddAllOf(const VisPrimitive& primitive) {
    VisRawBuffer* buffer = nullptr;
    unsigned count = 0, ignored, offset, stride;
    _VisDataType type;
    VisVerticesDescription* found = nullptr;
    primitive.GetVerticesDescription(found);
    const QORHolder<VisVerticesDescription> vertices(found);
    // Without vertices the count stays 0, and the loop below doesn't touch the null holder.
    if (vertices) vertices->GetNumberOfComponents(count);
    for (unsigned i = 0; i < count; ++i) {
      _VisVertexComponent name;
      _VisVerticesDescriptionCardinality cardinality;
      // Add takes over the reference that a successful call hands out. After a failure the
      // variable may still hold the buffer of the round before, and adding that would release it
      // twice.
      if (SUCCEEDED(
              vertices->GetComponent(i, name, buffer, ignored, ignored, type, offset, cardinality, stride)))
        Add(buffer);
    }
    primitive.GetNumberOfIndicesDescription(count);
    for (unsigned i = 0; i < count; ++i) {
      VisIndicesDescription* indices = nullptr;
      primitive.RetrieveIndicesDescription(i, indices, ignored);
      const QORHolder<VisIndicesDescription> held(indices);
      // Here too the buffer counts only after success, for the same reason.
      if (indices && SUCCEEDED(indices->GetIndices(buffer, ignored, type, offset))) Add(buffer);
    }
  }
  size_t GetBytes() const { return _bytes; }

 private:
  std::set<const VisRawBuffer*> _known;
  size_t _bytes = 0;
};

}  // namespace

VisPrimitiveGroupRep::VisPrimitiveGroupRep() = default;
VisPrimitiveGroupRep::~VisPrimitiveGroupRep() {
  // Names the version of the base: that of this class would tell the observers of a rep that is
  // already being destroyed.
  QORRep::ClearDrawInformation();
}

VisPrimitiveGroupRep* VisPrimitiveGroupRep::CreateRep() {
  auto* const rep = new VisPrimitiveGroupRep;
  // operator new is noexcept, so a failed allocation gives null here instead of an exception, and
  // the constructor is skipped.
  if (rep) vImplDrawableUtils::MarkRepAsObservableAndCreateDrawInfo(*rep);
  return rep;
}

VisPrimitiveGroupRep* VisPrimitiveGroupRep::CreateRep(VisPrimitive* primitive,
                                                      const VisAttribute& attribute) {
  VisPrimitiveGroupRep* const rep = CreateRep();
  // A null primitive is ignored, which leaves an empty group.
  if (rep) rep->AddVisPrimitive(primitive, attribute);
  return rep;
}

void* VisPrimitiveGroupRep::operator new(size_t size) noexcept {
  // Makes room for the adapter along with the rep. Such memory has to go back through VisSGFree,
  // so the two operators belong together.
  return VisSGAllocate<Adapter>(size);
}
void VisPrimitiveGroupRep::operator delete(void* rep) {
  VisSGFree(rep);
}

HRESULT VisPrimitiveGroupRep::QueryInterface(const IID& iid, void** out) {
  // One adapter serves as node, group and iterator. The base knows it as the node, so the two
  // identifiers of this class are asked for under that name.
  const bool isOwn = iid == IID_IVisSG3DPrimitiveGroup || iid == IID_IVisSG3DPrimitiveIterator;
  return QOR3DRep::QueryInterface(isOwn ? IID_IVisSGNode : iid, out);
}

IVisSG3DPrimitiveGroup* VisPrimitiveGroupRep::GetIVisSG3DPrimitiveGroup() const {
  return static_cast<IVisSG3DPrimitiveGroup*>(GetInterface());
}

void VisPrimitiveGroupRep::Destroy() {
  // The draw information goes before the entries, because it holds bare pointers to instance
  // buffers that the attributes keep alive.
  const auto end = [this] {
    ClearDrawInformation();
    _entries.clear();
  };
  if (QOREndContent(*this, end)) QOR3DRep::Destroy();
}

// Entries.

auto VisPrimitiveGroupRep::FindEntry(int index) const -> const Entry* {
  // A negative index becomes a huge unsigned number, so one comparison covers both ends: with 3
  // entries, -1 and 3 both give null.
  return static_cast<size_t>(index) < _entries.size() ? &_entries[index] : nullptr;
}

auto VisPrimitiveGroupRep::FindLastEntry(const VisPrimitive* primitive) -> Entry* {
  // Searches from the back, since the same primitive may be listed more than once. The pointer
  // points into the vector and holds until an entry is added or erased.
  const auto found = std::find_if(_entries.rbegin(), _entries.rend(),
                                  [&](const Entry& entry) { return entry.primitive.get() == primitive; });
  return found != _entries.rend() ? &*found : nullptr;
}

void VisPrimitiveGroupRep::AddVisPrimitive(VisPrimitive* primitive, const VisAttribute& attribute) {
  if (!primitive) return;
  // The primitive's reference is taken over, while the attribute gets a further one. It is shared,
  // not copied: later changes through SetPrimitiveAttribute reach whoever else holds it, which is
  // why the const is cast away.
  _entries.push_back({QORHolder<VisPrimitive>(primitive), QORHold(const_cast<VisAttribute*>(&attribute))});
  ClearDrawInformation();
}

void VisPrimitiveGroupRep::RemoveVisPrimitive(VisPrimitive* primitive) {
  Entry* const entry = FindLastEntry(primitive);
  if (!entry) return;
  // Without this, erase would release the reference that goes back to the caller.
  static_cast<void>(entry->primitive.release());
  // Entries behind it move up: after entry 1 of three is removed, the former entry 2 is found at
  // 1.
  _entries.erase(_entries.begin() + (entry - _entries.data()));
  ClearDrawInformation();
}

void VisPrimitiveGroupRep::Modify(VisPrimitive* oldPrimitive, VisPrimitive* newPrimitive,
                                  VisAttribute* attribute) {
  // A null replacement leaves the list as it is, so that no entry ever holds a null primitive.
  Entry* const entry = newPrimitive ? FindLastEntry(oldPrimitive) : nullptr;
  if (!entry) return;
  // As in RemoveVisPrimitive, the old reference is given back; reset would otherwise release it.
  static_cast<void>(entry->primitive.release());
  entry->primitive.reset(newPrimitive);
  if (attribute) entry->attribute = QORHold(attribute);
  ClearDrawInformation();
}

VisPrimitive* VisPrimitiveGroupRep::GetVisPrimitive(int index) const {
  const Entry* const entry = FindEntry(index);
  // The holder made by QORHold adds a reference, and release passes it to the caller.
  return entry ? QORHold(entry->primitive.get()).release() : nullptr;
}

VisAttribute* VisPrimitiveGroupRep::GetAttribut(int index) const {
  if (_entries.empty()) return VisAttribute::GetDefault();
  return QORHold(_entries[FindEntry(index) ? index : 0].attribute.get()).release();
}

HRESULT VisPrimitiveGroupRep::StartIteration(void*& state) const {
  return VisSGIndexIteration::Start(state, GetVisPrimitiveSize());
}

HRESULT VisPrimitiveGroupRep::GetNext(void*& state, void*& entry) const {
  return VisSGIndexIteration::GetNext(state, GetVisPrimitiveSize(), entry);
}

HRESULT VisPrimitiveGroupRep::EndIteration(void*& state) const {
  return VisSGIndexIteration::End(state);
}

HRESULT VisPrimitiveGroupRep::GetPrimitive(const void* entry, IVisSGPrimitive*& primitive) const {
  // The reference that GetVisPrimitive adds isn't released here: it goes to the caller with the
  // interface. On failure the output stays untouched.
  const VisPrimitive* const held = GetVisPrimitive(ToIndex(entry));
  if (held) primitive = held->GetIVisSGCustomPrimitive();
  return held ? S_OK : E_FAIL;
}

HRESULT VisPrimitiveGroupRep::AddPrimitive(IVisSGPrimitive* primitive, void*& entry) {
  VisPrimitive* const added = VisPrimitive::From(primitive);
  // Tells a primitive of a foreign implementation, E_FAIL, from a null one, E_INVALIDARG.
  if (!added) return primitive ? E_FAIL : E_INVALIDARG;
  // Has to be read before the primitive is added: with 3 entries the new one gets index 3.
  entry = VisSGIndexIteration::ToItem(GetVisPrimitiveSize());
  // AddVisPrimitive takes over a reference, so it is given an extra one and the caller keeps its
  // own. The holder releases the new attribute after the call, when the entry has its own
  // reference to it.
  AddVisPrimitive(QORHold(added).release(), *QORHolder<VisAttribute>(new VisAttribute));
  return S_OK;
}

HRESULT VisPrimitiveGroupRep::RemovePrimitive(IVisSGPrimitive* primitive) {
  // RemoveVisPrimitive returns nothing, so the count tells whether it found the primitive.
  const int count = GetVisPrimitiveSize();
  RemoveVisPrimitive(VisPrimitive::From(primitive));
  if (GetVisPrimitiveSize() == count) return primitive ? E_FAIL : E_INVALIDARG;
  // The reference that AddPrimitive took. RemoveVisPrimitive gave it back instead of releasing it.
  primitive->Release();
  return S_OK;
}

// Attributes.

HRESULT VisPrimitiveGroupRep::GetPrimitiveAttribute(const void* entry, _VisAttributeID id, _VisDataType type,
                                                    void* value) const {
  const Entry* const found = FindEntry(ToIndex(entry));
  return found ? found->attribute->GetValue(id, type, value) : E_FAIL;
}

HRESULT VisPrimitiveGroupRep::SetPrimitiveAttribute(const void* entry, _VisAttributeID id, _VisDataType type,
                                                    void* value) {
  const Entry* const found = FindEntry(ToIndex(entry));
  if (!found) return E_FAIL;
  const HRESULT result = found->attribute->SetValue(id, type, value);
  // A matrix, a mode or a count can change without new draw information, and are told as such.
  // What remains falls through to ClearDrawInformation.
  if (id == VisAttributeID_TextureMatrix) {
    QORTellChange(*this, QORChange::TextureMatrix);
  } else if (id == VisAttributeID_RenderingMode) {
    QORTellChange(*this, QORChange::Settings);
  } else if (id == VisAttributeID_InstanceCount) {
    FollowInstanceCount(ToIndex(entry));
  } else {
    // Relies on the order of the identifiers: those up to Transparent count as settings, except
    // for the kind and the visibility. These are told in addition to the change of shape below.
    if (id <= VisAttributeID_Transparent && id != VisAttributeID_ElementKind && id != VisAttributeID_NoShow)
      QORTellChange(*this, QORChange::Settings);
    ClearDrawInformation();
  }
  return result;
}

// Animations change the count in every frame: the draw information stays.
void VisPrimitiveGroupRep::FollowInstanceCount(int index) {
  // Without draw information there is nothing to bring up to date.
  if (vDrawInformation* const info = vImplDrawableUtils::GetRepDrawInformation(*this, 0)) {
    // The pool has one look for each entry. If it is shorter than the list, as with 2 looks and
    // index 2, it can't be patched and is dropped as a whole.
    if (static_cast<size_t>(index) >= info->GetPoolSize(DrawRecord::SGXaPool)) return ClearDrawInformation();
    vGfxAttribSGXa& look = info->GetSGXaAttribPool()[index];
    // The caller has found this entry already, so the index is within the list.
    VisAttribute& attribute = *_entries[index].attribute;
    attribute.GetValue(VisAttributeID_InstanceCount, VisDataType_UInt32, &look.instanceCount);
    VisRawBuffer* buffer = nullptr;
    // GetValue hands out a reference, which the temporary holder drops at the end of the
    // statement.
    if (SUCCEEDED(attribute.GetValue(VisAttributeID_InstanceBuffer, VisDataType_Pointer, &buffer)))
      look.instanceBuffer = QORHolder<VisRawBuffer>(buffer).get();  // the attribute keeps it
  }
  // Other copies cover another space, even though the shape of a single one is the same.
  QORTellChange(*this, QORChange::Extent);
}

void VisPrimitiveGroupRep::SetPickMode(unsigned unpickable) {
  QORGraphicAttributeSet attributes = GetRepGAS();
  attributes.SetPickMode(unpickable);
  SetGraphicAttributeSet(attributes);
  // Draws and picks go by the attribute of the entry, so a change to the rep's own set alone
  // wouldn't reach them.
  for (const Entry& entry : _entries)
    entry.attribute->SetValue(VisAttributeID_PickMode, VisDataType_UInt32, &unpickable);
}

void VisPrimitiveGroupRep::SetPickingAlgorithm(VisPickingAlgorithm* algorithm) {
  _pickingAlgorithm = QORHold(algorithm);
}

void VisPrimitiveGroupRep::SetBoundingElement(const QOR3DBoundingSphere& sphere) {
  // The base stores the sphere first, so that observers who ask for it meet the new one.
  QOR3DRep::SetBoundingElement(sphere);
  QORTellChange(*this, QORChange::Extent);
}

unsigned VisPrimitiveGroupRep::GetSizeInBytes(int mode) {
  // Shared by the whole loop, so that a buffer used by several entries counts once.
  Buffers buffers;
  for (const Entry& entry : _entries) {
    VisRawBuffer* instances = nullptr;
    // Add takes over the reference that GetValue hands out.
    if (SUCCEEDED(entry.attribute->GetValue(VisAttributeID_InstanceBuffer, VisDataType_Pointer, &instances)))
      buffers.Add(instances);
    buffers.AddAllOf(*entry.primitive);
  }
  const size_t objects = _entries.size() * (sizeof(VisPrimitive) + sizeof(VisAttribute));
  return QORSizeInBytes(mode, sizeof *this, _entries.size() * sizeof(Entry) + buffers.GetBytes(), objects,
                        [this](int m) { return QOR3DRep::GetSizeInBytes(m); });
}

void VisPrimitiveGroupRep::ClearDrawInformation() {
  QORTellChange(*this, QORChange::Shape);
}

vDrawInformation* VisPrimitiveGroupRep::GetDrawInformation() {
  return vImplDrawableUtils::NeedDrawInformation(*this);
}

void VisPrimitiveGroupRep::ListGeometry(QORRepGeometry& geometry) {
  for (const Entry& entry : _entries) {
    VisAttribute& attribute = *entry.attribute;
    // Shared with the function below, which the geometry may call after this loop has ended.
    const auto instances = std::make_shared<VisInstanceRun>();
    const bool isRepeated =
        instances->ReadFrom([&](auto... arguments) { return attribute.GetValue(arguments...); });
    const auto place = [instances](size_t copy, QOR4x4Matrix& matrix) {
      return instances->Place(static_cast<unsigned>(copy), matrix);
    };
    auto primitives = QORMakePrimitives(*entry.primitive);
    // The primitive couldn't be listed, so whoever reads the geometry must know that something is
    // absent.
    if (primitives.empty()) geometry.SetIncomplete();
    for (QORHolder<QORGraphicPrimitive>& made : primitives) {
      // Placements go with each primitive made: an entry that yields 2 of them and has 100
      // instances is added twice, with 100 places each.
      if (isRepeated)
        geometry.Add(std::move(made), *attribute.GetGAS(), instances->count, place);
      else
        geometry.Add(std::move(made), *attribute.GetGAS());
    }
  }
}
