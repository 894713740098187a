/*
 * Turns the records of a display list into parts that can be culled and drawn in groups. The
 * constructor reads the records once and looks for passages, runs of whole matrix levels that hold
 * nothing but plain records, and cuts their parts into groups. Rewind then has to come first, as
 * it places the boxes in the world. FindPassage, asked with rising record numbers, tells where a
 * passage starts, and Show queues its visible groups under run numbers. GetDistance and Draw take
 * these numbers, which hold until the next Rewind.
 */
#include "SoftBlockParts.h"

#include <algorithm>
#include <unordered_map>
#include <utility>

#include "SoftDrawQueue.h"
#include "SoftEdgeIndices.h"
#include "SoftMesh.h"
#include "SoftStreams.h"
#include "culling/QORDisplayListRecord.h"
#include "drawinfo/vIndexBufferRange.h"
#include "mesh/QORViz3DFace.h"
#include "mesh/QORVizVertexBuffer.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QOR3DLineGP.h"
#include "surfacic/QORServesAnyThread.h"

namespace {

constexpr size_t LeastParts = 8;        // that are worth it
constexpr uint32_t PartsPerGroup = 16;  // few, for an order from near to far
// Draw has an array of this size for the parts it sees, so no group may be larger, whatever it is
// made of.
constexpr uint32_t LinesPerGroup = 128;
constexpr uint32_t None = 0xFFFFFFFF;

// Points are rows that stand before the matrix, so a perspective would show in the last column.
// Without one there is no division, and a moved box still bounds what it holds.
bool IsAffine(const SoftMatrix& model) {
  const auto& m = model.m;
  return m[0][3] == 0 && m[1][3] == 0 && m[2][3] == 0 && m[3][3] == 1;
}

// An unbounded one for what isn't affine.
SoftBox GetMoved(const SoftBox& box, const SoftMatrix& model) {
  if (IsAffine(model)) return box.GetMoved(model);
  SoftBox everything = box;
  // Infinite extents reach everywhere, so culling by the box doesn't drop a part whose true bounds
  // aren't known.
  std::ranges::fill(everything.half, HUGE_VAL);
  return everything;
}

}  // namespace

class SoftBlockParts::Reader {
 public:
  // The constructor does all the work and leaves its results in the block. A record that isn't
  // plain ends the passages that are open around it; those still open at the end are stored by the
  // last call.
  Reader(SoftBlockParts& block, const int* opcodes, void* const* values, int count)
      : _block(block), _opcodes(opcodes), _values(values) {
    for (_record = 0; _record < count; ++_record) {
      if (!Read(values[_record])) EndPassages();
    }
    EndPassages();
  }

 private:
  struct Level {
    const QOR4x4Matrix* matrix;
    uint32_t model;  // none until it is asked for
    int record;      // that began it
    uint32_t part;
    std::optional<Passage> passage;  // of what has ended within
  };

  // False for what isn't plain.
  bool Read(void* value) {
    switch (_opcodes[_record]) {
      case QORDLOpcode::PushMatrix:
        // Remembers this record and the number of parts so far, from which a passage that starts
        // with this level can be measured.
        _levels.push_back({static_cast<const QOR4x4Matrix*>(value), None, _record, CountParts(), {}});
        return true;
      case QORDLOpcode::PopMatrix:
        return Pop();
      case QORDLOpcode::AttributeColor:
      case QORDLOpcode::ShaderOption:
      case QORDLOpcode::Inside:
      case QORDLOpcode::GeomIndex:
        return true;
      case QORDLOpcode::PolygonMode:  // it is off
        return !value;
      case QORDLOpcode::Attribute:
        // The attributes count only if their colour is in the record just before. Otherwise
        // LooksPlain turns down what is drawn until a complete pair comes.
        _hasAttributes = _record > 0 && _opcodes[_record - 1] == QORDLOpcode::AttributeColor;
        if (_hasAttributes)
          _attributes = {QORDLValue::ToUnsigned(value), QORDLValue::ToUnsigned(_values[_record - 1])};
        return true;
      case QORDLOpcode::ImposedLook:
        // A part keeps just the number of its look in this list. The list starts with a null for
        // no look, so its last element can always be read.
        _block._imposedLooks.push_back(static_cast<const QORImposedLook*>(value));
        return true;
      case QORDLOpcode::VertexBuffer:
        _lastVertexBuffer = {static_cast<QORVizVertexBuffer*>(value), _record};
        return true;
      case QORDLOpcode::VertexAssembly:
        _lastAssembly = {static_cast<const vIVertexAssembly*>(value), _record};
        // Without an assembly the streams are empty, and a later SimpleDraw isn't plain.
        _streams = value ? SoftStreams::FindLasting(*_lastAssembly.first) : SoftStreams::Lasting();
        return true;
      case QORDLOpcode::SimpleDraw:
        return LooksPlain() && Add(*static_cast<const vIndexBufferRange*>(value));
      case QORDLOpcode::Face3D:
        return LooksPlain() && Add(*static_cast<const QOR3DFaceGP*>(value));
      case QORDLOpcode::Edge3D:
        return LooksPlain() && Add(*static_cast<const QOR3DEdgeGP*>(value));
      case QORDLOpcode::Line3D:
        return LooksPlain() && Add(*static_cast<const QOR3DLineGP*>(value));
      default:
        return false;
    }
  }

