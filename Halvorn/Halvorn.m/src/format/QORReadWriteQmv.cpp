/*
 * Reads and writes tessellated-geometry files, singly or many at once, by name, in memory or
 * through a store. The exported functions choose a source or a way to save and then go through
 * Read or Write, which do their work under GuardMemory and report failures. Read opens the file
 * and takes the header, then the scene; ReadAll spreads such reads over threads. Write fills a
 * container with scene, annotations and header, and hands it to a save function last. The version
 * of the file decides on both ways which parts there are, so reader and writer have to change
 * together.
 */
#include "format/QORReadWriteQmv.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <new>
#include <utility>
#include <vector>

#include "System/QORCheck.h"
#include "System/QORError.h"
#include "System/QORFiles.h"
#include "System/QORGetEnv.h"
#include "System/QORILockBytes2.h"
#include "System/QORNumericLocale.h"
#include "System/QORRunOnThreads.h"
#include "base/QORVisBaseEnv.h"
#include "base/QORVisLoadingAuthoringVisuSection.h"
#include "base/QORVisualizationScheduler.h"
#include "base/QORVizBaseCodeExtension.h"
#include "composites/QORSGCompositesFactory.h"
#include "composites/QORSGContext.h"
#include "format/FullBodies.h"
#include "format/GuardMemory.h"
#include "format/HeldFile.h"
#include "format/QORDescribeQmv.h"
#include "format/QORProtocolDmuStream.h"
#include "format/QORQMVRep.h"
#include "format/QORQmvHeader.h"
#include "format/QORResourceQMVContainer.h"
#include "format/SceneGraphReader.h"
#include "format/SceneGraphWriter.h"
#include "graph/QORRep.h"
#include "io/QORVizReadQMVDescriptor.h"
#include "mesh/QORVizUVRStreamOptions.h"
#include "scenegraph/QORSGAnnotations.h"
#include "scenegraph/QORSceneGraphImpl.h"
#include "serialization/QORSGSerializationScope.h"
#include "serialization/QORSGStreamDefaultImpl.h"
#include "settings/SGUseCanonicalReps.h"
#include "stream/QORSGExtendedData.h"
#include "surfacic/QORVizUVRepConversion.h"
#include "threading/QORThreadingServices.h"

namespace {

using File = QORMainQMVContainer;

constexpr char OutOfMemory[] = "A file needs more memory than there is";

// First versions with the composites of reps, and with data of the scene graph before its reps.
constexpr int CompositesVersion = 210041910;
constexpr int ExtendedDataVersion = 210042410;
constexpr char CompositesName[] = "Composites";

// As many as the process allows.
int GetThreadCount(int wanted) {
  // Looked up once per process: a later change of the variable has no effect. Text that isn't a
  // number gives 0, which counts as not set.
  static const int forced = [] {
    const char* const value = QORGetEnv("SGForceNbThreads");
    return value ? std::atoi(value) : 0;
  }();
  if (QORVisBaseEnv::SGForceMonothreadedUnstreaming() || !QORVisBaseEnv::SGUseTBBQMVsMT()) return 1;
  // With 8 forced and 2 wanted it is 8, with nothing forced it is 2, and with neither the number
  // of the threading services. It is at least 1, on which the division in ReadAll relies.
  return std::max<int>(1, forced > 0 ? forced : wanted > 0 ? wanted : QORThreadingServices::GetNbThreads());
}

// While files are read, many locks of the library are taken that a single thread does without.
class ParallelSection {
 public:
  // Both are raised by one and lowered by one instead of being set, so the sections of several
  // files that are read at once may overlap.
  ParallelSection() : _scheduler(*QORVisualizationScheduler::CreateInstance()) {
    QORVizBaseCodeExtension::IncrementUseMultiPro(1);
    _scheduler.IncrementMultithreadFlag(1);
  }
  ParallelSection(const ParallelSection&) = delete;
  ParallelSection& operator=(const ParallelSection&) = delete;
  ~ParallelSection() {
    _scheduler.IncrementMultithreadFlag(-1);
    QORVizBaseCodeExtension::IncrementUseMultiPro(-1);
  }

