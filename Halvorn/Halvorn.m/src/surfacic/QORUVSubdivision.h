#pragma once

#include <cstdint>
#include <vector>

#include "Math/QORMathPoint.h"

class QORViz3DFace;
class QORVizUV3DEdge;
class QORVizUV3DLine;
class QORVizVertexBuffer;

// Cuts each segment of UV primitives into as many steps, and moves the new points onto the exact shape. Those
// on the border of a face follow the curve of its edge, bit for bit, so that neighbours stay joined. The
// results replace what the outputs held; indices outside the buffer give none.
namespace QORUVSubdivision {

// Each coarse triangle has vertices of its own.
struct Mesh {
  std::vector<QORMathPointf> points;
  std::vector<QORMathVectorf> normals;
  std::vector<QORMathVectorf> textures;  // if there are any
  std::vector<uint32_t> triangles;
};

// Whether anything would move: its surface or a border is round.
bool IsRound(QORViz3DFace& face);
// Flat faces are refined too, as their neighbours may be round.
bool CanRefine(QORViz3DFace& face);
// The textures are 3 floats for each vertex of the buffer; null for none.
void RefineFace(QORViz3DFace& face, const QORVizVertexBuffer& buffer, const float* textures, int steps,
                Mesh& mesh);
// They answer false, with the coarse points, for a primitive that is straight or knows nothing of its curve.
bool RefineEdge(QORVizUV3DEdge& edge, const QORVizVertexBuffer& buffer, int steps,
                std::vector<QORMathPointf>& points);
bool RefineLine(QORVizUV3DLine& line, int steps, std::vector<QORMathPointf>& points);

}  // namespace QORUVSubdivision
