#pragma once

#include <memory>
#include <optional>
#include <unordered_map>

#include "graph/QORGraphicAttributeSet.h"
#include "materials/VisMaterialApplication.h"
#include "primitives/QORGPTypes.h"
#include "strategies/vBodySemantic.h"
#include "strategies/vVertexArrays.h"

class QORGraphicPrimitive;
class QORMaterialApplication;
class QORRep;
class QORSurfacicRep;
class QORVizVertexBufferRep;
class QOR3DTubeRep;

// Markers that name no symbol show this one.
constexpr QORSymbolType vGetShownSymbol(QORSymbolType symbol) {
  return symbol == NOTUSED ? PLUS : symbol;
}

// What strategies read of a surfacic rep, a vertex-buffer rep, a cylinder or a pipe, in one form. It borrows
// all geometry, and so serves one build or one fill.
class QOR_EXPORT vBodyView {
 public:
  enum Class { None, Surfacic, Packed, Tube };
  static constexpr uint32_t NoBuffer = 0xFFFFFFFF;
  static constexpr unsigned MaxLODSlots = 5;

  // Which of TemporaryDrawInfo::assemblyIndices stands for what. Each level of detail has a slot, but for
  // the last slot, which all further levels share.
  struct Slots {
    static constexpr unsigned faces = 0, firstLOD = 1;
    unsigned lodCount, edges, lines, lastLine, points, count;
  };

  // Vertex buffers, one behind the other as they lie in a stream.
  struct VertexTable {
    struct Buffer {
      vVertexArrays vertices;
      uint32_t base;
    };
    std::vector<Buffer> buffers;
    uint32_t vertexCount = 0;
    std::unordered_map<const QORVizVertexBuffer*, uint32_t> numbers;
  };

  struct Face {
    QORViz3DFaceView indices;  // none without vertices
    uint32_t buffer = NoBuffer;
    QORGraphicAttributeSet attributes;
    VisMaterialApplication* material = nullptr;
    std::vector<QORHandler<VisMaterialApplication>> decals;  // the one on top first
    const QOR3DBoundingGP* gp = nullptr;
    float sag = 0;  // of a level of detail
  };

  struct Element {
    enum Kind : uint8_t { Nothing, Edge, Line, Points };

    Kind kind = Nothing;
    bool isStepEdge = false;
    bool hasOwnAttributes = false;
    uint8_t lineKind = QORLineSegments;
    int32_t symbol = 0;
    QORGraphicAttributeSet attributes;
    vVertexColumn points;  // of a line or a marker
    vLineIndices indices;  // of an edge
    uint32_t buffer = NoBuffer;
  };

  // Of class None for any other rep.
  explicit vBodyView(QORRep& rep);

  const VertexTable& GetVertices(bool ofLODs) const {
    return ofLODs && HasLODVertices() ? _lodVertices : _vertices;
  }
  // Otherwise the levels of detail lie in the vertices of the faces.
  bool HasLODVertices() const { return !_lodVertices.buffers.empty(); }
  unsigned GetLODSlot(size_t level) const {
    return Slots::firstLOD + static_cast<unsigned>(std::min<size_t>(level, layout.lodCount - 1));
  }
  VKL::vBoxVolume GetBoxOfFaces() const;

  Class repClass = None;
  Slots layout{};
  std::vector<Face> faces, lods;
  // By semantic, and in the rep's order. The edges of a tube are its end circles, two
  // for each level but the last one.
  std::array<std::vector<Element>, vBodySemantic::eNumSemantic> elements;
  std::optional<QORGraphicAttributeSet> edgeLook;  // of the plain ones, also where there are none
  Element lastLine;                                // what a tube is from afar
  float sag = 0, lastLineSag = 0;
  bool hasMaterials = false;

 private:
  void Read(QORSurfacicRep& rep);
  void Read(QORVizVertexBufferRep& rep);
  void Read(QOR3DTubeRep& rep);
  static uint32_t Enter(VertexTable& table, const QORVizVertexBuffer* buffer);
  static uint32_t Enter(VertexTable& table, const vVertexArrays& vertices);
  static Face ReadFace(VertexTable& table, const QORViz3DFace* face, const QORVizVertexBuffer* buffer);
  static void ReadMaterials(Face& face, const list<QORMaterialApplication>& applications);
  Element ReadEdge(const QORViz3DEdge* edge, const QORVizVertexBuffer* buffer);
  Element ReadElement(const QORGraphicPrimitive* gp);
  Element ReadElement(const QORVizPrimitive* primitive, const QORVizVertexBuffer* buffer);
  void ShareLODVertices(const QORVizVertexBuffer* shared);

  VertexTable _vertices, _lodVertices;
  std::vector<std::unique_ptr<vGPMesh>> _meshes;
  std::vector<std::array<std::vector<float>, 2>> _circles;  // of each level
};
