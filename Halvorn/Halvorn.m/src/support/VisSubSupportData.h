#pragma once

#include "System/QORExport.h"

// Where a support lies that renders only a rectangle of a larger picture, and the zoom of the default size.
class QOR_EXPORT VisSubSupportData {
 public:
  VisSubSupportData() = default;
  VisSubSupportData(int width, int height)
      : _width(static_cast<float>(width)), _height(static_cast<float>(height)) {}
  VisSubSupportData(const VisSubSupportData&) = default;
  VisSubSupportData& operator=(const VisSubSupportData&) = default;
  virtual ~VisSubSupportData() = default;

  int IsSubSupport() const { return _isSubSupport; }
  void SetAsSubSupport(int on) { _isSubSupport = on != 0; }

  void GetSubSupportPosition(float& x, float& y) const;
  void GetSubSupportSize(float& width, float& height) const;
  void GetSubSupportPositionAndSize(float& x, float& y, float& width, float& height) const;
  void SetSubSupportPositionAndSize(const float& x, const float& y, const float& width, const float& height);
  void GetZoomForDefaultSize(float& zoom) const { zoom = _zoom; }
  void SetZoomForDefaultSize(const float& zoom) { _zoom = zoom; }

  // A pixel of the whole picture in this rectangle, clamped to it.
  void ConvertGlobalToLocal(int globalX, int globalY, int& localX, int& localY) const;

 private:
  int _isSubSupport = 0;
  float _x = 0;
  float _y = 0;
  float _width = 0;
  float _height = 0;
  float _zoom = 1;
};
