// Geometry files, their parts, exchange packages, and what clipping volumes keep.

#include <algorithm>
#include <cstring>

#include "FileScene.h"
#include "Readers.h"
#include "System/QORCompoundFile.h"
#include "System/QORSysCRC32.h"
#include "System/QORUnicodeString.h"
#include "ambiance/QORVisAmbiance.h"
#include "composites/QORCompBoundingElement.h"
#include "composites/QORCompMesh.h"
#include "composites/QORCompPolyhedralFlags.h"
#include "exchange/QORExportToStrov.h"
#include "exchange/QORStrovReader.h"
#include "filters/QORVisClipVolOctreeDataComputer.h"
#include "filters/QORVisClippingVolume.h"
#include "filters/QORVisDataBlock.h"
#include "geometry/QOR4x4Matrix.h"
#include "materials/QORMaterialApplication.h"
#include "mesh/QORVizUVRStreamOptions.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DLightSourceRep.h"
#include "serialization/CompositeStreams.h"
#include "support/ForgedFile.h"
#include "support/Held.h"
#include "support/Stage.h"
#include "support/TemporaryDirectory.h"
#include "support/UVCylinder.h"
#include "textures/IVisTexture.h"
#include "units/UnitImport.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

using Bytes = std::vector<std::string>;

// Geometry files are unpacked: the path of each stream and a zero, its length, and its bytes.

void Unpack(const QORCompoundFile::Storage& storage, const std::string& path, std::string& unpacked) {
  // Streams of this storage come before those of its children. A stream b of 3 bytes in storage A
  // becomes "A/b", a zero, four bytes of length and the content, 11 bytes in all. The length is in
  // the machine's own byte order, as Pack reads it.
  for (const auto& [name, content] : storage.streams) {
    const auto length = static_cast<uint32_t>(content.size());
    unpacked.append(path + name).push_back('\0');
    unpacked.append(reinterpret_cast<const char*>(&length), sizeof length);
    unpacked.append(content.data(), content.size());
  }
  for (const auto& child : storage.storages) Unpack(child, path + child.name + '/', unpacked);
}

std::string Unpack(const std::string& file) {
  std::string unpacked;
  // A file that can't be loaded gives an empty text.
  if (QORCompoundFile compound; SUCCEEDED(compound.Load(std::span(file))))
    Unpack(compound.GetRoot(), "", unpacked);
  return unpacked;
}

// The reverse of Unpack, but it takes damaged text too: records that are cut short are filled from
// what is left, so that a changed byte seldom makes the whole input useless.
std::string Pack(std::string_view unpacked) {
  QORCompoundFile file;
  while (!unpacked.empty()) {
    std::string_view path = unpacked.substr(0, unpacked.find('\0'));
    // Takes the zero away with the path. Without a zero the path is the whole rest, and the
    // minimum keeps the step inside.
    unpacked.remove_prefix(std::min(unpacked.size(), path.size() + 1));
    uint32_t length = 0;
    // Where fewer than four bytes are left, the others stay 0.
    std::memcpy(&length, unpacked.data(), std::min(sizeof length, unpacked.size()));
    unpacked.remove_prefix(std::min(sizeof length, unpacked.size()));
    // Deeper paths are given up before any of their storages is made. ReadScene and UseScene take
    // the empty answer as a refusal.
    if (std::ranges::count(path, '/') >= QORCompoundFile::MaxDepth) return {};
    auto* storage = &file.GetRoot();
    // Each turn goes down one storage and cuts its name off, starting at the root for each record.
    // Of "a/b/c", a and b are storages and c is left as the name of the stream.
    for (size_t end; (end = path.find('/')) != path.npos; path.remove_prefix(end + 1)) {
      const std::string name(path.substr(0, end));
      auto* const known = storage->FindStorage(name.c_str());
      // A storage that is there already is used again, so records with a common path end up in the
      // same one.
      storage = known ? known : &storage->storages.emplace_back(QORCompoundFile::Storage{name, {}, {}});
    }
    // A length beyond the end gives just the bytes that are there.
    const std::string_view content = unpacked.substr(0, length);
    // Of two streams with the same path the first one stays. The content of the second is still
    // stepped over below, or the next record would be read from its middle.
    if (!storage->FindStream(std::string(path).c_str()))
      storage->streams.push_back({std::string(path), std::span(content.data(), content.size())});
    unpacked.remove_prefix(content.size());
  }
  return SaveForged(file);
}

