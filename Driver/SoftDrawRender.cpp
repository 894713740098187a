/*
 * Takes the walk of the base class through views and display lists and turns it into work for a
 * raster, a geometry stage, a queue and a set of cuts. Draw runs the views; BeginDraw sets one up,
 * and BeginDrawDL, DrawDLL and EndDrawDL run one type of element in it. Changes of matrix and look
 * mostly raise flags, which Prepare settles before something is drawn, so what alters the geometry
 * or the state behind its back has to raise them again. Long lists may go in runs of records,
 * through TakeRecords or TakeBlockParts, instead of record by record. Caps are gathered while
 * volumes are drawn and painted once their solids are closed.
 */
#include "SoftDrawRender.h"

#include <algorithm>
#include <utility>

#include "SoftDrawQueue.h"
#include "SoftEngineBlock.h"
#include "SoftLineDrawing.h"
#include "SoftSupport.h"
#include "SoftView.h"
#include "base/QORVizDisplayContext.h"
#include "culling/QORDisplayList.h"
#include "culling/QORMultipipe.h"
#include "culling/QORPooledDisplayList.h"
#include "filters/VisClipPlaneDesc.h"
#include "graph/QORShownOnPath.h"
#include "mesh/QORVizVertexBuffer.h"
#include "settings/QORLinetypeRepository.h"
#include "settings/QORThicknessRepository.h"
#include "support/l_QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

// The value may as well be a number: to look for a place that doesn't exist takes long.
void Fetch(const void* value) {
  constexpr uintptr_t CacheLine = 64, LargestNumber = 0xFFFFFFFF;
  if (reinterpret_cast<uintptr_t>(value) <= LargestNumber) return;
  __builtin_prefetch(value);
  // Asks for the neighbouring line as well, since an object may reach past the first 64 bytes.
  __builtin_prefetch(reinterpret_cast<const void*>(reinterpret_cast<uintptr_t>(value) + CacheLine));
}

}  // namespace

SoftDrawRender::SoftDrawRender(SoftSupport& support)
    : QORDrawRender(support),
      _softSupport(support),
      _hasOwnDashes(support.HasOwnDashes()),
      _raster(support.GetRaster()),
      _geometry(support.GetGeometry()),
      _queue(support.GetQueue()),
      _environment(support.GetEnvironment()),
      _lineDrawing(support.GetLineDrawing()),
      _records(_queue, support.GetLargeFaces()) {
  SetCloneViewpointAtBeginDraw(false);  // frames draw with clones
  _movesViews = true;
}

// Views.

void SoftDrawRender::Draw(list<QORViewpoint>& viewpoints, int stereoMode, float stereoValue) {
  // Lives on the stack of this call. _presentation points to it and is set back to null at the
  // end, and DrawDL looks for parts of blocks only while it is there.
  const SoftEngine::Presentation presentation(_softSupport.GetEngine(), viewpoints[0]);
  _presentation = &presentation;
  const bool isMain = QOR3DViewpoint::AsMain(viewpoints[0]) && !_isExact;
  _tracedPictureIsDue = isMain;
  _isLineDrawing = viewpoints[0] && viewpoints[0]->IsLineDrawing() && !_isExact;
  ReplayRayTraced(RayTraced::Everything);
  QORDrawRender::Draw(viewpoints, stereoMode, stereoValue);
  // Does nothing if BeginDrawDL has composed the picture already, before the edges. For views that
  // never came to such a type this is the last chance.
  ComposeTracedPicture();
  _lineDrawing.ReplaceMarks();
  if (isMain && GetSupport()->IsFogOn()) DrawFog(static_cast<QOR3DViewpoint&>(*viewpoints[0]));
  if (isMain) _environment.EndView();
  // Tells BeginDraw to keep the depths and the surroundings, so that furtive elements are drawn
  // into the view that has just been finished.
  _isFurtivePass = true;
  DrawFurtive(viewpoints, stereoMode, stereoValue);
  _isFurtivePass = false;
  _presentation = nullptr;
}

// Fades what is there into the background, from the front of the scene to its back.
void SoftDrawRender::DrawFog(QOR3DViewpoint& viewpoint) {
  float front, back;
  viewpoint.GetModelNearAndFarPlanes(front, back);
  const float nearPlane = viewpoint.GetNearPlane(), farPlane = viewpoint.GetFarPlane();
  const bool isPerspective = viewpoint.GetProjectionType() == QORProjectionPerspective;
  // A model may reach nearer than the near plane, or behind the eye; fog is measured from where
  // something can be seen.
  front = std::max(front, nearPlane);
  const uint32_t background = _softSupport.GetBackground();
  // The loop reads depths straight from the raster, so whatever still waits there must be drawn
  // first.
  _raster.FinishWaiting();
  _raster.SetDepthTest(SoftRaster::DepthTest::None, false);
  for (int y = _area.top; y < _area.bottom; ++y)
    for (int x = _area.left; x < _area.right; ++x) {
      const float depth = _raster.GetDepths()[static_cast<size_t>(y) * _raster.GetWidth() + x];
      // Where nothing was drawn the background shows already.
      if (depth == SoftRaster::Nowhere) continue;
      const float z = std::min(depth, 0.f);
      // Depth runs from -1 at the near plane to 0 at the far one. In perspective, with planes at 1
      // and 100, -1 gives 100 / (1 + 99) = 1 and 0 gives 100 / 1 = 100. Without perspective it is
      // linear: 100 - 99 = 1 and 100. With the front at 10 and the back at 110, a distance of 60
      // then gives a fog of 0.5.
      const float distance = isPerspective ? nearPlane * farPlane / (nearPlane - z * (farPlane - nearPlane))
                                           : farPlane + z * (farPlane - nearPlane),
                  fog = (distance - front) / (back - front);
      _raster.Mix(x, y, z, SoftColor::WithAlpha(background, SoftColor::ToByte(fog)));
    }
}

