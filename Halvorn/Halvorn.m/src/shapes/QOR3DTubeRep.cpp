/*
 * Keeps a shape as levels of detail, the finest first, with one sag for each. ComputeSag drops the
 * old levels and sets the sags; the last equals the radius and belongs to the line that stands for
 * the shape from afar. Filling the levels is left to derived classes or to UnStream. Bounds come
 * from the finest level, and DropLevels releases the levels together with the outline builder.
 */
#include "shapes/QOR3DTubeRep.h"

#include <bit>
#include <cmath>
#include <numbers>
#include <utility>

#include "System/QORHolder.h"
#include "base/QORSizeInBytes.h"
#include "drawinfo/vImplDrawableUtils.h"
#include "geometry/QORAngles.h"
#include "graph/QORGPSlots.h"
#include "primitives/QOR3DBoundingGP.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QORPrimitiveStream.h"
#include "reps/QORRepGeometry.h"
#include "shapes/QORShapeDrawing.h"
#include "silhouettes/QOROutlineBuilder.h"
#include "stream/QORStreamer.h"

using namespace QORShapeDrawing;

QOR3DTubeRep::QOR3DTubeRep() {
  SetType(*this, QORTypeVolume);
}

QOR3DTubeRep::QOR3DTubeRep(QORModelIdentificator& identificator, void* unused)
    : QOR3DRep(identificator, unused) {
  SetType(*this, QORTypeVolume);
}

QOR3DTubeRep::~QOR3DTubeRep() {
  DropLevels();
}

void QOR3DTubeRep::PrepareForRenderEngine(QOR3DTubeRep* rep) {
  if (rep && UsesRenderEngine()) vImplDrawableUtils::MarkRepAsObservableAndCreateDrawInfo(*rep);
}

void QOR3DTubeRep::DropLevels() {
  _outlineBuilder.reset();
  // Walks all the slots, not just those counted, and empties each before its primitive goes, so
  // dropping twice does no harm.
  for (QORGraphicPrimitive*& level : _levels) QORGraphicPrimitive::Destroy(std::exchange(level, nullptr));
  _levelCount = 0;
}

void QOR3DTubeRep::ComputeSag(float radius) {
  DropLevels();
  if (!(radius > 0 && std::isfinite(radius))) return;
  // A circle of 16, 8 or 4 chords strays this far from the true one: radius 10 gives 0.19, 0.76
  // and 2.93, and then 10 for the line.
  for (const int chords : {16, 8, 4})
    _sags[_levelCount++] = radius * (1 - std::cos(std::numbers::pi_v<float> / chords));
  _sags[_levelCount++] = radius;
}

void QOR3DTubeRep::ComputeSag(float sag, float radius) {
  DropLevels();
  if (!(radius > 0 && std::isfinite(radius) && sag >= 0)) return;
  // A sag as large as the radius would make the first level a mere line. An infinite one ends here
  // as well, while a NaN has already failed the comparison above.
  if (sag >= radius) sag = radius / 10;
  _sags[_levelCount++] = sag;
  // Doubling the angle about quadruples a small sag. With radius 10, an angle of Pi / 8 gives 0.76
  // and the next 2.93; Pi / 2 would reach the radius. The limit leaves one slot for the line.
  for (auto angle = static_cast<float>(QORGetChordAngle(sag, radius)); _levelCount < MaxLevels - 1;
       angle *= 2) {
    const float next = radius * (1 - std::cos(angle));
    if (next >= radius) break;
    _sags[_levelCount++] = next;
  }
  _sags[_levelCount++] = radius;
}

QOROutlineBuilder* QOR3DTubeRep::GetOutlineBuilder() {
  // Made at the first request, and kept until the levels are dropped or the shape changes.
  if (!_outlineBuilder) _outlineBuilder = MakeOutlineBuilder();
  return _outlineBuilder.get();
}

void QOR3DTubeRep::ListGeometry(QORRepGeometry& geometry) {
  if (_levelCount != 0) geometry.Add(QORHold(_levels[0]), GetRepGAS());
}

void QOR3DTubeRep::DropDerived(bool isOtherShape) {
  if (isOtherShape) _outlineBuilder.reset();
  QOR3DRep::DropDerived(isOtherShape);
}

void QOR3DTubeRep::TakeBoundsOfFinestLevel() {
  if (const auto* const gp = QORSysDynamicCast<QOR3DBoundingGP>(_levels[0]))
    QOR3DRep::SetBoundingElement({QORMathPointf(gp->GetSphereCenter()), gp->GetSphereRadius()});
}

