#include "SoftDrawRender.h"

#include <algorithm>
#include <typeinfo>

#include "SoftDrawQueue.h"
#include "SoftEdgeIndices.h"
#include "SoftEffect.h"
#include "SoftEngineBlock.h"
#include "SoftSupport.h"
#include "SoftTessellation.h"
#include "SoftView.h"
#include "base/QORVizDisplayContext.h"
#include "culling/QORDisplayList.h"
#include "culling/QORMultipipe.h"
#include "culling/QORPooledDisplayList.h"
#include "drawinfo/vIVertexAssembly.h"
#include "filters/VisClipPlaneDesc.h"
#include "mesh/QORViz3DEdge.h"
#include "mesh/QORViz3DFace.h"
#include "mesh/QORViz3DLine.h"
#include "mesh/QORViz3DMarker.h"
#include "mesh/QORVizIndexed3DMarker.h"
#include "mesh/QORVizPrimitiveSet.h"
#include "mesh/QORVizVertexBuffer.h"
#include "primitives/QOR3DAnnotationTextGP.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DImagePixelGP.h"
#include "primitives/QOR3DIndexedLineGP.h"
#include "primitives/QOR3DPlanarFaceGP.h"
#include "primitives/QORCharacterFont.h"
#include "settings/QORLinetypeRepository.h"
#include "settings/QORThicknessRepository.h"
#include "shapes/QOR3DCurvedPipeGP.h"
#include "shapes/QOR3DCylinderGP.h"
#include "support/l_QORSupport.h"
#include "twod/QOR2DPolygonGP.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