  bool LooksPlain() {
    const QORImposedLook* const imposed = _block._imposedLooks.back();
    if (!_hasAttributes || SoftRecords::IsHighlighted(_attributes) ||
        (imposed && !SoftRecords::IsPlain(*imposed)))
      return false;
    // The attributes are remembered even if the answer is no. Where lines change their look, only
    // the first draw with the new one isn't plain; the next compares equal again.
    const QORGraphicAttributeSet former = std::exchange(_drawn, _attributes);
    return !_block._hasLines || SoftRecords::HaveSameLines(former, _attributes);
  }

  bool Add(const vIndexBufferRange& range) {
    const bool isLines = range.primitive == vTopology_Lines || range.primitive == vTopology_LineStrip ||
                         range.primitive == vTopology_LineStrips,
               isFaces =
                   range.primitive >= vTopology_Triangles && range.primitive <= vTopology_TriangleStrips;
    if (!_streams.vertices || !(_block._hasLines ? isLines : isFaces)) return false;
    // Cuts the range to the indices there are: with 100 of them, a range of 20 from 90 keeps 10,
    // and one from 120 keeps none. That one must leave before the address of its first index is
    // taken.
    const size_t first = std::min<size_t>(range.first, _streams.indices.size()),
                 count = std::min<size_t>(range.count, _streams.indices.size() - first);
    if (count == 0) return true;
    if (isFaces && count > SoftMesh::PieceSize) return false;  // all processors draw it together
    const Shape shape = range.primitive == vTopology_Lines       ? Shape::Segments
                        : isLines                                ? Shape::LineStrips
                        : range.primitive == vTopology_Triangles ? Shape::Triangles
                                                                 : Shape::TriangleStrips;
    // The part keeps a bare pointer to the indices, so they have to outlast the block.
    return Add(shape, &_streams.indices[first], _streams.vertices, static_cast<uint32_t>(count));
  }

  // Hosts may have primitives of their own.
  bool Add(const QOR3DFaceGP& face) {
    return !_block._hasLines && QORServesAnyThread(&face) && Add(Shape::Face, &face, face.GetVertexBuffer());
  }
  bool Add(const QOR3DEdgeGP& edge) {
    return _block._hasLines && QORServesAnyThread(&edge) && Add(Shape::Edge, &edge, edge.GetVertexBuffer());
  }
  bool Add(const QOR3DLineGP& line) {
    if (!_block._hasLines || !QORServesAnyThread(&line)) return false;
    const float* points;
    int count, kind;
    line.GetReadOnly(&points, &count, &kind);
    // A line without points shows nothing, so it is plain but makes no part.
    if (!points || count <= 0) return true;
    _block._boxes.emplace_back(points, static_cast<size_t>(count));
    AddPart(Shape::Line, &line, nullptr, 0, _block._boxes.size() - 1);
    return true;
  }

