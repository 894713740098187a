/*
 * Runs a ray tracer on behalf of a support and keeps the resulting picture of each view. Changes
 * of mode or factory only set flags, and UpdateRayTracer then replaces the ray tracer. Compute
 * does the work step by step: StartPicture hands over properties, quality, ambiance, geometry and
 * viewpoints, then the steps fill the views, whose news the host fetches and confirms with
 * SetViewpointRefreshed. Several supports can share one ray tracer; its _served tells whose
 * picture it holds, and a support that takes it over has to hand everything over again.
 */
#include "environment/QORVisSupportRayTracer.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <tuple>
#include <utility>

#include "System/QORGetEnv.h"
#include "System/QORRecord.h"
#include "ambiance/QORVisAmbiance.h"
#include "ambiance/QORVisInfiniteEnvironment.h"
#include "ambiance/QORVisPostEffects.h"
#include "drawing/QORGraphicsDriver.h"
#include "environment/QORIVisAddOns.h"
#include "environment/QORVisAmbianceTranslator.h"
#include "environment/QORVisRayTracer.h"
#include "graph/QORGraphRevision.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"
#include "textures/IVisTexture.h"
#include "textures/QORVisuTextureData.h"
#include "textures/VisTextureFactory.h"
#include "viewpoint/QOR3DViewpoint.h"
#include "viewpoint/QORViewpointFactory.h"

namespace {

using Properties = QORVisRayTracingProperties;
using Quality = QORVisRayTracingQuality;
using Settings = QORManageCorvaneRepository;

// Stands in for a ray tracer when the picture exists already. The first step answers that it is
// complete, and the picture comes back as a texture for whichever view is asked, so no texture
// data are needed.
class FixedPictureRayTracer final : public QORVisRayTracer {
 public:
  explicit FixedPictureRayTracer(const IVisTexturePtr& picture) : _picture(picture) {}

  void SetScene(QOR3DBagRep*) override {}
  void RemoveAllViewpoints() override {}
  void StartComputation() override {}
  int ComputeStep(int, int*, int*) override { return 1; }
  void StopComputation() override {}
  float GetComputingRatio(int, unsigned, int) override { return 1; }
  IVisTexturePtr GetResultTexturePtr(unsigned) override { return _picture; }
  QORVisuTextureData* GetResultTextureData(int, unsigned, int) override { return nullptr; }

 private:
  IVisTexturePtr _picture;
};

// Ambiances compare equal while they have the same textures, whatever was painted on those.
unsigned HashTexels(const QORVisAmbiance& ambiance) {
  QORVisAmbiance::Background::CubeMap cube;
  QORVisAmbiance::Background::LatLong latLong;
  QORVisAmbiance::Background::BackPlate plate;
  QORVisAmbiance::EnvironmentLight light;
  ambiance.GetBackground(cube);
  ambiance.GetBackground(latLong);
  ambiance.GetBackground(plate);
  ambiance.GetEnvironmentLight(light);
  // The factor makes the order count, so swapped images give another sum. An image without a
  // texture adds 0: the hashes 5, 0, 0 and 2 give 5 * 29791 + 2 = 148957. Overflow just wraps, as
  // the type is unsigned.
  unsigned sum = 0;
  for (const auto* const image : {&cube.image, &latLong.image, &plate.image, &light.image}) {
    unsigned hash = 0;
    if (image->GetTexture()) image->GetTexture()->ComputeHash(hash);
    sum = 31 * sum + hash;
  }
  return sum;
}

// What decides on the passes of a frame.
auto GetPassProperties(const Properties& properties) {
  // The tuple holds references, not copies, so it is valid only as long as the properties it was
  // made from.
  return std::tie(properties.noAmbiance, properties.noAmbianceSeen, properties.interactive,
                  properties.staticQuality, properties.dynamicQuality, properties.hardware);
}

// Also guards the division by transitionFrames in GetWeightedComputingRatio.
bool HasTransition(const Properties& properties) {
  return properties.transition && properties.transitionFrames > 0;
}

IVisTextureFormat::Type GetTextureFormat(const QORVisuTextureData& data) {
  using enum IVisTextureFormat::Type;
  const bool isFloat = data.GetType() == QORVisuTextureData::Float;
  if (!isFloat && data.GetType() != QORVisuTextureData::UnsignedByte) return eUnknownFormat;
  if (data.GetFormat() == QORTextureFormatRGB) return isFloat ? eRGB32F : eRGB8;
  if (data.GetFormat() == QORTextureFormatRGBA) return isFloat ? eRGBA32F : eRGBA8;
  // What is left below QORTextureFormatLA is treated as a single channel; formats from there on
  // have no counterpart and give no texture.
  if (data.GetFormat() < 0 || data.GetFormat() >= QORTextureFormatLA) return eUnknownFormat;
  return isFloat ? eR32F : eL8;
}

IVisTexturePtr MakeTexture(const QORVisuTextureData& data) {
  const IVisTextureFormat::Type format = GetTextureFormat(data);
  if (format == IVisTextureFormat::eUnknownFormat || !data.GetBuffer(0)) return {};
  const IVisTexturePtr texture =
      VisTextureFactory::CreateTextureGPUOnly(format, data.GetWidth(), data.GetHeight(), 0);
  if (texture)
    texture->Update(data.GetBuffer(0), format, data.GetWidth(), data.GetHeight(), 0, 0, false, true);
  return texture;
}

// The handler takes over the reference that the factory gives. It is empty if there is no such
// factory or it has no ray tracer.
QORHandler<QORVisRayTracer> FindRayTracer(const QORString& factoryName) {
  const auto factory = QORFindAddOn<QORIVisRayTracerFactory>(factoryName.CastToCharPtr());
  return QORHandler<QORVisRayTracer>::Adopt(factory ? factory->GetRayTracer() : nullptr);
}

bool IsReplay() {
  QORRecord* const record = QORRecord::GetMain();
  return record && record->IsReplay();
}

}  // namespace

