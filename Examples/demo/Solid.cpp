/*
 * Builds solids from tessellated faces and their edges, then hands them over as one rep. The
 * adders reduce a profile or an outline to rows of points with normals, and AddGrid turns these
 * into one face, its edges and a growing reach. CreateRep and CreateBody move whatever has
 * gathered into a new rep and clear the lists, so further calls to the adders start on other
 * primitives.
 */
#include "Solid.h"

#include <algorithm>
#include <cmath>

#include "geometry/QOR3DBoundingSphere.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "surfacic/QORSurfacicRep.h"

namespace {

constexpr int Sectors = 48;

// Three floats make a point, which is why the indices in AddGrid are multiples of 3.
void Append(std::vector<float>& to, double x, double y, double z) {
  for (const double value : {x, y, z}) to.push_back(static_cast<float>(value));
}

}  // namespace

// Between two neighbouring rows lies one triangle strip, so four rows give three strips. The strip
// takes the point of the next row first, then the one of this row. This order sets the winding, so
// a caller that swaps its rows turns the face over.
void Solid::AddGrid(const Points& points, const Points& normals, int columns, const std::vector<int>& edges) {
  const int rows = static_cast<int>(points.size()) / (3 * columns);
  std::vector<int> strips, lengths;
  for (int row = 0; row + 1 < rows; ++row) {
    for (int column = 0; column < columns; ++column) {
      // An index is the offset of the x in the float array: with 49 columns, row 1, column 2 has 3
      // * 51 = 153.
      strips.push_back(3 * ((row + 1) * columns + column));
      strips.push_back(3 * (row * columns + column));
    }
    lengths.push_back(2 * columns);
  }
  const int floats = static_cast<int>(points.size());
  QOR3DFaceGP* const face = new QOR3DFaceGP(points.data(), floats, normals.data(), floats, nullptr, 0,
                                            strips.data(), static_cast<int>(lengths.size()), lengths.data(),
                                            nullptr, 0, nullptr, nullptr, 0, QORCopyArrays, nullptr, nullptr);
  _faces.push_back(face);
  for (const int row : edges) {
    std::vector<int> indices;
    for (int column = 0; column < columns; ++column) indices.push_back(3 * (row * columns + column));
    // The edge is given the face and indices into its points, not points of its own, so the face
    // must be made first.
    _edges.push_back(new QOR3DEdgeGP(face, nullptr, indices.data(), columns));
  }
  for (size_t i = 0; i < points.size(); i += 3)
    _reach = std::max(_reach, std::hypot(points[i], points[i + 1], points[i + 2]));
}

void Solid::AddRevolved(const std::vector<Curve>& curves) {
  for (const Curve& curve : curves) {
    Points points, normals;
    const int last = static_cast<int>(curve.size()) - 1;
    for (int i = 0; i <= last; ++i) {
      const Point& from = curve[std::max(i - 1, 0)];
      const Point& to = curve[std::min(i + 1, last)];
      const double length = std::hypot(to.x - from.x, to.y - from.y);
      // The tangent runs from the point before to the point after, cut off at the ends, and the
      // normal is the tangent turned to the right. From (1, 0) to (1, 5) it gives outwards 1 and
      // upwards 0. The length divides, so a curve needs two points, and the neighbours of a point
      // must not coincide.
      const double outwards = (to.y - from.y) / length, upwards = (from.x - to.x) / length;
      // Runs to Sectors inclusive: the last of the 49 points lies on the first and closes the
      // ring.
      for (int j = 0; j <= Sectors; ++j) {
        const double angle = 2 * M_PI * j / Sectors;
        Append(points, curve[i].x * std::cos(angle), curve[i].x * std::sin(angle), curve[i].y);
        Append(normals, outwards * std::cos(angle), outwards * std::sin(angle), upwards);
      }
    }
    std::vector<int> edges;
    // An end on the axis has radius 0, where the ring shrinks to a point and needs no edge.
    for (const int end : {0, last})
      if (curve[end].x > 0) edges.push_back(end);
    AddGrid(points, normals, Sectors + 1, edges);
  }
}

