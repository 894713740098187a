#pragma once

#include <cfloat>
#include <vector>

#include "geometry/QOR4x4Matrix.h"
#include "iterators/QORVizIteratorVisitor.h"
#include "iterators/QORVizSceneGraphIterator.h"

// Measures the triangles of a scene in the frame of its root; mirrored parts count as the others.
struct SceneMeasurer : QORVizIteratorVisitor {
  explicit SceneMeasurer(QORRep& rep) {
    VisitTriangles(1);
    SetNeededBodySag(FLT_MAX);
    Visit(rep);
  }
  QORVizIteratorRC VisitSceneGraph(QORVizSceneGraphIterator& node, void*&) override {
    QOR4x4Matrix own;
    node.GetMatrix(own);
    matrices.push_back(own * matrices.back());
    return QORVizIteratorContinue;
  }
  void EndVisitSceneGraph(QORVizSceneGraphIterator&, void*) override { matrices.pop_back(); }
  void VisitTriangle(QORVizMeshIterator::QORVizMeshItem& triangle) override {
    QORMathVector corners[3];
    for (int i = 0; i < 3; ++i) {
      corners[i] = QORMathVector(matrices.back() * QORMathPoint(triangle.vertices[i]));
      for (int k = 0; k < 3; ++k) {
        min[k] = std::min(min[k], corners[i][k]);
        max[k] = std::max(max[k], corners[i][k]);
      }
    }
    volume += corners[0] * (corners[1] ^ corners[2]) / (matrices.back().GetDeterminant() < 0 ? -6 : 6);
    area += ((corners[1] - corners[0]) ^ (corners[2] - corners[0])).Norm() / 2;
    ++triangles;
  }

  std::vector<QOR4x4Matrix> matrices{1};
  double volume = 0, area = 0;
  int triangles = 0;
  double min[3] = {DBL_MAX, DBL_MAX, DBL_MAX}, max[3] = {-DBL_MAX, -DBL_MAX, -DBL_MAX};
};
