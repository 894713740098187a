#pragma once

#include <array>

#include "ambiance/QORVisAttachedStacks.h"
#include "ambiance/QORVisColor.h"
#include "ambiance/QORVisParameters.h"
#include "base/QORVizBaseIUnknown.h"
#include "textures/IVisTexturePtr.h"

class QORVisStreamer;

// What is done to the picture of an ambiance. Each effect is a group of parameters whose "Type" tells the
// variant; the structures are typed views of them. A change is told to the stacks that show the effects.
class QOR_EXPORT QORVisPostEffects : public QORVizBaseIUnknown {
  QORDeclareClass;

  enum EObjectType : int {
    eNone = 0,
    eToneMapping = 1,
    eBloom = 2,
    eDepthOfField = 3,
    eColorGrading = 4,
    eMotionBlur = 5
  };

  struct ToneMapping {
    enum EType : int { eNone = 0, ePhotographic = 1, eFilmic = 2 };
    struct AutoExposure {
      bool activation = false;
      float clampMin = -10, clampMax = 20;
      IVisTexturePtr regionOfInterest;
      // The settings of one that is off don't count.
      bool operator==(const AutoExposure& other) const {
        return activation == other.activation &&
               (!activation || (clampMin == other.clampMin && clampMax == other.clampMax &&
                                regionOfInterest == other.regionOfInterest));
      }
    };
    struct Generic {
      float exposure = 0;
      AutoExposure autoExposure;
      float vignetting = 0;
      float gammaCorrection = 2.2f;
      bool operator==(const Generic&) const = default;
    };
    struct Photographic : Generic {
      float crushBlack = 0, burnHighlight = 1, saturation = 1;
      QORVisColorf colorCorrection{1, 1, 1, 1};
      bool operator==(const Photographic&) const = default;
    };
    struct Filmic : Generic {
      float a = 0.22f, b = 0.3f, c = 0.1f, d = 0.2f, e = 0.01f, f = 0.3f, w = 11.2f;
      bool operator==(const Filmic&) const = default;
    };
  };
  struct Bloom {
    enum EType : int { eNone = 0, eBasic = 1 };
    struct Basic {
      float intensity = 1, intensityThreshold = 0;
      bool operator==(const Basic&) const = default;
    };
  };
  struct DepthOfField {
    enum EType : int { eNone = 0, eBokeh = 1 };
    struct Bokeh {
      IVisTexturePtr bokehTexture;
      bool operator==(const Bokeh&) const = default;
    };
  };
  struct ColorGrading {
    enum EType : int { eNone = 0, eLUT = 1 };
    struct LUT {
      IVisTexturePtr lookupTable;
      int tileSize = 16;
      bool operator==(const LUT&) const = default;
    };
  };
  struct MotionBlur {
    enum EType : int { eNone = 0, eCameraMotion = 1 };
    struct CameraMotion {
      float strength = 1;
      bool operator==(const CameraMotion&) const = default;
    };
  };

  // Each with a reference for the caller. A name that was never stored has no effects.
  static QORVisPostEffects* Create();
  static QORVisPostEffects* CreateFromSettings(const char* name);
  QORVisPostEffects* Clone() const;
  // An assignment tells nobody.
  QORVisPostEffects& operator=(const QORVisPostEffects& other);
  bool operator==(const QORVisPostEffects& other) const;

  // False, and no change, for a type that there isn't.
  bool Get(EObjectType type, QORVisParameters& parameters) const;
  // Merges them into the group, which for another variant first takes that one's defaults.
  void Set(EObjectType type, const QORVisParameters& parameters);
  void Unset(EObjectType type);

  // A getter answers false unless its variant is on. It loads the textures that are named by their files.
  ToneMapping::EType GetToneMappingType() const { return ToneMapping::EType{GetVariant(eToneMapping)}; }
  bool GetToneMapping(ToneMapping::Photographic& effect) const;
  bool GetToneMapping(ToneMapping::Filmic& effect) const;
  void SetToneMapping(const ToneMapping::Photographic& effect);
  void SetToneMapping(const ToneMapping::Filmic& effect);
  void UnsetToneMapping() { Unset(eToneMapping); }

  Bloom::EType GetBloomType() const { return Bloom::EType{GetVariant(eBloom)}; }
  bool GetBloom(Bloom::Basic& effect) const;
  void SetBloom(const Bloom::Basic& effect);
  void UnsetBloom() { Unset(eBloom); }

  DepthOfField::EType GetDepthOfFieldType() const { return DepthOfField::EType{GetVariant(eDepthOfField)}; }
  bool GetDepthOfField(DepthOfField::Bokeh& effect) const;
  void SetDepthOfField(const DepthOfField::Bokeh& effect);
  void UnsetDepthOfField() { Unset(eDepthOfField); }

  ColorGrading::EType GetColorGradingType() const { return ColorGrading::EType{GetVariant(eColorGrading)}; }
  bool GetColorGrading(ColorGrading::LUT& effect) const;
  void SetColorGrading(const ColorGrading::LUT& effect);
  void UnsetColorGrading() { Unset(eColorGrading); }

  MotionBlur::EType GetMotionBlurType() const { return MotionBlur::EType{GetVariant(eMotionBlur)}; }
  bool GetMotionBlur(MotionBlur::CameraMotion& effect) const;
  void SetMotionBlur(const MotionBlur::CameraMotion& effect);
  void UnsetMotionBlur() { Unset(eMotionBlur); }

 private:
  friend class QORVisInfiniteEnvironment;

  QORVisPostEffects();
  ~QORVisPostEffects() override;

  int GetVariant(EObjectType type) const;
  template <class Effect>
  bool Read(EObjectType type, int variant, Effect& effect) const;
  template <class Effect>
  void Change(EObjectType type, int variant, const Effect& effect);

  void _Write(QORVisStreamer& streamer, const QORString& name) const;
  void _Attach(QORVisInfiniteEnvironmentStack* stack) {
    if (stack) _stacks.Attach(stack);
  }
  void _Detach(QORVisInfiniteEnvironmentStack* stack) { _stacks.Detach(stack); }
  void _SetModify(bool recomputeDeferredDraw) const { _stacks.SetModify(recomputeDeferredDraw); }

  QORVisAttachedStacks _stacks;
  std::array<QORVisParameters, eMotionBlur + 1> _groups;
};
