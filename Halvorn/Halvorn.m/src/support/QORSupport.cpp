// The life of a support, its viewpoints, and the road of a frame.

#include "support/QORSupport.h"

#include <cstdio>
#include <utility>

#include "Engine/VKLKernel.h"
#include "Math/QORMathPlane.h"
#include "System/QORFatalError.h"
#include "System/QORGetEnv.h"
#include "System/QORHolder.h"
#include "System/QORMemoryGuard.h"
#include "System/QORNewOrThrow.h"
#include "System/QORRecord.h"
#include "ambiance/QORVisColor.h"
#include "base/HalvornToVisuFConnectTool.h"
#include "base/QORVisBaseEnv.h"
#include "base/QORVisualizationScheduler.h"
#include "base/QORVizDisplayContext.h"
#include "drawing/QORDrawRender.h"
#include "environment/QORVisInfiniteEnvironmentStack.h"
#include "environment/QORVisRenderingQualityManager.h"
#include "filters/QORVis2DModeFilter.h"
#include "filters/QORVisContextFilter.h"
#include "graph/QORGraphRevision.h"
#include "graph/QORVizElementType.h"
#include "materials/QORGraphicMaterial.h"
#include "primitives/QORCharacterFont.h"
#include "settings/QORVisualizationSettings.h"
#include "silhouettes/QORHLRFrame.h"
#include "silhouettes/QOROutlineCullingRender.h"
#include "support/QORColorMap.h"
#include "support/l_QORSupport.h"
#include "textures/VisResourceManager.h"
#include "viewpoint/QOR3DViewpoint.h"

QORImplementClass(QORSupport, QORCallbackManager);

constinit int QORSupport::_MaxNbLight = 0;

// The order matters: ReadUserSettings works on the letter that Initialize makes, and reads the
// background through the colour map made before the body.
QORSupport::QORSupport(int width, int height, const void* device)
    : _colorMap(std::make_unique<QORColorMap>()) {
  SetWidthAndHeight(static_cast<float>(width), static_cast<float>(height));
  _settings.device = device;
  Initialize();
  ComputePointToPixelScale();
  ComputeVideoSize();
  _environments = QORVisInfiniteEnvironmentStack::Create(this);
  ReadUserSettings();
}

// The viewpoints are shared with the source, but the letter, the events, the colour map and the
// environments are the copy's own.
QORSupport::QORSupport(const QORSupport& source)
    : QORCallbackManager(),
      _settings(source._settings),
      _viewpoints(source._viewpoints),
      _colorMap(std::make_unique<QORColorMap>(*source._colorMap)),
      _clippingPlanes(source._clippingPlanes),
      _clippingMode(source._clippingMode),
      _userBackground(source._userBackground) {
  // The copied list holds bare pointers, and the destructor releases each of them, so each needs a
  // reference for this support.
  for (QORViewpoint* const viewpoint : _viewpoints) viewpoint->AddRef();
  Initialize();
  _letter->Copy(*source._letter);
  // A copy makes single pictures: it draws as well while the view moves as when it stands still.
  _letter->SetDynamicRenderingQuality({});
  QORVisRayTracingProperties rayTracing = _letter->GetClapRayTracingProperties();
  rayTracing.dynamicQuality = rayTracing.staticQuality;
  _letter->SetClapRayTracingProperties(rayTracing);

  if (source._2DModePlane) _2DModePlane = std::make_unique<QORMathPlane>(*source._2DModePlane);
  SetViewModeContextualFilter(source._viewModeFilter);
  SetGraphicMaterial(source._graphicMaterial);
  SetShadowOnFlag(source._shadowOn);
  // When the source's environments yield no stack, the copy starts with a fresh one, as a new
  // support does.
  _environments = QORVisInfiniteEnvironmentStack::Create(this, source._environments, 1);
  if (!_environments) _environments = QORVisInfiniteEnvironmentStack::Create(this);
  UpdateInfiniteEnvironment();
}

