#pragma once

#include <mutex>

#include "filters/QORCuts.h"
#include "filters/l_QORVisCuttingFilter.h"
#include "geometry/QOR4x4Matrix.h"
#include "sections/QORVisProfileSectionManager.h"

// The geometries of a QORVisClippingSectionsFilter, and the zones that they leave. Every question first
// brings the zones up to date, also with changes within a geometry; several threads may ask at once. When
// they cannot be computed, requests fail and nothing is cut until the next change.
class QOR_EXPORT l_QORVisClippingSectionsFilter : public l_QORVisCuttingFilter {
 public:
  static l_QORVisClippingSectionsFilter* Create() { return new l_QORVisClippingSectionsFilter; }
  // A copy computes its own zones.
  l_QORVisClippingSectionsFilter(const l_QORVisClippingSectionsFilter& other);
  l_QORVisClippingSectionsFilter& operator=(const l_QORVisClippingSectionsFilter& other);

  HRESULT AddClippingGeom(QORVisClippingGeom* geom);
  HRESULT RemoveClippingGeom(QORVisClippingGeom* geom);
  HRESULT RemoveAllClippingGeom();
  HRESULT GetClippingGeomCount(int& count) const { return count = _geoms.Size(), S_OK; }
  HRESULT GetClippingGeom(int index, QORVisClippingGeom*& geom) const;

  void SetClippingDescFlags(unsigned flags) { _flags = flags; }
  unsigned GetClippingDescFlags() const { return _flags; }
  virtual HRESULT SetUncutting(int uncutting);
  virtual HRESULT GetUncutting(int& uncutting) const;

  // With its zones computed. See there for the three requests.
  const QORVisProfileSectionManager& GetSectionManager() const;
  HRESULT GetTetraedronList(list<QORVisTetrahedron>& tetrahedra);
  HRESULT GetClippingVolumeDomains(float*& vertices, float*& normals, int& floatCount, int*& indices,
                                   int*& zoneTriangleCounts, int& zoneCount);
  HRESULT ComputeScreenBasedPartitioning(QOR3DViewpoint* viewpoint, QOR3DViewport* viewport,
                                         const QOR4x4Matrix& matrix, float width, float height,
                                         float pixelsPerMM, float ratio, float*& positions,
                                         int& triangleCount, int*& planeCounts, int& planeTotal,
                                         int*& attributes, float*& planes);

  enumFilterType getType() override { return VisFilterType_ClippingSections; }
  void Push(QORRepRender& render, QORVisFiltersStack& stack) override;
  void Pop(QORRepRender& render, QORVisFiltersStack& stack) override;
  HRESULT Push(VisSGVisitor& visitor, QORVisFiltersStack& stack) override;
  HRESULT Pop(VisSGVisitor& visitor, QORVisFiltersStack& stack) override;
  using l_QORVisFilter::IsLineFiltered;
  using l_QORVisFilter::IsPointFiltered;
  using l_QORVisFilter::IsPolygonFiltered;
  int IsPointFiltered(const QORMathPointf& point, QORRender& render) override;
  int IsLineFiltered(const QORMathPointf& p1, const QORMathPointf& p2, QORRender& render,
                     QORMathPointf*& cutPoints, int& cutCount) override;
  int IsTriangleFiltered(const QORMathPointf& p1, const QORMathPointf& p2, const QORMathPointf& p3,
                         QORRender& render, QORMathPointf*& cutPoints, int& cutCount) override;
  // More than one polygon may remain: undecided.
  int IsPolygonFiltered(const Vis3DOptimizedPolygon& in, Vis3DOptimizedPolygon& out,
                        QORRender& render) override;
  void Visit(VisSGFilterVisitor& visitor) const override;

 protected:
  bool IsSphereFiltered(const QORMathPoint& center, double radius) const override;
  bool IsElementFiltered(std::span<const QORMathPoint> corners) const override;

 private:
  using Points = std::vector<QORMathPoint>;
  enum State { Failed = -1, InStep = 0, Changed = 1 };

  l_QORVisClippingSectionsFilter() = default;
  ~l_QORVisClippingSectionsFilter() override;

  // Under the lock.
  bool BringUpToDate() const;
  l_QORVisClippingSectionsFilter* Place(const QOR4x4Matrix& matrix, QORVisFiltersStack& stack) const;
  void AddWall(const QORVisTriangle3D& triangle, const QOR4x4Matrix& matrix);
  // In global coordinates.
  VisFilterResult Cut(Points element, Points& kept) const;
  int CutFor(QORRender& render, std::span<const QORMathPointf> element, QORMathPointf*& cutPoints,
             int& cutCount) const;

  QORVisHeldList<QORVisClippingGeom> _geoms;
  // Of the letter that this stands for, in global coordinates.
  struct Wall {
    QORMathPoint corners[3];
    QORMathPoint origin;  // of its plane. Corners are too far away for the normal of a narrow wall.
    QORMathVector normal, inwards[3];  // from its edges
    double GetDistance(const QORMathPoint& point) const;
  };
  QORCuts _placed;
  std::vector<Wall> _walls;
  int _uncutting = 0;
  unsigned _flags = 1;

  mutable std::mutex _mutex;
  mutable QORVisProfileSectionManager _sectionManager;
  mutable State _state = Changed;
  mutable unsigned _revisions = 0;  // the sum of the geometries' when the manager got them
};
