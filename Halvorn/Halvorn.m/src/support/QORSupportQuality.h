#pragma once

#include <array>
#include <optional>
#include <utility>
#include <vector>

#include "System/QORString.h"
#include "ambiance/QORVisDynamicRenderingQualityData.h"
#include "quality/VisQualityData.h"
#include "support/VisSupportRecords.h"

class QORSupport;
class QORVisInfiniteEnvironment;
class l_QORSupport;

// Part of a support's letter: the qualities of its pictures, one for each render mode.
class QOR_EXPORT QORSupportQuality {
 public:
  // That of the still or the moving view as things are, or that of one render mode.
  const VisQualityData& GetCurrentQuality(bool isStatic) const;
  VisQuality::PresetID GetCurrentQuality(VisQuality::RenderMode mode, VisQualityData& quality) const;
  void SetCurrentQuality(VisQuality::RenderMode mode, VisQuality::PresetID preset,
                         const VisQualityData& quality, bool applyOverrides = true);
  void ModifyQuality(VisQuality::RenderMode mode, const VisQualityData& quality);
  void ModifyQuality(VisQuality::RenderMode mode, const QORUnicodeString& parameter,
                     const QORUnicodeString& value);
  // The set that was last applied as the custom preset, and whether there was one.
  bool IsCustomQualitySet(VisQuality::RenderMode mode, VisQualityData& quality) const;
  void CopyQualityData(const l_QORSupport& source);
  // From now on the support's culling and sag precision follow the quality, the moving one while the view
  // moves, which the host tells (IsDynamicMode). What the host sets in between holds until that changes.
  void TakePrecisionFromQuality();
  void UpdatePrecision();

  // In virtual reality one quality serves the still and the moving view.
  void SetRenderModeVR(bool on);
  bool IsRenderModeVR() const { return _renderModeVR; }
  void SetRenderModeLinked(bool linked, VisQuality::RenderMode mode);
  bool IsRenderModeLinked(VisQuality::RenderMode mode) const;
  // See VisQualityServices. Without a mode the name is empty.
  void PushOverrideMode(const QORString& name);
  QORString PopOverrideMode();
  QORString GetOverrideMode() const;

  // What the moving view leaves out; until it is set, as all supports do.
  void SetDynamicRenderingQuality(const QORVisDynamicRenderingQualityData& quality);
  const QORVisDynamicRenderingQualityData& GetDynamicRenderingQuality() const;
  // Copy leaves them out.
  void CopyDynamicQuality(const l_QORSupport& source);
  void SetDefaultDynamicRenderingQuality();
  int IsDefaultDynamicRenderingQuality() const { return _usesDefaultDynamicQuality; }
  bool IsOutlineAllowed() const;

  // Anti-aliasing of the still view.
  void GetAntiAliasingInfo(VisAntialiasingInfo& info) const { info = GetCurrentQuality(true).AntiAliasing; }
  void SetAntiAliasingInfo(const VisAntialiasingInfo& info);
  unsigned GetAAFactor() const { return GetCurrentQuality(true).AntiAliasing.AAFactor; }
  void SetAAFactor(unsigned factor);
  unsigned IsAAEnable() const { return GetAAFactor() != 0; }
  unsigned IsAAEnabledOnSSAO() const;
  unsigned GetAAOnSSAO() const { return GetCurrentQuality(true).AntiAliasing.UseAAOnSSAO; }
  void SetAAOnSSAO(unsigned iActivateAA);
  VisPostProcessAntialisingInfo GetPostProcessAA() const;
  void SetPostProcessAA(const VisPostProcessAntialisingInfo& postProcess);
  VisAntialiasingInfo::SSAA GetSSAAInfo() const {
    return GetCurrentQuality(true).AntiAliasing.SuperSamplingAA;
  }
  void SetSSAAInfo(VisAntialiasingInfo::SSAA superSampling);
  void InitAntialisingInfo();

  // Other parameters of the still view.
  VisQuality::DepthOffset GetDepthOffsetMode() const { return GetCurrentQuality(true).DepthOffset; }
  void SetDepthOffsetMode(VisQuality::DepthOffset offset);
  ZMode::Mode GetZMode() const { return GetCurrentQuality(true).DepthMode; }
  void SetZMode(ZMode::Mode mode);
  // Whether the cap of a cut solid has the solid's colour.
  bool GetMultiColorCapping() const { return GetCurrentQuality(true).EnableMultiColorCapping; }
  void SetMultiColorCapping(bool on);
  const VisDownsamplingInfo& GetDownsamplingInfo() const { return _downsamplingInfo; }
  void SetDownsamplingInfo(const VisDownsamplingInfo& info);
  void InitDownsamplingInfo() { _downsamplingInfo = {}; }
  const VisOcclusionInfo& GetOcclusionInfo() const { return _occlusionInfo; }
  void SetOcclusionInfo(const VisOcclusionInfo& info);
  bool _IsOcclusionEnabled() const { return GetCurrentQuality(true).Occlusion; }
  static bool _ComputeIBLShadowsActivation(const VisQualityData& quality, const QORSupport& support,
                                           const QORVisInfiniteEnvironment* environment);

 protected:
  explicit QORSupportQuality(QORSupport& support);
  void Copy(const QORSupportQuality& source);
  const VisQualityData& GetQualityInForce(VisQuality::RenderMode mode) const {
    return GetEntryInForce(mode).quality;
  }

 private:
  struct QualityEntry {
    VisQuality::PresetID preset = VisQuality::Invalid;
    VisQualityData quality;
    bool hasCustom = false;
    VisQualityData custom;  // without overrides
  };
  struct QualityTable {
    std::array<QualityEntry, VisQuality::GIBatch> entries;  // from Static on
    bool linked = false;
    bool linkedGI = false;
    std::vector<QORString> overrideModes;  // the innermost last
  };

  QualityEntry& GetQualityEntry(VisQuality::RenderMode mode);
  const QualityEntry& GetQualityEntry(VisQuality::RenderMode mode) const;
  const QualityEntry& GetEntryInForce(VisQuality::RenderMode mode) const;
  VisQuality::RenderMode GetCurrentMode(bool isStatic) const;
  template <class Change>
  void ChangeStillQuality(bool applyOverrides, Change change);
  void ModifyDynamicQuality(const QORVisDynamicRenderingQualityData& limits);

  QORSupport& _support;
  QualityTable _quality;
  bool _renderModeVR = false;
  std::optional<std::pair<int32_t, float>> _precisionFromQuality;  // as last given to the support
  VisOcclusionInfo _occlusionInfo;
  VisDownsamplingInfo _downsamplingInfo;
  QORVisDynamicRenderingQualityData _dynamicQuality;
  bool _usesDefaultDynamicQuality = true;
};
