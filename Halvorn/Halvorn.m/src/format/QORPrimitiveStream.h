#pragma once

#include <span>

struct QORGPSlot;
class QORGPSlots;
class QORGraphicPrimitive;
class QORStreamer;

// The primitives of reps in streams, with what they share: a primitive in several places, the vertices of
// several faces, and the faces that an edge bounds.
class QORPrimitiveStream {
 public:
  // All primitives of a rep, each with its attributes.
  static void Write(QORStreamer& streamer, std::span<const QORGPSlot> slots);
  // Adds them to the slots.
  static void Read(QORStreamer& streamer, QORGPSlots slots);

  // One primitive by itself. One that holds nothing comes back as an empty face; null is a damaged one.
  static void Write(QORStreamer& streamer, QORGraphicPrimitive& gp);
  static QORGraphicPrimitive* Read(QORStreamer& streamer);
};