 private:
  QORVisualizationScheduler& _scheduler;
};

// What properties of single objects are read by.
class UnMarshalVersion {
 public:
  // The former version comes back at the end, also after an exception, so a read within another
  // one leaves the outer one its version.
  explicit UnMarshalVersion(int version) : _former(QORDescribeQmv::GetUnMarshalCurrentVersion()) {
    QORDescribeQmv::SetUnMarshalCurrentVersion(version);
  }
  UnMarshalVersion(const UnMarshalVersion&) = delete;
  UnMarshalVersion& operator=(const UnMarshalVersion&) = delete;
  ~UnMarshalVersion() { QORDescribeQmv::SetUnMarshalCurrentVersion(_former); }

 private:
  const int _former;
};

using ExtendedData = QORCompositeTPtr<QORSGExtendedData>;
using Composites = QORCompSerializationContext::Ptr;

// Serves both directions: WriteScene streams into the context, and ReadScene gets the composites
// out of it.
Composites OpenComposites(QORStreamer& streamer) {
  Composites composites;
  const auto& factory = QORSGContext::Get(QORSGContext::Default).GetSGCompositesFactory();
  factory->GetSerializationContextForQMV(new QORSGStreamDefaultImpl(&streamer), composites);
  return composites;
}

// Writing.

int GetTarget(QORVizTargetQMV target) {
  // Zero asks for the newest version.
  return target == 0 ? QORDescribeQmv::NewestVersion : target;
}

void WriteHeader(File& file, const QORQmvHeader* header) {
  QORQmvHeader own;
  // Only a missing header is filled from the session. One that the caller brings is written as it
  // is, with its own version number and time stamp.
  if (!header) own.FillFromSession(file.GetQMVVersion());
  const bool isStream = file.GetQMVVersion() >= QORQmvHeader::StreamerVersion;
  QORStreamer& streamer = isStream ? file.CreateStreamer(QORQmvHeader::Name)
                                   : *(new QORQMVContainer(&file, QORQmvHeader::Name))->GetStreamer();
  // ReadFrom expects this description in front of the header in a streamer, but not in a
  // container.
  if (isStream) QORDescribeQmv::Stream(streamer);
  (header ? *header : own).Stream(streamer);
}

int WriteScene(File& file, QORRep& root, QORQMVSetting& settings, QORSGExtendedData* data,
               QORVizUVRStreamOptions* uvOptions, FullBodies& bodies) {
  QORQMVContainer& container = *new QORSceneGraphQMVContainer(&file);
  QORStreamer& streamer = *container.GetStreamer();
  // The streamer carries the settings, the data and the options along, so they are set before
  // anything is written through it.
  streamer.SetQMVSettings(&settings);
  streamer.SetSGExtendedData(data);
  streamer.SetUVR(uvOptions);
  if (file.GetQMVVersion() >= ExtendedDataVersion) {
    const bool isStreamed = data && data->IsStreamable();
    // From this version on the byte is there even without data: 0 then tells the reader that the
    // reps follow at once.
    streamer.WriteUChar(static_cast<unsigned char>(isStreamed ? data->GetType() : 0));
    if (isStreamed) data->Stream(streamer);
  }
  // Version 210042000 lies between the two limits: it has composites, but no byte for the data
  // above. Where composites are left out there is no streamer for them either, and ReadScene takes
  // that as a file without any.
  if (file.GetQMVVersion() < CompositesVersion || settings.Has(QORQMVSetting::NoComposites)) {
    const QORSGSerializationScope scope(nullptr);
    return SceneGraphWriter(container, streamer, bodies).Write(root) ? File::Success : File::NoMemory;
  }
  const Composites composites = OpenComposites(container.CreateStreamer(CompositesName));
  const QORSGSerializationScope scope(composites);
  // The order is fixed by the chain: header information, then the reps, then the flush. The first
  // step that fails keeps the later ones from running, and is told as a lack of memory.
  const bool isWritten = SUCCEEDED(composites->StreamHeaderInfo()) &&
                         SceneGraphWriter(container, streamer, bodies).Write(root) &&
                         SUCCEEDED(composites->FlushStream());
  return isWritten ? File::Success : File::NoMemory;
}

// What the target itself doesn't tell.
int Tell(int status) {
  // The status goes back unchanged, so a return can be wrapped in this. Statuses without a text
  // here pass silently.
  const char* const why = status == File::NoRoot           ? "There is no scene to write"
                          : status == File::UnknownVersion ? "No file can be written in this version"
                          : status == File::NoMemory       ? "Memory ran out, or a file can't hold so much"
                                                           : nullptr;
  if (why) CheckFailure__(why, __FILE__, __LINE__);
  return status;
}

// Builds the whole file in memory and calls `save` with it as the last step, while the container
// is still alive. The status of `save` is then that of the whole; after an earlier failure it
// isn't called at all.
int Write(QORRep* root, QORVizTargetQMV target, QORQMVSetting& settings, const QORQmvHeader* header,
          QORSceneGraphImpl* sceneGraph, QORVizUVRStreamOptions* uvOptions, auto&& save,
          bool lendsTextures = false) {
  if (!root) return Tell(File::NoRoot);
  if (!File::IsKnownVersion(GetTarget(target))) return Tell(File::UnknownVersion);
  QORForceQmvLibraryLoading();
  return Tell(GuardMemory([&]() -> int {
    // Declared before the file and thus destroyed after it: what the writer keeps in here outlives
    // the container that is filled with its help.
    FullBodies bodies;
    File file(GetTarget(target));
    if (lendsTextures) QORResourceQMVContainer::Find(file)->LendTextures();
    // The options go into the main streamer of the file, not into that of the scene; ReadEnvelope
    // takes them from there.
    if (uvOptions && FAILED(uvOptions->Stream(*file.GetStreamer()))) return File::UnknownVersion;
    const int status = WriteScene(file, *root, settings,
                                  sceneGraph ? sceneGraph->GetSGExtendedData() : nullptr, uvOptions, bodies);
    // Annotations and header are only added to a scene that was written completely.
    if (status != File::Success) return status;
    if (sceneGraph) QORSGAnnotations::Write(file, *root, *sceneGraph);
    WriteHeader(file, header);
    return save(file);
  }));
}

// Reading.

// That of the file takes the place of what the caller has.
bool ReadExtendedData(QORStreamer& streamer, ExtendedData& data) {
  // An older file has no such byte, so the type stays 0. Then the caller's data is kept, and true
  // means that reading can go on.
  unsigned char type = 0;
  if (streamer.GetCurrentVersion() >= ExtendedDataVersion) streamer.ReadUChar(type);
  if (type == 0) return true;
  data = QORSGExtendedData::CreateExtendedData(type);
  // The reps come behind this data in the same streamer, so an unknown type ends the reading of
  // the scene.
  if (!data) return false;
  // The smart pointer holds a reference of its own; the one from the creation is given up here.
  data->Release();
  data->UnStream(streamer);
  return data->IsStreamable();
}

QORRep* ReadScene(File& file, int threadCount, ExtendedData& data, QORVizUVRStreamOptions* uvOptions) {
  QORQMVContainer* const container = file.GetChildContainer(QORSceneGraphQMVContainer::Name);
  QORStreamer* const streamer = container ? container->GetStreamer() : nullptr;
  // Null here, as from the reader below, becomes the status Damaged in Read.
  if (!streamer || !ReadExtendedData(*streamer, data)) return nullptr;
  // Only now, since ReadExtendedData may have put another object in place.
  streamer->SetSGExtendedData(data.Get());
  streamer->SetUVR(uvOptions);
  Composites composites;
  if (QORStreamer* const compositeStreamer = container->GetStreamer(CompositesName)) {
    // All of them are there before several threads look for theirs.
    QORCompSerializationContext::Composites read;
    composites = OpenComposites(*compositeStreamer);
    if (FAILED(composites->UnStreamHeaderInfo()) || FAILED(composites->FlushUnStream(read)) ||
        !compositeStreamer->SettleCharges())
      return nullptr;
  }
  return SceneGraphReader(*container, *streamer, composites, threadCount).Read();
}

// The first of the sources that is given.
struct Source {
  QORILockBytes2* store = nullptr;
  const char* buffer = nullptr;
  size_t size = 0;
  const char* path = nullptr;
  HeldFile* held = nullptr;