// Where the viewpoint lies in the larger picture of which this one may be a tile.
SoftRaster::Rectangle SoftDrawRender::GetWholeArea(const QORViewpoint& viewpoint) const {
  int x, y, width, height;
  viewpoint.GetGLViewport(x, y, width, height);
  // A viewport without width or height stands for the whole support.
  if (width == 0 || height == 0) {
    x = y = 0;
    width = static_cast<int>(_width), height = static_cast<int>(_height);
  }
  // For a tile that begins at 512 in the large picture, a viewport at 0 comes to lie at -512. The
  // area may therefore reach beyond the raster; BeginDraw cuts what is shown down to the part
  // within.
  if (_isSubSupport) {
    x -= static_cast<int>(_subSupportPosition[0]);
    y -= static_cast<int>(_subSupportPosition[1]);
  }
  return _raster.FromBottom(x, y, width, height);
}

void SoftDrawRender::BeginDraw(QORViewpoint& viewpoint) {
  QORDrawRender::BeginDraw(viewpoint);
  _frameViewpoint = &viewpoint;
  // The bottom of the stack, which PopMatrix leaves in place, so that back() has something to
  // return throughout the view.
  _models.assign(1, SoftMatrix());
  int x, y, width, height;
  GetGLViewport(viewpoint, x, y, width, height);
  SoftView view(viewpoint, GetWholeArea(viewpoint), {_width, _height, _mmInSupportUnit, _pixelRatioWH});
  _area = _raster.FromBottom(x, y, width, height);
  view.shown = view.shown.Intersect(_area);
  _shading.BeginView();
  _lookChanged = true;
  // The order counts: the cuts expect a geometry that has the new view, but no model yet.
  // ChangeModel comes after both and raises the flag by which PrepareModel hands over the model.
  _geometry.SetView(view.toEye, view.toClip, view.area);
  _cuts.BeginView(view);
  ChangeModel();
  // Each view lies over the ones before; its furtive elements belong to it.
  if (!_isFurtivePass) {
    _raster.ClearDepth(_area);
    _environment.BeginView(view, viewpoint, !_isExact);
    _state.SetLineDrawing(_isLineDrawing);
    if (_isLineDrawing) _lineDrawing.Begin(view.shown, GetWidthInPixels(1));
    _environment.DrawGrid();  // through no part of a drawing
  }
  SetPolygonMode(GetSupport()->GetPolygonMode());
  if (!_isFirstView) return;
  _isFirstView = false;
  // The first attributes are the current ones already, so that nobody would tell what they mean.
  SetForeground(QORGraphicAttributeSet::DefaultColor);
  SetLineAttributes(0, 1);
}

// It takes the place of the faces, which leave their depths to what it doesn't show.
bool SoftDrawRender::ComposeTracedPicture() {
  // The flag falls before the support is asked, so there is one attempt for each time Draw raises
  // it, whether or not a picture was there to compose.
  return std::exchange(_tracedPictureIsDue, false) && _softSupport.ComposeTracedPicture(_area);
}

// Draws the types that come before the edges once more, now with the traced picture in place.
// BeginDrawDL calls this and is called from here in turn; that ends because the flag of the traced
// picture has fallen. It leaves its last type in _elementType, which the outer call sets
// afterwards.
void SoftDrawRender::DrawUntraced() {
  ReplayRayTraced(RayTraced::States);
  _drawsUntraced = true;
  for (const QORVizElementType type : {QORVizVolumes, QORVizSkins, QORVizAlphaTestedElements,
                                       QORVizTransparentElements, QORVizOutlines, QORVizSparseElements}) {
    BeginDrawDL(type);
    DrawDLL(_frameViewpoint->GetFilledDisplayList(), type);
    EndDrawDL(type);
  }
  _drawsUntraced = false;
  ReplayRayTraced(RayTraced::Everything);
}

void SoftDrawRender::SetIBLParameters(const QORMaterialIBLParameters* parameters) {
  _environment.SetLocalSky(parameters);
  _lookChanged = true;
}

// Cuts.

void SoftDrawRender::SetScissor(QORScissorStruct& scissor) {
  // The struct counts y from the bottom, the raster from the top.
  _cuts.SetScissor(_raster.FromBottom(scissor.x, scissor.y, scissor.width, scissor.height));
}

void SoftDrawRender::UnsetScissor() {
  _cuts.RemoveScissor();
}

// The outlines come last, over what shows within.
void SoftDrawRender::DrawScissor(float* polygons, const QORGraphicAttributeSet& attributes) {
  // Keeps the pointer, not the numbers: the polygons have to last until EndDrawScissor reads their
  // outlines. Look and model are those of now, as both may have changed by then.
  _polygons.push_back({polygons, attributes, _models.back()});
  _cuts.PushPolygons(polygons, _models.back());
  ChangeCuts();
}

