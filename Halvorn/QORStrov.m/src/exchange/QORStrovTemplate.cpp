/*
 * Keeps the records of an exchange document in sections and packs the bytes of its buffers into
 * larger binaries. Records refer to each other by index, so the Add operations look up a key first
 * and answer the former index for an equal record. Materials have no record here, only a number
 * from one shared counter. When writing, AddBinaryBuffer hands out room in a binary that stays
 * open for its kind and format, until CompactBinaries closes them all. When reading, bytes are
 * reached through GetBytes, which checks the range.
 */
#include "exchange/QORStrovTemplate.h"

#include <cstring>

#include "System/QORCheck.h"
#include "System/QORFiles.h"
#include "materials/QORGraphicMaterial.h"

using namespace strov;

namespace {

// Every field has a fixed size, so the joined bytes can't be split in two ways. Fields with
// padding must not go in whole, as its bytes may differ between equal values.
template <class... Fields>
std::string KeyOf(const Fields&... fields) {
  std::string key;
  (key.append(reinterpret_cast<const char*>(&fields), sizeof fields), ...);
  return key;
}

// The size is zeroed for all kinds but points, so that lines or triangles that differ only in it
// share one material.
std::string AttributeKey(const QORGraphicAttributeSet& attributes, int kind, float size) {
  return KeyOf(attributes, static_cast<char>(kind), kind == Points ? size : 0.f);
}

bool HasAttributeMaterial(int kind) {
  return WordOf(drawModeWords, kind) || kind == HandedDown;
}

template <class Map, class Key>
int IndexIn(const Map& map, const Key& key) {
  const auto found = map.find(key);
  return found == map.end() ? -1 : found->second;
}

// Answers the former block.
char* CutToLength(QORStrovBinaryRecord& binary) {
  // The block is cut to the bytes in use, and addresses into the old one no longer belong to the
  // binary. The caller must free the old block or use it again.
  auto* exact = static_cast<char*>(::operator new(binary.m_ByteLength));
  std::memcpy(exact, binary.m_Data, binary.m_ByteLength);
  return std::exchange(binary.m_Data, exact);
}

}  // namespace

QORStrovTemplate::QORStrovTemplate() = default;

// Borrowed blocks belong to the package that was read, and without ownership the others are left
// to the caller as well.
QORStrovTemplate::~QORStrovTemplate() {
  for (const QORStrovBinaryRecord& binary : m_Binaries)
    if (m_OwnsBinaryData && !binary.m_IsBorrowed) ::operator delete(binary.m_Data);
  for (const std::string& path : m_TemporaryFiles) QORDeleteFile(path.c_str());
}

QORStrovBinaryRecord* QORStrovTemplate::GetBinaryBuffer(int index) {
  return QORCheckTrue(index >= 0) && QORCheckTrue(index < std::ssize(m_Binaries)) ? &m_Binaries[index]
                                                                                  : nullptr;
}

QORStrovBufferRecord* QORStrovTemplate::GetBuffer(int index) {
  return QORCheckTrue(index >= 0) && QORCheckTrue(index < std::ssize(m_Buffers)) ? &m_Buffers[index]
                                                                                 : nullptr;
}

QORStrovGeometryRecord* QORStrovTemplate::GetGeometry(int index) {
  return QORCheckTrue(index >= 0) && QORCheckTrue(index < std::ssize(m_Geometries)) ? &m_Geometries[index]
                                                                                    : nullptr;
}

bool QORStrovTemplate::GetDrawingGroup(int index, const QORStrovGeometryRecord& geometry,
                                       QORStrovDrawingGroupRecord& group) {
  // The group stays untouched when the index is out of range.
  if (index < 0 || index >= std::ssize(geometry.m_DrawingGroups)) return false;
  group = geometry.m_DrawingGroups[index];
  return true;
}

int QORStrovTemplate::GetNodeEntry(int index, const QORStrovNodeRecord& node) {
  return index >= 0 && index < std::ssize(node.m_Entries) ? node.m_Entries[index] : -1;
}

QORStrovTemplate::Bytes QORStrovTemplate::GetBytes(int index, int64_t offset, int64_t length) const {
  const QORStrovBinaryRecord* binary = BinaryAt(index);
  // The offset is checked first, so that the subtraction can't go below zero, and no sum can
  // overflow. Of 100 bytes, offset 60 allows a length of 40 but not 41. A binary of unknown
  // length, -1, fails for any offset.
  if (!binary || !binary->m_Data || offset < 0 || length <= 0 || offset > binary->m_ByteLength ||
      length > binary->m_ByteLength - offset)
    return {};
  return {binary->m_Data + offset, static_cast<size_t>(length)};
}

