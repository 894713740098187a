#pragma once

#include <array>
#include <map>
#include <span>
#include <vector>

#include "System/QORUnicodeString.h"
#include "geometry/QOR3x3Matrix.h"
#include "geometry/QOR4x4Matrix.h"
#include "materials/UVKeyPair.h"
#include "materials/VisMaterialEnum.h"

// One way to get texture coordinates: from the set of this name or by a projection, and then transformed.
struct QOR_EXPORT VisMappingOperatorInfo {
  VisMappingOperatorInfo() = default;
  explicit VisMappingOperatorInfo(const QORUnicodeString& name) : m_TCName(name) {}
  // The matrices within QOREpsilon.
  bool operator==(const VisMappingOperatorInfo& other) const;

  QORUnicodeString m_TCName;
  QOR3x3Matrix m_UVTransform;
  QOR4x4Matrix m_Projection;
  VisMaterialEnum::MappingOperator m_ImplicitMOP = VisMaterialEnum::eMappingNone;
};

// The mappings of a material application, by their position, and the UV slots that they serve. A new table
// has the two standard sets of texture coordinates, on the default slot and on that of stickers.
class QOR_EXPORT VisMaterialMapping {
 public:
  using UVSlot = VisMaterialEnum::UVSlot;
  static constexpr int InvalidMappingID = -1;

  VisMaterialMapping();
  // Shared by all applications that never changed theirs.
  static const VisMaterialMapping& GetDefault();

  int GetNumberOfMappings() const { return static_cast<int>(m_MappingInfo.size()); }
  bool Has(int id) const { return id >= 0 && id < GetNumberOfMappings(); }
  // Without a name where there is none.
  const VisMappingOperatorInfo& GetMapping(int id) const;
  // Mappings without transformations are shared; the others are never found.
  int FindMapping(const VisMappingOperatorInfo& info) const;
  int AddMapping(const VisMappingOperatorInfo& info);
  HRESULT UpdateMapping(int iIndex, const VisMappingOperatorInfo& info);

  static bool IsSlot(UVSlot iSlot);
  // What a mapping and the sampler of a texture make of coordinates that the application has placed, where it
  // has another semantic than the default one: their origins are added, about (0, 0) or about the middle.
  static QOR3x3Matrix Combine(uint32_t semantic, const QOR3x3Matrix& mapping, const QOR3x3Matrix& sampler);
  int GetMappingOnUVSlot(UVSlot slot) const;
  void SetMappingOnUVSlot(UVSlot slot, int id);
  // The mapping that the slot has in a new table, which is added again when it was changed.
  int GetStandardMapping(UVSlot slot);
  // The slots whose mappings have a name, rising.
  std::span<const UVKeyPair> GetExplicitMappings() const { return {_explicit.data(), _explicitCount}; }

  // The slots of those parameters of the material's model that were given one.
  const std::map<int, UVSlot>& GetParameterUVSlots() const { return _parameterSlots; }
  void SetParameterUVSlot(int parameter, UVSlot slot) { _parameterSlots[parameter] = slot; }
  void ClearParameterUVSlots() { _parameterSlots.clear(); }

  uint32_t GetSizeInBytes(bool includeOwn) const;

 private:
  void CollectExplicitMappings();

  std::map<int, UVSlot> _parameterSlots;
  std::vector<VisMappingOperatorInfo> m_MappingInfo;
  std::array<int, VisMaterialEnum::NB_UV_SLOTS> _bindings;
  std::array<UVKeyPair, VisMaterialEnum::NB_UV_SLOTS - 1> _explicit;  // kept, so that traversals copy nothing
  size_t _explicitCount = 0;
};