// The value may as well be a number: to look for a place that doesn't exist takes long.
void Fetch(const void* value) {
  constexpr uintptr_t CacheLine = 64, LargestNumber = 0xFFFFFFFF;
  if (reinterpret_cast<uintptr_t>(value) <= LargestNumber) return;
  __builtin_prefetch(value);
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
      _environment(support.GetEnvironment()) {
  SetCloneViewpointAtBeginDraw(false);  // frames draw with clones
}

// Views.

void SoftDrawRender::Draw(list<QORViewpoint>& viewpoints, int stereoMode, float stereoValue) {
  const SoftEngine::Presentation presentation(_softSupport.GetEngine(), viewpoints[0]);
  _presentation = &presentation;
  const bool isMain = QOR3DViewpoint::AsMain(viewpoints[0]) && !_isExact;
  _tracedPictureIsDue = isMain;
  ReplayRayTraced(RayTraced::Everything);
  QORDrawRender::Draw(viewpoints, stereoMode, stereoValue);
  ComposeTracedPicture();
  if (isMain && GetSupport()->IsFogOn()) DrawFog(static_cast<QOR3DViewpoint&>(*viewpoints[0]));
  if (isMain) _environment.EndView();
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
  front = std::max(front, nearPlane);
  const uint32_t background = _softSupport.GetBackground();
  _raster.FinishWaiting();
  _raster.SetDepthTest(SoftRaster::DepthTest::None, false);
  for (int y = _area.top; y < _area.bottom; ++y)
    for (int x = _area.left; x < _area.right; ++x) {
      const float z = _raster.GetDepths()[static_cast<size_t>(y) * _raster.GetWidth() + x];
      if (!(z < 1)) continue;
      const float distance = isPerspective ? nearPlane * farPlane / (farPlane - z * (farPlane - nearPlane))
                                           : nearPlane + z * (farPlane - nearPlane),
                  fog = (distance - front) / (back - front);
      _raster.Mix(x, y, z, SoftColor::WithAlpha(background, SoftColor::ToByte(fog)));
    }
}

// Where the viewpoint lies in the larger picture of which this one may be a tile.
SoftRaster::Rectangle SoftDrawRender::GetWholeArea(const QORViewpoint& viewpoint) const {
  int x, y, width, height;
  viewpoint.GetGLViewport(x, y, width, height);
  if (width == 0 || height == 0) {
    x = y = 0;
    width = static_cast<int>(_width), height = static_cast<int>(_height);
  }
  if (_isSubSupport) {
    x -= static_cast<int>(_subSupportPosition[0]);
    y -= static_cast<int>(_subSupportPosition[1]);
  }
  return _raster.FromBottom(x, y, width, height);
}

void SoftDrawRender::BeginDraw(QORViewpoint& viewpoint) {
  QORDrawRender::BeginDraw(viewpoint);
  _frameViewpoint = &viewpoint;
  _models.assign(1, SoftMatrix());
  int x, y, width, height;
  GetGLViewport(viewpoint, x, y, width, height);
  SoftView view(viewpoint, GetWholeArea(viewpoint), {_width, _height, _mmInSupportUnit, _pixelRatioWH});
  _area = _raster.FromBottom(x, y, width, height);
  view.shown = view.shown.Intersect(_area);
  _shading.BeginView();
  _lookChanged = true;
  _geometry.SetView(view.toEye, view.toClip, view.area);
  _cuts.BeginView(view);
  ChangeModel();
  // Each view lies over the ones before; its furtive elements belong to it.
  if (!_isFurtivePass) {
    _raster.ClearDepth(_area);
    _environment.BeginView(view, viewpoint, !_isExact);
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
  return std::exchange(_tracedPictureIsDue, false) && _softSupport.ComposeTracedPicture(_area);
}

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
  _cuts.SetScissor(_raster.FromBottom(scissor.x, scissor.y, scissor.width, scissor.height));
}

void SoftDrawRender::UnsetScissor() {
  _cuts.RemoveScissor();
}

// The outlines come last, over what shows within.
void SoftDrawRender::DrawScissor(float* polygons, const QORGraphicAttributeSet& attributes) {
  _polygons.push_back({polygons, attributes, _models.back()});
  _cuts.PushPolygons(polygons, _models.back());
  ChangeCuts();
}

void SoftDrawRender::EndDrawScissor() {
  if (_polygons.empty()) return;
  const ScissorPolygons polygons = _polygons.back();
  _polygons.pop_back();
  _cuts.PopPolygons();
  if (!(polygons.data[0] > 0)) return;
  const QORGraphicAttributeSet current = GetCurrentAttribute();
  SetCurrentAttribute(polygons.look);
  _models.push_back(polygons.model);
  ChangeModel();
  const int count = static_cast<int>(polygons.data[0]);
  const float* contour = polygons.data + 1 + count;
  for (int i = 1; i <= count; ++i) {
    const int length = static_cast<int>(polygons.data[i]);
    ImmediateDraw2DLine(contour, length, 2, TessNone);
    contour += 2 * length;
  }
  PopMatrix(this);
  SetCurrentAttribute(current);
}

void SoftDrawRender::DrawClippingPlanes(float* planes) {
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
  _cuts.PopCurves();
  ChangeCuts();
}

// Solids that are painted over everything get no caps.
void SoftDrawRender::PrepareCaps() {
  const bool isSolid =
      _elementType == QORVizVolumes || (_elementType > QORVizSkins && _elementType <= QORVizSparseElements &&
                                        _look.attributes.GetType() == QORTypeVolume);
  if (!isSolid || _cappingDisabled || _geometry.IsOutlined()) return _caps.SetSurface(nullptr);
  const bool hasOwnColor = GetSupport()->GetLetter().GetMultiColorCapping();
  if (!hasOwnColor) {
    SoftLook lowlighted = _look;
    lowlighted.material = nullptr;
    lowlighted.visMaterial = nullptr;
    ReadColor(QORColorLowlight, lowlighted.color);
    _state.SetLook(lowlighted);
  }
  const SoftSurface surface = _geometry.GetFlatSurface();
  _caps.SetSurface(&surface);
  if (!hasOwnColor) _state.SetLook(_look);
}

// Element types.

void SoftDrawRender::BeginDrawDL(QORVizElementType type) {
  if (type >= QORVizEdges && ComposeTracedPicture() && type == QORVizEdges) DrawUntraced();
  _elementType = type;
  _worldScale = QORNoWorldScale;
  _lookChanged = true;
  _environment.SetLocalSky(nullptr);
  _state.BeginElements(type);
}

void SoftDrawRender::DrawDLL(const list<QORPooledDisplayList>& displayLists, QORVizElementType type) {
  constexpr size_t LeastRecords = 1 << 15;  // that are worth a way of their own
  size_t recordCount = 0;
  for (int i = 0; QORPooledDisplayList* const displayList = displayLists[i]; ++i)
    if (displayList->ContainsGeometry(type)) recordCount += displayList->GetNbElem(type);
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
  FinishWaiting();
}

void SoftDrawRender::DrawDL(QORDisplayList& displayList, QORVizElementType type) {
  _recordCount = displayList.GetNbElem(type);
  _fetched = 0;
  _record = nullptr;
  _block = _takesRecords && _presentation ? _presentation->FindBlock(displayList) : nullptr;
  QORDrawRender::DrawDL(displayList, type);
}

// While nothing but a colour is imposed, and nothing closed by caps, or drawn pixel by pixel.
int SoftDrawRender::TakeRecords(int index, const int* opcodes, void* const* values) {
  const QORImposedLook& imposed = GetImposedLook();
  if (imposed.kinds & ~QORInheritColor || imposed.attributes.GetLowlightMode() ||
      (SoftPartLook::IsOfLines(_elementType) ? _block != nullptr : _caps.HasWalls() || _caps.IsGathering()) ||
      _primitives.HasInstances() || !_queue.TakesParts() || _geometrySuppressed ||
      GetSupport()->GetInterruptDraw())
    return 0;
  Prepare();
  if (_look.isHighlighted || !_shading.HasPlainMaterial() || _shading.HasShaders() || _geometry.IsOutlined())
    return 0;
  const auto type = static_cast<QORVizElementType>(_elementType);
  const SoftPartLook look{this, type, _look, _geometry.GetLook(), imposed};
  const int count = _recordCount - index;
  QORGraphicAttributeSet last;
  int taken;
  if (_block) {
    SoftBlockParts& parts =
        _block->parts.try_emplace({type, index}, opcodes, values, count, _models.back(), _look.attributes)
            .first->second;
    taken = parts.GetRecordCount();
    last = parts.GetLastAttributes();
    if (taken != 0) parts.Show(look, _queue);
  } else {
    taken = _records.Take(opcodes, values, count, look, _models.back());
    last = _records.GetLastAttributes();
    if (taken != 0 && _records.GetLastVertexBuffer()) SetCurrentVertexBuffer(_records.GetLastVertexBuffer());
  }
  // What comes next counts on the last ones.
  if (taken != 0) SetCurrentAttribute(last.GetFirstWord(), last.GetSecondWord());
  return taken;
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
  const bool isMatrix = *opcodes == QORDLOpcode::PushMatrix;
  if (_takesRecords && (isMatrix || (*opcodes == QORDLOpcode::Face3D && !_block))) {
    if (const int taken = TakeRecords(index, opcodes, values)) {
      // The last one ends what this matrix would have begun. In place of this face comes a later one.
      const int skipped = isMatrix ? taken - 2 : taken;
      index += skipped, opcodes += skipped, values += skipped;
      if (isMatrix) return 0;
    }
  }
  constexpr int Stage = 12;
  _record = values[0];
  for (_fetched = std::max(_fetched, index + 2 * Stage);
       _fetched < std::min(index + 2 * Stage + 4, _recordCount); ++_fetched) {
    Fetch(values[_fetched - index]);
    const int earlier = _fetched - index - Stage;
    if (opcodes[earlier] == QORDLOpcode::VertexBuffer && values[earlier])
      Fetch(static_cast<QORVizVertexBuffer*>(values[earlier])->GetVerticesReadOnly());
  }
  return 1;
}

void SoftDrawRender::EndDrawDL(QORVizElementType) {
  _cuts.EndElements();
  _state.EndElements();
}

void SoftDrawRender::SetAlphaTransparency(int on) {
  _state.SetDialog(on != 0);
}

void SoftDrawRender::SetZTestAnnotation(bool on) {
  _state.ForceDepthTest(on);
}

void SoftDrawRender::SetPolygonOffset(int offset) {
  _state.SetFaceSteps(offset & 3);  // above are bits that tell who asked for it
}

void SoftDrawRender::SetPolygonMode(int mode) {
  _geometry.SetOutlined(mode == 1);
  if (_caps.HasWalls()) _lookChanged = true;
}

void SoftDrawRender::SetBackFaceCullingMode(unsigned mode) {
  _backFaceCullingMode = mode;
  _lookChanged = true;
}

// Matrices.

QORRender* SoftDrawRender::PushMatrix(QOR4x4Matrix& matrix) {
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
  if (_models.size() > 1) _models.pop_back();
  ChangeModel();
}

void SoftDrawRender::GetModelViewMatrix(QOR4x4Matrix& matrix) {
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

void SoftDrawRender::SetCurrentAttribute(const QORGraphicAttributeSet& attributes) {
  _lookChanged |= attributes != GetCurrentAttribute();
  QORDrawRender::SetCurrentAttribute(attributes);
}

void SoftDrawRender::SetColor(float red, float green, float blue, float alpha) {
  _look.color[0] = red;
  _look.color[1] = green;
  _look.color[2] = blue;
  _look.color[3] = _isExact ? 1 : alpha * GetAlphaFilterValue();
  _lookChanged = true;
}

void SoftDrawRender::SetLineAttributes(const int& thickness, const int& lineType) {
  unsigned short pattern, ratio, type;
  QORVizDisplayContext* const context = GetSupport()->GetDisplayContext();
  QORGetLinetype(lineType, &pattern, &ratio, &type, context);
  constexpr int Stippled = 1;
  _look.lineStyle = {context ? context->GetThicknessInPixel(thickness) : QORGetPixelThickness(thickness, 0),
                     type == Stippled ? pattern : uint16_t{0xFFFF}, ratio, 0};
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
  if (channel == VisMaterialEnum::eUVSlot_Lightmap) _shading.SetLightMap(texture);
  _lookChanged = true;
}

void SoftDrawRender::PushDecal(const QORDecalProjector* projector, QORGraphicMaterial* material,
                               const QOR4x4Matrix& matrix, const float* parameters) {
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
  _look.isHighlighted = attributes.Has(QORGraphicAttributeSet::Highlighted) || HighlightInheritance() != 0;
  _look.showsMaterials = ViewMode(QORViewMaterials | QORViewAppearance) && !_look.isHighlighted && !_isExact;
  _look.material = _look.showsMaterials ? _material : nullptr;
  _look.visMaterial = _look.showsMaterials ? _visMaterial : nullptr;
  _look.attributes = attributes;
  _look.alphaFactor = _isExact ? 1 : GetAlphaFilterValue();
  GetGlobalAmbientLight(_look.ambientLight[0], _look.ambientLight[1], _look.ambientLight[2]);
  float specular;
  GetSupport()->GetDefaultMaterialProperties(_look.ambient, _look.diffuse, specular);
  _look.isLit = !_lightingDisabled && !_isExact;
  _look.hidesBackFaces = _backFaceCullingMode == 1;
  _look.hasOpaqueLines = _lineAlphaDisabled;
}

void SoftDrawRender::Prepare() {
  PrepareModel();
  if (!_lookChanged) return;
  _lookChanged = false;
  CompleteLook();
  _state.SetLook(_look);
  if (_caps.HasWalls()) PrepareCaps();
}

// Faces.

// Most faces are never looked at. A hidden one may still bound a cap that shows.
void SoftDrawRender::DrawFace(const void* record, const QORVizVertexBuffer* buffer, auto&& getFace) {
  Prepare();
  if (!buffer) return;
  const bool isCapped =
      _caps.IsGathering() && _caps.MayMeet(buffer->GetVerticesReadOnly(), buffer->GetNumberOfVertices());
  // What isn't in the list itself may soon be gone.
  const bool canWait = record == _record;
  const bool isHidden = !canWait && _geometry.IsHidden(*buffer, false);
  if (isHidden && !isCapped) return;
  const QORViz3DFace* const face = getFace();
  QORViz3DFaceView view;
  if (!face || ((isCapped || !canWait) && !face->GetView(view))) return;
  if (isCapped) {
    _caps.AddLastingFace(buffer->GetVerticesReadOnly(), buffer->GetNumberOfVertices(), view);
    if (!canWait) _caps.ReadFaces();
  }
  if (canWait)
    _queue.AddFace(*buffer, *face, _shading.GetShader(buffer));
  else if (!isHidden)
    _geometry.DrawFace(*buffer, view, _shading.GetShader(buffer).get());
}

void SoftDrawRender::DrawBoundingGP(const QOR3DBoundingGP& gp) {
  int owned = 0;
  QORVizPrimitive* primitive = nullptr;
  DrawFace(&gp, gp.GetVertexBuffer(),
           [&] { return static_cast<const QORViz3DFace*>(primitive = gp.GetVizPrimitive(owned)); });
  if (!owned) return;
  FinishWaiting();
  primitive->Release();
}

void SoftDrawRender::Draw3DFace(QOR3DFaceGP& gp) {
  DrawBoundingGP(gp);
}
void SoftDrawRender::Draw3DPlanarFace(QOR3DPlanarFaceGP& gp) {
  DrawBoundingGP(gp);
}
void SoftDrawRender::Draw3DBufferedFace(QOR3DFaceGP& gp, int) {
  DrawBoundingGP(gp);
}
void SoftDrawRender::Draw3DBufferedFace1DTexture(QOR3DFaceGP& gp, int) {
  DrawBoundingGP(gp);
}
void SoftDrawRender::Draw3DBufferedFace2DTexture(QOR3DFaceGP& gp, int) {
  DrawBoundingGP(gp);
}

void SoftDrawRender::DrawQORViz3DFace(QORViz3DFace* face) {
  const QORVizVertexBuffer* const own = face->HasVertexBuffer() ? face->GetVertexBuffer() : nullptr;
  DrawFace(face, own ? own : GetCurrentVertexBuffer(), [face] { return face; });
}
void SoftDrawRender::DrawQORViz3DFace1DTexture(QORViz3DFace* face) {
  DrawQORViz3DFace(face);
}
void SoftDrawRender::DrawQORViz3DFace2DTexture(QORViz3DFace* face) {
  DrawQORViz3DFace(face);
}

void SoftDrawRender::Draw3DCylinder(QOR3DCylinderGP& gp, int) {
  Prepare();
  _tubes.Draw(gp, &gp == _record);
}

void SoftDrawRender::Draw3DCurvedPipe(QOR3DCurvedPipeGP& gp) {
  Prepare();
  _tubes.Draw(gp, &gp == _record);
}

void SoftDrawRender::ImmediateDrawTriangle(float* a, float* b, float* c) {
  Prepare();
  const float points[] = {a[0], a[1], a[2], b[0], b[1], b[2], c[0], c[1], c[2]};
  const QORViz3DFaceView face = SoftGeometry::GetTriangle();
  _geometry.DrawFace(points, 3, nullptr, 0, face);
  if (_caps.IsGathering()) _caps.AddFace(points, 3, face);
}

// What the list holds as a whole holds its primitives as long.
void SoftDrawRender::DrawPrimitiveSet(QORVizPrimitiveSet* set, QOR3DViewpoint* viewpoint,
                                      QOR3DViewport* viewport) {
  const void* const record = _record;
  for (unsigned i = 0; set && i < set->GetNumberOfPrimitives(); ++i) {
    if (QORVizVertexBuffer* const buffer = set->GetVertexBuffer(i)) SetCurrentVertexBuffer(buffer);
    QORVizPrimitive* const primitive = set->GetPrimitive(i);
    if (record == set) _record = primitive;
    if (primitive) primitive->Draw(*this, viewpoint, viewport);
  }
  _record = record;
}

// Lines.

void SoftDrawRender::Draw3DEdge(QOR3DEdgeGP& gp) {
  const QORVizVertexBuffer* const buffer = gp.GetVertexBuffer();
  if (!buffer) return;
  int owned = 0;
  QORViz3DEdge* const edge = gp.GetVizPrimitive(owned);
  if (!edge) return;
  DrawEdge(&gp, *edge, *buffer);
  if (owned) _queue.Finish(), edge->Release();
}

void SoftDrawRender::DrawQORViz3DEdge(QORViz3DEdge* edge) {
  if (GetCurrentVertexBuffer()) DrawEdge(edge, *edge, *GetCurrentVertexBuffer());
}

void SoftDrawRender::DrawEdge(const void* record, const QORViz3DEdge& edge,
                              const QORVizVertexBuffer& buffer) {
  if (edge.IsSeam()) return;
  Prepare();
  if (record == _record)
    _queue.AddEdge(buffer, SoftEdgeIndices(edge));
  else if (!_geometry.IsHidden(buffer, true))
    AddLine(SoftEdgeIndices(edge), QORLineOpen, buffer.GetVerticesReadOnly(), buffer.GetNumberOfVertices());
}

void SoftDrawRender::AddLine(const SoftEdgeIndices& indices, int kind, const float* points, size_t count) {
  if (!points) return;
  const auto getPoint = [&](int i) {
    const size_t vertex = indices(i);
    return vertex < count ? points + 3 * vertex : nullptr;
  };
  if (kind != QORLineSegments || _geometry.GetLook().lineStyle.IsSolid())
    return _queue.AddLine(indices.count, kind, getPoint);
  // Dashes begin anew with each segment.
  for (int i = 0; i + 1 < indices.count; i += 2)
    _queue.AddLine(2, QORLineOpen, [&](int end) { return getPoint(i + end); });
}

void SoftDrawRender::Draw3DIndexedLine(QOR3DIndexedLineGP& gp) {
  float* points;
  unsigned pointCount;
  gp.GetVertices(points, pointCount);
  Prepare();
  AddLine(SoftEdgeIndices(gp), gp.GetLineType(), points, pointCount);
}

void SoftDrawRender::Draw3DBufferedIndexedLine(QOR3DIndexedLineGPVBO& gp) {
  Draw3DIndexedLine(gp);
}

void SoftDrawRender::DrawQORViz3DLine(QORViz3DLine* line) {
  const float* points;
  unsigned count, type;
  line->GetReadOnly(&points, &count, &type);
  ImmediateDraw3DLine(points, static_cast<int>(count), static_cast<int>(type), TessNone);
}

void SoftDrawRender::ImmediateDraw3DLine(const float* points, int count, int kind, TessFlag) {
  Prepare();
  _queue.AddLine(points ? count : 0, kind, [points](int i) { return points + 3 * i; });
}

// Draw information.

SoftStreams::Measure SoftDrawRender::GetMeasure() {
  return [this, model = QOR4x4Matrix(&_models.back().m[0][0])](const float* point) {
    return GetMMFromModelRatio(QORMathPointf(model * QORMathPoint(point[0], point[1], point[2]))) /
           model.GetScaling();
  };
}

void SoftDrawRender::SetVertexAssembly(const vIVertexAssembly* assembly) {
  const bool hasFixedSize = assembly && assembly->HasShaderOption(vShader_FixedSize);
  _streams.SetAssembly(assembly, hasFixedSize ? GetMeasure() : nullptr);
  _assembly = assembly && assembly->HasShaderOption(vShader_BackColors) ? assembly : nullptr;
  _isAssemblyListed = _recordCount != 0 && _movedViewDepth == 0;
}

void SoftDrawRender::PushSimpleDraw(const vIndexBufferRange& range) {
  if (!_assembly) return DrawRange(range);
  PrepareModel();
  const SoftStreams::Measure measure = _assembly->HasShaderOption(vShader_FixedSize) ? GetMeasure() : nullptr;
  float front[4];
  std::ranges::copy(_look.color, front);
  if (_planeSigns.GetBackColor(*_assembly, measure, _look.color)) _lookChanged = true;
  Prepare();
  if (_assembly->HasShaderOption(vShader_ArrowText))
    _planeSigns.DrawText(*_assembly, _streams.GetIndices(range), measure, _look.GetColor());
  else
    DrawRange(range);
  std::ranges::copy(front, _look.color);
  _lookChanged = true;
}

// Signs have a colour for each side, which is current already.
void SoftDrawRender::DrawRange(const vIndexBufferRange& range) {
  Prepare();
  const bool showsOwnColors = !_assembly && _streams.GetColors().bytes && TakesColors();
  // The streams hold them.
  const SoftVertexColors::Colors colors(SoftVertexColors::Colors(),
                                        showsOwnColors ? &_streams.GetColors() : nullptr);
  const SoftEffect* const effect = SoftEffect::From(_material);
  const bool showsEffectColors = SetOwnLook(effect, showsOwnColors);
  if (!_primitives.HasInstances()) {
    DrawRangeOnce(range, colors);
  } else if (!LacksEffect()) {
    _primitives.ForEachInstance(_models.back(), effect, showsEffectColors,
                                [&](const auto& own) { DrawRangeOnce(range, own ? own : colors); });
    _modelChanged = true;
  }
}

void SoftDrawRender::DrawRangeOnce(const vIndexBufferRange& range, const SoftVertexColors::Colors& colors) {
  if (range.primitive != vTopology_Points) {
    const SoftStreams::OwnColors ownColors{colors, GetOwnAlpha(), !IsFlat()};
    return _streams.Draw(range, _shading, _caps, colors ? &ownColors : nullptr, _isAssemblyListed);
  }
  const SoftSymbol::Runs runs = SoftSymbol::GetPoint(_pointType, _pointSize);
  for (const uint32_t index : _streams.GetIndices(range)) {
    const float* const point = _streams.GetPoint(index);
    if (!point) continue;
    const uint32_t color =
        colors ? SoftLanes::ToColor(SoftVertexColors::Get(*colors, index)) : _look.GetColor();
    _sprites.DrawSymbol(point, runs, color, _softSupport.GetBackground());
  }
}

// Markers and pictures.

void SoftDrawRender::DrawQORViz3DMarker(QORViz3DMarker* marker) {
  const float* points;
  int count;
  QORSymbolType symbol;
  marker->GetReadOnly(&points, &count, &symbol);
  ImmediateDraw3DMarker(points, count, symbol);
}

void SoftDrawRender::DrawQORVizIndexed3DMarker(QORVizIndexed3DMarker* marker) {
  const QORVizVertexBuffer* const buffer = GetCurrentVertexBuffer();
  unsigned index;
  QORSymbolType symbol;
  marker->Get(index, &symbol);
  if (buffer && index < buffer->GetNumberOfVertices())
    ImmediateDraw3DMarker(buffer->GetVerticesReadOnly() + 3 * size_t{index}, 1, symbol);
}

void SoftDrawRender::ImmediateDraw3DMarker(const float* points, int count, QORSymbolType symbol) {
  Prepare();
  _sprites.DrawMarkers(points, count, symbol, _look.GetColor(),
                       static_cast<SoftSupport*>(GetSupport())->GetBackground());
}

void SoftDrawRender::ImmediateDraw3DImagePixel(const float* position, const QORPixelImage* image, int dx,
                                               int dy, int) {
  Prepare();
  if (image) _sprites.DrawImage(position, *image, dx, dy, true, _look.GetColor(), _look.isHighlighted);
}

// Texts.

// They keep their size, in the font by which picking measures them.
void SoftDrawRender::DrawText(const float* position, const QORUnicodeString& text, QORAnchorPoint anchor,
                              float height) {
  const QORCharacterFont* const fonts = GetCharacterFont();
  if (!fonts) return;
  Prepare();
  SoftRaster::Vertex at;
  if (!_geometry.Project(position, at)) return;
  const bool isSheet = !_frameViewpoint->Is3D();
  const float pixelSize =
      isSheet ? GetPixelFromModelRatio() : GetPixelFromModelRatio(QORMathPointf(position));
  const int index = fonts->GetAnnotationFontIndex(height, pixelSize);
  if (index != QORCharacterFont::TooSmall)
    return _texts.Draw(text, at, anchor, *fonts, index, _look.GetColor());
  // On a sheet a dash shows that there is something to read.
  if (isSheet && height > 0)
    _sprites.DrawDash(position, height < pixelSize ? 1 : text.GetLengthInChar(), _look.GetColor());
}

void SoftDrawRender::ImmediateDraw3DAnnotationText(const float* position, const QORUnicodeString& text,
                                                   QORAnchorPoint anchor, float height, int) {
  DrawText(position, text, anchor, height);
}

void SoftDrawRender::ImmediateDrawFreeTypeText(const QORFreeTypeTextGP* gp) {
  PrepareModel();
  if (gp) _texts.Draw(*gp, _look.color);
}

// 2D elements.

const float* SoftDrawRender::To3D(const float* points, int count) {
  _points.resize(3 * static_cast<size_t>(std::max(count, 0)));
  for (int i = 0; i < count; ++i) {
    _points[3 * i] = points[2 * i];
    _points[3 * i + 1] = points[2 * i + 1];
    _points[3 * i + 2] = 0;
  }
  return _points.data();
}

void SoftDrawRender::ImmediateDraw2DLine(const float* points, int count, int kind, TessFlag flag) {
  ImmediateDraw3DLine(To3D(points, count), count, kind, flag);
}

void SoftDrawRender::ImmediateDraw2DMarker(const float* points, int count, QORSymbolType symbol) {
  ImmediateDraw3DMarker(To3D(points, count), count, symbol);
}

void SoftDrawRender::ImmediateDraw2DImagePixel(const float* position, const QORPixelImage* image, int, int dx,
                                               int dy) {
  Prepare();
  if (image)
    _sprites.DrawImage(To3D(position, 1), *image, dx, dy, false, _look.GetColor(), _look.isHighlighted);
}

void SoftDrawRender::ImmediateDraw2DAnnotationText(const float* position, const QORUnicodeString& text,
                                                   QORAnchorPoint anchor, float height, int,
                                                   const QORGraphicAttributeSet*,
                                                   const QORGraphicAttributeSet*) {
  DrawText(To3D(position, 1), text, anchor, height);
}

// Its area would take the tessellator's time in every frame.
void SoftDrawRender::Draw2DPolygon(QOR2DPolygonGP& gp) {
  const float* points;
  int count, fill, primitiveCount;
  const int *kinds, *lengths, *indices;
  gp.Get(&points, &count, &fill, &primitiveCount, &kinds, &lengths, &indices);
  if (!fill || primitiveCount > 0) return QORDrawRender::Draw2DPolygon(gp);
  const QOR2DArea::Triangles& area = gp.GetArea();
  if (area.kinds.Size() > 0)
    ImmediateDraw2DPolygon(area.points.GetFloats(), area.points.Size(), fill, area.kinds.Size(),
                           area.kinds.Get(), area.lengths.Get(), area.indices.Get(), TessNone);
}

void SoftDrawRender::ImmediateDraw2DPolygon(const float* points, int count, int fill, int primitiveCount,
                                            const int* kinds, const int* lengths, const int* indices,
                                            TessFlag flag) {
  if (primitiveCount == 0 && !fill) return ImmediateDraw2DLine(points, count, 2, flag);
  Prepare();
  _geometry.SetLit(false);  // a drawing has its own colours, also in space
  AddArea(primitiveCount > 0
              ? SoftAreas::MakeMesh(points, primitiveCount, kinds, lengths, indices)
              : SoftAreas::MakeMesh(SoftTessellation(points, 1, &count, SoftTessellation::EvenOdd)),
          nullptr, _look.color[3] < 1);
  _lookChanged = true;
}

void SoftDrawRender::AddArea(const SoftAreas::Mesh& mesh, const SoftShading::Shader& shader, bool isClear) {
  std::optional<SoftRaster::Blending> blending;
  if (isClear) blending.emplace(_raster);
  _queue.AddFace(mesh, shader);
}

void SoftDrawRender::ImmediateDraw2DQuadStrip(const float* points, int count, const float* colors) {
  constexpr unsigned char Opaque = 255;
  ImmediateDraw2DQuadStrip(points, count, colors, Opaque);
}

void SoftDrawRender::ImmediateDraw2DQuadStrip(const float* points, int count, const float* colors,
                                              const unsigned char& alpha) {
  if (!points || !colors) return;
  Prepare();
  const auto [mesh, shader] =
      SoftAreas::MakeQuadStrip(points, count, colors, static_cast<float>(alpha) / 255);
  if (!_look.isHighlighted) return AddArea(mesh, shader, alpha < 255);
  _geometry.SetLit(false);
  AddArea(mesh, nullptr, false);
  _lookChanged = true;
}

// Immediate primitives size themselves by the view, which the display list keeps for the first of them only:
// each gets the view of the frame, moved to where it stands.

// Many stand under one matrix.
bool SoftDrawRender::MoveView() {
  if (_movedViewDepth != 0 || !_frameViewpoint) return false;
  if (_movedViewIsStale) _movedViewIsStale = !_movedView.Move(*_frameViewpoint, _models.back());
  return !_movedViewIsStale;
}

// The view that a primitive was given stays as it is while the primitive pushes matrices.
void SoftDrawRender::FollowImmediateMatrix() {
  const bool isBelow = _models.size() != _movedViewDepth && _innerView.Move(*_frameViewpoint, _models.back());
  const SoftMovedView& view = isBelow ? _innerView : _movedView;
  ChangeViewpoint(view.viewpoint);
  ChangeViewport(view.viewport);
}

// Sizes on the screen are measured by the part of the picture that the viewpoint fills.
void SoftDrawRender::InMovedView(auto&& draw) {
  const float width = _width, height = _height;
  int x, y, viewWidth, viewHeight;
  _frameViewpoint->GetGLViewport(x, y, viewWidth, viewHeight);
  if (viewWidth >= 1 && viewHeight >= 1)
    SetWidthAndHeight(static_cast<float>(viewWidth), static_cast<float>(viewHeight));
  _movedViewDepth = _models.size();
  draw();
  _movedViewDepth = 0;
  SetWidthAndHeight(width, height);
}

// They may change the rep or the set that they belong to, but for texts and images, which come in thousands.
void SoftDrawRender::DrawDynamicGP(QORDynamicGP& gp) {
  if (typeid(gp) != typeid(QOR3DAnnotationTextGP) && typeid(gp) != typeid(QOR3DImagePixelGP))
    FinishBorrowed();
  _record = nullptr;  // what it draws is not in the list
  if (!MoveView()) return QORDrawRender::DrawDynamicGP(gp);
  InMovedView([&] { DrawDynamicGP(gp, _movedView.viewpoint, _movedView.viewport); });
}

void SoftDrawRender::DrawQORVizDynamicPrimitive(QORVizDynamicPrimitive& primitive) {
  FinishBorrowed();
  _record = nullptr;
  if (!MoveView()) return QORDrawRender::DrawQORVizDynamicPrimitive(primitive);
  InMovedView([&] { DrawQORVizDynamicPrimitive(primitive, _movedView.viewpoint, _movedView.viewport); });
}
