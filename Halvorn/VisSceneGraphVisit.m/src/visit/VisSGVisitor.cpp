/*
 * Stands between the objects of a scene, which call in as the walk goes down and up, and the
 * operating visitor. Beginnings, visits and single elements are put to the strategies first and
 * handed on if none refuses. Nodes and primitives open a level, which saves the context and notes
 * in _begun whether the operating visitor was told; EndLevel reads that note and undoes the
 * context, so begins and ends have to pair up like brackets. A refusal is no error: the caller
 * gets S_OK, and a cleared flag where there is one.
 */
#include "visit/VisSGVisitor.h"

#include "graph/QORRep.h"
#include "visit/VisSGStrategy.h"

namespace {

// Turns S_FALSE and other success codes into S_OK and hands a failure on unchanged.
HRESULT OnlyFailure(HRESULT result) {
  return FAILED(result) ? result : S_OK;
}

}  // namespace

VisSGOperatingVisitor::VisSGOperatingVisitor() : _visitor(new VisSGVisitor(this)) {}

// One that is a member or stands on the stack ends whoever holds it.
VisSGOperatingVisitor::~VisSGOperatingVisitor() {
  // Others may still hold the visitor, and it would go on calling a destroyed object if this
  // pointer stayed. A visitor that has since been given another operating visitor keeps that one.
  if (_visitor->_operating == this) _visitor->SetOperatingVisitor(nullptr);
  _visitor->Release();
}

HRESULT VisSGOperatingVisitor::GetVisitor(VisSGVisitor*& visitor) {
  (visitor = _visitor)->AddRef();
  return S_OK;
}

VisSGVisitor::VisSGVisitor(VisSGOperatingVisitor* operating) : _operating(operating) {}
VisSGVisitor::~VisSGVisitor() = default;

void VisSGVisitor::Release() {
  if (--_references == 0) delete this;
}

HRESULT VisSGVisitor::SetOperatingVisitor(VisSGOperatingVisitor* operating) {
  _operating = operating;
  return S_OK;
}

HRESULT VisSGVisitor::SetStrategy(const VisSGVisitorStrategyDefine& define) {
  // The context keeps just a span over this vector, so it has to be given the new one each time:
  // the old span points at storage that this assignment gives up.
  _strategies = VisSGStrategyFactory::Build(define, *this);
  return _context.SetStrategy(define, _strategies);
}

HRESULT VisSGVisitor::VisitSG(IVisSGObject& object) {
  void* found = nullptr;
  if (SUCCEEDED(object.QueryInterface(IID_IVisSGNode, &found))) {
    // A release through the interface of a group might count as the last one from outside.
    const auto rep =
        QORHandler<QORRep>::Adopt(static_cast<QORRep*>(static_cast<IVisSGNode*>(found)->GetObject()));
    // The handler is destroyed after Accept has returned, so the node is held for the whole walk.
    return static_cast<IVisSGNode*>(found)->Accept(*this);
  }
  // Either answer is read as an IVisSGPrimitive below, so what the second query yields must be
  // usable as one.
  if (FAILED(object.QueryInterface(IID_IVisSGPrimitive, &found)) &&
      FAILED(object.QueryInterface(IID_IVisSG3DPrimitive, &found)))
    return E_FAIL;
  return QORHandler<IVisSGPrimitive>::Adopt(static_cast<IVisSGPrimitive*>(found))->Accept(*this);
}

// All are asked, since all are told of the end.
bool VisSGVisitor::BeginApplyStrategy(auto& object) {
  bool all = true;
  for (const auto& strategy : _strategies) {
    // A fresh flag for each strategy, so none sees the refusal of another. With the answers 1, 0,
    // 1 the third is still called and the result is false.
    unsigned char goOn = 1;
    strategy->BeginApplyStrategy(object, goOn);
    all = all && goOn;
  }
  return all;
}

bool VisSGVisitor::IsLetThrough(auto&& ask) const {
  unsigned char goOn = 1;
  // Stops at the first refusal, unlike BeginApplyStrategy; with no strategies the answer is yes.
  for (size_t i = 0; goOn && i < _strategies.size(); ++i) ask(*_strategies[i], goOn);
  return goOn;
}

HRESULT VisSGVisitor::BeginLevel(auto& object, unsigned char& goOn) {
  if (!_operating) return E_FAIL;
  // The memento and the entry in _begun are pushed on a refusal too, because EndLevel takes one
  // off both.
  _context.PushMemento();
  goOn = BeginApplyStrategy(object);
  // Records the answer of the strategies before the operating visitor can clear the flag: if it
  // clears it in BeginVisit it still hears EndVisit, and if it was never told of the beginning it
  // doesn't.
  _begun.push_back(goOn);
  return goOn ? OnlyFailure(_operating->BeginVisit(object, goOn)) : S_OK;
}

