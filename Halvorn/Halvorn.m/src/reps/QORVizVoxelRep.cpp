/*
 * Shows a part as a tree of cubes kept in one voxel primitive, to which drawing, levels,
 * intersection and size are passed on. A rep made to be read from a stream starts without that
 * primitive and gets it in UnStream, so the methods in between have to allow for null. The factory
 * that takes levels builds the primitive and its bounds at once.
 */
#include "reps/QORVizVoxelRep.h"

#include <numbers>

#include "System/QORNewOrThrow.h"
#include "base/QORSizeInBytes.h"
#include "graph/QORVizElementType.h"
#include "render/QORRender.h"
#include "stream/QORStreamer.h"

QORImplementClass(QORVizVoxelRep, QOR3DRep);

QORVizVoxelRep::QORVizVoxelRep() {
  QORGraphicAttributeSet look = GetRepGAS();
  look.SetType(QORTypeVolume);
  SetGraphicAttributeSet(look);
}

QORVizVoxelRep::~QORVizVoxelRep() = default;

QORVizVoxelRep* QORVizVoxelRep::CreateRep() {
  return new QORVizVoxelRep;
}

QORVizVoxelRep* QORVizVoxelRep::CreateRep(const QORMathPointf& center, float halfSize,
                                          const QORVizPtrList<_QORVizOctreeLevel>& levels) {
  auto* const rep = new QORVizVoxelRep;
  rep->_voxels.reset(new QORVizVoxelGP(center, halfSize, levels));
  // The sphere has to reach the corners of the cube, which lie sqrt(3) half sizes from the centre:
  // a half size of 10 gives a radius of about 17.3.
  rep->SetBoundingElement(QOR3DBoundingSphere(center, std::numbers::sqrt3_v<float> * halfSize, 0));
  return rep;
}

void QORVizVoxelRep::AddLevel(_QORVizOctreeLevel* level) {
  if (_voxels) _voxels->AddLevel(level);
}

void QORVizVoxelRep::ClearLastLevel() {
  if (_voxels) _voxels->ClearLastLevel();
}

_QORVizOctreeLevel* QORVizVoxelRep::UnstreamLevel(QORStreamer* streamer, int count) const {
  return _voxels ? QORVizVoxelGP::UnstreamLevel(streamer, count) : nullptr;
}

int QORVizVoxelRep::Intersection(const QORVizVoxelRep* a, const QORVizVoxelRep* b, float tolerance,
                                 const QOR4x4Matrix* matrixA, const QOR4x4Matrix* matrixB) {
  return a && b ? QORVizVoxelGP::Intersection(a->GetVoxelGP(), b->GetVoxelGP(), tolerance, matrixA, matrixB)
                : -1;
}

int QORVizVoxelRep::Intersection(const QORVizVoxelRep* rep, const float* query, float tolerance,
                                 const QOR4x4Matrix* matrix) {
  return rep ? QORVizVoxelGP::Intersection(rep->GetVoxelGP(), query, tolerance, matrix) : -1;
}

void QORVizVoxelRep::DrawShading(QORRender& render, int inside) {
  if (OkToDraw(render, &inside) && _voxels) _voxels->Draw(render);
}

// What was drawn before on the path may have left a type of element of its own.
void QORVizVoxelRep::DrawPath(QORRender& render, int inside, QORRepPath&) {
  render.InheritElementType(QORVizElementTypeCount, 1);
  DrawShading(render, inside);
}

unsigned QORVizVoxelRep::GetSizeInBytes(int mode) {
  return QORSizeInBytes(mode, sizeof *this, 0, _voxels ? _voxels->GetSizeInBytes(1) : 0,
                        [this](int m) { return QOR3DRep::GetSizeInBytes(m); });
}

void QORVizVoxelRep::Stream(QORStreamer& streamer, int writeTag) {
  constexpr unsigned char Tag = 146;
  if (writeTag) streamer.WriteUChar(Tag);
  QOR3DRep::Stream(streamer, 0);
  // UnStream reads a primitive without asking whether there was one, so an empty one is written in
  // its place to keep reader and writer in step.
  if (_voxels)
    _voxels->Stream(streamer);
  else
    QORHolder<QORVizVoxelGP>(new QORVizVoxelGP)->Stream(streamer);
}

void QORVizVoxelRep::UnStream(QORStreamer& streamer) {
  QOR3DRep::UnStream(streamer);
  // A fresh primitive replaces the old one, so nothing of a former tree is mixed with what is
  // read.
  _voxels.reset(QORNewOrThrow<QORVizVoxelGP>());
  _voxels->UnStream(streamer);
}
