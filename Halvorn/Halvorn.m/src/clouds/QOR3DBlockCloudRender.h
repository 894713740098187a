#pragma once

#include "clouds/QOR3DPointCloudRender.h"

// Shows each point as a box of one size: a block becomes one cube with an instance for each box. In a full
// grid the boxes that others hide on all sides are left out.
class QOR_EXPORT QOR3DBlockCloudRender : public QOR3DPointCloudRender {
 public:
  QOR3DBlockCloudRender();

  void SetBlockDimension(float x, float y, float z);
  void SetBlockOcclusion(bool on) { _hasOcclusion = on; }

  int IsBoxOutside(const double box[6]) override;
  // Without VIS_OOC_MAX_BLOCK, the number of points that memory may hold, there are no coarse levels.
  HRESULT OutOfCore(uint32_t node, const BlockData& data) override;
  void UseLargeBudget() override;
  bool SetEffect(QORPointCloudEffect* effect) override;

 protected:
  Rep BuildInCoreRep(const BlockData& data, const double min[3], const double max[3]) override;
  Rep BuildLODRep(const BlockData& data) override;

 private:
  // Cells of the size of a block. Without cells when there is no grid in which each point has its own.
  struct Grid {
    int count[3] = {};
    std::vector<uint32_t> cellOfPoint;
    std::vector<uint8_t> isOccupied;
  };

  void TellEffect();
  bool FillGrid(const BlockData& data, const double min[3], const double max[3]);
  bool IsVisible(uint32_t cell) const;

  float _dimension[3] = {10, 10, 4};
  bool _hasOcclusion = true;
  const uint64_t _maxBlocks;
  Grid _grid;  // used again for each block
  std::vector<uint32_t> _visiblePoints;
};
