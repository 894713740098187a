/*
 * Keeps a list of job queues, without owning them, and takes a job out of all of them on request.
 */
#include "io/QORIOTaskManager.h"

#include <algorithm>

#include "base/QORPermanent.h"
#include "io/QORIOAtomicLocks.h"

namespace {

constinit QORPermanent<QORIOTaskManager> permanent;  // queues of other libraries may leave late

}  // namespace

constinit QORIOTaskManager& QORIOTaskManager::s_default = permanent.value;

HRESULT QORIOTaskManager::RecordQueue(QORIOJobQueue* queue) {
  const QORIOAtomicStackLock lock(_mutex);
  _queues.push_back(queue);
  return S_OK;
}

HRESULT QORIOTaskManager::RemoveQueue(QORIOJobQueue* queue) {
  const QORIOAtomicStackLock lock(_mutex);
  const auto position = std::ranges::find(_queues, queue);
  if (position != _queues.end()) _queues.erase(position);
  return S_OK;
}

HRESULT QORIOTaskManager::RemoveJobFromQueues(QORIOJob* job) {
  const QORIOAtomicStackLock lock(_mutex);
  // The lock is held throughout, so a queue that wants to leave waits in RemoveQueue and can't die
  // during the loop.
  for (QORIOJobQueue* const queue : _queues) queue->Remove(job);
  return S_OK;
}
