/*
 * Gathers what is to be drawn and later draws it with several threads. The functions that add
 * store items with the numbers of their model and look and an estimate of their work in triangles;
 * buffers, faces and parts are pointed to, so they must last until Finish. There, a little work is
 * drawn at once by the calling thread, more is spread over groups in order, and large sortable
 * scenes go from near to far. Workers turn items into triangles in the groups, then SoftBands
 * paints these through a Painter. Drop empties the lists afterwards.
 */
#include "SoftDrawQueue.h"

#include <algorithm>
#include <atomic>
#include <bit>
#include <exception>
#include <mutex>
#include <new>
#include <numeric>
#include <optional>

#include "mesh/QORVizVertexBuffer.h"
#include "threading/QORParallelFor.h"

namespace {

// In triangles: what is worth the effort, and what all processors take at most.
constexpr size_t LeastWork = 1 << 14, MostWork = 1 << 19;
// In triangles that may show, when they come sorted. The more there are, the less is known of what hides
// them.
constexpr size_t MostSortedWork = 1 << 18;
// What waits at most.
constexpr size_t MostItems = 1 << 14, MostSortedItems = 1 << 18, MostOwnFloats = 1 << 24;

// Stands for no item, model or look.
constexpr uint32_t None = 0xFFFFFFFF;

}  // namespace

// Groups keep the room of the largest picture. They are of use only while something is drawn, so all queues
// lend it to each other; it ends with the last of them.
struct SoftDrawQueue::Storage {
  // The weak pointer is never deleted, so it can still be used while other statics are being
  // destroyed. It doesn't keep the storage alive itself: the queues do.
  static std::shared_ptr<Storage> Get() {
    static constinit std::mutex mutex;
    static auto& shared = *new std::weak_ptr<Storage>;
    const std::lock_guard lock(mutex);
    std::shared_ptr<Storage> storage = shared.lock();
    if (!storage) shared = storage = std::make_shared<Storage>();
    return storage;
  }

  class Loan {
   public:
    // Takes room that lies idle, if there is some, and enlarges it outside the lock so that others
    // needn't wait. It may hold more groups than asked for, so callers must keep to their own
    // count.
    Loan(Storage& storage, size_t count) : _storage(storage) {
      {
        const std::lock_guard lock(storage._mutex);
        if (!storage._idle.empty()) _groups = std::move(storage._idle.back()), storage._idle.pop_back();
      }
      if (_groups.size() < count) _groups.resize(count);
    }
    Loan(const Loan&) = delete;
    ~Loan() {
      const std::lock_guard lock(_storage._mutex);
      try {
        _storage._idle.push_back(std::move(_groups));
      } catch (const std::bad_alloc&) {  // then others are made
      }
    }
    SoftBands::Group* GetGroups() { return _groups.data(); }

   private:
    Storage& _storage;
    std::vector<SoftBands::Group> _groups;
  };

 private:
  std::mutex _mutex;
  std::vector<std::vector<SoftBands::Group>> _idle;
};

// What a processor draws with.
struct SoftDrawQueue::Worker {
  explicit Worker(SoftRaster& raster) : geometry(raster) {}

  void Begin(const SoftDrawQueue& queue, SoftBands::Group* group) {
    geometry.SetViewOf(queue._geometry);
    geometry.SetTaker(group);
    // The numbers index lists that Drop empties, so one kept from an earlier run could name
    // another model by now.
    model = look = None;
  }
  void SetUp(const SoftDrawQueue& queue, const Item& item) {
    if (model != item.model) geometry.SetModel(queue._models[model = item.model]);
    if (look != item.look) geometry.SetLook(queue._looks[look = item.look]);
  }

  SoftGeometry geometry;
  SoftShades shades;
  uint32_t model, look;  // which the geometry has
};

SoftDrawQueue::SoftDrawQueue(SoftRaster& raster, const SoftGeometry& geometry)
    : _raster(raster),
      _geometry(geometry),
      _storage(Storage::Get()),
      _workers([&raster] { return Worker(raster); }) {}

SoftDrawQueue::~SoftDrawQueue() {
  Finish();
}

void SoftDrawQueue::AddFace(const QORVizVertexBuffer& buffer, const QORViz3DFace& face,
                            const Shader& shader) {
  const unsigned size = face.GetNVert();
  // A short face is kept as a pointer and read when it is drawn; a longer one is wrapped as a
  // borrowed mesh, which can be cut into pieces for several threads. One whose view can't be had
  // is left out.
  if (size <= SoftMesh::PieceSize) return Add(&buffer, &face, shader, size / 3 + 1);
  QORViz3DFaceView view;
  if (face.GetView(view)) AddFace(std::make_shared<SoftMesh>(SoftMesh::Borrow(buffer, view)), shader);
}

