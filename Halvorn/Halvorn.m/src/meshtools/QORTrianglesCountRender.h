#pragma once

#include <unordered_set>
#include <vector>

#include "meshtools/QORCountingRender.h"

class QOR3DGeomRep;
class QORSurfacicRep;
struct QORMeshSize;

// How many strips or fans have so many triangles.
struct TrianglesInformations {
  int32_t triangles;
  int32_t count;
};

// One level of detail of the surfacic reps that have it.
struct LODsInformations {
  uint32_t level;
  uint32_t reps;
  uint32_t triangles;  // single ones
  uint32_t stripLengthCount, fanLengthCount;
  TrianglesInformations *stripLengths, *fanLengths;
};

// Counts what would be drawn of a scene, as often as it would be drawn:
//   QORTrianglesCountRender count(support);
//   root->Draw(count, 0);
//   count.GetSceneSizeData(numbers, averages);
class QOR_EXPORT QORTrianglesCountRender : public QORCountingRender {
 public:
  static constexpr int NumberCount = 38, ExtendedNumberCount = 45, AverageCount = 10;
  // The places of the numbers. Minima are 999999 until something was seen.
  enum Number : int {
    AllTriangles,
    SingleTriangles,
    Strips,
    MaxPerStrip,
    Fans,
    MaxPerFan,
    Bags,
    BagsWithMatrix,
    MinFaces,
    MaxFaces,
    MinPlainEdges,
    MaxPlainEdges,
    VertexBytes,
    NormalBytes,
    IndexBytes,
    MinLevels,
    MaxLevels,
    MonoWiresAndSurfacicReps,
    BagsWithoutMatrix,
    BagsWithIdentity,
    MovedBags,
    EmptyBodies,
    FilledBodies,
    MinEdges,
    MaxEdges,
    Edges,
    MinWires,
    MaxWires,
    MinMonoWireWires,
    MaxMonoWireWires,
    Wires,
    MinPoints,
    MaxPoints,
    MinMonoWirePoints,
    MaxMonoWirePoints,
    Points,
    MonoWires,
    SurfacicReps,
    BufferedFaces,
    BodiesWithFaces,
    BufferedTriangles,
    UnbufferedTriangles,
    MaxBufferedTriangles,
    TrianglesWithoutStorage,
    StoredFaces
  };
  enum Average : int {
    TrianglesPerStrip,
    TrianglesPerFan,
    FacesPerSurfacicRep,
    EdgesPerSurfacicRepWithEdges,
    LevelsPerSurfacicRep,
    EdgesPerSurfacicRep,
    WiresPerBody,
    WiresPerMonoWire,
    PointsPerBody,
    PointsPerMonoWire
  };

  using QORCountingRender::QORCountingRender;

  // An estimate of the scene's memory in bytes.
  int GetSceneSize() const;
  // The number of indices of all edges.
  unsigned GetSceneSizeVertices() const { return _counts.edgeIndices; }
  void GetSceneSizeData(int* numbers, float* averages) const;
  // The array comes from malloc, in place of the one that the caller had.
  void GetSceneSizeDataExtended(int*& numbers, float* averages) const;
  // These stay the render's.
  void GetStripTrianglesInformations(TrianglesInformations** lengths, int* count);
  void GetFanTrianglesInformations(TrianglesInformations** lengths, int* count);
  void GetLODsInformations(LODsInformations** levels, int* count);
  // Buffers and bytes on the device, in its two memory spaces; 0 without a storage manager.
  void GetVBOInformations(unsigned* buffers1, unsigned* buffers0, unsigned* bytes1, unsigned* bytes0) const;
  void DestroyAllVBO();

  using QORCountingRender::DrawRepresentation;
  int DrawRepresentation(QORRep& rep, int mode, void*& data) override;
  void Draw3DEdge(QOR3DEdgeGP& gp) override;
  void Draw3DFace(QOR3DFaceGP& gp) override;
  void Draw3DBufferedFace(QOR3DFaceGP& gp, int index) override;
  void Draw3DPlanarFace(QOR3DPlanarFaceGP& gp) override;
  void Draw3DCylinder(QOR3DCylinderGP& gp, int facing) override;
  void Draw3DCurvedPipe(QOR3DCurvedPipeGP& gp) override;
  void DrawDynamicGP(QORDynamicGP&) override {}
  void DrawQORViz3DFace(QORViz3DFace* face) override;
  void DrawVisPrimitive(VisPrimitive& primitive) override;

  // For renders that derive from this one.
  virtual void BeginDrawLeft() {}
  virtual void BeginDrawRight() {}
  virtual void SaveBackBuffer() {}
  virtual void RestoreBackBuffer() {}

 private:
  using Lengths = std::vector<TrianglesInformations>;
  // Of the values that reps have, where they have any.
  struct Range {
    void Add(unsigned value);
    unsigned min = 999999, max = 0, reps = 0;
    unsigned sum = 0;
  };
  struct Level {
    uint32_t reps = 0, triangles = 0;
    Lengths strips, fans;
  };
  struct Counts {
    unsigned singleTriangles = 0, strips = 0, stripTriangles = 0, maxPerStrip = 0, fans = 0, fanTriangles = 0,
             maxPerFan = 0;
    unsigned bufferedTriangles = 0, maxBufferedTriangles = 0, trianglesWithoutStorage = 0,
             unbufferedTriangles = 0, bufferedSingleTriangles = 0, bufferedStripTriangles = 0,
             bufferedFaces = 0, storedFaces = 0;
    unsigned edgeIndices = 0;
    unsigned bags = 0, bagsWithoutMatrix = 0, bagsWithIdentity = 0, movedBags = 0;
    unsigned monoWires = 0, surfacicReps = 0, surfacicRepsWithEdges = 0, emptyBodies = 0, filledBodies = 0,
             bodiesWithFaces = 0, facesOfSurfacic = 0;
    Range faces, plainEdges, edges, wires[2], points[2], levels;  // [1]: of mono-wire reps
    unsigned vertexBytes = 0, normalBytes = 0, indexBytes = 0;
    unsigned pipes = 0, cylinders = 0;
  };

  static void AddInformations(Lengths& lengths, uint32_t triangles);
  // The vertices of a buffer count once, and not with faces that lie in the buffer of their body.
  void Add(const QORMeshSize& size, const QORVizVertexBuffer* buffer);
  void AddBody(const QOR3DGeomRep& body);
  void AddLevels(const QORSurfacicRep& body);
  unsigned GetFaceTriangles() const {
    return _counts.singleTriangles + _counts.stripTriangles + _counts.fanTriangles;
  }
  void FillNumbers(int* numbers, int count) const;
  void FillAverages(float* averages) const;

  Counts _counts;
  Lengths _strips, _fans;
  std::vector<Level> _levels;
  std::unordered_set<const QORVizVertexBuffer*> _buffers;
  std::vector<LODsInformations> _levelRecords;  // what was handed out of them
};
