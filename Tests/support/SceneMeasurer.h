/*
 * Sums up volume, area, number and bounds of a scene's triangles. The constructor does the whole
 * visit, so the results are there once the object exists; without triangles min and max stay
 * inside out.
 */
#pragma once

#include <algorithm>
#include <cfloat>

#include "PlacedVisitor.h"

// Measures the triangles of a scene in the frame of its root; mirrored parts count as the others.
struct SceneMeasurer : PlacedVisitor {
  explicit SceneMeasurer(QORRep& rep) {
    VisitTriangles(1);
    SetNeededBodySag(FLT_MAX);
    Visit(rep);
  }
  void VisitTriangle(QORVizMeshIterator::QORVizMeshItem& triangle) override {
    QORMathVector corners[3];
    for (int i = 0; i < 3; ++i) {
      corners[i] = QORMathVector(GetPlace() * QORMathPoint(triangle.vertices[i]));
      for (int k = 0; k < 3; ++k) {
        min[k] = std::min(min[k], corners[i][k]);
        max[k] = std::max(max[k], corners[i][k]);
      }
    }
    // Adds the signed volume of the tetrahedron between the triangle and the root's origin, which
    // gives the volume of closed bodies wherever they stand. A mirroring place has a negative
    // determinant and turns the winding round, so the sign is turned back.
    volume += corners[0] * (corners[1] ^ corners[2]) / (GetPlace().GetDeterminant() < 0 ? -6 : 6);
    area += ((corners[1] - corners[0]) ^ (corners[2] - corners[0])).Norm() / 2;
    ++triangles;
  }

  double volume = 0, area = 0;
  int triangles = 0;
  double min[3] = {DBL_MAX, DBL_MAX, DBL_MAX}, max[3] = {-DBL_MAX, -DBL_MAX, -DBL_MAX};
};
