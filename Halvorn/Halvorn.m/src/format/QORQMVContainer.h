#pragma once

#include <atomic>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "stream/QORStreamer.h"

class QORCompoundFile;
class QORILockBytes2;

// A named place in a tessellated-geometry file, with streamers and further containers. The one without parent
// is the file itself. Each container carries a version word of its own.
class QOR_EXPORT QORQMVContainer {
 public:
  // Belongs to its parent from now on.
  QORQMVContainer(QORQMVContainer* parent, const char* name);
  QORQMVContainer(const QORQMVContainer&) = delete;
  QORQMVContainer& operator=(const QORQMVContainer&) = delete;
  virtual ~QORQMVContainer();

  const char* GetName() const { return _name.c_str(); }
  QORQMVContainer& GetRootContainer();
  // Null when there is none of this name.
  QORQMVContainer* GetChildContainer(const char* name) const;
  // Leaves the parent; fails without one.
  HRESULT Detach();
  // Forgets a child.
  void NotifyDeletion(QORQMVContainer* child);

  // The main streamer; a file that is written gets it now.
  QORStreamer* GetStreamer();
  // Null when there is none of this name.
  QORStreamer* GetStreamer(const char* name) const;
  // Continues another one, see QORStreamer, or stands alone.
  QORStreamer& CreateStreamer(const char* name, QORStreamer* first = nullptr);

  uint32_t GetVersion() const { return _version; }
  void SetVersion(uint32_t version) { _version = version; }
  // Of the whole file.
  int GetQMVVersion() const;
  bool IsWritable() const { return _writable; }

  // The other streamers get the box that this one has for the current rep.
  void PropagateCurrentRepBBox(const QORStreamer& source);

  // A few bytes may stand for a large object or a huge picture. What the streamers of a file charge for them
  // may add up to an allowance and a multiple of the file's size: a reader is refused more, and a writer
  // pads its file until it has that size. Any thread may ask.
  static constexpr int64_t FreeMemory = int64_t{64} << 20, MemoryPerByte = 16;
  bool Spend(uint64_t memory);
  // For what is given back as soon as it was read: only as much counts as threads can need at once.
  bool SpendBriefly(uint64_t memory);

  // How many further files its reps may still load, with the reps of those. Few files that name each other
  // many times would be loaded without end.
  using Allowance = std::shared_ptr<std::atomic<int>>;
  const Allowance& GetFilesToLoad() { return GetRootContainer()._filesToLoad; }

  void SetLightSceneGraph(int on) { _lightSceneGraph = on; }
  int LightSceneGraph() const { return _lightSceneGraph; }
  void SetSmartLoading(int on) { _smartLoading = on; }
  int SmartLoading() const { return _smartLoading; }

  static constexpr char MainStream[] = "MainDataStream";

 protected:
  struct Tree;
  struct NamedStreamer {
    std::string name;
    std::unique_ptr<QORStreamer> streamer;
  };

  std::string _name;
  QORQMVContainer* _parent;
  std::vector<QORQMVContainer*> _children;
  std::vector<NamedStreamer> _streamers;
  uint32_t _version = 0;
  int _qmvVersion = 0;                       // known to the root
  std::atomic<int64_t> _budget{FreeMemory};  // likewise
  struct {
    std::mutex mutex;
    uint64_t sum = 0, most = 0;
  } _brief;  // likewise
  const Allowance _filesToLoad = std::make_shared<std::atomic<int>>(1 << 16);
  bool _writable = true;
  int _lightSceneGraph = 0;
  int _smartLoading = 0;
};

// A whole file.
class QOR_EXPORT QORMainQMVContainer : public QORQMVContainer {
 public:
  // In the order of QORQmvStatus; the last one is that of HeldFile.
  enum Status { Success, NoAccess, NoQMV, UnknownVersion, Damaged, NoRoot, NoMemory, Changed };

  // Empty, to be written in this version.
  explicit QORMainQMVContainer(int qmvVersion);
  ~QORMainQMVContainer() override;

  static bool IsKnownVersion(int qmvVersion);

  // To be read. Null and a status when that fails; memory is used in place.
  static std::unique_ptr<QORMainQMVContainer> Open(const char* path, Status& status, int maxThreads = 1);
  static std::unique_ptr<QORMainQMVContainer> Open(QORILockBytes2& store, Status& status, int maxThreads = 1);
  static std::unique_ptr<QORMainQMVContainer> Open(const char* buffer, size_t size, Status& status,
                                                   int maxThreads = 1);
  // From a store that several threads may read at once.
  static std::unique_ptr<QORMainQMVContainer> OpenOnThreads(QORILockBytes2& store, Status& status,
                                                            int maxThreads);

  // What it holds; only of one that was read.
  uint64_t GetChecksum() const { return _checksum; }

  // A failure leaves the former file as it was.
  Status Save(const char* path) const;
  // The block is a new one to be freed.
  Status Save(char*& buffer, size_t& size) const;

 private:
  static std::unique_ptr<QORMainQMVContainer> Read(std::unique_ptr<QORCompoundFile> file, HRESULT loaded,
                                                   Status& status, int maxThreads);
  template <class F>
  Status Write(F save) const;

  uint64_t _checksum = 0;
  // They hold the bytes of the streamers.
  std::unique_ptr<QORCompoundFile> _file;
  std::unique_ptr<char[]> _bytes;
};

// The file for reading, to be deleted by the caller; null when that fails.
QOR_EXPORT QORQMVContainer* GetMainQMVContainer(const char* path, int mode);
QOR_EXPORT QORQMVContainer* GetMainQMVContainer(QORILockBytes2* store, int mode);

// Where the reps of a file lie.
class QOR_EXPORT QORSceneGraphQMVContainer : public QORQMVContainer {
 public:
  static constexpr char Name[] = "SceneGraph";
  explicit QORSceneGraphQMVContainer(QORQMVContainer* parent) : QORQMVContainer(parent, Name) {}
};
