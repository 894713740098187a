/*
 * Lets paths through a graph choose reps, and tells each traversal where it stands relative to
 * them. The model tree holds the paths as given and owns their entries; the data tree holds the
 * reps that they resolve to and points back at the entries. An entry is pending until Initialize
 * links it at the start of a traversal, and Update makes it pending again when its reps are gone
 * or have moved. Each traversal has its own Walk on the stack, which must meet a rep before it
 * descends into it, and ascend afterwards.
 */
#include "filters/l_QORVisPathFilter.h"

#include <mutex>
#include <ranges>
#include <utility>

#include "Engine/IVisSG.h"
#include "filters/QORVisFiltersStack.h"
#include "filters/QORVisPublisher.h"
#include "filters/QORVisVisitorQueries.h"
#include "graph/QORBagChildren.h"
#include "graph/QORBagNesting.h"
#include "graph/QORGraphRevision.h"
#include "graph/QORParentsLock.h"
#include "graph/QORRepPath.h"
#include "render/QORRender.h"

namespace {

// As a child, or as a level of detail.
bool IsRightBelow(const QORRep& rep, QORRep& above) {
  // Indices below GetNbParents give the parents; the one right after them gives the rep that this
  // is a level of detail of. With two parents, that is index 2.
  return QORBagChildren::IsChildOf(rep, above) || rep.GetRepAbove(rep.GetNbParents()) == &above;
}

// What stands for all of a bag, or the finest level of detail; else null.
QORRep* GetOnlyChild(QORRep& rep) {
  void* state = nullptr;
  QORRep *only = nullptr, *next = nullptr;
  if (FAILED(rep.StartIterationOnChildren(state))) return nullptr;
  if (FAILED(rep.GetNextChild(state, only)) || SUCCEEDED(rep.GetNextChild(state, next))) only = nullptr;
  rep.EndIterationOnChildren(state);
  return only;
}

// Paths lead into the level that picks meet. Another one that stands in for it looks as they say, if they
// mean all of it.
const QORVisPathDataNode* FindForLevel(const QORRep& rep, const QORRep* above,
                                       const QORVisPathDataNode* node) {
  QORRep* whole = rep.GetRepAbove(rep.GetNbParents());
  // Only a level of the rep that the traversal is in qualifies. If that rep has a finest level F
  // and a coarse level C, and a path ends at F, meeting C gives the node of F.
  if (!whole || whole != above) return nullptr;
  // A level may hold its holder.
  for (int depth = 0; depth < QORBagNesting::MaxDepth && (whole = GetOnlyChild(*whole)); ++depth) {
    if (whole == &rep) return nullptr;  // no other one
    const QORVisPathDataNode* const next = node->FindNext(*whole);
    if (!next) continue;
    if (next->entry) return next;
    node = next;
  }
  return nullptr;
}

// Without looking above the end.
bool IsBelow(const QORRep& rep, const QORRep& bag, const QORRep* end) {
  const QORParentsLock lock;
  const QORBagNesting nesting;
  if (nesting.IsTooDeep()) return false;
  for (int i = 0; const QORRep* const above = rep.GetRepAbove(i); ++i) {
    // The end itself is compared with the bag, but not climbed past.
    if (above == &bag || (above != end && IsBelow(*above, bag, end))) return true;
  }
  return false;
}

// A path may leave reps out. But one that names a child of its last rep means that child, not the same rep
// further down, behind a detour through one of its siblings.
bool IsOtherOccurrence(const QORRep& rep, const QORVisPathDataNode& above, const QORRep& detour) {
  // With a path from P to its child A, an A met inside another child B of P is not the one meant,
  // as A is also right below P.
  if (QORRep* const parent = above.rep.GiveRep()) return IsRightBelow(rep, *parent);
  const QORParentsLock lock;
  // The root node has no rep, so the parents of the detour take its place: a rep right below one
  // of them is a sibling of the detour.
  for (int i = 0; QORRep* const parent = detour.GetRepAbove(i); ++i) {
    if (IsRightBelow(rep, *parent)) return true;
  }
  return false;
}

template <class Node>
void PublishTree(const Node& node, QORVisPublisher& publisher, const char* section, auto&& publishNode) {
  publisher.PublishSection(section, [&] {
    publishNode(node);
    for (const Node* child = node.GetFirstChild(); child; child = child->GetNextSibling())
      PublishTree(*child, publisher, section, publishNode);
  });
}

}  // namespace

