#pragma once

#include <memory>
#include <vector>

#include "geometry/QOR4x4Matrix.h"
#include "reps/QOR3DRep.h"

class QOR3DCustomRep;
class QORMathTransformation;
class QORSurfacicRep;

// A small mesh, the motif, repeated in the cells of a regular grid. The matrix places the cells, not their
// motifs, which all stand upright. Culling renders may take all of them as one primitive with instances; for
// others there is a plain motif, which is drawn in each cell that can be seen from where the eye is. A pick
// answers the lattice as a whole. Clicks find every cell that shows; who looks for what is near, or selects,
// only those in the four outer layers. The effect that places the instances outweighs materials of the
// lattice.
class QOR_EXPORT QOR3DUniformLatticeRep : public QOR3DRep {
  QORDeclareClass;

  // Three whole coordinates a cell. The transformation may be null. Null for a motif without triangles and
  // for a lattice without cells.
  static QOR3DUniformLatticeRep* CreateRep(QORSurfacicRep* motif, const QORMathTransformation* transformation,
                                           unsigned cellCount, const int* cells, bool instancing);
  static QOR3DUniformLatticeRep* CreateRep(QOR3DCustomRep* motif, const QORMathTransformation* transformation,
                                           unsigned cellCount, const int* cells, bool instancing);
  // An empty one, to be read from a file.
  static QOR3DUniformLatticeRep* CreateRep();

  unsigned GetSizeInBytes(int mode) override;
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;
  void DrawShading(QORRender& render, int inside) override;
  // The motif in each cell, also where others hide it.
  void ListGeometry(QORRepGeometry& geometry) override;

 protected:
  QOR3DUniformLatticeRep();
  ~QOR3DUniformLatticeRep() override;

 private:
  struct LatticeCell {
    float x, y, z;
    int32_t depth;  // steps to a cell on the surface; unknown where no way leads to one

    friend auto operator<=>(const LatticeCell& a, const LatticeCell& b) {
      return a.x != b.x ? a.x <=> b.x : a.y != b.y ? a.y <=> b.y : a.z <=> b.z;
    }
    friend bool operator==(const LatticeCell& a, const LatticeCell& b) { return (a <=> b) == 0; }
  };
  struct Mesh {
    void Add(const float* points, int pointFloats, const float* pointNormals, int normalFloats,
             const int* indices, int triangleCount, const int* strips, int stripCount,
             const int* stripLengths, const int* fans, int fanCount, const int* fanLengths);

    std::vector<float> vertices, normals;
    std::vector<uint32_t> triangles;
  };
  struct Unlinker {
    void operator()(QOR3DRep* rep) const { rep->Destroy(); }
  };
  using Motif = std::unique_ptr<QOR3DRep, Unlinker>;
  static constexpr int32_t UnknownDepth = -1;

  static QOR3DUniformLatticeRep* DoCreateRep(Mesh&& mesh, const QORMathTransformation* transformation,
                                             unsigned cellCount, const int* cells, bool instancing);
  void SetGridData(unsigned count, const int* coordinates);
  void ComputeDepths();
  void CreateMotifs(bool instancing);
  QOR3DRep* CreateMotifRep(bool instanced) const;
  QORMathPoint GetPlace(const LatticeCell& cell) const;
  QOR3DBoundingSphere GetLatticeSphere() const;
  bool IsEyeInside(const QORRender& render) const;
  void DrawCells(QORRender& render, int inside);
  static bool OkToDraw(const LatticeCell& cell, bool eyeInside);
  using QOR3DRep::OkToDraw;
  bool IsSound() const;

  QOR4x4Matrix _matrix;
  std::vector<LatticeCell> _cells;  // sorted
  Mesh _mesh;
  Motif _motif, _instancedMotif;
};