void SoftDrawRender::EndDrawScissor() {
  if (_polygons.empty()) return;
  const ScissorPolygons polygons = _polygons.back();
  _polygons.pop_back();
  _cuts.PopPolygons();
  // The cut has ended by now in any case. A negative number means polygons without outlines, and
  // zero leaves nothing to draw.
  if (!(polygons.data[0] > 0)) return;
  const QORGraphicAttributeSet current = GetCurrentAttribute();
  SetCurrentAttribute(polygons.look);
  _models.push_back(polygons.model);
  ChangeModel();
  const int count = static_cast<int>(polygons.data[0]);
  // The lengths stand between the number and the points. Two contours of 4 and 3 points begin with
  // 2, 4, 3; the first has its points from index 3 on, the second from 3 + 2 * 4 = 11.
  const float* contour = polygons.data + 1 + count;
  for (int i = 1; i <= count; ++i) {
    const int length = static_cast<int>(polygons.data[i]);
    ImmediateDraw2DLine(contour, length, 2, TessNone);
    contour += 2 * length;
  }
  // Takes off the model pushed above and marks the change, so that the next drawing is back in the
  // place of its own.
  PopMatrix(this);
  SetCurrentAttribute(current);
}

void SoftDrawRender::DrawClippingPlanes(float* planes) {
  // What arrives as floats is a description of planes. It is placed by the matrix on top of the
  // stack now; later pushes don't move it.
  _cuts.AddPlanes(*reinterpret_cast<const VisClipPlaneDesc*>(planes), _models.back());
  ChangeCuts();
}

void SoftDrawRender::EndDrawClippingPlanes(float*) {
  _cuts.RemovePlanes();
  ChangeCuts();
}

void SoftDrawRender::DrawClippingSections(l_QORVisClippingSectionsFilter* filter) {
  QORDrawRender::DrawClippingSections(filter);
  _cuts.Push(filter, _models.back());
  ChangeCuts();
}

void SoftDrawRender::EndDrawClippingSections(l_QORVisClippingSectionsFilter* filter) {
  QORDrawRender::EndDrawClippingSections(filter);
  _cuts.Pop(filter);
  ChangeCuts();
}

void SoftDrawRender::DrawClippingVolumes(l_QORVisClippingVolumesFilter* filter) {
  _cuts.Push(filter, _models.back());
  ChangeCuts();
}

void SoftDrawRender::EndDrawClippingVolumes(l_QORVisClippingVolumesFilter* filter) {
  _cuts.Pop(filter);
  ChangeCuts();
}

void SoftDrawRender::DrawClippingSpheres(l_QORVisClippingSphereFilter* filter) {
  _cuts.Push(filter, _models.back());
  ChangeCuts();
}

void SoftDrawRender::EndDrawClippingSpheres(l_QORVisClippingSphereFilter* filter) {
  _cuts.Pop(filter);
  ChangeCuts();
}

void SoftDrawRender::DrawCurveClipping(l_QORVisCurveClippingFilter* filter) {
  _cuts.Push(filter, _models.back());
  ChangeCuts();
}

void SoftDrawRender::EndDrawCurveClipping() {
  // No filter is named here, so the last curves that were pushed are the ones that end. Calls have
  // to be nested accordingly.
  _cuts.PopCurves();
  ChangeCuts();
}

// Solids that are painted over everything get no caps. In a picture of identifiers a cap is nobody.
void SoftDrawRender::PrepareCaps() {
  SoftCaps::Look cap;
  cap.isMark = _look.leavesRims;
  // A null look stands for no caps at all. Marks are the exception among outlined solids, because
  // their rims are what is wanted.
  if (_cappingDisabled || (_geometry.IsOutlined() && !cap.isMark)) return _caps.SetLook(nullptr);
  if (cap.isMark) {
    cap.rimColor = _geometry.GetLook().lineColor;
    cap.isOpen = GetCurrentAttribute().GetType() != QORTypeVolume || (_shownOnPath & QORElementsOnPath);
    return _caps.SetLook(&cap);
  }
  if (_isExact) {
    std::ranges::fill(cap.surface.ambient, 1);
    return _caps.SetLook(&cap);
  }
  // Works on a copy, since _look has to stay what CompleteLook made it.
  SoftLook look = _look;
  look.leavesMarks = false;
  const bool hasOwnColor = GetSupport()->GetLetter().GetMultiColorCapping(),
             isChanged = !hasOwnColor || _look.leavesMarks;
  if (!hasOwnColor) {
    look.material = nullptr;
    look.visMaterial = nullptr;
    ReadColor(QORColorLowlight, look.color);
  }
  // The geometry works out a flat surface from the look that the state has given it. So the look
  // of the cap is lent to the state for a moment, and the end of this method puts the former one
  // back; without that, the faces that follow would be drawn like caps.
  if (isChanged) _state.SetLook(look);
  cap.surface = _geometry.GetFlatSurface();
  // Decides when the cap is painted: clear ones as the transparent elements begin, the others in
  // CloseSolids. In line drawings all go with the others, which is why they are made opaque next.
  cap.isClear = _elementType == QORVizTransparentElements && !_isLineDrawing;
  if (_isLineDrawing) cap.surface.alpha = 255;
  if (HasRims()) cap.rimColor = SoftColor::FromRGB(GetOutlineColor().data(), 255);
  if (_shading.HasShaders()) {
    cap.shader = _shading.GetInnerShader();
    cap.model = _models.back();
  }
  if (_shading.HasLayer())
    cap.material = look.visMaterial ? static_cast<const void*>(look.visMaterial) : look.material;
  _caps.SetLook(&cap);
  if (isChanged) _state.SetLook(_look);
}

