#pragma once

#include <map>

#include "materials/QORDecalProjector.h"
#include "materials/QORDecalStack.h"
#include "occurrence/VisSGMaterialFeature.h"
#include "occurrence/VisSGMatrixFeature.h"

class QORNotification;

// The decals among the material applications of a rep.
class QOR_EXPORT VisSGDecalHelpers {
 public:
  // Those that are attached here and have a material.
  static unsigned GetDecalCount(const QORRep& rep);
  // One of those, or one that is applied here.
  static bool HasDecal(const QORRep& rep);
  // Places the attached ones by the matrix, with the feature as their user data, then applies the others.
  static void PushDecals(QORDecalStack& stack, const QORRep& rep, const QOR4x4Matrix& matrix,
                         VisSGMaterialFeature* feature);
  static VisSGMaterialFeature::UVTransform GetPlacement(const VisMaterialApplication& application);
};

// Turns what a decal stack tells into a position in the decal tree.
class QOR_EXPORT VisSGDecalTreeResolver final : public QORDecalStack::Visitor {
 public:
  explicit VisSGDecalTreeResolver(VisSGMaterialHandler::DecalTreePosition& position) : m_CurPos(position) {}

  void PushDecal(const QORDecalProjector* projector, VisMaterialApplication* application,
                 const QOR4x4Matrix& matrix, const float* placement, void* userData) override;
  void PopDecal(const QORDecalProjector* iProj) override;

 private:
  VisSGMaterialHandler::DecalTreePosition& m_CurPos;
};

// Watches the projectors in use, and marks the tree when one changes.
class QOR_EXPORT VisSGDecalUpdateSubscriber : public VisSGCounted {
 public:
  explicit VisSGDecalUpdateSubscriber(QORDecalTree& tree) : _tree(&tree) {}

  // Counted for each pair.
  void AddDecalOnRep(const QORDecalProjector* iDecal, QORRep* iRep);
  void RemoveDecalOnRep(const QORDecalProjector* projector, const QORRep* rep);
  void Clear();

 private:
  struct Subscription {
    QORHandler<const QORDecalProjector> projector;
    QORRep_WR rep;
    int callbacks[2];
    uint32_t uses = 0;
  };

  ~VisSGDecalUpdateSubscriber() override;
  static void Cancel(const Subscription& subscription);
  void OnDecalMaterialChange(const char*, void*, QORNotification*, void* subscription, int);
  void OnDecalMatrixChange(const char*, void*, QORNotification*, void*, int) { _tree->SetDirtyTransform(); }

  QORHandler<QORDecalTree> _tree;
  std::map<std::pair<const QORDecalProjector*, const QORRep*>, Subscription> _subscriptions;
};

// Moves the decals of the tree with the occurrences that they are attached to.
class QOR_EXPORT VisSGDecalMatrixObserver : public VisSGMatrixFeatureObserver {
 public:
  explicit VisSGDecalMatrixObserver(QORDecalTree& tree) : _tree(tree) {}

  VisSGMatrixFeatureObserver* Duplicate() const override { return new VisSGDecalMatrixObserver(_tree); }
  void DescendBranch(void*, VisSGOccurrenceNode& node, const QOR4x4Matrix& matrix, bool) override;
  VisSGFeatureType ApplicableFeature() const override { return VisSGFeature_Material; }

 private:
  QORDecalTree& _tree;
};
