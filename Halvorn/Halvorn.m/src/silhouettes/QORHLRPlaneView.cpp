/*
 * Keeps what a computation of hidden lines starts from, and finds the library that can do one. The
 * setters fill the state which DoComputeHLR of a derived class reads, and ComputeHLR lets it run
 * once a viewpoint and a display list are there. FindPlaneView walks the reps of a scene until the
 * extension of some class supplies a computation.
 */
#include "silhouettes/QORHLRPlaneView.h"

#include <unordered_set>
#include <vector>

#include "System/QORHolder.h"
#include "System/list.h"
#include "base/QORVizBaseCodeExtensionID.h"
#include "graph/QORRep.h"
#include "silhouettes/QORHLRDisplayList.h"
#include "silhouettes/QORHLROutputMaker.h"
#include "viewpoint/QOR3DViewpoint.h"

QORImplementClass(QORProtocolHLRPlaneView, QORVizBaseCodeExtension);

QORHLRPlaneView::~QORHLRPlaneView() = default;

void QORHLRPlaneView::SetViewPoint(QOR3DViewpoint* viewpoint) {
  // The matrix also tells ComputeHLR whether there is a viewpoint, so null must leave it empty.
  // What is set below is a snapshot: after the viewpoint moves, it has to be set again.
  _toEye = nullptr;
  if (!viewpoint) return;
  _toEye = QORHandler<QOR4x4Matrix>::Adopt(new QOR4x4Matrix(viewpoint->GetInverseMatrix()));
  _eye = viewpoint->GetOrigin();
  _target = viewpoint->GetTarget();
  _isPerspective = viewpoint->GetProjectionType() != QORProjectionParallel;
}

void QORHLRPlaneView::ComputeHLR() {
  if (_toEye && _displayList) DoComputeHLR();
}

void QORHLRPlaneView::SetDisplayList(QORHLRDisplayList* displayList) {
  // Setting the same list again keeps it alive.
  if (displayList != _displayList) delete _displayList;
  _displayList = displayList;
}

void QORHLRPlaneView::SetOutputMaker(QORHLROutputMaker* maker) {
  if (maker != _outputMaker) delete _outputMaker;
  _outputMaker = maker;
}

void QORHLRPlaneView::SetPictureSize(float width, float height, float ratio) {
  _width = width;
  _height = height;
  _pixelRatio = ratio;
}

void QORHLRPlaneView::SetSceneToleranceScale(float scale) {
  if (scale > 0) _sceneToleranceScale = scale;
}

QORProtocolHLRPlaneView::~QORProtocolHLRPlaneView() = default;

QORVizBaseCodeExtensionID* QORProtocolHLRPlaneView::GetProtocolID() {
  static auto* const id = new QORVizBaseCodeExtensionID(nullptr, nullptr, Protocol, nullptr);
  return id;
}

// An extension belongs to a class, and a rep may lie in many bags: both are asked once.
QORHLRPlaneView* QORProtocolHLRPlaneView::FindPlaneView(const list<QORRep>& reps) {
  std::unordered_set<const void*> asked;
  std::vector<QORRep*> open(reps.begin(), reps.end());
  std::reverse(open.begin(), open.end());
  while (!open.empty()) {
    QORRep* const rep = open.back();
    open.pop_back();
    if (!rep) continue;
    if (asked.insert(rep->GetMetaObject()).second) {
      const QORHolder<QORVizBaseCodeExtension> found(GetExt(GetProtocolID(), rep));
      QORHLRPlaneView* const view =
          found ? static_cast<QORProtocolHLRPlaneView&>(*found).GetPlaneView() : nullptr;
      if (view) return view;
    }
    const list<QORRep>* const children = rep->GetChildren();
    if (!children || !asked.insert(rep).second) continue;
    // Pushed backwards, so that the first child is popped first: A with children C and D, followed
    // by B, gives A, C, D, B.
    for (int i = children->Size(); i-- > 0;) open.push_back((*children)[i]);
  }
  return nullptr;
}
