#include "format/QORResourceQMVContainer.h"

#include <algorithm>
#include <tuple>
#include <utility>

#include "Engine/VKLBasisHeader.h"
#include "System/QORGetEnv.h"
#include "System/QORHolder.h"
#include "System/QORInstantiateComponent.h"
#include "materials/QORShaderEffectAbstraction.h"
#include "stream/QmvCharges.h"
#include "textures/IVisTexture.h"
#include "textures/IVisTextureExporter.h"
#include "textures/QORVizAnimatedTexture.h"
#include "textures/QORVizCubicEnvMap.h"
#include "textures/QORVizTextureWithMipMap.h"
#include "textures/QORVizVolumeTexture.h"
#include "textures/VisTextureFactory.h"

QORResourceQMVContainer::QORResourceQMVContainer(QORQMVContainer* parent) : QORQMVContainer(parent, Name) {}

QORResourceQMVContainer* QORResourceQMVContainer::Find(QORQMVContainer& container) {
  QORQMVContainer& root = container.GetRootContainer();
  if (QORQMVContainer* const found = root.GetChildContainer(Name))
    return static_cast<QORResourceQMVContainer*>(found);
  if (!root.IsWritable()) return nullptr;
  QORResourceQMVContainer* const made = new QORResourceQMVContainer(&root);
  made->CreateResourceStreamer();
  return made;
}

QORStreamer& QORResourceQMVContainer::GetWriter() {
  QORStreamer* const streamer = GetResourceStreamer();
  return streamer ? *streamer : CreateResourceStreamer();
}

bool QORResourceQMVContainer::CountRead(int64_t bytes) {
  return (_bytesRead += bytes) <= int64_t{GetResourceStreamer()->GetLength()};
}

// Images.

namespace {

QORTexturePixelImage* CreateImage(int type) {
  switch (type) {
    case QORPlainTexture:
      return new QORTexturePixelImage(1, 1, L);
    case QORTextureWithMipMap:
      return new QORVizTextureWithMipMap(1, 1, L);
    case QORVolumeTexture:
      return new QORVizVolumeTexture(1, 1, L);
    case QORVolumeTextureWithMipMap:
      return new QORVizVolumeTextureWithMipMap(1, 1, L);
    case QORCubicEnvMap:
      return new QORVizCubicEnvMap(1, 1, L);
    case QORCubicEnvMapWithMipMap:
      return new QORVizCubicEnvMapWithMipMap(1, 1, L);
    default:
      return nullptr;
  }
}

QORTexturePixelImage* CreateBlankImage() {
  constexpr unsigned char White[] = {255, 255, 255};
  auto* const image = new QORTexturePixelImage(1, 1, RGB, White);
  image->SetPathName("blankTexture.JPEG");
  return image;
}

}  // namespace

void QORResourceQMVContainer::AddResource(QORStreamer& streamer, QORTexturePixelImage* image) {
  static const QORStreamFormat format =
      QORGetEnv("PreventTextureCompressionInQMV") ? QORStreamRaw : QORStreamPNG;
  const bool isStored = !image || !image->IsAKindOf(QORVizAnimatedTexture::ClassName());
  streamer.WriteChar(isStored);
  if (!isStored) return;
  if (!image && !_blankImage) {
    _blankImage = CreateBlankImage();
    _blankImage->Release();
  }
  if (!image) image = _blankImage.Get();

  QORStreamer& resources = GetWriter();
  const auto [place, isNew] = _imagePositions.try_emplace(image, resources.GetLength());
  streamer.WriteInt(place->second);
  if (!isNew) return;
  resources.RegisterObject(image);  // its address stays taken
  const QORTexturePixelImageType type = image->GetTextureType();
  resources.WriteInt(type);
  if (type != QORPlainTexture) resources.WriteString(image->GetPathName().CastToCharPtr());
  image->Stream(resources, 0, _lendsTextures ? QORStreamRaw : format);
}

QORResourceQMVContainer::ImagePtr QORResourceQMVContainer::ReadImage(int position) {
  QORStreamer* const resources = GetResourceStreamer();
  if (!resources || position < 0 || static_cast<unsigned>(position) >= resources->GetLength()) return nullptr;
  QORStreamer streamer(resources->GetBuffer(), resources->GetLength(), *resources);
  streamer.SetCurrentPosition(static_cast<unsigned>(position));
  int type;
  streamer.ReadInt(type);
  ImagePtr image = CreateImage(type);
  if (!image) return nullptr;
  image->Release();
  if (type != QORPlainTexture) image->SetPathName(streamer.ReadString().ConvertToChar());
  if (FAILED(image->UnStream(streamer))) return nullptr;
  return CountRead(streamer.GetCurrentPosition() - position) && !streamer.IsCorrupted() ? image : nullptr;
}

