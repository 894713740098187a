// How a primitive is taken apart into points, lines and triangles for a visitor.
#include "System/QORRecord.h"
#include "adapters/VisSGVisit.h"
#include "primitives/VisPrimitiveItem.h"
#include "visit/VisSGVisitor.h"

namespace {

// Components serve directly as array indices, with the position at 0, so the arrays need one place
// more than the last component's number.
constexpr int ComponentCount = VisVertexComponent_TexCoord7 + 1;

// A recorded session sees the same whatever its visitors ask for.
bool IsWanted(_VisVertexComponent component, const VisSGVisitor& visitor) {
  QORRecord* const record = QORRecord::GetMain();
  if (record && (record->IsCapture() || record->IsReplay())) return true;
  // Anything other than a normal or a colour is asked for as texture coordinates, so one answer of
  // the strategy covers the whole group.
  VisSGVisitorStrategyDefine define;
  visitor.GetStrategy(define);
  return define.IsVertexCompVisit(
      component == VisVertexComponent_Normal  ? VisSGVisitorStrategy_VertexCompVisit_Normal
      : component == VisVertexComponent_Color ? VisSGVisitorStrategy_VertexCompVisit_Color
                                              : VisSGVisitorStrategy_VertexCompVisit_TexCoords);
}

// Walks one item. The vertices of an element stay in three places, so that the next one finds those it
// shares.
class Decomposition {
 public:
  Decomposition(VisSGPrimitiveItem& item, VisSGVisitor& visitor) : _item(item), _visitor(visitor) {}

  // Without a readable position nothing is sent. Otherwise the components that the item has and
  // the visitor wants are gathered once, before the vertices are walked.
  void Run() {
    if (!FindType(VisVertexComponent_Position)) return;
    for (int i = VisVertexComponent_Normal; i < ComponentCount; ++i) {
      const auto component = static_cast<_VisVertexComponent>(i);
      if (FindType(component) && IsWanted(component, _visitor)) _transferred[_transferredCount++] = component;
    }
    const unsigned type = _item.GetConnectivityType();
    unsigned first = 0, end = _item.GetNumberOfVertices();
    if (auto* const own =
            type >= VisDrawType_LineStripRestart ? dynamic_cast<VisPrimitiveItem*>(&_item) : nullptr) {
      // The count includes one for each restart, while the restarts themselves are vertex numbers
      // without them. With a count of 10 and one restart at 4, the pieces are 0 to 3 and 4 to 8:
      // end drops to 9 and is exclusive.
      for (const unsigned restart : own->GetRestarts())
        Walk(type, std::exchange(first, restart), restart), --end;
    }
    Walk(type, first, end);
  }

 private:
  struct Vertex {
    // This number stands for an empty place, so the first Fetch into it does read.
    unsigned number = ~0u;
    bool exists = false;
    double values[ComponentCount][4];
  };

  bool FindType(_VisVertexComponent component) {
    // The range check keeps out types that the visitor calls don't handle here; the largest
    // accepted, four doubles, just fills a row of Vertex::values.
    return SUCCEEDED(_item.GetVisDataTypeComponent(component, _types[component])) &&
           _types[component] >= VisDataType_UInt8 && _types[component] <= VisDataType_Doublex4;
  }

  // A component that can't be read is left out from then on.
  Vertex& Fetch(unsigned place, unsigned number) {
    Vertex& vertex = _vertices[place];
    // A vertex still in its place is not read again, and one whose position failed stays marked as
    // absent, so elements that use it are left out.
    if (std::exchange(vertex.number, number) == number) return vertex;
    const auto read = [&](_VisVertexComponent component) {
      return SUCCEEDED(
          _item.GetVertexComponent(number, component, _types[component], vertex.values[component]));
    };
    vertex.exists = read(VisVertexComponent_Position);
    // Going backwards makes the removal work: the last entry, moved into the gap, has already been
    // read for this vertex. If the middle one of three fails, the third takes its place and the
    // loop goes on with the first.
    for (int i = _transferredCount; vertex.exists && i-- > 0;) {
      if (!read(_transferred[i])) _transferred[i] = _transferred[--_transferredCount];
    }
    return vertex;
  }

  auto Transferred() const { return std::span(_transferred, static_cast<size_t>(_transferredCount)); }

  void Point(Vertex& a) {
    if (!a.exists) return;
    // The components must reach the context before the visit call that uses them. The vertices
    // were fetched before this list is taken, so a component that failed for one of them is no
    // longer in it.
    for (const auto c : Transferred())
      _visitor.GetVisitorContext().SetPointComponent(c, _types[c], a.values[c]);
    _visitor.VisitPoint(_types[0], a.values[0]);
  }