QORStrovTemplate::Bytes QORStrovTemplate::GetBufferBytes(int index) const {
  const QORStrovBufferRecord* buffer = BufferAt(index);
  return buffer ? GetBytes(buffer->m_Binary, buffer->m_ByteOffset, buffer->m_Size) : Bytes();
}

QORStrovTemplate::Bytes QORStrovTemplate::GetImageBytes(int index) const {
  const QORStrovImageRecord* image = ImageAt(index);
  const QORStrovBinaryRecord* binary = image ? BinaryAt(image->m_Binary) : nullptr;
  if (!binary) return {};
  // A missing offset, -1, counts as 0, and a missing length takes that of the whole binary. Such a
  // length fits only with offset 0.
  return GetBytes(image->m_Binary, std::max(image->m_ByteOffset, 0),
                  image->m_ByteLength > 0 ? image->m_ByteLength : binary->m_ByteLength);
}

bool QORStrovTemplate::ReadPrimitiveRecords(int buffer, std::vector<QORStrovPrimitiveRecord>& records) const {
  const Bytes bytes = GetBufferBytes(buffer);
  // No bytes are fine only for a buffer that exists and is empty by its own size; a range that
  // can't be reached is a failure.
  if (bytes.empty()) return BufferAt(buffer) && BufferAt(buffer)->m_Size == 0;
  if (bytes.size() % sizeof(uint32_t) != 0) return false;
  // Records are appended to what the caller has. They are copied, since the bytes may lie at any
  // address. An incomplete record at the end is dropped: 36 bytes give two records of 16, and 4
  // are left over.
  for (size_t at = 0; at + sizeof records[0] <= bytes.size(); at += sizeof records[0])
    std::memcpy(&records.emplace_back(), &bytes[at], sizeof records[0]);
  return true;
}

template <class Record, class Map, class Key>
int QORStrovTemplate::AddOnce(Section<Record>& section, const Record& record, Map& index, const Key& key) {
  // The count is the index that the record gets if it is new, so it must be taken before the
  // record is appended.
  const auto [place, isNew] = index.try_emplace(key, Count(section));
  if (isNew) section.push_back(record);
  return place->second;
}

int QORStrovTemplate::AddImage(const QORStrovImageRecord& i) {
  // Name and usage aren't compared; those of the first image stay.
  return AddOnce(m_Images, i, m_ImageIndex,
                 KeyOf(i.m_Binary, i.m_ByteOffset, i.m_ByteLength, i.m_Format, i.m_Uid));
}

int QORStrovTemplate::AddTexture(const QORStrovTextureRecord& t) {
  const QORStrovMappingRecord& mapping = t.m_Mapping;
  return AddOnce(
      m_Textures, t, m_TextureIndex,
      KeyOf(t.m_HasBorderColor, t.m_HasMapping, t.m_Image, t.m_MinFilter, t.m_MagFilter, t.m_WrapS, t.m_WrapT,
            t.m_BorderColor, mapping.m_HasOperator, mapping.m_UVTransform, mapping.m_Operator));
}

int QORStrovTemplate::AddLight(const QORStrovLightRecord& l) {
  return AddOnce(
      m_Lights, l, m_LightIndex,
      KeyOf(l.m_Type, l.m_EmissionColor, l.m_EmissionValue, l.m_Image, l.m_CutoffAngle, l.m_FalloffAngle,
            l.m_SphereRadius, l.m_DiskRadius, l.m_Width, l.m_Height, l.m_TubeWidth, l.m_TubeRadius) +
          l.m_Name);
}

int QORStrovTemplate::AddLightInstance(const QORStrovLightInstanceRecord& i) {
  return AddOnce(m_LightInstances, i, m_LightInstanceIndex, KeyOf(i.m_Matrix, i.m_Light, i.m_CastShadows));
}

int QORStrovTemplate::AddVertexLayout(const QORStrovVertexLayout& layout) {
  return AddOnce(m_VertexLayouts, layout, m_VertexLayoutIndex, layout);
}

int QORStrovTemplate::FindVertexLayout(const QORStrovVertexLayout& layout) const {
  return IndexIn(m_VertexLayoutIndex, layout);
}

int QORStrovTemplate::AddKeyedNode(QORStrovNodeRecord node, uint64_t key) {
  // The count is the index that AddNode is about to give, so the key goes in first. A node with a
  // known key is still added, but FindNode keeps answering the earlier one.
  m_NodeKeys.try_emplace(key, GetNodeCount());
  return AddNode(std::move(node));
}

