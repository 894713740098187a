/*
 * Draws three arrows that start at the origin of a matrix and point along its axes. The
 * constructors build them through AddArrow, which also extends the bounding element that
 * DrawShading later tests. The rep destroys its arrows and releases its matrix at the end. Stream
 * writes the arrows before the matrix, and UnStream must read them back in that order.
 */
#include "reps/QOR3DAxisRep.h"

#include <algorithm>
#include <utility>

#include "System/QORNewOrThrow.h"
#include "adapters/VisSG3DNodeAdapter.h"
#include "adapters/VisSGLeafAdapter.h"
#include "composites/QORSGDrawOverride.h"
#include "drawinfo/vImplDrawableUtils.h"
#include "geometry/QOR4x4Matrix.h"
#include "graph/QORSupportTypes.h"
#include "primitives/QOR3DFixedArrowGP.h"
#include "primitives/QORPrimitiveStream.h"
#include "render/QORRender.h"
#include "reps/QOR3DLeafRep.h"
#include "stream/QORStreamer.h"

QORImplementClass(QOR3DAxisRep, QOR3DRep);

static constexpr int DefaultLength = 10;

QOR3DAxisRep::QOR3DAxisRep(const QOR4x4Matrix& matrix, int length, int headLength)
    : _matrix(new QOR4x4Matrix(matrix)) {
  // Only a negative length falls back to the default: -1 becomes 10, but 0 stays 0.
  for (int axis = 0; const char* const text : {"x", "y", "z"})
    AddArrow(axis++, length < 0 ? DefaultLength : length, headLength, text);
}

QOR3DAxisRep::QOR3DAxisRep(const QOR4x4Matrix& matrix, int lengthX, const char* textX, int lengthY,
                           const char* textY, int lengthZ, const char* textZ)
    : _matrix(new QOR4x4Matrix(matrix)) {
  // One length of zero or less resets all three: 20, 0 and 30 become 10 each, with heads of 2.
  if (std::min({lengthX, lengthY, lengthZ}) <= 0) lengthX = lengthY = lengthZ = DefaultLength;
  // Integer division: a length of 12 gives a head of 2, and one below 5 gives 0.
  AddArrow(0, lengthX, lengthX / 5, textX);
  AddArrow(1, lengthY, lengthY / 5, textY);
  AddArrow(2, lengthZ, lengthZ / 5, textZ);
}

QOR3DAxisRep::~QOR3DAxisRep() {
  std::ranges::for_each(_arrows, QORGraphicPrimitive::Destroy);
  if (_matrix) _matrix->Release();
}

void QOR3DAxisRep::AddArrow(int axis, int length, int headLength, const char* text) {
  if (!_matrix) return;
  QORMathVectorf axes[3];
  QORMathPointf origin;
  _matrix->GetComponents(axes[0], axes[1], axes[2], origin);
  _arrows[axis] = new QOR3DFixedArrowGP(origin, QORMathDirectionf(axes[axis]), length, headLength, 0);
  if (_arrows[axis]) _arrows[axis]->AssociateText(text);
  AddBoundingElement(QOR3DBoundingSphere(origin, 0, static_cast<float>(length)));
}

QOR3DAxisRep* QOR3DAxisRep::CreateRep() {
  return QORWithDrawInfo(new QOR3DAxisRep);
}

QOR3DAxisRep* QOR3DAxisRep::CreateRep(const QOR4x4Matrix& matrix, int length, int headLength) {
  return QORWithDrawInfo(new QOR3DAxisRep(matrix, length, headLength));
}

QOR3DAxisRep* QOR3DAxisRep::CreateRep(const QOR4x4Matrix& matrix, int lengthX, const char* textX, int lengthY,
                                      const char* textY, int lengthZ, const char* textZ) {
  return QORWithDrawInfo(new QOR3DAxisRep(matrix, lengthX, textX, lengthY, textY, lengthZ, textZ));
}

// Being noexcept, a null result makes the new expression yield null without running a constructor.
// Memory from here must go back through the matching operator delete.
void* QOR3DAxisRep::operator new(size_t size) noexcept {
  return VisSGAllocate<VisSGLeafAdapter<VisSG3DNodeAdapter<IVisSG3DPrimitiveIterator>, 3>>(size);
}
void QOR3DAxisRep::operator delete(void* rep) {
  VisSGFree(rep);
}

HRESULT QOR3DAxisRep::QueryInterface(const IID& iid, void** out) {
  // A request for the primitive iterator is passed on as one for IVisSGNode; other identifiers go
  // through unchanged.
  return QOR3DRep::QueryInterface(iid == IID_IVisSG3DPrimitiveIterator ? IID_IVisSGNode : iid, out);
}

void QOR3DAxisRep::Get(QOR3DFixedArrowGP* arrows[3], QOR3DAnnotationTextGP* texts[3]) const {
  std::ranges::copy(_arrows, arrows);
  // Callers get null for each text, and must provide room for three entries in both arrays.
  std::fill_n(texts, 3, nullptr);
}

QORGraphicPrimitive* QOR3DAxisRep::GetGeomElement(int index) {
  return index >= 0 && index < 3 ? _arrows[index] : nullptr;
}

int QOR3DAxisRep::GetGeomIndex(const QORGraphicPrimitive* gp) {
  const auto index = std::find(_arrows, _arrows + 3, gp) - _arrows;
  // A failed search ends at index 3 and gives -1. Null is refused separately, since it would match
  // an empty slot.
  return gp && index < 3 ? static_cast<int>(index) : -1;
}

void QOR3DAxisRep::DrawShading(QORRender& render, int inside) {
  const QOR3DBoundingSphere& sphere = GetBoundingElement();
  if (!render.IsDrawable(GetRepGAS(), sphere, *this, nullptr) || render.ViewMode(QORViewWithoutAxes) ||
      !render.ViewMode(QORViewAnyBits) || QORSGDrawShadingOverride(this, &render, inside, nullptr))
    return;
  for (QOR3DFixedArrowGP* const arrow : _arrows) {
    // The whole rep has passed the tests above; here each arrow can still be left out by itself,
    // and empty slots are skipped.
    if (arrow && !QORIsClippedAway(render, sphere, *arrow)) arrow->Draw(render);
  }
}

void QOR3DAxisRep::Stream(QORStreamer& streamer, int writeTag) {
  QOR3DRep::Stream(streamer, writeTag);
  for (QOR3DFixedArrowGP* const arrow : _arrows) QORPrimitiveStream::WriteOptional(streamer, arrow);
  streamer.WriteBoolean(_matrix != nullptr);
  if (_matrix) _matrix->Stream(streamer, 0);
}

void QOR3DAxisRep::UnStream(QORStreamer& streamer) {
  QOR3DRep::UnStream(streamer);
  // The new arrow is read before the exchange, and the old one is destroyed after it, so the slot
  // does not point to a destroyed arrow even if the reading throws.
  for (QOR3DFixedArrowGP*& arrow : _arrows)
    QORGraphicPrimitive::Destroy(
        std::exchange(arrow, QORPrimitiveStream::ReadOptional<QOR3DFixedArrowGP>(streamer)));
  // The member is null before the release, so a throw while the next matrix is made leaves nothing
  // for the destructor to release twice.
  if (_matrix) std::exchange(_matrix, nullptr)->Release();
  _matrix = streamer.ReadBoolean() ? QORNewOrThrow<QOR4x4Matrix>() : nullptr;
  if (_matrix) _matrix->UnStream(streamer);
  ClearDrawInformation();
}
