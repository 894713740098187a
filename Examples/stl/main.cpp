// Writes the triangles of a tessellated-geometry file as ASCII STL:   stl gears.qmv gears.stl
#include <cstdio>
#include <memory>
#include <utility>
#include <vector>

#include "format/QORReadWriteQmv.h"
#include "geometry/QOR4x4Matrix.h"
#include "graph/QORRep.h"
#include "iterators/QORVizIteratorVisitor.h"
#include "iterators/QORVizSceneGraphIterator.h"

namespace {

// Sees every triangle of a scene, whichever class of rep holds it.
class StlWriter : public QORVizIteratorVisitor {
 public:
  explicit StlWriter(std::FILE* file) : _file(file) { VisitTriangles(1); }

  QORVizIteratorRC VisitSceneGraph(QORVizSceneGraphIterator& node, void*&) override {
    QOR4x4Matrix own;
    node.GetMatrix(own);  // stays the identity for a node without one
    _placements.push_back(own * _placements.back());
    return QORVizIteratorContinue;
  }
  void EndVisitSceneGraph(QORVizSceneGraphIterator&, void*) override { _placements.pop_back(); }

  void VisitTriangle(QORVizMeshIterator::QORVizMeshItem& triangle) override {
    const QOR4x4Matrix& placement = _placements.back();
    QORMathPoint corners[3];
    for (int i = 0; i < 3; ++i) corners[i] = placement * QORMathPoint(triangle.vertices[i]);
    if (placement.GetDeterminant() < 0) std::swap(corners[1], corners[2]);  // a mirror turns parts inside out
    QORMathVector normal = (corners[1] - corners[0]) ^ (corners[2] - corners[0]);
    const double length = normal.Norm();
    if (!(length > 0)) return;
    normal /= length;
    std::fprintf(_file, "facet normal %.9g %.9g %.9g\nouter loop\n", normal.x, normal.y, normal.z);
    for (const QORMathPoint& corner : corners)
      std::fprintf(_file, "vertex %.9g %.9g %.9g\n", corner.x, corner.y, corner.z);
    std::fputs("endloop\nendfacet\n", _file);
  }

 private:
  std::FILE* const _file;
  std::vector<QOR4x4Matrix> _placements{1};  // of the nodes that the visit is within
};

int Fail(const char* what, const char* path) {
  std::fprintf(stderr, "stl: %s %s\n", what, path);
  return 1;
}

}  // namespace

int main(int argc, char** argv) {
  if (argc != 3) return Fail("usage:", "stl SCENE.qmv TRIANGLES.stl");
  QORRep* const scene = QORReadQmv(argv[1], QORSettingQmv(), QORQMVCompoundStorage);
  if (!scene) return Fail("can't read", argv[1]);
  std::FILE* const file = std::fopen(argv[2], "w");
  if (!file) return Fail("can't write", argv[2]);
  std::fputs("solid scene\n", file);
  StlWriter(file).Visit(*scene);
  std::fputs("endsolid scene\n", file);
  scene->Destroy();
  return std::fclose(file) == 0 ? 0 : Fail("can't write", argv[2]);
}
