/*
 * Tells reps that a setting which went into something they keep has changed. QORFollowSetting
 * notes a rep weakly in the list of the calling thread, and QORTellSettingChange empties the lists
 * of that setting and calls what it found. A number counts the changes of the recorded look for
 * those who compare instead.
 */
#include "graph/QORSettingChange.h"

#include <algorithm>
#include <atomic>
#include <iterator>
#include <mutex>
#include <span>
#include <unordered_set>
#include <utility>
#include <vector>

#include "System/QORHolder.h"
#include "graph/QORRep.h"
#include "graph/QORRepWeakRef.h"

namespace {

struct Follower {
  QORRep_WR rep;
  void (*follow)(QORRep& rep);
};

// Threads that tessellate fill several lists, so as not to wait for one another. The reps may have ended
// since, or stand there twice.
struct alignas(64) Followers {
  std::mutex mutex;
  std::vector<Follower> reps;
  size_t limit = 1024;  // where such are looked for
};

constexpr size_t ListCount = 32;

std::span<Followers, ListCount> GetFollowers(QORSettingUse use) {
  // The size comes from SymbolLength, which therefore has to stay the last enumerator.
  static auto* const all = new Followers[static_cast<size_t>(QORSettingUse::SymbolLength) + 1][ListCount];
  return all[static_cast<size_t>(use)];
}

constinit std::atomic<uint32_t> recordedLookNumber{0};

}  // namespace

uint32_t QORGetRecordedLookNumber() {
  return recordedLookNumber.load(std::memory_order_relaxed);
}

void QORFollowSetting(QORSettingUse use, QORRep& rep, void (*follow)(QORRep& rep)) {
  static std::atomic<size_t> threadCount{0};
  // Fixed at a thread's first call: the first thread gets list 0, and the 33rd shares it.
  static thread_local const size_t own = threadCount++ % ListCount;
  Followers& followers = GetFollowers(use)[own];
  const std::lock_guard lock(followers.mutex);
  followers.reps.push_back({&rep, follow});
  if (followers.reps.size() < followers.limit) return;
  std::unordered_set<const QORRep*> found;
  std::erase_if(followers.reps, [&](const Follower& each) {
    const QORRep* const living = each.rep.GiveRep();
    return !living || !found.insert(living).second;
  });
  // Doubling keeps the sweeps rare. If 300 entries survive, the limit stays 1024; if 900 do, it
  // becomes 1800.
  followers.limit = std::max(followers.limit, 2 * followers.reps.size());
}

void QORTellSettingChange(QORSettingUse use) {
  if (use == QORSettingUse::RecordedLook) ++recordedLookNumber;
  std::vector<Follower> told;
  for (Followers& followers : GetFollowers(use)) {
    const std::lock_guard lock(followers.mutex);
    // Taken out under the lock but called after it: a follow function may register its rep again,
    // which would lock the same non-recursive mutex.
    std::ranges::move(std::exchange(followers.reps, {}), std::back_inserter(told));
  }
  for (const Follower& follower : told) {
    // The reference keeps the rep alive during the call; a rep that is dying gives null and is
    // passed over.
    const QORHolder<QORRep> rep(follower.rep.LockRep());
    if (rep) follower.follow(*rep);
  }
}
