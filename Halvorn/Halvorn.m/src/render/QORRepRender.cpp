#include "render/QORRepRender.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "Math/QORMathPlane.h"
#include "System/QORCheck.h"
#include "System/list.h"
#include "filters/QORVisFilter.h"
#include "filters/QORVisFiltersStack.h"
#include "geometry/QOR3DBoundingSphere.h"
#include "geometry/QOR3DViewport.h"
#include "geometry/QOR3x3Matrix.h"
#include "geometry/QORIntersectBox.h"
#include "materials/QORDecalStack.h"
#include "materials/QORMaterialApplication.h"
#include "materials/QORMaterialStack.h"
#include "rep/QORRep.h"
#include "reps/QOR3DBagRep.h"
#include "settings/QORVisualizationSettings.h"
#include "support/QORSupport.h"
#include "support/l_QORSupport.h"
#include "viewpoint/QOR2DViewpoint.h"
#include "viewpoint/QOR3DViewpoint.h"

QORImplementClass(QORRepRender, QORRender);

namespace {

enum ViewModeBit { FacesMode = 1, EdgesMode = 2, ShadingMode = 8, TransparentMode = 1024, FilterMode = 2048 };

// Bits of a rep's word; the two lowest that IsOkToDraw answers come from DrawnShift on.
enum DrawDataBit : uint32_t {
  DrawnShift = 16,
  Drawn = 3u << DrawnShift,
  MaterialPushed = 1u << 19,
  UVTransformPushed = 1u << 20,
  DecalsActive = 1u << 23,
  Filtered = 1u << 24,
  WorldScaleCancelled = 1u << 25,
  ScissorDrawn = 1u << 26
};

constexpr int FilteredLayers = 1000;

constexpr QORMathVector NoScale(1, 1, 1);

QOR4x4Matrix MakeScaling(const QORMathVector& scale) {
  return QOR4x4Matrix(QORMathVector(scale.x, 0, 0), QORMathVector(0, scale.y, 0),
                      QORMathVector(0, 0, scale.z), QORMathVector());
}

// The turn of a matrix, without its translation.
QOR4x4Matrix WithoutTranslation(QOR4x4Matrix matrix) {
  matrix.SetTranslation(QORMathVector());
  return matrix;
}

template <class View>
void ReleaseMoved(View*& view) {
  if (view && view->IsMalloced())
    view->Release();
  else
    std::free(view);
  view = nullptr;
}

// Nothing that watches the scene for changes reacts while it is drawn.
class WatcherPause {
 public:
  explicit WatcherPause(QORSupport& support) : _letter(support.GetLetter()) { _letter.LockUpdateWatcher(); }
  WatcherPause(const WatcherPause&) = delete;
  WatcherPause& operator=(const WatcherPause&) = delete;
  ~WatcherPause() { _letter.UnlockUpdateWatcher(); }

 private:
  l_QORSupport& _letter;
};

class DecalVisitor : public QORDecalStack::Visitor {
 public:
  explicit DecalVisitor(QORRepRender& render) : _render(render) {}
  void PushDecal(const QORDecalProjector* projector, VisMaterialApplication* application,
                 const QOR4x4Matrix& matrix, const float* placement, void*) override {
    _render.PushDecal(projector, application->GetGraphicMaterial(), matrix, placement);
  }
  void PopDecal(const QORDecalProjector* projector) override { _render.PopDecal(projector); }

 private:
  QORRepRender& _render;
};

bool IsMain(QORViewpoint& viewpoint) {
  return viewpoint.Is3D() && static_cast<QOR3DViewpoint&>(viewpoint).IsMain3DViewpoint();
}

}  // namespace

QORRepRender::QORRepRender(const QORSupport& support) : QORRender(support) {
  ReadSupport(support);
}

QORRepRender::QORRepRender(const QORRepRender& source) : QORRender(source) {
  CopyState(source);
}

QORRepRender& QORRepRender::operator=(const QORRepRender& source) {
  if (this == &source) return *this;
  LeaveMatrices();
  QORRender::operator=(source);
  CopyState(source);
  return *this;
}

QORRepRender::~QORRepRender() {
  LeaveMatrices();
  ReleaseFilters();
}

void QORRepRender::ReleaseFilters() {
  if (_filters) _filters->Release();
  _filters = nullptr;
  for (QORVisFilter* filter : std::exchange(_mainViewpointFilters, {})) filter->Release();
}

void QORRepRender::Clean(const QORSupport& support) {
  LeaveMatrices();
  QORRender::Clean(support);
  static_cast<QORRepRenderState&>(*this) = QORRepRenderState();
  m_DrawDataStackPos = 0;
  m_MaterialStack.reset();
  m_DecalStack.reset();
  ReleaseFilters();
  ReadSupport(support);
}

void QORRepRender::ReadSupport(const QORSupport& support) {
  if (support.GetBoxNbPlane() != 6) return;
  QORMathPointf* points;
  QORMathDirectionf* normals;
  support.GetBoxPointAndNormal(&points, &normals);
  CheckParallelepipedBox(&points->x, &normals->x, 0);
}

