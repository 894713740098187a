/*
 * Turns faces and lines given in model coordinates into triangles and segments in subpixels, and
 * hands these to the raster, or to a taker if there is one. SetView and SetPlanes store what
 * PlaceModel later joins with the model into one projection. The Use methods choose the vertex
 * arrays, whose projected vertices are kept under stamps and shared by the triangles and lines
 * that follow. Drawing leaves out what can't show, finds the paint, cuts what reaches beyond the
 * view or a plane, and ends in EmitTriangle or EmitLine. Methods that take vertex numbers read the
 * arrays chosen last, so that choice has to come first.
 */
#include "SoftGeometry.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "SoftBox.h"
#include "SoftHeadlight.h"
#include "SoftMesh.h"
#include "SoftShader.h"
#include "SoftTriangleRun.h"
#include "mesh/QORVizFaceVertices.h"
#include "mesh/QORVizVertexBuffer.h"

using namespace SoftLanes;

static constexpr double PictureLimit = SoftProjection::PictureLimit, SmallestW = SoftProjection::SmallestW;
static constexpr auto ToSubpixels = SoftProjection::ToSubpixels;

SoftMatrix::SoftMatrix(const QOR3x3Matrix& matrix) {
  QORMathVector2Df a, b;
  QORMathPoint2Df origin;
  matrix.GetComponents(a, b, origin);
  // Depth is scaled by the length of the first axis. A plane matrix that doubles both axes thus
  // doubles depth as well, and PlaceModel still finds that it keeps angles.
  const double rows[4][3] = {
      {a.x, a.y, 0}, {b.x, b.y, 0}, {0, 0, std::hypot(a.x, a.y)}, {origin.x, origin.y, 0}};
  for (int row = 0; row < 4; ++row)
    for (int column = 0; column < 3; ++column) m[row][column] = rows[row][column];
}

// The view.

void SoftGeometry::SetView(const SoftMatrix& toEye, const SoftMatrix& toClip,
                           const SoftRaster::Rectangle& viewport) {
  // What waits was added under the old view, and has to be finished before any of it changes.
  _raster.FinishWaiting();
  _view.viewport = viewport;
  const double width = viewport.right - viewport.left, height = viewport.bottom - viewport.top;
  // Clip coordinates from -1 to 1 become pixels and depths: x = -1 falls on viewport.left, y = 1
  // on viewport.top, and z runs from -1 to 0, the range to which Finish and DrawSegmentBehind
  // clamp.
  SoftMatrix toPixels;  // the picture's rows count down
  toPixels.m[0][0] = width / 2;
  toPixels.m[1][1] = -height / 2;
  toPixels.m[2][2] = 0.5;
  toPixels.m[3][0] = viewport.left + width / 2;
  toPixels.m[3][1] = viewport.top + height / 2;
  toPixels.m[3][2] = -0.5;
  _view.toEye = toEye;
  _view.toPicture = toEye * (toClip * toPixels);  // depths lose least to rounding

  // This walks down the fourth column, four numbers to a row. If it is 0, 0, 0, 1, then w is 1 for
  // every point and there is no perspective.
  const double* const w = &toClip.m[0][3];
  _view.hasPerspective = w[0] != 0 || w[4] != 0 || w[8] != 0 || w[12] != 1;
  // The depth that points approach as they go infinitely far away, put into the raster's range
  // from -1 to 0 just as toPixels does: a quotient of 1 gives 0, the far end.
  const double horizon = std::abs(toClip.m[2][2] / toClip.m[2][3]);
  _raster.SetHorizon(static_cast<float>(horizon / 2 - 0.5));
  // The model set before is replaced, so one that is still wanted has to be set again after the
  // view.
  SetModel(SoftMatrix());
}

void SoftGeometry::PlaceModel() const {
  _isPlaced = true;
  _modelToEye = _model * _view.toEye;

  // The upper three rows are the images of the model's axes. Angles are kept if these are equally
  // long and at right angles to one another, within a millionth of the squared length. A scale of
  // 1, 1, 2 fails, as the third square is 4 and not 1.
  const auto& m = _modelToEye.m;
  const auto dot = [&](int a, int b) { return m[a][0] * m[b][0] + m[a][1] * m[b][1] + m[a][2] * m[b][2]; };
  const double square = dot(0, 0), tolerance = 1e-6 * square;
  _keepsAngles = square > 0 && std::abs(dot(1, 1) - square) <= tolerance &&
                 std::abs(dot(2, 2) - square) <= tolerance && std::abs(dot(0, 1)) <= tolerance &&
                 std::abs(dot(0, 2)) <= tolerance && std::abs(dot(1, 2)) <= tolerance;
  // GetBrightness needs only two numbers for each normal, its part towards the eye and its lean,
  // so two rows of factors are enough here. Otherwise normals must go through the cofactors to
  // stay upright on their surface. Only the set that belongs to _keepsAngles is filled, so the two
  // must not be mixed.
  if (_keepsAngles) {
    const double scale = 1 / std::sqrt(square);
    for (int row = 0; row < 3; ++row) {
      _toEye[row] = m[row][2] * scale;
      _lean[row] = SoftHeadlight::GetLean(m[row][0], m[row][1]) * scale;
    }
  } else {
    _modelToEye.GetCofactors(_normalToEye);
  }

  SoftMatrix toPicture = _model * _view.toPicture;
  // The depth column becomes -w/2, so that the division by w gives -0.5 at every point, the middle
  // of the depth range.
  if (_isFlat)
    for (auto& row : toPicture.m) row[2] = -row[3] / 2;
  // The planes are moved back into the model's own space, so that heights are taken from points as
  // they are stored.
  _projection = {toPicture, _view.hasPerspective, _view.viewport, {}, _view.planeCount};
  for (int i = 0; i < _view.planeCount; ++i)
    _projection.planes[i] = QORPlaneCut(_view.planes[i].equation).Before(_model.m[0]);
}

