/*
 * Turns what a computation of hidden lines finds into reps that can be drawn. Each result is a
 * filter bag of its own, opened by a start and closed by a stop; lines, curves and filters that
 * arrive while none is open are dropped. Lines in space share one rep of the result, while what
 * lies in a plane gets reps of its own. Leaves that are not handled go under a separate bag,
 * outside the results.
 */
#include "silhouettes/QORHLROutputMaker.h"

#include "primitives/QOR3DLineGP.h"
#include "reps/QOR3DCustomRep.h"
#include "reps/QOR3DFilterBagRep.h"
#include "silhouettes/QORHLRDisplayList.h"
#include "twod/QOR2DBagRep.h"
#include "twod/QOR2DCustomRep.h"
#include "twod/QOR2DLineGP.h"
#include "twod/QOR2DNurbsGP.h"
#include "twod/QOR2DTo3DRep.h"

QORHLROutputMaker::~QORHLROutputMaker() = default;

void QORHLRVisuOutputMaker::StartNewResult() {
  if (!_results) return;
  _currentBag = QOR3DFilterBagRep::CreateRep();
  _results->AddChild(*_currentBag);
  _currentRep = QOR3DCustomRep::CreateRep();
  _currentBag->AddChild(*_currentRep);
}

void QORHLRVisuOutputMaker::StopCurrentResult() {
  // The finished bag stays a child of the results. Only the pointers go, and the checks on them
  // turn away output until the next start.
  _currentBag = nullptr;
  _currentRep = nullptr;
}

void QORHLRVisuOutputMaker::ActivateFilterOnCurrentResult(QORVisFilter* filter) {
  // On the bag and not on the rep inside, so that the filter takes in the lines in space and the
  // plane curves alike.
  if (filter && _currentBag) _currentBag->AddFilter(filter);
}

void QORHLRVisuOutputMaker::CreateOutputVectors(int, int count, float* points,
                                                const QORGraphicAttributeSet& attributes, int kind,
                                                TessFlag flag) {
  if (!_currentRep) return;
  QOR3DLineGP* const line = new QOR3DLineGP(points, count, QORCopyPoints, kind);
  line->SetTessStatus(flag);
  _currentRep->AddGP(line, attributes);
}

void QORHLRVisuOutputMaker::CreateOutput2DVectors(int, int count, float* points,
                                                  const QORGraphicAttributeSet& attributes,
                                                  QORMathPlane plane, int kind, TessFlag flag) {
  if (!_currentBag) return;
  QOR2DLineGP* const line = new QOR2DLineGP(points, count, QORCopyPoints, kind);
  line->SetTessStatus(flag);
  PlaceInPlane(line, attributes, plane);
}

void QORHLRVisuOutputMaker::CreateOutputNurbs(int, int degree, float* knots, int knotCount, float* points,
                                              int pointCount, float start, float end, float* weights,
                                              unsigned char* bezierKnots, int bezierKnotCount,
                                              QORMathPlane plane, const QORGraphicAttributeSet& attributes) {
  if (!_currentBag) return;
  QOR2DNurbsGP* const curve =
      new QOR2DNurbsGP(degree, knots, knotCount, points, pointCount, start, end, weights, QORCopyPoints);
  if (bezierKnots && bezierKnotCount > 0) curve->SetBezierKnots(bezierKnots, bezierKnotCount);
  PlaceInPlane(curve, attributes, plane);
}

// The points are 2D and need a plane to stand in: the primitive goes into a 2D bag, which a
// wrapper with an origin and two directions places in space. The plane may differ from call to
// call, so no wrapper is shared. Callers check first that a result is open.
void QORHLRVisuOutputMaker::PlaceInPlane(QORGraphicPrimitive* gp, const QORGraphicAttributeSet& attributes,
                                         const QORMathPlane& plane) {
  QOR2DBagRep* const bag = QOR2DBagRep::CreateRep();
  bag->AddChild(*QOR2DCustomRep::CreateRep(gp, attributes));
  const auto toFloat = [](const QORMathDirection& direction) {
    return QORMathDirectionf(QORMathVectorf(QORMathVector(direction)));
  };
  _currentBag->AddChild(*QOR2DTo3DRep::CreateRep(bag, QORMathPointf(plane.GetOrigin()),
                                                 toFloat(plane.GetFirstDirection()),
                                                 toFloat(plane.GetSecondDirection()), 0));
}

void QORHLRVisuOutputMaker::AddNonHandledRep(QOR3DRep* rep, const QOR4x4Matrix* matrix) {
  if (!_notHandled || !rep) return;
  QOR3DBagRep* const bag = QOR3DBagRep::CreateRep();
  // The matrix goes on a new bag, as the rep is the scene's and may be listed at several places.
  if (matrix) bag->SetMatrix(*matrix);
  bag->AddChild(*rep);
  _notHandled->AddChild(*bag);
}

void QORHLRVisuOutputMaker::AddNonHandledRep(int index) {
  if (!_notHandled || !_displayList) return;
  QORRep* const rep = _displayList->GetInstanceRep(index);
  // The list may hold 2D reps too; these are left out, and the cast relies on this test. The rep
  // is not null, since the list refuses null, but the index must be in range, as the list does not
  // check it.
  if (rep->IsA3DRep())
    AddNonHandledRep(static_cast<QOR3DRep*>(rep), &_displayList->GetInstancePosition(index));
}
