#pragma once

#include <memory>

#include "Engine/VisOctreeTools.h"
#include "primitives/QORDynamicGP.h"

class QOR4x4Matrix;
class QORMathPointf;

// A part as a tree of cubes, for quick tests of overlap. Frames show the cubes of the last level.
class QOR_EXPORT QORVizVoxelGP : public QORDynamicGP {
  QORDeclareClass;

  // Without a tree until UnStream reads one.
  QORVizVoxelGP() = default;
  // Takes over the levels.
  QORVizVoxelGP(const QORMathPointf& center, float halfSize, const QORVizPtrList<_QORVizOctreeLevel>& levels);

  void AddLevel(_QORVizOctreeLevel* level);
  void ClearLastLevel();
  void ClearAllLevels() {}  // they stay
  // Null, 0 or nothing without a tree.
  const QORVizOctree* GetOctree() const { return _octree.get(); }
  const float* GetCenter() const { return _octree ? _octree->GetCenter() : nullptr; }
  float GetHalfSize() const { return _octree ? _octree->GetHalfSize() : 0; }
  unsigned GetNbLevels() const { return _octree ? _octree->GetNbLevels() : 0; }
  unsigned GetCurrentNbLevels() const { return _octree ? _octree->GetCurrentNbLevels() : 0; }
  const QORVizPtrList<_QORVizOctreeLevel>* GetLevels() const {
    return _octree ? &_octree->GetLevels() : nullptr;
  }
  unsigned ComputeStreamSize() const { return _octree ? _octree->ComputeStreamSize() : 0; }
  static void GetChildPosition(const float* center, float halfSize, unsigned child, float* childCenter,
                               float& childHalfSize);

  // The answer of QORVizOctreeIterator::Intersect, or -1 without a tree. The matrices may be null.
  static int Intersection(const QORVizVoxelGP* a, const QORVizVoxelGP* b, float tolerance,
                          const QOR4x4Matrix* matrixA, const QOR4x4Matrix* matrixB);
  static int Intersection(const QORVizVoxelGP* gp, const float* query, float tolerance,
                          const QOR4x4Matrix* matrix);

  void Draw(QORRender& render) override;
  void ImmediateDraw(QORRender& render, const QORViewpoint* viewpoint, const QORViewport* viewport) override;
  unsigned GetSizeInBytes(int mode) const override;

  using QORDynamicGP::Stream;
  virtual void Stream(QORStreamer& streamer);
  void UnStream(QORStreamer& streamer) override;
  // A new level, null without a streamer. One that the stream can't hold is empty.
  static _QORVizOctreeLevel* UnstreamLevel(QORStreamer* streamer, int count);

 protected:
  ~QORVizVoxelGP() override;

 private:
  std::unique_ptr<QORVizOctree> _octree;
};
