#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "System/QORSysTypes.h"
#include "builders/VisStreamlineTubeBuilder.h"

class QOR3DCurvedPipeRep;
class VisRawBuffer;

// Turns a streamline into a tube with a round section and flat caps. A number of segments of 0 is that which
// the user's 3D accuracy asks for.
namespace VisStreamlineHelper {

struct LineStrip {
  std::vector<float> vertices;  // three each
  // So many floats a vertex; 0 for none.
  uint8_t textureDimension = 0;
  std::vector<float> textureCoordinates;
  uint8_t auxTextureDimension = 0;
  std::vector<float> auxTextureCoordinates;
};

// Its points are a ring for each vertex of the line, whose first point is repeated, and two rings for the
// caps.
class QOR_EXPORT Tube {
 public:
  // With empty arrays: such a tube writes into raw buffers, along any path of so many vertices.
  Tube(size_t iNbLineStripVertices, float iRadius, size_t segments = 0);

  // 0, with a report, when the tube was refused.
  size_t GetNumberOfVertices() const;
  size_t GetNumberOfTriangles() const;

  // Position and normal, six floats, for each point, and 32-bit indices unless that buffer is null.
  HRESULT GenerateTriangles(const float* ipLineStripVertexCoord, VisRawBuffer* opTubeVertices,
                            VisRawBuffer* opTubeIndices) const;
  // Gives each point the record of its vertex of the line.
  HRESULT CopyData(const void* ipLineStripData, size_t iBytesToCopy, VisRawBuffer* const& opTubeData) const;

  std::vector<float> vertices, normals;  // three each
  uint8_t textureDimension = 0;
  std::vector<float> textureCoordinates;
  uint8_t auxTextureDimension = 0;
  std::vector<float> auxTextureCoordinates;
  std::vector<uint32_t> indices;  // three a triangle

 private:
  friend QOR_EXPORT std::unique_ptr<Tube> CreateTube(const LineStrip&, float, int);

  static int GetNumberOfSegments(float radius);
  // Null when the tube was refused.
  const VisStreamlineTubeBuilder* GetBuilder() const;
  // False for a path without a direction.
  bool Sweep(const float* path, float* points, uint32_t* triangles) const;

  size_t m_NbLineStripVertices;
  size_t m_NumSegsOnCircle = 0;  // the points of a ring
  float m_Radius;
  std::optional<VisStreamlineTubeBuilder> _builder;
};

// With its arrays filled; null when the line or the radius is refused.
QOR_EXPORT std::unique_ptr<Tube> CreateTube(const LineStrip& iLine, float iRadius, int iNumSegsOnCircle = 0);

// Such a tube as a rep, within the sag near the eye, coarser from afar, and in the end its line: triangles
// that are thinner than a pixel fall apart into dots. The place where its sphere comes nearest to the eye
// decides for all of it: make a long one of several. A sag of 0 is that of the user's 3D accuracy. The caller
// owns it. Without texture coordinates; null when the line, the radius or the sag is refused.
QOR_EXPORT QOR3DCurvedPipeRep* CreatePipe(const LineStrip& line, float radius, float sag);

}  // namespace VisStreamlineHelper
