#pragma once

#include <vector>

#include "Engine/VisCore.h"
#include "System/QORHolder.h"
#include "drawinfo/vDrawInformation.h"
#include "drawinfo/vIDrawable.h"
#include "drawinfo/vIVertexAssembly.h"
#include "strategies/vVertexArrays.h"

class vAttributePools;

// Has a factory make the streams and assemblies of one build. What no draw information has taken over ends
// with it. Where the factory refuses, that is reported with the name and the answer is null.
class QOR_EXPORT vAssemblyBuilder {
 public:
  using Factory = vIDrawable::BufferFactory;
  using VBDesc = vIDrawInfoStream::VBDesc;

  explicit vAssemblyBuilder(Factory& factory) : factory(factory) {}
  vAssemblyBuilder(const vAssemblyBuilder&) = delete;
  vAssemblyBuilder& operator=(const vAssemblyBuilder&) = delete;
  ~vAssemblyBuilder();

  // Offsets and strides are computed here.
  vIDrawInfoStream* AddVertexStream(VBDesc layout, const char* name);
  vIDrawInfoStream* AddTextureStream(const vTextureSet& set, uint32_t vertexCount, const char* name);
  // Of 32 bits.
  vIDrawInfoStream* AddIndexStream(uint64_t count, const char* name);
  // For values that lie in raw buffers, where offsets and strides are those of the buffers.
  vIDrawInfoStream* AddRawVertexStream(const VBDesc& description, const char* name);
  vIDrawInfoStream* AddRawIndexStream(VisRawBuffer* indices, vIDrawInfoStream::AttributeType format,
                                      unsigned sizeInBytes, const char* name);
  // With a copy of the values; null without memory.
  template <class T>
  static QORHolder<VisRawBuffer> MakeRawBuffer(const std::vector<T>& values,
                                               _VisRawBufferContentHint content) {
    return MakeRawBuffer(values.data(), values.size() * sizeof(T), content);
  }
  // The indices may be null.
  vIVertexAssembly* AddAssembly(vIDrawInfoStream* vertices, vIDrawInfoStream* indices,
                                std::span<vIDrawInfoStream* const> textures = {});
  uint32_t GetAssemblyCount() const { return static_cast<uint32_t>(_assemblies.size()); }

  // Null without memory.
  vDrawInformation* Finish(const std::vector<GPIdxMap>& maps, vAttributePools& pools, vDrawDesc& draws);

  Factory& factory;

 private:
  static QORHolder<VisRawBuffer> MakeRawBuffer(const void* values, size_t size,
                                               _VisRawBufferContentHint content);
  vIDrawInfoStream* Hold(vIDrawInfoStream* stream, const char* name, const char* message);

  std::vector<vIDrawInfoStream*> _streams;
  std::vector<vIVertexAssembly*> _assemblies;
};
