#include "primitives/VisPrimitive.h"

#include "Engine/VisCore.h"
#include "System/QORFatalError.h"
#include "System/QORReferenceCount.h"
#include "adapters/VisSGAdapter.h"
#include "base/QORVisualizationScheduler.h"
#include "drawinfo/QORVisGPUStorageManager.h"
#include "render/QORRender.h"

namespace {

class Adapter final : public VisSGPrimitiveAdapter<IVisSGCustomPrimitive, VisPrimitive> {
 public:
  HRESULT GetVerticesDescription(VisVerticesDescription*& vertices) override {
    return Adapted()->GetVerticesDescription(vertices);
  }
  HRESULT GetNumberOfIndicesDescription(unsigned& count) override {
    return Adapted()->GetNumberOfIndicesDescription(count);
  }
  HRESULT RetrieveIndicesDescription(unsigned index, VisIndicesDescription*& indices,
                                     unsigned& drawType) override {
    return Adapted()->RetrieveIndicesDescription(index, indices, drawType);
  }
};

}  // namespace

void* VisPrimitive::operator new(size_t size) noexcept {
  return VisSGAllocate<Adapter>(size);
}
void VisPrimitive::operator delete(void* primitive) {
  VisSGFree(primitive);
}

VisPrimitive::~VisPrimitive() {
  QORAssertFatal(_references == 1);
  if (_vertices) _vertices->Release();
  for (const IndexSet& set : _indexSets) {
    if (set.indices) set.indices->Release();
  }
  constexpr unsigned PrimitiveSpace = 2;
  if (_storage != 0) QORVisGPUStorageManager::sFreeStorageInAllManagers(_storage, PrimitiveSpace);
}

HRESULT VisPrimitive::QueryInterface(const GUID& iid, void** out) {
  if (iid != IID_IVisSGPrimitive && iid != IID_IVisSG3DPrimitive && iid != IID_IVisSGTessellatedPrimitive &&
      iid != IID_IVisSGCustomPrimitive)
    return E_FAIL;
  AddRef();
  *out = GetInterface();
  return S_OK;
}

uint32_t VisPrimitive::Release() {
  if (const uint32_t left = QORReleaseUnlessLast(_references)) return left;
  if (!QORVisualizationScheduler::DestroyVisPrimitive(this)) delete this;
  return 0;
}

IVisSGObject* VisPrimitive::GetInterface() const {
  return VisSGInterfaceOf(this);
}
IVisSGCustomPrimitive* VisPrimitive::GetIVisSGCustomPrimitive() const {
  return static_cast<IVisSGCustomPrimitive*>(GetInterface());
}

void VisPrimitive::Draw(QORRender& render) {
  render.DrawVisPrimitive(*this);
}

HRESULT VisPrimitive::SetVerticesDescription(VisVerticesDescription* vertices) {
  if (!vertices) return E_FAIL;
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
  if (indices) indices->AddRef();
  return S_OK;
}
