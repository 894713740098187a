#pragma once

#include <vector>

#include "reps/QOR3DCustomRep.h"

class QORSurfacicRep;

// A solid in the making: tessellated faces and the edges between them.
//   Solid shaft;
//   shaft.AddRevolved({{{0, 0}, {1, 0}}, {{1, 0}, {1, 5}}, {{1, 5}, {0, 5}}});
//   bag->AddChild(*shaft.CreateRep(0xB0B8C0FF));
class Solid {
 public:
  struct Point {
    float x, y;
  };
  using Curve = std::vector<Point>;

  // Turns curves of (radius, height) about the z axis. Each gives a smooth face with an edge at both ends;
  // outside lies to the right of its direction.
  void AddRevolved(const std::vector<Curve>& curves);
  // Raises an outline, counter-clockwise, from z to a height above. A hole has as many points as the outline,
  // one for each.
  void AddPrism(const Curve& outline, const Curve& hole, float z, float height);
  void AddBox(float width, float depth, float height);

  // With the faces and edges so far, which it takes over. The colour is 0xRRGGBBAA; a transparent one needs
  // an alpha below 255. Only volumes get caps where they are cut.
  QOR3DCustomRep* CreateRep(uint32_t color, QORAttributeType type = QORTypeSkin);
  // The same as one body, which also has outlines.
  QORSurfacicRep* CreateBody(uint32_t color);

 private:
  using Points = std::vector<float>;

  // Rows of points with normals make a face; each row in `edges` is one.
  void AddGrid(const Points& points, const Points& normals, int columns, const std::vector<int>& edges);
  void AddWall(const Curve& outline, float z, float height);

  std::vector<QORGraphicPrimitive*> _faces;
  std::vector<QORGraphicPrimitive*> _edges;
  float _reach = 0;  // radius of the sphere about the origin that holds all
};
