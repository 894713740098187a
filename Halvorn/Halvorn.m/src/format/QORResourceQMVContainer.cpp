/*
 * Keeps the images, shader effects and textures of a scene in one resource stream under the root
 * container, while the scene's own streams hold positions in it. The Add methods look up whether a
 * thing already has its place and otherwise append a record; the Get methods lead from a position
 * back to an object. Images and textures are read once and then remembered, failures included, so
 * that several threads may ask for them: _mutex guards the maps, and each entry's own mutex guards
 * its reading. A record may refer to an earlier one, not to a later one. Where the writer lends, a
 * reader takes the writer's copies through _lender instead of decoding.
 */
#include "format/QORResourceQMVContainer.h"

#include <tuple>

#include "Engine/VKLBasisHeader.h"
#include "System/QORGetEnv.h"
#include "System/QORHolder.h"
#include "System/QORInstantiateComponent.h"
#include "System/QORNewOrThrow.h"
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

// Looks under the root, so that calls from any nested container end at the same one. Null comes
// back only when there is none and the root can't be written; otherwise the container is made
// here, together with its stream.
QORResourceQMVContainer* QORResourceQMVContainer::Find(QORQMVContainer& container) {
  QORQMVContainer& root = container.GetRootContainer();
  if (QORQMVContainer* const found = root.GetChildContainer(Name))
    return static_cast<QORResourceQMVContainer*>(found);
  if (!root.IsWritable()) return nullptr;
  QORResourceQMVContainer* const made = new QORResourceQMVContainer(&root);
  made->CreateResourceStreamer();
  return made;
}

// For the Add methods only. The Get methods ask GetResourceStreamer, and a missing stream stays
// missing for them.
QORStreamer& QORResourceQMVContainer::GetWriter() {
  QORStreamer* const streamer = GetResourceStreamer();
  return streamer ? *streamer : CreateResourceStreamer();
}

// Records that don't overlap can't add up to more than the stream's length, and GetImage and
// GetTexture read each position once. A larger sum thus means that positions point into one
// another's data: in a stream of 1000 bytes, two records of 600 give 1200, and the second is
// refused. This bounds the decoding that a small file can ask for.
bool QORResourceQMVContainer::CountRead(int64_t bytes) {
  return (_bytesRead += bytes) <= int64_t{GetResourceStreamer()->GetLength()};
}

// Images.

