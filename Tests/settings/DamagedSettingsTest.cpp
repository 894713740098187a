#include <unistd.h>

#include "System/QORReportSink.h"
#include "System/QORSettingRepository.h"
#include "fonts/QORFont.h"
#include "primitives/QORCharacterFont.h"
#include "quality/VisQualityRepository.h"
#include "settings/QORLinetypeRepository.h"
#include "settings/QORManageCorvaneRepository.h"
#include "settings/QORThicknessRepository.h"
#include "settings/QORVisualizationRepository.h"
#include "support/OwnProcess.h"
#include "support/TemporaryDirectory.h"

namespace {

struct Kept {
  const char* name;
  bool (*ask)();
};

const Kept all[] = {
    {"ThicknessRepository.set", [] { return QORGetPixelThickness(1, 0) > 0; }},
    {"LinetypeRepository.set", [] { return QORGetLinetypeRepository() != nullptr; }},
    {"VisualizationRepository.set", [] { return QORGetVisualizationRepository() != nullptr; }},
    {"VisQualityManagement.set", [] { return VisQualityRepository::GetRepository() != nullptr; }},
    {"CorvanePreciseRepository.set", [] { return QORManageCorvaneRepository::QORGetPortValue() == 8080; }},
    {"FrameGeneral.set", [] { return QORFont::sGetFontCount() > 0; }},
    {"fonts.conf", [] { return QORCharacterFont::GetShared().GetFontHeight(0) == 0; }}};
const Kept& noFonts = std::end(all)[-1];
const Kept* asked;
int heard;

}  // namespace

// As a host that shows the report in a window of its own.
TEST(DamagedSettings, WhoHearsOfThemAsTheyAreFirstReadMayAskForThem) {
  for (const Kept& each : all) {
    SCOPED_TRACE(each.name);
    ExpectInOwnProcess([&] {
      alarm(20);
      const TemporaryDirectory directory;
      directory.Write(each.name, "<fontconfig></fontconfig>");
      if (&each == &noFonts) setenv("FONTCONFIG_FILE", directory.Path(each.name).c_str(), 1);
      QORSetSettingRoot(directory.Path().c_str());
      asked = &each;
      QORSetReportSink([](const QORReport&) { heard += asked->ask(); });
      return each.ask() && heard == 1;
    });
  }
}
