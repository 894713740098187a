/*
 * Walks the rep lists of viewpoints in a main, a furtive and a dialog pass, and keeps the state in
 * force for the rep under visit. BeginDraw and EndDraw frame a viewpoint and push and pop its
 * styles, default material, filters and world scale. Inside that frame DrawRepresentation pushes
 * what a rep brings along and notes it in a DrawData entry, from which EndDrawRepresentation knows
 * what to undo. Matrices form a second stack, of levels, with the world scale at the bottom. Both
 * stacks count on strict nesting: what is pushed last must be popped first.
 */
#include "render/QORRepRender.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "Math/QORMathPlane.h"
#include "System/QORCheck.h"
#include "System/QORGetEnv.h"
#include "System/QORNewOrThrow.h"
#include "System/list.h"
#include "filters/QORVisAnnotationDrawState.h"
#include "filters/QORVisBeforeDrawData.h"
#include "filters/QORVisFilter.h"
#include "filters/QORVisFiltersStack.h"
#include "geometry/QOR3DBoundingSphere.h"
#include "geometry/QOR3DViewport.h"
#include "geometry/QOR3x3Matrix.h"
#include "geometry/QORIntersectBox.h"
#include "graph/QORRep.h"
#include "materials/QORDecalStack.h"
#include "materials/QORMaterialIBLParameters.h"
#include "materials/QORMaterialStack.h"
#include "render/QORWorldScale.h"
#include "settings/QORVisualizationSettings.h"
#include "shapes/Draw3DCanonicalRepDefault.h"
#include "support/QORSupport.h"
#include "support/QORWatcherPause.h"
#include "support/l_QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"
#include "viewpoint/QORMoveViews.h"

QORImplementClass(QORRepRender, QORRender);

