// Materials and their pictures in streams.
#include <mutex>

#include "System/QORMutex.h"
#include "format/QORResourceQMVContainer.h"
#include "materials/QORGraphicMaterial.h"

namespace {

using Image = QORHandler<QORTexturePixelImage>;

constexpr int PLMFlagVersion = 210042320;
constexpr QORColorType LightingColors[] = {QORAmbientColor, QORDiffuseColor, QORSpecularColor};
constexpr QORCoefficientType Coefficients[] = {QORShininess,          QORAmbientCoefficient,
                                               QORDiffuseCoefficient, QORSpecularCoefficient,
                                               QORTransparency,       QORReflectivity};

// Materials of several files, or of one, are read at once.
constinit QORMutex s_MutexForCreateKVFX0Effect;

// Before, pictures stood in the records of their materials, and there were no shaders.
bool HasResources(const QORStreamer& streamer) {
  const int version = streamer.GetCurrentVersion();
  return version >= 2100190 || (version >= 1102110 && version < 2100000);
}

void WriteImageInPlace(QORStreamer& streamer, QORTexturePixelImage& image) {
  const bool isShared = QORStreamer::IsShared(image);
  streamer.WriteChar(isShared);
  if (isShared && !streamer.WriteSharedIndex(&image)) return;
  image.Stream(streamer, 0, QORStreamRaw);
}

void WriteImage(QORStreamer& streamer, QORTexturePixelImage* image) {
  const bool isInPlace = !HasResources(streamer);
  const bool isWritten = image && (!isInPlace || image->GetTextureType() == QORPlainTexture);
  streamer.WriteChar(isWritten);
  if (!isWritten) return;
  if (isInPlace) return WriteImageInPlace(streamer, *image);
  if (QORResourceQMVContainer* const resources = streamer.GetResourceQMVContainer())
    resources->AddResource(streamer, image);
}

// The process keeps one picture of each name. Its list is searched from end to end: files don't make it long.
Image GetListed(const Image& image) {
  constexpr int MaxListed = 2000;
  if (!image || image->GetPathName().IsEmpty()) return image;
  const std::lock_guard lock(s_MutexForCreateKVFX0Effect);
  if (QORTexturePixelImage* const listed = QORTexturePixelImage::GetImageFromList(image->GetPathName()))
    return listed;
  if (QORTexturePixelImage::GetListLength() < MaxListed) QORTexturePixelImage::AddList(image.Get());
  return image;
}

Image ReadImageInPlace(QORStreamer& streamer) {
  const bool isShared = streamer.ReadBoolean();
  int index = -1;
  if (isShared) streamer.ReadInt(index);
  if (isShared && streamer.IsValidIndex(index))
    return streamer.GetMultiRefObject<QORTexturePixelImage>(index);
  Image image = new QORTexturePixelImage(1, 1, L);
  image->Release();
  if (FAILED(image->UnStream(streamer))) streamer.SetCorrupted();
  if (streamer.IsCorrupted()) return nullptr;
  image = GetListed(image);
  if (isShared) streamer.AddMultiRefObject(image.Get(), index);
  return image;
}

Image ReadImage(QORStreamer& streamer) {
  if (!streamer.ReadBoolean()) return nullptr;
  if (!HasResources(streamer)) return ReadImageInPlace(streamer);
  QORResourceQMVContainer* const resources = streamer.GetResourceQMVContainer();
  QORTexturePixelImage* read = nullptr;
  if (resources) resources->GetResource(streamer, read);
  if (!read) return nullptr;
  const Image image = GetListed(read);
  if (image.Get() != read) resources->ReplaceResource(read, image.Get());
  read->Release();
  return image;
}

template <class... Values>
void ReadInts(QORStreamer& streamer, Values&... values) {
  int value;
  ((streamer.ReadInt(value), values = static_cast<Values>(value)), ...);
}

}  // namespace

void QORGraphicMaterial::Stream(QORStreamer& streamer, int) {
  if (!_streamable) return;
  streamer.WriteInt(_propertiesActivation);
  for (const QORColorType type : LightingColors) streamer.WriteFloat(_lighting.colors[type], 3);
  for (const QORCoefficientType type : Coefficients) streamer.WriteFloat(_lighting.coefficients[type]);
  if (streamer.GetCurrentVersion() >= PLMFlagVersion) streamer.WriteBoolean(_isPLMMaterial);
  WriteImage(streamer, _textureImage.Get());
  const Sampling& t = _sampling;
  for (const int value :
       std::initializer_list<int>{t.imageComponent, t.function, t.magnification, t.minification,
                                  t.mappingFunction, t.wrappings[0], t.wrappings[1], t.addedComponents})
    streamer.WriteInt(value);
  streamer.WriteFloat(_sampling.color, 3);
  for (const float* const plane : t.planes) streamer.WriteFloat(plane, 4);
  constexpr bool HasShader = false;
  if (HasResources(streamer)) streamer.WriteBoolean(HasShader);
}

void QORGraphicMaterial::UnStream(QORStreamer& streamer) {
  streamer.ReadInt(_propertiesActivation);
  for (const QORColorType type : LightingColors) streamer.ReadFloat(_lighting.colors[type], 3);
  for (const QORCoefficientType type : Coefficients) streamer.ReadFloat(_lighting.coefficients[type]);
  if (streamer.GetCurrentVersion() >= PLMFlagVersion) _isPLMMaterial = streamer.ReadBoolean();
  SetTextureImage(ReadImage(streamer).Get());
  Sampling& t = _sampling;
  ReadInts(streamer, t.imageComponent, t.function, t.magnification, t.minification, t.mappingFunction,
           t.wrappings[0], t.wrappings[1], t.addedComponents);
  streamer.ReadFloat(_sampling.color, 3);
  for (float* const plane : t.planes) streamer.ReadFloat(plane, 4);
  // The record of a shader has no length to pass it by.
  if (HasResources(streamer) && streamer.ReadBoolean()) streamer.SetCorrupted();
  SendMaterialNotification(QORMaterialChanged);
}
