#include "SoftDrawRender.h"

#include <algorithm>
#include <cstdlib>
#include <numeric>

#include "Image/QORPixelImage.h"
#include "SoftGlyphs.h"
#include "SoftSupport.h"
#include "SoftSymbol.h"
#include "SoftTessellation.h"
#include "culling/QORDisplayList.h"
#include "filters/VisClipPlaneDesc.h"
#include "geometry/QOR2DViewport.h"
#include "geometry/QOR3DViewport.h"
#include "graph/QORVizElementType.h"
#include "materials/QORGraphicMaterial.h"
#include "mesh/QORViz3DEdge.h"
#include "mesh/QORViz3DFace.h"
#include "mesh/QORViz3DLine.h"
#include "mesh/QORViz3DMarker.h"
#include "mesh/QORVizIndexed3DMarker.h"
#include "mesh/QORVizVertexBuffer.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DIndexedLineGP.h"
#include "primitives/QOR3DPlanarFaceGP.h"
#include "primitives/QORCharacterFont.h"
#include "primitives/QORFreeTypeTextGP.h"
#include "settings/QORLinetypeRepository.h"
#include "settings/QORThicknessRepository.h"
#include "shapes/QOR3DCurvedPipeGP.h"
#include "shapes/QOR3DCylinderGP.h"
#include "texturefonts/QORFreeTypeFace.h"
#include "texturefonts/QORFreeTypeTextureFont.h"
#include "textures/QORTexturePixelImage.h"
#include "twod/ConvertRTL.h"
#include "viewpoint/QOR2DViewpoint.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

constexpr int ForegroundColor = 253;
constexpr uint32_t DefaultTransparentAlpha = 179;

// How the elements of a type meet what is already there.
struct PixelState {
  SoftRaster::DepthTest test;
  bool writesDepth;
  bool isLit;
  bool blends;
};

PixelState GetPixelState(int type) {
  using Test = SoftRaster::DepthTest;
  switch (type) {
    case QORVizVolumes:
    case QORVizSkins:
    case QORVizAlphaTestedElements:
    case QORVizSparseElements:
    case QORVizHighlightedEdges:
    case QORVizFurtiveEdges:
      return {Test::Nearer, true, true, false};
    case QORVizTransparentElements:
      return {Test::Nearer, false, true, true};
    case QORVizOutlines:
    case QORVizEdges:
      return {Test::Nearer, true, false, false};
    case QORVizHiddenEdges:
      return {Test::Farther, false, false, false};
    case QORVizSmoothEdges:
      return {Test::Nearer, false, false, true};
    default:
      return {Test::None, false, type < QORViz2DElements, type >= QORViz2DElements};
  }
}

bool HasPushedFaces(int type) {
  return (type >= QORVizVolumes && type <= QORVizTransparentElements) || type == QORVizSparseElements;
}

SoftRaster::Rectangle Intersect(const SoftRaster::Rectangle& a, const SoftRaster::Rectangle& b) {
  return {std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right),
          std::min(a.bottom, b.bottom)};
}

int ToPixel(int32_t coordinate) {
  return coordinate >> 8;
}

uint32_t ToByte(float channel) {
  return static_cast<uint32_t>(std::clamp(channel, 0.0f, 1.0f) * 255 + 0.5f);
}

uint32_t ToColor(const float* channels) {
  return ToByte(channels[0]) | ToByte(channels[1]) << 8 | ToByte(channels[2]) << 16 |
         ToByte(channels[3]) << 24;
}

// The value may as well be a number.
void Fetch(const void* value) {
  constexpr uintptr_t CacheLine = 64;
  __builtin_prefetch(value);
  __builtin_prefetch(reinterpret_cast<const void*>(reinterpret_cast<uintptr_t>(value) + CacheLine));
}

// Indices of an edge, as vertex numbers.
struct EdgeIndices {
  const void* indices;
  unsigned type;
  bool packed;

  size_t operator()(int i) const {
    const size_t stored = type == 0   ? static_cast<const uint8_t*>(indices)[i]
                          : type == 1 ? static_cast<const uint16_t*>(indices)[i]
                                      : static_cast<const uint32_t*>(indices)[i];
    return packed ? stored : stored / 3;
  }
};

}  // namespace

SoftDrawRender::SoftDrawRender(SoftSupport& support)
    : QORDrawRender(support), _raster(support.GetRaster()), _geometry(support.GetGeometry()) {
  SetCloneViewpointAtBeginDraw(false);  // frames draw with clones
}

// Views.

void SoftDrawRender::Draw(list<QORViewpoint>& viewpoints, int stereoMode, float stereoValue) {
  QORDrawRender::Draw(viewpoints, stereoMode, stereoValue);
  _isFurtivePass = true;
  DrawFurtive(viewpoints, stereoMode, stereoValue);
  _isFurtivePass = false;
}