namespace {

// Kept apart from what every rep passes through.
template <class T>
[[gnu::noinline]] void AddBlock(std::vector<std::unique_ptr<T[]>>& blocks, size_t size) {
  // The array is default-initialised, so plain structs start with indeterminate fields. Whoever
  // takes an entry has to write all of them.
  blocks.emplace_back(new T[size]);
}

// A clone that says it is malloced goes through Release; other memory goes straight to free,
// without a destructor, and free accepts null. Clearing the pointer makes a second call harmless.
template <class View>
void ReleaseMoved(View*& view) {
  if (view && view->IsMalloced())
    view->Release();
  else
    std::free(view);
  view = nullptr;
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
  // The matrices have to go first: the base may still hold views placed for a level, and a later
  // pop would bring back the old views over the assigned ones.
  LeaveMatrices();
  QORRender::operator=(source);
  CopyState(source);
  return *this;
}

QORRepRender::~QORRepRender() {
  // Levels hold their cloned views as raw pointers, so nothing else would free them.
  LeaveMatrices();
  ReleaseFilters();
}

void QORRepRender::ReleaseFilters() {
  if (_filters) _filters->Release();
  _filters = nullptr;
  // The list is emptied before the first Release, so it holds no filter that has already been
  // given up.
  for (QORVisFilter* filter : std::exchange(_mainViewpointFilters, {})) filter->Release();
}

void QORRepRender::Clean(const QORSupport& support) {
  LeaveMatrices();
  QORRender::Clean(support);
  const VizPrimitiveCacheBehavior behavior = _primitiveCacheBehavior;
  // This resets only the part that comes from QORRepRenderState. The stacks, the filters and the
  // draw data position are members of the render itself and are reset one by one below.
  // ReadSupport comes last because the reset would wipe out the styles and the box that it sets.
  static_cast<QORRepRenderState&>(*this) = QORRepRenderState();
  _primitiveCacheBehavior = behavior;
  m_DrawDataStackPos = 0;
  m_MaterialStack.reset();
  m_DecalStack.reset();
  ReleaseFilters();
  ReadSupport(support);
}

void QORRepRender::ReadSupport(const QORSupport& support) {
  support.FillRenderWithFilter(*this);
  if (const QORVisRenderingStyleSet* const styles = support.GetLetter().GetCustomRenderingStyle())
    _renderingStyleSet = QORHandler<QORVisRenderingStyleSet>::Adopt(styles->Clone());
  // Only six planes can bound a parallelepiped. With another number _hasCheckBox keeps the false
  // of a fresh state, and the tests against the box answer 0.
  if (support.GetBoxNbPlane() != 6) return;
  QORMathPointf* points;
  QORMathDirectionf* normals;
  support.GetBoxPointAndNormal(&points, &normals);
  // Points and normals are passed on as flat arrays of floats, so both structs must be nothing but
  // consecutive floats. When a constructor gets here, the call reaches this class's version even
  // if a derived render overrides it; from Clean the override runs.
  CheckParallelepipedBox(&points->x, &normals->x, 0);
}

// The traversal under way belongs to each render.
void QORRepRender::CopyState(const QORRepRender& source) {
  static_cast<QORRepRenderState&>(*this) = source;
  m_DrawDataStackPos = 0;
  // Material and decal stacks are duplicated, so pushes in one render don't show in the other. The
  // filter stack below is shared and gets one more reference instead.
  m_MaterialStack.reset(source.m_MaterialStack ? new QORMaterialStack(*source.m_MaterialStack) : nullptr);
  m_DecalStack.reset(source.m_DecalStack ? new QORDecalStack(*source.m_DecalStack) : nullptr);

  ReleaseFilters();
  _filters = source._filters;
  if (_filters) _filters->AddRef();
  for (QORVisFilter* filter : source._mainViewpointFilters) AddFilterForMainViewpoints(filter);
}

// Traversals.

void QORRepRender::Draw(list<QORViewpoint>& viewpoints, int, float) {
  const QORWatcherPause pause(*_support);
  // The loop ends at the first null, so it relies on the list answering null past its last
  // element.
  for (int i = 0; QORViewpoint* const viewpoint = viewpoints[i]; ++i) {
    DrawViewpoint(viewpoint);
    // This comes after EndDraw, so what the viewpoint had pushed is gone by now. It also happens
    // when DrawViewpoint returned early for an up-to-date sprite.
    if (viewpoint->GetOnTopRepList().Size() != 0) DrawOnTopReps(*viewpoint);
  }
}

void QORRepRender::DrawViewpointReps(QORViewpoint& viewpoint) {
  // The engines draw nothing of what lies on top.
  const auto leavesOut = std::exchange(_ignoreCompiledRep, _ignoreCompiledRep && !viewpoint.IsForTop());
  DrawRepList(viewpoint.GetRepList());
  _ignoreCompiledRep = leavesOut;
}

void QORRepRender::DrawRepList(list<QORRep>& reps) {
  QORVisBeforeDrawDataManager::GetManager()->Run();
  for (int i = 0; QORRep* const rep = reps[i]; ++i) {
    rep->ComputeIfInvalid();
    rep->Draw(*this, 0);
  }
}

void QORRepRender::ImposeTransparency(bool on) {
  QORGraphicAttributeSet attributes;
  // An alpha of 128 out of 255 is about half transparent. The pop flag 0x2000 is the push flag
  // 0x1000 shifted left by one, the same rule that EndDrawRepresentation follows. Calls must come
  // in pairs, on and then off.
  attributes.SetColorRGBA(255, 255, 255, on ? 128 : 0);
  attributes.SetTransparentMode(on);
  InheritAttributes(&attributes, on ? 0x1000 : 0x2000);
}

void QORRepRender::DrawViewpoint(QORViewpoint* viewpoint) {
  if (!viewpoint) return;
  if (_spritesActivated && viewpoint->GetSpriteUpToDateFlag()) return;
  _showSpace = viewpoint->IsShowSpace();
  BeginDraw(*viewpoint, 0);
  // Asked once and kept, so the push and the pop agree even if the view mode changes while the
  // reps are drawn.
  const bool transparent = ViewMode(QORViewTransparent);
  if (transparent) ImposeTransparency(true);

  DrawViewpointReps(*viewpoint);
  QOR3DViewpoint* const main = QOR3DViewpoint::AsMain(viewpoint);
  // These reps are drawn outside the DrawHighLight bracket and before the ordinary highlights.
  // Disabling Highlight or MainHighlight does not hold them back.
  if (main && _support->IsHighlightPlain(false) && _support->GetHighlightRenderingData().multiColor)
    DrawRepList(main->GetMultiColorHighlightRepList());
  // MainHighlight counts only where AsMain finds a main 3D viewpoint. With it disabled and
  // Highlight enabled, other viewpoints still show their highlights.
  if (QORGetHighlightActivation() && !IsDisabled(Highlight) && !(IsDisabled(MainHighlight) && main)) {
    DrawHighLight();
    DrawRepList(viewpoint->GetHighlightRepList());
    EndDrawHighLight();
  }
  _drawsPrehighlights = true;
  if (!IsDisabled(Prehighlight)) DrawRepList(viewpoint->GetPrehighlightRepList());
  _drawsPrehighlights = false;

  if (transparent) ImposeTransparency(false);
  EndDraw(*viewpoint);
}

void QORRepRender::DrawFurtive(list<QORViewpoint>& viewpoints, int, float) {
  if (IsDisabled(Furtive)) return;
  const QORWatcherPause pause(*_support);
  // This must precede the first BeginDraw, which looks at RenderingStyle to decide whether styles
  // are started.
  DisableOverlaidFeatures(true);
  for (int i = 0; QORViewpoint* const viewpoint = viewpoints[i]; ++i) DrawFurtiveViewpoint(viewpoint);
  DisableOverlaidFeatures(false);
}

void QORRepRender::DrawFurtiveViewpoint(QORViewpoint* viewpoint) {
  if (!viewpoint || (IsDisabled(MainFurtive) && QOR3DViewpoint::AsMain(viewpoint))) return;
  SetFurtive(1);
  _showSpace = viewpoint->IsShowSpace();
  BeginDraw(*viewpoint, 1);
  const bool transparent = ViewMode(QORViewTransparent);
  if (transparent) ImposeTransparency(true);
  DrawRepList(viewpoint->GetFurtiveRepList());
  if (transparent) ImposeTransparency(false);
  EndDraw(*viewpoint);
  SetFurtive(0);
}

void QORRepRender::DrawDialog(list<QORViewpoint>& viewpoints, int, float) {
  if (IsDisabled(Dialog)) return;
  const QORWatcherPause pause(*_support);
  // While this is set, IsToSmall answers 0 and BeginDraw pushes no default material.
  _dialogMode = 1;
  DisableOverlaidFeatures(true);
  // Saved once for all viewpoints, since the loop only clears the edges bit and sets the materials
  // bit. With the materials bit set, DrawRepresentation asks each rep that passes the filters
  // whether it is fine to draw.
  const int viewMode = _viewMode;
  for (int i = 0; QORViewpoint* const viewpoint = viewpoints[i]; ++i) {
    list<QORRep>& reps = viewpoint->GetDialogRepList();
    if (reps.Size() == 0) continue;
    _showSpace = viewpoint->IsShowSpace();
    _viewMode = (_viewMode & ~QORViewEdges) | QORViewMaterials;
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

// Calls nest by counting. Two disables take the count from 0 to 2, and only the second enable,
// from 1 to 0, puts the background mode back; the mode is saved on the step from 0 to 1 alone, or
// the inner call would save the 0 already in place. An enable without a disable is ignored. The
// property must be one of EProperty, below PropertyCount.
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
  LeaveMatrices();
  QORVisAnnotationDrawState::Begin(*this);
  QORRender::BeginDraw(viewpoint);
  const VisMaterialApplication* const material = _support->GetLetter().GetDefaultMaterialApplication();
  // Remembered rather than worked out again, so that EndDraw pops the material exactly when it was
  // pushed here.
  _defaultMaterialPushed = material && !_dialogMode && QOR3DViewpoint::AsMain(&viewpoint);
  if (_defaultMaterialPushed) PushDefaultMaterial(material);
  if (!IsDisabled(RenderingStyle)) BeginRenderingStyles(viewpoint);
  PushViewpointFilters(viewpoint);
  // Only a 3D viewpoint has a world scale, and the casts below need one.
  if (!viewpoint.Is3D()) return;
  const QORMathVector& scale = static_cast<QOR3DViewpoint&>(viewpoint).GetDrawnWorldScale();
  if (!_applyWorldScale) {
    _worldScaled = false;
  } else if (!(scale == QORNoWorldScale)) {
    _worldScale = scale;
    if (_clippingViewport && static_cast<QOR3DViewpoint&>(viewpoint).IsMain3DViewpoint()) {
      // The support's planes are swapped for scaled ones before SetWorldScale pushes its matrix.
      // Afterwards Get3DViewport would answer a clone in the scaled frame, and the change would be
      // lost with it.
      QOR3DViewport& viewport = *Get3DViewport();
      viewport -= *_clippingViewport;
      viewport += GetOwnClippingPlanes(scale);
    }
    SetWorldScale(scale);
  }
}

// Works on a copy and leaves the support's planes as they are. _clippingViewport must not be null.
QOR3DViewport QORRepRender::GetOwnClippingPlanes(const QORMathVector& worldScale) const {
  QOR3DViewport planes = *_clippingViewport;
  if (!(worldScale == QORNoWorldScale)) planes *= QORMakeWorldScaling(worldScale);
  return planes;
}

void QORRepRender::EndDraw(QORViewpoint& viewpoint) {
  EndRenderingStyles();
  if (std::exchange(_defaultMaterialPushed, false)) PopDefaultMaterial();
  PopViewpointFilters(viewpoint);
  // After a balanced walk only the scale's level is left, and this pops it. LeaveMatrices then
  // drops leftovers and frees the clones before the base ends the viewpoint.
  if (_applyWorldScale && _worldScaled) SetWorldScale(QORNoWorldScale);
  LeaveMatrices();
  QORRender::EndDraw(viewpoint);
}

// The protocol of a rep.

inline QORRepRender::DrawData* QORRepRender::AllocDrawData() {
  // Position 1023 is the last entry of block 0, and position 1024 is entry 0 of block 1. The
  // position grows by one at a time and blocks stay once added, so testing for equality is enough
  // to notice that a block is lacking.
  const unsigned block = m_DrawDataStackPos / DrawDataBlock;
  if (block == _drawData.size()) [[unlikely]]
    AddBlock(_drawData, DrawDataBlock);
  return &_drawData[block][m_DrawDataStackPos++ % DrawDataBlock];
}

void QORRepRender::FreeDrawData() {
  if (QORCheckTrue(m_DrawDataStackPos > 0)) --m_DrawDataStackPos;
}

// Answers 0 when the rep is not to be drawn, otherwise its drawn bits, 1 to 3. Every return leaves
// an entry allocated and filled, so EndDrawRepresentation has to follow with the same data after a
// 0 as well.
int QORRepRender::DrawRepresentation(QORRep& rep, int mode, void*& data) {
  QORRender::DrawRepresentation(rep);
  DrawData* const entry = AllocDrawData();
  data = entry;
  // Both drawn bits are set to begin with, so the answer is 3 when no view mode makes it ask the
  // rep.
  uint32_t word = Drawn;
  entry->inheritance = 0;
  entry->showingFilters = _showingFilters;
  if (FilterRepresentation(rep)) {
    entry->word = word | Filtered;
    return 0;
  }
  if (_annotationCounter != 0 && !EntersUnderAnnotations(rep)) {
    entry->word = word;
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
    SuspendWorldScale(true);
    word |= WorldScaleCancelled;
  }

  if (_viewMode & QORViewMaterials || _support->GetViewMode() & QORViewRepModes) {
    // Only the two lowest bits of the answer count: 1 becomes 0x10000 in the word and comes back
    // as 1, while 4 is cut to 0 and the rep is left out.
    const uint32_t drawn = rep.IsOkToDraw(*this, mode) & 3;
    word = (word & ~Drawn) | drawn << DrawnShift;
    if (drawn) PushRepLook(rep, word);
  }
  // Stored only now, because PushRepLook takes the word by reference and can add bits that the pop
  // needs.
  entry->word = word;
  if (!(word & Drawn)) return 0;

  if (const int flags = QORImposedLook::GetKinds(rep.GetInheritanceMode(), attributes)) {
    entry->inheritance = flags;
    InheritAttributes(&attributes, flags);
  }
  return (word & Drawn) >> DrawnShift;
}

int QORRepRender::EndDrawRepresentation(QORRep& rep, void*& data) {
  QORRender::EndDrawRepresentation(rep, data);
  if (!data) return 1;
  // A copy, so the tests below see the bits that DrawRepresentation left, whatever PopRepLook does
  // to the entry through data.
  const DrawData entry = *static_cast<const DrawData*>(data);
  // Each flag of a push becomes that of its pop.
  if (entry.inheritance != 0) InheritAttributes(&rep.GetRepGAS(), entry.inheritance << 1);
  if (entry.word & (DecalsActive | MaterialPushed | StyleEntered)) PopRepLook(data);
  data = nullptr;
  FreeDrawData();
  // A filtered rep had nothing pushed and skips EndFilterRepresentation. One that only the
  // annotations kept out had passed the filters, and goes on to it.
  if (entry.word & Filtered) return 1;

  // Works only at the matrix depth where the scale was suspended, so the rep must have popped its
  // own matrices by now.
  if (entry.word & WorldScaleCancelled) SuspendWorldScale(false);
  if (entry.word & ScissorDrawn) EndDrawScissor();
  EndFilterRepresentation(rep);
  _showingFilters = entry.showingFilters;
  return 1;
}

// Matrices.

QORRepRender::Level& QORRepRender::PushLevel(const QOR4x4Matrix& matrix) {
  // Levels are reused from one push to the next. Each is allocated on its own, so pointers into
  // the matrices of outer levels survive when the vector grows.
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
  // Picks the matrix from the new frame to the one where the views lie. If no outer level moved
  // them, that is the whole product. If level 1 moved them, level 2 needs its own matrix alone;
  // level 3, pushed while level 2 left them there, needs its matrix times the toViews of level 2.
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
  // The third axis gets the length of the first, so a uniform scale stays uniform in space: with a
  // = (3, 4) it becomes (0, 0, 5).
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
    // A sheet's views are moved at once instead of on first use. They are cloned before the
    // multiplication so that it changes the clones and leaves the outer views intact for
    // PopMatrix.
    CloneOwnViews(level);
    *this *= matrix;
  }
  return this;
}

// A pop without a push is ignored. The level's clones stay allocated for the next push, and its
// attribute is not written back, since it only serves GetTopAttribute.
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
  PlaceViews(viewpoint ? QOROrThrow(viewpoint->Clone(&level.movedViewpoint)) : nullptr,
             viewport ? QOROrThrow(viewport->Clone(&level.movedViewport)) : nullptr, nullptr);
}

