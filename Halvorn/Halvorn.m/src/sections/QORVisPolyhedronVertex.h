#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

#include "Math/QORMathPoint.h"
#include "System/QORRawColl.h"
#include "System/QORSysTypes.h"
#include "sections/QORVisCounted.h"

// A wall: the place of a clipping geometry in its list, and one of its sections. The box around everything
// counts as the geometry behind the last one.
struct QORVisSectionId {
  static constexpr int MaxGeom = 0x3FFF, MaxSection = 0xFFFF;

  QORVisSectionId(int geom, int section) : geom(geom & MaxGeom), section(section & MaxSection) {}
  friend auto operator<=>(const QORVisSectionId&, const QORVisSectionId&) = default;

  uint16_t geom, section;
};
using QORVisSectionIds = std::vector<QORVisSectionId>;

// To and from two lists side by side; E_FAIL when their lengths differ.
QOR_EXPORT HRESULT QORVisSplitSectionIds(const QORVisSectionIds& ids, QORRawCollint& geoms,
                                         QORRawCollint& sections);
QOR_EXPORT HRESULT QORVisJoinSectionIds(const QORRawCollint& geoms, const QORRawCollint& sections,
                                        QORVisSectionIds& ids);

// A corner that the cells of a section mesh share. It knows the walls that it lies on.
class QOR_EXPORT QORVisPolyhedronVertex : public QORVisCounted<QORVisPolyhedronVertex> {
 public:
  // Up to this far from a wall's plane a vertex lies on it. Walls are only as flat as that.
  static constexpr double OnPlaneDistance = 1e-6;
  // The same for one that lies on another wall of the geometry: the next wall must not miss the joint where
  // an uneven one ends.
  static constexpr double OnJointDistance = 4 * OnPlaneDistance;

  explicit QORVisPolyhedronVertex(const QORMathPoint& point) : _point(point) {}

  const QORMathPoint& GetVertex() const { return _point; }

  const QORVisSectionIds& GetSections() const { return _sections; }
  int GetGeomAndSectionNumCount() const { return static_cast<int>(_sections.size()); }
  HRESULT GetGeomAndSectionNum(QORRawCollint& geoms, QORRawCollint& sections) const {
    return QORVisSplitSectionIds(_sections, geoms, sections);
  }
  bool IsInsideSection(QORVisSectionId id) const {
    return std::ranges::find(_sections, id) != _sections.end();
  }
  int IsInsideSection(int geom, int section) const { return IsInsideSection({geom, section}); }

  // Both pass over what it has already.
  HRESULT AddGeomAndSectionNum(int geom, int section);
  HRESULT AddGeomAndSectionNum(const QORVisPolyhedronVertex* other);
  HRESULT SetGeomAndSectionNum(int geom, int section);
  HRESULT SetGeomAndSectionNum(const QORRawCollint& geoms, const QORRawCollint& sections) {
    return QORVisJoinSectionIds(geoms, sections, _sections);
  }
  // The walls that both lie on.
  HRESULT SetCommunGeomAndSectionNum(const QORVisPolyhedronVertex* a, const QORVisPolyhedronVertex* b);
  void RemoveSection(QORVisSectionId id) { std::erase(_sections, id); }

 private:
  QORMathPoint _point;
  QORVisSectionIds _sections;
};

// S_OK when both have the same three different vertices, in any order.
QOR_EXPORT HRESULT QORVisCompareTriangleVertices(const QORVisPolyhedronVertex* const a[3],
                                                 const QORVisPolyhedronVertex* const b[3]);