// One picture of the ray tracer; the index in _views is also its number there. The texture comes
// from the ray tracer itself or is made from data, and data is empty in the first case.
struct QORVisSupportRayTracer::View {
  QORHandler<QOR3DViewpoint> viewpoint;
  ERefreshMode refresh = JustAdded;
  QORHandler<QORVisuTextureData> data;
  IVisTexturePtr texture;
};

QORVisSupportRayTracer::QORVisSupportRayTracer() = default;

QORVisSupportRayTracer::~QORVisSupportRayTracer() {
  Clean();
}

// The ray tracer.

void QORVisSupportRayTracer::Activate(bool on, EMode mode, QORSupport& support) {
  if (mode != ClapMode && mode != ViewMode) return;
  // The exchange stores the new state and answers the former one, so a repeated call ends here.
  if (std::exchange(mode == ClapMode ? _clapMode : _viewMode, on) == on) return;
  // The named mode has precedence, so the ray tracer stays. The new state is stored nonetheless
  // and takes effect once that mode ends.
  if (mode == ViewMode && _clapMode) return;
  _recreate = true;
  UpdateRayTracer(support);
}

void QORVisSupportRayTracer::SetClapFactoryName(const char* name) {
  const QORString given(name ? name : "");
  // The name is stored in any case, but only matters at once in the named mode. The switch itself
  // waits for the next UpdateRayTracer.
  if (std::exchange(_clapFactoryName, given) != given && _clapMode) _recreate = true;
}

QORString QORVisSupportRayTracer::GetFactoryName() const {
  // The variable is read once per process. Unset or "0" means the default factory, any other value
  // the test factory.
  static const char* const viewModeFactory = [] {
    const char* const fake = QORGetEnv("VisUseFakeRaytracerForRTVM");
    return fake && std::strcmp(fake, "0") != 0 ? "VisTstFakeRayTracerFactory" : DefaultFactory;
  }();
  return _clapMode ? _clapFactoryName : QORString(viewModeFactory);
}

void QORVisSupportRayTracer::UpdateRayTracer(QORSupport& support) {
  if (!std::exchange(_recreate, false)) return;
  // Without unregistering, a ray tracer that supports pausing keeps this as a user, which makes a
  // return to the same factory cheaper than a new registration.
  _DestroyRayTracer(false);
  // Without a name, the named mode is just ending: no other ray tracer takes over.
  if (const QORString name = GetFactoryName(); IsActivated() && !name.IsEmpty()) {
    // Must come before the new name is stored, because LeavePaused finds the paused ray tracer by
    // the old one.
    if (_factoryName != name) LeavePaused();
    _factoryName = name;
    _rayTracer = FindRayTracer(name);
  }
  if (_rayTracer) {
    _rayTracer->SetPausableMode(true);
    // After a pause this is still registered, and a second AddUser would have no matching
    // RemoveUser.
    if (!std::exchange(_isPaused, false)) _rayTracer->AddUser(this);
    _rayTracer->SetSupport(&support);
    // A new ray tracer knows nothing yet, so the next picture has to hand over everything.
    _geometryInvalid = _ambianceInvalid = _qualityInvalid = true;
    UpdateProperties(support, true);
  }
  support.InvalidInfiniteEnv(1);
  support.SetUpdatePassAlgoFlag(1);
}