void SoftDrawRender::BeginDraw(QORViewpoint& viewpoint) {
  QORDrawRender::BeginDraw(viewpoint);
  _frameViewpoint = &viewpoint;
  _models.assign(1, SoftMatrix());
  _knownPlanes.clear();
  _planes.clear();
  _hasScissor = false;
  SetView(viewpoint);
  SetClip();
  // Each view lies over the ones before; its furtive elements belong to it.
  if (!_isFurtivePass) _raster.ClearDepth(_view);
  SetPolygonMode(GetSupport()->GetPolygonMode());
  if (!_isFirstView) return;
  _isFirstView = false;
  // The first attributes are the current ones already, so that nobody would tell what they mean.
  SetForeground(ForegroundColor);
  SetLineAttributes(0, 1);
}

void SoftDrawRender::SetView(QORViewpoint& viewpoint) {
  int x, y, width, height;
  GetGLViewport(viewpoint, x, y, width, height);
  _view = {x, _raster.GetHeight() - y - height, x + width, _raster.GetHeight() - y};
  _sheet = _view;
  SoftMatrix toEye, toClip;
  if (viewpoint.Is3D()) {
    QOR3DViewpoint& viewpoint3D = static_cast<QOR3DViewpoint&>(viewpoint);
    toEye = SoftMatrix(viewpoint3D.GetInverseMatrix());
    QOR4x4Matrix projection;  // stays when the viewpoint shows nothing
    viewpoint3D.ComputeProjectionMatrix(static_cast<float>(width), static_cast<float>(height),
                                        GetPixelRatioWH(), projection);
    toClip = SoftMatrix(projection);
  } else {
    toClip = GetProjection2D(viewpoint);
    _sheet = GetSheet(static_cast<QOR2DViewpoint&>(viewpoint));
  }
  _geometry.SetView(toEye, toClip, _view);
  ChangeModel();
}

// From the sheet to the clipping cube of the view. The viewpoint tells where points lie in a picture of the
// whole size, of which a smaller view shows the middle.
SoftMatrix SoftDrawRender::GetProjection2D(QORViewpoint& viewpoint) const {
  constexpr float Distance = 1000;  // pixels, so that rounding doesn't matter
  QORMathPointf center, unused;
  viewpoint.ComputeModelFromPixel(_width / 2, _height / 2, center, unused, _width, _height, _mmInSupportUnit,
                                  _pixelRatioWH);
  const float length = Distance * viewpoint.GetScaleFactor(_width, _height, _mmInSupportUnit, _pixelRatioWH);
  const auto project = [&](float x, float y) {
    QORMathPoint2Df pixel;
    viewpoint.ComputePixelFromModel(QORMathPointf(center.x + x, center.y + y, 0), pixel, _width, _height,
                                    _mmInSupportUnit, _pixelRatioWH);
    return pixel;
  };
  const QORMathPoint2Df origin = project(0, 0), right = project(length, 0), up = project(0, length);
  SoftMatrix matrix;
  if (!(length > 0)) return matrix;

  const double viewWidth = _view.right - _view.left, viewHeight = _view.bottom - _view.top;
  const double toClipX = 2 * viewHeight / (_height * viewWidth), toClipY = -2 / double{_height};
  matrix.m[0][0] = (right.x - origin.x) / length * toClipX;
  matrix.m[0][1] = (right.y - origin.y) / length * toClipY;
  matrix.m[1][0] = (up.x - origin.x) / length * toClipX;
  matrix.m[1][1] = (up.y - origin.y) / length * toClipY;
  matrix.m[3][0] = (origin.x - _width / 2) * toClipX - center.x * matrix.m[0][0] - center.y * matrix.m[1][0];
  matrix.m[3][1] = (origin.y - _height / 2) * toClipY - center.x * matrix.m[0][1] - center.y * matrix.m[1][1];
  return matrix;
}

// A clipped sheet shows only a rectangle, which the viewpoint gives in pixels of the whole picture.
SoftRaster::Rectangle SoftDrawRender::GetSheet(QOR2DViewpoint& viewpoint) const {
  QORMathPoint2Df lowerLeft, upperRight;
  if (!viewpoint.GetClippedViewport(lowerLeft, upperRight)) return _view;
  const float scale = static_cast<float>(_view.bottom - _view.top) / _height;
  const auto toX = [&](float x) {
    return static_cast<int>(std::lround((x - _width / 2) * scale) + (_view.left + _view.right) / 2);
  };
  const auto toY = [&](float y) { return static_cast<int>(std::lround(y * scale)) + _view.top; };
  return Intersect(_view, {toX(lowerLeft.x), toY(upperRight.y), toX(upperRight.x), toY(lowerLeft.y)});
}

void SoftDrawRender::SetClip() {
  SoftRaster::Rectangle clip = _sheet;
  if (_hasScissor) clip = Intersect(clip, _scissor);
  _raster.SetClip(clip);
}

void SoftDrawRender::SetScissor(QORScissorStruct& scissor) {
  const int bottom = _raster.GetHeight() - scissor.y;
  _scissor = {scissor.x, bottom - scissor.height, scissor.x + scissor.width, bottom};
  _hasScissor = true;
  SetClip();
}

