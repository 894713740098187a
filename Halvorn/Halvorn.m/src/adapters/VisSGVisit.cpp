/*
 * Takes a visitor through nodes and primitives in steps: Begin asks whether to go deeper, Prepare
 * puts attributes into the visitor's context, Node and its wider forms do the visit, and End
 * closes it. Primitives met under a node go through VisitPrimitive, which runs the same steps with
 * the attributes held for them. The goOn flag steers the descent. A child that fails, or a
 * primitive that can't be fetched, stops the walk, but the iteration is still ended.
 */
#include "adapters/VisSGVisit.h"

#include "System/QORHolder.h"
#include "adapters/VisSGAdapter.h"
#include "adapters/VisSGItems.h"
#include "primitives/QORGraphicPrimitive.h"
#include "primitives/VisInstanceRun.h"
#include "reps/QOR3DRep.h"
#include "reps/QORRepGeometry.h"
#include "visit/VisSGVisitor.h"

namespace {

struct Transferred {
  _VisAttributeID id;
  _VisDataType type;
};
// The inheritance mode comes after what it imposes.
constexpr Transferred looks[] = {
    {VisAttributeID_ColorIndex, VisDataType_UInt8}, {VisAttributeID_Color, VisDataType_UInt8x4},
    {VisAttributeID_LineType, VisDataType_UInt8},   {VisAttributeID_Thickness, VisDataType_UInt8},
    {VisAttributeID_PickMode, VisDataType_UInt8},   {VisAttributeID_NoShow, VisDataType_UInt8},
    {VisAttributeID_RepValue, VisDataType_UInt32}};
constexpr Transferred matrices[] = {{VisAttributeID_Matrix, VisDataType_Double4x4},
                                    {VisAttributeID_TextureMatrix, VisDataType_Double4x4}};

// Copies attributes from get to the visitor's context in the order of the table. One that get
// fails to give is passed over; one the context refuses ends the copying with its failure. The
// union has room and alignment for the largest type, a 4x4 matrix of doubles.
HRESULT Transfer(std::span<const Transferred> attributes, VisSGVisitor& visitor, auto&& get) {
  for (const auto& [id, type] : attributes) {
    union {
      double matrix[16];
      uint32_t word;
    } value;
    if (FAILED(get(id, type, &value))) continue;
    // A node that imposes nothing doesn't lift what those above it impose.
    if (id == VisAttributeID_RepValue && value.word == 0) continue;
    if (const HRESULT result = visitor.GetVisitorContext().SetAttribute(id, type, &value); FAILED(result))
      return result;
  }
  return S_OK;
}

// What a primitive answers doesn't stop the others. `get` tells its attributes.
void VisitPrimitive(IVisSGPrimitive& primitive, VisSGVisitor& visitor, auto&& get,
                    const QOR4x4Matrix* placement = nullptr) {
  // The placement of an instance follows the matrices of the primitive itself, and PrepareVisit
  // comes after both.
  const auto prepare = [&] {
    if (FAILED(Transfer(looks, visitor, get)) || FAILED(Transfer(matrices, visitor, get))) return false;
    if (placement)
      visitor.GetVisitorContext().SetAttribute(VisAttributeID_Matrix, VisDataType_Matrix4x4Object, placement);
    return SUCCEEDED(primitive.PrepareVisit(visitor));
  };
  bool deeper = true;
  if (SUCCEEDED(primitive.BeginVisit(visitor, deeper)) && deeper && prepare())
    primitive.Visit(visitor, deeper);
  // Runs even if BeginVisit failed or said not to go deeper, so each begin has its end.
  primitive.EndVisit(visitor);
}

// The visitor takes the flag as an unsigned char, the callers here hold a bool. It is copied back
// even when the step fails.
HRESULT WithFlag(bool& goOn, auto&& step) {
  unsigned char flag = goOn;
  const HRESULT result = step(flag);
  goOn = flag;
  return result;
}

}  // namespace

HRESULT VisSGVisit::Begin(IVisSGNode& node, VisSGVisitor& visitor, bool& goOn) {
  return WithFlag(goOn, [&](unsigned char& flag) { return visitor.BeginVisit(node, flag); });
}

HRESULT VisSGVisit::Begin(IVisSGPrimitive& primitive, VisSGVisitor& visitor, bool& goOn) {
  return WithFlag(goOn, [&](unsigned char& flag) { return visitor.BeginVisit(primitive, flag); });
}

HRESULT VisSGVisit::Prepare(IVisSG3DNode& node, VisSGVisitor& visitor, bool isGroup) {
  // A node that gives no bounding sphere leaves the context's as it is.
  if (QOR3DBoundingSphere sphere; SUCCEEDED(node.GetBoundingElement(sphere)))
    visitor.GetVisitorContext().SetBoundingElement(sphere);
  const auto get = [&](_VisAttributeID id, _VisDataType type, void* value) {
    return node.GetAttribute(id, type, value);
  };
  const HRESULT result = Transfer(looks, visitor, get);
  return FAILED(result) || !isGroup ? result : Transfer(matrices, visitor, get);
}

