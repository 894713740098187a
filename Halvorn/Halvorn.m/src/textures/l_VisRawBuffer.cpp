/*
 * Makes raw buffers, lets callers change their bytes and passes finished changes on for upload.
 * Allocate builds either kind, announces it to the dispatcher and queues it for creation. An
 * update runs from StartUpdate, which Map calls for the writing modes, to EndUpdate, which takes a
 * new revision, notifies and queues the buffer if the device has a copy. The status then goes from
 * Queuing to WaitingForUpload, and DataUploaded sets it to UpToDate. SetData and TransferData
 * change content and revision but queue nothing themselves.
 */
#include "textures/l_VisRawBuffer.h"

#include <cstring>
#include <mutex>
#include <new>

#include "Engine/VKLKernel.h"
#include "System/QORCheck.h"
#include "System/QORFatalError.h"
#include "System/QORMemoryGuard.h"
#include "System/QORThreads.h"
#include "base/QORVisBaseEnv.h"
#include "base/QORVisualizationScheduler.h"
#include "drawinfo/QORVisGPUStorageManager.h"
#include "textures/VisRawBufferManager.h"
#include "textures/VisRawBufferNotifDispatcher.h"

namespace {

// Null when there is no memory.
std::shared_ptr<uint8_t[]> NewBlock(unsigned size, const void* data) {
  uint8_t* const bytes = data ? new (std::nothrow) uint8_t[size] : new (std::nothrow) uint8_t[size]();
  if (!bytes) return QORMemoryGuard::NoMemory();
  if (data) VKL::ParallelMemCpy(bytes, data, size);
  return std::shared_ptr<uint8_t[]>(bytes);
}

}  // namespace

// Subscribers are told here and by the destructors of the kinds: only then do they meet a whole buffer.
template <class Kind>
HRESULT l_VisRawBuffer::Allocate(unsigned size, _VisRawBufferAllocationMode mode,
                                 _VisRawBufferContentHint hint, bool withBlock, const void* data,
                                 VisRawBuffer** out) {
  if (size == 0 || !out) return E_INVALIDARG;
  std::shared_ptr<uint8_t[]> block = withBlock ? NewBlock(size, data) : nullptr;
  if (withBlock && !block) return E_OUTOFMEMORY;
  // The operator new of the class is noexcept and may give null, which is why the pointer is
  // tested.
  Kind* const buffer = new Kind(size, mode, hint, std::move(block));
  if (!buffer) {
    QORMemoryGuard::NoMemory();
    return E_FAIL;
  }
  VisRawBufferNotifDispatcher::GetInstance()->VisRawBufferCreated(buffer);
  VisRawBufferManager::GetInstance()->AddRawBufferToCreate(buffer);
  *out = buffer;
  return S_OK;
}

l_VisRawBuffer::~l_VisRawBuffer() {
  if (QORVisBaseEnv::GetCheckLifecycle() == 1) QORAssertFatal(_ulRefCounter.load() == 0);
  if (_storage != 0)
    QORVisGPUStorageManager::sFreeStorageInAllManagers(_storage, QORVisGPUStorageManager::s_RawBufferType);
}

uint32_t l_VisRawBuffer::MakeRevision() {
  static constinit std::atomic<uint32_t> last = 0;
  return ++last;
}

uint32_t l_VisRawBuffer::Release() {
  const uint32_t left = --_ulRefCounter;
  // A true result means that the scheduler has taken over the deletion; deleting here as well
  // would free the buffer twice.
  if (left == 0 && !QORVisualizationScheduler::DestroyVisRawBuffer(this)) delete this;
  return left;
}

HRESULT l_VisRawBuffer::GetContentHint(_VisRawBufferContentHint& hint) const {
  hint = _hint;
  return S_OK;
}

// The block must hold GetSizeInBytes() bytes, as it comes without a size to check. Whoever shares
// the former block keeps it.
HRESULT l_VisRawBuffer::TransferData(std::shared_ptr<uint8_t[]>&& block) {
  _blob = std::move(block);
  _revision = MakeRevision();
  return S_OK;
}

HRESULT l_VisRawBuffer::GetData(void* destination, unsigned size, unsigned offset) {
  if (!destination || !_blob || !Contains(offset, size)) return E_FAIL;
  VKL::ParallelMemCpy(destination, _blob.get() + offset, size);
  return S_OK;
}

// The pointer must be the one Map returned. It is set to null together with _mapped, and only then
// can the buffer be mapped again. A map for reading starts no update, so by itself it leads to no
// upload.
HRESULT l_VisRawBuffer::Unmap(void*& pointer) {
  if (!pointer) return E_INVALIDARG;
  if (pointer != _mapped) return E_FAIL;
  if (_status == Updating) EndUpdate();
  pointer = _mapped = nullptr;
  return S_OK;
}

HRESULT l_VisRawBuffer::StartUpdate() {
  // A waiting buffer is still in the queue. Setting it to Updating would make EndUpdate queue it a
  // second time.
  if (_status != WaitingForUpload) _status = Updating;
  return S_OK;
}

