// The settings of a support, and what a change of them brings about.

#include <cstring>
#include <utility>

#include "Math/QORMathPlane.h"
#include "Math/QORTolerance.h"
#include "System/QORCheck.h"
#include "base/QORVizDisplayContext.h"
#include "environment/QORVisInfiniteEnvironmentStack.h"
#include "filters/QORVisContextFilter.h"
#include "graph/QORGraphicAttributeSet.h"
#include "graph/QORVizViewModes.h"
#include "materials/QORGraphicMaterial.h"
#include "settings/QORGeomVisuTessSetting.h"
#include "support/QORColorMap.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"

// What the next frame must do anew.

void QORSupport::SetUpdatePassAlgoFlag(short flag) {
  // While the lock holds, the request is dropped for the slaves too, and nothing is kept for when
  // it ends.
  if (_updatePassAlgoLock) return;
  _updatePassAlgoFlag = flag;
  // A zero clears the flag of this support alone. Any other value also makes the sprites stale and
  // goes down to the slaves, where each obeys its own lock.
  if (!flag) return;
  SetUpdateSpritesMapsFlag(1);
  ForEachSlave([flag](QORSupport& slave) { slave.SetUpdatePassAlgoFlag(flag); });
}

void QORSupport::InvalidatePicture() {
  SetUpdatePassAlgoFlag(1);
  // Not redundant: under the lock the call above returns before it reaches the sprites, and this
  // one still marks them.
  SetUpdateSpritesMapsFlag(1);
}

void QORSupport::ChangeSetting(int& setting, int value) {
  // The value is stored first and then compared with the one it replaced, so setting the same mode
  // twice leaves the sprites as they are.
  if (std::exchange(setting, value) != value) SetUpdateSpritesMapsFlag(1);
}

// Sprites.

void QORSupport::ActivateSprites(int on) {
  _letter->ActivateSprites(on);
}

int QORSupport::AreSpritesActivated() const {
  return _letter->AreSpritesActivated();
}

void QORSupport::ForceSpritesActivation(int on) {
  _letter->ForceSpritesActivation(on);
}

void QORSupport::ForceSpritesDeactivation(int on) {
  _letter->ForceSpritesDeactivation(on);
}

void QORSupport::SetStayReadyForSpriteFlag(short on) {
  _letter->SetStayReadyForSpriteFlag(on);
}

void QORSupport::SetUpdateSpritesMapsFlag(short flag) {
  _letter->SetUpdateSpritesMapsFlag(flag);
}

// Colours, light and materials.

void QORSupport::SetBackgroundColor(float red, float green, float blue) {
  // The environments are asked first. The colour goes to the colour map only if there are none or
  // they decline, but the change is told in both cases.
  if (!_environments || !_environments->SetBackgroundColor(red, green, blue))
    _colorMap->SetColor(QORColorBackground, red, green, blue);
  _letter->TellChange(QORSupportChange::Background);
}

void QORSupport::GetBackgroundColor(float* red, float* green, float* blue) const {
  _colorMap->GetColor(QORColorBackground, red, green, blue);
}

void QORSupport::SetGlobalAmbientLight(float red, float green, float blue) {
  if (!_environments || !_environments->SetGlobalAmbientLight(red, green, blue))
    _settings.ambientLight = {red, green, blue};
  _letter->TellChange(QORSupportChange::AmbientLight);
}

void QORSupport::GetGlobalAmbientLight(float* red, float* green, float* blue) const {
  if (!red || !green || !blue) return;
  // The stored light is scaled, not replaced, so it survives being switched off: 0.4 with
  // activation 0 reads as 0, and as 0.4 again once activation is 1.
  const float activation = static_cast<float>(_settings.ambientActivation);
  *red = _settings.ambientLight[0] * activation;
  *green = _settings.ambientLight[1] * activation;
  *blue = _settings.ambientLight[2] * activation;
}

