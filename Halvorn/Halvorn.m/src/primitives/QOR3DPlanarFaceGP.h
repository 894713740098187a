/*
 * Adds to the general face a rejection by one normal, and a tag in streams. Draw, Visit and Stream
 * replace those of the base, while the geometry stays there, so the constructors only differ in
 * how they supply it.
 */
#pragma once

#include "primitives/QOR3DFaceGP.h"

// A face in one plane: it has one normal, by which a render may reject it whole.
class QOR_EXPORT QOR3DPlanarFaceGP : public QOR3DFaceGP {
  QORDeclareClass;

  QOR3DPlanarFaceGP() = default;
  QOR3DPlanarFaceGP(const QOR3DPlanarFaceGP& source) = default;
  QOR3DPlanarFaceGP(QORVizVertexBuffer* buffer, QORVizPrimitive* face);
  QOR3DPlanarFaceGP(QORVizVertexBuffer* buffer, const float* normal, const int* triangles, int triangleCount,
                    const int* strips, int stripCount, const int* stripLengths, const int* fans, int fanCount,
                    const int* fanLengths);
  // Both arguments go to the general face as they are.
  QOR3DPlanarFaceGP(const QORMathPolyBuffers* buffers, float unused);
  QOR3DPlanarFaceGP(const float* vertices, int vertexFloats, const float* normal, const int* triangles,
                    int triangleCount, const int* strips, int stripCount, const int* stripLengths,
                    const int* fans, int fanCount, const int* fanLengths, const float* textures,
                    int textureDimension, char allocMode, const float* tangents, const float* uv);
  // Same as the constructor before it but for the float ahead of uv, which is ignored.
  QOR3DPlanarFaceGP(const float* vertices, int vertexFloats, const float* normal, const int* triangles,
                    int triangleCount, const int* strips, int stripCount, const int* stripLengths,
                    const int* fans, int fanCount, const int* fanLengths, const float* textures,
                    int textureDimension, char allocMode, const float* tangents, float unused,
                    const float* uv);

  void Draw(QORRender& render) override;
  void Visit(QORIGPVisitor& visitor) const override;
  void Stream(QORStreamer& streamer, int writeTag) override;

 protected:
  // Protected, so outside code can't delete a face or put one on the stack; holders use AddRef and
  // Release.
  ~QOR3DPlanarFaceGP() override;
};
