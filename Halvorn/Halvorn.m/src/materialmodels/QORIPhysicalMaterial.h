#pragma once

#include "System/QORString.h"
#include "System/QORSysTypes.h"
#include "materialmodels/KLT.h"

class QOR3x3Matrix;
class QOR4x4Matrix;
class QORPhysicalMaterialHolder;
class QORPixelImage;
class QORUnicodeString;

// What all three kinds of channel have: a texture, by path or as an image, and how it is laid on. A channel
// that is none gives E_FAIL, null or false.
template <class Channel>
class QOR_EXPORT QORIPhysicalTextures {
 public:
  // Drops the image.
  virtual HRESULT SetParameter(Channel channel, const char* path) = 0;
  virtual HRESULT GetParameter(Channel channel, QORString& path) const = 0;
  // Takes a reference, and leaves the path. Not null.
  virtual HRESULT SetParameter(Channel channel, QORPixelImage* image) = 0;
  virtual QORPixelImage* GetPixelImage(Channel channel) const = 0;
  bool IsPixelImage(Channel channel) const { return GetPixelImage(channel); }
  // After a change of its pixels.
  virtual HRESULT RefreshPixelImage(Channel channel) = 0;

  virtual HRESULT SetParameterSampling(Channel channel, const KLT::TextureSampler& sampler) = 0;
  virtual HRESULT GetParameterSampling(Channel channel, KLT::TextureSampler& sampler) const = 0;
  virtual HRESULT SetParameterUvTransformation(Channel channel, const QOR3x3Matrix& matrix) = 0;
  virtual HRESULT GetParameterUvTransformation(Channel channel, QOR3x3Matrix& matrix) const = 0;

  const char* GetName(Channel channel) const { return KLT::GetName(channel); }

 protected:
  ~QORIPhysicalTextures() = default;
};

// What scalar and colour channels add: a value, and a modifier of the value or the texels.
template <class Channel>
class QOR_EXPORT QORIPhysicalValues {
 public:
  using Value = KLT::Value<Channel>;

  virtual HRESULT SetParameter(Channel channel, const Value& value) = 0;
  virtual HRESULT GetParameter(Channel channel, Value& value) const = 0;
  virtual HRESULT SetParameterMode(Channel channel, KLT::ParameterMode::Type mode) = 0;
  // -1 for a channel that is none.
  virtual KLT::ParameterMode::Type GetParameterMode(Channel channel) const = 0;
  virtual HRESULT SetMadModifier(Channel channel, const Value& multiplier, const Value& addend) = 0;
  virtual HRESULT GetMadModifier(Channel channel, Value& multiplier, Value& addend) const = 0;

 protected:
  ~QORIPhysicalValues() = default;
};

// Brings the overloads of all kinds of channel together.
template <class... Channels>
class QOR_EXPORT QORIPhysicalChannels : public QORIPhysicalTextures<KLT::ParameterMap::Type>,
                                        public QORIPhysicalTextures<Channels>...,
                                        public QORIPhysicalValues<Channels>... {
  using Maps = QORIPhysicalTextures<KLT::ParameterMap::Type>;
  template <class C>
  using Textures = QORIPhysicalTextures<C>;
  template <class C>
  using Values = QORIPhysicalValues<C>;

 public:
  using Maps::GetName, Textures<Channels>::GetName...;
  using Maps::GetParameter, Textures<Channels>::GetParameter..., Values<Channels>::GetParameter...;
  using Maps::GetParameterSampling, Textures<Channels>::GetParameterSampling...;
  using Maps::GetParameterUvTransformation, Textures<Channels>::GetParameterUvTransformation...;
  using Maps::GetPixelImage, Textures<Channels>::GetPixelImage...;
  using Maps::IsPixelImage, Textures<Channels>::IsPixelImage...;
  using Maps::RefreshPixelImage, Textures<Channels>::RefreshPixelImage...;
  using Maps::SetParameter, Textures<Channels>::SetParameter..., Values<Channels>::SetParameter...;
  using Maps::SetParameterSampling, Textures<Channels>::SetParameterSampling...;
  using Maps::SetParameterUvTransformation, Textures<Channels>::SetParameterUvTransformation...;
  using Values<Channels>::SetParameterMode..., Values<Channels>::GetParameterMode...;
  using Values<Channels>::SetMadModifier..., Values<Channels>::GetMadModifier...;

 protected:
  ~QORIPhysicalChannels() = default;
};

