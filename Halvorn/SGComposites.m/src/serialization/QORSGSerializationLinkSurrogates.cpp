// The surrogates of what composites are held together by: owners, rings and hierarchies.
#include <algorithm>
#include <cstdlib>
#include <cxxabi.h>
#include <iterator>
#include <memory>
#include <string>
#include <typeinfo>
#include <unordered_map>

#include "System/QORReportOnce.h"
#include "composites/QORCompStreamOptionsForRep.h"
#include "composites/QORSGContext.h"
#include "graph/QORRep.h"
#include "serialization/QORSGSerializationSurrogateTemplate.h"
#include "serialization/QORSGSerializationSurrogates.h"
#include "serialization/QORSGStreamDefaultImpl.h"
#include "stream/QORStreamer.h"

namespace {

using ContextPtr = QORCompSerializationContext::Ptr;
using StreamPtr = QORCompStream::Ptr;
using CompositePtr = QORCompositeTPtr<QORSGComposite>;
using Ring = QORSGSerializationSurrogateTemplate<QORSGCompositeRing::Ptr>;
using Rings = QORSGSerializationSurrogateTemplate<std::vector<QORSGCompositeRing::Ptr>>;
using Composites = QORSGSerializationSurrogateTemplate<std::vector<CompositePtr>>;

// A topology finds the channel of meshes, which isn't for it.
bool HasSurrogate(const QORCompSerializationContext& context, const QORSGComposite& composite) {
  // BorrowChannel goes by GUID and mode and ignores the tag, so the tag is compared here.
  QOROnStackBorrowPtr<QORCompChannel> channel;
  return SUCCEEDED(context.BorrowChannel(composite.GetTrait(), channel)) &&
         channel->GetSupportedTrait().GetTraitTag() == composite.GetTrait().GetTraitTag();
}

std::string GetClassName(const QORSGComposite& composite) {
  // The demangled name is allocated with malloc, hence the deleter. It is null when demangling
  // fails, which gives an empty name.
  const std::unique_ptr<char, decltype(&std::free)> name(
      abi::__cxa_demangle(typeid(composite).name(), nullptr, nullptr, nullptr), std::free);
  return name ? name.get() : "";
}

// The policy may hold for one composite and what it owns.
bool IsPropagated(const ContextPtr& context, const QORSGComposite& composite, QORSGPropagationPolicy what) {
  QORSGPropagationPolicy policy;
  const void* chosen;
  if (FAILED(context->GetPropagationPolicy(policy, chosen))) return true;
  // Without a chosen composite the policy holds for all. With one, a composite that is neither the
  // chosen one nor owned by it propagates everything: if ring R is chosen and children are
  // excluded, the hierarchy of R leaves its children out, while that of another ring keeps them.
  return (policy & what) != 0 || (chosen && chosen != &composite && chosen != composite.GetOwner());
}

}  // namespace

// Owner.

HRESULT QORSGSerializationSurrogateComposite::Write(const ContextPtr& context, const StreamPtr& stream,
                                                    QORSGComposite& composite) {
  QORSGComposite* const owner = composite.GetOwner();
  const bool isWritten = owner && IsPropagated(context, composite, QORSGPropagateOwner) &&
                         context->IsStreamable(owner->GetTrait());
  // Null is written where the owner is left out, because Read takes one reference in any case.
  return QORSGSerializationSurrogateTemplate<CompositePtr>::Stream(context, stream,
                                                                   isWritten ? owner : nullptr);
}

// The owner is a ring, which takes the composite as its own when it is read itself. The stream's word isn't
// enough: a ring that doesn't hold the composite would never tell it of its end.
HRESULT QORSGSerializationSurrogateComposite::Read(const ContextPtr& context, const StreamPtr& stream,
                                                   QORSGComposite&) {
  CompositePtr owner;
  // Read to get past it and to notice a failure; the owner itself is dropped.
  return QORSGSerializationSurrogateTemplate<CompositePtr>::UnStream(context, stream, owner);
}