void SoftDrawRender::SetSolid(const QORDLSolid* solid) {
  // Outside volumes faces bound no caps, except while CloseSolids goes through the later types for
  // the rest of their solids.
  const bool isWanted = _elementType == QORVizVolumes || _completesSolids;
  _caps.SetSolid(isWanted && solid ? SoftCaps::Solid{solid, solid->isMixed, solid->isScattered}
                                   : SoftCaps::Solid());
  // While solids are completed, faces that belong to none are passed over. DrawDL starts each list
  // with null, so nothing counts before the first solid of the list.
  if (_completesSolids) _geometrySuppressed = !solid;
  if (solid && _shading.HasShaders()) _lookChanged = true;  // which know where they stand
}

// Faces that are drawn later bound the caps of their solids, too, and these have to be there before anything
// shines through.
void SoftDrawRender::CloseSolids() {
  const list<QORPooledDisplayList>& displayLists = _frameViewpoint->GetFilledDisplayList();
  const bool areScattered = std::ranges::any_of(
      displayLists, [](const QORPooledDisplayList* lists) { return lists->HasScatteredSolids(); });
  // If the volumes were interrupted, their caps would lack faces anyway, and going through the
  // other types would take yet more time.
  if (areScattered && !GetSupport()->IsReplayInterrupted(QORVizVolumes)) {
    // Switches back in its destructor, so that an exception can't leave the geometry suppressed or
    // the drawing hidden.
    const struct Completion {
      explicit Completion(SoftDrawRender& render) : render(render) { Set(true); }
      Completion(const Completion&) = delete;
      ~Completion() { Set(false); }
      void Set(bool on) const {
        render._completesSolids = render._geometrySuppressed = on;
        render._cuts.Hide(on);
      }
      SoftDrawRender& render;
    } completion(*this);
    // Goes through the usual methods, which look at _completesSolids and then leave out the marks,
    // the clear caps and the end of the state. None of these types is QORVizVolumes, so EndDrawDL
    // doesn't come back here.
    for (const QORVizElementType type :
         {QORVizSkins, QORVizAlphaTestedElements, QORVizTransparentElements, QORVizSparseElements}) {
      BeginDrawDL(type);
      DrawDLL(displayLists, type);
      EndDrawDL(type);
    }
  }
  // EndDrawDL has closed the state of the volumes, and the types above may have changed it since.
  // The caps are drawn as volumes again.
  _state.BeginElements(QORVizVolumes);
  _cuts.DrawCaps(false);
  if (_isLineDrawing) DrawRims();
  _state.EndElements();
}

// Of the sides of a part in drawings, and of its caps.
std::array<float, 3> SoftDrawRender::GetOutlineColor() const {
  if (_look.isHighlighted) return {_look.color[0], _look.color[1], _look.color[2]};
  const bool isLowlighted = _toldAttribute.Has(QORGraphicAttributeSet::Lowlighted);
  std::array<float, 3> color{};
  ReadColor(isLowlighted ? QORColorLowlight : QORColorContrast, color.data());
  return color;
}

// Nothing else tells the caps of a drawing from each other, or from the paper. Where edges or outlines are
// shown, those behind the border of a cap would come and go as it moves.
bool SoftDrawRender::HasRims() const {
  // Pictures of identifiers get no rims, and drawings have them whatever the view mode says.
  if (_isLineDrawing || _isExact) return _isLineDrawing;
  const QORSupport& support = *GetSupport();
  return support.ViewMode(QORViewEdges) ||
         (support.ViewMode(QORViewOutlines) && support.GetLetter().IsOutlineAllowed());
}

void SoftDrawRender::DrawRims() {
  // Gives the geometry a style of its own, and the cuts change its model too. Hence both are
  // marked as changed below; otherwise the next element would take over the width or the place of
  // the rims.
  _geometry.SetLineStyle({.width = GetWidthInPixels(1)});
  _cuts.DrawRims();
  _lookChanged = true;
  ChangeModel();
}

// Element types.

void SoftDrawRender::BeginDrawDL(QORVizElementType type) {
  if (type >= QORVizOutlines && !_completesSolids) _lineDrawing.ReplaceMarks();
  // The traced picture has to be there before the edges, which lie over it. The comparison relies
  // on the order of the types: a later type composes the picture too if no edges came, but the
  // untraced elements are drawn again for edges alone.
  if (type >= QORVizEdges && ComposeTracedPicture() && type == QORVizEdges) DrawUntraced();
  _elementType = type;
  _worldScale = QORNoWorldScale;
  _lookChanged = true;
  _environment.SetLocalSky(nullptr);
  _state.BeginElements(type);
  if (type == QORVizEdges && HasRims() && !_isLineDrawing) DrawRims();  // as all edges, over what is clear
  // Starts a new collection of caps. While solids are being completed, no volumes begin here, so
  // what the volumes have gathered stays.
  if (type == QORVizVolumes || HasMarks(type)) _cuts.ForgetCaps();
  // Clear caps come before the clear elements. CloseSolids goes through this type as well, but
  // then the caps are still incomplete.
  if (type == QORVizTransparentElements && !_completesSolids) _cuts.DrawCaps(true);
}

