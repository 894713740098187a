/*
 * Holds the vertices and index sets of a custom primitive and hands them out as items, one for
 * each index set whose draw type fits a mask. The scene graph reaches it through Adapter, which
 * forwards the iteration calls. An iteration runs from StartIteration through repeated GetNext to
 * EndIteration, with its state in a Cursor on the heap. The primitive counts its own references
 * and holds one on each description it stores.
 */
#include "primitives/VisPrimitive.h"

#include "Engine/VisCore.h"
#include "System/QORFatalError.h"
#include "System/QORReferenceCount.h"
#include "adapters/VisSGCustomPrimitiveAdapter.h"
#include "base/QORVisualizationScheduler.h"
#include "drawinfo/QORVisGPUStorageManager.h"
#include "mesh/VisPrimitiveTree.h"
#include "primitives/VisPrimitiveItem.h"
#include "render/QORRender.h"

namespace {

class Adapter final : public VisSGCustomPrimitiveAdapter<IVisSGCustomPrimitive, VisPrimitive> {
 public:
  HRESULT StartIteration(void*& state, unsigned mask) override {
    return Adapted()->StartIteration(state, mask);
  }
  HRESULT GetNext(void*& state, VisSGPrimitiveItem*& item) override {
    return Adapted()->GetNext(state, item);
  }
  HRESULT EndIteration(void*& state) override { return Adapted()->EndIteration(state); }
};

// The state behind the void pointer of an iteration: how many index sets are still to be looked
// at, and which draw types are wanted.
struct Cursor {
  size_t remaining;
  unsigned mask;
};

}  // namespace

void* VisPrimitive::operator new(size_t size) noexcept {
  return VisSGAllocate<Adapter>(size);
}
void VisPrimitive::operator delete(void* primitive) {
  VisSGFree(primitive);
}

VisPrimitive::~VisPrimitive() {
  // Release doesn't count down the last reference, so a primitive that ends properly still has 1
  // here.
  QORAssertFatal(_uiRefCounter == 1);
  VisPrimitiveTree::Forget(*this);
  if (_vertices) _vertices->Release();
  for (const IndexSet& set : _indexSets) {
    if (set.indices) set.indices->Release();
  }
  if (_storage != 0)
    QORVisGPUStorageManager::sFreeStorageInAllManagers(_storage, QORVisGPUStorageManager::s_PrimitiveType);
}

HRESULT VisPrimitive::QueryInterface(const GUID& iid, void** out) {
  if (iid != IID_IVisSGPrimitive && iid != IID_IVisSG3DPrimitive && iid != IID_IVisSGTessellatedPrimitive &&
      iid != IID_IVisSGCustomPrimitive)
    return E_FAIL;
  // The four interfaces share one pointer, and the caller gets a reference with it. Other
  // identifiers leave `out` untouched.
  AddRef();
  *out = GetInterface();
  return S_OK;
}

uint32_t VisPrimitive::Release() {
  // With two references this answers 1 and the primitive lives on; with one it goes on to Destroy
  // and answers 0.
  if (const uint32_t left = QORReleaseUnlessLast(_uiRefCounter)) return left;
  Destroy();
  return 0;
}

void VisPrimitive::Destroy() {
  // The scheduler is asked first; the primitive is deleted here just when it declines.
  if (!QORVisualizationScheduler::DestroyVisPrimitive(this)) delete this;
}

IVisSGObject* VisPrimitive::GetInterface() const {
  return VisSGInterfaceOf(this);
}
IVisSGCustomPrimitive* VisPrimitive::GetIVisSGCustomPrimitive() const {
  return static_cast<IVisSGCustomPrimitive*>(GetInterface());
}

VisPrimitive* VisPrimitive::From(IVisSGObject* object) {
  void* found = nullptr;
  // The query serves as a test of the type. The reference it brings is released at once, so the
  // caller gets a pointer without one.
  if (!object || FAILED(object->QueryInterface(IID_IVisSGCustomPrimitive, &found))) return nullptr;
  object->Release();
  return static_cast<VisPrimitive*>(object->GetObject());
}

void VisPrimitive::Draw(QORRender& render) {
  render.DrawVisPrimitive(*this);
}

HRESULT VisPrimitive::SetVerticesDescription(VisVerticesDescription* vertices) {
  if (!vertices) return E_FAIL;
  // The new description is referenced before the old one is released; otherwise setting the same
  // one again could destroy it.
  vertices->AddRef();
  if (_vertices) _vertices->Release();
  _vertices = vertices;
  return S_OK;
}

HRESULT VisPrimitive::GetVerticesDescription(VisVerticesDescription*& vertices) const {
  if (!_vertices) return E_FAIL;
  _vertices->AddRef();
  vertices = _vertices;
  return S_OK;
}

HRESULT VisPrimitive::StoreIndicesDescription(VisIndicesDescription* indices, unsigned drawType) {
  // A draw type of 0 has no bit in common with any mask, so GetNext would never yield such a set.
  // Null indices are accepted.
  if (drawType == 0) return E_FAIL;
  if (indices) indices->AddRef();
  _indexSets.push_back({indices, drawType});
  return S_OK;
}

HRESULT VisPrimitive::GetNumberOfIndicesDescription(unsigned& count) const {
  count = static_cast<unsigned>(_indexSets.size());
  return S_OK;
}

HRESULT VisPrimitive::RetrieveIndicesDescription(unsigned index, VisIndicesDescription*& indices,
                                                 unsigned& drawType) const {
  if (index >= _indexSets.size()) return E_INVALIDARG;
  indices = _indexSets[index].indices;
  drawType = _indexSets[index].drawType;
  // The caller owns this reference. A set without indices gives null along with S_OK.
  if (indices) indices->AddRef();
  return S_OK;
}

HRESULT VisPrimitive::StartIteration(void*& cursor, unsigned mask) const {
  // On failure no cursor is made, so there is nothing to end. After success EndIteration has to be
  // called, or the cursor leaks.
  if (!_vertices || _indexSets.empty()) return E_FAIL;
  cursor = new Cursor{_indexSets.size(), mask};
  return S_OK;
}

HRESULT VisPrimitive::GetNext(void*& cursor, VisSGPrimitiveItem*& item) const {
  if (!cursor) return E_INVALIDARG;
  auto& [remaining, mask] = *static_cast<Cursor*>(cursor);
  while (remaining > 0) {
    // Counts down, so the set stored last comes first: of three sets, number 2, then 1, then 0.
    // Sets that share no bit with the mask are passed over, and E_FAIL marks the end.
    const IndexSet& set = _indexSets[--remaining];
    if (!(set.drawType & mask)) continue;
    item = new VisPrimitiveItem(set.indices, _vertices, set.drawType);
    return S_OK;
  }
  return E_FAIL;
}

HRESULT VisPrimitive::EndIteration(void*& cursor) const {
  if (!cursor) return E_INVALIDARG;
  // The cursor must not be used again after this.
  delete static_cast<Cursor*>(cursor);
  return S_OK;
}
