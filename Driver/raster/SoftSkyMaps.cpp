/*
 * Finds pictures of the surroundings for a support and answers what light comes from a direction.
 * Each support has its own entries, which point to records in one store for the whole process, so
 * that supports with the same source share a map. Find takes the store's lock just to get the
 * record and reads the picture after that, once per record. BeginFrame lets go of what was not
 * asked for since its last call. Filter has to run before GetDiffuse and GetReflection, which read
 * the maps that it makes.
 */
#include "SoftSkyMaps.h"

#include <algorithm>

#include "System/QORFiles.h"
#include "System/QORHolder.h"
#include "System/QORString.h"
#include "materials/QORVisMaterialServices.h"
#include "textures/IVisTextureExporter.h"
#include "textures/QORTexturePixelImage.h"
#include "textures/VisTexture.h"

using namespace SoftLanes;

namespace {

constexpr int DiffuseHeight = 32;

Floats Sample(const QOREnvironmentMap& map, Floats direction) {
  return std::bit_cast<Floats>(map.Toward({direction[0], direction[1], direction[2]}));
}

// Rises from 0 to 1 between the two bounds and is level at both ends, so that light has no hard
// edges; halfway it gives 0.25 * 2 = 0.5.
float Step(float from, float to, float value) {
  const float share = std::clamp((value - from) / (to - from), 0.f, 1.f);
  return share * share * (3 - 2 * share);
}

QOREnvironmentMap MakeStudio(const QORMathVectorf& key, const QORMathVectorf& fill, float brightness) {
  return QOREnvironmentMap(128, [=](const QORMathVectorf& direction) -> QOREnvironmentMap::Color {
    // These are cosines: a box shines fully within about 8 degrees of its direction and fades out
    // at about 15. The second box has 0.444 of the strength of the first.
    const float boxes = Step(0.966f, 0.99f, direction * key) + 0.444f * Step(0.966f, 0.99f, direction * fill);
    // Without the boxes this goes from 0.2 straight down to 0.2 + 0.22 + 0.3 = 0.72 straight up.
    const float light =
        0.2f + 0.22f * Step(-0.15f, 0.05f, direction.z) + 0.3f * Step(0, 1, direction.z) + brightness * boxes;
    return {light, light, light, 1};
  });
}

QORHolder<QORPixelImage> ToImage(const IVisTexturePtr& texture) {
  return QORHolder<QORPixelImage>(texture ? IVisTextureExporter::Export(texture) : nullptr);
}

QORHolder<QORPixelImage> ReadImage(const QORString& file) {
  return ToImage(QORVisMaterialServices::CreateEnvironmentTexture(file));
}

QOREnvironmentMap Unfold(const auto& images) {
  // The first vector of each face is the side on which it lies, in the order that GetCube takes.
  // The braces call images from 0 to 5 in turn.
  return QOREnvironmentMap({{{images(0), {0, 0, 1}, {0, -1, 0}, {-1, 0, 0}},
                             {images(1), {0, 0, -1}, {0, -1, 0}, {1, 0, 0}},
                             {images(2), {1, 0, 0}, {0, -1, 0}, {0, 0, 1}},
                             {images(3), {-1, 0, 0}, {0, 1, 0}, {0, 0, 1}},
                             {images(4), {0, -1, 0}, {-1, 0, 0}, {0, 0, 1}},
                             {images(5), {0, 1, 0}, {1, 0, 0}, {0, 0, 1}}}},
                           1e6f);
}

// By what it shows, since an image may change, and another one come to lie at its address.
std::string GetKey(const QORPixelImage* image) {
  return image ? "image " + std::to_string(reinterpret_cast<uintptr_t>(image) ^ image->GetPixelsHash())
               : "none";
}

// Of the last changes, since the next support shall see a file as it is then.
std::string GetTimes(std::span<const QORString> files) {
  std::string times;
  for (const QORString& file : files) {
    QORFileInfo info;
    // A file that can't be looked up adds nothing, so its name in the store changes once it is
    // there.
    if (QORGetFileInfo(file.CastToCharPtr(), info) == 0) times += std::to_string(info.modificationTime) + ' ';
  }
  return times;
}

}  // namespace

// Takes over the first three rows and columns; the fourth lane of each row keeps its 0.
SoftTurn::SoftTurn(const SoftMatrix& matrix) {
  for (int row = 0; row < 3; ++row)
    for (int column = 0; column < 3; ++column) rows[row][column] = static_cast<float>(matrix.m[row][column]);
}

SoftSkyMap& SoftSkyMap::GetStudio() {
  static SoftSkyMap& studio = *[] {
    // Where the boxes light matt parts best, level faces would mirror them into isometric views. Those that
    // are mirrored also shine less, or they would burn out metals in more views from above.
    auto* const map = new SoftSkyMap(MakeStudio({0.41f, -0.356f, 0.84f}, {-0.39f, 0.377f, 0.84f}, 6.75f));
    map->Filter();
    // This has to follow Filter, which would overwrite it. A later Filter does nothing on this
    // map, so the matt light stays.
    map->_diffuse =
        MakeStudio({0.58f, -0.5f, 0.643f}, {-0.62f, 0.6f, 0.505f}, 12).ConvolveLambert(DiffuseHeight);
    return map;
  }();
  return studio;
}

void SoftSkyMap::Filter() {
  constexpr int BlurredHeight = 64, SampleCount = 96;
  std::call_once(_isFiltered, [this] {
    _diffuse = _picture.ConvolveLambert(DiffuseHeight);
    // The five levels are for roughness 0.2, 0.4, 0.6, 0.8 and 1. Threads that come meanwhile wait
    // until they are done.
    for (size_t i = 0; i < _blurred.size(); ++i)
      _blurred[i] = _picture.ConvolveGGX((i + 1.f) / _blurred.size(), BlurredHeight, SampleCount);
  });
}

