#pragma once

#include <span>
#include <string>
#include <vector>

#include "Engine/VisJSON.h"
#include "exchange/QORStrovTemplate.h"

class QORPhysicalMaterialCB;

// Prints them under their heading, if there are any.
QOR_EXPORT void PrintStrovProblems(const std::vector<std::string>& messages);

// Turns the sections of a manifest into the records of a document. It never gives up: a key that is missing
// or malformed becomes a message, and its value keeps the default. Indices are stored as they come.
class QOR_EXPORT QORStrovJSONReaderHelper {
 public:
  using LongLists = std::span<const VisJSONReader::LongList>;

  // Nodes, buffers and geometries may be long lists, of which all processors read a part.
  QORStrovJSONReaderHelper(const VisJSONValue& root, QORStrovTemplate& document, LongLists lists = {})
      : m_StrxTemplate(document), m_ManifestRoot(root), m_LongLists(lists) {}

  void SetMaterialCB(QORPhysicalMaterialCB* callback) { m_MaterialCB = callback; }
  const std::vector<std::string>& GetMessages() const { return m_Messages; }
  // Whether an element of a long list was no valid JSON.
  bool IsDamaged() const { return m_IsDamaged; }

  // Each answers whether its section was read to the end. The header tells which of the later ones exist.
  bool ReadRoot();
  bool ReadHeader();
  bool ReadBinaries();
  bool ReadBuffers();
  bool ReadVertexLayouts();
  bool ReadImages();
  bool ReadTextures();
  bool ReadNodes();
  bool ReadDecalProjectors();
  bool ReadMappingDescriptions();
  bool ReadMaterialApplications();
  bool ReadMaterials();
  bool ReadGeometries();
  bool ReadLightInstances();
  bool ReadLights();
  bool ReadCameras();
  bool ReadRenderFrames();
  bool ReadActiveRenderFrame();
  bool ReadAmbiance();

 private:
  using Json = const VisJSONValue&;
  using Key = std::string_view;
  enum Need : bool { Optional, Mandatory };
  enum OnFailure : bool { Stop, Skip };

  template <class Record>
  bool ReadSection(Key name, Need need, QORStrovTemplate::Section<Record>& records,
                   bool (QORStrovJSONReaderHelper::*read)(Json, Record&), OnFailure onFailure = Stop) {
    Json section = GetObjectMember(m_ManifestRoot, name);
    if (!section) return need == Mandatory && ReportMissingSection(name);
    if (!CheckSectionArray(section, name)) return false;
    for (unsigned i = 0, count = section.Size(); i < count; ++i) {
      if ((this->*read)(section[i], records.emplace_back())) continue;
      records.pop_back();
      if (onFailure == Stop) return false;
    }
    return true;
  }

  // The same for a section that may be a long list.
  template <class Record>
  bool ReadLongSection(Key name, QORStrovTemplate::Section<Record>& records,
                       bool (QORStrovJSONReaderHelper::*read)(Json, Record&));

  // These two answer false.
  bool AddMessage(Key subject, Key text = {});
  bool ReportMissingSection(Key name);

  // Those that answer false leave the value alone.
  bool CheckSectionArray(Json section, Key name);
  bool ReadIntElement(Json element, int32_t& value);
  void ReadIntElements(Json array, std::vector<int32_t>& values);
  Json GetMember(Json object, Key key, Need need);
  Json GetObjectMember(Json parent, Key key);
  Json GetArrayMember(Json object, Key key, Need need = Optional);
  bool GetBool(Json object, Key key, bool& value, Need need = Optional);
  bool GetInt(Json object, Key key, int32_t& value, Need need = Optional);
  bool GetInt64(Json object, Key key, int64_t& value, Need need = Optional);
  bool GetFloat(Json object, Key key, float& value, Need need = Optional);
  bool GetString(Json object, Key key, std::string& value, Need need = Optional);
  // True also for a word that is not among them.
  bool GetWord(Json object, Key key, strov::Words words, int32_t& code, Need need = Optional);
  bool GetFloatArray(Json object, Key key, std::span<float> values, Need need = Optional);
  bool GetDoubleArray(Json object, Key key, std::span<double> values, Need need = Optional);
  template <class Number>
  bool GetNumbers(Json object, Key key, std::span<Number> values, Need need);

  bool ReadBinary(Json entry, QORStrovBinaryRecord& binary);
  bool ReadBuffer(Json entry, QORStrovBufferRecord& buffer);
  int32_t ReadGeometricType(Json entry, int32_t mode);
  bool ReadVertexLayout(Json entry, QORStrovVertexLayout& layout);
  bool ReadVertexAttribute(Json entry, QORStrovVertexAttributeRecord& attribute);
  bool ReadImage(Json entry, QORStrovImageRecord& image);
  bool ReadGeometry(Json entry, QORStrovGeometryRecord& geometry);
  bool ReadDrawingGroup(Json entry, QORStrovDrawingGroupRecord& group);
  void ReadBoundingSphere(Json entry, QORStrovBounds& bounds);
  void ReadBoundingBox(Json entry, QORStrovBounds& bounds);
  bool ReadNode(Json entry, QORStrovNodeRecord& node);

  bool ReadTexture(Json entry, QORStrovTextureRecord& texture);
  bool ReadMapping(Json entry, QORStrovMappingRecord& mapping);
  void ReadOperator(Json entry, QORStrovOperatorRecord& projection);
  bool ReadDecalProjector(Json entry, QORStrovDecalProjectorRecord& projector);
  bool ReadMaterialApplication(Json entry, QORStrovMaterialApplicationRecord& application);
  bool ReadMaterialEntry(Json entry, QORStrovMaterialRecord& material);
  bool ReadMaterial(Json entry, QORStrovMaterialRecord& material, bool inExtension);
  void ReadParameters(Json entry, QORStrovMaterialRecord& material);
  void ReadPhongAttributes(Json entry, QORStrovMaterialRecord& material);
  QORTexturePixelImage* ReadLightMap(Json entry, bool keepAlpha);

  bool ReadLightInstance(Json entry, QORStrovLightInstanceRecord& instance);
  bool ReadLight(Json entry, QORStrovLightRecord& light);
  bool ReadCamera(Json entry, QORStrovCameraRecord& camera);
  void Read3DCamera(Json entry, QORStrovCameraRecord& camera);
  void ReadToneMapper(Json entry, QORStrovCameraRecord& camera);
  void ReadPostEffects(Json entry, QORStrovCameraRecord& camera);
  bool ReadRenderFrame(Json entry, QORStrovRenderFrameRecord& frame);
  bool ReadBackground(Json entry, QORStrovAmbianceRecord& ambiance);
  bool ReadBackgroundGeometry(Json entry, QORStrovAmbianceRecord& ambiance);
  bool ReadGround(Json entry, QORStrovAmbianceRecord& ambiance);
  bool ReadAmbianceLights(Json entry, QORStrovAmbianceRecord& ambiance);
  void ReadRenderSettings(Json entry, QORStrovAmbianceRecord& ambiance);

  std::vector<std::string> m_Messages;
  std::map<int, QORHolder<QORTexturePixelImage>> m_LightMaps;  // by image, of those that come through files
  float m_FormatVersion = 0;
  QORPhysicalMaterialCB* m_MaterialCB = nullptr;
  QORStrovTemplate& m_StrxTemplate;
  Json m_ManifestRoot;
  const LongLists m_LongLists;
  bool m_IsDamaged = false;
};