void QORResourceQMVContainer::GetResource(QORStreamer& streamer, QORTexturePixelImage*& image) {
  image = nullptr;
  char isStored;
  streamer.ReadChar(isStored);
  if (!isStored) return;
  int position;
  streamer.ReadInt(position);

  std::unique_lock lock(_mutex);
  Resource<ImagePtr>& resource = _images[position];
  lock.unlock();
  const std::lock_guard guard(resource.mutex);
  if (!resource.isRead) {
    resource.object = ReadImage(position);
    resource.isRead = true;
    resource.isDamaged = !resource.object;
    lock.lock();
    if (resource.object) _imagePositions.insert_or_assign(resource.object.Get(), position);
  }
  image = resource.object.Get();
  if (image) image->AddRef();
  if (resource.isDamaged) streamer.SetCorrupted();
}

void QORResourceQMVContainer::ReplaceResource(QORTexturePixelImage* image,
                                              QORTexturePixelImage* replacement) {
  std::unique_lock lock(_mutex);
  const auto place = _imagePositions.find(image);
  if (place == _imagePositions.end()) return;
  Resource<ImagePtr>& resource = _images[place->second];
  lock.unlock();
  const std::lock_guard guard(resource.mutex);
  if (resource.object.Get() == image) resource.object = replacement;
}

void QORResourceQMVContainer::RemoveResource(QORTexturePixelImage* image) {
  ReplaceResource(image, nullptr);
  const std::lock_guard lock(_mutex);
  _imagePositions.erase(image);
}

// Effects.

void QORResourceQMVContainer::AddResource(QORStreamer& streamer, const QORShaderEffectAbstraction& effect) {
  streamer.WriteBoolean(effect.GetEffect() != nullptr);
  if (!effect.GetEffect()) return;
  streamer.Charge(QmvCharges::Material);
  QORStreamer& resources = GetWriter();
  const auto [place, isNew] =
      _effectPositions.try_emplace(effect.GetName().ConvertToChar(), resources.GetLength());
  streamer.WriteInt(place->second);
  if (!isNew) return;
  resources.WriteBoolean(!effect.GetProviderName().IsEmpty());
  if (effect.GetProviderName().IsEmpty()) return effect.Stream(resources);
  resources.WriteString(effect.GetProviderName().ConvertToChar());
  resources.WriteString(effect.GetUUID().ConvertToChar());
}

void QORResourceQMVContainer::GetResource(QORStreamer& streamer, QORShaderEffectAbstraction& effect) {
  if (!streamer.ReadBoolean()) return;
  int position;
  streamer.ReadInt(position);
  QORStreamer* const resources = GetResourceStreamer();
  if (!streamer.Charge(QmvCharges::Material) || !resources || position < 0 ||
      static_cast<unsigned>(position) >= resources->GetLength())
    return streamer.SetCorrupted();
  QORStreamer record(resources->GetBuffer() + position, resources->GetLength() - position, *resources);
  if (record.ReadBoolean()) {
    const QORUnicodeString name = record.ReadString(), uuid = record.ReadString();
    void* found = nullptr;
    QORInstantiateComponent(name.ConvertToChar(), QORIShaderEffectProvider::ClassId(), &found);
    const QORHolder<QORIShaderEffectProvider> provider(static_cast<QORIShaderEffectProvider*>(found));
    effect.SetEffect(QORHolder<QORIShaderEffect>(provider ? provider->GetEffect(uuid) : nullptr).get());
  } else {
    effect.SetEffect(QORHolder<QORIShaderEffect>(new QORStreamShaderEffect).get());
    effect.Unstream(record);
  }
  if (record.IsCorrupted() || effect.GetName().GetLengthInByte() > QmvCharges::LongestName)
    streamer.SetCorrupted();
}

// Textures.

namespace {

// Stands before each, after those of IVisTextureExporter, which count from 1.
constexpr unsigned char Lent = IVisTextureExporter::eBasis + 2;

}  // namespace

IVisTexturePtr QORResourceQMVContainer::GetTextureOf(QORPixelImage& image) {
  const std::lock_guard lock(_mutex);
  auto& [held, texture] = _imageTextures[&image];
  if (!held) texture = VisTextureFactory::CreateTexture(&image, true, true);
  held = &image;  // its address stays taken
  return texture;
}

// False when the file's budget has no room for what the picture becomes in memory. A DDS file is no smaller.
bool QORResourceQMVContainer::SpendOnTexture(std::string_view picture) {
  constexpr size_t WidthPlace = 16, HeightPlace = 20;
  if (picture.starts_with("DDS ")) return true;
  if (const auto basis =
          VKL::vBasisHeader::Read({reinterpret_cast<const uint8_t*>(picture.data()), picture.size()}))
    return Spend(4 * basis->texelCount);
  if (!picture.starts_with("\x89PNG") || picture.size() < HeightPlace + 4) return false;
  int width, height;
  QORStreamer::ConvertInt(width, &picture[WidthPlace]);
  QORStreamer::ConvertInt(height, &picture[HeightPlace]);
  return width > 0 && height > 0 && Spend(uint64_t{4} * width * height);
}