// Scans are often one face of millions of triangles.
void SoftDrawQueue::AddFace(const Mesh& mesh, const Shader& shader) {
  if (!mesh->isBorrowed) _ownFloats += 3 * (mesh->pointCount + mesh->normalCount);
  const auto add = [&](const Mesh& face) {
    Add(nullptr, face, shader, face->face.GetIndexCount() / 3 + 1);
    // Set after Add, which may have finished and emptied the queue; then nothing is borrowed any
    // more.
    _borrows |= mesh->isBorrowed && !_items.empty();
  };
  if (mesh->face.GetIndexCount() <= SoftMesh::PieceSize) return add(mesh);
  struct Piece : SoftMesh {
    Mesh whole;
  };
  // Found once for the whole face, as pieces that judged by themselves might differ along their
  // seams.
  const bool isSmooth = SoftMesh::IsSmooth(
      {mesh->face, {mesh->points, 3 * mesh->pointCount}, {mesh->normals, 3 * mesh->normalCount}});
  mesh->ForEachPiece([&](const QORViz3DFaceView& face) {
    const auto piece = std::make_shared<Piece>(Piece{*mesh, mesh});
    piece->face = face, piece->isSmooth = isSmooth;
    add(piece);
  });
}

void SoftDrawQueue::AddFace(std::span<const float> points, std::span<const uint32_t> corners) {
  if (corners.empty() || _raster.ShowsNothing()) return;
  // Must come before the points are stored: if Add found parts waiting, it would finish, and Drop
  // would clear the new points too.
  if (!CanSortFaces()) FinishParts();
  // Offsets rather than pointers, as the vectors may move when they grow.
  const Triangles triangles{_points.size(), _corners.size(), static_cast<unsigned>(points.size() / 3),
                            static_cast<unsigned>(corners.size() / 3)};
  _points.insert(_points.end(), points.begin(), points.end());
  _corners.insert(_corners.end(), corners.begin(), corners.end());
  _ownFloats += points.size();
  Add(nullptr, triangles, {}, triangles.count + 1);
}

void SoftDrawQueue::AddFace(const Source& source, size_t triangleCount) {
  Add(nullptr, source, {}, triangleCount + 1);
  _borrows |= !_items.empty();
}

// A pixel takes a shader about as long as a triangle the geometry. It only matters until the effort is worth
// it, and once for the faces of a part.
size_t SoftDrawQueue::CountShadedPixels(const QORVizVertexBuffer* buffer, const Shape& shape) const {
  if (_work >= LeastWork) return 0;
  const Mesh* const mesh = std::get_if<Mesh>(&shape);
  // A further face on the same buffer with the same model was counted with the one before.
  if (!mesh && !_items.empty() && _items.back().buffer == buffer &&
      _modelNumber == _geometry.GetModelNumber())
    return 0;
  // A scan is worth it. To look at all its points for each of its pieces would take longer than to draw it.
  const size_t pointCount = mesh ? (*mesh)->pointCount : buffer->GetNumberOfVertices();
  // 49152 points, three for each of 16384 triangles, are taken to be worth it without projecting
  // any.
  if (pointCount >= 3 * LeastWork) return LeastWork;
  const float* const points = mesh ? (*mesh)->points : buffer->GetVerticesReadOnly();
  return std::min(_geometry.CountPixels(points, pointCount), LeastWork);
}

// A run may be longer than what one processor takes at a time.
void SoftDrawQueue::AddFace(const QORVizVertexBuffer& buffer, SoftTriangleRun run, const Shader& shader) {
  while (!run.indices.empty()) {
    const SoftTriangleRun part = run.TakeFirst(3 * GroupWork);
    Add(&buffer, part, shader, part.indices.size() / 3 + 1);
  }
}

// Those of a part come one after the other.
void SoftDrawQueue::AddEdge(const QORVizVertexBuffer& buffer, const SoftEdgeIndices& edge) {
  if (edge.count < 2) return;
  // As with the points of faces, parts have to go before _edges grows, or Drop would clear the new
  // edge.
  FinishParts();
  _edges.push_back(edge);
  // Edges holds a start and a count into _edges, so this one can join the last item only because
  // its entry follows directly.
  if (Edges* const last = GetLast<Edges>(); last && _items.back().buffer == &buffer) {
    ++last->count;
    Extend(edge.count);
  } else {
    Add(&buffer, Edges{_edges.size() - 1, 1}, {}, edge.count);
  }
}