// The traversal under way belongs to each render.
void QORRepRender::CopyState(const QORRepRender& source) {
  static_cast<QORRepRenderState&>(*this) = source;
  m_DrawDataStackPos = 0;
  m_MaterialStack.reset(source.m_MaterialStack ? new QORMaterialStack(*source.m_MaterialStack) : nullptr);
  m_DecalStack.reset(source.m_DecalStack ? new QORDecalStack(*source.m_DecalStack) : nullptr);

  ReleaseFilters();
  _filters = source._filters;
  if (_filters) _filters->AddRef();
  for (QORVisFilter* filter : source._mainViewpointFilters) AddFilterForMainViewpoints(filter);
}

// Traversals.

void QORRepRender::Draw(list<QORViewpoint>& viewpoints, int, float) {
  const WatcherPause pause(*_support);
  for (int i = 0; QORViewpoint* const viewpoint = viewpoints[i]; ++i) DrawViewpoint(viewpoint);
}

void QORRepRender::DrawRepList(list<QORRep>& reps) {
  for (int i = 0; QORRep* const rep = reps[i]; ++i) {
    if (rep->IsInvalid()) rep->ComputeBoundingElement(_showSpace);
    rep->Draw(*this, 0);
  }
}

void QORRepRender::ImposeTransparency(bool on) {
  QORGraphicAttributeSet attributes;
  attributes.SetColorRGBA(255, 255, 255, on ? 128 : 0);
  attributes.SetTransparentMode(on);
  InheritAttributes(&attributes, on ? 0x1000 : 0x2000);
}

void QORRepRender::DrawViewpoint(QORViewpoint* viewpoint) {
  if (!viewpoint) return;
  if (_spritesActivated && viewpoint->GetSpriteUpToDateFlag()) return;
  _showSpace = viewpoint->IsShowSpace();
  BeginDraw(*viewpoint, 0);
  const bool transparent = ViewMode(TransparentMode);
  if (transparent) ImposeTransparency(true);

  DrawRepList(viewpoint->GetRepList());
  if (QORGetHighlightActivation() && !IsDisabled(Highlight) &&
      !(IsDisabled(MainHighlight) && IsMain(*viewpoint))) {
    DrawHighLight();
    DrawRepList(viewpoint->GetHighlightRepList());
    EndDrawHighLight();
  }
  if (!IsDisabled(Prehighlight)) DrawRepList(viewpoint->GetPrehighlightRepList());

  if (transparent) ImposeTransparency(false);
  EndDraw(*viewpoint);
}

void QORRepRender::DrawFurtive(list<QORViewpoint>& viewpoints, int, float) {
  if (IsDisabled(Furtive)) return;
  const WatcherPause pause(*_support);
  DisableOverlaidFeatures(true);
  for (int i = 0; QORViewpoint* const viewpoint = viewpoints[i]; ++i) DrawFurtiveViewpoint(viewpoint);
  DisableOverlaidFeatures(false);
}

void QORRepRender::DrawFurtiveViewpoint(QORViewpoint* viewpoint) {
  if (!viewpoint || (IsDisabled(MainFurtive) && IsMain(*viewpoint))) return;
  SetFurtive(1);
  _showSpace = viewpoint->IsShowSpace();
  BeginDraw(*viewpoint, 1);
  const bool transparent = ViewMode(TransparentMode);
  if (transparent) ImposeTransparency(true);
  DrawRepList(viewpoint->GetFurtiveRepList());
  if (transparent) ImposeTransparency(false);
  EndDraw(*viewpoint);
  SetFurtive(0);
}

void QORRepRender::DrawDialog(list<QORViewpoint>& viewpoints, int, float) {
  if (IsDisabled(Dialog)) return;
  const WatcherPause pause(*_support);
  _dialogMode = 1;
  DisableOverlaidFeatures(true);
  const int viewMode = _viewMode;
  for (int i = 0; QORViewpoint* const viewpoint = viewpoints[i]; ++i) {
    list<QORRep>& reps = viewpoint->GetDialogRepList();
    if (reps.Size() == 0) continue;
    _showSpace = viewpoint->IsShowSpace();
    _viewMode = (_viewMode & ~EdgesMode) | ShadingMode;
    BeginDraw(*viewpoint, 2);
    DrawRepList(reps);
    EndDraw(*viewpoint);
  }
  _viewMode = viewMode;
  DisableOverlaidFeatures(false);
  _dialogMode = 0;
}

void QORRepRender::DisableOverlaidFeatures(bool disable) {
  Disable(RenderingStyle, disable);
  Disable(Background3DViewMode, disable);
}

void QORRepRender::Disable(int property, bool disable) {
  int& count = _disabled[property];
  if (disable) {
    if (count++ == 0 && property == Background3DViewMode)
      _savedBackground3DViewMode = std::exchange(_background3DViewMode, 0);
  } else if (count != 0) {
    if (--count == 0 && property == Background3DViewMode) _background3DViewMode = _savedBackground3DViewMode;
  }
}

void QORRepRender::BeginDraw(QORViewpoint& viewpoint, unsigned) {
  BeginDraw(viewpoint);
}

