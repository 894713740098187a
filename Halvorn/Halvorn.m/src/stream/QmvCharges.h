#pragma once

#include <cstdint>

class QORStreamer;

// What writer and reader pass to QORStreamer::Charge for an object that may take only a few bytes of a file:
// about the memory of an empty one, with what is kept about it while the file is read.
namespace QmvCharges {

constexpr uint64_t Rep = 512;
constexpr uint64_t Primitive = 256;
constexpr uint64_t PrimitiveOfSet = 128;
constexpr uint64_t EntryOfGroup = 32;
constexpr uint64_t GroupOfFaces = 256;
constexpr uint64_t FaceOfGroup = 48;
constexpr uint64_t MaterialApplication = 256;
constexpr uint64_t TextureCoordinateSet = 128;
constexpr uint64_t SharedObject = 96;
constexpr uint64_t Composite = 384;
// A buffer, or the description of a component or of indices.
constexpr uint64_t PieceOfPrimitive = 256;
constexpr uint64_t Filter = 2560;
constexpr uint64_t IndexEntry = 192;
// Of the mesh that a canonical rep builds when it is drawn.
constexpr uint64_t VertexOfShape = 32;
// A physically based one, with its holder.
constexpr uint64_t Material = 8192;
// Names of effects, their parameters and their textures are copied for all that refer to them.
constexpr int LongestName = 1024;
constexpr uint64_t EffectParameter = 2 * LongestName;

// The pairs of one rep.
constexpr uint64_t Metadata(uint64_t pairs) {
  return 192 + 96 * pairs;
}

// A text that is laid out or parsed when it is read. That memory is given back at once, so only long ones
// count. The answer is that of QORStreamer::Charge.
bool ChargeText(QORStreamer& streamer, uint64_t length);

}  // namespace QmvCharges
