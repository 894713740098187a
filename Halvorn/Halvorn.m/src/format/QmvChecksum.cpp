#include "format/QmvChecksum.h"

#include <algorithm>
#include <atomic>
#include <cstring>
#include <vector>

#include "base/QORRunOnThreads.h"

namespace {

constexpr size_t BlockSize = 1 << 20;

// Of a stream; the seed stands for its place in the file.
struct Block {
  std::span<const char> bytes;
  uint64_t seed;
};

uint64_t Mix(uint64_t seed, uint64_t value) {
  value = (seed ^ value) * 0x9E3779B97F4A7C15u;
  return value ^ value >> 32;
}

// The second sum tells the order of the words.
uint64_t Sum(std::span<const char> bytes, uint64_t seed) {
  uint64_t words = 0, sums = 0, word;
  size_t at = 0;
  for (; at + sizeof word <= bytes.size(); at += sizeof word) {
    std::memcpy(&word, &bytes[at], sizeof word);
    sums += words += word;
  }
  seed = Mix(Mix(Mix(seed, bytes.size()), words), sums);
  for (const char byte : bytes.subspan(at)) seed = Mix(seed, static_cast<unsigned char>(byte));
  return seed;
}

void FindBlocks(const QORCompoundFile::Storage& storage, uint64_t seed, std::vector<Block>& blocks) {
  for (const auto& stream : storage.streams) {
    if (stream.name == QmvChecksum::StreamName) continue;
    const uint64_t own = Sum(stream.name, seed);
    const size_t size = stream.content.size();
    for (size_t at = 0; at < size; at += BlockSize)
      blocks.push_back({stream.content.subspan(at, std::min(BlockSize, size - at)), Mix(own, at)});
  }
  for (const auto& child : storage.storages) FindBlocks(child, Sum(child.name, seed), blocks);
}

}  // namespace

// The blocks are added up, as storages don't keep the order of their content.
uint64_t QmvChecksum::Compute(const QORCompoundFile::Storage& root, int maxThreads) {
  constexpr size_t BlocksPerThread = 8;
  std::vector<Block> blocks;
  FindBlocks(root, 0, blocks);
  std::atomic<uint64_t> total{0};
  QORForEachOnThreads(blocks.size(), std::min<size_t>(maxThreads, blocks.size() / BlocksPerThread),
                      [&](size_t i) { total += Sum(blocks[i].bytes, blocks[i].seed); });
  return total;
}
