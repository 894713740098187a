#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <tbb/enumerable_thread_specific.h>
#include <variant>
#include <vector>

#include "SoftBands.h"
#include "SoftEdgeIndices.h"
#include "SoftMesh.h"
#include "SoftParts.h"
#include "SoftTriangleRun.h"
#include "primitives/QORGPTypes.h"

// Spreads faces, lines and points over all processors, whatever state the raster is in. They wait until there
// are many, or until something else happens to the picture. Then each processor takes some of them, and sorts
// those of their triangles and segments that may show into bands of rows; and when all are sorted, each takes
// some of the bands, and draws what lies there in the order in which it came. Large numbers of plain faces
// are drawn from near to far, which gives the same picture. All this depends on what is drawn alone, so that
// the picture is the same on any number of processors.
class SoftDrawQueue final : private SoftRaster::Waiting {
 public:
  using Shader = std::shared_ptr<const SoftShader>;

  SoftDrawQueue(SoftRaster& raster, const SoftGeometry& geometry);
  ~SoftDrawQueue();

  // All under the model and the look of the geometry. Buffers, faces and edges stay until the queue has
  // finished. The shader is null when the look is all.
  void AddFace(const QORVizVertexBuffer& buffer, const QORViz3DFace& face, const Shader& shader = {});
  void AddFace(const QORVizVertexBuffer& buffer, SoftTriangleRun run, const Shader& shader = {});
  // A face that nobody else needs.
  using Mesh = std::shared_ptr<const SoftMesh>;
  void AddFace(const Mesh& mesh, const Shader& shader = {});
  // Triangles, with three floats for each point. Both are copied.
  void AddFace(std::span<const float> points, std::span<const uint32_t> corners);
  // One that is made when it is drawn, on that processor, and has no shader. What it is made of stays until
  // the queue has finished.
  struct Source {
    Mesh (*make)(const Source&);  // null for none
    const void* primitive;
    const float* place;  // a point of it
    const QORVizVertexBuffer* buffer = nullptr;
    float detail = 0;
  };
  void AddFace(const Source& source, size_t triangleCount);
  void AddEdge(const QORVizVertexBuffer& buffer, const SoftEdgeIndices& edge);
  // A QORLineKind. The points are copied; they come from a function of their number, which answers null for
  // one that doesn't exist. There the line is broken.
  void AddLine(int count, int kind, auto&& getPoint) {
    if (count < 2) return;
    FinishParts();
    size_t first = _points.size();
    if (kind == QORLineSegments) {
      for (int i = 0; i + 1 < count; i += 2) {
        const float *const from = getPoint(i), *const to = getPoint(i + 1);
        if (!from || !to) continue;
        // Other processors take their share of a long list.
        if (_points.size() - first >= 6 * GroupWork &&
            !SoftGeometry::AreAtOnePlace(&_points.end()[-3], from)) {
          EndLine(first, kind);
          first = _points.size();
        }
        AddPoint(from), AddPoint(to);
      }
    } else {
      for (int i = 0; i < (kind == QORLineOpen ? count : count + 1); ++i) {
        if (const float* const point = getPoint(i == count ? 0 : i)) {
          AddPoint(point);
        } else {
          EndLine(first, QORLineOpen);
          first = _points.size();
        }
      }
    }
    EndLine(first, kind == QORLineSegments ? QORLineSegments : QORLineOpen);
  }
  // What marks a point, in these colours.
  void AddSymbol(const float* point, const SoftSymbol::Runs& runs, uint32_t color, uint32_t background);
  // Of about so many pixels.
  using Picture = std::shared_ptr<const SoftPicture>;
  void AddPicture(const Picture& picture, size_t pixelCount);
  // A run of parts with about so many faces, while faces may come in any order. The parts stay until the
  // queue has finished.
  void AddParts(const SoftParts& parts, uint32_t run, size_t faceCount);
  // One with about so many lines, which keep their order.
  void AddLines(const SoftParts& parts, uint32_t run, size_t lineCount);
  bool TakesParts() const { return _raster.IsPlain() && _raster.HasBands(); }
  // Whether something waits that belongs to others.
  bool Borrows() const { return _borrows; }
  void Finish() override;
  // Forgets what waits.
  void Drop();

 private:
  static constexpr size_t GroupWork = 1 << 13;  // what one processor takes at a time, in triangles

