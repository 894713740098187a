/*
 * Moves textures between streams and files. Writing holds the image of a name and adds it to the
 * stream's resource container. Reading takes it from there and, if a temporary folder is set,
 * keeps a copy in a cache on disk, so that the name handed back can be opened as a file. Cached
 * names depend on the pixels, which lets later reads reuse a copy. Once the caller has used a
 * texture, CleanCache may delete its file, but only one that this process wrote.
 */
#include "materials/QORShaderAbstractionManager.h"

#include <cstdio>
#include <cstring>
#include <mutex>
#include <ranges>
#include <set>

#include "System/QORFiles.h"
#include "System/QORGetEnv.h"
#include "System/QORHolder.h"
#include "format/QORResourceQMVContainer.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORTextureImageStream.h"
#include "stream/QmvCharges.h"
#include "textures/IVisTexture.h"
#include "textures/QORPixelImageManager.h"
#include "textures/VisTextureFactory.h"

namespace {

using Image = QORHandler<QORTexturePixelImage>;

constinit std::mutex s_MutexForShaderAbstraction;  // of the cache

// Holds the cache files written by this process. Touch it only with the mutex held. The set is
// deliberately left undestroyed, so it still works while static objects are torn down.
std::set<std::string>& GetWrittenFiles() {
  static auto& files = *new std::set<std::string>;
  return files;
}

// Pictures of one name from different folders, or files, must not meet.
std::string GetCachedPath(const QORUnicodeString& directory, const QORTexturePixelImage& image) {
  // With a hash of ab, a size of 64 by 32 and the plain name wood.png, the path ends in
  // /00000000000000ab_64x32_wood.png.
  int width, height;
  image.GetSize(width, height);
  char prefix[64];
  std::snprintf(prefix, sizeof prefix, "/%016zx_%dx%d_", size_t{image.GetPixelsHash()}, width, height);
  return (directory + prefix + QORGetPlainName(image.GetPathName().CastToCharPtr())).ConvertToChar();
}

bool Write(QORTexturePixelImage& image, const QORUnicodeString& format, const std::string& path) {
  // A path is noted only after a successful write, which WriteToFile answers with 0.
  if (image.WriteToFile(format.ConvertToChar(), path.c_str()) != 0) return false;
  GetWrittenFiles().insert(path);
  return true;
}

// The user's own file, where it was changed after its copy went into the cache.
Image ReadNewerSource(QORStreamer& streamer, const Image& image, const std::string& cached) {
  // Null unless the cached copy exists and can be written, both times can be had and the source is
  // strictly newer; equal times keep the copy.
  QORFileInfo source, copy;
  const QORString name = image->GetPathName();
  if (QORFileAccess(cached.c_str(), 2) != 0 || QORGetFileInfo(name.CastToCharPtr(), source) != 0 ||
      QORGetFileInfo(cached.c_str(), copy) != 0 || copy.modificationTime >= source.modificationTime)
    return nullptr;
  // Taken off the list first, so that holding the same name reads the file instead of finding this
  // image again.
  QORTexturePixelImage::RemoveList(image.Get());
  const Image newer = QORTexturePixelImage::HoldImage(name, QORReadOnly);
  // Later references to this resource in the file then get the newer image too.
  if (newer) streamer.GetResourceQMVContainer()->ReplaceResource(image.Get(), newer.Get());
  return newer;
}

}  // namespace

unsigned char QORShaderAbstractionManager::CheckKvfxToStreamAuthorization(
    const QORGraphicMaterial* material) {
  const char* const directories = QORGetEnv("QORInstallPath");
  if (!material || !directories) return false;
  const QORIShader* const shader = material->IsShader();
  const std::string_view file = (shader ? shader->GetFileName() : material->GetFileName()).CastToCharPtr();
  // Empty pieces, as a doubled or trailing semicolon leaves them, must be passed over: an empty
  // string is found in every name.
  return std::ranges::any_of(std::views::split(std::string_view(directories), ';'), [&](const auto& piece) {
    return !piece.empty() && file.find(std::string_view(piece.begin(), piece.end())) != file.npos;
  });
}