void SoftDrawRender::UnsetScissor() {
  _hasScissor = false;
  SetClip();
}

// Polygons that limit what is drawn: their number, negative without outlines, the number of points of each,
// and two coordinates a point. The outlines come last, over what shows within.
void SoftDrawRender::DrawScissor(float* polygons, const QORGraphicAttributeSet& attributes) {
  _polygons.push_back({polygons, attributes});
  const int count = static_cast<int>(std::abs(polygons[0]));
  const std::vector<int> lengths(polygons + 1, polygons + 1 + count);
  const SoftTessellation area(polygons + 1 + count, count, lengths.data(), SoftTessellation::EvenOdd);
  Prepare();
  _raster.BeginMask();
  DrawTessellation(area);
  _raster.EndMask();
}

void SoftDrawRender::EndDrawScissor() {
  if (_polygons.empty()) return;
  const ScissorPolygons polygons = _polygons.back();
  _polygons.pop_back();
  _raster.RemoveMask();
  if (!(polygons.data[0] > 0)) return;
  const QORGraphicAttributeSet current = GetCurrentAttribute();
  SetCurrentAttribute(polygons.look);
  const int count = static_cast<int>(polygons.data[0]);
  const float* contour = polygons.data + 1 + count;
  for (int i = 1; i <= count; ++i) {
    const int length = static_cast<int>(polygons.data[i]);
    ImmediateDraw2DLine(contour, length, 2, TessNone);
    contour += 2 * length;
  }
  SetCurrentAttribute(current);
}

// Element types.

void SoftDrawRender::BeginDrawDL(QORVizElementType type) {
  _elementType = type;
  _worldScale = QORNoWorldScale;
  _lookChanged = true;
  SetPixelState();
  if (type == QORVizTransparentElements) _raster.BeginLayers();
}

void SoftDrawRender::DrawDL(QORDisplayList& displayList, QORVizElementType type) {
  _recordCount = displayList.GetNbElem(type);
  _fetched = 0;
  QORDrawRender::DrawDL(displayList, type);
}

// Models are larger than caches: what later records point to comes from memory while earlier ones are drawn,
// first the objects and then their vertices.
int SoftDrawRender::FxUpdatePass(bool, int& index, int*& opcodes, void**& values) {
  constexpr int Stage = 12;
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
  if (type == QORVizTransparentElements) _raster.EndLayers();
}

void SoftDrawRender::SetPixelState() {
  const PixelState state = GetPixelState(_elementType);
  _raster.SetDepthTest(_textDepthTest ? SoftRaster::DepthTest::Nearer : state.test, state.writesDepth);
  _raster.SetBlend(state.blends || _blendsDialog);
  _raster.SetFaceOffset(HasPushedFaces(_elementType) ? 1 + _faceSteps : _faceSteps);
}

void SoftDrawRender::SetAlphaTransparency(int on) {
  _blendsDialog = on != 0;
  SetPixelState();
}

void SoftDrawRender::SetZTestAnnotation(bool on) {
  _textDepthTest = on;
  SetPixelState();
}

void SoftDrawRender::SetPolygonOffset(int offset) {
  _faceSteps = offset & 3;  // above are bits that tell who asked for it
  SetPixelState();
}

void SoftDrawRender::SetPolygonMode(int mode) {
  _geometry.SetOutlined(mode == 1);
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
  _geometry.SetPlanes(_planes.data(), static_cast<int>(_planes.size()));
  _geometry.SetModel(_models.back());
}

// Planes stand where the filter is that holds them. A set of planes below repeats those from above.
void SoftDrawRender::DrawClippingPlanes(float* planes) {
  const VisClipPlaneDesc& set = *reinterpret_cast<const VisClipPlaneDesc*>(planes);
  const SoftMatrix& model = _models.back();
  double normals[3][3];
  model.GetCofactors(normals);
  const double determinant =
      model.m[0][0] * normals[0][0] + model.m[0][1] * normals[0][1] + model.m[0][2] * normals[0][2];
  _planes.clear();
  for (int i = 0; i < std::clamp(set.count, 0, SoftGeometry::MaxPlanes); ++i) {
    const int id = set.runIds[i];
    const auto known = std::find_if(_knownPlanes.begin(), _knownPlanes.end(),
                                    [id](const KnownPlane& plane) { return id >= 0 && plane.id == id; });
    if (known != _knownPlanes.end()) {
      _planes.push_back(known->plane);
      continue;
    }
    SoftGeometry::Plane plane{};
    for (int j = 0; j < 3; ++j) {
      const float* const normal = set.normals[i];
      const double component =
          normal[0] * normals[0][j] + normal[1] * normals[1][j] + normal[2] * normals[2][j];
      plane.equation[j] = determinant < 0 ? -component : component;
      plane.equation[3] -= plane.equation[j] * model.Get(set.points[i], j);
    }
    _planes.push_back(plane);
    _knownPlanes.push_back({id, plane});
  }
  _modelChanged = true;
}

