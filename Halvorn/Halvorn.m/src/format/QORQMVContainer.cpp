/*
 * Keeps a tree of named containers with their streamers, and turns it into a compound file and
 * back. Reading checks info, version and checksum of bytes in memory and then builds the tree,
 * whose streamers read those bytes in place, so the bytes have to live as long as the root.
 * Writing walks the same tree, adds padding and a checksum, and hands a file that merely refers to
 * its pieces to a save function. Version and memory budget sit at the root: a reader's budget
 * grows with its streams, a writer's debt becomes padding.
 */
#include "format/QORQMVContainer.h"

#include <algorithm>
#include <deque>
#include <mutex>

#include "System/QORCompoundFile.h"
#include "System/QORHolder.h"
#include "System/QORILockBytes2.h"
#include "System/QORLargePages.h"
#include "System/QORMutex.h"
#include "System/QORRunOnThreads.h"
#include "System/QORUnicodeString.h"
#include "format/QORDescribeQmv.h"
#include "format/QORResourceQMVContainer.h"
#include "format/QmvChecksum.h"

namespace {

// Stream of each container with its own data: a mark, its version word, the version of the file, flags.
constexpr char InfoStream[] = "QMVInfo";
// Copied to and from the stream byte by byte, so the order and size of the fields are part of the
// format: ReadInfo turns down a stream of another length.
struct Info {
  static constexpr uint32_t Mark = 0x31564D51;
  uint32_t mark, version, qmvVersion, flags;
};

// Older versions of single objects can't be read back.
constexpr int OldestVersion = 1101410;
constexpr int NewestOldVersion = 1102110;
// Versions between NewestOldVersion and this one are unknown: 1102110 is accepted, 1102111 is not,
// 2100000 is again.
constexpr int OldestNewVersion = 2100000;

// The first one whose readers don't add up memory that is given back at once.
constexpr int BriefMemoryVersion = 210042540;

// More than any file can pay for, and little enough to be added up.
constexpr uint64_t MostMemory = uint64_t{1} << 48;

// Zeros that make a file as large as its objects ask for.
constexpr char PaddingStream[] = "Padding";

using Storage = QORCompoundFile::Storage;

}  // namespace

// The parent deletes its children, so one with a parent has to come from new. It also takes over
// whether the file is written or read.
QORQMVContainer::QORQMVContainer(QORQMVContainer* parent, const char* name) : _name(name), _parent(parent) {
  if (!parent) return;
  parent->_children.push_back(this);
  _writable = parent->_writable;
}

// The loop ends because the destructor of each child calls Detach, which takes it out of the list.
QORQMVContainer::~QORQMVContainer() {
  while (!_children.empty()) delete _children.back();
  Detach();
}

// The version is fetched while the way to the root is still there. Afterwards the container is a
// root itself, with a budget of its own, and belongs to the caller.
HRESULT QORQMVContainer::Detach() {
  if (!_parent) return E_FAIL;
  _qmvVersion = GetQMVVersion();
  _parent->NotifyDeletion(this);
  _parent = nullptr;
  return S_OK;
}

// Neither deletes the child nor clears its parent pointer; Detach does the latter.
void QORQMVContainer::NotifyDeletion(QORQMVContainer* child) {
  std::erase(_children, child);
}

QORQMVContainer& QORQMVContainer::GetRootContainer() {
  return _parent ? _parent->GetRootContainer() : *this;
}

// Looks at direct children only and takes the first of equal names.
QORQMVContainer* QORQMVContainer::GetChildContainer(const char* name) const {
  const auto found = std::ranges::find(_children, name, &QORQMVContainer::_name);
  return found == _children.end() ? nullptr : *found;
}

int QORQMVContainer::GetQMVVersion() const {
  return _parent ? _parent->GetQMVVersion() : _qmvVersion;
}

// A reader gets null when the file has no main stream; a writer never does.
QORStreamer* QORQMVContainer::GetStreamer() {
  QORStreamer* const found = GetStreamer(MainStream);
  return found || !_writable ? found : &CreateStreamer(MainStream);
}

QORStreamer* QORQMVContainer::GetStreamer(const char* name) const {
  const auto found = std::ranges::find(_streamers, name, &NamedStreamer::name);
  return found == _streamers.end() ? nullptr : found->streamer.get();
}

