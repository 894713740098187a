/*
 * Builds, draws and streams a face that lies in one plane. The constructors pass their arrays on
 * to the general face, which keeps the geometry. Draw gets it back as a view, tests a single
 * vertex and the common normal against the render, and either drops the whole face or hands it
 * over. Streaming puts a tag of its own before the body that StreamBody writes.
 */
#include "primitives/QOR3DPlanarFaceGP.h"

#include "mesh/QORVizVertexBuffer.h"
#include "primitives/QORIGPVisitor.h"
#include "render/QORRender.h"
#include "stream/QORStreamer.h"

QORImplementClass(QOR3DPlanarFaceGP, QOR3DFaceGP);

static constexpr unsigned char PlanarFaceTag = 81;

QOR3DPlanarFaceGP::QOR3DPlanarFaceGP(QORVizVertexBuffer* buffer, QORVizPrimitive* face)
    : QOR3DFaceGP(buffer, face) {}

QOR3DPlanarFaceGP::QOR3DPlanarFaceGP(QORVizVertexBuffer* buffer, const float* normal, const int* triangles,
                                     int triangleCount, const int* strips, int stripCount,
                                     const int* stripLengths, const int* fans, int fanCount,
                                     const int* fanLengths)
    : QOR3DFaceGP(buffer, triangles, triangleCount, strips, stripCount, stripLengths, fans, fanCount,
                  fanLengths, normal) {}

QOR3DPlanarFaceGP::QOR3DPlanarFaceGP(const QORMathPolyBuffers* buffers, float unused)
    : QOR3DFaceGP(buffers, unused) {}

// The 3 is fixed here, in the place where the general face takes a value after the normal, so
// callers can't choose it.
QOR3DPlanarFaceGP::QOR3DPlanarFaceGP(const float* vertices, int vertexFloats, const float* normal,
                                     const int* triangles, int triangleCount, const int* strips,
                                     int stripCount, const int* stripLengths, const int* fans, int fanCount,
                                     const int* fanLengths, const float* textures, int textureDimension,
                                     char allocMode, const float* tangents, const float* uv)
    : QOR3DFaceGP(vertices, vertexFloats, normal, 3, triangles, triangleCount, strips, stripCount,
                  stripLengths, fans, fanCount, fanLengths, textures, textureDimension, allocMode, tangents,
                  uv) {}

// The unnamed float is dropped. It only tells this overload from the one above, to which all other
// arguments go unchanged.
QOR3DPlanarFaceGP::QOR3DPlanarFaceGP(const float* vertices, int vertexFloats, const float* normal,
                                     const int* triangles, int triangleCount, const int* strips,
                                     int stripCount, const int* stripLengths, const int* fans, int fanCount,
                                     const int* fanLengths, const float* textures, int textureDimension,
                                     char allocMode, const float* tangents, float, const float* uv)
    : QOR3DPlanarFaceGP(vertices, vertexFloats, normal, triangles, triangleCount, strips, stripCount,
                        stripLengths, fans, fanCount, fanLengths, textures, textureDimension, allocMode,
                        tangents, uv) {}

QOR3DPlanarFaceGP::~QOR3DPlanarFaceGP() = default;

void QOR3DPlanarFaceGP::Draw(QORRender& render) {
  int owned;
  const QORViz3DFace* const face = GetVizPrimitive(owned);
  const QORVizVertexBuffer* const buffer = GetVertexBuffer();
  QORViz3DFaceView view;
  if (!face || !buffer || !face->GetView(view)) return;
  // Looks for the first section that has indices, and both ways out of the body below return, so a
  // face of triangles and strips is still drawn once. If all three are empty, nothing is drawn.
  for (const auto section : {QORViz3DFaceView::Triangles, QORViz3DFaceView::Strips, QORViz3DFaceView::Fans}) {
    if (view.GetIndexCount(section) == 0) continue;
    const float* const vertices = buffer->GetVerticesReadOnly();
    // One vertex is enough for the test, as all others lie in the same plane. Index 4, for
    // example, has its coordinates at floats 12 to 14. Without vertices, or with an index beyond
    // the buffer, the test is left out and the face is drawn.
    const size_t first = view.At(section, 0);
    if (vertices && first < buffer->GetNumberOfVertices() &&
        !render.IsSeen(vertices + 3 * first, view.normal))
      return;
    // Comes after the test, so a rejected face leaves the counter of its storage alone.
    if (StorageIDisValid()) render.UpdateFrameCounterOnGPUStorage(GetStorageID(), 0);
    render.Draw3DPlanarFace(*this);
    return;
  }
}

void QOR3DPlanarFaceGP::Visit(QORIGPVisitor& visitor) const {
  visitor.Visit3DPlanarFaceGP(*this);
}

void QOR3DPlanarFaceGP::Stream(QORStreamer& streamer, int writeTag) {
  int owned;
  // Without a primitive the general face takes over, writeTag included, and the tag of this class
  // isn't written.
  if (!GetVizPrimitive(owned)) return QOR3DFaceGP::Stream(streamer, writeTag);
  if (writeTag) streamer.WriteUChar(PlanarFaceTag);
  StreamBody(streamer);
}
