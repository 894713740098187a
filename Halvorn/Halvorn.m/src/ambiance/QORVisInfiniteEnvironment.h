/*
 * Holds the description of what surrounds a viewer's scene and lets callers edit it block by
 * block. The blocks live in one extended-data object, reached through short private accessors such
 * as Ground() and Lighting(). Most inline setters change a block and then call SetModify, in that
 * order; getters go through Copy, which checks at run time that the held block is of the requested
 * kind. An environment either has only its blocks or also keeps an ambiance and post effects, from
 * which Update makes the blocks anew. Creation and copying go through the Create functions and
 * Clone, since the constructor is private and the destructor protected.
 */
#pragma once

#include "System/QORHandler.h"
#include "ambiance/QORVisAttachedStacks.h"
#include "ambiance/QORVisInfiniteEnvironmentExtendedData.h"
#include "ambiance/QORVisPostEffects.h"
#include "base/QORVizBaseIUnknown.h"

class QORSupport;
class QORVisAmbiance;
class QORVisInfiniteEnvironmentOverload;
class QORVisStreamer;

// Two of the types also choose the projection of the viewer.
enum QORVisInfiniteEnvType : int {
  // The values skip 1, so a number cast to this type has to be compared with the enumerators; a
  // check for the range 0 to 3 would let 1 through.
  QORVisInfiniteEnvFree = 0,
  QORVisInfiniteEnvParallel = 2,
  QORVisInfiniteEnvPerspective = 3
};

// What lies around the scene of a viewer: backgrounds, lights, a ground, and what is done to the picture.
// Its blocks are set one by one, or are the translation of an ambiance and its post effects. Several supports
// may show one environment; each follows its changes with its next frame.
//
// Setters copy. A getter answers E_FAIL, and leaves its output alone, when there is no such block or variant.
class QOR_EXPORT QORVisInfiniteEnvironment : public QORVizBaseIUnknown {
  QORDeclareClass;

  // What may be asked of an environment, and of the stack that shows it.
  enum EProperty : int {
    AnyEnvironment = 0,  // the stack's
    PushEnv = 1,         // the stack's
    DefaultBackground = 2,
    DefaultLights = 3,
    DefaultProjection = 4,
    DefaultGravity = 5,
    MirrorOnPlane = 6,
    SSR = 7,
    SSAO = 8,
    VoxelAO = 9,
    ActiveVoxelAO = 10,
    ShadowInterObjects = 11,  // these three count lights
    ShadowOnPlane = 12,
    Shadow = 13,
    AutomaticPlanePosition = 14,
    AutomaticPlaneSize = 15,
    UpToDate = 16,  // the stack's
    Summary = 17,   // the stack's: non-zero when anything is shown
  };
  enum EInternalType : int { Environment = 0, Ambiance = 1 };
  struct AO {
    // The struct gives these names a scope of their own. They are written AO::Voxel, whereas the
    // enumerators of the unscoped enums above land directly in the class.
    enum EType : int { ScreenSpace = 0, Voxel = 1, HighQuality = 2 };
  };
  using EReferentialSystemType = QORVisInfiniteEnvironmentExtendedData::EReferentialSystemType;

  // Each with a reference for the caller. The names "None", "Basic" and "" stand for no environment and give
  // null, "Default" for the user's choice. One that is neither predefined nor stored gives an empty one.
  static QORVisInfiniteEnvironment* Create(const QORString& name);
  // An ambiance with the identifier of a predefined environment stands for that one, and is not held.
  static QORVisInfiniteEnvironment* Create(QORVisAmbiance* ambiance, QORVisPostEffects* effects);
  static QORVisInfiniteEnvironment* Create();
  static QORVisInfiniteEnvironment* CreateFromSettings(const QORString& name);
  QORVisInfiniteEnvironment* Clone() const;
  // An environment is reference-counted and has its own attached stacks, so it is not copied
  // member by member; Clone is the way to get a second one from an existing one.
  QORVisInfiniteEnvironment(const QORVisInfiniteEnvironment&) = delete;
  QORVisInfiniteEnvironment& operator=(const QORVisInfiniteEnvironment&) = delete;

