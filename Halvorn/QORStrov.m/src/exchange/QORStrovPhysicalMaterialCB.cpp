/*
 * Answers questions about textures by looking up their records in the document and turning its
 * codes into the enums and matrices of KLT. An id is the index of a texture, written as text. Most
 * answers go through Find and have a fallback for an unknown texture: a default sampler, an empty
 * path, no operator or false. Paths need real files, so the bytes of an image are written to a
 * temporary one, and _files remembers it by image.
 */
#include "exchange/QORStrovPhysicalMaterialCB.h"

#include <algorithm>
#include <cstdlib>

#include "exchange/QORStrovTemplate.h"

using namespace strov;

namespace {

// By the codes of the document.
constexpr KLT::Wrapping::Mode wraps[] = {KLT::Wrapping::eRepeat, KLT::Wrapping::eMirror,
                                         KLT::Wrapping::eClampToEdge, KLT::Wrapping::eClampToBorder};
constexpr KLT::Filtering::Type mipFilters[] = {KLT::Filtering::eNone, KLT::Filtering::eNearest,
                                               KLT::Filtering::eLinear};
// The position is the code of the operator, so the order must follow the codes. The last code has
// no counterpart and counts as no operator.
constexpr KLT::MappingOperator::Type operators[] = {KLT::MappingOperator::eNone,
                                                    KLT::MappingOperator::ePlanar,
                                                    KLT::MappingOperator::eCubic,
                                                    KLT::MappingOperator::eFiniteCylindrical,
                                                    KLT::MappingOperator::eInfiniteCylindrical,
                                                    KLT::MappingOperator::eSpherical,
                                                    KLT::MappingOperator::eNone};

KLT::Filtering::Type FilterOf(int code) {
  return code < Linear ? KLT::Filtering::eNearest : KLT::Filtering::eLinear;
}

}  // namespace

// Null if the document has no such texture. Text that doesn't start with a number gives 0, the
// first index.
const QORStrovTextureRecord* QORStrovPhysicalMaterialCB::Find(const std::string& id) const {
  return _document.TextureAt(std::atoi(id.c_str()));
}

QORPixelImage* QORStrovPhysicalMaterialCB::ResolveTextureImage(const std::string& id, bool transparent) {
  return _document.GetTexturePixelImage(std::atoi(id.c_str()), transparent);
}

std::string QORStrovPhysicalMaterialCB::ResolveTexturePath(const std::string& id) {
  const QORStrovTextureRecord* texture = Find(id);
  if (!texture || !_document.ImageAt(texture->m_Image)) return {};
  const int format = _document.ImageAt(texture->m_Image)->m_Format;
  if (format == HDR || format == OtherImage) return {};
  // The place is taken even if no bytes come, so an image is asked for only once. Textures 2 and 5
  // with the same image share one file.
  const auto [place, isNew] = _files.try_emplace(texture->m_Image);
  const QORStrovTemplate::Bytes bytes =
      isNew ? _document.GetBytesToDecode(texture->m_Image) : QORStrovTemplate::Bytes();
  if (!bytes.empty()) place->second = _document.WriteTemporaryFile(bytes, imageFormatWords[format]);
  return place->second;
}

KLT::TextureSampler QORStrovPhysicalMaterialCB::ResolveTextureSampler(const std::string& id) {
  KLT::TextureSampler sampler;
  const QORStrovTextureRecord* texture = Find(id);
  if (!texture) return sampler;
  sampler.magFilter = FilterOf(texture->m_MagFilter);
  sampler.minFilter = FilterOf(texture->m_MinFilter);
  // The remainder picks the mip filter out of the combined code: 4 % 3 is 1, which is eNearest.
  sampler.mipFilter = mipFilters[texture->m_MinFilter % std::size(mipFilters)];
  // The table is indexed without a test, so both codes must be within 0 to 3.
  sampler.texCoordUWrap = wraps[texture->m_WrapS];
  sampler.texCoordVWrap = wraps[texture->m_WrapT];
  const auto& [red, green, blue, alpha] = texture->m_BorderColor;
  if (texture->m_HasBorderColor) sampler.borderColor = {red, green, blue, alpha};
  return sampler;
}

KLT::MappingOperator::Type QORStrovPhysicalMaterialCB::ResolveTextureMappingOperator(const std::string& id) {
  const QORStrovTextureRecord* texture = Find(id);
  return operators[texture && texture->m_Mapping.m_HasOperator ? texture->m_Mapping.m_Operator.m_Type
                                                               : NoOperator];
}

bool QORStrovPhysicalMaterialCB::ResolveTextureUvTransformation(const std::string& id, float numbers[16]) {
  const QORStrovTextureRecord* texture = Find(id);
  if (!texture) return false;
  const Matrix3& uv = texture->m_Mapping.m_UVTransform;
  // Widens 3x3 to 4x4, with the shift moving from 6 and 7 to 12 and 13: {2,0,0, 0,2,0, 0.5,0.25,1}
  // becomes {2,0,0,0, 0,2,0,0, 0,0,1,0, 0.5,0.25,0,1}.
  std::ranges::copy(Matrix4{uv[0], uv[1], 0, 0, uv[3], uv[4], 0, 0, 0, 0, 1, 0, uv[6], uv[7], 0, 1}, numbers);
  return true;
}

bool QORStrovPhysicalMaterialCB::ResolveTextureObjectTransformation(const std::string& id,
                                                                    float numbers[16]) {
  const QORStrovTextureRecord* texture = Find(id);
  if (!texture) return false;
  const QORStrovOperatorRecord& projection = texture->m_Mapping.m_Operator;
  // Without an operator the result is still true but the numbers aren't written, so the caller has
  // to fill them beforehand.
  if (projection.m_Type != NoOperator) std::ranges::copy(projection.m_Transform, numbers);
  return true;
}