QORVisPathDataNode::Validity QORVisPathDataNode::GetValidity() const {
  if (!GetParent()) return Valid;
  const QORRep* const own = rep.GiveRep();
  if (!own) return RepIsGone;
  // Right below the root there is no parent rep to compare with, so being alive is enough.
  if (!GetParent()->GetParent()) return Valid;
  QORRep* const parent = GetParent()->rep.GiveRep();
  return parent && IsRightBelow(*own, *parent) ? Valid : RepHasMoved;
}

l_QORVisPathFilter::l_QORVisPathFilter(QORVisPathStrategy& strategy, Rivals rivals)
    : _strategy(QORHold(&strategy)), _rivals(rivals) {}

l_QORVisPathFilter::~l_QORVisPathFilter() = default;

// Paths with a common start share its nodes. An empty path gives null, so the root gets no entry.
// The position is kept in the path itself, so two loops over one path must not overlap.
QORVisPathModelNode* l_QORVisPathFilter::MakeModelNode(const QORPathElement& path) {
  QORVisPathModelNode* node = &_model;
  path.InitToTopElement();
  while (QORBaseUnknown* const element = path.NextChildElement()) {
    QORVisPathModelNode* const child = node->FindChild(element);
    node = child ? child : &node->AddChild(element);
  }
  return node == &_model ? nullptr : node;
}

// The node owns the entry, while the lists only refer to it. The node must have none yet, because
// the old one would die while still listed.
void l_QORVisPathFilter::Adopt(QORVisPathModelNode& node, std::unique_ptr<QORVisPathEntry> entry) {
  node.entry = std::move(entry);
  _all.Append(*node.entry);
  _pending.Append(*node.entry);
  ResolveSoon();
}

void l_QORVisPathFilter::ResolveSoon() {
  // Initialize lowers this flag even if some entries failed, so these wait for the next raise
  // instead of being tried at each traversal.
  if (_pending.GetSize() != 0) _isToResolve = true;
}

HRESULT l_QORVisPathFilter::RemovePath(const QORPathElement& path) {
  QORVisPathModelNode* node = &_model;
  path.InitToTopElement();
  while (QORBaseUnknown* const element = path.NextChildElement()) {
    if (!(node = node->FindChild(element))) return E_FAIL;
  }
  // Keeps the entry alive until the lists and the data node have let go of it.
  const std::unique_ptr<QORVisPathEntry> entry = std::move(node->entry);
  if (!entry) return S_OK;
  _all.Remove(*entry);
  _pending.Remove(*entry);
  if (entry->_node) {
    entry->_node->entry = nullptr;
    QORVisPathDataNode::Prune(entry->_node);
  }
  QORVisPathModelNode::Prune(node);
  return S_OK;
}

void l_QORVisPathFilter::Clear() {
  // What refers to the entries goes first; the model tree, which owns them, goes last.
  _all.Clear();
  _pending.Clear();
  _data.DeleteChildren();
  _model.DeleteChildren();
}

size_t l_QORVisPathFilter::GetPendingCount() const {
  const std::lock_guard lock(_mutex);
  return _pending.GetSize();
}

QORVisPathEntry* l_QORVisPathFilter::GetPending(size_t index) const {
  const std::lock_guard lock(_mutex);
  return index < _pending.GetSize() ? _pending.GetEntries()[index] : nullptr;
}

void l_QORVisPathFilter::Initialize() {
  // BeginTraversal already holds this mutex when it calls, so it must be a recursive one. The lock
  // therefore does not stop a strategy from coming back here on the same thread; the flag does.
  const std::lock_guard lock(_mutex);
  if (_isResolving) return;  // a strategy looks through the graph
  struct Scope {
    explicit Scope(bool& isInside) : isInside(isInside) { isInside = true; }
    ~Scope() { isInside = false; }
    bool& isInside;
  } const scope(_isResolving);
  // A copy, because each success removes an entry from the list itself.
  const std::vector<QORVisPathEntry*> waiting = _pending.GetEntries();
  for (QORVisPathEntry* const entry : waiting)
    if (Link(*entry)) _pending.Remove(*entry);
  _isToResolve = false;
}