void SoftDrawRender::DrawDLL(const list<QORPooledDisplayList>& displayLists, QORVizElementType type) {
  constexpr size_t LeastRecords = 1 << 15;  // that are worth a way of their own
  size_t recordCount = 0;
  // The list ends with a null pointer.
  for (int i = 0; QORPooledDisplayList* const displayList = displayLists[i]; ++i)
    if (displayList->ContainsGeometry(type)) recordCount += displayList->GetNbElem(type);
  // Below 32768 records of the type, or where something wants to see them one by one, they all
  // take the usual way through the base class.
  _takesRecords = recordCount >= LeastRecords &&
                  (type == QORVizVolumes || type == QORVizSkins || SoftPartLook::IsOfLines(type)) &&
                  !_isExact && !_drawsUntraced && !_rayTracingFilter && !_dialogFilter &&
                  QORMultipipe::GetSlaveWindowIndex(*GetSupport()) < 0;
  // Whatever is thrown, nothing may wait longer than the lists last.
  const struct Ending {
    SoftDrawRender& render;
    ~Ending() {
      render._queue.Drop();
      render._records.Forget();
      render._caps.DropFaces();
      render._record = nullptr;
      render._recordCount = 0;
    }
  } ending{*this};
  QORDrawRender::DrawDLL(displayLists, type);
  // In the normal course all that waits is drawn here, and the ending above has nothing left to
  // throw away. After an exception this is skipped and the ending drops it undrawn.
  FinishWaiting();
}

void SoftDrawRender::DrawDL(QORDisplayList& displayList, QORVizElementType type) {
  // Records are counted anew for each list: FxUpdatePass and TakeRecords use this as the limit for
  // how far they may look ahead.
  _recordCount = displayList.GetNbElem(type);
  _fetched = 0;
  _record = nullptr;
  SetSolid(nullptr);
  _blockParts = _takesRecords && _presentation ? FindBlockParts(displayList, type) : nullptr;
  QORDrawRender::DrawDL(displayList, type);
}

// The parts of a type are made when it is first asked for and stay with the block, so later frames
// find them. What is found again is rewound to the matrix of now, under which this list begins.
// Returns null for a list without a block.
SoftBlockParts* SoftDrawRender::FindBlockParts(QORDisplayList& displayList, QORVizElementType type) const {
  SoftEngineBlock* const block = _presentation->FindBlock(displayList);
  if (!block) return nullptr;
  auto found = block->parts.find(type);
  if (found == block->parts.end())
    found = block->parts
                .try_emplace(type, displayList.GetTypes(type, 0), displayList.GetList(type, 0),
                             displayList.GetNbElem(type), type)
                .first;
  found->second.Rewind(_models.back());
  return &found->second;
}

// While nothing but a colour is imposed, and nothing closed by caps, or drawn pixel by pixel.
bool SoftDrawRender::TakesParts() {
  // Lines bound no caps, so walls and gathering stand only in the way of faces.
  const bool hasLines = SoftPartLook::IsOfLines(_elementType);
  if (!SoftRecords::IsPlain(GetImposedLook()) || (!hasLines && (_caps.HasWalls() || _caps.IsGathering())) ||
      _primitives.HasInstances() || !_queue.TakesParts() || _geometrySuppressed ||
      GetSupport()->IsReplayInterrupted(static_cast<QORVizElementType>(_elementType)))
    return false;
  // The tests above need no current look; those below do, and so it is brought up to date in
  // between.
  Prepare();
  return !_look.isHighlighted && _shading.HasPlainMaterial() && !_shading.HasShaders() &&
         !_geometry.IsOutlined();
}

int SoftDrawRender::TakeRecords(int index, const int* opcodes, void* const* values) {
  if (!TakesParts()) return 0;
  const auto type = static_cast<QORVizElementType>(_elementType);
  const SoftPartLook look{this, type, _look, _geometry.GetLook(), GetImposedLook()};
  // The number of records left keeps it within the list: of 1000 records at index 940, 60. Zero
  // means that nothing was taken and the caller goes on with the single record.
  const int taken = _records.Take(opcodes, values, _recordCount - index, look, _models.back());
  if (taken == 0) return 0;
  // What comes next counts on the last ones.
  if (_records.GetLastVertexBuffer()) SetCurrentVertexBuffer(_records.GetLastVertexBuffer());
  if (_records.GetLastImposedLook()) SetImposedLook(*_records.GetLastImposedLook());
  const QORGraphicAttributeSet& last = _records.GetLastAttributes();
  SetCurrentAttribute(last.GetFirstWord(), last.GetSecondWord());
  return taken;
}

int SoftDrawRender::TakeBlockParts(int index) {
  const SoftBlockParts::Passage* const passage = _blockParts->FindPassage(index);
  if (!passage) return 0;
  // The records set these before the first part; whoever was drawn last may have looked otherwise.
  if (const QORImposedLook* const first = _blockParts->GetFirstImposedLook(*passage)) SetImposedLook(*first);
  const QORGraphicAttributeSet& first = _blockParts->GetFirstAttributes(*passage);
  SetCurrentAttribute(first.GetFirstWord(), first.GetSecondWord());
  // Comes after the looks have been set, because it judges by the imposed look and the attributes.
  // If it refuses, the records are drawn one by one.
  if (!TakesParts()) return 0;
  const auto type = static_cast<QORVizElementType>(_elementType);
  _blockParts->Show(*passage, {this, type, _look, _geometry.GetLook(), GetImposedLook()}, _geometry, _queue);
  // The parts were shown through the geometry itself, so PrepareModel has to give it the current
  // matrix again.
  _modelChanged = true;
  if (passage->lastVertexBuffer) SetCurrentVertexBuffer(passage->lastVertexBuffer);
  if (passage->lastAssembly) SetVertexAssembly(*passage->lastAssembly);
  if (passage->lastImposedLook) SetImposedLook(*passage->lastImposedLook);
  SetCurrentAttribute(passage->lastAttributes.GetFirstWord(), passage->lastAttributes.GetSecondWord());
  return passage->recordCount;
}

