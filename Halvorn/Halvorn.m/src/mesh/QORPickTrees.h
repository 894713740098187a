#pragma once

#include <algorithm>
#include <atomic>
#include <memory>
#include <mutex>
#include <new>
#include <shared_mutex>
#include <system_error>
#include <thread>
#include <unordered_map>
#include <utility>
#include <vector>

#include "geometry/QORBoxTree.h"

class QORVizVertexBuffer;

// Rises with each pick of any thread.
inline constinit std::atomic<unsigned> QORPickNumber{0};

// How many picks of so many indices it takes until a tree is worth it. Small ones are made in no time. Of
// what is large and moves under the cursor, they never pay.
inline unsigned QORGetPicksBeforeTree(unsigned indexCount) {
  constexpr unsigned IndicesPerPick = 3 << 14, MostPicks = 16;
  return std::clamp(indexCount / IndicesPerPick, 1u, MostPicks);
}

// Whether the user would notice that he waits for trees of so many.
inline bool QORIsLongWait(unsigned indexCount) {
  constexpr unsigned MostIndices = 3 << 16;
  return indexCount > MostIndices;
}

// The trees of what has been picked, by its address, for all threads. Constant initialisation, and no end:
// objects that live as long as the process tell of their own end.
template <class Tree>
class QORPickTrees {
 public:
  using Held = std::shared_ptr<const Tree>;
  using Buffers = std::vector<const QORVizVertexBuffer*>;

  constexpr QORPickTrees() = default;

  // Null in the first picks that ask, as many as cost about what the tree does; each may meet the owner in
  // many places. The next one has `read` look at the owner, and note the buffers of its vertices, as long as
  // which the tree lasts. What `read` answers makes the tree, or null for good, and needs nothing of the
  // owner: of a large one it does so on a thread of its own, while picks go on without.
  Held Find(const void* owner, unsigned indexCount, auto&& read) {
    Content& content = GetContent();
    const unsigned pick = QORPickNumber.load(std::memory_order_relaxed);
    {
      const std::shared_lock lock(content.mutex);
      const auto found = content.entries.find(owner);
      if (found != content.entries.end() && (found->second.number != 0 || found->second.lastPick == pick))
        return found->second.tree;
    }
    unsigned number;
    {
      const std::lock_guard lock(content.mutex);
      Entry& entry = content.entries[owner];
      if (entry.number != 0 || (entry.pickCount != 0 && entry.lastPick == pick)) return entry.tree;
      entry.lastPick = pick;
      if (++entry.pickCount <= QORGetPicksBeforeTree(indexCount) || !content.MayMake(pick, indexCount))
        return nullptr;
      number = entry.number = ++content.lastNumber;
    }
    Buffers buffers;
    auto make = read(buffers);
    {
      const std::lock_guard lock(content.mutex);
      Entry* const entry = content.Find(owner, number);
      if (!entry) return nullptr;
      for (const QORVizVertexBuffer* const buffer : buffers) content.owners.emplace(buffer, owner);
      entry->buffers = std::move(buffers);
    }
    if (QORIsLongWait(indexCount)) {
      MakeAside(content, owner, number, std::move(make));
      return nullptr;
    }
    const Held tree = make(QORBoxTree::OnAllProcessors);
    content.Set(owner, number, tree);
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
    unsigned number = 0;  // of the tree, once so many have asked
    Held tree{};
    Buffers buffers{};
  };
  struct Content {
    // A pick may meet thousands of small ones, and leaves most of them to the next picks.
    bool MayMake(unsigned pick, unsigned indexCount) {
      if (QORIsLongWait(indexCount)) return true;
      if (std::exchange(lastPick, pick) != pick) indicesInPick = 0;
      if (QORIsLongWait(indicesInPick)) return false;
      indicesInPick += indexCount;
      return true;
    }
    Entry* Find(const void* owner, unsigned number) {
      const auto entry = entries.find(owner);
      return entry != entries.end() && entry->second.number == number ? &entry->second : nullptr;
    }
    // Unless the owner has changed meanwhile.
    void Set(const void* owner, unsigned number, const Held& tree) {
      const std::lock_guard lock(mutex);
      if (Entry* const entry = Find(owner, number)) entry->tree = tree;
    }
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
    unsigned lastNumber = 0, lastPick = 0, indicesInPick = 0;
  };

  // The process may end meanwhile. Without memory, or another thread, there is no tree.
  static void MakeAside(Content& content, const void* owner, unsigned number, auto make) {
    try {
      std::thread([&content, owner, number, make = std::move(make)]() mutable {
        try {
          content.Set(owner, number, make(QORBoxTree::OnThisThread));
        } catch (const std::bad_alloc&) {
        }
      }).detach();
    } catch (const std::system_error&) {
    }
  }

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
