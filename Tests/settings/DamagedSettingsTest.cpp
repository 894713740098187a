/*
 * Gives each repository in turn a settings file it can't use and watches the report made when that
 * file is first read. The sink asks for the same setting from a second thread and waits for the
 * answer, so a lock held during the report would hang. Each case runs in its own process, because
 * a first reading can't be repeated within one.
 */
#include <future>
#include <unistd.h>

#include "System/QORReportSink.h"
#include "System/QORSettingRepository.h"
#include "fonts/QOR2DGeomText.h"
#include "fonts/QORFont.h"
#include "primitives/QORCharacterFont.h"
#include "settings/QORLinetypeRepository.h"
#include "settings/QORManageCorvaneRepository.h"
#include "settings/QORThicknessRepository.h"
#include "settings/QORVisualizationRepository.h"
#include "support/OwnProcess.h"
#include "support/QORFallbackSupport.h"
#include "support/QORSupport.h"
#include "support/Stage.h"
#include "support/TemporaryDirectory.h"

namespace {

bool MeasureText() {
  QOR2DGeomTextAttributeSet attributes;
  QOR2DGeomTextBoundingBox box;
  QORFont::sComputeTextGlobalMetrics(box, "Log", attributes, nullptr);
  return QORFont::sGetFontCount() > 0;
}

struct Kept {
  const char* name;
  bool (*ask)();
};

const Kept all[] = {
    {"ThicknessRepository.set", [] { return QORGetPixelThickness(1, 0) > 0; }},
    {"LinetypeRepository.set", [] { return QORGetLinetypeRepository() != nullptr; }},
    {"VisualizationRepository.set", [] { return QORGetVisualizationRepository() != nullptr; }},
    {"VisualizationRepository.set", [] { return QORFallbackSupport::GetInstance().IsA() != nullptr; }},
    {"VisQualityManagement.set", [] { return Stage().GetSupport().IsA() != nullptr; }},
    {"CorvanePreciseRepository.set", [] { return QORManageCorvaneRepository::QORGetPortValue() == 8080; }},
    {"FrameGeneral.set", MeasureText},
    {"fonts.conf", [] { return QORCharacterFont::GetShared().GetFontHeight(0) == 0; }}};
// This entry must stay the last one, since it is recognised by its address and gets its file
// through an environment variable.
const Kept& noFonts = std::end(all)[-1];
// The sink captures nothing, so it finds the current case and its tally in these globals.
const Kept* asked;
int heard;

}  // namespace

// As a host that shows the report in a window of its own, or waits for a thread that writes to the log.
TEST(DamagedSettings, WhoHearsOfThemAsTheyAreFirstReadMayWaitForThreadsThatAskForThem) {
  for (const Kept& each : all) {
    SCOPED_TRACE(each.name);
    ExpectInOwnProcess([&] {
      // Ends the process if the threads wait for each other forever.
      alarm(20);
      const TemporaryDirectory directory;
      directory.Write(each.name, "<fontconfig></fontconfig>");
      if (&each == &noFonts) setenv("FONTCONFIG_FILE", directory.Path(each.name).c_str(), 1);
      QORSetSettingRoot(directory.Path().c_str());
      asked = &each;
      QORSetReportSink([](const QORReport&) { heard += std::async(std::launch::async, asked->ask).get(); });
      // The left side runs first and triggers the report. The sum is 1 when the other thread got
      // its answer too.
      return each.ask() && heard == 1;
    });
  }
}
