#pragma once

#include <atomic>

#include "System/QORSysTypes.h"

class QORPathElement;
class QORRepPath;

// The application's way from a path of its own objects to the path of their reps, for the filters that act on
// single occurrences. It starts with one reference.
class QOR_EXPORT QORVisPathStrategy {
 public:
  // The rep path comes empty, and starts below the filter's bag. A failure says that there is none. Asked on
  // the thread of the first frame, pick or measurement that comes to the filter; others that come to it wait.
  virtual HRESULT BuildRepPath(QORRepPath& repPath, const QORPathElement& path) = 0;

  void AddRef() { ++_references; }
  void Release() {
    if (--_references == 0) delete this;
  }

 protected:
  QORVisPathStrategy() = default;
  // References are never copied.
  QORVisPathStrategy(const QORVisPathStrategy&) {}
  QORVisPathStrategy& operator=(const QORVisPathStrategy&) { return *this; }
  virtual ~QORVisPathStrategy() = default;

 private:
  std::atomic<int> _references = 1;
};

class QOR_EXPORT QORVisAnnotationStrategy : public QORVisPathStrategy {
 protected:
  ~QORVisAnnotationStrategy() override = default;
};

class QOR_EXPORT QORVisContextFilterStrategy : public QORVisPathStrategy {
 protected:
  ~QORVisContextFilterStrategy() override = default;
};
