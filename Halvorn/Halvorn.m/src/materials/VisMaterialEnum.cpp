/*
 * Turns UV slots and mapping operators into their document names and back by linear search in two
 * constant tables. The slot table is indexed by the enum value itself, while the operator table
 * pairs names with values, so that two names can stand for one operator. Input without an entry
 * goes through a check call and still gives the output a value.
 */
#include "materials/VisMaterialEnum.h"

#include <algorithm>
#include <array>

#include "System/QORCheck.h"
#include "System/QORUnicodeString.h"

namespace {

// The position is the meaning: entry i names the slot of value i, so the order must follow UVSlot.
// A slot added there without a name here would leave a null pointer at the end.
constexpr const char* UVSlotNames[VisMaterialEnum::NB_UV_SLOTS] = {
    "", "Default", "Lightmap", "Reserved", "Sticker", "Custom1", "Custom2", "Custom3", "Custom4"};

struct OperatorName {
  const char* name;
  VisMaterialEnum::MappingOperator value;
};
// The first name of an operator is the one that is written.
constexpr auto m_MappingOperatorNames = std::to_array<OperatorName>(
    {{"", VisMaterialEnum::eMappingNone},
     {"PLANAR", VisMaterialEnum::eMappingPlanar},
     {"SPHERICAL", VisMaterialEnum::eMappingSpherical},
     {"SPHERICAL_NORMALIZED", VisMaterialEnum::eMappingSphericalNormalized},
     {"CUBIC", VisMaterialEnum::eMappingCubic},
     {"CYLINDRICAL", VisMaterialEnum::eMappingCylindrical},
     {"FINITE_CYLINDRICAL", VisMaterialEnum::eMappingCylindrical},
     {"INFINITE_CYLINDRICAL", VisMaterialEnum::eMappingInfiniteCylindrical},
     {"INFINITE_CYLINDRICAL_NORMALIZED", VisMaterialEnum::eMappingInfiniteCylindricalNormalized},
     {"INFINITE_CYLINDRICAL_NORM_ANGLE_PRES",
      VisMaterialEnum::eMappingInfiniteCylindricalNormalizedAnglePreserving}});

}  // namespace

void VisMaterialEnum::Convert(const QORUnicodeString& name, MappingOperator& out) {
  const auto it =
      std::ranges::find_if(m_MappingOperatorNames, [&](const OperatorName& n) { return name == n.name; });
  out = QORCheckTrue(it != m_MappingOperatorNames.end()) ? it->value : eMappingNone;
}

void VisMaterialEnum::Convert(MappingOperator value, QORUnicodeString& out) {
  // The search stops at the first match, so eMappingCylindrical is written as "CYLINDRICAL";
  // "FINITE_CYLINDRICAL" is only understood when read.
  const auto it = std::ranges::find(m_MappingOperatorNames, value, &OperatorName::value);
  const bool isKnown =
      it != m_MappingOperatorNames.end() || CheckFailure__("Invalid enum", __FILE__, __LINE__);
  out = isKnown ? it->name : "None";
}

void VisMaterialEnum::Convert(const QORUnicodeString& name, UVSlot& out) {
  // Runs one above the index, so that 0 can mean "not found". "Lightmap" is at index 2: the loop
  // stops at loc 3 and the result is slot 2.
  int loc = NB_UV_SLOTS;  // from 1
  while (loc > 0 && name != UVSlotNames[loc - 1]) --loc;
  out = QORCheckTrue(loc > 0) ? UVSlot{loc - 1} : eUVSlot_None;
}

void VisMaterialEnum::Convert(UVSlot iSlot, QORUnicodeString& out) {
  // The lower bound is tested first, and the table is read only if both hold. Slot 0 gives the
  // empty name, not "None".
  const bool isKnown =
      QORCheckTrue(iSlot >= 0) &&
      (iSlot < NB_UV_SLOTS || Check_TRUE_Failed__("iSlot < m_UVSlotNames.Size()", __FILE__, __LINE__));
  out = isKnown ? UVSlotNames[iSlot] : "None";
}