// Both constructors come through here before they touch the letter.
void QORSupport::Initialize() {
  // A culling render that had to make the scheduler would leave its cache open.
  QORVisualizationScheduler::CreateInstance();
  // For good: textures outlive the support that made them.
  VisResourceManager::IncInstance();
  _letter = QORHandler<l_QORSupport>::Adopt(QORNewOrThrow<l_QORSupport>(*this));
  // Read once for the process, so a later change of the environment variable has no effect.
  static const bool debugsSprites = QORGetEnv("VISU_DEBUG_SPRITES") != nullptr;
  if (debugsSprites) _letter->AddDebugMode(l_QORSupport::DebugSprites);
  HalvornToVisuFConnectTool::CreateQORUpdateEvent(_updateEvent);
  HalvornToVisuFConnectTool::CreateQORSwapEvent(_swapEvent);
}

// That of the user, unless the host has set one, also in the colour map.
static uint32_t GetBackground(const QORSupport& support) {
  QORVisColorf color;
  support.GetBackgroundColor(color.RGBA(), color.RGBA() + 1, color.RGBA() + 2);
  return QORVisColor(color).Color();
}

void QORSupport::ReadUserSettings() {
  _settings.highlightMode = QORGetNoZBufferSelectionMode();
  // The first frame compares with this value, so it reports a change of background only if one has
  // happened since construction.
  _userBackground = GetBackground(*this);

  // The variable wins over the user's setting, and picking then runs with default options, without
  // the fast choice.
  static const bool forcesGPUPicking = QORGetEnv("VIS_GPU_PICKING") != nullptr;
  if (forcesGPUPicking)
    _letter->ActivateGPUPicking(true, {});
  else if (QORGetGPUPicking())
    _letter->ActivateGPUPicking(true, {.fast = QORGetFastGPUPicking() != 0});

  // Recorded sessions and simple drivers keep the plain highlight.
  static const bool followsHighlightSettings =
      !QORRecord::GetMain() && !QORGetEnv("QORAGNNOAPI") && !QORGetEnv("QOR_GENERIC_DRIVER");
  // Whatever follows here is skipped for recorded sessions; settings that all supports need belong
  // above.
  if (!followsHighlightSettings) return;
  using Manager = QORVisRenderingQualityManager;
  QORVisHighlightRenderingData highlight, prehighlight;
  Manager::UpdateHighlightDataFromMode(QORGetHighlightMode(), highlight);
  // Slot 0 is the highlight and slot 1 the prehighlight.
  Manager::SetHighlightRendering(*this, 0, highlight);
  Manager::UpdatePreHighlightDataFromMode(QORGetPreHighlightMode(), prehighlight);
  Manager::SetHighlightRendering(*this, 1, prehighlight);
}

QORSupport::~QORSupport() {
  if (QORVisBaseEnv::GetCheckLifecycle() == 1) QORAssertFatal(m_cRef == 1 || m_cRef == 0);
  // The member is null before the stack is destroyed, so code called back meanwhile, such as
  // AddViewpoint, sees that there is none.
  std::exchange(_environments, nullptr)->Destroy(0);
  // Subscribers that hear of a viewpoint's end find the support without any.
  const list<QORViewpoint> viewpoints = std::move(_viewpoints);
  // The letter hears of the empty list before the viewpoints are released, while the pointers are
  // still valid.
  _letter->_InvalidViewpointList();
  for (QORViewpoint* const viewpoint : viewpoints) viewpoint->Release();
  if (_updateEvent) HalvornToVisuFConnectTool::ReleaseQORUpdateEvent(_updateEvent);
  if (_swapEvent) HalvornToVisuFConnectTool::ReleaseQORSwapEvent(_swapEvent);
}

QORCharacterFont* QORSupport::GetCharacterFont() const {
  return &QORCharacterFont::GetShared();
}

