/*
 * Packs the look of a reference plane into nine bytes and reads it back. Writer and reader share
 * one fixed layout, so a change to either needs the same change in the other, and a new version
 * number to keep older data from being misread.
 */
#include "Engine/QOR3DReferencePlaneProperties.h"

#include <cstdlib>

#include "System/QORMemoryGuard.h"

namespace {
// Version, flags, two colours, opacity.
constexpr uint8_t version = 1;
constexpr unsigned marshalledSize = 9;
}  // namespace

bool QOR3DReferencePlaneRenderingProperties::Marshal(void*& buffer, unsigned& size) const {
  auto* const bytes = static_cast<uint8_t*>(std::malloc(marshalledSize));
  if (!bytes) return QORMemoryGuard::NoMemory(), false;
  bytes[0] = version;
  // One bit per switch, lowest first: a new object, with only label and orientation visible, gives
  // 4 + 8 = 12.
  bytes[1] = static_cast<uint8_t>(m_wireframe | m_forceWireframe << 1 | m_labelVisible << 2 |
                                  m_orientationVisible << 3);
  bytes[2] = m_frontColor.red;
  bytes[3] = m_frontColor.green;
  bytes[4] = m_frontColor.blue;
  bytes[5] = m_backColor.red;
  bytes[6] = m_backColor.green;
  bytes[7] = m_backColor.blue;
  bytes[8] = m_opacity;
  buffer = bytes;
  size = marshalledSize;
  return true;
}

bool QOR3DReferencePlaneRenderingProperties::UnMarshal(const void* buffer, unsigned size) {
  const auto* const bytes = static_cast<const uint8_t*>(buffer);
  // Everything is tested before the first member is written, and the size before the version byte
  // is read.
  if (!bytes || size != marshalledSize || bytes[0] != version) return false;
  m_wireframe = bytes[1] & 1;
  m_forceWireframe = bytes[1] >> 1 & 1;
  m_labelVisible = bytes[1] >> 2 & 1;
  m_orientationVisible = bytes[1] >> 3 & 1;
  m_frontColor = {bytes[2], bytes[3], bytes[4]};
  m_backColor = {bytes[5], bytes[6], bytes[7]};
  m_opacity = bytes[8];
  return true;
}
