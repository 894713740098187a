/*
 * Holds volumes and their octrees in two arrays paired by position, with a flag that decides which
 * of the two Generate methods gives a result. Both arrays come from the constructor, which does
 * the voxelizing, or from InitFromBuffer; the const methods only read them. Ask IsComplete before
 * using the octrees of a new object, since the constructor itself reports no failure.
 */
#pragma once

#include "filters/QORVisClippingVolumeOctree.h"
#include "filters/QORVisClippingVolumesDataComputer.h"

// Clipping volumes with an octree each, for any view. Their leaves give either signed distances or lists of
// triangles.
class QOR_EXPORT QORVisClipVolOctreeDataComputer : public QORVisClippingVolumesDataComputer {
 public:
  using Volume = QORVisClippingVolumeAdditionalData;

  QORVisClipVolOctreeDataComputer() = default;
  QORVisClipVolOctreeDataComputer(const std::vector<Volume>& volumes, uint32_t depth, bool signedDistances,
                                  bool debug);

  // Copies keep it.
  uint32_t GetUniqueIdentifier() const { return _identifier; }
  bool IsSignedDistances() const { return _hasDistances; }
  bool IsInDebugMode() const { return _isDebug; }
  // False when an octree would have been too large.
  bool IsComplete() const;
  const std::vector<Volume>& GetVolumes() const { return _volumes; }
  const std::vector<QORVisClippingVolumeOctree>& GetOctrees() const { return _octrees; }

  // Both append; each is false for leaves of the other kind.
  bool GenerateDistanceFieldBuffers(std::vector<QORVisClippingVolumeData>& volumes,
                                    std::vector<QORVisOctreeNodeData>& nodes) const;
  bool GenerateTriangleListBuffers(std::vector<QORVisClippingVolumeData>& volumes,
                                   std::vector<QORVisOctreeNodeData>& nodes,
                                   std::vector<uint32_t>& triangleIndices,
                                   std::vector<QORVisTriangleData>& triangles,
                                   std::vector<QORVisVertexData>& vertices) const;

  const QORVisClipVolOctreeDataComputer* GetOctree() const override { return this; }
  // Zero when there are no volumes or an octree is incomplete.
  uint32_t GetRequiredBufferSizeForSave() const override;
  unsigned char* SaveToBuffer(unsigned char* out) const override;

 protected:
  bool InitFromBuffer(uint32_t version, const unsigned char* data, uint32_t size) override;
  uint32_t ComputeCheckValue(uint32_t mode) const override;
  EType GetType() const override { return OctreeType; }

 private:
  QORVisClippingVolumeData DescribeVolume(size_t index, size_t firstNode) const;

  // Atomic, so that threads making computers at the same time draw different numbers.
  static std::atomic<uint32_t> s_IDCounter;

  std::vector<Volume> _volumes;
  std::vector<QORVisClippingVolumeOctree> _octrees;
  // Drawn anew by each constructor except when copying or moving; loading does not change it.
  uint32_t _identifier = s_IDCounter++;
  bool _hasDistances = false;
  // Not part of the saved form: loading leaves it as it was.
  bool _isDebug = false;
};
