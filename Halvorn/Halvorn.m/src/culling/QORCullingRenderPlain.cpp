// The short way of most of a scene into the display list.

#include "Engine/VKLKernel.h"
#include "System/QORGetEnv.h"
#include "culling/QORCullingRender.h"
#include "culling/QORDisplayList.h"
#include "drawinfo/vImplDrawableUtils.h"
#include "geometry/QOR3DViewport.h"
#include "graph/QORBagNesting.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QOR3DLineGP.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DCustomRep.h"
#include "reps/QOR3DLeafRep.h"
#include "reps/QOR3DLineRep.h"
#include "reps/QORFetchAhead.h"
#include "reps/QORPlainReps.h"
#include "silhouettes/QORHLRCullingRender.h"
#include "silhouettes/QOROutlineCullingRender.h"

namespace {

// A face, and nothing but faces and lines with it.
bool HasOnlyShapes(const QOR3DCustomRep& part) {
  const int count = part.QOR3DCustomRep::GetGPSize();
  QORGraphicAttributeSet first;
  if (count != 0) part.QOR3DCustomRep::GetAttribut(0, first);
  if (first.GetType() < QORTypeSkin) return false;
  for (int i = 0; i < count; ++i) {
    const QORGraphicPrimitive& gp = *part.QOR3DCustomRep::GetGP(i);
    if (!QORIsExactly<QOR3DFaceGP>(gp) && (i == 0 || !QORIsExactly<QOR3DLineGP>(gp))) return false;
  }
  return true;
}

}  // namespace

void QORCullingRender::PushFilter(QORVisFilter* filter) {
  ++_filterCount;
  QORRepRender::PushFilter(filter);
}

void QORCullingRender::PopFilter(QORVisFilter* filter) {
  --_filterCount;
  QORRepRender::PopFilter(filter);
}

bool QORCullingRender::TakesPlainReps() const {
  constexpr int SpecialModes =
      QORViewOutlines | QORViewHiddenLines | QORViewRayTracing | QORViewWithoutAxes | QORViewWithoutPoints;
  const bool recordsInstances = QORIsExactly<QORHLRCullingRender>(*this);
  const bool isUsual = recordsInstances ? static_cast<const QORHLRCullingRender*>(this)->TakesPlainParts()
                                        : QORIsExactly<QOROutlineCullingRender>(*this) ||
                                              QORIsExactly<QORCullingRender>(*this);
  static const bool shufflesParts = QORGetEnv("VisShuffleCustomRepGPs") != nullptr;
  return isUsual && !shufflesParts && _displayList && _showSpace &&
         (_viewMode & (SpecialModes | QORViewFaces)) ==
             (recordsInstances ? QORViewHiddenLines : QORViewFaces) &&
         _filterCount == 0 && !_layersFilter && _filterViewModeState == 0 && _annotationCounter == 0 &&
         _renderingStyleIndex < 0 && _textureCoordinateUpdates == 0 && !_dialogMode && !_mainDialog &&
         _outlineMode == 0 && !_nestsInBackground && !_rayTracingFilter && !_testsOcclusion &&
         !_isSlaveWindow && !IsCaptured() && !VKL::IsDrawOrderActivated() && !QORHasClippingBox(*this) &&
         !vImplDrawableUtils::IsDrawInformationForced() && !vImplDrawableUtils::IsCompiledPathForced(*this);
}

void QORCullingRender::DrawPlainReps(const list<QORRep>& reps, int inside) {
  for (int i = 0; i < reps.Size(); ++i) {
    QORFetchAhead(reps, i);
    QORRep* const rep = reps[i];
    if (!rep || DrawPlain(*rep, inside)) continue;
    EnterMatrices();
    rep->Draw(*this, inside);
  }
}

