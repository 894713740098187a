/*
 * Adapts how many jobs each kind may have to how long the frames take. UpdateTimeStamp moves the
 * stamps, and when there was work in this frame or the one before, it compares the frame time with
 * the budget and lets TooManyJobs or NotEnoughJobs move the limits of the main-thread kinds. It
 * reads what the last run left in the lanes. UpdateMaxNbJobs then writes the limits back to the
 * options and, if wanted, adds a row to a CSV dump.
 */
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <numeric>
#include <utility>

#include "System/QORFiles.h"
#include "System/QORGetEnv.h"
#include "System/QORNumericLocale.h"
#include "composites/QORSGContext.h"
#include "composites/QORSGOptionManager.h"
#include "io/QORSGMsgLoopJobs.h"
#include "io/QORSGToInt.h"

float QORSGMsgLoopJobs::GetOption(int32_t option) const {
  float value = 0;
  GetSGOptionValueFromContext(_context, static_cast<QORSGStaticOptionEnum>(option), value);
  return value;
}

// Zero in the option for growth alone means that the shared one counts; if that is zero too,
// UpdateTimeStamp leaves the limits to themselves.
float QORSGMsgLoopJobs::GetGrowth() const {
  const float factor = GetOption(LDH_FACTOR_NBJOBS_POSITIVE);
  return factor != 0 ? factor : GetOption(LDH_FACTOR_NBJOBS);
}

float QORSGMsgLoopJobs::GetShrinkage() const {
  const float factor = GetOption(LDH_FACTOR_NBJOBS_NEGATIVE);
  return factor != 0 ? factor : GetOption(LDH_FACTOR_NBJOBS);
}

int64_t QORSGMsgLoopJobs::GetFrameBudget() const {
  float rate = 0;
  if (FAILED(GetSGOptionValueFromContext(_context, LDH_TARGET_FPS, rate))) return 200;
  // A rate below 1 counts as 1, and the result is at least 1 ms, since UpdateTimeStamp divides by
  // it; 25 frames per second give 40 ms.
  return std::max(QORSGToInt(1000.0f / (rate > 1 ? rate : 1)), 1);
}

void QORSGMsgLoopJobs::NotEnoughJobs(Category category, double factor) {
  const double count = GetMaxNbJobs(category);
  // One more at least, as a small limit would not move otherwise: 2 with a factor of 0.25 gives
  // max(3, 2.5) = 3, while 8 gives 10.
  SetMaxNbJobs(category, QORSGToInt(std::max(count + 1, (factor + 1) * count)));
}

void QORSGMsgLoopJobs::TooManyJobs(Category category, double factor) {
  const double count = GetMaxNbJobs(category);
  // One less at least, but not below 1: 100 with 0.25 becomes 75, 3 with 0.1 becomes 2, and 1
  // stays.
  SetMaxNbJobs(category, QORSGToInt(std::max(1.0, std::min(count - 1, (1 - factor) * count))));
}

// The last one, or the average of as many as the options want.
int64_t QORSGMsgLoopJobs::GetFrameTime() {
  const int64_t time = _times.current - _times.previous;
  const float wanted = GetOption(LDH_FRAMETIME_COUNTFORAVERAGE);
  if (!(wanted > 1)) return time;
  const auto count = static_cast<size_t>(QORSGToInt(wanted));
  while (_frameTimes.size() >= count) _frameTimes.pop_front();
  _frameTimes.push_back(time);
  const int64_t sum = std::accumulate(_frameTimes.begin(), _frameTimes.end(), int64_t{0});
  return sum / static_cast<int64_t>(_frameTimes.size());
}