  // What it is. These setters tell no support.
  const QORString& GetID() const;
  // Gives the identifier and not the name that the extended data also stores. Two getters with
  // different names therefore answer the same string, and that string turns to "Custom" when the
  // data counts as modified.
  const QORString& GetName() const { return GetID(); }
  const QORString& GetInfoName() const;
  void SetInfoName(const QORString& name);
  // Derived from the ambiance pointer and not stored. An environment that holds post effects but
  // no ambiance therefore answers Environment, and the answer changes as soon as the ambiance is
  // let go.
  EInternalType GetInternalType() const { return _ambiance ? Ambiance : Environment; }
  // Null for an environment made of blocks alone. No reference is added here, so a caller that
  // keeps the pointer longer than the environment holds its ambiance must take one.
  QORVisAmbiance* GetAmbiance() const { return _ambiance; }
  QORVisPostEffects* GetPostEffects() const { return _postEffects; }
  const QORVisInfiniteEnvironmentExtendedData* GetExtendedData() const { return _data; }
  QORVisInfiniteEnvType GetType() const { return _type; }
  void SetType(QORVisInfiniteEnvType type);
  // Fresh data starts at -1, which therefore means that no version has been set yet.
  int GetVersion() const { return _data->GetVersion(); }
  // Fresh data starts with a ratio of 1.
  float GetUnitRatio() const { return _data->GetUnitRatio(); }
  void SetUnitRatio(float ratio) { _data->SetUnitRatio(ratio); }
  EReferentialSystemType GetReferentialSystem() const { return _data->GetReferentialSystem(); }
  void SetReferentialSystem(EReferentialSystemType type) { _data->SetReferentialSystem(type); }
  void EnableRefraction() { _data->SetRefractionMode(true); }
  void DisableRefraction() { _data->SetRefractionMode(false); }
  void AddGenericParameters(const QORVisParameters& parameters) {
    _genericParameters.Update(parameters, "", "");
  }
  const QORVisParameters& GetGenericParameters() const { return _genericParameters; }

