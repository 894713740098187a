#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "System/QORHolder.h"
#include "format/QORQMVContainer.h"

class QORILockBytes2;
class QORRep;

// A file that a model needs again later, and that stays the one that was opened: it is read as long as this
// lives, whether others replace, rename or delete it. One that somebody has written into is refused.
class HeldFile {
 public:
  using Container = QORMainQMVContainer;

  // The store goes first. Without both there is nothing to open.
  HeldFile(QORILockBytes2* store, const char* path);
  HeldFile(const HeldFile&) = delete;
  HeldFile& operator=(const HeldFile&) = delete;
  ~HeldFile();

  const char* GetPath() const { return _path.c_str(); }
  // Null and a status when that fails; it is `Changed` when this isn't what was opened first.
  std::unique_ptr<Container> Open(Container::Status& status, int maxThreads);

 private:
  void Map();
  std::unique_ptr<Container> OpenNow(Container::Status& status, int maxThreads);

  const std::string _path;
  const QORHolder<QORILockBytes2> _store;
  QORHolder<QORILockBytes2> _mapped;  // null for a file that can't be mapped
  std::optional<uint64_t> _checksum;  // since it was opened first
};

// What it holds; null, with a report, when it can't be read.
QORRep* QORReadHeldFile(HeldFile& file);
