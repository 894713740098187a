// How the picking render takes the primitives of the render engine apart.

#include <algorithm>
#include <array>
#include <optional>
#include <vector>

#include "mesh/VisPrimitiveTree.h"
#include "picking/QORPickPath.h"
#include "picking/QORPickingRender.h"
#include "primitives/VisBufferRuns.h"
#include "primitives/VisPrimitive.h"

namespace {

// Positions or normals; false unless there is one for each vertex, in floats or doubles.
bool ReadComponent(const VisPrimitive& primitive, _VisVertexComponent name, VisComponentRun& component) {
  VisVerticesDescription* description = nullptr;
  if (FAILED(primitive.GetVerticesDescription(description))) return false;
  const QORHolder<VisVerticesDescription> hold(description);
  // Two dimensions are enough for positions, which are then picked as flat elements.
  return component.Read(*description, name) &&
         (component.kind == VisDataType_Float || component.kind == VisDataType_Double) &&
         component.dimension >= 2;
}

// None unless each of so many vertices has one in space.
std::vector<float> ReadNormals(const VisPrimitive& primitive, unsigned vertexCount) {
  VisComponentRun normals;
  std::vector<float> floats;
  // The count must match, since the normals are found by the vertex number alone. Normals in
  // doubles are left out, too.
  if (!ReadComponent(primitive, VisVertexComponent_Normal, normals) || normals.dimension != 3 ||
      normals.kind == VisDataType_Double || normals.count != vertexCount)
    return floats;
  for (unsigned i = 0; i < vertexCount; ++i)
    floats.insert(floats.end(),
                  {normals.Get<float>(i, 0), normals.Get<float>(i, 1), normals.Get<float>(i, 2)});
  return floats;
}

}  // namespace

// Tests the elements of one index set, which are numbered from 1.
template <class Number>
class QORPickingRender::IndexSetPicker {
 public:
  // Positions and indices are held by reference and must outlive the picker. Each index set needs
  // a new picker, because the element number and the stop flag are never reset.
  IndexSetPicker(QORPickingRender& render, const VisComponentRun& positions, const VisIndexRun& indices,
                 bool recordsEach)
      : _render(render), _positions(positions), _indices(indices), _recordsEach(recordsEach) {}

  // Whether there is a hit.
  bool Pick(unsigned drawType, const QORBoxTree* boxes) {
    // With boxes, just the elements that they yield are tested. This way treats whatever isn't
    // separate triangles as separate lines, so boxes must belong to one of these two.
    std::vector<unsigned> found;
    if (boxes && _render.FindElements(*boxes, found)) {
      _render.FindCutElements(*boxes, found);
      for (const unsigned number : found) {
        if (_stopped) break;
        // Numbers from the boxes start at 0, and the pick methods add 1 before testing. Number 4
        // reads the indices 12, 13 and 14 as a triangle and is reported as element 5.
        _element = static_cast<int>(number);
        if (drawType == VisDrawType_Triangles)
          PickTriangle(3 * number, 3 * number + 1, 3 * number + 2);
        else
          PickSegment(2 * number, 2 * number + 1, 2 * number, 2 * number + 1);
      }
      return _hit;
    }
    // The element number runs on from one strip to the next within the set.
    _indices.ForEachStrip(drawType, [&](unsigned first, unsigned count) {
      if (drawType & VisDrawTypeMask_Triangles)
        PickTriangleVisPrimitiveItem(drawType, first, count);
      else if (drawType & VisDrawTypeMask_Lines)
        PickLineVisPrimitiveItem(drawType, first, count);
      else
        PickPointVisPrimitiveItem(count);
    });
    return _hit;
  }

 private:
  struct Point {
    Number at[3] = {};
    bool exists = false;
  };
  Point GetPrimitiveItemVertexPosition(unsigned i) const {
    Point point;
    const unsigned vertex = _indices[i];
    // An index beyond the vertices yields a point that doesn't exist, and its element is passed
    // over. With two dimensions the third coordinate stays 0.
    point.exists = vertex < _positions.count;
    for (unsigned k = 0; point.exists && k < std::min(_positions.dimension, 3u); ++k)
      point.at[k] = _positions.Get<Number>(vertex, k);
    return point;
  }
  bool IsFlat() const { return _positions.dimension == 2; }

  // A test also answers 1 when the path keeps a nearer hit.
  bool HoldsThisElement() const {
    int item;
    unsigned kind;
    // The element number alone would not do, as it starts again with each index set. Kind, item
    // and number together tell whose hit the path holds.
    _render._current_path->GetPrimitiveItem(item, kind);
    return kind == _render._visPrimitiveKind && item == _render._visPrimitiveItem &&
           _render._current_path->GetId() == _element;
  }

