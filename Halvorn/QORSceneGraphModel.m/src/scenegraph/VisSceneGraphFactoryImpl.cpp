// The scene-graph factory of the process.
#include <utility>
#include <vector>

#include "Engine/IVisSG.h"
#include "Engine/VisCore.h"
#include "Engine/VisSceneGraphFactory.h"
#include "System/QORMemoryGuard.h"
#include "System/QOROMModule.h"
#include "base/QORVizBaseCodeExtensionID.h"
#include "primitives/VisGPGPUPrimitive.h"
#include "reps/Vis3DBillboardRep.h"
#include "reps/Vis3DFixedSizeNodeGroupRep.h"
#include "reps/VisPrimitiveGroupRep.h"
#include "scenegraph/VisSGFactoryCodeExtension.h"
#include "twod/Vis2DPrimitiveGroupRep.h"

QORVizBaseCodeExtensionID* VisSGFactoryCodeExtension::ClassID() {
  // Made at the first call and never deleted. Each call returns the same pointer, under which
  // MakeByExtension looks for extensions.
  static auto* const _VisSGFactoryCodeExtensionID =
      new QORVizBaseCodeExtensionID(nullptr, nullptr, Protocol, nullptr);
  return _VisSGFactoryCodeExtensionID;
}

namespace {

// Collects the vertices and index sets from which Fill later builds a primitive. It holds its own
// reference to what it is given, and each getter hands out a further one that the caller must
// release.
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
    // Unlike the vertices, the indices aren't tested for null here; the draw type is stored with
    // them in any case.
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
  // Fails here when no vertices were ever set.
  if (FAILED(description.GetVerticesDescription(vertices))) return E_FAIL;
  // The temporary holder gives back the getter's reference once the primitive has been called. The
  // same holds for the indices below.
  if (FAILED(primitive.SetVerticesDescription(QORHolder<VisVerticesDescription>(vertices).get())))
    return E_FAIL;
  description.GetNumberOfIndicesDescription(count);
  for (unsigned i = 0; i < count; ++i) {
    VisIndicesDescription* indices = nullptr;
    unsigned drawType = 0;
    if (SUCCEEDED(description.GetIndicesDescription(i, indices, drawType)))
      primitive.StoreIndicesDescription(QORHolder<VisIndicesDescription>(indices).get(), drawType);
  }
  // The result of storing a set isn't looked at; what counts is how many the primitive has in the
  // end. If it takes one of three, that is enough, and if it takes none, the fill fails.
  primitive.GetNumberOfIndicesDescription(count);
  return count ? S_OK : E_FAIL;
}

template <class Primitive>
HRESULT MakePrimitive(VisSGPrimitiveDescription* description, IVisSGObject** out) {
  if (!description || !out) return E_INVALIDARG;
  // The holder owns the primitive until it is complete. On success its reference passes to the
  // caller; on failure the holder ends it and the caller gets null.
  QORHolder<VisPrimitive> primitive(new Primitive);
  if (!primitive) QORMemoryGuard::NoMemory();
  *out =
      primitive && SUCCEEDED(Fill(*primitive, *description)) ? primitive.release()->GetInterface() : nullptr;
  return *out ? S_OK : E_FAIL;
}

template <class Rep>
HRESULT MakeRep(IVisSGObject** out) {
  if (!out) return E_INVALIDARG;
  // The reference from the creation goes to the caller along with the interface.
  const Rep* const rep = Rep::CreateRep();
  if (!rep) QORMemoryGuard::NoMemory();
  *out = rep ? rep->GetInterface() : nullptr;
  return rep ? S_OK : E_FAIL;
}

HRESULT MakeByExtension(const IID& iid, void* data, IVisSGObject** out) {
  // Two lookups have to succeed: the name of the interface, then an extension for the class "IID_"
  // plus that name. If either finds nothing, the interface counts as unsupported.
  const char* const name = QueryDicoIIDNameByIID(iid);
  if (!name) return E_NOINTERFACE;
  const QORHolder<QORVizBaseCodeExtension> extension(QORVizBaseCodeExtension::GetExt(
      VisSGFactoryCodeExtension::ClassID(), ("IID_" + std::string(name)).c_str()));
  if (!extension) return E_NOINTERFACE;
  // The extension writes to a local pointer, so the caller's stays as it was when the creation
  // fails.
  IVisSGObject* object = nullptr;
  const HRESULT result = static_cast<VisSGFactoryCodeExtension&>(*extension).CreateObject(data, &object);
  if (SUCCEEDED(result)) *out = object;
  return result;
}

class VisSceneGraphFactoryImpl final : public VisSceneGraphFactory {
 public:
  HRESULT CreatePrimitiveDescription(VisSGPrimitiveDescription** out) override {
    if (out) *out = new VisSGPrimitiveDescriptionImpl;
    return out ? S_OK : E_INVALIDARG;
  }

  HRESULT CreatePrimitive(VisSGPrimitiveDescription* description, IVisSGObject** out) override {
    return MakePrimitive<VisPrimitive>(description, out);
  }
  HRESULT CreateGPGPUPrimitive(VisSGPrimitiveDescription* description, IVisSGObject** out) override {
    return MakePrimitive<VisGPGPUPrimitive>(description, out);
  }

  HRESULT Create3DNodeGroup(IVisSGObject** out) override { return MakeRep<Vis3DNodeGroupRep>(out); }
  HRESULT Create3DFixedSizeNodeGroup(IVisSGObject** out) override {
    return MakeRep<Vis3DFixedSizeNodeGroupRep>(out);
  }
  HRESULT Create3DBillboard(IVisSGObject** out) override { return MakeRep<Vis3DBillboardRep>(out); }
  HRESULT Create3DPrimitiveGroup(IVisSGObject** out) override { return MakeRep<VisPrimitiveGroupRep>(out); }
  HRESULT Create2DPrimitiveGroup(IVisSGObject** out) override { return MakeRep<Vis2DPrimitiveGroupRep>(out); }
  // Leaves the pointer untouched; CreateObject has set it to null before it comes here.
  HRESULT Create2DNodeGroup(IVisSGObject**) override { return E_NOTIMPL; }

  HRESULT CreateObject(const IID& iid, void* data, IVisSGObject** out) override {
    if (!out) return E_INVALIDARG;
    *out = nullptr;
    // The interfaces known here are tested first, so an extension can't replace them. Billboards
    // and GPGPU primitives have no branch: their own methods make them, and an identifier for them
    // would go on to the extensions.
    if (iid == IID_IVisSG3DNodeGroup) return Create3DNodeGroup(out);
    if (iid == IID_IVisSG3DPrimitiveGroup) return Create3DPrimitiveGroup(out);
    if (iid == IID_IVisSG2DNodeGroup) return Create2DNodeGroup(out);
    if (iid == IID_IVisSG2DPrimitiveGroup) return Create2DPrimitiveGroup(out);
    if (iid == IID_IVisSG3DFixedSizeNodeGroup) return Create3DFixedSizeNodeGroup(out);
    // The data must have been a VisSGPrimitiveDescription pointer when it became void, since the
    // cast can't check it. Null data ends in E_INVALIDARG.
    if (iid == IID_IVisSGCustomPrimitive)
      return CreatePrimitive(static_cast<VisSGPrimitiveDescription*>(data), out);
    return MakeByExtension(iid, data, out);
  }
};

// Its base makes it known. It never ends.
[[maybe_unused]] const VisSceneGraphFactory* const factory = new VisSceneGraphFactoryImpl;

}  // namespace