  struct Line {
    size_t first;  // of its floats
    int count, kind;
  };
  struct Triangles {
    size_t firstPoint, firstCorner;  // their first float and index
    unsigned pointCount, count;
  };
  struct Edges {
    size_t first;
    int count;
  };
  struct Points {
    size_t first;
    int count;
    SoftSymbol::Runs runs;
    uint32_t background;
  };
  struct Parts {
    const SoftParts* parts;
    uint32_t run;
    bool canSort;
  };
  struct Point {
    float at[3];
    uint32_t color;
  };
  // Large scenes are written and read again: it is kept small.
  using Shape = std::variant<const QORViz3DFace*, SoftTriangleRun, Mesh, Triangles, Source, Parts, Edges,
                             Line, Points, Picture>;
  struct Item {
    const QORVizVertexBuffer* buffer;  // null for what has arrays of its own
    Shape shape;
    Shader shader;
    uint32_t model, look;
    size_t work;  // the number of triangles or segments, about
  };
  struct Storage;
  struct Worker;
  class Painter;

  bool HasSameState(const Item& item) const {
    return _modelNumber == _geometry.GetModelNumber() && _looks[item.look] == _geometry.GetLook();
  }
  size_t CountShadedPixels(const QORVizVertexBuffer* buffer, const Shape& shape) const;
  bool CanSortFaces() const { return !_geometry.GetLook().isOutlined && _raster.IsPlain(); }
  float GetDistance(const Item& item) const;
  void Add(const QORVizVertexBuffer* buffer, const Shape& shape, const Shader& shader, size_t work);
  // The last item, if it is of that kind, what comes now is drawn alike, and it leaves some to others.
  template <class Kind>
  Kind* GetLast() {
    Kind* const last = _items.empty() ? nullptr : std::get_if<Kind>(&_items.back().shape);
    return last && _items.back().work < GroupWork && HasSameState(_items.back()) ? last : nullptr;
  }
  void Extend(size_t work) {
    _items.back().work += work;
    AddWork(work);
  }
  void AddWork(size_t work);
  // What keeps its order can't wait beside them. It comes before its arrays are written, which end with what
  // waits.
  void FinishParts() {
    if (_hasParts) Finish();
  }
  void AddPoint(const float* point) { _points.insert(_points.end(), point, point + 3); }
  void EndLine(size_t first, int kind);
  // Into the group, or at once.
  void DrawItems(size_t first, size_t last, SoftBands::Group* group);
  void Draw(const QORViz3DFace*, const Item&, SoftGeometry&, SoftBands::Group*);
  void Draw(const SoftTriangleRun&, const Item&, SoftGeometry&, SoftBands::Group*);
  void Draw(const Mesh&, const Item&, SoftGeometry&, SoftBands::Group*);
  void Draw(const Triangles&, const Item&, SoftGeometry&, SoftBands::Group*);
  void Draw(const Source&, const Item&, SoftGeometry&, SoftBands::Group*);
  void Draw(const Parts&, const Item&, SoftGeometry&, SoftBands::Group*);
  void Draw(const Edges&, const Item&, SoftGeometry&, SoftBands::Group*);
  void Draw(const Line&, const Item&, SoftGeometry&, SoftBands::Group*);
  void Draw(const Points&, const Item&, SoftGeometry&, SoftBands::Group*);
  void Draw(const Picture&, const Item&, SoftGeometry&, SoftBands::Group*);
  void SortFromNearToFar();
  void SpreadFromNearToFar();
  void Spread();
  void Spread(size_t first, size_t last);

  SoftRaster& _raster;
  const SoftGeometry& _geometry;
  std::vector<Item> _items;
  int _exceptionsBefore = 0;     // the first of them came
  std::vector<uint32_t> _order;  // in which they are drawn
  std::vector<uint64_t> _keys;   // by which they are sorted
  bool _canSort = true;
  bool _hasParts = false;
  std::vector<SoftMatrix> _models;
  uint64_t _modelNumber = 0;  // of the last one
  std::vector<SoftGeometry::Look> _looks;
  std::vector<SoftEdgeIndices> _edges;
  std::vector<float> _points;  // of lines and triangles
  std::vector<uint32_t> _corners;
  std::vector<Point> _marked;
  size_t _work = 0;
  size_t _ownFloats = 0;  // of meshes and triangles
  bool _borrows = false;
  const std::shared_ptr<Storage> _storage;
  tbb::enumerable_thread_specific<Worker> _workers;
};