// True means that the entry need not wait any longer, which includes losing to a rival. All reps
// are checked before the tree is touched, so a failure leaves no partial branch.
bool l_QORVisPathFilter::Link(QORVisPathEntry& entry) {
  QORRepPath reps;
  if (FAILED(Resolve(entry.GetPath(), reps)) || reps.Size() == 0) return false;
  for (int i = 0; i < reps.Size(); ++i) {
    if (!reps[i]) return false;
  }
  QORVisPathDataNode* node = &_data;
  for (int i = 0; i < reps.Size(); ++i) {
    const QORRep_WR rep(reps[i]);
    QORVisPathDataNode* child = node->FindChild(rep.GetRef());
    if (!child) (child = &node->AddChild(rep.GetRef()))->rep = rep;
    node = child;
  }
  // The loser leaves the pending list without a node, and GetReps resolves its path anew each
  // time.
  if (node->entry && _rivals == FirstWins) return true;
  // The earlier entry must forget the node that it loses: RemovePath would follow its pointer and
  // clear the link of the newcomer.
  if (node->entry) node->entry->_node = nullptr;
  node->entry = &entry;
  entry._node = node;
  QORGraphRevision::FilterPaths.Change();
  return true;
}

HRESULT l_QORVisPathFilter::GetReps(const QORVisPathEntry& entry, QORRepPath& repPath) const {
  const std::lock_guard lock(_mutex);
  std::vector<QORRep*> reps;
  for (const QORVisPathDataNode* node = entry._node; node && node->GetParent(); node = node->GetParent()) {
    // One rep that is gone or has moved spoils the whole chain, so the path is resolved afresh.
    if (node->GetValidity() != QORVisPathDataNode::Valid) return Resolve(entry.GetPath(), repPath);
    reps.push_back(node->rep.GiveRep());
  }
  if (reps.empty()) return Resolve(entry.GetPath(), repPath);
  for (QORRep* const rep : reps | std::views::reverse) repPath.AddRep(*rep, 1);
  return S_OK;
}

void l_QORVisPathFilter::Update() {
  const std::lock_guard lock(_mutex);
  const std::pair revisions(QORGraphRevision::Structure.Get(), QORGraphRevision::WeakReferences.Get());
  std::vector<QORVisPathDataNode*> invalid;
  // Stores the new revisions and compares the old ones in one step, so an unchanged graph costs no
  // walk over the tree. They were read before the check, so a change during it is seen next time.
  if (std::exchange(_checkedRevisions, revisions) != revisions) CollectInvalid(_data, invalid);
  std::vector<QORVisPathEntry*> entries;
  // Nodes are deleted only now, as deleting would break the walk over siblings. None of them lies
  // below another, because CollectInvalid stops at the first invalid node of a branch.
  for (QORVisPathDataNode* const node : invalid) {
    Detach(*node, entries);
    node->DeleteChildren();
    QORVisPathDataNode::Prune(node);
  }
  for (QORVisPathEntry* const entry : entries) _pending.Append(*entry);
  // Entries that failed before get another try here, even if nothing became invalid.
  ResolveSoon();
}

void l_QORVisPathFilter::CollectInvalid(QORVisPathDataNode& node, std::vector<QORVisPathDataNode*>& invalid) {
  if (node.GetValidity() != QORVisPathDataNode::Valid) return invalid.push_back(&node);
  for (QORVisPathDataNode* child = node.GetFirstChild(); child; child = child->GetNextSibling())
    CollectInvalid(*child, invalid);
}

void l_QORVisPathFilter::Detach(QORVisPathDataNode& node, std::vector<QORVisPathEntry*>& entries) {
  if (node.entry) entries.emplace_back(std::exchange(node.entry, nullptr))->_node = nullptr;
  for (QORVisPathDataNode* child = node.GetFirstChild(); child; child = child->GetNextSibling())
    Detach(*child, entries);
}

// Follows one traversal.
class l_QORVisPathFilter::Walk final : public l_QORVisFilter {
 public:
  // The first step has no rep, so Ascend never matches it and the list of steps is never empty.
  explicit Walk(l_QORVisPathFilter& letter)
      : _letter(QORHold(&letter)), _steps{{nullptr, &letter._data, nullptr, nullptr, false}} {}

  const l_QORVisFilter& GetLetter() const override { return *_letter; }
  bool ReachesInto(const QORRep& bag) const;

