/*
 * Keeps the state of a physical material in a tower of classes. QORSGPhysicalBase supplies Store
 * and Load; on it stand a layer for the maps, then the colours, then the scalars, each with arrays
 * indexed by its own channel enum, and QORSGPhysicalMaterial adds what belongs to no single
 * channel. The enum's type picks the layer by overload resolution, at compile time. Setters and
 * getters that answer an HRESULT check the channel first and give E_FAIL for an invalid one.
 */
#pragma once

#include "Image/QORPixelImage.h"
#include "System/QORHandler.h"
#include "geometry/QOR3x3Matrix.h"
#include "geometry/QOR4x4Matrix.h"
#include "materialmodels/QORIPhysicalMaterial.h"

// The channels of one kind, laid over a class that has the other kinds.
//
// The bodies aren't for everybody to inline: GCC 12 at -O3 hands them the wrong arguments when it takes them
// in through any but the first of an interface's bases.
template <class Channel, class Base>
class QOR_EXPORT QORSGPhysicalTextures : public Base {
 public:
  using Base::SetParameter, Base::GetParameter, Base::GetPixelImage, Base::RefreshPixelImage,
      Base::SetParameterSampling, Base::GetParameterSampling, Base::SetParameterUvTransformation,
      Base::GetParameterUvTransformation;

  // Declaring a name here hides the same name in the base, so the using-declarations above bring
  // back the overloads for the other kinds. A new overloaded method needs an entry there as well.
  HRESULT SetParameter(Channel channel, const char* path) override;
  HRESULT GetParameter(Channel channel, QORString& path) const override;
  HRESULT SetParameter(Channel channel, QORPixelImage* image) override;
  QORPixelImage* GetPixelImage(Channel channel) const override;
  HRESULT RefreshPixelImage(Channel) override;

  HRESULT SetParameterSampling(Channel channel, const KLT::TextureSampler& sampler) override;
  HRESULT GetParameterSampling(Channel channel, KLT::TextureSampler& sampler) const override;
  HRESULT SetParameterUvTransformation(Channel channel, const QOR3x3Matrix& matrix) override;
  HRESULT GetParameterUvTransformation(Channel channel, QOR3x3Matrix& matrix) const override;

 protected:
  // Null says that an image is set and outranks the path. The index isn't checked, so the channel
  // has to be valid.
  const char* GetPathUnlessImage(Channel channel) const {
    return _images[channel] ? nullptr : _paths[channel].CastToCharPtr();
  }

 private:
  // A path stays stored behind an image, and GetParameter still returns it then.
  QORString _paths[KLT::Count<Channel>];
  QORHandler<QORPixelImage> _images[KLT::Count<Channel>];
  KLT::TextureSampler _samplers[KLT::Count<Channel>];
  QOR3x3Matrix _transformations[KLT::Count<Channel>];
};

// Adds what maps lack, a value, a mode and a modifier, on top of a texture layer for the same
// channels. Each scalar or colour kind thus takes two steps in the tower, a map kind just one.
template <class Channel, class Below>
class QOR_EXPORT QORSGPhysicalValues : public QORSGPhysicalTextures<Channel, Below> {
  using Base = QORSGPhysicalTextures<Channel, Below>;
  using Own = KLT::Value<Channel>;

 public:
  using Base::SetParameter, Base::GetParameter, Base::SetParameterMode, Base::GetParameterMode,
      Base::SetMadModifier, Base::GetMadModifier;

  HRESULT SetParameter(Channel channel, const Own& value) override;
  HRESULT GetParameter(Channel channel, Own& value) const override;
  HRESULT SetParameterMode(Channel channel, KLT::ParameterMode::Type mode) override;
  KLT::ParameterMode::Type GetParameterMode(Channel channel) const override;
  HRESULT SetMadModifier(Channel channel, const Own& multiplier, const Own& addend) override;
  HRESULT GetMadModifier(Channel channel, Own& multiplier, Own& addend) const override;

