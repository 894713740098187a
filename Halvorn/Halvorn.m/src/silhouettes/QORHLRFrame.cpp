/*
 * Picks who removes hidden lines and, when a computation is found, runs it for one main viewpoint
 * after another. Each is first drawn into a culling render that lists its leaves; the computation
 * turns that list into lines under new bags, which a clone of the viewpoint shows. The clone is
 * then culled itself, and its display lists go to the viewpoint it came from. One render, one
 * output maker and one plane view serve all of them in turn.
 */
#include "silhouettes/QORHLRFrame.h"

#include <algorithm>
#include <memory>
#include <mutex>

#include "System/QORMutex.h"
#include "base/QORVisSceneGraphCompatibility.h"
#include "culling/QORPooledDisplayList.h"
#include "geometry/QOR4x4Matrix.h"
#include "graph/QORSupportTypes.h"
#include "reps/QOR3DBagRepWithToleranceScale.h"
#include "silhouettes/QORHLRCullingRender.h"
#include "silhouettes/QORHLROutputMaker.h"
#include "silhouettes/QORHLRPlaneView.h"
#include "support/QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

list<QORViewpoint> Only(QORViewpoint& viewpoint) {
  list<QORViewpoint> one;
  one.AppendItem(&viewpoint);
  return one;
}

void ShowInstead(QORRender& render, int viewMode) {
  render.SetViewMode(QORViewHiddenLines, 0);
  // Without faces nothing is hidden: each edge would come twice.
  if (!(viewMode & QORViewFaces)) render.SetViewMode(QORViewHiddenEdges, 0);
  render.SetViewMode(viewMode, 1);
}

}  // namespace

QORHLRFrame::~QORHLRFrame() {
  for (QORViewpoint* const result : _results) result->Release();
}

// The main 3D viewpoints or, without any, whatever shows a space.
void QORHLRFrame::MarkLineDrawings(list<QORViewpoint>& viewpoints) {
  const bool hasMain = std::any_of(viewpoints.begin(), viewpoints.end(), QOR3DViewpoint::AsMain);
  for (QORViewpoint* const viewpoint : viewpoints) {
    if (hasMain ? QOR3DViewpoint::AsMain(viewpoint) != nullptr : viewpoint->Is3D() && !viewpoint->IsForTop())
      viewpoint->SetLineDrawing();
  }
}

bool QORHLRFrame::Cull(list<QORViewpoint>& viewpoints) {
  const QORVisSceneGraphCompatibilitySection compatibility(1);
  std::unique_ptr<QORHLRPlaneView> planeView;
  list<QORViewpoint> others;
  for (QORViewpoint* const viewpoint : viewpoints) {
    if (!QOR3DViewpoint::AsMain(viewpoint)) {
      others.AppendItem(viewpoint);
    } else if (!planeView) {
      const std::lock_guard lock(QORCullingRender::GetCullingMutex());  // it looks at all reps
      // The first main viewpoint whose reps yield a plane view ends the search, and that plane
      // view serves the others as well.
      planeView.reset(QORProtocolHLRPlaneView::FindPlaneView(viewpoint->GetRepList()));
    }
  }
  // The driver gets its turn only when no plane view was found. The viewpoints are just marked
  // here, and false leaves their culling to the caller.
  if (!planeView && _support.MakesLineDrawings()) {
    MarkLineDrawings(viewpoints);
    return false;
  }
  if (!planeView) {
    CullPlainly(viewpoints, QORViewEdges);
    return true;
  }

  // The computation passes these by, so they get their faces and edges here.
  CullPlainly(others, QORViewFaces | QORViewEdges);
  QORHLRCullingRender render(_support);
  planeView->SetViewMode(_support.GetViewMode());
  if (_support.PolyhedralHLR()) planeView->ForcePolyhedralHLRMode();
  float width, height;
  _support.GetWidthAndHeight(width, height);
  planeView->SetPictureSize(width, height, _support.GetRatioWH());
  QORHLRVisuOutputMaker maker;
  maker.SetDisplayList(render.GetHLRDisplayList());
  planeView->SetOutputMaker(&maker);
  planeView->SetDisplayList(render.GetHLRDisplayList());
  for (QORViewpoint* const viewpoint : viewpoints) {
    if (QOR3DViewpoint* const main = QOR3DViewpoint::AsMain(viewpoint))
      CullWithout(render, maker, *planeView, *main);
  }
  return true;
}

void QORHLRFrame::CullPlainly(list<QORViewpoint>& viewpoints, int viewMode) {
  const std::unique_ptr<QORRender> render(_support.CreateCullingRender());
  if (!render) return;
  ShowInstead(*render, viewMode);
  _support.DrawWithRender(render.get(), viewpoints);
}

void QORHLRFrame::CullWithout(QORHLRCullingRender& render, QORHLRVisuOutputMaker& maker,
                              QORHLRPlaneView& planeView, QOR3DViewpoint& viewpoint) {
  list<QORViewpoint> one = Only(viewpoint);
  _support.DrawWithRender(&render, one);
  const std::unique_ptr<QORRender> resultRender(_support.CreateCullingRender());
  // There is nothing to compute, or nothing to draw the result with. The list is emptied even so,
  // or the leaves of this viewpoint would turn up in the next one.
  if (render.GetHLRDisplayList()->NbInstances() == 0 || !resultRender) return render.ReleasePendingElements();

  QOR3DBagRepWithToleranceScale* const bags[] = {QOR3DBagRepWithToleranceScale::CreateRep(),
                                                 QOR3DBagRepWithToleranceScale::CreateRep()};
  // The lines have been through the planes, the filters and the world scale of the main viewpoint.
  QOR3DViewpoint* const result = viewpoint.Clone();
  result->SetMain3DViewpoint(0);
  _results.AppendItem(result);
  for (QOR3DBagRepWithToleranceScale* const bag : bags) {
    bag->SetToleranceScale(render.GetSceneToleranceScale());
    if (!viewpoint.IsShowSpace()) bag->SetShowMode(1, 0);
    result->AddRep(bag);
  }
  // From the second viewpoint on, the maker still points at the bags of the one before, so both
  // are set before the computation writes.
  maker.SetAssociatedHandledRep(bags[0]);
  maker.SetAssociatedNotHandledRep(bags[1]);
  planeView.SetViewPoint(&viewpoint);
  const QORMathPoint target = viewpoint.GetTargetPosition();
  // If the origin is taken, the lines come out relative to the target and the bag moves them back:
  // with a target at x = 1000, a point computed at 2 shows at 1002. The other bag is not moved, as
  // its reps get their positions from the list.
  if (planeView.SetOrigin(target))
    bags[0]->SetMatrix({{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, target - QORMathPoint()});
  planeView.SetSceneToleranceScale(render.GetSceneToleranceScale());
  planeView.ComputeHLR();
  bags[0]->SetBoundingElement(viewpoint.GetBoundingSphere());
  // Not earlier, as the computation reads the list and the maker looks up reps and positions in it
  // by index.
  render.ReleasePendingElements();

  ShowInstead(*resultRender, QORViewEdges);
  int stereoMode;
  float stereoValue;
  _support.GetStereoMode(&stereoMode, &stereoValue);
  list<QORViewpoint> lines = Only(*result);
  resultRender->Draw(lines, stereoMode, stereoValue);
  for (QORPooledDisplayList* const displayList : result->GetFilledDisplayList())
    viewpoint.AddFilledDisplayList(displayList);
  // The lists now hang on the viewpoint itself. The clone lets go of them but stays among the
  // results.
  result->ResetFilledDisplayListList();
}
