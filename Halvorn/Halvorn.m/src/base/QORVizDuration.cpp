/*
 * Copies, adds and owns nodes of a tree of times. A parent deletes its children, so each must come
 * from new and have one parent.
 */
#include "base/QORVizDuration.h"

#include <cstring>

QORVizDuration& QORVizDuration::operator=(const QORVizDuration& source) {
  SetName(source._name);
  SetTimes(source._processor, source._elapsed);
  return *this;
}

QORVizDuration::~QORVizDuration() {
  for (const QORVizDuration* const child : _children) delete child;
}

void QORVizDuration::SetName(const char* name) {
  if (!name) return;
  const size_t length = strnlen(name, sizeof _name - 1);
  // The regions may overlap: assigning a duration to itself passes its own _name.
  std::memmove(_name, name, length);
  _name[length] = '\0';
}

QORVizDuration& QORVizDuration::operator+=(const QORVizDuration& other) {
  SetTimes(_processor + other._processor, _elapsed + other._elapsed);
  return *this;
}

void QORVizDuration::AddChild(QORVizDuration* child) {
  if (child && child != this && _children.Find(child) < 0) _children.AppendItem(child);
}
