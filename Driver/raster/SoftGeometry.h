#pragma once

#include <algorithm>
#include <cstddef>
#include <optional>
#include <span>
#include <vector>

#include "SoftProjection.h"
#include "SoftRaster.h"
#include "SoftShader.h"
#include "SoftShades.h"
#include "primitives/QORGPTypes.h"

class QORVizVertexBuffer;
struct SoftBox;
struct SoftMesh;
struct SoftTriangleRun;
struct QORViz3DFaceView;

// The stage that brings points, lines and faces from model coordinates to the raster: projects, cuts off what
// lies outside the view ("clipping") or behind clipping planes, and lights. The vertices of a buffer are
// projected once for all faces and edges that use it under one matrix.
class SoftGeometry {
 public:
  static constexpr int MaxPlanes = SoftProjection::MaxPlanes;
  using Plane = SoftPlane;  // in the coordinates below the view

  // How faces and lines look.
  struct Look {
    SoftSurface surface;          // under the light
    uint32_t color = 0xFF000000;  // or this everywhere, when there is none
    bool isLit = true;
    bool hidesBackFaces = false;
    bool isOfSolid = false;
    bool isOutlined = false;
    bool leavesRims = false;  // by the shader, where triangles have no sides
    bool isOnSheet = false;   // in the plane of the first two axes, as much else is there
    uint32_t lineColor = 0xFF000000;
    SoftRaster::LineStyle lineStyle;
    float facesNearer = 0;  // as in a paint

    bool operator==(const Look&) const = default;
  };

  // The numbers of the corners of a triangle, for the shader of its face.
  struct Corners {
    uint32_t vertices[3];
    bool isSmooth;  // it has a normal at each corner
  };
  // Colours the triangles of a face, one after the other, by a shader. Most of them get no pixel, so all work
  // waits for the first.
  class ShadedFace final : public SoftRaster::Painter {
   public:
    // The normal is that of the whole face, or null.
    ShadedFace(SoftGeometry& geometry, const SoftShader& shader, const float* normal)
        : _geometry(geometry), _shader(shader), _faceNormal(normal) {}

    void Begin(const Corners& corners) {
      _corners = corners;
      _isComplete = false;
    }
    const Corners& GetCorners() const { return _corners; }
    const SoftShader& GetShader() const { return _shader; }
    void GetColors(int x, int y, int count, uint32_t* colors) override;

   private:
    void Complete();

    SoftGeometry& _geometry;
    const SoftShader& _shader;
    const float* const _faceNormal;
    Corners _corners = {};
    bool _isComplete = false;
    float _ownNormal[3];
    SoftTriangle _triangle;
  };

  // Takes triangles and lines in place of the raster. The shades of a paint stay until the next face, and its
  // painter is a ShadedFace.
  class Taker {
   public:
    virtual void Take(const SoftRaster::Vertex& a, const SoftRaster::Vertex& b, const SoftRaster::Vertex& c,
                      const SoftRaster::Paint& paint) = 0;
    virtual void Take(const SoftRaster::Vertex& a, const SoftRaster::Vertex& b, uint32_t color,
                      const SoftRaster::LineStyle& style) = 0;

   protected:
    ~Taker() = default;
  };

  explicit SoftGeometry(SoftRaster& raster) : _raster(raster) {}

  // From the model to the eye, which looks along -z, and on to the clipping cube; the cube fills the
  // viewport.
  void SetView(const SoftMatrix& toEye, const SoftMatrix& toClip, const SoftRaster::Rectangle& viewport);
  // Cheap: what follows from it is worked out when something is drawn.
  void SetModel(const SoftMatrix& model) {
    _model = model;
    ++_modelNumber;
    _isPlaced = false;
    Forget();
  }
  const SoftMatrix& GetModel() const { return _model; }
  // While on, near and far planes cut nothing: all lies at one depth.
  void SetFlat(bool flat) {
    _isFlat = flat;
    SetModel(_model);
  }
  // It has another one after each change.
  uint64_t GetModelNumber() const { return _modelNumber; }
  // With its planes.
  void SetViewOf(const SoftGeometry& other) { _view = other._view; }
  // How far from the eye a point lies, or 0 for none.
  float GetDistance(const SoftMatrix& model, const float* point) const;
  void SetTaker(Taker* taker) { _taker = taker; }
  // They hold from the next model on.
  void SetPlanes(const Plane* planes, int count);
  bool HasPerspective() const { return _view.hasPerspective; }
  const SoftMatrix& GetWorldToEye() const { return _view.toEye; }
  // Of what stands upright at a point.
  SoftRaster::Plane GetDepths(const SoftRaster::Vertex& point) const {
    const SoftRaster::Plane* const sheet = GetSheet();
    return sheet ? *sheet : SoftRaster::Plane{point.z};
  }
  const SoftMatrix& GetModelToEye() const {
    Place();
    return _modelToEye;
  }
  // In pixels, before the division by w.
  const SoftMatrix& GetModelToPicture() const { return GetProjection().toPicture; }
  const SoftProjection& GetProjection() const {
    Place();
    return _projection;
  }
  // The depths of the sheet, if what is drawn lies on one. It covers what came before it there, as on paper,
  // so none may be nearer by a rounding, or because it is as upright as the screen.
  const SoftRaster::Plane* GetSheet() const {
    if (!_look.isOnSheet) return nullptr;
    if (_sheetModel != _modelNumber) FindSheet();
    return _sheet ? &*_sheet : nullptr;
  }

