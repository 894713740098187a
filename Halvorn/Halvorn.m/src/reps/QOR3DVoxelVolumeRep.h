#pragma once

#include <vector>

#include "reps/QOR3DRep.h"
#include "textures/IVisTextureHeader.h"

// A grid of voxels, of which it stores only those that differ from an empty value. It draws nothing: the host
// fetches the grid.
class QOR_EXPORT QOR3DVoxelVolumeRep : public QOR3DRep {
  QORDeclareClass;

  // Null unless the format is eA8 or eL8, of one byte a voxel, or eR32F or eDepth24, of four.
  static QOR3DVoxelVolumeRep* CreateRep(int x, int y, int z, IVisTextureFormat::Type format,
                                        const void* voxels, const void* emptyValue);
  // To be read from a stream.
  static QOR3DVoxelVolumeRep* CreateRep() { return new QOR3DVoxelVolumeRep; }
  QOR3DVoxelVolumeRep() = default;
  // What makes no grid, or one of 4 GiB or more, leaves the rep without voxels.
  QOR3DVoxelVolumeRep(int x, int y, int z, IVisTextureFormat::Type format, const void* voxels,
                      const void* emptyValue);
  QOR3DVoxelVolumeRep(const QOR3DVoxelVolumeRep& source) = default;
  QOR3DVoxelVolumeRep& operator=(const QOR3DVoxelVolumeRep& source) = default;

  void GetResolution(int& x, int& y, int& z) const { x = _x, y = _y, z = _z; }
  IVisTextureFormat::Type GetFormat() const { return _format; }
  // Of the whole grid, which is what CopyVoxelData writes.
  unsigned GetVoxelDataSizeInBytes() const;
  void CopyVoxelData(unsigned char* voxels) const;

  unsigned GetSizeInBytes(int mode) override;
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;

 protected:
  ~QOR3DVoxelVolumeRep() override;

 private:
  // 0 without a grid.
  size_t CountVoxels() const;
  bool IsMarked(size_t voxel) const;
  bool HasFittingData() const;

  int _x = 0, _y = 0, _z = 0;
  IVisTextureFormat::Type _format = IVisTextureFormat::eA8;
  unsigned _formVersion = 1;
  // A bit for each voxel that differs, in words from their highest bit on; the empty value; their values.
  std::vector<unsigned char> _data;
};