void QORVisSupportRayTracer::_DestroyRayTracer(bool unregister) {
  // The local handler keeps the ray tracer alive to the end of the block, while the member is
  // empty already.
  if (const auto rayTracer = std::exchange(_rayTracer, nullptr)) {
    const bool pauses = !unregister && rayTracer->SupportPauseMode();
    if (!pauses) rayTracer->RemoveUser(this);
    _isPaused |= pauses;  // another one may be, behind a fixed picture
    // Another support may have taken it over.
    if (!rayTracer->_served || rayTracer->_served == this) {
      rayTracer->SetSupport(nullptr);
      rayTracer->StopComputation();
      rayTracer->SetScene(nullptr);
      rayTracer->RemoveAllViewpoints();
      // The pointer must not outlive this support, since others follow it in MustWait.
      rayTracer->_served = nullptr;
    }
  }
  if (unregister) LeavePaused();
  _DestroyViewpoints();
  _ambiance = nullptr;
  _effects = nullptr;
  _busy = false;
  _status = Idle;
}

// The handler was given up at the pause, so the ray tracer is fetched from its factory again to
// take this off its users. _factoryName must still be the name it was paused under.
void QORVisSupportRayTracer::LeavePaused() {
  if (!std::exchange(_isPaused, false)) return;
  const auto paused = FindRayTracer(_factoryName);
  if (!paused) return;
  paused->SetPausableMode(true);
  paused->RemoveUser(this);
}

void QORVisSupportRayTracer::_DestroyViewpoints() {
  _views.clear();
}

void QORVisSupportRayTracer::SetFakeMode(const IVisTexturePtr& picture) {
  _DestroyRayTracer(false);
  _rayTracer = QORHandler<QORVisRayTracer>::Adopt(new FixedPictureRayTracer(picture));
  // A pending change would otherwise make the next UpdateRayTracer replace the fixed picture.
  _recreate = false;
  _properties.staticQuality.Reset();
  _properties.dynamicQuality.Reset();
  _properties.usage = Properties::BatchPreview;
  _properties.interactive = true;
  _properties.option = _properties.noAmbiance = _properties.transition = false;
}

void QORVisSupportRayTracer::AssociateViewer(QOR3DViewer* viewer) {
  if (_rayTracer) _rayTracer->SetViewer(viewer);
}

// Its properties.

void QORVisSupportRayTracer::_UpdateHardwareProperties(Properties::Hardware& hardware) {
  const Settings::eHardwareMode mode = Settings::QORGetHardwareMode();
  // Any other mode leaves the value as it was.
  if (mode == Settings::FirstHardware || mode == Settings::SecondHardware) hardware.mode = mode;
  hardware.distributed = Settings::QORGetDistributedRendering() != 0;
  hardware.hostName = Settings::QORGetHostnameValue();
  hardware.port = Settings::QORGetPortValue();
  hardware.localHostName = Settings::QORGetLocalHostnameValue();
  hardware.compression = Settings::QORGetEnableCompression() != 0;
  // With compression off the ratio is 0, so that changing the unused setting doesn't make the
  // hardware properties differ in UpdateProperties.
  hardware.compressionRatio = hardware.compression ? Settings::QORGetCompressionRatio() : 0;
}

