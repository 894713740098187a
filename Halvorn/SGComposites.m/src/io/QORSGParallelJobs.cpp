#include "io/QORSGParallelJobs.h"

#include <algorithm>
#include <cstdlib>
#include <exception>
#include <vector>

#include "System/QORGetEnv.h"
#include "System/QORThreads.h"
#include "composites/QORSGOptionManager.h"
#include "io/QORSGMsgLoopJobs.h"

namespace {

struct Part {
  Part(QORSGContext& context, const QORSGMsgLoopJobs& model) : jobs(context, model) {}

  QORSGMsgLoopJobs jobs;
  std::exception_ptr error;
};

size_t GetRangeSize(size_t count, QORSGContext& context) {
  // To wake a thread takes as long as some thousand items.
  constexpr size_t WorthAThread = 32768;
  static const int grain = [] {
    const char* const value = QORGetEnv("LDH_TBB_ParallelLoad_grain");
    return value ? std::max(std::atoi(value), 1) : 1024;
  }();
  float wantsSmallRanges = 0;
  GetSGOptionValueFromContext(&context, LDH_TBB_ParallelLoad, wantsSmallRanges);
  if (wantsSmallRanges != 0) return static_cast<size_t>(grain);
  const auto processors = static_cast<size_t>(QORThreads::GetProcessorsNumber());
  return std::max((count + processors - 1) / processors, WorthAThread);
}

}  // namespace

void QORSGParallelJobs::Collect(size_t count, QORSGContext& context, QORSGMsgLoopJobs& jobs,
                                const Step& step) {
  const size_t size = GetRangeSize(count, context);
  if (count <= size) return step(0, count, jobs);

  std::call_once(_started, [this] { _threads.RunPool(QORThreads::GetProcessorsNumber()); });
  std::vector<Part> parts;
  parts.reserve((count + size - 1) / size);
  VKL::vTaskNode* const node = _threads.CreateNode();
  for (size_t first = 0; first < count; first += size) {
    Part& part = parts.emplace_back(context, jobs);
    VKL::vTaskNode* const task =
        VKL::vTaskDetail::vPooledTask::CreateNode([&step, &part, first, size, count] {
          try {
            step(first, std::min(first + size, count), part.jobs);
          } catch (...) {
            part.error = std::current_exception();
          }
        });
    node->AddTask(task);
    task->Release();
  }
  VKL::vSynchroNode(node).Wait();
  node->Release();
  for (Part& part : parts) {
    if (part.error) std::rethrow_exception(part.error);
    jobs.Merge(std::move(part.jobs));
  }
}
