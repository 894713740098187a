/*
 * Turns what a support draws in one frame into flat shapes and writes them as an SVG picture. A
 * registered factory answers supports that hand out a render; the render brings the points of
 * surfaces and lines through its matrix stack into the view and appends pixel shapes to the list
 * that the support owns. Each draw empties that list first, so it holds one frame. Writing comes
 * after drawing: it sorts a copy of the list by depth and paints the far shapes first, so that
 * nearer ones cover them without a depth test for each pixel.
 */
#include "SvgDriver.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "System/QORGetEntryPoint.h"
#include "System/QORNumericLocale.h"
#include "bounds/QORMeasuredSurface.h"
#include "drawing/QORDrawRender.h"
#include "geometry/QOR4x4Matrix.h"
#include "mesh/QORViz3DEdge.h"
#include "mesh/QORViz3DEdgeIndicesIterator.h"
#include "mesh/QORVizVertexBuffer.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DPlanarFaceGP.h"
#include "primitives/QORGPTypes.h"
#include "primitives/VisInstanceRun.h"
#include "primitives/VisPrimitiveRuns.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

// Lives for one frame. It cuts nothing, and of what QORRender names in its first group it leaves out markers,
// texts, pictures, rarer lines and sheets: a frame passes over them.
class SvgRender : public QORDrawRender {
 public:
  SvgRender(const QORSupport& support, std::vector<SvgSupport::Shape>& shapes)
      : QORDrawRender(support), _shapes(shapes) {}

  // The view, and where things lie in it. Points come in the frame of the matrices around them.
  void BeginDraw(QORViewpoint& viewpoint) override {
    QORDrawRender::BeginDraw(viewpoint);
    // Null for a flat viewpoint, and then Add drops every shape.
    _view = viewpoint.Is3D() ? static_cast<QOR3DViewpoint*>(&viewpoint) : nullptr;
    // One matrix lies at the bottom, so that back() is valid before anything is pushed.
    _frames.assign(1, {});
  }
  QORRender* PushMatrix(QOR4x4Matrix& matrix) override {
    // Each entry is the whole product down to the bottom. A point needs one multiplication, and a
    // pop brings back the outer frame.
    _frames.push_back(matrix * _frames.back());
    return this;
  }
  QORRender* PushMatrix(QOR3x3Matrix&) override {  // of a sheet
    // The sheet's matrix isn't applied. The frame is repeated because PopMatrix takes an entry
    // away for either kind of push.
    _frames.push_back(_frames.back());
    return this;
  }
  void PopMatrix(QORRender*) override { _frames.pop_back(); }

  void SetColor(float red, float green, float blue, float alpha) override {
    // The fraction is cut off: 0.5 gives 127. Alpha stays as it comes, since SVG's opacity takes
    // it in that form.
    _look.red = static_cast<int>(255 * red);
    _look.green = static_cast<int>(255 * green);
    _look.blue = static_cast<int>(255 * blue);
    _look.alpha = alpha;
  }
  // At least 1, as width 0 marks a triangle: a line of 0 would be written as a filled shape.
  void SetLineAttributes(const int& thickness, const int&) override { _thickness = std::max(thickness, 1); }

  // All surfaces are read alike.
  void Draw3DFace(QOR3DFaceGP& face) override { AddSurface(QORMeasuredSurface(face)); }
  void Draw3DPlanarFace(QOR3DPlanarFaceGP& face) override { AddSurface(QORMeasuredSurface(face)); }
  void Draw3DCylinder(QOR3DCylinderGP& cylinder, int) override { AddSurface(QORMeasuredSurface(cylinder)); }
  void Draw3DCurvedPipe(QOR3DCurvedPipeGP& pipe) override { AddSurface(QORMeasuredSurface(pipe)); }
  void Draw3DCanonicalRep(QOR3DCanonicalRep& shape) override { AddSurface(QORMeasuredSurface(shape)); }
  void DrawQORViz3DFace(QORViz3DFace* face) override {
    AddSurface(QORMeasuredSurface(face, GetCurrentVertexBuffer()));
  }