  void SetLook(const Look& look) { _look = look; }
  const Look& GetLook() const { return _look; }
  void SetFaceColor(uint32_t color) { _look.color = color; }
  void SetLineColor(uint32_t color) { _look.lineColor = color; }
  void SetSurface(const SoftSurface& surface) { _look.surface = surface; }
  void SetLit(bool lit) { _look.isLit = lit; }
  void SetOutlined(bool outlined) { _look.isOutlined = outlined; }
  void SetLeavesRims(bool leaves) { _look.leavesRims = leaves; }
  void SetOnSheet(bool isOnSheet) { _look.isOnSheet = isOnSheet; }
  void SetBackFacesHidden(bool hidden) { _look.hidesBackFaces = hidden; }
  void SetOfSolid(bool isOfSolid) { _look.isOfSolid = isOfSolid; }
  void SetFacesNearer(float steps) { _look.facesNearer = steps; }
  void SetLineStyle(const SoftRaster::LineStyle& style) { _look.lineStyle = style; }
  bool IsOutlined() const { return _look.isOutlined; }
  // What flat faces now look like, at any angle.
  SoftSurface GetFlatSurface() const;

  // True only when no face or line over the vertices of the buffer can be seen. Most parts of a large model
  // lie behind others, and this costs a fraction of drawing them.
  bool IsHidden(const QORVizVertexBuffer& buffer, bool asLines) {
    UseBuffer(buffer);
    return AreVerticesHidden(asLines);
  }
  // The same for all that lies in a box of the model.
  bool IsHidden(const SoftBox& box, bool asLines) const;
  // The same without a look at what is drawn already.
  bool IsOutside(const SoftBox& box, bool asLines) const;
  // How many pixels the box around the points covers.
  size_t CountPixels(const float* points, size_t count) const;
  // With a shader, if the colours that were set are not all.
  void DrawFace(const QORVizVertexBuffer& buffer, const QORViz3DFaceView& face,
                const SoftShader* shader = nullptr);
  void DrawFace(const QORVizVertexBuffer& buffer, const SoftTriangleRun& run,
                const SoftShader* shader = nullptr);
  // Arrays that may be gone after the call. A mesh is looked at as a whole first.
  void DrawFace(const SoftMesh& mesh, const SoftShader* shader = nullptr);
  void DrawFace(const float* points, size_t pointCount, const float* normals, size_t normalCount,
                const QORViz3DFaceView& face, const SoftShader* shader = nullptr);
  // The first three points.
  static QORViz3DFaceView GetTriangle();
  void DrawTriangle(const float* a, const float* b, const float* c);
  // For a caller that has the triangles already, and wants the colours of a ShadedFace. Answers the normal of
  // the whole face, or null.
  const float* BeginFace(const QORVizVertexBuffer& buffer, const float* ownNormal, bool isSmooth) {
    UseBuffer(buffer);
    return FindPaint(ownNormal, isSmooth);
  }
  const float* BeginFace(const SoftMesh& mesh, bool isSmooth);
  // Lines are of a QORLineKind. To dashes, segments are one line where each begins at the end of the one
  // before.
  void DrawLine(const float* points, int count, int kind);
  // The vertex number of each point comes from the function.
  template <class Index>
  void DrawLine(const QORVizVertexBuffer& buffer, int count, int kind, Index index) {
    UseBuffer(buffer);
    DrawIndexedLine(count, kind, index);
  }
  template <class Index>
  void DrawLine(const float* points, size_t pointCount, int count, int kind, Index index,
                const SoftShader* shader = nullptr) {
    UseArrays(points, pointCount, nullptr, 0);
    _lineShader = shader;
    DrawIndexedLine(count, kind, index);
    _lineShader = nullptr;
  }
  static bool AreAtOnePlace(const float* a, const float* b) {
    return a[0] == b[0] && a[1] == b[1] && a[2] == b[2];
  }
  // Also beside the picture; false when the point lies before or behind what is seen.
  bool Project(const float* point, SoftRaster::Vertex& projected) const {
    return GetProjection().IsSeen(point, projected);
  }