void QORRepRender::BeginDraw(QORViewpoint& viewpoint) {
  QORRender::BeginDraw(viewpoint);
  PushViewpointFilters(viewpoint);
  if (!IsMain(viewpoint)) return;
  const VisMaterialApplication* const material = _support->GetLetter().GetDefaultMaterialApplication();
  _defaultMaterialPushed = material && !_dialogMode;
  if (_defaultMaterialPushed) PushDefaultMaterial(material);
  const QORMathVector& scale = static_cast<QOR3DViewpoint&>(viewpoint).GetWorldScale();
  if (!_applyWorldScale) {
    _worldScaled = false;
  } else if (!(scale == NoScale)) {
    _worldScale = scale;
    SetWorldScale(scale);
  }
}

void QORRepRender::EndDraw(QORViewpoint& viewpoint) {
  if (std::exchange(_defaultMaterialPushed, false)) PopDefaultMaterial();
  PopViewpointFilters(viewpoint);
  if (_applyWorldScale && _worldScaled && IsMain(viewpoint)) SetWorldScale(NoScale);
  LeaveMatrices();
  QORRender::EndDraw(viewpoint);
}

// The protocol of a rep.

QORRepRender::DrawData* QORRepRender::AllocDrawData() {
  const unsigned block = m_DrawDataStackPos / DrawDataBlock;
  if (block == _drawData.size()) _drawData.emplace_back(new DrawData[DrawDataBlock]);
  return &_drawData[block][m_DrawDataStackPos++ % DrawDataBlock];
}

void QORRepRender::FreeDrawData() {
  if (QORCheckTrue(m_DrawDataStackPos > 0)) --m_DrawDataStackPos;
}

int QORRepRender::DrawRepresentation(QORRep& rep, int mode, void*& data) {
  QORRender::DrawRepresentation(rep);
  DrawData* const entry = AllocDrawData();
  data = entry;
  uint32_t word = Drawn;
  entry->inheritance = 0;
  if (FilterRepresentation(rep)) {
    entry->word = word | Filtered;
    return 0;
  }

  const QORGraphicAttributeSet& attributes = rep.GetRepGAS();
  if (rep.IsAScissorRep()) {
    if (float* const polygon = rep.GetScissorPolygon()) {
      DrawScissor(polygon, attributes);
      word |= ScissorDrawn;
    }
  }
  if (_worldScaled && !rep.IsWorldScalable()) {
    SetWorldScale(NoScale);
    word |= WorldScaleCancelled;
  }

  if (_viewMode & ShadingMode || _support->GetViewMode() & FilterMode) {
    const uint32_t drawn = rep.IsOkToDraw(*this, mode) & 3;
    word = (word & ~Drawn) | drawn << DrawnShift;
    if (drawn) {
      const list<QORMaterialApplication>& applications = rep.GetListOfMaterialApplication();
      PushRepMaterial(rep, applications, word);
      if (_viewMode & ShadingMode && (applications.Size() != 0 || m_DecalStack))
        PushRepDecals(rep, applications, word);
    }
  }
  entry->word = word;
  if (!(word & Drawn)) return 0;

  unsigned flags = rep.GetInheritanceMode();
  const bool highlighted = attributes.Has(QORGraphicAttributeSet::Highlighted);
  if (highlighted != attributes.Has(QORGraphicAttributeSet::Lowlighted)) flags |= highlighted ? 0x01 : 0x04;
  if (flags != 0) {
    entry->inheritance = flags;
    InheritAttributes(&attributes, flags);
  }
  return (word & Drawn) >> DrawnShift;
}

int QORRepRender::EndDrawRepresentation(QORRep& rep, void*& data) {
  QORRender::EndDrawRepresentation(rep, data);
  if (!data) return 1;
  const DrawData entry = *static_cast<const DrawData*>(data);
  // Each flag of a push becomes that of its pop.
  if (entry.inheritance != 0) InheritAttributes(&rep.GetRepGAS(), entry.inheritance << 1);
  if (entry.word & DecalsActive) {
    DecalVisitor visitor(*this);
    m_DecalStack->PopOperation(visitor);
  }
  if (entry.word & MaterialPushed) PopMaterial(data);
  data = nullptr;
  FreeDrawData();
  if (entry.word & Filtered) return 1;

  if (entry.word & WorldScaleCancelled) SetWorldScale(_worldScale);
  if (entry.word & ScissorDrawn) EndDrawScissor();
  EndFilterRepresentation(rep);
  return 1;
}

int QORRepRender::FilterRepresentation(QORRep& rep) {
  if (!DrawCompiledRep(rep)) return 1;
  if (IsLayerFiltered(rep) || IsFilteredByStack(rep)) {
    EndDrawCompiledRep(rep);  // nobody ends a rep that is left out
    return 1;
  }
  return 0;
}

bool QORRepRender::IsLayerFiltered(QORRep& rep) const {
  if (!_layersFilter) return false;
  const int layer = rep.GetLayerNumber();
  return layer >= 0 && layer < FilteredLayers && _layersFilter[layer];
}

