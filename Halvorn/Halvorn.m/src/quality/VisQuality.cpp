/*
 * Holds the names of the quality enumerations and looks them up both ways. A name belongs to a
 * value by its place in the list alone, so the lists must keep the order of the enumerations.
 */
#include "quality/VisQuality.h"

// Defines GetNames for one enumeration. The array is static, so the names stay valid after the
// return, and its length follows from the arguments. The static_assert at the end takes the
// semicolon after each use.
#define NamesOf(Enumeration, ...)                                                \
  template <>                                                                    \
  QOR_EXPORT VisQuality::Names VisQuality::GetNames<VisQuality::Enumeration>() { \
    static constexpr const char* names[] = {__VA_ARGS__};                        \
    return names;                                                                \
  }                                                                              \
  static_assert(true)

NamesOf(RenderMode, "NoMode", "Static", "Dynamic", "VirtualReality", "GIStatic", "GIDynamic", "GIBatch",
        "GIVirtualReality");
NamesOf(PresetID, "Invalid", "Low", "Medium", "High", "Ultra", "Default", "Custom", "Immersive", "User_1",
        "User_2", "User_3", "User_4", "User_5", "User_6", "User_7", "User_8", "User_9", "User_10", "Modified",
        "Min", "Max", "Last", "Init", "Appli", "Disabled", "GIStandard", "GIOptInt", "GIOptCaust",
        "VQM_User_1", "VQM_User_2", "VQM_User_3", "VQM_User_4", "VQM_User_5", "VQM_User_6", "VQM_User_7",
        "VQM_User_8", "VQM_User_9", "VQM_User_10", "MAX_ID");
NamesOf(ParamType, "eInvalid", "eBool", "eInt", "eFloat", "eEnum", "eGroup", "ePowerInt", "eLabel",
        "eTwoDecimalFloat", "eThreeDecimalFloat");
// FindName compares with these spellings, so a changed one would no longer match texts written
// with the old.
NamesOf(TransparencyMode, "ScreenDoor", "AlphaBlendingWithSort", "WeightedAverage", "", "OrderIndependant",
        "AlphaBlendingNoSort", "OrderIndependantWithColor");
NamesOf(ReflectionMode, "None", "Mirror", "SSR");
NamesOf(ShadingRate, "1x1", "2x2", "4x4");
NamesOf(MetallicFlakesQuality, "Low", "Medium", "High", "Ultra");
NamesOf(DepthMode, "Default", "Log");
NamesOf(DepthOffset, "Face", "Edge");
NamesOf(DistributionMethod, "Equal", "ProportionalToPower");
NamesOf(PhotonVisualizationMode, "VisualizeNone", "VisualizeFinalGathering", "VisualizeCaustics");
NamesOf(CausticsMode, "CausticsModeNone", "Pathtracer", "CausticPhotons");
NamesOf(UseCaseGI, "Standard", "OptInterior", "OptCaustics");

// With the shading rates, 1 gives "2x2", while -1 and 3 give the fallback, which may be null.
const char* VisQuality::GetName(Names names, int value, const char* otherwise) {
  return value >= 0 && value < std::ssize(names) ? names[value] : otherwise;
}

// The first match counts, so of two equal names the lower value is found. The fallback is returned
// unchecked; a caller can pass -1 to tell an unknown text from the first name.
int VisQuality::FindName(Names names, const QORUnicodeString& text, int otherwise) {
  for (int i = 0; i < std::ssize(names); ++i) {
    if (text == names[i]) return i;
  }
  return otherwise;
}
