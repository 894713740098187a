/*
 * Turns the clipping filters of a rep into collections in the observer's stores of planes,
 * spheres, volumes and curves. A visitor first gathers what the filters describe into Cuts; Fill
 * then brings the feature's collections in line with it, creating, refilling or removing them, and
 * returns flags for what changed. Refresh runs this for an existing node and saves the flags in
 * _details until Notify sends them. The feature holds an index per kind, negative when it has no
 * collection, and the handler counts the features with a section.
 */
#include "occurrence/VisSGFilterFeature.h"

#include <string_view>

#include "Engine/VisSGFilterVisitor.h"
#include "System/QORGetEnv.h"
#include "occurrence/VisSGClippingVolumes.h"
#include "occurrence/VisSGOccurrenceObserver.h"
#include "occurrence/VisSGPostProcessHandler.h"
#include "occurrence/VisSGRepClass.h"
#include "reps/QOR3DFilterBagRep.h"

using Own = VisSGFilterFeature;

// What the filters of a rep describe; the arrays are theirs.
struct VisSGFilterHandler::Cuts : VisSGFilterVisitor {
  static constexpr size_t MaxPlanes = 6, MaxSpheres = 6;
  struct Plane {
    std::array<float, 3> point, normal;
  };
  struct Curve {
    uint32_t count;
    // These point into the filters' own arrays, so a Cuts must not outlive the filters or a change
    // to them.
    const float *points, *vector;
    bool isMoved;
  };

  Cuts() = default;
  explicit Cuts(const QORRep& rep) {
    // A rep that is not a filter bag leaves everything empty, which the callers take as nothing to
    // clip.
    if (VisSGRepClass::Of(rep).isFilterBag) static_cast<const QOR3DFilterBagRep&>(rep).Visit(*this);
  }
  void VisitClippingPlane(const float* point, const float* normal, unsigned flags, bool section) override {
    // The flags and the section mark come from the first plane; those of later planes are ignored.
    if (planes.empty()) modes[Own::Planes] = flags, isSection = section;
    // Planes beyond the sixth are dropped without notice, as are spheres below.
    if (planes.size() < MaxPlanes)
      planes.push_back({{point[0], point[1], point[2]}, {normal[0], normal[1], normal[2]}});
  }
  void VisitClippingSphere(const float* center, float radius) override {
    if (spheres.size() < MaxSpheres)
      spheres.emplace_back(QORMathPoint(center[0], center[1], center[2]), radius);
  }
  void VisitClippingCurve(int count, const float* points, const float* vector, int option) override {
    curves.push_back({static_cast<uint32_t>(count), points, vector, option != 0});
  }
  void BeginClippingVolumes(const void* id, unsigned, unsigned direction,
                            const QORVisClippingVolumesDataComputer* data) override {
    // There is room for one volume, so the last one visited wins.
    volumeKey = id, volumeMode = direction, computer = data;
  }
  void SetClippingDescription(int kind, unsigned flags) override {
    if (kind == ClippingPlanes) modes[Own::Planes] = flags;
    if (kind == ClippingSpheres) modes[Own::Spheres] = flags;
    if (kind == ClippingVolumes) modes[Own::Volumes] = flags;
    if (kind == ClippingCurves) modes[Own::Curves] = flags;
  }
  std::array<bool, Own::KindCount> GetKinds() const {
    // The order has to match Own::Kind, since Fill looks a kind up by its value. A volume counts
    // only when it has a computer; a key alone is not enough.
    return {!planes.empty(), !spheres.empty(), computer != nullptr, !curves.empty()};
  }
  bool IsEmpty() const { return std::ranges::count(GetKinds(), true) == 0; }

  std::vector<Plane> planes;
  std::vector<std::pair<QORMathPoint, float>> spheres;
  std::vector<Curve> curves;
  const void* volumeKey = nullptr;
  const QORVisClippingVolumesDataComputer* computer = nullptr;
  unsigned volumeMode = VisSGClippingVolumes::DefaultMode;
  uint32_t modes[Own::KindCount] = {};
  bool isSection = false;
};

