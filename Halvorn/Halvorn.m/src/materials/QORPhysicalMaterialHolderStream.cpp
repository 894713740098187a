// Physical materials in streams.
#include <cmath>

#include "System/QORHolder.h"
#include "materialmodels/QORIPhysicalMaterial.h"
#include "materials/QORPhysicalMaterialHolder.h"
#include "materials/QORPhysicalSection.h"
#include "materials/VisMaterialHelper.h"
#include "stream/QORStreamer.h"
#include "textures/QORTexturePixelImage.h"

using namespace KLT;

namespace {

constinit thread_local bool skipsLegacyPart = false;

// Each component becomes value times multiplier plus addend: 0.5 with multiplier 0.4 and addend
// 0.1 gives 0.3. For a textured diffuse channel the value is taken as 1, so the result is just
// multiplier plus addend.
void SetModifiedColor(const QORIPhysicalMaterial& material, ParameterFloat3::Type channel, QORColorType type,
                      QORGraphicMaterial& legacy) {
  Float3 value;
  // The texture of a legacy material is multiplied by its colour.
  if (channel == ParameterFloat3::eDiffuse && material.GetParameterMode(channel) == ParameterMode::eTexture)
    value = {1, 1, 1};
  else
    material.GetParameter(channel, value);
  const auto [m, a] = GetModifier(material, channel);
  legacy.SetColor(type, value.x * m.x + a.x, value.y * m.y + a.y, value.z * m.z + a.z);
}

void AdaptTexture(const QORIPhysicalMaterial& material, QORGraphicMaterial& legacy) {
  TextureSampler sampler;
  material.GetParameterSampling(ParameterFloat3::eDiffuse, sampler);
  // Filters other than nearest and none, whatever their kind, end up as linear.
  const auto toFilter = [](Filtering::Type filter) {
    return filter == Filtering::eNearest || filter == Filtering::eNone ? QORTextureNearest : QORTextureLinear;
  };
  // Mirror-once is caught before the helper is asked and becomes the plain mirror; a mode that
  // isn't valid becomes repeat.
  const auto toWrapping = [](Wrapping::Mode mode) {
    if (mode == Wrapping::eMirrorOnce) return QORTextureMirror;
    return IsValid(mode) ? VisMaterialHelper::ToLegacyTextureWrapping(mode) : QORTextureRepeat;
  };
  legacy.SetTextureFilter(toFilter(sampler.magFilter), toFilter(sampler.minFilter));
  legacy.SetTextureWrapping(QORComposanteS, toWrapping(sampler.texCoordUWrap));
  legacy.SetTextureWrapping(QORComposanteT, toWrapping(sampler.texCoordVWrap));
  // An image held in memory wins over a path; the path is asked for only when there is none.
  if (const QORPixelImage* const image = material.GetPixelImage(ParameterFloat3::eDiffuse)) {
    // The format change below must hit a copy, or it would strip the alpha from the image that the
    // physical material still uses.
    const QORHolder<QORTexturePixelImage> copy(new QORTexturePixelImage(*image));
    if (copy->GetFormat() == RGBA) copy->ChangeFormat(RGB);
    legacy.SetTextureImage(copy.get());
  } else if (QORString path; SUCCEEDED(material.GetParameter(ParameterFloat3::eDiffuse, path))) {
    legacy.SetTextureImage(QORTexturePixelImage::HoldImage(path, QORReadOnly).Get());
  }
}

// An empty path marks a texture whose pixels came with the section, so the image itself is set;
// otherwise the material is given the path.
template <class Channel>
void Take(const QORPhysicalSection::Texture& texture, Channel channel, QORIPhysicalMaterial& material) {
  if (texture.path.IsEmpty())
    material.SetParameter(channel, texture.image.Get());
  else
    material.SetParameter(channel, texture.path.CastToCharPtr());
}

}  // namespace

