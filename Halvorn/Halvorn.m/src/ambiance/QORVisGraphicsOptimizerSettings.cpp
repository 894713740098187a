/*
 * Answers which graphics features may be used, from the stored preferences or, for some questions
 * under the newer quality management, from its tools. The getters that depend on a setting put
 * their question to GetAnswer, which keeps the number it finds in a shared atomic array, and then
 * turn that number into a flag, a mask or a quality. InvalidateSettings empties the array, so that
 * the next question goes back to its source.
 */
#include "ambiance/QORVisGraphicsOptimizerSettings.h"

#include <algorithm>
#include <atomic>

#include "System/QORSysPreferenceRepository.h"
#include "base/QORVisBaseEnv.h"
#include "quality/VisQualityTools.h"

namespace {

using Settings = QORVisGraphicsOptimizerSettings;

// The order matters: GetAnswer lets the quality tools decide every question from AntiAliasing on,
// and the values index both Questions and answers.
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

// By question, and 0 until somebody has asked it: several users may open their first windows at once.
constexpr uint64_t Known = 1ull << 32;
constinit std::atomic<uint64_t> answers[QuestionCount] = {};

const QORSysPreferenceRepository* GetRepository() {
  return QORSysPreferenceRepository::GetPreferenceRepository("GraphicsOptimizer_Parameters_OVL");
}

// What stands in for a preference under the newer quality management; for environments, the fallbacks.
unsigned AskQualityTools(int question) {
  VisQualityTools* const tools = VisQualityTools::GetTools(VisQualityTools::StaticTools);
  if (question == Environment) {
    unsigned fallbacks = Settings::NoEffects;
    if (tools && !tools->IsParamDisabled("AllowGroundShadow")) fallbacks |= Settings::NoShadows;
    if (tools && !tools->IsParamDisabled("AllowMirror")) fallbacks |= Settings::NoMirror;
    return fallbacks;
  }
  // Without tools nothing forbids anti-aliasing, so the answer is 1.
  if (question == AntiAliasing) return !tools || !tools->IsParamDisabled("AASetting");
  // This is 3 * 2 + 0 = 6, which the getters split into a maximum of 2 - 6 / 3 = 0 and a quality
  // of 6 % 3 = 0.
  constexpr unsigned NoOcclusionAtAll = 3 * QORVisSSAOFull + QORVisSSAONone;
  return tools && tools->IsParamDisabled("AllowSSAO") ? NoOcclusionAtAll : Questions[Occlusion].initial;
}

}  // namespace

HRESULT Settings::InitializeParametersRepository() {
  return GetRepository() ? S_OK : E_FAIL;
}

HRESULT Settings::InvalidateSettings() {
  for (auto& answer : answers) answer = 0;
  return S_OK;
}

HRESULT Settings::ReadValueFromSettings(const char* key, unsigned& value) {
  const QORSysPreferenceRepository* const preferences = GetRepository();
  return preferences && preferences->ReadPreference(key, &value) > 0 ? S_OK : E_FAIL;
}

unsigned Settings::GetAnswer(int question) {
  // An answer of 0 is nonzero here because of its Known bit, which the cast drops again.
  if (const uint64_t answer = answers[question]) return static_cast<unsigned>(answer);
  const bool managed = question >= AntiAliasing && QORVisBaseEnv::IsNewQualityMgtActive();
  unsigned value = managed ? AskQualityTools(question) : Questions[question].initial;
  // After a failed read the initial value is set again, whatever the read left behind.
  if (!managed && FAILED(ReadValueFromSettings(Questions[question].key, value)))
    value = Questions[question].initial;
  constexpr unsigned fallbacks[] = {NoEffects | NoShadows | NoMirror, NoShadows | NoMirror, NoMirror, 0};
  // A preference is a level from 0 to 3, and larger ones count as 3: level 1 gives NoShadows |
  // NoMirror, which is 6. The tools return a mask already, so theirs isn't translated.
  const unsigned answer = question == Environment && !managed ? fallbacks[std::min(value, 3u)] : value;
  // Threads that ask together may each work out the answer, but mark and value go out in one
  // write, so no reader sees one without the other.
  answers[question] = Known | answer;
  return answer;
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
  // Only 1 counts here, while the other flags take any nonzero number.
  used = GetAnswer(GenericDriver) == 1;
  return S_OK;
}

HRESULT Settings::GetEnvironmentFallbacks(unsigned& fallbacks) {
  fallbacks = GetAnswer(Environment);
  return S_OK;
}

// Two digits to the base 3: how far the maximum lies below the full quality, and the quality.
HRESULT Settings::GetSSAOQuality(int& quality) {
  const unsigned stored = GetAnswer(Occlusion);
  // Two digits to the base 3 end at 8; anything above counts as full quality with an unreduced
  // maximum. A stored 4 means quality 4 % 3 = 1 and maximum 2 - 4 / 3 = 1.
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
