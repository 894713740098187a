/*
 * Runs reps through the render interface to grow a box instead of a picture. Each pushed matrix
 * opens a placement, which maps what is drawn into the frame of the box; IsDrawable uses it to
 * skip spheres that can't enlarge the box. In two-pass modes the outermost rep is remembered, and
 * drawn once more at its end if work was deferred. Workers may still be busy when drawing returns,
 * so results, Reset and copying call CollectCommands first.
 */
#include "bounds/QOR3DBoundingBoxRender.h"

#include <cstdlib>

#include "Math/QORMathTransformation.h"
#include "Math/QORTolerance.h"
#include "System/QORFatalError.h"
#include "System/QORGetEnv.h"
#include "bounds/QORMeasuredSurface.h"
#include "bounds/vBoundingBoxCmdPool.h"
#include "filters/QORVisFilter.h"
#include "geometry/QOR3DBoundingSphere.h"
#include "graph/QORRep.h"
#include "render/QORDisableRender.h"
#include "viewpoint/QORViewpoint.h"

QORImplementClass(QOR3DBoundingBoxRender, QORRepRender);

namespace {

int ReadNumber(const char* variable, int fallback) {
  const char* const text = QORGetEnv(variable);
  return text ? std::atoi(text) : fallback;
}

HRESULT Answer(const QORExtent& box, bool isAsked, QORMathPoint& min, QORMathPoint& max) {
  const bool exists = isAsked && box.IsFinite();
  min = exists ? box.min : QORMathPoint();
  max = exists ? box.max : QORMathPoint();
  return exists && box.min.x <= box.max.x && box.min.y <= box.max.y && box.min.z <= box.max.z ? S_OK : E_FAIL;
}

HRESULT Answer(const QORExtent& box, bool isAsked, QORMathPointf& min, QORMathPointf& max) {
  QORMathPoint low, high;
  const HRESULT result = Answer(box, isAsked, low, high);
  min = QORMathPointf(low), max = QORMathPointf(high);
  return result;
}

}  // namespace

QOR3DBoundingBoxRender::QOR3DBoundingBoxRender(const QORSupport& support, const QORMathTransformation& frame,
                                               int constraint, bool useCoarseLOD)
    : QORRepRender(support) {
  static const int mode = ReadNumber("BBoxOptimizeMode", Automatic);
  SetOptimizationMode(mode);
  SetSemanticLevel(-1);
  SetConstraint(constraint);
  SetUseCoarseLod(useCoarseLOD);
  SetMatrix(frame);
  if (_clippingPlaneCount > 0) SetOwnPlanes(_clippingPlaneCount, _clippingPoints, _clippingNormals, nullptr);
}

QOR3DBoundingBoxRender::QOR3DBoundingBoxRender(const QOR3DBoundingBoxRender& source)
    : QORRepRender(source),
      _options(source._options),
      _letterMatrices(source._letterMatrices),
      _ownPlanes(QORHold(source._ownPlanes.get())) {
  // The source's workers may still hold results; copied before this, the boxes would lack them.
  source.CollectCommands();
  _box = source._box, _box3D = source._box3D;
  for (const auto& letter : source._letters) _letters.push_back(QORHold(letter.get()));
}

QOR3DBoundingBoxRender::~QOR3DBoundingBoxRender() = default;

// Results.

HRESULT QOR3DBoundingBoxRender::GetBoundingBox(QORMathPoint& min, QORMathPoint& max) const {
  CollectCommands();
  return Answer(_box, GetAxis() < 0, min, max);
}

HRESULT QOR3DBoundingBoxRender::GetBoundingBox(QORMathPointf& min, QORMathPointf& max) const {
  CollectCommands();
  return Answer(_box, GetAxis() < 0, min, max);
}

HRESULT QOR3DBoundingBoxRender::GetBoundingBox3D(QORMathPointf& min, QORMathPointf& max) const {
  CollectCommands();
  return Answer(_box3D, _options.constraint == BoxAndBox3D, min, max);
}

