/*
 * Keeps a planar surface as one primitive and, apart from it, a bag of path elements for what the
 * mirror shows. Drawing, mapping and blurring work on the primitive alone; the bag is made when
 * the first path is added and goes with the rep. A rep may lack its surface, after a refused
 * construction or a failed read, so the methods test _gp before they use it. Stream and UnStream
 * must keep the same order of fields.
 */
#include "reps/QOR3DMirrorRep.h"

#include <utility>
#include <vector>

#include "System/QORNewOrThrow.h"
#include "graph/QORRepPath.h"
#include "primitives/QOR3DMirrorGP.h"
#include "primitives/QORPrimitiveStream.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DLeafRep.h"
#include "reps/QORVizBasePathElementRep.h"
#include "shapes/QORShapeDrawing.h"
#include "stream/QORStreamer.h"

QORImplementClass(QOR3DMirrorRep, QOR3DRep);

QOR3DMirrorRep::QOR3DMirrorRep(const float* vertices, int vertexFloats, const float* normal,
                               const int* triangles, int triangleCount, const int* strips, int stripCount,
                               const int* stripLengths, const int* fans, int fanCount,
                               const int* fanLengths) {
  QORShapeDrawing::SetType(*this, QORTypeSkin);
  // Given none, _normal keeps its default (1, 0, 0), which is then also what the primitive below
  // receives.
  if (normal) _normal = QORMathDirectionf(normal);
  // A position takes three floats. With fewer the rep stays without a surface, and its sphere is
  // not set here.
  if (!vertices || vertexFloats < 3) return;
  // The first vertex serves as the point by which GetMirrorCoord tells the plane.
  _point = QORMathPointf(vertices);
  // Zeros in place of texture coordinates, one for each float of the vertices: 12 floats get 12
  // zeros. The vector ends with the constructor, which QORCopyArrays allows.
  const std::vector<float> textures(static_cast<size_t>(vertexFloats));
  _gp = new QOR3DMirrorGP(vertices, vertexFloats, normal ? normal : &_normal.x, triangles, triangleCount,
                          strips, stripCount, stripLengths, fans, fanCount, fanLengths, textures.data(), 3,
                          QORCopyArrays, nullptr, nullptr);
  if (!_gp) return;
  _gp->ComputeBox();
  GetSphere() = QOR3DBoundingSphere(QORMathPointf(_gp->GetSphereCenter()), _gp->GetSphereRadius());
}

QOR3DMirrorRep::~QOR3DMirrorRep() {
  QORGraphicPrimitive::Destroy(_gp);
  EmptyMirroredRep();
}

QOR3DMirrorRep* QOR3DMirrorRep::CreateRep(const float* vertices, int vertexFloats, const float* normal,
                                          const int* triangles, int triangleCount, const int* strips,
                                          int stripCount, const int* stripLengths, const int* fans,
                                          int fanCount, const int* fanLengths) {
  return new QOR3DMirrorRep(vertices, vertexFloats, normal, triangles, triangleCount, strips, stripCount,
                            stripLengths, fans, fanCount, fanLengths);
}

int QOR3DMirrorRep::IsLinkToGP(const QORGraphicPrimitive* gp) const {
  // The test for null keeps a mirror without a surface from claiming a null primitive as its own.
  return gp && gp == _gp;
}

QORGraphicPrimitive* QOR3DMirrorRep::GetGeomElement(int index) {
  return index == 0 ? _gp : nullptr;
}

void QOR3DMirrorRep::SetBlurring(float level, unsigned passCount) {
  // The values live in the primitive, so without one they are dropped, and the getters answer 0.
  if (!_gp) return;
  _gp->SetBlurring(level, passCount);
  SetInvalid();
}

float QOR3DMirrorRep::GetBlurringLevel() const {
  return _gp ? _gp->GetBlurringLevel() : 0;
}

unsigned QOR3DMirrorRep::GetBlurringNumPass() const {
  return _gp ? _gp->GetBlurringNumPass() : 0;
}

void QOR3DMirrorRep::AddMirroredRep(const QORRepPath& path) {
  if (!_mirrored) _mirrored = QOR3DBagRep::CreateRep();
  if (!_mirrored) return;
  auto* const copy = new QORRepPath(path);
  _mirrored->AddChild(new QORVizBasePathElementRep(copy, 0));
  // Gives up the reference that came with new. From here on the copy lives by the path element
  // that was built on it.
  copy->Release();
}

void QOR3DMirrorRep::DefineMirroredRep(const QORRepPath& path) {
  // The path may be one of those that go.
  QOR3DBagRep* const old = std::exchange(_mirrored, nullptr);
  // With _mirrored null this starts a new bag, so the old one is still whole while the path is
  // copied.
  AddMirroredRep(path);
  if (old) old->Destroy();
}

void QOR3DMirrorRep::EmptyMirroredRep() {
  // The member is cleared before the bag is destroyed, so it does not point to a bag on its way
  // out. A second call finds null and does nothing.
  if (_mirrored) std::exchange(_mirrored, nullptr)->Destroy();
}

void QOR3DMirrorRep::UpdateTextureCoordinates(QORMappingOperator* mapping) {
  QORGraphicPrimitive* const face[] = {_gp};
  MapPrimitives(mapping, face);
}

void QOR3DMirrorRep::DrawShading(QORRender& render, int inside) {
  // The test of _gp must come first, since the clipping test dereferences it.
  if (_gp && render.ViewMode(~0) && OkToDraw(render, &inside) && !QORIsClippedAway(render, GetSphere(), *_gp))
    _gp->Draw(render);
}

void QOR3DMirrorRep::Stream(QORStreamer& streamer, int writeTag) {
  if (_mirrored) streamer.ReportLoss("Files keep mirrors without what is seen in them", ClassName());
  QOR3DRep::Stream(streamer, writeTag);
  streamer.WriteFloat(&_point.x, 3);
  streamer.WriteFloat(&_normal.x, 3);
  // Without a surface both values are written as 0, so the record has the same fields either way.
  streamer.WriteFloat(GetBlurringLevel());
  streamer.WriteUInt(GetBlurringNumPass());
  QORPrimitiveStream::WriteOptional(streamer, _gp);
}

void QOR3DMirrorRep::UnStream(QORStreamer& streamer) {
  QOR3DRep::UnStream(streamer);
  float level;
  unsigned passCount;
  streamer.ReadFloat(&_point.x, 3);
  streamer.ReadFloat(&_normal.x, 3);
  streamer.ReadFloat(level);
  streamer.ReadUInt(passCount);
  // Read as a plain planar face, from which the mirror primitive is then built. The blurring is no
  // part of that face and is put back at the end.
  auto* const surface = QORPrimitiveStream::ReadOptional<QOR3DPlanarFaceGP>(streamer);
  const bool isRead = surface && !streamer.IsCorrupted();
  // The new primitive is made before the old one is destroyed. A record without a surface, or a
  // corrupted stream, leaves the mirror with none.
  QORGraphicPrimitive::Destroy(std::exchange(_gp, isRead ? QORNewOrThrow<QOR3DMirrorGP>(*surface) : nullptr));
  QORGraphicPrimitive::Destroy(surface);
  if (_gp) _gp->SetBlurring(level, passCount);
}
