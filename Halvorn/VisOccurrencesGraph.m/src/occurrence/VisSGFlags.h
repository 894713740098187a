/*
 * Describes changes as sets of bits, one bit for each value of an enumeration, with the masking
 * and the set operators in one template and named accessors added by macros. A change on a rep
 * starts as a feature type, goes into a set of features, and widens into the set a notifier is
 * told, where the same positions 0 to 9 are followed by details. GetFeatureFlags cuts the details
 * off again. Every way of writing the word masks it, so sets with the same members compare equal.
 */
#pragma once

#include <compare>
#include <cstdint>
#include <initializer_list>

// What changed on a rep; also the index of the observer's handler.
enum VisSGFeatureType : uint32_t {
  VisSGFeature_Matrix = 0,
  VisSGFeature_Material = 1,
  VisSGFeature_Attributes = 2,
  VisSGFeature_AnnotationFilter = 3,
  VisSGFeature_Geometry = 4,
  VisSGFeature_AnnotationValue = 5,
  VisSGFeature_RenderProperties = 6,
  VisSGFeature_TextureMatrix = 7,
  VisSGFeature_Filter = 8,
  VisSGFeature_LayerPriority = 9,
  // As a member of VisSGFeatureFlags this gives the empty set, since 1 << 10 lies outside the mask
  // 1023. A new feature must come before it, and the details of VisSGOccurrenceModifiedFlags,
  // which start at 10, must then move up.
  VisSGFeature_None = 10  // also their number
};

// In the order in which they run.
enum VisSGPostProcessType : uint32_t {
  VisSGPostProcess_Compile = 0,
  VisSGPostProcess_BBox = 1,
  VisSGPostProcess_Matrix = 2,
  VisSGPostProcess_Attributes = 3,
  VisSGPostProcess_Material = 4,
  VisSGPostProcess_AnnotationFilter = 5,
  VisSGPostProcess_AnnotationValue = 6,
  VisSGPostProcess_ClippingFilter = 7,
  VisSGPostProcess_Count = 8
};

// A set of the values of an enumeration, a bit for each.
template <class Self, class Word, class Id, unsigned Size>
class VisSGBitSet {
 public:
  static constexpr unsigned eBitfieldSize = Size;
  // Size has to stay below 32 for the shift, and Word needs at least Size bits: 10 give 1023 in 16
  // bits, 8 give 255 in 8 bits.
  static constexpr Word All = (1u << Size) - 1;

  constexpr VisSGBitSet() = default;
  // Drops surplus bits instead of rejecting them; the complement and GetFeatureFlags depend on
  // that.
  constexpr explicit VisSGBitSet(uint32_t word) : _word(word & All) {}
  constexpr VisSGBitSet(Id id) : _word(1u << id & All) {}
  constexpr VisSGBitSet(std::initializer_list<Id> ids) {
    for (const Id id : ids) SetBit(id, true);
  }

  constexpr Word GetScalar() const { return _word; }
  constexpr explicit operator Word() const { return _word; }
  constexpr void Clear() { _word = 0; }
  constexpr void Fill() { _word = All; }
  constexpr bool IsEmpty() const { return _word == 0; }
  constexpr bool HasAnyFlagsOf(Self other) const { return _word & other._word; }
  constexpr bool HasNoOtherFlagsThan(Self other) const { return !(_word & ~other._word); }

  // The defaulted comparison brings == with it, which HasOnlyFeatureId uses.
  constexpr auto operator<=>(const VisSGBitSet&) const = default;
  friend constexpr Self operator|(Self a, Self b) { return Self(uint32_t{a._word} | b._word); }
  friend constexpr Self operator&(Self a, Self b) { return Self(uint32_t{a._word} & b._word); }
  // The complement sets the bits above Size as well, and the constructor masks them: for an empty
  // set the result is All, not 0xFFFFFFFF.
  friend constexpr Self operator~(Self a) { return Self(~uint32_t{a._word}); }
  friend constexpr Self& operator|=(Self& a, Self b) { return a = a | b; }
  friend constexpr Self& operator&=(Self& a, Self b) { return a = a & b; }

 protected:
  constexpr bool HasBit(unsigned bit) const { return _word >> bit & 1; }
  constexpr void SetBit(unsigned bit, bool on) {
    // The last mask keeps a bit beyond Size from being stored, so HasBit stays false for it.
    _word = (on ? _word | 1u << bit : _word & ~(1u << bit)) & All;
  }

 private:
  Word _word = 0;
};

// The static_assert at the end takes the semicolon written after each use.
#define VisSGNamedBit(Name, bit)             \
  constexpr bool Has##Name() const {         \
    return HasBit(bit);                      \
  }                                          \
  constexpr void Set##Name(bool on = true) { \
    SetBit(bit, on);                         \
  }                                          \
  static_assert(true)