  void Count(bool hit) {
    if (!hit) return;
    _hit = true;
    // Once stopped, the loops over elements end. The path is added at once in that case;
    // otherwise, unless each hit is recorded, it stays in the current path for DrawVisPrimitive to
    // add.
    _stopped = _render.StopsAfterFirstPick();
    if (_recordsEach || _stopped) _render.AddPickPath();
  }

  void PickPoint(unsigned i) {
    const Point point = GetPrimitiveItemVertexPosition(i);
    // Counted before the check, so that an element with a missing vertex still uses up its number
    // and the later ones keep theirs.
    ++_element;
    if (point.exists)
      Count(IsFlat() ? _render.PickPoint2D(point.at, 0)
                     : _render.PickPoint3D(point.at, 0, nullptr, _element));
  }

  // The neighbours continue the line; they may be the ends themselves, for none.
  void PickSegment(unsigned a, unsigned b, unsigned before, unsigned after) {
    const Point from = GetPrimitiveItemVertexPosition(a), to = GetPrimitiveItemVertexPosition(b);
    ++_element;
    if (!from.exists || !to.exists) return;
    if (IsFlat()) return Count(_render.PickLine2D(from.at, to.at, 1));
    if (!_render.PickLine3D(from.at, to.at, 1, nullptr, _element)) return;
    // Without this check, the line normal of this segment could be written over that of a nearer
    // hit.
    if (_render.TestsAllElements() || !HoldsThisElement()) return Count(true);
    const Point previous = GetPrimitiveItemVertexPosition(before),
                next = GetPrimitiveItemVertexPosition(after);
    _render.SetPickPathLineNormal(from.at, to.at, before != a && previous.exists ? previous.at : nullptr,
                                  after != b && next.exists ? next.at : nullptr);
    Count(true);
  }

  void PickTriangle(unsigned a, unsigned b, unsigned c) {
    const Point corners[] = {GetPrimitiveItemVertexPosition(a), GetPrimitiveItemVertexPosition(b),
                             GetPrimitiveItemVertexPosition(c)};
    ++_element;
    if (!corners[0].exists || !corners[1].exists || !corners[2].exists) return;
    // These are offsets into the flat array of normals, three floats to a vertex: vertex 7 starts
    // at 21.
    std::ranges::transform(std::array{a, b, c}, _render._corners,
                           [this](unsigned i) { return size_t{3} * _indices[i]; });
    const Number *const p = corners[0].at, *const q = corners[1].at, *const r = corners[2].at;
    _render.CutTriangle(p, q, r);
    Count(IsFlat() ? _render.PickTriangle2D(p, q, r, 1) : _render.PickTriangle3D(p, q, r, nullptr, _element));
  }

  // Over a run of indices, `needed` of which make an element.
  void ForEach(unsigned count, unsigned needed, unsigned step, auto pick) {
    // The sum is compared, as count - needed would wrap around for a run that is too short. A
    // remainder is dropped: 7 indices taken as separate triangles give k = 0 and 3, and the last
    // index is unused.
    for (unsigned k = 0; k + needed <= count && !_stopped; k += step) pick(k);
  }

  void PickPointVisPrimitiveItem(unsigned count) {
    ForEach(count, 1, 1, [&](unsigned k) { PickPoint(k); });
  }

  void PickLineVisPrimitiveItem(unsigned drawType, unsigned first, unsigned count) {
    // A loop needs just one index for each segment, so a single index would otherwise give a
    // segment from a vertex to itself.
    if (count < 2) return;
    if (drawType == VisDrawType_Lines)
      return ForEach(count, 2, 2, [&](unsigned k) { PickSegment(k, k + 1, k, k + 1); });
    const bool loop = drawType & (VisDrawType_LineLoop | VisDrawType_LineLoopRestart);
    // A loop wraps around, while an open line stops at its last index. In an open line of 4, the
    // last segment 2-3 gets 3 again as its next neighbour, which means none. In a loop of 4, the
    // closing segment 3-0 has the neighbours 2 and 1.
    const auto at = [&](unsigned k) { return first + (loop ? k % count : std::min(k, count - 1)); };
    ForEach(count, loop ? 1 : 2, 1, [&](unsigned k) {
      PickSegment(at(k), at(k + 1), at(k > 0 ? k - 1 : loop ? count - 1 : 0), at(k + 2));
    });
  }