int QORStrovTemplate::FindNode(uint64_t key) const {
  return IndexIn(m_NodeKeys, key);
}

int QORStrovTemplate::AddAttributeMaterial(const QORGraphicAttributeSet& attributes, int kind, float size) {
  // Kinds without a material to share take a new number at each call, and FindAttributeMaterial
  // answers -1 for them.
  if (!HasAttributeMaterial(kind)) return m_MaterialIdCount++;
  const auto [place, isNew] =
      m_AttributeMaterials.try_emplace(AttributeKey(attributes, kind, size), m_MaterialIdCount);
  // The number is used up only by a new key. With the counter at 5, a new set gets 5 and leaves 6;
  // the same set again gets 5 and the counter stays.
  m_MaterialIdCount += isNew;
  return place->second;
}

int QORStrovTemplate::FindAttributeMaterial(const QORGraphicAttributeSet& attributes, int kind,
                                            float size) const {
  return HasAttributeMaterial(kind) ? IndexIn(m_AttributeMaterials, AttributeKey(attributes, kind, size))
                                    : -1;
}

int QORStrovTemplate::AddMaterialObject(QORGraphicMaterial* material, bool twoSided) {
  // The address is the key, not the content. One material gets two numbers when it is used both
  // one-sided and two-sided.
  const auto [place, isNew] = m_MaterialObjects.try_emplace(KeyOf(material, twoSided), m_MaterialIdCount);
  m_MaterialIdCount += isNew;
  if (isNew) m_HeldMaterials.push_back(QORHold(material));
  return place->second;
}

int QORStrovTemplate::FindMaterialObject(const QORGraphicMaterial* material, bool twoSided) const {
  return IndexIn(m_MaterialObjects, KeyOf(material, twoSided));
}

char* QORStrovTemplate::AddBinaryBuffer(QORStrovBufferRecord& ioBuffer) {
  if (!QORCheckTrue(ioBuffer.m_Size > 0)) return nullptr;
  // Images and buffers that reach the maximum get a block of their own. With the initial maximum
  // of 0, that is every buffer.
  const bool isShared = ioBuffer.m_Kind != ImageData && ioBuffer.m_Size < m_MaxBinarySize;
  std::map<int32_t, int>& open = m_PackingMaps[ioBuffer.m_Kind];
  QORStrovBinaryRecord binary;
  if (const int index = IndexIn(open, ioBuffer.m_Format); isShared && index >= 0) {
    QORStrovBinaryRecord& current = m_Binaries[index];
    if (current.m_ByteLength + ioBuffer.m_Size < m_MaxBinarySize) {
      ioBuffer.m_Binary = index;
      // The former length becomes the offset: at 600 bytes, a buffer of 100 goes to 600 and the
      // length grows to 700.
      ioBuffer.m_ByteOffset = std::exchange(current.m_ByteLength, current.m_ByteLength + ioBuffer.m_Size);
      return current.m_Data + ioBuffer.m_ByteOffset;
    }
    // One that is nearly full isn't worth the copy.
    if (current.m_ByteLength < m_MaxBinarySize - m_MaxBinarySize / 8) binary.m_Data = CutToLength(current);
  }
  if (!binary.m_Data)
    binary.m_Data = static_cast<char*>(::operator new(isShared ? m_MaxBinarySize : ioBuffer.m_Size));
  binary.m_ByteLength = ioBuffer.m_Size;
  // The counter also moves on past a taken name, so the loop ends at the first free one.
  do {
    binary.m_Uri = std::string(bufferKindWords[ioBuffer.m_Kind]) + '_' +
                   std::to_string(m_BinaryCounters[ioBuffer.m_Kind]++) + ".bin";
  } while (m_TakenNames.contains(binary.m_Uri));
  ioBuffer.m_Binary = Add(m_Binaries, binary);
  ioBuffer.m_ByteOffset = 0;
  // The new binary replaces the former one, which takes no more buffers.
  if (isShared) open[ioBuffer.m_Format] = ioBuffer.m_Binary;
  return binary.m_Data;
}

int QORStrovTemplate::AddExternalBinary(const std::string& uri, int64_t length) {
  QORStrovBinaryRecord binary;
  binary.m_ExtUri = uri;
  binary.m_ByteLength = length;
  return Add(m_Binaries, binary);
}

void QORStrovTemplate::CompactBinaries() {
  for (auto& open : m_PackingMaps) {
    for (const auto& [format, index] : open) ::operator delete(CutToLength(m_Binaries[index]));
    // The blocks have no spare room now, so later buffers must start new binaries.
    open.clear();
  }
}