HRESULT l_VisRawBuffer::EndUpdate() {
  _revision = MakeRevision();
  VisRawBufferNotifDispatcher::GetInstance()->VisRawBufferUpdated(this);
  if (_storage == 0 || _status == WaitingForUpload) return S_OK;
  // Queuing is set before the call because the upload may end on another thread while it runs. The
  // exchange below then finds UpToDate and leaves it; a plain store would mark the buffer as
  // waiting for an upload that is over, and later updates would not be queued.
  _status = Queuing;
  VisRawBufferManager::GetInstance()->AddRawBufferToUpdate(this);
  // The upload may be over already.
  UpdateStatus queuing = Queuing;
  _status.compare_exchange_strong(queuing, WaitingForUpload);
  return S_OK;
}

HRESULT l_VisRawBuffer::GetUpdateStatus(UpdateStatus& status) {
  status = _status;
  return S_OK;
}

HRESULT l_VisRawBuffer::DataUploaded() {
  _status = UpToDate;
  return S_OK;
}

HRESULT l_VisCPUGPURawBuffer::AllocateCPUGPURawBuffer(unsigned size, _VisRawBufferAllocationMode mode,
                                                      _VisRawBufferContentHint hint, const void* data,
                                                      VisRawBuffer** out) {
  return Allocate<l_VisCPUGPURawBuffer>(size, mode, hint, true, data, out);
}

l_VisCPUGPURawBuffer::~l_VisCPUGPURawBuffer() {
  VisRawBufferNotifDispatcher::GetInstance()->VisRawBufferDeleted(this);
}

// Writes into the present block, so holders of GetDataBlob see the change, unlike with Map on a
// dynamic buffer. The size must be a multiple of 4: 6 bytes give BadAlignment.
HRESULT l_VisCPUGPURawBuffer::SetData(const void* iData, unsigned iSizeInBytes, unsigned iOffset) {
  if (!iData || iSizeInBytes == 0 || !_blob || !Contains(iOffset, iSizeInBytes)) return E_INVALIDARG;
  if (!QORCheckTrue(iSizeInBytes % 4 == 0, "The memory alignement is not good !")) return BadAlignment;
  const std::lock_guard lock(_mutex);
  VKL::ParallelMemCpy(_blob.get() + iOffset, iData, iSizeInBytes);
  _revision = MakeRevision();
  return S_OK;
}

uint8_t* l_VisCPUGPURawBuffer::Map(unsigned mode, unsigned offset, unsigned length) {
  // A length of 0 asks for the whole buffer, which fits only at offset 0. A buffer that is mapped
  // already gives null until Unmap.
  if (!_blob || !MayMap(offset, length)) return nullptr;
  if (mode != MapRead) {
    if (IsDynamicBuffer()) {
      // Only MapReadWrite brings the old bytes along. Any other writing mode starts with zeros in
      // the whole buffer, also outside the range asked for.
      auto block = NewBlock(GetSizeInBytes(), mode == MapReadWrite ? _blob.get() : nullptr);
      if (!block) return nullptr;
      _blob = std::move(block);
    }
    StartUpdate();
  }
  return _mapped = _blob.get() + offset;
}

// An offset equal to the size passes, so the caller has to check how many bytes follow.
HRESULT l_VisCPUGPURawBuffer::GetDataPointer(unsigned offset, void*& pointer) {
  if (!_blob || !Contains(offset, 0)) return E_FAIL;
  pointer = _blob.get() + offset;
  return S_OK;
}

HRESULT l_VisGPUOnlyRawBuffer::AllocateGPUOnlyRawBuffer(unsigned size, _VisRawBufferAllocationMode mode,
                                                        _VisRawBufferContentHint hint, VisRawBuffer** out) {
  return Allocate<l_VisGPUOnlyRawBuffer>(size, mode, hint, false, nullptr, out);
}

HRESULT l_VisGPUOnlyRawBuffer::AllocateGPUOnlyRawBuffer(unsigned size, _VisRawBufferAllocationMode mode,
                                                        _VisRawBufferContentHint hint, const void* data,
                                                        VisRawBuffer** out) {
  return Allocate<l_VisGPUOnlyRawBuffer>(size, mode, hint, true, data, out);
}

l_VisGPUOnlyRawBuffer::~l_VisGPUOnlyRawBuffer() {
  VisRawBufferNotifDispatcher::GetInstance()->VisRawBufferDeleted(this);
}

HRESULT l_VisGPUOnlyRawBuffer::SetData(const void*, unsigned, unsigned) {
  CheckFailure__("Cannot set Data on VisGPUOnlyRawBuffer. You can set data blob instead.", __FILE__,
                 __LINE__);
  return E_FAIL;
}

uint8_t* l_VisGPUOnlyRawBuffer::Map(unsigned mode, unsigned offset, unsigned length) {
  if (!MayMap(offset, length) || QORThreads::GetCurrentThread() != QORThreads::GetMainThread())
    return nullptr;
  if (mode != MapRead) StartUpdate();
  return _mapped = _deviceMemory ? _deviceMemory + offset : nullptr;
}

HRESULT l_VisGPUOnlyRawBuffer::GetDataPointer(unsigned offset, void*& pointer) {
  // Success with null tells that there are no bytes here, so callers must test the pointer and not
  // only the result.
  pointer = _blob && Contains(offset, 0) ? _blob.get() + offset : nullptr;
  return S_OK;
}

HRESULT l_VisGPUOnlyRawBuffer::ResetUpdateStatus() {
  // Drops this buffer's hold on the block. GetData fails from then on until TransferData brings a
  // new one.
  _blob = nullptr;
  return DataUploaded();
}
