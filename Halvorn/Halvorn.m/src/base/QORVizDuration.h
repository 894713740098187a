#pragma once

#include "System/QORExport.h"
#include "System/list.h"

// A named time of a report, with the times of its parts below it. Copies take the name and the times only.
class QOR_EXPORT QORVizDuration {
 public:
  explicit QORVizDuration(const char* name = nullptr) { SetName(name); }
  QORVizDuration(const QORVizDuration& source) { *this = source; }
  QORVizDuration& operator=(const QORVizDuration& source);
  virtual ~QORVizDuration();

  const char* GetName() const { return _name; }
  // Its first 127 characters; null changes nothing.
  void SetName(const char* name);

  unsigned GetCPUTime() const { return _processor; }
  unsigned GetElapsedTime() const { return _elapsed; }
  void SetTimes(unsigned processor, unsigned elapsed) { _processor = processor, _elapsed = elapsed; }
  QORVizDuration& operator+=(const QORVizDuration& other);

  // Takes it over, once.
  void AddChild(QORVizDuration* child);
  list<QORVizDuration> GetChildList() const { return _children; }

 private:
  unsigned _processor = 0, _elapsed = 0;
  char _name[128] = {};
  list<QORVizDuration> _children;
};
