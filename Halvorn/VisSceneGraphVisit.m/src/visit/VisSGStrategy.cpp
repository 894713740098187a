/*
 * Decides how far a walk through the scene graph goes and which nodes and elements it leaves out.
 * The factory turns a visitor's definition into a list of strategies: one for the level, up to two
 * that compare a node attribute, and one for each kind of filter asked for. The filter strategies
 * share no state; each has its own stack, which AddFilter and RemoveFilter change while the walk
 * enters and leaves nodes. Calls to begin and end a node must be paired, because a filter strategy
 * remembers for every open node what it did.
 */
#include "visit/VisSGStrategy.h"

#include "filters/QORVisFilter.h"
#include "filters/QORVisFiltersStack.h"
#include "visit/VisSGVisitor.h"

namespace {

// Clears the flag for the kind of object that lies below the wanted level: items at the level of
// primitives, primitives at the level of nodes. At the level of groups, a node passes only if it
// has children.
class VisSGLevelStrategy final : public VisSGStrategy {
 public:
  explicit VisSGLevelStrategy(VisSGVisitorStrategy_Level level) : _level(level) {}

  HRESULT ApplyStrategy(VisSGPrimitiveItem&, unsigned char& goOn) override {
    goOn = _level != VisSGVisitorStrategy_Level_Primitives;
    return S_OK;
  }
  HRESULT ApplyStrategy(IVisSGPrimitive&, unsigned char& goOn) override {
    goOn = _level != VisSGVisitorStrategy_Level_Nodes;
    return S_OK;
  }
  HRESULT ApplyStrategy(IVisSGNode& node, unsigned char& goOn) override {
    if (_level != VisSGVisitorStrategy_Level_Groups) return S_OK;
    void* children = nullptr;
    // Starting an iteration is how the code finds out whether there are children; one that has
    // started must be ended again.
    const bool started = SUCCEEDED(node.StartIterationOnChildren(children));
    goOn = children != nullptr;
    return started ? node.EndIterationOnChildren(children) : S_OK;
  }

 private:
  const VisSGVisitorStrategy_Level _level;
};

// Stops the nodes that have a value in a switch: it serves both what is shown and what can be picked.
class VisSGSwitchStrategy final : public VisSGStrategy {
 public:
  VisSGSwitchStrategy(_VisAttributeID id, uint8_t removed) : _id(id), _removed(removed) {}

  using VisSGStrategy::BeginApplyStrategy;
  HRESULT BeginApplyStrategy(IVisSGNode& node, unsigned char& goOn) override {
    uint8_t value;
    // A node without the attribute goes on. The failure is tested first, as `value` is not set
    // then.
    goOn = FAILED(node.GetAttribute(_id, VisDataType_UInt8, &value)) || value != _removed;
    return S_OK;
  }

 private:
  const _VisAttributeID _id;
  const uint8_t _removed;
};

// The last member tells whether points, lines and triangles are tested as well, or whole nodes
// only.
constexpr struct {
  VisSGVisitorStrategy_GeomRemoval removal;
  GUID filterInterface;
  bool testsElements;
} filterKinds[] = {{VisSGVisitorStrategy_GeomRemoval_Clipping, IID_IVisSGClippingFilter, true},
                   {VisSGVisitorStrategy_GeomRemoval_Layer, IID_IVisSGLayerFilter, false},
                   {VisSGVisitorStrategy_GeomRemoval_Context, IID_IVisSGContextFilter, false},
                   {VisSGVisitorStrategy_GeomRemoval_2DMode, IID_IVisSG2DModeFilter, false},
                   {VisSGVisitorStrategy_GeomRemoval_Scissor, IID_IVisSGScissorFilter, true}};

constexpr int Filtered = 1;  // other answers mean that a part is left

}  // namespace

VisSGStrategy::~VisSGStrategy() = default;

std::vector<std::unique_ptr<VisSGStrategy>> VisSGStrategyFactory::Build(
    const VisSGVisitorStrategyDefine& define, VisSGVisitor& visitor) {
  std::vector<std::unique_ptr<VisSGStrategy>> strategies;
  VisSGVisitorStrategy_Level level;
  define.GetVisitLevel(level);
  strategies.emplace_back(new VisSGLevelStrategy(level));
  const bool removesHidden = define.IsFilterApply(VisSGVisitorStrategy_GeomRemoval_Hidden);
  // One switch serves both cases. Removing hidden nodes stops the value 1, removing shown ones
  // stops 0; if both are asked for, hidden wins.
  if (removesHidden || define.IsFilterApply(VisSGVisitorStrategy_GeomRemoval_Shown))
    strategies.emplace_back(new VisSGSwitchStrategy(VisAttributeID_NoShow, removesHidden));
  if (define.IsFilterApply(VisSGVisitorStrategy_GeomRemoval_Unpickable))
    strategies.emplace_back(new VisSGSwitchStrategy(VisAttributeID_PickMode, 1));
  for (const auto& kind : filterKinds) {
    // The strategy keeps a reference to the visitor, which therefore has to outlive it.
    if (define.IsFilterApply(kind.removal))
      strategies.emplace_back(new VisSGFilterStrategy(visitor, kind.filterInterface, kind.testsElements));
  }
  return strategies;
}

