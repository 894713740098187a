#include "format/QmvChecksum.h"

#include <algorithm>
#include <atomic>
#include <bit>
#include <cstring>
#include <vector>

#include "System/QORRunOnThreads.h"

namespace {

constexpr size_t BlockSize = 1 << 20;

// Of a stream; the seed stands for its place in the file.
struct Block {
  std::span<const char> bytes;
  uint64_t seed;
};

// Any change of one argument changes the result, and in too many bits for another accident to undo it.
uint64_t Mix(uint64_t seed, uint64_t value) {
  constexpr uint64_t Odd = 0x9E3779B97F4A7C15u;
  return std::rotl(seed + value * Odd, 29) * Odd;
}

// Words take turns in several lanes, whose multiplications don't wait for each other.
uint64_t Sum(std::span<const char> bytes, uint64_t seed) {
  constexpr size_t LaneCount = 4;
  uint64_t lanes[LaneCount] = {}, words[LaneCount];
  size_t at = 0;
  for (; at + sizeof words <= bytes.size(); at += sizeof words) {
    std::memcpy(words, &bytes[at], sizeof words);
    for (size_t i = 0; i < LaneCount; ++i) lanes[i] = Mix(lanes[i], words[i]);
  }
  seed = Mix(seed, bytes.size());
  for (const uint64_t lane : lanes) seed = Mix(seed, lane);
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
