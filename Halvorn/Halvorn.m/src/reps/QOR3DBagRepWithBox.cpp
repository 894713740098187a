/*
 * Keeps an optional array of six floats beside the bag: SetBoundingBox is the one place that
 * allocates it, copying goes through there too, and SetInvalid drops it.
 */
#include "reps/QOR3DBagRepWithBox.h"

#include <algorithm>
#include <utility>

QORImplementClass(QOR3DBagRepWithBox, QOR3DFinalBagRep);

static constexpr int BoxSize = 6;

QOR3DBagRepWithBox::QOR3DBagRepWithBox(const QOR3DBagRepWithBox& source) : QOR3DFinalBagRep(source) {
  SetBoundingBox(source._box);
}
QOR3DBagRepWithBox& QOR3DBagRepWithBox::operator=(const QOR3DBagRepWithBox& source) {
  QOR3DFinalBagRep::operator=(source);
  SetBoundingBox(source._box);
  return *this;
}
QOR3DBagRepWithBox::~QOR3DBagRepWithBox() {
  delete[] _box;
}

QOR3DBagRepWithBox* QOR3DBagRepWithBox::CreateRep() {
  return new QOR3DBagRepWithBox;
}

void QOR3DBagRepWithBox::SetBoundingBox(const float* box) {
  // Covers self-assignment, where both pointers name the same array.
  if (box == _box) return;
  if (!box) {
    delete[] std::exchange(_box, nullptr);
    return;
  }
  // An existing array is overwritten in place, so a pointer from GetBoundingBox then shows the new
  // values.
  if (!_box) _box = new float[BoxSize];
  std::copy_n(box, BoxSize, _box);
}

void QOR3DBagRepWithBox::SetInvalid() {
  QOR3DFinalBagRep::SetInvalid();
  SetBoundingBox(nullptr);
}