void QORVisSupportRayTracer::TakeViewModeProperties(QORSupport& support) {
  l_QORSupport& letter = support.GetLetter();
  _UpdateHardwareProperties(_properties.hardware);
  const QORVisInfiniteEnvironment* const environment = letter.GetResultInfEnv();
  _properties.noAmbiance =
      !environment || environment->GetInternalType() != QORVisInfiniteEnvironment::Ambiance;
  // Stays set once it was true, even if an ambiance follows.
  _properties.noAmbianceSeen |= _properties.noAmbiance;

  const auto take = [&letter](Quality& quality, VisQuality::RenderMode mode, bool on) {
    VisQualityData data;
    letter.GetCurrentQuality(mode, data);
    quality.state = on ? Quality::On : Quality::Off;
    quality.resolutionScale = data.DownsamplingFactor;
  };
  take(_properties.staticQuality, VisQuality::GIStatic, true);
  take(_properties.dynamicQuality, VisQuality::GIDynamic,
       Settings::QORGetDynamicMode() != Settings::DynamicOff);

  _properties.usage = Properties::ViewMode;
  _properties.transition = _properties.interactive = true;
  _properties.transitionFrames = Settings::QORGetTransitionFrames();
  // Zero means no limit, see ComputeProgressively.
  _properties.timeLimit = 0;
  if (_properties.hardware.distributed &&
      Settings::QORGetDistributedRenderingMode() != Settings::NotDistributed)
    _properties.interactive = _properties.noAmbiance = false;
}

// The named mode wins over the view mode, and the batch preview is laid over either of them last.
// The former properties are kept to tell the ray tracer and the support only about what really
// changed.
void QORVisSupportRayTracer::UpdateProperties(QORSupport& support, bool force) {
  if (!IsActivated() && !_batchPreview) return;
  const Properties former = _properties;
  if (_clapMode) {
    _UpdateHardwareProperties(_clapProperties.hardware);
    _properties = _clapProperties;
  } else if (_viewMode) {
    TakeViewModeProperties(support);
  }
  if (_batchPreview) {
    _properties.usage = Properties::BatchPreview;
    _properties.interactive = true;
    _properties.noAmbiance = false;
  }
  _properties.Update();

  if (_rayTracer && (force || _properties.hardware != former.hardware))
    _rayTracer->UpdateHarwareProperties(_properties.hardware);
  // Passes are rebuilt only for what decides on them. Going from 10 to 20 transition frames
  // changes nothing here, going from 0 to 10 does.
  if (IsActivated() && (GetPassProperties(_properties) != GetPassProperties(former) ||
                        HasTransition(_properties) != HasTransition(former)))
    support.SetUpdatePassAlgoFlag(1);
}

void QORVisSupportRayTracer::SetBatchPreviewMode(QORSupport& support, unsigned width, unsigned height) {
  if (_batchPreview && _batchSize[0] == width && _batchSize[1] == height) return;
  _batchPreview = true;
  _batchSize[0] = width, _batchSize[1] = height;
  UpdateProperties(support);
  support.SetUpdateSpritesMapsFlag(1);
  support.SetUpdatePassAlgoFlag(1);
}

void QORVisSupportRayTracer::UnsetBatchPreviewMode(QORSupport& support) {
  // Cleared before UpdateProperties runs, which would lay the preview values over the properties
  // again.
  if (!std::exchange(_batchPreview, false)) return;
  UpdateProperties(support);
  support.SetUpdateSpritesMapsFlag(1);
  support.SetUpdatePassAlgoFlag(1);
}

bool QORVisSupportRayTracer::GetBatchPreviewMode(unsigned& width, unsigned& height) const {
  width = _batchSize[0], height = _batchSize[1];
  return _batchPreview;
}

// The start of a picture.

void QORVisSupportRayTracer::StartPicture(bool deferred, const Quality& quality, QORSupport& support,
                                          const VisSubSupportData& subSupport) {
  QORHandler<QOR3DViewpoint> first;
  Viewpoints traced;
  for (QORViewpoint* const any : support.GetListOfViewpoint()) {
    QOR3DViewpoint* const viewpoint = QOR3DViewpoint::AsMain(any);
    // Gives the scene, even if this viewpoint itself isn't traced.
    if (!first) first = viewpoint;
    if (viewpoint && (deferred || !viewpoint->GetSpriteUpToDate())) traced.emplace_back(viewpoint);
  }
  _rayTracer->StopComputation();
  // Another support, or none, was served before. What this one has told earlier may have been
  // replaced since, so the flags are set, and the remembered ambiance and effects are dropped to
  // keep HandOver from finding them equal.
  if (std::exchange(_rayTracer->_served, this) != this) {
    _rayTracer->SetSupport(&support);
    _rayTracer->UpdateHarwareProperties(_properties.hardware);
    _geometryInvalid = _ambianceInvalid = _qualityInvalid = true;
    _ambiance = nullptr;
    _effects = nullptr;
  }
  const uint64_t materials = QORGraphRevision::Materials.Get();
  // The revision is kept at the ray tracer and not here, because what counts is the state of the
  // materials that it got last, from whichever support.
  _geometryInvalid |= std::exchange(_rayTracer->_materials, materials) != materials;
  _rayTracer->SetProperties(_properties);
  _RefreshQuality(support);
  _RefreshAmbiance(support);
  _rayTracer->SceneModified();
  _RefreshGeometry(first);
  _RefreshViewpoints(traced, quality, support, subSupport);
  _RefreshGround(support);
  _stepCount = 0;
  _startTime = GetTimeInMilliseconds();
  _rayTracer->StartComputation();
}

