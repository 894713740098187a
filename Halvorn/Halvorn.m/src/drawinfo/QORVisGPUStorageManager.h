#pragma once

#include <atomic>
#include <cstdint>
#include <vector>

#include "System/QORExport.h"

class QORMutex;
class QORVisuContext;

// A buffer of the graphics device.
class QORVisGPUStorage {
 public:
  uint32_t GetSize() const { return _size; }
  void SetSize(uint32_t bytes) { _size = bytes; }
  // Within a buffer that several share.
  uint32_t GetIndexOffset() const { return _indexOffset; }
  void SetIndexOffset(uint32_t offset) { _indexOffset = offset; }
  // Of its last use; 0 for none since it was reset. Frame and value may be used on several threads.
  uint16_t GetFrame() const { return std::atomic_ref(_frame); }
  void SetFrame(uint16_t frame) { std::atomic_ref(_frame).store(frame); }
  uint16_t GetValue() const { return std::atomic_ref(_value); }
  void SetValue(uint16_t value) { std::atomic_ref(_value).store(value); }
  // The driver's; 0 for none.
  uint64_t GetID() const { return std::atomic_ref(_id); }
  void SetID(uint64_t id) { std::atomic_ref(_id).store(id); }

 private:
  uint32_t _size = 0, _indexOffset = 0;
  mutable uint16_t _frame = 0, _value = 0;
  mutable uint64_t _id = 0;
};

// Numbers the geometry that lives on the GPU, by memory space, and keeps count of the memory that is left. A
// driver makes one for each of its contexts and gives it to the renders, which then record draw information.
// All managers share the numbers.
class QOR_EXPORT QORVisGPUStorageManager {
 public:
  // What a storage holds.
  static constexpr unsigned s_VertexStreamType = 0, s_IndexStreamType = 1, s_PrimitiveType = 2,
                            s_RawBufferType = 3;

  // The free memory is that of the environment variable QORGFXMEM, or what the host tells less a reserve.
  explicit QORVisGPUStorageManager(QORVisuContext* context = nullptr);
  QORVisGPUStorageManager(const QORVisGPUStorageManager&) = delete;
  QORVisGPUStorageManager& operator=(const QORVisGPUStorageManager&) = delete;
  virtual ~QORVisGPUStorageManager();
  // Before the first storage.
  static void SetNumberOfMemorySpaceToManage(unsigned count);
  static unsigned GetNumberOfMemorySpaceManaged();
  // For those who change storages.
  static QORMutex& sGetMutex();

  // A number that is free again, else the requested one, else a new one; 0 for a space that doesn't exist.
  unsigned CreateStorage(unsigned requested, unsigned space);
  // The render engine keeps its buffers itself: one record stands for all of them.
  QORVisGPUStorage* GetStorage(unsigned identifier, unsigned space);
  void DestroyStorage(unsigned identifier, unsigned space);
  void DestroyAllStorages();
  void DestroyAllUnusedStorages();
  // For whoever gives up geometry that a render may have copied.
  static void sFreeStorageInAllManagers(unsigned storage, unsigned space);
  // The second frees what the first has listed, with one call of the driver, and its numbers are free again.
  static void sListStorageToDestroy(unsigned storage, unsigned space);
  static void sFreeStorageInAllManagers();
  static void sResetStorageInAllManagers(unsigned storage, unsigned space);
  static unsigned sGetOGLID(unsigned storage, unsigned space);

  // It is never 0.
  void IncreaseFrameCounter();
  uint16_t GetFrame() const;
  void UpdateFrameCounterOnStorage(unsigned identifier, unsigned space);

  // In bytes. Nothing is added where the device itself tells what is free.
  void IncreaseMemFree(float size);
  void DecreaseMemFree(float size) { _memFree -= size; }
  void setMemFree(float size) { _memFree = size; }
  // 0 when the request doesn't fit.
  float CheckMemFree(float requested) const;
  // Both are 0: the render engine accounts for its buffers itself.
  void GetMemoryUsed(unsigned* bytes, unsigned space) const;
  void GetNbVBO(unsigned* count, unsigned space) const;

  // Copying all geometry anew, which the render engine never asks for.
  void RefreshStorages(unsigned on) { _refresh = on ? Requested : NoRefresh; }
  void CancelRefreshRequest() { _refresh = Cancelled; }
  void CommitRefreshIfNeeded();
  int RefreshStorageRequested() const;
  unsigned RefreshStoragesNeeded() const;
  int CommitRefresh() const { return _isCommitted; }
  void FinishedCommit() { _isCommitted = false; }

 protected:
  void DestroyStorage(QORVisGPUStorage* storage);
  // Above what is needed.
  static unsigned CheckForStorageReallocation(unsigned capacity, unsigned needed);

 private:
  enum Refresh { NoRefresh, Requested, Cancelled };
  struct Space {
    unsigned capacity = 0;
    unsigned count = 0;  // the highest number in use
  };

  // Answers the driver's identifier, which the caller frees.
  uint64_t Empty(QORVisGPUStorage& storage);

  float _memFree = 0;
  Refresh _refresh = NoRefresh;
  bool _isCommitted = false;
  uint16_t _frame = 1;
  QORVisuContext* _context;
  std::vector<Space> _spaces;
};