// A rep that passes is told to the filters.
bool QORRepRender::IsFilteredByStack(QORRep& rep) {
  if (!_filters || _filters->IsEmpty()) return false;
  VisFilteringEnums reason{};
  const bool filtered = _filters->IsFiltered(rep, *this, reason);
  _filteringReason = reason;
  if (!filtered) _filters->FilterRepresentation(rep, *this);
  return filtered;
}

void QORRepRender::EndFilterRepresentation(QORRep& rep) {
  EndDrawCompiledRep(rep);
  if (_filters && !_filters->IsEmpty()) _filters->EndFilterRepresentation(rep, *this);
}

void QORRepRender::PushFilter(QORVisFilter* filter) {
  if (!filter) return;
  if (!_filters) _filters = QORVisFiltersStack::Create();
  if (_filters) filter->Push(*this, *_filters);
}

void QORRepRender::PopFilter(QORVisFilter* filter) {
  if (filter && _filters) filter->Pop(*this, *_filters);
}

void QORRepRender::AddFilterForMainViewpoints(QORVisFilter* filter) {
  if (!filter || std::ranges::count(_mainViewpointFilters, filter)) return;
  filter->AddRef();
  _mainViewpointFilters.push_back(filter);
}

void QORRepRender::PushViewpointFilters(QORViewpoint& viewpoint) {
  if (IsMain(viewpoint)) {
    for (QORVisFilter* filter : _mainViewpointFilters) PushFilter(filter);
  } else if (!viewpoint.Is3D()) {
    for (QORVisFilter* filter : static_cast<QOR2DViewpoint&>(viewpoint).GetVisFilters()) PushFilter(filter);
  }
}

// The last one first: each puts back what it found.
void QORRepRender::PopViewpointFilters(QORViewpoint& viewpoint) {
  if (IsMain(viewpoint)) {
    for (size_t i = _mainViewpointFilters.size(); i-- > 0;) PopFilter(_mainViewpointFilters[i]);
  } else if (!viewpoint.Is3D()) {
    const list<QORVisFilter>& filters = static_cast<QOR2DViewpoint&>(viewpoint).GetVisFilters();
    for (int i = filters.Size(); i-- > 0;) PopFilter(filters[i]);
  }
}

void QORRepRender::SetLayersFilter(const unsigned char* mask) {
  _layersFilter.reset();
  if (std::all_of(mask, mask + FilteredLayers, [](unsigned char on) { return !on; })) return;
  unsigned char* const copy = new unsigned char[FilteredLayers];
  std::copy_n(mask, FilteredLayers, copy);
  _layersFilter.reset(copy);
}

int QORRepRender::DrawCompiledRep(QORRep& rep) {
  if (_compiledRepDepth == 0) {
    if (!_ignoreCompiledRep) return 1;
    if (rep.IsObservable()) return !rep.IsCompiledHierarchy();
  }
  // Below a rep that no engine knows, all are visited.
  ++_compiledRepDepth;
  return 1;
}

void QORRepRender::EndDrawCompiledRep(QORRep&) {
  if (_compiledRepDepth != 0) --_compiledRepDepth;
}

void QORRepRender::SetIgnoreCompiledRep(unsigned on) {
  _ignoreCompiledRep = on != 0;
}

// Matrices.

QORRepRender::Level& QORRepRender::PushLevel(const QOR4x4Matrix& matrix) {
  if (_levels.size() == static_cast<size_t>(_depth)) _levels.emplace_back(new Level);
  const QOR4x4Matrix* const outer = GetTopMatrix();
  Level& level = *_levels[_depth++];
  level.outerToViews = GetMatrixToViews();
  level.outerViewpoint = GetUnmovedViewpoint();
  level.outerViewport = GetUnmovedViewport();
  level.modelSag = _modelSag;
  level.modelCulling = _modelCulling;
  level.attribute = _currentAttribute;

  if (outer)
    level.total.multiply(matrix, *outer);
  else
    level.total = matrix;
  const QOR4x4Matrix* toViews = &level.toViews;
  if (level.outerToViews == outer)
    toViews = &level.total;  // the views lie where the viewpoint left them
  else if (level.outerToViews)
    level.toViews.multiply(matrix, *level.outerToViews);
  else
    level.toViews = matrix;
  PlaceViews(level.outerViewpoint, level.outerViewport, toViews);
  return level;
}

QOR4x4Matrix QORRepRender::ToSpace(const QOR3x3Matrix& matrix) {
  QORMathVector2Df a, b;
  QORMathPoint2Df origin;
  matrix.GetComponents(a, b, origin);
  return QOR4x4Matrix(QORMathVector(a.x, a.y, 0), QORMathVector(b.x, b.y, 0), QORMathVector(0, 0, a.Norm()),
                      QORMathVector(origin.x, origin.y, 0));
}

QORRender* QORRepRender::PushMatrix(QOR4x4Matrix& matrix) {
  const bool is2D = GetUnmovedViewpoint() && !GetUnmovedViewpoint()->Is3D();
  const Level& level = PushLevel(matrix);
  if (is2D)
    PlaceViews(level.outerViewpoint, level.outerViewport, nullptr);  // matrices of space leave a sheet alone
  return this;
}

