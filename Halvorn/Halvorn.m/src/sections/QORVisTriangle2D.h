#pragma once

#include <array>

#include "System/QORHolder.h"
#include "sections/QORVisPolyhedronVertex.h"

// A point of the screen, in pixels, that triangles share.
class QORVisTriangle2DVertex : public QORVisCounted<QORVisTriangle2DVertex> {
 public:
  QORVisTriangle2DVertex(double x, double y) : _point(x, y) {}
  explicit QORVisTriangle2DVertex(const QORMathPoint2D& point) : _point(point) {}

  double GetX() const { return _point.x; }
  double GetY() const { return _point.y; }
  const QORMathPoint2D& GetVertex() const { return _point; }

 private:
  QORMathPoint2D _point;
};

// A triangle of the screen with the walls that are seen through it. It holds its vertices.
class QOR_EXPORT QORVisTriangle2D : public QORVisCounted<QORVisTriangle2D> {
 public:
  using Vertex = QORVisTriangle2DVertex;

  struct Cover {
    QORVisSectionId wall;
    int frontClipping;  // 1 when what lies before the wall is cut away

    friend auto operator<=>(const Cover&, const Cover&) = default;
  };
  using Covers = std::vector<Cover>;

  QORVisTriangle2D(const Vertex* a, const Vertex* b, const Vertex* c)
      : _vertices{QORHold(a), QORHold(b), QORHold(c)} {}

  // Null outside 0 to 2.
  const Vertex* GetVertex(int index) const {
    return index >= 0 && index < 3 ? _vertices[index].get() : nullptr;
  }
  const QORMathPoint2D& GetCorner(int index) const { return _vertices[index % 3]->GetVertex(); }
  QORMathPoint2D GetCenter() const;
  double GetArea() const {
    return std::abs((GetCorner(1) - GetCorner(0)) ^ (GetCorner(2) - GetCorner(0))) / 2;
  }
  // Whether it has three vertices and a shape that can be computed with.
  int IsValid() const;
  // Whether a corner is none: an edge is next to nothing, or they are all but parallel.
  static bool IsDegenerateCorner(const QORMathVector2D& a, const QORMathVector2D& b);
  // The border counts.
  HRESULT IsVertexInside(const Vertex* vertex, int& inside) const;

  const Covers& GetSections() const { return _covers; }
  void SetSections(const Covers& covers) { _covers = covers; }
  HRESULT GetGeomAndSectionNumCount(int& count) const {
    return count = static_cast<int>(_covers.size()), S_OK;
  }
  HRESULT GetGeomAndSectionNum(QORRawCollint& geoms, QORRawCollint& sections,
                               QORRawCollint& attributes) const;
  HRESULT SetGeomAndSectionNum(const QORRawCollint& geoms, const QORRawCollint& sections,
                               const QORRawCollint& attributes);
  HRESULT SetGeomAndSectionNum(int geom, int section, int attribute) {
    return SetSections({{{geom, section}, attribute}}), S_OK;
  }
  HRESULT SetGeomAndSectionNum(const QORVisTriangle2D* other) {
    return other ? (SetSections(other->_covers), S_OK) : E_FAIL;
  }
  HRESULT AddGeomAndSectionNum(const QORVisTriangle2D* other) { return AddCovers(other, SIZE_MAX); }
  HRESULT AddFirstGeomAndSectionNum(const QORVisTriangle2D* other) { return AddCovers(other, 1); }
  // Whatever their attributes.
  int IsGeomAndSectionNumIdentical(const QORVisTriangle2D* other) const;

  // For one without walls, which it then is: 1 when all behind it is cut away.
  void SetFrontClippingAtt(int attribute);
  void GetFrontClippingAtt(int& attribute) const { attribute = _frontClipping; }

 private:
  HRESULT AddCovers(const QORVisTriangle2D* other, size_t most);

  std::array<QORHolder<const Vertex>, 3> _vertices;
  Covers _covers;
  int _frontClipping = 0;
};
