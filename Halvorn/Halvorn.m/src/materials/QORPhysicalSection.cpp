/*
 * Stores a physical material as a configuration text followed by its textures, and reads both
 * back. Write puts down the text, three counts and two flags, then scalars, colours, the normal
 * and height maps that go by file, and last the maps. Read must take them in that order, and the
 * version in the text decides which of these fields it expects. Textures with a pixel image are
 * embedded in the stream, while the others go through the shader abstraction manager. Read knows
 * no material: it passes the text and each usable texture to the caller's two functions.
 */
#include "materials/QORPhysicalSection.h"

#include <charconv>

#include "System/QORGetEnv.h"
#include "materialmodels/QORIPhysicalMaterial.h"
#include "materials/QORShaderAbstractionManager.h"
#include "stream/QORStreamer.h"
#include "stream/QmvCharges.h"
#include "textures/QORTexturePixelImage.h"

namespace QORPhysicalSection {
namespace {

using Manager = QORShaderAbstractionManager;

constexpr int SharedImagesVersion = 210041930;
// First versions of the configuration with these.
constexpr float HeightMapVersion = 0.2f, MapsVersion = 3;
constexpr std::string_view Opening = "{\n\"Version\" : ";

// A channel counts when its path can be had and either that path or a pixel image is there. A null
// material gives an empty list, so its counts are written as 0.
template <class Channel>
std::vector<Texture> Collect(const QORIPhysicalMaterial* material, Texture::Kind kind) {
  std::vector<Texture> textures;
  KLT::ForEach<Channel>([&](Channel channel) {
    QORString path;
    if (material && SUCCEEDED(material->GetParameter(channel, path)) &&
        (!path.IsEmpty() || material->IsPixelImage(channel)))
      textures.push_back({kind, KLT::GetName(channel), material->GetPixelImage(channel), path});
  });
  return textures;
}

// An entry is the channel's name, a flag for embedded pixels, and then the pixels or a file
// texture.
void WriteEntries(QORStreamer& streamer, const std::vector<Texture>& textures) {
  // The environment is asked once, at the first call; later changes have no effect.
  static const QORStreamFormat format =
      QORGetEnv("PreventTextureCompressionInQMV") ? QORStreamRaw : QORStreamPNG;
  for (const Texture& texture : textures) {
    streamer.WriteString(texture.channel.CastToCharPtr());
    streamer.WriteBoolean(texture.image.Get() != nullptr);
    if (!texture.image)
      Manager::StreamShaderTexture(streamer, texture.path);
    else if (streamer.GetCurrentVersion() < SharedImagesVersion ||
             streamer.WriteSharedIndex(texture.image.Get()))
      texture.image->QORPixelImage::Stream(streamer, 0, format);
  }
}

QORPixelImage* ReadImage(QORStreamer& streamer) {
  // The image is returned even when reading failed; the corrupted mark then keeps readTexture from
  // passing it on.
  QORPixelImage* const image = new QORPixelImage;
  if (FAILED(image->UnStream(streamer))) streamer.SetCorrupted();
  return image;
}

// For a reader that has no material to ask.
float FindVersion(std::string_view text) {
  // Stays 0 when the text opens differently or no number follows; the text that Write uses without
  // a material gives 4. As from_chars skips no blanks, Opening has to end with the space.
  float version = 0;
  if (text.starts_with(Opening)) std::from_chars(text.begin() + Opening.size(), text.end(), version);
  return version;
}

}  // namespace

void Write(QORStreamer& streamer, const QORIPhysicalMaterial* material) {
  QORUnicodeString text;
  // The substitute names version 4, which is at least MapsVersion, so Read expects the third count
  // that is written below.
  if (!material || FAILED(material->Serialize(text))) text = (std::string(Opening) + "4\n}").c_str();
  streamer.Charge(QmvCharges::Material);
  QmvCharges::ChargeText(streamer, text.GetLengthInByte());
  streamer.WriteString(text.ConvertToChar());
  const std::vector scalars = Collect<KLT::ParameterFloat::Type>(material, Texture::Scalar),
                    colors = Collect<KLT::ParameterFloat3::Type>(material, Texture::Color),
                    maps = Collect<KLT::ParameterMap::Type>(material, Texture::Map);
  for (const size_t count : {scalars.size(), colors.size(), maps.size()})
    streamer.WriteUInt(static_cast<unsigned>(count));
  // Older readers know these two maps only, and only as files.
  const QORString files[] = {material ? material->GetNormalMap() : nullptr,
                             material ? material->GetHeightMap() : nullptr};
  // Both flags come before any entry, because Read takes them together with the counts.
  for (const QORString& file : files) streamer.WriteBoolean(!file.IsEmpty());
  WriteEntries(streamer, scalars);
  WriteEntries(streamer, colors);
  for (const QORString& file : files)
    if (!file.IsEmpty()) Manager::StreamShaderTexture(streamer, file);
  WriteEntries(streamer, maps);
}

void Read(QORStreamer& streamer, const std::function<float(const char*)>& configure,
          const std::function<void(const Texture&)>& take) {
  const std::string text = streamer.ReadString().ConvertToChar();
  if (!streamer.Charge(QmvCharges::Material) || !QmvCharges::ChargeText(streamer, text.size())) return;
  float version = text.empty() ? 0 : configure(text.c_str());
  // Written this way the test also catches NaN, which would pass a comparison with <= 0.
  if (!(version > 0)) version = FindVersion(text);
  // The version says what follows.
  if (!text.empty() && !(version > 0)) return streamer.SetCorrupted();

  // Zeros matter: below version 3 the count of maps isn't read, and the last readEntries must then
  // find nothing to do.
  unsigned counts[3] = {};
  streamer.ReadUInt(counts[Texture::Scalar]);
  streamer.ReadUInt(counts[Texture::Color]);
  if (version >= MapsVersion) streamer.ReadUInt(counts[Texture::Map]);
  const bool hasNormalMap = streamer.ReadBoolean();
  // The flag is read only if the version has it; reading it for an older one would shift
  // everything after it.
  const bool hasHeightMap = version >= HeightMapVersion && streamer.ReadBoolean();

  // The path is filled only for a texture that isn't embedded, which is how `take` can tell the
  // two apart.
  const auto readTexture = [&](Texture::Kind kind, const char* channel, bool isEmbedded) {
    Texture texture{kind, channel, {}, {}};
    if (!isEmbedded)
      texture.image = Manager::UnstreamShaderImage(streamer, texture.path).Get();
    else if (streamer.GetCurrentVersion() >= SharedImagesVersion)
      texture.image = streamer.ReadShared(ReadImage);
    else
      texture.image = QORHandler<QORPixelImage>::Adopt(ReadImage(streamer));
    if (texture.image && !streamer.IsCorrupted()) take(texture);
    // This has to follow `take`, since it may delete the very file whose path was just handed
    // over.
    if (!isEmbedded) Manager::CleanCache(texture.path);
  };
  const auto readEntries = [&](Texture::Kind kind) {
    constexpr unsigned MostEntries = 64;  // more than there are channels
    // A count of 65 marks the stream as corrupted, and the loop below then doesn't start.
    if (counts[kind] > MostEntries) streamer.SetCorrupted();
    for (unsigned i = 0; i < counts[kind] && !streamer.IsCorrupted(); ++i) {
      const QORUnicodeString channel = streamer.ReadString();
      // An empty text leaves the version at 0; its entries have no flag and are read as files.
      readTexture(kind, channel.ConvertToChar(), version > 0 && streamer.ReadBoolean());
    }
  };
  readEntries(Texture::Scalar);
  readEntries(Texture::Color);
  if (hasNormalMap) readTexture(Texture::Map, KLT::GetName(KLT::ParameterMap::eNormalMap), false);
  if (hasHeightMap) readTexture(Texture::Map, KLT::GetName(KLT::ParameterMap::eHeightMap), false);
  readEntries(Texture::Map);
}

bool Follows(const QORStreamer& streamer) {
  constexpr size_t LatestStart = 17;
  // Looks ahead without moving the stream. Opening has 14 characters, so the window is 31 bytes
  // and a match may start at offsets 0 to 17; with fewer bytes left, substr shortens it.
  const std::string_view next(streamer.GetBuffer() + streamer.GetCurrentPosition(), streamer.GetRemaining());
  return next.substr(0, LatestStart + Opening.size()).find(Opening) != next.npos;
}

}  // namespace QORPhysicalSection