void QORRepRender::MoveViews() const {
  // Taken before CloneOwnViews, which places the clones with a null matrix. The reference stays
  // good because the matrix itself lives in a level. It needs at least one level and views that
  // have not moved yet.
  const QOR4x4Matrix& frame = *GetMatrixToViews();
  CloneOwnViews(*_levels[_depth - 1]);
  QORMoveViewsInto(frame, QORRender::Get3DViewpoint(), Get3DViewport());
}

// Also when a traversal was given up half-way: the base only knows the views without a matrix.
void QORRepRender::LeaveMatrices() {
  while (_depth) QORRepRender::PopMatrix(this);
  // Popped levels keep their clones, so this goes through all levels and not just those in use. It
  // has to wait for the pops above, which give the base its own views back. Those pops name the
  // class, so they bypass overrides.
  for (const std::unique_ptr<Level>& level : _levels) {
    ReleaseMoved(level->movedViewpoint);
    ReleaseMoved(level->movedViewport);
  }
}

QORViewpoint* QORRepRender::GetOuterViewpoint() const {
  // The lowest level remembers the viewpoint that was in force before the first push.
  return _depth ? _levels[0]->outerViewpoint : GetUnmovedViewpoint();
}

const QORGraphicAttributeSet& QORRepRender::GetTopAttribute() const {
  return _depth ? _levels[_depth - 1]->attribute : _currentAttribute;
}

