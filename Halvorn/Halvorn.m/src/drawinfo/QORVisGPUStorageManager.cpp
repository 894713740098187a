/*
 * Hands out numbers for storages, by memory space, and passes their release on to the driver. The
 * numbers and the list of managers lie in one process-wide record that is reached under a mutex,
 * while a manager has its own counts, frame counter and estimate of free memory. A number given up
 * with sListStorageToDestroy waits until sFreeStorageInAllManagers empties its record in all
 * managers and marks it reusable, and CreateStorage takes such numbers first. GetStorage answers
 * the same record for any number, so nothing about a single storage can be kept there.
 */
#include "drawinfo/QORVisGPUStorageManager.h"

#include <algorithm>
#include <charconv>
#include <cstring>
#include <utility>

#include "System/QORGetEnv.h"
#include "System/QORMutex.h"
#include "System/QORSysProcess.h"
#include "System/QORTrace.h"
#include "base/HalvornToVisuFConnectTool.h"
#include "base/QORVisBaseEnv.h"
#include "drawing/QORGraphicsDriver.h"

// The arguments are evaluated only while the trace is active, so counters that are increased
// inside a TRACE may serve nothing but the output.
#define TRACE(...) (trace.IsActive() && QORDevelopmentStage(0) ? trace.Print(__VA_ARGS__) : void())

using Manager = QORVisGPUStorageManager;

namespace {

constinit QORTrace trace("VisGPUStorage", "Visu GPU Storage management");

// `last` is the highest new number given out in a memory space. A number given up moves from
// `toDestroy` to `reusable`.
struct Numbers {
  unsigned last = 0;
  std::vector<unsigned> reusable, toDestroy;
};

struct Shared {
  QORMutex mutex;
  std::vector<Manager*> managers;
  // One memory space exists from the start, even if SetNumberOfMemorySpaceToManage isn't called.
  std::vector<Numbers> spaces{1};
};

Shared& GetShared() {
  // It isn't deleted, so that a manager destroyed late, during the exit of the process, can still
  // lock the mutex and leave the list.
  static auto& shared = *new Shared;
  return shared;
}

// What all managers share, for one thread at a time.
class Locked {
 public:
  // A temporary holds the lock to the end of its full expression:
  // `Locked()->managers.push_back(this)` is covered, a reference kept from it for the next
  // statement is not. Several statements need a named object.
  Locked() { GetShared().mutex.Lock(); }
  Locked(const Locked&) = delete;
  ~Locked() { GetShared().mutex.Unlock(); }
  Shared* operator->() const { return &GetShared(); }
};

bool IsValid(uint64_t identifier) {
  constexpr unsigned NoStorage = 0x7FFFFFFF;
  return identifier != 0 && identifier != NoStorage;
}

float GetInitialMemory() {
  constexpr unsigned Reserve = 64 << 20;
  // The variable wins over the host and is read as plain bytes: "512" means 512 bytes. Text that
  // doesn't begin with a number leaves 0.
  if (const char* const text = QORGetEnv("QORGFXMEM")) {
    float given = 0;
    std::from_chars(text, text + std::strlen(text), given);
    return given;
  }
  unsigned bytes = 0;
  if (!HalvornToVisuFConnectTool::IsNonVisuMode()) HalvornToVisuFConnectTool::GetVideoMemory(bytes);
  // The reserve is 64 MiB, and below twice that nothing is offered: 256 MiB gives 192 MiB, 128 MiB
  // gives 64 MiB, 100 MiB gives 0. In non-Visu mode `bytes` stays 0, and so does the result.
  return bytes >= 2 * Reserve ? static_cast<float>(bytes - Reserve) : 0;
}

void FreeAll(std::vector<unsigned long long>& batch) {
  // A batch of zeros alone, or an empty one, spares the driver the call. Zeros among other
  // identifiers are passed on with them.
  if (std::ranges::any_of(batch, std::identity()))
    DeleteRenderAllData(batch.data(), static_cast<unsigned>(batch.size()));
}

}  // namespace

