#pragma once

class QORStreamer;
class VisPrimitive;
class VisRawBuffer;

// The primitives of the render engine in streams. Buffers of vertices stay shared; each index set brings its
// own indices, so that checking them takes no longer than reading them.
class VisPrimitiveStream {
 public:
  // Written as an empty one, and reported: a primitive that the graphics device computes or alone has the
  // bytes of, and one that names bytes or vertices that it lacks.
  static void Write(QORStreamer& streamer, VisPrimitive& primitive);
  // With a reference for the caller.
  static VisPrimitive* ReadPrimitive(QORStreamer& streamer);

  // A shared object, or null. The one that is read is the streamer's.
  static void Write(QORStreamer& streamer, VisRawBuffer* buffer);
  static VisRawBuffer* ReadBuffer(QORStreamer& streamer);
};
