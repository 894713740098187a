/*
 * Fills the template from a package, whose manifest may be a named entry, a text, parsed JSON or
 * the front of a stream. Each way in sets m_PackageSize and ends in ReadSections, which reads the
 * sections in a fixed order and binds the binaries to their bytes midway. Bytes of entries and
 * streams are borrowed, so the caller's memory must outlive their use; external data is copied.
 */
#include <cstdio>
#include <cstring>

#include "Engine/VisJSON.h"
#include "exchange/QORStrovJSONReaderHelper.h"
#include "exchange/QORStrovPhysicalMaterialCB.h"
#include "exchange/QORStrovTemplate.h"

namespace {

void Borrow(QORStrovBinaryRecord& binary, const void* bytes) {
  // The record's pointer isn't const, hence the cast. The flag marks the bytes as the caller's.
  binary.m_Data = static_cast<char*>(const_cast<void*>(bytes));
  binary.m_IsBorrowed = true;
}

// All bytes of a widened text but the zeros. Usually these are every second one; four characters at once.
std::string Narrow(std::string_view wide) {
  constexpr uint64_t Upper = 0xFF00FF00FF00FF00, Highest = 0x0080008000800080, Lowest = 0x0001000100010001;
  std::string text(wide.size() / 2, 0);
  const size_t whole = text.size() / 4 * 4;
  uint64_t unusual = 0;
  for (size_t i = 0; i < whole; i += 4) {
    uint64_t four;
    std::memcpy(&four, wide.data() + 2 * i, sizeof four);
    // A zero character turns into 0xFFFF by the subtraction and shows its bit 0x80; ~four drops
    // characters that had this bit before. A borrow starts only at a zero, so it raises no false
    // alarm.
    unusual |= (four & Upper) | ((four - Lowest) & ~four & Highest);  // wide ones and zeros
    // Moves the low bytes together: "abcd" is 0x0064006300620061, becomes 0x0000646300006261 here
    // and 0x64636261 in the next step.
    four = (four | four >> 8) & 0x0000FFFF0000FFFF;
    const auto narrow = static_cast<uint32_t>(four | four >> 16);
    std::memcpy(text.data() + i, &narrow, sizeof narrow);
  }
  for (size_t i = whole; i < text.size(); ++i) {
    text[i] = wide[2 * i];
    unusual |= wide[2 * i + 1] != 0 || text[i] == 0;
  }
  // The quick result holds only if each second byte was zero and no character was. Otherwise the
  // zeros are taken out one by one, which leaves a text of single bytes as it was.
  if (unusual == 0 && wide.size() % 2 == 0) return text;
  text = wide;
  std::erase(text, 0);
  return text;
}

uint64_t GetSize(std::span<const StrovBlock> entries) {
  uint64_t size = 0;
  for (const StrovBlock& entry : entries) size += entry.data ? entry.size : 0;
  return size;
}

}  // namespace

bool QORStrovTemplate::ReadFromEntries(std::span<const StrovBlock> entries) {
  const auto manifest = std::ranges::find(entries, StrovManifestName, &StrovBlock::name);
  m_PackageSize = GetSize(entries);
  return manifest != entries.end() && manifest->data &&
         ReadText({static_cast<const char*>(manifest->data), manifest->size}, entries, nullptr);
}

bool QORStrovTemplate::ReadFromText(const std::string& manifest, std::span<const StrovBlock> entries) {
  m_PackageSize = manifest.size() + GetSize(entries);
  return ReadText(manifest, entries, nullptr);
}

bool QORStrovTemplate::ReadFromJSON(const VisJSONValue& root, std::span<const StrovBlock> entries) {
  m_PackageSize = GetSize(entries);
  QORStrovJSONReaderHelper helper(root, *this);
  return ReadSections(helper, entries, nullptr);
}

bool QORStrovTemplate::ReadFromStream(const char* stream, uint64_t size) {
  uint32_t length;
  if (!stream || size < sizeof length) return false;
  std::memcpy(&length, stream, sizeof length);
  // Subtracting can't wrap, as size is at least that of the length field.
  if (length > size - sizeof length) return false;
  m_PackageSize = size;
  // The blocks start after the padded manifest. The minimum gives an empty span if the stream ends
  // without that padding.
  const Bytes blocks = Bytes(stream, size).subspan(std::min(size, StrovPadded(sizeof length + length)));
  return ReadText(Narrow({stream + sizeof length, length}), {}, &blocks);
}