void QORRepRender::PushReference() {
  if (_references.empty()) _references.push_back(0);
  ++_referenceDepth;
  if (_references.size() == static_cast<size_t>(_referenceDepth)) _references.push_back(0);
  // With the initial step of 4 every level stays at 0; with a step of 6 the levels hold 0, 2, 4
  // and so on.
  _references[_referenceDepth] = _references[_referenceDepth - 1] + _referenceStep - 4;
}

void QORRepRender::PopReference() {
  if (_referenceDepth > 0) --_referenceDepth;
}

// While it is on, the world scale lies below all other matrices. A rep that keeps its size cancels it.
void QORRepRender::SetWorldScale(const QORMathVector& scale) {
  if (scale == QORNoWorldScale) {
    // At depth 1 the scale is the only matrix and can simply be popped. Deeper down it lies under
    // others, so a cancelling matrix is pushed on top, which the other branch pops again.
    // Suspended at depth 3, the stack goes to 4 and back to 3; suspended at depth 1, it goes to 0
    // and the scaling is pushed anew. Both calls must therefore meet the same depth.
    if (_depth == 1) {
      PopMatrix(this);
    } else {
      QOR4x4Matrix cancel;
      // Asked while _worldScaled is still true; once it is false the answer is a default matrix
      // that cancels nothing.
      GetWorldScaleCancelMatrix(cancel);
      PushMatrix(cancel);
    }
    _worldScaled = false;
  } else {
    if (_depth == 0) {
      QOR4x4Matrix scaling = QORMakeWorldScaling(scale);
      PushMatrix(scaling);
    } else {
      PopMatrix(this);
    }
    _worldScaled = true;
  }
}

