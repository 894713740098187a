#pragma once

#include <array>
#include <map>
#include <vector>

#include "occurrence/VisSGFilterFeature.h"
#include "occurrence/VisSGMatrixFeature.h"
#include "occurrence/vCoalescentAllocator.h"

// Reads the clipping geometry of an observer, in the frame of the world.
class QOR_EXPORT VisSGClippingVisitor {
 public:
  using Float4 = std::array<float, 4>;

  virtual ~VisSGClippingVisitor() = default;
  // a·x + b·y + c·z + d is 0 on the plane.
  virtual void VisitPlane(uint32_t /*id*/, Float4 /*equation*/) {}
  virtual void VisitSphere(uint32_t /*id*/, const double* /*center*/, double /*radius*/) {}
  // (0, curves, 0, -1), then for each (id, points, 0, 0), its vector and its points. The matrices are those
  // of the curves that move with their occurrence, by id.
  virtual void VisitCurves(const std::vector<Float4>& /*entries*/,
                           const std::map<uint32_t, QOR4x4Matrix>& /*matrices*/) {}
};

// Keeps one kind of clipping geometry for all filter features of an observer, and moves it with them.
class QOR_EXPORT VisSGClippingStore : public VisSGCounted {
 public:
  // For the matrix handler.
  const VisSGMatrixFeatureObserver* GetObserver() const { return &_follower; }
  // Replaces the former matrix. False, here and elsewhere, for an index that isn't in use.
  virtual bool TransformCollection(uint32_t index, const QOR4x4Matrix& matrix) = 0;

 protected:
  explicit VisSGClippingStore(VisSGFilterFeature::Kind kind) : _follower(*this, kind) {}

 private:
  struct QOR_EXPORT Follower : VisSGMatrixFeatureObserver {
    Follower(VisSGClippingStore& store, VisSGFilterFeature::Kind kind) : store(store), kind(kind) {}
    VisSGMatrixFeatureObserver* Duplicate() const override { return new Follower(*this); }
    void DescendBranch(void*, VisSGOccurrenceNode& node, const QOR4x4Matrix& matrix, bool) override;
    VisSGFeatureType ApplicableFeature() const override { return VisSGFeature_Filter; }

    VisSGClippingStore& store;
    VisSGFilterFeature::Kind kind;
  };

  Follower _follower;
};

// Collections of elements, each under the lowest index that was free. No identifier is 0.
template <class Element>
class VisSGClippingCollections : public VisSGClippingStore {
 public:
  uint32_t CreateCollection(const void* key) {
    const uint32_t index = _indices.Alloc(1);
    if (index >= _collections.size()) _collections.resize(index + 1);
    _collections[index] = {key, true, {}, {}};
    return index;
  }
  bool RemoveCollection(uint32_t index) {
    if (!ClearCollection(index)) return false;
    _collections[index] = {};
    _indices.Free(index, 1);
    return true;
  }
  void RemoveAllCollections() {
    for (uint32_t index = 0; index < _collections.size(); ++index) RemoveCollection(index);
  }
  bool ClearCollection(uint32_t index) {
    if (!IsValidCollectionIdx(index)) return false;
    _count -= static_cast<uint32_t>(_collections[index].elements.size());
    _collections[index].elements.clear();
    _collections[index].ids.clear();
    return true;
  }
  bool IsValidCollectionIdx(uint32_t index) const {
    return index < _collections.size() && _collections[index].isUsed;
  }
  bool HasCollections() const { return _indices.GetNumAllocs() != 0; }
  uint32_t GetMaxId() const { return _indices.GetMaxId(); }
  std::span<const uint32_t> GetCollectionIdentifiers(uint32_t index) const {
    return IsValidCollectionIdx(index) ? _collections[index].ids : std::span<const uint32_t>();
  }
  bool TransformCollection(uint32_t index, const QOR4x4Matrix& matrix) override {
    if (!IsValidCollectionIdx(index)) return false;
    for (Element& element : _collections[index].elements) element.Place(matrix);
    return true;
  }

 protected:
  struct Collection {
    const void* key = nullptr;
    bool isUsed = false;
    std::vector<Element> elements;
    std::vector<uint32_t> ids;
  };

