#pragma once

#include <span>

#include "System/QORHolder.h"

struct QORGPSlot;
class QORGPSlots;
class QORGraphicPrimitive;
class QORMetaClass;
class QORStreamer;
class QORViz3DEdge;
class QORViz3DFace;
class QORVizVertexBuffer;

// The primitives of reps in streams, with what they share: a primitive in several places, the vertices of
// several faces, and the faces that an edge bounds.
class QORPrimitiveStream {
 public:
  // All primitives of a rep, each with its attributes.
  static void Write(QORStreamer& streamer, std::span<const QORGPSlot>);
  // Adds them to the slots.
  static void Read(QORStreamer& streamer, QORGPSlots);

  // One primitive by itself. One that holds nothing, or is of an unknown class, comes back as an empty face;
  // the writer reports the latter.
  static void Write(QORStreamer& streamer, QORGraphicPrimitive& gp);
  static QORGraphicPrimitive* Read(QORStreamer& streamer);
  // The same for a rep that holds one of a certain class, or null. One of another class is damage; one that
  // the version couldn't hold comes back as null.
  static void WriteOptional(QORStreamer& streamer, QORGraphicPrimitive* gp);
  static QORGraphicPrimitive* ReadOptional(QORStreamer& streamer, const QORMetaClass* meta);
  template <class GP>
  static GP* ReadOptional(QORStreamer& streamer) {
    return static_cast<GP*>(ReadOptional(streamer, GP::MetaObject()));
  }

  // A buffer, or null. Only the first of those that share it brings its vertices, whole or as the header of
  // parts; the answer is whether this one does. The buffer that is read has a reference for the caller.
  enum Vertices { Whole, Header };
  static bool Write(QORStreamer& streamer, QORVizVertexBuffer* buffer, Vertices vertices);
  static bool Read(QORStreamer& streamer, QORVizVertexBuffer*& buffer, Vertices vertices);

  // Whether the indices of a face or an edge name only what the buffer has: renders don't ask. Readers refuse
  // what doesn't fit.
  static bool Fits(const QORViz3DFace& face, const QORVizVertexBuffer* buffer);
  static bool Fits(const QORViz3DEdge& edge, const QORVizVertexBuffer* buffer);
  // The same without the normals.
  static bool LiesIn(const QORViz3DFace& face, const QORVizVertexBuffer* buffer);

  // So writers ask first. Where vertices are missing, an empty primitive takes the place...
  static void ReportMissingVertices(QORStreamer& streamer, const char* className);
  template <class Indices>
  static void WriteIndices(QORStreamer& streamer, Indices& indices, bool areThere, const char* className) {
    if (areThere) return indices.Stream(streamer, 0);
    ReportMissingVertices(streamer, className);
    QORHolder<Indices>(new Indices)->Stream(streamer, 0);
  }
  // ...and where normals are missing, a buffer that shows the face as it is drawn. Null where they aren't.
  static QORHolder<QORVizVertexBuffer> ReplaceNormals(QORStreamer& streamer, const QORViz3DFace& face,
                                                      const QORVizVertexBuffer& buffer);
};
