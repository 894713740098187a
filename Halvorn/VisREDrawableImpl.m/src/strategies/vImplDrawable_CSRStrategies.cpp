/*
 * Writes the indices and vertices of a body into a stream, at the time the stream asks for them.
 * Each CopyBufferData bounds the output, then Fill reads the rep named by the lazy loading data
 * into a vBodyView and pairs it with the draw information. The semantic of the stream decides
 * which strategy does the writing. The view lasts for one call only, so nothing may keep a
 * reference to it.
 */
#include "strategies/vImplDrawable_CSRStrategies.h"

#include "System/QORCheck.h"
#include "strategies/vImplDrawable_EdgeGPStrategy.h"
#include "strategies/vImplDrawable_FaceGPStrategy.h"
#include "strategies/vImplDrawable_LineGPStrategy.h"
#include "strategies/vImplDrawable_MarkerGPStrategy.h"
#include "strategies/vStreamWriters.h"

using enum vDrawableSemantic::Type;
using Manager = vStrategyManager;

namespace {

// The result tells that there was a body to read, not that something was written: a semantic
// without a branch in `fill` leaves the buffer as it was and still gives true.
bool Fill(vIDrawInfoStream& stream, auto fill) {
  QORRep* const rep = stream.GetLazyLoadingData().GetRep().GiveRep();
  const vDrawInformation* const info = rep ? stream.GetDrawInfo(rep) : nullptr;
  if (!info) return false;
  const vBodyView body(*rep);
  if (body.repClass == vBodyView::None) return false;
  fill(body, vDrawInfoAdapter(*info));
  return true;
}

}  // namespace

vImplDrawable_CSRIndexStrategy* vImplDrawable_CSRIndexStrategy::Get() {
  // Created once, even if several threads ask at the same time, and never deleted, so the pointer
  // stays valid while other statics are destroyed.
  static auto* const strategy = new vImplDrawable_CSRIndexStrategy;
  return strategy;
}

vImplDrawable_CSRVertexStrategy* vImplDrawable_CSRVertexStrategy::Get() {
  static auto* const strategy = new vImplDrawable_CSRVertexStrategy;
  return strategy;
}

bool vImplDrawable_CSRIndexStrategy::CopyBufferData(vIDrawInfoStream& stream, void* destination, size_t start,
                                                    size_t size, unsigned baseVertex,
                                                    const vIDrawInfoStream::VBDesc*) {
  const vIDrawInfoStream::vLazyLoadingData& data = stream.GetLazyLoadingData();
  if (!data.GetRep().GiveRep())
    return Check_Pointer_Failed__("lazyLoadingData.m_pRep", __FILE__, __LINE__,
                                  "No rep set in Lazy Loading Data for vImplDrawable_CSRIndexStrategy");
  // Without the second test the subtraction below would wrap around to a huge size.
  if (!destination || start > size) return false;
  // The size counts from the destination, not from the start: 64 with a start of 16 leaves 48
  // bytes, or 12 indices. The start must suit the alignment of a uint32_t.
  const std::span out(reinterpret_cast<uint32_t*>(static_cast<char*>(destination) + start),
                      (size - start) / sizeof(uint32_t));
  const bool restart = data.GetPrimitiveRestart();
  return Fill(stream, [&](const vBodyView& body, const vDrawInfoAdapter& ranges) {
    if (data.GetSemantic() == kTriangle)
      Manager::GetFaceStrategy(restart)._CopyIndex(body, ranges, out, baseVertex, data.GetLODStart(),
                                                   data.GetLODCount());
    else if (data.GetSemantic() == kEdge)
      Manager::GetEdgeStrategy(restart)._CopyIndex(body, ranges, out, baseVertex);
    else if (data.GetSemantic() == kLine)
      Manager::GetLineStrategy(restart)._CopyIndex(body, ranges, data.IsLOD(), out, baseVertex);
  });
}

bool vImplDrawable_CSRVertexStrategy::CopyBufferData(vIDrawInfoStream& stream, void* destination,
                                                     size_t start, size_t size, unsigned,
                                                     const vIDrawInfoStream::VBDesc* layout) {
  if (!destination || start > size) return false;
  const vIDrawInfoStream::vLazyLoadingData& data = stream.GetLazyLoadingData();
  const std::span bytes(static_cast<std::byte*>(destination) + start, size - start);
  const vVertexWriter out(layout ? *layout : stream.GetVBDesc(), bytes, data.GetUnitVectorSetup());
  const bool restart = data.GetPrimitiveRestart();
  return Fill(stream, [&](const vBodyView& body, const vDrawInfoAdapter& ranges) {
    // Edges index into the vertices of the faces, so both semantics get the same ones.
    if (data.GetSemantic() == kTriangle || data.GetSemantic() == kEdge)
      Manager::GetFaceStrategy(restart)._CopyVertex(body, out, data.IsLOD(), data.GetTextureSetup(),
                                                    data.GetUVKey());
    else if (data.GetSemantic() == kLine)
      Manager::GetLineStrategy(restart)._CopyVertex(body, data.IsLOD(), out);
    else if (data.GetSemantic() == kPoint)
      Manager::GetMarkerStrategy(restart)._CopyVertex(body, ranges, out);
  });
}

const QORVizVertexBuffer* vImplDrawable_CSRVertexStrategy::FindVertices(
    const vIDrawInfoStream& stream) const {
  const vIDrawInfoStream::vLazyLoadingData& data = stream.GetLazyLoadingData();
  QORRep* const rep = data.GetRep().GiveRep();
  // Only plain face vertices can be those of a buffer as it stands; anything else has to be
  // written.
  if (!rep || data.GetSemantic() != kTriangle || data.GetTextureSetup() != TextureSetup::None) return nullptr;
  const vBodyView body(*rep);
  const vBodyView::VertexTable& table = body.GetVertices(data.IsLOD());
  // Several buffers lie one behind the other in the stream, so no single one can stand for it.
  if (table.buffers.size() != 1) return nullptr;
  // Faces with one normal have vertices of their own behind the others.
  const vVertexArrays& vertices = table.buffers[0].vertices;
  const uint32_t normalCount = vertices[vIDrawInfoStream::eNormal].count;
  // The counts must agree exactly, with either no normals or one for each vertex. For 1000
  // vertices with a single normal the result is null.
  return vertices.count == stream.GetCount() && (normalCount == 0 || normalCount == vertices.count)
             ? vertices.buffer
             : nullptr;
}
