/*
 * Groups the optional blocks of an environment into four classes, for lighting, effects, colour
 * processing and media, each a thin layer over QORVisSlot members. Setting a variant copies it
 * into its slot and drops whichever other variant was there, so two that share a slot can't
 * coexist. The general getter then answers the held block by its base, and the specific getter of
 * that variant answers it by its own class. These pointers lead into the slot itself, so writing
 * through them edits the environment, and they dangle once the slot is emptied or changes variant.
 * Custom effects and gamma correction live outside the slots.
 */
#pragma once

#include <deque>

#include "ambiance/QORVisBloomData.h"
#include "ambiance/QORVisColorProcessingData.h"
#include "ambiance/QORVisEffectData.h"
#include "ambiance/QORVisGlobalLightingData.h"
#include "ambiance/QORVisSkyLightingData.h"

// The slots of an environment, by subject. Setters copy. A getter answers null unless its variant is held.

class QORVisGlobalLightingEnvExtendedData {
 public:
  // The static type of the argument picks the variant. Setting uniform light over factice lights
  // destroys the latter with its three coefficients, and nothing is kept for switching back.
  void SetGlobalIllumination(const QORVisUniformGIEnvData& data) { _illumination.Set(data); }
  void SetGlobalIllumination(const QORVisFacticeLightsGIEnvData& data) { _illumination.Set(data); }
  void RemoveGlobalIllumination() { _illumination.Remove(); }
  // The number comes from the class of the held block: None (0) for an empty slot, 1 for uniform
  // light, 2 for factice lights.
  QORVisGlobalIlluminationEnvData::EType GetGlobalIlluminationType() const { return _illumination.GetType(); }
  // Enough for what both variants share, such as the colour. The coefficients of factice lights
  // need the specific getter.
  QORVisGlobalIlluminationEnvData* GetGIData() const { return _illumination.GetAny(); }
  QORVisUniformGIEnvData* GetUniformGIData() const { return _illumination.Get<QORVisUniformGIEnvData>(); }
  QORVisFacticeLightsGIEnvData* GetFacticeLightsGIData() const {
    return _illumination.Get<QORVisFacticeLightsGIEnvData>();
  }
  // Whether it replaces the ambient light of the support.
  int GetOverloadGlobalIllumination() const { return _overloadsIllumination; }
  // Stored as a bool, so each nonzero number counts as on and reads back as 1: after setting 2,
  // the getter answers 1.
  void SetOverloadGlobalIllumination(int on) { _overloadsIllumination = on; }

  // The three kinds of occlusion may be there together.
  void SetSSAO(const QORVisSSAOData& data) { _ssao.Set(data); }
  void SetVoxelAO(const QORVisVoxelAOData& data) { _voxelAO.Set(data); }
  void SetHQAO(const QORVisHQAOData& data) { _hqao.Set(data); }
  void RemoveSSAO() { _ssao.Remove(); }
  void RemoveVoxelAO() { _voxelAO.Remove(); }
  void RemoveHQAO() { _hqao.Remove(); }
  // Three slots have to be emptied, since no removal touches the slot of another kind. Pointers
  // got earlier from the three getters dangle afterwards.
  void RemoveAmbOcclusion() { RemoveSSAO(), RemoveVoxelAO(), RemoveHQAO(); }
  QORVisSSAOData* GetSSAOData() const { return _ssao.Get<QORVisSSAOData>(); }
  QORVisVoxelAOData* GetVoxelAOData() const { return _voxelAO.Get<QORVisVoxelAOData>(); }
  QORVisHQAOData* GetHQAOData() const { return _hqao.Get<QORVisHQAOData>(); }

