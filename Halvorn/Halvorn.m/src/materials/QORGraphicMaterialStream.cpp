// Materials in streams.
#include "materials/QORGraphicMaterial.h"
#include "materials/QORShaderAbstraction.h"
#include "materials/QORShaderAbstractionManager.h"
#include "materials/QORTextureImageStream.h"
#include "materials/ShaderPossible.h"
#include "materials/l_QORGraphicMaterial.h"
#include "stream/QORStreamer.h"
#include "textures/QORTexturePixelImage.h"

namespace {

using QORTextureImageStream::HasResources;

// Stream and UnStream must make the same test against this version; if only one of them handled
// the flag, every value after it would be read from the wrong place.
constexpr int PLMFlagVersion = 210042320;
constexpr QORColorType LightingColors[] = {QORAmbientColor, QORDiffuseColor, QORSpecularColor};
// This is the order in the stream, not that of the enum: shininess comes first although its value
// is 4. Reordering the array would mix up the coefficients of existing files.
constexpr QORCoefficientType Coefficients[] = {QORShininess,          QORAmbientCoefficient,
                                               QORDiffuseCoefficient, QORSpecularCoefficient,
                                               QORTransparency,       QORReflectivity};

template <class... Values>
void ReadInts(QORStreamer& streamer, Values&... values) {
  // Enums go through an int because ReadInt fills an int. The comma fold runs from left to right,
  // so the order of the arguments is the order in the stream.
  int value;
  ((streamer.ReadInt(value), values = static_cast<Values>(value)), ...);
}

}  // namespace

// Whatever is written here has to be read by UnStream in the same order and under the same
// conditions.
void QORGraphicMaterial::Stream(QORStreamer& streamer, int) {
  if (!_streamable) return;
  streamer.WriteInt(_propertiesActivation);
  for (const QORColorType type : LightingColors) streamer.WriteFloat(_lighting.colors[type], 3);
  for (const QORCoefficientType type : Coefficients) streamer.WriteFloat(_lighting.coefficients[type]);
  if (streamer.GetCurrentVersion() >= PLMFlagVersion) streamer.WriteBoolean(_isPLMMaterial);
  QORTextureImageStream::Write(streamer, _textureImage.Get());
  const Sampling& t = _sampling;
  for (const int value :
       std::initializer_list<int>{t.imageComponent, t.function, t.magnification, t.minification,
                                  t.mappingFunction, t.wrappings[0], t.wrappings[1], t.addedComponents})
    streamer.WriteInt(value);
  streamer.WriteFloat(_sampling.color, 3);
  for (const float* const plane : t.planes) streamer.WriteFloat(plane, 4);
  QORShaderAbstraction abstraction;
  // The abstraction is fetched last, once all other conditions hold, and a failure there counts as
  // having no effect to write.
  const bool hasShader = HasResources(streamer) && IsShader() && ShaderPossible() &&
                         QORShaderAbstractionManager::CheckKvfxToStreamAuthorization(this) &&
                         SUCCEEDED(IsShader()->GetAbstraction(abstraction));
  // A loss is reported for a usable effect that is not written, and also for one that is written
  // to a stream without a QMV container. An effect that is not usable is left out without a
  // report.
  if (IsShader() && !(hasShader && streamer.GetResourceQMVContainer()))
    streamer.ReportLoss("Only files of newer versions hold effects, and only those below QORInstallPath");
  // Streams with resources carry this flag even when it is false, since UnStream reads it there
  // before it knows whether an effect follows.
  if (HasResources(streamer)) streamer.WriteBoolean(hasShader);
  if (!hasShader) return;
  streamer.WriteInt(_shaderMode);
  abstraction.Stream(streamer);
}

void QORGraphicMaterial::UnStream(QORStreamer& streamer) {
  streamer.ReadInt(_propertiesActivation);
  for (const QORColorType type : LightingColors) streamer.ReadFloat(_lighting.colors[type], 3);
  for (const QORCoefficientType type : Coefficients) streamer.ReadFloat(_lighting.coefficients[type]);
  if (streamer.GetCurrentVersion() >= PLMFlagVersion) _isPLMMaterial = streamer.ReadBoolean();
  // Going through the setter lets an image named like an effect file load that effect here too.
  // The temporary handler lives until the call returns.
  SetTextureImage(QORTextureImageStream::Read(streamer).Get());
  Sampling& t = _sampling;
  ReadInts(streamer, t.imageComponent, t.function, t.magnification, t.minification, t.mappingFunction,
           t.wrappings[0], t.wrappings[1], t.addedComponents);
  streamer.ReadFloat(_sampling.color, 3);
  for (float* const plane : t.planes) streamer.ReadFloat(plane, 4);
  if (HasResources(streamer) && streamer.ReadBoolean()) {
    int mode;  // the effect sets it when it is made
    streamer.ReadInt(mode);
    QORShaderAbstraction abstraction;
    // Read even where the driver has no effects, so that the stream stands behind the material for
    // whatever comes next.
    abstraction.Unstream(streamer);
    if (!ShaderPossible())
      streamer.ReportLoss("Legacy materials lose their effects, as the graphics driver makes none");
    else if (!streamer.IsCorrupted())
      _letter->CaptureShaderDesc(abstraction);
  }
  // Sent once all values are in place, so subscribers do not see a half-read material through it.
  SendMaterialNotification(QORMaterialChanged);
}