void SoftGeometry::SetPlanes(const Plane* planes, int count) {
  _raster.FinishWaiting();
  _view.planeCount = std::clamp(count, 0, MaxPlanes);
  std::copy_n(planes, _view.planeCount, _view.planes);
}

SoftSurface SoftGeometry::GetFlatSurface() const {
  if (_look.isLit) return _look.surface;
  // Without light the whole colour goes into the ambient part, so that it doesn't depend on any
  // normal. The top byte of the colour is its alpha.
  const Floats color = ToChannels(_look.color);
  return {.ambient = {color[0], color[1], color[2]}, .alpha = _look.color >> 24};
}

void SoftGeometry::FindSheet() const {
  // The sheet is the model's plane z = 0, told as depths over the picture. The model's number is
  // noted even when the matrix has no inverse; then there is no sheet, and none is sought again
  // for that model.
  _sheetModel = _modelNumber;
  SoftMatrix fromPicture;
  _sheet.reset();
  if (GetProjection().toPicture.GetInverse(fromPicture))
    _sheet = SoftProjection::GetDepths(SoftPlane{{0, 0, 1, 0}}.Before(fromPicture));
}

// Vertices.

void SoftGeometry::RestartStamps() {
  // After as many arrays as a stamp can tell apart.
  for (Vertex& vertex : _vertices) vertex.stamp = 0;
  // The extent has to forget its stamp as well, or it would pass for that of later arrays once the
  // same stamp comes round again.
  _extentStamp = 0;
  _stamp = Rounds;
}

void SoftGeometry::UseArrays(const float* points, size_t pointCount, const float* normals,
                             size_t normalCount) {
  Place();
  if (!points) pointCount = 0;
  // Only the first Places vertices get an entry of their own. _earlyCount tells DrawTriangle up to
  // which number it may rely on that.
  const size_t places = std::min<size_t>(pointCount, Places);
  if (_vertices.size() < places) _vertices.resize(places);  // first: it may find no memory
  _points = points;
  _pointCount = pointCount;
  _earlyCount = places;
  _normals = normals;
  _normalCount = normals ? normalCount : 0;
  Forget();
}

void SoftGeometry::UseBuffer(const QORVizVertexBuffer& buffer) {
  Place();
  const float* const points = buffer.GetVerticesReadOnly();
  const float* const normals = buffer.GetNormalsReadOnly();
  const size_t pointCount = buffer.GetNumberOfVertices();
  // Many faces share one buffer, and their projected vertices are kept from face to face. Arrays
  // are told apart by address and count alone; that is why the methods that draw passing arrays
  // set _points to null at the end.
  if (points == _points && pointCount == _pointCount && normals == _normals) return;
  UseArrays(points, pointCount, normals, buffer.GetNumberOfNormals());
}

void SoftGeometry::UseMesh(const SoftMesh& mesh) {
  Place();
  if (mesh.points == _points && mesh.pointCount == _pointCount && mesh.normals == _normals) return;
  UseArrays(mesh.points, mesh.pointCount, mesh.normals, mesh.normalCount);
}

float SoftGeometry::GetBrightness(const float* normal) const {
  const double x = normal[0], y = normal[1], z = normal[2];
  double toEye, lean, square;
  // The model's scale is already divided out of _toEye and _lean, so here the length of the normal
  // as it is stored counts. On the other way it is the length after the cofactors.
  if (_keepsAngles) {
    toEye = x * _toEye[0] + y * _toEye[1] + z * _toEye[2];
    lean = x * _lean[0] + y * _lean[1] + z * _lean[2];
    square = x * x + y * y + z * z;
  } else {
    double eye[3];
    for (int i = 0; i < 3; ++i)
      eye[i] = x * _normalToEye[0][i] + y * _normalToEye[1][i] + z * _normalToEye[2][i];
    toEye = eye[2];
    lean = SoftHeadlight::GetLean(eye[0], eye[1]);
    square = eye[0] * eye[0] + eye[1] * eye[1] + eye[2] * eye[2];
  }
  const auto get = [&](double length) {
    return SoftHeadlight::GetBrightness(static_cast<float>(toEye / length),
                                        static_cast<float>(lean / length));
  };
  // Normals of about unit length need no root. One of no length, or that is no number, gets full
  // brightness. An infinite one leads to no number in the division, and ends as 0.
  if (std::abs(square - 1) <= 1e-5) return get(1);
  if (!(square > 0)) return 1;
  const float brightness = get(std::sqrt(square));
  return std::isnan(brightness) ? 0 : brightness;
}

void SoftGeometry::ProjectVertex(size_t index, Vertex& vertex) const {
  vertex.stamp = GetStamp(index);
  vertex.codes = _projection.Project(_points + 3 * index, vertex.raster);
  // There may be fewer normals than points. A vertex without one gets the light 1.
  vertex.raster.light = index < _normalCount ? SoftShades::GetPlace(GetBrightness(_normals + 3 * index)) : 1;
}