  // Geometry of the render engine, perhaps in many places.
  void SetCurrentVisAttributeNumInstance(unsigned count) override { _placeCount = count; }
  // Kept only. Buffer and count must both be set before the DrawVisPrimitive that they are meant
  // for.
  void SetCurrentVisAttributeInstanceBuffer(VisRawBuffer* buffer) override { _places = buffer; }
  void DrawVisPrimitive(VisPrimitive& primitive) override {
    VisInstanceRun places;
    // Without places, or with a buffer that can't be read as such, the primitive is drawn once in
    // the current frame.
    if (!_places || !places.Read(*_places, _placeCount)) return AddPrimitive(primitive);
    for (unsigned i = 0; i < places.count; ++i) {
      QOR4x4Matrix place;
      if (!places.Place(i, place)) continue;
      // A place is pushed like any other matrix, so it works together with those already on the
      // stack.
      PushMatrix(place);
      AddPrimitive(primitive);
      PopMatrix(this);
    }
  }

  void ImmediateDraw3DLine(const float* points, int count, int kind, TessFlag) override {
    for (int i = 1; i < count; i += kind == QORLineSegments ? 2 : 1)
      AddLine(points + 3 * i - 3, points + 3 * i);
    if (kind == QORLineClosed) AddLine(points + 3 * count - 3, points);
  }
  void Draw3DEdge(QOR3DEdgeGP& edge) override {
    QOR3DBoundingGP* faces[2];
    const float* points;
    const int* offsets;
    int count;
    edge.GetReadOnly(&faces[0], &faces[1], &points, &offsets, &count);
    // These offsets count floats and are added as they are, while the indices in DrawQORViz3DEdge
    // count points and are multiplied by 3.
    for (int i = 1; i < count; ++i) AddLine(points + offsets[i - 1], points + offsets[i]);
  }
  void DrawQORViz3DEdge(QORViz3DEdge* edge) override {
    const float* const points = GetCurrentVertexBuffer()->GetVerticesReadOnly();
    const QORViz3DEdgeIndicesIterator numbers(edge);
    // Starts at 1 and looks back, as the count is unsigned: with no index, a count less one would
    // wrap.
    for (unsigned i = 1; i < numbers.GetNbIndices(); ++i)
      AddLine(points + 3 * numbers.GetIndex(i - 1), points + 3 * numbers.GetIndex(i));
  }

 private:
  void AddSurface(const QORMeasuredSurface& surface) {
    surface.ForEachTriangle([this](const float* a, const float* b, const float* c) { AddTriangle(a, b, c); });
  }
  void AddPrimitive(const VisPrimitive& primitive) {
    ForEachRun(primitive, VisDrawTypeMask_Triangles, [this](unsigned type, const float* points, int count) {
      ForEachTriangleOfRun(type, points, count,
                           [this](const float* a, const float* b, const float* c) { AddTriangle(a, b, c); });
    });
  }
  void AddTriangle(const float* a, const float* b, const float* c) {
    const QORMathPoint corners[] = {ToView(a), ToView(b), ToView(c)};
    const QORMathVector normal = (corners[1] - corners[0]) ^ (corners[2] - corners[0]);
    const double length = normal.Norm();
    // A triangle without area has no normal; leaving it out also avoids a division by zero. Facing
    // the eye gives light 1, edge-on 0.3, and a normal whose z is half its length 0.65. The
    // absolute value makes the order of the corners irrelevant.
    if (length > 0) Add(corners, 0, 0.3 + 0.7 * std::abs(normal.z / length));
  }
  void AddLine(const float* a, const float* b) {
    const QORMathPoint ends[] = {ToView(a), ToView(b)};
    Add(ends, _thickness, 1);
  }

  // Where the eye is the origin and looks along -z.
  QORMathPoint ToView(const float* point) const {
    // The surrounding matrices come first, then the inverse of the view's own matrix.
    const QORMathPoint placed = _frames.back() * QORMathPoint(point[0], point[1], point[2]);
    return _view ? _view->GetInverseMatrix() * placed : placed;
  }