void QORVisSupportRayTracer::_RefreshQuality(QORSupport& support) {
  VisQualityData quality;
  support.GetLetter().GetCurrentQuality(VisQuality::GIStatic, quality);
  // The exchange comes first, so the flag is cleared even if the values differ. An invalid flag
  // forces the update although the values are the same.
  if (!std::exchange(_qualityInvalid, false) && quality.HasSameValues(_quality)) return;
  _quality = quality;
  _rayTracer->UpdateQuality(_quality.CorvanePrecise);
}

void QORVisSupportRayTracer::_RefreshAmbiance(QORSupport& support) {
  l_QORSupport& letter = support.GetLetter();
  letter.GetResultInfEnv();  // a pending change makes the ambiance invalid
  // The texels are compared by hash, as equality of ambiances doesn't see them. Dropping the
  // remembered one makes HandOver tell it again.
  if (_ambiance && HashTexels(*_ambiance) != _ambianceTexels) _ambiance = nullptr, _ambianceInvalid = true;
  if (!std::exchange(_ambianceInvalid, false)) return;
  const QORVisAmbiance* const ambiance = letter.GetResultAmbiance();
  _ambianceFollowsGeometry =
      !ambiance && (letter.IsEnvironmentActivated(QORVisInfiniteEnvironment::AutomaticPlanePosition) ||
                    letter.IsEnvironmentActivated(QORVisInfiniteEnvironment::AutomaticPlaneSize) ||
                    letter.IsEnvironmentActivated(QORVisInfiniteEnvironment::DefaultLights));
  if (ambiance) return HandOver(ambiance, const_cast<QORVisPostEffects*>(letter.GetResultPostEffects()));
  const bool keepMaps = _clapFactoryName != "QORNeuRayTracerFactory";
  // The generated objects are temporaries that live until the call returns, which is long enough,
  // since HandOver keeps clones.
  HandOver(
      QORHandler<QORVisAmbiance>::Adopt(QORVisAmbianceTranslator::Generate(support, keepMaps, true)),
      QORHandler<QORVisPostEffects>::Adopt(QORVisAmbianceTranslator::GeneratePostEffects(support, true)));
}

// No effects are told, too: the ray tracer may have some.
void QORVisSupportRayTracer::HandOver(const QORVisAmbiance* ambiance, QORHandler<QORVisPostEffects> effects) {
  // Null leaves the ray tracer with the ambiance it has. Otherwise a clone of what was told is
  // kept, so that later changes of the original show up in the comparison.
  if (ambiance && (!_ambiance || *ambiance != *_ambiance)) {
    _ambiance = QORHandler<QORVisAmbiance>::Adopt(ambiance->Clone());
    _ambianceTexels = HashTexels(*ambiance);
    _rayTracer->UpdateAmbiance(*ambiance);
  }
  if (!effects) effects = QORHandler<QORVisPostEffects>::Adopt(QORVisPostEffects::Create());
  if (!effects || (_effects && *effects == *_effects)) return;
  _effects = QORHandler<QORVisPostEffects>::Adopt(effects->Clone());
  _rayTracer->UpdatePostEffects(*effects);
}

void QORVisSupportRayTracer::_RefreshGeometry(QOR3DViewpoint* viewpoint) {
  if (std::exchange(_geometryInvalid, false)) _rayTracer->SetScene(viewpoint ? viewpoint->GetBag() : nullptr);
}

// Told for each picture without a comparison, also if no ground was found; the defaults are then a
// normal along z and a radius of 0.
void QORVisSupportRayTracer::_RefreshGround(QORSupport& support) {
  bool found = false;
  QORMathPoint origin;
  QORMathVector normal(0, 0, 1);
  float radius = 0;
  support.GetLetter().ComputeResultGroundProperties(found, origin, normal, radius);
  _rayTracer->DefineEnvironmentPlane(found, QORMathPointf(origin), QORMathDirectionf(QORMathVectorf(normal)),
                                     radius);
}