auto SoftGeometry::GetExtent(const SoftBox& box) const -> Extent {
  Place();
  const double *const center = box.center, *const half = box.half;
  const auto& m = _projection.toPicture.m;
  const double w = _projection.toPicture.Get(center, 3);
  // How far w can move from its value at the centre to any corner of the box. If the least w isn't
  // beyond SmallestW, the box reaches the eye's plane and has no bounds in the picture; it is
  // surely behind only if its greatest w isn't positive either.
  const double reachW =
      half[0] * std::abs(m[0][3]) + half[1] * std::abs(m[1][3]) + half[2] * std::abs(m[2][3]);
  const double leastW = w - reachW;
  if (!(leastW > SmallestW)) {
    Extent unbounded{};
    unbounded.isBehind = w + reachW <= 0;
    return unbounded;
  }
  const double perW = 1 / w, perLeastW = 1 / leastW;
  double middle[3], reach[3];
  for (int i = 0; i < 3; ++i) {
    middle[i] = _projection.toPicture.Get(center, i) * perW;
    // A corner's distance from the middle is (change of x - middle * change of w) / w, which is
    // largest at the least w. Say x is 8 throughout and w is 4, give or take 1: the middle is 2
    // and the reach 1 * 2 / 3, so the bounds are 1.33 and 2.67. The true ones, 1.6 and 2.67, lie
    // within.
    const auto along = [&](int axis) { return half[axis] * std::abs(m[axis][i] - middle[i] * m[axis][3]); };
    reach[i] = (along(0) + along(1) + along(2)) * perLeastW;
  }
  // Written so that sums which are no number fail as well. The empty extent is neither bounded nor
  // behind, so nothing is taken for hidden because of it.
  if (!(std::abs(middle[0]) + std::abs(middle[1]) + reach[0] + reach[1] < PictureLimit)) return {};
  constexpr double Rounding = 1e-6;
  return {middle[0] - reach[0],
          middle[1] - reach[1],
          middle[0] + reach[0],
          middle[1] + reach[1],
          static_cast<float>(middle[2] - reach[2] - Rounding),
          static_cast<float>(middle[2] + reach[2] + Rounding),
          true};
}

SoftRaster::Rectangle SoftGeometry::GetPixels(const Extent& extent, double margin) {
  return {SoftProjection::Round(extent.left - margin), SoftProjection::Round(extent.top - margin),
          SoftProjection::Round(extent.right + margin), SoftProjection::Round(extent.bottom + margin)};
}

size_t SoftGeometry::CountPixels(const float* points, size_t count) const {
  if (!points || count == 0) return 0;
  const Extent extent = GetExtent(SoftBox(points, count));
  const SoftRaster::Rectangle& clip = _raster.GetClip();
  // Without bounds the whole clip counts, so the answer is rather too large than too small.
  // Rectangles that don't meet give a negative width or height, which counts as 0.
  const auto [left, top, right, bottom] = extent.isBounded ? GetPixels(extent, 0).Intersect(clip) : clip;
  return static_cast<size_t>(std::max(right - left, 0)) * std::max(bottom - top, 0);
}

float SoftGeometry::GetDistance(const SoftMatrix& model, const float* point) const {
  if (!point) return 0;
  double placed[4];
  model.Map(point, placed);
  // In front of the eye z is negative: a point at -5 has the distance 5. What isn't finite becomes
  // 0, as values that are no number can't be put in order. The model is passed in, so the current
  // one stays untouched.
  const double distance = -_view.toEye.Get(placed, 2);
  return std::isfinite(distance) ? static_cast<float>(distance) : 0;
}

// A face covers the pixels whose centres it holds, after its corners were rounded.
double SoftGeometry::GetMargin(bool asLines) const {
  // A line reaches half its width to each side, and one pixel is added: width 3 gives 2.5. A
  // filled face can only move by the rounding of its corners, so two subpixels are enough.
  return asLines || _look.isOutlined ? _look.lineStyle.width * 0.5 + 1 : 2.0 / SoftRaster::Subpixels;
}

bool SoftGeometry::IsHidden(const Extent& extent, bool asLines) const {
  // Without bounds there is no rectangle to look up in the raster, and only what lies wholly
  // behind the eye is hidden.
  if (!extent.isBounded) return extent.isBehind;
  return _raster.IsHidden(GetPixels(extent, GetMargin(asLines)), extent.z, extent.farthest);
}

bool SoftGeometry::IsOutside(const SoftBox& box, bool asLines) const {
  return _raster.ShowsNothing() || SoftProjection::FindSidesBeyond(box, GetProjection().toPicture,
                                                                   _raster.GetClip(), GetMargin(asLines));
}

bool SoftGeometry::IsHidden(const SoftBox& box, bool asLines) const {
  return IsHidden(GetExtent(box), asLines);
}

// From the box around the vertices themselves: the bounds that primitives keep don't follow edits.
bool SoftGeometry::AreVerticesHidden(bool asLines) {
  if (_raster.ShowsNothing()) return true;
  constexpr size_t MostVertices = 1024;  // of more, a face may use but a few
  if (_pointCount == 0 || _pointCount > MostVertices) return false;
  // The extent is found once for each choice of arrays, and kept under their stamp. The raster is
  // asked anew each time, since what has been drawn meanwhile may hide more.
  if (_extentStamp != _stamp) _extent = GetExtent(SoftBox(_points, _pointCount));
  _extentStamp = _stamp;
  return IsHidden(_extent, asLines);
}

// Faces.

void SoftGeometry::ShadedFace::GetColors(int x, int y, int count, uint32_t* colors) {
  // The corners are gathered only when colours are asked for, so a triangle that never shows costs
  // no shading.
  if (!_isComplete) Complete();
  _shader.Shade(_triangle, x, y, count, colors);
}