// Viewpoints.

void QORSupport::AddViewpoint(QORViewpoint* viewpoint, int afterEquals) {
  // A null or known viewpoint leaves the list, and the caller's reference, as they are.
  if (!viewpoint || _viewpoints.Find(viewpoint) >= 0) return;
  const int priority = viewpoint->GetPriority();
  // Searches from the end. With priorities 1, 2, 2, 5 a new 2 goes to place 3 after its equals, or
  // to place 1 before them.
  int place = _viewpoints.Size();
  while (place > 0 && (_viewpoints[place - 1]->GetPriority() > priority ||
                       (!afterEquals && _viewpoints[place - 1]->GetPriority() == priority)))
    --place;
  _viewpoints.InsertItem(place, viewpoint);
  if (_showsEnvironment && _environments && QOR3DViewpoint::AsMain(viewpoint))
    _environments->SetModifyViewpoint();
  _letter->_InvalidViewpointList();
}

// Null removes nothing but still tells the letter. Otherwise the viewpoint is marked as modified,
// even if it was not in the list.
void QORSupport::RemoveViewpoint(QORViewpoint* viewpoint) {
  if (viewpoint) {
    _viewpoints.RemoveItem(viewpoint);
    viewpoint->Modify();
  }
  _letter->_InvalidViewpointList();
}

// The loop reads the list afresh at each step and counts on a null past its end to stop.
void QORSupport::InitViewpoints() {
  const Area& area = _settings.area;
  // Subscribers hear of each, and may change the list.
  for (int i = 0; QORViewpoint* const viewpoint = _viewpoints[i]; ++i) {
    if (!viewpoint->IsInitDone()) viewpoint->Reframe(area.width, area.height, area.pixelsPerMM, area.ratioWH);
  }
}

// The frame.

void QORSupport::Draw() {
  DrawFrame(nullptr, 0, 0);
}

void QORSupport::DoDrawJob() {
  DrawFrame(nullptr, 0, 0);
}

void QORSupport::DrawSceneDirectly(QORViewpoint* viewpoint, short flag, short forceSprites) {
  if (forceSprites) _letter->ForceSpritesActivation(0);
  DrawFrame(viewpoint, flag, forceSprites);
}

void QORSupport::DrawFrame(QORViewpoint* viewpoint, short flag, short forceSprites) {
  // The host may release the support during the frame. Declared first, this handle goes last,
  // after the memory guard has ended.
  const QORHandler<QORSupport> aliveUntilTheEnd(this);
  const QORMemoryGuard guard;
  // Catches a changed user setting that no call has reported, by comparing with the colour at the
  // end of the last frame.
  if (_userBackground != GetBackground(*this)) _letter->TellChange(QORSupportChange::Background);
  _ForceSynchro();
  _PerformDraw(viewpoint, flag, forceSprites);
  // Taken again after the drawing, so that a background changed by the frame itself doesn't count
  // as a change in the next one.
  _userBackground = GetBackground(*this);  // environments bring their own
}

namespace {

// What must end with the frame, also when a driver throws.
class Frame {
 public:
  // Locks first and forces sprites second; the destructor undoes this in reverse, after it has
  // released the clones. The scope member is destroyed after the destructor's body, so it still
  // holds during all of that.
  Frame(l_QORSupport& letter, bool forcesSprites) : _letter(letter), _forcesSprites(forcesSprites) {
    _letter.LockDeferredDraw();
    if (forcesSprites) _letter.ForceSpritesActivation(1);
  }
  Frame(const Frame&) = delete;
  Frame& operator=(const Frame&) = delete;
  ~Frame() {
    for (QORViewpoint* const clone : clones) clone->Release();
    if (_forcesSprites) _letter.ForceSpritesActivation(0);
    _letter.UnlockDeferredDraw();
  }

  // Owns one reference to each clone.
  list<QORViewpoint> clones;

