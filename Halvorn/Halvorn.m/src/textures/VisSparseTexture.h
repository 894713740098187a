#pragma once

#include <cstdint>
#include <vector>

#include "System/QORExport.h"
#include "textures/IVisTextureHeader.h"

// Descriptions of textures of which a graphics driver keeps only parts in memory. What the driver does with
// the numbers is its own matter: they are passed on as they are.
struct QOR_EXPORT VisSparseTexture {
  struct Page {
    uint32_t width, height, depth;
    bool operator==(const Page&) const = default;
  };

  struct Desc {
    IVisTextureFormat::Type format;
    Page page;
    uint32_t values[4];  // of the array of textures
  };

  struct Region {
    uint32_t origin[3];
    uint32_t width, height, depth;
    uint32_t value;
    bool operator==(const Region&) const = default;
  };

  // Texels for a region.
  struct CommitmentData {
    const void* texels;
    Region region;
    uint32_t value;
    bool flag;
  };

  struct UpdateDesc {
    std::vector<CommitmentData> commitments;
  };

  static void CreateRegion(Region& region, uint32_t x, uint32_t y, uint32_t z, uint32_t width,
                           uint32_t height, uint32_t depth, uint32_t value);
  static uint32_t GetRegionElementCount(const Region& region) {
    return region.width * region.height * region.depth;
  }
  static void CreateSparseArrayDesc(Desc& desc, IVisTextureFormat::Type format, const Page& page,
                                    uint32_t value0, uint32_t value1, uint32_t value2, uint32_t value3);
  static void CreateCommitmentData(CommitmentData& data, const Region& region, const void* texels,
                                   uint32_t value, bool flag);
  static void AddCommitmentData(UpdateDesc& update, const CommitmentData& data);
  static void AddCommitmentData(UpdateDesc& update, const Region& region, const void* texels, uint32_t value,
                                bool flag);
};