Floats SoftSkyMap::Look(Floats direction) const {
  return Sample(_picture, direction);
}

Floats SoftSkyMap::GetDiffuse(Floats normal) const {
  return Sample(_diffuse, normal);
}

Floats SoftSkyMap::GetReflection(Floats direction, float roughness) const {
  // A roughness of 0.5 gives place 2.5 and level 2, so the maps for 0.4 and 0.6 are mixed half and
  // half. At 1 the place is 5 but the level stays 4, with a share of 1 for the last map. Below 0.2
  // the unfiltered picture takes part.
  const float place = roughness > 0 ? std::min(roughness, 1.f) * _blurred.size() : 0;
  const size_t level = std::min(static_cast<size_t>(place), _blurred.size() - 1);
  const Floats sharper = Sample(level == 0 ? _picture : _blurred[level - 1], direction);
  return sharper + (Sample(_blurred[level], direction) - sharper) * (place - level);
}

struct SoftSkyMaps::Shared {
  std::once_flag isRead;
  // Stays null when the picture was empty, and isRead then keeps it from being read again for this
  // record.
  std::unique_ptr<SoftSkyMap> map;
  uint64_t frame;  // in which it was last asked for
};

struct SoftSkyMaps::Store {
  // What no support uses, and none asked for in the last frames: a sky may take half a gigabyte.
  void DropUnused(uint64_t patience) {
    // A count of 1 means that just the store holds the record. Find hands out further references
    // under the same lock, so none can appear meanwhile.
    std::erase_if(maps, [&](const auto& entry) {
      return entry.second.use_count() == 1 && entry.second->frame + patience < frame;
    });
  }

  std::mutex mutex;
  uint64_t frame = 0;  // of all supports
  std::map<std::string, std::shared_ptr<Shared>> maps;
};

// Never destroyed: supports may outlive the end of the program's main function.
SoftSkyMaps::Store& SoftSkyMaps::GetStore() {
  static Store& store = *new Store;
  return store;
}

void SoftSkyMaps::BeginFrame() {
  constexpr uint64_t Patience = 256;  // so that one support after another may show the same
  // This has to come before the flags are cleared below, or every entry would go. One that is
  // asked for in a frame thus survives the next call and goes with the one after that.
  std::erase_if(_entries, [](const auto& entry) { return !entry.second.isUsed; });
  Store& store = GetStore();
  const std::lock_guard lock(store.mutex);
  for (auto& [key, entry] : _entries) entry.isUsed = false, entry.shared->frame = store.frame;
  ++store.frame;
  store.DropUnused(Patience);
}

SoftSkyMap* SoftSkyMaps::Find(const std::string& key, auto&& read, std::span<const QORString> files) {
  constexpr uint64_t Patience = 2;  // while others take their place
  auto place = _entries.find(key);
  if (place == _entries.end()) {
    Store& store = GetStore();
    const std::lock_guard lock(store.mutex);
    // The times are taken just when this support has no entry yet. As long as it keeps one, it
    // goes on showing the file as it was read.
    const std::string name = key + GetTimes(files);
    // Makes room before another picture is read, with less patience than BeginFrame has.
    if (!store.maps.contains(name)) store.DropUnused(Patience);
    std::shared_ptr<Shared>& shared = store.maps[name];
    if (!shared) shared = std::make_shared<Shared>();
    shared->frame = store.frame;
    place = _entries.emplace(key, Entry{shared}).first;
  }
  Entry& entry = place->second;
  entry.isUsed = true;
  // The store is unlocked by now, so a slow read holds up just those who want the same picture.
  std::call_once(entry.shared->isRead, [&] {
    if (QOREnvironmentMap picture = read(); !picture.IsEmpty())
      entry.shared->map = std::make_unique<SoftSkyMap>(std::move(picture));
  });
  return entry.shared->map.get();
}

SoftSkyMap* SoftSkyMaps::Get(const IVisTexturePtr& texture, const QORString& file) {
  if (!texture)
    return Find(std::string("file ") + file.CastToCharPtr(),
                [&] { return QOREnvironmentMap(ReadImage(file).get()); }, {&file, 1});
  unsigned hash = 0;
  texture->ComputeHash(hash);
  const VKL::vSharedBytes texels = VisTexture::GetSharedTexels(*texture);
  // Textures that share their texels get the same key this way, and so the same map.
  const void* const source = texels ? static_cast<const void*>(texels.get()) : texture.Get();
  return Find("texture " + std::to_string(reinterpret_cast<uintptr_t>(source)) + " " + std::to_string(hash),
              [&] { return QOREnvironmentMap(ToImage(texture).get()); });
}

SoftSkyMap* SoftSkyMaps::GetCube(const QORString (&files)[6]) {
  std::string key = "files";
  // The line breaks keep names apart that would otherwise join to the same key.
  for (const QORString& file : files) key += std::string("\n") + file.CastToCharPtr();
  const auto read = [&files] {
    // Keeps the six images alive until Unfold has made its map of them.
    QORHolder<QORPixelImage> images[6];
    return Unfold([&](int i) { return (images[i] = ReadImage(files[i])).get(); });
  };
  return Find(key, read, files);
}

SoftSkyMap* SoftSkyMaps::GetCube(const std::array<const QORTexturePixelImage*, 6>& faces) {
  std::string key = "faces";
  for (const QORTexturePixelImage* const face : faces) key += GetKey(face);
  return Find(key, [&faces] { return Unfold([&faces](int i) { return faces[i]; }); });
}
