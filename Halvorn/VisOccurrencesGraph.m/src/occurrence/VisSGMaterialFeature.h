#pragma once

#include <array>
#include <memory>
#include <optional>
#include <vector>

#include "System/QORHandler.h"
#include "graph/QORRepWeakRef.h"
#include "materials/QORDecalTree.h"
#include "materials/UVKeyPair.h"
#include "occurrence/VisSGOccurrenceFeatureGenericHandler.h"

// The material that an occurrence is drawn in, how its texture lies, and the decals on it. All of it is what
// applies at the node, be it the rep's own or inherited.
class QOR_EXPORT VisSGMaterialFeature : public VisSGFeatureOf<VisSGMaterialFeature, VisSGFeature_Material,
                                                              VisSGObserverAllocationTable::Materials> {
 public:
  using UVTransform = std::array<float, 4>;  // translation u and v, rotation, scale

  VisSGMaterialFeature();
  ~VisSGMaterialFeature();

  // Of the observer's VisSGMaterialUpdateSubscriber; 0 for none.
  uint32_t GetMaterialId() const { return _materialId; }
  uint32_t GetLayer() const { return _layer; }
  unsigned GetInheritMode() const { return Has(SecondMode) ? 2 : Has(FirstMode); }
  void SetInheritMode(unsigned mode) {
    Put(FirstMode | SecondMode, mode & 2 ? SecondMode : mode & 1 ? FirstMode : 0);
  }
  bool IsRaytraceable() const { return Has(Raytraceable); }
  void SetRaytraceability(bool on) { Set(Raytraceable, on); }
  // Whether the material is that of its own rep.
  bool IsMaterialOwn() const { return Has(OwnMaterial); }
  // Empty, and null, for the default.
  const std::vector<UVKeyPair>& GetUVKeyMap() const { return _keyMap; }
  const float* GetUVTransform() const { return _uvTransform == NoTransform ? nullptr : _uvTransform.data(); }
  const VisSGMaterialFeature* GetParentFeature() const { return _parent; }
  const QORDecalTree::Node* GetDecalNode() const { return _decalNode; }
  uint32_t GetRenderingStyle() const { return _renderingStyle; }

 private:
  friend class VisSGMaterialHandler;
  static constexpr uint64_t FirstMode = 1 << 5, SecondMode = 1 << 6, Raytraceable = 1 << 7,
                            OwnMaterial = 1 << 9;
  static constexpr UVTransform NoTransform{0, 0, 0, 1};
  struct Decals;

  std::vector<UVKeyPair> _keyMap;
  UVTransform _uvTransform = NoTransform;
  uint32_t _materialId = 0;
  uint32_t _layer = 0;
  uint32_t _renderingStyle = 0;
  const VisSGMaterialFeature* _parent = nullptr;
  const QORDecalTree::Node* _decalNode = nullptr;
  std::unique_ptr<Decals> _decals;  // of its own rep
};

class VisSGMaterialUpdateSubscriber;

class QOR_EXPORT VisSGMaterialHandler : public VisSGHandlerOf<VisSGMaterialFeature> {
 public:
  // A combination of decals: a node of the tree, and those that follow it.
  struct DecalTreePosition {
    const QORDecalTree::Node* curNode = nullptr;
    std::vector<QORDecalTree::Item> items;
  };

  VisSGMaterialHandler(VisSGOccurrenceObserver& observer, Timing timing = Immediate)
      : VisSGHandlerOf(observer, OnlyObserved, timing) {}

  // As in frames.
  static bool ApplySonMaterial(uint32_t sonLayer, uint32_t fatherLayer, unsigned sonInheritance,
                               unsigned fatherMode);
  // What shows of those that the rep has, or null.
  static VisMaterialApplication* FindApplication(const QORRep& rep);
  VisSGMaterialUpdateSubscriber* GetMaterialPool() const;
  uint64_t GetHandlerSize() const override;

 private:
  Feature* _CreateFeature(QORRep& rep, Node* father, bool, bool) override;
  void DestroyFeature(Feature& feature) override;
  void SetMaterial(VisSGMaterialFeature& feature, VisMaterialApplication& application);
  void WatchDecals(VisSGMaterialFeature& feature, QORRep& rep);
  const QORDecalTree::Node* ResolveDecals(VisSGMaterialFeature& feature, QORRep& rep, Node* father);
};
