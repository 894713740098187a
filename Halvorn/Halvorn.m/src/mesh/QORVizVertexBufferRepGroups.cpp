// The merged primitives that a vertex-buffer rep draws in place of its sets, where the GPU keeps geometry.
#include <mutex>

#include "System/QORGetEnv.h"
#include "System/QORMutex.h"
#include "drawinfo/QORVisGPUStorageManager.h"
#include "graph/QORSupportTypes.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORMaterialApplication.h"
#include "materials/QORVisAppliedMaterial.h"
#include "materials/VisMaterialApplication.h"
#include "mesh/QORVizVertexBufferRep.h"
#include "render/QORRender.h"
#include "support/QORSupport.h"
#include "surfacic/QORVizUVShapePrimitives.h"
#include "surfacic/QORVizVBOGroupBuilder.h"

using Manager = QORVisGPUStorageManager;
using Rep = QORVizVertexBufferRep;

namespace {

// Builds, checks and draws merged primitives, which replace many faces or edges of a set by a few.
// PrepareGroups decides before drawing whether a set can be drawn merged; it keeps existing groups
// while the GPU has their data, rebuilds them once some are lost, and answers false if the caller
// must draw the set itself. DrawGroup then draws one group. Building changes the set, so callers
// hold the lock of the reps meanwhile. The two constants choose between the storage of a primitive
// and that of a buffer.
constexpr unsigned PrimitiveSpace = 0, BufferSpace = 1;

// Whether the GPU has lost its copy.
bool NeedsFilling(Manager* manager, const auto* object, unsigned space) {
  // Without a manager or a valid storage there is no copy to lose, so the answer is no.
  if (!manager || !object || !object->StorageIDisValid()) return false;
  // The storage is looked up and read under the manager's own mutex.
  const std::lock_guard lock(Manager::sGetMutex());
  const QORVisGPUStorage* const storage = manager->GetStorage(object->GetStorageID(), space);
  return storage && (storage->GetID() == 0 || storage->GetFrame() == 0);
}

// Null for a primitive that is neither face nor edge, which IsLost then treats as not lost.
QORVizVertexBuffer* GetBuffer(const QORVizPrimitive* merged) {
  if (const auto* const face = dynamic_cast<const QORViz3DFace*>(merged)) return face->GetVertexBuffer();
  const auto* const edge = dynamic_cast<const QORViz3DEdge*>(merged);
  return edge ? edge->GetVertexBuffer() : nullptr;
}

// Only the GPU has the vertices of a merged primitive, and may have lost them.
bool IsLost(const QORVizPrimitive* merged, Manager* manager) {
  const QORVizVertexBuffer* const buffer = GetBuffer(merged);
  // A buffer that still has its vertices in memory isn't lost, whatever the GPU holds. Otherwise
  // one missing storage, of the primitive or of the buffer, is enough.
  return buffer && buffer->GetIsEmpty() &&
         (NeedsFilling(manager, dynamic_cast<const QORVizUVStorage*>(merged), PrimitiveSpace) ||
          NeedsFilling(manager, buffer, BufferSpace));
}

// Merged faces have a material, but nothing that places it, and no decals.
bool PlacesMaterials(QORVizPrimitiveSet& faces) {
  for (unsigned i = 0; faces.WithGraphicMaterial() && i < faces.GetNumberOfPrimitives(); ++i) {
    const QORVisAppliedMaterial* const own = faces.GetVisAppliedMaterial(i);
    if (!own || !own->GetGraphicMaterial()) continue;
    const VisMaterialApplication& application = *own->GetMaterialApplication()->GetVisuImpl();
    // One face with decals, moved textures, a mapping of its own or a light map keeps the whole
    // set from being merged.
    if (!VisMaterialApplication::ListDecalsOfFace(own->GetListOfMaterialApplication()).empty() ||
        application.MovesTextures() || !application._IsDefaultMappingInfo() ||
        application.GetLightMapTexture())
      return true;
  }
  return false;
}

}  // namespace

bool Rep::DoUpdateVBOEdges(Manager* manager, QORVizUV3DStdEdgeVBO* edge) {
  return NeedsFilling(manager, edge, PrimitiveSpace);
}
bool Rep::DoUpdateVBOFaces(Manager* manager, QORVizUV3DFaceVBO* face) {
  return NeedsFilling(manager, face, PrimitiveSpace);
}
bool Rep::DoUpdateVBOVertexBuffers(Manager* manager, QORVizVertexBuffer* buffer) {
  return NeedsFilling(manager, buffer, BufferSpace);
}

// Drops just the merged primitives; the sets keep their own, from which PrepareGroups can build
// again.
void Rep::DropGroups() const {
  for (unsigned i = 0; i < _setCount; ++i) {
    if (_sets[i] && _sets[i]->GetNumberOfVBOPrimitives() != 0) _sets[i]->AllocateVBOPrimitives(0);
  }
}

bool Rep::MayDrawGroups(QORRender& render) const {
  return _isVBODrawable && render.GetGPUStorageManager() && render.IsACullingRender() &&
         render.GetSupport()->HasDrawFeature(QORDrawsGroups);
}

// True means that the set has groups and they should be drawn instead of its primitives.
bool Rep::PrepareGroups(QORRender& render, QORVizPrimitiveSet& set) const {
  // Read once per process; later changes of the variable have no effect.
  static const bool gpuRefines = QORGetEnv("GPU_TESS_ALLOWED") != nullptr;
  if (!MayDrawGroups(render) || (!gpuRefines && render.GetRefinement() != 0)) return false;
  const bool ofFaces = set.GetGeomType() == QORVizFace;
  QORGraphicMaterial* const material = render.GetCurrentMaterial();
  if (ofFaces && (render.ViewMode(QORViewOutlines) || (gpuRefines && material && material->IsShader())))
    return false;

  bool isStale = false;
  for (unsigned i = 0; !isStale && i < set.GetNumberOfVBOPrimitives(); ++i)
    isStale = IsLost(set.GetVBOPrimitive(i), render.GetGPUStorageManager());
  // One lost group makes all of them stale, as they are rebuilt together.
  if (!isStale && set.GetNumberOfVBOPrimitives() != 0) return true;

  if (ofFaces && PlacesMaterials(set)) return false;
  QORVizVBOGroupBuilder builder;
  const unsigned count =
      ofFaces ? builder.BuildFaceGroups(set, _buffer) : builder.BuildEdgeGroups(set, _buffer);
  // If nothing can be built, stale groups are still removed by allocating 0, so the answer below
  // becomes false.
  if (count != 0 || isStale) set.AllocateVBOPrimitives(count);
  for (unsigned i = 0; i < count; ++i) {
    const QORGraphicAttributeSet attributes = builder.GetGroupAttribute(i);
    set.SetVBOPrimitive(i, builder.GetFaceGroupPrimitive(i), &attributes, builder.GetGroupMaterial(i));
  }
  return set.GetNumberOfVBOPrimitives() != 0;
}

// Updates the frame counters of both storages before it draws, as vertices and primitive are
// stored separately.
void Rep::DrawGroup(QORRender& render, QORVizPrimitive& merged) const {
  if (const QORVizVertexBuffer* const buffer = GetBuffer(&merged))
    render.UpdateFrameCounterOnGPUStorage(buffer->GetStorageID(), BufferSpace);
  if (const auto* const storage = dynamic_cast<QORVizUVStorage*>(&merged))
    render.UpdateFrameCounterOnGPUStorage(storage->GetStorageID(), PrimitiveSpace);
  merged.Draw(render);
}
