#pragma once

#include <deque>
#include <functional>
#include <set>
#include <span>
#include <string_view>
#include <unordered_map>

#include "exchange/QORIStrovHandler.h"
#include "exchange/QORStrovStructs.h"
#include "exchange/StrovContainer.h"
#include "exchange/StrovImageBudget.h"
#include "graph/QORGraphicAttributeSet.h"

class QORGraphicMaterial;
class QORStrovJSONReaderHelper;

// An exchange document in memory: a list of records for each section of the manifest. The manifest reader
// appends to the lists, the exporter goes through the Add operations. It serves one thread.
class QOR_EXPORT QORStrovTemplate {
 public:
  using Bytes = std::span<const char>;
  // Records keep their addresses while others are added.
  template <class Record>
  using Section = std::deque<Record>;

  QORStrovTemplate();
  ~QORStrovTemplate();
  QORStrovTemplate(const QORStrovTemplate&) = delete;
  QORStrovTemplate& operator=(const QORStrovTemplate&) = delete;

  // Reading, once. False without a manifest that parses, and when a block that it names has no data or goes
  // on behind the end of the stream; what is wrong inside it is printed. The bytes that are handed in are not
  // copied, and must live as long as the document.
  bool ReadFromEntries(std::span<const StrovBlock> entries);
  // Of a manifest that isn't among the entries.
  bool ReadFromText(const std::string& manifest, std::span<const StrovBlock> entries);
  bool ReadFromStream(const char* stream, uint64_t size);
  bool ReadFromJSON(const VisJSONValue& root, std::span<const StrovBlock> entries);
  // How many bytes were read, to judge what may be allocated for them.
  uint64_t GetPackageSize() const { return m_PackageSize; }

  // Null for an index out of range.
  const QORStrovBinaryRecord* BinaryAt(int i) const { return At(m_Binaries, i); }
  const QORStrovNodeRecord* GetNode(int i) const { return At(m_Nodes, i); }
  const QORStrovBufferRecord* BufferAt(int i) const { return At(m_Buffers, i); }
  const QORStrovGeometryRecord* GeometryAt(int i) const { return At(m_Geometries, i); }
  const QORStrovMaterialRecord* MaterialAt(int i) const { return At(m_Materials, i); }
  const QORStrovMaterialApplicationRecord* MaterialApplicationAt(int i) const {
    return At(m_MaterialApplications, i);
  }
  const QORStrovMappingRecord* MappingAt(int i) const { return At(m_Mappings, i); }
  const QORStrovImageRecord* ImageAt(int i) const { return At(m_Images, i); }
  const QORStrovTextureRecord* TextureAt(int i) const { return At(m_Textures, i); }
  const QORStrovVertexLayout* VertexLayoutAt(int i) const { return At(m_VertexLayouts, i); }
  const QORStrovLightInstanceRecord* LightInstanceAt(int i) const { return At(m_LightInstances, i); }
  const QORStrovLightRecord* LightAt(int i) const { return At(m_Lights, i); }
  const QORStrovCameraRecord* CameraAt(int i) const { return At(m_Cameras, i); }
  const QORStrovDecalProjectorRecord* DecalProjectorAt(int i) const { return At(m_DecalProjectors, i); }
  const QORStrovAmbianceRecord* GetAmbiance() const { return m_pAmbiance.get(); }
  // These report it, too.
  QORStrovBinaryRecord* GetBinaryBuffer(int index);
  QORStrovBufferRecord* GetBuffer(int index);
  QORStrovGeometryRecord* GetGeometry(int index);

  int GetBinaryCount() const { return Count(m_Binaries); }
  int GetNodeCount() const { return Count(m_Nodes); }
  int GetBufferCount() const { return Count(m_Buffers); }
  int GetGeometryCount() const { return Count(m_Geometries); }
  int GetMaterialCount() const { return Count(m_Materials); }
  int GetMaterialApplicationCount() const { return Count(m_MaterialApplications); }
  int GetImageCount() const { return Count(m_Images); }
  int GetTextureCount() const { return Count(m_Textures); }
  int GetLightInstanceCount() const { return Count(m_LightInstances); }
  int GetCameraCount() const { return Count(m_Cameras); }
  int GetRenderFrameCount() const { return Count(m_RenderFrames); }

  static bool GetDrawingGroup(int index, const QORStrovGeometryRecord& geometry,
                              QORStrovDrawingGroupRecord& group);
  static int GetNodeEntry(int index, const QORStrovNodeRecord& node);