  template <size_t Count>
  void Add(const QORMathPoint (&corners)[Count], int width, double light) {
    if (!_view) return;
    float pictureWidth, pictureHeight;
    GetWidthAndHeight(pictureWidth, pictureHeight);
    // Brings the current colour along with depth 0 and no corners, as nothing else is ever set in
    // _look.
    SvgSupport::Shape shape = _look;
    shape.width = width;
    for (int* const colour : {&shape.red, &shape.green, &shape.blue})
      *colour = static_cast<int>(light * *colour);
    for (const QORMathPoint& corner : corners) {
      // What lies before the eye has a negative z. One corner nearer than the near plane drops the
      // whole shape; the half-filled one is local and vanishes.
      if (corner.z > -_view->GetNearPlane()) return;
      QORMathPoint2D pixel;
      // The view's matrix undoes the inverse in ToView, since this call takes points of the model.
      _view->ComputePixelFromModel(_view->GetMatrix() * corner, pixel, pictureWidth, pictureHeight,
                                   GetMMInSupportUnit(), GetPixelRatioWH());
      shape.corners.push_back(pixel);
      // Adds up to the mean distance of the corners: z of -2, -3 and -4 gives 3.
      shape.depth -= static_cast<float>(corner.z / Count);
    }
    // A line at distance 10 sorts as 9.99, so it is painted after a face at 10.
    if (width != 0) shape.depth *= 0.999f;  // lies over its face
    _shapes.push_back(shape);
  }

  // Belongs to the support, which must outlive this render.
  std::vector<SvgSupport::Shape>& _shapes;
  QOR3DViewpoint* _view = nullptr;
  // The last one is the current frame.
  std::vector<QOR4x4Matrix> _frames;
  SvgSupport::Shape _look{};
  int _thickness = 1;
  unsigned _placeCount = 0;
  VisRawBuffer* _places = nullptr;
};

QORSupport* CreateSupport(QORSupport* source, QORPixelImage*, void*, int) {
  return source ? new SvgSupport(*source) : nullptr;
}

}  // namespace

void SvgSupport::Register() {
  // The cast hides the signature from the compiler, so CreateSupport must keep the parameters that
  // callers of this entry pass.
  QORRegisterEntryPoint("VisREBase", "Driver_CreateSupport", reinterpret_cast<void*>(&CreateSupport));
}

QORDrawRender* SvgSupport::CreateDrawingRender() {
  return new SvgRender(*this, _shapes);
}

void SvgSupport::_PerformDraw(QORViewpoint* viewpoint, short flag, short forceSprites) {
  // Before the base draws, as the render only appends.
  _shapes.clear();
  QORSupport::_PerformDraw(viewpoint, flag, forceSprites);
}

// Painted from far to near.
bool SvgSupport::Write(const std::string& path) const {
  std::FILE* const file = std::fopen(path.c_str(), "w");
  if (!file) return false;
  // In place before the first number is printed: a locale with decimal commas would spoil the
  // coordinates.
  const QORNumericLocaleC numeric;
  float width, height;
  GetWidthAndHeight(width, height);
  std::fprintf(file, "<svg xmlns='http://www.w3.org/2000/svg' width='%g' height='%g'>\n", width, height);
  // A copy, since GetShapes promises the order of drawing.
  std::vector<Shape> shapes = _shapes;
  // Stable, so that shapes of equal depth keep the order in which they were drawn.
  std::ranges::stable_sort(shapes, std::ranges::greater(), &Shape::depth);
  for (const Shape& shape : shapes) {
    std::fputs("<path d='M", file);
    for (const QORMathPoint2D& corner : shape.corners) std::fprintf(file, " %.2f %.2f", corner.x, corner.y);
    // Pairs after the first one in a path are lines to those points. A triangle needs no closing,
    // as filling closes it, and without a stroke its width of 0 has no effect.
    std::fprintf(file, "' %s='rgb(%d,%d,%d)' opacity='%g' stroke-width='%d'/>\n",
                 shape.width ? "stroke" : "fill", shape.red, shape.green, shape.blue, shape.alpha,
                 shape.width);
  }
  std::fputs("</svg>\n", file);
  // Asked before closing, when the stream still exists. Closing comes first in the result, so it
  // happens after an error too, and it reports a failure to write out the last buffered bytes.
  const bool isWhole = !std::ferror(file);
  return std::fclose(file) == 0 && isWhole;
}
