/*
 * Replaces setting values by those of an earlier level, for sessions that must look as they did
 * then. GetLevel works out which level holds and whether the session forces it, and
 * ApplyFormerDefaults walks the table in order and overwrites entries of the caller's array. An
 * ordinary session stays at the current level, where a row applies only through its variable.
 */
#include <cstdlib>

#include "System/QORGetEnv.h"
#include "System/QORRecord.h"
#include "settings/QORVizVisualizationSettingCtrl.h"

// Defaults changed over time. Recorded sessions and automated tests, whose pictures are compared, see those
// of their day where nobody chose a value.

namespace {

using Settings = QORVizVisualizationSettingCtrl;

// A further change of a default raises this by one and adds a row whose lastLevel is the number
// before.
constexpr int currentLevel = 5;
constexpr const char* levelName = "VisuSettingLevel";

struct FormerDefault {
  int lastLevel;
  const char* variable;  // also brings the default back; or null
  Settings::Attribute attribute;
  uint32_t value;
};
constexpr const char* highlight = "QORHighlightOldDefault";
constexpr const char* background = "QORBackgroundOldDefault";
// In this order: a later row may replace an earlier one.
constexpr FormerDefault formerDefaults[] = {
    {0, nullptr, Settings::SelectedElementRGB, 0xFF7600},
    {0, nullptr, Settings::PreselectedElementRGB, 0xFF7600},
    {0, nullptr, Settings::NoZBufferSelectionMode, 0},
    {1, nullptr, Settings::FullSceneAntiAliasingMode, 0},
    {1, nullptr, Settings::TransparencyMode, 0},
    {1, nullptr, Settings::ShaderMode, 0},
    {1, nullptr, Settings::RotationSphereMode, 0},
    {1, nullptr, Settings::MouseFreeMode, 0},
    {1, nullptr, Settings::NavigIconMode, 0},
    {1, nullptr, Settings::Viz3DCurveAccuracy, std::bit_cast<uint32_t>(1.f)},
    {2, highlight, Settings::PreHighlightMode, 0},
    {2, highlight, Settings::HighlightMode, 1},
    {3, highlight, Settings::PreselectedElementRGB, 0x00C8C8},
    {4, background, Settings::BackgroundRGB, 0x030340},
    {4, background, Settings::ColorBackgroundMode, 1},
};

// The fallback serves only an unset variable: text that isn't a number gives 0, which is the
// oldest level.
int GetNumber(const char* variable, int undefined) {
  const char* const text = QORGetEnv(variable);
  return text ? std::atoi(text) : undefined;
}

struct Level {
  int number = currentLevel;
  bool isForced = false;  // the session is recorded, replayed or a test
};

Level GetLevel() {
  QORRecord* const record = QORRecord::GetMain();
  Level level;
  if (record && record->IsCapture()) {
    record->SetSoftwareRecordLevel(levelName, currentLevel);
  } else if (record && record->IsReplay()) {
    // Set first, so that the oldest level holds if the record leaves the number as it is.
    level.number = 0;
    record->GetSoftwareRecordLevel(levelName, level.number);
  } else if (QORGetEnv("BVK_TKZ_UUID")) {
    level.number = 1;
  } else {
    return level;
  }
  level.isForced = true;
  // Read once per process. A negative number counts as no choice, and ordinary sessions have
  // returned before this.
  static const int chosen = GetNumber(levelName, -1);
  if (chosen >= 0) level.number = chosen;
  return level;
}

}  // namespace

void QORVizVisualizationSettingCtrl::ApplyFormerDefaults(uint32_t* values) const {
  const Level level = GetLevel();
  for (const FormerDefault& former : formerDefaults) {
    // A row applies up to and including its lastLevel. At level 3 the rows of 3 and 4 apply; at
    // level 0 all do, and PreselectedElementRGB first becomes 0xFF7600, then 0x00C8C8.
    if (level.number > former.lastLevel && !(former.variable && QORGetEnv(former.variable))) continue;
    QORSettingInfo info;
    GetInfo(GetKey(former.attribute), &info);
    if (info.IsNeverSet()) values[former.attribute] = former.value;
  }
  // Unlike the table, this also replaces lighting values that somebody chose, unless the variable
  // holds a positive number.
  if (level.isForced && GetNumber("VisForceLightingDefaultValues", 0) <= 0) {
    for (const Attribute attribute :
         {DefaultDiffuseAmbientCoefficient, DefaultSpecularCoefficient, DefaultShininess}) {
      values[attribute] = GetDefault(attribute);
    }
  }
}