 private:
  const QORFrameScope _scope;
  l_QORSupport& _letter;
  const bool _forcesSprites;
};

}  // namespace

// Clones the viewpoints, records their scenes into display lists, replays these and empties them.
// The clones live in the frame object, so they are released on every way out.
void QORSupport::_PerformDraw(QORViewpoint*, short, short forceSprites) {
  _letter->RefreshFromScene();
  _letter->UpdatePrecision();
  Frame frame(*_letter, forceSprites != 0);
  _letter->UpdateIntrospectionData();

  list<QORViewpoint>& clones = frame.clones;
  // The holder keeps the clone's reference in case appending throws; only once the clone is in the
  // list does the reference pass to the frame. A viewpoint that makes no clone adds nothing.
  const auto take = [&clones](QORViewpoint* made) {
    QORHolder<QORViewpoint> clone(made);
    if (clone) clones.AppendItem(clone.get());
    clone.release();
  };
  // The clone on top follows its full clone directly, and DrawClones keeps this order, so it is
  // drawn later and lies over it.
  for (QORViewpoint* const viewpoint : _viewpoints) {
    take(viewpoint->FullClone());
    take(viewpoint->CloneOnTop());
  }
  QORHLRFrame hiddenLines(*this);
  // Must be read before culling, to tell a request that was already there from one that comes
  // during it.
  const bool isInTime = !_interruptDraw;
  // Ordinary culling also steps in when the hidden line frame answers that it has not culled.
  if (!ViewMode(QORViewHiddenLines) || !hiddenLines.Cull(clones)) CullClones(clones);
  // Three cases: asked before culling, nothing is shown; asked during culling, everything recorded
  // up to then is; not asked yet, only volumes are still shown should the request come while
  // drawing.
  _shownWhenInterrupted = !isInTime ? Shown::Nothing : _interruptDraw ? Shown::Everything : Shown::Volumes;
  DrawClones(clones);
  // Outside the drawing pass an interrupted support must show nothing, and IsReplayInterrupted
  // reads this.
  _shownWhenInterrupted = Shown::Nothing;
  ResetDL(clones);
  VisResourceManager::GetInstance()->Clean();
}

bool QORSupport::ShowsInterrupted(QORVizElementType type) const {
  return _shownWhenInterrupted == Shown::Everything ||
         (_shownWhenInterrupted == Shown::Volumes && type == QORVizVolumes);
}

// Repeats the culling while it maps further vertices, because lists recorded earlier in the same
// pass may then be out of date.
void QORSupport::CullClones(list<QORViewpoint>& clones) {
  // Places of a part may go on disagreeing about its texture coordinates.
  constexpr int Most = 3;
  for (int i = 1;; ++i) {
    const std::unique_ptr<QORRender> render(CreateCullingRender());
    if (!render) return;
    render->SetSubSupportData(_letter->GetSubSupportData());
    // Only a rep render has these switches; a driver may return another kind from
    // CreateCullingRender.
    if (render->IsAKindOf(QORRepRender::ClassName())) {
      QORRepRender& repRender = static_cast<QORRepRender&>(*render);
      // A highlight that isn't plain is drawn by other means, so recording it here as well would
      // show it twice.
      if (!IsHighlightPlain(false)) repRender.Disable(QORRepRender::MainHighlight, true);
      if (!IsHighlightPlain(true)) repRender.Disable(QORRepRender::MainFurtive, true);
    }
    // Compared after the pass: if the count has moved, vertices were mapped meanwhile.
    const uint64_t vertices = QORGraphRevision::MappedVertices.Get();
    DrawWithRender(render.get(), clones);
    // Returns before the lists are reset, so those of the last pass remain for DrawClones. If the
    // count moves in pass 1 but not in pass 2, pass 2 is kept; if it moves each time, pass 3 is.
    if (i == Most || QORGraphRevision::MappedVertices.Get() == vertices) return;
    // Another place of the same part may have been recorded before they moved.
    ResetDL(clones);
  }
}

