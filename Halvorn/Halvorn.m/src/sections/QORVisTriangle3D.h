#pragma once

#include <array>

#include "System/QORHolder.h"
#include "sections/QORVisPolyhedronVertex.h"

// A triangle of the surface of a full zone, with the walls that it lies on. It holds its vertices.
class QOR_EXPORT QORVisTriangle3D : public QORVisCounted<QORVisTriangle3D> {
 public:
  using Vertex = QORVisPolyhedronVertex;

  QORVisTriangle3D(const Vertex* a, const Vertex* b, const Vertex* c)
      : _vertices{QORHold(a), QORHold(b), QORHold(c)} {}

  // Null outside 0 to 2.
  const Vertex* GetVertex(int index) const {
    return index >= 0 && index < 3 ? _vertices[index].get() : nullptr;
  }
  // By the right-hand rule, and twice its area long.
  QORMathVector ComputeNormal() const {
    const QORMathPoint& origin = _vertices[0]->GetVertex();
    return (_vertices[1]->GetVertex() - origin) ^ (_vertices[2]->GetVertex() - origin);
  }
  double GetArea() const { return ComputeNormal().Norm() / 2; }
  // Points into the zone; of any length.
  void SetFullNormal(const QORMathVector& normal) { _normal = normal; }
  const QORMathVector& GetFullNormal() const { return _normal; }

  const QORVisSectionIds& GetSections() const { return _sections; }
  void SetSections(const QORVisSectionIds& sections) { _sections = sections; }
  HRESULT GetGeomAndSectionNum(QORRawCollint& geoms, QORRawCollint& sections) const {
    return QORVisSplitSectionIds(_sections, geoms, sections);
  }
  HRESULT SetGeomAndSectionNum(const QORRawCollint& geoms, const QORRawCollint& sections) {
    return QORVisJoinSectionIds(geoms, sections, _sections);
  }
  HRESULT SetGeomAndSectionNum(int geom, int section) { return SetSections({{geom, section}}), S_OK; }
  HRESULT SetGeomAndSectionNum(const QORVisTriangle3D* other) {
    return other ? (SetSections(other->_sections), S_OK) : E_FAIL;
  }

 private:
  std::array<QORHolder<const Vertex>, 3> _vertices;
  QORMathVector _normal;
  QORVisSectionIds _sections;
};
