// Weak stand-ins for operations whose sources are on their way: the real ones take their place as soon as
// they are linked. This file goes with the last of them.

#include <cstdlib>

#include "geometry/QOR3x3Matrix.h"
#include "support/QORFallbackSupport.h"
#include "viewpoint/QOR2DViewpoint.h"
#include "viewpoint/QOR3DViewpoint.h"

#define PENDING [[gnu::weak]]

PENDING list<QORRep>& QORViewpoint::GetRepList() {
  return *_repList;
}
PENDING list<QORRep>& QORViewpoint::GetPrehighlightRepList() {
  return *_prehighlightRepList;
}
PENDING list<QORRep>& QORViewpoint::GetHighlightRepList() {
  return *_highlightRepList;
}
PENDING list<QORRep>& QORViewpoint::GetFurtiveRepList() {
  return *_furtiveRepList;
}
PENDING list<QORRep>& QORViewpoint::GetDialogRepList() {
  return *_dialogRepList;
}
PENDING const list<QORVisFilter>& QOR2DViewpoint::GetVisFilters() const {
  std::abort();
}
PENDING QOR3DViewpoint& QOR3DViewpoint::operator*=(const QOR4x4Matrix&) {
  std::abort();
}
PENDING QOR2DViewpoint& QOR2DViewpoint::operator*=(const QOR3x3Matrix&) {
  std::abort();
}
PENDING const QOR3x3Matrix& QOR2DViewpoint::GetMatrix() const {
  std::abort();
}
PENDING void QORSupport::GetWidthAndHeight(float&, float&) const {
  std::abort();
}
PENDING void QORSupport::GetStereoMode(int*, float*) const {
  std::abort();
}
PENDING int QORSupport::GetHighlightMode() const {
  std::abort();
}
PENDING int QORSupport::GetClippingPlaneInfo(QORMathPointf**, QORMathDirectionf**) const {
  std::abort();
}
PENDING void QORSupport::GetBoxPointAndNormal(QORMathPointf**, QORMathDirectionf**) const {
  std::abort();
}
PENDING const QORFallbackSupport& QORFallbackSupport::GetInstance() {
  std::abort();
}
PENDING int QORSupport::AreSpritesActivated() const {
  std::abort();
}
PENDING QORPooledDisplayList* QORViewpoint::GetPooledDisplayList3D(int) {
  std::abort();
}
PENDING QORPooledDisplayList* QORViewpoint::GetPooledDisplayList2D(int) {
  std::abort();
}
PENDING void QORViewpoint::AddFilledDisplayList(QORPooledDisplayList*) {
  std::abort();
}
PENDING void QORViewpoint::GetGLViewport(int&, int&, int&, int&) const {
  std::abort();
}
PENDING void QOR3DViewpoint::ComputeProjectionMatrix(float, float, float, QOR4x4Matrix&) {
  std::abort();
}
PENDING float QOR3DViewpoint::GetNearPlane() {
  std::abort();
}
PENDING float QOR3DViewpoint::GetFarPlane() {
  std::abort();
}
