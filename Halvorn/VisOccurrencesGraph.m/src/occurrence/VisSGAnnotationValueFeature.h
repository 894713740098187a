#pragma once

#include <vector>

#include "System/QORHandler.h"
#include "filters/QORVisAnnotationValue.h"
#include "filters/VisFilteringEnums.h"
#include "occurrence/VisSGOccurrenceFeatureGenericHandler.h"

class QORVisAnnotation;
class VisMaterialApplication;

// What annotations change of the occurrence at the end of their paths, and of all below it. Of several that
// overload a property one wins, by its mode, the length of its path and its turn; the result then meets the
// value from above.
class QOR_EXPORT VisSGAnnotationValueFeature
    : public VisSGFeatureOf<VisSGAnnotationValueFeature, VisSGFeature_AnnotationValue,
                            VisSGObserverAllocationTable::AnnotationValues> {
 public:
  using Value = QORVisAnnotationValue;
  using Mode = Value::fAnnInheritanceMode;
  struct AnnoteInfo {
    const QORVisAnnotation* annotation;  // only to tell it from others
    Value value;
    unsigned depth;  // the length of the path
    bool operator==(const AnnoteInfo&) const = default;
  };
  using Records = std::vector<AnnoteInfo>;
  enum AnnoteValueUpdateEnum {
    NoUpdate = 0,
    TakeValue = 2,
    TakeValueAndMode = 4,
    TakeValueAndOwner = 6,
    TakeAll = 7,
    ResolveAnew = 8
  };

  explicit VisSGAnnotationValueFeature(VisSGOccurrenceObserver& observer);
  ~VisSGAnnotationValueFeature();

  // Of the annotations that end here, and with those above.
  const Value& GetResolvedValue() const { return _resolved; }
  const Value& GetEffectiveValue() const { return _effective; }
  // Outer bags first, and each bag's in its order.
  const Records& GetRecords() const { return _records; }
  // E_FAIL for an annotation that doesn't end here.
  HRESULT GetAnnoteValue(const QORVisAnnotation* annotation, Value& value) const;
  // The id of the material that it imposes; 0 for none.
  uint32_t GetAVMatId();

  // Each resolves the records anew.
  VisFilteringEnums AddAnnoteInfo(const AnnoteInfo& info);
  VisFilteringEnums ModifyAnnoteInfo(const QORVisAnnotation* annotation, const Value& value);
  VisFilteringEnums RemoveAnnoteInfo(const QORVisAnnotation* annotation);
  // False for null, which leaves the resolved value alone in force.
  bool InheritAnnoteValue(const VisSGAnnotationValueFeature* father);

  // What becomes of a property when another record overloads it too. E_INVALIDARG for an unknown mode.
  static HRESULT UpdateNeededForSameAF(Mode current, Mode incoming, AnnoteValueUpdateEnum& update);
  static HRESULT UpdateNeededForDiffAFsOnDiffBags(Mode current, Mode incoming, unsigned currentDepth,
                                                  unsigned incomingDepth, AnnoteValueUpdateEnum& update);
  static HRESULT UpdateNeededForDiffAFsOnSameBag(Mode current, Mode incoming, unsigned currentPosition,
                                                 unsigned incomingPosition, AnnoteValueUpdateEnum& update);

 private:
  friend class VisSGAnnotationValueHandler;
  void Resolve();
  const AnnoteInfo* FindWinner(Value::fAnnProp property) const;

  VisSGOccurrenceObserver& _observer;
  Records _records;
  Value _resolved, _effective;
  QORHandler<VisMaterialApplication> _application;  // its own, so that the id outlives the values
  uint32_t _materialId = 0;
  bool _isMaterialStale = true;
};

// Its features come from the post-process of the annotations, not from reps.
class QOR_EXPORT VisSGAnnotationValueHandler : public VisSGHandlerOf<VisSGAnnotationValueFeature> {
 public:
  explicit VisSGAnnotationValueHandler(VisSGOccurrenceObserver& observer)
      : VisSGHandlerOf(observer, Always, Deferred) {}
  void UpdateFeature(const VisSGOccurrenceUpdateData&, QORRep&) override {}
  // If they are others than the node has, its own post-process takes them down the branch.
  void SetRecords(Node& node, VisSGAnnotationValueFeature::Records records);

 private:
  Feature* _CreateFeature(QORRep&, Node*, bool, bool) override { return nullptr; }
  bool Refresh(Node& node) override;
};
