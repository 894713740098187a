#include "format/QORReadWriteQmv.h"

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <memory>
#include <new>
#include <utility>

#include "System/QORError.h"
#include "System/QORGetEnv.h"
#include "System/QORILockBytes2.h"
#include "System/QORThreads.h"
#include "base/QORRunOnThreads.h"
#include "base/QORVisBaseEnv.h"
#include "base/QORVisualizationScheduler.h"
#include "base/QORVizBaseCodeExtension.h"
#include "composites/QORSGCompositesFactory.h"
#include "composites/QORSGContext.h"
#include "format/QORDescribeQmv.h"
#include "format/QORProtocolDmuStream.h"
#include "format/QORQMVRep.h"
#include "format/QORQmvHeader.h"
#include "format/SceneGraphReader.h"
#include "format/SceneGraphWriter.h"
#include "io/QORVizReadQMVDescriptor.h"
#include "rep/QORRep.h"
#include "scenegraph/QORSGExtendedData.h"
#include "scenegraph/QORSceneGraphImpl.h"
#include "serialization/QORSGSerializationScope.h"
#include "serialization/QORSGStreamDefaultImpl.h"

namespace {

using File = QORMainQMVContainer;

// First versions with the composites of reps, with data of the scene graph before its reps, and with the
// header beside the containers.
constexpr int CompositesVersion = 210041910;
constexpr int ExtendedDataVersion = 210042410;
constexpr int HeaderStreamVersion = 210042400;
constexpr char HeaderName[] = "Header";
constexpr char CompositesName[] = "Composites";

// As many as the process allows.
int GetThreadCount(int wanted) {
  static const int forced = [] {
    const char* const value = QORGetEnv("SGForceNbThreads");
    return value ? std::atoi(value) : 0;
  }();
  if (QORVisBaseEnv::SGForceMonothreadedUnstreaming() || !QORVisBaseEnv::SGUseTBBQMVsMT()) return 1;
  return std::max(1, forced > 0 ? forced : wanted > 0 ? wanted : QORThreads::GetProcessorsNumber());
}

// While files are read, many locks of the library are taken that a single thread does without.
class ParallelSection {
 public:
  ParallelSection() : _scheduler(QORVisualizationScheduler::GetInstance()) {
    QORVizBaseCodeExtension::IncrementUseMultiPro(1);
    if (_scheduler) _scheduler->IncrementMultithreadFlag(1);
  }
  ParallelSection(const ParallelSection&) = delete;
  ParallelSection& operator=(const ParallelSection&) = delete;
  ~ParallelSection() {
    if (_scheduler) _scheduler->IncrementMultithreadFlag(-1);
    QORVizBaseCodeExtension::IncrementUseMultiPro(-1);
  }

 private:
  QORVisualizationScheduler* const _scheduler;
};

// What properties of single objects are read by.
class UnMarshalVersion {
 public:
  explicit UnMarshalVersion(int version) : _former(QORDescribeQmv::GetUnMarshalCurrentVersion()) {
    QORDescribeQmv::SetUnMarshalCurrentVersion(version);
  }
  UnMarshalVersion(const UnMarshalVersion&) = delete;
  UnMarshalVersion& operator=(const UnMarshalVersion&) = delete;
  ~UnMarshalVersion() { QORDescribeQmv::SetUnMarshalCurrentVersion(_former); }