HRESULT QOR3DBoundingBoxRender::GetBoundingBoxMinAlongAxis(double& min) const {
  CollectCommands();
  const bool exists = GetAxis() >= 0 && std::isfinite(_box.min[GetAxis()]);
  min = exists ? _box.min[GetAxis()] : 0;
  return exists ? S_OK : E_FAIL;
}

void QOR3DBoundingBoxRender::Reset() {
  // Comes first, or what workers found for earlier drawing would later be added to the emptied
  // boxes.
  CollectCommands();
  _box = _box3D = {};
  _coarseRoot = nullptr;
  _hasDeferred = _isSecondPass = _isNextFaceExact = false;
}

void QOR3DBoundingBoxRender::SetConstraint(int constraint) {
  // Before the change, so that commands of earlier drawing are collected under the constraint they
  // were made for.
  Reset();
  _options.constraint = static_cast<BoundConstraint>(constraint);
}

void QOR3DBoundingBoxRender::SetUseCoarseLod(bool use) {
  Reset();
  _options.usesCoarseLOD = use;
}

void QOR3DBoundingBoxRender::SetOptimizationMode(int mode) {
  static const int threadCount = ReadNumber("SET_BBRENDER_NUM_THREADS", 5);
  EnableMultithreading(mode == OnePass || mode == TwoPasses ? 0 : threadCount);
  // An unknown mode counts as Automatic. With SET_BBRENDER_NUM_THREADS at 0, Automatic takes two
  // passes without threads; with the default of 5 it takes one pass with threads.
  _options.hasTwoPasses = mode == TwoPasses || mode == TwoPassesWithThreads ||
                          (mode != OnePass && mode != OnePassWithThreads && threadCount == 0);
}

// Negative unless only the least coordinate along it is sought.
int QOR3DBoundingBoxRender::GetAxis() const {
  return _options.constraint >= MinAlongX && _options.constraint <= MinAlongZ
             ? _options.constraint - MinAlongX
             : -1;
}

void QOR3DBoundingBoxRender::UpdateGlobalBox(const QORExtent& extent, Kind kind) {
  // An extent that isn't finite is dropped whole, as no later extent could bring the box back.
  if (_options.constraint == NoBound || !extent.IsFinite()) return;
  _box.Add(extent);
  if (kind == Surface) _box3D.Add(extent);
}

// Matrices.

// Without a tolerance: the least turn moves the far corner of a large part.
void QOR3DBoundingBoxRender::Placement::Classify(const QOR4x4Matrix& source) {
  const double* const m = source.GetElements();
  const bool isTranslated = m[12] != 0 || m[13] != 0 || m[14] != 0;
  const bool isDiagonal = m[1] == 0 && m[2] == 0 && m[4] == 0 && m[6] == 0 && m[8] == 0 && m[9] == 0;
  const int ones = (m[0] == 1) + (m[5] == 1) + (m[10] == 1);
  if (!isDiagonal && ones == 3) {
    state = isTranslated ? TranslatedShearMatrix : ShearMatrix;
  } else if (!isDiagonal) {
    state = isTranslated ? TranslatedGeneralMatrix : GeneralMatrix;
  } else if (ones == 3) {
    state = isTranslated ? TranslationMatrix : IdentityMatrix;
  } else if (isTranslated) {
    state = TranslatedScalingMatrix;
  } else {
    // With two ones and a product of -1 the third factor must be -1: (1, -1, 1) is a mirror, while
    // (-1, -1, 1) has a single one and counts as scaling.
    state = ones == 2 && m[0] * m[5] * m[10] == -1 ? MirrorMatrix : ScalingMatrix;
  }
  // A ball reaches along an axis of the box as far as the length of that row of the matrix: a turn
  // gives 1, doubling x gives 2 along x.
  for (int c = 0; c < 3; ++c)
    reach[c] = isDiagonal ? std::fabs(m[5 * c]) : QORMathVector(m[c], m[4 + c], m[8 + c]).Norm();
}

