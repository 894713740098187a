/*
 * Keeps a list of ways to get texture coordinates, and for each UV slot the position of the one it
 * uses. Entries are appended or replaced but never removed, so an id stays valid as long as its
 * table. Whatever changes an entry or a slot must end in CollectExplicitMappings, which rebuilds
 * the list that GetExplicitMappings hands out; otherwise traversals see stale names.
 */
#include "materials/VisMaterialMapping.h"

#include <algorithm>
#include <cmath>

#include "Math/QORMathConstant.h"
#include "System/QORCheck.h"
#include "mesh/QORVisTextureCoordinateSet.h"

namespace {

bool IsPlain(const VisMappingOperatorInfo& info) {
  return info.m_UVTransform.IsIdentity() && info.m_Projection.IsIdentity();
}

// Reads 16 elements from both matrix classes, the 3x3 one too. As the tolerance applies to each
// pair, closeness is not transitive, and a NaN makes a matrix differ even from itself.
template <class T>
bool AreClose(const T* a, const T* b) {
  constexpr int ElementCount = 16;
  return std::equal(a, a + ElementCount, b,
                    [](float x, float y) { return std::abs(double{x} - y) <= QOREpsilon; });
}

}  // namespace

bool VisMappingOperatorInfo::operator==(const VisMappingOperatorInfo& other) const {
  return m_TCName == other.m_TCName && m_ImplicitMOP == other.m_ImplicitMOP &&
         AreClose(m_UVTransform.GetMatrix(), other.m_UVTransform.GetMatrix()) &&
         AreClose(m_Projection.GetElements(), other.m_Projection.GetElements());
}

VisMaterialMapping::VisMaterialMapping() {
  // GetStandardMapping reaches CollectExplicitMappings through AddMapping, which reads all slots,
  // so they need a value before the loop.
  _bindings.fill(InvalidMappingID);
  for (size_t slot = 0; slot < _bindings.size(); ++slot)
    _bindings[slot] = GetStandardMapping(static_cast<UVSlot>(slot));
  // The last standard mapping was collected before its id was stored in the slot, so the list has
  // to be built once more.
  CollectExplicitMappings();
}

const VisMaterialMapping& VisMaterialMapping::GetDefault() {
  // Never destroyed, so that references to it hold until the process ends.
  static const auto& s_defMappingLC = *new VisMaterialMapping;
  return s_defMappingLC;
}

// The reference points into the vector, so a later AddMapping may invalidate it.
const VisMappingOperatorInfo& VisMaterialMapping::GetMapping(int id) const {
  static const auto& none = *new VisMappingOperatorInfo;
  return Has(id) ? m_MappingInfo[id] : none;
}

int VisMaterialMapping::FindMapping(const VisMappingOperatorInfo& info) const {
  if (!IsPlain(info)) return InvalidMappingID;
  const auto found = std::ranges::find_if(m_MappingInfo, [&](const VisMappingOperatorInfo& own) {
    // An entry with the right name may have been given a transformation by UpdateMapping; it must
    // not be shared as a plain one.
    return own.m_ImplicitMOP == info.m_ImplicitMOP && own.m_TCName == info.m_TCName && IsPlain(own);
  });
  return found != m_MappingInfo.end() ? static_cast<int>(found - m_MappingInfo.begin()) : InvalidMappingID;
}

// Adding the same transformed mapping twice gives two ids, while a plain one gets its first id
// again.
int VisMaterialMapping::AddMapping(const VisMappingOperatorInfo& info) {
  if (const int id = FindMapping(info); id != InvalidMappingID) return id;
  m_MappingInfo.push_back(info);
  CollectExplicitMappings();  // a slot may have named it in advance
  return GetNumberOfMappings() - 1;
}

HRESULT VisMaterialMapping::UpdateMapping(int iIndex, const VisMappingOperatorInfo& info) {
  if (!QORCheckTrue(Has(iIndex))) return E_INVALIDARG;
  // Changes the mapping for all slots that have this id.
  m_MappingInfo[iIndex] = info;
  CollectExplicitMappings();
  return S_OK;
}

QOR3x3Matrix VisMaterialMapping::Combine(uint32_t semantic, const QOR3x3Matrix& mapping,
                                         const QOR3x3Matrix& sampler) {
  constexpr uint32_t AboutMiddle = 2;
  const QORMathVector2Df centre =
      semantic == AboutMiddle ? QORMathVector2Df(0.5f, 0.5f) : QORMathVector2Df(0, 0);
  QOR3x3Matrix result = sampler * mapping;
  // Example about the middle: a mapping that scales by 2, with no translations, turns (0, 0) -
  // (0.5, 0.5) into (-1, -1), and adding the centre gives a translation of (-0.5, -0.5). The point
  // (0.5, 0.5) then goes to 1 - 0.5 = 0.5 and stays in place.
  result.SetTranslation(result * (mapping.GetTranslation() + sampler.GetTranslation() - centre) + centre);
  return result;
}

bool VisMaterialMapping::IsSlot(UVSlot iSlot) {
  return QORCheckTrue(iSlot >= 0 && iSlot < VisMaterialEnum::NB_UV_SLOTS);
}

int VisMaterialMapping::GetMappingOnUVSlot(UVSlot slot) const {
  return IsSlot(slot) ? _bindings[slot] : InvalidMappingID;
}

void VisMaterialMapping::SetMappingOnUVSlot(UVSlot slot, int id) {
  if (!IsSlot(slot)) return;
  // The id is not checked: it may name a mapping that is added later, and until then the slot
  // counts as having none.
  _bindings[slot] = id;
  CollectExplicitMappings();
}

int VisMaterialMapping::GetStandardMapping(UVSlot slot) {
  if (slot != VisMaterialEnum::eUVSlot_Default && slot != VisMaterialEnum::eUVSlot_Sticker)
    return InvalidMappingID;
  using Set = QORVisTextureCoordinateSet;
  const char* const name =
      slot == VisMaterialEnum::eUVSlot_Default ? Set::s_DefaultTCSet : Set::s_LegacyUVSet;
  return AddMapping(VisMappingOperatorInfo(QORUnicodeString(name)));
}

void VisMaterialMapping::CollectExplicitMappings() {
  _explicitCount = 0;
  // The array has one element less than there are slots, so the loop must not start at slot 0.
  for (int32_t slot = VisMaterialEnum::eUVSlot_Default; slot < VisMaterialEnum::NB_UV_SLOTS; ++slot) {
    const QORUnicodeString& name = GetMapping(_bindings[slot]).m_TCName;
    if (name.GetLengthInChar() > 0) _explicit[_explicitCount++] = {name, slot};
  }
}

uint32_t VisMaterialMapping::GetSizeInBytes(bool includeOwn) const {
  // An estimate from fixed sizes. Two plain mappings with includeOwn give 128 + 2 * 32 = 192 bytes
  // and the length of their names.
  constexpr size_t Table = 128, ParameterSlot = 8, Entry = 32, UVTransform = 104, Projection = 184;
  size_t size =
      (includeOwn ? Table + Entry * m_MappingInfo.size() : 0) + ParameterSlot * _parameterSlots.size();
  for (const VisMappingOperatorInfo& info : m_MappingInfo)
    size += info.m_TCName.GetLengthInByte() + (info.m_UVTransform.IsIdentity() ? 0 : UVTransform) +
            (info.m_Projection.IsIdentity() ? 0 : Projection);
  return static_cast<uint32_t>(size);
}
