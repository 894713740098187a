#include "support/QORSupport.h"

#include <algorithm>
#include <cstdio>

#include "Math/QORMathPlane.h"
#include "System/QORFatalError.h"
#include "base/QORVisBaseEnv.h"
#include "base/QORVisualizationScheduler.h"
#include "culling/QORCullingRender.h"
#include "drawing/QORDrawRender.h"
#include "materials/QORGraphicMaterial.h"
#include "primitives/QORCharacterFont.h"
#include "settings/QORVisualizationSettings.h"
#include "support/QORColorMap.h"
#include "support/l_QORSupport.h"
#include "twod/HalvornToVisuFConnectTool.h"
#include "viewpoint/QOR3DViewpoint.h"

QORImplementClass(QORSupport, QORCallbackManager);

constinit int QORSupport::_MaxNbLight = 0;

QORSupport::QORSupport(int width, int height, const void* device)
    : _width(static_cast<float>(width)),
      _height(static_cast<float>(height)),
      _device(device),
      _colorMap(std::make_unique<QORColorMap>()),
      _highlightWord(1u | static_cast<unsigned>(QORGetNoZBufferSelectionMode()) << 1) {
  Initialize();
  ComputeVideoSize();
}

QORSupport::QORSupport(const QORSupport& source)
    : QORCallbackManager(),
      _sagPrecision(source._sagPrecision),
      _cullingPrecision(source._cullingPrecision),
      _cullVanishingRatio(source._cullVanishingRatio),
      _width(source._width),
      _height(source._height),
      _ratioWH(source._ratioWH),
      _pixelsPerMM(source._pixelsPerMM),
      _device(source._device),
      _viewpoints(source._viewpoints),
      _colorMap(std::make_unique<QORColorMap>(*source._colorMap)),
      _ambientActivation(source._ambientActivation),
      _viewMode(source._viewMode),
      _background3DViewMode(source._background3DViewMode),
      _polygonMode(source._polygonMode),
      _transparencyMode(source._transparencyMode),
      _fogMode(source._fogMode),
      _antiAliasingMode(source._antiAliasingMode),
      _lightingDisabled(source._lightingDisabled),
      _logicalOperation(source._logicalOperation),
      _stereoMode(source._stereoMode),
      _stereoValue(source._stereoValue),
      _highlightWord(source._highlightWord),
      _clippingPlaneCount(source._clippingPlaneCount),
      _clippingMode(source._clippingMode),
      _boxPlaneCount(source._boxPlaneCount),
      _shadowVersion(source._shadowVersion),
      _shadowMapSize(source._shadowMapSize),
      _displayLayerType(source._displayLayerType) {
  for (QORViewpoint* const viewpoint : _viewpoints) viewpoint->AddRef();
  std::copy_n(source._ambientLight, 3, _ambientLight);
  std::copy_n(source._defaultMaterialProperties, 3, _defaultMaterialProperties);
  std::copy_n(source._clippingPoints, 6, _clippingPoints);
  std::copy_n(source._clippingNormals, 6, _clippingNormals);
  std::copy_n(source._boxPoints, 6, _boxPoints);
  std::copy_n(source._boxNormals, 6, _boxNormals);
  if (source._2DModePlane) _2DModePlane = std::make_unique<QORMathPlane>(*source._2DModePlane);
  Initialize();
  _letter->Copy(*source._letter);
  SetGraphicMaterial(source._graphicMaterial);
  SetDisplayContext(source._displayContext);
  SetShadowOnFlag(source._shadowOn);
}

void QORSupport::Initialize() {
  // A culling render that had to make the scheduler would leave its cache open.
  QORVisualizationScheduler::CreateInstance();
  _letter = new l_QORSupport(*this);
  HalvornToVisuFConnectTool::CreateQORUpdateEvent(_updateEvent);
  HalvornToVisuFConnectTool::CreateQORSwapEvent(_swapEvent);
}

QORSupport::~QORSupport() {
  if (QORVisBaseEnv::GetCheckLifecycle() == 1) QORAssertFatal(m_cRef == 1 || m_cRef == 0);
  for (QORViewpoint* const viewpoint : _viewpoints) viewpoint->Release();
  SetGraphicMaterial(nullptr);
  SetDisplayContext(nullptr);
  if (_updateEvent) HalvornToVisuFConnectTool::ReleaseQORUpdateEvent(_updateEvent);
  if (_swapEvent) HalvornToVisuFConnectTool::ReleaseQORSwapEvent(_swapEvent);
  _letter->Release();
}

QORCharacterFont* QORSupport::GetCharacterFont() const {
  static QORCharacterFont* const font = new QORCharacterFont;  // a render may outlive it
  return font;
}

// Viewpoints.

