/*
 * Reads and writes single attributes by identifier and data type. HasType first refuses pairs that
 * don't fit; then a table tells in which of the two packed words the field lies, and Load and
 * Store convert between the caller's type and whole numbers. The colour as a whole takes a way of
 * its own, with four components.
 */
#include "graph/QORGraphicAttributeSet.h"

#include "Engine/VisSGTypes.h"

namespace {

// The low three bits of a type tell the kind of number, the rest the count of components less one:
// 25 is kind 1 with four components.
constexpr unsigned Kind(_VisDataType type) {
  return static_cast<unsigned>(type) % 8;
}

// Where a field lies, from the colour index on in the order of the identifiers.
struct Place {
  // True for the word with the colour, false for the one with all other attributes.
  bool inColor;
  int shift, width;
};
// The entry of 32 bits is the whole colour. Both methods deal with it before they compute a mask,
// as shifting 1u by 32 is undefined.
constexpr Place places[] = {{false, 24, 8}, {true, 24, 8},  {true, 16, 8},  {true, 8, 8},  {true, 0, 8},
                            {true, 0, 32},  {false, 18, 6}, {false, 12, 6}, {false, 0, 1}, {false, 4, 2},
                            {false, 8, 4},  {false, 3, 1},  {false, 7, 1}};

// Colours have no signed bytes, and only they are numbers from 0 to 1 too.
bool HasType(_VisAttributeID id, _VisDataType type) {
  // As unsigned numbers, negative identifiers are out of range too.
  if (static_cast<unsigned>(id) >= std::size(places)) return false;
  const bool isColor = places[id].inColor, isWhole = Kind(type) < 6;
  const unsigned components = static_cast<unsigned>(type) / 8 + 1;
  return components == (id == VisAttributeID_Color ? 4u : 1u) && (isColor || isWhole) &&
         (Kind(type) != 3 || (!isColor && id != VisAttributeID_ColorIndex));
}

void Store(void* data, int index, unsigned kind, unsigned value) {
  switch (kind) {
    case VisDataType_UInt8:
    case VisDataType_Int8:
      static_cast<uint8_t*>(data)[index] = static_cast<uint8_t>(value);
      break;
    case VisDataType_UInt16:
    case VisDataType_Int16:
      static_cast<uint16_t*>(data)[index] = static_cast<uint16_t>(value);
      break;
    case VisDataType_UInt32:
    case VisDataType_Int32:
      static_cast<uint32_t*>(data)[index] = value;
      break;
    case VisDataType_Float:
      static_cast<float*>(data)[index] = static_cast<float>(value) / 255;
      break;
    default:
      static_cast<double*>(data)[index] = static_cast<double>(value) / 255;
  }
}

// A fraction of a colour, cut to a whole number; out of every range when it is none.
unsigned Cut(double value) {
  // 0.5 arrives as 127.5 and gives 127; -0.5 gives 0. NaN fails both comparisons and so ends as
  // ~0u.
  return value > -1 && value < 256 ? static_cast<unsigned>(static_cast<int>(value)) : ~0u;
}

// Negative numbers come out beyond every range.
unsigned Load(const void* data, int index, unsigned kind) {
  switch (kind) {
    case VisDataType_UInt8:
      return static_cast<const uint8_t*>(data)[index];
    case VisDataType_UInt16:
      return static_cast<const uint16_t*>(data)[index];
    case VisDataType_Int8:
      // The sign is extended: -1 becomes 0xFFFFFFFF, which is above 255 and above each mask.
      return static_cast<unsigned>(static_cast<const int8_t*>(data)[index]);
    case VisDataType_Int16:
      return static_cast<unsigned>(static_cast<const int16_t*>(data)[index]);
    case VisDataType_UInt32:
    case VisDataType_Int32:
      return static_cast<const uint32_t*>(data)[index];
    case VisDataType_Float:
      return Cut(static_cast<const float*>(data)[index] * 255);
    default:
      return Cut(static_cast<const double*>(data)[index] * 255);
  }
}

}  // namespace

HRESULT QORGraphicAttributeSet::GetAttribute(_VisAttributeID id, _VisDataType type, void* data) const {
  if (!data || !HasType(id, type)) return E_INVALIDARG;
  if (id == VisAttributeID_Color) {
    // Component 0 is red, from the highest byte, and component 3 is alpha.
    for (int i = 0; i < 4; ++i) Store(data, i, Kind(type), _rgba >> (24 - 8 * i) & 0xFF);
    return S_OK;
  }
  const Place& place = places[id];
  const uint32_t word = place.inColor ? _rgba : _attributes;
  // The default first word 0xFD040400, shifted by 24 and masked with 0xFF, gives colour index 253.
  Store(data, 0, Kind(type), word >> place.shift & ((1u << place.width) - 1));
  return S_OK;
}

HRESULT QORGraphicAttributeSet::SetAttribute(_VisAttributeID id, _VisDataType type, const void* data) {
  if (!data || !HasType(id, type)) return E_INVALIDARG;
  if (id == VisAttributeID_Color) {
    // Collected apart, so that a bad component leaves the former colour whole.
    uint32_t rgba = 0;
    for (int i = 0; i < 4; ++i) {
      const unsigned component = Load(data, i, Kind(type));
      if (component > 255) return E_FAIL;
      rgba = rgba << 8 | component;
    }
    // Unlike SetColorRGBA, this leaves the colour index alone; the new colour stands for the
    // element only where that is RGBAColor.
    _rgba = rgba;
    return S_OK;
  }
  const Place& place = places[id];
  const uint32_t mask = (1u << place.width) - 1, value = Load(data, 0, Kind(type));
  // No default steps in here as in the setters: a field of 6 bits takes 63 and refuses 64.
  if (value > mask) return E_FAIL;
  uint32_t& word = place.inColor ? _rgba : _attributes;
  // Priority 3 clears the bits 0xF00 and sets 0x300; the neighbours keep theirs.
  word = (word & ~(mask << place.shift)) | value << place.shift;
  return S_OK;
}