void QORRepRender::SuspendWorldScale(bool on) {
  SetWorldScale(on ? QORNoWorldScale : _worldScale);
}

int QORRepRender::IsCurrentWorldScaled() {
  return _worldScaled;
}

void QORRepRender::GetWorldScaleCancelMatrix(QOR4x4Matrix& matrix) {
  const QOR4x4Matrix* const top = GetTopMatrix();
  matrix = _worldScaled && top ? QORCancelWorldScale(*top, _worldScale) : QOR4x4Matrix();
}

// Geometry tests.

int QORRepRender::IsDrawable(float x, float y, float z) {
  return !IsOutside(x, y, z);
}

int QORRepRender::IsOutside(float x, float y, float z) {
  const float point[] = {x, y, z};
  const QOR3DViewport* const viewport = Get3DViewport();
  // Without a 3D viewport nothing counts as outside.
  return viewport && viewport->IsOutside(point, 0);
}

int QORRepRender::IsToSmall(const QOR2DBoundingBox& box) {
  return !_dialogMode && QORRender::IsToSmall(box);
}

int QORRepRender::IsToSmall(const QOR3DBoundingSphere& sphere) {
  return !_dialogMode && QORRender::IsToSmall(sphere);
}

// Takes the sphere out to the outer frame instead of bringing the views in, so no clones are
// needed. A radius of 2 under a matrix that scales by 3 gives 6. A sphere with a radius in
// millimetres has its size worked out by GetSphereSize first.
QORMathPoint QORRepRender::MapToOuterFrame(const QOR3DBoundingSphere& sphere, double& radius) const {
  const QORMathPoint center(sphere.GetCenter());
  const QOR4x4Matrix* const top = GetTopMatrix();
  radius = sphere.GetRadius();
  if (sphere.GetRadiusMM() != 0) [[unlikely]]
    radius = GetSphereSize(sphere);
  if (top) radius *= top->GetScaling();
  return top ? *top * center : center;
}