  using VisSGClippingStore::VisSGClippingStore;
  // Its identifier has the collection in the upper half, counted from 1, and its position in the lower.
  void Add(uint32_t index, Element element) {
    if (!IsValidCollectionIdx(index)) return;
    Collection& collection = _collections[index];
    collection.ids.push_back((index + 1) << 16 | static_cast<uint32_t>(collection.ids.size()));
    collection.elements.push_back(std::move(element));
    ++_count;
  }
  void ForEach(auto&& action) const {
    for (const Collection& collection : _collections) {
      for (size_t i = 0; i < collection.ids.size(); ++i) action(collection.ids[i], collection.elements[i]);
    }
  }

  std::vector<Collection> _collections;
  uint32_t _count = 0;

 private:
  AllocInjection::vCoalescentAllocator _indices;
};

struct QOR_EXPORT VisSGClippingPlane {
  void Place(const QOR4x4Matrix& matrix);

  QORMathPoint point;
  QORMathVector normal;
  VisSGClippingVisitor::Float4 equation;
};

class QOR_EXPORT VisSGClippingPlanes : public VisSGClippingCollections<VisSGClippingPlane> {
 public:
  VisSGClippingPlanes() : VisSGClippingCollections(VisSGFilterFeature::Planes) {}

  void AddClippingPlane(uint32_t index, const float* point, const float* normal);
  void ClearClippingPlanes(uint32_t index) { ClearCollection(index); }
  void TransformPlanes(uint32_t index, const QOR4x4Matrix& matrix) { TransformCollection(index, matrix); }
  bool IsValidId(uint32_t index) const { return IsValidCollectionIdx(index); }
  uint32_t GetNumPlanes() const { return _count; }
  void VisitPlanes(VisSGClippingVisitor& visitor) const;
};

struct VisSGClippingSphere {
  void Place(const QOR4x4Matrix& matrix) {
    placedCenter = matrix * center, placedRadius = radius * matrix.GetScaling();
  }

  QORMathPoint center, placedCenter;
  double radius, placedRadius;
};

class QOR_EXPORT VisSGClippingSpheres : public VisSGClippingCollections<VisSGClippingSphere> {
 public:
  VisSGClippingSpheres() : VisSGClippingCollections(VisSGFilterFeature::Spheres) {}

  void AddClippingSphere(uint32_t index, const QORMathPoint& center, float radius) {
    Add(index, {center, center, radius, radius});
  }
  void ClearClippingSpheres(uint32_t index) { ClearCollection(index); }
  uint32_t GetNumSpheres() const { return _count; }
  void VisitSpheres(VisSGClippingVisitor& visitor) const;
};

struct VisSGClippingCurve {
  void Place(const QOR4x4Matrix& placement) { matrix = placement; }

  std::vector<VisSGClippingVisitor::Float4> entries;  // the vector, then the points
  bool isMoved;
  QOR4x4Matrix matrix;
};

// The identifier of a curve is a bit of a byte, which it keeps; 0 when all were taken.
class QOR_EXPORT VisSGClippingCurves : public VisSGClippingCollections<VisSGClippingCurve> {
 public:
  static constexpr uint32_t MaxCurves = 8, MaxPoints = 2048;

  VisSGClippingCurves() : VisSGClippingCollections(VisSGFilterFeature::Curves) {}

  // A curve needs two points; one with too many is refused with a report.
  void AddClippingCurve(uint32_t index, uint32_t pointCount, const float* points, const float* vector,
                        bool isMoved);
  void ClearClippingCurves(uint32_t index) { ClearCollection(index); }
  bool TransformCollection(uint32_t index, const QOR4x4Matrix& matrix) override;
  uint32_t GetNumCurves() const { return _count; }
  void VisitCurves(VisSGClippingVisitor& visitor) const;
  // Set when a curve moves; the reader clears it.
  bool IsDirtyTransform() const { return _isTransformDirty; }
  void SetDirtyTransform(bool dirty) { _isTransformDirty = dirty; }

 private:
  bool _isTransformDirty = false;
};