// A physically based material with a fixed set of channels: scalars, colours and maps. It is older than
// VisMaterial, into whose specular-glossiness model it is converted. Graphics drivers make them, for a
// QORPhysicalMaterialHolder. Enumerated values are stored unchecked.
class QOR_EXPORT QORIPhysicalMaterial
    : public QORIPhysicalChannels<KLT::ParameterFloat::Type, KLT::ParameterFloat3::Type> {
 public:
  enum Type : int32_t { eSceneGraph = 0 };

  virtual ~QORIPhysicalMaterial() = default;
  // The caller owns it.
  virtual QORIPhysicalMaterial* Copy(QORPhysicalMaterialHolder* holder) const = 0;
  virtual Type GetType() const = 0;

  // -1 for a name that is none.
  KLT::ParameterFloat::Type GetFloatType(const char* name) const {
    return KLT::FromName<KLT::ParameterFloat::Type>(name ? name : "");
  }
  KLT::ParameterFloat3::Type GetFloat3Type(const char* name) const {
    return KLT::FromName<KLT::ParameterFloat3::Type>(name ? name : "");
  }
  KLT::ParameterMap::Type GetMapType(const char* name) const {
    return KLT::FromName<KLT::ParameterMap::Type>(name ? name : "");
  }

  virtual HRESULT SetParameterEnabled(KLT::ParameterMap::Type map, bool on) = 0;
  virtual HRESULT GetParameterEnabled(KLT::ParameterMap::Type map, bool& on) const = 0;
  HRESULT SetUseNormalMap(bool on) { return SetParameterEnabled(KLT::ParameterMap::eNormalMap, on); }
  HRESULT SetUseHeightMap(bool on) { return SetParameterEnabled(KLT::ParameterMap::eHeightMap, on); }
  bool GetUseNormalMap() const { return IsEnabled(KLT::ParameterMap::eNormalMap); }
  bool GetUseHeightMap() const { return IsEnabled(KLT::ParameterMap::eHeightMap); }
  bool IsEnabled(KLT::ParameterMap::Type map) const {
    bool on = false;
    return SUCCEEDED(GetParameterEnabled(map, on)) && on;
  }
  HRESULT SetNormalMap(const char* path) { return SetParameter(KLT::ParameterMap::eNormalMap, path); }
  HRESULT SetHeightMap(const char* path) { return SetParameter(KLT::ParameterMap::eHeightMap, path); }
  // The path, until it changes; null when the map is an image.
  virtual const char* GetNormalMap() const = 0;
  virtual const char* GetHeightMap() const = 0;
  virtual HRESULT SetNormalMapConvention(KLT::ParameterMap::Convention convention) = 0;
  virtual KLT::ParameterMap::Convention GetNormalMapConvention() const = 0;
  virtual HRESULT SetMapsSampling(const KLT::TextureSampler& sampler) = 0;
  virtual const KLT::TextureSampler& GetMapsSampling() const = 0;

  virtual HRESULT SetAlphaMode(KLT::AlphaMode::Type mode) = 0;
  virtual KLT::AlphaMode::Type GetAlphaMode() const = 0;
  virtual void SetAlphaTest(bool on) = 0;
  virtual bool IsAlphaTestEnabled() const = 0;
  virtual void SetDiffuseAlphaMultiplier(float multiplier) = 0;
  virtual float GetDiffuseAlphaMultiplier() const = 0;

  virtual void SetCoating(bool on) = 0;
  virtual bool GetCoating() const = 0;
  virtual void SetProceduralCoating(bool on) = 0;
  virtual bool GetProceduralCoating() const = 0;
  virtual void SetFabrics(bool on) = 0;
  virtual bool GetFabrics() const = 0;
  virtual HRESULT SetFabricsMode(KLT::FabricsMode::Type mode) = 0;
  virtual KLT::FabricsMode::Type GetFabricsMode() const = 0;
  virtual void SetFlakes(bool on) = 0;
  virtual bool GetFlakes() const = 0;
  // Empty until flakes were on.
  virtual const char* GetFlakesMap() const = 0;

  // How all its textures lie on the geometry.
  virtual HRESULT SetMappingOperator(KLT::MappingOperator::Type mappingOperator) = 0;
  virtual KLT::MappingOperator::Type GetMappingOperator() const = 0;
  virtual HRESULT SetObjectTransformation(const QOR4x4Matrix& matrix) = 0;
  virtual HRESULT GetObjectTransformation(QOR4x4Matrix& matrix) const = 0;
  virtual HRESULT SetUvTransformation(const QOR3x3Matrix& matrix) = 0;
  virtual HRESULT GetUvTransformation(QOR3x3Matrix& matrix) const = 0;
  virtual void SetRepeatU(bool on) = 0;
  virtual bool GetRepeatU() const = 0;
  virtual void SetRepeatV(bool on) = 0;
  virtual bool GetRepeatV() const = 0;

  // Its configuration document, see QORPhysicalConfiguration. Reading changes what the document names, and
  // goes on after a fault, which gives E_FAIL.
  virtual HRESULT LoadConfiguration(const char* path, float& version) = 0;
  virtual HRESULT LoadConfigurationFromBuffer(const char* text, float& version) = 0;
  virtual HRESULT Serialize(QORUnicodeString& text) const = 0;
};

// Of a scalar or colour channel, as one value.
template <class Channel>
KLT::Modifier<Channel> GetModifier(const QORIPhysicalMaterial& material, Channel channel) {
  KLT::Modifier<Channel> modifier;
  material.GetMadModifier(channel, modifier.multiplier, modifier.addend);
  return modifier;
}
