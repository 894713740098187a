/*
 * Keeps a bounded queue for each category of job and works through them once a frame. Jobs enter
 * by AddMsgLoopJob or Merge; RunJobs passes the IO jobs to the IO manager, runs others on the
 * calling thread within a time budget and clears what is left. The lanes also record the time and
 * number of jobs done in that run, and _times gathers the figures behind the frame rates.
 * ResetIsWorking closes the working flags of a frame.
 */
#include "io/QORSGMsgLoopJobs.h"

#include <algorithm>
#include <cstdlib>
#include <limits>
#include <memory>

#include "composites/QORSGContext.h"
#include "composites/QORSGOptionManager.h"
#include "format/QORReadQmvFileMTJob.h"
#include "io/QORIOBuffer.h"
#include "io/QORIOManager.h"
#include "io/QORSGToInt.h"

using enum QOREIOJobState;

namespace {

QORSGContext& GetDefaultContext() {
  return QORSGContext::Get(QORSGContext::Default);
}

// Times are in milliseconds: 30 frames from 1000 to 2000 give 30 a second. A start below 1 counts
// as not set, and without elapsed time the rate is 0 instead of a division by zero.
double GetRate(int64_t frameCount, int64_t from, int64_t to) {
  return from >= 1 && to > from ? 1000.0 * static_cast<double>(frameCount) / static_cast<double>(to - from)
                                : 0;
}

}  // namespace

QORSGMsgLoopJobs::QORSGMsgLoopJobs(QORSGContext* context)
    : _context(context ? context : &GetDefaultContext()) {
  InitMaxNbJobs();
}

// Takes over the limits and the viewer count of the model, but none of its jobs.
QORSGMsgLoopJobs::QORSGMsgLoopJobs(QORSGContext& context, const QORSGMsgLoopJobs& model)
    : _context(&context) {
  InitMaxNbJobs(model);
}

// Loading and unloading each have one option for two queues. Either queue gets the full limit, so
// together they may hold twice as many.
void QORSGMsgLoopJobs::InitMaxNbJobs() {
  const auto limit = [this](Category category, QORSGStaticOptionEnum option) {
    GetLane(category).queue.SetSizeLimit(QORSGToInt(GetOption(option)));
  };
  limit(Category::Download, LDH_DL_QUERY_MAXSIZE);
  limit(Category::LoadQMV, LDH_LOADJOB_MAXSIZE);
  limit(Category::LoadRep, LDH_LOADJOB_MAXSIZE);
  limit(Category::UnloadRep, LDH_UNLOADJOB_MAXSIZE);
  limit(Category::UnloadQMV, LDH_UNLOADJOB_MAXSIZE);
  limit(Category::IO, LDH_IOJOB_MAXSIZE);
}

void QORSGMsgLoopJobs::InitMaxNbJobs(const QORSGMsgLoopJobs& model) {
  for (size_t i = 0; i < _lanes.size(); ++i)
    _lanes[i].queue.SetSizeLimit(model._lanes[i].queue.GetSizeLimit());
  _viewerCount = model._viewerCount;
}

HRESULT QORSGMsgLoopJobs::AddMsgLoopJob(QORIOJob& job, Category category) {
  // Idle and deferred jobs become scheduled, and a job that already is may pass. One in another
  // state, such as Running, is turned away with its state untouched.
  if (!job.TrySetState(Scheduled, Idle) && !job.TrySetState(Scheduled, Deferred) &&
      job.GetState() != Scheduled)
    return E_INVALIDARG;
  QORIOJob* evicted = nullptr;
  const HRESULT result = IsValid(category) ? GetLane(category).queue.PushBack(&job, evicted) : E_FAIL;
  // Whichever job ends up outside the queue, the new one or the one it displaced, goes back to
  // Idle so that it can be scheduled again. Only the displaced one is released, as the queue had a
  // reference to it, and its state is set first because the release may destroy it.
  QORIOJob* const refused = FAILED(result) ? &job : evicted;
  if (refused) refused->ForceState(Idle);
  if (evicted) evicted->Release();
  return result;
}

int QORSGMsgLoopJobs::GetNbJobs(Category category) const {
  return IsValid(category) ? GetLane(category).queue.Size() : -1;
}

int QORSGMsgLoopJobs::GetMaxNbJobs(Category category) const {
  return IsValid(category) ? GetLane(category).queue.GetSizeLimit() : -1;
}

HRESULT QORSGMsgLoopJobs::SetMaxNbJobs(Category category, int count) {
  if (count < 0 || !IsValid(category)) return E_INVALIDARG;
  return GetLane(category).queue.SetSizeLimit(count);
}