  int IsFiltered(QORRep& rep, QORRender& render, VisFilteringEnums& reason) override {
    const bool picks = render.IsAPickingRender();
    const Place place = Meet(rep, picks);
    // The last step is still that of the rep above: this rep gets its own in FilterRepresentation.
    return _letter->LeavesOut(place, _steps.back().isBelowChosen, picks, reason);
  }
  int IsFiltered(QORRep& rep, QORRender& render) override {
    VisFilteringEnums reason = VisFiltering_None;
    return IsFiltered(rep, render, reason);
  }
  void FilterRepresentation(QORRep& rep, QORRender& render) override {
    // Descend adds a step even for a rep without a node, so that Ascend finds one to remove. The
    // letter is called just for reps with a node, whose entry may be null.
    if (const QORVisPathDataNode* const node = Descend(rep)) _letter->Enter(rep, node->entry, render, _saved);
  }
  void EndFilterRepresentation(QORRep& rep, QORRender& render) override {
    if (const QORVisPathDataNode* const node = Ascend(rep)) _letter->Leave(node->entry, render, _saved);
  }

  HRESULT IsFiltered(IVisSGNode& node, VisSGVisitor& visitor, int& filtered) override;
  HRESULT FilterSGNode(IVisSGNode& node, VisSGVisitor&) override {
    QORRep* const rep = QORVisRepOfNode(node);
    if (rep) Descend(*rep);
    return rep ? S_OK : E_FAIL;
  }
  HRESULT EndFilterSGNode(IVisSGNode& node, VisSGVisitor&) override {
    const QORRep* const rep = QORVisRepOfNode(node);
    if (rep) Ascend(*rep);
    return rep ? S_OK : E_FAIL;
  }

  int pushCount = 1;

 protected:
  // Does without the scheduler that the base asks first: a walk belongs to one traversal alone.
  void Destroy() override { delete this; }

 private:
  // One for the start of the traversal, and one for each rep that it is in.
  struct Step {
    const QORRep* rep;
    const QORVisPathDataNode* node;  // whose children are looked for; null where no path goes on
    QORRep* detour;                  // the first rep since that node that is on no path
    const QORVisPathDataNode* entered;
    bool isBelowChosen;
  };

  // The traversal enters this rep next, unless a filter leaves it out.
  Place Meet(QORRep& rep, bool picks);
  // Both answer the rep's node, if it has one.
  const QORVisPathDataNode* Descend(QORRep& rep);
  const QORVisPathDataNode* Ascend(const QORRep& rep);

  const QORHolder<l_QORVisPathFilter> _letter;
  std::vector<Step> _steps;
  const QORVisPathDataNode* _candidate = nullptr;  // of the rep that was met last
  std::vector<int> _saved;                         // by the letter, in the render that walks
};

l_QORVisPathFilter::Place l_QORVisPathFilter::Walk::Meet(QORRep& rep, bool picks) {
  // Otherwise Descend could enter this rep with the node of an earlier one.
  _candidate = nullptr;
  const Step& step = _steps.back();
  if (!step.node) return BelowPaths;
  if (!rep.GetRepAbove(0)) return Root;
  const QORVisPathDataNode* node = step.node->FindNext(rep);
  if (!node)
    node = FindForLevel(rep, step.rep, step.node);
  else if (step.detour && IsOtherOccurrence(rep, *step.node, *step.detour))
    node = nullptr;
  if (!node) return BesidePaths;
  if (node->entry && node->entry->IsInvisible()) return Invisible;
  if (node->entry && picks && node->entry->IsNotPickable()) return NotPickable;
  _candidate = node;
  return node->entry ? Chosen : OnPath;
}

// Paths may leave out reps, such as the bag itself.
bool l_QORVisPathFilter::Walk::ReachesInto(const QORRep& bag) const {
  const QORVisPathDataNode* const node = _steps.back().node;
  for (const auto* next = node ? node->GetFirstChild() : nullptr; next; next = next->GetNextSibling()) {
    const QORRep* const rep = next->rep.GiveRep();
    // A path that ends at the bag does not reach into it; one that skips the bag and names a rep
    // farther down does.
    if (rep == &bag ? next->GetFirstChild() != nullptr : rep && IsBelow(*rep, bag, node->rep.GiveRep()))
      return true;
  }
  return false;
}

