#pragma once

#include <atomic>
#include <functional>
#include <mutex>
#include <vector>

#include "System/QORExport.h"

class VisRawBuffer;

// Queues the raw buffers that a graphics side has to create or to upload again. Any thread feeds it. Without
// a consumer nothing is queued, since an entry keeps its buffer alive: the software driver reads buffers
// where they lie.
class QOR_EXPORT VisRawBufferManager {
 public:
  enum Action { Create = 0, Update = 1, ActionCount = 2 };

  static VisRawBufferManager* GetInstance();

  bool AddRawBufferToCreate(VisRawBuffer* buffer) { return AddRawBuffer(buffer, Create); }
  bool AddRawBufferToUpdate(VisRawBuffer* buffer) { return AddRawBuffer(buffer, Update); }

  // Off by default. Turning it off lets go of what still waits.
  void SetConsumer(bool on);
  // For the consumer, on one thread at a time: hands over what waits, creations first. Each buffer then
  // counts as uploaded. What is queued meanwhile waits for the next call.
  void Drain(const std::function<void(VisRawBuffer*, Action)>& take);

 private:
  struct Queue {
    std::mutex mutex;
    std::vector<VisRawBuffer*> buffers;  // a reference each
  };

  VisRawBufferManager() = default;
  bool AddRawBuffer(VisRawBuffer* buffer, Action action);

  std::atomic<bool> _hasConsumer{false};
  std::atomic<bool> _selector{false};  // the set that fills
  Queue _sets[2][ActionCount];
};
