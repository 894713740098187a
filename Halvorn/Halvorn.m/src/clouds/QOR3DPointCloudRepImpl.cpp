/*
 * Leads the engine through a point cloud with a single request object that frames and the work
 * between them share. Visit brackets a frame on the render, traverses from the eye and raises on
 * the notifier what is still missing; the public Traverse does a pass in evaluation mode and then
 * gives the request its old mode back. The render may be null, so code that needs it checks for it
 * first.
 */
#include "clouds/QOR3DPointCloudRepImpl.h"

#include <utility>

#include "base/QORVisBaseEnv.h"
#include "clouds/QORPointCloudEffect.h"
#include "environment/QORIVisAddOns.h"
#include "graph/QORSGHelper.h"
#include "render/QORRepRender.h"
#include "viewpoint/QOR3DViewpoint.h"

// As the main one, in the frame of the scene.
static QOR3DViewpoint* GetOwn3DViewpoint(const QORRender& render) {
  const auto* const repRender = dynamic_cast<const QORRepRender*>(&render);
  // Another kind of render gives null, as does a viewpoint that isn't 3D, so the static cast is
  // reached only after Is3D has agreed.
  QORViewpoint* const viewpoint = repRender ? repRender->GetOuterViewpoint() : nullptr;
  return viewpoint && viewpoint->Is3D() ? static_cast<QOR3DViewpoint*>(viewpoint) : nullptr;
}

QOR3DPointCloudRepImpl::QOR3DPointCloudRepImpl(OOCPointCloudVisuProxy& proxy, QOR3DPointCloudRender* render,
                                               bool isMovable)
    : _proxy(proxy), _render(render), _isMovable(isMovable) {
  _proxy.BuildLOD(
      true, [] {}, 0);
  _request.mode = OOCPointCloudRequest::Draw;
  _request.flags[3] = _request.furtherFlags[1] = 1;
  TakeOrigin();
}

QOR3DPointCloudRepImpl::~QOR3DPointCloudRepImpl() = default;

void QOR3DPointCloudRepImpl::TakeOrigin() {
  OOCPointCloudVisuProxy::Origin origin = {};
  // Where the proxy has no origin to give, the render keeps the one it has.
  if (_render && _proxy.GetOrigin(origin)) _render->SetOrigin(origin.point);
}

// Traversals.

HRESULT QOR3DPointCloudRepImpl::Traverse(const QORMathPoint& eye) {
  if (!_render) return E_FAIL;
  // Stands in for the requested data when no effect is set. It is created once and never
  // destroyed, so the reference holds until the process ends.
  static const auto& nothing = *new std::vector<std::string>;
  _request.eye[0] = eye.x, _request.eye[1] = eye.y, _request.eye[2] = eye.z;
  _request.isIssued = 1;
  const QORPointCloudEffect* const effect = GetEffect();
  return _proxy.Traverse(*_render, effect ? effect->GetRequestedData() : nothing, _request,
                         OOCPointCloudVisuProxy::TraversalKind);
}

void QOR3DPointCloudRepImpl::Visit(QORRender& render, QORRep* cloud) {
  if (!_render) return;
  _render->BeginVisit(render);
  QORSupport* const support = render.GetSupport();
  QOR3DViewpoint* viewpoint = QORSGHelper::GetMain3DViewpoint(support);
  if (!viewpoint) viewpoint = GetOwn3DViewpoint(render);
  // From BeginVisit on, each way out has to pass EndVisit, this early one too.
  if (!viewpoint || !_render->HasLayout()) return _render->EndVisit();
  if (_animation) _animation->SetViewer(viewpoint->GetViewer());
  if (_isMovable && support) _render->UpdateViewState(*viewpoint, *support, cloud);
  if (render.GetMetaObject()->IsAKindOf("QORAdvancedHighlightCullingRender")) _render->DrawHighlightRep();

  // Also what comes too late for this traversal, or is asked for by it.
  const bool wasLoading = _proxy.IsLoading();
  const HRESULT result = Traverse(viewpoint->GetEyePosition());
  const bool isLoading = wasLoading || _proxy.IsLoading();
  // Nothing was traversed, so the frame shows what the render has cached and only another
  // traversal is asked for.
  if (result == OOCPointCloudVisuProxy::NotTraversed) {
    _render->DrawAllCached();
    _notifier.Raise(OOCPointCloudNotifier::Traverse);
  } else if (isLoading) {
    _notifier.Raise(OOCPointCloudNotifier::Visit | OOCPointCloudNotifier::Traverse);
  } else if (!_render->IsIdle()) {
    // The engine has nothing left to load but the render is still busy: another frame is enough,
    // without a traversal between frames.
    _notifier.Raise(OOCPointCloudNotifier::Visit);
  }
  _render->EndVisit();
}

