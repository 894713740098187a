// Primitives of the render engine, and trees of cubes.

#include "SoftDrawRender.h"
#include "SoftSupport.h"
#include "materials/QORGraphicMaterial.h"
#include "mesh/QORViz3DFace.h"
#include "primitives/QORVizVoxelGP.h"

HRESULT SoftDrawRender::SetVisVerticesDescription(VisVerticesDescription* description) {
  return description && _primitives.SetVertices(*description) ? S_OK : E_FAIL;
}

HRESULT SoftDrawRender::SetVisIndicesDescription(VisIndicesDescription* description) {
  _setIndices = description;
  return S_OK;
}

// Vertices with colours of their own are drawn in white, which these tint, unless the rep is highlighted or
// the colours of the picture are identifiers.
void SoftDrawRender::DrawIndexSet(VisIndicesDescription* indices) {
  // An effect says what the buffer of the instances holds.
  const bool lacksEffect = _material && !_material->IsShader() && _material->getShaderMode() != QORNoShader;
  if (_primitives.HasInstances() && lacksEffect) return;
  Prepare();
  const bool showsOwnColors =
      _primitives.HasColors() && !_look.isHighlighted && !_isExact && _look.diffuse != 0;
  if (showsOwnColors) {
    SoftLook white = _look;
    std::fill_n(white.color, 3, 1);
    _state.SetLook(white);
  }
  const bool isFlat = _elementType >= QORViz2DElements;
  const bool blends = isFlat || _elementType == QORVizTransparentElements;
  _primitives.Draw(_drawType, indices, _models.back(),
                   {showsOwnColors, blends ? SoftAlpha::Blends : SoftAlpha::Ignored, !isFlat,
                    _look.GetColor(), _softSupport.GetBackground(), _pointType, _pointSize});
  _modelChanged |= _primitives.HasInstances();
  _lookChanged |= showsOwnColors;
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
  _geometry.DrawFace(points, 8, nullptr, 0, face, _shading.GetShader(SoftCoordinates()));
}