QORRender* QORRepRender::PushMatrix(QOR3x3Matrix& matrix) {
  const bool is2D = GetUnmovedViewpoint() && !GetUnmovedViewpoint()->Is3D();
  Level& level = PushLevel(ToSpace(matrix));
  if (is2D) {
    CloneOwnViews(level);
    *this *= matrix;
  }
  return this;
}

void QORRepRender::PopMatrix(QORRender*) {
  if (_depth == 0) return;
  const Level& level = *_levels[--_depth];
  PlaceViews(level.outerViewpoint, level.outerViewport, level.outerToViews);
  _modelSag = level.modelSag;
  _modelCulling = level.modelCulling;
}

void QORRepRender::CloneOwnViews(Level& level) const {
  QORViewpoint* const viewpoint = GetUnmovedViewpoint();
  QORViewport* const viewport = GetUnmovedViewport();
  PlaceViews(viewpoint ? viewpoint->Clone(&level.movedViewpoint) : nullptr,
             viewport ? viewport->Clone(&level.movedViewport) : nullptr, nullptr);
}

void QORRepRender::MoveViews() const {
  QOR4x4Matrix inverse;
  GetMatrixToViews()->GetInvertedMatrix(inverse);
  CloneOwnViews(*_levels[_depth - 1]);
  if (QOR3DViewport* const viewport = Get3DViewport()) *viewport *= inverse;
  if (QOR3DViewpoint* const viewpoint = QORRender::Get3DViewpoint()) *viewpoint *= inverse;
}

// Also when a traversal was given up half-way: the base only knows the views without a matrix.
void QORRepRender::LeaveMatrices() {
  while (_depth) QORRepRender::PopMatrix(this);
  for (const std::unique_ptr<Level>& level : _levels) {
    ReleaseMoved(level->movedViewpoint);
    ReleaseMoved(level->movedViewport);
  }
}

QORViewpoint* QORRepRender::GetOuterViewpoint() const {
  return _depth ? _levels[0]->outerViewpoint : GetUnmovedViewpoint();
}

const QORGraphicAttributeSet& QORRepRender::GetTopAttribute() const {
  return _depth ? _levels[_depth - 1]->attribute : _currentAttribute;
}

void QORRepRender::PushReference() {
  if (_references.empty()) _references.push_back(0);
  ++_referenceDepth;
  if (_references.size() == static_cast<size_t>(_referenceDepth)) _references.push_back(0);
  _references[_referenceDepth] = _references[_referenceDepth - 1] + _referenceStep - 4;
}

void QORRepRender::PopReference() {
  if (_referenceDepth > 0) --_referenceDepth;
}

// While it is on, the world scale lies below all other matrices. A rep that keeps its size cancels it.
void QORRepRender::SetWorldScale(const QORMathVector& scale) {
  if (scale == NoScale) {
    if (_depth == 1) {
      PopMatrix(this);
    } else {
      QOR4x4Matrix cancel;
      GetWorldScaleCancelMatrix(cancel);
      PushMatrix(cancel);
    }
    _worldScaled = false;
  } else {
    if (_depth == 0) {
      QOR4x4Matrix scaling = MakeScaling(scale);
      PushMatrix(scaling);
    } else {
      PopMatrix(this);
    }
    _worldScaled = true;
  }
}

int QORRepRender::IsCurrentWorldScaled() {
  return _worldScaled;
}

void QORRepRender::GetWorldScaleCancelMatrix(QOR4x4Matrix& matrix) {
  matrix = QOR4x4Matrix();
  const QOR4x4Matrix* const top = GetTopMatrix();
  if (!_worldScaled || !top) return;
  const auto invert = [](double scale) { return scale != 0 ? 1 / scale : 0; };
  const QOR4x4Matrix turn = WithoutTranslation(*top);
  QOR4x4Matrix back;
  turn.GetInvertedMatrix(back);
  const QORMathVector inverse(invert(_worldScale.x), invert(_worldScale.y), invert(_worldScale.z));
  matrix = turn * MakeScaling(inverse) * back;
}

// Geometry tests.

int QORRepRender::IsDrawable(float x, float y, float z) {
  return !IsOutside(x, y, z);
}

int QORRepRender::IsOutside(float x, float y, float z) {
  const float point[] = {x, y, z};
  const QOR3DViewport* const viewport = Get3DViewport();
  return viewport && viewport->IsOutside(point, 0);
}

int QORRepRender::IsToSmall(const QOR2DBoundingBox& box) {
  return !_dialogMode && QORRender::IsToSmall(box);
}

int QORRepRender::IsToSmall(const QOR3DBoundingSphere& sphere) {
  return !_dialogMode && QORRender::IsToSmall(sphere);
}

QORMathPoint QORRepRender::MapToOuterFrame(const QOR3DBoundingSphere& sphere, double& radius) const {
  const QORMathPoint center(sphere.GetCenter());
  const QOR4x4Matrix* const top = GetTopMatrix();
  radius = sphere.GetRadius() * (top ? top->GetScaling() : 1);
  return top ? *top * center : center;
}