void SoftDrawQueue::AddSymbol(const float* point, const SoftSymbol::Runs& runs, uint32_t color,
                              uint32_t background) {
  FinishParts();
  _marked.push_back({{point[0], point[1], point[2]}, color});
  if (Points* const last = GetLast<Points>(); last && last->runs == runs && last->background == background) {
    ++last->count;
    Extend(1);
  } else {
    Add(nullptr, Points{_marked.size() - 1, 1, runs, background}, {}, 1);
  }
}

void SoftDrawQueue::AddPicture(const Picture& picture, size_t pixelCount) {
  // So a picture of 640 pixels counts as 640 / 32 + 1 = 21 triangles.
  constexpr size_t PixelsPerTriangle = 32;
  Add(nullptr, picture, {}, pixelCount / PixelsPerTriangle + 1);
}

void SoftDrawQueue::AddParts(const SoftParts& parts, uint32_t run, size_t faceCount) {
  constexpr size_t TrianglesPerFace = 16;
  Add(nullptr, Parts{&parts, run, true}, {}, faceCount * TrianglesPerFace);
}

void SoftDrawQueue::AddLines(const SoftParts& parts, uint32_t run, size_t lineCount) {
  constexpr size_t SegmentsPerLine = 4;
  Add(nullptr, Parts{&parts, run, false}, {}, lineCount * SegmentsPerLine);
}

// Ends a line whose points were put into _points from first on. A lone point makes no line and is
// taken off again. Parts must be finished before the first point is stored, since Add would finish
// them here and lose the points.
void SoftDrawQueue::EndLine(size_t first, int kind) {
  const size_t count = (_points.size() - first) / 3;
  if (count > 1)
    Add(nullptr, Line{first, static_cast<int>(count), kind}, {}, count);
  else
    _points.resize(first);
}

void SoftDrawQueue::Add(const QORVizVertexBuffer* buffer, const Shape& shape, const Shader& shader,
                        size_t work) {
  if (_raster.ShowsNothing()) return;
  if (shader) work += CountShadedPixels(buffer, shape);
  const Parts* const parts = std::get_if<Parts>(&shape);
  const bool isParts = parts && parts->canSort;
  const bool isFace = std::holds_alternative<const QORViz3DFace*>(shape) ||
                      std::holds_alternative<SoftTriangleRun>(shape) || std::holds_alternative<Mesh>(shape) ||
                      std::holds_alternative<Triangles>(shape) || std::holds_alternative<Source>(shape);
  // Whatever else there is keeps its order.
  const bool canSort = isParts || (isFace && !shader && CanSortFaces());
  // Keeps the rule that parts wait only together with items that can be sorted. Parts that follow
  // a line finish it first, and so does a line after parts; faces that can be sorted may join
  // them. Without parts, an ordered item merely turns sorting off for what waits.
  if (isParts ? !_canSort : _hasParts && !canSort) Finish();
  _canSort &= canSort;
  _hasParts |= isParts;
  _borrows |= buffer || parts;
  if (_items.empty()) {
    _raster.SetWaiting(this);
    _exceptionsBefore = std::uncaught_exceptions();
  }
  if (_models.empty() || _modelNumber != _geometry.GetModelNumber()) {
    _modelNumber = _geometry.GetModelNumber();
    _models.push_back(_geometry.GetModel());
  }
  // Compared with the last one only: items in a row share an entry, and a look that returns later
  // gets a new one.
  if (_looks.empty() || _looks.back() != _geometry.GetLook()) _looks.push_back(_geometry.GetLook());
  // In place, as there may be a million of them in a frame.
  _items.emplace_back(buffer, shape, shader, static_cast<uint32_t>(_models.size() - 1),
                      static_cast<uint32_t>(_looks.size() - 1), work);
  // May finish the queue at once, so the new item can be gone when Add returns.
  AddWork(work);
}

void SoftDrawQueue::AddWork(size_t work) {
  _work += work;
  // What can be sorted is gathered up to 262144 items, whatever their work, so that near things
  // can hide far ones of a large scene. Otherwise 524288 triangles or 16384 items are enough to
  // start.
  const bool isFull =
      _canSort ? _items.size() >= MostSortedItems : _work >= MostWork || _items.size() >= MostItems;
  if (isFull || _ownFloats >= MostOwnFloats) Finish();
}

