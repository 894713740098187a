// The settings of a support, and what a change of them brings about.

#include <algorithm>
#include <cstring>

#include "Math/QORMathPlane.h"
#include "Math/QORTolerance.h"
#include "base/QORVizDisplayContext.h"
#include "drawing/QORGraphicsDriver.h"
#include "materials/QORGraphicMaterial.h"
#include "support/QORColorMap.h"
#include "support/QORSupport.h"
#include "support/QORVizViewModes.h"
#include "support/l_QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"

static constexpr int BackgroundColor = 254;

template <class Change>
void QORSupport::ForEachSlave(Change change) const {
  for (int i = 0; i < GetNbSlaveWindow(); ++i) {
    if (QORSupport* const slave = GetSlaveWindow(i)) change(*slave);
  }
}

template <class Object>
static void Hold(Object*& held, Object* object) {
  if (object) object->AddRef();
  if (held) held->Release();
  held = object;
}

void QORSupport::ChangeSetting(int& setting, int value) {
  if (setting == value) return;
  setting = value;
  SetUpdateSpritesMapsFlag(1);
}

// Passes of a frame.

void QORSupport::SetUpdatePassAlgoFlag(short flag) {
  if (_updatePassAlgoLock) return;
  _updatePassAlgoFlag = flag;
  if (!flag) return;
  SetUpdateSpritesMapsFlag(1);
  ForEachSlave([flag](QORSupport& slave) { slave.SetUpdatePassAlgoFlag(flag); });
}

void QORSupport::SetUpdateSpritesMapsFlag(short flag) {
  _letter->SetUpdateSpritesMapsFlag(flag);
}

int QORSupport::AreSpritesActivated() const {
  return _letter->AreSpritesActivated();
}

void QORSupport::Set2DLayoutPrintMode(int mode) {
  constexpr unsigned layers[] = {0xFFFFFFFFu, 5, 6};
  if (mode >= 0 && mode < 3) _displayLayerType = layers[mode];
}

// Colours, lights and materials.

void QORSupport::SetBackgroundColor(float red, float green, float blue) {
  SetUpdateSpritesMapsFlag(1);
  _colorMap->SetColor(BackgroundColor, red, green, blue);
}

void QORSupport::GetBackgroundColor(float* red, float* green, float* blue) const {
  _colorMap->GetColor(BackgroundColor, red, green, blue);
}

void QORSupport::SetGlobalAmbientLight(float red, float green, float blue) {
  SetUpdateSpritesMapsFlag(1);
  _ambientLight[0] = red;
  _ambientLight[1] = green;
  _ambientLight[2] = blue;
}

void QORSupport::GetGlobalAmbientLight(float* red, float* green, float* blue) const {
  if (!red || !green || !blue) return;
  *red = _ambientLight[0] * _ambientActivation;
  *green = _ambientLight[1] * _ambientActivation;
  *blue = _ambientLight[2] * _ambientActivation;
}

void QORSupport::SetAmbientActivation(unsigned on) {
  SetUpdateSpritesMapsFlag(1);
  _ambientActivation = on;
}

void QORSupport::SetDisplayContext(QORVizDisplayContext* context) {
  Hold(_displayContext, context);
}

void QORSupport::SetGraphicMaterial(QORGraphicMaterial* material) {
  Hold(_graphicMaterial, material);
}

void QORSupport::ResetGraphicMaterial() {
  SetGraphicMaterial(nullptr);
}

void QORSupport::SetDefaultMaterialProperties(float ambient, float diffuse, float specular) {
  _defaultMaterialProperties[0] = ambient;
  _defaultMaterialProperties[1] = diffuse;
  _defaultMaterialProperties[2] = specular;
}

void QORSupport::GetDefaultMaterialProperties(float& ambient, float& diffuse, float& specular) const {
  ambient = _defaultMaterialProperties[0];
  diffuse = _defaultMaterialProperties[1];
  specular = _defaultMaterialProperties[2];
}

// Ways to draw.

void QORSupport::SetViewMode(int bits, int on) {
  constexpr int hiddenLines = 0x10, outlines = 0x80;
  SetUpdateSpritesMapsFlag(1);
  const int former = _viewMode;
  _viewMode = QORVizGetValidViewerViewMode(bits, on, former);
  if ((_viewMode ^ former) & hiddenLines) SetUpdatePassAlgoFlag(1);
  _polygonMode = !_seeThruMode && _viewMode & outlines;
}

