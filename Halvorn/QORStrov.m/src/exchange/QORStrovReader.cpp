/*
 * Turns packages, streams and manifests into scenes or lists of single items. A scene is read into
 * a QORStrovTemplate, from which the builder makes the reps, while ambiance, viewpoint and effects
 * wait in members until an Open with outputs hands them out. Single items go through Load or
 * ReadText, which send unit documents to a reader of their own and the rest through template and
 * builder. Blocks only point to their data, so whatever owns the bytes must outlive the building.
 * IsRead wraps the public entries that take text, files or streams, and reports a failure.
 */
#include "exchange/QORStrovReader.h"

#include <iostream>
#include <set>

#include "Engine/VisJSON.h"
#include "System/QORCheck.h"
#include "System/QORFiles.h"
#include "System/QORSysZipFile.h"
#include "ambiance/QORVisAmbiance.h"
#include "ambiance/QORVisPostEffects.h"
#include "exchange/QORStrovSceneGraphBuilder.h"
#include "exchange/QORStrovUnitCallbackHandler.h"
#include "format/GuardMemory.h"
#include "materials/QORMaterialApplication.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DLightSourceRep.h"
#include "textures/IVisTexture.h"
#include "units/UnitImport.h"
#include "viewpoint/QOR2DViewpoint.h"
#include "viewpoint/QOR3DViewpoint.h"

using Builder = QORStrovSceneGraphBuilder;

namespace {

// All entries of a zip file, inflated. One that is damaged has no data, or is an empty manifest.
class Package {
 public:
  // Never fails by itself: if the file can't be opened as a zip, isZip is false and there are no
  // entries. Open then tries it as a stream file.
  explicit Package(const char* path) {
    QORSysZipFile zip;
    std::vector<std::string> names;
    std::vector<uint64_t> sizes;
    QORFileInfo file;
    zip.SetLimits(UINT16_MAX, UINT64_MAX);  // each entry is checked below
    isZip = path && QORGetFileInfo(path, file) == 0 && SUCCEEDED(zip.OpenZip(path, QORSysZipFile::Read)) &&
            SUCCEEDED(zip.BrowseZip(names, sizes));
    // The budget for all inflated entries together: 256 times the file, but at least 256 MiB. A
    // file of 10 MiB may grow to 2560 MiB, one of 100 KiB still to 256 MiB.
    uint64_t left = std::max(FreeSize, file.size * MaxInflation);
    const auto read = [&](uint32_t i, char* bytes) {
      const bool isRead = SUCCEEDED(zip.OpenEntry(i)) && SUCCEEDED(zip.ReadBufferInZip(bytes, sizes[i]));
      // Closed after a failure, too, so that the next entry can be opened.
      zip.CloseFileInZip();
      return isRead;
    };
    for (uint32_t i = 0; i < names.size(); ++i) {
      const bool fits = sizes[i] <= left;
      // An entry that is too large uses up nothing. With 100 bytes left, one of 150 gets no data,
      // but one of 60 after it is read and leaves 40.
      left -= fits ? sizes[i] : 0;
      // The first manifest that can be read counts. If one is damaged or too large, a later one of
      // the same name is tried; after a good one, it is an entry like the others.
      if (names[i] == StrovManifestName && manifest.empty()) {
        if (!fits) continue;
        manifest.resize(sizes[i]);
        if (!read(i, manifest.data())) manifest.clear();
        continue;
      }
      // An entry of size 0 still gets a pointer that isn't null, so null data stands only for an
      // entry that is damaged or too large.
      std::unique_ptr<char[]> bytes(fits ? new char[sizes[i]] : nullptr);
      if (bytes && !read(i, bytes.get())) bytes.reset();
      // Takes the pointer before the next line moves the owner away. The move doesn't change the
      // address.
      entries.push_back({names[i], bytes.get(), sizes[i]});
      _bytes.push_back(std::move(bytes));
    }
    // Without its manifest the package fails as a whole. An inconsistent zip that has every named
    // entry goes on, and so does a consistent one that lacks some.
    if (isZip && !zip.IsConsistent() && LacksEntry()) manifest.clear();  // its name is damaged
  }

  bool isZip;
  std::string manifest;
  std::vector<StrovBlock> entries;  // the others

 private:
  // Of all entries together. Deflate can do four times more, but only for what says nothing.
  static constexpr uint64_t FreeSize = uint64_t{1} << 28, MaxInflation = 256;

