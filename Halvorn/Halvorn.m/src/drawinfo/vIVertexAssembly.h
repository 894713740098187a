#pragma once

#include <atomic>
#include <cstdint>
#include <unordered_set>

#include "System/QORExport.h"

class QORUnicodeString;
class vDrawInformation;
class vIDrawInfoStream;

// The options that drawables set on their assemblies.
enum vShaderOption : unsigned {
  vShader_VertexColors = 0,
  vShader_Unlit = 1,
  vShader_Bones = 2,
  vShader_BoneInstances = 3,
  vShader_PackedUnitVectors = 6,
  vShader_FixedSize = 7,
  vShader_Arrow = 8,
  vShader_ArrowText = 9,
  vShader_BackColors = 10,  // the colours of the vertices are those of the back
  vShader_Label = 11
};

// The streams that are bound for a draw: vertices, perhaps indices, and further vertex streams by name, such
// as sets of texture coordinates. A buffer factory derives its own kind.
class QOR_EXPORT vIVertexAssembly {
 public:
  enum Type : uint8_t {};  // between drawable and engine
  using CountedBuffers = std::unordered_set<const void*>;

  // Ends it, or leaves that to the scheduler while a frame may still draw it.
  void Destroy();
  // Differs from that of an earlier assembly at the same address.
  uint64_t GetUniqueKey() const { return (reinterpret_cast<uintptr_t>(this) / 64 << 32) + _uniqueId; }
  virtual Type GetType() const { return _type; }
  virtual void SetType(Type type) { _type = type; }
  // Without the buffers that are in the set; the others join it.
  virtual uint64_t GetSizeInBytes(CountedBuffers&) const { return sizeof(*this); }

  // Null where there is none.
  virtual vIDrawInfoStream* GetVertexBuffer() const = 0;
  virtual vIDrawInfoStream* GetIndexBuffer() const = 0;
  virtual vIDrawInfoStream* GetNamedVertexBuffer(unsigned index, QORUnicodeString& name) const = 0;
  // Both go to every stream.
  void SetDrawInfo(vDrawInformation* info);
  void UnloadFromGPU();

  // A render touches the assemblies that it records. When their rep changes before they are drawn, they are
  // asked to keep its geometry; the index is theirs in the draw information.
  void Touch() const { _touched.store(true, std::memory_order_relaxed); }
  bool IsTouched() const { return _touched.load(std::memory_order_relaxed); }
  virtual void PreserveGeometry(vDrawInformation* info, unsigned index) = 0;

  // Options from 0 to 15, which choose among the shaders of the device.
  uint16_t GetShaderOptionsFlags() const { return _shaderOptions; }
  bool HasShaderOption(unsigned option) const { return _shaderOptions & Bit(option); }
  void SetShaderOption(unsigned option) { _shaderOptions |= Bit(option); }
  // As GetShaderOptionsFlags has them.
  void SetShaderOptions(unsigned flags) { _shaderOptions |= static_cast<uint16_t>(flags); }
  void UnsetShaderOption(unsigned option) { _shaderOptions &= static_cast<uint16_t>(~Bit(option)); }

 protected:
  friend class QORCacheOfDestroyedElements;
  vIVertexAssembly();
  vIVertexAssembly(const vIVertexAssembly& other) { *this = other; }
  vIVertexAssembly& operator=(const vIVertexAssembly& other);
  virtual ~vIVertexAssembly();

 private:
  static uint16_t Bit(unsigned option) { return static_cast<uint16_t>(1u << option % 32); }
  void ForEachStream(auto&& action) const;

  uint32_t _uniqueId;
  uint16_t _shaderOptions = 0;
  Type _type{};
  mutable std::atomic<bool> _touched{false};
};
