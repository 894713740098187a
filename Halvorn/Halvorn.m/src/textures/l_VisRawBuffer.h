#pragma once

#include <atomic>

#include "Engine/VisCore.h"
#include "System/QORMutex.h"
#include "base/QORVizAllocator.h"

// The bytes of a raw buffer in memory. The core factory makes its two kinds. A buffer whose last reference
// goes lives on as long as a frame uses it. The VisRawBufferNotifDispatcher hears of its start, its updates
// and its end; the VisRawBufferManager queues it for a graphics side that keeps copies.
class QOR_EXPORT l_VisRawBuffer : public VisRawBuffer {
 public:
  static constexpr HRESULT BadAlignment = static_cast<HRESULT>(0x8FFB0057);

  static void* operator new(size_t size) noexcept { return QORVizAllocator::PermanentAllocate(size); }
  static void operator delete(void* buffer) { QORVizAllocator::PermanentDeallocate(buffer); }
  ~l_VisRawBuffer() override;

  HRESULT QueryInterface(const GUID&, void**) override { return E_FAIL; }
  uint32_t AddRef() override { return ++_ulRefCounter; }
  uint32_t Release() override;
  uint32_t AddRefTS() { return AddRef(); }
  uint32_t ReleaseTS() { return Release(); }
  bool HasOneReference() const { return _ulRefCounter == 1; }

  unsigned GetSizeInBytes() const override { return _size; }
  // Grows with every change of the content. No two buffers have the same, also where one took the place of
  // another.
  uint32_t GetRevision() const { return _revision; }
  HRESULT GetContentHint(_VisRawBufferContentHint& hint) const override;
  bool IsDynamicBuffer() const { return _mode == VisRawBufferAllocation_Dynamic; }
  // Of its copy on the graphics device, 0 without one.
  unsigned GetStorageID() const { return _storage; }
  void SetStorageID(unsigned id) { _storage = id; }

  HRESULT TransferData(std::shared_ptr<uint8_t[]>&& block) override;
  std::shared_ptr<uint8_t[]> GetDataBlob() const { return _blob; }
  HRESULT GetData(void* destination, unsigned size, unsigned offset) override;
  HRESULT Unmap(void*& pointer) override;

  HRESULT StartUpdate() override;
  // Queues the buffer once, and only when the graphics device has a copy.
  HRESULT EndUpdate() override;
  HRESULT GetUpdateStatus(UpdateStatus& status) override;
  HRESULT DataUploaded() override;
  HRESULT ResetUpdateStatus() override { return DataUploaded(); }

 protected:
  l_VisRawBuffer(unsigned size, _VisRawBufferAllocationMode mode, _VisRawBufferContentHint hint,
                 std::shared_ptr<uint8_t[]>&& blob)
      : _blob(std::move(blob)), _mode(mode), _hint(hint), _size(size) {}

  // With a block, that is a copy of the data or zeros.
  template <class Kind>
  static HRESULT Allocate(unsigned size, _VisRawBufferAllocationMode mode, _VisRawBufferContentHint hint,
                          bool withBlock, const void* data, VisRawBuffer** out);
  bool Contains(unsigned offset, unsigned length) const { return uint64_t{offset} + length <= _size; }
  bool MayMap(unsigned offset, unsigned length) const {
    return !_mapped && Contains(offset, length ? length : _size);
  }

  std::shared_ptr<uint8_t[]> _blob;
  uint8_t* _mapped = nullptr;
  static uint32_t MakeRevision();
  std::atomic<uint32_t> _revision{MakeRevision()};

 private:
  const _VisRawBufferAllocationMode _mode;
  const _VisRawBufferContentHint _hint;
  const unsigned _size;
  unsigned _storage = 0;
  std::atomic<UpdateStatus> _status{UpToDate};  // the graphics side may have a thread of its own
  std::atomic<uint32_t> _ulRefCounter{1};
};

// Its bytes stay and may be rewritten.
class QOR_EXPORT l_VisCPUGPURawBuffer final : public l_VisRawBuffer {
 public:
  static HRESULT AllocateCPUGPURawBuffer(unsigned size, _VisRawBufferAllocationMode mode,
                                         _VisRawBufferContentHint hint, const void* data, VisRawBuffer** out);
  ~l_VisCPUGPURawBuffer() override;

  HRESULT SetData(const void* iData, unsigned iSizeInBytes, unsigned iOffset) override;
  // A dynamic buffer is written in a new block: who holds the old one keeps it.
  uint8_t* Map(unsigned mode, unsigned offset, unsigned length) override;
  HRESULT GetDataPointer(unsigned offset, void*& pointer) override;

 private:
  friend class l_VisRawBuffer;
  using l_VisRawBuffer::l_VisRawBuffer;

  QORMutex _mutex;
};

// Its bytes are only there until the graphics side has them.
class QOR_EXPORT l_VisGPUOnlyRawBuffer final : public l_VisRawBuffer {
 public:
  static HRESULT AllocateGPUOnlyRawBuffer(unsigned size, _VisRawBufferAllocationMode mode,
                                          _VisRawBufferContentHint hint, VisRawBuffer** out);
  static HRESULT AllocateGPUOnlyRawBuffer(unsigned size, _VisRawBufferAllocationMode mode,
                                          _VisRawBufferContentHint hint, const void* data,
                                          VisRawBuffer** out);
  ~l_VisGPUOnlyRawBuffer() override;

  HRESULT SetData(const void*, unsigned, unsigned) override;
  // Only on the main thread, and while the graphics side holds its copy mapped.
  uint8_t* Map(unsigned mode, unsigned offset, unsigned length) override;
  // For the graphics side: where its copy is mapped, null when no longer.
  void SetDeviceMemory(uint8_t* memory) { _deviceMemory = memory; }
  HRESULT GetDataPointer(unsigned offset, void*& pointer) override;
  HRESULT ResetUpdateStatus() override;

 private:
  friend class l_VisRawBuffer;
  using l_VisRawBuffer::l_VisRawBuffer;

  uint8_t* _deviceMemory = nullptr;
};
