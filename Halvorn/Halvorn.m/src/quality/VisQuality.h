#pragma once

#include <span>

#include "System/QORUnicodeString.h"

// The enumerations of visual quality, and the names under which their values are stored.
struct QOR_EXPORT VisQuality {
  // A support keeps a quality for each of these: a still view, a moving one, and their ray-traced forms.
  enum RenderMode : int {
    NoMode = 0,
    Static = 1,
    Dynamic = 2,
    VirtualReality = 3,
    GIStatic = 4,
    GIDynamic = 5,
    GIBatch = 6,
    GIVirtualReality = 7
  };
  // Where a quality came from.
  enum PresetID : int {
    Invalid = 0,
    Low = 1,
    Medium = 2,
    High = 3,
    Ultra = 4,
    Default = 5,
    Custom = 6,
    Immersive = 7,
    User_1 = 8,  // ten presets among the settings, which an administrator may lock
    User_10 = 17,
    Modified = 18,
    Min = 19,
    Max = 20,
    Last = 21,
    Init = 22,
    Appli = 23,
    Disabled = 24,
    GIStandard = 25,
    GIOptInt = 26,
    GIOptCaust = 27,
    VQM_User_1 = 28,  // ten presets among the user's preferences
    VQM_User_10 = 37,
    MAX_ID = 38
  };
  enum ParamType : int {
    eInvalid,
    eBool,
    eInt,
    eFloat,
    eEnum,
    eGroup,
    ePowerInt,
    eLabel,
    eTwoDecimalFloat,
    eThreeDecimalFloat
  };
  enum ReflectionMode : int { NoReflection = 0, Mirror = 1, SSR = 2 };
  enum class TransparencyMode {
    ScreenDoor = 0,
    AlphaBlendingWithSort = 1,
    WeightedAverage = 2,
    OrderIndependant = 4,
    AlphaBlendingNoSort = 5,
    OrderIndependantWithColor = 6
  };
  enum class ShadingRate { Rate1x1, Rate2x2, Rate4x4 };
  enum class MetallicFlakesQuality { Low, Medium, High, Ultra };
  enum class DepthMode { Default, Log };
  enum class DepthOffset { Face, Edge };
  enum class DistributionMethod { Equal, ProportionalToPower };
  enum class PhotonVisualizationMode { VisualizeNone, VisualizeFinalGathering, VisualizeCaustics };
  enum class CausticsMode { CausticsModeNone, Pathtracer, CausticPhotons };
  enum class UseCaseGI { Standard, OptInterior, OptCaustics };

  static bool IsGI(RenderMode mode) { return mode >= GIStatic && mode <= GIBatch; }
  static bool IsUserPreset(PresetID preset) { return preset >= User_1 && preset <= User_10; }
  static bool IsVQMPreset(PresetID preset) { return preset >= VQM_User_1 && preset <= VQM_User_10; }

  // The names of an enumeration's values, from 0 on.
  using Names = std::span<const char* const>;
  template <class Enumeration>
  static Names GetNames();
  // Empty for a value without a name.
  template <class Enumeration>
  static QORUnicodeString Convert(Enumeration value) {
    return GetName(GetNames<Enumeration>(), static_cast<int>(value), "");
  }
  // The first value for a text that names none.
  template <class Enumeration>
  static void Convert(const QORUnicodeString& text, Enumeration& value) {
    value = static_cast<Enumeration>(FindName(GetNames<Enumeration>(), text, 0));
  }

  static const char* GetName(Names names, int value, const char* otherwise);
  static int FindName(Names names, const QORUnicodeString& text, int otherwise);
};