  // Whether one that the manifest names isn't there.
  bool LacksEntry() const {
    // Text that can't be parsed has no binaries, so nothing is found lacking. Damaged entries
    // count as there, since only names are compared.
    VisJSONValue root;
    VisJSONReader::Parse(manifest, root);
    std::set<std::string_view> names;
    for (const StrovBlock& entry : entries) names.insert(entry.name);
    const VisJSONValue& binaries = std::as_const(root)["binaries"];
    for (unsigned i = 0; i < binaries.Size(); ++i)
      if (binaries[i]["uri"].IsString() && !names.contains(binaries[i]["uri"].AsString())) return true;
    return false;
  }

  // Owns what the pointers in entries refer to, so they are valid only as long as the package.
  std::vector<std::unique_ptr<char[]>> _bytes;
};

// Without a path it lies in memory.
bool IsRead(const char* path, const char* what, auto&& read) {
  // A null path means memory, so callers with a file pass "" for a path that is null. OpenC has no
  // report of its own, because Open already runs it in here.
  return SUCCEEDED(FailWithoutMemory(path, [&] {
    if (read()) return S_OK;
    path ? QORReportNotRead(path, what) : CheckFailure__(what, __FILE__, __LINE__, "in memory");
    return E_FAIL;
  }));
}
constexpr char NoPackage[] = "This is no exchange package, or it can't be read whole";
constexpr char NoDocument[] = "This is no document that can be read";

// The builder method for one kind of item. Its list type must match the caller's vector, which
// keeps the loaders below generic.
template <class Items>
using Build = bool (Builder::*)(Items&);

// Gives up one item according to who owns it: counted objects are released, applications are
// deleted, and for textures the removal from the list is enough.
template <class Item>
void Drop(Item* item) {
  if (item) item->Release();
}
void Drop(QORMaterialApplication* application) {
  delete application;
}
void Drop(const IVisTexturePtr&) {}

// Of a unit document, which raises exceptions for what is damaged. All of the items are read, or none.
template <class Items>
bool LoadUnits(const std::string& text, std::span<const StrovBlock> entries, QORIStrovHandler* handler,
               Items& items) {
  // Only points to the text and the blocks, so both must last until FromStrov is done.
  vis::unit::SerializedData data{text.c_str(), {}};
  for (const StrovBlock& entry : entries)
    data.binaries.push_back({entry.name, static_cast<char*>(const_cast<void*>(entry.data)), entry.size});
  const size_t before = items.size();
  try {
    // Some kinds of items have a FromStrov without a handler. The choice falls at compile time,
    // and for those the handler isn't used.
    if constexpr (requires { vis::unit::FromStrov(data, items); }) {
      if (SUCCEEDED(vis::unit::FromStrov(data, items))) return true;
    } else {
      auto adapter = handler ? std::make_unique<QORStrovUnitCallbackHandler>(*handler) : nullptr;
      if (SUCCEEDED(vis::unit::FromStrov(data, items, adapter.get()))) return true;
    }
  } catch (const std::exception& problem) {
    std::cerr << problem.what() << std::endl;
  }
  // Takes back what was appended before the failure, from the end. If the list had 2 items and 3
  // came in, those 3 are dropped and the caller's 2 remain.
  for (; items.size() > before; items.pop_back()) Drop(items.back());
  return false;
}

bool IsUnitDocument(const VisJSONValue& manifest) {
  return manifest["header"]["generator"].AsString() == strov::UnitGenerator;
}

template <class Items>
bool Load(Build<Items> build, Items& items, const VisJSONValue& manifest,
          std::span<const StrovBlock> entries = {}, QORIStrovHandler* handler = nullptr) {
  // The unit reader wants text, so the parsed manifest is written out again for it.
  if (IsUnitDocument(manifest))
    return LoadUnits(VisCompactJSONWriter::Write(manifest), entries, handler, items);
  // Lives only for this call, so the items have to be built before it ends. The handler is set
  // first, to be there while reading.
  QORStrovTemplate document;
  document.m_Handler = handler;
  return document.ReadFromJSON(manifest, entries) && (Builder(document).*build)(items);
}

// Unit documents take a block without data for one that isn't there, and so want all entries of a file whole.
template <class Items>
bool ReadText(Build<Items> build, Items& items, const std::string& text, std::span<const StrovBlock> entries,
              QORIStrovHandler* handler = nullptr, bool isWhole = true) {
  // Parsed first just to tell the two kinds apart; a unit document is then read from the original
  // text.
  VisJSONValue manifest;
  if (!VisJSONReader::Parse(text, manifest)) return false;
  return IsUnitDocument(manifest) ? isWhole && LoadUnits(text, entries, handler, items)
                                  : Load(build, items, manifest, entries, handler);
}

template <class Items>
bool LoadText(Build<Items> build, Items& items, const std::string& text,
              std::span<const StrovBlock> entries = {}, QORIStrovHandler* handler = nullptr) {
  return IsRead(nullptr, NoDocument, [&] { return ReadText(build, items, text, entries, handler); });
}

template <class Items>
bool LoadFile(Build<Items> build, Items& items, const char* path) {
  // The package stays alive until ReadText returns, as its entries point into it. A single entry
  // without data is enough to clear isWhole.
  return IsRead(path ? path : "", NoDocument, [&] {
    const Package package(path);
    const bool isWhole =
        std::ranges::find(package.entries, nullptr, &StrovBlock::data) == package.entries.end();
    return ReadText(build, items, package.manifest, package.entries, nullptr, isWhole);
  });
}

// Copies pointers, not bytes, so the buffers must outlive the blocks.
std::vector<StrovBlock> ToBlocks(const QORStrovReader::Buffers& buffers) {
  std::vector<StrovBlock> blocks;
  for (const auto& buffer : buffers)
    blocks.push_back({buffer.name.ConvertToChar(), buffer.data, buffer.size});
  return blocks;
}

}  // namespace

