#pragma once

#include <atomic>

#include "Engine/VisCore.h"
#include "System/QORMutex.h"

// The bytes of a raw buffer in memory. The core factory makes its two kinds. A buffer whose last reference
// goes lives on as long as a frame uses it.
class QOR_EXPORT l_VisRawBuffer : public VisRawBuffer {
 public:
  static constexpr HRESULT BadAlignment = static_cast<HRESULT>(0x8FFB0057);

  HRESULT QueryInterface(const GUID&, void**) override { return E_FAIL; }
  uint32_t AddRef() override { return ++_ulRefCounter; }
  uint32_t Release() override;

  unsigned GetSizeInBytes() const override { return _size; }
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
  // Renders read the bytes where they are: there is nothing to upload.
  HRESULT EndUpdate() override { return DataUploaded(); }
  HRESULT GetUpdateStatus(UpdateStatus& status) override;
  HRESULT DataUploaded() override;
  HRESULT ResetUpdateStatus() override { return DataUploaded(); }

 protected:
  l_VisRawBuffer(unsigned size, _VisRawBufferAllocationMode mode, _VisRawBufferContentHint hint)
      : _mode(mode), _hint(hint), _size(size) {}

  // Gives a new buffer its block, a copy of the data or zeros, and hands it out.
  static HRESULT Fill(std::unique_ptr<l_VisRawBuffer> buffer, const void* data, VisRawBuffer** out);
  bool Contains(unsigned offset, unsigned length) const { return uint64_t{offset} + length <= _size; }

  std::shared_ptr<uint8_t[]> _blob;
  uint8_t* _mapped = nullptr;

 private:
  const _VisRawBufferAllocationMode _mode;
  const _VisRawBufferContentHint _hint;
  const unsigned _size;
  unsigned _storage = 0;
  UpdateStatus _status = UpToDate;
  std::atomic<uint32_t> _ulRefCounter{1};
};

// Its bytes stay and may be rewritten.
class QOR_EXPORT l_VisCPUGPURawBuffer final : public l_VisRawBuffer {
 public:
  static HRESULT AllocateCPUGPURawBuffer(unsigned size, _VisRawBufferAllocationMode mode,
                                         _VisRawBufferContentHint hint, const void* data, VisRawBuffer** out);

  HRESULT SetData(const void* data, unsigned size, unsigned offset) override;
  // A dynamic buffer is written in a new block: who holds the old one keeps it.
  uint8_t* Map(unsigned mode, unsigned offset, unsigned length) override;
  HRESULT GetDataPointer(unsigned offset, void*& pointer) override;

 private:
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

  HRESULT SetData(const void*, unsigned, unsigned) override { return E_FAIL; }
  uint8_t* Map(unsigned, unsigned, unsigned) override { return nullptr; }
  HRESULT GetDataPointer(unsigned offset, void*& pointer) override;
  HRESULT ResetUpdateStatus() override;

 private:
  using l_VisRawBuffer::l_VisRawBuffer;
};