  // Backgrounds. The adders answer the last index; one behind the scene goes before those in front of it.
  int AddBasicBackground(const QORVisBackgroundEnvData& base,
                         const QORVisUniformBackgroundEnvData& data = {}) {
    return AddBackground(base, data);
  }
  int AddSky(const QORVisBackgroundEnvData& base, const QORVisSkyEnvData& data) {
    return AddBackground(base, data);
  }
  int AddTexturedBackground(const QORVisBackgroundEnvData& base,
                            const QORVisTexturedBackgroundEnvData& data) {
    return AddBackground(base, data);
  }
  // The parameter is really a pointer to the first face, and the compiler does not check the 6.
  // The caller must supply an array with six entries.
  int AddTexturedBackground(const QORVisBackgroundEnvData& base, QORTexturePixelImage* const faces[6]) {
    return AddBackground(base, QORVisCubeMapEnvData(faces));
  }
  int Add2DTexturedBackground(const QORVisBackgroundEnvData& base,
                              const QORVisTextured2DBackgroundEnvData& data) {
    return AddBackground(base, data);
  }
  int AddShaderBackground(const QORVisBackgroundEnvData& base, const QORVisShaderBackgroundEnvData& data) {
    return AddBackground(base, data);
  }
  // Replaces the settings that all kinds of background share; the overloads below replace the part
  // that belongs to one kind. All of them answer E_FAIL for an index beyond the end and then mark
  // no change.
  HRESULT ModifyBackground(unsigned index, const QORVisBackgroundEnvData& base) {
    return Replace(index, base);
  }
  HRESULT ModifyBasicBackground(unsigned index, const QORVisUniformBackgroundEnvData& data) {
    return Replace(index, data);
  }
  HRESULT ModifySky(unsigned index, const QORVisSkyEnvData& data) { return Replace(index, data); }
  HRESULT ModifyTexturedBackground(unsigned index, const QORVisTexturedBackgroundEnvData& data) {
    return Replace(index, data);
  }
  HRESULT ModifyShaderBackground(unsigned index, const QORVisShaderBackgroundEnvData& data) {
    return Replace(index, data);
  }
  HRESULT ModifyShaderBackground(unsigned index, const QORVisParameters& parameters, bool replace);
  // The type of the last argument selects the overload: a number, a colour or the name of a
  // texture file. The name must stand for a parameter of that kind in the background's parameter
  // bag.
  HRESULT ModifyShaderBackground(unsigned index, const char* name, float value);
  HRESULT ModifyShaderBackground(unsigned index, const char* name, const QORVisColorf& color);
  HRESULT ModifyShaderBackground(unsigned index, const char* name, const QORString& textureFile);
  // Reads the shared settings, whatever the kind of background. To read the rest, ask for the kind
  // first and then call the getter that matches it.
  HRESULT GetBackgroundData(unsigned index, QORVisBackgroundEnvData& base) const {
    return Copy(_data->Background(index), base);
  }
  HRESULT GetBackgroundData(unsigned index, QORVisBackgroundEnvData& base,
                            QORVisBackgroundEnvData::QORVisBackgroundType& type) const;
  QORVisBackgroundEnvData::QORVisBackgroundType GetBackgroundType(unsigned index) const;
  HRESULT GetUniformBackgroundData(unsigned index, QORVisUniformBackgroundEnvData& data) const;
  HRESULT GetSkyData(unsigned index, QORVisSkyEnvData& data) const;
  HRESULT GetTexturedBackgroundData(unsigned index, QORVisTexturedBackgroundEnvData& data) const;
  HRESULT GetShaderBackgroundData(unsigned index, QORVisShaderBackgroundEnvData& data) const;
  HRESULT GetShaderBackgroundData(unsigned index, const char* name, float& value, float& lower, float& upper,
                                  float& step) const;
  HRESULT GetShaderBackgroundData(unsigned index, const char* name, QORVisColorf& color) const;
  HRESULT GetShaderBackgroundData(unsigned index, const char* name, QORString& textureFile) const;
  HRESULT GetShaderBackgroundParam(unsigned index, unsigned parameter, QORString& name) const;
  // Backgrounds after the removed one move down by one. When removing several, go from the highest
  // index to the lowest: after removing 1 out of 0 to 3, the former 2 is at 1 and the former 3 at
  // 2.
  void RemoveBackground(unsigned index);
  void RemoveBackgrounds(QORVisBackgroundEnvData::QORVisBackgroundPosition position);
  void RemoveAllBackgrounds();
  // The colour that the support reports, in place of the blend of the backgrounds.
  void SetBackgroundMainColor(const QORVisColor& color);

  // Lights. The adders answer the index.
  int AddLight(const QORVisLightEnvData& light);
  int AddMinerLamp(const QORVisLightEnvData& light);
  int AddSun(const QORVisLightEnvData& light, const QORVisSunEnvData& sun);
  // S_FALSE when it is that already.
  HRESULT ModifyLight(unsigned index, const QORVisLightEnvData& light);
  // Reads the settings shared by every kind of light; a sun has more, which come from GetSunData.
  HRESULT GetLightData(unsigned index, QORVisLightEnvData& light) const {
    return Copy(_data->Light(index), light);
  }
  HRESULT GetLightData(unsigned index, QORVisLightEnvData& light,
                       QORVisLightEnvData::QORVisLightType& type) const;
  QORVisLightEnvData::QORVisLightType GetLightType(unsigned index) const;
  HRESULT GetSunData(unsigned index, QORVisSunEnvData& sun) const;
  // An index beyond the end removes nothing, but SetModify runs all the same. Lights after a
  // removed one move down by one, so indices kept from the adders are stale afterwards.
  void RemoveLight(unsigned index) { _data->RemoveLight(index), SetModify(); }
  void RemoveAllLights() { _data->EmptyLights(), SetModify(); }