namespace {

// First version in which images and textures may refer to others.
constexpr int SamePictureVersion = 210042560;

// What may stand before an image in place of its type.
enum : int {
  // These stand where a QORTexturePixelImageType is expected, so they must differ from all of its
  // values.
  SameImage = -1,  // as the one at the position that follows
  LentImage = -2   // by the writer
};

// Gives an object of the right class with one texel, which UnStream then fills. An unknown type
// gives null, which ReadImage passes on as damage. The caller owns the reference of the creation.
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

// The scene's stream gets a flag and a position, and the resource stream gets the record when the
// image is new. Animated textures get the flag 0 alone and come back as null.
void QORResourceQMVContainer::AddResource(QORStreamer& streamer, QORTexturePixelImage* image) {
  static const QORStreamFormat format =
      QORGetEnv("PreventTextureCompressionInQMV") ? QORStreamRaw : QORStreamPNG;
  const bool isStored = !image || !image->IsAKindOf(QORVizAnimatedTexture::ClassName());
  streamer.WriteChar(isStored);
  if (!isStored) return;
  // A null image is stored as a white texel, so it doesn't come back as null. One such image
  // serves all of them and takes up a single record; _blankImage keeps it after the reference of
  // its creation is released.
  if (!image && !_blankImage) {
    _blankImage = CreateBlankImage();
    _blankImage->Release();
  }
  if (!image) image = _blankImage.Get();

  QORStreamer& resources = GetWriter();
  // The length before anything is written is where the record will begin. Nothing may be appended
  // to the resources between this line and the record's first value, or the position would be
  // wrong.
  const auto [place, isNew] = _imagePositions.try_emplace(image, resources.GetLength());
  streamer.WriteInt(place->second);
  if (!isNew) return;
  resources.RegisterObject(image);  // its address stays taken
  const QORTexturePixelImageType type = image->GetTextureType();
  // The copy is filed under the record's position, which is how ReadImage asks the lender for it.
  // The record itself is just the marker.
  if (_lendsTextures && type == QORPlainTexture) {
    (_lentImages[place->second] = QORNewOrThrow<QORTexturePixelImage>(*image))->Release();
    return resources.WriteInt(LentImage);
  }
  // The search is left out when pixels are stored raw, so each image then has its own.
  if (const int same = format == QORStreamPNG ? FindSame(*image, place->second) : -1; same >= 0) {
    resources.WriteInt(SameImage);
    return resources.WriteInt(same);
  }
  resources.WriteInt(type);
  if (type != QORPlainTexture) resources.WriteString(image->GetPathName().CastToCharPtr());
  // In memory the pixels go over as they are, until there are so many that a file has no room for them.
  constexpr unsigned MostRaw = 1 << 30;
  image->Stream(resources, 0, _lendsTextures && resources.GetLength() < MostRaw ? QORStreamRaw : format);
}

// Gives the position of an earlier image with the same size, image code and pixels, or -1. On -1
// an image that qualifies is entered as a candidate for later ones, so the caller has to store its
// pixels at `position`. References are not entered themselves, which is why ReadSame can insist on
// a plain image at the other end.
int QORResourceQMVContainer::FindSame(const QORTexturePixelImage& image, int position) {
  // Of images with a name readers keep one for each name.
  const bool isPlain = image.GetTextureType() == QORPlainTexture && image.GetFormat() <= RGBA;
  if (GetQMVVersion() < SamePictureVersion || !isPlain || !image.GetPathName().IsEmpty()) return -1;
  const auto describe = [](const QORTexturePixelImage& described) {
    return std::tuple(described.GetXPixelSize(), described.GetYPixelSize(), described.GetImageCode());
  };
  const uint64_t hash = image.GetPixelsHash();
  // Equal hashes only narrow the choice; the pixels are compared before an image counts as the
  // same.
  for (auto [known, end] = _imagesByPixels.equal_range(hash); known != end; ++known)
    if (const auto& [other, place] = known->second;
        describe(*other) == describe(image) && other->IsEqual(image))
      return place;
  _imagesByPixels.emplace(hash, std::pair(&image, position));
  return -1;
}

// `place` is the record that refers, and its entry is locked by GetImage during this call. As the
// other position must be smaller and its type plain, a reference can't lead to itself or to
// another reference, and the locks are taken from later to earlier positions without a circle.
QORResourceQMVContainer::ImagePtr QORResourceQMVContainer::ReadSame(int position, int place) {
  // The other one was stored before, and with its pixels.
  if (position < 0 || position >= place) return nullptr;
  QORStreamer& resources = *GetResourceStreamer();
  QORStreamer record(resources.GetBuffer() + position, resources.GetLength() - position, resources);
  int type;
  record.ReadInt(type);
  ImagePtr image;
  // GetImage can succeed with null, namely after RemoveResource, so both are asked.
  if (type != QORPlainTexture || !GetImage(position, image) || !image) return nullptr;
  // A few bytes don't stand for many copies of pixels.
  if (!image->GetSharedPixels()) return image;
  image = QORNewOrThrow<QORTexturePixelImage>(*image);
  image->Release();
  return image;
}

// Called by GetImage under the entry's mutex. The streamer made here has a position of its own, so
// threads can read different images from the one buffer.
QORResourceQMVContainer::ImagePtr QORResourceQMVContainer::ReadImage(int position) {
  QORStreamer* const resources = GetResourceStreamer();
  if (!resources || position < 0 || static_cast<unsigned>(position) >= resources->GetLength()) return nullptr;
  QORStreamer streamer(resources->GetBuffer(), resources->GetLength(), *resources);
  streamer.SetCurrentPosition(static_cast<unsigned>(position));
  int type;
  streamer.ReadInt(type);
  // Reader and writer use the same positions, so the writer's key fits. A position that the lender
  // doesn't know makes at() throw.
  if (type == LentImage) return _lender ? _lender->_lentImages.at(position) : nullptr;
  if (type == SameImage) {
    int same;
    streamer.ReadInt(same);
    return ReadSame(same, position);
  }
  ImagePtr image = CreateImage(type);
  if (!image) return nullptr;
  // ImagePtr has taken its own reference, so that of the creation is given back.
  image->Release();
  if (type != QORPlainTexture) image->SetPathName(streamer.ReadString().ConvertToChar());
  if (FAILED(image->UnStream(streamer))) return nullptr;
  // Only now is the record's length known, so it is counted after reading, from the type to the
  // last byte. Lent images and references return earlier and aren't counted.
  return CountRead(streamer.GetCurrentPosition() - position) && !streamer.IsCorrupted() ? image : nullptr;
}

// The caller gets a reference of its own. Null without corruption means that nothing was stored,
// or that the image has been removed since.
void QORResourceQMVContainer::GetResource(QORStreamer& streamer, QORTexturePixelImage*& image) {
  image = nullptr;
  char isStored;
  streamer.ReadChar(isStored);
  if (!isStored) return;
  int position;
  streamer.ReadInt(position);
  ImagePtr read;
  if (!GetImage(position, read)) streamer.SetCorrupted();
  image = read.Get();
  if (image) image->AddRef();
}

// False for a damaged image, also on later calls, without another attempt. _mutex is held just to
// find the entry, so other images can be decoded meanwhile, while a second thread that wants this
// one waits for the first. The entry is used after the unlock, so _images must not move its
// entries when it grows.
bool QORResourceQMVContainer::GetImage(int position, ImagePtr& image) {
  std::unique_lock lock(_mutex);
  Resource<ImagePtr>& resource = _images[position];
  lock.unlock();
  const std::lock_guard guard(resource.mutex);
  if (!resource.isRead) {
    resource.object = ReadImage(position);
    resource.isRead = true;
    resource.isDamaged = !resource.object;
    // Here _mutex is taken while the entry's mutex is held. Code that waited for an entry while
    // holding _mutex could therefore deadlock.
    lock.lock();
    if (resource.object) _imagePositions.insert_or_assign(resource.object.Get(), position);
  }
  image = resource.object;
  return !resource.isDamaged;
}

// Later calls of GetImage for this position give the replacement; images already handed out stay
// as they are. An image that isn't known here is passed over.
void QORResourceQMVContainer::ReplaceResource(QORTexturePixelImage* image,
                                              QORTexturePixelImage* replacement) {
  std::unique_lock lock(_mutex);
  const auto place = _imagePositions.find(image);
  if (place == _imagePositions.end()) return;
  Resource<ImagePtr>& resource = _images[place->second];
  // Released before the entry is locked, as GetImage takes the two in the other order.
  lock.unlock();
  const std::lock_guard guard(resource.mutex);
  // Another thread may have replaced the image between the two locks; then its choice stays.
  if (resource.object.Get() == image) resource.object = replacement;
}

// The entry remains, read and empty, so GetImage answers with null and success instead of reading
// the image again. The position is erased last because ReplaceResource needs it.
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
  // Effects are told apart by name: a later one of the same name gets the first one's position,
  // and its own content isn't written.
  const auto [place, isNew] =
      _effectPositions.try_emplace(effect.GetName().ConvertToChar(), resources.GetLength());
  streamer.WriteInt(place->second);
  if (!isNew) return;
  // An effect from a provider is stored as the provider's name and its UUID, and is fetched from
  // there on reading. Without a provider its content follows.
  resources.WriteBoolean(!effect.GetProviderName().IsEmpty());
  if (effect.GetProviderName().IsEmpty()) return effect.Stream(resources);
  resources.WriteString(effect.GetProviderName().ConvertToChar());
  resources.WriteString(effect.GetUUID().ConvertToChar());
}