  // The only ways to the bytes of a document that was read: empty unless the whole range is there. They may
  // lie at any address.
  Bytes GetBufferBytes(int buffer) const;
  Bytes GetImageBytes(int image) const;
  // Also empty once the images of the package have taken too much.
  Bytes GetBytesToDecode(int image) const;
  bool ReadPrimitiveRecords(int buffer, std::vector<QORStrovPrimitiveRecord>& records) const;

  // Images as textures; empty when there is none. The handler may supply one first.
  IVisTexturePtr GetTexture(int image, bool keepAlpha);
  bool IsBasisImage(int image) const { return ImageAt(image) && ImageAt(image)->m_Format == strov::Basis; }
  bool IsDDSImage(int image) const { return ImageAt(image) && ImageAt(image)->m_Format == strov::DDS; }
  IVisTexturePtr LoadBasisTexture(int image) const;
  IVisTexturePtr LoadDDSTexture(int image) const;
  // Images as pixels, with a reference for the caller; null when there are none.
  QORPixelImage* DecodeImage(int image, bool keepAlpha) const;
  QORPixelImage* GetTexturePixelImage(int texture, bool keepAlpha);
  QORTexturePixelImage* GetTextureImage(int texture, bool keepAlpha);
  // By the extension of its name.
  static QORPixelImage* ReadImageFile(const std::string& path);
  // A private file with the bytes, which is removed with the document; empty when it can't be written.
  std::string WriteTemporaryFile(Bytes bytes, const char* extension) const;

  // Writing. Each answers the index of the record.
  int AddBuffer(const QORStrovBufferRecord& buffer) { return Add(m_Buffers, buffer); }
  int AddCamera(const QORStrovCameraRecord& camera) { return Add(m_Cameras, camera); }
  int AddGeometry(QORStrovGeometryRecord geometry) { return Add(m_Geometries, std::move(geometry)); }
  int AddNode(QORStrovNodeRecord node) { return Add(m_Nodes, std::move(node)); }
  int AddRenderFrame(const QORStrovRenderFrameRecord& frame) { return Add(m_RenderFrames, frame); }
  // These keep equal records once.
  int AddImage(const QORStrovImageRecord& image);
  int AddTexture(const QORStrovTextureRecord& texture);
  int AddLight(const QORStrovLightRecord& light);
  int AddLightInstance(const QORStrovLightInstanceRecord& instance);
  int AddVertexLayout(const QORStrovVertexLayout& layout);
  int FindVertexLayout(const QORStrovVertexLayout& layout) const;
  // The first node of a key is the one that is found.
  int AddKeyedNode(QORStrovNodeRecord node, uint64_t key);
  int FindNode(uint64_t key) const;

  // Materials are only numbered, in the order of their entries. The kind is a strov::DrawMode; the size
  // counts for points.
  int AddAttributeMaterial(const QORGraphicAttributeSet& attributes, int kind, float size);
  int FindAttributeMaterial(const QORGraphicAttributeSet& attributes, int kind, float size) const;
  int AddMaterialObject(QORGraphicMaterial* material, bool twoSided);
  int FindMaterialObject(const QORGraphicMaterial* material, bool twoSided) const;
  int NewMaterialNumber() { return m_MaterialIdCount++; }
  int GetMaterialIdCount() const { return m_MaterialIdCount; }

  // Small buffers of one kind and format share a binary, which stays below this size.
  void SetMaxBinarySize(uint32_t size) { m_MaxBinarySize = size; }
  // Sets the binary and the offset of the buffer, and answers where its bytes go; null when it has none. The
  // place is good until the next call.
  char* AddBinaryBuffer(QORStrovBufferRecord& buffer);
  // A binary that lies outside the package; its length may be unknown, -1.
  int AddExternalBinary(const std::string& uri, int64_t length);
  // Cuts the binaries that are still open to their length.
  void CompactBinaries();
  // Without, the blocks are somebody else's to free with `::operator delete`.
  void SetOwnsBinaryData(bool owns) { m_OwnsBinaryData = owns; }

  // Equal pictures share the image that is added for the first one. They have one key, and equal textures or
  // none. -1 for a failure.
  using PictureKey = std::vector<uint64_t>;
  int AddPictureOnce(const PictureKey& key, const IVisTexturePtr& texture,
                     const std::function<int()>& addImage);
  // Writes the texture once, unless the handler has taken it over: in this format, or in the one that it
  // needs.
  int AddImageFromTexture(const IVisTexturePtr& texture, bool keepAlpha, VisJSONValue& images,
                          const QORStrovImageNotification& notification,
                          strov::ImageFormat format = strov::PNG);
  // Stores the bytes, if any, and gives a new image its name and its entry.
  int AddImageEntry(QORStrovImageRecord image, Bytes bytes, VisJSONValue& images);