  // The ground.
  void SetPlane(const QORVisPlaneEnvData& plane) { Ground().Modify(plane), SetModify(); }
  // The ground is a member of the data and not an optional pointer, so RemovePlane does not make
  // this fail. It only switches the activation off, and the other settings of the ground can still
  // be read.
  HRESULT GetPlaneData(QORVisPlaneEnvData& plane) const { return Copy(&Ground(), plane); }
  // Tells no support.
  void RemovePlane() { Ground()._activation = 0; }
  void SetPlaneShader(const QORVisPlaneShaderEnvData& data) { SetPlaneTexture(data); }
  // The argument's static type picks the ModifyTexture overload. Passing a derived object through
  // a reference to its base would select the base's overload, so hand over the concrete type.
  void SetPlaneTexture(const std::derived_from<QORVisPlaneTextureEnvData> auto& data) {
    Ground().ModifyTexture(data), SetModify();
  }
  HRESULT GetPlaneShaderData(QORVisPlaneShaderEnvData& data) const { return GetPlaneTextureData(data); }
  // The caller picks the variant through the type of the output, and a different held variant
  // gives E_FAIL. Ask GetPlaneTextureType first; an output of the base type receives just the part
  // that all variants share. The other templated getters below work the same way.
  HRESULT GetPlaneTextureData(std::derived_from<QORVisPlaneTextureEnvData> auto& data) const {
    return Copy(Ground().GetTextureData(), data);
  }
  QORVisPlaneEnvData::QORVisPlaneTextureType GetPlaneTextureType() const { return Ground().GetTextureType(); }
  void RemovePlaneTexture() { Ground().RemoveTexture(), SetModify(); }

  // Ambient light. Of two arguments the first gives the common settings, and the second decides on the
  // occlusion in screen space. The common settings alone only change the variant that is there.
  void SetGlobalIllumination(const QORVisUniformGIEnvData& data);
  void SetGlobalIllumination(const QORVisFacticeLightsGIEnvData& data);
  void SetGlobalIllumination(const QORVisGlobalIlluminationEnvData& common);
  // The variant is taken by value, so combining it with the common settings leaves the caller's
  // object as it was.
  void SetGlobalIllumination(const QORVisGlobalIlluminationEnvData& common, QORVisUniformGIEnvData data);
  void SetGlobalIllumination(const QORVisGlobalIlluminationEnvData& common,
                             QORVisFacticeLightsGIEnvData data);
  void SetGlobalIllumination(const QORVisGlobalIlluminationEnvData& common, const QORVisSSAOData& occlusion);
  HRESULT GetGlobalIllumination(QORVisGlobalIlluminationEnvData& common) const {
    return Copy(Lighting().GetGIData(), common);
  }
  HRESULT GetGlobalIllumination(QORVisGlobalIlluminationEnvData& common,
                                QORVisGlobalIlluminationEnvData::EType& type) const;
  // Succeeds when the held variant is of the type of the output or derived from it.
  // GetGlobalIlluminationType tells which type to declare.
  HRESULT GetGlobalIlluminationData(std::derived_from<QORVisGlobalIlluminationEnvData> auto& data) const {
    return Copy(Lighting().GetGIData(), data);
  }
  QORVisGlobalIlluminationEnvData::EType GetGlobalIlluminationType() const {
    return Lighting().GetGlobalIlluminationType();
  }
  // Leaves the scene without any ambient light.
  void RemoveGlobalIllumination();
  void ActivateGlobalIllumination(int on);
  int IsGlobalIlluminationActivated() const;