  bool Add(Shape shape, const void* source, const QORVizVertexBuffer* vertices, uint32_t indexCount = 0) {
    const size_t count = vertices ? vertices->GetNumberOfVertices() : 0;
    if (count == 0) return true;
    // Parts that share vertices share a box, computed once. The number offered is the place where
    // a new box goes, so it has to be added at once.
    const auto [box, isNew] = _boxes.try_emplace(vertices, _block._boxes.size());
    if (isNew) _block._boxes.emplace_back(vertices->GetVerticesReadOnly(), count);
    AddPart(shape, source, vertices, indexCount, box->second);
    return true;
  }

  void AddPart(Shape shape, const void* source, const QORVizVertexBuffer* vertices, uint32_t indexCount,
               size_t box) {
    // The part holds the innermost matrix itself and only refers to the model of the level around
    // it. With three levels open that is level 1; outside of all matrices it is level 0. The box
    // given here is unmoved until Place replaces it.
    _block._parts.push_back({_block._boxes[box], vertices, source, _levels.back().matrix, _attributes,
                             GetModel(std::max<size_t>(_levels.size(), 2) - 2), static_cast<uint32_t>(box),
                             static_cast<uint32_t>(_block._imposedLooks.size() - 1), indexCount, shape});
  }

  uint32_t CountParts() const { return static_cast<uint32_t>(_block._parts.size()); }

  // Makes a model only when a part needs it. The recursion adds the outer one first, so a model
  // always has a higher number than its outer one, on which Place relies. Level 0 has its model
  // from the start and ends the recursion.
  uint32_t GetModel(size_t level) {
    if (_levels[level].model == None) {
      const uint32_t outer = GetModel(level - 1);
      _block._models.push_back({_levels[level].matrix, outer, {}});
      _levels[level].model = static_cast<uint32_t>(_block._models.size() - 1);
    }
    return _levels[level].model;
  }

  bool Pop() {
    // The lowest level was begun by no record, so a pop without its push isn't plain.
    if (_levels.size() == 1) return false;
    // The level that ends is not plain itself but may hold a passage, which would be lost with it.
    if (_levels.size() == _firstPlain) EndPassages();
    const bool isPlain = _levels.size() > _firstPlain;
    const Level ended = _levels.back();
    _levels.pop_back();
    // A level around one that isn't plain isn't plain either, so the bound comes down with the
    // levels.
    _firstPlain = std::min(_firstPlain, _levels.size());
    if (!isPlain) return true;
    // A plain level joins the passage of the level around it, or begins one there. Siblings thus
    // grow into one passage, and what the ended level had gathered within is covered by it.
    std::optional<Passage>& passage = _levels.back().passage;
    if (!passage) {
      passage.emplace();
      passage->firstRecord = ended.record;
      passage->firstPart = ended.part;
    }
    passage->recordCount = _record + 1 - passage->firstRecord;
    passage->partCount = CountParts() - passage->firstPart;
    passage->lastImposedLook = _block._imposedLooks.back();
    passage->lastAttributes = _attributes;
    // Only what was set within the passage is noted. A buffer from before it is still in force for
    // those who skip these records.
    if (_lastVertexBuffer.second >= passage->firstRecord) passage->lastVertexBuffer = _lastVertexBuffer.first;
    if (_lastAssembly.second >= passage->firstRecord) passage->lastAssembly = _lastAssembly.first;
    return true;
  }

  // What is open now has something within that isn't plain. Nobody looks at it again for each level.
  void EndPassages() {
    // Lower levels have handed over their passages before, so the loop starts at the last one that
    // isn't plain. Outer passages lie before inner ones, which keeps the list in the order of the
    // records.
    for (size_t i = _firstPlain - 1; i < _levels.size(); ++i) {
      const std::optional<Passage> passage = std::exchange(_levels[i].passage, {});
      if (passage && passage->partCount >= LeastParts) _block._passages.push_back(*passage);
    }
    _firstPlain = _levels.size();
  }