  // Tries held file, store, buffer and path in this order and ignores the rest. With none of them
  // the status stays NoAccess.
  std::unique_ptr<File> Open(File::Status& status, int threadCount) const {
    status = File::NoAccess;
    if (held) return held->Open(status, threadCount);
    if (store) return File::Open(*store, status, threadCount);
    if (buffer) return File::Open(buffer, size, status, threadCount);
    return path ? File::Open(path, status, threadCount) : nullptr;
  }
  // True only if Open goes by the path itself; Read then reports a failed access by that name.
  bool IsNamed() const { return !held && !store && !buffer && path; }
  const char* GetName() const {
    // A held file with an empty path counts as one in memory.
    const bool isInMemory = held ? !*held->GetPath() : store || buffer;
    const char* const name = held ? held->GetPath() : path;
    return isInMemory ? "file in memory" : name && *name ? name : "\"\"";
  }
};

// What a caller wants besides the reps.
struct Extras {
  QORQmvHeader** header = nullptr;
  QORSceneGraphImpl* sceneGraph = nullptr;
  QORVizUVRStreamOptions* uvOptions = nullptr;
  // Has to be there together with uvOptions: ReadEnvelope writes through it without asking.
  HRESULT* uvResult = nullptr;
  const QORResourceQMVContainer* lender = nullptr;  // of textures
};

bool ReadEnvelope(File& file, const Extras& extras) {
  QORStreamer* const streamer = file.GetStreamer();
  if (!streamer) return false;
  *extras.uvResult = extras.uvOptions->UnStream(*streamer);
  return SUCCEEDED(*extras.uvResult) && !streamer->IsCorrupted();
}

// Hands out a root only with Success. In all other cases what was read is destroyed, the caller's
// header pointer stays as it was, and the reason has been reported.
qmvFileStatus Read(const Source& source, int threadCount, const Extras& extras = {}) {
  QORForceQmvLibraryLoading();
  QORRep* root = nullptr;
  // The lists of materials that stayed outside of the file.
  ExtendedData data = extras.sceneGraph ? extras.sceneGraph->GetSGExtendedData() : nullptr;
  // Data that can be streamed is expected from the file itself, so what the scene graph has of
  // that kind isn't carried over.
  if (data && data->IsStreamable()) data = nullptr;
  auto header = extras.header ? std::make_unique<QORQmvHeader>() : nullptr;
  QORSGAnnotations annotations;
  int status = GuardMemory([&]() -> int {
    File::Status opened;
    const std::unique_ptr<File> file = source.Open(opened, threadCount);
    if (!file) return opened;
    // Needs the opened file, since it tells the version. This and the section end with the lambda,
    // so they cover the reading but not the attaching below.
    const UnMarshalVersion version(file->GetQMVVersion());
    const ParallelSection section;
    if (extras.lender) QORResourceQMVContainer::Find(*file)->BorrowTextures(*extras.lender);
    // An unsound header makes the file count as damaged only for callers who want the header; for
    // others it isn't looked at.
    if (header && !header->ReadFrom(*file)) return File::Damaged;
    if (extras.uvOptions && !ReadEnvelope(*file, extras)) return File::UnknownVersion;
    // What the streamers keep is complete when the file goes, before anybody sees the root.
    root = ReadScene(*file, threadCount, data, extras.uvOptions);
    // Annotations are read while the file is open but kept aside, as the scene graph isn't touched
    // before everything has been read. If they fail, the root is there already and is destroyed
    // below.
    return root && (!extras.sceneGraph || annotations.Read(*file, *root)) ? File::Success : File::Damaged;
  });
  // Attaching has a guard of its own because it may run out of memory, too, after the file has
  // been closed.
  if (status == File::Success && extras.sceneGraph) {
    status = GuardMemory([&] {
      extras.sceneGraph->AttachTo(root);
      extras.sceneGraph->SetSGExtendedData(data.Get());
      annotations.MoveTo(*extras.sceneGraph);
      return File::Success;
    });
    // The root is destroyed below, so the scene graph has to let go of it first.
    if (status != File::Success) extras.sceneGraph->DetachFrom(root);
  }
  if (status != File::Success) {
    // The status is the index, so the order of the texts has to follow that of the statuses of
    // File.
    static constexpr const char* Reasons[] = {"",
                                              "A file can't be read",
                                              "This is no tessellated-geometry file, or only a part of one",
                                              "A file has a version that isn't known",
                                              "A file is damaged",
                                              "A file holds no scene",
                                              OutOfMemory,
                                              "A file has changed since it was opened"};
    if (status == File::NoAccess && source.IsNamed())
      QORReportNotRead(source.path, Reasons[status]);
    else
      CheckFailure__(Reasons[status], __FILE__, __LINE__, source.GetName());
    if (root) root->Destroy();
    return {status, nullptr};
  }
  // From here on the header belongs to the caller.
  if (header) *extras.header = header.release();
  return {status, root};
}

// Tells of each of several files, when "QORReadQmvFiles_Traces" asks for it.
qmvFileStatus ReadAndTrace(const Source& source, int threadCount) {
  // Both are worked out once per process; "0" or a text without a number leaves the traces off.
  static const char* const value = QORGetEnv("QORReadQmvFiles_Traces");
  static const bool traces = value && std::atoi(value) != 0;
  using Clock = std::chrono::steady_clock;
  const Clock::time_point start = Clock::now();
  const qmvFileStatus read = Read(source, threadCount);
  if (traces) {
    // Taken before anything is printed, so it covers opening, reading and the report of a failure,
    // but not the output.
    const std::chrono::duration<double> taken = Clock::now() - start;
    const QORNumericLocaleC numeric;
    std::fprintf(stderr, "%s: status %d after %.3f s on %d threads\n", source.GetName(), read.status,
                 taken.count(), threadCount);
  }
  return read;
}

// The threads are spread over the files. `getSource` answers a Source for an index.
void ReadAll(int count, int threadCount, qmvFileStatus* results, auto&& getSource) {
  // Afterwards `atOnce` is at least 1 and can be divided by.
  if (count <= 0) return;
  const QORVisLoadingAuthoringVisuSection section;
  // With 8 threads and 3 files, 3 are read at once with 8 / 3 = 2 threads each; with 2 threads and
  // 5 files, 2 at once with one thread each.
  const int atOnce = std::min(count, threadCount);
  // Fetched on the thread of the caller and put in force around each file, whichever thread reads
  // it.
  const SGUseCanonicalReps switches = SGUseCanonicalReps::Get();
  QORForEachOnThreads(count, atOnce, [&](size_t i) {
    results[i] = {};
    const QORCanonicalRepSettingsScope settings(switches);
    // Each file has a guard of its own, so one that runs out of memory gets a status while the
    // others go on. Its entry was cleared before, so it has no stray root.
    results[i].status = GuardMemory([&] {
      results[i] = ReadAndTrace(getSource(i), threadCount / atOnce);
      return results[i].status;
    });
  });
}

HRESULT ReadUVR(const Source& source, QORVizUVRStreamOptions& options, QORRep*& rep) {
  // Stays E_FAIL when the file can't even be opened, as ReadEnvelope isn't reached then.
  HRESULT result = E_FAIL;
  rep = Read(source, GetThreadCount(0), {.uvOptions = &options, .uvResult = &result}).root;
  static const char* const convert = QORGetEnv("SG_PREVENT_ADAPTATIVE_UV_STREAMING");
  // Only the first character decides, so "1" and "10" both convert.
  if (rep && convert && convert[0] == '1') QORVizReplaceAllUVRep(rep);
  // A failure of the options goes back as it is. Options that were read well, but without a rep
  // behind them, become E_FAIL.
  return rep || FAILED(result) ? result : E_FAIL;
}

size_t GetSize(int size) {
  // Negative sizes become 0 before the conversion; -1 would otherwise turn into the largest size
  // there is.
  return static_cast<size_t>(std::max(size, 0));
}

template <class T>
T* NewArray(int count) {
  // At least one element, so a count of 0 gives a valid array, too. It is zeroed, and released
  // with free.
  void* const array = std::calloc(static_cast<size_t>(std::max(count, 1)), sizeof(T));
  if (!array) throw std::bad_alloc();
  return static_cast<T*>(array);
}

}  // namespace