  void PickTriangleVisPrimitiveItem(unsigned drawType, unsigned first, unsigned count) {
    const bool fan = drawType & (VisDrawType_TriangleFan | VisDrawType_TriangleFanRestart);
    const bool separate = drawType == VisDrawType_Triangles;
    ForEach(count, 3, separate ? 3 : 1, [&](unsigned k) {
      // Every second triangle of a strip swaps its last two corners, which keeps all of them
      // turning the same way: 0, 1, 2 is followed by 1, 3, 2. A fan keeps its first index instead:
      // 0, 1, 2, then 0, 2, 3.
      const unsigned i = first + k, turned = fan || separate ? 0 : k % 2;
      PickTriangle(fan ? first : i, i + 1 + turned, i + 2 - turned);
    });
  }

  QORPickingRender& _render;
  const VisComponentRun& _positions;
  const VisIndexRun& _indices;
  const bool _recordsEach;
  int _element = 0;
  bool _hit = false;
  bool _stopped = false;
};

// Triangles come first, then lines, then points: at one place the last one is the hit.
void QORPickingRender::DrawVisPrimitive(VisPrimitive& primitive) {
  VisComponentRun positions;
  if (_skipDepth || !ReadComponent(primitive, VisVertexComponent_Position, positions)) return;
  const std::vector<float> normals =
      WantsNormals() ? ReadNormals(primitive, positions.count) : std::vector<float>();
  const std::shared_ptr<const VisPrimitiveTree> tree = VisPrimitiveTree::Find(primitive);
  unsigned setCount = 0;
  primitive.GetNumberOfIndicesDescription(setCount);

  // One pass goes over all index sets but picks those of a single kind. It describes its place to
  // the other methods through members, which are valid during the pass only.
  const auto pickPass = [&](unsigned kind, bool recordsEach) {
    bool hit = false;
    _visPrimitiveKind = kind;
    _visPrimitiveItem = 0;
    _vertexNormals = normals.empty() ? nullptr : normals.data();
    for (unsigned i = 0; i < setCount && !(hit && StopsAfterFirstPick()); ++i) {
      VisIndicesDescription* description = nullptr;
      unsigned drawType = 0;
      if (FAILED(primitive.RetrieveIndicesDescription(i, description, drawType))) continue;
      const QORHolder<VisIndicesDescription> hold(description);
      if (!(drawType & kind)) continue;
      if (VisIndexRun indices; indices.Read(description, positions.count)) {
        const QORBoxTree* const boxes = tree ? tree->GetBoxes(i) : nullptr;
        // Boxes serve float positions only; with doubles every element is visited.
        hit |= positions.kind == VisDataType_Double
                   ? IndexSetPicker<double>(*this, positions, indices, recordsEach).Pick(drawType, nullptr)
                   : IndexSetPicker<float>(*this, positions, indices, recordsEach).Pick(drawType, boxes);
      }
      // Counts the sets of this kind, including those whose indices couldn't be read. Sets of
      // triangles, lines and triangles get the items 0, 0 and 1.
      ++_visPrimitiveItem;
    }
    // The normals belong to a local vector, so the pointer to them must not outlast this call.
    _visPrimitiveItem = -1;
    _visPrimitiveKind = 0;
    _vertexNormals = nullptr;
    return hit;
  };

  // The passes that don't record each hit share one, which waits aside during the others.
  std::optional<QORPickPath> shared;
  unsigned sharedKind = 0;  // 0 for several
  for (const auto& [kind, bit] : {std::pair<unsigned, int>(VisDrawTypeMask_Triangles, Triangles),
                                  {VisDrawTypeMask_Lines, Segments},
                                  {VisDrawTypeMask_Points, Points}}) {
    const bool recordsEach = _subSubElementsMode & bit;
    // The shared hit is put aside so that it doesn't compete with hits that are recorded one by
    // one. If triangles hit, lines record each and points miss, the triangle's path comes back
    // after the lines and is added once at the end.
    if (shared && recordsEach) ForgetHit(*_current_path);
    const bool hit = pickPass(kind, recordsEach);
    // The picker has already added this path when it stopped.
    if (hit && StopsAfterFirstPick()) return;
    if (hit && !recordsEach) {
      // A second hitting pass sets this to 0, and then there is no further look for the front.
      sharedKind = shared ? 0 : kind;
      shared = *_current_path;
    } else if (shared) {
      *_current_path = *shared;
    }
  }
  if (!shared) return;
  const bool isThin = sharedKind == VisDrawTypeMask_Lines || sharedKind == VisDrawTypeMask_Points;
  // The call stands first so that the search for the front is switched off for any kind, not just
  // for thin ones.
  const bool looksForFront = LookForFront(false) && isThin;  // as PickElements does
  AddPickPath();
  if (!looksForFront) return;
  // The same kind is gone through once more, now looking for the front, and may add a second path.
  // The mode is switched off again afterwards.
  LookForFront(true);
  if (pickPass(sharedKind, false)) AddPickPath();
  LookForFront(false);
}