// One render serves all clones, but each is drawn as a list of its own, in the order in which they
// were taken.
void QORSupport::DrawClones(list<QORViewpoint>& clones) {
  const std::unique_ptr<QORDrawRender> render(CreateDrawingRender());
  if (!render) return;
  render->SetSubSupportData(_letter->GetSubSupportData());
  for (QORViewpoint* const clone : clones) {
    list<QORViewpoint> one;
    one.AppendItem(clone);
    render->SetWidthAndHeight(_settings.area.width, _settings.area.height);
    render->Draw(one, _settings.stereoMode, _settings.stereoValue);
  }
}

void QORSupport::ResetDL(list<QORViewpoint>& viewpoints) {
  for (QORViewpoint* const viewpoint : viewpoints) viewpoint->ResetFilledDisplayList();
}

// The caller owns the render, here as in CreateDrawingRender. A driver may answer null, and the
// pass is then left out.
QORRender* QORSupport::CreateCullingRender() {
  return new QOROutlineCullingRender(*this);
}

QORDrawRender* QORSupport::CreateDrawingRender() {
  return new QORDrawRender(*this);
}

void QORSupport::CleanCullingRender(QORRender* render) {
  // The cast is unchecked: the render must be a QORCullingRender. Null is let through.
  if (render) static_cast<QORCullingRender*>(render)->Clean(*this);
}

void QORSupport::FillRenderWithFilter(QORRepRender& render) const {
  if (_viewModeFilter && ViewMode(QORViewWithoutWires | QORViewWithoutAxes | QORViewWithoutPoints))
    render.AddFilterForMainViewpoints(_viewModeFilter);
  // The mode has no effect until there is a plane. Each call makes a new filter, whose first
  // reference the handler takes over.
  if (_2DMode != QORVis2DModeOff && _2DModePlane) {
    render.AddFilterForMainViewpoints(
        QORHandler<QORVisFilter>::Adopt(QORVis2DModeFilter::Create(*_2DModePlane, _2DMode)));
  }
}

void QORSupport::DrawWithRender(QORRender* render, list<QORViewpoint>& viewpoints) {
  VKL_PROFILE_SCOPE("QORSupport::DrawWithRender");
  render->Draw(viewpoints, _settings.stereoMode, _settings.stereoValue);
  render->DrawFurtive(viewpoints, _settings.stereoMode, _settings.stereoValue);
  // Dialogs are passed stereo mode 0, whatever the support's own mode is.
  render->DrawDialog(viewpoints, 0, _settings.stereoValue);
}

// Works on the viewpoints themselves, not on clones, and leaves their display lists filled;
// emptying them with ResetDL is up to the caller. Empty viewpoints and repeated ones are left out,
// and the answer holds no references of its own.
list<QORViewpoint> QORSupport::Culling(list<QORViewpoint>& viewpoints) {
  list<QORViewpoint> filled;
  for (QORViewpoint* const viewpoint : viewpoints) {
    if (!viewpoint->IsEmpty() && filled.Find(viewpoint) < 0) filled.AppendItem(viewpoint);
  }
  const std::unique_ptr<QORRender> render(CreateCullingRender());
  if (render) DrawWithRender(render.get(), filled);
  return filled;
}

void QORSupport::Drawing(list<QORViewpoint>&) {
  std::fputs("ArchiPipeline : the Drawing function of QORSupport does nothing anymore\n", stderr);
}

// The base class has no pixels, so it answers null even when the caller passes an image to fill.
QORPixelImage* QORSupport::GrabPixelImage(int, int, int, int, QORPixelImage*, int) {
  return nullptr;
}

QORPixelImage* QORSupport::GrabPixelZImage(int, int, int, int, QORPixelImage*) {
  return nullptr;
}

float* QORSupport::ReadZBuffer(int, int, int, int) {
  return nullptr;
}