 private:
  static constexpr int MaxCutVertices = 3 + 7 + MaxPlanes;
  // For projected vertices. Those of a large array take them in turn, in as many rounds at most.
  static constexpr uint32_t Places = 1 << 16, Rounds = (uint64_t{1} << 32) / Places;

  struct Vertex {
    SoftRaster::Vertex raster;
    uint32_t codes = 0;
    uint32_t stamp = 0;
  };
  // A vertex before the division, for what is cut: x, y, z and w in the picture, the light, distances from
  // the planes.
  struct CutVertex {
    double values[5 + MaxPlanes];
  };

  // Where something lies in the picture, and its least and greatest depth; unbounded when that is not worth
  // knowing.
  struct Extent {
    double left, top, right, bottom;
    float z, farthest;
    bool isBounded;
    bool isBehind = false;  // the eye
  };

  Extent GetExtent(const SoftBox& box) const;
  static SoftRaster::Rectangle GetPixels(const Extent& extent, double margin);
  double GetMargin(bool asLines) const;
  bool IsHidden(const Extent& extent, bool asLines) const;
  bool AreVerticesHidden(bool asLines);
  void UseBuffer(const QORVizVertexBuffer& buffer);
  void UseMesh(const SoftMesh& mesh);
  void UseArrays(const float* points, size_t pointCount, const float* normals, size_t normalCount);
  void Forget() {
    if ((_stamp += Rounds) == 0) RestartStamps();
  }
  void RestartStamps();
  void Place() const {
    if (!_isPlaced) PlaceModel();
  }
  void PlaceModel() const;
  void FindSheet() const;
  uint32_t GetStamp(size_t index) const { return _stamp + static_cast<uint32_t>(index / Places); }
  // A copy, as the next one may take its place.
  Vertex GetVertex(size_t index) {
    Vertex& vertex = _vertices[index % Places];
    if (vertex.stamp != GetStamp(index)) ProjectVertex(index, vertex);
    return vertex;
  }
  // One of the first round, as most are: they have a place each.
  const Vertex& GetEarlyVertex(size_t index) {
    Vertex& vertex = _vertices[index];
    if (vertex.stamp != _stamp) ProjectVertex(index, vertex);
    return vertex;
  }
  void ProjectVertex(size_t index, Vertex& vertex) const;
  float GetBrightness(const float* normal) const;