void QOR3DPointCloudRepImpl::Traverse(QOR3DViewpoint& viewpoint, QORSupport* support, QORRep* cloud) {
  if (!_render || !support || !viewpoint.IsMain3DViewpoint() ||
      _request.mode == OOCPointCloudRequest::DrawLevelsOnly)
    return;
  _render->UpdateViewState(viewpoint, *support, cloud);
  // Visit uses the same request, so the mode must be put back below; otherwise the next frame
  // would evaluate instead of draw.
  const int32_t mode = std::exchange(_request.mode, OOCPointCloudRequest::Evaluate);
  Traverse(viewpoint.GetEyePosition());
  _request.mode = mode;
  // The next frame shows what has changed by it, and asks for more.
  _notifier.HasTraversed();
}

int QOR3DPointCloudRepImpl::Loading() const {
  // The bits add up: a busy render and a loading engine give 1 | 2 = 3. Without a render only the
  // second can be set.
  return (_render && !_render->IsIdle() ? BlocksSkipped : 0) | (_proxy.IsLoading() ? EngineLoads : 0);
}

bool QOR3DPointCloudRepImpl::SetEffect(QORPointCloudEffect* effect) {
  if (!_render || !_render->SetEffect(effect)) return false;
  // Reached only if the render has accepted the effect. The traversal raised next asks for the
  // data of the new one.
  _proxy.OnEffectChanged();
  _notifier.Raise(OOCPointCloudNotifier::Visit | OOCPointCloudNotifier::Traverse);
  return true;
}

// Levels and origin.

void QOR3DPointCloudRepImpl::DirtifyLOD() {
  constexpr uint16_t FirstVersionWithMovingOrigin = 2;
  if (_render) _render->DirtyAllLOD();
  if (_proxy.GetVersion() >= FirstVersionWithMovingOrigin && _request.originFollowsLevels == 1) TakeOrigin();
}

void QOR3DPointCloudRepImpl::ClearLOD() {
  if (_render) _render->ClearLOD();
}

void QOR3DPointCloudRepImpl::SetLODOnly(bool on) {
  _request.mode = on ? OOCPointCloudRequest::DrawLevelsOnly : OOCPointCloudRequest::Draw;
}

void QOR3DPointCloudRepImpl::SetUpdateIteration(uint64_t iteration) {
  _proxy.SetUpdateIteration(iteration);
  // Read again only after the proxy knows the new iteration.
  TakeOrigin();
}

void QOR3DPointCloudRepImpl::TranslateOrigin(const QORMathPointf& origin) {
  const double point[] = {origin.x, origin.y, origin.z};
  if (_render) _render->SetOrigin(point);
}

void QOR3DPointCloudRepImpl::StartLoadingAnimation(const char* component, QORViewer* viewer,
                                                   QOR3DPointCloudRep& cloud) {
  if (QORVisBaseEnv::IsQORVisNoGraphicalAPI()) return;
  _animation = QORFindAddOn<QORIOOCAnimation>(component);
  // An add-on that isn't found leaves null, and Visit then has no animation to give the viewer to.
  if (_animation) _animation->Start(viewer, cloud);
}