// The reference stays good when more streamers are added, since the list holds pointers to them.
// Names aren't compared: of two equal ones GetStreamer finds the first.
QORStreamer& QORQMVContainer::CreateStreamer(const char* name, QORStreamer* first) {
  auto streamer = first ? std::make_unique<QORStreamer>(nullptr, 0, *first) : std::make_unique<QORStreamer>();
  streamer->SetCurrentVersion(GetQMVVersion());
  streamer->SetQMVContainer(this);
  _streamers.push_back({name, std::move(streamer)});
  return *_streamers.back().streamer;
}

void QORQMVContainer::PropagateCurrentRepBBox(const QORStreamer& source) {
  float min[3], max[3];
  const int flag = source.GetCurrentRepBoundingBox(min, max);
  for (const NamedStreamer& other : _streamers) other.streamer->SetCurrentRepBoundingBox(min, max, flag);
}

// A reader has the budget of the whole file from the start, since it meets the objects in any order.
bool QORQMVContainer::Spend(uint64_t memory) {
  // Keeps the cast below positive. Refused here, the amount isn't taken off at all.
  if (memory > MostMemory) return false;
  // The sum is taken off even when the answer is no. With 64 MB left, 80 MB lead to -16 MB: a
  // reader is refused, a writer goes on and pays with padding in Write.
  return (GetRootContainer()._budget -= static_cast<int64_t>(memory)) >= 0 || _writable;
}

// In total min(sum, 16 * most) is charged, and each call pays by how much that has grown. Of
// objects of 100 bytes the first 16 cost 100 each and the 17th nothing; one of 300 after them
// raises the total from 1600 to 2000 and costs 400. The total doesn't depend on the order, so a
// reader with many threads comes to the same one as the writer.
bool QORQMVContainer::SpendBriefly(uint64_t memory) {
  constexpr uint64_t Threads = 16;
  QORQMVContainer& root = GetRootContainer();
  if (GetQMVVersion() < BriefMemoryVersion || memory > MostMemory) return Spend(memory);
  // Sum and maximum have to change together, or two threads would charge the same growth twice or
  // not at all.
  const std::lock_guard lock(root._brief.mutex);
  auto& [mutex, sum, most] = root._brief;
  const uint64_t before = std::min(sum, Threads * most);
  // The limit keeps the sum from overflowing, and 16 times the limit still fits.
  sum = std::min(sum + memory, MostMemory);
  most = std::max(most, memory);
  return Spend(std::min(sum, Threads * most) - before);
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

// The bytes are copied because a stream may start at any address, aligned or not.
bool ReadInfo(Storage& storage, Info& info) {
  const auto* const stream = storage.FindStream(InfoStream);
  if (!stream || stream->content.size() != sizeof info) return false;
  std::memcpy(&info, stream->content.data(), sizeof info);
  return info.mark == Info::Mark;
}

// The sum is handed out in any case; Read keeps it as the checksum of the container. A file
// without a stored sum counts as damaged.
bool IsIntact(Storage& root, int maxThreads, uint64_t& sum) {
  const auto* const stored = root.FindStream(QmvChecksum::StreamName);
  sum = QmvChecksum::Compute(root, maxThreads);
  return stored && stored->content.size() == sizeof sum &&
         std::memcmp(stored->content.data(), &sum, sizeof sum) == 0;
}

// Most of the time goes into getting the pages of the block: several threads do it, and large ones help.
HRESULT ReadFile(QORILockBytes2& file, int maxThreads, std::unique_ptr<char[]>& bytes, size_t& size) {
  constexpr size_t ChunkSize = 2 * QORLargePageSize;
  QORILockBytes2::Statistics statistics;
  if (FAILED(file.Stat(&statistics))) return E_FAIL;
  size = statistics.size;
  // The block isn't filled with zeros, so its pages are first touched by the threads below, each
  // for its own chunks.
  bytes.reset(new (std::nothrow) char[size]);
  if (!bytes) return E_OUTOFMEMORY;
  QORPreferLargePages(bytes.get(), size);

  // Threads only ever set it to false, so their order doesn't matter.
  std::atomic<bool> isRead{true};
  // The count is rounded up: two and a half chunks make three, the last of them half as long. An
  // empty file makes none and succeeds.
  QORForEachOnThreads((size + ChunkSize - 1) / ChunkSize, maxThreads, [&](size_t chunk) {
    const size_t start = chunk * ChunkSize, wanted = std::min(ChunkSize, size - start);
    size_t read = 0;
    // A short read fails too, for instance when the file has shrunk since its size was asked for.
    if (FAILED(file.ReadAt(start, &bytes[start], wanted, &read)) || read != wanted) isRead = false;
  });
  return isRead ? S_OK : E_FAIL;
}

}  // namespace

