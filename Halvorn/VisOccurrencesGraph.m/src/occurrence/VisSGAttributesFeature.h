#pragma once

#include "occurrence/VisSGOccurrenceFeatureGenericHandler.h"

class VisSGPostProcessHandler;

// The attributes that an occurrence shows, after what its fathers and their filters impose, and what it
// imposes in turn.
class QOR_EXPORT VisSGAttributesFeature
    : public VisSGFeatureOf<VisSGAttributesFeature, VisSGFeature_Attributes,
                            VisSGObserverAllocationTable::Attributes> {
 public:
  // Colour, alpha and view-mode filter each have a field of these modes.
  enum Mode : uint64_t {
    k_Inherit = 1,
    k_Filter = 2,
    k_ForceInherit = 4,
    k_Scenegraph = 6,
    k_FilterMask = 6,
    k_FilterInherit = 8,
    k_FilterForceInherit = 16,
    k_FilterScenegraph = 24,
    k_FilterInheritMask = 24
  };
  static constexpr unsigned k_FeatureFlagShift = 5, k_AlphaShift = 14, k_ColorShift = 19,
                            k_RepViewFilterShift = 32, k_RepViewFilterInhShift = 38, k_GASLookValueShift = 48;
  enum Bit : uint64_t {
    k_Highlight = 0x20,
    k_LineWidth = 0x40,
    k_LineType = 0x80,
    k_Background3DViewMode = 0x100,
    k_AsmColor = 0x200,
    k_GASLook = 0x400,
    k_TopPriority = 0x800,
    k__2DMode = 0x1000,
    k_Filtered = 0x2000,
    k_AlphaMask = 0x7C000,
    k_ColorMask = 0xF80000,
    k_RepViewFilterMesh = 1ull << 32,
    k_RepViewFilterEdge = 1ull << 33,
    k_RepViewFilterNoWire = 1ull << 34,
    k_RepViewFilterNoAxis = 1ull << 35,
    k_RepViewFilterNoPoints = 1ull << 36,
    k_RepViewFilterNoOutline = 1ull << 37,
    k_RepViewFilterMask = 0x3F00000000,
    k_RepViewFilterInhMask = 0xFC000000000,
    k_Invisibility = 1ull << 44,
    k_InvertVisibility = 1ull << 45,
    k_InvertVisibilityInh = 1ull << 46,
    k_HasAttrFilter = 1ull << 47,
    k_GASLookValueMask = 3ull << 48,
    k_HasZmodeFilter = 1ull << 50,
    k_ZmodeFilterValue = 1ull << 51,
    k_HasGASFilter = 1ull << 52,  // only while a TempAttr is resolved
    k_ClassicInherit = 0x27E0,
    k_InheritanceMask = 0x867E0,
    k_OtherFlagsMask = 0x1900,
    k_GASFeatureMask = 0x87FE0,
    k_FilterFlagsMask = 0x00007FFF00F78000,
    k_AllFlagsMask = 0x001FFFFFFFFFFFE0
  };
  enum ViewBit : uint64_t {
    k_RepViewMesh = 1,
    k_RepViewEdge = 2,
    k_RepViewOutline = 4,
    k_RepViewHRD = 8,
    k_RepViewHiddenEdge = 16,
    k_RepViewPolygon = 32,
    k_RepViewNothing = 64,
    k_RepViewWithHalfSmoothEdge = 128,
    k_RepViewWithoutSmoothEdge = 256,
    k_RepViewWitoutVertex = 512,
    k_RepViewWithoutWires = 1024,
    k_RepViewWithoutAxis = 2048,
    k_RepViewWithoutPoints = 4096,
    k_RepViewMaterial = 8192,
    k_RepViewWithoutSmallCurvatureStepEdge = 16384,
    k_RepViewAlwaysMask = 0x7FFF,
    k_forceRepViewModeMask = 0x8000
  };

  // A feature in the making.
  struct TempAttr {
    QORGraphicAttributeSet attributes;
    uint64_t flags = 0;
    uint64_t viewMode = 0;
    bool operator==(const TempAttr&) const = default;
  };

  explicit VisSGAttributesFeature(const TempAttr& resolved) { Assign(resolved); }

  const QORGraphicAttributeSet& GetGraphicAttributeSet() const { return _attributes; }
  const QORGraphicAttributeSet& GetFilterAttributeSet() const { return _filterSet; }
  TempAttr GetResolved() const { return {_attributes, GetAllFlags(), _viewMode}; }
  uint64_t GetAllFlags() const { return _bits & k_AllFlagsMask & ~Dirty; }
  void SetAllFlags(uint64_t flags) { Put(k_AllFlagsMask & ~Dirty, flags); }
  uint64_t GetInheritanceFlags() const { return _bits & k_InheritanceMask; }
  uint64_t GetOtherFlags() const { return _bits & k_OtherFlagsMask; }
  uint64_t GetGASFlags() const { return _bits & k_GASFeatureMask; }
  bool HasAttrFilter() const { return Has(k_HasAttrFilter); }
  bool IsFiltered() const { return Has(k_Filtered); }
  unsigned GetGASLookValue() const { return (_bits & k_GASLookValueMask) >> k_GASLookValueShift; }
  // As QOR3DFilterBagRep answers it.
  uint32_t GetZModeFilterValue() const {
    return Has(k_HasZmodeFilter) ? !Has(k_ZmodeFilterValue) : 0xFFFFFFFF;
  }
  bool isForceRepViewMode() const { return _viewMode & k_forceRepViewModeMask; }
  // In the bits of QORRep::GetInheritanceMode and QORRep::ViewMode.
  unsigned GetFlagsForRender() const;
  uint64_t GetRepViewMode() const;

  // The steps of a resolution.
  static void ExtractInfoFromRep(TempAttr& own, QORRep& rep);
  static uint64_t CombineInheritance(uint64_t father, uint64_t son);
  static void ApplyInheritance(const VisSGAttributesFeature& father, TempAttr& son,
                               const QORGraphicAttributeSet& filterSet);
  static void ApplyInheritanceFilter(const QORGraphicAttributeSet& fatherFilterSet, uint64_t father,
                                     TempAttr& son, const QORGraphicAttributeSet& filterSet);
  static uint64_t ConvertInheritance(unsigned mode);
  static uint64_t ConvertViewMode(int viewMode, int notForced);
  static uint64_t RepViewModeInheritance(uint64_t father, uint64_t son);

 private:
  friend class VisSGAttributesHandler;
  void Assign(const TempAttr& resolved);

  QORGraphicAttributeSet _attributes;
  QORGraphicAttributeSet _filterSet;
  uint64_t _viewMode = 0;
  uint64_t _ownFilterFlags = 0;  // what was put on this one occurrence
};

// A change with filter flags puts them, and its set, on the rep's occurrence below the target node alone;
// k_HasAttrFilter by itself takes them off.
class QOR_EXPORT VisSGAttributesHandler : public VisSGHandlerOf<VisSGAttributesFeature> {
 public:
  VisSGAttributesHandler(VisSGOccurrenceObserver& observer, Timing timing = Immediate)
      : VisSGHandlerOf(observer, Always, timing) {}
  void UpdateFeature(const VisSGOccurrenceUpdateData& change, QORRep& rep) override;

 private:
  Feature* _CreateFeature(QORRep& rep, Node* father, bool, bool) override { return Make(rep, father, 0, {}); }
  VisSGAttributesFeature* Make(QORRep& rep, Node* father, uint64_t filterFlags,
                               const QORGraphicAttributeSet& filterSet);
  bool Refresh(Node& node) override;
  void Notify(Node& top) override;
};

// Resolves what a deferred handler put off, and finds where reps are that the observer leaves to the renders.
QOR_EXPORT VisSGPostProcessHandler* CreateAsyncAttributesPostProcess(VisSGOccurrenceObserver& observer);