qmvFileStatus QmvReadMain(QORVizQMVAccessMode, int, const char* path, const char* buffer, unsigned size,
                          const QORSettingQmv*, QORQmvHeader** header, int maxThreads,
                          QORSceneGraphImpl* sceneGraph) {
  // Source would prefer the buffer, but here the path wins when both are given; hence the buffer
  // is dropped.
  return Read({nullptr, path ? nullptr : buffer, size, path}, GetThreadCount(maxThreads),
              {header, sceneGraph});
}

int QmvWriteMain(QORRep* root, QORVizQMVAccessMode, QORVizTargetQMV target, const char* path,
                 QORQMVSetting& settings, const QORSettingQmv*, QORQmvHeader* header,
                 QORSceneGraphImpl* sceneGraph) {
  const auto save = [path](const File& file) { return file.Save(path); };
  // Without a path no container is built at all, and no message is given.
  return path ? Write(root, target, settings, header, sceneGraph, nullptr, save) : File::NoAccess;
}

int QmvWriteMain(QORRep* root, QORVizQMVAccessMode, QORVizTargetQMV target, char*& buffer, unsigned& size,
                 QORQMVSetting& settings, const QORSettingQmv*, QORQmvHeader* header,
                 QORSceneGraphImpl* sceneGraph) {
  // QORWriteQmv and QORVisGenerateQmv pass the size on as an int, and this is the largest one.
  constexpr size_t MaxSize = 0x7FFFFFFF;
  // Cleared before anything can fail, so callers may use both after a failure.
  buffer = nullptr;
  size = 0;
  size_t written = 0;
  const int status = Write(root, target, settings, header, sceneGraph, nullptr,
                           [&](const File& file) { return file.Save(buffer, written); });
  // Failures leave here as well, with their own status; only a file that was saved but is too
  // large goes on.
  if (status != File::Success || written <= MaxSize) {
    size = static_cast<unsigned>(written);
    return status;
  }
  // The caller's pointer becomes null together with the release, so nobody frees the buffer twice.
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
  std::vector<qmvFileStatus> results(GetSize(count));
  ReadAll(count, GetThreadCount(0), results.data(), [&](size_t i) {
    return Source{nullptr, nullptr, 0, paths[i]};
  });
  // The statuses are dropped: a null root is the only sign of a file that wasn't read. The caller
  // releases the array with free.
  std::ranges::transform(results, roots, &qmvFileStatus::root);
  return roots;
}