bool QORRepRender::IsBehindSeeThruPlane(const QOR3DBoundingSphere& sphere) const {
  const QORMathPlane* const plane = _support->GetSeeThruMode() ? _support->GetSeeThruPlane() : nullptr;
  if (!plane || !QOR3DViewpoint::AsMain(GetOuterViewpoint())) return false;
  double radius;
  const QORMathPoint center = MapToOuterFrame(sphere, radius);
  // True only if the whole sphere lies behind: with radius 2, a centre at -1.5 still reaches the
  // plane, and one at -2.5 does not. This takes the normal to have length 1.
  return (center - plane->GetOrigin()) * plane->GetNormal() < -radius;
}

void QORRepRender::CheckParallelepipedBox(const float* points, const float* normals, int unit) {
  _hasCheckBox = QORIntersectParallelepipedBox(points, normals, unit, _checkBoxCenter, _checkBoxAxes,
                                               _checkBoxHalfSizes);
}

// The box lies in the outermost frame, and primitives bring no matrix along. The tests only read it.
static QOR4x4Matrix* Placed(QOR4x4Matrix* matrix, const QOR4x4Matrix* top) {
  // A matrix from the caller is used as it stands, not multiplied by the top one. With neither,
  // the result is null.
  return matrix ? matrix : const_cast<QOR4x4Matrix*>(top);
}

