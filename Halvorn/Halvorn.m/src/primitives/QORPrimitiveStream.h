#pragma once

#include <span>

struct QORGPSlot;
class QORGPSlots;
class QORGraphicPrimitive;
class QORStreamer;
class QORViz3DEdge;
class QORViz3DFace;
class QORVizVertexBuffer;

// The primitives of reps in streams, with what they share: a primitive in several places, the vertices of
// several faces, and the faces that an edge bounds.
class QORPrimitiveStream {
 public:
  // All primitives of a rep, each with its attributes.
  static void Write(QORStreamer& streamer, std::span<const QORGPSlot> slots);
  // Adds them to the slots.
  static void Read(QORStreamer& streamer, QORGPSlots slots);

  // One primitive by itself. One that holds nothing, or is of an unknown class, comes back as an empty face;
  // the writer reports the latter.
  static void Write(QORStreamer& streamer, QORGraphicPrimitive& gp);
  static QORGraphicPrimitive* Read(QORStreamer& streamer);

  // A buffer, or null. Only the first of those that share it brings its vertices, whole or as the header of
  // parts; the answer is whether this one does. The buffer that is read has a reference for the caller.
  enum Vertices { Whole, Header };
  static bool Write(QORStreamer& streamer, QORVizVertexBuffer* buffer, Vertices vertices);
  static bool Read(QORStreamer& streamer, QORVizVertexBuffer*& buffer, Vertices vertices);

  // Whether the indices of a face or an edge name only what the buffer has: renders don't ask.
  static bool Fits(const QORViz3DFace& face, const QORVizVertexBuffer* buffer);
  static bool Fits(const QORViz3DEdge& edge, const QORVizVertexBuffer* buffer);
};