void SoftDrawQueue::Finish() {
  _raster.SetWaiting(nullptr);
  // Its destructor empties the queue on each way out, also when drawing throws.
  const struct Emptying {
    SoftDrawQueue& queue;
    ~Emptying() { queue.Drop(); }
  } emptying{*this};
  if (std::uncaught_exceptions() > _exceptionsBefore) return;  // the frame is given up
  _order.resize(_items.size());
  std::iota(_order.begin(), _order.end(), 0);
  const bool isWorthIt = _work >= LeastWork && _raster.HasBands();
  // If the raster has bands, 600000 triangles of sortable faces are sorted, 300000 are spread in
  // the order they came, and 10000 are drawn by this thread alone; the limits are 524288 and
  // 16384. Parts are sorted from the lower limit on.
  if (isWorthIt && (_hasParts || (_canSort && _work > MostWork))) {
    SortFromNearToFar();
    _raster.SetAnyOrder(true);
    SpreadFromNearToFar();
  } else if (isWorthIt) {
    Spread();
  } else if (!_items.empty()) {
    DrawItems(0, _items.size(), nullptr);
  }
}

void SoftDrawQueue::Drop() {
  _raster.SetWaiting(nullptr);
  _raster.SetAnyOrder(false);
  _order.clear();
  _items.clear();
  _canSort = true;
  _hasParts = false;
  _models.clear();
  _looks.clear();
  _edges.clear();
  _marked.clear();
  _points.clear();
  _corners.clear();
  _work = _ownFloats = 0;
  _borrows = false;
}

void SoftDrawQueue::DrawItems(size_t first, size_t last, SoftBands::Group* group) {
  Worker& worker = _workers.local();
  worker.Begin(*this, group);
  for (const uint32_t number : std::span(_order).subspan(first, last - first)) {
    const Item& item = _items[number];
    if (!std::holds_alternative<Parts>(item.shape)) worker.SetUp(*this, item);
    // The place in _items, not in the sorted order: the Painter finds the item by it.
    if (group) group->item = number;
    std::visit([&](const auto& shape) { Draw(shape, item, worker.geometry, group); }, item.shape);
  }
}

void SoftDrawQueue::Draw(const QORViz3DFace* face, const Item& item, SoftGeometry& geometry,
                         SoftBands::Group*) {
  QORViz3DFaceView view;
  if (!geometry.IsHidden(*item.buffer, false) && face->GetView(view))
    geometry.DrawFace(*item.buffer, view, item.shader.get());
}

void SoftDrawQueue::Draw(const SoftTriangleRun& run, const Item& item, SoftGeometry& geometry,
                         SoftBands::Group*) {
  if (!geometry.IsHidden(*item.buffer, false)) geometry.DrawFace(*item.buffer, run, item.shader.get());
}

void SoftDrawQueue::Draw(const Mesh& mesh, const Item& item, SoftGeometry& geometry, SoftBands::Group*) {
  geometry.DrawFace(*mesh, item.shader.get());
}

void SoftDrawQueue::Draw(const Triangles& triangles, const Item&, SoftGeometry& geometry, SoftBands::Group*) {
  SoftMesh mesh;
  mesh.points = _points.data() + triangles.firstPoint;
  mesh.pointCount = triangles.pointCount;
  mesh.face.packed = true;
  mesh.face.indices[QORViz3DFaceView::Triangles] = &_corners[triangles.firstCorner];
  mesh.face.count[QORViz3DFaceView::Triangles] = triangles.count;
  geometry.DrawFace(mesh);
}

void SoftDrawQueue::Draw(const Source& source, const Item&, SoftGeometry& geometry, SoftBands::Group*) {
  if (const Mesh mesh = source.make(source)) geometry.DrawFace(*mesh);
}

void SoftDrawQueue::Draw(const Parts& parts, const Item&, SoftGeometry& geometry, SoftBands::Group*) {
  parts.parts->Draw(parts.run, geometry);
  Worker& worker = _workers.local();
  // SetUp was skipped for parts, and the geometry may hold a model and look of theirs now, so the
  // next item has to set both.
  worker.model = worker.look = None;
}

void SoftDrawQueue::Draw(const Edges& edges, const Item& item, SoftGeometry& geometry, SoftBands::Group*) {
  if (geometry.IsHidden(*item.buffer, true)) return;
  for (const SoftEdgeIndices& edge : std::span(_edges).subspan(edges.first, edges.count))
    geometry.DrawLine(*item.buffer, edge.count, QORLineOpen, edge);
}