// Unlike images, effects aren't remembered: each reference builds its effect anew. So each is
// charged, since many references could name one small record.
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
    // A provider that can't be created leads to a null effect, which by itself isn't damage to the
    // file.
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

// What stands before a texture: 0 for none, the kind of file that follows (IVisTextureExporter, from 1 on),
// or one of these.
enum : unsigned char {
  // The values are part of the file format and follow from eBasis: were it to change, existing
  // records of the last two kinds would be misread.
  BasisFile = IVisTextureExporter::eBasis + 1,
  SamePicture,  // as the texture whose begin and end follow
  Lent          // by the writer, under this number
};

}  // namespace

// Callers with the same image share one texture. It is made under _mutex, so two threads can't
// make it twice; a creation that gives null is remembered too.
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
  // In a PNG file 8 bytes of signature and 8 of chunk length and type come before the width, hence
  // 16, and 20 for the height. All 24 bytes must be there. What is none of the three kinds is
  // refused.
  if (!picture.starts_with("\x89PNG") || picture.size() < HeightPlace + 4) return false;
  int width, height;
  QORStreamer::ConvertInt(width, &picture[WidthPlace]);
  QORStreamer::ConvertInt(height, &picture[HeightPlace]);
  // Four bytes per texel: 4096 by 4096 come to 67108864. The product is formed in 64 bits, since
  // 65536 by 65536 would already overflow 32.
  return width > 0 && height > 0 && Spend(uint64_t{4} * width * height);
}