// Of each part of a scene that has all classes, in today's form and older ones.
Bytes WriteScenes() {
  const FileScene scene;
  Bytes files;
  // Each part is saved alone and once for each version, which keeps the seeds small.
  for (const QORVizTargetQMV version : {0, 210041700, 1102110, 1101410})
    for (QORRep* const part : *scene.root->GetChildren()) files.push_back(Unpack(Save(*part, version)));
  return files;
}

bool ReadScene(std::string_view unpacked) {
  const std::string file = Pack(unpacked);
  // Loads and lets go. UseScene has the same seeds and goes on to work with what was loaded.
  return !file.empty() && Root(Load(file).root);
}

// What is accepted can be drawn, picked and saved, too.
bool Use(QORRep* read) {
  // Holds the scene on every way out, and is empty when nothing was read, so callers may pass
  // null.
  const Root root(read);
  if (!root) return false;
  Draw(*root);
  CountHits(*root, 100, 75, 70);
  // Saving comes last, when drawing and picking have already worked on the scene.
  Save(*root);
  return true;
}

bool UseScene(std::string_view unpacked) {
  const std::string file = Pack(unpacked);
  return !file.empty() && Use(Load(file).root);
}

// Bodies in files of their own format.

Bytes WriteUVBodies() {
  const TemporaryDirectory folder;
  const Root bodies(MakeBag(QOR4x4Matrix(), UVCylinder::MakeCylinder(true)));
  QORWriteUV(folder.Path("bodies").c_str(), bodies.get(), 0.1f, 0);
  // The library writes to a path, so the bodies go through a file before they are unpacked.
  return {Unpack(folder.Read("bodies"))};
}

bool ReadUVBodies(std::string_view unpacked) {
  const TemporaryDirectory folder;
  // There is no check for an empty result here, unlike in ReadScene: a path that is too deep gives
  // an empty file, and QORReadUV has to answer for it.
  folder.Write("bodies", Pack(unpacked));
  return Use(QORReadUV(folder.Path("bodies").c_str()));
}

Bytes WriteCompoundFiles() {
  const FileScene scene;
  // Left packed, unlike the scenes, so that changes hit the structure of the container itself.
  return {Save(Child(*scene.root, FileScene::Plain))};
}

bool ReadCompoundFile(std::string_view bytes) {
  return SUCCEEDED(QORCompoundFile().Load(std::span(bytes.data(), bytes.size())));
}

// Each record of a composite stream ends with its checksum.

Bytes WriteComposites() {
  const QORCompositeTPtr<QORCompPolyhedralFlags> flags(new QORCompPolyhedralFlagsDefaultImpl);
  const QORCompositeTPtr<QORCompMesh> mesh(new QORCompMeshDefaultImpl);
  const float vertices[] = {0, 0, 0, 1, 0, 0, 0, 1, 0};
  // The count is of floats: three vertices of three.
  mesh->SetVerticesFromFloats(vertices, 9);
  const QORCompositeTPtr<QORCompBoundingElement> bounds(new QORCompBoundingElementDefaultImpl);
  bounds->SetBoundingElement({4, 5, 6}, 7);
  Bytes files;
  for (const CompositeStreams::CompositePtr& root :
       {CompositeStreams::CompositePtr(flags), CompositeStreams::CompositePtr(mesh),
        CompositeStreams::CompositePtr(bounds)}) {
    // Each composite is the root of a stream of its own.
    const CompositeStreams::Bytes bytes = CompositeStreams::Write(root);
    files.emplace_back(bytes.begin(), bytes.end());
  }
  return files;
}

bool ReadComposites(std::string_view input) {
  CompositeStreams::Bytes bytes(input.begin(), input.end());
  constexpr size_t FirstRecord = 280;
  // Goes on only while the four bytes of a length can be read.
  for (size_t place = FirstRecord; place + 4 < bytes.size();) {
    uint32_t length;
    std::memcpy(&length, &bytes[place], 4);
    // The length includes the checksum, so less than 4 can't be right and would wrap in the
    // subtraction below. At the first bad record the walk stops, and the reader gets the rest as
    // it came.
    if (length < 4 || length > bytes.size() - place - 4) break;
    const uint32_t sum = QORSysCRC32(&bytes[place + 4], length - 4);
    // With length 20 at 280, the sum covers 284 to 299 and is put at 300.
    std::memcpy(&bytes[place + length], &sum, 4);
    // Over the length, the record and two more bytes: from 280 with length 20 to 306. The sum is
    // made in size_t, so a large length can't overflow 32 bits.
    place += 4 + size_t{length} + 2;
  }
  CompositeStreams::CompositePtr root;
  return SUCCEEDED(CompositeStreams::Read(bytes, root));
}