int QORRepRender::CheckTriangleVersusBox(const float* triangle, QOR4x4Matrix* matrix, float tolerance) {
  return _hasCheckBox && QORIntersectTriangleBox(_checkBoxCenter, _checkBoxAxes, _checkBoxHalfSizes, triangle,
                                                 Placed(matrix, GetTopMatrix()), tolerance);
}

int QORRepRender::CheckTriangleStripVersusBox(const float* vertices, int count, const void* indices,
                                              int indexType, QOR4x4Matrix* matrix, float tolerance) {
  return _hasCheckBox &&
         QORIntersectTriangleStripBox(_checkBoxCenter, _checkBoxAxes, _checkBoxHalfSizes, vertices, count,
                                      indices, indexType, Placed(matrix, GetTopMatrix()), tolerance);
}

int QORRepRender::CheckTriangleFanVersusBox(const float* vertices, int count, const void* indices,
                                            int indexType, QOR4x4Matrix* matrix, float tolerance) {
  return _hasCheckBox &&
         QORIntersectTriangleFanBox(_checkBoxCenter, _checkBoxAxes, _checkBoxHalfSizes, vertices, count,
                                    indices, indexType, Placed(matrix, GetTopMatrix()), tolerance);
}

int QORRepRender::CheckPolylineVersusBox(const float* vertices, int count, int segmentsLeftOut,
                                         const void* indices, int indexType, int stride, QOR4x4Matrix* matrix,
                                         float tolerance) {
  return _hasCheckBox && QORIntersectPolylineBox(_checkBoxCenter, _checkBoxAxes, _checkBoxHalfSizes, vertices,
                                                 count, segmentsLeftOut, indices, indexType, stride,
                                                 Placed(matrix, GetTopMatrix()), tolerance);
}

// Other states.

void QORRepRender::SetFilterRepViewMode(int mode) {
  // The counter goes up even when the view mode rules the request out, so that each
  // UnSetFilterRepViewMode finds its match. Only the outermost call sets the mode; nested ones
  // just count.
  if (_filterViewModeCounter++ != 0 || !ViewMode(QORViewRepModes)) return;
  if (_filterViewModeState == 0) _filterViewModeState = 1;
  _filterViewMode = mode;
  _oldViewMode = _viewMode;
  ApplyMaterialsOf(mode);
}

void QORRepRender::ApplyMaterialsOf(int viewMode) {
  if (!m_MaterialStack) return;
  // Materials win when both bits are set, and a mode with neither bit leaves the material as it
  // is.
  if (viewMode & QORViewMaterials)
    ApplyMaterial(false);
  else if (viewMode & QORViewFaces)
    ApplyDefaultMaterial();
}

void QORRepRender::UnSetFilterRepViewMode() {
  // The order of the tests matters: the count is lowered before the state is looked at, so a
  // request that was ruled out is still balanced.
  if (_filterViewModeCounter == 0 || --_filterViewModeCounter != 0 || _filterViewModeState == 0) return;
  ApplyMaterialsOf(_oldViewMode);
  if (_filterViewModeState != 1) {
    // The forced mode was in use, so _oldViewMode is kept along with the state that marks its end.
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
  // The rectangle keeps its last values, and GetScissor still hands them out, so callers have to
  // look at active first.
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

// The walk itself does nothing about clipping; these bodies are empty for derived renders to
// override.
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

VizPrimitiveCacheBehavior QORRepRenderState::GetDefaultCacheBehavior() {
  // Both statics are set on the first call, so a later change of the environment has no effect. An
  // unset variable gives 0, and so does text that doesn't begin with a number.
  static const char* const text = QORGetEnv("VizPrimitiveCacheDefautBehavior");
  static const auto behavior = static_cast<VizPrimitiveCacheBehavior>(text ? std::atoi(text) : 0);
  return behavior;
}

void QORRepRender::Draw3DCanonicalRep(QOR3DCanonicalRep& rep) {
  Draw3DCanonicalRepDefault(*this, rep, nullptr, _primitiveCacheBehavior);
}
