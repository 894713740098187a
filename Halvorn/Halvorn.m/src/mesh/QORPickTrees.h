#pragma once

#include <algorithm>
#include <atomic>
#include <memory>
#include <mutex>
#include <shared_mutex>
#include <unordered_map>
#include <utility>
#include <vector>

class QORVizVertexBuffer;

// Rises with each pick of any thread.
inline constinit std::atomic<unsigned> QORPickNumber{0};

// How many picks of so many indices it takes until a tree is worth it. Small ones are made in no time. Of
// what is large and moves under the cursor, they never pay.
inline unsigned QORGetPicksBeforeTree(unsigned indexCount) {
  constexpr unsigned IndicesPerPick = 3 << 14, MostPicks = 16;
  return std::clamp(indexCount / IndicesPerPick, 1u, MostPicks);
}

// The trees of what has been picked, by its address, for all threads. Constant initialisation, and no end:
// objects that live as long as the process tell of their own end.
template <class Tree>
class QORPickTrees {
 public:
  using Held = std::shared_ptr<const Tree>;
  using Buffers = std::vector<const QORVizVertexBuffer*>;

  constexpr QORPickTrees() = default;

  // Null in the first picks that ask, as many as cost about what `make` does; each may meet the owner in many
  // places. The next one gets what `make` answers, which may be null for good, and which lasts as long as the
  // vertices in the buffers that `make` notes; others get null meanwhile.
  Held Find(const void* owner, unsigned firstPicks, auto&& make) {
    Content& content = GetContent();
    const unsigned pick = QORPickNumber.load(std::memory_order_relaxed);
    {
      const std::shared_lock lock(content.mutex);
      const auto found = content.entries.find(owner);
      if (found != content.entries.end() && (found->second.isKnown || found->second.lastPick == pick))
        return found->second.tree;
    }
    {
      const std::lock_guard lock(content.mutex);
      Entry& entry = content.entries[owner];
      if (entry.isKnown || (entry.pickCount != 0 && entry.lastPick == pick)) return entry.tree;
      entry.lastPick = pick;
      if (++entry.pickCount <= firstPicks) return nullptr;
      entry.isKnown = true;
    }
    Buffers buffers;
    const Held tree = make(buffers);
    const std::lock_guard lock(content.mutex);
    if (const auto entry = content.entries.find(owner); entry != content.entries.end()) {
      for (const QORVizVertexBuffer* const buffer : buffers) content.owners.emplace(buffer, owner);
      entry->second.tree = tree;
      entry->second.buffers = std::move(buffers);
    }
    return tree;
  }

  // Geometry changes and goes by the million, mostly while nothing has been picked.
  bool IsEmpty() const { return !_content.load(std::memory_order_acquire); }
  void Forget(const void* owner) {
    if (IsEmpty()) return;
    Content& content = GetContent();
    {
      const std::shared_lock lock(content.mutex);
      if (!content.entries.contains(owner)) return;
    }
    const std::lock_guard lock(content.mutex);
    content.Remove(owner);
  }
  void Forget(const QORVizVertexBuffer& buffer) {
    if (IsEmpty()) return;
    Content& content = GetContent();
    {
      const std::shared_lock lock(content.mutex);
      if (!content.owners.contains(&buffer)) return;
    }
    const std::lock_guard lock(content.mutex);
    for (auto owner = content.owners.find(&buffer); owner != content.owners.end();
         owner = content.owners.find(&buffer))
      content.Remove(owner->second);
  }

 private:
  struct Entry {
    unsigned lastPick = 0, pickCount = 0;
    bool isKnown = false;  // so many have asked
    Held tree{};
    Buffers buffers{};
  };
  struct Content {
    void Remove(const void* owner) {
      const auto entry = entries.find(owner);
      if (entry == entries.end()) return;
      for (const QORVizVertexBuffer* const buffer : entry->second.buffers) {
        const auto [first, last] = owners.equal_range(buffer);
        owners.erase(std::find_if(first, last, [owner](const auto& pair) { return pair.second == owner; }));
      }
      entries.erase(entry);
    }

    std::shared_mutex mutex;
    std::unordered_map<const void*, Entry> entries;
    std::unordered_multimap<const QORVizVertexBuffer*, const void*> owners;
  };

  Content& GetContent() {
    if (Content* const content = _content.load(std::memory_order_acquire)) return *content;
    auto* const made = new Content;
    Content* known = nullptr;
    if (_content.compare_exchange_strong(known, made)) return *made;
    delete made;
    return *known;
  }

  std::atomic<Content*> _content{nullptr};
};
