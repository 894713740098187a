/*
 * Writes a primitive group to a stream and builds it again from one: first what the rep streams
 * itself, then the number of entries, then a primitive and an attribute for each. Stream() and
 * UnStream(), like Write() and ReadAttribute(), mirror each other step by step, so a change to the
 * order or type of a value in one needs the same change in the other.
 */
#include "format/PrimitiveGroupForm.h"

#include <new>

#include "System/QORNewOrThrow.h"
#include "format/VisPrimitiveStream.h"
#include "geometry/QOR4x4Matrix.h"
#include "reps/VisPrimitiveGroupRep.h"
#include "stream/QORStreamer.h"
#include "stream/QmvCharges.h"

namespace {

// Of the first byte of an attribute.
enum Content : unsigned char { HasSet = 1, HasFurtherValues = 2 };

}  // namespace

const char* PrimitiveGroupForm::GetExtendedClass() const {
  return VisPrimitiveGroupRep::ClassName();
}

void PrimitiveGroupForm::Stream(QORStreamer& streamer) {
  auto& rep = static_cast<VisPrimitiveGroupRep&>(*static_cast<QORBaseUnknown*>(GetImpl()));
  rep.Stream(streamer, 0);
  streamer.WriteUInt(static_cast<unsigned>(rep._entries.size()));
  streamer.Charge(QmvCharges::EntryOfGroup * rep._entries.size());
  for (const auto& [primitive, attribute] : rep._entries) {
    // The content follows the index only where WriteSharedIndex answers true; ReadShared gets the
    // matching function to read it with.
    if (streamer.WriteSharedIndex(primitive.get())) VisPrimitiveStream::Write(streamer, *primitive);
    if (streamer.WriteSharedIndex(attribute.get())) Write(streamer, *attribute);
  }
}

void PrimitiveGroupForm::UnStream(QORStreamer& streamer, void** object) const {
  VisPrimitiveGroupRep* const rep = VisPrimitiveGroupRep::CreateRep();
  if (!rep) throw std::bad_alloc();
  *object = static_cast<QORRep*>(rep);
  // The caller has the rep from here on, so the early returns below leave it there with the
  // entries read so far.
  rep->UnStream(streamer);
  unsigned count;
  streamer.ReadUInt(count);
  // Both checks come before the loop, so a count that either refuses adds no entries.
  if (!streamer.CheckCount(count, 2) || !streamer.Charge(QmvCharges::EntryOfGroup * count)) return;
  for (; count > 0; --count) {
    VisPrimitive* const primitive = streamer.ReadShared<VisPrimitive>(VisPrimitiveStream::ReadPrimitive);
    VisAttribute* const attribute = streamer.ReadShared<VisAttribute>(ReadAttribute);
    if (!primitive || !attribute || streamer.IsCorrupted()) return streamer.SetCorrupted();
    rep->_entries.push_back({QORHold(primitive), QORHold(attribute)});
  }
}

// Each value stands behind whether it was set.
void PrimitiveGroupForm::Write(QORStreamer& streamer, const VisAttribute& attribute) {
  // The five rarer values share one bit, so an attribute without them spends no booleans on them.
  // One with only an instance count of 4 gives the byte 0, then true, 4 and false, and ends there;
  // a set together with a point size gives 1 | 2 = 3. A value of 0 that was set counts, too.
  const bool hasFurtherValues = attribute._renderingMode || attribute._pointType || attribute._pointSize ||
                                attribute._fixedSize || attribute._textureMatrix;
  streamer.WriteUChar((attribute._set ? HasSet : 0) | (hasFurtherValues ? HasFurtherValues : 0));
  if (attribute._set) streamer.WriteAttribute(*attribute._set);
  streamer.WriteBoolean(attribute._instanceCount.has_value());
  if (attribute._instanceCount) streamer.WriteUInt(*attribute._instanceCount);
  streamer.WriteBoolean(attribute._instanceBuffer.has_value());
  if (attribute._instanceBuffer) VisPrimitiveStream::Write(streamer, attribute._instanceBuffer->get());
  if (!hasFurtherValues) return;
  for (const auto& word : {attribute._renderingMode, attribute._pointType, attribute._pointSize}) {
    streamer.WriteBoolean(word.has_value());
    if (word) streamer.WriteUInt(*word);
  }
  streamer.WriteBoolean(attribute._fixedSize.has_value());
  if (attribute._fixedSize) streamer.WriteFloat(*attribute._fixedSize);
  streamer.WriteBoolean(attribute._textureMatrix != nullptr);
  if (attribute._textureMatrix) attribute._textureMatrix->Stream(streamer, 0);
}

VisAttribute* PrimitiveGroupForm::ReadAttribute(QORStreamer& streamer) {
  // Until release() the holder owns the attribute, so it doesn't leak when a later step throws.
  QORHolder<VisAttribute> attribute(QORNewOrThrow<VisAttribute>());
  unsigned char content;
  streamer.ReadUChar(content);
  if (content & HasSet) streamer.ReadAttribute(attribute->_set.emplace());
  if (streamer.ReadBoolean()) streamer.ReadUInt(attribute->_instanceCount.emplace());
  if (streamer.ReadBoolean()) attribute->_instanceBuffer = QORHold(VisPrimitiveStream::ReadBuffer(streamer));
  // Write() stopped here as well: the next byte belongs to whatever follows this attribute.
  if (!(content & HasFurtherValues)) return attribute.release();
  for (auto* const word : {&attribute->_renderingMode, &attribute->_pointType, &attribute->_pointSize}) {
    if (streamer.ReadBoolean()) streamer.ReadUInt(word->emplace());
  }
  if (streamer.ReadBoolean()) streamer.ReadFloat(attribute->_fixedSize.emplace());
  if (streamer.ReadBoolean()) {
    attribute->_textureMatrix.reset(QORNewOrThrow<QOR4x4Matrix>());
    attribute->_textureMatrix->UnStream(streamer);
  }
  return attribute.release();
}