VisSGFilterStrategy::VisSGFilterStrategy(VisSGVisitor& visitor, const GUID& filterInterface,
                                         bool testsElements)
    : _visitor(visitor), _filterInterface(filterInterface), _testsElements(testsElements) {}

VisSGFilterStrategy::~VisSGFilterStrategy() {
  if (_stack) _stack->Release();
}

HRESULT VisSGFilterStrategy::GetVisitor(VisSGVisitor*& visitor) const {
  (visitor = &_visitor)->AddRef();
  return S_OK;
}

// A successful query adds a reference, which is released at once because only the answer matters.
// A filter without an object is refused too, so AddFilter and RemoveFilter can use the object
// without a test.
bool VisSGFilterStrategy::IsOwnKind(IVisSGFilter& filter) const {
  void* found = nullptr;
  if (FAILED(filter.QueryInterface(_filterInterface, &found))) return false;
  static_cast<IVisSGObject*>(found)->Release();
  return filter.GetObject();
}

HRESULT VisSGFilterStrategy::AddFilter(IVisSGFilter& filter) {
  if (!IsOwnKind(filter)) return E_FAIL;
  // Created on first use; until then nodes and elements pass without a test.
  if (!_stack) _stack = QORVisFiltersStack::Create();
  return static_cast<QORVisFilter*>(filter.GetObject())->Push(_visitor, *_stack);
}

HRESULT VisSGFilterStrategy::RemoveFilter(IVisSGFilter& filter) {
  if (!_stack || !IsOwnKind(filter)) return E_FAIL;
  return static_cast<QORVisFilter*>(filter.GetObject())->Pop(_visitor, *_stack);
}

HRESULT VisSGFilterStrategy::BeginApplyStrategy(IVisSGNode& node, unsigned char& goOn) {
  int answer = 0;
  // The result isn't looked at: if no answer is given, 0 stands and the node goes on.
  if (_stack) _stack->IsFiltered(node, _visitor, answer);
  goOn = answer != Filtered;
  // An entry is pushed for stopped nodes too, so they also need their EndApplyStrategy. It records
  // the state at this moment: if the first filter is added inside an open node, that node's entry
  // is false and the filters aren't told of an end they saw no beginning of.
  _entered.push_back(_stack && goOn);
  return _entered.back() ? _stack->FilterSGNode(node, _visitor) : S_OK;
}

HRESULT VisSGFilterStrategy::EndApplyStrategy(IVisSGNode& node) {
  if (_entered.empty()) return S_OK;
  const bool entered = _entered.back();
  _entered.pop_back();
  return entered ? _stack->EndFilterSGNode(node, _visitor) : S_OK;
}

HRESULT VisSGFilterStrategy::TestElement(unsigned char& goOn, auto&& test) const {
  // Leaves the flag as the caller set it. The lambdas below use `_stack` without a test and rely
  // on this return.
  if (!_stack || !_testsElements) return S_OK;
  int answer = 0;
  const HRESULT result = test(answer);
  goOn = answer != Filtered;
  return result;
}

HRESULT VisSGFilterStrategy::ApplyStrategyOnPoint(_VisDataType type, void* point, unsigned char& goOn) {
  return TestElement(goOn,
                     [&](int& answer) { return _stack->IsSGPointFiltered(type, point, _visitor, answer); });
}

HRESULT VisSGFilterStrategy::ApplyStrategyOnLine(_VisDataType type, void* a, void* b, unsigned char& goOn) {
  return TestElement(goOn,
                     [&](int& answer) { return _stack->IsSGLineFiltered(type, a, b, _visitor, answer); });
}

HRESULT VisSGFilterStrategy::ApplyStrategyOnTriangle(_VisDataType type, void* a, void* b, void* c,
                                                     unsigned char& goOn) {
  return TestElement(
      goOn, [&](int& answer) { return _stack->IsSGTriangleFiltered(type, a, b, c, _visitor, answer); });
}