 private:
  const int _former;
};

// Memory runs out in many ways.
template <class F>
int Guard(F f) {
  try {
    return f();
  } catch (const std::bad_alloc&) {
    return File::NoMemory;
  } catch (const QORError_var&) {
    return File::NoMemory;
  }
}

struct Releaser {
  void operator()(QORSGExtendedData* data) const { data->Release(); }
};
using ExtendedData = std::unique_ptr<QORSGExtendedData, Releaser>;

using Composites = QORCompSerializationContext::Ptr;

Composites OpenComposites(QORStreamer& streamer) {
  Composites composites;
  const auto& factory = QORSGContext::Get(QORSGContext::Default).GetSGCompositesFactory();
  factory->GetSerializationContextForQMV(new QORSGStreamDefaultImpl(&streamer), composites);
  return composites;
}

// Writing.

int GetTarget(QORVizTargetQMV target) {
  return target == 0 ? QORDescribeQmv::NewestVersion : target;
}

void WriteHeader(File& file, const QORQmvHeader* header) {
  QORQmvHeader own;
  if (!header) own.FillFromSession(file.GetQMVVersion());
  const bool isStream = file.GetQMVVersion() >= HeaderStreamVersion;
  QORStreamer& streamer =
      isStream ? file.CreateStreamer(HeaderName) : *(new QORQMVContainer(&file, HeaderName))->GetStreamer();
  if (isStream) QORDescribeQmv::Stream(streamer);
  (header ? *header : own).Stream(streamer);
}

int WriteScene(File& file, QORRep& root, QORQMVSetting& settings, QORSGExtendedData* data) {
  QORQMVContainer& container = *new QORSceneGraphQMVContainer(&file);
  QORStreamer& streamer = *container.GetStreamer();
  streamer.SetQMVSettings(&settings);
  streamer.SetSGExtendedData(data);
  if (file.GetQMVVersion() >= ExtendedDataVersion) {
    const bool isStreamed = data && data->IsStreamable();
    streamer.WriteUChar(static_cast<unsigned char>(isStreamed ? data->GetType() : 0));
    if (isStreamed) data->Stream(streamer);
  }
  if (file.GetQMVVersion() < CompositesVersion || settings.Has(QORQMVSetting::NoComposites)) {
    const QORSGSerializationScope scope(nullptr);
    return SceneGraphWriter(container, streamer).Write(root) ? File::Success : File::NoMemory;
  }
  const Composites composites = OpenComposites(container.CreateStreamer(CompositesName));
  const QORSGSerializationScope scope(composites);
  const bool isWritten = SUCCEEDED(composites->StreamHeaderInfo()) &&
                         SceneGraphWriter(container, streamer).Write(root) &&
                         SUCCEEDED(composites->FlushStream());
  return isWritten ? File::Success : File::NoMemory;
}

template <class... Target>
int Write(QORRep* root, QORVizTargetQMV target, QORQMVSetting& settings, const QORQmvHeader* header,
          QORSceneGraphImpl* sceneGraph, Target&... output) {
  if (!root) return File::NoRoot;
  if (!File::IsKnownVersion(GetTarget(target))) return File::UnknownVersion;
  QORForceQmvLibraryLoading();
  return Guard([&]() -> int {
    File file(GetTarget(target));
    const int status =
        WriteScene(file, *root, settings, sceneGraph ? sceneGraph->GetSGExtendedData() : nullptr);
    if (status != File::Success) return status;
    WriteHeader(file, header);
    return file.Save(output...);
  });
}

// Reading.

bool ReadHeader(File& file, QORQmvHeader& header) {
  const bool isStream = file.GetQMVVersion() >= HeaderStreamVersion;
  const QORQMVContainer* const container = isStream ? &file : file.GetChildContainer(HeaderName);
  QORStreamer* const streamer =
      container ? container->GetStreamer(isStream ? HeaderName : QORQMVContainer::MainStream) : nullptr;
  if (!streamer) return false;
  if (isStream) QORDescribeQmv::UnStream(*streamer);
  header.UnStream(*streamer);
  return !streamer->IsCorrupted();
}

QORRep* ReadScene(File& file, int threadCount, ExtendedData& data) {
  QORQMVContainer* const container = file.GetChildContainer(QORSceneGraphQMVContainer::Name);
  QORStreamer* const streamer = container ? container->GetStreamer() : nullptr;
  if (!streamer) return nullptr;
  if (file.GetQMVVersion() >= ExtendedDataVersion) {
    unsigned char type;
    streamer->ReadUChar(type);
    data.reset(type ? QORSGExtendedData::CreateExtendedData(type) : nullptr);
    if (type && !data) return nullptr;
    if (data) data->UnStream(*streamer);
    streamer->SetSGExtendedData(data.get());
  }
  Composites composites;
  if (QORStreamer* const compositeStreamer = container->GetStreamer(CompositesName)) {
    // All of them are there before several threads look for theirs.
    QORCompSerializationContext::Composites read;
    composites = OpenComposites(*compositeStreamer);
    if (FAILED(composites->UnStreamHeaderInfo()) || FAILED(composites->FlushUnStream(read))) return nullptr;
  }
  return SceneGraphReader(*container, *streamer, composites, threadCount).Read();
}

// The first of the sources that is given.
struct Source {
  QORILockBytes2* store;
  const char* buffer;
  size_t size;
  const char* path;