// Exchange packages in their two forms: streams, and archives.

Bytes WritePackages() {
  const FileScene scene;
  Bytes files;
  for (const int part : {FileScene::Surfacic, FileScene::Body, FileScene::Painted}) {
    // Null anew for each part, so that the release below is harmless when an export made nothing.
    char* bytes = nullptr;
    uint64_t size = 0;
    // A part that can't be exported gives no seed, but its buffer is released all the same.
    if (QORExportToStrov().Export(&Child(*scene.root, part), nullptr, QORStrovExportSettings(), bytes,
                                  size) == S_OK)
      files.emplace_back(bytes, size);
    ::operator delete(bytes);
  }
  return files;
}

bool ReadPackage(std::string_view bytes) {
  QORRep* root = nullptr;
  // The result of Open isn't looked at: what counts is whether it left a root.
  QORStrovReader().Open(bytes.data(), bytes.size(), root);
  return Root(root) != nullptr;
}

bool UsePackage(std::string_view bytes) {
  QORRep* root = nullptr;
  QORStrovReader().Open(bytes.data(), bytes.size(), root);
  // Use refuses a null root by itself.
  return Use(root);
}

Bytes WriteArchive() {
  const FileScene scene;
  const TemporaryDirectory folder;
  QORExportToStrov().Export(folder.Path("scene.zip").c_str(), &Child(*scene.root, FileScene::Surfacic),
                            nullptr, QORStrovExportSettings());
  // Read while the folder still exists, as it goes away at the end of the function.
  return {folder.Read("scene.zip")};
}

bool ReadArchive(std::string_view bytes) {
  const TemporaryDirectory folder;
  folder.Write("scene.zip", std::string(bytes));
  QORRep* root = nullptr;
  // This form is opened by path, while ReadPackage gives the bytes straight from memory.
  QORStrovReader().Open(folder.Path("scene.zip").c_str(), root);
  return Root(root) != nullptr;
}

// Without blocks.
Bytes WriteDocuments() {
  const FileScene scene;
  vis::unit::SerializedData lights, ambiance;
  const std::vector<QOR3DLightSourceRep*> sent{&Child<QOR3DLightSourceRep>(*scene.root, FileScene::Light)};
  vis::unit::ToStrov(sent.begin(), sent.end(), lights, {});
  vis::unit::ToStrov(*Held<QORVisAmbiance>(QORVisAmbiance::Create("a")), ambiance, nullptr, {});
  // Only the JSON text becomes a seed, so the binary blocks are given back here.
  for (const auto& data : {lights, ambiance})
    for (const vis::unit::BinaryBuffer& block : data.binaries) ::operator delete(block.data);
  return {lights.json.ConvertToChar(), ambiance.json.ConvertToChar()};
}

bool ReadDocument(std::string_view text) {
  vis::unit::SerializedData data;
  data.json = QORUnicodeString(text);
  // One text is tried as five kinds of things. An exception counts as a refusal of that kind only,
  // so that the others still get their turn.
  const auto read = [&](auto& items, auto... handler) {
    try {
      return SUCCEEDED(vis::unit::FromStrov(data, items, handler...));
    } catch (const std::exception&) {
      return false;
    }
  };
  QORVisAmbiance* ambiance = nullptr;
  std::vector<QOR3DLightSourceRep*> lights;
  std::vector<QOR3DViewpoint*> views;
  std::vector<QORMaterialApplication*> materials;
  std::vector<IVisTexturePtr> textures;
  // Added up instead of joined with ||, which would stop at the first kind that accepts the text.
  const int count = read(ambiance, nullptr) + read(lights) + read(views) + read(materials, nullptr) +
                    read(textures, nullptr);
  // Done whatever the results were, as a reader may have made some objects before it failed. Each
  // kind is let go in its own way; the textures are held by their pointers.
  if (ambiance) ambiance->Release();
  for (QOR3DLightSourceRep* const light : lights) light->Destroy();
  for (QOR3DViewpoint* const view : views) view->Release();
  for (QORMaterialApplication* const material : materials) delete material;
  return count > 0;
}

