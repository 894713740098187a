/*
 * Asks out-of-core composites for the load and unload jobs of a frame. Load goes from the culling
 * results of each support to the composites of its reps and passes their scores on; Collect marks
 * what is seen with the frame and then asks the registered composites, if loading had its rest;
 * Force asks the forced ones on the calling thread. In Load and Collect each range fills its own
 * job set, merged into the caller's afterwards. A composite may change a registry while it is
 * asked: Asking marks the thread, Set then queues the change, and Pass applies it at the end.
 */
#include "io/QORSGResourcesManagerDefaultImpl.h"

#include <algorithm>
#include <iterator>
#include <shared_mutex>
#include <utility>

#include "System/QORThreads.h"
#include "composites/QORSGCompositeRing.h"
#include "composites/QORSGContext.h"
#include "composites/QORSGOptionManager.h"
#include "composites/QORSGPLMHelper.h"
#include "composites/QORSGProfiler.h"
#include "graph/QORRep.h"
#include "io/QORSGMsgLoopJobs.h"
#include "io/QORSGToInt.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"

namespace {

using CullingResult = VisSGCullingResultsService::CullingResult;

// Called on the thread that starts a pass; the ranges get the context through Pass, as the number
// of a pool thread may lead to another one.
QORSGContext& GetThreadContext() {
  return QORSGContext::Get(static_cast<int>(QORThreads::GetCurrentThreadId()));
}

// 0 for an option that nobody knows.
float GetOption(QORSGContext& context, QORSGStaticOptionEnum option) {
  float value = 0;
  GetSGOptionValueFromContext(&context, option, value);
  return value;
}

// Calls the function with the out-of-core composite and the score of each rep that is seen, or of all.
template <class Function>
void ForEachOutOfCore(std::span<const CullingResult> results, bool all, const QORSGContext& context,
                      const Function& function) {
  // Gives null past the end too, so the look-ahead below needs no check of its own, not even for
  // empty results.
  const auto getWanted = [&](size_t i) -> QORRep* {
    if (i == results.size() || !(all || results[i].GetScore() > 0)) return nullptr;
    return results[i].GetRepWeakRef() ? results[i].GetRepWeakRef()->GiveRep() : nullptr;
  };
  QORRep* next = getWanted(0);
  for (size_t i = 0; i < results.size(); ++i) {
    QORRep* const rep = std::exchange(next, getWanted(i + 1));
    // Each rep lies somewhere else in memory: fetch the next one meanwhile.
    if (next) {
      __builtin_prefetch(next);
      __builtin_prefetch(reinterpret_cast<const char*>(next) + 64);
    }
    QORSGCompositeRing* const head = rep ? rep->GetCompositeRing() : nullptr;
    if (!head) continue;
    const QORSGCompositeRing::Ptr ring = head->GetChainedRingForContext(context);
    QOROnStackBorrowPtr<QORCompOutOfCore> composite;
    if (ring && SUCCEEDED(ring->BorrowViewFromTag(QORCompOutOfCore::Trait().GetTraitTag(), composite)))
      function(*composite.Ptr(), results[i].GetScore());
  }
}

// Makes a function over items one over ranges of them.
template <class Pass, class Items>
QORSGParallelJobs::Kernel OverRanges(QORSGMsgLoopJobs (*function)(const Pass&, Items), const Pass& pass,
                                     std::type_identity_t<Items> items) {
  // Refers to `pass` and the items without copying them: both must live until the run is over,
  // which RunTasks and RunLoop wait for.
  return [=, &pass](size_t first, size_t last) { return function(pass, items.subspan(first, last - first)); };
}

// Calls the function with what each support shows.
template <class Function>
void ForEachSupport(const std::set<QORSupport*>& supports, bool& modified, const Function& function) {
  for (QORSupport* const support : supports) {
    VisSGCullingResultsService* const service =
        support ? support->GetLetter().GetCullingResultsService() : nullptr;
    if (!service) continue;
    // Whoever asks first takes the flag: a Collect after Load finds it cleared unless something
    // changed in between. As `modified` is never set to false here, a caller that passes the same
    // variable to both keeps the news.
    if (service->IsModified()) {
      modified = true;
      service->SetModified(false);
    }
    const std::vector<CullingResult>* results = nullptr;
    if (SUCCEEDED(service->GetCullingResults(results)) && results) function(*results);
  }
}

void PublishCounts(QORSGProfiler& profiler, const QORSGMsgLoopJobs& jobs) {
  using enum QORSGRepCountType;
  const auto publish = [&](const char* name, uint64_t count) {
    profiler.SetStatValue(name, static_cast<float>(count));
  };
  publish("LDH_LOADINDICATOR_VISIBLE_QMV", jobs.GetRepCount(VisibleQMV));
  publish("LDH_LOADINDICATOR_UNLOADED_QMV", jobs.GetRepCount(UnloadedQMV));
  publish("LDH_LOADINDICATOR_VISIBLE_DETAILS",
          jobs.GetRepCount(MissingDetails) + jobs.GetRepCount(LoadedDetails));
  publish("LDH_LOADINDICATOR_LOADED_DETAILS", jobs.GetRepCount(LoadedDetails));
}

void LimitDownloads(QORSGContext& context, QORSGMsgLoopJobs& jobs) {
  const auto& helper = QORSGContext::Get(QORSGContext::Default).GetSGPLMHelper();
  // Stays 0 when downloads aren't allowed, as the option is then not read. If they are and the
  // option can't be read, `jobs` keeps the limit it has.
  float limit = 0;
  if ((helper && !helper->IsDownloadAllowed()) ||
      SUCCEEDED(GetSGOptionValueFromContext(&context, LDH_DL_QUERY_MAXSIZE, limit)))
    jobs.SetMaxNbJobs(EQORIOMsgLoopJobCategory::Download, QORSGToInt(limit));
}

}  // namespace