static bool IsLazy() {
  // Read once, so a change of the variable while the process runs has no effect. Any value other
  // than 1 means immediate updates.
  static const char* const value = QORGetEnv("VisSGFilterFeatureLazyness");
  static const bool isLazy = value && std::string_view(value) == "1";
  return isLazy;
}

VisSGFilterHandler::VisSGFilterHandler(VisSGOccurrenceObserver& observer)
    : VisSGHandlerOf(observer, Always, IsLazy() ? Deferred : Immediate) {}

void VisSGFilterHandler::GetFilterFlags(bool& hasFilters, bool& hasSections) const {
  const VisSGOccurrenceObserver& observer = GetObserver();
  hasFilters =
      observer.GetClippingPlanes()->HasCollections() || observer.GetClippingSpheres()->HasCollections() ||
      observer.GetClippingVolumes()->HasCollections() || observer.GetClippingCurves()->HasCollections();
  hasSections = _sections > 0;
}

auto VisSGFilterHandler::_CreateFeature(QORRep& rep, Node* father, bool, bool) -> Feature* {
  const Cuts cuts(rep);
  // A rep that clips nothing gets no feature, and so takes no index in the stores.
  if (cuts.IsEmpty()) return nullptr;
  Own* const feature = Own::Create(GetObserver());
  Fill(*feature, cuts, rep, father);
  return feature;
}

void VisSGFilterHandler::RemoveCollection(Own& feature, Own::Kind kind) {
  // The index is reset as it is read, so a second call for the same kind does nothing.
  const int32_t index = std::exchange(feature._collections[kind], -1);
  if (index < 0) return;
  if (kind == Own::Planes) GetObserver().GetClippingPlanes()->RemoveCollection(index);
  if (kind == Own::Spheres) GetObserver().GetClippingSpheres()->RemoveCollection(index);
  // Volumes are keyed by the address of the feature, which must be the one given to
  // CreateCollection.
  if (kind == Own::Volumes) GetObserver().GetClippingVolumes()->RemoveCollection(index, &feature);
  if (kind == Own::Curves) GetObserver().GetClippingCurves()->RemoveCollection(index);
}

auto VisSGFilterHandler::Fill(Own& feature, const Cuts& cuts, QORRep& rep, Node* father) -> Flags {
  const auto tellChange = [](Flags& flags, Own::Kind kind, bool stays) {
    if (kind == Own::Planes)
      stays ? flags.SetFilterClippingPlaneEdition(true) : flags.SetFilterClippingPlaneDeletion(true);
    if (kind == Own::Spheres)
      stays ? flags.SetFilterClippingSphereEdition(true) : flags.SetFilterClippingSphereDeletion(true);
    if (kind == Own::Volumes)
      stays ? flags.SetFilterClippingVolumeEdition(true) : flags.SetFilterClippingVolumeDeletion(true);
    if (kind == Own::Curves)
      stays ? flags.SetFilterClippingCurveEdition(true) : flags.SetFilterClippingCurveDeletion(true);
  };
  feature._enclosing = Node::Nearest<Own>(father);
  // Adds the difference between new and old: 1 when a section appears, -1 when it goes and 0 when
  // nothing changes. The feature remembers its share, so that DestroyFeature can take it back.
  _sections += cuts.isSection - std::exchange(feature._isSection, cuts.isSection);
  const QOR4x4Matrix world = VisSGMatrixHandler::ComputeWorldMatrix(rep, father);
  Flags details;
  const auto fill = [&](Own::Kind kind, auto& store, bool hasRoom, auto&& add) {
    int32_t& index = feature._collections[kind];
    // Lack of room only stops a new collection; an existing one may always be refilled.
    const bool isWanted = cuts.GetKinds()[kind] && (index >= 0 || hasRoom);
    // Tested before the index changes, so that edition or deletion is told only of a collection
    // that was there before. A new one is told as a creation below.
    if (index >= 0) tellChange(details, kind, isWanted);
    feature._modes[kind] = isWanted ? cuts.modes[kind] : 0;
    if (!isWanted) return RemoveCollection(feature, kind);
    if (index < 0) index = store.CreateCollection(&feature), details.SetFilterCreation();
    // The content goes in before the matrix. A volume index takes no matrix until SetupCollection
    // has attached it, and attaching resets the one it had.
    add(index);
    store.TransformCollection(index, world);
  };

  VisSGClippingPlanes& planes = *GetObserver().GetClippingPlanes();
  fill(Own::Planes, planes, true, [&](uint32_t index) {
    // Emptied and filled again under the same index, so whoever holds that index can go on using
    // it.
    planes.ClearClippingPlanes(index);
    for (const Cuts::Plane& plane : cuts.planes)
      planes.AddClippingPlane(index, plane.point.data(), plane.normal.data());
  });
  VisSGClippingSpheres& spheres = *GetObserver().GetClippingSpheres();
  fill(Own::Spheres, spheres, true, [&](uint32_t index) {
    spheres.ClearClippingSpheres(index);
    for (const auto& [center, radius] : cuts.spheres) spheres.AddClippingSphere(index, center, radius);
  });
  VisSGClippingVolumes& volumes = *GetObserver().GetClippingVolumes();
  fill(Own::Volumes, volumes, true, [&](uint32_t index) {
    volumes.SetupCollection(index, cuts.volumeKey, cuts.computer, cuts.volumeMode);
  });
  VisSGClippingCurves& curves = *GetObserver().GetClippingCurves();
  // Asked once before a collection is created and again before each curve. When the last place is
  // taken halfway through, the remaining curves are left out.
  const auto hasRoom = [&] { return curves.GetNumCurves() < curves.MaxCurves; };
  fill(Own::Curves, curves, hasRoom(), [&](uint32_t index) {
    curves.ClearClippingCurves(index);
    for (const Cuts::Curve& curve : cuts.curves) {
      if (hasRoom()) curves.AddClippingCurve(index, curve.count, curve.points, curve.vector, curve.isMoved);
    }
  });
  return details;
}