HRESULT VisSGVisitor::VisitAny(auto& object, unsigned char& goOn) {
  if (!_operating) return E_FAIL;
  goOn =
      IsLetThrough([&](VisSGStrategy& strategy, unsigned char& on) { strategy.ApplyStrategy(object, on); });
  return goOn ? OnlyFailure(_operating->Visit(object, goOn)) : S_OK;
}

// The level is closed whatever the operating visitor answers: those above it end next.
HRESULT VisSGVisitor::EndLevel(auto& object) {
  // An end with no open level, as after an outermost BeginLevel that failed for want of an
  // operating visitor, must not pop anything.
  if (_begun.empty()) return _operating ? S_OK : E_FAIL;
  const HRESULT result = !_operating ? E_FAIL : _begun.back() ? _operating->EndVisit(object) : S_OK;
  for (const auto& strategy : _strategies) strategy->EndApplyStrategy(object);
  _begun.pop_back();
  // Comes after the calls above so that the operating visitor and the strategies still find the
  // context of the object that ends.
  _context.PopMemento();
  return OnlyFailure(result);
}

HRESULT VisSGVisitor::BeginVisit(IVisSGNode& node, unsigned char& goOn) {
  return BeginLevel(node, goOn);
}
HRESULT VisSGVisitor::BeginVisit(IVisSGPrimitive& primitive, unsigned char& goOn) {
  return BeginLevel(primitive, goOn);
}

HRESULT VisSGVisitor::BeginVisit(VisSGPrimitiveItem& item, unsigned char& goOn) {
  if (!_operating) return E_FAIL;
  const unsigned type = item.GetConnectivityType();
  if (type & VisDrawTypeMask_All) {
    // Triangles win over lines and lines over points. This precedes the questions below because a
    // change of type drops the vertex components. An item opens no level, so nothing is pushed
    // here.
    _context.SetPrimitiveItemType(type & VisDrawTypeMask_Triangles ? VisSGVisitorContext::TriangleItem
                                  : type & VisDrawTypeMask_Lines   ? VisSGVisitorContext::LineItem
                                                                   : VisSGVisitorContext::PointItem);
  }
  goOn = BeginApplyStrategy(item);
  return goOn ? OnlyFailure(_operating->BeginVisit(item, goOn)) : S_OK;
}

HRESULT VisSGVisitor::Visit(IVisSGNode& node, unsigned char& goOn) {
  return VisitAny(node, goOn);
}
HRESULT VisSGVisitor::Visit(IVisSGPrimitive& primitive, unsigned char& goOn) {
  return VisitAny(primitive, goOn);
}
HRESULT VisSGVisitor::Visit(VisSGPrimitiveItem& item, unsigned char& goOn) {
  return VisitAny(item, goOn);
}

HRESULT VisSGVisitor::EndVisit(IVisSGNode& node) {
  return EndLevel(node);
}
HRESULT VisSGVisitor::EndVisit(IVisSGPrimitive& primitive) {
  return EndLevel(primitive);
}

HRESULT VisSGVisitor::EndVisit(VisSGPrimitiveItem& item) {
  if (!_operating) return E_FAIL;
  // Drops the vertex components, so the component getters already fail when the operating visitor
  // hears of the end.
  _context.SetPrimitiveItemType(VisSGVisitorContext::NoItem);
  const HRESULT result = _operating->EndVisit(item);
  for (const auto& strategy : _strategies) strategy->EndApplyStrategy(item);
  return OnlyFailure(result);
}

HRESULT VisSGVisitor::VisitPoint(_VisDataType type, void* point) {
  if (!_operating) return E_FAIL;
  const auto ask = [&](VisSGStrategy& strategy, unsigned char& on) {
    strategy.ApplyStrategyOnPoint(type, point, on);
  };
  // A stopped point answers S_OK, so to the caller it looks like one that was visited.
  return IsLetThrough(ask) ? OnlyFailure(_operating->VisitPoint(type, point)) : S_OK;
}

HRESULT VisSGVisitor::VisitLine(_VisDataType type, void* a, void* b) {
  if (!_operating) return E_FAIL;
  const auto ask = [&](VisSGStrategy& strategy, unsigned char& on) {
    strategy.ApplyStrategyOnLine(type, a, b, on);
  };
  return IsLetThrough(ask) ? OnlyFailure(_operating->VisitLine(type, a, b)) : S_OK;
}

HRESULT VisSGVisitor::VisitTriangle(_VisDataType type, void* a, void* b, void* c) {
  if (!_operating) return E_FAIL;
  const auto ask = [&](VisSGStrategy& strategy, unsigned char& on) {
    strategy.ApplyStrategyOnTriangle(type, a, b, c, on);
  };
  return IsLetThrough(ask) ? OnlyFailure(_operating->VisitTriangle(type, a, b, c)) : S_OK;
}