void QORSupport::AddViewpoint(QORViewpoint* viewpoint, int afterEquals) {
  if (!viewpoint || _viewpoints.Find(viewpoint) >= 0) return;
  const int priority = viewpoint->GetPriority();
  int place = _viewpoints.Size();
  while (place > 0 && (_viewpoints[place - 1]->GetPriority() > priority ||
                       (!afterEquals && _viewpoints[place - 1]->GetPriority() == priority)))
    --place;
  _viewpoints.InsertItem(place, viewpoint);
  _letter->_InvalidViewpointList();
}

void QORSupport::RemoveViewpoint(QORViewpoint* viewpoint) {
  if (viewpoint) {
    _viewpoints.RemoveItem(viewpoint);
    viewpoint->Modify();
  }
  _letter->_InvalidViewpointList();
}

void QORSupport::InitViewpoints() {
  for (QORViewpoint* const viewpoint : _viewpoints) {
    if (!viewpoint->IsInitDone()) viewpoint->Reframe(_width, _height, _pixelsPerMM, _ratioWH);
  }
}

// The frame.

void QORSupport::Draw() {
  _PerformDraw(nullptr, 0, 0);
}

void QORSupport::DoDrawJob() {
  _PerformDraw(nullptr, 0, 0);
}

void QORSupport::DrawSceneDirectly(QORViewpoint* viewpoint, short flag, short forceSprites) {
  if (forceSprites) _letter->ForceSpritesActivation(0);
  _PerformDraw(viewpoint, flag, forceSprites);
}

void QORSupport::_PerformDraw(QORViewpoint*, short, short forceSprites) {
  _letter->RefreshFromScene();
  QORVisualizationScheduler::LockCachedDestructions();
  _letter->LockDeferredDraw();
  _letter->UpdateIntrospectionData();
  if (forceSprites) _letter->ForceSpritesActivation(1);

  list<QORViewpoint> clones;
  for (QORViewpoint* const viewpoint : _viewpoints) {
    if (QORViewpoint* const clone = viewpoint->FullClone()) clones.AppendItem(clone);
  }
  CullFrame(clones);
  DrawFrame(clones);
  ResetDL(clones);
  for (QORViewpoint* const clone : clones) clone->Release();

  if (forceSprites) _letter->ForceSpritesActivation(0);
  _letter->UnlockDeferredDraw();
  QORVisualizationScheduler::UnlockCachedDestructions();
}

void QORSupport::CullFrame(list<QORViewpoint>& viewpoints) {
  const std::unique_ptr<QORRender> render(CreateCullingRender());
  if (!render) return;
  render->SetSubSupportData(_letter->GetSubSupportData());
  if (render->IsAKindOf(QORRepRender::ClassName())) {
    QORRepRender& repRender = static_cast<QORRepRender&>(*render);
    // The advanced techniques draw these themselves.
    if (!_letter->GetHighlightRendering(0).IsPlain()) repRender.Disable(QORRepRender::MainHighlight, true);
    if (!_letter->GetHighlightRendering(1).IsPlain()) repRender.Disable(QORRepRender::MainFurtive, true);
  }
  DrawWithRender(render.get(), viewpoints);
}

void QORSupport::DrawFrame(list<QORViewpoint>& viewpoints) {
  const std::unique_ptr<QORDrawRender> render(CreateDrawingRender());
  if (!render) return;
  render->SetSubSupportData(_letter->GetSubSupportData());
  for (QORViewpoint* const viewpoint : viewpoints) {
    list<QORViewpoint> one;
    one.AppendItem(viewpoint);
    render->SetWidthAndHeight(_width, _height);
    render->Draw(one, _stereoMode, _stereoValue);
  }
}

void QORSupport::ResetDL(list<QORViewpoint>& viewpoints) {
  for (QORViewpoint* const viewpoint : viewpoints) viewpoint->ResetFilledDisplayList();
}

QORRender* QORSupport::CreateCullingRender() {
  return new QORCullingRender(*this);
}

QORDrawRender* QORSupport::CreateDrawingRender() {
  return new QORDrawRender(*this);
}

void QORSupport::CleanCullingRender(QORRender* render) {
  if (render) static_cast<QORCullingRender*>(render)->Clean(*this);
}

void QORSupport::DrawWithRender(QORRender* render, list<QORViewpoint>& viewpoints) {
  render->Draw(viewpoints, _stereoMode, _stereoValue);
  render->DrawFurtive(viewpoints, _stereoMode, _stereoValue);
  render->DrawDialog(viewpoints, 0, _stereoValue);
}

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

QORPixelImage* QORSupport::GrabPixelImage(int, int, int, int, QORPixelImage*, int) {
  return nullptr;
}
