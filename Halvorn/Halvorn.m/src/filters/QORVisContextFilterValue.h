/*
 * Holds the display settings for one path as a small value that can be copied freely. Each view
 * kind has one bit in _overloaded, telling that it was set, and one in _hidden, telling how.
 * Colour and alpha share one word, red in the highest byte and alpha in the lowest, and the two
 * setters preserve each other's part in either order.
 */
#pragma once

#include <algorithm>
#include <cstdint>

#include "System/QORExport.h"

class QORVisAnnotationValue;

// How the rep at the end of a path of a context filter, and all below it, is shown. At first everything is
// displayed and nothing is overloaded.
class QOR_EXPORT QORVisContextFilterValue {
 public:
  QORVisContextFilterValue() = default;
  // Only the lowest bit of each argument counts: 1 and 3 switch on, 2 does not.
  QORVisContextFilterValue(int invisible, int notPickable, int lowIntensified)
      : _invisible(invisible & 1), _notPickable(notPickable & 1), _lowIntensified(lowIntensified & 1) {}

  void SetInvisible(int invisible) { _invisible = invisible & 1; }
  int IsInvisible() const { return _invisible; }
  int IsNotPickable() const { return _notPickable; }
  int IsLowIntensified() const { return _lowIntensified; }

  // Whether faces, edges, wires, axes and points are displayed.
  void OverloadViewMesh(unsigned on) { Overload(Mesh, on); }
  void OverloadViewEdge(unsigned on) { Overload(Edge, on); }
  void OverloadViewLine(unsigned on) { Overload(Line, on); }
  void OverloadViewAxis(unsigned on) { Overload(Axis, on); }
  void OverloadViewPoint(unsigned on) { Overload(Point, on); }
  int IsViewMeshOverload() const { return (_overloaded & Mesh) != 0; }
  int IsViewEdgeOverload() const { return (_overloaded & Edge) != 0; }
  int IsViewLineOverload() const { return (_overloaded & Line) != 0; }
  int IsViewAxisOverload() const { return (_overloaded & Axis) != 0; }
  int IsViewPointOverload() const { return (_overloaded & Point) != 0; }
  int IsViewModeOverload() const { return _overloaded != 0; }
  unsigned GetViewMesh() const { return !(_hidden & Mesh); }
  unsigned GetViewEdge() const { return !(_hidden & Edge); }
  unsigned GetViewLine() const { return !(_hidden & Line); }
  unsigned GetViewAxis() const { return !(_hidden & Axis); }
  unsigned GetViewPoint() const { return !(_hidden & Point); }

  // From 0 to 255; the transparency is an alpha, 255 for opaque.
  void OverloadColorRGB(unsigned red, unsigned green, unsigned blue) {
    // An alpha set earlier is kept, otherwise the colour becomes opaque. Red 255, green 128, blue
    // 0 give 0xFF8000FF; after OverloadTransparency(64) they give 0xFF800040.
    _hasColor = true;
    _rgba =
        Byte(red) << 24 | Byte(green) << 16 | Byte(blue) << 8 | (_hasTransparency ? GetTransparency() : 255);
  }
  void OverloadTransparency(unsigned alpha) {
    _hasTransparency = true;
    _rgba = (_rgba & ~0xFFu) | Byte(alpha);
  }
  int IsColorOverLoad() const { return _hasColor; }
  int IsTransparencyOverload() const { return _hasTransparency; }
  void GetColorRGB(unsigned& red, unsigned& green, unsigned& blue) const {
    red = _rgba >> 24, green = _rgba >> 16 & 0xFF, blue = _rgba >> 8 & 0xFF;
  }
  unsigned GetColorRGBA() const { return _rgba; }
  unsigned GetTransparency() const { return _rgba & 0xFF; }

  QORVisAnnotationValue CvtToAnnotationValue() const;

 private:
  enum Kind : uint8_t { Mesh = 1, Edge = 2, Line = 4, Axis = 8, Point = 16 };

  // Clamps instead of masking: 300 becomes 255, and can't spill into the neighbouring byte.
  static unsigned Byte(unsigned value) { return std::min(value, 255u); }
  // Switching a kind on still marks it as overloaded, and nothing clears that mark. Line with 0
  // sets 4 in both fields; Line with 1 afterwards clears it in _hidden but leaves _overloaded at
  // 4.
  void Overload(Kind kind, unsigned on) {
    _overloaded |= kind;
    _hidden = on & 1 ? _hidden & ~kind : _hidden | kind;
  }

  uint32_t _rgba = 0;
  uint8_t _overloaded = 0;
  // Stored as hidden rather than shown, so that zero means everything is displayed.
  uint8_t _hidden = 0;
  bool _invisible : 1 = false;
  bool _notPickable : 1 = false;
  bool _lowIntensified : 1 = false;
  bool _hasColor : 1 = false;
  bool _hasTransparency : 1 = false;
};