QORStrovReader::QORStrovReader() = default;

// The result of Open is lost here. A failure leaves root as it was, so the caller should set it to
// null first to notice one.
QORStrovReader::QORStrovReader(const char* path, QORRep*& root) {
  Open(path, root);
}

QORStrovReader::~QORStrovReader() = default;

void QORStrovReader::SetAmbiance(QORVisAmbiance* ambiance) {
  _ambiance = ambiance;
}

void QORStrovReader::SetViewpoint(QOR3DViewpoint* viewpoint) {
  _viewpoint = viewpoint;
}

bool QORStrovReader::ReadScene(auto&& read, QORRep*& root) {
  QORStrovTemplate document;
  document.m_Handler = _observer;
  // Leaves before anything is assigned, so root and the members keep their values after a failure.
  // WithOutputs relies on this.
  if (!read(document)) return false;
  QOR3DBagRep* bag = nullptr;
  QORVisAmbiance* ambiance = nullptr;
  QOR3DViewpoint* viewpoint = nullptr;
  QORVisPostEffects* effects = nullptr;
  Builder(document).BuildScene(bag, ambiance, viewpoint, effects);
  root = bag;
  // The holder lasts until the end of the statement, so the member has its own reference before
  // the one from the builder is given up. What the package lacks is null and clears the member.
  SetAmbiance(QORHolder<QORVisAmbiance>(ambiance).get());
  SetViewpoint(QORHolder<QOR3DViewpoint>(viewpoint).get());
  _postEffects = QORHolder<QORVisPostEffects>(effects).get();
  return true;
}

// Puts the caller's objects into the members before opening. Success replaces them, with null
// where the package has none; failure leaves them to be handed back. Each one that goes out gets a
// reference besides that of the member.
bool QORStrovReader::WithOutputs(auto&& open, QORVisAmbiance*& ambiance, QOR3DViewpoint*& viewpoint) {
  SetViewpoint(viewpoint);
  SetAmbiance(ambiance);
  const bool result = open();
  viewpoint = QORHold(_viewpoint.Get()).release();
  ambiance = QORHold(_ambiance.Get()).release();
  return result;
}

bool QORStrovReader::Open(const char* path, QORRep*& root) {
  return IsRead(path ? path : "", NoPackage, [&] {
    Package package(path);
    const auto read = [&](QORStrovTemplate& document) {
      // Moved into a local so that the text is freed once the document is read, before the scene
      // is built. The entries stay until the end.
      const std::string manifest = std::move(package.manifest);  // may be longer than all the rest
      return document.ReadFromText(manifest, package.entries);
    };
    return package.isZip ? ReadScene(read, root) : OpenC(path, root);
  });
}

bool QORStrovReader::OpenC(const char* path, QORRep*& root) {
  // Declared outside the lambda, so the bytes are still there while ReadScene builds.
  std::vector<char> stream;
  const auto read = [&](QORStrovTemplate& document) {
    return document.ReadFromStream(stream.data(), stream.size());
  };
  return path && QORReadFile(path, stream) == 0 && ReadScene(read, root);
}

bool QORStrovReader::Open(const char* stream, uint64_t size, QORRep*& root) {
  const auto read = [&](QORStrovTemplate& document) { return document.ReadFromStream(stream, size); };
  return IsRead(nullptr, NoPackage, [&] { return ReadScene(read, root); });
}