void SoftDrawQueue::Draw(const Line& line, const Item&, SoftGeometry& geometry, SoftBands::Group*) {
  geometry.DrawLine(&_points[line.first], line.count, line.kind);
}

void SoftDrawQueue::Draw(const Points& points, const Item&, SoftGeometry& geometry, SoftBands::Group* group) {
  for (const Point& point : std::span(_marked).subspan(points.first, points.count)) {
    // The bare pointer to the runs holds because Finish drops the items only after the bands are
    // drawn.
    SoftBands::Symbol symbol{{}, point.color, points.background, points.runs.get()};
    if (!geometry.Project(point.at, symbol.at)) continue;
    symbol.at.z -= _raster.GetPull(symbol.at, symbol.at, geometry.GetLook().lineStyle);
    if (group)
      group->Take(symbol);
    else
      SoftBands::Draw(_raster, symbol);
  }
}

void SoftDrawQueue::Draw(const Picture& picture, const Item&, SoftGeometry&, SoftBands::Group* group) {
  if (group)
    group->Take(*picture);
  else
    picture->Draw(_raster, picture->GetRows());
}

// Tells how the triangles of a band are painted.
class SoftDrawQueue::Painter {
 public:
  // Takes the worker of the thread that makes it, so it must be used on that thread.
  explicit Painter(SoftDrawQueue& queue) : _queue(queue), _worker(queue._workers.local()) {
    _worker.Begin(queue, nullptr);
  }

  const SoftRaster::Paint& operator()(const SoftBands::Triangle& triangle, const SoftBands::Group& group) {
    // With shades, color is the number of a surface in the group, not a colour. The table is
    // looked up again only when the surface changes.
    const SoftSurface* const surface = triangle.hasShades ? &group.GetSurface(triangle.color) : nullptr;
    if (surface && surface != _surface) _shades = _worker.shades.Get(*surface), _surface = surface;
    _paint.shades = surface ? _shades : nullptr;
    _paint.color = triangle.color;
    _paint.nearer = triangle.nearer;
    _paint.turn = triangle.turn;
    _paint.plane = group.GetSheet(triangle.sheet);
    _paint.number = static_cast<int32_t>(triangle.item + 1);
    return _paint;
  }
  const SoftRaster::Paint& operator()(const SoftBands::ShadedTriangle& triangle, const SoftBands::Group&) {
    const bool isSmooth = triangle.corners.isSmooth;
    // _shadedItem starts as None, so the first triangle sets this up. Later ones of the same item
    // and smoothness only begin anew with their corners.
    if (_shadedItem != triangle.item || _isSmooth != isSmooth) {
      _shadedItem = triangle.item;
      _isSmooth = isSmooth;
      const Item& item = _queue._items[_shadedItem];
      _worker.SetUp(_queue, item);
      const auto* const listed = std::get_if<const QORViz3DFace*>(&item.shape);
      const Mesh* const mesh = std::get_if<Mesh>(&item.shape);
      SoftGeometry& geometry = _worker.geometry;
      _face.emplace(geometry, *item.shader,
                    mesh ? geometry.BeginFace(**mesh, isSmooth)
                         : geometry.BeginFace(*item.buffer, listed ? (*listed)->GetNormalReadOnly() : nullptr,
                                              isSmooth));
      // Points into this object, so a Painter mustn't be moved once it has been used.
      _shadedPaint.painter = &*_face;
      _shadedPaint.nearer = geometry.GetLook().facesNearer;
      _shadedPaint.plane = geometry.GetSheet();
    }
    _shadedPaint.turn = triangle.turn;
    _face->Begin(triangle.corners);
    return _shadedPaint;
  }

 private:
  SoftDrawQueue& _queue;
  Worker& _worker;
  SoftRaster::Paint _paint, _shadedPaint;
  const SoftSurface* _surface = nullptr;
  SoftShadeTable* _shades = nullptr;  // of the surface
  uint32_t _shadedItem = None;
  bool _isSmooth = false;
  std::optional<SoftGeometry::ShadedFace> _face;
};