// Marks the calling thread, for as long as the object lives, as one that asks the members of a
// registry. The marks form a chain, innermost first, so that registries can be asked within one
// another. The destructor puts back the outer mark, hence they must end in reverse order on the
// thread that made them.
class QORSGResourcesManagerDefaultImpl::Registry::Asking {
 public:
  explicit Asking(const Registry& registry) : _registry(registry), _outer(std::exchange(s_innermost, this)) {}
  Asking(const Asking&) = delete;
  Asking& operator=(const Asking&) = delete;
  ~Asking() { s_innermost = _outer; }

  static bool Contains(const Registry& registry) {
    const Asking* asking = s_innermost;
    while (asking && &asking->_registry != &registry) asking = asking->_outer;
    return asking != nullptr;
  }

 private:
  static constinit thread_local const Asking* s_innermost;

  const Registry& _registry;
  const Asking* const _outer;
};

constinit thread_local const QORSGResourcesManagerDefaultImpl::Registry::Asking*
    QORSGResourcesManagerDefaultImpl::Registry::Asking::s_innermost = nullptr;

bool QORSGResourcesManagerDefaultImpl::Registry::IsAskingHere() const {
  return Asking::Contains(*this);
}

// Gives a lock that holds nothing on a thread that is asking: Pass holds the mutex, maybe on
// another thread that waits for this one, so taking it would never end. The list doesn't change
// while members are asked and can be read without it.
std::unique_lock<std::mutex> QORSGResourcesManagerDefaultImpl::Registry::Lock() const {
  return IsAskingHere() ? std::unique_lock<std::mutex>() : std::unique_lock(_mutex);
}

size_t QORSGResourcesManagerDefaultImpl::Registry::Count() const {
  const auto lock = Lock();
  return _members.size();
}

void QORSGResourcesManagerDefaultImpl::Registry::Set(Ptr composite, bool isMember) {
  // What leaves may end, and come back here: so it outlives the lock.
  const Change change{std::move(composite), isMember};
  // Several ranges can come here at once, hence a mutex of its own for the queue; _mutex is held
  // by the pass.
  if (IsAskingHere()) {
    const std::lock_guard lock(_changesMutex);
    _changes.push_back(change);
  } else {
    const std::lock_guard lock(_mutex);
    Apply(change);
  }
}

// The last member takes a free place.
void QORSGResourcesManagerDefaultImpl::Registry::Apply(const Change& change) {
  if (change.isMember) {
    if (_indices.try_emplace(change.composite.Get(), _members.size()).second)
      _members.push_back(change.composite);
    return;
  }
  const auto entry = _indices.find(change.composite.Get());
  if (entry == _indices.end()) return;
  // With four members, removing the one at 1 gives the last one index 1, swaps both and drops the
  // end. If the last itself is removed, it is swapped with itself; its index must be erased after
  // this line, as operator[] would add it again.
  _indices[_members.back().Get()] = entry->second;
  std::swap(_members[entry->second], _members.back());
  _members.pop_back();
  _indices.erase(change.composite.Get());
}

void QORSGResourcesManagerDefaultImpl::Registry::RemoveOf(const QORSGContext* context) {
  // Gathered first and removed one by one later, because Set takes the same mutex, which a thread
  // can't lock twice.
  std::vector<Ptr> removed;
  {
    const auto lock = Lock();
    std::ranges::copy_if(_members, std::back_inserter(removed), [context](const Ptr& member) {
      return !context || member->GetContext() == context;
    });
  }
  for (const Ptr& member : removed) Set(member, false);
}

