/*
 * Turns the settings of antialiasing into names and back by their place in the name tables, with a
 * fallback in each direction.
 */
#include "quality/VisAntialiasingInfo.h"

#include "System/QORCheck.h"
#include "quality/VisQuality.h"

namespace {

const char* NameOrReport(VisQuality::Names names, uint32_t value) {
  // Upscaling is 3 and the table of techniques has three names, so it ends in the report below.
  if (value < names.size()) return names[value];
  CheckFailure__("VisPostProcessAntialisingInfo Convert Error !", __FILE__, __LINE__);
  return "Error";
}

}  // namespace

const char* VisPostProcessAntialisingInfo::Convert(Technique technique) {
  return NameOrReport(TechniqueNames, static_cast<uint32_t>(technique));
}

const char* VisPostProcessAntialisingInfo::Convert(FXAA::Quality quality) {
  return NameOrReport(QualityNames, quality);
}

void VisPostProcessAntialisingInfo::Convert(const char* text, Technique& technique) {
  technique = static_cast<Technique>(VisQuality::FindName(TechniqueNames, text, 0));
}

void VisPostProcessAntialisingInfo::Convert(const char* text, FXAA::Quality& quality) {
  // The fallback is Default, which is 1, and not the first name as for techniques.
  quality = static_cast<FXAA::Quality>(VisQuality::FindName(QualityNames, text, FXAA::Default));
}
