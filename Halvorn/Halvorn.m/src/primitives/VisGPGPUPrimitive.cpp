/*
 * Lets a primitive carry compute programs and the device buffers they work with, while the host
 * does the computing through HalvornToVisuFConnectTool. Calls from the scene graph reach the
 * primitive through Adapter, which passes them on. Programs lie in slots that the host fills and
 * that are given back on detaching or destruction; identifiers of buffers and textures are just
 * collected in lists.
 */
#include "primitives/VisGPGPUPrimitive.h"

#include "System/QORCheck.h"
#include "adapters/VisSGCustomPrimitiveAdapter.h"
#include "base/HalvornToVisuFConnectTool.h"
#include "render/QORRender.h"

namespace {

// Its geometry is on the device: it has no items.
class Adapter final : public VisSGCustomPrimitiveAdapter<IVisSGGPGPUPrimitive, VisGPGPUPrimitive> {
 public:
  HRESULT SetVisGPGPUProgram(VisGPGPUProgram* program) override {
    return Adapted()->SetVisGPGPUProgram(program);
  }
  HRESULT DetachVisGPGPUProgram(VisGPGPUProgramType type) override {
    return Adapted()->DetachVisGPGPUProgram(type);
  }
  HRESULT DetachVisGPGPUProgram(unsigned type) override { return Adapted()->DetachVisGPGPUProgram(type); }
  HRESULT EnableComputation(bool on) override {
    Adapted()->EnableComputation(on);
    return S_OK;
  }
  HRESULT SetProgramArgument(void* argument) override {
    Adapted()->SetProgramArgument(argument);
    return S_OK;
  }
  HRESULT GetProgramArgument(void*& argument) override {
    argument = Adapted()->getProgramArgument();
    return S_OK;
  }
};

// Clears the slot through the reference, so a later detach or the destructor finds null and
// doesn't release the program twice.
void GiveBack(VisGPGPUProgram*& program) {
  if (program) HalvornToVisuFConnectTool::ReleaseVisGPGPUProgram(program);
  program = nullptr;
}

}  // namespace

// Allocates with this file's Adapter, not that of VisPrimitive: the cast in
// GetIVisSGGPGPUPrimitive needs an interface of this kind.
void* VisGPGPUPrimitive::operator new(size_t size) noexcept {
  return VisSGAllocate<Adapter>(size);
}
void VisGPGPUPrimitive::operator delete(void* primitive) {
  VisSGFree(primitive);
}

VisGPGPUPrimitive::~VisGPGPUPrimitive() {
  // Goes through all four slots, including the last, which no type in DetachVisGPGPUProgram leads
  // to.
  for (VisGPGPUProgram*& program : _programs) GiveBack(program);
}

IVisSGGPGPUPrimitive* VisGPGPUPrimitive::GetIVisSGGPGPUPrimitive() const {
  return static_cast<IVisSGGPGPUPrimitive*>(GetInterface());
}

void VisGPGPUPrimitive::Draw(QORRender& render) {
  // Computing goes first, since the programs make the geometry that is then drawn.
  render.DrawVisGPGPUPrimitive(*this);
  render.DrawVisPrimitive(*this);
}

void VisGPGPUPrimitive::AddToGPGPU(QORRender& render) {
  render.DrawVisGPGPUPrimitive(*this);
}

HRESULT VisGPGPUPrimitive::SetVisGPGPUProgram(VisGPGPUProgram* program) {
  HRESULT ignored = S_OK;
  // What the host reports is dropped; the answer is S_OK in either case.
  HalvornToVisuFConnectTool::SetVisGPGPUProgram(this, program, ignored);
  return S_OK;
}

HRESULT VisGPGPUPrimitive::DetachVisGPGPUProgram(unsigned type) {
  // Indexed by program type: 2 empties the third slot, 3 the first, as 0 does. From 4 on nothing
  // is released, and the answer is still S_OK.
  constexpr unsigned slotOfType[] = {0, 1, 2, 0};
  if (type < std::size(slotOfType)) GiveBack(_programs[slotOfType[type]]);
  return S_OK;
}

void VisGPGPUPrimitive::Prepare(void* first, void* second) {
  HalvornToVisuFConnectTool::Prepare(this, first, second);
}

HRESULT VisGPGPUPrimitive::Compute() {
  // Stays E_FAIL when computation is off, as the host isn't asked then.
  HRESULT result = E_FAIL;
  if (_isComputable) HalvornToVisuFConnectTool::Compute(this, result);
  return result;
}

HRESULT VisGPGPUPrimitive::SetVBOID(const unsigned& iVboID, const _VisVertexComponent& component,
                                    const unsigned& value) {
  if (!QORCheckTrue(iVboID != 0, "ID cannot be 0")) return E_FAIL;
  // Records are appended without a look at earlier ones, so the same identifier given twice is
  // listed twice.
  _vertexBuffers.push_back({iVboID, component, value});
  return S_OK;
}

HRESULT VisGPGPUPrimitive::SetIBOID(const unsigned& iIboID) {
  if (!QORCheckTrue(iIboID != 0, "ID cannot be 0")) return E_FAIL;
  _indexBuffers.push_back(iIboID);
  return S_OK;
}

HRESULT VisGPGPUPrimitive::SetTextureID(const unsigned& iTextureID, const unsigned& value) {
  if (!QORCheckTrue(iTextureID != 0, "ID cannot be 0")) return E_FAIL;
  _textures.push_back({iTextureID, value});
  return S_OK;
}