void QORSupport::SetAmbientActivation(unsigned on) {
  if (!_environments || !_environments->SetAmbientActivation(on))
    _settings.ambientActivation = static_cast<int>(on);
  _letter->TellChange(QORSupportChange::AmbientLight);
}

void QORSupport::SetGraphicMaterial(QORGraphicMaterial* material) {
  // The environments are asked even when the material is the one already held. If they take it,
  // the support's own material stays and no change is told from here.
  if ((_environments && _environments->SetSupportMaterial(material)) || material == _graphicMaterial) return;
  _graphicMaterial = material;
  _letter->UpdateDefaultMaterialApplication();
  _letter->TellChange(QORSupportChange::Materials);
}

void QORSupport::ResetGraphicMaterial() {
  SetGraphicMaterial(nullptr);
}

void QORSupport::SetDefaultFxMaterial(QORGraphicMaterial* material) {
  _defaultFxMaterial = material;
}

void QORSupport::SetDefaultMaterialProperties(float ambient, float diffuse, float specular) {
  _settings.defaultMaterialProperties = {ambient, diffuse, specular};
  _letter->TellChange(QORSupportChange::Materials);
}

void QORSupport::GetDefaultMaterialProperties(float& ambient, float& diffuse, float& specular) const {
  ambient = _settings.defaultMaterialProperties[0];
  diffuse = _settings.defaultMaterialProperties[1];
  specular = _settings.defaultMaterialProperties[2];
}

void QORSupport::SetCustomRenderingStyle(QORVisRenderingStyleSet* style) {
  _letter->SetCustomRenderingStyle(style);
  _letter->TellChange(QORSupportChange::Drawing);
}

// Lines.

void QORSupport::SetDisplayContext(QORVizDisplayContext* context) {
  _settings.displayContext = context;
}

void QORSupport::SetLinetypeTable(const int counts[LinetypeCount],
                                  const float lengths[LinetypeCount][MaxDashes]) {
  // The sizes come from the members, because an array parameter is really a pointer and its sizeof
  // would be that of a pointer. The caller must supply full tables, as both are copied whole.
  std::memcpy(_settings.dashCounts, counts, sizeof _settings.dashCounts);
  std::memcpy(_settings.dashes, lengths, sizeof _settings.dashes);
  _letter->TellChange(QORSupportChange::Drawing);
}

void QORSupport::GetLinetypeTable(int counts[LinetypeCount], float lengths[LinetypeCount][MaxDashes]) const {
  std::memcpy(counts, _settings.dashCounts, sizeof _settings.dashCounts);
  std::memcpy(lengths, _settings.dashes, sizeof _settings.dashes);
}

// Ways to draw.

void QORSupport::SetViewMode(int bits, int on) {
  SetUpdateSpritesMapsFlag(1);
  // The mode before this call is kept even if the call changes nothing; the ray tracing step
  // compares against it and may store it.
  const int former = _settings.previousViewMode = _settings.viewMode;
  _settings.viewMode = QORVizGetValidViewerViewMode(bits, on, former);
  // This may rewrite the view mode, so it has to come before the hidden line test and the polygon
  // mode, which read the final result.
  if (_letter->IsRTVMEnabled()) FollowRayTracingViewMode();
  // The exclusive or leaves just the bits that differ, so the passes are redone when hidden lines
  // go on or off and not for other bits.
  if ((_settings.viewMode ^ former) & QORViewHiddenLines) SetUpdatePassAlgoFlag(1);
  _settings.polygonMode = ViewMode(QORViewPolygons) != 0;
  _letter->UpdateDefaultMaterialApplication();
}