// Both walks go from the root down, a container before its children, and stop at the first
// failure.
struct QORQMVContainer::Tree {
  // The streamers read the bytes of the storage in place.
  static bool Read(QORQMVContainer& container, Storage& storage, int qmvVersion) {
    Info info;
    if (!ReadInfo(storage, info)) return false;
    // From here on GetStreamer makes no streamer, and Spend refuses what goes beyond the budget.
    container._writable = false;
    container._version = info.version;
    for (const auto& stream : storage.streams) {
      if (stream.name == InfoStream || stream.name == QmvChecksum::StreamName) continue;
      // Each byte of a stream pays for 16 bytes of objects. Padding isn't skipped above, as it is
      // there to be counted; info and checksum are left out here and in the size that Write adds
      // up.
      container.GetRootContainer()._budget += MemoryPerByte * std::ssize(stream.content);
      auto streamer = std::make_unique<QORStreamer>(stream.content.data(),
                                                    static_cast<unsigned>(stream.content.size()), qmvVersion);
      streamer->SetQMVContainer(&container);
      container._streamers.push_back({stream.name, std::move(streamer)});
    }
    return std::ranges::all_of(storage.storages, [&](Storage& child) {
      // The new container already belongs to its parent, so a failure further down leaves nothing
      // to clean up: it goes with the root.
      QORQMVContainer* const made = child.name == QORResourceQMVContainer::Name
                                        ? new QORResourceQMVContainer(&container)
                                        : new QORQMVContainer(&container, child.name.c_str());
      // The version of the root holds for all streams; the one in the info of a child isn't looked
      // at.
      return Read(*made, child, qmvVersion);
    });
  }

  // Adds the infos to the list, which the storages refer to. False when a stream is incomplete.
  static bool Write(const QORQMVContainer& container, Storage& storage, std::deque<Info>& infos,
                    int64_t& size) {
    // A deque, because its elements stay where they are when more are added; those of a vector
    // would move away from under the storages.
    const Info& info = infos.emplace_back(
        Info{Info::Mark, container._version, static_cast<uint32_t>(container.GetQMVVersion()), 0});
    storage.name = container._name;
    storage.streams.push_back({InfoStream, {reinterpret_cast<const char*>(&info), sizeof info}});
    for (const NamedStreamer& stream : container._streamers) {
      // Has to come before length and buffer are taken. Write looks at the budget only after the
      // whole tree, so what is charged here still counts.
      if (!stream.streamer->SettleCharges()) return false;
      size += stream.streamer->GetLength();
      storage.streams.push_back({stream.name, {stream.streamer->GetBuffer(), stream.streamer->GetLength()}});
    }
    return std::ranges::all_of(container._children, [&](const QORQMVContainer* child) {
      return Write(*child, storage.storages.emplace_back(), infos, size);
    });
  }
};

std::unique_ptr<QORMainQMVContainer> QORMainQMVContainer::Read(std::unique_ptr<QORCompoundFile> file,
                                                               HRESULT loaded, Status& status,
                                                               int maxThreads) {
  Info info;
  // The order matters: the info is read only after loading has succeeded, and the version is
  // looked at only once the info is there. A file with any flag set counts as one of an unknown
  // version.
  status = loaded == E_OUTOFMEMORY                                            ? NoMemory
           : loaded == QORCompoundFile::NoAccess                              ? NoAccess
           : FAILED(loaded) || !ReadInfo(file->GetRoot(), info)               ? NoQMV
           : !IsKnownVersion(static_cast<int>(info.qmvVersion)) || info.flags ? UnknownVersion
                                                                              : Success;
  if (status != Success) return nullptr;
  auto container = std::make_unique<QORMainQMVContainer>(static_cast<int>(info.qmvVersion));
  // The checksum comes first, so that no tree is built from changed bytes.
  if (!IsIntact(file->GetRoot(), maxThreads, container->_checksum) ||
      !Tree::Read(*container, file->GetRoot(), container->_qmvVersion)) {
    status = Damaged;
    return nullptr;
  }
  // The streamers point into what the file holds; moving the pointer leaves that in place.
  container->_file = std::move(file);
  return container;
}