  SoftBlockParts& _block;
  const int* const _opcodes;
  void* const* const _values;
  int _record = 0;
  std::vector<Level> _levels{{nullptr, 0, 0, 0, {}}};
  // Levels from this index on have had only plain records so far. The lowest one never counts
  // among them, as no pop ends it.
  size_t _firstPlain = 1;  // of the levels
  bool _hasAttributes = false;
  QORGraphicAttributeSet _attributes, _drawn;  // now, and of the last part
  SoftStreams::Lasting _streams;
  // With their records.
  std::pair<QORVizVertexBuffer*, int> _lastVertexBuffer{nullptr, -1};
  std::pair<const vIVertexAssembly*, int> _lastAssembly{nullptr, -1};
  std::unordered_map<const QORVizVertexBuffer*, size_t> _boxes;
};

SoftBlockParts::SoftBlockParts(const int* opcodes, void* const* values, int count, QORVizElementType type)
    : _hasLines(SoftPartLook::IsOfLines(type)), _models{{nullptr, 0, {}}}, _imposedLooks{nullptr} {
  Reader(*this, opcodes, values, count);
  // Those between the passages are replayed.
  const uint32_t groupSize = _hasLines ? LinesPerGroup : PartsPerGroup;
  // The number of parts kept so far. Passages with the parts 5 to 24 and 30 to 39 end up as 0 to
  // 19 and 20 to 29, and their first parts are renumbered to match.
  uint32_t partCount = 0;
  for (Passage& passage : _passages) {
    const auto source = _parts.begin() + passage.firstPart;
    std::copy(source, source + passage.partCount, _parts.begin() + partCount);
    passage.firstPart = partCount;
    passage.firstGroup = static_cast<uint32_t>(_groups.size());
    for (const uint32_t last = partCount + passage.partCount; partCount < last;) {
      const uint32_t count = std::min(groupSize, last - partCount);
      // Braces are evaluated from left to right, so the box is read before the exchange moves on.
      // Twenty parts give groups of 16 and 4; the next passage starts a new group.
      _groups.push_back({_parts[partCount].box, std::exchange(partCount, partCount + count), count});
    }
    passage.groupCount = static_cast<uint32_t>(_groups.size()) - passage.firstGroup;
  }
  _parts.erase(_parts.begin() + partCount, _parts.end());
  _parts.shrink_to_fit();
}

void SoftBlockParts::Rewind(const SoftMatrix& model) {
  _nextPassage = 0;
  _looks.clear();
  _shown.clear();
  // Compares before the next line overwrites the old matrix. With the same model all boxes stay
  // valid and Place returns at once.
  _isPlaced &= _models[0].toWorld == model;
  _models[0].toWorld = model;
  Place();
}

void SoftBlockParts::Place() {
  if (std::exchange(_isPlaced, true)) return;
  // Each outer model comes earlier in the list, so its matrix is already up to date here.
  for (Model& each : std::span(_models).subspan(1))
    each.toWorld = SoftMatrix(*each.matrix) * _models[each.outer].toWorld;
  // Starts from the unmoved box each time, so that an earlier placement doesn't remain in it.
  for (Part& part : _parts) part.box = GetMoved(_boxes[part.ownBox], GetModel(part));
  for (Group& group : _groups) {
    group.box = _parts[group.firstPart].box;
    for (const Part& part : GetParts(group)) group.box.Add(part.box);
  }
}

// The position only moves forwards. With passages at records 10 and 40, asking for 25 finds
// nothing and steps to 40; 10 is then out of reach until Rewind.
auto SoftBlockParts::FindPassage(int record) -> const Passage* {
  while (_nextPassage < _passages.size() && _passages[_nextPassage].firstRecord < record) ++_nextPassage;
  const bool isFound = _nextPassage < _passages.size() && _passages[_nextPassage].firstRecord == record;
  return isFound ? &_passages[_nextPassage] : nullptr;
}

void SoftBlockParts::Show(const Passage& passage, const SoftPartLook& look, SoftGeometry& geometry,
                          SoftDrawQueue& queue) {
  _looks.push_back(look);
  // The boxes of the groups are in the world already, so they are tested without a model.
  geometry.SetModel(SoftMatrix());
  for (uint32_t group = passage.firstGroup; group < passage.firstGroup + passage.groupCount; ++group) {
    if (geometry.IsOutside(_groups[group].box, _hasLines)) continue;
    const auto run = static_cast<uint32_t>(_shown.size());
    _shown.push_back({group, static_cast<uint32_t>(_looks.size() - 1)});
    const size_t count = _groups[group].partCount;
    _hasLines ? queue.AddLines(*this, run, count) : queue.AddParts(*this, run, count);
  }
}