  void Line(Vertex& a, Vertex& b) {
    if (!a.exists || !b.exists) return;
    for (const auto c : Transferred())
      _visitor.GetVisitorContext().SetLineComponent(c, _types[c], a.values[c], b.values[c]);
    _visitor.VisitLine(_types[0], a.values[0], b.values[0]);
  }

  void Triangle(Vertex& a, Vertex& b, Vertex& c) {
    if (!a.exists || !b.exists || !c.exists) return;
    for (const auto k : Transferred())
      _visitor.GetVisitorContext().SetTriangleComponent(k, _types[k], a.values[k], b.values[k], c.values[k]);
    _visitor.VisitTriangle(_types[0], a.values[0], b.values[0], c.values[0]);
  }

  void Walk(unsigned type, unsigned first, unsigned end) {
    // Up to three consecutive vertices fall into different places, so the references passed to one
    // call never overwrite each other. Advancing by one replaces just the oldest.
    const auto at = [&](unsigned i) -> Vertex& { return Fetch(i % 3, i); };
    if (type == VisDrawType_Points) {
      for (unsigned i = first; i < end; ++i) Point(at(i));
    } else if (type & VisDrawTypeMask_Lines) {
      // Separate lines advance by two and a strip by one. With five vertices, separate lines give
      // 0-1 and 2-3 and drop the last vertex; a strip gives four lines.
      for (unsigned i = first + 1; i < end; i += type == VisDrawType_Lines ? 2 : 1) Line(at(i - 1), at(i));
      // The closing line fetches the first vertex anew into the place after that of the last, as
      // its own place may have been overwritten or be the one in use. The test keeps an empty
      // piece from reaching end - 1.
      if (type & (VisDrawType_LineLoop | VisDrawType_LineLoopRestart) && first < end)
        Line(at(end - 1), Fetch(end % 3, first));
    } else if (type == VisDrawType_Triangles) {
      for (unsigned i = first + 2; i < end; i += 3) Triangle(at(i - 2), at(i - 1), at(i));
    } else if (type & (VisDrawType_TriangleStrip | VisDrawType_TriangleStripRestart)) {
      // Each second triangle swaps its last two vertices to keep the winding: vertices 0 to 3 give
      // 0, 1, 2 and then 1, 3, 2.
      for (unsigned i = first + 2, odd = 0; i < end; ++i, odd ^= 1)
        Triangle(at(i - 2), at(i - 1 + odd), at(i - odd));
    } else if (type & (VisDrawType_TriangleFan | VisDrawType_TriangleFanRestart)) {
      // The hub keeps place 2 for the whole fan while the rim alternates between 0 and 1, so each
      // further triangle reads one new vertex.
      for (unsigned i = first + 2; i < end; ++i)
        Triangle(Fetch(2, first), Fetch((i - 1) % 2, i - 1), Fetch(i % 2, i));
    }
  }

  VisSGPrimitiveItem& _item;
  VisSGVisitor& _visitor;
  _VisDataType _types[ComponentCount];
  _VisVertexComponent _transferred[ComponentCount];
  int _transferredCount = 0;
  Vertex _vertices[3];
};

}  // namespace

// Shows the visitor the primitive, then its items one by one. goOn reflects only the visit of the
// primitive itself; what is answered for an item decides whether that item is taken apart.
HRESULT IVisSGPrimitiveVisit(IVisSGPrimitive& primitive, VisSGVisitor& visitor, bool& goOn) {
  unsigned char flag = 1;
  HRESULT result = visitor.Visit(primitive, flag);
  goOn = flag;
  void* state = nullptr;
  // A primitive that offers no items is no error: the result of its own visit is returned.
  if (FAILED(result) || !goOn || FAILED(primitive.StartIteration(state, VisDrawTypeMask_All)) || !state)
    return result;
  for (VisSGPrimitiveItem* next; SUCCEEDED(result) && SUCCEEDED(primitive.GetNext(state, next));) {
    const std::unique_ptr<VisSGPrimitiveItem> item(next);
    if (!item) continue;
    visitor.BeginVisit(*item, flag);
    if (flag == 1) visitor.Visit(*item, flag);
    if (flag == 1) Decomposition(*item, visitor).Run();
    // EndVisit is called even if the item was declined, and its failure ends the loop. The
    // iteration is still closed below, and the earlier failure takes precedence over one from
    // closing.
    result = visitor.EndVisit(*item);
  }
  const HRESULT ended = primitive.EndIteration(state);
  return FAILED(result) ? result : FAILED(ended) ? ended : S_OK;
}