bool QORStrovTemplate::ReadText(const std::string& manifest, std::span<const StrovBlock> entries,
                                const Bytes* stream) {
  // These sections get lists of their own, which Parse and the helper share.
  VisJSONReader::LongList lists[] = {{"buffers"}, {"geometries"}, {"nodes"}};
  VisJSONValue root;
  if (!VisJSONReader::Parse(manifest, root, lists)) return false;
  QORStrovJSONReaderHelper helper(root, *this, lists);
  return ReadSections(helper, entries, stream);
}

bool QORStrovTemplate::ReadSections(QORStrovJSONReaderHelper& helper, std::span<const StrovBlock> entries,
                                    const Bytes* stream) {
  QORStrovPhysicalMaterialCB textures(*this);
  helper.SetMaterialCB(&textures);
  helper.ReadRoot();
  helper.ReadHeader();
  helper.ReadBinaries();
  helper.ReadBuffers();
  helper.ReadNodes();
  helper.ReadGeometries();
  // Damage found so far ends the reading before bytes are bound. Messages are printed at the end
  // and don't make it fail.
  if (helper.IsDamaged()) return false;
  // Materials need the bytes of their images.
  if (!(stream ? ResolveBinaries(*stream) : ResolveBinaries(entries))) return false;
  helper.ReadVertexLayouts();
  helper.ReadImages();
  helper.ReadTextures();
  helper.ReadDecalProjectors();
  helper.ReadMappingDescriptions();
  helper.ReadMaterialApplications();
  helper.ReadMaterials();
  helper.ReadLightInstances();
  helper.ReadLights();
  helper.ReadCameras();
  helper.ReadRenderFrames();
  helper.ReadActiveRenderFrame();
  helper.ReadAmbiance();
  PrintStrovProblems(helper.GetMessages());
  return true;
}

bool QORStrovTemplate::ResolveBinaries(std::span<const StrovBlock> entries) {
  std::unordered_map<std::string_view, const StrovBlock*> named;
  // If two entries have the same name, the first one counts.
  for (const StrovBlock& entry : entries) named.try_emplace(entry.name, &entry);
  for (QORStrovBinaryRecord& binary : m_Binaries) {
    if (!binary.m_ExtUri.empty()) {
      ResolveExternalBinary(binary);
    } else if (const auto found = named.find(binary.m_Uri); found != named.end() && binary.m_ByteLength > 0) {
      if (!found->second->data && found->second->size > 0) return false;  // it couldn't be read
      // The manifest may promise more than the entry holds: a length of 500 with an entry of 300
      // bytes becomes 300.
      binary.m_ByteLength = std::min<uint64_t>(binary.m_ByteLength, found->second->size);
      Borrow(binary, found->second->data);
    }
  }
  return true;
}

// Blocks in a stream have no names, so the order of m_Binaries decides which is whose. External
// binaries take no room in it.
bool QORStrovTemplate::ResolveBinaries(Bytes stream) {
  for (QORStrovBinaryRecord& binary : m_Binaries) {
    if (!binary.m_ExtUri.empty()) {
      ResolveExternalBinary(binary);
    } else if (binary.m_ByteLength < 0 || binary.m_ByteLength > std::ssize(stream)) {
      return false;
    } else {
      Borrow(binary, stream.data());
      // Moves on to the next block; the last one may lack its padding.
      stream = stream.subspan(std::min(stream.size(), StrovPadded(binary.m_ByteLength)));
    }
  }
  return true;
}

void QORStrovTemplate::ResolveExternalBinary(QORStrovBinaryRecord& binary) {
  // From here on, reports and notifications that use m_Uri name the external place.
  binary.m_Uri = binary.m_ExtUri;
  if (!m_Handler) {
    std::printf(
        "ERROR: External URI in specfied in binary, but no callback provided to handle external data "
        "loading.");
    return;
  }
  QORStrovBinaryBuffer request{nullptr, 0, binary.m_ExtUri.c_str()};
  m_Handler->OnExternalDataRequest(request);
  // Without an answer the record stays without bytes, and reading goes on.
  if (!request.data || request.size == 0) return;
  binary.m_Data = static_cast<char*>(::operator new(request.size));
  binary.m_ByteLength = static_cast<int64_t>(request.size);
  std::memcpy(binary.m_Data, request.data, request.size);
  // Images are budgeted against the size of the package, so bytes fetched from outside must count
  // as part of it.
  m_PackageSize += request.size;
}
