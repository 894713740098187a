#pragma once

#include <atomic>
#include <cstddef>
#include <vector>

#include "Engine/QORPathElement.h"

class QORVisPublisher;
struct QORVisPathDataNode;

// A path of the application's objects that a filter holds; derived classes add what it does to the path's
// rep.
class QOR_EXPORT QORVisPathEntry {
 public:
  // The lists that an entry may be in.
  enum List { Pending, All, ListCount };

  explicit QORVisPathEntry(const QORPathElement& path) : _path(path) {}
  virtual ~QORVisPathEntry() = default;

  const QORPathElement& GetPath() const { return _path; }
  virtual bool IsInvisible() const = 0;
  virtual bool IsNotPickable() const = 0;
  virtual void Publish(QORVisPublisher& publisher) const = 0;

 private:
  friend class QORVisPathList;
  friend class l_QORVisPathFilter;

  QORPathElement _path;
  QORVisPathDataNode* _node = nullptr;  // where walks meet it; null until it is resolved
  size_t _places[ListCount] = {};
};

// Entries in the order of their coming. One that goes leaves a gap; the first who reads the list then closes
// it, while others who read it wait.
class QORVisPathList {
 public:
  explicit QORVisPathList(QORVisPathEntry::List list) : _list(list) {}

  size_t GetSize() const { return _size; }
  QORVisPathEntry* GetLast() const { return _size == 0 ? nullptr : GetEntries().back(); }
  const std::vector<QORVisPathEntry*>& GetEntries() const;

  void Append(QORVisPathEntry& entry);
  // One that is not in the list is ignored.
  void Remove(const QORVisPathEntry& entry);
  void Clear();

 private:
  void CloseGaps() const;

  const QORVisPathEntry::List _list;
  size_t _size = 0;
  mutable std::vector<QORVisPathEntry*> _entries;
  mutable std::atomic<bool> _hasGaps = false;
};
