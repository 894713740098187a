/*
 * Translates between a full description of a vertex layout and two 16-bit words, one with a bit
 * for each role and one with the forms of those roles. The constructor reads a description into
 * the words, and GetVBDesc builds a description from them. Both take the 2D bit of a role from the
 * same helper, so they agree on it. Offsets and strides are not kept in the words but computed
 * anew.
 */
#include "strategies/AttributesInfo.h"

using Stream = vIDrawInfoStream;
using enum Stream::AttributeRole;

namespace {

// The bit that says that a vector has two components; 0 for other roles.
AttributesInfo::Format Get2DBit(Stream::AttributeRole role) {
  return role == ePosition   ? AttributesInfo::Positions2D
         : role == eNormal   ? AttributesInfo::Normals2D
         : role == eTangent  ? AttributesInfo::Tangents2D
         : role == eBiNormal ? AttributesInfo::BiNormals2D
                             : AttributesInfo::Format{};
}

}  // namespace

// Clears the position bit that roles has by default, while format keeps its defaults: a layout
// without texture coordinates still answers dimension 3.
AttributesInfo::AttributesInfo(const Stream::VBDesc& layout) : roles(0) {
  for (const Stream::AttributeDesc& attribute : layout.attributes) {
    if (attribute.role > eCurveParameter) continue;
    Add(attribute.role);
    Set(Get2DBit(attribute.role), attribute.count == 2);
    if (attribute.role == eUV) SetTextureDimension(attribute.count);
    if (attribute.role != eColor) continue;
    Set(ColorsAsFloats, attribute.type == Stream::eFloat);
    Set(ColorsWithAlpha, attribute.count == 4);
  }
}

Stream::VBDesc AttributesInfo::GetVBDesc(bool positionsApart) const {
  Stream::VBDesc layout;
  for (const Role role :
       {ePosition, eColor, eNormal, eUV, eTangent, eBiNormal, eFixedSizeOriginAndLengthInMM,
        eArrowXAxisAndXValue, eArrowOriginAndYValue, eArrowTextScreenAndTextureCoord, eCurveParameter}) {
    if (!Has(role)) continue;
    // Four floats are the starting point, and roles not adjusted below keep them. Without
    // positions nothing goes to the second buffer, even with positionsApart.
    Stream::AttributeDesc attribute(role, Stream::eFloat, 4,
                                    positionsApart && Has(ePosition) && role != ePosition);
    if (Get2DBit(role)) attribute.count = format & Get2DBit(role) ? 2 : 3;
    if (role == eUV) attribute.count = GetTextureDimension();
    if (role == eCurveParameter) attribute.count = 1;
    if (role == eColor && !(format & ColorsAsFloats)) attribute.type = Stream::eUChar;
    if (role == eColor && format & ColorsAsFloats && !(format & ColorsWithAlpha)) attribute.count = 3;
    layout.AddAttrib(attribute);
  }
  layout.ComputeOffsetsAndStrides();
  return layout;
}