void VisSGFilterHandler::DestroyFeature(Feature& feature) {
  Own& own = static_cast<Own&>(feature);
  // The collections go before the feature is destroyed, as it holds their indices and its address
  // is the key of its volume.
  for (const Own::Kind kind : {Own::Planes, Own::Spheres, Own::Volumes, Own::Curves})
    RemoveCollection(own, kind);
  _sections -= own._isSection;
  own.Destroy(GetObserver());
}

// In place: the indices of the collections stay.
bool VisSGFilterHandler::Refresh(Node& node) {
  QORRep& rep = *node.GetSGNode();
  // A node that is not served is treated as if its rep had no cuts, so a feature it still has is
  // emptied and erased below.
  const Cuts cuts = Serves(node) ? Cuts(rep) : Cuts();
  if (!node.HasFeatureId(GetFeatureId())) {
    if (cuts.IsEmpty()) return VisSGRepClass::Of(rep).isFilterBag;  // its other filters apply all the same
    // Starts without content; Fill creates the collections right after.
    node.AddFeature(Own::Create(GetObserver()));
  }
  const Flags details = Fill(*node.Own<VisSGFilterFeature>(), cuts, rep, node.GetFather());
  // Details are gathered only for a node marked stale; otherwise the result of Fill is dropped.
  if (node.IsFeatureStale(GetFeatureId())) _details |= details;
  // Comes after Fill, which has by then removed the collections and reported their deletion.
  if (cuts.IsEmpty()) EraseFeature(node);
  return true;
}

void VisSGFilterHandler::UpdateFeature(const VisSGOccurrenceUpdateData&, QORRep& rep) {
  ForEachOccurrence(rep, [&](Node& node) {
    // Marked before the update, because Refresh keeps the details of stale nodes only. In lazy
    // mode the mark is all that happens here.
    node.SetFeatureStale(GetFeatureId(), true);
    if (!IsLazy()) Update(node);
  });
}

void VisSGFilterHandler::Notify(Node& top) {
  // Taking the details empties them, so they go out with one notification and do not leak into the
  // next.
  GetObserver().SendUpdateNotification(top, std::exchange(_details, {}) | Flags(GetFeatureId()));
}

VisSGPostProcessHandler* CreateClippingFilterPostProcess(VisSGOccurrenceObserver& observer) {
  return new VisSGDeferredPostProcess(observer, VisSGPostProcess_ClippingFilter, VisSGFeature_Filter);
}
