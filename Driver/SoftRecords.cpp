/*
 * Picks stretches of plain records out of a display list and has them drawn later, run by run.
 * Take lets Measure find how far the plain records reach, then walks them again, cuts them into
 * runs and hands the number of each to the queue. A run notes the attributes, look, buffer and
 * model in force at its first record, so GetDistance and Draw can replay it alone. Matrices are
 * only linked by then; Reader multiplies them. Runs point into the arrays of the list, which
 * therefore have to last until the queue has finished, and only then may Forget be called.
 */
#include "SoftRecords.h"

#include <algorithm>
#include <ranges>
#include <utility>

#include "SoftDrawQueue.h"
#include "SoftEdgeIndices.h"
#include "SoftMesh.h"
#include "SoftState.h"
#include "culling/QORDisplayListRecord.h"
#include "drawing/QORDrawRender.h"
#include "mesh/QORViz3DFace.h"
#include "mesh/QORVizVertexBuffer.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QOR3DLineGP.h"
#include "surfacic/QORServesAnyThread.h"

namespace {

constexpr int LeastParts = 8;    // that are worth a run
constexpr int PartsPerRun = 16;  // few enough for the caches, and for an order from near to far
constexpr int LinesPerRun = 128;
constexpr size_t MostLargeFaces = 1 << 12;  // that are remembered
constexpr uint32_t None = 0xFFFFFFFF;

// Asks for one address in every 64 bytes: two for 128 bytes, five for 320. A prefetch never
// faults, so null needs no test.
void Fetch(const void* value, int size) {
  constexpr int CacheLine = 64;
  for (int i = 0; i < size; i += CacheLine) __builtin_prefetch(static_cast<const char*>(value) + i);
}

const QOR3DFaceGP& ToFace(const void* value) {
  return *static_cast<const QOR3DFaceGP*>(value);
}

const QOR3DEdgeGP& ToEdge(const void* value) {
  return *static_cast<const QOR3DEdgeGP*>(value);
}

const QORImposedLook& ToImposedLook(const void* value) {
  return *static_cast<const QORImposedLook*>(value);
}

bool IsLine(int opcode) {
  return opcode == QORDLOpcode::Edge3D || opcode == QORDLOpcode::VizEdge3D || opcode == QORDLOpcode::Line3D;
}

// These hold a buffer.
bool IsFaceGP(int opcode) {
  return opcode == QORDLOpcode::Face3D || opcode == QORDLOpcode::PlanarFace3D;
}

const QORViz3DFace& ToVizFace(const void* value) {
  return *static_cast<const QORViz3DFace*>(value);
}

// These may lie over the buffer that was set last.
const QORVizVertexBuffer* GetVertices(const QORViz3DFace& face, const QORVizVertexBuffer* last) {
  const QORVizVertexBuffer* const own = face.HasVertexBuffer() ? face.GetVertexBuffer() : nullptr;
  return own ? own : last;
}

// Null for what has none.
const QORVizVertexBuffer* GetVertices(int opcode, const void* value) {
  return IsFaceGP(opcode)                      ? ToFace(value).GetVertexBuffer()
         : opcode == QORDLOpcode::Edge3D       ? ToEdge(value).GetVertexBuffer()
         : opcode == QORDLOpcode::VertexBuffer ? static_cast<const QORVizVertexBuffer*>(value)
                                               : nullptr;
}

}  // namespace

void SoftPartLook::Set(const QORGraphicAttributeSet& attributes, const QORImposedLook& imposedOnPart,
                       SoftGeometry& geometry) const {
  SoftLook own = look;
  render->GetOwnColor(imposedOnPart.Apply(attributes), own.color);
  own.color[3] *= own.alphaFactor;
  if (HasLines())
    SoftState::SetLineColor(own, type, geometry);
  else
    SoftShading::SetPlainSurface(own, type, geometry);
}

