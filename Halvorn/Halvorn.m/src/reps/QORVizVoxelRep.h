#pragma once

#include "System/QORHolder.h"
#include "primitives/QORVizVoxelGP.h"
#include "reps/QOR3DRep.h"

// Leaf that shows a tree of cubes in place of a part, and tells whether two such parts meet.
class QOR_EXPORT QORVizVoxelRep : public QOR3DRep {
  QORDeclareClass;

  // To be read from a stream.
  static QORVizVoxelRep* CreateRep();
  // Takes over the levels.
  static QORVizVoxelRep* CreateRep(const QORMathPointf& center, float halfSize,
                                   const QORVizPtrList<_QORVizOctreeLevel>& levels);

  // Null, 0 or nothing without a primitive.
  QORVizVoxelGP* GetVoxelGP() const { return _voxels.get(); }
  unsigned GetNbLevels() const { return _voxels ? _voxels->GetNbLevels() : 0; }
  unsigned GetCurrentNbLevels() const { return _voxels ? _voxels->GetCurrentNbLevels() : 0; }
  unsigned ComputeStreamSize() const { return _voxels ? _voxels->ComputeStreamSize() : 0; }
  void AddLevel(_QORVizOctreeLevel* level);
  void ClearLastLevel();
  void ClearAllLevels() {}  // they stay
  _QORVizOctreeLevel* UnstreamLevel(QORStreamer* streamer, int count) const;

  // Those of QORVizVoxelGP; -1 without a rep.
  static int Intersection(const QORVizVoxelRep* a, const QORVizVoxelRep* b, float tolerance,
                          const QOR4x4Matrix* matrixA, const QOR4x4Matrix* matrixB);
  static int Intersection(const QORVizVoxelRep* rep, const float* query, float tolerance,
                          const QOR4x4Matrix* matrix);

  int IsOkToDraw(QORRender&, int) override { return 1; }
  void DrawShading(QORRender& render, int inside) override;
  void DrawPath(QORRender& render, int inside, QORRepPath& path) override;
  vDrawInformation* GetDrawInformation() override { return nullptr; }
  QORGraphicPrimitive* GetGeomElement(int index) override { return index == 0 ? _voxels.get() : nullptr; }
  unsigned GetSizeInBytes(int mode) override;

  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;

 protected:
  QORVizVoxelRep();
  ~QORVizVoxelRep() override;

 private:
  QORHolder<QORVizVoxelGP> _voxels;
};