// Anew, since a decal may be gone.
void QOR3DTubeRep::ComputeBoundingElement(int show) {
  if (const auto* const gp = QORSysDynamicCast<QOR3DBoundingGP>(_levels[0])) {
    ResetBoundingElement();
    AddBoundingElement({QORMathPointf(gp->GetSphereCenter()), gp->GetSphereRadius()});
  }
  QOR3DRep::ComputeBoundingElement(show);
}

QORGraphicPrimitive* QOR3DTubeRep::GetCurvedGeomElement(int level) const {
  // The last level is the line and isn't curved: of 4 levels, 0 to 2 are answered and 3 gives
  // null. Level 0 is exempt, so a single level still counts.
  return level == 0 || (level > 0 && level < _levelCount - 1) ? _levels[level] : nullptr;
}

QOR3DLineGP* QOR3DTubeRep::GetLastLod() const {
  return _levelCount == 0 ? nullptr : QORSysDynamicCast<QOR3DLineGP>(_levels[_levelCount - 1]);
}

void QOR3DTubeRep::UpdateTextureCoordinates(QORMappingOperator* mapping) {
  if (_levelCount > 1) MapPrimitives(mapping, {_levels, size_t(_levelCount - 1)});
}

vDrawInformation* QOR3DTubeRep::GetDrawInformation() {
  return vImplDrawableUtils::NeedDrawInformation(*this);
}

// The sags, one bit for each level that isn't empty, and those as the primitives of a custom rep.
void QOR3DTubeRep::Stream(QORStreamer& streamer, int writeTag) {
  QOR3DRep::Stream(streamer, writeTag);
  streamer.WriteUChar(static_cast<unsigned char>(_levelCount));
  streamer.WriteFloat(_sags, _levelCount);
  std::vector<QORGPSlot> slots;
  unsigned filled = 0;
  for (int i = 0; i < _levelCount; ++i) {
    // Levels 0, 1 and 3 give 1 + 2 + 8 = 11, and the three primitives are stored without a gap.
    if (_levels[i]) slots.push_back({_levels[i], {}}), filled |= 1u << i;
  }
  streamer.WriteUChar(static_cast<unsigned char>(filled));
  QORPrimitiveStream::Write(streamer, slots);
}

void QOR3DTubeRep::UnStream(QORStreamer& streamer) {
  DropLevels();
  ClearDrawInformation();
  QOR3DRep::UnStream(streamer);
  unsigned char levelCount, filled;
  streamer.ReadUChar(levelCount);
  // Checked before the sags are read, since they go into an array of fixed size.
  if (levelCount > MaxLevels) return streamer.SetCorrupted();
  streamer.ReadFloat(_sags, levelCount);
  streamer.ReadUChar(filled);
  int32_t count = 0;
  QORGPSlotStorage storage;
  QORGPSlots slots(count, storage);
  QORPrimitiveStream::Read(streamer, slots);
  _levelCount = levelCount;
  for (int i = 0, next = 0; i < _levelCount; ++i) {
    // A set bit takes the next primitive: 11 sends the three stored ones to levels 0, 1 and 3. The
    // level keeps a hold of its own, because the slots release theirs below.
    if (filled >> i & 1) _levels[i] = QORHold(slots.GetGP(next++)).release();
  }
  if (std::popcount(filled) != count || !HasSoundLevels()) streamer.SetCorrupted();
  slots.ReleaseAll();
  // Also catches errors from earlier reads, so a corrupted stream leaves an empty rep.
  if (streamer.IsCorrupted()) DropLevels();
}

// The tables lie in the object.
unsigned QOR3DTubeRep::GetSizeOfLevels(int mode, size_t object) {
  // The size of the object comes from the derived class, as sizeof here would miss its fields.
  size_t owned = 0;
  for (const QORGraphicPrimitive* const level : _levels) owned += level ? level->GetSizeInBytes(1) : 0;
  return QORSizeInBytes(mode, object, 0, owned, [this](int m) { return QOR3DRep::GetSizeInBytes(m); });
}

bool QOR3DTubeRep::IsDegenerate(float) const {
  return false;
}

bool QOR3DTubeRep::IsDegenerateFor(QORRender& render) const {
  // Starts at 1 as the scale for a render that sets none.
  float scale = 1;
  render.GetToleranceScale(scale);
  return _levelCount == 0 || IsDegenerate(scale);
}
