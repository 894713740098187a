#include "graph/QORSettingChange.h"

#include <algorithm>
#include <atomic>
#include <mutex>
#include <unordered_map>
#include <utility>

#include "System/QORHolder.h"
#include "graph/QORRep.h"
#include "graph/QORRepWeakRef.h"

namespace {

struct Follower {
  QORRep_WR rep;
  void (*follow)(QORRep& rep);
};

// The reps may have ended since.
struct Followers {
  std::mutex mutex;
  std::unordered_map<const QORRep*, Follower> reps;
  size_t limit = 1024;  // where those that have ended are looked for
};

Followers& GetFollowers(QORSettingUse use) {
  static auto* const all = new Followers[static_cast<size_t>(QORSettingUse::SymbolLength) + 1];
  return all[static_cast<size_t>(use)];
}

constinit std::atomic<uint32_t> recordedLookNumber{0};

}  // namespace

uint32_t QORGetRecordedLookNumber() {
  return recordedLookNumber.load(std::memory_order_relaxed);
}

void QORFollowSetting(QORSettingUse use, QORRep& rep, void (*follow)(QORRep& rep)) {
  Followers& followers = GetFollowers(use);
  const std::lock_guard lock(followers.mutex);
  followers.reps.insert_or_assign(&rep, Follower{&rep, follow});
  if (followers.reps.size() < followers.limit) return;
  std::erase_if(followers.reps, [](const auto& each) { return !each.second.rep.GiveRep(); });
  followers.limit = std::max(followers.limit, 2 * followers.reps.size());
}

void QORTellSettingChange(QORSettingUse use) {
  if (use == QORSettingUse::RecordedLook) ++recordedLookNumber;
  Followers& followers = GetFollowers(use);
  std::unique_lock lock(followers.mutex);
  const auto told = std::exchange(followers.reps, {});
  lock.unlock();
  for (const auto& [unused, follower] : told) {
    const QORHolder<QORRep> rep(follower.rep.LockRep());
    if (rep) follower.follow(*rep);
  }
}