QORResourceQMVContainer::StoredTexture* QORResourceQMVContainer::FindPicture(const IVisTexture& texture) {
  unsigned hash;
  if (_lendsTextures || texture.GetTextureFileType() != IVisTexture::eNoFile || !texture.ComputeHash(hash))
    return nullptr;
  const auto describe = [](const IVisTexture& described) {
    return std::tuple(described.GetFormat(), described.GetType(), described.GetMipmapLevelCount());
  };
  for (auto [known, end] = _pictures.equal_range(hash); known != end; ++known)
    if (StoredTexture& stored = _storedTextures[known->second];
        describe(*stored.texture) == describe(texture) && stored.texture->IsEqual(texture))
      return &stored;
  _pictures.emplace(hash, static_cast<int>(_storedTextures.size()));
  return nullptr;
}

QORResourceQMVContainer::StoredTexture QORResourceQMVContainer::StoreTexture(const IVisTexturePtr& texture) {
  QORStreamer& resources = GetWriter();
  if (StoredTexture* const same = FindPicture(*texture)) {
    resources.WriteUChar(0);  // so that there is room for one more end
    return {texture, same->begin, same->end + ++same->copyCount, same->kind};
  }
  const int start = static_cast<int>(resources.GetLength());
  char* bytes = nullptr;
  uint64_t size = 0;
  IVisTextureExporter::ImageType type;
  const HRESULT result = _lendsTextures ? E_FAIL : IVisTextureExporter::Export(texture, bytes, size, type);
  if (SUCCEEDED(result)) SpendOnTexture({bytes, size});
  const bool isExported = SUCCEEDED(result) && size <= INT32_MAX;
  const auto kind = static_cast<unsigned char>(_lendsTextures ? Lent : isExported ? type + 1 : 0);
  resources.WriteUChar(kind);
  if (isExported) resources.WriteData(bytes, static_cast<unsigned>(size));
  ::operator delete(bytes);
  return {texture, start, static_cast<int>(resources.GetLength()), kind};
}

int QORResourceQMVContainer::AddTexture(const IVisTexturePtr& texture, int& begin, int& end,
                                        QORString& extension) {
  constexpr const char* Extensions[] = {"", "png", "dds", "basis", "lent"};
  begin = end = 0;
  if (!texture) return -1;
  const auto [index, isNew] =
      _textureIndices.try_emplace(texture.Get(), static_cast<int>(_storedTextures.size()));
  if (isNew) _storedTextures.push_back(StoreTexture(texture));
  const StoredTexture& stored = _storedTextures[index->second];
  begin = stored.begin;
  end = stored.end;
  extension = Extensions[stored.kind];
  return index->second;
}

IVisTexturePtr QORResourceQMVContainer::ReadTexture(int begin, int end) {
  const std::string_view picture(GetResourceStreamer()->GetBuffer() + begin + 1,
                                 GetResourceStreamer()->GetBuffer() + end);
  const char kind = GetResourceStreamer()->GetBuffer()[begin];
  if (_lender && kind == Lent) {
    const auto lent = std::ranges::lower_bound(_lender->_storedTextures, begin, {}, &StoredTexture::begin);
    return VisTextureFactory::CreateCopy(*lent->texture);
  }
  if (kind == 0 || !CountRead(end - begin) || !SpendOnTexture(picture)) return nullptr;
  constexpr bool InMemory = true;
  return VisTextureFactory::CreateTextureFromBuffer(picture.data(), static_cast<int>(picture.size()), false,
                                                    InMemory);
}

bool QORResourceQMVContainer::GetTexture(int begin, int end, IVisTexturePtr& texture) {
  texture = nullptr;
  QORStreamer* const resources = GetResourceStreamer();
  if (!resources || begin < 0 || end <= begin || static_cast<unsigned>(end) > resources->GetLength())
    return begin == 0 && end == 0;

  std::unique_lock lock(_mutex);
  Resource<TexturesByEnd>& resource = _textures[begin];
  lock.unlock();
  const std::lock_guard guard(resource.mutex);
  TexturesByEnd& textures = resource.object;
  if (!std::exchange(resource.isRead, true)) textures[end] = ReadTexture(begin, end);
  const IVisTexturePtr first = textures.begin()->second;
  const auto [place, isNew] = textures.try_emplace(end);
  if (isNew && first) place->second = VisTextureFactory::CreateCopy(*first);
  texture = place->second;
  // The writer had no file for it, or one of a kind that we can't read.
  const char kind = resources->GetBuffer()[begin];
  return texture || kind == 0 || kind == IVisTextureExporter::eBasis + 1;
}
