#pragma once

#include "picking/QORPickPath.h"

class QORVisFilter;

// A hit on something that a filter shows, such as the cap of a clipping plane; see QORPickPath::HasFilter.
class QOR_EXPORT QORVisFilterPickPath : public QORPickPath {
 public:
  QORVisFilterPickPath() = default;
  explicit QORVisFilterPickPath(const QORPickPath& path) : QORPickPath(path) {}

  // The path doesn't keep the filter alive.
  void SetFilter(QORVisFilter* filter) { _filter = filter; }
  // With a reference for the caller. Null for the cap of a plane of the support.
  void GetFilter(QORVisFilter*& filter) const;

 private:
  QORVisFilter* _filter = nullptr;
};