QORUnicodeString QORShaderAbstractionManager::ShaderParamRetrieveTextureExtension(
    const QORUnicodeString& fileName) {
  // Gives the format name for a file: wood.tif gives TIFF, and wood.jpg.12 gives JPEG, because a
  // last part that starts with a number yields to the one before it. Without a dot the result is
  // empty.
  const std::string name = fileName.ConvertToChar();
  const size_t last = name.rfind('.');
  if (last == name.npos) return {};
  std::string format = name.substr(last + 1);
  // For a dot at the very start, last - 1 would wrap round and search the whole name.
  const size_t earlier = last == 0 ? name.npos : name.rfind('.', last - 1);
  if (int number; earlier != name.npos && std::sscanf(format.c_str(), "%9d", &number) == 1)
    format = name.substr(earlier + 1, last - earlier - 1);
  for (char& letter : format) letter = letter >= 'a' && letter <= 'z' ? letter - 'a' + 'A' : letter;
  return format == "JPG" ? "JPEG" : format == "TIF" ? "TIFF" : format.c_str();
}

void QORShaderAbstractionManager::StreamShaderTexture(QORStreamer& streamer, const QORString& name) {
  QORResourceQMVContainer* const resources = streamer.GetResourceQMVContainer();
  if (!resources) return;
  const Image image = QORTexturePixelImage::HoldImage(name, QORReadOnly);
  if (!image && !name.IsEmpty())
    streamer.ReportLoss("A texture whose file can't be read is written as a blank one");
  // A null image is added as well, so that the reader finds a resource for each texture it
  // expects.
  resources->AddResource(streamer, image.Get());
}

HRESULT QORShaderAbstractionManager::UnstreamShaderTexture(QORStreamer& streamer, QORString& name) {
  return UnstreamShaderImage(streamer, name) ? S_OK : E_FAIL;
}

Image QORShaderAbstractionManager::UnstreamShaderImage(QORStreamer& streamer, QORString& name) {
  Image image = QORTextureImageStream::ReadResource(streamer);
  // The name is checked before it is handed out; a stream marked here gives null and leaves the
  // caller's name alone.
  if (image && std::strlen(image->GetPathName().CastToCharPtr()) > QmvCharges::LongestName)
    streamer.SetCorrupted();
  if (!image || streamer.IsCorrupted()) return nullptr;
  name = image->GetPathName();
  const char* const temporary = QORGetEnv("QORTemp");
  // Without a usable cache folder the image is still returned, under its own path.
  if (!temporary || !*temporary) return image;
  const QORUnicodeString directory = QORUnicodeString(temporary) + "/QMVResources";
  if (QORCreateDirectory(directory) < 0) return image;

  // Held from the look into the cache until the write is done, so two threads can't write the same
  // file at once.
  const std::lock_guard lock(s_MutexForShaderAbstraction);
  const QORUnicodeString format = ShaderParamRetrieveTextureExtension(name.CastToCharPtr());
  // These formats get no cache file; the image is published under its name instead.
  if (format == "PROCEDURAL" || format == "PROC") {
    QORPixelImageManager::Publish(name, *image, QORPixelImageManager::Overwrite);
    return image;
  }
  std::string cached = GetCachedPath(directory, *image);
  const Image newer = ReadNewerSource(streamer, image, cached);
  if (newer) cached = GetCachedPath(directory, *(image = newer));
  // An existing copy is reused unless the source was newer, which forces a write. If the write
  // fails, the name stays the image's own path.
  if ((!newer && QORFileAccess(cached.c_str(), 0) == 0) || Write(*image, format, cached))
    name = cached.c_str();
  return image;
}

void QORShaderAbstractionManager::CleanCache(const QORString& name) {
  // Any value of the variable turns cleaning on, and it is looked up once.
  static const bool cleans = QORGetEnv("PHYSICAL_MAT_CLEAN_CACHE_AFTER_UNSTREAM");
  const std::lock_guard lock(s_MutexForShaderAbstraction);
  // Erase answers 0 for a path not written by this process, so the user's files and copies found
  // in the cache stay.
  if (!cleans || GetWrittenFiles().erase(name.CastToCharPtr()) == 0) return;
  // Asked for while the file still exists; after the deletion it could no longer be read from
  // there.
  QORTexturePixelImage::GetImage(name, QORReadOnly);
  QORDeleteFile(name.CastToCharPtr());
}

IVisTexturePtr QORShaderAbstractionManager::CreateTexture(const QORString& name) {
  // A file on disk goes first; the list of images is searched only for a name that has none. If
  // both fail, the factory still gets the name.
  const Image listed =
      QORFileAccess(name.CastToCharPtr(), 0) == 0 ? nullptr : QORTexturePixelImage::HoldImageFromList(name);
  return listed ? VisTextureFactory::CreateTexture(listed.Get(), true, true)
                : VisTextureFactory::CreateTextureFromFile(name.CastToCharPtr(), true, true);
}