template <class Function>
void QORSGResourcesManagerDefaultImpl::Registry::Pass(const Function& function) {
  if (IsAskingHere()) return;
  // Declared before the lock and so destroyed after it: a composite whose last reference is in
  // here ends with the mutex free, and may call Forget.
  std::vector<Change> changes;
  const std::lock_guard lock(_mutex);
  function(std::as_const(_members));
  // All ranges have ended, so nobody queues any more and the swap needs no _changesMutex. Changes
  // apply in the order they came: register, then forget, leaves no member.
  changes.swap(_changes);
  for (const Change& change : changes) Apply(change);
}

QORSGResourcesManagerDefaultImpl::~QORSGResourcesManagerDefaultImpl() {
  // Empties both registries while they are still whole, as a composite that ends here may call
  // Forget.
  ClearForContext(nullptr);
}

HRESULT QORSGResourcesManagerDefaultImpl::ClearForContext(QORSGContext* context) {
  _collected.RemoveOf(context);
  _forced.RemoveOf(context);
  return S_OK;
}

HRESULT QORSGResourcesManagerDefaultImpl::RegisterForGarbageCollect(QORCompOutOfCore& composite) {
  _collected.Set(&composite, true);
  return S_OK;
}

HRESULT QORSGResourcesManagerDefaultImpl::Forget(QORCompOutOfCore& composite) {
  _collected.Set(&composite, false);
  return S_OK;
}

HRESULT QORSGResourcesManagerDefaultImpl::ForceInCore(QORCompOutOfCore& composite) {
  _forced.Set(&composite, true);
  return S_OK;
}

HRESULT QORSGResourcesManagerDefaultImpl::ForgetForceInCore(QORCompOutOfCore& composite) {
  _forced.Set(&composite, false);
  return S_OK;
}

uint64_t QORSGResourcesManagerDefaultImpl::GetNbForceInCore() {
  return _forced.Count();
}

HRESULT QORSGResourcesManagerDefaultImpl::Load(QORSupport* support, QORSGMsgLoopJobs& jobs,
                                               unsigned char frame, bool& modified) {
  return support ? Load(std::set{support}, jobs, frame, modified) : E_INVALIDARG;
}

HRESULT QORSGResourcesManagerDefaultImpl::Load(const std::set<QORSupport*>& supports, QORSGMsgLoopJobs& jobs,
                                               unsigned char frame, bool& modified) {
  if (supports.empty()) return E_INVALIDARG;
  QORSGContext& context = GetThreadContext();
  // Comes before the reset below: these are the counts since the last Load.
  if (const auto& profiler = context.GetSGProfiler()) PublishCounts(*profiler, jobs);
  using enum QORSGRepCountType;
  for (const QORSGRepCountType type : {VisibleQMV, UnloadedQMV, LoadedDetails, MissingDetails})
    jobs.SetRepCount(type, 0);
  // Must come before the ranges run, as their job sets take their limits from `jobs`.
  LimitDownloads(context, jobs);

  Pass pass{context, jobs, frame};
  pass.isAllVisible = GetOption(context, LDH_ALL_VISIBLE) != 0;
  // A box stands for what isn't loaded: its rep must know when it was seen.
  pass.recordsFrame = GetOption(context, LDHBlueBoxOpacity) > 0 && GetOption(context, LDHBlueBoxAsRep) < 1;
  const bool usesLoop = GetOption(context, LDH_TBB_ParallelLoad) != 0;
  ForEachSupport(supports, modified, [&](Results results) {
    if (usesLoop) return ParallelLoad_TBB(pass, results, jobs);
    _parallel.RunTasks(results.size(), jobs, OverRanges(ParallelLoad, pass, results));
  });
  return S_OK;
}

HRESULT QORSGResourcesManagerDefaultImpl::Collect(const std::set<QORSupport*>& supports,
                                                  QORSGMsgLoopJobs& jobs, unsigned char frame,
                                                  bool& modified) {
  if (supports.empty()) return E_INVALIDARG;
  const Pass pass{GetThreadContext(), jobs, frame};
  ForEachSupport(supports, modified, [&](Results results) {
    _parallel.RunTasks(results.size(), jobs, OverRanges(ParallelSetVisible, pass, results));
  });
  // All marking has ended here, so no composite is asked what to unload while another range still
  // marks it as seen.
  return Collect(jobs);
}

HRESULT QORSGResourcesManagerDefaultImpl::Collect(QORSGMsgLoopJobs& jobs) {
  // With two viewers loading must have rested for 20 frames: a framesSince of 19 still gives
  // S_FALSE.
  if (jobs.GetWasWorkingLoad()) return S_FALSE;
  Pass pass{GetThreadContext(), jobs};
  pass.asked = &_collected;
  const bool usesLoop = GetOption(pass.context, LDH_TBB_ParallelLoad) != 0;
  _collected.Pass([&](const std::vector<Registry::Ptr>& members) {
    if (usesLoop) return ParallelCollect_TBB(pass, members, jobs);
    _parallel.RunTasks(members.size(), jobs, OverRanges(ParallelCollect, pass, members));
  });
  return S_OK;
}