void QORSupport::SetStereoMode(int mode, float value) {
  _stereoMode = mode;
  _stereoValue = value;
  SetUpdatePassAlgoFlag(1);
  SetUpdateSpritesMapsFlag(1);
}

void QORSupport::GetStereoMode(int* mode, float* value) const {
  if (!mode || !value) return;
  *mode = _stereoMode;
  *value = _stereoValue;
}

void QORSupport::SetOcclusionMode(short mode) {
  if (mode != _occlusionMode) SetUpdatePassAlgoFlag(1);
  _occlusionMode = mode;
}

short QORSupport::GetOcclusionMode() const {
  return _stereoMode || _width < 128 || _height < 128 ? 0 : _occlusionMode;
}

void QORSupport::SetWireframeMode(short mode) {
  if (mode != _wireframeMode) SetUpdatePassAlgoFlag(1);
  _wireframeMode = mode;
}

void QORSupport::SetLogicalOperation(int operation) {
  ChangeSetting(_logicalOperation, operation);
}

void QORSupport::SetTransparencyMode(int mode) {
  ChangeSetting(_transparencyMode, mode);
}

void QORSupport::SetFogMode(int mode) {
  ChangeSetting(_fogMode, mode);
}

void QORSupport::SetAntiAliasingMode(int mode) {
  ChangeSetting(_antiAliasingMode, mode);
}

void QORSupport::SetBackground3DViewMode(int mode) {
  ChangeSetting(_background3DViewMode, mode);
  ForEachSlave([mode](QORSupport& slave) { slave.SetBackground3DViewMode(mode); });
}

void QORSupport::SetHighlightMode(unsigned mode, unsigned gate) {
  if (mode >= 4) return;
  const unsigned open = _highlightWord & 1;
  if (open || !gate) _highlightWord = mode << 1 | (open & gate);
}

const QORVisHighlightRenderingData& QORSupport::GetHighlightRenderingData() const {
  return _letter->GetHighlightRendering(0);
}

bool QORSupport::IsAdvancedHighlightActivated() const {
  return GetHighlightRenderingData().IsAdvanced();
}

// Size and precision.

void QORSupport::GetWidthAndHeight(float& width, float& height) const {
  width = _width;
  height = _height;
}

void QORSupport::ComputeVideoSize() {
  // There is no screen to measure.
  _pixelsPerMM = 3.6f;
  _ratioWH = 1;
}

float QORSupport::GetLargeScreenRatio() const {
  const float height = _height / _pixelsPerMM;
  for (QORViewpoint* const viewpoint : _viewpoints) {
    if (!viewpoint->Is3D()) continue;
    QOR3DViewpoint& viewpoint3D = static_cast<QOR3DViewpoint&>(*viewpoint);
    QOR3DViewpoint *left, *right;
    viewpoint3D.GetStereoViewpoint(left, right);
    if (viewpoint3D.IsMain3DViewpoint() && left && right) return height > 2000 ? height / 300 : 1;
  }
  return 1;
}

void QORSupport::SetSagPrecision(float sag) {
  _sagPrecision = sag;
  ForEachSlave([sag](QORSupport& slave) { slave.SetSagPrecision(sag); });
}

void QORSupport::SetCullingPrecision(int pixels) {
  SetCullingPrecisionf(static_cast<float>(pixels));
}

void QORSupport::SetCullingPrecisionf(float pixels) {
  _cullingPrecision = pixels;
  ForEachSlave([pixels](QORSupport& slave) { slave.SetCullingPrecisionf(pixels); });
}

void QORSupport::SetCullVanishingRatio(float ratio) {
  _cullVanishingRatio = ratio;
  ForEachSlave([ratio](QORSupport& slave) { slave.SetCullVanishingRatio(ratio); });
}

// Planes. They are handed in and out as plain floats.

static_assert(sizeof(QORMathPointf) == 3 * sizeof(float) && sizeof(QORMathDirectionf) == 3 * sizeof(float));

