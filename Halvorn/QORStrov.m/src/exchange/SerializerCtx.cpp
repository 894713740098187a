/*
 * Builds the JSON text and the binary blocks of an export. Lights and vertex layouts go into the
 * template as records and into m_RootJson as entries, under the same indices. Buffers, geometries
 * and nodes stay records until Finish turns them into text in parallel. GetBlocks lends the binary
 * data to the caller, while TakeBlocks hands it over.
 */
#include "exchange/SerializerCtx.h"

#include <charconv>
#include <cstdio>
#include <cstring>

#include "System/QORGetEnv.h"
#include "System/QORRecord.h"
#include "exchange/StrovMappings.h"
#include "materials/VisMaterialApplication.h"
#include "reps/QOR3DLightSourceRep.h"
#include "support/QORColorMap.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"
#include "threading/QORParallelFor.h"

using namespace strov;

namespace {

// A replay writes the version of its day.
float ChooseVersion(float wanted) {
  constexpr char key[] = "VERSIONSTROV";
  constexpr int currentLevel = 40;
  QORRecord* record = QORRecord::GetMain();
  int level = 0;
  if (record && record->IsCapture()) record->SetSoftwareRecordLevel(key, currentLevel);
  if (record && record->IsReplay()) record->GetSoftwareRecordLevel(key, level);
  // A level is ten times the version, so 32 gives 3.2. Any other level, such as the 0 that remains
  // without a replay, leaves the wanted version.
  return level == 31 || level == 32 || level == currentLevel ? static_cast<float>(level) / 10 : wanted;
}

bool HasAttenuation(const QOR3DLightSourceRep& rep) {
  std::array<float, 5> how;
  rep.GetAttenuationParameters(how[0], how[1], how[2]);
  rep.GetFalloffParameters(how[3], how[4]);
  // Exactly these values count as no attenuation. With others the light is still written, but
  // WriteLight reports the loss.
  return how != std::array{1.f, 0.f, 0.f, 0.f, 1.f};
}

// Kind, size and angles. False for a kind that documents don't have.
bool DescribeShape(const QOR3DLightSourceRep& rep, QORStrovLightRecord& light, VisJSONValue& entry) {
  QORLightSourceType type;
  rep.GetType(type);
  float cutoff, intensity;
  rep.GetSpotLightParameters(cutoff, intensity);
  // A positional light is a point light only if its cutoff equals PointLightAngle exactly;
  // otherwise it is a spot.
  if (type == QORPositionalLight && cutoff == PointLightAngle) {
    light.m_Type = PointLight;
  } else if (type == QORPositionalLight) {
    light.m_Type = SpotLight;
    rep.GetSpotLightInnerParameters(light.m_FalloffAngle);
    entry["cutoffAngle"] = light.m_CutoffAngle = cutoff;
    entry["falloffAngle"] = light.m_FalloffAngle;
  } else if (rep.GetSphereAreaSize(light.m_SphereRadius)) {
    // The getters of area sizes also serve as tests: the first to return true has filled in the
    // size and decides the type.
    light.m_Type = SphereLight;
    entry["radius"] = light.m_SphereRadius;
  } else if (rep.GetDiskAreaSize(light.m_DiskRadius)) {
    light.m_Type = DiskLight;
    entry["radius"] = light.m_DiskRadius;
  } else if (rep.GetTubeAreaSize(light.m_TubeWidth, light.m_TubeRadius)) {
    light.m_Type = TubeLight;
    entry["width"] = light.m_TubeWidth;
    entry["radius"] = light.m_TubeRadius;
  } else if (rep.GetRectangleAreaSize(light.m_Width, light.m_Height)) {
    light.m_Type = RectangleLight;
    entry["width"] = light.m_Width;
    entry["height"] = light.m_Height;
  } else if (type != QORDirectionalLight) {
    return type == QORAreaLight;
  }
  // No branch sets m_Type for a directional light, so the record must start out as one.
  entry["type"] = lightTypeWords[light.m_Type];
  return true;
}

// The rows are right, up, the z axis and the position. Except for directional lights, the z axis
// points against the direction of the light.
Matrix4 GetFrame(const QOR3DLightSourceRep& rep, int type) {
  QORMathPointf p;
  QORMathDirectionf d, u, r;
  rep.GetLocationParameters(p, d);
  if (type != DirectionalLight) d = QORMathDirectionf(-d.x, -d.y, -d.z);
  if (type == TubeLight || type == RectangleLight) {
    // Turning these two about their axis changes the light, so they need their own up and right.
    // For the other types, any pair perpendicular to d will do.
    rep.GetUpAndRightParameters(u, r);
  } else {
    // The cross product with the x axis vanishes if d lies along it, so the y axis steps in there.
    // A d of (0, 0, 1) gives u = (0, 1, 0) and r = (1, 0, 0).
    const bool isAlongX = std::hypot(d.y, d.z) < 1e-4f;
    u = QORMathDirectionf(d ^ (isAlongX ? QORMathVectorf(0, 1, 0) : QORMathVectorf(1, 0, 0)));
    r = QORMathDirectionf(u ^ d);
  }
  return {r.x, r.y, r.z, 0, u.x, u.y, u.z, 0, d.x, d.y, d.z, 0, p.x, p.y, p.z, 1};
}

// Of one record, rather too much: room that is never filled costs nothing.
constexpr size_t NodeText = 800, GeometryText = 800, BufferText = 200;

// Writes the records in rounds of 64 runs with 256 records each. Several threads call write at
// once, so it must not change anything shared.
void AppendSection(const char* name, const auto& records, std::string& text, auto write) {
  constexpr size_t RecordsPerRun = 256;
  std::string runs[64];  // processors share them
  text.append(",\n  \"").append(name).append("\": [");
  for (size_t first = 0; first < records.size(); first += std::size(runs) * RecordsPerRun) {
    QORParallelFor(std::size(runs), [&](size_t run) {
      // In the last round begin may lie past the end, and the loop then does nothing. Of 300
      // records, run 0 takes 0 to 255, run 1 takes 256 to 299 and the others none.
      const size_t begin = first + run * RecordsPerRun, end = std::min(begin + RecordsPerRun, records.size());
      // Needed for idle runs too, or their text from the round before would be appended again.
      runs[run].clear();
      for (size_t i = begin; i < end; ++i) {
        VisJSONValue entry;
        write(records[i], entry);
        // The comma goes in front of each record but the first, so a run needn't know whether
        // another follows.
        VisFancyJSONWriter::Append(entry, 2, runs[run].append(i == 0 ? "\n    " : ",\n    "));
      }
    });
    // Joined in order once all runs are done, because other records refer to these by index.
    for (const std::string& run : runs) text += run;
  }
  text += "\n  ]";
}

}  // namespace