// May run on several threads at once. pass.model is the caller's job set, which is only read
// meanwhile, as merging into it starts after all ranges have ended.
QORSGMsgLoopJobs QORSGResourcesManagerDefaultImpl::ParallelLoad(const Pass& pass, Results results) {
  QORSGMsgLoopJobs jobs(pass.context, pass.model);
  ForEachOutOfCore(results, pass.isAllVisible, pass.context, [&](QORCompOutOfCore& composite, float score) {
    if (pass.recordsFrame) composite.SetVisibleAtFrame(pass.frame);
    composite.ScheduleJobs(1, score, jobs);
  });
  return jobs;
}

QORSGMsgLoopJobs QORSGResourcesManagerDefaultImpl::ParallelSetVisible(const Pass& pass, Results results) {
  // Takes only reps with a score above 0, whatever LDH_ALL_VISIBLE says. The set returned is empty
  // and just there for the merge.
  ForEachOutOfCore(results, false, pass.context,
                   [&](QORCompOutOfCore& composite, float) { composite.SetVisibleAtFrame(pass.frame); });
  return QORSGMsgLoopJobs(pass.context, pass.model);
}

QORSGMsgLoopJobs QORSGResourcesManagerDefaultImpl::ParallelCollect(const Pass& pass,
                                                                   std::span<const Registry::Ptr> members) {
  // Each range needs its own mark, because the chain is per thread: without it a composite that
  // calls Forget would wait for _mutex while the pass waits for the range.
  const Registry::Asking asking(*pass.asked);
  QORSGMsgLoopJobs jobs(pass.context, pass.model);
  for (const Registry::Ptr& member : members) member->ScheduleJobs(0, 0, jobs);
  return jobs;
}

void QORSGResourcesManagerDefaultImpl::ParallelLoad_TBB(const Pass& pass, Results results,
                                                        QORSGMsgLoopJobs& jobs) {
  _parallel.RunLoop(results.size(), jobs, OverRanges(ParallelLoad, pass, results));
}

void QORSGResourcesManagerDefaultImpl::ParallelCollect_TBB(const Pass& pass,
                                                           std::span<const Registry::Ptr> members,
                                                           QORSGMsgLoopJobs& jobs) {
  _parallel.RunLoop(members.size(), jobs, OverRanges(ParallelCollect, pass, members));
}

HRESULT QORSGResourcesManagerDefaultImpl::Force(QORSGMsgLoopJobs& jobs) {
  constexpr auto files = EQORIOMsgLoopJobCategory::LoadQMV;
  _forced.Pass([&](const std::vector<Registry::Ptr>& members) {
    const Registry::Asking asking(_forced);
    // Set even when no job finds room, so Collect holds back as long as something is still forced.
    if (!members.empty()) jobs.SetIsWorkingLoad();
    // Goes from the end of the list until the file jobs reach their limit, counting those already
    // in `jobs`: with 3 there and a limit of 4, one more ends it. Removals are only queued, so the
    // indices hold during the loop.
    for (size_t i = members.size(); i > 0 && jobs.GetNbJobs(files) < jobs.GetMaxNbJobs(files); --i) {
      if (members[i - 1]->GetLoadState() == QORCompOutOfCore::InCore) {
        _forced.Set(members[i - 1], false);
      } else {
        members[i - 1]->ScheduleJobs(1, 0, jobs);
      }
    }
  });
  return S_OK;
}

HRESULT QORSGResourcesManagerDefaultImpl::SetSerializationContextAssociation(
    int key, const QORCompSerializationContext::Ptr& context) {
  const std::lock_guard lock(_associationLock);
  return _associations.try_emplace(key, context).second ? S_OK : E_FAIL;
}

HRESULT QORSGResourcesManagerDefaultImpl::GetSerializationContextAssociation(
    int key, QORCompSerializationContext::Ptr& context) {
  // Lookups can run side by side; when the key is unknown, `context` keeps what it had.
  const std::shared_lock lock(_associationLock);
  const auto found = _associations.find(key);
  if (found == _associations.end()) return E_FAIL;
  context = found->second;
  return S_OK;
}

HRESULT QORSGResourcesManagerDefaultImpl::UnSetSerializationContextAssociation(int key) {
  QORCompSerializationContext::Ptr last;  // ends outside of the lock
  const std::lock_guard lock(_associationLock);
  const auto found = _associations.find(key);
  if (found == _associations.end()) return E_INVALIDARG;
  last = std::move(found->second);
  _associations.erase(found);
  return S_OK;
}