 private:
  Own _values[KLT::Count<Channel>] = {};
  KLT::ParameterMode::Type _modes[KLT::Count<Channel>] = {};
  // Has no initialiser of its own, unlike the two arrays above: a new channel starts with the
  // defaults of KLT::Modifier.
  KLT::Modifier<Channel> _modifiers[KLT::Count<Channel>];
};

// The bottom of the tower. Its helpers are templates over array, channel and value, so the layers
// share one bounds check.
class QOR_EXPORT QORSGPhysicalBase : public QORIPhysicalMaterial {
 protected:
  // The number of arguments tells the two overloads apart: this one checks the channel, then
  // passes the single element to the other.
  static HRESULT Store(auto& all, auto channel, const auto& value) {
    return KLT::IsValid(channel) ? Store(all[channel], value) : E_FAIL;
  }
  // Store with the roles exchanged: the caller's variable is the target. It stays untouched if the
  // channel is invalid.
  static HRESULT Load(const auto& all, auto channel, auto& value) {
    return KLT::IsValid(channel) ? Store(value, all[channel]) : E_FAIL;
  }
  static HRESULT Store(auto& target, const auto& value) {
    target = value;
    return S_OK;
  }

  // A copy has none, until it is given one.
  struct Owner {
    // Has to be spelled out, as the copy constructor below suppresses the implicit one.
    Owner() = default;
    // Skips the other's holder on purpose, so the initialiser below makes it null. This lets
    // QORSGPhysicalMaterial keep its implicit copy constructor, which copies all the rest.
    Owner(const Owner&) {}
    // Assignment, unlike copying, does take over the holder.
    Owner& operator=(const Owner&) = default;
    QORPhysicalMaterialHolder* holder = nullptr;
  } _owner;
};

using QORSGPhysicalMaps = QORSGPhysicalTextures<KLT::ParameterMap::Type, QORSGPhysicalBase>;
using QORSGPhysicalChannels =
    QORSGPhysicalValues<KLT::ParameterFloat::Type,
                        QORSGPhysicalValues<KLT::ParameterFloat3::Type, QORSGPhysicalMaps>>;

// The library's physical material: it stores, and loads no texture. All values of a new one are 0.
class QOR_EXPORT QORSGPhysicalMaterial : public QORSGPhysicalChannels {
 public:
  // The holder is kept as a plain pointer and never deleted here.
  explicit QORSGPhysicalMaterial(QORPhysicalMaterialHolder* holder = nullptr);
  QORIPhysicalMaterial* Copy(QORPhysicalMaterialHolder* holder) const override;
  Type GetType() const override { return eSceneGraph; }
  QORPhysicalMaterialHolder* GetHolder() const { return _owner.holder; }

  // Touches the switch alone; the map's path and image stay as they are.
  HRESULT SetParameterEnabled(KLT::ParameterMap::Type map, bool on) override {
    return Store(_enabledMaps, map, on);
  }
  HRESULT GetParameterEnabled(KLT::ParameterMap::Type map, bool& on) const override {
    return Load(_enabledMaps, map, on);
  }
  // Qualified because the scalar and colour layers have a GetPathUnlessImage of their own, which
  // hides this one and takes another enum. The answer is null once an image is set.
  const char* GetNormalMap() const override {
    return QORSGPhysicalMaps::GetPathUnlessImage(KLT::ParameterMap::eNormalMap);
  }
  const char* GetHeightMap() const override {
    return QORSGPhysicalMaps::GetPathUnlessImage(KLT::ParameterMap::eHeightMap);
  }
  HRESULT SetNormalMapConvention(KLT::ParameterMap::Convention convention) override {
    return Store(_convention, convention);
  }
  KLT::ParameterMap::Convention GetNormalMapConvention() const override { return _convention; }
  // Stored apart from the samplers that the maps' layer keeps for each map; neither setter changes
  // the other's.
  HRESULT SetMapsSampling(const KLT::TextureSampler& sampler) override {
    return Store(_mapsSampling, sampler);
  }
  // Refers to the member itself, so a later SetMapsSampling shows through it. Take a copy to keep
  // or change the sampler.
  const KLT::TextureSampler& GetMapsSampling() const override { return _mapsSampling; }