void SoftDrawRender::FinishWaiting() {
  _queue.Finish();
  _caps.ReadFaces();
}

void SoftDrawRender::FinishBorrowed() {
  if (_queue.Borrows() || _caps.HasLastingFaces()) FinishWaiting();
}

// Models are larger than caches: what later records point to comes from memory while earlier ones are drawn,
// first the objects and then their vertices.
int SoftDrawRender::FxUpdatePass(bool, int& index, int*& opcodes, void**& values) {
  // Called before each record; 1 lets the base class draw it, 0 tells that this has been dealt
  // with. Index, opcodes and values have to move by the same number, since values[0] belongs to
  // index.
  const bool isMatrix = *opcodes == QORDLOpcode::PushMatrix;
  if (_takesRecords && (isMatrix || (*opcodes == QORDLOpcode::Face3D && !_blockParts))) {
    if (const int taken = _blockParts ? TakeBlockParts(index) : TakeRecords(index, opcodes, values)) {
      // The last one ends what this matrix would have begun. In place of this face comes a later one.
      const int skipped = isMatrix ? taken - 2 : taken;
      index += skipped, opcodes += skipped, values += skipped;
      if (isMatrix) return 0;
    }
  }
  constexpr int Stage = 12;
  _record = values[0];
  // At index 0 this asks for the objects of records 24 to 27, and at index 1 for that of 28 alone,
  // so later calls mostly fetch one. The vertices belong to records 12 places nearer, whose
  // objects have mostly arrived by then. After a jump the window starts at the new place instead
  // of catching up.
  for (_fetched = std::max(_fetched, index + 2 * Stage);
       _fetched < std::min(index + 2 * Stage + 4, _recordCount); ++_fetched) {
    Fetch(values[_fetched - index]);
    const int earlier = _fetched - index - Stage;
    if (opcodes[earlier] == QORDLOpcode::VertexBuffer && values[earlier])
      Fetch(static_cast<QORVizVertexBuffer*>(values[earlier])->GetVerticesReadOnly());
  }
  return 1;
}

void SoftDrawRender::EndDrawDL(QORVizElementType type) {
  // The cuts are ended first; rims follow while the state still holds for this type. Solids are
  // closed last, as that may go through further types and begin the state anew.
  _cuts.EndElements();
  if (HasMarks(type)) DrawRims();
  if (!_completesSolids) _state.EndElements();
  _rims.Draw(GetWholeArea(*_frameViewpoint));
  if (type == QORVizVolumes) CloseSolids();
}

void SoftDrawRender::SetAlphaTransparency(int on) {
  _state.SetDialog(on != 0);
}

void SoftDrawRender::SetZTestAnnotation(bool on) {
  _state.ForceDepthTest(on);
}

void SoftDrawRender::SetShownOnPath(QORShownOnPath how) {
  if (std::exchange(_shownOnPath, how) != how) _lookChanged = true;
}

void SoftDrawRender::SetMarkStep(QORMarkStep step) {
  _watchesMark = step == QORMarkByEdges;
  // Begins a part: what was seen of the part before must not count for this one.
  if (_watchesMark) _markSight = {}, _rims.BeginPart();
  // Where the edges are in sight, only the caps are left to mark.
  const bool isMarked = step == QORMarkIfUnseen && _markSight.ShowsMark(),
             hasCaps = isMarked && _caps.HasWalls();
  // With edges in sight and no walls, faces are suppressed. With walls they are still drawn, but
  // hidden, so that they bound the caps to mark. With no edges in sight they are drawn openly. Any
  // step other than QORMarkIfUnseen ends both suppression and hiding.
  _geometrySuppressed = isMarked && !hasCaps;
  _lacksMark = step == QORMarkIfUnseen && !_geometrySuppressed;
  if (std::exchange(_marksOnlyCaps, hasCaps) != hasCaps) _cuts.Hide(hasCaps);
  _lookChanged = true;
}

void SoftDrawRender::SetPolygonOffset(int offset) {
  // Of 6, for instance, 2 steps remain.
  _state.SetFaceSteps(offset & 3);  // above are bits that tell who asked for it
}

void SoftDrawRender::SetPolygonMode(int mode) {
  _geometry.SetOutlined(mode == 1);
  _lookChanged = true;
}

void SoftDrawRender::SetBackFaceCullingMode(unsigned mode) {
  _backFaceCullingMode = mode;
  _lookChanged = true;
}

// Matrices.

QORRender* SoftDrawRender::PushMatrix(QOR4x4Matrix& matrix) {
  // Each entry holds the whole product down to the bottom of the stack. So back() is all that
  // users need, and popping restores the matrix before without any arithmetic.
  _models.push_back(SoftMatrix(matrix) * _models.back());
  ChangeModel();
  return this;
}