void SoftDrawRender::EndDrawClippingPlanes(float*) {
  _planes.clear();
  _modelChanged = true;
}

// Looks.

void SoftDrawRender::SetColor(float red, float green, float blue, float alpha) {
  _color[0] = red;
  _color[1] = green;
  _color[2] = blue;
  _color[3] = alpha * GetAlphaFilterValue();
  _lookChanged = true;
}

void SoftDrawRender::SetLineAttributes(const int& thickness, const int& lineType) {
  unsigned short pattern, ratio, type;
  QORGetLinetype(lineType, &pattern, &ratio, &type, GetSupport()->GetDisplayContext());
  constexpr int Stippled = 1;
  _lineStyle = {QORGetPixelThickness(thickness, 0), type == Stippled ? pattern : uint16_t{0xFFFF}, ratio, 0};
  _lookChanged = true;
}

void SoftDrawRender::SetCurrentMaterial(QORGraphicMaterial* material) {
  QORDrawRender::SetCurrentMaterial(material);
  _material = material;
  _lookChanged = true;
}

uint32_t SoftDrawRender::GetColor() const {
  return ToColor(_color);
}

SoftSurface SoftDrawRender::GetSurface() const {
  float light[3], ambient, diffuse, specular;
  GetGlobalAmbientLight(light[0], light[1], light[2]);
  GetSupport()->GetDefaultMaterialProperties(ambient, diffuse, specular);

  SoftSurface surface;
  surface.alpha = GetColor() >> 24;
  // A transparent element whose colour comes from the colour map has no alpha of its own.
  if (_elementType == QORVizTransparentElements && surface.alpha == 255 &&
      GetCurrentAttribute().GetColor() != QORGraphicAttributeSet::RGBAColor)
    surface.alpha = DefaultTransparentAlpha;
  const bool isHighlighted =
      GetCurrentAttribute().Has(QORGraphicAttributeSet::Highlighted) || HighlightInheritance() != 0;
  if (_material && _material->GetMaterialPropertiesActivation() && ViewMode(QORViewMaterials) &&
      !isHighlighted) {
    _material->GetColor(QORAmbientColor, surface.ambient[0], surface.ambient[1], surface.ambient[2]);
    _material->GetColor(QORDiffuseColor, surface.diffuse[0], surface.diffuse[1], surface.diffuse[2]);
    _material->GetColor(QORSpecularColor, surface.specular[0], surface.specular[1], surface.specular[2]);
    ambient = _material->GetCoefficient(QORAmbientCoefficient);
    diffuse = _material->GetCoefficient(QORDiffuseCoefficient);
    specular = _material->GetCoefficient(QORSpecularCoefficient);
    constexpr float SharpestGloss = 128;
    surface.shininess = _material->GetCoefficient(QORShininess) * SharpestGloss;
    if (const float transparency = _material->GetCoefficient(QORTransparency); transparency > 0)
      surface.alpha = ToByte((1 - transparency) * GetAlphaFilterValue());
  } else {
    std::copy_n(_color, 3, surface.ambient);
    std::copy_n(_color, 3, surface.diffuse);
    specular = 0;
  }
  for (int i = 0; i < 3; ++i) {
    surface.ambient[i] *= light[i] * ambient;
    surface.diffuse[i] *= (1 - light[i]) * diffuse;
    surface.specular[i] *= specular;
  }
  return surface;
}

void SoftDrawRender::Prepare() {
  PrepareModel();
  if (!_lookChanged) return;
  _lookChanged = false;
  float ambient, diffuse, specular;
  GetSupport()->GetDefaultMaterialProperties(ambient, diffuse, specular);
  // Without diffuse light the colours of the picture are identifiers that somebody wants back.
  const bool isLit = GetPixelState(_elementType).isLit && !_lightingDisabled && diffuse != 0;
  const SoftSurface surface = GetSurface();
  _geometry.SetLit(isLit);
  _geometry.SetSurface(surface);
  _geometry.SetBackFacesHidden(_backFaceCullingMode == 1 && _elementType == QORVizVolumes);
  _geometry.SetFaceColor((GetColor() & 0xFFFFFF) | surface.alpha << 24);

  const uint32_t lineAlpha = _lineAlphaDisabled && _elementType < QORViz2DElements ? 255 : GetColor() >> 24;
  _geometry.SetLineColor((GetColor() & 0xFFFFFF) | lineAlpha << 24);
  constexpr SoftRaster::LineStyle Dotted{1, 0x3333, 1, 0};
  _geometry.SetLineStyle(_elementType == QORVizHiddenEdges ? Dotted : _lineStyle);
}

// Faces.