// Ring.

HRESULT QORSGSerializationSurrogateRing::PreStream(const ContextPtr& context, const CompositePtr& composite,
                                                   CompositePtr& written) {
  if (!context || !composite) return E_FAIL;
  auto& ring = static_cast<QORSGCompositeRing&>(*composite);
  const QORSGContext* const wanted = context->GetContext();
  // A context for the scene graph picks the ring chained for it, which may be another than the one
  // given. If there is none, written stays null and S_FALSE is returned, which the channel turns
  // into a null reference.
  written = wanted ? ring.GetChainedRingForContext(*wanted) : &ring;
  return written ? S_OK : S_FALSE;
}

HRESULT QORSGSerializationSurrogateRing::Write(const ContextPtr& context, const StreamPtr& stream,
                                               QORSGCompositeRing& ring) {
  struct Collector : QORSGTraverse<CompositePtr> {
    bool operator()(CompositePtr& composite) override {
      // What has no surrogate must stay out of the list, since the context couldn't make a
      // reference for it and the whole ring would fail.
      if (HasSurrogate(context, *composite))
        found.push_back(composite);
      else
        ReportLoss(*composite);
      return true;
    }
    void ReportLoss(const QORSGComposite& composite) const {
      // What only tells how the rep is saved isn't missed.
      if (composite.IsTraitSupported(QORCompStreamOptionsForRep::Trait().GetTraitGUID())) return;
      QOROnStackBorrowPtr<QORCompStream> stream;
      context.BorrowStream(stream);
      QORStreamer* const file = QORSGStreamDefaultImpl::FindStreamer(stream.Ptr());
      const std::string name = GetClassName(composite);
      // The loss goes to the streamer of the file if there is one behind the stream, otherwise to
      // the general report.
      if (file)
        file->ReportLoss("Files don't hold composites of this kind", name.c_str());
      else
        QORReportOnce("Streams don't hold composites of this kind without a channel for it", __FILE__,
                      __LINE__, name.c_str());
    }
    explicit Collector(const QORCompSerializationContext& context) : context(context) {}
    const QORCompSerializationContext& context;
    std::vector<CompositePtr> found;
  } collector(*context);
  ring.TraverseAll(collector);
  return Composites::Stream(context, stream, collector.found);
}

HRESULT QORSGSerializationSurrogateRing::Read(const ContextPtr& context, const StreamPtr& stream,
                                              QORSGCompositeRing& ring) {
  std::vector<CompositePtr> composites;
  // The whole list is read before the ring is touched, so a failure leaves it as it was.
  // Composites in the list may still be empty, as their own records can come later.
  const HRESULT result = Composites::UnStream(context, stream, composites);
  if (FAILED(result)) return result;
  // A ring on a rep takes nothing.
  QORRep* const rep = ring.GetAssociation();
  // Taken off the rep for the time of filling and put back at the end.
  if (rep) ring.SetAssociation(nullptr, QORAssociateRing);
  for (const CompositePtr& composite : composites) ring.AddComposite(composite, QORRingSilent);
  ring.Flush();
  return rep ? ring.SetAssociation(rep, QORAssociateChain) : S_OK;
}

// Hierarchy.

HRESULT QORSGSerializationSurrogateHierarchy::Write(const ContextPtr& context, const StreamPtr& stream,
                                                    QORCompHierarchy& hierarchy) {
  std::vector<QORSGCompositeRing::Ptr> parents, children;
  QORSGCompositeRing::Ptr parent;
  if (IsPropagated(context, hierarchy, QORSGPropagateParents)) {
    parent = hierarchy.GetParent();
    parents.assign(hierarchy.GetParents().begin(), hierarchy.GetParents().end());
    // Read refuses lists with nulls in them. The single parent may be null.
    std::erase(parents, nullptr);
  }
  if (IsPropagated(context, hierarchy, QORSGPropagateChildren)) {
    children = hierarchy.GetChildren();
    std::erase(children, nullptr);
  }
  // The order, parent, parents, children, is the one Read expects. What the policy excludes is
  // written as null or as an empty list, so the layout stays the same.
  HRESULT result = Ring::Stream(context, stream, parent);
  if (SUCCEEDED(result)) result = Rings::Stream(context, stream, parents);
  return FAILED(result) ? result : Rings::Stream(context, stream, children);
}

