#pragma once

#include <array>
#include <utility>

#include "System/QORHandler.h"
#include "ambiance/QORVisColor.h"
#include "ambiance/QORVisICCProfile.h"
#include "support/QORVisSensorEmul.h"
#include "support/VisSupportRecords.h"

class QORSupport;

// Part of a support's letter: the switches and records by which a driver chooses and sets up its passes.
class QOR_EXPORT QORSupportPasses {
 public:
  // How much wider than the view a sensor sees, for viewers that let the surroundings through.
  struct VisSensorUpdateInfo {
    void SetEmulator(QORVisSensorEmul* source) { emulator = source; }
    QORVisSensorEmul* GetEmulator() const { return emulator.Get(); }

    float widenRate = 1.1f;
    uint8_t passThroughMode = 1;
    QORHandler<QORVisSensorEmul> emulator{};
  };

  // The types are those of QORVisAlgo.
  void ActivateAlgo(int type, int on);
  unsigned IsAlgoActivated(int type) const;

  void GetShadowsInfo(VisShadowsInfo& info) const { info = _shadowsInfo; }
  void SetShadowsInfo(const VisShadowsInfo& info);
  void InitShadowsParameter() { _shadowsInfo = {}; }
  void GetTransparencyInfo(TransparencyInfo& info) const { info = _transparencyInfo; }
  void SetTransparencyInfo(const TransparencyInfo& info);
  void InitTransparencyParameter();
  void GetRTAOSettings(VisRTAOInfo& info) const { info = _rtaoInfo; }
  void SetRTAOSettings(const VisRTAOInfo& info);
  void GetRTReflectionsSettings(VisRTReflectionsInfo& info) const { info = _rtReflectionsInfo; }
  void SetRTReflectionsSettings(const VisRTReflectionsInfo& info);
  void ActivateICCProfile(const QORVisICCProfile& profile);
  void DeactivateICCProfile();
  bool IsICCProfileActivated() const { return _iccProfileOn; }
  // E_FAIL, with the last one, while none is active.
  HRESULT GetICCProfile(QORVisICCProfile& profile) const;
  VisLargeAsmRenderInfo::Composition GetLargeAsmRenderComposition() const {
    return _largeAssembly.composition;
  }
  void SetLargeAsmRenderComposition(VisLargeAsmRenderInfo::Composition composition) {
    ChangePasses(_largeAssembly.composition, composition);
  }
  VisLargeAsmRenderInfo::Step GetLargeAsmRenderStep() const;
  // Only while it is drawn in steps, and from the first on.
  bool SetLargeAsmRenderStep(VisLargeAsmRenderInfo::Step step);
  bool IsTechvizEnabled() const { return _techviz; }
  void SetTechvizActivation(bool on) { ChangePasses(_techviz, on); }
  bool IsGPGPUOnlyDrawActivated() const { return _gpgpuOnly; }
  void ActivateGPGPUOnlyDraw(bool on) { ChangePasses(_gpgpuOnly, on); }

  const VisSensorUpdateInfo& GetSensorUpdateInfo() const { return _sensorUpdateInfo; }
  void SetSensorUpdateInfo(const VisSensorUpdateInfo& info);
  bool IsSinglePassStereoEnabled() const { return _singlePassStereo; }
  void EnableSinglePassStereo() { SetSinglePassStereo(true); }
  void DisableSinglePassStereo() { SetSinglePassStereo(false); }

  // The outline that the graphics hardware draws where sections cut the model.
  bool GetGPUSectionProfileActivation() const { return _sectionProfile.on; }
  void SetGPUSectionProfileActivation(bool on);
  void GetGPUSectionProfileAttributes(int& lineWidth, int& lineType, QORVisColorf& color) const;
  void SetGPUSectionProfileAttributes(int lineWidth, int lineType, const QORVisColorf& color);

 protected:
  explicit QORSupportPasses(QORSupport& support);
  void Copy(const QORSupportPasses& source);

 private:
  struct SectionProfile {
    bool on = false;
    int lineWidth = 1;
    int lineType = 1;
    QORVisColorf color{1, 1, 1, 1};
  };
  struct StartUpSwitches;

  void SetSinglePassStereo(bool on);
  // Stores a value; a new one changes the passes.
  template <class T>
  void ChangePasses(T& member, const T& value) {
    if (std::exchange(member, value) != value) Invalidate();
  }
  void Invalidate();

  QORSupport& _support;
  std::array<bool, QORVisAlgo::Count> _algos{};
  VisShadowsInfo _shadowsInfo;
  TransparencyInfo _transparencyInfo;
  VisRTAOInfo _rtaoInfo;
  VisRTReflectionsInfo _rtReflectionsInfo;
  VisLargeAsmRenderInfo _largeAssembly;
  QORVisICCProfile _iccProfile;
  bool _iccProfileOn = false;
  bool _techviz = false;
  bool _gpgpuOnly = false;
  bool _singlePassStereo = false;
  VisSensorUpdateInfo _sensorUpdateInfo;
  SectionProfile _sectionProfile;
};
