#include "format/QORQMVContainer.h"

#include <algorithm>
#include <deque>

#include "System/QORCompoundFile.h"
#include "System/QORILockBytes2.h"
#include "System/QORUnicodeString.h"
#include "format/QORDescribeQmv.h"
#include "format/QORResourceQMVContainer.h"

namespace {

// Stream of each container with its own data: a mark, its version word, the version of the file, flags.
constexpr char InfoStream[] = "QMVInfo";
struct Info {
  static constexpr uint32_t Mark = 0x31564D51;
  uint32_t mark, version, qmvVersion, flags;
};

// Older versions of single objects can't be read back.
constexpr int OldestVersion = 1101410;
constexpr int NewestOldVersion = 1102110;
constexpr int OldestNewVersion = 2100000;

using Storage = QORCompoundFile::Storage;

}  // namespace

QORQMVContainer::QORQMVContainer(QORQMVContainer* parent, const char* name) : _name(name), _parent(parent) {
  if (!parent) return;
  parent->_children.push_back(this);
  _writable = parent->_writable;
}

QORQMVContainer::~QORQMVContainer() {
  while (!_children.empty()) delete _children.back();
  Detach();
}

HRESULT QORQMVContainer::Detach() {
  if (!_parent) return E_FAIL;
  _qmvVersion = GetQMVVersion();
  std::erase(_parent->_children, this);
  _parent = nullptr;
  return S_OK;
}

QORQMVContainer& QORQMVContainer::GetRootContainer() {
  return _parent ? _parent->GetRootContainer() : *this;
}

QORQMVContainer* QORQMVContainer::GetChildContainer(const char* name) const {
  const auto found = std::ranges::find(_children, name, &QORQMVContainer::_name);
  return found == _children.end() ? nullptr : *found;
}

int QORQMVContainer::GetQMVVersion() const {
  return _parent ? _parent->GetQMVVersion() : _qmvVersion;
}

QORStreamer* QORQMVContainer::GetStreamer() {
  QORStreamer* const found = GetStreamer(MainStream);
  return found || !_writable ? found : &CreateStreamer(MainStream);
}

QORStreamer* QORQMVContainer::GetStreamer(const char* name) const {
  const auto found = std::ranges::find(_streamers, name, &NamedStreamer::name);
  return found == _streamers.end() ? nullptr : found->streamer.get();
}

QORStreamer& QORQMVContainer::CreateStreamer(const char* name, QORStreamer* first) {
  auto streamer = first ? std::make_unique<QORStreamer>(nullptr, 0, *first) : std::make_unique<QORStreamer>();
  streamer->SetCurrentVersion(GetQMVVersion());
  streamer->SetQMVContainer(this);
  _streamers.push_back({name, std::move(streamer)});
  return *_streamers.back().streamer;
}

// Files.

QORMainQMVContainer::QORMainQMVContainer(int qmvVersion) : QORQMVContainer(nullptr, "") {
  _qmvVersion = qmvVersion;
}

QORMainQMVContainer::~QORMainQMVContainer() = default;

bool QORMainQMVContainer::IsKnownVersion(int v) {
  return v >= OldestVersion && v <= QORDescribeQmv::NewestVersion &&
         (v <= NewestOldVersion || v >= OldestNewVersion);
}

namespace {

bool ReadInfo(Storage& storage, Info& info) {
  const auto* const stream = storage.FindStream(InfoStream);
  if (!stream || stream->content.size() != sizeof info) return false;
  std::memcpy(&info, stream->content.data(), sizeof info);
  return info.mark == Info::Mark;
}

}  // namespace

struct QORQMVContainer::Tree {
  // The streamers read the bytes of the storage in place.
  static bool Read(QORQMVContainer& container, Storage& storage, int qmvVersion) {
    Info info;
    if (!ReadInfo(storage, info)) return false;
    container._writable = false;
    container._version = info.version;
    for (const auto& stream : storage.streams) {
      if (stream.name == InfoStream) continue;
      auto streamer = std::make_unique<QORStreamer>(stream.content.data(),
                                                    static_cast<unsigned>(stream.content.size()), qmvVersion);
      streamer->SetQMVContainer(&container);
      container._streamers.push_back({stream.name, std::move(streamer)});
    }
    return std::ranges::all_of(storage.storages, [&](Storage& child) {
      QORQMVContainer* const made = child.name == QORResourceQMVContainer::Name
                                        ? new QORResourceQMVContainer(&container)
                                        : new QORQMVContainer(&container, child.name.c_str());
      return Read(*made, child, qmvVersion);
    });
  }