  // If an IBL block is held already, it is assigned in place, so a pointer from GetIBLData stays
  // valid and shows the new values. If a procedural one was held, that block is destroyed and
  // pointers to it dangle.
  void SetSkyLighting(const QORVisIBLData& data) { _sky.Set(data); }
  void SetSkyLighting(const QORVisProceduralIBLData& data) { _sky.Set(data); }
  void RemoveSkyLighting() { _sky.Remove(); }
  QORVisSkyLightingData::EType GetSkyLightingType() const { return _sky.GetType(); }
  QORVisSkyLightingData* GetSkyLightingData() const { return _sky.GetAny(); }
  QORVisIBLData* GetIBLData() const { return _sky.Get<QORVisIBLData>(); }
  QORVisProceduralIBLData* GetProceduralIBLData() const { return _sky.Get<QORVisProceduralIBLData>(); }

  void SetReflectedLighting(const QORVisSSRData& data) { _reflections.Set(data); }
  void RemoveReflectedLighting() { _reflections.Remove(); }
  QORVisReflectedLightingData::EType GetReflectedLightingType() const { return _reflections.GetType(); }
  QORVisReflectedLightingData* GetReflectedLightingData() const { return _reflections.GetAny(); }
  QORVisSSRData* GetSSRData() const { return _reflections.Get<QORVisSSRData>(); }

  // The ambient light, as the stack that shows the environment computed it.
  QORVisColorf _ambientColor{1, 1, 1, 1};

 private:
  // The order of the variants may change freely, because the slot reads the Type of each class
  // instead of exposing its index. A new variant needs a Type of the same enumeration, distinct
  // from None, or the getter of the type can't tell it apart.
  QORVisSlot<QORVisGlobalIlluminationEnvData, QORVisUniformGIEnvData, QORVisFacticeLightsGIEnvData>
      _illumination;
  QORVisSlot<QORVisSkyLightingData, QORVisIBLData, QORVisProceduralIBLData> _sky;
  QORVisSlot<QORVisReflectedLightingData, QORVisSSRData> _reflections;
  // A slot for each kind, rather than one slot with three variants, is what lets them coexist.
  // These classes have no Type constant, so GetType can't be instantiated here, and a null pointer
  // is the way to see that a kind is absent.
  QORVisSlot<QORVisAmbOcclusionData, QORVisSSAOData> _ssao;
  QORVisSlot<QORVisAmbOcclusionData, QORVisVoxelAOData> _voxelAO;
  QORVisSlot<QORVisAmbOcclusionData, QORVisHQAOData> _hqao;
  // Independent of the slot: removing or replacing the illumination leaves this flag as it was.
  bool _overloadsIllumination = false;
};

// Four slots, each for one effect, and a list of custom effects that can hold several at once.
class QORVisEffectsEnvExtendedData {
 public:
  void SetBloom(const QORVisBloomBasicData& data) { _bloom.Set(data); }
  void RemoveBloom() { _bloom.Remove(); }
  QORVisBloomData::EType GetBloomType() const { return _bloom.GetType(); }
  QORVisBloomData* GetBloomData() const { return _bloom.GetAny(); }
  QORVisBloomBasicData* GetBloomBasicData() const { return _bloom.Get<QORVisBloomBasicData>(); }

  void SetDOF(const QORVisDOFBokehData& data) { _dof.Set(data); }
  // Shares its slot with the bokeh variant: after this call GetDOFBokehData answers null, while
  // GetDOFData leads to the shader block.
  void SetDOF(const QORVisDOFShaderData& data) { _dof.Set(data); }
  void RemoveDOF() { _dof.Remove(); }
  QORVisDOFData::EType GetDOFType() const { return _dof.GetType(); }
  QORVisDOFData* GetDOFData() const { return _dof.GetAny(); }
  QORVisDOFBokehData* GetDOFBokehData() const { return _dof.Get<QORVisDOFBokehData>(); }
  QORVisDOFShaderData* GetDOFShaderData() const { return _dof.Get<QORVisDOFShaderData>(); }

  void SetVignetting(const QORVisVignettingPhotographicData& data) { _vignetting.Set(data); }
  void RemoveVignetting() { _vignetting.Remove(); }
  QORVisVignettingData::EType GetVignettingType() const { return _vignetting.GetType(); }
  QORVisVignettingData* GetVignettingData() const { return _vignetting.GetAny(); }
  QORVisVignettingPhotographicData* GetVignettingPhotographicData() const {
    return _vignetting.Get<QORVisVignettingPhotographicData>();
  }

