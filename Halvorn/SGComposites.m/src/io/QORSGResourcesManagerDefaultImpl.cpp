#include "io/QORSGResourcesManagerDefaultImpl.h"

#include <shared_mutex>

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
  return [=, &pass](size_t first, size_t last) { return function(pass, items.subspan(first, last - first)); };
}

// Calls the function with what each support shows.
template <class Function>
void ForEachSupport(const std::set<QORSupport*>& supports, bool& modified, const Function& function) {
  for (QORSupport* const support : supports) {
    VisSGCullingResultsService* const service =
        support ? support->GetLetter().GetCullingResultsService() : nullptr;
    if (!service) continue;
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
  float limit = 0;
  if ((helper && !helper->IsDownloadAllowed()) ||
      SUCCEEDED(GetSGOptionValueFromContext(&context, LDH_DL_QUERY_MAXSIZE, limit)))
    jobs.SetMaxNbJobs(EQORIOMsgLoopJobCategory::Download, QORSGToInt(limit));
}

}  // namespace

void QORSGResourcesManagerDefaultImpl::Registry::Add(QORCompOutOfCore& composite) {
  const std::lock_guard lock(mutex);
  if (_indices.try_emplace(&composite, members.size()).second) members.emplace_back(&composite);
}

void QORSGResourcesManagerDefaultImpl::Registry::Remove(QORCompOutOfCore& composite) {
  Ptr removed;
  const std::lock_guard lock(mutex);
  const auto entry = _indices.find(&composite);
  if (entry != _indices.end()) removed = Take(entry->second);
}

// The last member takes the free place.
QORSGResourcesManagerDefaultImpl::Registry::Ptr QORSGResourcesManagerDefaultImpl::Registry::Take(
    size_t index) {
  _indices[members.back().Get()] = index;
  std::swap(members[index], members.back());
  Ptr taken = std::move(members.back());
  members.pop_back();
  _indices.erase(taken.Get());
  return taken;
}

void QORSGResourcesManagerDefaultImpl::Registry::RemoveOf(const QORSGContext* context) {
  std::vector<Ptr> removed;
  const std::lock_guard lock(mutex);
  for (size_t i = members.size(); i-- > 0;) {
    if (!context || members[i]->GetContext() == context) removed.push_back(Take(i));
  }
}

QORSGResourcesManagerDefaultImpl::~QORSGResourcesManagerDefaultImpl() {
  ClearForContext(nullptr);
}

HRESULT QORSGResourcesManagerDefaultImpl::ClearForContext(QORSGContext* context) {
  _collected.RemoveOf(context);
  _forced.RemoveOf(context);
  return S_OK;
}

HRESULT QORSGResourcesManagerDefaultImpl::RegisterForGarbageCollect(QORCompOutOfCore& composite) {
  _collected.Add(composite);
  return S_OK;
}

HRESULT QORSGResourcesManagerDefaultImpl::Forget(QORCompOutOfCore& composite) {
  _collected.Remove(composite);
  return S_OK;
}

HRESULT QORSGResourcesManagerDefaultImpl::ForceInCore(QORCompOutOfCore& composite) {
  _forced.Add(composite);
  return S_OK;
}

HRESULT QORSGResourcesManagerDefaultImpl::ForgetForceInCore(QORCompOutOfCore& composite) {
  _forced.Remove(composite);
  return S_OK;
}

uint64_t QORSGResourcesManagerDefaultImpl::GetNbForceInCore() {
  const std::lock_guard lock(_forced.mutex);
  return _forced.members.size();
}

HRESULT QORSGResourcesManagerDefaultImpl::Load(QORSupport* support, QORSGMsgLoopJobs& jobs,
                                               unsigned char frame, bool& modified) {
  return support ? Load(std::set{support}, jobs, frame, modified) : E_INVALIDARG;
}

HRESULT QORSGResourcesManagerDefaultImpl::Load(const std::set<QORSupport*>& supports, QORSGMsgLoopJobs& jobs,
                                               unsigned char frame, bool& modified) {
  if (supports.empty()) return E_INVALIDARG;
  QORSGContext& context = GetThreadContext();
  if (const auto& profiler = context.GetSGProfiler()) PublishCounts(*profiler, jobs);
  using enum QORSGRepCountType;
  for (const QORSGRepCountType type : {VisibleQMV, UnloadedQMV, LoadedDetails, MissingDetails})
    jobs.SetRepCount(type, 0);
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
  return Collect(jobs);
}

HRESULT QORSGResourcesManagerDefaultImpl::Collect(QORSGMsgLoopJobs& jobs) {
  if (jobs.GetWasWorkingLoad()) return S_FALSE;
  const Pass pass{GetThreadContext(), jobs};
  const std::lock_guard lock(_collected.mutex);
  const std::vector<Registry::Ptr>& members = _collected.members;
  if (GetOption(pass.context, LDH_TBB_ParallelLoad) != 0) {
    ParallelCollect_TBB(pass, members, jobs);
  } else {
    _parallel.RunTasks(members.size(), jobs, OverRanges(ParallelCollect, pass, members));
  }
  return S_OK;
}

QORSGMsgLoopJobs QORSGResourcesManagerDefaultImpl::ParallelLoad(const Pass& pass, Results results) {
  QORSGMsgLoopJobs jobs(pass.context, pass.model);
  ForEachOutOfCore(results, pass.isAllVisible, pass.context, [&](QORCompOutOfCore& composite, float score) {
    if (pass.recordsFrame) composite.SetVisibleAtFrame(pass.frame);
    composite.ScheduleJobs(1, score, jobs);
  });
  return jobs;
}

QORSGMsgLoopJobs QORSGResourcesManagerDefaultImpl::ParallelSetVisible(const Pass& pass, Results results) {
  ForEachOutOfCore(results, false, pass.context,
                   [&](QORCompOutOfCore& composite, float) { composite.SetVisibleAtFrame(pass.frame); });
  return QORSGMsgLoopJobs(pass.context, pass.model);
}

QORSGMsgLoopJobs QORSGResourcesManagerDefaultImpl::ParallelCollect(const Pass& pass,
                                                                   std::span<const Registry::Ptr> members) {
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
  std::vector<Registry::Ptr> loaded;
  const std::lock_guard lock(_forced.mutex);
  if (!_forced.members.empty()) jobs.SetIsWorkingLoad();
  for (size_t i = _forced.members.size(); i > 0 && jobs.GetNbJobs(files) < jobs.GetMaxNbJobs(files); --i) {
    if (_forced.members[i - 1]->GetLoadState() == QORCompOutOfCore::InCore) {
      loaded.push_back(_forced.Take(i - 1));
    } else {
      _forced.members[i - 1]->ScheduleJobs(1, 0, jobs);
    }
  }
  return S_OK;
}

HRESULT QORSGResourcesManagerDefaultImpl::SetSerializationContextAssociation(
    int key, const QORCompSerializationContext::Ptr& context) {
  const std::lock_guard lock(_associationLock);
  return _associations.try_emplace(key, context).second ? S_OK : E_FAIL;
}

HRESULT QORSGResourcesManagerDefaultImpl::GetSerializationContextAssociation(
    int key, QORCompSerializationContext::Ptr& context) {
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