void SoftDrawRender::DrawBoundingGP(const QOR3DBoundingGP& gp) {
  Prepare();
  const QORVizVertexBuffer* const buffer = gp.GetVertexBuffer();
  if (!buffer || _geometry.IsHidden(*buffer, false)) return;
  int owned = 0;
  QORVizPrimitive* const primitive = gp.GetVizPrimitive(owned);
  QORViz3DFaceView view;
  if (primitive && static_cast<const QORViz3DFace*>(primitive)->GetView(view))
    _geometry.DrawFace(*buffer, view);
  if (owned) primitive->Release();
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
  const QORVizVertexBuffer* const buffer = own ? own : GetCurrentVertexBuffer();
  Prepare();
  QORViz3DFaceView view;
  if (buffer && !_geometry.IsHidden(*buffer, false) && face->GetView(view)) _geometry.DrawFace(*buffer, view);
}
void SoftDrawRender::DrawQORViz3DFace1DTexture(QORViz3DFace* face) {
  DrawQORViz3DFace(face);
}
void SoftDrawRender::DrawQORViz3DFace2DTexture(QORViz3DFace* face) {
  DrawQORViz3DFace(face);
}

void SoftDrawRender::Draw3DCylinder(QOR3DCylinderGP& gp, int) {
  float *base, *baseNormals, axis[3], unitAxis[3];
  int count;
  gp.Get(&base, &count, &baseNormals, axis, unitAxis);
  std::vector<float> points(base, base + 3 * count), normals(baseNormals, baseNormals + 3 * count);
  for (int i = 0; i < 3 * count; ++i) {
    points.push_back(base[i] + axis[i % 3]);
    normals.push_back(baseNormals[i]);
  }
  DrawTube(points.data(), normals.data(), 2, count);
}

void SoftDrawRender::Draw3DCurvedPipe(QOR3DCurvedPipeGP& gp) {
  float *centers, *rings, *startNormal, *endNormal, inverseRadius;
  int ringCount, ringSize;
  gp.Get(&centers, &ringCount, &rings, &ringSize, &startNormal, &endNormal, &inverseRadius);
  if (!centers || !rings) return;
  std::vector<float> normals;
  for (int i = 0; i < 3 * ringCount * ringSize; ++i)
    normals.push_back((rings[i] - centers[i / (3 * ringSize) * 3 + i % 3]) * inverseRadius);
  DrawTube(rings, normals.data(), ringCount, ringSize);
}

void SoftDrawRender::DrawTube(const float* points, const float* normals, int ringCount, int ringSize) {
  using View = QORViz3DFaceView;
  if (ringCount < 2 || ringSize < 3) return;
  Prepare();
  const unsigned size = ringSize, pointCount = ringCount * size;
  std::vector<uint32_t> indices;
  for (unsigned ring = size; ring < pointCount; ring += size) {
    for (unsigned i = 0; i <= size; ++i)
      indices.insert(indices.end(), {ring + i % size, ring - size + i % size});
  }
  const std::vector<unsigned> stripLengths(ringCount - 1, 2 * size + 2);
  View wall;
  wall.packed = true;
  wall.indices[View::Strips] = indices.data();
  wall.count[View::Strips] = ringCount - 1;
  wall.lengths[View::Strips] = stripLengths.data();
  _geometry.DrawFace(points, pointCount, normals, pointCount, wall);

  indices.resize(2 * size);
  std::iota(indices.rend() - size, indices.rend(), 0);
  std::iota(indices.begin() + size, indices.end(), pointCount - size);
  const unsigned fanLengths[] = {size, size};
  View caps;
  caps.packed = true;
  caps.indices[View::Fans] = indices.data();
  caps.count[View::Fans] = 2;
  caps.lengths[View::Fans] = fanLengths;
  _geometry.DrawFace(points, pointCount, nullptr, 0, caps);
}

void SoftDrawRender::ImmediateDrawTriangle(float* a, float* b, float* c) {
  Prepare();
  _geometry.DrawTriangle(a, b, c);
}

// Lines.

void SoftDrawRender::Draw3DEdge(QOR3DEdgeGP& gp) {
  const QORVizVertexBuffer* const buffer = gp.GetVertexBuffer();
  if (!buffer) return;
  int owned = 0;
  QORViz3DEdge* const edge = gp.GetVizPrimitive(owned);
  if (!edge) return;
  DrawEdge(*edge, *buffer);
  if (owned) edge->Release();
}

void SoftDrawRender::DrawQORViz3DEdge(QORViz3DEdge* edge) {
  if (GetCurrentVertexBuffer()) DrawEdge(*edge, *GetCurrentVertexBuffer());
}

void SoftDrawRender::DrawEdge(const QORViz3DEdge& edge, const QORVizVertexBuffer& buffer) {
  Prepare();
  if (_geometry.IsHidden(buffer, true) || edge.IsSeam()) return;
  const void* indices;
  unsigned count, type;
  edge.GetReadOnly(indices, count, type, 0);
  _geometry.DrawLine(buffer, static_cast<int>(count), EdgeIndices{indices, type, edge.IsPacked() != 0});
}