QORRender* SoftDrawRender::PushMatrix(QOR3x3Matrix& matrix) {
  _models.push_back(SoftMatrix(matrix) * _models.back());
  ChangeModel();
  return this;
}

void SoftDrawRender::PopMatrix(QORRender*) {
  // A pop too many leaves the bottom matrix, on which every use of back() relies.
  if (_models.size() > 1) _models.pop_back();
  ChangeModel();
}

void SoftDrawRender::GetModelViewMatrix(QOR4x4Matrix& matrix) {
  // The geometry may still have an older model, as pushes and pops only mark the change.
  PrepareModel();
  matrix.SetElements(&_geometry.GetModelToEye().m[0][0]);
}

void SoftDrawRender::SetWorldScale(const QORMathVector& scale) {
  _worldScale = scale;
}

int SoftDrawRender::IsCurrentWorldScaled() {
  return !(_worldScale == QORNoWorldScale);
}

void SoftDrawRender::GetWorldScaleCancelMatrix(QOR4x4Matrix& matrix) {
  matrix = IsCurrentWorldScaled() ? QORCancelWorldScale(QOR4x4Matrix(&_models.back().m[0][0]), _worldScale)
                                  : QOR4x4Matrix();
}

// Matrices often change several times before anything is drawn, so the geometry isn't told yet.
// While a moved view is open it has to follow at once; otherwise it is enough to note that it is
// stale.
void SoftDrawRender::ChangeModel() {
  _modelChanged = true;
  if (_movedViewDepth != 0)
    FollowImmediateMatrix();
  else
    _movedViewIsStale = true;
}

void SoftDrawRender::PrepareModel() {
  if (!_modelChanged) return;
  _modelChanged = false;
  _geometry.SetModel(_models.back());
  if (_caps.HasWalls()) _caps.SetModel(_models.back());
}

// Looks.

void SoftDrawRender::ImpositionsChanged() {
  QORDrawRender::ImpositionsChanged();
  _lookChanged = true;
}

void SoftDrawRender::SetCurrentAttribute(const QORGraphicAttributeSet& attributes) {
  // Compares before the base class overwrites the old attributes. A flag that is already up stays
  // up, even if these are the same.
  _lookChanged |= attributes != GetCurrentAttribute();
  QORDrawRender::SetCurrentAttribute(attributes);
}

bool SoftDrawRender::ReadColor(int index, float* color) const {
  // In drawings, lines that ask for black take the default colour instead; faces keep their black.
  const bool isPlainLine = _isLineDrawing && index == QORColorBlack && _elementType >= QORVizOutlines;
  return QORDrawRender::ReadColor(isPlainLine ? int{QORGraphicAttributeSet::DefaultColor} : index, color);
}

void SoftDrawRender::SetColor(float red, float green, float blue, float alpha) {
  _look.color[0] = red;
  _look.color[1] = green;
  _look.color[2] = blue;
  // Exact pictures hold identifiers as colours, which must not be mixed with what lies behind.
  _look.color[3] = _isExact ? 1 : alpha * GetAlphaFilterValue();
  _lookChanged = true;
}

uint16_t SoftDrawRender::GetWidthInPixels(int thickness) const {
  const QORVizDisplayContext* const context = GetSupport()->GetDisplayContext();
  return context ? context->GetThicknessInPixel(thickness)
                 : static_cast<uint16_t>(QORGetPixelThickness(thickness, 0));
}

void SoftDrawRender::SetLineAttributes(const int& thickness, const int& lineType) {
  unsigned short pattern, ratio, type;
  QORGetLinetype(lineType, &pattern, &ratio, &type, GetSupport()->GetDisplayContext());
  constexpr int Stippled = 1;
  // Only stippled types bring a pattern. Any other gets 0xFFFF, with all sixteen bits set: a line
  // without gaps.
  _look.lineStyle = {.width = GetWidthInPixels(thickness),
                     .pattern = type == Stippled ? pattern : uint16_t{0xFFFF},
                     .ratio = ratio};
  // Own dashes replace pattern and ratio; the width stays that of the thickness.
  if (const auto own = _hasOwnDashes ? _softSupport.FindOwnDashes(lineType) : std::nullopt) {
    _look.lineStyle.pattern = own->pattern;
    _look.lineStyle.ratio = own->ratio;
  }
  _lookChanged = true;
}

void SoftDrawRender::SetCurrentMaterial(QORGraphicMaterial* material) {
  QORDrawRender::SetCurrentMaterial(material);
  ChangeMaterial(material, nullptr);
}

void SoftDrawRender::SetCurrentVisMaterial(VisMaterial* material) {
  QORDrawRender::SetCurrentVisMaterial(material);
  ChangeMaterial(nullptr, material);
}

// The callers pass one kind of material and null for the other, so that setting either ends the
// one before. Application and coordinate sets have to be set after the material, or they are lost
// here.
void SoftDrawRender::ChangeMaterial(QORGraphicMaterial* material, VisMaterial* visMaterial) {
  _material = material;
  _visMaterial = visMaterial;
  _lookChanged = true;
  // Both follow the material that they belong to.
  _shading.SetApplication(nullptr);
  _shading.ForgetCoordinateSets();
}

void SoftDrawRender::SetCurrentVisMaterialApplication(const VisMaterialApplication* application) {
  _shading.SetApplication(application);
}

