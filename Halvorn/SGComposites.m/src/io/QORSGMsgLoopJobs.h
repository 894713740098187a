#pragma once

#include <array>
#include <deque>

#include "io/QORIOJobQueue.h"

class QORSGContext;

enum class EQORIOMsgLoopJobCategory : int32_t {
  Download = 1,
  LoadQMV = 2,  // reading of tessellated-geometry files
  LoadRep = 3,
  UnloadRep = 4,
  IO = 5,  // for the threads of the IO manager; all others run on the main thread
  UnloadQMV = 6
};

enum class QORSGRepCountType : int32_t {
  VisibleQMV = 1,
  UnloadedQMV = 2,
  LoadedDetails = 3,
  MissingDetails = 4
};

// What large data has to do in a frame. The main thread begins each frame with UpdateTimeStamp, lets the
// resources manager fill in the jobs, the most urgent of which find room, and ends it with RunJobs and
// ResetIsWorking. RunJobs stops when the time of the frame is over (option LDH_TARGET_FPS) and forgets the
// rest: what is still needed is added again in the next frame. How many jobs find room follows from how long
// the frames take.
//
// Jobs for IO go to the IO manager of context 0, whichever context is given: launch that one. Each run also
// sets how many reads may wait there, by what its threads get done.
class QOR_EXPORT QORSGMsgLoopJobs {
 public:
  using Category = EQORIOMsgLoopJobCategory;

  // In milliseconds of QORSGContext::GetTimeStamp.
  struct TimeStruct {
    int64_t first = 0;
    int64_t previous = 0;
    int64_t current = 0;
    int64_t frameCount = 0;
    int64_t workingFrameCount = 0;
    int64_t workingTime = 0;
  };

  // The default context for null.
  explicit QORSGMsgLoopJobs(QORSGContext* context = nullptr);
  // With the limits of another one, to be merged into that: several threads collect jobs at once.
  QORSGMsgLoopJobs(QORSGContext& context, const QORSGMsgLoopJobs& model);
  QORSGMsgLoopJobs(QORSGMsgLoopJobs&& other) = default;
  QORSGMsgLoopJobs& operator=(QORSGMsgLoopJobs&& other) = default;

  // From the options, or from another one.
  void InitMaxNbJobs();
  void InitMaxNbJobs(const QORSGMsgLoopJobs& model);

  // An idle or deferred job is scheduled. What finds no room, now or later, is idle again.
  HRESULT AddMsgLoopJob(QORIOJob& job, Category category);
  int GetNbJobs(Category category) const;
  int GetMaxNbJobs(Category category) const;
  HRESULT SetMaxNbJobs(Category category, int count);
  // The priority that a new job must exceed.
  float GetThreshold(Category category) const;
  // The jobs are always sorted.
  HRESULT Sort() { return S_OK; }
  void Merge(QORSGMsgLoopJobs&& other);

  void UpdateTimeStamp(int64_t stamp);
  void RunJobs();

  // Whoever adds jobs tells that there is something to do. Unloading waits until loading had a rest.
  void SetIsWorkingLoad() { _load.isWorking = true; }
  void SetIsWorkingUnload() { _unload.isWorking = true; }
  bool GetIsWorkingLoad() const { return _load.isWorking; }
  bool GetIsWorkingUnload() const { return _unload.isWorking; }
  bool GetIsWorking() const { return _load.isWorking || _unload.isWorking; }
  bool GetWasWorkingLoad() const { return _load.WasWorking(10 * _viewerCount); }
  bool GetWasWorkingUnload() const { return _unload.WasWorking(10 * _viewerCount); }
  bool GetWasWorking() const {
    return _load.WasWorking(25 * _viewerCount) || _unload.WasWorking(25 * _viewerCount);
  }
  void ResetIsWorking();
  // With more viewers a rest takes more frames.
  uint64_t GetNbViewers() const { return _viewerCount; }
  void SetNbViewers(uint64_t count) { _viewerCount = count; }

  uint64_t GetRepCount(QORSGRepCountType type) const;
  void SetRepCount(QORSGRepCountType type, uint64_t count);
  void IncrementRepCount(QORSGRepCountType type) { SetRepCount(type, GetRepCount(type) + 1); }

  const TimeStruct& GetTimeStruct() const { return _times; }
  static double GetCurrentFramerate(const TimeStruct& times);
  static double GetAverageFramerate(const TimeStruct& times);
  static double GetAverageWorkingFramerate(const TimeStruct& times);

 private:
  struct Work {
    bool WasWorking(uint64_t frameCount) const { return isWorking || framesSince < frameCount; }
    void EndFrame();

    bool isWorking = false;
    bool hasWorked = false;   // in the frame before
    uint8_t framesSince = 0;  // up to 255
  };
  // A kind of jobs, and what the last run did of them.
  struct Lane {
    QORIOJobQueue queue{0};
    int64_t time = 0;
    int done = 0;
  };
  // The kinds that run on the main thread, in their order.
  static constexpr Category MainThread[] = {Category::Download, Category::LoadQMV, Category::LoadRep,
                                            Category::UnloadRep, Category::UnloadQMV};

  static bool IsValid(Category category) {
    return category >= Category::Download && category <= Category::UnloadQMV;
  }
  Lane& GetLane(Category category) { return _lanes[static_cast<size_t>(category) - 1]; }
  const Lane& GetLane(Category category) const { return _lanes[static_cast<size_t>(category) - 1]; }

  float GetOption(int32_t option) const;
  // Milliseconds a frame may take.
  int64_t GetFrameBudget() const;
  // By which factor limits change.
  float GetGrowth() const;
  float GetShrinkage() const;
  void FitIOJobs();
  void HandOverIOJobs();
  void ReadFilesAtOnce();
  void RunMainThreadJobs(int64_t end);

  void NotEnoughJobs(Category category, double factor);
  void TooManyJobs(Category category, double factor);
  int64_t GetFrameTime();
  void UpdateMaxNbJobs();
  void DumpJobSizes() const;

  QORSGContext* _context;
  std::array<Lane, 6> _lanes;
  int _pendingIOJobs = 0;
  Work _load;
  Work _unload;
  uint64_t _viewerCount = 1;
  std::array<uint64_t, 4> _repCounts{};
  TimeStruct _times;
  std::deque<int64_t> _frameTimes;  // the last ones, for their average
};