void SoftDrawRender::Draw3DIndexedLine(QOR3DIndexedLineGP& gp) {
  float* points;
  void* indices;
  unsigned pointCount, count, type;
  unsigned char packed;
  gp.GetVertices(points, pointCount);
  gp.GetIndices(indices, count, packed, type);
  if (!points || !indices) return;
  Prepare();
  _geometry.DrawLine(points, pointCount, static_cast<int>(count), gp.GetLineType(),
                     EdgeIndices{indices, type, packed != 0});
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
  _geometry.DrawLine(points, count, kind);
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
  PrepareModel();
  const uint32_t color = GetColor() | 0xFF000000,
                 background = static_cast<SoftSupport*>(GetSupport())->GetBackground();
  const std::vector<SoftSymbol::Run>& runs = SoftSymbol::Get(symbol);
  SoftRaster::Vertex at;
  for (int i = 0; i < count; ++i) {
    if (!_geometry.Project(points + 3 * size_t(i), at)) continue;
    const int x = ToPixel(at.x), y = ToPixel(at.y);
    for (const SoftSymbol::Run& run : runs)
      _raster.Run(x + run.x, y + run.y, run.count, at.z, run.blank ? background : color);
  }
}

void SoftDrawRender::ImmediateDraw3DImagePixel(const float* position, const QORPixelImage* image, int dx,
                                               int dy, int) {
  if (image) DrawImage(position, *image, dx, dy, true);
}

void SoftDrawRender::DrawImage(const float* position, const QORPixelImage& image, int dx, int dy,
                               bool centered) {
  PrepareModel();
  SoftRaster::Vertex at;
  if (!_geometry.Project(position, at)) return;
  int width, height;
  image.GetSize(width, height);
  constexpr int Far = 1 << 30;  // beyond every picture, and still no overflow
  const int left = ToPixel(at.x) + std::clamp(dx, -Far, Far) - (centered ? width / 2 : 0);
  const int bottom = ToPixel(at.y) - std::clamp(dy, -Far, Far) + (centered ? height / 2 : 0);

  // Bits show the current colour; other pictures have colours of their own.
  const bool isStencil = image.GetFormat() == BILEVEL;
  QORPixelImage* const copy = image.GetFormat() == RGBA || isStencil ? nullptr : image.Duplicate(RGBA);
  const QORPixelImage& source = copy ? *copy : image;
  unsigned char* const bits = isStencil ? image.CreateUncompressedBitmap() : nullptr;
  const unsigned char* const pixels = isStencil ? bits : source.GetPixelsToRead();
  const uint32_t stencilColor = GetColor() | 0xFF000000;
  const size_t rowSize = isStencil ? (static_cast<size_t>(width) + 7) / 8 : static_cast<size_t>(width) * 4;
  _raster.SetBlend(true);
  for (int row = 0; pixels && row < height; ++row) {
    const unsigned char* const line = pixels + row * rowSize;
    for (int x = 0; x < width; ++x) {
      uint32_t color = stencilColor;
      if (!isStencil)
        std::copy_n(line + 4 * x, 4, reinterpret_cast<unsigned char*>(&color));
      else if (!(line[x / 8] >> (7 - x % 8) & 1))
        continue;
      _raster.Pixel(left + x, bottom - row, at.z, color);
    }
  }
  SetPixelState();
  ::operator delete(bits);
  if (copy) copy->Release();
}

// Texts keep their size, in the font by which picking measures them.
void SoftDrawRender::DrawText(const float* position, const QORUnicodeString& text, QORAnchorPoint anchor,
                              float height) {
  const QORCharacterFont* const fonts = GetCharacterFont();
  if (!fonts) return;
  PrepareModel();
  SoftRaster::Vertex at;
  if (!_geometry.Project(position, at)) return;
  const bool isSheet = !_frameViewpoint->Is3D();
  const float pixelSize =
      isSheet ? GetPixelFromModelRatio() : GetPixelFromModelRatio(QORMathPointf(position));
  const int index = fonts->GetAnnotationFontIndex(height, pixelSize);
  if (index == QORCharacterFont::TooSmall) {
    // On a sheet a dash shows that there is something to read.
    if (isSheet && height > 0)
      _raster.Run(ToPixel(at.x), ToPixel(at.y), height < pixelSize ? 1 : text.GetLengthInChar(), at.z,
                  GetColor() | 0xFF000000);
    return;
  }
  int textWidth, textHeight, descent;
  fonts->GetStringSize(text, &textWidth, &textHeight, &descent, index);

  int penX = ToPixel(at.x) - textWidth * (anchor % 3) / 2;
  int baseLine = ToPixel(at.y);
  if (anchor <= BOTTOMRIGHT) baseLine -= descent;
  if (anchor >= TOPLEFT) baseLine += textHeight - descent;

  const uint32_t color = GetColor() & 0xFFFFFF;
  _raster.SetBlend(true);
  for (const QORScreenGlyph* const glyph : fonts->GetScreenFont(index).GetGlyphs(text)) {
    for (int y = 0; y < glyph->height; ++y)
      for (int x = 0; x < glyph->width; ++x)
        if (const uint32_t coverage = glyph->coverage[y * glyph->width + x])
          _raster.Pixel(penX + glyph->left + x, baseLine - glyph->bottom - y, at.z, color | coverage << 24);
    penX += glyph->advance;
  }
  SetPixelState();
}