float QORSGMsgLoopJobs::GetThreshold(Category category) const {
  return IsValid(category) ? GetLane(category).queue.GetThreshold() : std::numeric_limits<float>::lowest();
}

void QORSGMsgLoopJobs::Merge(QORSGMsgLoopJobs&& other) {
  _load.isWorking |= other._load.isWorking;
  _unload.isWorking |= other._unload.isWorking;
  for (size_t i = 0; i < _lanes.size(); ++i) _lanes[i].queue.Merge(other._lanes[i].queue, nullptr, nullptr);
  for (size_t i = 0; i < _repCounts.size(); ++i) _repCounts[i] += other._repCounts[i];
}

void QORSGMsgLoopJobs::Work::EndFrame() {
  // Stops at 255: wrapping round to 0 would look as if work had just been done. It needs isWorking
  // before the next line clears it.
  framesSince = isWorking ? 0 : static_cast<uint8_t>(std::min(framesSince + 1, 255));
  hasWorked = std::exchange(isWorking, false);
}

void QORSGMsgLoopJobs::ResetIsWorking() {
  _load.EndFrame();
  _unload.EndFrame();
}

uint64_t QORSGMsgLoopJobs::GetRepCount(QORSGRepCountType type) const {
  // The types count from 1. A type of 0 wraps round to a huge index, so the one comparison below
  // catches both ends.
  const auto index = static_cast<size_t>(type) - 1;
  return index < _repCounts.size() ? _repCounts[index] : 0;
}

void QORSGMsgLoopJobs::SetRepCount(QORSGRepCountType type, uint64_t count) {
  const auto index = static_cast<size_t>(type) - 1;
  if (index < _repCounts.size()) _repCounts[index] = count;
}

double QORSGMsgLoopJobs::GetCurrentFramerate(const TimeStruct& times) {
  return GetRate(1, times.previous, times.current);
}

double QORSGMsgLoopJobs::GetAverageFramerate(const TimeStruct& times) {
  return GetRate(times.frameCount, times.first, times.current);
}

double QORSGMsgLoopJobs::GetAverageWorkingFramerate(const TimeStruct& times) {
  if (times.workingTime == 0) return 0;
  return 1000.0 * static_cast<double>(times.workingFrameCount) / static_cast<double>(times.workingTime);
}

// The order matters: the IO limits are fitted before jobs are handed over, and the hand-over is
// repeated after the main thread's jobs, since these may have queued more IO. Jobs left in the
// queues at the end are dropped, so whoever still needs them has to add them again.
void QORSGMsgLoopJobs::RunJobs() {
  if (!_context) return;
  if (_times.previous == 0) _times.previous = GetDefaultContext().GetTimeStamp();
  if (_times.current == 0) _times.current = _times.previous;
  if (!_context->GetSGOptionManager()) return;

  for (Lane& lane : _lanes) lane.time = lane.done = 0;
  FitIOJobs();
  HandOverIOJobs();

  if (_times.first == 0) _times.first = _times.current;
  ++_times.frameCount;
  if (GetIsWorking() && _times.previous > 0 && _times.current > _times.previous) {
    ++_times.workingFrameCount;
    _times.workingTime += _times.current - _times.previous;
  }

  if (GetOption(LDH_QMVMT) == 2) ReadFilesAtOnce();
  // The budget counts from the time stamp of the frame, so what the steps above took is already
  // spent.
  RunMainThreadJobs(_times.current + GetFrameBudget());
  HandOverIOJobs();
  for (Lane& lane : _lanes) lane.queue.Clear();
}

// The threads of the IO manager shall neither wait for jobs nor get more than they do before these are stale.
void QORSGMsgLoopJobs::FitIOJobs() {
  _pendingIOJobs = 0;
  const auto& manager = GetDefaultContext().GetIOManager();
  if (!manager) return;
  int max = 0;
  manager->GetMaxNbJobs(EQORIOJobCategory::Read, max, _pendingIOJobs);
  const float threadCount = GetOption(LDH_NB_IOTHREADS);
  // Aims at a twentieth of the limit, or at the number of threads if that is larger. With 16
  // wanted, fewer than 14.4 pending jobs raise the limit and more than 17.6 lower it; the gap
  // between keeps it from swinging each frame.
  int wanted = QORSGToInt(0.05 * max);
  if (threadCount > static_cast<float>(wanted)) wanted = QORSGToInt(threadCount);
  if (0.9 * wanted > _pendingIOJobs) {
    const float factor = GetGrowth();
    // No growth if it would bring the limit to 8192 or beyond: a factor of 0.5 on 6000 would give
    // 9000.
    if ((factor + 1) * static_cast<float>(max) < 8192) NotEnoughJobs(Category::IO, factor);
  } else if (_pendingIOJobs > 1.1 * wanted) {
    TooManyJobs(Category::IO, GetShrinkage());
  }
  manager->SetMaxNbJobs(EQORIOJobCategory::Read, GetMaxNbJobs(Category::IO));
}