QORVizTargetQMV QORGetUsualQmvTarget() {
  // Decided once per process. The 0 that is given without the variable becomes the newest version
  // in GetTarget.
  static const bool followsSession = QORGetEnv("HandleTargetVersionInWriteQMV") != nullptr;
  return followsSession ? QORDescribeQmv::GetCurrentVersion() : 0;
}

int QORWriteQmv(QORRep* rep, char*& buffer, int& size, QORSettingQmv, QORColorMap*, unsigned char) {
  QORQMVSetting settings(QORQMVSetting::Usual);
  // Needs no value, as QmvWriteMain sets it first in any case.
  unsigned written;
  const int status = QmvWriteMain(rep, QORQMVCompoundStorage, QORGetUsualQmvTarget(), buffer, written,
                                  settings, nullptr, nullptr, nullptr);
  size = static_cast<int>(written);
  return status;
}

int QORWriteQmv(QORRep* rep, const char* path, QORSettingQmv, QORColorMap*, unsigned char,
                QORVizQMVAccessMode mode) {
  QORQMVSetting settings(QORQMVSetting::Usual);
  return QmvWriteMain(rep, mode, QORGetUsualQmvTarget(), path, settings, nullptr, nullptr, nullptr);
}

// Copies by writing the rep into memory and reading it back. No scene graph takes part, so
// annotations and extended data don't come along.
QORRep* QORCopyRep(QORRep* rep) {
  QORQMVSetting settings(QORQMVSetting::Usual);
  QORRep* copy = nullptr;
  // Runs inside Write while the container is alive, because the reader borrows the textures from
  // it instead of finding them in the buffer.
  const auto readBack = [&copy](File& file) {
    char* buffer = nullptr;
    size_t size = 0;
    const int status = file.Save(buffer, size);
    if (status == File::Success)
      copy = Read({.buffer = buffer, .size = size}, GetThreadCount(0),
                  {.lender = QORResourceQMVContainer::Find(file)})
                 .root;
    std::free(buffer);
    return status;
  };
  // The status isn't needed: the copy stays null whether the writing or the reading failed.
  Write(rep, QORGetUsualQmvTarget(), settings, nullptr, nullptr, nullptr, readBack, true);
  return copy;
}