void QORSGMsgLoopJobs::UpdateTimeStamp(int64_t stamp) {
  if (!_context) return;
  _times.previous = std::exchange(_times.current, stamp);
  // The stamps have moved by now, so after idle frames the next difference still spans one frame
  // only.
  if (!GetIsWorking() && !_load.hasWorked && !_unload.hasWorked) return;

  float growth = GetGrowth(), shrinkage = GetShrinkage();
  if (growth != 0 && shrinkage != 0) {
    const auto budget = static_cast<double>(GetFrameBudget());
    const double deviation = (static_cast<double>(GetFrameTime()) - budget) / budget;
    const double tolerance = GetOption(LDH_FRAMETIME_DEV);
    const float faster = GetOption(LDH_MAXFRAMETIMEDEVIATION_POSITIVE);
    const float slower = GetOption(LDH_MAXFRAMETIMEDEVIATION_NEGATIVE);
    if (faster != 0 && slower != 0) {
      // The further off the time is, the stronger the change, up to 0.9: with a budget of 50 ms a
      // frame of 75 ms deviates by 0.5, and an option of 0.5 then gives a shrinkage of 0.25.
      const auto size = static_cast<float>(std::abs(deviation));
      if (deviation > 0) {
        shrinkage = std::min(slower * size, 0.9f);
      } else {
        growth = std::min(faster * size, 0.9f);
      }
    }
    for (const Category category : MainThread) {
      const Lane& lane = GetLane(category);
      if (lane.done <= 0) continue;
      const double use = static_cast<double>(lane.done) / lane.queue.GetSizeLimit();
      // A kind that used no more than a third of its limit loses room even when frames are fast: 9
      // done of 30 is 0.3.
      if (use <= 0.33 || deviation > tolerance) {
        TooManyJobs(category, shrinkage);
      } else if (deviation < -tolerance) {
        NotEnoughJobs(category, growth);
      }
    }
  }
  UpdateMaxNbJobs();
}

// The limits become options, so that later job sets begin with them.
void QORSGMsgLoopJobs::UpdateMaxNbJobs() {
  const auto& options = _context->GetSGOptionManager();
  if (!options) return;
  const float minimum = GetOption(LDH_DL_QUERY_MINSIZE);
  // Before the options are written, so that they get the raised limit.
  if (minimum > static_cast<float>(GetMaxNbJobs(Category::Download)))
    SetMaxNbJobs(Category::Download, QORSGToInt(minimum));
  // Two kinds may share one option, which then gets the larger of their limits.
  const auto store = [&](QORSGStaticOptionEnum option, Category one, Category other) {
    options->SetOptionValue(option, static_cast<float>(std::max(GetMaxNbJobs(one), GetMaxNbJobs(other))));
  };
  store(LDH_DL_QUERY_MAXSIZE, Category::Download, Category::Download);
  store(LDH_LOADJOB_MAXSIZE, Category::LoadRep, Category::LoadQMV);
  store(LDH_UNLOADJOB_MAXSIZE, Category::UnloadRep, Category::UnloadQMV);
  store(LDH_IOJOB_MAXSIZE, Category::IO, Category::IO);
  if (GetOption(LDH_DUMP_JOB_SIZES) > 0) DumpJobSizes();
}

namespace {

// Open until the process ends; null when it can't be written.
FILE* GetDump() {
  static FILE* const dump = [] {
    const char* const folder = QORGetEnv("QORTemp");
    QORUnicodeString path;
    QORMakePath(folder ? folder : QORGetTempDirectory(), "LDH_DUMP_JOB_SIZES.csv", path);
    FILE* const stream = QOROpenFile(path, "wp");
    if (stream) {
      std::fputs(
          "fps,,timeThisFrameDL,timeThisFrameLoadQMV,timeThisFrameLoadRep,timeThisFrameUnloadRep,"
          "timeThisFrameUnloadQMV,,doneThisFrameDL,doneThisFrameLoadQMV,doneThisFrameLoadRep,"
          "doneThisFrameUnloadRep,doneThisFrameUnloadQMV,nbIOJobsFromLastFrame,,DownloadSizeLimit,"
          "LoadQMVSizeLimit,LoadRepSizeLimit,UnloadRepSizeLimit,UnloadQMVSizeLimit,IOSizeLimit\n",
          stream);
    }
    return stream;
  }();
  return dump;
}

}  // namespace

void QORSGMsgLoopJobs::DumpJobSizes() const {
  FILE* const dump = GetDump();
  if (!dump) return;
  // In some locales %g writes a decimal comma, which would split a value into two columns.
  const QORNumericLocaleC numeric;
  if (_times.previous > 0 && _times.current > 0)
    std::fprintf(dump, "%g", 1000.0 / static_cast<double>(_times.current - _times.previous));
  std::fputc(',', dump);
  for (const Category category : MainThread)
    std::fprintf(dump, ",%lld", static_cast<long long>(GetLane(category).time));
  std::fputc(',', dump);
  for (const Category category : MainThread) std::fprintf(dump, ",%d", GetLane(category).done);
  std::fprintf(dump, ",%d,", _pendingIOJobs);
  for (const Category category : MainThread)
    std::fprintf(dump, ",%g", static_cast<double>(GetMaxNbJobs(category)));
  std::fprintf(dump, ",%g\n", static_cast<double>(GetMaxNbJobs(Category::IO)));
  std::fflush(dump);
}
