#pragma once

#include <vector>

#include "occurrence/VisSGOccurrenceFeatureGenericHandler.h"

class QORVisAnnotation;
class VisSGPostProcessHandler;

// The annotations of a filter bag. The post-process gives the occurrences at the ends of their paths a
// VisSGAnnotationValueFeature.
class QOR_EXPORT VisSGAnnotationFilterFeature
    : public VisSGFeatureOf<VisSGAnnotationFilterFeature, VisSGFeature_AnnotationFilter,
                            VisSGObserverAllocationTable::AnnotationFilters> {
 public:
  const std::vector<const QORVisAnnotation*>& GetAnnoteFilters() const { return _annotations; }
  size_t GetNumFilters() const { return _annotations.size(); }
  void AddFilter(const QORVisAnnotation* annotation) { _annotations.push_back(annotation); }
  void RemoveFilter(const QORVisAnnotation* annotation) { std::erase(_annotations, annotation); }
  // Answers its position.
  size_t FindElseAddFilter(const QORVisAnnotation* annotation, bool& added);

 private:
  std::vector<const QORVisAnnotation*> _annotations;
};

// Whatever a change says, the bag's annotations and their paths are read anew.
class QOR_EXPORT VisSGAnnotationFilterHandler : public VisSGHandlerOf<VisSGAnnotationFilterFeature> {
 public:
  explicit VisSGAnnotationFilterHandler(VisSGOccurrenceObserver& observer)
      : VisSGHandlerOf(observer, Always) {}
  void UpdateFeature(const VisSGOccurrenceUpdateData& change, QORRep& rep) override;
  void CatchUp() override;

 private:
  Feature* _CreateFeature(QORRep& rep, Node*, bool, bool) override;
  bool Refresh(Node& node) override;
  void Settled(Node& node) override;

  uint64_t _paths = 0;  // the revision that was followed
};

QOR_EXPORT VisSGPostProcessHandler* CreateAsyncAnnotationFilterPostProcess(VisSGOccurrenceObserver& observer);
