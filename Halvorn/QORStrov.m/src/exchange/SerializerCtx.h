#pragma once

#include <map>
#include <set>
#include <string_view>

#include "System/QORHolder.h"
#include "System/QORUnicodeString.h"
#include "exchange/QORExportToStrov.h"
#include "exchange/QORStrovTemplate.h"
#include "exchange/StrovJSON.h"
#include "materialmodels/QORPhysicalMaterialCB.h"

class QOR4x4Matrix;
class QORColorMap;
class QORIPhysicalMaterial;
class QORPhysicalMaterialHolder;
class QORString;
class QORVisPostEffects;
class VisMaterialApplication;

// One document while it is written: its records, its manifest, and the writers of all but geometry. Writers
// that answer an int give the index of their entry, or -1.
class QOR_EXPORT SerializerCtx {
 public:
  // Writes the header.
  explicit SerializerCtx(const QORStrovExportSettings& settings, QORIStrovHandler* handler = nullptr);
  ~SerializerCtx();

  // Numbers of colours mean what this support shows; without one, what a new support shows. It must stay.
  void TakeColorsOf(const QORSupport& support);

  const QORStrovExportSettings& GetSettings() const { return _settings; }
  float GetVersion() const { return _settings.version; }
  bool ExportsMaterialApplications() const;

  // The kind of a document of single items.
  void SetContent(const char* kind) { m_RootJson["header"]["content"] = kind; }
  void DeclareExtension(const char* name, bool isRequired);
  // Prints once what the document can't hold.
  void TellLoss(const char* loss);
  // Of the picture of a plain material, by its mapping function.
  const char* ChoosePictureKey(int mapping);

  // Completes the manifest, and answers its text.
  std::string Finish();
  std::vector<StrovBlock> GetBlocks() const;
  // Appends those that have data, which are the caller's from now on.
  void TakeBlocks(QORExportToStrov::Buffers& blocks);

  int WriteVertexLayout(const QORStrovVertexLayout& layout);
  // False for a rep that is no light, or of a kind that documents don't have.
  bool WriteLight(QORRep* rep, const QOR4x4Matrix& placement);

  // The main 3D viewpoint of the support, if it has one.
  void WriteCameras(const QORSupport& support);
  void Write3DCamera(const QORSupport& support, QOR3DViewpoint& viewpoint);
  void Write2DCamera(const QOR2DViewpoint& viewpoint);
  void WritePostEffects(VisJSONValue& camera, const QORVisPostEffects& effects);
  // After all other lights.
  void WriteAmbiance(const QORVisAmbiance& ambiance);
  void WritePreconvolvedIBL(const QORVisAmbiance& ambiance);

  // The kind is a strov::DrawMode, or HandedDown.
  int WriteAttributeMaterial(const QORGraphicAttributeSet& attributes, int kind, float pointSize = 0);
  int WriteGraphicMaterial(QORGraphicMaterial* material, bool twoSided);
  int WriteMaterialApplication(const VisMaterialApplication* application, bool twoSided);
  int AppendMaterial(VisJSONValue entry);
  // The content of a document: with layers, inheritance and decals, or the bare materials.
  void WriteMaterialApplications(const std::vector<QORMaterialApplication*>& applications);
  void WriteMaterials(const std::vector<QORMaterialApplication*>& applications);
  // The name of the texture coordinates that a material, if any, takes in place of the default ones and of
  // those of a light map, or null.
  static QORUnicodeString FindOwnSet(const VisMaterialApplication* material,
                                     const QORUnicodeString& lightMapSet = {});
  // The one that renders show of the candidate below the current one. Either may be null.
  static const VisMaterialApplication* SelectMaterialApplication(const VisMaterialApplication* candidate,
                                                                 const VisMaterialApplication* current);
  // What renders show on a rep of its own material and of that above it. Either may be null. Where the one
  // above covers the other, it lies by the texture coordinates that this one names.
  const VisMaterialApplication* CombineMaterials(const VisMaterialApplication* own,
                                                 const VisMaterialApplication* above);
  // A copy that takes this set of texture coordinates.
  static QORHolder<VisMaterialApplication> CopyWithSet(const VisMaterialApplication& material,
                                                       const QORUnicodeString& set);

  // Equal ones are written once.
  int WriteTexture(const QORStrovTextureRecord& texture);
  int WriteLightMap(const IVisTexturePtr& texture);
  static void WriteMapping(const QORStrovMappingRecord& mapping, VisJSONValue& entry);
  static void WriteOperator(const QORStrovOperatorRecord& projection, VisJSONValue& entry);

  // An image that PNG and JPEG can't hold takes another format.
  int WritePixelImage(const QORPixelImage* image, strov::ImageFormat format = strov::PNG);
  int WriteImageFile(const QORString& path);
  int WriteTextureImage(const IVisTexturePtr& texture, bool keepAlpha, const std::string& name = {});
  // As the object's "image".
  void SetTextureImage(const IVisTexturePtr& texture, VisJSONValue& object);

  QORStrovTemplate m_StrovTemplate;
  VisJSONValue m_RootJson;

 private:
  int WritePhysicalMaterial(QORPhysicalMaterialHolder& holder, bool twoSided);
  void WritePhysicalTexture(const QORPhysicalMaterialWriteCB::TextureHandler& handler,
                            const QORIPhysicalMaterial& material);
  void WritePlainMaterial(const QORGraphicMaterial& material, VisJSONValue& entry);

  int WriteImageData(QORStrovTemplate::Bytes bytes, int format,
                     const QORStrovImageNotification& notification);
  // True when the handler has taken the image over.
  bool Notify(QORStrovImageNotification& notification) const;
  void WriteLambertLevel(VisJSONValue& extension, QORPixelImage& source);
  void WriteGGXLevels(VisJSONValue& extension, QORPixelImage& source);
  void WriteBackground(const QORVisAmbiance& ambiance, VisJSONValue& entry);
  void WriteGround(const QORVisAmbiance& ambiance, VisJSONValue& entry);
  void WriteEnvironmentLight(const QORVisAmbiance& ambiance, VisJSONValue& entry);
  void WriteDirectionalLights(const QORVisAmbiance& ambiance, VisJSONValue& entry);

  QORStrovExportSettings _settings;
  QORIStrovHandler* _handler;
  const QORColorMap* _colors;
  std::unordered_map<std::string, int> _visMaterials;     // by QORKeyOfMaterialLook
  std::unordered_map<std::string, int> _materialEntries;  // by their text
  // By what they are copies of, and their texture coordinates.
  std::map<std::pair<const VisMaterialApplication*, QORUnicodeString>, QORHolder<VisMaterialApplication>>
      _combined;
  std::set<std::string_view> _losses;
};