// Follows the matrices of a run, from the outermost one down.
class SoftRecords::Reader {
 public:
  // Counts the levels outwards up to the entry without a matrix, whose outer is the number of a
  // root, then fills them from the back. For B inside A the slots are root, A and B, which the
  // last loop turns into root, A * root and B * A * root.
  Reader(const SoftRecords& records, uint32_t number) {
    size_t depth = 1;
    for (uint32_t i = number; records._models[i].matrix; i = records._models[i].outer) ++depth;
    _models.reserve(depth + 2);
    _models.resize(depth);
    for (; records._models[number].matrix; number = records._models[number].outer)
      _models[--depth] = SoftMatrix(*records._models[number].matrix);
    _models[0] = records._roots[records._models[number].outer];
    for (size_t i = 1; i < _models.size(); ++i) _models[i] = _models[i] * _models[i - 1];
  }

  void Push(const void* matrix) {
    _models.push_back(SoftMatrix(*static_cast<const QOR4x4Matrix*>(matrix)) * GetModel());
  }
  // A run may pop matrices that were open before it began, which is why the constructor keeps
  // every level and not just the product. The root stays, since Measure ends at a pop without its
  // push.
  void Pop() { _models.pop_back(); }
  const SoftMatrix& GetModel() const { return _models.back(); }

 private:
  std::vector<SoftMatrix> _models;
};

// Up to where as many matrices were popped as pushed. What begins before a matrix that stays open ends there,
// too: in deep scenes nobody looks through all that is below it again for each level.
int SoftRecords::Measure(const int* opcodes, void* const* values, int count, const SoftPartLook& look) {
  // The end of the arrays identifies the list. Calls further on in the same list have the same end
  // and can use the open matrices found before; with another end these are stale.
  if (std::exchange(_end, opcodes + count) != opcodes + count) _open.clear();
  // Addresses fall from the innermost matrix outwards, so the reversed search finds the first open
  // one from here on. If it is 40 records ahead, only 40 are looked at; if it is this very record,
  // nothing is taken.
  const auto open =
      std::ranges::find_if(_open | std::views::reverse, [=](const int* matrix) { return matrix >= opcodes; });
  if (open != _open.rend()) count = static_cast<int>(*open - opcodes);
  if (count == 0) return 0;

  const bool isBelowMatrix = opcodes[0] == QORDLOpcode::PushMatrix;
  // The list sets a face of a host's class apart from what comes before it, but not from what follows.
  if (!isBelowMatrix && !QORServesAnyThread(&ToFace(values[0]))) return 0;
  int i = 0, depth = 0, partCount = 0, end = 0;
  for (; i < count; ++i) {
    // In this switch, continue accepts a record, while break, or an opcode without a case, leads
    // to the break behind the switch, which ends the scan.
    switch (opcodes[i]) {
      case QORDLOpcode::PushMatrix:
        ++depth;
        continue;
      case QORDLOpcode::PopMatrix:
        if (--depth > 0) continue;
        if (depth < 0) break;
        if (isBelowMatrix) end = i + 1;
        continue;
      case QORDLOpcode::Face3D:
      case QORDLOpcode::PlanarFace3D:
      case QORDLOpcode::VizFace3D:
      case QORDLOpcode::Edge3D:
      case QORDLOpcode::VizEdge3D:
      case QORDLOpcode::Line3D:
        if (look.HasLines() != IsLine(opcodes[i])) break;
        if (!_largeFaces.empty() && _largeFaces.contains(values[i])) break;
        // The last face is counted but not taken, so that a face still follows what is taken: of
        // nine such faces in a row eight are taken, and end is 8.
        if (!isBelowMatrix && depth == 0 && opcodes[i] == QORDLOpcode::Face3D) end = i;
        ++partCount;
        continue;
      case QORDLOpcode::Attribute: {
        const QORGraphicAttributeSet attributes(QORDLValue::ToUnsigned(values[i]), 0);
        // The colour has to stand right before its attributes, as Take and Draw read it at i - 1.
        // Highlights and other line styles end the scan because all runs share one look, in which
        // only the colour changes.
        if (opcodes[i - 1] == QORDLOpcode::AttributeColor && !IsHighlighted(attributes) &&
            (!look.HasLines() || HaveSameLines(attributes, look.look.attributes)))
          continue;
        break;
      }
      case QORDLOpcode::ImposedLook:
        if (IsPlain(ToImposedLook(values[i]))) continue;
        break;
      case QORDLOpcode::AttributeColor:
      case QORDLOpcode::VertexBuffer:
      case QORDLOpcode::Inside:
        continue;
      case QORDLOpcode::PolygonMode:  // it is off
        if (!values[i]) continue;
    }
    break;
  }
  if (partCount < LeastParts) return 0;
  if (end != 0 || depth <= 0) return end;
  _open.clear();
  // The scan stopped below matrices that it never saw closed. On the way back each pop cancels the
  // nearest push before it that is still unmatched: after push A, push B, pop, push C the list is
  // C, A, and a later call that starts at B looks no further than C.
  for (int closed = 0; i-- > 0;) {
    if (opcodes[i] == QORDLOpcode::PopMatrix) ++closed;
    if (opcodes[i] != QORDLOpcode::PushMatrix) continue;
    if (closed == 0)
      _open.push_back(opcodes + i);
    else
      --closed;
  }
  return 0;
}