// Gives an earlier texture that looks the same, or null. The pointer goes into _storedTextures and
// holds until the next texture is added there.
const QORResourceQMVContainer::StoredTexture* QORResourceQMVContainer::FindPicture(
    const IVisTexture& texture) {
  unsigned hash;
  if (_lendsTextures || GetQMVVersion() < SamePictureVersion ||
      texture.GetTextureFileType() != IVisTexture::eNoFile || !texture.ComputeHash(hash))
    return nullptr;
  const auto describe = [](const IVisTexture& described) {
    return std::tuple(described.GetFormat(), described.GetType(), described.GetMipmapLevelCount());
  };
  for (auto [known, end] = _pictures.equal_range(hash); known != end; ++known)
    if (const StoredTexture& stored = _storedTextures[known->second];
        describe(*stored.texture) == describe(texture) && stored.texture->IsEqual(texture))
      return &stored;
  // This is the index that AddTexture is about to give the texture, so the call must come before
  // its push_back.
  _pictures.emplace(hash, static_cast<int>(_storedTextures.size()));
  return nullptr;
}

// Writes one byte for the kind and then what belongs to it. The end is exclusive, and as the kind
// is always written, it lies beyond the begin.
QORResourceQMVContainer::StoredTexture QORResourceQMVContainer::StoreTexture(const IVisTexturePtr& texture) {
  constexpr const char* Extensions[] = {"png", "dds", "basis"};
  QORStreamer& resources = GetWriter();
  StoredTexture stored{.texture = texture, .begin = static_cast<int>(resources.GetLength())};
  if (_lendsTextures) stored.lent = VisTextureFactory::CreateCopy(*texture);
  if (stored.lent) {
    stored.extension = "lent";
    // The texture's index once AddTexture has appended it; ReadTexture asks the lender for it
    // under this number.
    const int number = static_cast<int>(_storedTextures.size());
    resources.WriteUChar(Lent);
    resources.WriteInt(&number, 1);
  } else if (const StoredTexture* const same = FindPicture(*texture)) {
    stored.extension = same->extension;
    const int range[] = {same->begin, same->end};
    resources.WriteUChar(SamePicture);
    resources.WriteInt(range, 2);
  } else {
    char* bytes = nullptr;
    uint64_t size = 0;
    IVisTextureExporter::ImageType type;
    const HRESULT result = IVisTextureExporter::Export(texture, bytes, size, type);
    // Spends for these bytes what ReadTexture will spend on them.
    if (SUCCEEDED(result)) SpendOnTexture({bytes, size});
    // Begin and end are ints, so a larger picture can't be addressed. It is stored as kind 0, like
    // one that can't be exported, and comes back as no texture.
    const bool isExported = SUCCEEDED(result) && size <= INT32_MAX;
    // Indexed by ImageType, so the extensions must keep its order.
    if (isExported) stored.extension = Extensions[type];
    resources.WriteUChar(static_cast<unsigned char>(isExported ? type + 1 : 0));
    if (isExported) resources.WriteData(bytes, static_cast<unsigned>(size));
    ::operator delete(bytes);
  }
  stored.end = static_cast<int>(resources.GetLength());
  return stored;
}

