/*
 * Works out, from the leaves up, the leaf range and compiled state of the bags it visits, and on
 * the way the draw order. StartUpdate empties the next order, the walk appends to it son by son,
 * and EndUpdate numbers it, swaps it in and notifies. Dirty sons are walked again, while clean
 * ones have their stretch copied from the current order, which must therefore stay untouched until
 * the swap.
 */
#include "occurrence/VisSGCompilePostProcess.h"

#include "occurrence/VisSGDrawOrderTable.h"
#include "occurrence/VisSGLayerPriorityFeature.h"
#include "occurrence/VisSGOccurrenceObserver.h"

namespace {

class CompilePostProcess : public VisSGPostProcessHandler {
 public:
  explicit CompilePostProcess(VisSGOccurrenceObserver& observer)
      : VisSGPostProcessHandler(observer, VisSGPostProcess_Compile, AllNodes) {}

  void StartUpdate(const Context& context) override {
    if (!context.buildsDrawOrder) return;
    VisSGDrawOrderTable::Order& next = context.drawOrder->next;
    next.nodes.clear();
    next.positions.clear();
    next.nodes.reserve(context.counters.alive);
    next.positions.reserve(context.counters.alive);
  }

  // The new order holds by the time the notifier hears of it.
  void EndUpdate(const Context& context) override {
    if (!context.buildsDrawOrder) return;
    auto& [current, next] = *context.drawOrder;
    for (uint32_t position = 0; const Node* const node : next.nodes) next.positions.emplace(node, position++);
    // The old order now sits in next until the following StartUpdate clears it.
    std::swap(current, next);
    for (Node* const node : current.nodes) GetObserver().DrawOrderOccurrenceNotification(*node);
  }

 private:
  bool _UpdatePostProcess(const Context& context, Node& node) override {
    IncrementCounters(true);
    if (!node.IsCullable()) {
      Gather(context, node.NodeAsBagRef());
    } else if (context.buildsDrawOrder && node.GetNodeId()) {
      context.drawOrder->next.nodes.push_back(&node);
    }
    // This comes after Gather, which has just set the compiled flag of a bag.
    node.GetSGNode()->SetCompiledHierarchy(node.IsObservable() && node.IsFullyCompiled());
    return !node.IsCullable();
  }

  void Gather(const Context& context, VisSGOccurrenceBag& bag) {
    bool allCompiled =
        bag.IsObservable() && !bag.Has(Node::MissingChildInOccurrenceGraph | Node::VisitedInFrames);
    Node *first = nullptr, *last = nullptr;
    uint32_t count = 0;
    bag.ForEachAliveSon([&](Node& son) {
      // A dirty son goes through its own update first, so that the state and range read from it
      // below are current.
      son.IsPostProcDirty(GetPPShift()) ? void(UpdatePostProcess(context, son)) : KeepOrder(context, son);
      allCompiled = allCompiled && son.IsObservable() && son.IsFullyCompiled();
      // A son without leaves has already counted for allCompiled, but has no ends to give to the
      // range.
      if (son.GetNbLeafNodesSafe() == 0) return;
      count += son.GetNbLeafNodesSafe();
      if (!first) first = son.GetFirstLeafNodeSafe();
      last = son.GetLastLeafNodeSafe();
    });
    bag.SetDrawOrderData(first, last, count);
    bag.SetFullyCompiled(allCompiled);
    if (auto* const priorities = GetObserver().GetFeatureHandler(VisSGFeature_LayerPriority))
      static_cast<VisSGLayerPriorityHandler*>(priorities)->UpdateIsoPriorities(bag);
  }

  static void KeepOrder(const Context& context, Node& clean) {
    if (!context.buildsDrawOrder || clean.GetNbLeafNodesSafe() == 0) return;
    auto& [current, next] = *context.drawOrder;
    // With the first leaf at position 5 and 3 leaves, entries 5 to 7 are copied. This needs the
    // leaves of a clean son to be adjacent in the current order, and the first of them to have a
    // position there.
    const auto first = current.nodes.begin() + current.positions.at(clean.GetFirstLeafNodeSafe());
    next.nodes.insert(next.nodes.end(), first, first + clean.GetNbLeafNodesSafe());
  }
};

}  // namespace

VisSGPostProcessHandler* CreateCompilePostProcess(VisSGOccurrenceObserver& observer) {
  return new CompilePostProcess(observer);
}