  std::unique_ptr<File> Open(File::Status& status) const {
    status = File::NoAccess;
    if (store) return File::Open(*store, status);
    if (buffer) return File::Open(buffer, size, status);
    return path ? File::Open(path, status) : nullptr;
  }
};

qmvFileStatus Read(const Source& source, int threadCount, QORQmvHeader** header = nullptr,
                   QORSceneGraphImpl* sceneGraph = nullptr) {
  QORForceQmvLibraryLoading();
  QORRep* root = nullptr;
  ExtendedData data;
  std::unique_ptr<QORQmvHeader> readHeader;
  const int status = Guard([&]() -> int {
    File::Status opened;
    const std::unique_ptr<File> file = source.Open(opened);
    if (!file) return opened;
    const UnMarshalVersion version(file->GetQMVVersion());
    const ParallelSection section;
    if (header) {
      readHeader = std::make_unique<QORQmvHeader>();
      if (!ReadHeader(*file, *readHeader)) return File::Damaged;
    }
    // What the streamers keep is complete when the file goes, before anybody sees the root.
    root = ReadScene(*file, threadCount, data);
    return root ? File::Success : File::Damaged;
  });
  if (status != File::Success) return {status, nullptr};
  if (header) *header = readHeader.release();
  if (sceneGraph) {
    sceneGraph->AttachTo(root);
    sceneGraph->SetSGExtendedData(data.get());
  }
  return {status, root};
}

size_t GetSize(int size) {
  return static_cast<size_t>(std::max(size, 0));
}

template <class T>
T* NewArray(int count) {
  void* const array = std::calloc(static_cast<size_t>(std::max(count, 1)), sizeof(T));
  if (!array) throw std::bad_alloc();
  return static_cast<T*>(array);
}

}  // namespace

qmvFileStatus QmvReadMain(QORVizQMVAccessMode, int, const char* path, const char* buffer, unsigned size,
                          const QORSettingQmv*, QORQmvHeader** header, int maxThreads,
                          QORSceneGraphImpl* sceneGraph) {
  return Read({nullptr, path ? nullptr : buffer, size, path}, GetThreadCount(maxThreads), header, sceneGraph);
}

int QmvWriteMain(QORRep* root, QORVizQMVAccessMode, QORVizTargetQMV target, const char* path,
                 QORQMVSetting& settings, const QORSettingQmv*, QORQmvHeader* header,
                 QORSceneGraphImpl* sceneGraph) {
  return path ? Write(root, target, settings, header, sceneGraph, path) : File::NoAccess;
}

int QmvWriteMain(QORRep* root, QORVizQMVAccessMode, QORVizTargetQMV target, char*& buffer, unsigned& size,
                 QORQMVSetting& settings, const QORSettingQmv*, QORQmvHeader* header,
                 QORSceneGraphImpl* sceneGraph) {
  constexpr size_t MaxSize = 0x7FFFFFFF;
  buffer = nullptr;
  size = 0;
  size_t written = 0;
  const int status = Write(root, target, settings, header, sceneGraph, buffer, written);
  if (status != File::Success || written <= MaxSize) {
    size = static_cast<unsigned>(written);
    return status;
  }
  std::free(std::exchange(buffer, nullptr));
  return File::NoMemory;
}

QORRep* QORReadQmv(const char* buffer, int size) {
  return Read({nullptr, buffer, GetSize(size), nullptr}, GetThreadCount(0)).root;
}

QORRep* QORReadQmv(const char* path, QORSettingQmv, QORVizQMVAccessMode) {
  return Read({nullptr, nullptr, 0, path}, GetThreadCount(0)).root;
}