// False for a rep that has to be drawn in the usual way.
bool QORCullingRender::DrawPlain(QORRep& rep, int inside) {
  const bool isBag = QORIsExactly<QOR3DBagRep>(rep), isLine = QORIsExactly<QOR3DLineRep>(rep);
  if (!isBag && !isLine && !QORIsExactly<QOR3DCustomRep>(rep)) return false;
  QOR3DRep& part = static_cast<QOR3DRep&>(rep);
  if (!QORIsPlain(part) || (_viewMode & QORViewMaterials && !part.QOR3DRep::GetIsValidTC())) return false;

  const bool isInstance = !isBag && _viewMode & QORViewHiddenLines;
  if (isInstance && (isLine || !HasOnlyShapes(static_cast<QOR3DCustomRep&>(part)))) return false;

  const QOR3DBoundingSphere& sphere = std::as_const(part).GetBoundingElement();
  if (!inside || _modelCulling != 0) EnterMatrices();
  const QORBallSide side = inside ? QORBallSide::Inside : FindSide(sphere);
  if (side == QORBallSide::Outside) return true;
  QORCullingRender::SetCurrentAttribute(part.GetRepGAS());
  if (!isLine && _modelCulling != 0 && QORRender::IsToSmall(sphere)) return true;
  // Engines draw some of them.
  if (_ignoreCompiledRep && FilterRepresentation(rep)) return true;
  SetCurrentRep(&rep);
  if (isBag) {
    const int isWhole = side == QORBallSide::Inside;
    QORCullingRender::SetInside(isWhole);
    DrawPlainBag(static_cast<QOR3DBagRep&>(part), isWhole);
    QORCullingRender::SetInside(inside);
  } else if (isLine) {
    if (_currentElementType == QORVizTransparentElements) EnterMatrices();
    if (QORGraphicPrimitive* const line = static_cast<QOR3DLineRep&>(part).QOR3DLineRep::GetGeomElement(0))
      line->Draw(*this);
  } else if (isInstance) {
    EnterMatrices();
    static_cast<QORHLRCullingRender&>(*this).AddPlainPart(part);
  } else {
    DrawPlainPart(static_cast<QOR3DCustomRep&>(part));
  }
  SetCurrentRep(nullptr);
  if (_ignoreCompiledRep) EndFilterRepresentation(rep);
  return true;
}

void QORCullingRender::DrawPlainBag(QOR3DBagRep& bag, int inside) {
  const QORBagNesting nesting;
  if (nesting.IsTooDeep()) return;
  QOR4x4Matrix* const matrix = bag.GetMatrix();
  const bool isMoved = matrix && !matrix->IsIdentity();
  if (!isMoved) return DrawPlainReps(*bag.QOR3DBagRep::GetChildren(), inside);

  const QORGraphicAttributeSet attributes = _currentAttribute;
  _displayList->PushMatrix(*matrix, true);
  _normalColumn = nullptr;
  _waitingMatrices.push_back(matrix);
  DrawPlainReps(*bag.QOR3DBagRep::GetChildren(), inside);
  if (_waitingMatrices.empty())
    QORRepRender::PopMatrix(this);
  else
    _waitingMatrices.pop_back();
  _displayList->PopMatrix();
  _normalColumn = nullptr;
  QORCullingRender::SetCurrentAttribute(attributes);
}

// Nobody looks at the matrices of most parts: they cost a product each, and wait until somebody does.
void QORCullingRender::EnterMatrices() {
  for (QOR4x4Matrix* const matrix : _waitingMatrices) QORRepRender::PushMatrix(*matrix);
  _waitingMatrices.clear();
}

void QORCullingRender::DrawPlainPart(const QOR3DCustomRep& part) {
  for (size_t i = 0; i < part.GetSlots().size(); ++i) {  // a primitive may change its rep
    constexpr size_t Ahead = 4;
    const std::span<const QORGPSlot> slots = part.GetSlots();
    if (i + Ahead < slots.size()) __builtin_prefetch(slots[i + Ahead].gp);
    const QORGraphicAttributeSet attributes = slots[i].attributes;
    QORGraphicPrimitive& gp = *slots[i].gp;
    if (!IsDrawable(attributes, static_cast<int>(i)) || attributes.GetShowMode()) continue;
    // Only transparent faces ask where they are.
    if (!QORIsExactly<QOR3DFaceGP>(gp) || _currentElementType == QORVizTransparentElements) EnterMatrices();
    gp.Draw(*this);
  }
}