void SoftGeometry::ShadedFace::Complete() {
  _isComplete = true;
  const bool isSmooth = _geometry._isSmooth;
  const auto [a, b, c] = _corners.vertices;
  if (!_faceNormal && !isSmooth) _geometry.GetNormal(a, b, c, _ownNormal);
  const float* const flat = _faceNormal ? _faceNormal : _ownNormal;
  double places[3][3];
  for (int i = 0; i < 3; ++i) {
    const size_t vertex = _corners.vertices[i];
    const float* const point = _geometry._points + 3 * vertex;
    _triangle.corners[i] = {vertex, point, isSmooth ? _geometry._normals + 3 * vertex : flat,
                            _geometry.GetVertex(vertex).raster.light};
    // Column 3 stands in for depth: the weights are found from x, y and w before the division, as
    // they have to be in perspective.
    for (int j = 0; j < 3; ++j) places[i][j] = _geometry._projection.toPicture.Get(point, j < 2 ? j : 3);
  }
  _triangle.FindWeights(places);
  // _paintsEachTriangle is set only for a face that has no single normal and isn't smooth, and
  // just then _ownNormal was worked out above.
  _triangle.paint = {
      _geometry._paintsEachTriangle ? _geometry.GetFlatColor(_ownNormal) : _geometry._paint.color,
      _geometry._paint.shades};
}

void SoftGeometry::DrawFace(const QORVizVertexBuffer& buffer, const QORViz3DFaceView& face,
                            const SoftShader* shader) {
  UseBuffer(buffer);
  DrawTriangles(face, shader);
}

void SoftGeometry::DrawFace(const QORVizVertexBuffer& buffer, const SoftTriangleRun& run,
                            const SoftShader* shader) {
  UseBuffer(buffer);
  run.ForEachFace(GetNormals(), [&](const QORViz3DFaceView& face) { DrawTriangles(face, shader); });
}

void SoftGeometry::DrawFace(const SoftMesh& mesh, const SoftShader* shader) {
  // The arrays have to be chosen before the test, which looks at the current ones. They are chosen
  // anew even if the address is the same.
  UseArrays(mesh.points, mesh.pointCount, mesh.normals, mesh.normalCount);
  if (!AreVerticesHidden(false)) DrawTriangles(mesh.face, shader, mesh.isSmooth);
  _points = nullptr;  // the next arrays may stand at the same place
}

const float* SoftGeometry::BeginFace(const SoftMesh& mesh, bool isSmooth) {
  UseMesh(mesh);
  // Nothing is drawn here. The arrays and the paint are ready afterwards, and the answer is the
  // one normal of the whole face, or null.
  return FindPaint(mesh.face.normal, isSmooth);
}

void SoftGeometry::DrawFace(const float* points, size_t pointCount, const float* normals, size_t normalCount,
                            const QORViz3DFaceView& face, const SoftShader* shader) {
  UseArrays(points, pointCount, normals, normalCount);
  DrawTriangles(face, shader);
  _points = nullptr;  // the next arrays may stand at the same place
}

const float* SoftGeometry::FindPaint(const float* ownNormal, bool isSmooth) {
  const float* const normal = QORVizFaceVertices::GetOneNormal(ownNormal, GetNormals());
  _isSmooth = isSmooth;
  _paint = {.color = _look.color, .nearer = _look.facesNearer, .plane = GetSheet()};
  _paintsEachTriangle = false;
  // With light there are three cases. One normal for the face gives one colour; a smooth face gets
  // a table of shades, read by the light of its vertices; any other face waits for the normal of
  // each triangle. Without light the colour of the look stays.
  if (_look.isLit && normal)
    _paint.color = GetFlatColor(normal);
  else if (_look.isLit && _isSmooth)
    _paint.shades = _shades.Get(_look.surface);
  else
    _paintsEachTriangle = _look.isLit;
  return normal;
}

void SoftGeometry::DrawTriangles(const QORViz3DFaceView& face, const SoftShader* shader,
                                 std::optional<bool> isSmooth) {
  if (!isSmooth) isSmooth = SoftMesh::IsSmooth({face, {_points, 3 * _pointCount}, GetNormals()});
  const float* const normal = FindPaint(face.normal, *isSmooth);
  _lineShader = _look.isOutlined && shader && shader->ColorsLines() ? shader : nullptr;
  // IsNewSide compares this number too, so a side is left out only if the same face has drawn it,
  // not when another face has one at the same place.
  ++_face;
  // An outlined look with leavesRims may still fill triangles, namely those that cover the whole
  // picture, and these need the shader.
  if (shader && (!_look.isOutlined || _look.leavesRims)) {
    ShadedFace shaded(*this, *shader, normal);
    DrawTriangles(face, shaded);
  } else {
    face.ForEachTriangle([this](size_t a, size_t b, size_t c) { DrawTriangle(a, b, c); });
  }
  _lineShader = nullptr;
}

void SoftGeometry::DrawTriangles(const QORViz3DFaceView& face, ShadedFace& shaded) {
  const SoftShader& shader = shaded.GetShader();
  const auto draw = [&](uint32_t a, uint32_t b, uint32_t c) {
    shaded.Begin({{a, b, c}, _isSmooth});
    DrawTriangle(a, b, c);
  };
  _paint.painter = &shaded;
  if (shader.IsNeededEverywhere())
    face.ForEachTriangle(draw);
  else
    face.ForEachTriangle([&](uint32_t a, uint32_t b, uint32_t c) {
      // The first corner decides for the whole triangle. Its number is checked before the shader
      // is asked; a triangle with a number too large is dropped later, in DrawLateTriangle.
      _paint.painter = a >= _pointCount || shader.IsNeededAt(a) ? &shaded : nullptr;
      draw(a, b, c);
    });
  // The painter lives on the caller's stack, and must not stay in the paint after this call.
  _paint.painter = nullptr;
}

