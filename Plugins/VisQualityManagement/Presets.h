#pragma once

#include "System/QORListVal.h"
#include "quality/VisQualityData.h"

// Fills the set with a preset that comes with the library; false for any other, and for a preset of the path
// tracer in a mode that has none.
bool GetBuiltInPreset(VisQuality::PresetID preset, VisQuality::RenderMode mode, VisQualityData& data);

QORListValQORUnicodeString GetClassicParameters();
QORListValQORUnicodeString GetTracedParameters();
// Whether the moving view takes the parameter from the still one, since a change would make the picture jump.
bool IsSharedByBothViews(const QORUnicodeString& parameter);