void SoftDrawRender::ImmediateDraw3DAnnotationText(const float* position, const QORUnicodeString& text,
                                                   QORAnchorPoint anchor, float height, int) {
  DrawText(position, text, anchor, height);
}

// Texts whose letters are parts of a texture; each pixel of it is a unit of the model.

void SoftDrawRender::ImmediateDrawFreeTypeText(const QORFreeTypeTextGP* gp) {
  QORFreeTypeTextureFont* const font = gp ? gp->GetTextureFont() : nullptr;
  if (!font) return;
  PrepareModel();
  const QORMathPointf& position = gp->GetPosition();
  const int isFlipped = gp->GetUseInvertFlag() && gp->GetInvertFlag();
  const auto draw = [&](const float* offset, const float* color) {
    int first;
    unsigned vertexCount, positionSize, uvSize;
    const float *positions, *uvs;
    auto layout = QORFreeTypeTextGP::Quads2D;
    if (FAILED(gp->Get(first, positions, vertexCount, positionSize, uvs, uvSize, layout, isFlipped))) return;
    const float origin[3] = {offset[0], offset[1], position.z + offset[2]};
    DrawLetters(*font, origin, color, vertexCount, positions, uvs);
  };
  float color[4], offset[3];
  if (gp->GetShadow()) {
    gp->GetShadowColor(color);
    gp->GetShadowOffset(offset);
    draw(offset, color);
  }
  if (QORFreeTypeTextureFont* const pen =
          gp->GetOutline() ? font->GetOutlineFont(gp->GetOutlineRadius()) : nullptr) {
    const float origin[3] = {0, 0, position.z};
    unsigned vertexCount;
    float *positions, *uvs;
    gp->GetOutlineColor(color);
    if (SUCCEEDED(pen->TesselateString2D(ConvertRTL(gp->GetString()), position.x, position.y,
                                         gp->GetBasePoints(), isFlipped, nullptr, vertexCount, &positions,
                                         &uvs)))
      DrawLetters(*pen, origin, color, vertexCount, positions, uvs);
    std::free(positions);
    std::free(uvs);
  }
  constexpr float nowhere[3] = {};
  draw(nowhere, _color);
  SetPixelState();
}

void SoftDrawRender::DrawLetters(const QORFreeTypeTextureFont& font, const float* origin, const float* color,
                                 unsigned vertexCount, const float* positions, const float* uvs) {
  const QORTexturePixelImage* const picture = font.GetTexturePixelImage();
  if (!picture) return;
  // Letters of the screen's size need no room around them. The distances go on further than they are needed.
  constexpr int distanceMargin = -4;
  const int margin = font.HasDistances() ? distanceMargin : font.GetFace()->GetSubpixel() ? 0 : 1;
  SoftGlyphs::Texture texture = {picture->GetPixelsToRead(), 0, 0, font.HasDistances(), margin};
  picture->GetSize(texture.width, texture.height);
  SoftGlyphs letters(_raster, _geometry, texture, origin);
  _raster.SetBlend(true);
  for (unsigned vertex = 0; vertex < vertexCount; vertex += 4)
    letters.Draw(positions + 2 * vertex, uvs + 2 * vertex, ToColor(color));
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
  if (image) DrawImage(To3D(position, 1), *image, dx, dy, false);
}

void SoftDrawRender::ImmediateDraw2DAnnotationText(const float* position, const QORUnicodeString& text,
                                                   QORAnchorPoint anchor, float height, int,
                                                   const QORGraphicAttributeSet*,
                                                   const QORGraphicAttributeSet*) {
  DrawText(To3D(position, 1), text, anchor, height);
}

void SoftDrawRender::ImmediateDraw2DPolygon(const float* points, int count, int fill, int primitiveCount,
                                            const int* kinds, const int* lengths, const int* indices,
                                            TessFlag flag) {
  if (primitiveCount == 0 && !fill) return ImmediateDraw2DLine(points, count, 2, flag);
  Prepare();
  _geometry.SetLit(false);  // a drawing has its own colours, also in space
  if (primitiveCount > 0)
    DrawPrimitives(points, primitiveCount, kinds, lengths, indices);
  else
    DrawTessellation(SoftTessellation(points, 1, &count, SoftTessellation::EvenOdd));
  _lookChanged = true;
}

void SoftDrawRender::ImmediateDraw2DQuadStrip(const float* points, int count, const float* colors) {
  constexpr unsigned char Opaque = 255;
  ImmediateDraw2DQuadStrip(points, count, colors, Opaque);
}

