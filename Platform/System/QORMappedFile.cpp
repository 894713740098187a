/*
 * Maps a file read-only and lets reads go on when the file shrinks under the mapping. Each mapping
 * is entered in a list of regions that the SIGBUS handler searches for the faulting address; on a
 * hit it puts a page of zeros there and the read is repeated. Regions are marked free and reused,
 * not deleted, so the handler can walk the list at any time.
 */
#include "System/QORMappedFile.h"

#include <atomic>
#include <cerrno>
#include <csignal>
#include <cstdint>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

// The handler can take no lock, so regions lie in a list that only grows, and are used again.
struct QORMappedFile::Region {
  static Region* Take();
  static void Install();
  static void Handle(int signal, siginfo_t* info, void* context);

  static constexpr int MostAtOnce = 10000;
  static constinit inline std::atomic<int> mapped{0};
  static constinit inline std::atomic<Region*> first{nullptr};
  static inline struct sigaction before;
  static inline uintptr_t pageSize;

  std::atomic<bool> isTaken{true};
  std::atomic<uintptr_t> begin{0};  // 0 without a file
  std::atomic<size_t> size{0};
  Region* next = nullptr;
};

QORMappedFile::Region* QORMappedFile::Region::Take() {
  [[maybe_unused]] static const bool isInstalled = (Install(), true);
  for (Region* region = first; region; region = region->next)
    if (!region->isTaken && !region->isTaken.exchange(true)) return region;
  Region* const region = new Region;
  region->next = first;
  // A failed exchange writes the current head into region->next, so the body has nothing to do.
  while (!first.compare_exchange_weak(region->next, region)) {
  }
  return region;
}

void QORMappedFile::Region::Install() {
  pageSize = static_cast<uintptr_t>(sysconf(_SC_PAGESIZE));
  struct sigaction action = {};
  action.sa_sigaction = Handle;
  action.sa_flags = SA_SIGINFO | SA_ONSTACK;
  sigaction(SIGBUS, &action, &before);
}

void QORMappedFile::Region::Handle(int signal, siginfo_t* info, void* context) {
  const auto address = reinterpret_cast<uintptr_t>(info->si_addr);
  for (const Region* region = first; region && info->si_code == BUS_ADRERR; region = region->next) {
    const uintptr_t begin = region->begin;
    // The subtraction is unsigned: an address below begin wraps to a huge value and fails the same
    // test. begin is read twice because the region may pass to another file in between.
    if (begin == 0 || address - begin >= region->size || begin != region->begin) continue;
    // mmap may change errno, which the interrupted code may still want to read.
    const int error = errno;
    const void* const zeros = mmap(reinterpret_cast<void*>(address / pageSize * pageSize), pageSize,
                                   PROT_READ, MAP_PRIVATE | MAP_ANONYMOUS | MAP_FIXED, -1, 0);
    errno = error;
    if (zeros != MAP_FAILED) return;
  }
  if (before.sa_flags & SA_SIGINFO) return before.sa_sigaction(signal, info, context);
  if (before.sa_handler != SIG_DFL && before.sa_handler != SIG_IGN) return before.sa_handler(signal);
  // SIGBUS is blocked while its handler runs, so the raised one meets the earlier disposition on
  // return.
  sigaction(SIGBUS, &before, nullptr);
  raise(SIGBUS);
}

QORMappedFile::~QORMappedFile() {
  if (!_region) return;
  // begin becomes 0 before the unmapping, so the handler no longer claims addresses that another
  // mapping may get.
  munmap(reinterpret_cast<void*>(_region->begin.exchange(0)), _region->size);
  _region->isTaken = false;
  --Region::mapped;
}

std::span<const unsigned char> QORMappedFile::Map(FILE* stream) {
  struct stat info;
  if (_region || fstat(fileno(stream), &info) != 0 || !S_ISREG(info.st_mode) || info.st_size <= 0) return {};
  const auto size = static_cast<size_t>(info.st_size);
  const void* const map = ++Region::mapped <= Region::MostAtOnce
                              ? mmap(nullptr, size, PROT_READ, MAP_PRIVATE, fileno(stream), 0)
                              : MAP_FAILED;
  if (map == MAP_FAILED) {
    --Region::mapped;
    return {};
  }
  _region = Region::Take();
  // The size goes first: the handler skips a region as long as begin is 0.
  _region->size = size;
  _region->begin = reinterpret_cast<uintptr_t>(map);
  return {static_cast<const unsigned char*>(map), size};
}