  void SetAmbOcclusion(const QORVisSSAOData& data) { Lighting().SetSSAO(data), SetModify(); }
  void SetAmbOcclusion(const QORVisVoxelAOData& data) { Lighting().SetVoxelAO(data), SetModify(); }
  void SetAmbOcclusion(const QORVisHQAOData& data) { Lighting().SetHQAO(data), SetModify(); }
  // Each kind of occlusion has its own getter on the lighting block, so the type of the output
  // decides which one is read.
  HRESULT GetAmbOcclusionData(QORVisSSAOData& data) const { return Copy(Lighting().GetSSAOData(), data); }
  HRESULT GetAmbOcclusionData(QORVisVoxelAOData& data) const {
    return Copy(Lighting().GetVoxelAOData(), data);
  }
  HRESULT GetAmbOcclusionData(QORVisHQAOData& data) const { return Copy(Lighting().GetHQAOData(), data); }
  HRESULT GetSSAOGIData(QORVisSSAOData& data) const { return GetAmbOcclusionData(data); }
  void RemoveAmbOcclusion(AO::EType type);

  // The concept accepts the base and anything derived from it at compile time; which variant is
  // stored follows from the overload that the static type selects.
  void SetSkyLighting(const std::derived_from<QORVisSkyLightingData> auto& data) {
    Lighting().SetSkyLighting(data), SetModify();
  }
  HRESULT GetSkyLightingData(std::derived_from<QORVisSkyLightingData> auto& data) const {
    return Copy(Lighting().GetSkyLightingData(), data);
  }
  QORVisSkyLightingData::EType GetSkyLightingType() const { return Lighting().GetSkyLightingType(); }
  void RemoveSkyLighting() { Lighting().RemoveSkyLighting(), SetModify(); }
  // Only a map in the mode of image-based lighting has an effect.
  void SetEnvMap(const QORVisEnvMapData& map);
  HRESULT GetEnvMap(QORVisEnvMapData& map) const;

  void SetReflectedLighting(const std::derived_from<QORVisReflectedLightingData> auto& data) {
    Lighting().SetReflectedLighting(data), SetModify();
  }
  HRESULT GetReflectedLightingData(std::derived_from<QORVisReflectedLightingData> auto& data) const {
    return Copy(Lighting().GetReflectedLightingData(), data);
  }
  QORVisReflectedLightingData::EType GetReflectedLightingType() const {
    return Lighting().GetReflectedLightingType();
  }
  void RemoveReflectedLighting() { Lighting().RemoveReflectedLighting(), SetModify(); }

  // Effects on the picture. The adder answers the index.
  int AddEffect(const QORVisEffectData& effect);
  HRESULT ModifyEffect(unsigned index, const QORVisParameters& parameters);
  HRESULT ModifyEffect(unsigned index, const char* name, float value);
  HRESULT ModifyEffect(unsigned index, const char* name, const QORVisColorf& color);
  HRESULT ModifyEffect(unsigned index, const char* name, const QORString& textureFile);
  HRESULT GetEffectData(unsigned index, QORVisEffectData& effect) const {
    return Copy(Effects().CustomEffect(index), effect);
  }
  HRESULT GetEffectData(unsigned index, const char* name, float& value, float& lower, float& upper,
                        float& step) const;
  HRESULT GetEffectData(unsigned index, const char* name, QORVisColorf& color) const;
  HRESULT GetEffectData(unsigned index, const char* name, QORString& textureFile) const;
  HRESULT GetEffectParam(unsigned index, unsigned parameter, QORString& name) const;
  void RemoveEffects(QORVisEffectPositionEnum position) {
    Effects().EmptyCustomEffects(position), SetModify();
  }
  void RemoveAllEffects() { Effects().EmptyCustomEffects(), SetModify(); }

