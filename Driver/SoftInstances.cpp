/*
 * Turns the instance data of a buffer into placements, and colours for block clouds, by the
 * built-in kind of the effect. Begin must run first: it picks the record layout and fetches what
 * the kind needs; Get then reads one instance by index and returns false for one without a result.
 */
#include "SoftInstances.h"

#include <algorithm>

#include "SoftEffect.h"

void SoftInstances::Begin(const SoftEffect* effect) {
  _kind = effect ? effect->GetBuiltIn() : SoftBuiltIn::None;
  _colors.reset();
  if (_kind == SoftBuiltIn::BoxImpostor) return BeginBoxes(*effect);
  size_t size = VisInstanceRun::PointSize;
  if (_kind == SoftBuiltIn::Lattice) {
    std::ranges::copy(effect->Get<16>("orientation"), &_orientation.m[0][0]);
  } else if (_kind == SoftBuiltIn::BlockCloud) {
    _colors.emplace(*effect);
    _size = effect->Get<3>("u_BlockDim");
    // A record holds the point, then four bytes of value and four of colour, each only if needed;
    // GetBlock steps through them in this order.
    size += 4 * (_colors->NeedsValue() + _colors->NeedsColor());
  }
  _records = {};
  if (_buffer) _records.Read(*_buffer, _count, size);
}

void SoftInstances::BeginBoxes(const SoftEffect& effect) {
  constexpr size_t BoxSize = 6 * sizeof(float);
  _records = {};
  const IVisTexture* const texture = effect.GetTexture("TextureGeometry");
  if (!texture || texture->GetFormat() != IVisTextureFormat::eRGB32F || !_buffer) return;
  _boxes = texture->GetMipData(0);
  const size_t count = std::min(
      {size_t{_count}, _boxes.texels ? _boxes.size / BoxSize : 0, size_t{8} * _buffer->GetSizeInBytes()});
  // The buffer holds one bit per box, so Find is asked for whole words: 70 boxes need 3.
  // Afterwards the count means boxes again.
  _records.count = static_cast<unsigned>((count + 31) / 32);
  if (!_records.Find(QORHold(_buffer).release(), 0, sizeof(uint32_t)))
    return static_cast<void>(_records = {});
  _records.count = static_cast<unsigned>(count);
}

bool SoftInstances::GetBox(unsigned index, SoftMatrix& placement) const {
  // Box 37 is bit 5 of word 1; a cleared bit skips the box.
  if (!(_records.Get<uint32_t>(index / 32) >> index % 32 & 1)) return false;
  float box[6];
  std::memcpy(box, _boxes.texels.get() + index * sizeof box, sizeof box);
  for (int axis = 0; axis < 3; ++axis) {
    // Scale and centre for a unit cube around the origin: 2 to 6 gives 4 and 4.
    placement.m[axis][axis] = double{box[3 + axis]} - box[axis];
    placement.m[3][axis] = (double{box[3 + axis]} + box[axis]) / 2;
  }
  return true;
}

bool SoftInstances::GetBlock(unsigned index, Instance& instance) const {
  for (int axis = 0; axis < 3; ++axis) {
    instance.placement.m[axis][axis] = _size[axis];
    instance.placement.m[3][axis] = _records.Get<float>(index, axis);
  }
  const uint8_t* next = _records.bytes + size_t{index} * _records.stride + VisInstanceRun::PointSize;
  const uint8_t* const value = _colors->NeedsValue() ? std::exchange(next, next + sizeof(float)) : nullptr;
  instance.color = _colors->Get(_colors->NeedsColor() ? next : nullptr, value);
  return instance.color.has_value();
}

bool SoftInstances::Get(unsigned index, Instance& instance) const {
  instance = {};
  if (_kind == SoftBuiltIn::BoxImpostor) return GetBox(index, instance.placement);
  if (_kind == SoftBuiltIn::BlockCloud) return GetBlock(index, instance);
  auto& m = instance.placement.m;
  if (!_records.Place(index, &m[0][0])) return false;
  if (_kind != SoftBuiltIn::Lattice) return true;
  // Copied first, because the loop overwrites the row that it reads from.
  const double point[3] = {m[3][0], m[3][1], m[3][2]};
  for (int axis = 0; axis < 3; ++axis) m[3][axis] = _orientation.Get(point, axis);
  return true;
}
