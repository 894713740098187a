#pragma once

#include <span>
#include <unordered_set>
#include <vector>

#include "culling/QORPooledDisplayList.h"
#include "culling/VisSGOccurrenceRender.h"
#include "geometry/QOR3DBoundingSphere.h"

class QOR3DViewpoint;
class VisSGOccurrenceObserver;
class VisSGUniqueOccurrenceIDHandler;
struct SoftEngineBlock;

// Records occurrences as the culling pass would record their reps, but wherever they stand: the path of each
// imposes what it does on any render, and what is drawn is the draw information of the rep.
class SoftEngineRecorder final : public VisSGOccurrenceRender {
 public:
  using Nodes = std::span<VisSGOccurrenceNode* const>;

  SoftEngineRecorder(const QORSupport& support, QORVisGPUStorageManager& storages);

  // Occurrences are drawn one by one, but for those in bags that choose among their children, or draw them in
  // a way of their own: there the outermost such bag is drawn as a whole.
  static VisSGOccurrenceNode& GetUnit(VisSGOccurrenceNode& node);

  // Looks from the viewpoint, which stays the caller's.
  void BeginView(QOR3DViewpoint& viewpoint);
  void EndView();
  bool Sees(const QOR3DBoundingSphere& sphere) const { return !IsSphereOutside(sphere); }
  bool HasOtherLevels(const SoftEngineBlock& block) const;

  // Null for none; else what is drawn carries them as its index.
  void SetIdentifiers(const VisSGUniqueOccurrenceIDHandler* identifiers) { _identifiers = identifiers; }
  // What takes the longest with new bodies, on all processors: the first before several blocks are recorded,
  // the second afterwards.
  void PrepareBodies(Nodes units) const;
  void FillStreams();
  // Names the matrices above a node.
  static uint64_t GetFrame(const VisSGOccurrenceNode& node);
  // Places anew what has moved.
  void Move(SoftEngineBlock& block, const VisSGOccurrenceObserver& observer, Nodes units);
  void Record(SoftEngineBlock& block, QOR3DViewpoint& viewpoint, const VisSGOccurrenceObserver& observer,
              VisSGOccurrenceNode& root, Nodes units);

  using VisSGOccurrenceRender::IsDrawable;
  int IsDrawable(const QORGraphicAttributeSet& attributes, const QOR3DBoundingSphere& sphere,
                 const QORRep& rep, QORGraphicMaterial* material) override {
    return !sphere.IsEmpty() && IsDrawable(attributes, rep, material);
  }
  int IsDrawable(const QORGraphicAttributeSet& attributes) override;
  using VisSGOccurrenceRender::IsInside;
  int IsInside(const QOR3DBoundingSphere&) override { return 1; }
  using VisSGOccurrenceRender::IsOutside;
  int IsOutside(const QOR3DBoundingSphere&) override { return 0; }
  using VisSGOccurrenceRender::IsToSmall;
  int IsToSmall(const QOR3DBoundingSphere&) override { return 0; }
  float Get3DModelSag(const QOR3DBoundingSphere& sphere) const override;
  // Empty bags and what no observer follows are left to the frame, but for the parts of a batched bag.
  int DrawCompiledRep(QORRep& rep) override;
  void EndDrawCompiledRep(QORRep& rep) override;
  void SetVertexAssembly(const vIVertexAssembly* assembly) override;
  void SetDrawGeomIndex() override {}
  // What depends on the place among other reps is recorded anew when that changes.
  void PushDecal(const QORDecalProjector* projector, QORGraphicMaterial* material, const QOR4x4Matrix& matrix,
                 const float* placement) override;
  void PopDecal(const QORDecalProjector* projector) override;
  void SetUncutMode(int on) override;
  using VisSGOccurrenceRender::DrawRepresentation;
  int DrawRepresentation(QORRep& rep, int mode, void*& data) override;

 private:
  void DrawBelow(VisSGOccurrenceNode& node, Nodes units);
  void DrawUnit(VisSGOccurrenceNode& node, uint32_t number);
  // Sums up the units.
  static void SetBounds(SoftEngineBlock& block);
  bool ListEmptyBags(const VisSGOccurrenceNode& node);
  // False for what is no batched bag, or whose parts must be drawn one by one.
  bool DrawBatches(VisSGOccurrenceNode& node);
  void AddLevels(const QORRep& rep, uint32_t unit);

  SoftEngineBlock* _block = nullptr;
  const QORDisplayList* _last = nullptr;  // that was recorded; the next one is about as long
  const VisSGOccurrenceObserver* _observer = nullptr;
  const VisSGUniqueOccurrenceIDHandler* _identifiers = nullptr;
  QOR3DViewpoint* _viewpoint = nullptr;
  QORPooledDisplayList _nothing{DisplayList3D, nullptr, 0};  // while it only looks
  std::vector<const vIVertexAssembly*> _assemblies;          // that the blocks draw
  Nodes _units;                                              // of the block
  std::unordered_set<const QORRep*> _emptyBags;              // of the current unit
  bool _movesFreely = true;                                  // likewise
  int _decalCount = 0;                                       // in force, placed in the world
  mutable float _sag = 0;                                    // that the current unit was asked for
  int _batchedDepth = 0;                                     // below a batched bag that is drawn part by part
  bool _drawsBatches = false;
};