bool QORRepRender::IsBehindSeeThruPlane(const QOR3DBoundingSphere& sphere) const {
  const QORMathPlane* const plane = _support->GetSeeThruMode() ? _support->GetSeeThruPlane() : nullptr;
  const QORViewpoint* const viewpoint = GetOuterViewpoint();
  if (!plane || !viewpoint || !viewpoint->Is3D()) return false;
  if (!static_cast<const QOR3DViewpoint*>(viewpoint)->IsMain3DViewpoint()) return false;
  double radius;
  const QORMathPoint center = MapToOuterFrame(sphere, radius);
  return (center - plane->GetOrigin()) * plane->GetNormal() < -radius;
}

void QORRepRender::CheckParallelepipedBox(const float* points, const float* normals, int unit) {
  _hasCheckBox = QORIntersectParallelepipedBox(points, normals, unit, _checkBoxCenter, _checkBoxAxes,
                                               _checkBoxHalfSizes);
}

int QORRepRender::CheckTriangleVersusBox(const float* triangle, QOR4x4Matrix* matrix, float tolerance) {
  return _hasCheckBox && QORIntersectTriangleBox(_checkBoxCenter, _checkBoxAxes, _checkBoxHalfSizes, triangle,
                                                 matrix, tolerance);
}

int QORRepRender::CheckTriangleStripVersusBox(const float* vertices, int count, const void* indices,
                                              int indexType, QOR4x4Matrix* matrix, float tolerance) {
  return _hasCheckBox && QORIntersectTriangleStripBox(_checkBoxCenter, _checkBoxAxes, _checkBoxHalfSizes,
                                                      vertices, count, indices, indexType, matrix, tolerance);
}

int QORRepRender::CheckTriangleFanVersusBox(const float* vertices, int count, const void* indices,
                                            int indexType, QOR4x4Matrix* matrix, float tolerance) {
  return _hasCheckBox && QORIntersectTriangleFanBox(_checkBoxCenter, _checkBoxAxes, _checkBoxHalfSizes,
                                                    vertices, count, indices, indexType, matrix, tolerance);
}

int QORRepRender::CheckPolylineVersusBox(const float* vertices, int count, int segmentsLeftOut,
                                         const void* indices, int indexType, int stride, QOR4x4Matrix* matrix,
                                         float tolerance) {
  return _hasCheckBox &&
         QORIntersectPolylineBox(_checkBoxCenter, _checkBoxAxes, _checkBoxHalfSizes, vertices, count,
                                 segmentsLeftOut, indices, indexType, stride, matrix, tolerance);
}

// Material state.

QORMaterialStack& QORRepRender::GetMaterialStack() {
  if (!m_MaterialStack) m_MaterialStack.reset(new QORMaterialStack);
  return *m_MaterialStack;
}

// Tells the derived class what holds now.
void QORRepRender::ApplyMaterial(bool useDefault) {
  QORMaterialStackEntry& entry = useDefault ? GetMaterialStack().TopDefault() : GetMaterialStack().Top();
  const unsigned count = static_cast<unsigned>(entry.mappings.size());
  if (entry.material || count == 0)
    SetCurrentMaterialAndUV(entry.material, count, entry.mappings.data());
  else
    SetCurrentUV(count, entry.mappings.data());
  entry.applied = 1;
}

void QORRepRender::ApplyDefaultMaterial() {
  GetMaterialStack().Top().applied = 0;
  ApplyMaterial(true);
}

const VisMaterialApplication* QORRepRender::PushMaterial(const VisMaterialApplication* application,
                                                         void*& data) {
  const VisMaterialApplication* const previous = GetMaterialStack().Top().application;
  if (application == previous || !m_MaterialStack->PushMaterialApplication(application, 0)) return previous;
  if (data) *static_cast<uint32_t*>(data) |= MaterialPushed;
  ApplyMaterial(false);
  return previous;
}

QORGraphicMaterial* QORRepRender::PushMaterial(QORGraphicMaterial* material, unsigned inheritance,
                                               unsigned layer, void*& data) {
  QORGraphicMaterial* const previous = GetMaterialStack().Top().material;
  if (material == previous || !m_MaterialStack->Push(material, inheritance, layer, 0)) return previous;
  if (data) *static_cast<uint32_t*>(data) |= MaterialPushed;
  ApplyMaterial(false);
  return previous;
}

QORGraphicMaterial* QORRepRender::PushMaterial(QORGraphicMaterial* material, unsigned inheritance,
                                               void*& data) {
  return PushMaterial(material, inheritance, VisMaterialApplication::NoLayer, data);
}

QORGraphicMaterial* QORRepRender::PopMaterial(void*& data) {
  if (!data || !m_MaterialStack) return nullptr;
  uint32_t& word = *static_cast<uint32_t*>(data);
  if (!(word & MaterialPushed)) return nullptr;
  const bool wasApplied = m_MaterialStack->Top().applied;
  m_MaterialStack->Pop();
  QORGraphicMaterial* const material = m_MaterialStack->Top().material;
  if (wasApplied && m_MaterialStack->Top().applied) ApplyMaterial(false);
  if (word & UVTransformPushed) PopUVTransform();
  word &= ~(MaterialPushed | UVTransformPushed);
  return material;
}