// Ray tracing pushes other bits out of the view mode; they come back when it ends.
void QORSupport::FollowRayTracingViewMode() {
  int& mode = _settings.viewMode;
  const bool was = _settings.previousViewMode & QORViewRayTracing, is = mode & QORViewRayTracing;
  // The previous mode is stored because the new one may already have lost the bits that must come
  // back.
  if (is && !was) _letter->StoreViewModeForRayTracing(_settings.previousViewMode);
  if (was && !is) {
    // Each listed bit that differs from the stored mode is set back on its own, starting from the
    // mode the step before left. With 0x81 stored and 0x88 now, 0x1 is switched on and 0x8 off,
    // while 0x80 agrees and is skipped. Bits outside the list stay as the new mode has them.
    const int stored = _letter->GetStoreViewModeForRayTracing();
    for (const int bit : {0x1, 0x80, 0x8, 0x20, 0x10, 0x800, 0x4000}) {
      if ((mode ^ stored) & bit) mode = QORVizGetValidViewerViewMode(bit, (stored & bit) != 0, mode);
    }
  }
  // The mode is read again here, after the bits have been restored, and the letter is told on each
  // call, not just when ray tracing starts or ends.
  _letter->ActivateRayTracingViewMode(ViewMode(QORViewRayTracing) != 0);
}

void QORSupport::SetViewModeContextualFilter(QORVisContextFilter* filter) {
  _viewModeFilter = filter;
  _letter->SetHasViewModeContextualFilter(filter != nullptr);
}

void QORSupport::SetStereoMode(int mode, float value) {
  _settings.stereoMode = mode;
  _settings.stereoValue = value;
  InvalidatePicture();
}

void QORSupport::GetStereoMode(int* mode, float* value) const {
  if (!mode || !value) return;
  *mode = _settings.stereoMode;
  *value = _settings.stereoValue;
}

void QORSupport::SetOcclusionMode(short mode) {
  if (std::exchange(_occlusionMode, mode) != mode) SetUpdatePassAlgoFlag(1);
}

short QORSupport::GetOcclusionMode() const {
  constexpr float SmallestSide = 128;
  const Area& area = _settings.area;
  // The stored mode is only masked, so it returns when stereo ends or the area grows. Both sides
  // need at least 128: an area of 128 by 128 keeps the mode, one of 127 by 500 gives 0.
  return _settings.stereoMode || area.width < SmallestSide || area.height < SmallestSide ? 0 : _occlusionMode;
}

void QORSupport::SetWireframeMode(short mode) {
  if (std::exchange(_wireframeMode, mode) != mode) SetUpdatePassAlgoFlag(1);
}

void QORSupport::SetLogicalOperation(int operation) {
  ChangeSetting(_settings.logicalOperation, operation);
}

void QORSupport::SetTransparencyMode(int mode) {
  ChangeSetting(_settings.transparencyMode, mode);
}

void QORSupport::SetFogMode(int mode) {
  ChangeSetting(_settings.fogMode, mode);
}

void QORSupport::SetBackground3DViewMode(int mode) {
  ChangeSetting(_settings.background3DViewMode, mode);
  // The slaves are told even if nothing changed here, which brings a slave with a different mode
  // back in line.
  ForEachSlave([mode](QORSupport& slave) { slave.SetBackground3DViewMode(mode); });
}

void QORSupport::Set2DLayoutPrintMode(int mode) {
  // Indexed by the mode: 0 gives a value with all bits set, 1 gives 5 and 2 gives 6. Other modes
  // leave the layer type alone.
  constexpr unsigned layers[] = {~0u, 5, 6};
  if (mode >= 0 && mode < 3) _settings.displayLayerType = layers[mode];
}

// Highlight.

void QORSupport::SetHighlightMode(unsigned mode, unsigned gate) {
  // A call with a gate of 0 is heard whatever the gate's state, and shuts it. A call with another
  // gate is heard only while it is open, so after SetHighlightMode(1, 0) a SetHighlightMode(2, 1)
  // is ignored as long as it stays shut.
  if (mode >= 4 || (gate && !_settings.highlightGateOpen)) return;
  _settings.highlightMode = mode;
  _settings.highlightGateOpen = gate & 1;
}

const QORVisHighlightRenderingData& QORSupport::GetHighlightRenderingData() const {
  return _letter->GetHighlightRendering(0);
}

bool QORSupport::IsHighlightPlain(bool furtive) const {
  // Without advanced highlights the answer is yes, whatever the stored rendering says.
  return !HasAdvancedHighlights() || _letter->GetHighlightRendering(furtive).IsPlain();
}

