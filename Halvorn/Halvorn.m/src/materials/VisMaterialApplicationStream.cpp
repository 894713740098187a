// Material applications in streams.
#include <algorithm>
#include <array>

#include "System/QORGetEnv.h"
#include "System/QORNewOrThrow.h"
#include "System/QORString.h"
#include "format/QORResourceQMVContainer.h"
#include "materials/QORCgfxKvfxConverter.h"
#include "materials/QORPhysicalMaterialHolder.h"
#include "materials/QORPhysicalSection.h"
#include "materials/VisMaterialApplication.h"
#include "materials/VisMaterialPhysMaterialHolder.h"
#include "materials/VisMaterialSerializer.h"
#include "materials/l_QORGraphicMaterial.h"
#include "scenegraph/QORSGVisuData.h"
#include "stream/QORQMVSetting.h"
#include "stream/QORStreamer.h"
#include "stream/QmvCharges.h"

namespace {

// First versions with the inheritance, the UV transform, the mapping and the light map.
constexpr int InheritanceVersion = 1100500;
constexpr int UVTransformVersion = 210041900;
constexpr int MappingVersion = 210042100;
constexpr int LightMapVersion = 210042320;

// And with the kind before a material, and with materials outside of the stream.
constexpr int KindVersion = 210021320;
constexpr int ExternalVersion = 210042320;
// The one in which a physical section may follow any material.
constexpr int LooseSectionVersion = 1101860;

// Written as the first number of a light map record, so the values must keep their order for
// existing streams to stay readable.
enum LightMapPlace { NoLightMap, ExternalLightMap, LightMapInResources };

// Written as one byte before a material: 0, 1 or 2. These values are part of the format as well.
enum MaterialPlace : unsigned char { InPlace, Shared, External };

using Material = QORHandler<QORGraphicMaterial>;

enum class Coding { None, Int, UInt, Long };

// The lowest of three neighbouring bits.
Coding GetCoding(uint32_t settings, uint32_t asInt) {
  // The shifts bind before the masks. For the inheritance asInt is 2 and the other bits are 4 and
  // 8; QORStreamAllCompact has the 4 and so gives UInt. If several bits are set, the first match
  // decides for writer and reader alike.
  if (settings & asInt) return Coding::Int;
  if (settings & asInt << 1) return Coding::UInt;
  return settings & asInt << 2 ? Coding::Long : Coding::None;
}

void Write(QORStreamer& streamer, Coding coding, uint32_t value) {
  if (coding == Coding::Int) streamer.WriteInt(static_cast<int>(value));
  if (coding == Coding::UInt) streamer.WriteUInt(value);
  // Large values turn negative here and back again in Read: the layer 0xFFFFFFFE is written as -2
  // and returns as 0xFFFFFFFE.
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

Material ReadPlainMaterial(QORStreamer& streamer) {
  const Material material = QORNewOrThrow<QORGraphicMaterial>();
  // Gives up the reference from the creation, as the handler has its own by now and shall be the
  // only owner.
  material->Release();
  material->UnStream(streamer);
  return material;
}

// One of the two sides that old writers gave a material.
Material ReadSide(QORStreamer& streamer) {
  if (!streamer.ReadBoolean()) return nullptr;
  const bool isShared = streamer.ReadBoolean();
  int index, kind;
  // The index stands in the record even for a side that isn't shared, so it is read before that
  // case is split off.
  streamer.ReadInt(index);
  if (!isShared) return ReadPlainMaterial(streamer);
  // A valid index means that the material was read earlier, and no body follows. Otherwise a kind
  // follows, which is read only to get past it, and then the body, registered for later
  // references.
  if (streamer.IsValidIndex(index)) return streamer.GetMultiRefObject<QORGraphicMaterial>(index);
  streamer.ReadInt(kind);
  const Material material = ReadPlainMaterial(streamer);
  streamer.AddMultiRefObject(material.Get(), index);
  return material;
}

bool ConvertsPhysicalMaterials() {
  // Looked up once per process, so that all materials are treated alike and a later change of the
  // variable has no effect. Conversion is on unless the variable is set.
  static const bool converts = !QORGetEnv("QORDontUnstreamPhysMatToVisMat");
  return converts;
}

bool IsEmptyHolder(const QORGraphicMaterial& material) {
  if (material.GetMatType() == REPhysicalMaterial)
    return !static_cast<const QORPhysicalMaterialHolder&>(material).GetMaterial();
  return material.GetMatType() == REVisMaterial &&
         !static_cast<const VisMaterialHolder&>(material).GetVisMaterial();
}

// The kind tells which record follows; all but those of holders are legacy ones.
void WriteMaterial(QORStreamer& streamer, QORGraphicMaterial& material) {
  if (IsEmptyHolder(material)) {
    streamer.ReportLoss("A holder without a material is written as a default material");
    // Goes one level deep, since a plain material is no holder. The temporary handler keeps it
    // alive until the call has returned.
    return WriteMaterial(streamer, *Material::Adopt(new QORGraphicMaterial));
  }
  const int version = streamer.GetCurrentVersion();
  const QORGraphicMaterialType kind = material.GetMatType();
  // Kinds that the target version has no record for are announced as plain, and ReadMaterial then
  // creates a plain QORGraphicMaterial for them. Before KindVersion no kind is written at all, and
  // the reader assumes the plain one.
  const bool isLegacy = kind == QORFrontBackMaterial ||
                        (kind == REPhysicalMaterial && version < QORPhysicalSection::FirstVersion) ||
                        (kind == REVisMaterial && version < VisMaterialHolder::DocumentVersion);
  if (version >= KindVersion) streamer.WriteInt(isLegacy ? QORPlainMaterial : kind);
  material.Stream(streamer, 0);
}

QORGraphicMaterial* CreateMaterial(int kind) {
  if (kind == REVisMaterial) return QORNewOrThrow<VisMaterialHolder>();
  if (kind != REPhysicalMaterial) return QORNewOrThrow<QORGraphicMaterial>();
  if (ConvertsPhysicalMaterials()) return QORNewOrThrow<VisMaterialPhysMaterialHolder>();
  return QORNewOrThrow<QORPhysicalMaterialHolder>();
}

Material ReadMaterial(QORStreamer& streamer) {
  int kind = QORPlainMaterial;
  if (streamer.GetCurrentVersion() >= KindVersion) streamer.ReadInt(kind);
  Material material = Material::Adopt(CreateMaterial(kind));
  if (kind == QORFrontBackMaterial) {
    // If the record has no front side, the newly created default material stays.
    if (const Material front = ReadSide(streamer)) material = front;
    // The back side isn't used, but it has to be read, or whatever follows would be read from the
    // wrong position.
    ReadSide(streamer);
  } else {
    material->UnStream(streamer);
  }
  const std::unique_ptr<QORIShaderDesc> effect = material->GetLetter().TakeShaderDesc();
  // If the material brought a shader description, the converter takes it over and its result
  // replaces the material that was read.
  return effect ? streamer.GetCgfxKvfxConverter()->Add(std::move(*effect), *material) : material;
}

void SkipLooseSection(QORStreamer& streamer) {
  if (streamer.GetCurrentVersion() != LooseSectionVersion || !QORPhysicalSection::Follows(streamer)) return;
  // The switch is static and would affect holders read later, so it is on for this one section
  // only. The holder is dropped at once; reading it just moves the stream past the section.
  QORPhysicalMaterialHolder::SetSkipLegacyUnStream(true);
  Material::Adopt(QORNewOrThrow<QORPhysicalMaterialHolder>())->UnStream(streamer);
  QORPhysicalMaterialHolder::SetSkipLegacyUnStream(false);
}

bool IsIgnored(const QORGraphicMaterial* material) {
  static const char* const ignores = QORGetEnv("VisuIgnorePLMMaterial");
  // Takes effect only if the value of the variable begins with 1.
  return ignores && *ignores == '1' && material && material->IsPLMMaterial();
}

std::unique_ptr<VisMaterialSerializer> NewSerializer(QORStreamer& streamer) {
  return std::unique_ptr<VisMaterialSerializer>(VisMaterialSerializer::ForQMV(&streamer));
}

}  // namespace

bool VisMaterialApplication::HasStreamableMaterial(const QORStreamer& streamer) const {
  const QORQMVSetting* const settings = streamer.GetQMVSettings();
  return _material && _material->GetStreamable() && !(settings && settings->GetNoMaterialFlag());
}

void VisMaterialApplication::_StreamMaterial(QORStreamer& streamer) const {
  // Not even the place is written then, while _UnstreamMaterial begins by reading it. The settings
  // on both sides must therefore leave out QORStreamMaterial in this case.
  if (!HasStreamableMaterial(streamer)) return;
  streamer.Charge(QmvCharges::MaterialApplication);
  const int version = streamer.GetCurrentVersion();
  QORSGVisuData* const outside = streamer.GetVisuData();
  // Needs the version too, as older formats don't have this place. The material goes to the list
  // outside, and the stream gets only a name and its index there.
  if (outside && outside->GetExternalMaterialFlag() && version >= ExternalVersion) {
    streamer.WriteUChar(External);
    streamer.WriteString((outside->GetURN() + "material").ConvertToChar());
    return streamer.WriteInt(outside->AddToMaterialList(_material));
  }
  const bool isShared = QORStreamer::IsShared(*_material);
  streamer.WriteUChar(isShared ? Shared : InPlace);
  // For a material that is already in the stream the index is enough; the reader finds the object
  // by it.
  if (isShared && !streamer.WriteSharedIndex(_material.Get())) return;
  WriteMaterial(streamer, *_material);
}

void VisMaterialApplication::_UnstreamMaterial(QORStreamer& streamer) {
  streamer.Charge(QmvCharges::MaterialApplication);
  unsigned char place;
  streamer.ReadUChar(place);
  // The name is only skipped, because the index alone finds the material in the list.
  if (place == External) streamer.ReadString();
  int index = -1;
  if (place == External || place == Shared) streamer.ReadInt(index);
  Material material;
  if (place == External) {
    if (const QORSGVisuData* const outside = streamer.GetVisuData()) material = outside->GetMaterialAt(index);
  } else if (place == Shared && streamer.IsValidIndex(index)) {
    material = streamer.GetMultiRefObject<QORGraphicMaterial>(index);
  } else {
    material = ReadMaterial(streamer);
    // An ignored material still takes its index, with null as the object. Later references to it
    // then find null and don't expect a body that isn't in the stream.
    if (place == Shared) streamer.AddMultiRefObject(IsIgnored(material) ? nullptr : material.Get(), index);
    SkipLooseSection(streamer);
  }
  // Comes after the reading, so that the stream stands behind the material. The application keeps
  // the material it had.
  if (IsIgnored(material)) return;
  SetGraphicMaterial(material);
  // A converted physical material brings its own mapping, which goes to index 0, or is found or
  // appended if there is no such index, and then onto the default slot.
  if (const auto* const converted = dynamic_cast<VisMaterialPhysMaterialHolder*>(material.Get()))
    SetMappingOnUVSlot(VisMaterialEnum::eUVSlot_Default, AddMapping(converted->GetMapping(), 0));
}

bool VisMaterialApplication::IsLightmapStreamed(const QORStreamer& streamer) const {
  static const bool isForced = QORGetEnv("VisStreamLightmapInQmv");
  const QORSGVisuData* const outside = streamer.GetVisuData();
  return _lightMap && (isForced || (outside && outside->GetExternalLightmapFlag()));
}

void VisMaterialApplication::StreamLightMap(QORStreamer& streamer) const {
  if (!IsLightmapStreamed(streamer)) {
    if (_lightMap) streamer.ReportLoss("Light maps are left out unless VisStreamLightmapInQmv is set");
    // This number is the whole record; neither a texture nor a mode follows, and UnstreamLightMap
    // returns early to match.
    return streamer.WriteInt(NoLightMap);
  }
  if (QORSGVisuData* const outside = streamer.GetVisuData()) {
    streamer.WriteInt(ExternalLightMap);
    streamer.WriteString((outside->GetURN() + "lightmap").ConvertToChar());
    streamer.WriteInt(outside->AddToLightmapList(_lightMap));
  } else {
    // Without a resource container both stay 0 and are written nonetheless, so that the record
    // keeps its length.
    int begin = 0, end = 0;
    QORString extension;
    if (QORResourceQMVContainer* const resources = streamer.GetResourceQMVContainer())
      resources->AddTexture(_lightMap, begin, end, extension);
    for (const int value : {int{LightMapInResources}, begin, end}) streamer.WriteInt(value);
  }
  streamer.WriteLong(_lightMapMode);
}

void VisMaterialApplication::UnstreamLightMap(QORStreamer& streamer) {
  int place;
  streamer.ReadInt(place);
  IVisTexturePtr texture;
  if (place == ExternalLightMap) {
    int index;
    streamer.ReadString();
    streamer.ReadInt(index);
    if (const QORSGVisuData* const outside = streamer.GetVisuData()) texture = outside->GetLightmapAt(index);
  } else if (place == LightMapInResources) {
    int begin, end;
    streamer.ReadInt(begin);
    streamer.ReadInt(end);
    QORResourceQMVContainer* const resources = streamer.GetResourceQMVContainer();
    // Only a container that can't deliver the texture marks the stream as corrupted. If there is
    // no container, the texture is null and reading goes on.
    if (resources && !resources->GetTexture(begin, end, texture)) streamer.SetCorrupted();
  } else {
    return;
  }
  unsigned mode;
  streamer.ReadULong(mode);
  SetLightMapTexture(texture);
  // Keeps the lowest bit, so that a 3 in the stream becomes 1.
  SetLightMapMode(VisMaterialEnum::LightMapMode{mode & 1});
}

void VisMaterialApplication::Stream(QORStreamer& streamer, uint32_t settings) const {
  // The parts follow one another without marks: material, inheritance, layer, UV transform,
  // mapping, light map. Unstream must take them in this order and under the same settings and
  // version limits, or it reads one part as another.
  if (settings & QORStreamMaterial) _StreamMaterial(streamer);
  const int version = streamer.GetCurrentVersion();
  if (version >= InheritanceVersion) {
    Write(streamer, GetCoding(settings, QORStreamInheritanceAsInt), _inheritance);
  }
  Write(streamer, GetCoding(settings, QORStreamLayerAsInt), _layer);
  const float transform[] = {_uvTranslation[0], _uvTranslation[1], _uvRotation, _uvScale};
  if (settings & QORStreamUVTransform && version >= UVTransformVersion) {
    const bool present = transform[0] != 0 || transform[1] != 0 || transform[2] != 0 || transform[3] != 0;
    streamer.WriteBoolean(present);
    if (present) streamer.WriteFloat(transform, 4);
  }
  // Losses of placement and light maps are reported only together with the material.
  if (settings & QORStreamMaterial && ((MovesTextures() && version < UVTransformVersion) ||
                                       (!_IsDefaultMappingInfo() && version < MappingVersion)))
    streamer.ReportLoss("Only files of newer versions hold how materials are placed");
  if (settings & QORStreamMaterial && _lightMap && version < LightMapVersion)
    streamer.ReportLoss("Only files of newer versions hold light maps");
  if (settings & QORStreamMapping && version >= MappingVersion) {
    // True stands for the shared default, and then no mapping data follow.
    streamer.WriteBoolean(_IsDefaultMappingInfo());
    if (!GetParameterListWithModifiedUVSlot().empty())
      streamer.ReportLoss("Files don't hold the UV slots of parameters");
    if (!_IsDefaultMappingInfo()) NewSerializer(streamer)->StreamMappingInfo(this);
  }
  if (settings & QORStreamLightMap && version >= LightMapVersion) StreamLightMap(streamer);
}

void VisMaterialApplication::Unstream(QORStreamer& streamer, uint32_t settings) {
  if (settings & QORStreamMaterial) _UnstreamMaterial(streamer);
  const int version = streamer.GetCurrentVersion();
  const Coding inheritance = GetCoding(settings, QORStreamInheritanceAsInt);
  if (inheritance != Coding::None) {
    // Older streams have no number here, so nothing is read and the inheritance becomes 1, the
    // same as in a new application.
    SetInheritance(version >= InheritanceVersion ? Read(streamer, inheritance) : 1);
  }
  const Coding layer = GetCoding(settings, QORStreamLayerAsInt);
  if (layer != Coding::None) SetLayer(Read(streamer, layer));
  // The version is tested before the flag is read, since older streams don't contain it. If the
  // flag is false, the present transform stays.
  if (settings & QORStreamUVTransform && version >= UVTransformVersion && streamer.ReadBoolean()) {
    float transform[4];
    streamer.ReadFloat(transform, 4);
    SetUVTranslation(transform[0], transform[1]);
    SetUVRotation(transform[2]);
    SetUVScale(transform[3]);
  }
  if (settings & QORStreamMapping && version >= MappingVersion) {
    // With conversion on, _UnstreamMaterial may just have stored the mapping of a converted
    // material here, and a reset would lose it. With conversion off the old mapping goes, so that
    // a true flag really leaves the default.
    if (!ConvertsPhysicalMaterials()) m_MappingInfo.reset();
    if (!streamer.ReadBoolean() && !NewSerializer(streamer)->UnStreamMappingInfo(this))
      streamer.SetCorrupted();
  }
  if (settings & QORStreamLightMap && version >= LightMapVersion) UnstreamLightMap(streamer);
  // Sent once all parts are in place, and even if no setter found a difference; dropping the
  // mapping above, for one, sends nothing by itself.
  MaterialApplicationModified(QORMaterialChanged);
}