const QORVisPathDataNode* l_QORVisPathFilter::Walk::Descend(QORRep& rep) {
  // Starts from a copy of the step above. With a path that ends at A, entering A leaves no node,
  // so Meet answers BelowPaths for what is under it. A rep on no path keeps the node and, if it is
  // the first such, becomes the detour.
  Step step = _steps.back();
  step.rep = &rep;
  step.entered = std::exchange(_candidate, nullptr);
  if (step.entered) {
    step.node = step.entered->GetFirstChild() ? step.entered : nullptr;
    step.detour = nullptr;
    step.isBelowChosen |= step.entered->entry != nullptr;
  } else if (step.node && !rep.GetRepAbove(0)) {
    // Meet answered Root for this rep; what is below it counts as BelowPaths.
    step.node = nullptr;
  } else if (!step.detour) {
    step.detour = &rep;
  }
  return _steps.emplace_back(step).entered;
}

// Visitors also end the nodes that they did not enter.
const QORVisPathDataNode* l_QORVisPathFilter::Walk::Ascend(const QORRep& rep) {
  if (_steps.back().rep != &rep) return nullptr;
  const QORVisPathDataNode* const node = _steps.back().entered;
  _steps.pop_back();
  return node;
}

HRESULT l_QORVisPathFilter::Walk::IsFiltered(IVisSGNode& node, VisSGVisitor& visitor, int& filtered) {
  filtered = 1;
  QORRep* const rep = QORVisRepOfNode(node);
  if (!rep) return E_FAIL;
  const Place place = Meet(*rep, QORVisVisitorPicks(visitor));
  // A rep can be beside the paths and yet below a chosen one: with entries at P and at its child
  // A, another child B stays because P is chosen.
  filtered = place == Invisible || place == NotPickable ||
             (place == BesidePaths && _letter->HidesOthersFromVisitors() && !_steps.back().isBelowChosen);
  return S_OK;
}

l_QORVisPathFilter::Walk* l_QORVisPathFilter::FindWalk(const QORVisFiltersStack& stack) const {
  // The cast holds because BeginTraversal pushes nothing but a Walk in this letter's place.
  return static_cast<Walk*>(stack.FindFilter(*this));
}

bool l_QORVisPathFilter::ReachesInto(const QORRep& bag, const QORVisFiltersStack& stack) const {
  const Walk* const walk = FindWalk(stack);
  return walk && walk->ReachesInto(bag);
}

// In nested bags there is one walk: it follows each rep one step.
void l_QORVisPathFilter::BeginTraversal(QORVisFiltersStack& stack) {
  if (Walk* const known = FindWalk(stack)) {
    ++known->pushCount;
    return;
  }
  // Looked at without the lock, then again under it, since another thread may have resolved the
  // entries meanwhile. This must precede the walk, which starts on the data tree.
  if (_isToResolve) {
    const std::lock_guard lock(_mutex);
    if (_isToResolve) Initialize();
  }
  const QORHolder<Walk> walk(new Walk(*this));
  stack.PushFilter(walk.get());
}

void l_QORVisPathFilter::EndTraversal(QORVisFiltersStack& stack) {
  Walk* const walk = FindWalk(stack);
  // Two nested pushes need two pops: the count goes 2, 1, 0, and only the last removes the walk.
  if (walk && --walk->pushCount == 0) stack.PopFilter();
}

void l_QORVisPathFilter::Push(QORRepRender&, QORVisFiltersStack& stack) {
  BeginTraversal(stack);
}

void l_QORVisPathFilter::Pop(QORRepRender&, QORVisFiltersStack& stack) {
  EndTraversal(stack);
}

HRESULT l_QORVisPathFilter::Push(VisSGVisitor&, QORVisFiltersStack& stack) {
  BeginTraversal(stack);
  return S_OK;
}

HRESULT l_QORVisPathFilter::Pop(VisSGVisitor&, QORVisFiltersStack& stack) {
  EndTraversal(stack);
  return S_OK;
}

void l_QORVisPathFilter::PublishTrees(QORVisPublisher& publisher, const char* dataSection,
                                      const char* modelSection) const {
  PublishTree(_data, publisher, dataSection, [&](const QORVisPathDataNode& node) {
    // Null for the root node, which is published like the others.
    publisher.PublishPointer("rep", node.rep.GiveRep());
    publisher.PublishInt("validity", node.GetValidity());
    if (node.entry) node.entry->Publish(publisher);
  });
  PublishTree(_model, publisher, modelSection,
              [&](const QORVisPathModelNode& node) { publisher.PublishPointer("object", node.GetKey()); });
}