void SoftDrawRender::SetUVAssoc(unsigned slot, unsigned keyHash) {
  _shading.SetCoordinateSet(slot, keyHash);
}

void SoftDrawRender::SetUVTransform(const float* transform) {
  // Null leaves the last transform in force.
  if (transform) _shading.SetUVTransform(transform);
}

void SoftDrawRender::PushTextureMatrix(QOR4x4Matrix& matrix) {
  _shading.PushTextureMatrix(SoftMatrix(matrix));
}

void SoftDrawRender::PopTextureMatrix() {
  _shading.PopTextureMatrix();
}

void SoftDrawRender::SetLightingProperties(unsigned, unsigned flags) {
  constexpr unsigned LightMapOn = 0x80;
  _shading.SwitchLightMap(flags & LightMapOn);
  _lookChanged = true;
}

void SoftDrawRender::SetChannelTexture(unsigned channel, IVisTexture* texture) {
  // Of all channels, the light map alone reaches the shading.
  if (channel == VisMaterialEnum::eUVSlot_Lightmap) _shading.SetLightMap(texture);
  _lookChanged = true;
}

void SoftDrawRender::PushDecal(const QORDecalProjector* projector, QORGraphicMaterial* material,
                               const QOR4x4Matrix& matrix, const float* parameters) {
  // Projector and material are dereferenced here, so neither may be null.
  _shading.PushDecal(*projector, *material, matrix, parameters);
  _lookChanged = true;
}

void SoftDrawRender::PopDecal(const QORDecalProjector*) {
  _shading.PopDecal();
  _lookChanged = true;
}

// With what the base class keeps, and tells no hook.
void SoftDrawRender::CompleteLook() {
  const QORGraphicAttributeSet& attributes = GetCurrentAttribute();
  _look.isHighlighted = attributes.Has(QORGraphicAttributeSet::Highlighted) || HighlightInheritance() != 0 ||
                        (_shownOnPath & QOROnPathInOwnColor);
  _look.isOnPath = _shownOnPath != QORNotOnPath;
  // Rims mark what lies on the path if it is outlined, or if SetMarkStep found none of its edges
  // in sight. They also need a view with faces or hidden lines, and without polygons.
  _look.leavesRims = _look.isOnPath && (_geometry.IsOutlined() || _lacksMark) &&
                     ViewMode(QORViewFaces | QORViewHiddenLines) && !ViewMode(QORViewPolygons);
  _look.rimsFollowView = ViewMode(QORViewFaces);  // drawings leave the sides of parts blank
  // A lowlight leaves what is clear as it is: one may want to see what lies behind.
  constexpr int OverOwnColors = QORImposedLook::Colors | QORInherit2DMode;
  const bool isLowlighted = _toldAttribute.Has(QORGraphicAttributeSet::Lowlighted);
  const bool hasMaterials =
      ViewMode(QORViewMaterials | QORViewAppearance) && !_look.isHighlighted && !_isExact;
  // A lowlight keeps the materials in the look, but doesn't show them; a highlight, or a picture
  // of identifiers, drops them altogether.
  _look.showsMaterials = hasMaterials && !isLowlighted;
  _look.material = hasMaterials ? _material : nullptr;
  _look.visMaterial = hasMaterials ? _visMaterial : nullptr;
  _look.attributes = attributes;
  // What is clear in a colour of its own stays so in another one; else the colour that shows decides. Solid
  // parts of dialogs may be among the clear ones.
  _look.isClear = _toldAttribute.Has(QORGraphicAttributeSet::Transparent);
  // If the element was told to be transparent, the attributes in force now are asked for their
  // colour; if not, the told ones are, and only while alpha transparency is off. A colour given as
  // RGBA is not from the table in either case.
  _look.hasColorOfTable =
      (_look.isClear || !_alphaTransparency) &&
      (_look.isClear ? attributes : _toldAttribute).GetColor() != QORGraphicAttributeSet::RGBAColor;
  _look.alphaFactor = _isExact ? 1 : GetAlphaFilterValue();
  GetGlobalAmbientLight(_look.ambientLight[0], _look.ambientLight[1], _look.ambientLight[2]);
  float specular;
  GetSupport()->GetDefaultMaterialProperties(_look.ambient, _look.diffuse, specular);
  _look.isLit = !_lightingDisabled && !_isExact;
  _look.hidesBackFaces = _backFaceCullingMode == 1;
  _look.hasOpaqueLines = _lineAlphaDisabled;
  // Highlighted parts are left out of the marks, whose replacement would come over them later.
  _look.leavesMarks = _lineDrawing.HasMarks() && !_look.isHighlighted;
  _look.showsOwnColors = !HasFixedColor() && !isLowlighted && !(GetImposedLook().kinds & OverOwnColors);
}

// To be called before drawing. The model comes first and has a flag of its own, so a new matrix
// alone doesn't cost a new look.
void SoftDrawRender::Prepare() {
  PrepareModel();
  if (!_lookChanged) return;
  // Falls before the work, so that a change raised in the course of it isn't lost but brings
  // another round.
  _lookChanged = false;
  CompleteLook();
  _state.SetLook(_look);
  _shading.SetRims(_look.leavesRims ? &_rims : nullptr, _look.rimsFollowView);
  // Comes last, because it reads the finished _look and what state and shading have made of it.
  if (_caps.HasWalls()) PrepareCaps();
}