void QORSGMsgLoopJobs::HandOverIOJobs() {
  QORIOJobQueue& jobs = GetLane(Category::IO).queue;
  const auto& manager = GetDefaultContext().GetIOManager();
  if (manager && jobs.Size() > 0) manager->AddJobs(jobs, EQORIOJobCategory::Read, nullptr, nullptr);
}

// On several threads. Everything is read, however long that takes.
void QORSGMsgLoopJobs::ReadFilesAtOnce() {
  const int64_t begin = GetDefaultContext().GetTimeStamp();
  Lane& lane = GetLane(Category::LoadQMV);
  std::vector<QORReadQmvFileMTJob*> jobs;
  std::vector<const char*> blocks;
  std::vector<int> sizes;
  for (QORIOJob* job; SUCCEEDED(lane.queue.TryPop(job));) {
    auto* const reader = dynamic_cast<QORReadQmvFileMTJob*>(job);
    QORCompositeTPtr<QORIOBuffer> data;
    if (reader) reader->GetInputBuffer(data);
    // Jobs that can't join the batch are executed singly right away. The batch takes its sizes as
    // int, hence the limit on the length.
    if (!data || data->GetLength() > std::numeric_limits<int>::max() ||
        !job->TrySetState(Running, Scheduled)) {
      lane.queue.Execute(job, lane.done);
      continue;
    }
    jobs.push_back(reader);
    // The pointer outlasts data, which ends with this pass of the loop, so it stays good only
    // while the job itself keeps its buffer.
    blocks.push_back(reinterpret_cast<const char*>(data->GetData()));
    sizes.push_back(static_cast<int>(data->GetLength()));
  }
  if (!jobs.empty()) {
    constexpr int MaxThreads = 8;
    const std::unique_ptr<qmvFileStatus[], decltype(&std::free)> files(
        QORReadQmvFilesMT(blocks.data(), sizes.data(), static_cast<int>(jobs.size()), QORSettingQmv{7},
                          MaxThreads, static_cast<int>(QORVizSemanticLevel::High), QORQMVCompoundStorage),
        &std::free);
    for (size_t i = 0; i < jobs.size(); ++i) {
      // Results stand in the order of the jobs. Finish runs before the state becomes Done, so that
      // nobody sees Done without the result. If the batch gave nothing, the jobs return to Idle
      // and can be scheduled again.
      if (files) jobs[i]->Finish(files[i]);
      jobs[i]->TrySetState(files ? Done : Idle, Running);
      jobs[i]->Release();
    }
    lane.done += static_cast<int>(jobs.size());
  }
  lane.time += GetDefaultContext().GetTimeStamp() - begin;
}

// Every kind gets its turn at least once, however late it is.
void QORSGMsgLoopJobs::RunMainThreadJobs(int64_t end) {
  // The sizes at the start are the most that may run. A job that adds another of its kind can't
  // prolong the loop.
  std::array<int, 6> counts;
  std::ranges::transform(_lanes, counts.begin(), [](const Lane& lane) { return lane.queue.Size(); });
  int64_t now = GetDefaultContext().GetTimeStamp();
  bool isFirstPass = true, hasRun = true;
  while (hasRun && (isFirstPass || now < end)) {
    hasRun = false;
    // One job of a kind at a time, in turn, so a long queue can't starve the others. The loop ends
    // when a pass has run nothing, or when time is up after the first.
    for (const Category category : MainThread) {
      Lane& lane = GetLane(category);
      if (lane.done >= counts[static_cast<size_t>(category) - 1] || (!isFirstPass && now >= end)) continue;
      hasRun |= SUCCEEDED(lane.queue.TryPopAndExecute(lane.done));
      // One reading of the clock ends this job's time and starts the next one's: from 100 to 107,
      // this lane gets 7.
      const int64_t before = std::exchange(now, GetDefaultContext().GetTimeStamp());
      lane.time += now - before;
    }
    isFirstPass = false;
  }
}
