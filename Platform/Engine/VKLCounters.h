#pragma once

#include <cstdint>
#include <map>
#include <string>

// Records of figures that the library gives out; nothing but their values.
namespace VKL {

struct vPostProcessCounter {
  uint64_t visits = 0;
  uint64_t visitsWithWork = 0;
  uint64_t secondVisits = 0;
  uint64_t secondVisitsWithWork = 0;
};

enum vObserverDebugStatsMode : int {
  vObserverDebugStats_All = 0,
  vObserverDebugStats_Graph = 1  // without the sizes of hook and pools
};

struct vObserverStats {
  struct Usage {
    uint64_t count = 0;
    uint64_t memory = 0;
  };

  uint64_t hookSize = 0;
  uint64_t poolsSize = 0;
  uint64_t nodeCount = 0;
  uint64_t nodeMemory = 0;
  std::map<uint32_t, Usage> features;       // by feature kind
  std::map<uint32_t, Usage> postProcesses;  // by post-process type
  std::map<std::string, uint64_t> observedClasses;
  uint64_t unobservedCount = 0;
  std::map<std::string, uint64_t> unobservedClasses;
};

struct vDirectStats {
  uint64_t nodeCount = 0;
  uint64_t memory = 0;
};

struct vGPUMemoryStat {
  uint64_t total = 0;
  uint64_t used = 0;
};

}  // namespace VKL
