/*
 * Runs a mesh through the triangle library: measure, reorder the triangles, measure again, then
 * renumber the vertices if the context asks for it. TootleOptimizeGP is that sequence, and the
 * functions for ranges and reps only choose which indices it gets. The switches, the function
 * table, the log and the sums live in the one VisTootleContext, so its settings must stand before
 * a call. The index array is overwritten in place, and so are the vertices and the remap array
 * when a remap is wanted.
 */
#include "strategies/QORTootleOptimizer.h"

#include <string>

#include "strategies/vImplDrawable_CommonDef.h"

using Context = VisTootleContext;
using Mesh = QORTootleMeshInfo;

namespace {

constexpr unsigned CacheSize = 16, ViewpointCount = 6;
constexpr float Viewpoints[3 * ViewpointCount] = {0, 0, -1, -1, 0, 0, 0, 0, 1, 1, 0, 0, 0, 1, 0, 0, -1, 0};
constexpr int Winding = 1, CacheMethod = 1, OverdrawMethod = 4;
constexpr float FastAlpha = 0.75f;

// Answers whether the context wants anything.
bool Measure(Context& context, const Mesh& mesh, Context::Statistics& sums, const char* stage,
             const char* array) {
  // The values are logged for this mesh and also added to the sums, from which CloseTootleLog
  // writes the totals.
  const Context::EntryPoints& library = context.GetEntryPoints();
  float value = 0, maximum = 0;
  if (context.measuresCacheEfficiency) {
    library.TootleMeasureCacheEfficiency(mesh.indices, mesh.indexCount / 3, CacheSize, &value);
    context.Print("Face%sVCacheEfficiency = %g\n", stage, value);
    // Sets value back to 0, so that the overdraw call starts from 0 and not from the cache figure.
    sums.cacheEfficiency += std::exchange(value, 0);
  }
  if (context.measuresOverdraw) {
    library.TootleMeasureOverdraw(mesh.vertices, mesh.indices, mesh.vertexCount, mesh.indexCount / 3,
                                  mesh.vertexStride, Viewpoints, ViewpointCount, Winding, &value, &maximum,
                                  OverdrawMethod);
    context.Print("Face%sOverDraw = %g\n", stage, value);
    sums.overdraw += value;
  }
  if (context.logsArrays) context.LogArray(array, {mesh.indices, mesh.indexCount});
  return context.measuresCacheEfficiency || context.measuresOverdraw || context.logsArrays;
}

// The index array is both source and target, so the former order is gone after the call. An
// unknown algorithm gives VisTootleFailure and leaves the indices alone.
int ReorderTriangles(const Context& context, Mesh& mesh) {
  const Context::EntryPoints& library = context.GetEntryPoints();
  const unsigned faces = mesh.indexCount / 3;
  switch (context.algorithm) {
    case Context::VertexCacheOnly:
      return library.TootleOptimizeVCache(mesh.indices, faces, mesh.vertexCount, CacheSize, mesh.indices,
                                          nullptr, CacheMethod);
    case Context::Full:
      return library.TootleOptimize(mesh.vertices, mesh.indices, mesh.vertexCount, faces, mesh.vertexStride,
                                    CacheSize, Viewpoints, ViewpointCount, Winding, mesh.indices, nullptr,
                                    CacheMethod, OverdrawMethod);
    case Context::Fast:
      return library.TootleFastOptimize(mesh.vertices, mesh.indices, mesh.vertexCount, faces,
                                        mesh.vertexStride, CacheSize, Winding, mesh.indices, nullptr,
                                        FastAlpha);
    default:
      return VisTootleFailure;
  }
}

void ReorderVertices(Context& context, Mesh& mesh, int& result) {
  const auto log = [&](const char* indices, const char* vertices) {
    if (!context.logsArrays) return;
    context.LogArray(indices, {mesh.indices, mesh.indexCount});
    context.LogArrayVpos(vertices, mesh.vertices, mesh.vertexCount, mesh.vertexStride);
  };
  log("IBufferB4VBRemap", "VBufferB4VBRemap");
  // The remap array tells whether the vertices have moved already. Of several ranges over the same
  // vertices, the first finds RemapWanted, moves the vertices and has the array filled; the next
  // ones find numbers there and only rename their own indices. When the remap is computed, the
  // result of this step replaces that of the triangle step.
  if (mesh.vertexRemap[0] == Mesh::RemapWanted)
    result = context.GetEntryPoints().TootleOptimizeVertexMemory(
        mesh.vertices, mesh.indices, mesh.vertexCount, mesh.indexCount / 3, mesh.vertexStride, mesh.vertices,
        mesh.indices, mesh.vertexRemap);
  else
    QORTootleOptimizer::TootleRemapIndexBuffer(mesh);
  log("IBufferAfterVBRemap", "VBufferAfterVBRemap");
  if (context.logsArrays) context.LogArray("VBRemap", {mesh.vertexRemap, mesh.vertexCount});
}

}  // namespace