// The colours run from pair to pair of points.
void SoftDrawRender::ImmediateDraw2DQuadStrip(const float* points, int count, const float* colors,
                                              const unsigned char& alpha) {
  if (!points || !colors) return;
  PrepareModel();
  const auto mix = [&](int i, int channel, float share) {
    const float* const pair = colors + 3 * i + channel;
    return (pair[0] + pair[3]) / 2 * (1 - share) + (pair[6] + pair[9]) / 2 * share;
  };
  const float* const corners = To3D(points, count);
  for (int i = 0; i + 3 < count; i += 2) {
    uint32_t shades[256];
    for (int j = 0; j < 256; ++j) {
      const float share = static_cast<float>(j) / 255;
      shades[j] = ToByte(mix(i, 0, share)) | ToByte(mix(i, 1, share)) << 8 | ToByte(mix(i, 2, share)) << 16 |
                  uint32_t{alpha} << 24;
    }
    SoftRaster::Vertex quad[4];
    bool isSeen = true;
    for (int j = 0; j < 4; ++j) {
      isSeen = isSeen && _geometry.Project(corners + 3 * (i + j), quad[j]);
      quad[j].light = j < 2 ? 0.5f : 255.5f;
    }
    if (!isSeen) continue;
    _raster.Triangle(quad[0], quad[1], quad[2], {0, shades});
    _raster.Triangle(quad[1], quad[3], quad[2], {0, shades});
  }
}

void SoftDrawRender::DrawTessellation(const SoftTessellation& area) {
  DrawPrimitives(area.GetPoints().data(), static_cast<int>(area.GetKinds().size()), area.GetKinds().data(),
                 area.GetLengths().data(), area.GetIndices().data());
}

// Triangles (4), strips (5) and fans (6) whose indices start at 1.
void SoftDrawRender::DrawPrimitives(const float* points, int primitiveCount, const int* kinds,
                                    const int* lengths, const int* indices) {
  constexpr int Triangles = 4, Fan = 6;
  for (int i = 0; i < primitiveCount; indices += lengths[i++]) {
    const int step = kinds[i] == Triangles ? 3 : 1;
    for (int last = 2; last < lengths[i]; last += step) {
      const int corners[3] = {indices[kinds[i] == Fan ? 0 : last - 2], indices[last - 1], indices[last]};
      float triangle[3][3] = {};
      for (int j = 0; j < 3; ++j) std::copy_n(points + 2 * (corners[j] - 1), 2, triangle[j]);
      _geometry.DrawTriangle(triangle[0], triangle[1], triangle[2]);
    }
  }
}

// Immediate primitives size themselves by the view, which the display list keeps for the first of them only:
// each gets the view of the frame, moved to where it stands.

SoftDrawRender::MovedView::~MovedView() {
  // Raw copies are no objects to destroy.
  std::free(viewpoint);
  std::free(viewport);
}

bool SoftDrawRender::MovedView::Move(QORViewpoint& source, const SoftMatrix& model) {
  source.Clone(&viewpoint);
  if (source.GetViewport()) source.GetViewport()->Clone(&viewport);
  if (!viewpoint || !viewport) return false;
  if (source.Is3D()) {
    QOR4x4Matrix inverse;
    QOR4x4Matrix(&model.m[0][0]).GetInvertedMatrix(inverse);
    static_cast<QOR3DViewpoint&>(*viewpoint) *= inverse;
    static_cast<QOR3DViewport&>(*viewport) *= inverse;
  } else {
    const QOR3x3Matrix inverse = model.GetPlane().GetInvertedMatrix();
    static_cast<QOR2DViewpoint&>(*viewpoint) *= inverse;
    static_cast<QOR2DViewport&>(*viewport) *= inverse;
  }
  return true;
}

// Many stand under one matrix.
bool SoftDrawRender::MoveView() {
  if (_movedViewDepth != 0 || !_frameViewpoint) return false;
  if (_movedViewIsStale) _movedViewIsStale = !_movedView.Move(*_frameViewpoint, _models.back());
  return !_movedViewIsStale;
}

// The view that a primitive was given stays as it is while the primitive pushes matrices.
void SoftDrawRender::FollowImmediateMatrix() {
  const bool isBelow = _models.size() != _movedViewDepth && _innerView.Move(*_frameViewpoint, _models.back());
  const MovedView& view = isBelow ? _innerView : _movedView;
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

void SoftDrawRender::DrawDynamicGP(QORDynamicGP& gp) {
  if (!MoveView()) return QORDrawRender::DrawDynamicGP(gp);
  InMovedView([&] { DrawDynamicGP(gp, _movedView.viewpoint, _movedView.viewport); });
}

void SoftDrawRender::DrawQORVizDynamicPrimitive(QORVizDynamicPrimitive& primitive) {
  if (!MoveView()) return QORDrawRender::DrawQORVizDynamicPrimitive(primitive);
  InMovedView([&] { DrawQORVizDynamicPrimitive(primitive, _movedView.viewpoint, _movedView.viewport); });
}
