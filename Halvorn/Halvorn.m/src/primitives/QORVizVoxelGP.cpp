/*
 * Keeps a part as an octree of cubes, filled level by level or read from a stream, and tests it
 * for overlap with another such tree or with a query. All of this works on the one tree in
 * _octree, which may be absent: then changes do nothing and the tests answer -1. Stream and
 * UnStream have to agree on one layout: center, half size, number of levels, then the size and the
 * bytes of each level.
 */
#include "primitives/QORVizVoxelGP.h"

#include <array>
#include <optional>

#include "Math/QORMathPoint.h"
#include "base/QORSizeInBytes.h"
#include "geometry/QOR4x4Matrix.h"
#include "render/QORRender.h"
#include "stream/QORStreamer.h"

QORImplementClass(QORVizVoxelGP, QORDynamicGP);

namespace {

constexpr uint32_t ReadFromStream = 0x80000000;
// Cubes of more levels would be smaller than any float tells.
constexpr unsigned MostLevels = 32;
// Streams before it have twice as many further bytes behind each level.
constexpr int PlainLevelsVersion = 2100000;

// An iterator over a tree, kept together with the float matrix that places it. The iterator is
// made from the address of _placement, so the matrix has to be filled first; the optional lets the
// constructor body do it in that order. Without a matrix the iterator gets null and _placement
// stays unset.
class PlacedTree {
 public:
  PlacedTree(const QORVizOctree& octree, const QOR4x4Matrix* matrix) {
    if (matrix) matrix->GetMatrixInFloat(_placement.data());
    _tree.emplace(&octree, matrix ? _placement.data() : nullptr);
  }
  const QORVizOctreeIterator& operator*() const { return *_tree; }

 private:
  std::array<float, 16> _placement;
  std::optional<QORVizOctreeIterator> _tree;
};

}  // namespace

QORVizVoxelGP::QORVizVoxelGP(const QORMathPointf& center, float halfSize,
                             const QORVizPtrList<_QORVizOctreeLevel>& levels)
    : _octree(std::make_unique<QORVizOctree>(center.x, center.y, center.z, halfSize, levels.Size())) {
  for (_QORVizOctreeLevel* const level : levels) _octree->AddLevel(level);
}

QORVizVoxelGP::~QORVizVoxelGP() = default;

void QORVizVoxelGP::AddLevel(_QORVizOctreeLevel* level) {
  if (_octree) _octree->AddLevel(level);
}

void QORVizVoxelGP::ClearLastLevel() {
  // The count is 0 without a tree, so this check also covers a null _octree.
  if (GetCurrentNbLevels() > 0) _octree->ClearLastLevel();
}

void QORVizVoxelGP::GetChildPosition(const float* center, float halfSize, unsigned child, float* childCenter,
                                     float& childHalfSize) {
  QORVizOctree::ComputeChildPosition(child, center, halfSize, childCenter, childHalfSize);
}

int QORVizVoxelGP::Intersection(const QORVizVoxelGP* a, const QORVizVoxelGP* b, float tolerance,
                                const QOR4x4Matrix* matrixA, const QOR4x4Matrix* matrixB) {
  if (!a || !b || !a->_octree || !b->_octree) return -1;
  // Both temporaries last until the whole expression is done, so the matrices in them outlive the
  // test.
  return (*PlacedTree(*a->_octree, matrixA)).Intersect(*PlacedTree(*b->_octree, matrixB), tolerance);
}

int QORVizVoxelGP::Intersection(const QORVizVoxelGP* gp, const float* query, float tolerance,
                                const QOR4x4Matrix* matrix) {
  if (!gp || !gp->_octree || !query) return -1;
  return (*PlacedTree(*gp->_octree, matrix)).Intersect(query, tolerance);
}

void QORVizVoxelGP::Draw(QORRender& render) {
  render.DrawQORVizVoxel(this);
}

void QORVizVoxelGP::ImmediateDraw(QORRender& render, const QORViewpoint*, const QORViewport*) {
  Draw(render);
}

unsigned QORVizVoxelGP::GetSizeInBytes(int mode) const {
  return QORSizeInBytes(mode, sizeof *this, ComputeStreamSize(), 0,
                        [this](int m) { return QORDynamicGP::GetSizeInBytes(m); });
}

// Files.

void QORVizVoxelGP::Stream(QORStreamer& streamer) {
  const float nowhere[3] = {};
  // Without a tree the center is written as zeros, since GetCenter() is null then; half size and
  // count follow as 0, and the layout stays the same.
  streamer.WriteFloat(_octree ? GetCenter() : nowhere, 3);
  streamer.WriteFloat(GetHalfSize());
  const unsigned count = GetCurrentNbLevels();
  streamer.WriteUInt(count);
  for (unsigned i = 0; i < count; ++i) {
    const _QORVizOctreeLevel* const level = _octree->GetLevels()[static_cast<int>(i)];
    // A null level is written as one of size 0, so that as many levels follow as the count says.
    const unsigned size = level ? level->size : 0;
    streamer.WriteUInt(size);
    if (size == 0) continue;
    streamer.WriteUChar(level->bytes, static_cast<int>(size));
    // Older versions want two more runs of the same length, and the level's own bytes fill them. A
    // level of 8 bytes thus takes 24 there, of which UnStream skips the last 16.
    if (streamer.GetCurrentVersion() >= PlainLevelsVersion) continue;
    for (int half = 0; half < 2; ++half) streamer.WriteUChar(level->bytes, static_cast<int>(size));
  }
}

void QORVizVoxelGP::UnStream(QORStreamer& streamer) {
  float center[3] = {}, halfSize = 0;
  unsigned count = 0;
  streamer.ReadFloat(center, 3);
  streamer.ReadFloat(halfSize);
  streamer.ReadUInt(count);
  // The count is judged before anything is built from it. With 33 the stream is marked as
  // corrupted and the tree is made without levels.
  if (count > MostLevels) {
    streamer.SetCorrupted();
    count = 0;
  }
  _octree =
      std::make_unique<QORVizOctree>(center[0], center[1], center[2], halfSize, static_cast<int>(count));
  // Corruption is looked for before each level, so the level at which reading fails is still
  // added, and none after it.
  for (unsigned i = 0; i < count && !streamer.IsCorrupted(); ++i) {
    _QORVizOctreeLevel* const level = UnstreamLevel(&streamer, 0);
    level->flags = ReadFromStream;
    if (streamer.GetCurrentVersion() < PlainLevelsVersion) streamer.Advance(int64_t{2} * level->size);
    _octree->AddLevel(level);
  }
}

_QORVizOctreeLevel* QORVizVoxelGP::UnstreamLevel(QORStreamer* streamer, int) {
  if (!streamer) return nullptr;
  auto* const level = new _QORVizOctreeLevel;
  unsigned size = 0;
  streamer->ReadUInt(size);
  // The size comes from the stream, so it is checked before memory is allocated by it.
  if (!streamer->CheckCount(size, 1)) return level;
  level->size = size;
  level->bytes = new uint8_t[size];
  streamer->ReadUChar(level->bytes, static_cast<int>(size));
  return level;
}
