/*
 * Opens a file from its store, else from its mapping, else by path, and holds each later opening
 * against the checksum of the first that succeeded.
 */
#include "format/HeldFile.h"

#include "System/QORILockBytes2.h"
#include "System/QORUnicodeString.h"

// With a store the path is dropped, so Map() leaves `_mapped` null.
HeldFile::HeldFile(QORILockBytes2* store, const char* path)
    : _path(path && !store ? path : ""), _store(QORHold(store)) {
  Map();
}

HeldFile::~HeldFile() = default;

void HeldFile::Map() {
  _mapped.reset(_path.empty() ? nullptr : QORCreateMappedLockBytes(_path.c_str()));
}

std::unique_ptr<HeldFile::Container> HeldFile::OpenNow(Container::Status& status, int maxThreads) {
  if (_store) return Container::Open(*_store, status, maxThreads);
  if (_mapped) return Container::OpenOnThreads(*_mapped, status, maxThreads);
  return Container::Open(_path.c_str(), status, maxThreads);
}

std::unique_ptr<HeldFile::Container> HeldFile::Open(Container::Status& status, int maxThreads) {
  std::unique_ptr<Container> container = OpenNow(status, maxThreads);
  // Before a first success there is no checksum to differ from, and lack of memory says nothing
  // about the content, so that status reaches the caller unchanged.
  const auto isOther = [&] {
    return _checksum && status != Container::NoMemory &&
           (!container || container->GetChecksum() != *_checksum);
  };
  // Somebody may have copied it over itself, or put it back.
  if (!_store && isOther()) {
    Map();
    container = OpenNow(status, maxThreads);
  }
  if (isOther()) {
    status = Container::Changed;
    return nullptr;
  }
  if (container && !_checksum) _checksum = container->GetChecksum();
  return container;
}
