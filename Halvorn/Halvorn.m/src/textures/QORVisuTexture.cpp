/*
 * Keeps the description of a driver texture and its optional pixels in memory consistent with each
 * other. Setters that change size, format or type go through InvalidateTexture, which drops the
 * pixels; CheckDataAllocation later makes fitting ones if they are to be kept in RAM. SetData goes
 * the other way and adopts the description of the pixels it is given.
 */
#include "textures/QORVisuTexture.h"

#include <algorithm>
#include <bit>

constinit int16_t QORVisuTexture::_s_textureClampAbilityFlag = -1;
constinit int16_t QORVisuTexture::_s_depthTextureAbilityFlag = -1;
constinit int16_t QORVisuTexture::_s_shadowAbilityFlag = -1;
constinit int16_t QORVisuTexture::_s_rectangleTextureAbilityFlag = -1;
constinit int16_t QORVisuTexture::_s_rgTextureAbilityFlag = -1;
constinit int16_t QORVisuTexture::_s_floatTextureAbilityFlag = -1;

QORVisuTextureInfo& QORVisuTextureInfo::operator=(const QORVisuTextureInfo& other) {
  type = other.type;
  eyeType = other.eyeType;
  dynamicType = other.dynamicType;
  selector = other.selector;
  id = other.id;
  state = other.state;
  return *this;
}

// State and ratio don't count. The comparison is not symmetric: an id of -1 on the left matches 7
// on the right, but 7 on the left does not match -1.
bool QORVisuTextureInfo::operator==(const QORVisuTextureInfo& other) const {
  const int number = type;
  const bool hasSelector = (number >= 4 && number <= 6) || number == 12;
  return type == other.type && eyeType == other.eyeType && dynamicType == other.dynamicType &&
         (id < 0 || id == other.id) && (!hasSelector || selector == other.selector);
}

QORVisuTexture::QORVisuTexture(int width, int height, QORTextureFormat format, int depth)
    : m_width(width), m_height(height), m_depth(depth), m_format(format) {
  if (format == QORTextureFormatFloat) m_dataType = QORVisuTextureData::Float, m_floatMode = 2;
}

QORVisuTexture::~QORVisuTexture() {
  ReleaseCPUData();
}

void QORVisuTexture::SetDimension(int width, int height) {
  if (width == m_width && height == m_height) return;
  m_width = width, m_height = height;
  InvalidateTexture();
}

void QORVisuTexture::ResizeDimensionToPowerOf2() {
  const auto resize = [](int size) {
    // 300 becomes 512, while 256 stays. The clamp turns zero and negative sizes into 1, and its
    // upper bound of 2^30 keeps the result within an int.
    return static_cast<int>(std::bit_ceil(static_cast<uint32_t>(std::clamp(size, 1, 1 << 30))));
  };
  SetDimension(resize(m_width), resize(m_height));
}

void QORVisuTexture::SetData(QORVisuTextureData* data) {
  // Taken before the old pixels are released: if the same object is set again, it could otherwise
  // be destroyed here.
  if (data) data->AddRef();
  InvalidateTexture();
  ReleaseCPUData();
  m_data = data;
  if (!data) return;
  // Size, format and flag are assigned directly, because the setters would invalidate the texture
  // and release the pixels just stored.
  m_storeInRam = 1;
  m_width = data->GetWidth(), m_height = data->GetHeight();
  m_format = data->GetFormat();
  m_dataType = data->GetType();
}

void QORVisuTexture::ReleaseCPUData() {
  if (m_data) m_data->Release();
  m_data = nullptr;
}

int QORVisuTexture::IsDataSetOnGPU() const {
  // A cube map is complete only with all six faces; a plain texture uses the first flag alone.
  const int count = IsCubeMapMode() ? 6 : 1;
  return std::all_of(m_isFaceUploaded, m_isFaceUploaded + count, [](bool isUploaded) { return isUploaded; });
}

void QORVisuTexture::SetTextureParameters(const QORVisuTextureParameters& parameters) {
  if (m_parameters.IsEqual(parameters)) return;
  m_parameters = parameters;
  // If the texture is not yet on the device, the cleared flag records that the parameters are
  // still to be applied.
  m_areParametersApplied = false;
  if (m_isCreatedOnGPU) ApplyConstructionParametersGPU();
}

void QORVisuTexture::InvalidateTexture() {
  ReleaseCPUData();
  m_areParametersApplied = false;
}

void QORVisuTexture::CheckDataAllocation() {
  if (!m_storeInRam) return;
  // Reduced to 0 or 1, since an override may answer with another nonzero value and the pixels
  // answer from a bool.
  const int isCubeMap = IsCubeMapMode() != 0;
  if (m_data && m_data->GetWidth() == m_width && m_data->GetHeight() == m_height &&
      m_data->GetFormat() == m_format && m_data->GetType() == m_dataType &&
      m_data->IsCubeMapMode() == isCubeMap)
    return;
  ReleaseCPUData();
  // Create's reference passes to m_data, so no AddRef follows.
  m_data = QORVisuTextureData::Create(m_width, m_height, m_format, m_dataType, isCubeMap);
}
