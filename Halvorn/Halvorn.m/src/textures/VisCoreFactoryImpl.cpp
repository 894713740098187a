// The core factory of the process.
#include "System/QORMemoryGuard.h"
#include "textures/l_VisDescriptions.h"
#include "textures/l_VisRawBuffer.h"

namespace {

// Hands raw buffers on to the static allocators of their classes, with arguments and result
// unchanged, and creates the descriptions itself.
class VisCoreFactoryImpl final : public VisCoreFactory {
 public:
  using Mode = _VisRawBufferAllocationMode;
  using Hint = _VisRawBufferContentHint;

  HRESULT CreateCPUGPURawBuffer(unsigned size, Mode mode, Hint hint, const void* data,
                                VisRawBuffer** out) override {
    return l_VisCPUGPURawBuffer::AllocateCPUGPURawBuffer(size, mode, hint, data, out);
  }
  HRESULT CreateGPUOnlyRawBuffer(unsigned size, Mode mode, Hint hint, VisRawBuffer** out) override {
    return l_VisGPUOnlyRawBuffer::AllocateGPUOnlyRawBuffer(size, mode, hint, out);
  }
  // Differs from the overload above only in the initial contents, which go to the allocator as
  // they are.
  HRESULT CreateGPUOnlyRawBuffer(unsigned size, Mode mode, Hint hint, const void* data,
                                 VisRawBuffer** out) override {
    return l_VisGPUOnlyRawBuffer::AllocateGPUOnlyRawBuffer(size, mode, hint, data, out);
  }
  HRESULT CreateVerticesDescription(VisVerticesDescription** out) override {
    // Checked first because the next line writes through it.
    if (!out) return E_INVALIDARG;
    *out = new l_VisVerticesDescription;
    // A failure is reported to the memory guard first; the caller then finds null in its pointer
    // together with E_OUTOFMEMORY. On success the factory keeps no pointer, so the object is the
    // caller's.
    if (!*out) QORMemoryGuard::NoMemory();
    return *out ? S_OK : E_OUTOFMEMORY;
  }
  // Keeps the same contract as the vertices description.
  HRESULT CreateIndicesDescription(VisIndicesDescription** out) override {
    if (!out) return E_INVALIDARG;
    *out = new l_VisIndicesDescription;
    if (!*out) QORMemoryGuard::NoMemory();
    return *out ? S_OK : E_OUTOFMEMORY;
  }
};

// Its base makes it known. It never ends.
[[maybe_unused]] const VisCoreFactory* const factory = new VisCoreFactoryImpl;

}  // namespace