std::unique_ptr<QORMainQMVContainer> QORMainQMVContainer::Open(const char* path, Status& status,
                                                               int maxThreads) {
  const QORHolder<QORILockBytes2> store(QORCreateFileLockBytes(QORUnicodeString(path)));
  // Stands when the store can't be made; otherwise it is overwritten.
  status = NoAccess;
  return store ? OpenOnThreads(*store, status, maxThreads) : nullptr;
}

std::unique_ptr<QORMainQMVContainer> QORMainQMVContainer::OpenOnThreads(QORILockBytes2& store, Status& status,
                                                                        int maxThreads) {
  std::unique_ptr<char[]> bytes;
  size_t size = 0;
  const HRESULT read = ReadFile(store, maxThreads, bytes, size);
  status = read == E_OUTOFMEMORY ? NoMemory : NoAccess;
  auto container = SUCCEEDED(read) ? Open(bytes.get(), size, status, maxThreads) : nullptr;
  // The streamers read this block, so it has to stay as long as the container. Its address doesn't
  // change by the move.
  if (container) container->_bytes = std::move(bytes);
  return container;
}

std::unique_ptr<QORMainQMVContainer> QORMainQMVContainer::Open(QORILockBytes2& store, Status& status,
                                                               int maxThreads) {
  // The stores of a host needn't be made for threads.
  static constinit QORMutex s_MutexForLB2MainQMVContainer;
  auto file = std::make_unique<QORCompoundFile>();
  std::unique_lock lock(s_MutexForLB2MainQMVContainer);
  const HRESULT loaded = file->Load(store);
  // Checksum and tree need the store no more, so other files can be loaded meanwhile.
  lock.unlock();
  return Read(std::move(file), loaded, status, maxThreads);
}

// The caller keeps the buffer, unchanged, until the container is gone.
std::unique_ptr<QORMainQMVContainer> QORMainQMVContainer::Open(const char* buffer, size_t size,
                                                               Status& status, int maxThreads) {
  auto file = std::make_unique<QORCompoundFile>();
  const HRESULT loaded = file->Load({buffer, size});
  return Read(std::move(file), loaded, status, maxThreads);
}

// Makes the file in memory and lets the function save it. It only works on a root, whose budget
// tells the padding.
template <class F>
QORMainQMVContainer::Status QORMainQMVContainer::Write(F save) const {
  QORCompoundFile file;
  std::deque<Info> infos;
  int64_t size = 0;
  if (!Tree::Write(*this, file.GetRoot(), infos, size)) return NoMemory;
  // A reader will have 16 bytes for each byte of the streams, so the debt is divided by 16,
  // rounded up, and what the streams already bring is taken off. A budget of -33 needs (15 + 33) /
  // 16 = 3 bytes; with streams of 1 byte 2 are missing. Without debt the result is zero or less,
  // and the padding is empty.
  const int64_t missing = (MemoryPerByte - 1 - _budget) / MemoryPerByte - size;
  const std::vector<char> padding(static_cast<size_t>(std::max<int64_t>(missing, 0)));
  file.GetRoot().streams.push_back({PaddingStream, padding});
  // Taken when all other streams are in place, padding included, but before its own is added.
  const uint64_t sum = QmvChecksum::Compute(file.GetRoot());
  file.GetRoot().streams.push_back(
      {QmvChecksum::StreamName, {reinterpret_cast<const char*>(&sum), sizeof sum}});
  // Has to happen before the return: the file only refers to the infos, the padding and the sum,
  // which end here.
  return save(file);
}

QORMainQMVContainer::Status QORMainQMVContainer::Save(const char* path) const {
  return Write([&](const QORCompoundFile& file) {
    return FAILED(file.Save(QORUnicodeString(path))) ? NoAccess : Success;
  });
}

QORMainQMVContainer::Status QORMainQMVContainer::Save(char*& buffer, size_t& size) const {
  return Write(
      [&](const QORCompoundFile& file) { return FAILED(file.Save(buffer, size)) ? NoMemory : Success; });
}

// The mode has no effect, and the reason of a failure is lost; who needs it calls Open.
QORQMVContainer* GetMainQMVContainer(const char* path, int) {
  QORMainQMVContainer::Status status;
  return path ? QORMainQMVContainer::Open(path, status).release() : nullptr;
}

QORQMVContainer* GetMainQMVContainer(QORILockBytes2* store, int) {
  QORMainQMVContainer::Status status;
  return store ? QORMainQMVContainer::Open(*store, status).release() : nullptr;
}