void QORSupport::ActivateAdvancedHighlight(unsigned on, const QORVisAdvancedHighlightData& data) {
  QORVisHighlightRenderingData highlight = data;
  // Switching off forces the plain highlight and drops the advanced one, whatever the flags. When
  // on, the flags decide separately: with both set, plain is on and the advanced part is left as
  // given.
  if (!on || data.flags & QORVisAdvancedHighlightData::PlainAllowed) highlight.plain = 1;
  if (!on || !(data.flags & QORVisAdvancedHighlightData::AdvancedAllowed)) highlight.DeactivateAdvanced();
  _letter->SetHighlightRendering(0, highlight);
}

bool QORSupport::IsAdvancedHighlightActivated() const {
  return GetHighlightRenderingData().IsAdvanced();
}

void QORSupport::UpdateHighlightColors() {
  // The colour is computed on a copy and handed back through the setter, since the getter gives
  // read-only access.
  QORVisHighlightRenderingData highlight = GetHighlightRenderingData();
  highlight.ComputeHighlightColor();
  _letter->SetHighlightRendering(0, highlight);
}

// Quality.

void QORSupport::SetSagPrecision(float sag) {
  _settings.sagPrecision = sag;
  // Each slave runs this same method, so the value reaches the slaves of slaves as well.
  ForEachSlave([sag](QORSupport& slave) { slave.SetSagPrecision(sag); });
}

void QORSupport::SetCullingPrecision(int pixels) {
  SetCullingPrecisionf(static_cast<float>(pixels));
}

void QORSupport::SetCullingPrecisionf(float pixels) {
  _settings.cullingPrecision = pixels;
  ForEachSlave([pixels](QORSupport& slave) { slave.SetCullingPrecisionf(pixels); });
}

void QORSupport::SetCullVanishingRatio(float ratio) {
  _settings.cullVanishingRatio = ratio;
  ForEachSlave([ratio](QORSupport& slave) { slave.SetCullVanishingRatio(ratio); });
}

void QORSupport::UseTimer(int use) {
  // Both precisions are saved on each call, also on one that stops the timer, so the saved pair is
  // that of the latest call.
  _savedSagPrecision = _settings.sagPrecision;
  _savedCullingPrecision = _settings.cullingPrecision;
  _useTimer = use;
}

void QORSupport::SetDynamicRenderingQuality(const QORVisDynamicRenderingQualityData& quality) {
  // Decided before the letter takes the new quality, which would hide the difference. A support
  // still on the default counts as changed even when the values are equal, since it now has a
  // quality of its own.
  const bool changes =
      _letter->IsDefaultDynamicRenderingQuality() || quality != _letter->GetDynamicRenderingQuality();
  _letter->SetDynamicRenderingQuality(quality);
  if (!changes) return;
  InvalidInfiniteEnv(0);
  _letter->UpdateIntrospection();
  _letter->ComputeDeferredDraw();
  SetUpdatePassAlgoFlag(1);
}

// Anti-aliasing.

void QORSupport::SetAntiAliasingMode(int mode) {
  ChangeSetting(_settings.antiAliasingMode, mode);
}

void QORSupport::GetAntiAliasingInfo(VisAntialiasingInfo& info) const {
  _letter->GetAntiAliasingInfo(info);
}

void QORSupport::SetAntiAliasingInfo(const VisAntialiasingInfo& info) {
  _letter->SetAntiAliasingInfo(info);
}

unsigned QORSupport::GetAAFactor() const {
  return _letter->GetAAFactor();
}

void QORSupport::SetAAFactor(unsigned factor) {
  _letter->SetAAFactor(factor);
}

void QORSupport::SetNbJitteringSamples(int count) {
  // The count becomes the anti-aliasing factor, which is unsigned: a negative one would turn into
  // a huge factor. Zero is accepted and switches anti-aliasing off.
  if (count < 0 || count == GetNbJitteringSamples()) return;
  SetAAFactor(static_cast<unsigned>(count));
  _letter->ComputeDeferredDraw();
}