// Several files.

qmvFileStatus* QORReadQmvFilesMT(const char* const* buffers, const int* sizes, int count, QORSettingQmv,
                                 int maxThreads, int, QORVizQMVAccessMode) {
  // Released with free by the caller, who also takes over the roots in it.
  qmvFileStatus* const results = NewArray<qmvFileStatus>(count);
  ReadAll(count, GetThreadCount(maxThreads), results, [&](size_t i) {
    return Source{nullptr, buffers[i], GetSize(sizes[i]), nullptr};
  });
  return results;
}

qmvFileStatus* ReadQmvFilesMonothread(QORILockBytes2* const* stores, const char* const* buffers,
                                      const int* sizes, const char* const* paths, int count, QORSettingQmv,
                                      int, QORVizQMVAccessMode) {
  qmvFileStatus* const results = NewArray<qmvFileStatus>(count);
  // A thread count of 1 means one file at a time, each read by one thread.
  ReadAll(count, 1, results, [&](size_t i) {
    // Each array may be missing, and so may single entries: a file with a null store is taken from
    // its buffer, and without that from its path.
    return Source{stores ? stores[i] : nullptr, buffers ? buffers[i] : nullptr, sizes ? GetSize(sizes[i]) : 0,
                  paths ? paths[i] : nullptr};
  });
  return results;
}