bool QORStrovReader::Open(const QORUnicodeString* names, const char* const* entries, const uint64_t* sizes,
                          uint32_t count, QORRep*& root) {
  return IsRead(nullptr, NoPackage, [&] {
    std::vector<StrovBlock> blocks;
    // The blocks refer to the caller's memory, which must stay valid until Open returns.
    for (uint32_t i = 0; i < count; ++i) blocks.push_back({names[i].ConvertToChar(), entries[i], sizes[i]});
    return ReadScene([&](QORStrovTemplate& document) { return document.ReadFromEntries(blocks); }, root);
  });
}

bool QORStrovReader::Open(const char* path, QORRep*& root, QORVisAmbiance*& ambiance,
                          QOR3DViewpoint*& viewpoint) {
  return WithOutputs([&] { return Open(path, root); }, ambiance, viewpoint);
}

bool QORStrovReader::Open(const char* stream, uint64_t size, QORRep*& root, QORVisAmbiance*& ambiance,
                          QOR3DViewpoint*& viewpoint) {
  return WithOutputs([&] { return Open(stream, size, root); }, ambiance, viewpoint);
}

bool QORStrovReader::Open(const QORUnicodeString* names, const char* const* entries, const uint64_t* sizes,
                          uint32_t count, QORRep*& root, QORVisAmbiance*& ambiance,
                          QOR3DViewpoint*& viewpoint) {
  return WithOutputs([&] { return Open(names, entries, sizes, count, root); }, ambiance, viewpoint);
}

bool QORStrovReader::Open(const char* path, QORRep*& root, QORVisAmbiance*& ambiance,
                          QOR3DViewpoint*& viewpoint, QORVisPostEffects*& effects) {
  if (!Open(path, root, ambiance, viewpoint)) return false;
  // ReadScene has set the member anew by now, so effects of an earlier package can't come out
  // here. It is cleared afterwards, and the reader keeps no reference to them.
  if (_postEffects) effects = QORHold(_postEffects.Get()).release();
  _postEffects = nullptr;
  return true;
}

// The type of the vector chooses between 2D and 3D viewpoints, each with its own builder method.
// No handler takes part in loading cameras or lights.
bool QORStrovReader::LoadCamera(std::vector<QOR2DViewpoint*>& viewpoints, const QORUnicodeString& manifest) {
  return LoadText(&Builder::Build2DViewpoints, viewpoints, manifest.ConvertToChar());
}

bool QORStrovReader::LoadCamera(std::vector<QOR2DViewpoint*>& viewpoints, const VisJSONValue& manifest) {
  return Load(&Builder::Build2DViewpoints, viewpoints, manifest);
}

bool QORStrovReader::LoadCamera(std::vector<QOR3DViewpoint*>& viewpoints, const QORUnicodeString& manifest) {
  return LoadText(&Builder::Build3DViewpoints, viewpoints, manifest.ConvertToChar());
}

bool QORStrovReader::LoadCamera(std::vector<QOR3DViewpoint*>& viewpoints, const VisJSONValue& manifest) {
  return Load(&Builder::Build3DViewpoints, viewpoints, manifest);
}

bool QORStrovReader::LoadCamera(const char* path, std::vector<QOR3DViewpoint*>& viewpoints) {
  return LoadFile(&Builder::Build3DViewpoints, viewpoints, path);
}

bool QORStrovReader::LoadLight(std::vector<QOR3DLightSourceRep*>& lights, const QORUnicodeString& manifest) {
  return LoadText(&Builder::BuildLights, lights, manifest.ConvertToChar());
}

bool QORStrovReader::LoadLight(std::vector<QOR3DLightSourceRep*>& lights, const VisJSONValue& manifest) {
  return Load(&Builder::BuildLights, lights, manifest);
}

bool QORStrovReader::LoadLight(const char* path, std::vector<QOR3DLightSourceRep*>& lights) {
  return LoadFile(&Builder::BuildLights, lights, path);
}

// The only loader of single items that passes on the registered handler. The temporary blocks last
// until LoadText returns.
bool QORStrovReader::LoadMaterials(std::vector<QORMaterialApplication*>& applications,
                                   const QORUnicodeString& manifest, const Buffers& buffers) {
  return LoadText(&Builder::BuildMaterialApplications, applications, manifest.ConvertToChar(),
                  ToBlocks(buffers), _observer);
}

bool QORStrovReader::LoadTexture(std::vector<IVisTexturePtr>& textures, const QORUnicodeString& manifest,
                                 const Buffers& buffers) {
  return LoadText(&Builder::BuildTextures, textures, manifest.ConvertToChar(), ToBlocks(buffers));
}