void QORPhysicalMaterialHolder::SetSkipLegacyUnStream(bool on) {
  skipsLegacyPart = on;
}

// Builds a temporary legacy material and streams that. For a null material it is written with its
// defaults, so the record is there even then and the reader stays in step.
void QORPhysicalMaterialHolder::_AdaptGraphicMaterial(const QORIPhysicalMaterial* material,
                                                      QORStreamer& streamer) const {
  const QORHolder<QORGraphicMaterial> legacy(new QORGraphicMaterial);
  if (material) {
    legacy->SetMaterialPropertiesActivation(GetMaterialPropertiesActivation());
    SetModifiedColor(*material, ParameterFloat3::eDiffuse, QORDiffuseColor, *legacy);
    // Ambient gets the diffuse colour too.
    SetModifiedColor(*material, ParameterFloat3::eDiffuse, QORAmbientColor, *legacy);
    SetModifiedColor(*material, ParameterFloat3::eFresnelCoefficient, QORSpecularColor, *legacy);
    float transparency = 0, glossiness = 0;
    material->GetParameter(ParameterFloat::eTransparency, transparency);
    material->GetParameter(ParameterFloat::eGlossiness, glossiness);
    legacy->SetCoefficient(QORTransparency, transparency);
    // The square root turns a glossiness of 0.25 into a shininess of 0.5; the clamp keeps a
    // negative value from giving NaN.
    legacy->SetCoefficient(QORShininess, std::sqrt(std::max(glossiness, 0.0f)));
    AdaptTexture(*material, *legacy);
  }
  legacy->Stream(streamer, 0);
}

// At 210041699 only the adapted legacy record is written, at 210041700 that record and the
// section, and from 210041701 on this object's own legacy record and the section. UnStream reads
// in the same order.
void QORPhysicalMaterialHolder::Stream(QORStreamer& streamer, int) {
  if (!GetStreamable()) return;
  const int version = streamer.GetCurrentVersion();
  if (version > QORPhysicalSection::FirstVersion)
    QORGraphicMaterial::Stream(streamer, 0);
  else
    _AdaptGraphicMaterial(_material.get(), streamer);
  if (version >= QORPhysicalSection::FirstVersion)
    QORPhysicalSection::Write(streamer, _material.get());
  else
    streamer.ReportLoss(
        "Files of this old version hold no physical materials, but the legacy ones that come nearest: with 0 "
        "as the target version they are kept");
}

void QORPhysicalMaterialHolder::UnStream(QORStreamer& streamer) {
  using QORPhysicalSection::Texture;
  // Skipping the legacy part skips the version test as well, so a section that stands alone is
  // read whatever the stream's version is.
  if (!skipsLegacyPart) {
    QORGraphicMaterial::UnStream(streamer);
    if (streamer.GetCurrentVersion() < QORPhysicalSection::FirstVersion) return;
  }
  // Without a material this answers 0, and Read then looks for the version in the text itself.
  const auto configure = [this](const char* text) {
    float version = 0;
    if (_material) _material->LoadConfigurationFromBuffer(text, version);
    return version;
  };
  // The configuration is loaded before the first texture arrives, so textures are put on a
  // material that is already configured.
  QORPhysicalSection::Read(streamer, configure, [this](const Texture& texture) {
    // The texture has been read from the stream by now; without a material it is just dropped, and
    // the stream position stays right.
    if (!_material) return;
    const char* const name = texture.channel.CastToCharPtr();
    if (texture.kind == Texture::Color) return Take(texture, _material->GetFloat3Type(name), *_material);
    if (texture.kind == Texture::Map) return Take(texture, _material->GetMapType(name), *_material);
    const ParameterFloat::Type channel = _material->GetFloatType(name);
    // A scalar texture named for the roughness channel goes to the glossiness channel; other
    // scalar channels keep theirs.
    Take(texture, channel == ParameterFloat::eRoughness ? ParameterFloat::eGlossiness : channel, *_material);
  });
}