  // Adds the infos to the list, which the storages refer to. False when a stream is incomplete.
  static bool Write(const QORQMVContainer& container, Storage& storage, std::deque<Info>& infos) {
    const Info& info = infos.emplace_back(
        Info{Info::Mark, container._version, static_cast<uint32_t>(container.GetQMVVersion()), 0});
    storage.name = container._name;
    storage.streams.push_back({InfoStream, {reinterpret_cast<const char*>(&info), sizeof info}});
    for (const NamedStreamer& stream : container._streamers) {
      if (stream.streamer->IsCorrupted()) return false;
      storage.streams.push_back({stream.name, {stream.streamer->GetBuffer(), stream.streamer->GetLength()}});
    }
    return std::ranges::all_of(container._children, [&](const QORQMVContainer* child) {
      return Write(*child, storage.storages.emplace_back(), infos);
    });
  }
};

std::unique_ptr<QORMainQMVContainer> QORMainQMVContainer::Read(std::unique_ptr<QORCompoundFile> file,
                                                               HRESULT loaded, Status& status) {
  Info info;
  status = loaded == E_OUTOFMEMORY                                            ? NoMemory
           : FAILED(loaded) || !ReadInfo(file->GetRoot(), info)               ? NoQMV
           : !IsKnownVersion(static_cast<int>(info.qmvVersion)) || info.flags ? UnknownVersion
                                                                              : Success;
  if (status != Success) return nullptr;
  auto container = std::make_unique<QORMainQMVContainer>(static_cast<int>(info.qmvVersion));
  if (!Tree::Read(*container, file->GetRoot(), container->_qmvVersion)) {
    status = Damaged;
    return nullptr;
  }
  container->_file = std::move(file);
  return container;
}

std::unique_ptr<QORMainQMVContainer> QORMainQMVContainer::Open(const char* path, Status& status) {
  QORILockBytes2* const store = QORCreateFileLockBytes(QORUnicodeString(path));
  status = NoAccess;
  if (!store) return nullptr;
  auto container = Open(*store, status);
  store->Release();
  return container;
}

std::unique_ptr<QORMainQMVContainer> QORMainQMVContainer::Open(QORILockBytes2& store, Status& status) {
  auto file = std::make_unique<QORCompoundFile>();
  const HRESULT loaded = file->Load(store);
  return Read(std::move(file), loaded, status);
}

std::unique_ptr<QORMainQMVContainer> QORMainQMVContainer::Open(const char* buffer, size_t size,
                                                               Status& status) {
  auto file = std::make_unique<QORCompoundFile>();
  const HRESULT loaded = file->Load({buffer, size});
  return Read(std::move(file), loaded, status);
}

QORMainQMVContainer::Status QORMainQMVContainer::Save(const char* path) const {
  QORCompoundFile file;
  std::deque<Info> infos;
  if (!Tree::Write(*this, file.GetRoot(), infos)) return NoMemory;
  return FAILED(file.Save(QORUnicodeString(path))) ? NoAccess : Success;
}

QORMainQMVContainer::Status QORMainQMVContainer::Save(char*& buffer, size_t& size) const {
  QORCompoundFile file;
  std::deque<Info> infos;
  const bool isWritten = Tree::Write(*this, file.GetRoot(), infos) && SUCCEEDED(file.Save(buffer, size));
  return isWritten ? Success : NoMemory;
}

QORQMVContainer* GetMainQMVContainer(const char* path, int) {
  QORMainQMVContainer::Status status;
  return path ? QORMainQMVContainer::Open(path, status).release() : nullptr;
}

QORQMVContainer* GetMainQMVContainer(QORILockBytes2* store, int) {
  QORMainQMVContainer::Status status;
  return store ? QORMainQMVContainer::Open(*store, status).release() : nullptr;
}
