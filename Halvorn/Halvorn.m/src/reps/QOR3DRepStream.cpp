// The part of every 3D rep in streams.
#include "Engine/VisSGTypes.h"
#include "format/QORStreamer.h"
#include "materials/QORMaterialApplication.h"
#include "materials/VisMaterialApplication.h"
#include "reps/QOR3DRep.h"

namespace {

// First versions with the identifier and the layer, the naming context, further material applications, a
// composite, and boxes that primitives are quantised in.
constexpr int IdVersion = 1100800;
constexpr int NamingContextVersion = 1101020;
constexpr int ExtensionVersion = 210041800;
constexpr int CompositeVersion = 210041910;
constexpr int BoxVersion = 210042410;

constexpr uint32_t ExtensionSettings =
    QORStreamLayerAsLong | QORStreamUVTransform | QORStreamMapping | QORStreamLightMap;

}  // namespace

// Materials are not written: the flag of the main one and the number of further ones are 0.
void QOR3DRep::Stream(QORStreamer& streamer, int) {
  const int version = streamer.GetCurrentVersion();
  streamer.WriteUInt(GetInheritanceMode());
  streamer.WriteAttribute(GetRepGAS());
  _sphere.Stream(streamer, 0);
  if (version >= BoxVersion) streamer.WriteBit(0);
  if (version >= IdVersion) {
    streamer.WriteLong(static_cast<int>(_zrwId));
    streamer.WriteUShort(static_cast<unsigned short>(_layer));
  }
  if (version >= NamingContextVersion) streamer.WriteUChar(static_cast<unsigned char>(_namingContext));
  streamer.WriteUChar(0);
  if (version >= ExtensionVersion) {
    streamer.WriteUChar(1);
    QORMaterialApplication().GetVisuImpl()->Stream(streamer, ExtensionSettings);
    streamer.WriteUInt(0);
  }
  if (version >= CompositeVersion) streamer.WriteUChar(0);
}

void QOR3DRep::UnStream(QORStreamer& streamer) {
  const int version = streamer.GetCurrentVersion();
  unsigned mode;
  streamer.ReadUInt(mode);
  SetAttribute(VisAttributeID_RepValue, VisDataType_UInt32, &mode);
  QORGraphicAttributeSet attributes;
  streamer.ReadAttribute(attributes);
  SetGraphicAttributeSet(attributes);
  _sphere.UnStream(streamer);
  if (version >= BoxVersion) streamer.ReadBit();
  if (version >= IdVersion) {
    unsigned short layer;
    streamer.ReadULong(_zrwId);
    streamer.ReadUShort(layer);
    _layer = layer;
  }
  unsigned char byte;
  if (version >= NamingContextVersion) {
    streamer.ReadUChar(byte);
    _namingContext = byte;
  }
  // Who reads materials and composites is still to come.
  streamer.ReadUChar(byte);
  if (byte) return streamer.SetCorrupted();
  if (version >= ExtensionVersion) {
    streamer.ReadUChar(byte);
    if (byte) {
      QORMaterialApplication().GetVisuImpl()->Unstream(streamer, ExtensionSettings);
      unsigned count;
      streamer.ReadUInt(count);
      if (count) return streamer.SetCorrupted();
    }
  }
  if (version < CompositeVersion) return;
  streamer.ReadUChar(byte);
  if (byte) streamer.SetCorrupted();
}
