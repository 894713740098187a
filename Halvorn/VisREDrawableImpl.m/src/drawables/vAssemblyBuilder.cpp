/*
 * Has a factory make streams and assemblies, and holds them so that a build can stop at any step.
 * Each stream gets a reference that the destructor gives back, whether or not the build was
 * finished. Assemblies are destroyed there unless Finish has passed them on or the factory owns
 * them. Finish comes last, as it empties the list whose length numbers the assemblies.
 */
#include "drawables/vAssemblyBuilder.h"

#include "System/QORCheck.h"
#include "drawinfo/vIVertexAssembly.h"
#include "strategies/vAttributePools.h"
#include "textures/l_VisRawBuffer.h"

vAssemblyBuilder::~vAssemblyBuilder() {
  if (!factory.GetFactoryOption(Factory::OwnAssemblies)) {
    for (vIVertexAssembly* const assembly : _assemblies) assembly->Destroy();
  }
  for (vIDrawInfoStream* const stream : _streams) stream->ReleaseStream();
}

vIDrawInfoStream* vAssemblyBuilder::Hold(vIDrawInfoStream* stream, const char* name, const char* message) {
  // Null is reported but not stored, so the lists hold only what has to be released.
  if (stream)
    _streams.emplace_back(stream)->AddRefStream();
  else
    Check_Pointer_Failed__(name, __FILE__, __LINE__, message);
  return stream;
}

vIDrawInfoStream* vAssemblyBuilder::AddVertexStream(VBDesc layout, const char* name) {
  layout.ComputeOffsetsAndStrides();
  return Hold(factory.CreateVertexBuffer(layout), name, "unable to create vertex buffer");
}

vIDrawInfoStream* vAssemblyBuilder::AddTextureStream(const vTextureSet& set, uint32_t vertexCount,
                                                     const char* name) {
  VBDesc layout;
  layout.AddAttrib({vIDrawInfoStream::eUV, vIDrawInfoStream::eFloat, set.dimension});
  layout.ComputeOffsetsAndStrides();
  layout.vertexCount = vertexCount;
  return Hold(factory.CreateNamedVertexBuffer(layout, set.name), name, "unable to create vertex buffer");
}

vIDrawInfoStream* vAssemblyBuilder::AddIndexStream(uint64_t count, const char* name) {
  // Multiplied in 64 bits: 1073741823 indices need 4294967292 bytes and pass, while one more needs
  // 4294967296 and is refused without asking the factory.
  const uint64_t size = count * sizeof(uint32_t);
  return Hold(size > UINT32_MAX
                  ? nullptr
                  : factory.CreateIndexBuffer(static_cast<unsigned>(size), vIDrawInfoStream::eUInt, nullptr),
              name, "unable to create index buffer");
}

vIDrawInfoStream* vAssemblyBuilder::AddRawVertexStream(const VBDesc& description, const char* name) {
  return Hold(factory.CreateVertexBuffer(description), name, "iFactory.CreateVertexBuffer");
}

vIDrawInfoStream* vAssemblyBuilder::AddRawIndexStream(VisRawBuffer* indices,
                                                      vIDrawInfoStream::AttributeType format,
                                                      unsigned sizeInBytes, const char* name) {
  // AddIndexStream passes null to ask for a buffer without values, so missing raw indices must be
  // caught here or they would be taken for that.
  return Hold(indices ? factory.CreateIndexBuffer(sizeInBytes, format, indices) : nullptr, name,
              "iFactory.CreateIndexBuffer");
}

QORHolder<VisRawBuffer> vAssemblyBuilder::MakeRawBuffer(const void* values, size_t size,
                                                        _VisRawBufferContentHint content) {
  VisRawBuffer* buffer = nullptr;
  // The size is tested first, because the cast below would cut off its upper bits.
  if (size > UINT32_MAX ||
      FAILED(l_VisCPUGPURawBuffer::AllocateCPUGPURawBuffer(
          static_cast<unsigned>(size), VisRawBufferAllocation_Default, content, values, &buffer)))
    return nullptr;
  return QORHolder<VisRawBuffer>(buffer);
}

vIVertexAssembly* vAssemblyBuilder::AddAssembly(vIDrawInfoStream* vertices, vIDrawInfoStream* indices,
                                                std::span<vIDrawInfoStream* const> textures) {
  vIVertexAssembly* const assembly = factory.CreateAssembly();
  if (!QORCheckPointer(assembly)) return nullptr;
  factory.SetAssemblyVertexBuffer(assembly, vertices);
  if (indices) factory.SetAssemblyIndexBuffer(assembly, indices);
  for (vIDrawInfoStream* const stream : textures) factory.AddAssemblyVertexBuffer(assembly, stream);
  return _assemblies.emplace_back(assembly);
}

vDrawInformation* vAssemblyBuilder::Finish(const std::vector<GPIdxMap>& maps, vAttributePools& pools,
                                           vDrawDesc& draws) {
  vDrawInformation* const info = pools.CreateDrawInformation(maps, draws);
  // The lists are left as they are, so the destructor still cleans up.
  if (!info) return nullptr;
  const bool areFactorys = factory.GetFactoryOption(Factory::OwnAssemblies);
  for (unsigned i = 0; i < _assemblies.size(); ++i)
    info->PushVertexAssembly(areFactorys ? factory.GetAssembly(i) : _assemblies[i]);
  // Keeps the destructor from destroying what the draw information now has. The streams stay
  // listed, since their references are still to be given back.
  _assemblies.clear();
  for (vIDrawInfoStream* const stream : _streams) stream->SetDrawInfo(info);
  return info;
}
