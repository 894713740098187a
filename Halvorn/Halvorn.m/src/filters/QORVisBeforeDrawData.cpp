/*
 * Keeps counted pieces of work in a queue until a thread runs them or the last user leaves.
 * TakeQueue empties the queue under queueMutex, and the work is then run or dropped outside that
 * lock, so that Run may add data, even itself, for the next round. runMutex is held for a whole
 * round.
 */
#include "filters/QORVisBeforeDrawData.h"

#include <mutex>
#include <utility>

#include "System/QORMutex.h"

namespace {

constinit QORMutex queueMutex, runMutex;

}  // namespace

QORVisBeforeDrawData::~QORVisBeforeDrawData() = default;

void QORVisBeforeDrawData::Release() {
  if (--_references == 0) delete this;
}

constinit std::atomic<unsigned> QORVisBeforeDrawDataManager::_nRef{0};

QORVisBeforeDrawDataManager* QORVisBeforeDrawDataManager::GetManager() {
  static QORVisBeforeDrawDataManager* const _theOne = new QORVisBeforeDrawDataManager;
  return _theOne;
}

void QORVisBeforeDrawDataManager::Release() {
  if (--_nRef != 0) return;
  for (QORVisBeforeDrawData* const data : GetManager()->TakeQueue(true)) {
    data->Release();
    --GetManager()->_unfinished;
  }
}

void QORVisBeforeDrawDataManager::AddData(QORVisBeforeDrawData* data) {
  if (!data) return;
  const std::lock_guard lock(queueMutex);
  if (std::exchange(data->_isQueued, true)) return;
  data->AddRef();
  _queue.push_back(data);
  ++_unfinished;
}

void QORVisBeforeDrawDataManager::RunQueue() {
  const std::lock_guard lock(runMutex);
  for (QORVisBeforeDrawData* const data : TakeQueue(false)) {
    data->Run();
    data->Release();
    // Counted down only after the work is done: a thread that calls Run meanwhile finds a count
    // above zero and waits at runMutex.
    --_unfinished;
  }
}

std::vector<QORVisBeforeDrawData*> QORVisBeforeDrawDataManager::TakeQueue(bool onlyWithoutUsers) {
  const std::lock_guard lock(queueMutex);
  if (onlyWithoutUsers && _nRef != 0) return {};  // a new one has come on another thread
  for (QORVisBeforeDrawData* const data : _queue) data->_isQueued = false;
  return std::exchange(_queue, {});
}