  HRESULT SetAlphaMode(KLT::AlphaMode::Type mode) override { return Store(_alphaMode, mode); }
  KLT::AlphaMode::Type GetAlphaMode() const override { return _alphaMode; }
  void SetAlphaTest(bool on) override { _alphaTest = on; }
  bool IsAlphaTestEnabled() const override { return _alphaTest; }
  void SetDiffuseAlphaMultiplier(float multiplier) override { _diffuseAlphaMultiplier = multiplier; }
  float GetDiffuseAlphaMultiplier() const override { return _diffuseAlphaMultiplier; }

  void SetCoating(bool on) override { _coating = on; }
  bool GetCoating() const override { return _coating; }
  void SetProceduralCoating(bool on) override { _proceduralCoating = on; }
  bool GetProceduralCoating() const override { return _proceduralCoating; }
  void SetFabrics(bool on) override { _fabrics = on; }
  bool GetFabrics() const override { return _fabrics; }
  HRESULT SetFabricsMode(KLT::FabricsMode::Type mode) override { return Store(_fabricsMode, mode); }
  KLT::FabricsMode::Type GetFabricsMode() const override { return _fabricsMode; }
  // Has more to do than the setters around it, as it also sets what GetFlakesMap returns.
  void SetFlakes(bool on) override;
  bool GetFlakes() const override { return _flakes; }
  const char* GetFlakesMap() const override { return _flakesMap; }

  HRESULT SetMappingOperator(KLT::MappingOperator::Type mappingOperator) override {
    return Store(_mappingOperator, mappingOperator);
  }
  KLT::MappingOperator::Type GetMappingOperator() const override { return _mappingOperator; }
  HRESULT SetObjectTransformation(const QOR4x4Matrix& matrix) override {
    return Store(_objectTransformation, matrix);
  }
  // There is no channel to check, so this uses the two-argument Store directly and always
  // succeeds.
  HRESULT GetObjectTransformation(QOR4x4Matrix& matrix) const override {
    return Store(matrix, _objectTransformation);
  }
  HRESULT SetUvTransformation(const QOR3x3Matrix& matrix) override {
    return Store(_uvTransformation, matrix);
  }
  HRESULT GetUvTransformation(QOR3x3Matrix& matrix) const override {
    return Store(matrix, _uvTransformation);
  }
  void SetRepeatU(bool on) override { _repeatU = on; }
  bool GetRepeatU() const override { return _repeatU; }
  void SetRepeatV(bool on) override { _repeatV = on; }
  bool GetRepeatV() const override { return _repeatV; }

  HRESULT LoadConfiguration(const char* path, float& version) override;
  HRESULT LoadConfigurationFromBuffer(const char* text, float& version) override;
  HRESULT Serialize(QORUnicodeString& text) const override;

 private:
  KLT::TextureSampler _mapsSampling;
  // Points to string literals, so nothing is freed and a copied material can share the pointer.
  // Never null: it is empty until flakes are first switched on.
  const char* _flakesMap = "";
  KLT::MappingOperator::Type _mappingOperator = KLT::MappingOperator::eNone;
  KLT::AlphaMode::Type _alphaMode = KLT::AlphaMode::ePhysicalMaterial;
  KLT::FabricsMode::Type _fabricsMode = KLT::FabricsMode::eVelvet;
  KLT::ParameterMap::Convention _convention = KLT::ParameterMap::ePositiveY;
  float _diffuseAlphaMultiplier = 0;
  // Indexed by the map's enum, and independent of whether the map has a path or an image.
  bool _enabledMaps[KLT::Count<KLT::ParameterMap::Type>] = {};
  bool _fabrics = false, _alphaTest = false, _coating = false, _proceduralCoating = false, _flakes = false;
  // The flags that start as true: a document without repeats leaves a new material repeating both
  // ways.
  bool _repeatU = true, _repeatV = true;
  // These two hold for the material as a whole, besides the matrix that every channel has in its
  // layer.
  QOR4x4Matrix _objectTransformation;
  QOR3x3Matrix _uvTransformation;
};
