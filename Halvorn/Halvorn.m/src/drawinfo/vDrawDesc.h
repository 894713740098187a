#pragma once

#include <span>
#include <utility>
#include <vector>

#include "System/QORExport.h"
#include "base/QORPermanentVector.h"
#include "drawinfo/vIndexBufferRange.h"

// The draw lists of a rep, by view mode and level of detail. They lie in one stream of words, which renders
// walk in place in every frame; the records below are views of it.

// Fits the view modes that have these values in these bits.
struct ViewModeKey {
  uint32_t mask = 0;
  uint32_t value = 0;

  bool Matches(uint32_t viewMode) const { return (viewMode & mask) == value; }
  friend bool operator==(const ViewModeKey&, const ViewModeKey&) = default;
};

struct [[gnu::may_alias]] DrawRecord {
  // Where the look of the draw lies. Other values count as NoPool: the rep's own attributes.
  enum Pool : uint32_t { NoPool = 0, GASPool = 1, MaterialPool = 2, PointPool = 3, SGXaPool = 4 };
  // With NoPool, in place of an index: what the draw has otherwise than its rep.
  enum Change : uint32_t { DefaultColor = 1 << 0, Dashed = 1 << 1, Opaque = 1 << 2 };
  enum Flag : uint8_t {
    HiddenEdges = 1 << 0,       // drawn with the edges that faces hide
    PartMaterial = 1 << 1,      // of a merged part: materials above it may win
    Transparent = 1 << 2,       // some faces of its rep or its primitive are
    AsEdges = 1 << 3,           // triangles of which only the sides are drawn
    Unlit = 1 << 4,             // lines of a primitive that stands by itself
    Filled = 1 << 5,            // also where the view mode shows the sides of polygons
    ImposedColor = 1 << 6,      // of a merged part, from a rep above it
    AssemblyColor = 1 << 7,     // the same, of an assembly: its edges stay visible on its faces
    ImposedThickness = AsEdges  // of merged lines, from a rep above them
  };

  Pool GetPool() const { return static_cast<Pool>(attribute & 7); }
  uint32_t GetPoolIndex() const { return attribute >> 3; }
  void SetAttribute(Pool pool, uint32_t index) { attribute = index << 3 | pool; }

  vIndexBufferRange range;
  uint32_t attribute;
  uint8_t kind;  // a vDrawableSemantic
  uint8_t flags;
};
static_assert(sizeof(DrawRecord) == 24);

// Its draws follow it.
struct [[gnu::may_alias]] DrawListHeader {
  std::span<DrawRecord> GetDraws() { return {reinterpret_cast<DrawRecord*>(this + 1), drawCount}; }
  std::span<const DrawRecord> GetDraws() const { return const_cast<DrawListHeader*>(this)->GetDraws(); }

  uint32_t drawCount;
};

// A table of levels follows it, from the finest; without any, the only list does.
struct [[gnu::may_alias]] LODListHeader {
  struct [[gnu::may_alias]] Level {
    uint32_t offset;  // of its list, in bytes from the header
    float threshold;  // from which value on it is good enough; that of the first level is not read
  };

  std::span<Level> GetLevels() { return {reinterpret_cast<Level*>(this + 1), lodCount}; }
  std::span<const Level> GetLevels() const { return const_cast<LODListHeader*>(this)->GetLevels(); }
  // Null beyond the last level; the only list answers for every level.
  QOR_EXPORT DrawListHeader* GetPackedRecord(unsigned level);
  const DrawListHeader* GetPackedRecord(unsigned level) const {
    return const_cast<LODListHeader*>(this)->GetPackedRecord(level);
  }

  uint32_t lodCount;
};

// The coarsest list that is good enough for a value, such as the sag that the screen allows.
QOR_EXPORT const DrawListHeader* SelectDrawInfoLodBlock(const LODListHeader* header, float value);

class QOR_EXPORT vDrawDesc {
 public:
  struct Level {
    float threshold;
    std::vector<DrawRecord> draws;
  };

  // Both append lists of zeroed draws. Fill them at once: the next call may move the stream. Without levels
  // one count is read; without counts the answer is null.
  LODListHeader* AddDraws(ViewModeKey key, unsigned lodCount, const unsigned* drawCounts);
  DrawListHeader* AddDraw(ViewModeKey key, unsigned drawCount);
  // The same with their draws. One level makes a list without levels.
  void AddDraws(ViewModeKey key, std::span<const Level> levels);
  void AddDraw(ViewModeKey key, std::span<const DrawRecord> draws);

  // The next lists that fit the view mode, or the next ones at all; null at the end. A cursor starts at 0.
  const LODListHeader* NextDraw(unsigned& cursor, uint32_t viewMode) const;
  const LODListHeader* NextDraw(unsigned& cursor, ViewModeKey& key) const;

  // The values from `first` up to, but without, `second` choose the same levels as this one.
  std::pair<float, float> GetLevelRange(float value) const;

  const QORPermanentVector<uint32_t>& GetDrawDescPool() const { return _stream; }
  // Of what it holds.
  uint64_t GetSizeInBytes() const;

 private:
  struct Entry {
    ViewModeKey key;
    uint32_t offset;  // in words
  };

  QORPermanentVector<Entry> _entries;
  QORPermanentVector<uint32_t> _stream;
};