unsigned QORSupport::IsAAEnable() const {
  return _letter->IsAAEnable();
}

unsigned QORSupport::Is_Super_Sampling_FSAA(unsigned& factor) const {
  // The factor is written even when the answer is 0; a factor of 4 answers 1.
  factor = GetAAFactor();
  return IsAAEnable();
}

unsigned QORSupport::IsAAEnabledOnSSAO() const {
  return _letter->IsAAEnabledOnSSAO();
}

void QORSupport::SetAAOnSSAO(unsigned on) {
  _letter->SetAAOnSSAO(on);
}

// Size.

void QORSupport::GetWidthAndHeight(float& width, float& height) const {
  width = _settings.area.width;
  height = _settings.area.height;
}

void QORSupport::SetWidthAndHeight(float width, float height) {
  _settings.area.width = width;
  _settings.area.height = height;
}

void QORSupport::GetInnerWidthAndHeight(float& width, float& height) const {
  width = _innerArea.width;
  height = _innerArea.height;
}

void QORSupport::SetInnerWidthAndHeight(float width, float height) {
  _innerArea.width = width;
  _innerArea.height = height;
}

void QORSupport::GetScale(float& x, float& y) const {
  x = _scale[0];
  y = _scale[1];
}

int QORSupport::GetFullScreenParameter(int* x, int* y, int* width, int* height) const {
  if (!x || !y || !width || !height) return 0;
  *x = _fullScreen[0];
  *y = _fullScreen[1];
  *width = _fullScreen[2];
  *height = _fullScreen[3];
  return 1;
}

void QORSupport::ComputeVideoSize() {
  // There is no screen to measure; a driver that has one knows better.
  SetMMInSupportUnit(3.6f);
  SetRatioWH(1);
}

void QORSupport::ComputePointToPixelScale() {
  const float scale = QORGetDisplayerPointToPixelScale();
  // Both bounds are included: 1.5 is kept, while 0 and 12 become 1. A NaN fails both comparisons
  // and so gives 1 too.
  _settings.pointToPixelScale = scale >= 0.01f && scale <= 10 ? scale : 1;
}

float QORSupport::GetLargeScreenRatio() const {
  const float millimetres = _settings.area.height / _settings.area.pixelsPerMM;
  for (QORViewpoint* const viewpoint : _viewpoints) {
    // Declared inside the loop so that eyes found for one viewpoint are not taken for those of the
    // next.
    QOR3DViewpoint *left = nullptr, *right = nullptr;
    if (QOR3DViewpoint* const main = QOR3DViewpoint::AsMain(viewpoint)) main->GetStereoViewpoint(left, right);
    // The first viewpoint with both eyes decides. A height of 4800 at 2 pixels per millimetre is
    // 2400 mm and gives 8; exactly 2000 mm still gives 1.
    if (left && right) return millimetres > 2000 ? millimetres / 300 : 1;
  }
  return 1;
}

// Planes. They are handed in and out as plain floats.

static_assert(sizeof(QORMathPointf) == 3 * sizeof(float) && sizeof(QORMathDirectionf) == 3 * sizeof(float));

void QORSupport::AddClippingPlane(int count, float* points, float* normals, int mode) {
  if (!QORCheckTrue(count >= 0 && count <= MaxPlanes, "a support is cut by six planes at most")) return;
  // The environments hear of the new planes before the held ones change, and also when the planes
  // are being removed.
  if (_environments) _environments->InvalidClipping(*this, count, points, normals);
  if (count == 0) {
    // This leaves the mode and the activation flag alone; RemoveClippingPlane resets those itself.
    _clippingPlanes.count = 0;
    return;
  }
  if (!points || !normals) return;
  // The new set is built aside and then replaces the old one as a whole; planes are not added to
  // those already held.
  Planes planes;
  for (int i = 0; i < count; ++i) {
    const QORMathVectorf normal(normals + 3 * i);
    // Written as a negation so that a normal with NaN is dropped along with one of no length. The
    // rest close up: if the second of three is dropped, the third takes index 1 and the count is
    // 2.
    if (!(normal.Norm() > QORGetDefaultTolerance().GetResolution())) continue;
    planes.points[planes.count] = QORMathPointf(points + 3 * i);
    // Assigned through the vector base, so the normal keeps the length it was given. The count
    // goes up only here, after the point has gone into the same slot.
    static_cast<QORMathVectorf&>(planes.normals[planes.count++]) = normal;
  }
  _clippingPlanes = planes;
  _clippingMode = mode;
  _letter->SetGlobalClippingPlanesActivationFlag(true);
}