float SoftBlockParts::GetDistance(uint32_t run, const SoftGeometry& geometry) const {
  // The centre of the first part stands for the whole group, which is enough to sort by.
  const double* const center = GetParts(_groups[_shown[run].group])[0].box.center;
  const float point[] = {static_cast<float>(center[0]), static_cast<float>(center[1]),
                         static_cast<float>(center[2])};
  return geometry.GetDistance(SoftMatrix(), point);
}

void SoftBlockParts::Draw(uint32_t run, SoftGeometry& geometry) const {
  const SoftPartLook& look = _looks[_shown[run].look];
  const Part* seen[LinesPerGroup];
  size_t seenCount = 0;
  geometry.SetLook(look.geometryLook);
  geometry.SetModel(SoftMatrix());
  // All boxes are tested before the first part is drawn, since they need the empty model and the
  // parts their own. Mixing the two would change the model twice for each part.
  for (const Part& part : GetParts(_groups[_shown[run].group])) {
    if (!geometry.IsHidden(part.box, _hasLines)) seen[seenCount++] = &part;
  }
  const Part* last = nullptr;
  for (const Part* const part : std::span(seen, seenCount)) {
    if (!last || part->matrix != last->matrix || part->outerModel != last->outerModel)
      geometry.SetModel(GetModel(*part));
    last = part;
    // A second test, by the vertices themselves, which needs the part's model and so comes after
    // it is set. Lines with their own points have no vertex buffer to test.
    if (part->vertices && geometry.IsHidden(*part->vertices, _hasLines)) continue;
    const QORImposedLook* const imposed = _imposedLooks[part->imposedLook];
    // A look imposed within the block goes before the one that came with the passage.
    look.Set(part->attributes, imposed ? *imposed : look.imposed, geometry);
    Draw(*part, geometry);
  }
}

void SoftBlockParts::Draw(const Part& part, SoftGeometry& geometry) {
  // Faces, edges and lines have an index count of 0, so for them this span is empty and their
  // source isn't read as indices.
  const std::span indices(static_cast<const uint32_t*>(part.source), part.indexCount);
  const auto drawLine = [&](std::span<const uint32_t> line, int kind) {
    geometry.DrawLine(*part.vertices, static_cast<int>(line.size()), kind, [line](int i) { return line[i]; });
  };
  switch (part.shape) {
    case Shape::Triangles:
    case Shape::TriangleStrips:
      return geometry.DrawFace(*part.vertices, SoftTriangleRun{indices, part.shape != Shape::Triangles});
    case Shape::Segments:
      return drawLine(indices, QORLineSegments);
    case Shape::LineStrips:
      return SoftTriangleRun::ForEachStrip(indices, [&](auto line) { drawLine(line, QORLineOpen); });
    case Shape::Face: {
      int owned = 0;
      QORViz3DFace* const face = static_cast<const QOR3DFaceGP*>(part.source)->GetVizPrimitive(owned);
      if (QORViz3DFaceView view; face && face->GetView(view)) geometry.DrawFace(*part.vertices, view);
      // Only a primitive that the call has marked as ours is released, and not before it is drawn.
      if (owned) face->Release();
      return;
    }
    case Shape::Edge: {
      int owned = 0;
      QORViz3DEdge* const edge = static_cast<const QOR3DEdgeGP*>(part.source)->GetVizPrimitive(owned);
      // Seams are left out, but an owned one still has to be released below.
      if (edge && !edge->IsSeam()) {
        const SoftEdgeIndices corners(*edge);
        geometry.DrawLine(*part.vertices, corners.count, QORLineOpen, corners);
      }
      if (owned) edge->Release();
      return;
    }
    case Shape::Line: {
      const float* points;
      int count, kind;
      static_cast<const QOR3DLineGP*>(part.source)->GetReadOnly(&points, &count, &kind);
      if (points) geometry.DrawLine(points, count, kind);
    }
  }
}
