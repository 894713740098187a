// The scene-graph factory of the process. It makes primitives and groups of them in 3D.
#include <utility>
#include <vector>

#include "Engine/IVisSG.h"
#include "Engine/VisCore.h"
#include "Engine/VisSceneGraphFactory.h"
#include "reps/VisPrimitiveGroupRep.h"

namespace {

class VisSGPrimitiveDescriptionImpl final : public VisSGPrimitiveDescription {
 public:
  HRESULT SetVerticesDescription(VisVerticesDescription* vertices) override {
    if (!vertices) return E_INVALIDARG;
    _vertices = QORHold(vertices);
    return S_OK;
  }
  HRESULT GetVerticesDescription(VisVerticesDescription*& vertices) override {
    if (!_vertices) return E_FAIL;
    vertices = QORHold(_vertices.get()).release();
    return S_OK;
  }
  HRESULT AddIndicesDescription(VisIndicesDescription* indices, unsigned drawType) override {
    _indexSets.emplace_back(QORHold(indices), drawType);
    return S_OK;
  }
  HRESULT GetNumberOfIndicesDescription(unsigned& count) override {
    count = static_cast<unsigned>(_indexSets.size());
    return S_OK;
  }
  HRESULT GetIndicesDescription(unsigned index, VisIndicesDescription*& indices,
                                unsigned& drawType) override {
    if (index >= _indexSets.size()) return E_INVALIDARG;
    indices = QORHold(_indexSets[index].first.get()).release();
    drawType = _indexSets[index].second;
    return S_OK;
  }

 private:
  QORHolder<VisVerticesDescription> _vertices;
  std::vector<std::pair<QORHolder<VisIndicesDescription>, unsigned>> _indexSets;
};

// Needs vertices and an index set that the primitive takes.
HRESULT Fill(VisPrimitive& primitive, VisSGPrimitiveDescription& description) {
  VisVerticesDescription* vertices = nullptr;
  unsigned count = 0;
  if (FAILED(description.GetVerticesDescription(vertices))) return E_FAIL;
  if (FAILED(primitive.SetVerticesDescription(QORHolder<VisVerticesDescription>(vertices).get())))
    return E_FAIL;
  description.GetNumberOfIndicesDescription(count);
  for (unsigned i = 0; i < count; ++i) {
    VisIndicesDescription* indices = nullptr;
    unsigned drawType = 0;
    if (SUCCEEDED(description.GetIndicesDescription(i, indices, drawType)))
      primitive.StoreIndicesDescription(QORHolder<VisIndicesDescription>(indices).get(), drawType);
  }
  primitive.GetNumberOfIndicesDescription(count);
  return count ? S_OK : E_FAIL;
}

class VisSceneGraphFactoryImpl final : public VisSceneGraphFactory {
 public:
  HRESULT CreatePrimitiveDescription(VisSGPrimitiveDescription** out) override {
    if (out) *out = new VisSGPrimitiveDescriptionImpl;
    return out ? S_OK : E_INVALIDARG;
  }

  HRESULT CreatePrimitive(VisSGPrimitiveDescription* description, IVisSGObject** out) override {
    if (!description || !out) return E_INVALIDARG;
    QORHolder<VisPrimitive> primitive(new VisPrimitive);
    *out = primitive && SUCCEEDED(Fill(*primitive, *description)) ? primitive.release()->GetInterface()
                                                                  : nullptr;
    return *out ? S_OK : E_FAIL;
  }

  HRESULT Create3DPrimitiveGroup(IVisSGObject** out) override {
    if (!out) return E_INVALIDARG;
    const VisPrimitiveGroupRep* const rep = VisPrimitiveGroupRep::CreateRep();
    *out = rep ? rep->GetInterface() : nullptr;
    return rep ? S_OK : E_FAIL;
  }

  HRESULT CreateObject(const IID& iid, void* data, IVisSGObject** out) override {
    if (!out) return E_INVALIDARG;
    *out = nullptr;
    if (iid == IID_IVisSG3DPrimitiveGroup) return Create3DPrimitiveGroup(out);
    if (iid == IID_IVisSGCustomPrimitive)
      return CreatePrimitive(static_cast<VisSGPrimitiveDescription*>(data), out);
    return E_NOINTERFACE;
  }

  // The library has no classes for these.
  HRESULT Create3DNodeGroup(IVisSGObject**) override { return E_NOTIMPL; }
  HRESULT Create3DFixedSizeNodeGroup(IVisSGObject**) override { return E_NOTIMPL; }
  HRESULT Create3DBillboard(IVisSGObject**) override { return E_NOTIMPL; }
  HRESULT CreateGPGPUPrimitive(VisSGPrimitiveDescription*, IVisSGObject**) override { return E_NOTIMPL; }
  HRESULT Create2DNodeGroup(IVisSGObject**) override { return E_NOTIMPL; }
  HRESULT Create2DPrimitiveGroup(IVisSGObject**) override { return E_NOTIMPL; }
};

// Its base makes it known. It never ends.
[[maybe_unused]] const VisSceneGraphFactory* const factory = new VisSceneGraphFactoryImpl;

}  // namespace
