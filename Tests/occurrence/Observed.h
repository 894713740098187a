/*
 * Gives the occurrence tests an observer together with a client that records what the observer
 * tells it. The constructor subscribes to the features, registers the root and catches up, so a
 * test starts with a full set of entries. After an edit, a test calls CatchUp and reads the flags
 * in the entries, which add up until the test clears them.
 */
#pragma once

#include <gtest/gtest.h>
#include <map>

#include "geometry/QOR4x4Matrix.h"
#include "occurrence/VisSGOccurrenceObserver.h"
#include "reps/QOR3DBagRep.h"
#include "support/Held.h"

using Node = VisSGOccurrenceNode;
using Flags = VisSGOccurrenceModifiedFlags;
using Path = std::vector<QORRep*>;

// Bags are inner nodes and all else is a leaf, whatever drawables there are.
struct PlainStatus : VisSGObserverRepStatusHandler {
  // The observer needs a copy of its own, because Observed passes a handler that ends with its
  // constructor.
  PlainStatus* Duplicate() const override { return new PlainStatus; }
  Status GetStatus(QORRep& rep, bool& compiled) override {
    // Checked before the kind of rep, so a bag that is not observable is no inner node either.
    compiled = rep.IsObservable();
    return !compiled ? NotObserved : rep.GetChildren() ? InnerNode : TerminalNode;
  }
};

inline Path PathOf(const Node* node) {
  Path path;
  // Climbs from the leaf and inserts at the front, so the path starts with the root.
  for (; node; node = node->GetFather()) path.insert(path.begin(), node->GetSGNode());
  return path;
}

inline QOR4x4Matrix Shift(float x, float y = 0, float z = 0) {
  return QOR4x4Matrix(QORMathVectorf(x, y, z));
}

// An observer of all features with a client that knows only what it is told.
class Observed : public IVisSGOccurrenceNotifier {
 public:
  struct Options {
    bool lateMatrices = true, lateNotifier = true, drawOrder = true, plainStatus = true;
  };
  struct Entry {
    Node* node;
    Flags heard;  // since the last look
    uint32_t order = 0;
  };

  Observed(QORRep& root, Options options) {
    const PlainStatus status;
    observer.reset(
        VisSGOccurrenceObserver::CreateObserver(options.plainStatus ? &status : nullptr, options.drawOrder));
    observer->ListenToMatrixFeature(options.lateMatrices);
    observer->ListenToAttributesFeature();
    observer->ListenToMaterialFeature();
    observer->ListenToAnnotationFilterFeature();
    observer->ListenToAnnotationValueFeature();
    observer->ListenToGeometryFeature();
    observer->ListenToRenderPropFeature();
    observer->ListenToTextureMatrixFeature();
    observer->ListenToFilterFeature();
    observer->ListenToLayerPriorityFeature();
    // Set before the root is registered, so that the first occurrences are announced too.
    SetObserver(observer.get(), options.lateNotifier);
    observer->RegisterRootRep(root);
    CatchUp();
  }
  explicit Observed(QORRep& root) : Observed(root, Options()) {}

  void CatchUp() {
    // Post-processing comes first, so that its results are part of what is then dispatched.
    observer->UpdatePostProcess();
    observer->DispatchNotification(this);
  }
  Node* At(const Path& path) const {
    Node* node = observer->GetRoot();
    // Starts at 1 because path[0] stands for the root itself. Gives null as soon as a step has no
    // occurrence.
    for (size_t i = 1; node && i < path.size(); ++i) node = observer->GetOccurrenceChildOf(*path[i], node);
    return node;
  }

  void* OnOccurrenceCreated(VisSGOccurrenceObserver*, Node* node, const Flags&) override {
    // Keys count up from 1 in the order of creation and are not reused, so a test can name an
    // occurrence by number. A new entry counts as having heard everything.
    entries[++created] = {node, ~Flags()};
    return reinterpret_cast<void*>(created);
  }
  void OnOccurrenceDeleted(VisSGOccurrenceObserver*, void* key) override {
    EXPECT_EQ(entries.erase(reinterpret_cast<uintptr_t>(key)), 1u);
  }
  void OnOccurrenceModified(VisSGOccurrenceObserver*, Node* node, const Flags& flags, void* key) override {
    Find(node, key).heard |= flags;
  }
  void OnOccurrencesDrawOrderModified(Node* node, void* key) override {
    Find(node, key).order = observer->getDrawOrder(node, false);
  }
  void OnResourcesModified(VisSGOccurrenceObserver*, VisSGFeatureType, unsigned begin, unsigned) override {
    resources.push_back(begin);
  }

  std::map<uintptr_t, Entry> entries;
  std::vector<unsigned> resources;
  uintptr_t created = 0;
  // The last member is destroyed first, so the entries still exist if the observer calls back
  // while it ends.
  QORHolder<VisSGOccurrenceObserver> observer;

 private:
  Entry& Find(const Node* node, void* key) {
    // Throws on a key that was not handed out or is already deleted.
    Entry& entry = entries.at(reinterpret_cast<uintptr_t>(key));
    EXPECT_EQ(entry.node, node);
    return entry;
  }
};