HRESULT VisSGVisit::PreparePlain(IVisSG3DNode& node, VisSGVisitor& visitor, const QOR3DRep& rep) {
  const HRESULT result = Prepare(node, visitor, false);
  if (FAILED(result) || !rep.GetPlacement()) return result;
  return visitor.GetVisitorContext().SetAttribute(VisAttributeID_Matrix, VisDataType_Matrix4x4Object,
                                                  rep.GetPlacement());
}

HRESULT VisSGVisit::Prepare(IVisSGPrimitive& primitive, VisSGVisitor& visitor) {
  unsigned id = 0;
  primitive.GetId(id);
  return visitor.GetVisitorContext().SetId(id);
}

HRESULT VisSGVisit::Node(IVisSGNode& node, VisSGVisitor& visitor, bool& goOn) {
  // Set to true first, so what the caller left in goOn doesn't reach the visitor.
  return WithFlag(goOn = true, [&](unsigned char& flag) { return visitor.Visit(node, flag); });
}

HRESULT VisSGVisit::NodeAndChildren(IVisSGNode& node, VisSGVisitor& visitor, bool& goOn) {
  HRESULT result = Node(node, visitor, goOn);
  void* state = nullptr;
  // A null state after a successful start is taken as no children, and then no iteration is ended.
  if (FAILED(result) || !goOn || FAILED(node.StartIterationOnChildren(state)) || !state) return result;
  for (IVisSGNode* child; SUCCEEDED(result) && SUCCEEDED(node.GetNextChild(state, child));) {
    // The holder takes over the reference that came with the child. The first child that fails
    // ends the loop, and its result wins over that of ending.
    if (child) result = QORHolder<IVisSGNode>(child)->Accept(visitor);
  }
  const HRESULT ended = node.EndIterationOnChildren(state);
  return FAILED(result) ? result : FAILED(ended) ? ended : S_OK;
}

HRESULT VisSGVisit::NodeAndPrimitives(IVisSG3DPrimitiveIterator& node, VisSGVisitor& visitor, bool& goOn,
                                      QORVizVertexBuffer* (*getVertices)(void* item)) {
  HRESULT result = Node(node, visitor, goOn);
  void* state = nullptr;
  if (FAILED(result) || !goOn || FAILED(result = node.StartIteration(state))) return result;
  for (void* item; SUCCEEDED(node.GetNext(state, item));) {
    IVisSGPrimitive* found = nullptr;
    if (FAILED(result = node.GetPrimitive(item, found))) break;
    if (!found) continue;
    const QORHolder<IVisSGPrimitive> primitive(found);
    // Lent for the whole visit of this item, so that a visitor that iterates over the primitive on
    // this thread gets the vertices of the rep.
    const VisSGItems::LentVertices lent(getVertices ? getVertices(item) : nullptr);
    const auto get = [&](_VisAttributeID id, _VisDataType type, void* value) {
      return node.GetPrimitiveAttribute(item, id, type, value);
    };
    VisInstanceRun instances;
    // Without instances the primitive is visited once. With three instances of which Place refuses
    // one, it is visited twice, each time with its own placement.
    if (!instances.ReadFrom(get)) VisitPrimitive(*primitive, visitor, get);
    for (unsigned i = 0; i < instances.count; ++i) {
      if (QOR4x4Matrix placement; instances.Place(i, placement))
        VisitPrimitive(*primitive, visitor, get, &placement);
    }
  }
  const HRESULT ended = node.EndIteration(state);
  return FAILED(result) ? result : ended;
}

HRESULT VisSGVisit::NodeAndGeometry(IVisSGNode& node, VisSGVisitor& visitor, bool& goOn, QOR3DRep& rep) {
  const HRESULT result = NodeAndChildren(node, visitor, goOn);
  void* children = nullptr;
  rep.StartIterationOnChildren(children);
  // Noted before EndIterationOnChildren, which gets the state by reference and may reset it. The
  // geometry is visited for a rep without children.
  const bool hasChildren = children;
  rep.EndIterationOnChildren(children);
  if (FAILED(result) || !goOn || hasChildren) return result;
  const QORRepGeometry geometry(rep);
  geometry.ReportLoss();
  for (size_t i = 0; i < geometry.GetCount(); ++i) {
    const QORHolder<QORGraphicPrimitive> gp = geometry.GetPrimitive(i);
    const QORGraphicAttributeSet look = geometry.GetLook(i);
    if (gp)
      VisitPrimitive(*static_cast<IVisSGPrimitive*>(VisSGInterfaceOf(gp.get())), visitor,
                     [&](auto... arguments) { return look.GetAttribute(arguments...); });
  }
  return result;
}

HRESULT VisSGVisit::End(IVisSGNode& node, VisSGVisitor& visitor) {
  return visitor.EndVisit(node);
}

HRESULT VisSGVisit::End(IVisSGPrimitive& primitive, VisSGVisitor& visitor) {
  return visitor.EndVisit(primitive);
}