bool QORVisSupportRayTracer::Camera::IsNear(const Camera& other) const {
  const auto near = [](const QORMathVectorf& a, const QORMathVectorf& b) {
    // The largest difference of a coordinate decides: 0.0005 still counts as the same place, 0.002
    // as a move.
    return std::max({std::abs(a.x - b.x), std::abs(a.y - b.y), std::abs(a.z - b.z)}) <= 0.001f;
  };
  return viewpoint == other.viewpoint && projection == other.projection &&
         std::ranges::equal(frame, other.frame, near);
}

void QORVisSupportRayTracer::_RefreshViewpoints(const Viewpoints& viewpoints, const Quality& quality,
                                                const QORSupport& support,
                                                const VisSubSupportData& subSupport) {
  _rayTracer->RemoveAllViewpoints();
  // Goes with RemoveAllViewpoints, as both lists have to keep the same numbering.
  _DestroyViewpoints();
  // Truncates: 1081 pixels at a scale of 0.5 give 540.
  const auto scale = [&quality](int pixels) { return static_cast<int>(pixels * quality.resolutionScale); };
  int stereoMode;
  float separation, supportWidth, supportHeight;
  support.GetStereoMode(&stereoMode, &separation);
  support.GetWidthAndHeight(supportWidth, supportHeight);

  std::vector<Camera> cameras;
  for (QOR3DViewpoint* const viewpoint : viewpoints) {
    int x, y, width, height;
    viewpoint->GetGLViewport(x, y, width, height);
    if (width <= 0 || height <= 0)
      width = static_cast<int>(supportWidth), height = static_cast<int>(supportHeight);
    Rectangle traced{};
    if (subSupport.IsSubSupport()) {
      float subX, subY, subWidth, subHeight;
      subSupport.GetSubSupportPositionAndSize(subX, subY, subWidth, subHeight);
      // Makes a position relative to the viewport and keeps it inside. For a viewport at 100 with
      // a width of 800, a sub support from 50 to 350 gives the columns 0 and 250; at a scale of
      // 0.5, 125 pixels are traced.
      const auto column = [&](float at) { return std::min(std::max(static_cast<int>(at) - x, 0), width); };
      const auto row = [&](float at) { return std::min(std::max(static_cast<int>(at) - y, 0), height); };
      traced = {scale(column(subX)), scale(row(subY)), scale(column(subX + subWidth) - column(subX)),
                scale(row(subY + subHeight) - row(subY))};
    }
    if (stereoMode > 0) {
      // Each eye becomes a view of its own, left before right, but both are entered under the main
      // viewpoint, by which the host asks for them.
      for (const QORVisEyeType side : {QORVisLeftEye, QORVisRightEye}) {
        const auto eye = QORHandler<QOR3DViewpoint>::Adopt(new QOR3DViewpoint);
        QORViewpointFactory::CreateStereoViewpoint(*eye, *viewpoint, side, stereoMode, separation);
        _AddViewpoint(support, *eye, *viewpoint, traced, scale(width), scale(height));
      }
    } else {
      _AddViewpoint(support, *viewpoint, *viewpoint, traced, scale(width), scale(height));
    }
    // The origin is made a vector, so that IsNear can compare all three members of the frame in
    // the same way.
    cameras.push_back({viewpoint,
                       {viewpoint->GetOrigin() - QORMathPointf(), viewpoint->GetSightDirection(),
                        viewpoint->GetUpDirection()},
                       viewpoint->GetProjectionType()});
  }
  const auto hasMoved = [](const Camera& now, const Camera& before) { return !now.IsNear(before); };
  // False only if there are as many cameras as before and each has moved. If one of two stands
  // still, or at the first picture with its empty list of former cameras, ComputeAtOnce waits for
  // the result.
  _waitsForResult = !std::ranges::equal(cameras, _cameras, hasMoved);
  _cameras = std::move(cameras);
}

void QORVisSupportRayTracer::_AddViewpoint(const QORSupport& support, const QOR3DViewpoint& eye,
                                           QOR3DViewpoint& viewpoint, const Rectangle& traced, int width,
                                           int height) {
  // The traced rectangle is empty without a sub support; a width or height of 0 is replaced by the
  // full one.
  _rayTracer->AddViewpoint(width, height, support.GetMMInSupportUnit(), support.GetRatioWH(), eye, traced.x,
                           traced.y, traced.width > 0 ? traced.width : width,
                           traced.height > 0 ? traced.height : height);
  _views.emplace_back().viewpoint = &viewpoint;
}