void SoftGeometry::GetNormal(size_t a, size_t b, size_t c, float* normal) const {
  const float *const p = _points + 3 * a, *const q = _points + 3 * b, *const r = _points + 3 * c;
  const float u[3] = {q[0] - p[0], q[1] - p[1], q[2] - p[2]}, v[3] = {r[0] - p[0], r[1] - p[1], r[2] - p[2]};
  // The cross product of two sides, not brought to unit length. For (0, 0, 0), (1, 0, 0), (0, 1,
  // 0) it is (0, 0, 1), towards the side from which the corners run counterclockwise. A triangle
  // without area gives zeros.
  for (int i = 0; i < 3; ++i) normal[i] = u[(i + 1) % 3] * v[(i + 2) % 3] - u[(i + 2) % 3] * v[(i + 1) % 3];
}

QORViz3DFaceView SoftGeometry::GetTriangle() {
  // Static, because the view that is returned only points to these numbers.
  static constexpr uint32_t Corners[] = {0, 1, 2};
  QORViz3DFaceView face;
  face.indices[QORViz3DFaceView::Triangles] = Corners;
  face.count[QORViz3DFaceView::Triangles] = 1;
  face.packed = true;
  return face;
}

void SoftGeometry::DrawTriangle(const float* a, const float* b, const float* c) {
  const float points[] = {a[0], a[1], a[2], b[0], b[1], b[2], c[0], c[1], c[2]};
  DrawFace(points, 3, nullptr, 0, GetTriangle());
}

// Plane faces may have a normal at each corner, too. Machine parts mostly turn by less than ten degrees from
// corner to corner, and hide what touches them from within; hilly ground turns by more.
SoftRaster::Turn SoftGeometry::GetTurn(size_t a, size_t b, size_t c) const {
  constexpr float Rounding = 1e-3f, TenDegrees = 0.175f;
  float turn = 0;
  const float *const p = _normals + 3 * a, *const q = _normals + 3 * b, *const r = _normals + 3 * c;
  if (AreAtOnePlace(p, q) && AreAtOnePlace(p, r)) return SoftRaster::Turn::None;
  for (int i = 0; i < 3; ++i) turn = std::max({turn, std::abs(q[i] - p[i]), std::abs(r[i] - p[i])});
  using enum SoftRaster::Turn;
  // The largest change in any one coordinate stands for the angle. From (0, 0, 1) to (0.1, 0,
  // 0.995) it is 0.1, which is Round; to (0.5, 0, 0.866) it is 0.5, which is Uneven.
  return turn > TenDegrees ? Uneven : turn > Rounding ? Round : None;
}

// Before the division by w, so that corners may also lie behind the eye.
bool SoftGeometry::CoversPicture(size_t a, size_t b, size_t c, uint32_t codes) const {
  // A triangle that needs no cut can cover the picture only if it has corners beyond each of its
  // sides. If one of these codes is missing, the volumes needn't be worked out.
  if (!(codes & SoftProjection::NeedsCut) && ~codes & SoftProjection::Beside) return false;
  const CutVertex corners[] = {GetCutVertex(_points + 3 * a), GetCutVertex(_points + 3 * b),
                               GetCutVertex(_points + 3 * c)};
  const auto getVolume = [](const double* p, const double* q, const double* r) {
    return p[0] * (q[1] * r[3] - q[3] * r[1]) + p[1] * (q[3] * r[0] - q[0] * r[3]) +
           p[3] * (q[0] * r[1] - q[1] * r[0]);
  };
  const double volume = getVolume(corners[0].values, corners[1].values, corners[2].values);
  const auto& [left, top, right, bottom] = _view.viewport;
  for (const int x : {left, right}) {
    for (const int y : {top, bottom}) {
      // A corner of the picture lies within if, put in place of each corner of the triangle in
      // turn, it leaves the sign of the volume as it was. A triangle seen edge-on has the volume 0
      // and fails.
      const double place[] = {static_cast<double>(x), static_cast<double>(y), 0, 1};
      for (int i = 0; i < 3; ++i)
        if (!(getVolume(place, corners[(i + 1) % 3].values, corners[(i + 2) % 3].values) * volume > 0))
          return false;
    }
  }
  return true;
}

// By a plane in which it lies.
bool SoftGeometry::IsDropped(size_t a, size_t b, size_t c) const {
  const std::span planes(_projection.planes, static_cast<size_t>(_projection.planeCount));
  return std::ranges::any_of(planes, [&](const QORPlaneCut& plane) {
    return plane.KeepsFlat(_points + 3 * a, _points + 3 * b, _points + 3 * c, _look.isOfSolid) == false;
  });
}

// Most triangles of a large model lie between the centres of two columns or rows, and need no colour.
static bool HasNoPixel(const SoftRaster::Vertex& a, const SoftRaster::Vertex& b,
                       const SoftRaster::Vertex& c) {
  // With 256 subpixels to a pixel, corners between 140 and 370 lie between the centres at 128 and
  // 384. The lowest and the highest then have the same first pixel, and no centre is covered.
  const auto isBetween = [](int p, int q, int r) {
    return SoftRaster::GetFirstPixel(std::min({p, q, r})) == SoftRaster::GetFirstPixel(std::max({p, q, r}));
  };
  return isBetween(a.x, b.x, c.x) || isBetween(a.y, b.y, c.y);
}

inline void SoftGeometry::DrawTriangle(size_t a, size_t b, size_t c) {
  // One comparison sends the rare large numbers another way, so that here each corner has its own
  // entry.
  if (std::max({a, b, c}) >= _earlyCount) return DrawLateTriangle(a, b, c);
  DrawTriangle(a, b, c, GetEarlyVertex(a), GetEarlyVertex(b), GetEarlyVertex(c));
}

