#pragma once

#include "Math/QORMathPlane.h"
#include "System/QORExport.h"
#include "primitives/QORGPTypes.h"

class QOR3DBagRep;
class QOR3DCustomRep;
class QOR3DFilterBagRep;
class QOR3DRep;
class QOR4x4Matrix;
class QORGraphicAttributeSet;
class QORGraphicPrimitive;
class QORHLRDisplayList;
class QORVisFilter;

// Receives what a computation of hidden lines finds, result by result: StartNewResult, what belongs to it,
// StopCurrentResult. Unnamed numbers are the computation's own, and not looked at.
class QOR_EXPORT QORHLROutputMaker {
 public:
  virtual ~QORHLROutputMaker();

  // Where the instances come from; it stays the caller's.
  void SetDisplayList(QORHLRDisplayList* displayList) { _displayList = displayList; }

  // Three floats a point, copied. The kind is a QORLineKind.
  virtual void CreateOutputVectors(int, int count, float* points, const QORGraphicAttributeSet& attributes,
                                   int kind, TessFlag flag) = 0;
  // Two floats a point, along the directions of the plane.
  virtual void CreateOutput2DVectors(int, int count, float* points, const QORGraphicAttributeSet& attributes,
                                     QORMathPlane plane, int kind, TessFlag flag) = 0;
  // The arguments are those of QOR2DNurbsGP.
  virtual void CreateOutputNurbs(int, int degree, float* knots, int knotCount, float* points, int pointCount,
                                 float start, float end, float* weights, unsigned char* bezierKnots,
                                 int bezierKnotCount, QORMathPlane plane,
                                 const QORGraphicAttributeSet& attributes) = 0;
  // A rep that the computation can't read, which is then shown as it is. Without a matrix it lies where the
  // view does. One that is new goes with the frame.
  virtual void AddNonHandledRep(QOR3DRep* rep, const QOR4x4Matrix* matrix) = 0;
  // That of an instance.
  virtual void AddNonHandledRep(int index) = 0;
  virtual void StartNewResult() = 0;
  virtual void StopCurrentResult() = 0;
  // The filter cuts the result at hand.
  virtual void ActivateFilterOnCurrentResult(QORVisFilter* filter) = 0;

 protected:
  QORHLRDisplayList* _displayList = nullptr;
};

// Makes reps of the results, for a frame to show. The bags belong to the caller; without them nothing is
// made.
class QOR_EXPORT QORHLRVisuOutputMaker : public QORHLROutputMaker {
 public:
  void SetAssociatedHandledRep(QOR3DBagRep* bag) { _results = bag; }
  void SetAssociatedNotHandledRep(QOR3DBagRep* bag) { _notHandled = bag; }

  void CreateOutputVectors(int, int count, float* points, const QORGraphicAttributeSet& attributes, int kind,
                           TessFlag flag) override;
  void CreateOutput2DVectors(int, int count, float* points, const QORGraphicAttributeSet& attributes,
                             QORMathPlane plane, int kind, TessFlag flag) override;
  void CreateOutputNurbs(int, int degree, float* knots, int knotCount, float* points, int pointCount,
                         float start, float end, float* weights, unsigned char* bezierKnots,
                         int bezierKnotCount, QORMathPlane plane,
                         const QORGraphicAttributeSet& attributes) override;
  void AddNonHandledRep(QOR3DRep* rep, const QOR4x4Matrix* matrix) override;
  void AddNonHandledRep(int index) override;
  void StartNewResult() override;
  void StopCurrentResult() override;
  void ActivateFilterOnCurrentResult(QORVisFilter* filter) override;

 private:
  void PlaceInPlane(QORGraphicPrimitive* gp, const QORGraphicAttributeSet& attributes,
                    const QORMathPlane& plane);

  QOR3DBagRep* _results = nullptr;
  QOR3DBagRep* _notHandled = nullptr;
  QOR3DFilterBagRep* _currentBag = nullptr;
  QOR3DCustomRep* _currentRep = nullptr;
};
