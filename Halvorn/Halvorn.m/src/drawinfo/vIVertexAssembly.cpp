/*
 * Numbers assemblies as they are constructed, and hands draw information and unloading on to their
 * streams through one common walk.
 */
#include "drawinfo/vIVertexAssembly.h"

#include "System/QORUnicodeString.h"
#include "base/QORVisualizationScheduler.h"
#include "drawinfo/vIDrawInfoStream.h"

static constinit std::atomic<uint32_t> m_UniqueIdAssigner{0xDEADBEEF};

vIVertexAssembly::vIVertexAssembly() : _uniqueId(m_UniqueIdAssigner++) {}
vIVertexAssembly::~vIVertexAssembly() = default;

vIVertexAssembly& vIVertexAssembly::operator=(const vIVertexAssembly& other) {
  // A copy takes the number over as well, so only the address tells its key from that of the
  // original.
  _uniqueId = other._uniqueId;
  _shaderOptions = other._shaderOptions;
  _type = other._type;
  _touched = other.IsTouched();
  return *this;
}

void vIVertexAssembly::Destroy() {
  // The scheduler answers true when it has taken the assembly over; only otherwise is it deleted
  // at once.
  if (!QORVisualizationScheduler::DestroyVertexAssembly(this)) delete this;
}

void vIVertexAssembly::ForEachStream(auto&& action) const {
  for (vIDrawInfoStream* const stream : {GetVertexBuffer(), GetIndexBuffer()}) {
    if (stream) action(*stream);
  }
  QORUnicodeString name;
  // Ends at the first null, so named buffers must be numbered from 0 without gaps.
  for (unsigned i = 0; vIDrawInfoStream* const stream = GetNamedVertexBuffer(i, name); ++i) action(*stream);
}

void vIVertexAssembly::SetDrawInfo(vDrawInformation* info) {
  ForEachStream([&](vIDrawInfoStream& stream) { stream.SetDrawInfo(info); });
}

void vIVertexAssembly::UnloadFromGPU() {
  ForEachStream([](vIDrawInfoStream& stream) { stream.UnloadInfoStreamFromGPU(); });
}
