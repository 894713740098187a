/*
 * Buffers wait in two sets of queues: one fills while Drain empties the other, so that the
 * callback runs without holding a queue's lock.
 */
#include "textures/VisRawBufferManager.h"

#include "Engine/VisCore.h"

VisRawBufferManager* VisRawBufferManager::GetInstance() {
  static auto* const manager = new VisRawBufferManager;
  return manager;
}

bool VisRawBufferManager::AddRawBuffer(VisRawBuffer* buffer, Action action) {
  if (!buffer || !_hasConsumer) return true;
  Queue& queue = _sets[_selector][action];
  const std::lock_guard lock(queue.mutex);
  queue.buffers.push_back(buffer);
  buffer->AddRef();
  return true;
}

void VisRawBufferManager::SetConsumer(bool on) {
  _hasConsumer = on;
  // Each Drain empties one set and flips the selector, so it takes two to reach both.
  for (int set = 0; !on && set < 2; ++set) Drain([](VisRawBuffer*, Action) {});
}

void VisRawBufferManager::Drain(const std::function<void(VisRawBuffer*, Action)>& take) {
  const bool filled = _selector.exchange(!_selector);
  for (const Action action : {Create, Update}) {
    std::vector<VisRawBuffer*> buffers;
    {
      Queue& queue = _sets[filled][action];
      const std::lock_guard lock(queue.mutex);
      buffers.swap(queue.buffers);
    }
    for (VisRawBuffer* const buffer : buffers) {
      take(buffer, action);
      // Comes before Release, which may drop the last reference and end the buffer.
      buffer->DataUploaded();
      buffer->Release();
    }
  }
}