// Positions come from VisSGFeatureType, so both classes that use this agree bit by bit, and one
// converts into the other without shifting.
#define VisSGFeatureBits(Suffix)                                          \
  VisSGNamedBit(Matrix##Suffix, VisSGFeature_Matrix);                     \
  VisSGNamedBit(Material##Suffix, VisSGFeature_Material);                 \
  VisSGNamedBit(Attributes##Suffix, VisSGFeature_Attributes);             \
  VisSGNamedBit(AnnotationFilter##Suffix, VisSGFeature_AnnotationFilter); \
  VisSGNamedBit(Geometry##Suffix, VisSGFeature_Geometry);                 \
  VisSGNamedBit(AnnotationValue##Suffix, VisSGFeature_AnnotationValue);   \
  VisSGNamedBit(RenderProp##Suffix, VisSGFeature_RenderProperties);       \
  VisSGNamedBit(TextureMatrix##Suffix, VisSGFeature_TextureMatrix);       \
  VisSGNamedBit(Filter##Suffix, VisSGFeature_Filter);                     \
  VisSGNamedBit(LayerPriority##Suffix, VisSGFeature_LayerPriority);       \
  constexpr bool HasFeatureId(VisSGFeatureType kind) const {              \
    return HasBit(kind);                                                  \
  }                                                                       \
  constexpr void SetFeatureId(VisSGFeatureType kind, bool on = true) {    \
    SetBit(kind, on);                                                     \
  }                                                                       \
  static_assert(true)

class VisSGFeatureFlags
    : public VisSGBitSet<VisSGFeatureFlags, uint16_t, VisSGFeatureType, VisSGFeature_None> {
 public:
  using VisSGBitSet::VisSGBitSet;
  VisSGFeatureBits(Flag);
  constexpr void SetFeatureFlags(VisSGFeatureFlags set, bool on) { *this = on ? *this | set : *this & ~set; }
};

// What a notifier is told about an occurrence: the kinds of features that changed, and details.
class VisSGOccurrenceModifiedFlags
    : public VisSGBitSet<VisSGOccurrenceModifiedFlags, uint32_t, VisSGFeatureType, 25> {
 public:
  using VisSGBitSet::VisSGBitSet;
  constexpr VisSGOccurrenceModifiedFlags() = default;
  // Implicit, so a set of features can be passed where a notifier's flags are expected; the
  // details are clear then.
  constexpr VisSGOccurrenceModifiedFlags(VisSGFeatureFlags kinds)
      : VisSGBitSet(uint32_t{kinds.GetScalar()}) {}

  VisSGFeatureBits(Update);
  // What HasGeometryUpdate is about: the shape, or what follows. Colours of single faces come as
  // HasAttributesUpdate alone, though the draw information holds them, too.
  VisSGNamedBit(GeomUpdate, 10);
  VisSGNamedBit(GeomTCUpdate, 11);
  VisSGNamedBit(GeomMaterialUpdate, 12);
  VisSGNamedBit(OccurrenceDeletion, 13);
  VisSGNamedBit(OccurrenceCreation, 14);
  VisSGNamedBit(DrawOrderUpdate, 15);
  VisSGNamedBit(FilterCreation, 16);
  // Planes, volumes, spheres, curves here, but planes, spheres, volumes, curves in
  // VisSGFilterFeature::Kind: adding a kind to 17 would give the volume bit, 18, for Spheres, 1.
  // The kinds need a mapping.
  VisSGNamedBit(FilterClippingPlaneDeletion, 17);
  VisSGNamedBit(FilterClippingVolumeDeletion, 18);
  VisSGNamedBit(FilterClippingSphereDeletion, 19);
  VisSGNamedBit(FilterClippingCurveDeletion, 20);
  VisSGNamedBit(FilterClippingPlaneEdition, 21);
  VisSGNamedBit(FilterClippingVolumeEdition, 22);
  VisSGNamedBit(FilterClippingSphereEdition, 23);
  // Bit 24 is the last that fits the size 25 given to the base. A further one needs a greater
  // size, or else SetBit masks it away.
  VisSGNamedBit(FilterClippingCurveEdition, 24);

  constexpr VisSGFeatureFlags GetFeatureFlags() const { return VisSGFeatureFlags(GetScalar()); }
  constexpr void SetFeatureFlags(VisSGFeatureFlags set, bool on) {
    const VisSGOccurrenceModifiedFlags bits(set);
    *this = on ? *this | bits : *this & ~bits;
  }
  // False when only details are set, such as OccurrenceDeletion alone.
  constexpr bool HasAnyFeature() const { return !GetFeatureFlags().IsEmpty(); }
  constexpr bool HasAnyFeatureFlagsOf(VisSGFeatureFlags set) const {
    return GetFeatureFlags().HasAnyFlagsOf(set);
  }
  constexpr bool HasNoOtherFeatureFlagsThan(VisSGFeatureFlags set) const {
    return GetFeatureFlags().HasNoOtherFlagsThan(set);
  }
  // Details don't count: geometry with GeomMaterialUpdate still has only VisSGFeature_Geometry.
  constexpr bool HasOnlyFeatureId(VisSGFeatureType kind) const {
    return GetFeatureFlags() == VisSGFeatureFlags(kind);
  }
};

// Its eight bits fill the byte, so a ninth post-process needs a wider word.
class VisSGPostProcessFlags
    : public VisSGBitSet<VisSGPostProcessFlags, uint8_t, VisSGPostProcessType, VisSGPostProcess_Count> {
 public:
  using VisSGBitSet::VisSGBitSet;
  VisSGNamedBit(CompileFlag, VisSGPostProcess_Compile);
  VisSGNamedBit(BBoxFlag, VisSGPostProcess_BBox);
  VisSGNamedBit(MatrixFlag, VisSGPostProcess_Matrix);
  VisSGNamedBit(AttributeFlag, VisSGPostProcess_Attributes);
  VisSGNamedBit(MaterialFlag, VisSGPostProcess_Material);
  VisSGNamedBit(AnnotationFilterFlag, VisSGPostProcess_AnnotationFilter);
  VisSGNamedBit(AnnotationValueFlag, VisSGPostProcess_AnnotationValue);
  VisSGNamedBit(ClippingFilterFlag, VisSGPostProcess_ClippingFilter);
  constexpr bool HasPostProcessId(VisSGPostProcessType type) const { return HasBit(type); }
  constexpr void SetPostProcessId(VisSGPostProcessType type, bool on) { SetBit(type, on); }
};

#undef VisSGFeatureBits
#undef VisSGNamedBit