void SoftGeometry::DrawLateTriangle(size_t a, size_t b, size_t c) {
  if (std::max({a, b, c}) >= _pointCount) return;  // files may say anything
  // Numbers from Places on have no entry of their own, so the corners are copied and none depends
  // on what the next lookup does.
  const Vertex corners[] = {GetVertex(a), GetVertex(b), GetVertex(c)};
  DrawTriangle(a, b, c, corners[0], corners[1], corners[2]);
}

[[gnu::always_inline]] inline void SoftGeometry::DrawTriangle(size_t a, size_t b, size_t c,
                                                              const Vertex& cornerA, const Vertex& cornerB,
                                                              const Vertex& cornerC) {
  // All three corners lie beyond the same side. Corners beyond different sides prove nothing, as
  // the triangle may still cross the picture.
  if (cornerA.codes & cornerB.codes & cornerC.codes & SoftProjection::Sides) return;
  const uint32_t codes = cornerA.codes | cornerB.codes | cornerC.codes;
  if (codes & SoftProjection::Touches && IsDropped(a, b, c)) return;
  // When a triangle covers the whole picture none of its sides would be seen, so with leavesRims
  // it is filled instead.
  if (_look.isOutlined && !(_look.leavesRims && CoversPicture(a, b, c, codes))) {
    DrawSide(a, b);
    DrawSide(b, c);
    return DrawSide(c, a);
  }
  // Only corners that need no cut have a place that can be compared. Outlines have left by now,
  // since a thin triangle still shows its sides.
  if (!(codes & SoftProjection::NeedsCut) && HasNoPixel(cornerA.raster, cornerB.raster, cornerC.raster))
    return;
  _paint.turn = _isSmooth ? GetTurn(a, b, c) : SoftRaster::Turn::None;
  // A painter finds the colour itself, in Complete, and only if it is asked.
  if (_paintsEachTriangle && !_paint.painter) {
    float normal[3];
    GetNormal(a, b, c, normal);
    _paint.color = GetFlatColor(normal);
  }
  if (codes & SoftProjection::NeedsCut)
    DrawCutTriangle(a, b, c, codes);
  else
    EmitTriangle(cornerA.raster, cornerB.raster, cornerC.raster);
}

void SoftGeometry::EmitTriangle(const SoftRaster::Vertex& a, const SoftRaster::Vertex& b,
                                const SoftRaster::Vertex& c) {
  // Rows count down, so a front face has the smaller product on the left: (0, 0), (256, 0), (0,
  // -256) gives -65536 against 0 and stays. Triangles without area go too. The products need 64
  // bits.
  if (_look.hidesBackFaces &&
      (int64_t{b.x} - a.x) * (int64_t{c.y} - a.y) >= (int64_t{c.x} - a.x) * (int64_t{b.y} - a.y))
    return;
  _taker ? _taker->Take(a, b, c, _paint) : _raster.Triangle(a, b, c, _paint);
}

// Lines.

void SoftGeometry::DrawLine(const float* points, int count, int kind) {
  if (count <= 0) return;
  UseArrays(points, count, nullptr, 0);
  DrawIndexedLine(count, kind, [](int i) { return static_cast<size_t>(i); });
  _points = nullptr;
}

bool SoftGeometry::AreClose(size_t a, size_t b) {
  const Vertex from = GetVertex(a), to = GetVertex(b);
  // An end that needs a cut has no place in the picture, so such a pair never counts as close.
  return !((from.codes | to.codes) & SoftProjection::NeedsCut) &&
         std::abs(from.raster.x - to.raster.x) < SoftRaster::Subpixels &&
         std::abs(from.raster.y - to.raster.y) < SoftRaster::Subpixels;
}

// From the start on it would be askew. It keeps its own line, from where that comes closest to the start.
void SoftGeometry::DrawSegmentBehind(size_t start, size_t corner, size_t end) {
  // Less than a pixel gives no reliable direction, so here the line is drawn from the start after
  // all.
  if (AreClose(corner, end)) return DrawSegment(start, end);
  Vertex from = GetVertex(corner);
  Vertex to = GetVertex(end);
  if (to.codes & SoftProjection::NeedsCut) {
    CutVertex ends[MaxCutVertices] = {GetCutVertex(corner), GetCutVertex(end)};
    if (!Cut(ends, 2, to.codes)) return;
    to = {Finish(ends[1])};
  }
  const SoftRaster::Vertex first = GetVertex(start).raster;
  SoftRaster::Vertex& at = from.raster;
  const double x = static_cast<double>(to.raster.x) - at.x, y = static_cast<double>(to.raster.y) - at.y;
  constexpr double pixel = SoftRaster::Subpixels;  // less may be left of what was cut
  // Where the start falls on the line from corner to end, as a part of its length. With the corner
  // at (0, 0), the end at (1000, 0) and the start at (-300, 40) it is -0.3, and the line begins at
  // (-300, 0). Depth is carried on likewise, and may leave its range, hence the clamp. Start and
  // corner must need no cut themselves.
  const double part = ((first.x - at.x) * x + (first.y - at.y) * y) / std::max(x * x + y * y, pixel * pixel);
  at.x += static_cast<int32_t>(std::lround(x * part));
  at.y += static_cast<int32_t>(std::lround(y * part));
  at.z = std::clamp(std::lerp(at.z, to.raster.z, static_cast<float>(part)), -1.f, 0.f);
  if (_lineShader) return DrawColoredSegment(from, corner, end);
  DrawSegment({from, _points + 3 * corner}, {to, _points + 3 * end});
}