// The model of the level of matrices that is open.
uint32_t SoftRecords::GetModel() {
  // Levels get a number only when a run begins below them. The outermost one has its number from
  // Take, so this search ends, and the next loop numbers the rest from the outside in.
  size_t known = _levels.size() - 1;
  while (_levels[known].model == None) --known;
  for (; known + 1 != _levels.size(); ++known) {
    const uint32_t outer = _levels[known].model;
    _models.push_back({_levels[known + 1].matrix, outer});
    _levels[known + 1].model = static_cast<uint32_t>(_models.size() - 1);
  }
  return _levels.back().model;
}

int SoftRecords::Take(const int* opcodes, void* const* values, int count, const SoftPartLook& look,
                      const SoftMatrix& model) {
  const int end = Measure(opcodes, values, count, look);
  if (end == 0) return 0;
  _lastVertexBuffer = nullptr;
  _lastImposedLook = nullptr;
  _looks.push_back(look);
  _roots.push_back(model);
  _models.push_back({nullptr, static_cast<uint32_t>(_roots.size() - 1)});
  _levels.assign(1, {nullptr, static_cast<uint32_t>(_models.size() - 1)});
  QORGraphicAttributeSet attributes = look.look.attributes;
  const QORVizVertexBuffer* buffer = look.render->GetCurrentVertexBuffer();
  Run run{};
  const int mostParts = look.HasLines() ? LinesPerRun : PartsPerRun;
  // Starts as if a run were full, so that the first push or part opens one; finish does nothing
  // while there is none.
  int partCount = mostParts;
  const auto finish = [&](int last) {
    if (!run.opcodes) return;
    run.count = static_cast<int>(opcodes + last - run.opcodes);
    _runs.push_back(run);
    const auto number = static_cast<uint32_t>(_runs.size() - 1);
    look.HasLines() ? _queue.AddLines(*this, number, partCount) : _queue.AddParts(*this, number, partCount);
  };
  // Called only at a push or a part. Colours between two runs therefore go to the older one, and
  // the new run starts with the state they leave behind. Of 40 faces in a row the runs get 16, 16
  // and 8.
  const auto beginNextRun = [&](int first) {
    if (partCount < mostParts) return;
    finish(first);
    run = {opcodes + first, values + first,   0,     GetModel(), static_cast<uint32_t>(_looks.size() - 1),
           attributes,      _lastImposedLook, buffer};
    partCount = 0;
  };
  for (int i = 0; i < end; ++i) {
    switch (opcodes[i]) {
      case QORDLOpcode::PushMatrix:
        // Before the level is added, because the run replays this push itself; with the matrix in
        // its model as well it would apply twice.
        beginNextRun(i);
        _levels.push_back({static_cast<const QOR4x4Matrix*>(values[i]), None});
        break;
      case QORDLOpcode::PopMatrix:
        _levels.pop_back();
        break;
      case QORDLOpcode::Face3D:
      case QORDLOpcode::PlanarFace3D:
      case QORDLOpcode::VizFace3D:
      case QORDLOpcode::Edge3D:
      case QORDLOpcode::VizEdge3D:
      case QORDLOpcode::Line3D:
        beginNextRun(i);
        ++partCount;
        break;
      case QORDLOpcode::VertexBuffer:
        buffer = _lastVertexBuffer = static_cast<QORVizVertexBuffer*>(values[i]);
        break;
      case QORDLOpcode::ImposedLook:
        _lastImposedLook = &ToImposedLook(values[i]);
        break;
      case QORDLOpcode::Attribute:
        attributes = {QORDLValue::ToUnsigned(values[i]), QORDLValue::ToUnsigned(values[i - 1])};
        break;
    }
  }
  finish(end);
  _lastAttributes = attributes;
  return end;
}

