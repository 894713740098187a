#pragma once

#include "drawinfo/vDrawDesc.h"
#include "drawinfo/vGfxAttrib.h"
#include "exchange/SerializerCtx.h"
#include "geometry/QOR3DBoundingSphere.h"
#include "geometry/QOR4x4Matrix.h"

class QOR3DRep;
class vDrawInformation;
class vIDrawInfoStream;
class vIVertexAssembly;

struct StrovLook : vGfxAttribMat {
  // What it shows below the material of the reps above. Either may be null.
  const VisMaterialApplication* ChooseMaterial(SerializerCtx& context,
                                               const VisMaterialApplication* above) const;

  bool isImposed;     // the colour comes from a rep above the part
  bool isOfAssembly;  // and is that of an assembly
  bool isOfPart;      // the material isn't that of a face alone
};

// A geometry whose buffers are written. Its groups still lack their materials, which depend on the path to
// the rep.
struct StrovGeometry {
  QORStrovGeometryRecord record;
  std::vector<StrovLook> looks;             // one for each drawing group
  std::map<std::vector<int>, int> written;  // the geometries of the document, by their materials
};

// A part of a rep that has a placement of its own.
struct StrovPiece {
  QOR4x4Matrix matrix;
  std::vector<QOR4x4Matrix> instances;  // inside that; none for a piece that stands there once
  QOR3DBoundingSphere sphere;
  std::vector<StrovGeometry> geometries;
};

// Asks the drawable of a rep for its draws, and writes their vertices, indices and primitives into the
// document. All draws become indexed lists of triangles or segments.
class StrovGeometryWriter {
 public:
  explicit StrovGeometryWriter(SerializerCtx& context)
      : _context(context), _document(context.m_StrovTemplate) {}

  // None for a rep that has no geometry of its own. The texture coordinates that the material of a face
  // names, which may be that of the reps above, are its second set, or the first one beside a light map. It
  // isn't whole without primitives that documents don't have.
  std::vector<StrovPiece> Write(QOR3DRep& rep, bool batch, const QORUnicodeString& lightMapSet,
                                const VisMaterialApplication* above, bool& isWhole);

 private:
  struct Job;
  // Faces that lack a set of texture coordinates get a record without it.
  struct Vertices {
    std::map<uint8_t, QORStrovGeometryRecord> records;  // by the flags of the sets that they lack
    std::vector<uint8_t> lacking;                       // these flags; empty where no vertex lacks any
    std::vector<bool> isLost;                           // has no place itself; empty where all have one
  };
  using Draws = std::map<unsigned, std::vector<DrawRecord>>;  // by assembly
  using Streams = std::array<vIDrawInfoStream*, 3>;           // vertices, and two sets of texture coordinates

  void WritePiece(const Job& job, const Draws& draws, StrovPiece& piece);
  // Adds nothing where the draws have no such faces.
  void WriteAssembly(const Job& job, unsigned index, const std::vector<DrawRecord>& draws,
                     const Vertices& vertices, uint8_t lacking, StrovPiece& piece);
  Vertices WriteVertices(const Streams& streams, const QOR3DBoundingSphere& sphere);
  void WriteStream(const Streams& streams, int slot, const QOR3DBoundingSphere& sphere,
                   QORStrovGeometryRecord& geometry, QORStrovVertexLayout& layout);
  void ReadIndices(vIDrawInfoStream* stream, size_t vertexCount);
  int WriteIndices(bool wide);
  int WritePrimitives(std::span<const QORStrovPrimitiveRecord> primitives, int type);
  // Answers where its bytes go.
  char* AddBuffer(strov::BufferKind kind, int format, size_t size, int& index);

  SerializerCtx& _context;
  QORStrovTemplate& _document;
  // Of the stream in hand; they keep their memory from rep to rep.
  std::vector<char> _bytes;
  QORPermanentVector<uint32_t> _indices;
  std::vector<uint32_t> _lists;
  std::vector<uint8_t> _lacking;
  std::vector<bool> _isLost;
  std::map<std::pair<vIDrawInfoStream*, int>, int> _buffers;  // of the piece in hand, by their attribute
};
