#include "adapters/VisSGVisit.h"

#include "System/QORHolder.h"
#include "adapters/VisSGItems.h"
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

HRESULT PreparePrimitiveVisit(IVisSG3DPrimitiveIterator& node, void* item, VisSGVisitor& visitor) {
  const auto get = [&](_VisAttributeID id, _VisDataType type, void* value) {
    return node.GetPrimitiveAttribute(item, id, type, value);
  };
  const HRESULT result = Transfer(looks, visitor, get);
  return FAILED(result) ? result : Transfer(matrices, visitor, get);
}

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
  if (QOR3DBoundingSphere sphere; SUCCEEDED(node.GetBoundingElement(sphere)))
    visitor.GetVisitorContext().SetBoundingElement(sphere);
  const auto get = [&](_VisAttributeID id, _VisDataType type, void* value) {
    return node.GetAttribute(id, type, value);
  };
  const HRESULT result = Transfer(looks, visitor, get);
  return FAILED(result) || !isGroup ? result : Transfer(matrices, visitor, get);
}

HRESULT VisSGVisit::Prepare(IVisSGPrimitive& primitive, VisSGVisitor& visitor) {
  unsigned id = 0;
  primitive.GetId(id);
  return visitor.GetVisitorContext().SetId(id);
}

HRESULT VisSGVisit::Node(IVisSGNode& node, VisSGVisitor& visitor, bool& goOn) {
  return WithFlag(goOn = true, [&](unsigned char& flag) { return visitor.Visit(node, flag); });
}

HRESULT VisSGVisit::NodeAndChildren(IVisSGNode& node, VisSGVisitor& visitor, bool& goOn) {
  HRESULT result = Node(node, visitor, goOn);
  void* state = nullptr;
  if (FAILED(result) || !goOn || FAILED(node.StartIterationOnChildren(state)) || !state) return result;
  for (IVisSGNode* child; SUCCEEDED(result) && SUCCEEDED(node.GetNextChild(state, child));) {
    if (child) result = QORHolder<IVisSGNode>(child)->Accept(visitor);
  }
  const HRESULT ended = node.EndIterationOnChildren(state);
  return FAILED(result) ? result : FAILED(ended) ? ended : S_OK;
}

// What a primitive answers doesn't stop the others.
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
    const VisSGItems::LentVertices lent(getVertices ? getVertices(item) : nullptr);
    bool deeper = true;
    if (SUCCEEDED(primitive->BeginVisit(visitor, deeper)) && deeper &&
        SUCCEEDED(PreparePrimitiveVisit(node, item, visitor)) && SUCCEEDED(primitive->PrepareVisit(visitor)))
      primitive->Visit(visitor, deeper);
    primitive->EndVisit(visitor);
  }
  const HRESULT ended = node.EndIteration(state);
  return FAILED(result) ? result : ended;
}

HRESULT VisSGVisit::End(IVisSGNode& node, VisSGVisitor& visitor) {
  return visitor.EndVisit(node);
}

HRESULT VisSGVisit::End(IVisSGPrimitive& primitive, VisSGVisitor& visitor) {
  return visitor.EndVisit(primitive);
}