  // Besides the look of the picture this can change the mode in which it is computed: with the
  // automatic HDR mode, any bloom type other than zero makes the resolved mode a high dynamic
  // range.
  void SetBloom(const std::derived_from<QORVisBloomData> auto& data) {
    Effects().SetBloom(data), SetModify();
  }
  HRESULT GetBloomData(std::derived_from<QORVisBloomData> auto& data) const {
    return Copy(Effects().GetBloomData(), data);
  }
  QORVisBloomData::EType GetBloomType() const { return Effects().GetBloomType(); }
  void RemoveBloom() { Effects().RemoveBloom(), SetModify(); }

  void SetDOF(const std::derived_from<QORVisDOFData> auto& data) { Effects().SetDOF(data), SetModify(); }
  HRESULT GetDOFData(std::derived_from<QORVisDOFData> auto& data) const {
    return Copy(Effects().GetDOFData(), data);
  }
  QORVisDOFData::EType GetDOFType() const { return Effects().GetDOFType(); }
  void RemoveDOF() { Effects().RemoveDOF(), SetModify(); }

  void SetMotionBlurData(const std::derived_from<QORVisMotionBlurData> auto& data) {
    Effects().SetMotionBlurData(data), SetModify();
  }
  HRESULT GetMotionBlurData(std::derived_from<QORVisMotionBlurData> auto& data) const {
    return Copy(Effects().GetMotionBlurData(), data);
  }
  QORVisMotionBlurData::EType GetMotionBlurType() const { return Effects().GetMotionBlurType(); }
  void RemoveMotionBlurData() { Effects().RemoveMotionBlurData(), SetModify(); }

  void SetVignetting(const std::derived_from<QORVisVignettingData> auto& data) {
    Effects().SetVignetting(data), SetModify();
  }
  HRESULT GetVignettingData(std::derived_from<QORVisVignettingData> auto& data) const {
    return Copy(Effects().GetVignettingData(), data);
  }
  QORVisVignettingData::EType GetVignettingType() const { return Effects().GetVignettingType(); }
  void RemoveVignetting() { Effects().RemoveVignetting(), SetModify(); }

  // From light to colour.
  void SetExposure(const std::derived_from<QORVisExposureData> auto& data) {
    // Exposure is the one setting here that passes true to SetModify, asking for the deferred draw
    // to be recomputed as well; RemoveExposure does the same. Other inline setters rely on the
    // default of false.
    Colors().SetExposure(data), SetModify(true);
  }
  HRESULT GetExposureData(std::derived_from<QORVisExposureData> auto& data) const {
    return Copy(Colors().GetExposureData(), data);
  }
  QORVisExposureData::EType GetExposureType() const { return Colors().GetExposureType(); }
  void RemoveExposure() { Colors().RemoveExposure(), SetModify(true); }

  void SetToneMapping(const std::derived_from<QORVisToneMappingData> auto& data) {
    Colors().SetToneMapping(data), SetModify();
  }
  HRESULT GetToneMappingData(std::derived_from<QORVisToneMappingData> auto& data) const {
    return Copy(Colors().GetToneMappingData(), data);
  }
  QORVisToneMappingData::EType GetToneMappingType() const { return Colors().GetToneMappingType(); }
  void RemoveToneMapping() { Colors().RemoveToneMapping(), SetModify(); }

  void SetColorGrading(const std::derived_from<QORVisColorGradingData> auto& data) {
    Colors().SetColorGrading(data), SetModify();
  }
  HRESULT GetColorGradingData(std::derived_from<QORVisColorGradingData> auto& data) const {
    return Copy(Colors().GetColorGradingData(), data);
  }
  QORVisColorGradingData::EType GetColorGradingType() const { return Colors().GetColorGradingType(); }
  void RemoveColorGrading() { Colors().RemoveColorGrading(), SetModify(); }