void QORSupport::RemoveClippingPlane() {
  AddClippingPlane(0, nullptr, nullptr, 0);
  _clippingMode = 0;
  _letter->SetGlobalClippingPlanesActivationFlag(false);
}

int QORSupport::GetClippingPlaneInfo(QORMathPointf** points, QORMathDirectionf** normals) const {
  // What is handed out points into the support's own arrays, so it follows later changes; only as
  // many entries as the returned count are meaningful.
  if (!points || !normals) return 0;
  *points = const_cast<QORMathPointf*>(_clippingPlanes.points);
  *normals = const_cast<QORMathDirectionf*>(_clippingPlanes.normals);
  return _clippingPlanes.count;
}

void QORSupport::SetBoxPointAndNormal(int count, const float* points, const float* normals) {
  Planes& box = _settings.box;
  // A box has all its planes or none: any other count, or a missing array, empties it and the loop
  // does not run.
  box.count = count == MaxPlanes && points && normals ? MaxPlanes : 0;
  for (int i = 0; i < box.count; ++i) {
    box.points[i] = QORMathPointf(points + 3 * i);
    static_cast<QORMathVectorf&>(box.normals[i]) = QORMathVectorf(normals + 3 * i);
  }
}

// Both arguments must be valid, as they are written without a test, and no count comes back to
// tell an empty box.
void QORSupport::GetBoxPointAndNormal(QORMathPointf** points, QORMathDirectionf** normals) const {
  *points = const_cast<QORMathPointf*>(_settings.box.points);
  *normals = const_cast<QORMathDirectionf*>(_settings.box.normals);
}

// Whoever got the held plane may keep pointing at it.
static void Store(std::unique_ptr<QORMathPlane>& held, const QORMathPlane& plane) {
  if (held)
    *held = plane;
  else
    held = std::make_unique<QORMathPlane>(plane);
}

// It has a view mode of its own.
void QORSupport::SetSeeThruMode(unsigned mode) {
  // Only the lowest bit counts: 3 switches it on, 2 switches it off.
  _seeThruMode = mode & 1;
  _letter->UpdateDefaultMaterialApplication();
}

void QORSupport::SetSeeThruPlane(QORMathPlane* plane) {
  if (plane) Store(_seeThruPlane, *plane);
}

void QORSupport::Set2DMode(QORVis2DModeType mode) {
  if (std::exchange(_2DMode, mode) == mode) return;
  // Destroys the held plane, so pointers to it end here, and the next plane set counts as new even
  // if it equals the old one.
  if (mode == QORVis2DModeOff) _2DModePlane.reset();
  SetUpdateSpritesMapsFlag(1);
  _letter->ForceFlagToUpdate(QORSupportUpdateWatcher::Shadows);
}

void QORSupport::Set2DModePlane(const QORMathPlane& plane) {
  // Only the normal and the origin are compared, so the same plane in space given with another
  // origin still marks sprites and shadows for update.
  if (_2DModePlane && static_cast<const QORMathVector&>(_2DModePlane->GetNormal()) == plane.GetNormal() &&
      _2DModePlane->GetOrigin() == plane.GetOrigin())
    return;
  Store(_2DModePlane, plane);
  SetUpdateSpritesMapsFlag(1);
  _letter->ForceFlagToUpdate(QORSupportUpdateWatcher::Shadows);
}
