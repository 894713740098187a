#pragma once

#include <cstdint>

// Up to six clipping planes, as filters hand them to renders and display lists keep them. Kept is the side
// that the normals point to.
struct VisClipPlaneDesc {
  static constexpr int32_t MaxPlanes = 6;
  // Of each plane: it closes the solids that it cuts. A solid is all faces of the type QORTypeVolume that one
  // rep has in one place. Its caps look like most of it; of two that overlap the smaller one shows. Where
  // edges or outlines are shown, and in drawings, all caps have a border.
  static constexpr uint32_t Capped = 1;
  // Of the first flags: the set doesn't cut what an annotation marks as uncut.
  static constexpr uint32_t SparesUncut = 0x40;
  static constexpr uint32_t CutsAllLines = 0x3C;

  int32_t count;
  float points[6][3];
  float normals[6][3];
  // Bits 2 to 5 of the first word: which kinds of lines, by the rules of
  // QORDrawRender::IsClippingAllowed.
  uint32_t flags[6];
  int32_t options[6];  // identifiers given by the caller, 0 for none
  // Numbers given by the culling render, -1 before: nested sets repeat the planes around them.
  int32_t runIds[6];
};
static_assert(sizeof(VisClipPlaneDesc) == 55 * 4);

using VisClipPlaneDescWithID = VisClipPlaneDesc;