  void DrawTriangles(const QORViz3DFaceView& face, const SoftShader* shader,
                     std::optional<bool> isSmooth = {});
  void DrawTriangles(const QORViz3DFaceView& face, ShadedFace& shaded);
  const float* FindPaint(const float* ownNormal, bool isSmooth);
  std::span<const float> GetNormals() const { return {_normals, 3 * _normalCount}; }
  void GetNormal(size_t a, size_t b, size_t c, float* normal) const;
  uint32_t GetFlatColor(const float* normal) const { return _look.surface.GetColor(GetBrightness(normal)); }
  bool IsDropped(size_t a, size_t b, size_t c) const;
  void DrawTriangle(size_t a, size_t b, size_t c);
  void DrawLateTriangle(size_t a, size_t b, size_t c);
  void DrawTriangle(size_t a, size_t b, size_t c, const Vertex& cornerA, const Vertex& cornerB,
                    const Vertex& cornerC);
  SoftRaster::Turn GetTurn(size_t a, size_t b, size_t c) const;
  bool CoversPicture(size_t a, size_t b, size_t c, uint32_t codes) const;
  void DrawCutTriangle(size_t a, size_t b, size_t c, uint32_t codes);
  void EmitTriangle(const SoftRaster::Vertex& a, const SoftRaster::Vertex& b, const SoftRaster::Vertex& c);
  template <class Index>
  void DrawIndexedLine(int count, int kind, Index index) {
    if (count < 2) return;
    if (kind != QORLineSegments)
      return DrawPath<1>(kind == QORLineOpen ? count : count + 1,
                         [&](int i) { return index(i == count ? 0 : i); });
    for (int i = 0; i + 1 < count; i += 2) {
      const size_t from = index(i), to = index(i + 1);
      if (i + 3 < count && AreAtOnePlace(to, index(i + 2))) {
        i = DrawJoinedSegments(i, count, index);
      } else if (std::max(from, to) < _pointCount) {
        _look.lineStyle.phase = 0;
        DrawSegment(from, to);
      }
    }
  }
  // Answers where the last one of them begins. Most are alone, and faster with this apart.
  template <class Index>
  [[gnu::noinline]] int DrawJoinedSegments(int first, int count, const Index& index) {
    int last = first + 2;
    while (last + 3 < count && AreAtOnePlace(index(last + 1), index(last + 2))) last += 2;
    DrawPath<2>(last + 2 - first, [&](int i) { return index(first + i); });
    return last;
  }
  bool AreAtOnePlace(size_t a, size_t b) const {
    return a == b || (a < _pointCount && b < _pointCount && AreAtOnePlace(_points + 3 * a, _points + 3 * b));
  }
  // A polyline, or with a step of 2 one whose inner points come twice.
  template <int Step, class Index>
  void DrawPath(int count, Index index) {
    _look.lineStyle.phase = 0;
    // Dashes have the direction and the length of their segment, which of a very short one are but rounding.
    const bool skipsPoints = !_look.lineStyle.IsSolid();
    size_t previous = index(0), corner = previous;
    for (int i = 1; i < count; i += Step) {
      const size_t next = index(i);
      if (previous < _pointCount && next < _pointCount) {
        if (skipsPoints && i + 2 * Step < count && AreClose(previous, next)) {
          corner = index(i + Step - 1);  // of the colour of what follows
          continue;
        }
        corner == previous ? DrawSegment(previous, next) : DrawSegmentBehind(previous, corner, next);
      }
      // Each of the two may have a colour of its own.
      previous = corner = Step == 2 && _lineShader && i + 1 < count ? index(i + 1) : next;
    }
  }
  // Less than a pixel.
  bool AreClose(size_t a, size_t b);
  void DrawSegment(size_t a, size_t b) {
    if (_lineShader) return DrawColoredSegment(GetVertex(a), a, b);
    DrawSegment({GetVertex(a), _points + 3 * a}, {GetVertex(b), _points + 3 * b});
  }
  // Behind a very short one, which it replaces.
  void DrawSegmentBehind(size_t start, size_t corner, size_t end);
  void DrawColoredSegment(const Vertex& start, size_t a, size_t b);
  struct LineEnd {
    Vertex vertex;
    const float* point;
  };
  void DrawSegment(const LineEnd& a, const LineEnd& b);
  void DrawSide(size_t a, size_t b);
  // Where a side ends in the picture, and the number of its face.
  struct Side {
    int32_t aX, aY, bX, bY;
    float aZ, bZ;
    uint32_t face;
    bool operator==(const Side&) const = default;
  };
  bool IsNewSide(const Vertex& from, const Vertex& to);
  bool IsBeside(const SoftRaster::Vertex& a, const SoftRaster::Vertex& b) const;
  void EmitLine(const SoftRaster::Vertex& a, const SoftRaster::Vertex& b);
  CutVertex GetCutVertex(const float* point, float light = 0) const;
  CutVertex GetCutVertex(size_t index) {
    return GetCutVertex(_points + 3 * index, GetVertex(index).raster.light);
  }
  // Keeps what lies within the view and on the kept side of the planes; answers the number of vertices, which
  // has grown by one a side at most.
  int Cut(CutVertex* corners, int count, uint32_t codes) const;
  SoftRaster::Vertex Finish(const CutVertex& vertex) const;

  SoftRaster& _raster;
  Taker* _taker = nullptr;
  SoftShades _shades;

  struct View {
    SoftMatrix toEye, toPicture;  // the picture in pixels, before the division by w
    bool hasPerspective = false;
    SoftRaster::Rectangle viewport = {};
    Plane planes[MaxPlanes] = {};
    int planeCount = 0;
  };
  View _view;
  SoftMatrix _model;
  uint64_t _modelNumber = 0;
  // What follows from the model and the view.
  bool _isFlat = false;
  mutable bool _isPlaced = false;
  mutable SoftMatrix _modelToEye;
  mutable SoftProjection _projection;
  // For a model that keeps angles: what SoftHeadlight wants to know of a normal.
  mutable bool _keepsAngles = true;
  mutable double _toEye[3] = {0, 0, 1}, _lean[3] = {};
  mutable double _normalToEye[3][3] = {};
  mutable std::optional<SoftRaster::Plane> _sheet;
  mutable uint64_t _sheetModel = 0;  // the number of that model

  Look _look;
  const SoftShader* _lineShader = nullptr;  // of the line or the sides at hand, if it colours them

  // The arrays in use and their projected vertices; those with the current stamp are up to date.
  const float* _points = nullptr;
  size_t _pointCount = 0, _earlyCount = 0;  // those of the first round
  const float* _normals = nullptr;
  size_t _normalCount = 0;
  std::vector<Vertex> _vertices;
  uint32_t _stamp = Rounds;  // of the first round
  Extent _extent;            // of all vertices
  uint32_t _extentStamp = 0;
  // How the face at hand is painted; not yet known when each triangle has a normal of its own.
  SoftRaster::Paint _paint;
  bool _paintsEachTriangle = false;
  bool _isSmooth = false;
  std::vector<SoftRaster::Vertex> _pieceEnds;  // of the wide line at hand
  std::vector<Side> _sides;                    // that came lately, each at a place that follows from its ends
  uint32_t _face = 0;
};
