/*
 * Fills the descriptions from single values and gathers the parts of an update in the order they
 * are added. Texels are kept as a bare pointer, so their memory must last until the description
 * has been used.
 */
#include "textures/VisSparseTexture.h"

void VisSparseTexture::CreateRegion(Region& region, uint32_t x, uint32_t y, uint32_t z, uint32_t width,
                                    uint32_t height, uint32_t depth, uint32_t value) {
  region = {{x, y, z}, width, height, depth, value};
}

void VisSparseTexture::CreateSparseArrayDesc(Desc& desc, IVisTextureFormat::Type format, const Page& page,
                                             uint32_t value0, uint32_t value1, uint32_t value2,
                                             uint32_t value3) {
  desc = {format, page, {value0, value1, value2, value3}};
}

void VisSparseTexture::CreateCommitmentData(CommitmentData& data, const Region& region, const void* texels,
                                            uint32_t value, bool flag) {
  // The braces follow the struct's members, where texels come before the region, unlike in the
  // parameters.
  data = {texels, region, value, flag};
}

void VisSparseTexture::AddCommitmentData(UpdateDesc& update, const CommitmentData& data) {
  update.commitments.push_back(data);
}

void VisSparseTexture::AddCommitmentData(UpdateDesc& update, const Region& region, const void* texels,
                                         uint32_t value, bool flag) {
  update.commitments.push_back({texels, region, value, flag});
}