Manager::QORVisGPUStorageManager(QORVisuContext* context) : _memFree(GetInitialMemory()), _context(context) {
  TRACE("\n\nCreating a GPU Storage Manager (%p) associated to the VisuContext %p", static_cast<void*>(this),
        static_cast<void*>(context));
  TRACE("\n\tIt has a Internal Memory of %f bytes free to create storages", _memFree);
  Locked()->managers.push_back(this);
}

Manager::~QORVisGPUStorageManager() {
  TRACE("\n\nStarting destruction of the GPU Storage Manager %p", static_cast<void*>(this));
  const Locked shared;
  std::erase(shared->managers, this);
  if (shared->managers.empty()) {
    TRACE("\n\tDestroying static array(s) handling reusable storage IDs");
    for (int i = 0; Numbers & space : shared->spaces) {
      TRACE("\n\t\t%d unused ID(s) were left inside for memory space number %d",
            static_cast<int>(space.reusable.size()), i++);
      // The lists go with the last manager, but `last` stays, so numbers that are still held
      // somewhere aren't given out as new: after 7 the next new one is 8, even with a later
      // manager.
      space = {space.last, {}, {}};
    }
  }
  TRACE("\n\tDestroying array(s) handling storage IDs");
  for (int i = 0; const Space& space : _spaces)
    TRACE("\n\t\t%d ID(s) were left inside for memory space number %d", space.count, i++);
  TRACE("\n\nThe GPU Storage Manager %p associated to the VisuContext %p is now destroyed.\n",
        static_cast<void*>(this), static_cast<void*>(_context));
}

void Manager::SetNumberOfMemorySpaceToManage(unsigned count) {
  // Shrinking drops the numbering of the spaces cut off. If they were added again they would start
  // from 1 and repeat numbers in use, hence the call belongs before the first storage.
  Locked()->spaces.resize(count);
}

unsigned Manager::GetNumberOfMemorySpaceManaged() {
  return static_cast<unsigned>(Locked()->spaces.size());
}

QORMutex& Manager::sGetMutex() {
  return GetShared().mutex;
}

unsigned Manager::CheckForStorageReallocation(unsigned capacity, unsigned needed) {
  constexpr unsigned First = 1000;
  // Doubles until the result is above `needed`, not just equal: 1000 for 1000 gives 2000, and 0
  // for 5000 gives 8000. The sum runs in 64 bits so that doubling can't wrap to 0 and loop
  // forever; the result is then capped to 32 bits.
  uint64_t grown = capacity ? uint64_t{2} * capacity : First;
  while (grown <= needed) grown *= 2;
  const auto result = static_cast<unsigned>(std::min<uint64_t>(grown, UINT32_MAX));
  TRACE("\n\tMemory space to handle storages is increased from %d to %d", capacity, result);
  return result;
}

unsigned Manager::CreateStorage(unsigned requested, unsigned space) {
  const Locked shared;
  // 0 can report the failure because new numbers begin at 1.
  if (space >= shared->spaces.size()) return 0;
  TRACE("\n\nStorage creation started in GPU Storage Manager %p, Memory Space %d", static_cast<void*>(this),
        space);
  Numbers& numbers = shared->spaces[space];
  // The number freed last goes out first. This path comes before the request is looked at, so the
  // caller must use the number returned, not the one it asked for.
  if (!numbers.reusable.empty()) {
    const unsigned reused = numbers.reusable.back();
    numbers.reusable.pop_back();
    TRACE("\n\n\tReusing Storage ID=%d in Manager %p - %d Storages are left to reuse", reused,
          static_cast<void*>(this), static_cast<int>(numbers.reusable.size()));
    return reused;
  }
  // The manager's own table catches up with the shared number of spaces here, which is why loops
  // over its storages run to _spaces.size().
  _spaces.resize(shared->spaces.size());
  Space& own = _spaces[space];
  // Tested before the number is raised: with 1000 given out and a capacity of 1000 it grows to
  // 2000, so 1001 has room.
  if (numbers.last >= own.capacity) own.capacity = CheckForStorageReallocation(own.capacity, numbers.last);
  own.count = requested ? numbers.last : ++numbers.last;
  requested ? TRACE("\n\n\tUsing Storage ID=%d", requested)
            : TRACE("\n\n\tCreating new Storage ID=%d", own.count);
  TRACE("\nStorage creation ended in GPU Storage Manager %p", static_cast<void*>(this));
  return requested ? requested : own.count;
}

