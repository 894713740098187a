#include "format/PrimitiveGroupForm.h"

#include <new>

#include "format/VisPrimitiveStream.h"
#include "reps/VisPrimitiveGroupRep.h"
#include "stream/QORStreamer.h"
#include "stream/QmvCharges.h"

const char* PrimitiveGroupForm::GetExtendedClass() const {
  return VisPrimitiveGroupRep::ClassName();
}

void PrimitiveGroupForm::Stream(QORStreamer& streamer) {
  auto& rep = static_cast<VisPrimitiveGroupRep&>(*static_cast<QORBaseUnknown*>(GetImpl()));
  rep.Stream(streamer, 0);
  streamer.WriteUInt(static_cast<unsigned>(rep._entries.size()));
  streamer.Charge(QmvCharges::EntryOfGroup * rep._entries.size());
  for (const auto& [primitive, attribute] : rep._entries) {
    if (streamer.WriteSharedIndex(primitive.get())) VisPrimitiveStream::Write(streamer, *primitive);
    if (streamer.WriteSharedIndex(attribute.get())) Write(streamer, *attribute);
  }
}

void PrimitiveGroupForm::UnStream(QORStreamer& streamer, void** object) const {
  VisPrimitiveGroupRep* const rep = VisPrimitiveGroupRep::CreateRep();
  if (!rep) throw std::bad_alloc();
  *object = static_cast<QORRep*>(rep);
  rep->UnStream(streamer);
  unsigned count;
  streamer.ReadUInt(count);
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
  streamer.WriteBoolean(attribute._set.has_value());
  if (attribute._set) streamer.WriteAttribute(*attribute._set);
  streamer.WriteBoolean(attribute._instanceCount.has_value());
  if (attribute._instanceCount) streamer.WriteUInt(*attribute._instanceCount);
  streamer.WriteBoolean(attribute._instanceBuffer.has_value());
  if (attribute._instanceBuffer) VisPrimitiveStream::Write(streamer, attribute._instanceBuffer->get());
}

VisAttribute* PrimitiveGroupForm::ReadAttribute(QORStreamer& streamer) {
  QORHolder<VisAttribute> attribute(new VisAttribute);
  if (streamer.ReadBoolean()) streamer.ReadAttribute(attribute->_set.emplace());
  if (streamer.ReadBoolean()) streamer.ReadUInt(attribute->_instanceCount.emplace());
  if (streamer.ReadBoolean()) attribute->_instanceBuffer = QORHold(VisPrimitiveStream::ReadBuffer(streamer));
  return attribute.release();
}