  void SetMotionBlurData(const QORVisMotionBlurCameraMotionData& data) { _motionBlur.Set(data); }
  void RemoveMotionBlurData() { _motionBlur.Remove(); }
  QORVisMotionBlurData::EType GetMotionBlurType() const { return _motionBlur.GetType(); }
  QORVisMotionBlurData* GetMotionBlurData() const { return _motionBlur.GetAny(); }
  QORVisMotionBlurCameraMotionData* GetMotionBlurCameraMotionData() const {
    return _motionBlur.Get<QORVisMotionBlurCameraMotionData>();
  }

  // Answers the index.
  int AddCustomEffect(const QORVisEffectData& effect) {
    // Duplicates are accepted. With three effects held, the new one gets index 3. Appending to a
    // deque leaves pointers from CustomEffect valid, but not iterators over CustomEffects.
    _custom.push_back(effect);
    return static_cast<int>(_custom.size()) - 1;
  }
  const std::deque<QORVisEffectData>& CustomEffects() const { return _custom; }
  // Null for an index past the end, and so for a negative one too, which turns into a huge
  // unsigned number: -1 is never below the size.
  QORVisEffectData* CustomEffect(unsigned index) const {
    return index < _custom.size() ? &_custom[index] : nullptr;
  }
  void EmptyCustomEffects() { _custom.clear(); }
  void EmptyCustomEffects(QORVisEffectPositionEnum position) {
    // The remaining effects keep their order but close the gaps, so indices and pointers got
    // before must be looked up again. If effect 1 of 0, 1 and 2 goes, the former 2 is now at 1.
    std::erase_if(_custom,
                  [position](const QORVisEffectData& effect) { return effect._position == position; });
  }
  // Those with the same two shader files.
  void RemoveSimilarCustomEffects(const QORVisEffectData& model) {
    // The two files are captured by value because the model may itself be an element of the list.
    // Removal moves later effects into earlier places, and a reference to the model would then
    // compare against another effect halfway through.
    std::erase_if(_custom,
                  [first = model._shaderFile, second = model._shaderFile2](const QORVisEffectData& effect) {
                    return effect._shaderFile == first && effect._shaderFile2 == second;
                  });
  }

 private:
  QORVisSlot<QORVisBloomData, QORVisBloomBasicData> _bloom;
  QORVisSlot<QORVisDOFData, QORVisDOFBokehData, QORVisDOFShaderData> _dof;
  QORVisSlot<QORVisVignettingData, QORVisVignettingPhotographicData> _vignetting;
  QORVisSlot<QORVisMotionBlurData, QORVisMotionBlurCameraMotionData> _motionBlur;
  // Mutable so that CustomEffect can hand out a changeable effect from a constant object, as the
  // slots do.
  mutable std::deque<QORVisEffectData> _custom;
};

// Exposure, tone mapping and colour grading are each optional with one variant at a time; gamma
// correction is there throughout.
class QORVisColorProcessingEnvExtendedData {
 public:
  void SetExposure(const QORVisExposureFixData& data) { _exposure.Set(data); }
  void SetExposure(const QORVisExposureAutomaticBasicData& data) { _exposure.Set(data); }
  void SetExposure(const QORVisExposureAutomaticHistogramData& data) { _exposure.Set(data); }
  void RemoveExposure() { _exposure.Remove(); }
  // Switch on this before taking a specific pointer: of the three getters for the exposure
  // variants, at most one answers non-null.
  QORVisExposureData::EType GetExposureType() const { return _exposure.GetType(); }
  QORVisExposureData* GetExposureData() const { return _exposure.GetAny(); }
  QORVisExposureFixData* GetExposureFixData() const { return _exposure.Get<QORVisExposureFixData>(); }
  QORVisExposureAutomaticBasicData* GetExposureAutomaticBasicData() const {
    return _exposure.Get<QORVisExposureAutomaticBasicData>();
  }
  QORVisExposureAutomaticHistogramData* GetExposureAutomaticHistoData() const {
    return _exposure.Get<QORVisExposureAutomaticHistogramData>();
  }