QORVisGPUStorage* Manager::GetStorage(unsigned, unsigned) {
  // The record is static, so callers must not delete it. Identifier and frame are set to 1 again
  // on each call, so what a caller stores in them lasts only until the next one.
  static constinit QORVisGPUStorage placeholder;
  placeholder.SetID(1);
  placeholder.SetFrame(1);
  return &placeholder;
}

uint64_t Manager::Empty(QORVisGPUStorage& storage) {
  const uint64_t id = storage.GetID();
  storage.SetID(0);
  // Size and identifier are zeroed once taken, so emptying the same record twice in a row credits
  // its memory once and answers 0 the second time.
  if (storage.GetSize() == 0) return id;
  IncreaseMemFree(static_cast<float>(storage.GetSize()));
  storage.SetSize(0);
  return id;
}

void Manager::DestroyStorage(QORVisGPUStorage* storage) {
  // An identifier of 0, like a null storage, means there is nothing for the driver to free.
  if (const uint64_t id = storage ? Empty(*storage) : 0) DeleteRenderData(reinterpret_cast<void*>(id));
}

void Manager::DestroyStorage(unsigned identifier, unsigned space) {
  TRACE("\nDestroying the Storage ID=%d (memory space %d) stored in the GPU Manager %p", identifier, space,
        static_cast<void*>(this));
  DestroyStorage(GetStorage(identifier, space));
}

void Manager::DestroyAllStorages() {
  std::vector<unsigned long long> batch;
  for (unsigned space = 0; space < _spaces.size(); ++space) {
    TRACE("\nDestroying all the storages from memory space %d of GPU Manager %p", space,
          static_cast<void*>(this));
    for (unsigned i = 1; i <= _spaces[space].count; ++i) batch.push_back(Empty(*GetStorage(i, space)));
  }
  // The driver is called before the lock is taken, as in sFreeStorageInAllManagers.
  FreeAll(batch);
  const Locked shared;
  for (Numbers& numbers : shared->spaces) numbers.toDestroy = {};
}

void Manager::DestroyAllUnusedStorages() {
  for (unsigned space = 0; space < _spaces.size(); ++space) {
    TRACE("\nDestroying all the unused Storages stored in the memory space %d of GPU Manager %p", space,
          static_cast<void*>(this));
    for (unsigned i = 1; i <= _spaces[space].count; ++i) {
      if (QORVisGPUStorage* const storage = GetStorage(i, space); storage->GetFrame() == 0)
        DestroyStorage(storage);
    }
  }
}

// Where no driver has made a manager, none need be loaded to hear of it.
void Manager::sFreeStorageInAllManagers(unsigned storage, unsigned space) {
  unsigned both[] = {storage, space};
  // The lock ends with this statement, so the driver call below runs without it.
  const bool isUsed = !Locked()->managers.empty();
  if (isUsed) DeleteRenderData(both);
}

void Manager::sListStorageToDestroy(unsigned storage, unsigned space) {
  const Locked shared;
  // Only notes the number; invalid ones and unknown spaces are dropped. List a number once, since
  // duplicates aren't looked for and each entry becomes a reusable number.
  if (IsValid(storage) && space < shared->spaces.size()) shared->spaces[space].toDestroy.push_back(storage);
}