// What a filter keeps of its clipping volumes. Behind the header, each volume and each octree is sealed.

Bytes WriteVolumes() {
  const QORMathPoint corners[] = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
  // The four faces of a tetrahedron, each counter-clockwise when seen from outside. The first, 0 2
  // 1, has its normal along -z, away from the corner at the top.
  const QORVisClippingVolume::TriangleIndices triangles[] = {
      {{0, 2, 1}}, {{0, 1, 3}}, {{0, 3, 2}}, {{1, 2, 3}}};
  const Held<QORVisClippingVolume> volume(QORVisClippingVolume::Create(corners, 4, triangles, 4));
  Bytes blocks;
  // One seed with distances and one without, for the two kinds of buffers that ReadVolumes asks
  // for.
  for (const bool hasDistances : {false, true}) {
    const Held<QORVisClipVolOctreeDataComputer> volumes(new QORVisClipVolOctreeDataComputer(
        {QORVisClippingVolumeAdditionalData(*volume)}, 2, hasDistances, false));
    // The block must have its full size before SaveToBuffer writes into it.
    std::string& block = blocks.emplace_back(volumes->GetRequiredBufferSizeForSave(), '\0');
    volumes->SaveToBuffer(reinterpret_cast<unsigned char*>(block.data()));
  }
  return blocks;
}

bool ReadVolumes(std::string_view bytes) {
  std::string block(bytes);
  constexpr size_t FirstItem = 32;
  // An item is its size in four bytes, then its seal, then its content. There must be room for the
  // first two at least.
  for (size_t place = FirstItem; place + 4 + QORVisSealSize <= block.size();) {
    uint32_t size;
    std::memcpy(&size, &block[place], 4);
    place += 4;
    // The size includes the seal, so a smaller one would wrap in the subtraction below.
    if (size < QORVisSealSize || size > block.size() - place) break;
    // Covers the content only. An item with nothing but its seal at the very end is still in
    // order, as a string may be indexed at its size.
    const uint32_t hash = QORVisHashBlock(&block[place + QORVisSealSize], size - QORVisSealSize);
    // The hash lies four bytes into the seal, and the rest of the seal is kept. For an item at 32
    // with size 100, the seal starts at 36, the hash at 40 and the next item at 136.
    std::memcpy(&block[place + 4], &hash, 4);
    place += size;
  }
  const Held<QORVisClippingVolumesDataComputer> read(QORVisClippingVolumesDataComputer::CreateFromBuffer(
      reinterpret_cast<const unsigned char*>(block.data()), static_cast<uint32_t>(block.size())));
  // Null both when nothing was read and when what was read has no octree.
  const auto* const volumes = read ? read->GetOctree() : nullptr;
  if (!volumes) return false;
  // Volume and octree of the same index belong together. The point lies inside the tetrahedron of
  // the seeds, as its coordinates add up to 0.6, less than 1. The answer isn't used; the walk
  // through the octree is what is tried.
  for (size_t i = 0; i < volumes->GetVolumes().size(); ++i)
    volumes->GetOctrees()[i].IsInside(volumes->GetVolumes()[i], {0.2f, 0.3f, 0.1f});
  std::vector<QORVisClippingVolumeData> data;
  std::vector<QORVisOctreeNodeData> nodes;
  std::vector<uint32_t> indices;
  std::vector<QORVisTriangleData> triangles;
  std::vector<QORVisVertexData> vertices;
  // Triangle lists are asked for only when there are no distance fields to be had. Either is
  // enough.
  return volumes->GenerateDistanceFieldBuffers(data, nodes) ||
         volumes->GenerateTriangleListBuffers(data, nodes, indices, triangles, vertices);
}

// Scenes and packages stand here twice with the same seeds, once only read and once used as well.
const Readers readers = {
    {"scene", WriteScenes, ReadScene},
    {"usedscene", WriteScenes, UseScene},
    {"uvbodies", WriteUVBodies, ReadUVBodies},
    {"compound", WriteCompoundFiles, ReadCompoundFile},
    {"composites", WriteComposites, ReadComposites},
    {"package", WritePackages, ReadPackage},
    {"usedpackage", WritePackages, UsePackage},
    {"archive", WriteArchive, ReadArchive},
    {"document", WriteDocuments, ReadDocument},
    {"volumes", WriteVolumes, ReadVolumes},
};

}  // namespace