// Its steps.

int QORVisSupportRayTracer::Compute(bool deferred, bool dynamic, bool blocking, bool refresh,
                                    QORSupport& support, const VisSubSupportData& subSupport) {
  if (!_rayTracer) return 1;
  if (std::exchange(_busy, true)) return 0;
  const Quality quality = dynamic ? _properties.dynamicQuality : _properties.staticQuality;
  if (quality.state != Quality::On || HasFailed()) return GiveUp();
  if (!blocking && MustWait()) return 0;
  _rayTracer->SetMode(blocking ? QORVisRayTracer::Blocking : QORVisRayTracer::Progressive);
  _status = Working;
  _lastStepTime = GetTimeInMilliseconds();
  // Without a request for a refresh the picture under way goes on, unless the ray tracer meanwhile
  // served another support.
  if (refresh || _rayTracer->_served != this) StartPicture(deferred, quality, support, subSupport);
  const int complete = blocking ? ComputeAtOnce() : ComputeProgressively();
  if (complete) _status = Idle;
  return complete;
}

// A picture of another support that is under way comes first, as long as its host goes on with it.
bool QORVisSupportRayTracer::MustWait() const {
  // In milliseconds since the last step of the other support: after 300 this one still waits,
  // after 1200 it takes over, so a host that has stopped asking can't block the others.
  constexpr uint64_t Patience = 1000;
  const QORVisSupportRayTracer* const served = _rayTracer->_served;
  return served && served != this && served->_status == Working &&
         GetTimeInMilliseconds() - served->_lastStepTime < Patience;
}

bool QORVisSupportRayTracer::HasFailed() const {
  return _rayTracer && _rayTracer->ErrorOccured();
}

int QORVisSupportRayTracer::GiveUp() {
  _rayTracer->StopComputation();
  // Withdraws unfetched pictures, so the host isn't asked to show any of a computation that
  // failed.
  for (View& view : _views) view.refresh = NothingNew;
  _status = Idle;
  return 0;
}

int QORVisSupportRayTracer::ComputeProgressively() {
  // A step that doesn't name a view leaves -1, and then no texture is fetched and the step isn't
  // counted.
  int view = -1, part = -1;
  int complete = _rayTracer->ComputeStep(QORVisRayTracer::FinalPicture, &view, &part);
  if (!complete && HasFailed()) return GiveUp();
  // Running out of time counts as complete. A replay ignores the limit, as its result would
  // otherwise depend on the speed of the machine.
  if (_properties.timeLimit > 0 && !IsReplay() &&
      GetTimeInMilliseconds() - _startTime > _properties.timeLimit) {
    _rayTracer->StopComputation();
    complete = 1;
  }
  if (view >= 0 && view < std::ssize(_views) && part >= 0) {
    _UpdateTextureData(view);
    ++_stepCount;
  }
  return complete;
}

int QORVisSupportRayTracer::ComputeAtOnce() {
  static const bool framesInFlight = QORGetEnv("KVCORVANE_ENABLE_MULTI_FRAME_IN_FLIGHT") != nullptr;
  // Skips waiting only with the variable set, distributed rendering and all cameras moved. The
  // exchange sets the flag again, so that a further call for the same picture does wait.
  const bool waits =
      !(framesInFlight && _properties.hardware.distributed) || std::exchange(_waitsForResult, true);
  int view = -1, part = -1, complete;
  while (!(complete = _rayTracer->ComputeStep(QORVisRayTracer::FinalPicture, &view, &part))) {
    // Checked after each unfinished step, since a failed ray tracer might never report completion
    // and the loop would not end.
    if (HasFailed()) return GiveUp();
    if (!waits) return 0;
  }
  for (unsigned i = 0; i < _views.size(); ++i) _UpdateTextureData(i);
  return complete;
}

void QORVisSupportRayTracer::_UpdateTextureData(unsigned index) {
  View& view = _views[index];
  view.refresh = NewPicture;
  view.texture = _rayTracer->GetResultTexturePtr(index);
  if (view.texture) {
    // Otherwise GetResultTexture would go on giving the pixels of an older picture.
    view.data = nullptr;
    return;
  }
  if (QORVisuTextureData* const data =
          _rayTracer->GetResultTextureData(QORVisRayTracer::FinalPicture, index, 0))
    view.data = QORHandler<QORVisuTextureData>::Adopt(data);
  // If the ray tracer gave no new data, the former ones are still there and used again.
  if (view.data) view.texture = MakeTexture(*view.data);
}