  void SetGammaCorrection(const QORVisGammaCorrectionData& data) {
    // Gamma correction is a plain value that is overwritten as a whole. It has no type and no
    // Remove method; the activation inside it is what GetHDRMode of the data looks at.
    Colors().GammaCorrection() = data, SetModify();
  }
  HRESULT GetGammaCorrectionData(QORVisGammaCorrectionData& data) const {
    return Copy(&Colors().GammaCorrection(), data);
  }
  void SetHDRMode(QORVisHDRData::EMode mode) { _data->SetHDRMode(mode), SetModify(); }
  // Any non-zero argument resolves the automatic mode to low or high dynamic range. With 0 the
  // stored mode comes back, which may be the automatic one.
  QORVisHDRData::EMode GetHDRMode(int resolve) const { return _data->GetHDRMode(resolve); }

  void SetMedia(const std::derived_from<QORVisMediaData> auto& data) {
    _data->Media().SetMedia(data), SetModify();
  }
  HRESULT GetMediaData(std::derived_from<QORVisMediaData> auto& data) const {
    return Copy(_data->Media().GetMediaData(), data);
  }
  QORVisMediaData::EType GetMediaType() const { return _data->Media().GetMediaType(); }
  void RemoveMedia() { _data->Media().RemoveMedia(), SetModify(); }

  // The user's own environments, and the source text that builds this one.
  void SaveToSettings(const QORString& name) const;
  void DumpCCode(QORUnicodeString& code) const;
  static unsigned GetEnvNumberInSettings();
  static HRESULT GetCustomEnvNameFromSettings(unsigned index, QORString& name, QORString& infoName);
  static HRESULT GetCustomEnvNameFromSettings(unsigned index, QORString& name, QORString& infoName,
                                              EInternalType& type);
  static HRESULT IsEnvPresentInSettings(const QORString& name);
  static void DeleteEnvInSettings(const QORString& name);
  static void DeleteAllEnvInSettings();
  static HRESULT SwapEnvInSettings(unsigned first, unsigned second);

  // The user's choice, for each type of window.
  static void GetDefaultEnv(QORString& name, const QORString& windowType = {});
  static void GetDefaultEnv(QORString& name, const QORSupport& support);
  static void SetDefaultEnv(const QORString& name, const QORString& windowType = {});
  static void SetDefaultEnv(const QORString& name, const QORSupport& support);
  static void SetInfEnvWindowType(const QORString& windowType, QORSupport& support);

  // The event that a support sends when what it shows around the scene changes.
  static const char* AMBIANCE_MODIFED();

 protected:
  // Protected, so that client code can neither delete an environment nor put one on the stack; its
  // lifetime ends with the last reference.
  ~QORVisInfiniteEnvironment() override;

 private:
  friend class QORVisAmbianceTranslator;
  friend class QORVisInfiniteEnvironmentFactory;
  friend class QORVisInfiniteEnvironmentStack;
  friend class l_QORSupport;

  // Private, which leaves the static Create functions, Clone and the friends above as the ways in.
  // Both sources may be null, which gives an environment of blocks alone.
  explicit QORVisInfiniteEnvironment(const QORString& name, QORVisAmbiance* ambiance = nullptr,
                                     QORVisPostEffects* effects = nullptr);

  // Const here protects the handler but not what it points to. These accessors give writable
  // blocks even from a const method, so const getters must take care not to change anything
  // through them.
  QORVisPlaneEnvExtendedData& Ground() const { return _data->Plane(0); }
  QORVisGlobalLightingEnvExtendedData& Lighting() const { return _data->GlobalLighting(); }
  QORVisEffectsEnvExtendedData& Effects() const { return _data->Effects(); }
  QORVisColorProcessingEnvExtendedData& Colors() const { return _data->ColorProcessing(); }
  // Null where there is no such background or effect.
  QORVisParameters* GetBackgroundBag(unsigned index) const;
  QORVisParameters* GetEffectBag(unsigned index) const;