// The application on top that is no decal.
void QORRepRender::PushRepMaterial(QORRep& rep, const list<QORMaterialApplication>& applications,
                                   uint32_t& word) {
  for (int i = applications.Size(); i-- > 0;) {
    const VisMaterialApplication* const application = applications[i]->GetVisuImpl();
    if (application->GetDecalProjector()) continue;
    if (!GetMaterialStack().PushMaterialApplication(application, 0)) return;
    word |= MaterialPushed;
    if (_viewMode & ShadingMode) PushApplicationState(*application, word);
    return;
  }
  if (applications.Size() != 0) return;
  QORGraphicMaterial* const material = rep.GetGraphicMaterial();
  if (!material) return;
  if (!GetMaterialStack().Push(material, rep.GetMaterialInheritance(), rep.GetTopMaterialLayer(), 0)) return;
  word |= MaterialPushed;
  if (_viewMode & ShadingMode) ApplyMaterial(false);
}

// A material hides the decals of higher layers. Decals that are attached to the rep lie in its frame, and
// cover the reps that apply them.
void QORRepRender::PushRepDecals(QORRep& rep, const list<QORMaterialApplication>& applications,
                                 uint32_t& word) {
  if (m_DecalStack && word & MaterialPushed) m_DecalStack->ApplyMaterial(m_MaterialStack->Top().layer);
  for (const QORMaterialApplication* item : applications) {
    VisMaterialApplication* const application = item->GetVisuImpl();
    const QORDecalProjector* const projector = application->GetDecalProjector();
    if (!projector) continue;
    if (!m_DecalStack) m_DecalStack.reset(new QORDecalStack);
    constexpr float identity[] = {0, 0, 0, 1};
    if (application->IsDecalAttached() && application->GetGraphicMaterial())
      m_DecalStack->InstantiateDecal(projector, application, GetFrameOf(rep), identity, nullptr);
    if (application->IsDecalApplied()) m_DecalStack->ApplyDecal(projector, application->GetLayer(), identity);
  }
  if (!m_DecalStack) return;
  DecalVisitor visitor(*this);
  if (m_DecalStack->CommitOperation(visitor)) word |= DecalsActive;
}

// That of its content: a bag's own matrix is pushed later.
QOR4x4Matrix QORRepRender::GetFrameOf(QORRep& rep) const {
  const QOR4x4Matrix frame = GetTopMatrix() ? *GetTopMatrix() : QOR4x4Matrix();
  const QOR4x4Matrix* const own =
      rep.IsAKindOf("QOR3DBagRep") ? static_cast<QOR3DBagRep&>(rep).GetMatrix() : nullptr;
  return own ? *own * frame : frame;
}

void QORRepRender::PushApplicationState(const VisMaterialApplication& application, uint32_t& word) {
  ApplyMaterial(false);
  UVTransform transform;
  application.GetUVTranslation(transform.offsetU, transform.offsetV);
  application.GetUVRotation(transform.rotation);
  application.GetUVScale(transform.scale);
  // None is pushed as well where it ends another one.
  if (transform == UVTransform() && (m_uvTransformHeap.empty() || m_uvTransformHeap.back() == UVTransform()))
    return;
  PushUVTransform(&transform.offsetU);
  word |= UVTransformPushed;
}

void QORRepRender::PushDefaultMaterial(const VisMaterialApplication* application) {
  GetMaterialStack().PushDefault(application);
  ApplyMaterial(false);
}

void QORRepRender::PushDefaultMaterial(int) {
  if (const VisMaterialApplication* const application = _support->GetLetter().GetDefaultMaterialApplication())
    PushDefaultMaterial(application);
}

void QORRepRender::PopDefaultMaterial() {
  if (!m_MaterialStack) return;
  m_MaterialStack->PopDefault();
  ApplyMaterial(false);
}

void QORRepRender::PushUVTransform(const float* transform) {
  if (!transform) return;
  m_uvTransformHeap.push_back({transform[0], transform[1], transform[2], transform[3]});
  SetUVTransform(transform);
}

void QORRepRender::PopUVTransform() {
  if (!QORCheckTrue(!m_uvTransformHeap.empty())) return;
  m_uvTransformHeap.pop_back();
  const UVTransform top = m_uvTransformHeap.empty() ? UVTransform() : m_uvTransformHeap.back();
  SetUVTransform(&top.offsetU);
}

// What the new properties leave open stays as it was.
void QORRepRender::PushLightingProperties(const LightingProperties& properties) {
  LightingProperties merged = properties;
  if (!m_lightPropHeap.empty()) {
    merged = m_lightPropHeap.back();
    const uint32_t flags = properties.flags;
    if (flags & 0x01) {
      merged.value = properties.value;
      merged.flags |= 0x01;
    }
    if (flags & 0x02) merged.flags = (merged.flags & ~0x3Cu) | (flags & 0x3C) | 0x02;
    if (flags & 0x40) merged.flags = (merged.flags & ~0x80u) | (flags & 0x80) | 0x40;
  }
  m_lightPropHeap.push_back(merged);
  SetLightingProperties(merged);
}