// Exact for a box, since its farthest corner along an axis takes the absolute value of each term.
// Half lengths (2, 1, 0) under a quarter turn about z give |2 * 0| + |1 * -1| = 1 along x, and 2
// along y.
QORExtent QOR3DBoundingBoxRender::Placement::Map(const float* centre, const float* half) const {
  const double* const m = matrix.GetElements();
  const auto along = [&](int c) {
    return std::fabs(half[0] * m[c]) + std::fabs(half[1] * m[4 + c]) + std::fabs(half[2] * m[8 + c]);
  };
  return QORExtent::Around(matrix * QORMathPoint(centre), {along(0), along(1), along(2)});
}

void QOR3DBoundingBoxRender::SetMatrix(const QOR4x4Matrix& matrix) {
  // The planes of the support lie in the frame of the outermost reps, and follow it.
  const bool movesPlanes = _ownPlanes && _level == 0;
  // Taken off before the matrix changes and stacked again once it has been classified, so that
  // they end up under the new one.
  if (movesPlanes) StackOwnPlanes(false);
  _placements[_level].matrix = matrix;
  ComputeMatrixAndScaleState(matrix);
  if (movesPlanes) StackOwnPlanes(true);
}

void QOR3DBoundingBoxRender::SetMatrix(const QORMathTransformation& frame) {
  double elements[16];
  frame.GetCoefficients(elements, 16);
  QOR4x4Matrix inverse;
  // The transformation places the frame, so its inverse leads into it: with the frame at x = 10, a
  // point at x = 12 gets 2.
  QOR4x4Matrix(elements).GetInvertedMatrix(inverse);
  SetMatrix(inverse);
}

void QOR3DBoundingBoxRender::ComputeMatrixAndScaleState(const QOR4x4Matrix& matrix) {
  _placements[_level].Classify(matrix);
}

int QOR3DBoundingBoxRender::GetCurrentMatrix(QOR4x4Matrix& matrix) {
  matrix = Here().matrix;
  return 1;
}

QOR3DBoundingBoxRender::MatrixScaling QOR3DBoundingBoxRender::GetCurrentMatrixScalingState() const {
  const QORMathVector& reach = Here().reach;
  // Reach holds lengths without sign, so a mirror counts as NoScaling; (2, 2, 2) is uniform and
  // (1, 2, 1) is not.
  const auto isLikeX = [&](double length) {
    return std::fabs(length - reach.x) <= QORGetDefaultTolerance().GetEpsilon() * reach.x;
  };
  return !isLikeX(reach.y) || !isLikeX(reach.z) ? NonUniformScaling : isLikeX(1) ? NoScaling : UniformScaling;
}

// Entries stay in the vector after a pop and are used again with their old content, so the caller
// must set every field.
QOR3DBoundingBoxRender::Placement& QOR3DBoundingBoxRender::PushPlacement() {
  if (++_level == _placements.size()) _placements.emplace_back();
  return _placements[_level];
}

QORRender* QOR3DBoundingBoxRender::PushMatrix(QOR4x4Matrix& matrix) {
  Placement& inner = PushPlacement();
  // Taken only after the push, which may move the elements of the vector.
  const Placement& outer = _placements[_level - 1];
  inner.matrix = matrix;
  if (outer.state != IdentityMatrix) inner.matrix *= outer.matrix;
  inner.Classify(inner.matrix);
  // Kept per level so that PopMatrix undoes in the base just those matrices that went there, even
  // if the viewpoint has changed since.
  inner.movesViews = GetUnmovedViewpoint() != nullptr;
  if (inner.movesViews) QORRepRender::PushMatrix(matrix);
  return this;
}

QORRender* QOR3DBoundingBoxRender::PushMatrix(QOR3x3Matrix& matrix) {
  if (!_options.has2DReps) {
    // Opens no level; PopMatrix knows this render by its address and then leaves the stack alone.
    if (!_disabledRender) _disabledRender = std::make_unique<QORDisableRender>(*_support);
    return _disabledRender.get();
  }
  Placement& inner = PushPlacement();
  inner.matrix = ToSpace(matrix) * _placements[_level - 1].matrix;
  inner.Classify(inner.matrix);
  inner.movesViews = GetUnmovedViewpoint() != nullptr;
  if (inner.movesViews) QORRepRender::PushMatrix(matrix);
  return this;
}

