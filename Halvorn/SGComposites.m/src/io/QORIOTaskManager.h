#pragma once

#include <vector>

#include "System/QORMutex.h"
#include "io/QORIOJobQueue.h"

// Knows the job queues of the process, so that a job can be taken out of whichever it is in. They must leave
// before they die.
class QOR_EXPORT QORIOTaskManager {
 public:
  constexpr QORIOTaskManager() = default;

  static QORIOTaskManager& Get() { return s_default; }
  static QORIOTaskManager& s_default;

  HRESULT RecordQueue(QORIOJobQueue* queue);
  HRESULT RemoveQueue(QORIOJobQueue* queue);
  HRESULT RemoveJobFromQueues(QORIOJob* job);

 private:
  QORMutex _mutex;
  std::vector<QORIOJobQueue*> _queues;
};