// In pieces of one colour each.
void SoftGeometry::DrawColoredSegment(const Vertex& start, size_t a, size_t b) {
  const float *const from = _points + 3 * a, *const to = _points + 3 * b;
  const Floats first = _lineShader->GetLineColor(a), change = _lineShader->GetLineColor(b) - first;
  float largest = 0;
  for (int channel = 0; channel < Lanes; ++channel) largest = std::max(largest, std::abs(change[channel]));
  constexpr float PiecesOfWholeRange = 32;
  // If no channel changes there is one piece; a change of 0.25 gives nine. Each takes the colour
  // at its own middle, so the first of nine lies at 1/18 of the way.
  const int count = 1 + static_cast<int>(largest * PiecesOfWholeRange);
  const uint32_t common = _look.lineColor;
  Vertex ends[2] = {start};
  float points[2][3];
  std::copy_n(from, 3, points[0]);
  for (int i = 0; i < count; ++i) {
    const float part = static_cast<float>(i + 1) / static_cast<float>(count);
    for (int axis = 0; axis < 3; ++axis) points[1][axis] = std::lerp(from[axis], to[axis], part);
    ends[1].codes = _projection.Project(points[1], ends[1].raster);
    _look.lineColor = ToColor(first + change * (part - 0.5f / static_cast<float>(count)));
    DrawSegment({ends[0], points[0]}, {ends[1], points[1]});
    ends[0] = ends[1];
    std::copy_n(points[1], 3, points[0]);
  }
  // EmitLine reads its colour from the look, which was changed for each piece and has to be as
  // before for the next line.
  _look.lineColor = common;
}

void SoftGeometry::DrawSegment(const LineEnd& a, const LineEnd& b) {
  const Vertex &from = a.vertex, &to = b.vertex;
  const uint32_t codes = from.codes | to.codes;
  // The places in the picture hold only if neither end needs a cut, so each use of them below
  // depends on this.
  const bool needsCut = codes & SoftProjection::NeedsCut;
  const uint32_t beyond = from.codes & to.codes & SoftProjection::Sides;
  // A thick line may reach in from beside the picture.
  const auto mayReachIn = [&] {
    return _look.lineStyle.width > 1 && !(beyond & SoftProjection::NeedsCut) &&
           (needsCut || !IsBeside(from.raster, to.raster));
  };
  if (beyond && !mayReachIn()) {
    // Dashes run on beside the picture.
    if (!needsCut) _look.lineStyle.Follow(from.raster, to.raster);
    return;
  }
  if (!needsCut) return EmitLine(from.raster, to.raster);
  CutVertex ends[MaxCutVertices] = {GetCutVertex(a.point), GetCutVertex(b.point)};
  if (Cut(ends, 2, codes)) EmitLine(Finish(ends[0]), Finish(ends[1]));
}

// Most sides belong to two triangles, which mostly come soon one after the other.
bool SoftGeometry::IsNewSide(const Vertex& from, const Vertex& to) {
  if ((from.codes | to.codes) & SoftProjection::NeedsCut) return true;  // one end has no place
  const SoftRaster::Vertex &a = from.raster, &b = to.raster;
  constexpr int Bits = 12;
  _sides.resize(size_t{1} << Bits);
  const uint32_t hash = (a.x * 0x9E3779B1 + a.y) * 0x85EBCA6B + (b.x * 0x9E3779B1 + b.y) * 0xC2B2AE35;
  const Side side{a.x, a.y, b.x, b.y, a.z, b.z, _face};
  // Each new side replaces what had the same hash, and is compared with it in full. Two sides that
  // share an entry can only cause one to be drawn twice, never to be left out.
  return std::exchange(_sides[hash >> (32 - Bits)], side) != side;
}

// Both triangles at a side dash it alike, however they go around.
void SoftGeometry::DrawSide(size_t a, size_t b) {
  Vertex from = GetVertex(a), to = GetVertex(b);
  if (std::pair(to.raster.x, to.raster.y) < std::pair(from.raster.x, from.raster.y))
    std::swap(a, b), std::swap(from, to);
  // What is mixed shows how often it comes.
  if (!_lineShader && _raster.IsPlain() && !IsNewSide(from, to)) return;
  // Each side starts its dashes afresh, at the end that the swap has put first.
  _look.lineStyle.phase = 0;
  DrawSegment(a, b);
}

// Whether none of a line's width reaches into the picture.
bool SoftGeometry::IsBeside(const SoftRaster::Vertex& a, const SoftRaster::Vertex& b) const {
  // Half the width, rounded up: 3 gives 2 pixels. The shift by 8 turns subpixels into whole
  // pixels, and the right and bottom borders are themselves outside.
  const int reach = (_look.lineStyle.width + 1) / 2;
  const SoftRaster::Rectangle& view = _view.viewport;
  return std::max(a.x, b.x) >> 8 < view.left - reach || std::min(a.x, b.x) >> 8 >= view.right + reach ||
         std::max(a.y, b.y) >> 8 < view.top - reach || std::min(a.y, b.y) >> 8 >= view.bottom + reach;
}