SerializerCtx::SerializerCtx(const QORStrovExportSettings& settings, QORIStrovHandler* handler)
    : _settings(settings), _handler(handler) {
  // Never deleted, so the map stays valid even while the program shuts down.
  static const auto& usual = *new QORColorMap;
  _colors = &usual;
  _settings.version = ChooseVersion(settings.version);
  char text[64] = {};
  std::to_chars(text, text + sizeof text - 1, static_cast<double>(GetVersion()), std::chars_format::fixed, 6);
  // Six decimals hide the error of the float, and the first three characters remain: 3.2 becomes
  // "3.200000" and then "3.2".
  m_RootJson["header"]["version"] = std::string(text, 3);
  m_RootJson["header"]["generator"] = "Corvane Real-time Native";
  // A limit beyond 32 bits becomes the largest possible one instead of wrapping to a small one.
  m_StrovTemplate.SetMaxBinarySize(
      static_cast<uint32_t>(std::min<uint64_t>(settings.maxBinarySize, UINT32_MAX)));
  // Both need vertex layouts to describe them, so they are switched off for versions without. This
  // has to follow the choice of the version.
  if (!HasVertexLayouts(GetVersion())) _settings.positionQuantization = _settings.normalCompression = false;
}

SerializerCtx::~SerializerCtx() = default;

bool SerializerCtx::ExportsMaterialApplications() const {
  // The variable only has to be set; its value isn't looked at.
  return GetVersion() > 3.95 || QORGetEnv("_STROV_EXPORT_MATERIALAPPLICATIONS");
}

// Call this once, after the last record: it appends the binaries to the root, and a second call
// would list them twice.
std::string SerializerCtx::Finish() {
  for (const QORStrovBinaryRecord& binary : m_StrovTemplate.m_Binaries)
    WriteBinaryJSON(binary, Append(m_RootJson["binaries"]));
  std::string text;
  text.reserve(NodeText * m_StrovTemplate.m_Nodes.size() +
               GeometryText * m_StrovTemplate.m_Geometries.size() +
               BufferText * m_StrovTemplate.m_Buffers.size());
  VisFancyJSONWriter::Append(m_RootJson, 0, text);
  if (m_StrovTemplate.m_Nodes.empty()) return text;

  // A scene may have millions of records. Each becomes text by itself.
  text.resize(text.size() - std::strlen("\n}"));
  const float version = GetVersion();
  AppendSection("buffers", m_StrovTemplate.m_Buffers, text,
                [&](const auto& buffer, VisJSONValue& entry) { WriteBufferJSON(buffer, entry, version); });
  AppendSection("geometries", m_StrovTemplate.m_Geometries, text,
                [&](const auto& each, VisJSONValue& entry) { WriteGeometryJSON(each, entry, version); });
  AppendSection("nodes", m_StrovTemplate.m_Nodes, text, WriteNodeJSON);
  text += "\n}";
  return text;
}

