/*
 * Streams a face against a smaller vertex count than the one set in the streamer. Both directions
 * put the face's own count into the streamer, let the base class do the work and then restore the
 * old count.
 */
#include "mesh/QORViz3DLODFace.h"

#include "stream/QORStreamer.h"

QORViz3DLODFace::QORViz3DLODFace(const unsigned* triangles, unsigned triangleCount, const unsigned* strips,
                                 unsigned stripCount, const unsigned* stripLengths, const unsigned* fans,
                                 unsigned fanCount, const unsigned* fanLengths, const float* normal)
    : QORViz3DFace(triangles, triangleCount, strips, stripCount, stripLengths, fans, fanCount, fanLengths,
                   normal, 0, nullptr) {}

QORVizPrimitive* QORViz3DLODFace::Duplicate() {
  return new QORViz3DLODFace(*this);
}

void QORViz3DLODFace::Stream(QORStreamer& streamer, int withId) {
  if (withId) streamer.WriteUChar(StreamTag);
  const int allVertices = streamer.GetNumberOfVertices();
  // Indices start at 0, so a highest index of 99 means 100 vertices.
  const int ownVertices = static_cast<int>(GetMaxIndex()) + 1;
  streamer.packc(ownVertices);
  streamer.SetNumberOfVertices(ownVertices);
  QORViz3DFace::Stream(streamer, 0);
  // Whatever is streamed next relies on the full count again.
  streamer.SetNumberOfVertices(allVertices);
}

void QORViz3DLODFace::UnStream(QORStreamer& streamer) {
  const int allVertices = streamer.GetNumberOfVertices();
  int ownVertices;
  // Must come before the base class reads, as Stream wrote it first.
  streamer.unpackc(ownVertices);
  streamer.SetNumberOfVertices(ownVertices);
  QORViz3DFace::UnStream(streamer);
  streamer.SetNumberOfVertices(allVertices);
}
