/*
 * Packs a voxel grid into one byte array and unpacks it again. The array holds a mask with a bit
 * for each voxel, then the empty value, then the values of the marked voxels in grid order. The
 * constructor writes this layout, CopyVoxelData walks it, and HasFittingData checks it after
 * UnStream; all of them rely on CountVoxels for its size.
 */
#include "reps/QOR3DVoxelVolumeRep.h"

#include <cmath>
#include <cstring>

#include "base/QORSizeInBytes.h"
#include "stream/QORStreamer.h"

QORImplementClass(QOR3DVoxelVolumeRep, QOR3DRep);

namespace {

// 0 for a format that isn't one of voxels.
size_t GetVoxelSize(IVisTextureFormat::Type format) {
  if (format == IVisTextureFormat::eA8 || format == IVisTextureFormat::eL8) return 1;
  return format == IVisTextureFormat::eR32F || format == IVisTextureFormat::eDepth24 ? 4 : 0;
}

// Rounds up to whole words: 33 voxels take 8 bytes.
size_t GetMaskSize(size_t voxelCount) {
  return sizeof(uint32_t) * ((voxelCount + 31) / 32);
}

// Words have their lowest byte first.
size_t GetByteOf(size_t voxel) {
  // Voxel 0 is in byte 3 and voxel 10 in byte 1 ^ 3 = 2, where its bit is 0x80 >> 2 = 0x20.
  return voxel / 8 ^ 3;
}
unsigned char GetBitOf(size_t voxel) {
  return 0x80 >> voxel % 8;
}

}  // namespace

QOR3DVoxelVolumeRep* QOR3DVoxelVolumeRep::CreateRep(int x, int y, int z, IVisTextureFormat::Type format,
                                                    const void* voxels, const void* emptyValue) {
  return GetVoxelSize(format) ? new QOR3DVoxelVolumeRep(x, y, z, format, voxels, emptyValue) : nullptr;
}

QOR3DVoxelVolumeRep::QOR3DVoxelVolumeRep(int x, int y, int z, IVisTextureFormat::Type format,
                                         const void* voxels, const void* emptyValue)
    : _x(x), _y(y), _z(z), _format(format) {
  QOR3DRep::SetBoundingElement({QORMathPointf(), std::sqrt(0.5f)});
  const size_t count = voxels && emptyValue ? CountVoxels() : 0, size = GetVoxelSize(format);
  if (count == 0) {
    // With two sides at 0 the rep counts no voxels, and HasFittingData accepts it when it is read
    // back.
    _x = _y = 0;
    return;
  }
  const auto* const empty = static_cast<const unsigned char*>(emptyValue);
  _data.resize(GetMaskSize(count));
  _data.insert(_data.end(), empty, empty + size);
  // The one-byte voxels 0, 7, 0, 9 with an empty value of 0 mark bits 1 and 3, so byte 3 of the
  // mask is 0x50. With the values 0, 7, 9 behind the mask the array has 7 bytes.
  for (size_t i = 0; i < count; ++i) {
    const auto* const voxel = static_cast<const unsigned char*>(voxels) + size * i;
    // Compares bytes, not numbers: as floats, 0 and -0 count as different.
    if (std::memcmp(voxel, empty, size) == 0) continue;
    _data[GetByteOf(i)] |= GetBitOf(i);
    _data.insert(_data.end(), voxel, voxel + size);
  }
  _data.shrink_to_fit();
}

QOR3DVoxelVolumeRep::~QOR3DVoxelVolumeRep() = default;

size_t QOR3DVoxelVolumeRep::CountVoxels() const {
  const size_t size = GetVoxelSize(_format);
  if (size == 0 || _x <= 0 || _y <= 0 || _z <= 0) return 0;
  const uint64_t layer = uint64_t(_x) * uint64_t(_y);
  // Dividing the limit avoids an overflow of the product. For 1024 layers of four-byte voxels it
  // is 1,048,575 voxels a layer, so 1024 by 1024 is just too many and counts as 0.
  return layer <= UINT32_MAX / size / uint64_t(_z) ? layer * uint64_t(_z) : 0;
}

bool QOR3DVoxelVolumeRep::IsMarked(size_t voxel) const {
  return _data[GetByteOf(voxel)] & GetBitOf(voxel);
}

unsigned QOR3DVoxelVolumeRep::GetVoxelDataSizeInBytes() const {
  return static_cast<unsigned>(CountVoxels() * GetVoxelSize(_format));
}

void QOR3DVoxelVolumeRep::CopyVoxelData(unsigned char* voxels) const {
  if (!voxels || _data.empty()) return;
  const size_t count = CountVoxels(), size = GetVoxelSize(_format);
  // `last` starts at the empty value and moves on before each copy, so the first marked voxel gets
  // the value right behind it. The caller's buffer must have GetVoxelDataSizeInBytes bytes.
  const unsigned char *const empty = _data.data() + GetMaskSize(count), *last = empty;
  for (size_t i = 0; i < count; ++i) std::memcpy(voxels + size * i, IsMarked(i) ? last += size : empty, size);
}

unsigned QOR3DVoxelVolumeRep::GetSizeInBytes(int mode) {
  return QORSizeInBytes(mode, sizeof(QOR3DVoxelVolumeRep), _data.size(), 0,
                        [this](int m) { return QOR3DRep::GetSizeInBytes(m); });
}

void QOR3DVoxelVolumeRep::Stream(QORStreamer& streamer, int writeTag) {
  QOR3DRep::Stream(streamer, writeTag);
  for (const int resolution : {_x, _y, _z}) streamer.WriteInt(resolution, 1);
  streamer.WriteUInt(static_cast<unsigned>(_format));
  streamer.WriteUInt(_formVersion);
  streamer.WriteUInt(static_cast<unsigned>(_data.size()));
  streamer.WriteData(_data.data(), static_cast<unsigned>(_data.size()));
}

// CopyVoxelData trusts the mask for how many values follow, so the size must match exactly. The
// mask must be complete before its bits are counted; `values` starts at 1 for the empty value.
bool QOR3DVoxelVolumeRep::HasFittingData() const {
  const size_t count = CountVoxels();
  if (count == 0) return _data.empty() && (_x <= 0 || _y <= 0 || _z <= 0);
  if (_data.size() < GetMaskSize(count)) return false;
  size_t values = 1;
  for (size_t i = 0; i < count; ++i) values += IsMarked(i);
  return _data.size() == GetMaskSize(count) + values * GetVoxelSize(_format);
}

void QOR3DVoxelVolumeRep::UnStream(QORStreamer& streamer) {
  QOR3DRep::UnStream(streamer);
  for (int* const resolution : {&_x, &_y, &_z}) streamer.ReadInt(*resolution);
  unsigned format, size;
  streamer.ReadUInt(format);
  _format = static_cast<IVisTextureFormat::Type>(format);
  streamer.ReadUInt(_formVersion);
  streamer.ReadUInt(size);
  _data.resize(streamer.CheckCount(size, 1) ? size : 0);
  streamer.ReadUChar(_data.data(), static_cast<int>(_data.size()));
  // Data that don't fit leave a rep without voxels and a stream marked as corrupted.
  if (HasFittingData()) return;
  streamer.SetCorrupted();
  _data.clear();
  _x = _y = 0;
}