void QORRepRender::PopLightingProperties() {
  if (!QORCheckTrue(!m_lightPropHeap.empty())) return;
  m_lightPropHeap.pop_back();
  SetLightingProperties(m_lightPropHeap.empty() ? LightingProperties() : m_lightPropHeap.back());
}

void QORRepRender::PushChannelTexture(unsigned channel, const IVisTexturePtr& texture) {
  if (!IsChannel(channel)) return;
  _channelTextures[channel - 1].push_back(texture);
  SetChannelTexture(channel, _channelTextures[channel - 1].back());
}

void QORRepRender::PopChannelTexture(unsigned channel) {
  if (!IsChannel(channel)) return;
  std::vector<IVisTexturePtr>& textures = _channelTextures[channel - 1];
  if (!textures.empty()) textures.pop_back();
  IVisTexturePtr top = textures.empty() ? IVisTexturePtr() : textures.back();
  SetChannelTexture(channel, top);
}

bool QORRepRender::IsChannel(unsigned channel) {
  return QORCheckTrue(channel > 0) && QORCheckTrue(channel <= Channels);
}

void QORRepRender::SetCurrentUV(unsigned, const UVKeyPair*) {}
void QORRepRender::SetCurrentMaterialAndUV(QORGraphicMaterial* material, unsigned, const UVKeyPair*) {
  SetCurrentMaterial(material);
}
void QORRepRender::SetCurrentVisMaterialAndUV(VisMaterial* material, unsigned, const UVKeyPair*) {
  SetCurrentVisMaterial(material);
}
void QORRepRender::SetCurrentVisMaterialApplication(const VisMaterialApplication*) {}
void QORRepRender::SetIBLParameters(QORMaterialIBLParameters*) {}
void QORRepRender::SetLightingProperties(const LightingProperties&) {}
void QORRepRender::SetChannelTexture(unsigned, IVisTexturePtr&) {}
void QORRepRender::PushDecal(const QORDecalProjector*, QORGraphicMaterial*, const QOR4x4Matrix&,
                             const float*) {}
void QORRepRender::PopDecal(const QORDecalProjector*) {}

// Other states.

void QORRepRender::SetFilterRepViewMode(int mode) {
  if (_filterViewModeCounter++ != 0 || !ViewMode(FilterMode)) return;
  if (_filterViewModeState == 0) _filterViewModeState = 1;
  _filterViewMode = mode;
  _oldViewMode = _viewMode;
  ApplyMaterialsOf(mode);
}

void QORRepRender::ApplyMaterialsOf(int viewMode) {
  if (!m_MaterialStack) return;
  if (viewMode & ShadingMode) ApplyMaterial(false);
  if (viewMode & FacesMode) ApplyDefaultMaterial();
}

void QORRepRender::UnSetFilterRepViewMode() {
  if (_filterViewModeCounter == 0 || --_filterViewModeCounter != 0 || _filterViewModeState == 0) return;
  ApplyMaterialsOf(_oldViewMode);
  if (_filterViewModeState != 1) {
    _filterViewModeState = 3;
    return;
  }
  // No rep came for which it was meant.
  _filterViewModeState = 0;
  _oldViewMode = 0;
}

void QORRepRender::SetScissor(int x, int y, int width, int height) {
  _scissorActive = 1;
  _scissor[0] = x;
  _scissor[1] = y;
  _scissor[2] = width;
  _scissor[3] = height;
}

void QORRepRender::GetScissor(unsigned char& active, int& x, int& y, int& width, int& height) {
  active = _scissorActive;
  x = _scissor[0];
  y = _scissor[1];
  width = _scissor[2];
  height = _scissor[3];
}

void QORRepRender::UnsetScissor() {
  _scissorActive = 0;
}
void QORRepRender::SetPolygonOffset(int offset) {
  _polygonOffset = offset;
}
void QORRepRender::GetPolygonOffset(int& offset) {
  offset = _polygonOffset;
}
void QORRepRender::SetAlphaFilterRatio(float ratio) {
  _alphaFilterRatio = ratio;
}
void QORRepRender::ActivateRayTracingFilter(ERaytracingFilterMode) {}
void QORRepRender::SetRepLayerNumber(int) {}
void QORRepRender::SetCurrentPLMRenderingStlye(int) {}

void QORRepRender::AddClippingPlanes(float*) {}
void QORRepRender::RemoveClippingPlanes(float*) {}
void QORRepRender::AddClippingSpheres(l_QORVisClippingSphereFilter*) {}
void QORRepRender::RemoveClippingSpheres(l_QORVisClippingSphereFilter*) {}
void QORRepRender::AddClippingSections(l_QORVisClippingSectionsFilter*) {}
void QORRepRender::RemoveClippingSections(l_QORVisClippingSectionsFilter*) {}
void QORRepRender::AddClippingVolumes(l_QORVisClippingVolumesFilter*) {}
void QORRepRender::RemoveClippingVolumes(l_QORVisClippingVolumesFilter*) {}
void QORRepRender::AddCurveClipping(l_QORVisCurveClippingFilter*) {}
void QORRepRender::RemoveCurveClipping(l_QORVisCurveClippingFilter*) {}
void QORRepRender::RemoveCurveClipping(float*) {}
