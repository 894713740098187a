#pragma once

#include <array>
#include <vector>

#include "Engine/IVisSG.h"
#include "primitives/VisPrimitive.h"

// A primitive whose geometry programs on the graphics device compute; the host makes and runs them, through
// its connect tool. A draw render tells the primitive once in which buffers of the device its data lie.
class QOR_EXPORT VisGPGPUPrimitive : public VisPrimitive {
 public:
  static constexpr unsigned ProgramSlotCount = 4;
  struct VertexBufferRecord {
    unsigned id;
    _VisVertexComponent component;
    unsigned value;
  };
  struct TextureRecord {
    unsigned id;
    unsigned value;
  };

  static void* operator new(size_t size) noexcept;
  static void operator delete(void* primitive);
  ~VisGPGPUPrimitive() override;
  IVisSGGPGPUPrimitive* GetIVisSGGPGPUPrimitive() const;
  int GetGeomType() const override { return ComputedGeometry; }

  // The first computes and draws, the second only computes.
  void Draw(QORRender& render) override;
  void AddToGPGPU(QORRender& render) override;

  // The host puts a handle of its own for the program into the slot of the program's type, and gets it back
  // when the program is detached or the primitive ends.
  HRESULT SetVisGPGPUProgram(VisGPGPUProgram* program);
  HRESULT DetachVisGPGPUProgram(unsigned type);
  HRESULT DetachVisGPGPUProgram(IVisSGGPGPUPrimitive::VisGPGPUProgramType type) {
    return DetachVisGPGPUProgram(static_cast<unsigned>(type));
  }
  // Types 0 and 3 share the first slot, 1 and 2 have the next two; the last one is the host's.
  std::array<VisGPGPUProgram*, ProgramSlotCount>& GetProgramSlots() { return _programs; }

  // What the host's programs are given; the primitive only keeps it.
  void SetProgramArgument(void* argument) { _argument = argument; }
  void* getProgramArgument() const { return _argument; }
  void SetExecuteContext(void* context) { _context = context; }
  void* GetExecuteContext() const { return _context; }
  void SetFrameTimeStampPtr(uint64_t* timeStamp) { _frameTimeStamp = timeStamp; }
  uint64_t* GetFrameTimeStampPtr() const { return _frameTimeStamp; }

  void EnableComputation(bool on) { _isComputable = on; }
  bool IsComputable() const { return _isComputable; }
  void Prepare(void* first, void* second);
  // E_FAIL unless it is enabled and the host succeeds.
  HRESULT Compute();

  // No buffer and no texture has the identifier 0.
  HRESULT SetVBOID(const unsigned& iVboID, const _VisVertexComponent& component, const unsigned& value);
  HRESULT SetIBOID(const unsigned& iIboID);
  HRESULT SetTextureID(const unsigned& iTextureID, const unsigned& value);
  const std::vector<VertexBufferRecord>& GetVBOIDs() const { return _vertexBuffers; }
  const std::vector<unsigned>& GetIBOIDs() const { return _indexBuffers; }
  const std::vector<TextureRecord>& GetTextureIDs() const { return _textures; }
  void SetInteropInitalized() { _isInteropInitialized = true; }
  bool IsInteropInitialized() const { return _isInteropInitialized; }

 private:
  std::array<VisGPGPUProgram*, ProgramSlotCount> _programs{};
  void* _argument = nullptr;
  void* _context = nullptr;
  uint64_t* _frameTimeStamp = nullptr;
  bool _isComputable = false;
  bool _isInteropInitialized = false;
  std::vector<VertexBufferRecord> _vertexBuffers;
  std::vector<unsigned> _indexBuffers;
  std::vector<TextureRecord> _textures;
};