// Its results.

void QORVisSupportRayTracer::GiveViewpointIDToRefresh(const QORViewpoint* viewpoint, int views[2],
                                                      ERefreshMode modes[2]) const {
  views[0] = views[1] = -1;
  modes[0] = modes[1] = NothingNew;
  for (int i = 0, found = 0; i < std::ssize(_views) && found < 2; ++i) {
    if (_views[i].viewpoint.Get() != viewpoint || _views[i].refresh == NothingNew) continue;
    views[found] = i;
    modes[found++] = _views[i].refresh;
  }
}

void QORVisSupportRayTracer::SetViewpointRefreshed(int view) {
  if (view >= 0 && view < std::ssize(_views)) _views[view].refresh = NothingNew;
}

bool QORVisSupportRayTracer::IsVisuRefreshNecessary() const {
  // One view that was just added or has been refreshed already makes this false. Without any views
  // it is true.
  return std::ranges::all_of(_views, [](const View& view) { return view.refresh == NewPicture; });
}

QOR3DViewpoint* QORVisSupportRayTracer::GetViewpoint(unsigned view) const {
  return view < _views.size() ? _views[view].viewpoint.Get() : nullptr;
}

IVisTexturePtr QORVisSupportRayTracer::GetResultTexturePtr(unsigned view) const {
  return view < _views.size() ? _views[view].texture : IVisTexturePtr();
}

QORVisuTextureData* QORVisSupportRayTracer::GetResultTexture(unsigned view, bool) const {
  QORVisuTextureData* const data = view < _views.size() ? _views[view].data.Get() : nullptr;
  // The caller gets a reference of its own and has to release it. Null if the picture came as a
  // texture.
  if (data) data->AddRef();
  return data;
}

// With 5 counted steps of 20 transition frames the ratio is 0.25, before the weight. A transition
// without frames takes the ratio of the ray tracer, and none at all gives 1. The limit of 1 is
// applied after the weight, so a weight above 1 just gets there sooner.
float QORVisSupportRayTracer::GetWeightedComputingRatio(unsigned view) const {
  float ratio = 1;
  if (HasTransition(_properties))
    ratio = static_cast<float>(_stepCount) / static_cast<float>(_properties.transitionFrames);
  else if (_properties.transition)
    ratio = _rayTracer ? _rayTracer->GetComputingRatio(QORVisRayTracer::FinalPicture, view, 0) : 0;
  return std::min(1.f, ratio * _weightedRatio);
}

IVisTexturePtr QORVisSupportRayTracer::GenerateOutputTexturePtr(QORViewpoint* viewpoint, int width,
                                                                int height) {
  if (!viewpoint || !IsActivated()) return {};
  // A reference into the map, so the assignments below store the texture for the next call. The
  // entry is created if the viewpoint has none.
  IVisTexturePtr& output = _outputs[viewpoint];
  if (width < 1 || height < 1) return output = IVisTexturePtr();
  unsigned size[3] = {};
  if (output) output->GetSize(size);
  // Without a texture the size is still 0 and never matches, as width and height are at least 1
  // here. The same size reuses the texture.
  if (size[0] != static_cast<unsigned>(width) || size[1] != static_cast<unsigned>(height))
    output = VisTextureFactory::CreateTextureGPUOnly(OutputFormat, width, height, 0);
  return output;
}

IVisTexturePtr QORVisSupportRayTracer::GetOutputTexturePtr(unsigned view) const {
  if (_outputs.empty()) return {};
  const auto found = _outputs.find(GetViewpoint(view));
  // A view without an output of its own gets the first one in the map.
  return (found != _outputs.end() ? found : _outputs.begin())->second;
}

void QORVisSupportRayTracer::UpdateVpList(QORSupport& support) {
  if (!std::exchange(_viewpointsInvalid, false)) return;
  const list<QORViewpoint>& viewpoints = support.GetListOfViewpoint();
  // Drops the textures of viewpoints that the support no longer lists; the others are kept and
  // reused.
  std::erase_if(_outputs, [&](const auto& output) {
    return std::ranges::find(viewpoints, output.first) == viewpoints.end();
  });
}