void SoftGeometry::EmitLine(const SoftRaster::Vertex& a, const SoftRaster::Vertex& b) {
  _look.lineStyle.plane = _look.lineStyle.IsWide() ? GetSheet() : nullptr;
  const auto emit = [this](const SoftRaster::Vertex& from, const SoftRaster::Vertex& to) {
    if (!_taker) return _raster.Line(from, to, _look.lineColor, _look.lineStyle);
    _taker->Take(from, to, _look.lineColor, _look.lineStyle);
    _look.lineStyle.Follow(from, to);
  };
  // A round part rises beside its outline, and would hide half of it: the middle decides for the whole width.
  // Marks are as wide as what they repeat.
  const SoftRaster::LineStyle& style = _look.lineStyle;
  if ((!style.isOutline && style.nearer == 0) || !style.IsWide() || !style.IsSolid()) return emit(a, b);
  // The pieces take turns, and the first, from end 0 to end 1, goes out with isSeen off, the
  // second with it on. It is switched off again at the end, so that the next line isn't taken for
  // seen.
  _raster.FindPieces(a, b, style, _pieceEnds);
  for (size_t i = 1; i < _pieceEnds.size(); ++i) {
    _look.lineStyle.isSeen = i % 2 == 0;
    emit(_pieceEnds[i - 1], _pieceEnds[i]);
  }
  _look.lineStyle.isSeen = false;
}

// What reaches beyond the view.

SoftGeometry::CutVertex SoftGeometry::GetCutVertex(const float* point, float light) const {
  // The values are x, y, z and w before the division, then the light, then the height above each
  // plane. All change evenly along a side, so Cut can treat them alike with one formula. Planes
  // that aren't in use have the height 0.
  CutVertex vertex;
  _projection.toPicture.Map(point, vertex.values);
  vertex.values[4] = light;
  for (int i = 0; i < MaxPlanes; ++i)
    vertex.values[5 + i] = i < _projection.planeCount ? _projection.planes[i].GetHeight(point) : 0;
  return vertex;
}

SoftRaster::Vertex SoftGeometry::Finish(const CutVertex& vertex) const {
  const double* const v = vertex.values;
  // After Cut w is at least about SmallestW, so the division holds. The clamp takes away what
  // rounding leaves beyond the depth range.
  const double scale = 1 / v[3];
  return {ToSubpixels(v[0] * scale), ToSubpixels(v[1] * scale),
          static_cast<float>(std::clamp(v[2] * scale, -1.0, 0.0)), static_cast<float>(v[4])};
}

int SoftGeometry::Cut(CutVertex* corners, int count, uint32_t codes) const {
  // What has a corner that is no number, or infinitely far away, lies nowhere.
  for (int i = 0; i < count; ++i) {
    const double* const v = corners[i].values;
    // One value that is infinite or no number is enough to spoil the sum, so a single test serves
    // for all four.
    if (!std::isfinite(v[0] + v[1] + v[2] + v[3])) return 0;
  }
  const auto cut = [&](auto distance) {
    CutVertex kept[MaxCutVertices];
    int keptCount = 0;
    // A line has no edge from its end back to its start.
    for (int i = 0; i < (count == 2 ? 1 : count); ++i) {
      const CutVertex& from = corners[i];
      const CutVertex& to = corners[(i + 1) % count];
      // Each border is a distance that is 0 or more inside. A side that crosses gives one new
      // point: from 3 to -1 it lies 3/4 of the way from the inner end. As one distance is negative
      // and the other isn't, their difference is never 0.
      const double fromDistance = distance(from.values), toDistance = distance(to.values);
      const bool keepsFrom = fromDistance >= 0, keepsTo = toDistance >= 0;
      if (keepsFrom) kept[keptCount++] = from;
      if (keepsFrom != keepsTo) {
        // From the inside to the outside, so that neighbours get the same point.
        const CutVertex& inside = keepsFrom ? from : to;
        const CutVertex& outside = keepsFrom ? to : from;
        const double part = (keepsFrom ? fromDistance : toDistance) / std::abs(fromDistance - toDistance);
        CutVertex& border = kept[keptCount++];
        for (size_t j = 0; j < std::size(border.values); ++j)
          border.values[j] = inside.values[j] + (outside.values[j] - inside.values[j]) * part;
      }
      if (count == 2 && keepsTo) kept[keptCount++] = to;
    }
    count = keptCount;
    std::copy_n(kept, count, corners);
    return count > 1;
  };

  // The cut at w comes first, because the later ones compare with multiples of w and mean
  // something only where it is positive. The next two keep z / w between -1 and 0.
  if (!cut([](const double* v) { return v[3] - SmallestW; }) ||
      !cut([](const double* v) { return v[3] + v[2]; }) || !cut([](const double* v) { return -v[2]; }))
    return 0;
  // Only planes that some corner's code names are cut, so the codes must be those of all corners
  // together.
  for (int i = 0; i < _projection.planeCount; ++i)
    if (codes & SoftProjection::FirstPlane << i && !cut([i](const double* v) { return v[5 + i]; })) return 0;
  for (int axis = 0; axis < 2; ++axis)
    if (!cut([axis](const double* v) { return PictureLimit * v[3] - v[axis]; }) ||
        !cut([axis](const double* v) { return PictureLimit * v[3] + v[axis]; }))
      return 0;
  return count;
}

void SoftGeometry::DrawCutTriangle(size_t a, size_t b, size_t c, uint32_t codes) {
  CutVertex corners[MaxCutVertices] = {GetCutVertex(a), GetCutVertex(b), GetCutVertex(c)};
  const int count = Cut(corners, 3, codes);
  // Two corners may be left of a triangle, which is enough for a line but covers nothing.
  if (count < 3) return;
  const SoftRaster::Vertex first = Finish(corners[0]);
  SoftRaster::Vertex previous = Finish(corners[1]);
  // What is left has no dents, so it is drawn as a fan around its first corner: five corners give
  // three triangles, all in the paint that DrawTriangle has set.
  for (int i = 2; i < count; ++i) {
    const SoftRaster::Vertex next = Finish(corners[i]);
    EmitTriangle(first, previous, next);
    previous = next;
  }
}
