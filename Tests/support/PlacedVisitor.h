#pragma once

#include <vector>

#include "geometry/QOR4x4Matrix.h"
#include "iterators/QORVizIteratorVisitor.h"
#include "iterators/QORVizSceneGraphIterator.h"

// Knows where the node stands that the visit is within.
class PlacedVisitor : public QORVizIteratorVisitor {
 public:
  QORVizIteratorRC VisitSceneGraph(QORVizSceneGraphIterator& node, void*&) override {
    QOR4x4Matrix own;
    node.GetMatrix(own);
    _places.push_back(own * GetPlace());
    return QORVizIteratorContinue;
  }
  void EndVisitSceneGraph(QORVizSceneGraphIterator&, void*) override { _places.pop_back(); }

 protected:
  // In the frame of the root.
  const QOR4x4Matrix& GetPlace() const { return _places.back(); }

 private:
  std::vector<QOR4x4Matrix> _places{1};
};
