// Material applications in streams.
#include "format/QORStreamer.h"
#include "materials/VisMaterialApplication.h"

namespace {

// First versions with the inheritance, the UV transform, the mapping and the light map.
constexpr int InheritanceVersion = 1100500;
constexpr int UVTransformVersion = 210041900;
constexpr int MappingVersion = 210042100;
constexpr int LightMapVersion = 210042320;

constexpr int NoLightMap = 0;

enum class Coding { None, Int, UInt, Long };

// The lowest of three neighbouring bits.
Coding GetCoding(uint32_t settings, uint32_t asInt) {
  if (settings & asInt) return Coding::Int;
  if (settings & asInt << 1) return Coding::UInt;
  return settings & asInt << 2 ? Coding::Long : Coding::None;
}

void Write(QORStreamer& streamer, Coding coding, uint32_t value) {
  if (coding == Coding::Int) streamer.WriteInt(static_cast<int>(value));
  if (coding == Coding::UInt) streamer.WriteUInt(value);
  if (coding == Coding::Long) streamer.WriteLong(static_cast<int>(value));
}

uint32_t Read(QORStreamer& streamer, Coding coding) {
  int number = 0;
  unsigned value = 0;
  if (coding == Coding::UInt) {
    streamer.ReadUInt(value);
    return value;
  }
  if (coding == Coding::Int) streamer.ReadInt(number);
  if (coding == Coding::Long) streamer.ReadLong(number);
  return static_cast<uint32_t>(number);
}

}  // namespace

void VisMaterialApplication::Stream(QORStreamer& streamer, uint32_t settings) const {
  const int version = streamer.GetCurrentVersion();
  if (version >= InheritanceVersion) {
    Write(streamer, GetCoding(settings, QORStreamInheritanceAsInt), _inheritance);
  }
  Write(streamer, GetCoding(settings, QORStreamLayerAsInt), _layer);
  if (settings & QORStreamUVTransform && version >= UVTransformVersion) {
    const float transform[] = {_uvTranslation[0], _uvTranslation[1], _uvRotation, _uvScale};
    const bool present = transform[0] != 0 || transform[1] != 0 || transform[2] != 0 || transform[3] != 0;
    streamer.WriteBoolean(present);
    if (present) streamer.WriteFloat(transform, 4);
  }
  // The standard mapping, and no light map.
  if (settings & QORStreamMapping && version >= MappingVersion) streamer.WriteBoolean(1);
  if (settings & QORStreamLightMap && version >= LightMapVersion) streamer.WriteInt(NoLightMap);
}

void VisMaterialApplication::Unstream(QORStreamer& streamer, uint32_t settings) {
  const int version = streamer.GetCurrentVersion();
  const Coding inheritance = GetCoding(settings, QORStreamInheritanceAsInt);
  if (inheritance != Coding::None) {
    SetInheritance(version >= InheritanceVersion ? Read(streamer, inheritance) : 1);
  }
  const Coding layer = GetCoding(settings, QORStreamLayerAsInt);
  if (layer != Coding::None) SetLayer(Read(streamer, layer));
  if (settings & QORStreamUVTransform && version >= UVTransformVersion && streamer.ReadBoolean()) {
    float transform[4];
    streamer.ReadFloat(transform, 4);
    SetUVTranslation(transform[0], transform[1]);
    SetUVRotation(transform[2]);
    SetUVScale(transform[3]);
  }
  // Other mappings and light maps come as documents and pictures that nobody here reads.
  if (settings & QORStreamMapping && version >= MappingVersion && !streamer.ReadBoolean()) {
    return streamer.SetCorrupted();
  }
  if (settings & QORStreamLightMap && version >= LightMapVersion) {
    int kind;
    streamer.ReadInt(kind);
    if (kind != NoLightMap) streamer.SetCorrupted();
  }
}