HRESULT QORSGSerializationSurrogateHierarchy::Read(const ContextPtr& context, const StreamPtr& stream,
                                                   QORCompHierarchy& hierarchy) {
  std::vector<QORSGCompositeRing::Ptr> parents, children;
  QORSGCompositeRing::Ptr parent;
  HRESULT result = Ring::UnStream(context, stream, parent);
  if (SUCCEEDED(result)) result = Rings::UnStream(context, stream, parents);
  if (SUCCEEDED(result)) result = Rings::UnStream(context, stream, children);
  if (FAILED(result)) return result;
  // Checked before the hierarchy is changed: up to here a bad record leaves its links alone.
  if (std::ranges::count(parents, nullptr) || std::ranges::count(children, nullptr)) return E_FAIL;

  hierarchy.RemoveAllParents();
  // Goes through a copy, since RemoveChild changes the list it would otherwise walk.
  for (const auto& former : std::vector(hierarchy.GetChildren())) hierarchy.RemoveChild(former);
  hierarchy.SetParent(parent.Get());
  for (const auto& ring : parents) hierarchy.AddParent(ring.Get());
  for (const auto& ring : children) hierarchy.AddChild(ring);
  return S_OK;
}

namespace {

constexpr int MaxDepth = 1000;  // events and ends of rings go down step by step

// The rings of hierarchies, as far as they hold them.
class HierarchyLinks {
 public:
  explicit HierarchyLinks(const std::vector<CompositePtr>& hierarchies) {
    for (const CompositePtr& composite : hierarchies) {
      auto* const hierarchy = static_cast<QORCompHierarchy*>(composite.Get());
      // A hierarchy without an owner has no ring and can't be found as anybody's child. The nodes
      // hold plain pointers, so the composites must outlive this object.
      _nodes.push_back({hierarchy, static_cast<QORSGCompositeRing*>(hierarchy->GetOwner())});
      if (_nodes.back().ring) _byRing.emplace(_nodes.back().ring, _nodes.size() - 1);
    }
  }

  // Whether no ring is below itself, nor too deep below others.
  bool IsTree() {
    // Counts for each node the links that lead to it from the given hierarchies. Children outside
    // of them are ignored here and below. A child with two parents is allowed, despite the name.
    // The counts live in the nodes and aren't reset after a failure, so this is to be called once
    // for an object.
    for (const Node& node : _nodes) {
      for (const auto& child : node.hierarchy->GetChildren()) {
        if (Node* const below = Find(child.Get())) ++below->openParents;
      }
    }
    std::vector<Node*> ready;
    for (Node& node : _nodes) {
      // The walk starts at the rings that none of the others has as a child.
      if (node.openParents == 0) ready.push_back(&node);
    }
    size_t visited = 0;
    for (; !ready.empty(); ++visited) {
      const Node& node = *ready.back();
      ready.pop_back();
      // A chain of 1001 rings ends at depth 1000 and passes; one more ring gives 1001 and fails.
      if (node.depth > MaxDepth) return false;
      for (const auto& child : node.hierarchy->GetChildren()) {
        Node* const below = Find(child.Get());
        if (!below) continue;
        // The longest way down counts. It is final when the node gets ready, because all of its
        // parents have been visited by then.
        below->depth = std::max(below->depth, node.depth + 1);
        if (--below->openParents == 0) ready.push_back(below);
      }
    }
    // Rings in a circle never get ready. If A holds B and B holds A, both start with one open
    // parent, nothing is visited, and 0 differs from 2.
    return visited == _nodes.size();
  }