// This may also empty the set of large faces, and clearing a tbb set must not overlap with the
// inserts that Draw makes on other threads.
void SoftRecords::Forget() {
  _runs.clear();
  _models.clear();
  _roots.clear();
  _looks.clear();
  _open.clear();
  // Most of so many are gone, or there are enough for each processor to draw its own.
  if (_largeFaces.size() > MostLargeFaces) _largeFaces.clear();
}

// The first face with vertices stands for the whole run, under the matrices and the buffer that
// the records before it set. A run without one, such as a run of lines, answers 0.
float SoftRecords::GetDistance(uint32_t number, const SoftGeometry& geometry) const {
  const Run& run = _runs[number];
  Reader reader(*this, run.model);
  const QORVizVertexBuffer* last = run.buffer;
  for (int i = 0; i < run.count; ++i) {
    if (run.opcodes[i] == QORDLOpcode::PushMatrix) reader.Push(run.values[i]);
    if (run.opcodes[i] == QORDLOpcode::PopMatrix) reader.Pop();
    if (run.opcodes[i] == QORDLOpcode::VertexBuffer)
      last = static_cast<const QORVizVertexBuffer*>(run.values[i]);
    const bool isVizFace = run.opcodes[i] == QORDLOpcode::VizFace3D;
    if (!isVizFace && !IsFaceGP(run.opcodes[i])) continue;
    const QORVizVertexBuffer* const buffer =
        isVizFace ? GetVertices(ToVizFace(run.values[i]), last) : ToFace(run.values[i]).GetVertexBuffer();
    if (buffer && buffer->GetNumberOfVertices() != 0)
      return geometry.GetDistance(reader.GetModel(), buffer->GetVerticesReadOnly());
  }
  return 0;
}

// Parts lie anywhere in memory: all of a run are asked for before the first one is needed.
void SoftRecords::FetchRun(const Run& run) {
  // Three passes, each reading what the one before has asked for: the objects, their buffers and
  // the start of the vertices. Going part by part would wait for each in turn.
  constexpr int ObjectSize = 128, FirstVertices = 320;
  const auto forEachBuffer = [&run](auto&& visit) {
    for (int i = 0; i < run.count; ++i)
      if (const QORVizVertexBuffer* const buffer = GetVertices(run.opcodes[i], run.values[i])) visit(*buffer);
  };
  for (int i = 0; i < run.count; ++i) {
    if (IsFaceGP(run.opcodes[i]) || run.opcodes[i] == QORDLOpcode::VizFace3D || IsLine(run.opcodes[i]) ||
        run.opcodes[i] == QORDLOpcode::PushMatrix)
      Fetch(run.values[i], ObjectSize);
  }
  forEachBuffer([](const QORVizVertexBuffer& buffer) { Fetch(&buffer, ObjectSize); });
  forEachBuffer([](const QORVizVertexBuffer& buffer) { Fetch(buffer.GetVerticesReadOnly(), FirstVertices); });
}

void SoftRecords::DrawFace(const void* record, const QORViz3DFace& face, const QORVizVertexBuffer& buffer,
                           SoftGeometry& geometry) const {
  QORViz3DFaceView view;
  if (!face.GetView(view)) return;
  // It is still drawn here this time, but the next Measure stops at it. The key has to be the
  // value in the list, which for a GP is not the face itself.
  if (view.GetIndexCount() > SoftMesh::PieceSize) _largeFaces.insert(record);
  geometry.DrawFace(buffer, view);
}