int QORTootleOptimizer::TootleOptimizeGP(Mesh& mesh) {
  constexpr size_t RuleLength = 110;
  Context& context = Context::GetInstance();
  if (!mesh.indices || !mesh.vertices || !context.GetTootleEnabled()) return NotDone;
  // Has to come before ReorderTriangles, which overwrites the indices that are measured here.
  if (Measure(context, mesh, context.original, "Orig", "OriginalIndexBuffer"))
    context.Print("------------------------\n");
  int result = ReorderTriangles(context, mesh);
  if (Measure(context, mesh, context.optimized, "Optim", "OptimizedIndexBuffer"))
    context.Print("%s\n", std::string(RuleLength, '=').c_str());
  // ReorderVertices reads vertexRemap[0], so a mesh without vertices must not get there.
  if (context.reordersVertices && mesh.vertexRemap && mesh.vertexCount != 0)
    ReorderVertices(context, mesh, result);
  return result == VisTootleSuccess ? Done : NotDone;
}

int QORTootleOptimizer::TootleOptimizeRanges(Mesh& mesh, std::span<const vIndexBufferRange> ranges) {
  // The ranges count from the start of the whole list, while mesh.indices is moved to each range
  // in turn. The vertex fields are shared by all ranges.
  const Mesh whole = mesh;
  int result = NotDone;
  for (const vIndexBufferRange& range : ranges) {
    // The sum is formed in size_t: in 32 bits a start of 0xFFFFFFF0 and a count of 0x20 would wrap
    // to 0x10 and pass. With 9 indices, a start of 6 and a count of 3 just fit. A range that
    // doesn't fit ends the loop, but those before it stay reordered.
    if (!whole.indices || size_t{range.first} + range.count > whole.indexCount) return NotDone;
    mesh.indices = whole.indices + range.first;
    mesh.indexCount = range.count;
    result = TootleOptimizeGP(mesh);
  }
  return result;
}

int QORTootleOptimizer::TootleOptimizeRep(Mesh& mesh, const vDrawInfoAdapter& ranges, bool byLOD) {
  const Context& context = Context::GetInstance();
  if (!context.GetTootleEnabled() || context.granularity != Context::ByRep) return NotDone;
  return byLOD ? TootleOptimizeRanges(mesh, ranges.GetRanges(vDrawableSemantic::kFace, true))
               : TootleOptimizeGP(mesh);
}

int QORTootleOptimizer::TootleRemapIndexBuffer(Mesh& mesh) {
  const Context& context = Context::GetInstance();
  if (!context.GetTootleEnabled() || !context.reordersVertices || !mesh.vertexRemap || !mesh.indices)
    return NotDone;
  // Must run once for each index list. With the remap {2, 0, 1} the indices 0 1 2 become 2 0 1,
  // and a second run would turn them into 1 2 0.
  for (uint32_t& index : std::span(mesh.indices, mesh.indexCount)) {
    // An index past the last vertex has no entry in vertexRemap and is kept as it is.
    if (index < mesh.vertexCount) index = mesh.vertexRemap[index];
  }
  return Done;
}