// Gives the index of the texture and the range that GetTexture wants back. For null these are -1
// and the range 0 to 0, which GetTexture reads as no texture.
int QORResourceQMVContainer::AddTexture(const IVisTexturePtr& texture, int& begin, int& end,
                                        QORString& extension) {
  begin = end = 0;
  if (!texture) return -1;
  const auto [index, isNew] =
      _textureIndices.try_emplace(texture.Get(), static_cast<int>(_storedTextures.size()));
  if (isNew) _storedTextures.push_back(StoreTexture(texture));
  const StoredTexture& stored = _storedTextures[index->second];
  begin = stored.begin;
  end = stored.end;
  extension = stored.extension;
  return index->second;
}

// The range has been checked by GetTexture. The kind stands at `begin` and the picture after it:
// from 100 to 601 there are 500 bytes of picture, from 101 on.
bool QORResourceQMVContainer::ReadTexture(int begin, int end, IVisTexturePtr& texture) {
  QORStreamer& resources = *GetResourceStreamer();
  const std::string_view picture(resources.GetBuffer() + begin + 1, resources.GetBuffer() + end);
  QORStreamer record(picture.data(), static_cast<unsigned>(picture.size()), resources);
  const int kind = resources.GetBuffer()[begin];
  if (kind == 0) return true;
  if (!CountRead(end - begin)) return false;
  if (kind == SamePicture) return ReadSamePicture(record, begin, texture);
  if (kind == Lent) {
    int number;
    record.ReadInt(&number, 1);
    if (_lender) texture = _lender->_storedTextures.at(number).lent;
    return _lender;
  }
  constexpr bool InMemory = true;
  // The budget is asked before decoding, as a small file can unfold into a very large picture.
  if (SpendOnTexture(picture))
    texture = VisTextureFactory::CreateTextureFromBuffer(picture.data(), static_cast<int>(picture.size()),
                                                         false, InMemory);
  return texture || kind == BasisFile;  // which not every installation reads
}

bool QORResourceQMVContainer::ReadSamePicture(QORStreamer& record, int place, IVisTexturePtr& texture) {
  int range[2];
  record.ReadInt(range, 2);
  const auto [begin, end] = range;
  // The other one was stored before, and as a file.
  if (begin < 0 || end <= begin || end > place || GetResourceStreamer()->GetBuffer()[begin] == SamePicture ||
      !GetTexture(begin, end, texture))
    return false;
  // Textures that a driver keeps to itself have no copies.
  if (const IVisTexturePtr copy = texture ? VisTextureFactory::CreateCopy(*texture) : nullptr) texture = copy;
  return true;
}

// True with null stands for a texture that was never there or couldn't be stored; false means
// damage. Locking is as in GetImage.
bool QORResourceQMVContainer::GetTexture(int begin, int end, IVisTexturePtr& texture) {
  texture = nullptr;
  QORStreamer* const resources = GetResourceStreamer();
  if (!resources || begin < 0 || end <= begin || static_cast<unsigned>(end) > resources->GetLength())
    return begin == 0 && end == 0;

  std::unique_lock lock(_mutex);
  Resource<IVisTexturePtr>& resource = _textures[begin];
  lock.unlock();
  const std::lock_guard guard(resource.mutex);
  if (!resource.isRead) {
    resource.isDamaged = !ReadTexture(begin, end, resource.object);
    resource.isRead = true;
  }
  texture = resource.object;
  return !resource.isDamaged;
}