// The blocks point into the template's memory, so they hold only while its binaries stay
// unchanged. Binaries without data are left out.
std::vector<StrovBlock> SerializerCtx::GetBlocks() const {
  std::vector<StrovBlock> blocks;
  for (const QORStrovBinaryRecord& binary : m_StrovTemplate.m_Binaries)
    if (binary.m_Data)
      blocks.push_back({binary.m_Uri, binary.m_Data, static_cast<uint64_t>(binary.m_ByteLength)});
  return blocks;
}

void SerializerCtx::TakeBlocks(QORExportToStrov::Buffers& blocks) {
  m_StrovTemplate.CompactBinaries();
  for (const QORStrovBinaryRecord& binary : m_StrovTemplate.m_Binaries)
    if (binary.m_Data)
      blocks.push_back({binary.m_Data, static_cast<uint64_t>(binary.m_ByteLength), binary.m_Uri.c_str()});
  // The data now belongs to the caller, and the template must not free it as well.
  m_StrovTemplate.SetOwnsBinaryData(false);
}

int SerializerCtx::WriteVertexLayout(const QORStrovVertexLayout& layout) {
  // The search has to come before AddVertexLayout, which would make every layout a known one. Only
  // a new layout gets an entry, so positions in the JSON match the indices returned.
  if (HasVertexLayouts(GetVersion()) && m_StrovTemplate.FindVertexLayout(layout) < 0) {
    VisJSONValue& entry = Append(m_RootJson["vertexLayouts"]);
    for (const auto& attributes : layout) {
      VisJSONValue& buffer = Append(entry);
      for (const auto& [attribute, format, dimension] : attributes) {
        VisJSONValue& object = Append(buffer);
        object["attribute"] = attributeWords[attribute];
        object["format"] = componentFormatWords[format];
        object["dimension"] = dimension;
      }
    }
  }
  return m_StrovTemplate.AddVertexLayout(layout);
}

bool SerializerCtx::WriteLight(QORRep* any, const QOR4x4Matrix& placement) {
  const auto* rep = QORSysDynamicCast<QOR3DLightSourceRep>(any);
  QORStrovLightRecord light;
  VisJSONValue entry;
  // Returns before the template or the root is touched, so a refused light leaves no trace.
  if (!rep || !DescribeShape(*rep, light, entry)) return false;
  if (HasAttenuation(*rep)) TellLoss("Lights lose their attenuation and falloff");
  const float *ambient, *diffuse, *specular;
  rep->GetColorParameters(&ambient, &diffuse, &specular);
  std::copy_n(diffuse, 3, light.m_EmissionColor.begin());
  entry["emissionColor"] = ArrayOf(light.m_EmissionColor);
  // Only the power of directional lights is scaled; the others keep theirs.
  entry["emissionValue"] = light.m_EmissionValue = static_cast<float>(
      rep->GetPhysicalPower() / (light.m_Type == DirectionalLight ? DirectionalPowerFactor : 1));

  QORLightSourceMode mode;
  rep->GetMode(mode);
  // The light's own frame is applied first and the placement after it, as the position stands in
  // the last row.
  const QORStrovLightInstanceRecord instance{ToNumbers(ToMatrix(GetFrame(*rep, light.m_Type)) * placement),
                                             m_StrovTemplate.AddLight(light), rep->GetShadowFlag() != 0,
                                             mode == QORLightSourceMode{LightFollowsCamera}};
  m_StrovTemplate.AddLightInstance(instance);
  // Stored at the index that AddLight gave rather than appended, so the entry and the record can't
  // drift apart.
  m_RootJson["lights"][instance.m_Light] = std::move(entry);
  VisJSONValue& placed = Append(m_RootJson["lightInstances"]);
  placed["light"] = instance.m_Light;
  placed["castShadows"] = instance.m_CastShadows;
  if (instance.m_CameraAligned) placed["cameraAligned"] = true;
  placed["matrix"] = ArrayOf(instance.m_Matrix);
  return true;
}

void SerializerCtx::TakeColorsOf(const QORSupport& support) {
  support.GetLetter().GetResultInfEnv();  // brings them up to date
  _colors = support.GetColorMap();
}

void SerializerCtx::TellLoss(const char* loss) {
  // A loss is printed once for each context, however many lights have it.
  if (_losses.insert(loss).second) std::printf("%s\n", loss);
}

void SerializerCtx::DeclareExtension(const char* name, bool isRequired) {
  VisJSONValue& used = m_RootJson["extensionsUsed"];
  // A name is listed only once, and a required extension appears in both lists.
  for (unsigned i = 0; i < used.Size(); ++i)
    if (used[i].AsString() == name) return;
  Append(used) = name;
  if (isRequired) Append(m_RootJson["extensionsRequired"]) = name;
}
