/*
 * Declares a record of render properties for an occurrence and the handler that makes such
 * records. The record packs its yes-or-no answers into bits and keeps counts, light channels,
 * textures and IBL parameters beside them. Readers use the getters, while filling it through
 * Extract and Inherit is left to the handler, its friend. The handler also keeps totals over its
 * features, so questions about the whole graph need no walk.
 */
#pragma once

#include <array>
#include <vector>

#include "System/QORHandler.h"
#include "occurrence/VisSGOccurrenceFeatureGenericHandler.h"
#include "textures/CustomPassFilter.h"
#include "textures/IVisTexturePtr.h"

class QORMaterialIBLParameters;

// What an engine needs of an occurrence beside geometry and material. Of what its rep says nothing about, it
// has the value from above; the counts are always its own.
class QOR_EXPORT VisSGRenderPropFeature
    : public VisSGFeatureOf<VisSGRenderPropFeature, VisSGFeature_RenderProperties,
                            VisSGObserverAllocationTable::RenderProperties> {
 public:
  // Also stands for a rep that says nothing about channels: one that asks for all of them gets
  // those from above.
  static constexpr uint32_t kAllLightChannels = 0xFFFFFFFF;
  using ChannelTextureMap = std::vector<std::pair<uint32_t, IVisTexturePtr>>;

  // Defined in the source, like the destructor, since the class behind _ibl is only declared here.
  VisSGRenderPropFeature();
  ~VisSGRenderPropFeature();

  bool castShadows() const { return Has(CastsShadows); }
  bool receiveShadows() const { return Has(ReceivesShadows); }
  bool castReflections() const { return Has(CastsReflections); }
  bool receiveReflections() const { return Has(ReceivesReflections); }
  bool lightMapIlluminanceMode() const { return Has(Illuminance); }
  bool isZMapRequired() const { return Has(ZMap); }
  bool IsRaytracable() const { return !Has(NotRaytraceable | BelowNotRaytraceable); }
  // Compares under a mask, so OwnZMap, which isn't a render flag, has no influence.
  bool IsDefaultRenderFlags() const { return (_bits & RenderFlags) == DefaultFlags; }
  uint32_t GetLightChannels() const { return _lightChannels; }
  const ChannelTextureMap& GetChannelTextureMap() const { return _textures; }
  const QORMaterialIBLParameters* GetIBLParameters() const { return _ibl; }
  uint32_t GetIBLRevision() const { return _iblRevision; }
  const std::vector<CustomPassFilter>& GetCustomFilters() const { return _customFilters; }
  // Of sections, of volumes by the full screen, and of curves.
  const std::array<uint32_t, 3>& GetFilterCounts() const { return _filterCounts; }
  uint32_t GetDecalCount() const { return _decalCount; }
  // Custom filters don't count.
  bool IsEmpty() const;

 private:
  friend class VisSGRenderPropHandler;
  enum Bit : uint64_t {
    CastsShadows = 1 << 5,
    ReceivesShadows = 1 << 6,
    CastsReflections = 1 << 7,
    ReceivesReflections = 1 << 8,
    Illuminance = 1 << 9,
    ZMap = 1 << 10,
    NotRaytraceable = 1 << 11,
    // Kept apart from NotRaytraceable, so that the rep's own answer isn't overwritten by the one
    // from above.
    BelowNotRaytraceable = 1 << 12,
    // ZMap passes to the occurrences below, this bit doesn't. Count goes by it, so a text that
    // needs the map is counted where it is and not again for the features under it.
    OwnZMap = 1 << 13,
    DefaultFlags = CastsShadows | ReceivesShadows | CastsReflections | ReceivesReflections,
    RenderFlags = DefaultFlags | Illuminance | ZMap | NotRaytraceable | BelowNotRaytraceable
  };

  void Extract(QORRep& rep);
  void Inherit(const VisSGRenderPropFeature& above);

  // Pairs of a texture slot and its texture; Extract puts in the light map at most.
  ChannelTextureMap _textures;
  std::vector<CustomPassFilter> _customFilters;
  QORHandler<const QORMaterialIBLParameters> _ibl;
  uint32_t _iblRevision = 0;
  std::array<uint32_t, 3> _filterCounts{};
  uint32_t _decalCount = 0;
  uint32_t _lightChannels = kAllLightChannels;
};

class QOR_EXPORT VisSGRenderPropHandler : public VisSGHandlerOf<VisSGRenderPropFeature> {
 public:
  explicit VisSGRenderPropHandler(VisSGOccurrenceObserver& observer) : VisSGHandlerOf(observer, Always) {}

  // Whether any occurrence has them.
  void GetFlags(bool& sections, bool& volumes, bool& curves) const {
    // The totals turn into bool, so any number but 0 gives true.
    sections = _filters[0], volumes = _filters[1], curves = _filters[2];
  }
  bool AreThereDecals() const { return _decals; }
  bool IsRequiringZMap() const { return _zMaps; }

 private:
  // Null when the rep contributes nothing. Features further down then inherit from the nearest one
  // higher up.
  Feature* _CreateFeature(QORRep& rep, Node* father, bool, bool) override;
  void DestroyFeature(Feature& feature) override;
  // The sign is 1 on creation and -1 on destruction. The counts of a feature must not change in
  // between, or the totals drift.
  void Count(const VisSGRenderPropFeature& feature, int64_t sign);

  // Totals and not flags, to notice when the last one goes: features with 2 and 1 sections make 3,
  // and without the first 1 remains.
  int64_t _filters[3] = {}, _decals = 0, _zMaps = 0;
};