// Reps that know their source.

QORRep* QORReadHeldFile(HeldFile& file) {
  const QORVisLoadingAuthoringVisuSection section;
  return ReadAndTrace({.held = &file}, GetThreadCount(0)).root;
}

namespace {

// A source in memory can't be read again. `file` lives as long as the source.
Source GetSource(const QORVizReadQMVSingleDescriptor& descriptor, std::shared_ptr<HeldFile>& file) {
  // A buffer goes before store and name. `file` stays null then, which tells AddQMVRepHeader that
  // nothing can be read again.
  if (descriptor.buffer)
    return {.buffer = reinterpret_cast<const char*>(descriptor.buffer),
            .size = GetSize(descriptor.bufferSize)};
  file = std::make_shared<HeldFile>(descriptor.lockBytes, descriptor.fileName);
  // Source has only a plain pointer, so the caller's shared pointer has to outlive the read.
  return {.held = file.get()};
}

// Only on the caller's thread: the semantic level of the process changes meanwhile.
QORRep* AddHeader(const QORVizReadQMVSingleDescriptor& descriptor, std::shared_ptr<HeldFile> file,
                  const qmvFileStatus& read, int& status) {
  status = read.status;
  QORRep* const rep = AddQMVRepHeader(descriptor, read.root, std::move(file));
  if (rep || !read.root) return rep;
  // Without the rep above it nobody would own the scene that was read, so it ends here, and the
  // status says why nothing comes back.
  read.root->Destroy();
  status = File::NoMemory;
  return nullptr;
}

}  // namespace