  QORStrovHeader m_Header;
  std::set<std::string> m_TakenNames;  // of blocks that those of the document join
  int32_t m_Root = -1;
  int32_t m_ActiveRenderFrame = -1;
  Section<QORStrovBinaryRecord> m_Binaries;
  Section<QORStrovNodeRecord> m_Nodes;
  Section<QORStrovBufferRecord> m_Buffers;
  Section<QORStrovGeometryRecord> m_Geometries;
  Section<QORStrovMaterialRecord> m_Materials;
  Section<QORStrovMaterialApplicationRecord> m_MaterialApplications;
  Section<QORStrovMappingRecord> m_Mappings;
  Section<QORStrovImageRecord> m_Images;
  Section<QORStrovTextureRecord> m_Textures;
  Section<QORStrovVertexLayout> m_VertexLayouts;
  Section<QORStrovLightInstanceRecord> m_LightInstances;
  Section<QORStrovLightRecord> m_Lights;
  Section<QORStrovCameraRecord> m_Cameras;
  Section<QORStrovRenderFrameRecord> m_RenderFrames;
  Section<QORStrovDecalProjectorRecord> m_DecalProjectors;
  std::unique_ptr<QORStrovAmbianceRecord> m_pAmbiance;
  QORIStrovHandler* m_Handler = nullptr;

 private:
  // From the bytes of the fields that are compared, so that a number that is none equals itself.
  using Index = std::unordered_map<std::string, int>;
  using ImageKey = std::pair<int, bool>;  // an image, and whether it keeps its alpha

  template <class Record>
  static int Count(const Section<Record>& section) {
    return static_cast<int>(section.size());
  }
  template <class Record>
  static const Record* At(const Section<Record>& section, int index) {
    return index >= 0 && index < Count(section) ? &section[index] : nullptr;
  }
  template <class Record>
  static int Add(Section<Record>& section, Record record) {
    section.push_back(std::move(record));
    return Count(section) - 1;
  }
  template <class Record, class Map, class Key>
  static int AddOnce(Section<Record>& section, const Record& record, Map& index, const Key& key);

  Bytes GetBytes(int binary, int64_t offset, int64_t length) const;

  IVisTexturePtr MakeTexture(int image, bool keepAlpha) const;
  QORPixelImage* ReadImageFromTemporaryFile(Bytes bytes, const char* extension) const;

  bool ReadText(const std::string& manifest, std::span<const StrovBlock> entries, const Bytes* stream);
  bool ReadSections(QORStrovJSONReaderHelper& helper, std::span<const StrovBlock> entries,
                    const Bytes* stream);
  bool ResolveBinaries(std::span<const StrovBlock> entries);
  bool ResolveBinaries(Bytes stream);
  void ResolveExternalBinary(QORStrovBinaryRecord& binary);

  Index m_ImageIndex, m_TextureIndex, m_LightIndex, m_LightInstanceIndex;
  Index m_AttributeMaterials, m_MaterialObjects;
  std::vector<QORHolder<QORGraphicMaterial>> m_HeldMaterials;  // so that no other takes their address
  int m_MaterialIdCount = 0;
  std::map<QORStrovVertexLayout, int> m_VertexLayoutIndex;
  std::unordered_map<uint64_t, int> m_NodeKeys;
  std::multimap<PictureKey, std::pair<IVisTexturePtr, int>> m_ImageOfPicture;

  std::map<int32_t, int> m_PackingMaps[strov::BufferKindCount];  // the open binary of each format
  uint32_t m_BinaryCounters[strov::BufferKindCount] = {};
  uint32_t m_MaxBinarySize = 0;
  bool m_OwnsBinaryData = true;

  uint64_t m_PackageSize = 0;
  mutable StrovImageBudget m_ImageBudget;
  std::map<ImageKey, IVisTexturePtr> m_TextureCache;
  std::map<ImageKey, QORHolder<QORPixelImage>> m_PixelImageCache;
  std::map<ImageKey, QORHolder<QORTexturePixelImage>> m_TextureImageCache;
  mutable std::vector<std::string> m_TemporaryFiles;
};