void QOR3DBoundingBoxRender::PopMatrix(QORRender* render) {
  if (render && render == _disabledRender.get()) return;
  QORAssertFatal(_level > 0);
  if (_placements[_level--].movesViews) QORRepRender::PopMatrix(render);
}

// Traversal.

void QOR3DBoundingBoxRender::Draw(list<QORViewpoint>& viewpoints, int, float) {
  for (int i = 0; QORViewpoint* const viewpoint = viewpoints[i]; ++i) DrawViewpoint(viewpoint);
}

void QOR3DBoundingBoxRender::DrawViewpoint(QORViewpoint* viewpoint) {
  if (!viewpoint) return;
  _showSpace = viewpoint->IsShowSpace();
  BeginDraw(*viewpoint);
  DrawRepList(viewpoint->GetRepList());
  EndDraw(*viewpoint);
}

void QOR3DBoundingBoxRender::DrawRepresentation(QORRep& rep) {
  // Reps drawn inside find the root set, so it stays the outermost one until EndDrawRepresentation
  // clears it.
  if (_options.hasTwoPasses && !_coarseRoot) _coarseRoot = &rep;
}

int QOR3DBoundingBoxRender::DrawRepresentation(QORRep& rep, int mode, void*& data) {
  DrawRepresentation(rep);
  return _options.filtersApply ? QORRepRender::DrawRepresentation(rep, mode, data) : 1;
}

int QOR3DBoundingBoxRender::EndDrawRepresentation(QORRep& rep, void*& data) {
  const int result = _options.filtersApply ? QORRepRender::EndDrawRepresentation(rep, data) : 1;
  if (&rep != _coarseRoot) return result;
  // Cleared before the redraw, and Defer sets nothing during it, so ends met while redrawing can't
  // start another pass.
  if (std::exchange(_hasDeferred, false)) {
    _isSecondPass = true;
    rep.Draw(*this, 0);
    _isSecondPass = false;
  }
  _coarseRoot = nullptr;
  return result;
}

// True when there will be a second pass to do it.
bool QOR3DBoundingBoxRender::Defer() {
  if (!_coarseRoot || _isSecondPass) return false;
  return _hasDeferred = true;
}

int QOR3DBoundingBoxRender::ViewMode(int mask) const {
  return QORGetMeasuredViewMode(QORRepRender::ViewMode(~0)) & mask;
}

int QOR3DBoundingBoxRender::IsDrawable(const QORGraphicAttributeSet&, const QOR3DBoundingSphere& sphere,
                                       int) {
  if (sphere.IsInfinite()) return 0;
  if (!sphere.HasVolume() || sphere.GetRadiusMM() > 0) return 1;
  // A little larger, so that a sphere that touches the box is looked into.
  constexpr double Margin = 1 + 1e-6;
  // Tested as a surface, because the content may hold some: with BoxAndBox3D the ball must lie
  // inside the smaller 3D box to be skipped. A radius of 10 is tested as 10.00001.
  return !IsInsideGlobalBox(Here().MapBall(sphere.GetCenter(), sphere.GetRadius() * Margin), Surface);
}

int QOR3DBoundingBoxRender::Get3DLODNumber(const QOR3DBoundingSphere&, int count, const float* sags) const {
  if (!_options.usesCoarseLOD || !GetfiltersComputing() || count < 1) return 0;
  _isNextFaceExact = true;
  int coarsest = count - 1;
  // Levels needn't be sorted by sag: with 0.1, 0.8 and 0.5 the search starts at level 2 and ends
  // at 1. Equal sags keep the higher level, and with one or two levels the sags aren't read.
  for (int level = coarsest - 1; count > 2 && level >= 0; --level) {
    if (sags[level] > sags[coarsest]) coarsest = level;
  }
  return coarsest;
}
