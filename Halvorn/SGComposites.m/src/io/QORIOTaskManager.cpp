#include "io/QORIOTaskManager.h"

#include <algorithm>

namespace {

// Never destroyed: queues of other libraries may leave late.
union Permanent {
  constexpr Permanent() : manager() {}
  ~Permanent() {}
  QORIOTaskManager manager;
};
constinit Permanent permanent;

}  // namespace

constinit QORIOTaskManager& QORIOTaskManager::s_default = permanent.manager;

using Lock = std::lock_guard<QORMutex>;

HRESULT QORIOTaskManager::RecordQueue(QORIOJobQueue* queue) {
  const Lock lock(_mutex);
  _queues.push_back(queue);
  return S_OK;
}

HRESULT QORIOTaskManager::RemoveQueue(QORIOJobQueue* queue) {
  const Lock lock(_mutex);
  const auto position = std::ranges::find(_queues, queue);
  if (position != _queues.end()) _queues.erase(position);
  return S_OK;
}

HRESULT QORIOTaskManager::RemoveJobFromQueues(QORIOJob* job) {
  const Lock lock(_mutex);
  for (QORIOJobQueue* const queue : _queues) queue->Remove(job);
  return S_OK;
}