  void SetToneMapping(const QORVisToneMappingReinhardData& data) { _toneMapping.Set(data); }
  void SetToneMapping(const QORVisToneMappingFilmicALUData& data) { _toneMapping.Set(data); }
  void SetToneMapping(const QORVisToneMappingPhotographicData& data) { _toneMapping.Set(data); }
  void RemoveToneMapping() { _toneMapping.Remove(); }
  QORVisToneMappingData::EType GetToneMappingType() const { return _toneMapping.GetType(); }
  QORVisToneMappingData* GetToneMappingData() const { return _toneMapping.GetAny(); }
  QORVisToneMappingReinhardData* GetToneMappingReinhardData() const {
    return _toneMapping.Get<QORVisToneMappingReinhardData>();
  }
  QORVisToneMappingFilmicALUData* GetToneMappingFilmicALUData() const {
    return _toneMapping.Get<QORVisToneMappingFilmicALUData>();
  }
  QORVisToneMappingPhotographicData* GetToneMappingPhotographicData() const {
    return _toneMapping.Get<QORVisToneMappingPhotographicData>();
  }

  // Has no setter or removal; callers assign or edit through the reference, which stays valid as
  // long as this object. Unlike with the slots, a constant object gives read-only access.
  QORVisGammaCorrectionData& GammaCorrection() { return _gamma; }
  const QORVisGammaCorrectionData& GammaCorrection() const { return _gamma; }

  void SetColorGrading(const QORVisColorGradingLUTData& data) { _grading.Set(data); }
  void SetColorGrading(const QORVisColorGradingSMHData& data) { _grading.Set(data); }
  void RemoveColorGrading() { _grading.Remove(); }
  QORVisColorGradingData::EType GetColorGradingType() const { return _grading.GetType(); }
  QORVisColorGradingData* GetColorGradingData() const { return _grading.GetAny(); }
  QORVisColorGradingLUTData* GetColorGradingLUTData() const {
    return _grading.Get<QORVisColorGradingLUTData>();
  }
  QORVisColorGradingSMHData* GetColorGradingSMHData() const {
    return _grading.Get<QORVisColorGradingSMHData>();
  }

 private:
  QORVisSlot<QORVisExposureData, QORVisExposureFixData, QORVisExposureAutomaticBasicData,
             QORVisExposureAutomaticHistogramData>
      _exposure;
  // Copying the whole object copies the held block too, so a pointer got from the source keeps
  // leading to the source and changes made through it don't reach the copy.
  QORVisSlot<QORVisToneMappingData, QORVisToneMappingReinhardData, QORVisToneMappingFilmicALUData,
             QORVisToneMappingPhotographicData>
      _toneMapping;
  QORVisSlot<QORVisColorGradingData, QORVisColorGradingLUTData, QORVisColorGradingSMHData> _grading;
  QORVisGammaCorrectionData _gamma;
};

class QORVisMediaEnvExtendedData {
 public:
  void SetMedia(const QORVisMediaSkyScatteringData& data) { _media.Set(data); }
  void RemoveMedia() { _media.Remove(); }
  QORVisMediaData::EType GetMediaType() const { return _media.GetType(); }
  QORVisMediaData* GetMediaData() const { return _media.GetAny(); }
  QORVisMediaSkyScatteringData* GetMediaSkyScatteringData() const {
    return _media.Get<QORVisMediaSkyScatteringData>();
  }

 private:
  // With a single variant, the slot is simply an optional block. The general getter and the
  // specific one are both null or both lead to the same object.
  QORVisSlot<QORVisMediaData, QORVisMediaSkyScatteringData> _media;
};