  void Cut() {
    // Takes all links from all the given hierarchies, not just those of the circle, so nothing is
    // left that could lead back to itself.
    for (const Node& node : _nodes) node.hierarchy->RemoveAllParents();
    for (const Node& node : _nodes) {
      if (auto* const own = dynamic_cast<QORCompHierarchyDefaultImpl*>(node.hierarchy)) {
        own->RemoveAllChildren();  // many at the cost of each
      } else {
        for (const auto& child : std::vector(node.hierarchy->GetChildren()))
          node.hierarchy->RemoveChild(child);
      }
    }
  }

  // A parent that doesn't know its child wouldn't tell it of its end.
  void ForgetStrangers() {
    using Link = std::pair<const QORSGCompositeRing*, const QORSGCompositeRing*>;  // child and parent
    // Built from what the parents say about their children, and sorted so that each parent can be
    // looked up by a binary search instead of a walk through its children.
    std::vector<Link> links;
    for (const Node& node : _nodes) {
      if (!node.ring) continue;
      for (const auto& child : node.hierarchy->GetChildren()) links.emplace_back(child.Get(), node.ring);
    }
    std::ranges::sort(links);
    for (const Node& node : _nodes) {
      const auto isStranger = [&](const QORCompHierarchy::Parent& parent) {
        // Only the given hierarchies count as witnesses. A node without a ring can't be anybody's
        // child, so all its parents are strangers.
        return parent && !(node.ring && std::ranges::binary_search(links, Link(node.ring, parent)));
      };
      std::vector<QORCompHierarchy::Parent> parents = node.hierarchy->GetParents();
      QORCompHierarchy::Parent main = node.hierarchy->GetParent();
      // The erasing comes first, as it must happen even if the main parent is a stranger.
      // Hierarchies with nothing to correct aren't touched.
      if (std::erase_if(parents, isStranger) == 0 && !isStranger(main)) continue;
      // Say a ring names P and Q as parents, with Q as the main one, but only P has it among its
      // children. Q is dropped and P becomes the main parent.
      if (isStranger(main)) main = parents.empty() ? nullptr : parents.front();
      node.hierarchy->RemoveAllParents();
      for (const QORCompHierarchy::Parent& parent : parents) node.hierarchy->AddParent(parent);
      node.hierarchy->SetParent(main);
    }
  }

 private:
  struct Node {
    QORCompHierarchy* hierarchy;
    QORSGCompositeRing* ring;
    int openParents = 0;
    int depth = 0;
  };

  Node* Find(const QORSGCompositeRing* ring) {
    const auto found = _byRing.find(ring);
    return found != _byRing.end() ? &_nodes[found->second] : nullptr;
  }

  std::vector<Node> _nodes;
  std::unordered_map<const QORSGCompositeRing*, size_t> _byRing;
};

}  // namespace

bool QORSGSerializationSurrogateHierarchy::AreLinksReadable(const ContextPtr& context,
                                                            const std::vector<CompositePtr>& hierarchies) {
  // Hierarchies whose children the policy excludes are written without them and can't add to a
  // circle. The channel asks this before it writes its block, so that it doesn't write what
  // CheckLinks would refuse on reading.
  std::vector<CompositePtr> withChildren;
  std::ranges::copy_if(hierarchies, std::back_inserter(withChildren), [&](const CompositePtr& hierarchy) {
    return IsPropagated(context, *hierarchy, QORSGPropagateChildren);
  });
  return HierarchyLinks(withChildren).IsTree();
}

HRESULT QORSGSerializationSurrogateHierarchy::CheckLinks(const std::vector<CompositePtr>& hierarchies) {
  HierarchyLinks links(hierarchies);
  // Circles and excessive depth come first, as they make the links as a whole unusable: all are
  // cut and the stream counts as damaged. One-sided parents are merely corrected, and the result
  // is still a success.
  if (!links.IsTree()) {
    links.Cut();
    return E_FAIL;
  }
  links.ForgetStrangers();
  return S_OK;
}
