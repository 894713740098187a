#include "base/QORVizAllocator.h"

#include <algorithm>
#include <atomic>
#include <cstdint>
#include <cstring>
#include <new>
#include <tbb/scalable_allocator.h>
#include <type_traits>
#include <utility>

#include "System/QORLargePages.h"
#include "System/QORSysPool.h"
#include "base/QORVisBaseEnv.h"

namespace {

// The pool rounds larger blocks up by as much as a half.
constexpr size_t MaxPooledSize = 1024;
// What is left at the end of a page is lost.
constexpr size_t MaxBulkSize = QORLargePageSize / 8;
// Small scenes stay on small pages, of which they only take those they touch.
constexpr size_t SmallPoolSize = size_t{16} << 20;

constexpr size_t RefusedSize = size_t{1} << 40;

// Sanitizers watch only what comes from malloc.
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
constexpr bool IsSanitized = true;
#elif defined(__has_feature)
constexpr bool IsSanitized = __has_feature(address_sanitizer) || __has_feature(thread_sanitizer);
#else
constexpr bool IsSanitized = false;
#endif

// Which large pages of the address space are taken, one bit each. Hardly any of it is ever touched.
class PageMap {
 public:
  bool Contains(const void* block) {
    const uintptr_t page = reinterpret_cast<uintptr_t>(block) / QORLargePageSize;
    return page < PageCount &&
           std::atomic_ref(_words[page / 64]).load(std::memory_order_relaxed) >> page % 64 & 1;
  }
  // Each region comes once and goes once.
  void Toggle(const void* region, size_t size) {
    const uintptr_t first = reinterpret_cast<uintptr_t>(region) / QORLargePageSize;
    for (uintptr_t page = first; page < first + size / QORLargePageSize; ++page)
      std::atomic_ref(_words[page / 64]) ^= uint64_t{1} << page % 64;
  }

 private:
  // The system maps nothing higher unless it is asked to.
  static constexpr uintptr_t PageCount = (uintptr_t{1} << 48) / QORLargePageSize;
  uint64_t _words[PageCount / 64];
};

// Zeros from the start, with no constructor: compilers refuse to evaluate one over so many words.
static_assert(std::is_trivially_default_constructible_v<PageMap>);
PageMap pooledPages, bulkPages;
constinit thread_local QORVizBulkAllocation* currentBulk = nullptr;
constinit std::atomic<size_t> poolSize{0};

// The size is a number of large pages, as the pool's granularity. Larger regions than it asks for would
// rarely be free as a whole, which they must be to go back.
void* MapRegion(intptr_t, size_t& size) {
  if (size >= RefusedSize) return nullptr;
  void* const region = QORMapLargePages(size);
  if (!region) return nullptr;
  if ((poolSize += size) > SmallPoolSize) QORPreferLargePages(region, size);
  pooledPages.Toggle(region, size);
  return region;
}

int UnmapRegion(intptr_t, void* region, size_t size) {
  pooledPages.Toggle(region, size);
  poolSize -= size;
  QORUnmapLargePages(region, size);
  return 0;
}

// Null when malloc serves all. It is never destroyed: reps may go at the very end of the process.
rml::MemoryPool* GetPool() {
  static rml::MemoryPool* const pool = [] {
    rml::MemoryPool* created = nullptr;
    const rml::MemPoolPolicy policy(MapRegion, UnmapRegion, QORLargePageSize);
    if (!IsSanitized && QORVisBaseEnv::SGUseTBBAlloc()) rml::pool_create_v1(0, &policy, &created);
    return created;
  }();
  return pool;
}

// The threads that read a file end, and what they allocated is freed by others. The pool doesn't look at that
// memory again until it runs short: so now and then it is asked for more than it can get.
void FreeInPool(void* block) {
  constexpr size_t CheckInterval = 1 << 16, BytesPerFree = 512;
  static constinit thread_local size_t freeCount = 0;
  rml::pool_free(GetPool(), block);
  // It takes time in proportion to the pool's size.
  if (++freeCount % CheckInterval != 0 || freeCount < poolSize / BytesPerFree) return;
  freeCount = 0;
  rml::pool_malloc(GetPool(), RefusedSize);
}

}  // namespace

// At its start. It counts its blocks, and the allocation that is filling it.
struct alignas(std::max_align_t) QORVizBulkAllocation::Page {
  static Page* Create() {
    void* const memory = QORMapLargePages(QORLargePageSize);
    if (!memory) return nullptr;
    QORPreferLargePages(memory, QORLargePageSize);
    bulkPages.Toggle(memory, QORLargePageSize);
    return new (memory) Page;
  }
  static Page& Of(void* block) {
    return *reinterpret_cast<Page*>(reinterpret_cast<uintptr_t>(block) / QORLargePageSize * QORLargePageSize);
  }
  void Release() {
    if (--references != 0) return;
    bulkPages.Toggle(this, QORLargePageSize);
    QORUnmapLargePages(this, QORLargePageSize);
  }

  std::atomic<uint32_t> references{1};
};

QORVizBulkAllocation::QORVizBulkAllocation() : _outer(std::exchange(currentBulk, this)) {}

QORVizBulkAllocation::~QORVizBulkAllocation() {
  currentBulk = _outer;
  if (_page) _page->Release();
}

void* QORVizBulkAllocation::Allocate(size_t size) {
  size = (size + alignof(Page) - 1) / alignof(Page) * alignof(Page);
  if (!_page || _used + size > QORLargePageSize) {
    if (_page) _page->Release();
    _page = Page::Create();
    _used = sizeof(Page);
    if (!_page) return nullptr;
  }
  ++_page->references;
  return reinterpret_cast<char*>(_page) + std::exchange(_used, _used + size);
}

void* QORVizAllocator::PermanentAllocate(size_t size) noexcept {
  rml::MemoryPool* const pool = GetPool();
  if (!pool || size == 0) return std::malloc(size);
  if (size <= MaxPooledSize) return rml::pool_malloc(pool, size);
  return currentBulk && size <= MaxBulkSize ? currentBulk->Allocate(size) : std::malloc(size);
}

void* QORVizAllocator::PermanentNew(size_t size) {
  void* const block = PermanentAllocate(size);
  return block ? block : throw std::bad_alloc();
}

void* QORVizAllocator::PermanentReallocate(size_t oldSize, size_t newSize, void* block) noexcept {
  if (!block) return PermanentAllocate(newSize);
  if (!pooledPages.Contains(block) && !bulkPages.Contains(block)) return std::realloc(block, newSize);
  // What has grown once may grow again, and would leave gaps in a page.
  void* const moved = newSize <= MaxPooledSize ? PermanentAllocate(newSize) : std::malloc(newSize);
  if (!moved) return nullptr;
  std::memcpy(moved, block, std::min(oldSize, newSize));
  PermanentDeallocate(block);
  return moved;
}

void QORVizAllocator::PermanentDeallocate(void* block, size_t) noexcept {
  if (pooledPages.Contains(block)) {
    FreeInPool(block);
  } else if (bulkPages.Contains(block)) {
    QORVizBulkAllocation::Page::Of(block).Release();
  } else {
    std::free(block);
  }
}

QORSysPool* QORVizAllocator::GetPermanentPool() {
  static QORSysPool* const pool = QORSysCreatePool(0, 0, "QORVizAllocatorPermanent");
  return pool;
}

QORSysPool* QORVizAllocator::GetVolatilePool() {
  static QORSysPool* const pool = QORSysCreatePool(0, 0, "QORVizAllocatorVolatile");
  return pool;
}
