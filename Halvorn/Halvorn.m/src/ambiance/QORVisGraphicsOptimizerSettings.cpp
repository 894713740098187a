#include "ambiance/QORVisGraphicsOptimizerSettings.h"

#include <algorithm>
#include <optional>

#include "System/QORSysPreferenceRepository.h"
#include "base/QORVisBaseEnv.h"

namespace {

using Settings = QORVisGraphicsOptimizerSettings;

enum Question {
  VertexArrays,
  VertexBuffers,
  GenericDriver,
  AntiAliasing,
  Environment,
  Occlusion,
  QuestionCount
};
constexpr struct {
  const char* key;
  unsigned initial;
} Questions[QuestionCount] = {{"VertexArrays", 1},  {"VertexBufferObjects", 1},
                              {"GenericDriver", 0}, {"FullSceneAntialiasing", 1},
                              {"XaEnvironment", 3}, {"XaSSAO", QORVisSSAOFull}};

constinit std::optional<unsigned> answers[QuestionCount];

const QORSysPreferenceRepository* GetRepository() {
  return QORSysPreferenceRepository::GetPreferenceRepository("GraphicsOptimizer_Parameters_OVL");
}

}  // namespace

HRESULT Settings::InitializeParametersRepository() {
  return GetRepository() ? S_OK : E_FAIL;
}

HRESULT Settings::InvalidateSettings() {
  std::ranges::fill(answers, std::nullopt);
  return S_OK;
}

HRESULT Settings::ReadValueFromSettings(const char* key, unsigned& value) {
  const QORSysPreferenceRepository* const preferences = GetRepository();
  return preferences && preferences->ReadPreference(key, &value) > 0 ? S_OK : E_FAIL;
}

unsigned Settings::GetAnswer(int question) {
  std::optional<unsigned>& answer = answers[question];
  if (!answer) {
    answer = Questions[question].initial;
    if (question < AntiAliasing || !QORVisBaseEnv::IsNewQualityMgtActive())
      ReadValueFromSettings(Questions[question].key, *answer);
  }
  return *answer;
}

HRESULT Settings::AreVertexArraysAllowed(unsigned char& allowed) {
  allowed = GetAnswer(VertexArrays) != 0;
  return S_OK;
}

HRESULT Settings::AreVertexBufferObjectsAllowed(unsigned char& allowed) {
  allowed = GetAnswer(VertexBuffers) != 0;
  return S_OK;
}

HRESULT Settings::IsAAAllowed(unsigned char& allowed) {
  allowed = GetAnswer(AntiAliasing) != 0;
  return S_OK;
}

HRESULT Settings::IsAdvancedHighlightAllowed(unsigned char& allowed) {
  allowed = 1;
  return S_OK;
}

HRESULT Settings::IsGenericDriverUsed(unsigned char& used) {
  used = GetAnswer(GenericDriver) == 1;
  return S_OK;
}

HRESULT Settings::GetEnvironmentFallbacks(unsigned& fallbacks) {
  constexpr unsigned byLevel[] = {NoEffects | NoShadows | NoMirror, NoShadows | NoMirror, NoMirror, 0};
  fallbacks =
      QORVisBaseEnv::IsNewQualityMgtActive() ? NoEffects : byLevel[std::min(GetAnswer(Environment), 3u)];
  return S_OK;
}

// Two digits to the base 3: how far the maximum lies below the full quality, and the quality.
HRESULT Settings::GetSSAOQuality(int& quality) {
  const unsigned stored = GetAnswer(Occlusion);
  quality = stored > 8 ? QORVisSSAOFull : static_cast<int>(stored);
  return S_OK;
}

HRESULT Settings::GetSSAOQuality(QORVisSSAOQuality& quality) {
  int both;
  GetSSAOQuality(both);
  quality = QORVisSSAOQuality{both % 3};
  return S_OK;
}

HRESULT Settings::GetSSAOQualityMax(QORVisSSAOQuality& quality) {
  int both;
  GetSSAOQuality(both);
  quality = QORVisSSAOQuality{QORVisSSAOFull - both / 3};
  return S_OK;
}