// To the first point.
float SoftDrawQueue::GetDistance(const Item& item) const {
  if (const Parts* const parts = std::get_if<Parts>(&item.shape))
    return parts->parts->GetDistance(parts->run, _geometry);
  // Only faces come this far, as other shapes turn sorting off; so in the last case there is a
  // buffer.
  const float* point;
  if (const Mesh* const mesh = std::get_if<Mesh>(&item.shape))
    point = (*mesh)->pointCount == 0 ? nullptr : (*mesh)->points;
  else if (const Source* const source = std::get_if<Source>(&item.shape))
    point = source->place;
  else if (const Triangles* const triangles = std::get_if<Triangles>(&item.shape))
    point = triangles->pointCount == 0 ? nullptr : &_points[triangles->firstPoint];
  else
    point = item.buffer->GetNumberOfVertices() == 0 ? nullptr : item.buffer->GetVerticesReadOnly();
  return _geometry.GetDistance(_models[item.model], point);
}

// What lies in front hides most of a large scene, and faces that are hidden as a whole cost next to nothing.
void SoftDrawQueue::SortFromNearToFar() {
  // The distance in the upper half; those that lie behind the eye come first, in any order that is always the
  // same.
  _keys.resize(_items.size());
  constexpr size_t Block = 1024;
  QORParallelFor((_items.size() + Block - 1) / Block, [&](size_t block) {
    for (size_t i = block * Block; i != std::min((block + 1) * Block, _items.size()); ++i) {
      const float distance = GetDistance(_items[i]);
      // Bits of floats that aren't negative sort like the floats: 1 is 0x3F800000, 2 is
      // 0x40000000. NaN fails the comparison and becomes 0. The number in the lower half settles
      // ties by the order of adding.
      _keys[i] = uint64_t{std::bit_cast<uint32_t>(distance > 0 ? distance : 0.0f)} << 32 | i;
    }
  });
  QORParallelSort(_keys);
  std::ranges::transform(_keys, _order.begin(), [](uint64_t key) { return static_cast<uint32_t>(key); });
}

// Each processor takes the next ones until it has many triangles that may show: of what is hidden, all of a
// large scene goes by at once.
void SoftDrawQueue::SpreadFromNearToFar() {
  constexpr size_t GroupCount = MostSortedWork / GroupWork, Step = 4;
  Storage::Loan loan(*_storage, GroupCount);
  const std::span groups(loan.GetGroups(), GroupCount);
  for (std::atomic<size_t> next = 0; next < _order.size();) {
    QORParallelFor(GroupCount, [&](size_t i) {
      // Also needed for a group that gets no item in the last round, or it would still hold the
      // triangles of the round before.
      groups[i].Begin(_raster);
      while (groups[i].GetTriangleCount() < GroupWork) {
        // Threads may push the counter past the end; the check below and the outer loop take that
        // as finished. A group can exceed GroupWork by what its last four items bring.
        const size_t first = next.fetch_add(Step);
        if (first >= _order.size()) break;
        DrawItems(first, std::min(first + Step, _order.size()), &groups[i]);
      }
    });
    // Painted before the next round, whose items lie farther away and may then be found hidden.
    SoftBands::Draw(_raster, groups, [this] { return Painter(*this); });
  }
}

// So much at a time.
void SoftDrawQueue::Spread() {
  for (size_t first = 0, last = 0; first != _order.size(); first = last) {
    // The sum is checked before an item is added, so at least one goes each time, however large.
    // Works of 300000, 300000 and 100000 make two turns: the first two items, then the third.
    for (size_t work = 0; last != _order.size() && work < MostWork; ++last) work += _items[_order[last]].work;
    Spread(first, last);
  }
}

void SoftDrawQueue::Spread(size_t first, size_t last) {
  std::vector<size_t> firstItems;
  // Starts full so that the first item opens a group. Were GroupWork 100, items of 60, 60 and 50
  // would make two groups, the second beginning with the third item.
  for (size_t i = first, work = GroupWork; i != last; ++i) {
    if (work >= GroupWork) {
      firstItems.push_back(i);
      work = 0;
    }
    work += _items[_order[i]].work;
  }
  Storage::Loan loan(*_storage, firstItems.size());
  const std::span groups(loan.GetGroups(), firstItems.size());
  firstItems.push_back(last);
  // Each group takes an unbroken run of items, and the groups follow one another in the same way,
  // so the order survives although threads fill them at the same time.
  QORParallelFor(groups.size(), [&](size_t i) {
    groups[i].Begin(_raster);
    DrawItems(firstItems[i], firstItems[i + 1], &groups[i]);
  });
  SoftBands::Draw(_raster, groups, [this] { return Painter(*this); });
}