// A flat face for each side.
void Solid::AddWall(const Curve& outline, float z, float height) {
  for (size_t i = 0; i < outline.size(); ++i) {
    const Point& from = outline[i];
    const Point& to = outline[(i + 1) % outline.size()];
    const double length = std::hypot(to.x - from.x, to.y - from.y);
    // Each side has points and normals of its own, so the shading breaks at the corners.
    Points points, normals;
    for (const Point& corner : {from, to})
      for (const float level : {z + height, z}) {
        Append(points, corner.x, corner.y, level);
        Append(normals, (to.y - from.y) / length, (from.x - to.x) / length, 0);
      }
    // Just the upright edge at `from` is drawn; the one at `to` comes with the next side, and the
    // last side ends where the first begins.
    AddGrid(points, normals, 2, {0});
  }
}

void Solid::AddPrism(const Curve& outline, const Curve& hole, float z, float height) {
  for (const float side : {-1.0f, 1.0f}) {
    Points points, normals;
    // Swapping the two rows reverses the winding of the lower cap.
    const bool isLower = side < 0;  // seen from below it turns the other way
    for (const Curve* const curve : {isLower ? &hole : &outline, isLower ? &outline : &hole})
      for (size_t i = 0; i <= outline.size(); ++i) {
        // Without a hole the inner row is the origin repeated, so the cap is a fan, which needs an
        // outline that is seen whole from there.
        const Point at = curve->empty() ? Point{0, 0} : (*curve)[i % outline.size()];
        Append(points, at.x, at.y, isLower ? z : z + height);
        Append(normals, 0, 0, side);
      }
    AddGrid(points, normals, static_cast<int>(outline.size()) + 1,
            hole.empty() ? std::vector{isLower ? 1 : 0} : std::vector{0, 1});
  }
  AddWall(outline, z, height);
  // Backwards, the walls of the hole face into it. An empty hole adds none.
  AddWall(Curve(hole.rbegin(), hole.rend()), z, height);
}

void Solid::AddBox(float width, float depth, float height) {
  const float x = width / 2, y = depth / 2;
  AddPrism({{-x, -y}, {x, -y}, {x, y}, {-x, y}}, {}, -height / 2, height);
}

QOR3DCustomRep* Solid::CreateRep(uint32_t color, QORAttributeType type) {
  constexpr uint32_t Black = 0x000000FF;
  auto faceLook = QORGraphicAttributeSet::FromRGBA(color, type);
  faceLook.SetTransparentMode(faceLook.GetAlpha() != 255);
  auto edgeLook = QORGraphicAttributeSet::FromRGBA(Black, QORTypeEdge);
  edgeLook.SetThickness(1);
  QOR3DCustomRep* const rep = QOR3DCustomRep::CreateRep();
  for (QORGraphicPrimitive* const face : _faces) rep->AddGP(face, faceLook);
  for (QORGraphicPrimitive* const edge : _edges) rep->AddGP(edge, edgeLook);
  // The sphere is about the origin, as _reach is measured from there, wherever the solid lies.
  rep->SetBoundingElement(QOR3DBoundingSphere(QORMathPointf(0, 0, 0), _reach, 0));
  _faces.clear();
  _edges.clear();
  return rep;
}

QORSurfacicRep* Solid::CreateBody(uint32_t color) {
  const auto look = QORGraphicAttributeSet::FromRGBA(color, QORTypeVolume);
  QORSurfacicRep* const body = QORSurfacicRep::CreateRep();
  for (QORGraphicPrimitive* const face : _faces) body->AddGeomFace(face, QORAllocateAttributes(look));
  // The edges go in without a look, and no bounding sphere is set here, so _reach plays no part.
  for (QORGraphicPrimitive* const edge : _edges) body->AddGeomEdge(edge);
  _faces.clear();
  _edges.clear();
  return body;
}