  template <class Block>
  static HRESULT Copy(const QORVisEnvBlock* held, Block& out) {
    // The cast gives null both for a null pointer and for a block of another kind, so one test
    // covers a missing block and a wrong variant. On failure the output is not touched. When the
    // held block is of a type derived from Block, the assignment copies only the Block part.
    const Block* const block = dynamic_cast<const Block*>(held);
    if (block) out = *block;
    return block ? S_OK : E_FAIL;
  }
  int AddBackground(const QORVisBackgroundEnvData& base, const auto& variant) {
    // The data becomes the owner in AddBackground. The base goes in at construction because the
    // position is compared once, while the background is being inserted, and is not looked at
    // again afterwards.
    auto* const background = new QORVisBackgroundEnvExtendedData(base);
    background->Modify(variant);
    const int last = _data->AddBackground(background);
    SetModify();
    return last;
  }
  HRESULT Replace(unsigned index, const auto& part) {
    // Tested before Modify, since the data answers null for an index beyond the end.
    if (!_data->Background(index)) return E_FAIL;
    _data->Background(index)->Modify(part);
    return AfterBackgroundEdit(S_OK);
  }
  int AdoptLight(QORVisLightEnvExtendedData* light);
  // Both pass the result on, and mark a change when it is S_OK.
  HRESULT AfterEdit(HRESULT result);
  HRESULT AfterBackgroundEdit(HRESULT result);

  // Stores the number without marking a change, unlike the overload setters that follow.
  void SetVersion(const int& version) { _data->SetVersion(version); }
  void SwapBackgrounds(unsigned first, unsigned second);
  // The data keeps only the two lowest bits of the mode: 5 is stored as 1, and 4 as 0, which means
  // that the support's own background is used.
  void SetOverloadBg(int mode) { _data->SetOverloadBg(mode), SetModify(); }
  // Zero and negative values both mean off, whereas the setter for global illumination below hands
  // its argument on as it is.
  void SetOverloadLights(int on) { _data->SetOverloadLights(on > 0), SetModify(); }
  void SetOverloadGlobalIllumination(int on) { Lighting().SetOverloadGlobalIllumination(on), SetModify(); }
  int IsActivated(EProperty property) const;

  void Attach(QORVisInfiniteEnvironmentStack* stack);
  void Detach(QORVisInfiniteEnvironmentStack* stack);
  // After the change: a subscriber of a support may look at once.
  void SetModify(bool recomputeDeferredDraw = false);
  void ApplicateOverload(QORVisInfiniteEnvironmentOverload& overload, bool onSources);
  void InvalidSkyLighting();

  // Makes the blocks anew from the ambiance and the post effects.
  void Update();
  void UpdateFromAmbiance();
  void UpdateFromPostEffects();
  void UpdateFromPostEffects(const QORVisPostEffects::ToneMapping::Generic& toneMapping);
  void UpdateForTKZ();
  // Keeps the blocks and lets their sources go. Not while a stack shows it.
  void ConvertToInfEnv();

  static void InitStreamer(QORVisStreamer& streamer);
  void Read(QORVisStreamer& streamer, const QORString& name);
  void Write(QORVisStreamer& streamer, const QORString& name) const;
  void _ReadData(QORVisStreamer& streamer, const QORString& name);
  void _WriteData(QORVisStreamer& streamer, const QORString& name) const;

  QORVisInfiniteEnvType _type = QORVisInfiniteEnvFree;
  // The accessors and one-line getters use it without a test, so whatever replaces it must put a
  // valid object in its place.
  QORHandler<QORVisInfiniteEnvironmentExtendedData> _data;  // never null
  // GetInternalType rests on this pointer alone. Clearing or setting it changes what the
  // environment says it is, whatever its blocks contain.
  QORHandler<QORVisAmbiance> _ambiance;
  QORHandler<QORVisPostEffects> _postEffects;
  // Kept beside the data and not inside it, so a clone of the data alone does not carry these
  // parameters.
  QORVisParameters _genericParameters;
  QORVisAttachedStacks _stacks;
};