void QORSupport::AddClippingPlane(int count, float* points, float* normals, int mode) {
  if (count < 0 || count > 6) return;
  if (count == 0) {
    _clippingPlaneCount = 0;
    return;
  }
  if (!points || !normals) return;
  _clippingMode = mode;
  _clippingPlaneCount = 0;
  for (int i = 0; i < count; ++i) {
    const QORMathVectorf normal(normals + 3 * i);
    if (!(normal.Norm() > QORGetDefaultTolerance().GetResolution())) continue;
    _clippingPoints[_clippingPlaneCount] = QORMathPointf(points + 3 * i);
    static_cast<QORMathVectorf&>(_clippingNormals[_clippingPlaneCount++]) = normal;
  }
  _letter->SetGlobalClippingPlanesActivationFlag(true);
}

void QORSupport::RemoveClippingPlane() {
  _clippingPlaneCount = 0;
  _clippingMode = 0;
  _letter->SetGlobalClippingPlanesActivationFlag(false);
}

int QORSupport::GetClippingPlaneInfo(QORMathPointf** points, QORMathDirectionf** normals) const {
  if (!points || !normals) return 0;
  *points = const_cast<QORMathPointf*>(_clippingPoints);
  *normals = const_cast<QORMathDirectionf*>(_clippingNormals);
  return _clippingPlaneCount;
}

void QORSupport::SetBoxPointAndNormal(int count, const float* points, const float* normals) {
  _boxPlaneCount = count == 6 && points && normals ? 6 : 0;
  for (int i = 0; i < _boxPlaneCount; ++i) {
    _boxPoints[i] = QORMathPointf(points + 3 * i);
    static_cast<QORMathVectorf&>(_boxNormals[i]) = QORMathVectorf(normals + 3 * i);
  }
}

void QORSupport::GetBoxPointAndNormal(QORMathPointf** points, QORMathDirectionf** normals) const {
  *points = const_cast<QORMathPointf*>(_boxPoints);
  *normals = const_cast<QORMathDirectionf*>(_boxNormals);
}

void QORSupport::SetSeeThruPlane(QORMathPlane* plane) {
  if (plane) _seeThruPlane = std::make_unique<QORMathPlane>(*plane);
}

void QORSupport::Set2DMode(QORVis2DModeType mode) {
  if (mode == _2DMode) return;
  _2DMode = mode;
  if (mode == QORVis2DModeType{}) _2DModePlane.reset();
  SetUpdateSpritesMapsFlag(1);
  _letter->ForceFlagToUpdate(3);
}

void QORSupport::Set2DModePlane(const QORMathPlane& plane) {
  if (_2DModePlane && static_cast<const QORMathVector&>(_2DModePlane->GetNormal()) == plane.GetNormal() &&
      _2DModePlane->GetOrigin() == plane.GetOrigin())
    return;
  _2DModePlane = std::make_unique<QORMathPlane>(plane);
  SetUpdateSpritesMapsFlag(1);
  _letter->ForceFlagToUpdate(3);
}

// Shadows.

int QORSupport::IsShadowMappingPossible(QORVisShadowVersion version) {
  return GetShadowMappingAbilityFlag(version) != 0;
}

void QORSupport::SetShadowOnFlag(unsigned char on) {
  if (on == _shadowOn || !IsShadowMappingPossible(_shadowVersion)) return;
  SetUpdatePassAlgoFlag(1);
  _shadowOn = on;
  _letter->UpdateIntrospection();
}

void QORSupport::SetShadowVersion(QORVisShadowVersion version) {
  if (version == _shadowVersion || !IsShadowMappingPossible(version)) return;
  const unsigned char on = _shadowOn;
  if (on) SetShadowOnFlag(0);
  _shadowVersion = version;
  if (on) SetShadowOnFlag(on);
}

void QORSupport::SetShadowMode(int mode) {
  SetShadowOnFlag(mode != 0);
  SetShadowVersion(static_cast<QORVisShadowVersion>(mode >= 1 && mode <= 3 ? mode - 1 : 3));
}

int QORSupport::GetShadowMode() const {
  const int version = static_cast<int>(_shadowVersion);
  return _shadowOn && version >= 0 && version <= 3 ? version + 1 : 0;
}