QORRep* QORReadQMVRepSync(const QORVizReadQMVSingleDescriptor& descriptor, int& status, QORVizQMVAccessMode) {
  QORRep* rep = nullptr;
  // AddHeader sets the status and the lambda returns that same value, so the assignment changes it
  // only if the guard steps in.
  status = GuardMemory([&] {
    std::shared_ptr<HeldFile> file;
    const qmvFileStatus read = Read(GetSource(descriptor, file), GetThreadCount(0));
    rep = AddHeader(descriptor, std::move(file), read, status);
    return status;
  });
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
                       int* statuses, QORVizQMVAccessMode) {
  if (!reps) return E_FAIL;
  // Stores go before names, and single descriptors are used when both arrays are missing. It is
  // called twice for each file, once to read it and once to add its rep.
  const auto getOne = [&](int i) -> QORVizReadQMVSingleDescriptor {
    if (descriptor.lockBytes) return descriptor.lockBytes[i];
    return descriptor.fileNames ? descriptor.fileNames[i] : descriptor[i];
  };
  std::vector<qmvFileStatus> results(GetSize(count));
  std::vector<std::shared_ptr<HeldFile>> files(GetSize(count));
  ReadAll(count, GetThreadCount(0), results.data(),
          [&](size_t i) { return GetSource(getOne(static_cast<int>(i)), files[i]); });
  // Runs after all the reading, on the thread of the caller, as AddHeader demands. `files` has
  // kept the held files alive in between.
  for (int i = 0, status; i < count; ++i) {
    // Cleared first, so an entry is null if its guard steps in.
    reps[i] = nullptr;
    status = GuardMemory([&] {
      reps[i] = AddHeader(getOne(i), std::move(files[i]), results[i], status);
      return status;
    });
    if (statuses) statuses[i] = status;
  }
  // Says only that the array was filled; which files failed is seen from null reps and from the
  // statuses.
  return S_OK;
}

// UVR files.

HRESULT QORReadUVR(const QORUnicodeString& path, QORVizUVRStreamOptions& options, QORRep*& rep) {
  return ReadUVR({nullptr, nullptr, 0, path.ConvertToChar()}, options, rep);
}

HRESULT QORReadUVR(QORILockBytes2* store, QORVizUVRStreamOptions& options, QORRep*& rep) {
  return ReadUVR({store, nullptr, 0, nullptr}, options, rep);
}

HRESULT QORWriteUVR(const QORUnicodeString& path, QORVizUVRStreamOptions& options, QORRep* rep) {
  QORQMVSetting usual(QORQMVSetting::Usual);
  // The usual settings serve only when the options bring none; they live until the writing is
  // over.
  QORQMVSetting& settings = options.GetQMVSettings() ? *options.GetQMVSettings() : usual;
  const auto save = [&path](const File& file) { return file.Save(path.ConvertToChar()); };
  // The options are used twice: they name the version, and Write puts them into the file in front
  // of the scene. Every failure becomes E_FAIL.
  const int status = Write(rep, options.GetQMVTargetVersion(), settings, nullptr, nullptr, &options, save);
  return status == File::Success ? S_OK : E_FAIL;
}
