/*
 * Tests the shape of a screen triangle and keeps its list of covers. IsValid rejects triangles
 * with a degenerate corner, but IsVertexInside doesn't ask it and so deals with flat ones itself.
 * Covers keep the order in which they were added, and comparing two triangles depends on that
 * order.
 */
#include "sections/QORVisTriangle2D.h"

#include "Math/QORTolerance.h"

QORMathPoint2D QORVisTriangle2D::GetCenter() const {
  return GetCorner(0) + ((GetCorner(1) - GetCorner(0)) + (GetCorner(2) - GetCorner(0))) / 3;
}

bool QORVisTriangle2D::IsDegenerateCorner(const QORMathVector2D& a, const QORMathVector2D& b) {
  const QORTolerance& tolerance = QORGetDefaultTolerance();
  const auto [shorter, longer] = std::minmax({a.SquareNorm(), b.SquareNorm()});
  // Put as a negation so that a corner with a NaN counts as degenerate. The square of a ^ b is
  // shorter * longer * sin², so the second test limits the angle whatever the lengths.
  return !(shorter > tolerance.GetSquareEpsilon() * std::max(longer, 1.0) &&
           (a ^ b) * (a ^ b) > 2 * tolerance.GetAlignment() * shorter * longer);
}

int QORVisTriangle2D::IsValid() const {
  if (!_vertices[0] || !_vertices[1] || !_vertices[2]) return 0;
  for (int i = 0; i < 3; ++i)
    if (IsDegenerateCorner(GetCorner(i + 1) - GetCorner(i), GetCorner(i + 2) - GetCorner(i))) return 0;
  return 1;
}

HRESULT QORVisTriangle2D::IsVertexInside(const Vertex* vertex, int& inside) const {
  inside = 0;
  if (!vertex || !_vertices[0] || !_vertices[1] || !_vertices[2]) return E_FAIL;
  const QORMathPoint2D& point = vertex->GetVertex();
  // In a flat triangle the products further down are zero wherever the point lies, so this box
  // alone decides.
  for (int axis = 0; axis < 2; ++axis) {
    const auto [low, high] = std::minmax({GetCorner(0)[axis], GetCorner(1)[axis], GetCorner(2)[axis]});
    if (point[axis] < low || point[axis] > high) return S_OK;
  }
  for (int i = 0; i < 3; ++i) {
    const QORMathVector2D edge = GetCorner(i + 1) - GetCorner(i);
    // Negative when the point and the opposite corner lie on different sides of the edge, so
    // either winding will do; zero is the border.
    if ((edge ^ (point - GetCorner(i))) * (edge ^ (GetCorner(i + 2) - GetCorner(i))) < 0) return S_OK;
  }
  inside = 1;
  return S_OK;
}

HRESULT QORVisTriangle2D::GetGeomAndSectionNum(QORRawCollint& geoms, QORRawCollint& sections,
                                               QORRawCollint& attributes) const {
  QORVisSectionIds walls;
  attributes.RemoveAll();
  for (const Cover& cover : _covers) {
    walls.push_back(cover.wall);
    attributes.Append(cover.frontClipping);
  }
  return QORVisSplitSectionIds(walls, geoms, sections);
}

HRESULT QORVisTriangle2D::SetGeomAndSectionNum(const QORRawCollint& geoms, const QORRawCollint& sections,
                                               const QORRawCollint& attributes) {
  // Tested before clearing, so that the old covers survive a failure.
  if (geoms.Size() != sections.Size() || geoms.Size() != attributes.Size()) return E_FAIL;
  _covers.clear();
  for (int i = 1; i <= geoms.Size(); ++i) _covers.push_back({{geoms[i], sections[i]}, attributes[i]});
  return S_OK;
}

HRESULT QORVisTriangle2D::AddCovers(const QORVisTriangle2D* other, size_t most) {
  if (!other) return E_FAIL;
  // The count is fixed beforehand, so a triangle added to itself doubles its covers and the loop
  // still ends.
  for (size_t i = 0, count = std::min(most, other->_covers.size()); i < count; ++i)
    _covers.push_back(other->_covers[i]);
  return S_OK;
}

int QORVisTriangle2D::IsGeomAndSectionNumIdentical(const QORVisTriangle2D* other) const {
  return other && std::ranges::equal(_covers, other->_covers, {}, &Cover::wall, &Cover::wall);
}

void QORVisTriangle2D::SetFrontClippingAtt(int attribute) {
  _frontClipping = attribute;
  _covers.clear();
}