void SoftRecords::Draw(uint32_t number, SoftGeometry& geometry) const {
  const Run& run = _runs[number];
  FetchRun(run);
  const SoftPartLook& look = _looks[run.look];
  geometry.SetLook(look.geometryLook);
  Reader reader(*this, run.model);
  QORGraphicAttributeSet attributes = run.attributes;
  const QORImposedLook* imposed = run.imposed ? run.imposed : &look.imposed;
  const QORVizVertexBuffer* last = run.buffer;
  bool isModelSet = false, isLookSet = false;
  const QORVizVertexBuffer* tested = nullptr;  // under this model
  bool isHidden = false;
  // False for what nobody sees. A part has its edges over one buffer.
  const auto setUp = [&](const QORVizVertexBuffer* buffer) {
    // The model goes first because the test for hidden parts uses it, and a new one makes the last
    // answer void. The look goes last, since hidden parts do not need it. Twenty edges in a row
    // over one buffer cost one test.
    if (!std::exchange(isModelSet, true)) geometry.SetModel(reader.GetModel()), tested = nullptr;
    if (buffer && std::exchange(tested, buffer) != buffer)
      isHidden = geometry.IsHidden(*buffer, look.HasLines());
    if (buffer && isHidden) return false;
    if (!std::exchange(isLookSet, true)) look.Set(attributes, *imposed, geometry);
    return true;
  };
  for (int i = 0; i < run.count; ++i) {
    void* const value = run.values[i];
    switch (run.opcodes[i]) {
      case QORDLOpcode::PushMatrix:
        reader.Push(value);
        isModelSet = false;
        break;
      case QORDLOpcode::PopMatrix:
        reader.Pop();
        isModelSet = false;
        break;
      case QORDLOpcode::Attribute:
        // A run begins at a push or a part, so a pair of colour and attributes is never cut apart
        // and i - 1 lies in the run.
        attributes = {QORDLValue::ToUnsigned(value), QORDLValue::ToUnsigned(run.values[i - 1])};
        isLookSet = false;
        break;
      case QORDLOpcode::ImposedLook:
        imposed = &ToImposedLook(value);
        isLookSet = false;
        break;
      case QORDLOpcode::VertexBuffer:
        last = static_cast<const QORVizVertexBuffer*>(value);
        break;
      case QORDLOpcode::VizFace3D: {
        const QORViz3DFace& face = ToVizFace(value);
        const QORVizVertexBuffer* const buffer = GetVertices(face, last);
        if (buffer && setUp(buffer)) DrawFace(value, face, *buffer, geometry);
        break;
      }
      case QORDLOpcode::VizEdge3D: {
        const QORViz3DEdge& edge = *static_cast<const QORViz3DEdge*>(value);
        if (!last || edge.IsSeam() || !setUp(last)) break;
        const SoftEdgeIndices indices(edge);
        geometry.DrawLine(*last, indices.count, QORLineOpen, indices);
        break;
      }
      case QORDLOpcode::PlanarFace3D:
      case QORDLOpcode::Face3D: {
        const QOR3DFaceGP& gp = ToFace(value);
        const QORVizVertexBuffer* const buffer = gp.GetVertexBuffer();
        if (!buffer || !setUp(buffer)) break;
        // Nonzero afterwards if the primitive comes with a reference to give back, which must wait
        // until it has been drawn.
        int owned = 0;
        QORViz3DFace* const face = gp.GetVizPrimitive(owned);
        if (face) DrawFace(value, *face, *buffer, geometry);
        if (owned) face->Release();
        break;
      }
      case QORDLOpcode::Edge3D: {
        const QOR3DEdgeGP& gp = ToEdge(value);
        const QORVizVertexBuffer* const buffer = gp.GetVertexBuffer();
        if (!buffer || !setUp(buffer)) break;
        int owned = 0;
        QORViz3DEdge* const edge = gp.GetVizPrimitive(owned);
        if (edge && !edge->IsSeam()) {
          const SoftEdgeIndices indices(*edge);
          geometry.DrawLine(*buffer, indices.count, QORLineOpen, indices);
        }
        if (owned) edge->Release();
        break;
      }
      case QORDLOpcode::Line3D: {
        const float* points;
        int count, kind;
        static_cast<const QOR3DLineGP*>(value)->GetReadOnly(&points, &count, &kind);
        setUp(nullptr);
        if (points) geometry.DrawLine(points, count, kind);
      }
    }
  }
}