void Manager::sFreeStorageInAllManagers() {
  std::vector<unsigned long long> batch;
  {
    const Locked shared;
    for (unsigned space = 0; space < shared->spaces.size(); ++space) {
      Numbers& numbers = shared->spaces[space];
      // The list is emptied as it is taken, so a number is handled once. Two managers and the
      // numbers 4 and 9 make a batch of four identifiers, and CreateStorage then gives out 9
      // before 4.
      for (const unsigned identifier : std::exchange(numbers.toDestroy, {})) {
        for (Manager* const manager : shared->managers)
          batch.push_back(manager->Empty(*manager->GetStorage(identifier, space)));
        numbers.reusable.push_back(identifier);
        TRACE("\n\tStorage ID=%d is set as reusable in all the GPU Storage Manager", identifier);
      }
      TRACE("\n\t%d Storages can be reused in memory space %d", static_cast<int>(numbers.reusable.size()),
            space);
    }
  }
  FreeAll(batch);  // the driver may wait for a thread that asks a manager
}

void Manager::sResetStorageInAllManagers(unsigned storage, unsigned space) {
  if (!IsValid(storage)) return;
  TRACE("\nStorage ID=%d (in memory space %d) has asked to be reseted in all the GPU Storage Manager\n",
        storage, space);
  const Locked shared;
  for (Manager* const manager : shared->managers) manager->GetStorage(storage, space)->SetFrame(0);
}

unsigned Manager::sGetOGLID(unsigned storage, unsigned space) {
  const Locked shared;
  // The managers must be checked before back(), which is undefined on an empty list. Of several
  // managers the one made last answers.
  if (!IsValid(storage) || shared->managers.empty()) return 0;
  return static_cast<unsigned>(shared->managers.back()->GetStorage(storage, space)->GetID());
}

void Manager::IncreaseFrameCounter() {
  const Locked lock;
  // The 16-bit counter goes from 65535 to 1, because frame 0 marks a storage as reset.
  if (++_frame == 0) _frame = 1;
}

uint16_t Manager::GetFrame() const {
  const Locked lock;
  return _frame;
}

void Manager::UpdateFrameCounterOnStorage(unsigned identifier, unsigned space) {
  if (QORVisBaseEnv::IsNewVisu()) return;
  // A storage that was reset keeps its 0: only one already in use is moved to the current frame.
  if (QORVisGPUStorage* const storage = GetStorage(identifier, space); storage->GetFrame() != 0)
    storage->SetFrame(GetFrame());
}

void Manager::IncreaseMemFree(float size) {
  // The extensions are asked for once, on the first call, and the answer holds for all managers of
  // the process.
  static const bool deviceTells =
      IsOpenGLExtensionPresent("GL_ATI_meminfo") || IsOpenGLExtensionPresent("GL_NVX_gpu_memory_info");
  if (!deviceTells) _memFree += size;
}

float Manager::CheckMemFree(float requested) const {
  // Where VBOs are allowed in shared memory, the request is granted as it is. Otherwise the answer
  // is all that is free, not the request: with 500 free, 200 gives 500, 500 gives 500 and 600
  // gives 0.
  return QORVisBaseEnv::IsVBOInSharedAllowed() ? requested : requested > _memFree ? 0 : _memFree;
}

void Manager::GetMemoryUsed(unsigned* bytes, unsigned) const {
  if (bytes) *bytes = 0;
}

void Manager::GetNbVBO(unsigned* count, unsigned) const {
  if (count) *count = 0;
}

void Manager::CommitRefreshIfNeeded() {
  // Only a cancelled refresh turns into a commit; a request still open is simply dropped. An
  // earlier commit stays set until FinishedCommit.
  _isCommitted |= std::exchange(_refresh, NoRefresh) == Cancelled;
}

int Manager::RefreshStorageRequested() const {
  return !QORVisBaseEnv::IsNewVisu() && _refresh == Requested;
}

unsigned Manager::RefreshStoragesNeeded() const {
  // True from the cancellation on, through the commit, until FinishedCommit clears it.
  return !QORVisBaseEnv::IsNewVisu() && (_refresh == Cancelled || _isCommitted);
}
