// Primitives of the render engine, and trees of cubes.

#include "SoftDrawRender.h"
#include "SoftEffect.h"
#include "SoftSupport.h"
#include "materials/QORGraphicMaterial.h"
#include "mesh/QORViz3DFace.h"
#include "primitives/QORVizVoxelGP.h"
#include "viewpoint/QOR3DViewpoint.h"

// Who draws one that isn't in the list itself may fill its buffers anew at once.
void SoftDrawRender::DrawVisPrimitive(VisPrimitive& primitive) {
  QORDrawRender::DrawVisPrimitive(primitive);
  if (&primitive != _record) FinishBorrowed();
}

HRESULT SoftDrawRender::SetVisVerticesDescription(VisVerticesDescription* description) {
  return description && _primitives.SetVertices(*description) ? S_OK : E_FAIL;
}

HRESULT SoftDrawRender::SetVisIndicesDescription(VisIndicesDescription* description) {
  _setIndices = description;
  return S_OK;
}

// An effect says what the buffer of the instances holds.
bool SoftDrawRender::LacksEffect() const {
  return _material && !_material->IsShader() && _material->getShaderMode() != QORNoShader;
}

bool SoftDrawRender::SetOwnLook(const SoftEffect* effect, bool showsOwnColors) {
  const bool showsEffectColors = TakesColors() && effect && effect->GetBuiltIn() != SoftBuiltIn::None;
  if (!showsOwnColors && !showsEffectColors) return false;
  SoftLook look = _look;
  const auto common = showsEffectColors ? effect->GetCommonColor() : std::nullopt;
  const int imposed = common ? GetImposedLook().kinds : QORInheritNothing;
  const auto own = common.value_or(std::array{1.0f, 1.0f, 1.0f, look.color[3]});
  if (!(imposed & (QORImposedLook::Colors | QORInherit2DMode))) std::copy_n(own.begin(), 3, look.color);
  if (!(imposed & QORInheritAlpha)) look.color[3] = own[3];
  if (showsEffectColors) look.material = nullptr;
  _state.SetLook(look);
  _lookChanged = true;
  return showsEffectColors;
}

void SoftDrawRender::DrawIndexSet(VisIndicesDescription* indices) {
  if (_primitives.HasInstances() && LacksEffect()) return;
  const SoftEffect* const effect = SoftEffect::From(_material);
  Prepare();
  const bool showsOwnColors = TakesColors() && _primitives.HasColors();
  const bool showsEffectColors = SetOwnLook(effect, showsOwnColors);
  auto* const viewpoint = _frameViewpoint->Is3D() ? static_cast<QOR3DViewpoint*>(_frameViewpoint) : nullptr;
  _primitives.Draw(_drawType, indices, _models.back(),
                   {showsOwnColors, GetOwnAlpha(), !IsFlat(), _look.GetColor(), _softSupport.GetBackground(),
                    _pointType, _pointSize, effect, showsEffectColors,
                    viewpoint ? viewpoint->GetNearPlane() : 0, viewpoint ? viewpoint->GetFarPlane() : 1});
  _modelChanged |= _primitives.HasInstances();
}

// The cubes of the last level.
void SoftDrawRender::ImmediateDrawVoxelTree(QORVizVoxelGP* gp, const QORMathPointf*, const QORMathDirectionf*,
                                            float) {
  if (!gp || !gp->GetOctree()) return;
  Prepare();
  const auto watch = [this](const double* center, const double* halfEdges, bool isLast) {
    float corners[6];
    for (int axis = 0; axis < 3; ++axis) {
      corners[axis] = static_cast<float>(center[axis] - halfEdges[4 * axis]);
      corners[3 + axis] = static_cast<float>(center[axis] + halfEdges[4 * axis]);
    }
    if (!_caps.IsGathering() && _geometry.IsHidden(SoftBox(corners, 2), false)) return false;
    if (isLast) DrawCube(corners);
    return true;
  };
  QORVizOctreeIterator(gp->GetOctree(), nullptr).VisitCubes(watch);
}

void SoftDrawRender::DrawCube(const float* lowestAndHighest) {
  // Corners have a bit for each axis.
  static constexpr uint8_t Sides[] = {0, 4, 6, 2, 1, 3, 7, 5, 0, 1, 5, 4, 2, 6, 7, 3, 0, 2, 3, 1, 4, 5, 7, 6};
  static constexpr unsigned SideLengths[] = {4, 4, 4, 4, 4, 4};
  float points[24];
  for (int i = 0; i < 24; ++i) points[i] = lowestAndHighest[3 * (i / 3 >> i % 3 & 1) + i % 3];
  QORViz3DFaceView face;
  face.packed = true;
  face.indexType = 0;
  face.indices[QORViz3DFaceView::Fans] = Sides;
  face.count[QORViz3DFaceView::Fans] = 6;
  face.lengths[QORViz3DFaceView::Fans] = SideLengths;
  if (_caps.IsGathering()) _caps.AddFace(points, 8, face);
  _geometry.DrawFace(points, 8, nullptr, 0, face, _shading.GetShader(SoftCoordinates()).get());
}
