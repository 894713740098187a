#pragma once

#include <string>
#include <vector>

#include "Math/QORMathPoint.h"
#include "support/QORSupport.h"

// The least graphics driver: it has the first entry of drawing/QORGraphicsDriver.h and a render for it. What
// its supports draw becomes vectors.
class SvgSupport : public QORSupport {
 public:
  // From now on createSupport answers such supports. To be called before anything asks for a driver.
  static void Register();

  explicit SvgSupport(const QORSupport& source) : QORSupport(source) {}
  QORDrawRender* CreateDrawingRender() override;

  // A triangle, or a piece of a line, in pixels from the upper left corner.
  struct Shape {
    float depth;
    std::vector<QORMathPoint2D> corners;
    int red, green, blue;
    float alpha;
    int width;  // of a line; 0 for a triangle
  };
  // Of the last frame, in the order in which it was told.
  const std::vector<Shape>& GetShapes() const { return _shapes; }
  // False when the file can't be written.
  bool Write(const std::string& path) const;

 protected:
  void _PerformDraw(QORViewpoint* viewpoint, short flag, short forceSprites) override;

 private:
  std::vector<Shape> _shapes;
};