QORRep** QORReadQmv(const char* const* paths, int count, QORSettingQmv) {
  QORRep** const roots = NewArray<QORRep*>(count);
  for (int i = 0; i < count; ++i) roots[i] = QORReadQmv(paths[i], 0, QORQMVCompoundStorage);
  return roots;
}

namespace {

QORVizTargetQMV GetUsualTarget() {
  static const bool followsSession = QORGetEnv("HandleTargetVersionInWriteQMV") != nullptr;
  return followsSession ? QORDescribeQmv::GetCurrentVersion() : 0;
}

}  // namespace

int QORWriteQmv(QORRep* rep, char*& buffer, int& size, QORSettingQmv, QORColorMap*, unsigned char) {
  QORQMVSetting settings(QORQMVSetting::Usual);
  unsigned written;
  const int status = QmvWriteMain(rep, QORQMVCompoundStorage, GetUsualTarget(), buffer, written, settings,
                                  nullptr, nullptr, nullptr);
  size = static_cast<int>(written);
  return status;
}

int QORWriteQmv(QORRep* rep, const char* path, QORSettingQmv, QORColorMap*, unsigned char,
                QORVizQMVAccessMode mode) {
  QORQMVSetting settings(QORQMVSetting::Usual);
  return QmvWriteMain(rep, mode, GetUsualTarget(), path, settings, nullptr, nullptr, nullptr);
}

// Several files.

qmvFileStatus* QORReadQmvFilesMT(const char* const* buffers, const int* sizes, int count, QORSettingQmv,
                                 int maxThreads, int, QORVizQMVAccessMode) {
  qmvFileStatus* const results = NewArray<qmvFileStatus>(count);
  const int threadCount = GetThreadCount(maxThreads);
  const int atOnce = std::clamp(count, 1, threadCount);
  std::atomic<int> next{0};
  QORRunOnThreads(static_cast<size_t>(atOnce), [&] {
    for (int i; (i = next++) < count;)
      results[i] = Read({nullptr, buffers[i], GetSize(sizes[i]), nullptr}, threadCount / atOnce);
  });
  return results;
}

qmvFileStatus* ReadQmvFilesMonothread(QORILockBytes2* const* stores, const char* const* buffers,
                                      const int* sizes, const char* const* paths, int count, QORSettingQmv,
                                      int, QORVizQMVAccessMode) {
  qmvFileStatus* const results = NewArray<qmvFileStatus>(count);
  for (int i = 0; i < count; ++i) {
    results[i] = Read({stores ? stores[i] : nullptr, buffers ? buffers[i] : nullptr,
                       sizes ? GetSize(sizes[i]) : 0, paths ? paths[i] : nullptr},
                      1);
  }
  return results;
}

QORRep* QORReadQMVRepSync(const QORVizReadQMVSingleDescriptor& descriptor, int& status, QORVizQMVAccessMode) {
  const qmvFileStatus read = Read(
      {descriptor.buffer ? nullptr : descriptor.lockBytes, reinterpret_cast<const char*>(descriptor.buffer),
       GetSize(descriptor.bufferSize), descriptor.fileName},
      GetThreadCount(0));
  status = read.status;
  if (!read.root) return nullptr;
  QORRep* const rep = AddQMVRepHeader(descriptor, read.root);
  if (!rep) read.root->Destroy();
  return rep;
}

QORRep* QORReadQMVRep(const QORVizReadQMVSingleDescriptor& descriptor, int& status,
                      QORVizQMVAccessMode mode) {
  return QORReadQMVRepSync(descriptor, status, mode);
}

QORRep* QORCreateSmartRep(const QORVizReadQMVSingleDescriptor& descriptor) {
  int status;
  return QORReadQMVRepSync(descriptor, status, QORQMVCompoundStorage);
}

HRESULT QORReadQMVReps(const QORVizReadQMVMultipleDescriptor& descriptor, int count, QORRep** reps,
                       int* statuses, QORVizQMVAccessMode mode) {
  if (!reps) return E_FAIL;
  for (int i = 0; i < count; ++i) {
    int status;
    reps[i] = QORReadQMVRepSync(descriptor[i], status, mode);
    if (statuses) statuses[i] = status;
  }
  return S_OK;
}
