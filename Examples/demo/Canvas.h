#pragma once

#include <string>

#include "Math/QORMathPoint.h"

class QOR3DRep;
class QOR3DViewpoint;
class QORSupport;
class QORViewpoint;

// A picture in the making: add viewpoints, and save what they show.
class Canvas {
 public:
  Canvas(int width, int height);
  ~Canvas();
  Canvas(const Canvas&) = delete;
  Canvas& operator=(const Canvas&) = delete;

  // In a rectangle that is counted from the lower left corner. Takes over the reference.
  void Add(QORViewpoint* viewpoint, int x, int y, int width, int height);
  // Null without a graphics driver.
  QORSupport* GetSupport() const { return _support; }
  // Draws a frame and writes a PNG file; false when that fails. A picture that is reduced (by a power of two)
  // has smooth edges.
  bool Save(const std::string& path, int reduction = 1);

 private:
  int _width, _height;
  QORSupport* _support;
};

// A perspective camera that holds z upright. The angle is half of its field of view, in degrees.
QOR3DViewpoint* LookAt(const QORMathPointf& target, const QORMathPointf& eye, float angle, float nearPlane,
                       float farPlane, float focus);

// Looks from above, and a little from the side, at what lies within five units of the origin. Takes over the
// rep.
QOR3DViewpoint* MakeStudio(const char* label, QOR3DRep* rep);
