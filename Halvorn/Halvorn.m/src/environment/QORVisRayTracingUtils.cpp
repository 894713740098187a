/*
 * Passes what an application asks of ray tracing on to the letter of its support, which holds the
 * chosen factory, the properties and the preview mode. Ray tracing started by the application, in
 * Tracer::ClapMode, is told apart from the other kind that the letter can report. Two answers are
 * kept here for the whole process: whether the default factory is there, and whether to warn,
 * which also goes to the preferences. The latest picture comes back as a QORPixelImage made from
 * the output texture.
 */
#include "environment/QORVisRayTracingUtils.h"

#include <utility>

#include "Image/QORPixelImage.h"
#include "System/QORReportsAfterLock.h"
#include "System/QORSysPreferenceRepository.h"
#include "base/QORVisBaseEnv.h"
#include "environment/QORIVisAddOns.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"
#include "textures/IVisTexture.h"

namespace {

using Tracer = QORVisSupportRayTracer;

constexpr const char* WarningKey = "RayTracing.Warning";

QORSysPreferenceRepository* GetPreferences() {
  return QORSysPreferenceRepository::GetPreferenceRepository("QORVisRayTracing");
}

// Holds the setting in memory and returns it by reference, so that ActivateWarning can change it.
// The preference is read on the first call; on starts as 1, so a read that writes nothing leaves
// the warning on, while a missing repository gives false.
bool& GetShowsWarning() {
  // Stands before the static so that it is destroyed after the initialisation is over: coming back
  // into an unfinished one on the same thread is undefined behaviour.
  const QORReportsAfterLock reports;  // of a damaged file: a sink may ask for preferences
  static bool s_ShowWarning = [] {
    unsigned on = 1;
    if (GetPreferences()) GetPreferences()->ReadPreference(WarningKey, &on);
    return GetPreferences() && on;
  }();
  return s_ShowWarning;
}

// Formats that are not listed give BADFORMAT, which ends in a null picture. A format added here
// also needs its pixel type, bytes or floats, in GeneratePictureFromCurrentResult.
QORPixelImageFormat GetImageFormat(IVisTextureFormat::Type format) {
  if (format == Tracer::OutputFormat || format == IVisTextureFormat::eRGBA8) return RGBA;
  if (format == IVisTextureFormat::eRGB8) return RGB;
  if (format == IVisTextureFormat::eRGB32F) return RGB_f;
  return format == IVisTextureFormat::eRGBA32F ? RGBA_f : BADFORMAT;
}

}  // namespace

void QORVisRayTracingUtils::ActivateRayTracing(QORSupport& support, const char* factoryName) {
  support.GetLetter().SetClapRayTracingFactoryName(factoryName);
  support.GetLetter().ActivateRayTracingClapMode(factoryName && *factoryName);
}

bool QORVisRayTracingUtils::IsRayTracingActivated(const QORSupport& support) {
  return support.GetLetter().GiveSupportRayTracer().IsActivated(Tracer::ClapMode);
}

void QORVisRayTracingUtils::GetRayTracingFactoryName(const QORSupport& support, QORString& name) {
  // The application's own choice goes first. If just the other kind is on, the name is that of the
  // default factory.
  if (IsRayTracingActivated(support))
    name = support.GetLetter().GetClapRayTracingFactoryName();
  else
    name = support.GetLetter().IsRayTracingActivated() ? Tracer::DefaultFactory : "";
}

bool QORVisRayTracingUtils::IsRayTracerWorking(const QORSupport& support) {
  return support.GetLetter().IsRayTracerWorking();
}

bool QORVisRayTracingUtils::IsRayTracingViewModeAvailable() {
  // Looked up once per process, so a factory that turns up later goes unnoticed. The search is
  // left out where IsNotAnTKZ is false.
  static const bool s_ViewModeActivation =
      QORVisBaseEnv::IsNotAnTKZ() && QORFindAddOn<QORIVisRayTracerFactory>(Tracer::DefaultFactory);
  return s_ViewModeActivation;
}

const QORVisRayTracingProperties& QORVisRayTracingUtils::GetRayTracingProperties(const QORSupport& support) {
  return support.GetLetter().GetClapRayTracingProperties();
}

void QORVisRayTracingUtils::SetRayTracingProperties(QORSupport& support,
                                                    const QORVisRayTracingProperties& properties) {
  support.GetLetter().SetClapRayTracingProperties(properties);
}

void QORVisRayTracingUtils::UpdateProperties(QORSupport& support) {
  support.GetLetter().UpdateRaytracingProperties();
}

void QORVisRayTracingUtils::SetBatchPreviewMode(const QORSupport& support, unsigned width, unsigned height) {
  support.GetLetter().SetRayTracingBatchPreviewMode(width, height);
}

void QORVisRayTracingUtils::UnsetBatchPreviewMode(const QORSupport& support) {
  support.GetLetter().UnsetRayTracingBatchPreviewMode();
}

void QORVisRayTracingUtils::ActivateWarning(bool on) {
  QORSysPreferenceRepository* const preferences = GetPreferences();
  // The exchange is evaluated first, so the value in memory changes even without a repository.
  // Going from true to false returns true, which differs from on, so 0 is written and saved; a
  // second call with false gets false back and writes nothing.
  if (std::exchange(GetShowsWarning(), on) == on || !preferences) return;
  const unsigned value = on;
  preferences->WritePreference(WarningKey, &value);
  preferences->SaveRepository();
}

bool QORVisRayTracingUtils::ShowWarning(QORCommand* parent) {
  if (!GetShowsWarning()) return true;
  const auto factory =
      QORFindAddOn<QORIVisRayTracingWarningPanelFactory>("QORVisRayTracingWarningPanelFactory");
  // Without a panel there is nobody to ask, and the answer is to go on.
  return !factory || factory->ShowPanel(parent);
}

QORPixelImage* QORVisRayTracingUtils::GeneratePictureFromCurrentResult(const QORSupport& support,
                                                                       unsigned view) {
  const IVisTexturePtr texture = support.GetLetter().GiveSupportRayTracer().GetOutputTexturePtr(view);
  const QORPixelImageFormat format = texture ? GetImageFormat(texture->GetFormat()) : BADFORMAT;
  // A missing texture, an unknown format and a size of 0 all lead to null before any data is
  // fetched.
  void* const copy = format != BADFORMAT && texture->GetSizeInBytes(0) ? texture->GetData(0) : nullptr;
  if (!copy) return nullptr;
  unsigned width, height;
  texture->GetSize(width, height);
  // The pointer type has to fit the format: bytes for these two, floats for what is left, since
  // BADFORMAT has returned above. QORPixelsDelete goes along as the way to release the pixels.
  if (format == RGB || format == RGBA)
    return new QORPixelImage(width, height, format, static_cast<unsigned char*>(copy), QORPixelsDelete);
  return new QORPixelImage(width, height, format, static_cast<float*>(copy), QORPixelsDelete);
}
