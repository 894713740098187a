/*
 * Declares the letter that connects paths with annotation values, and the entry that holds one
 * such value. The letter answers the questions of the path filter below it, which does the search,
 * and adds a memory of the last change for visitors.
 */
#pragma once

#include "filters/QORVisAnnotation.h"
#include "filters/l_QORVisPathFilter.h"
#include "graph/QORRepPath.h"

struct QORVisAnnotationPath : QORVisPathEntry {
  // Copies the value, so later changes to the caller's object have no effect here.
  QORVisAnnotationPath(const QORPathElement& path, const QORVisAnnotationValue& value)
      : QORVisPathEntry(path), value(std::make_shared<QORVisAnnotationValue>(value)) {}

  // This and the next answer let the path filter treat hidden and unpickable paths without knowing
  // about annotation values.
  bool IsInvisible() const override {
    return value->IsPropertyOverloaded(QORVisAnnotationValue::PropInvisibility);
  }
  bool IsNotPickable() const override {
    return value->IsPropertyOverloaded(QORVisAnnotationValue::PropNoPick);
  }
  void Publish(QORVisPublisher& publisher) const override;

  // The pointer is fixed but the value isn't: AddPath overwrites it in place, and all who share it
  // see the new one.
  const std::shared_ptr<QORVisAnnotationValue> value;
};

// The letter of an annotation, in any of its modes.
class l_QORVisAnnotation : public l_QORVisPathFilter {
 public:
  using Mode = QORVisAnnotation::fAnnotationMode;

  l_QORVisAnnotation(QORVisAnnotationStrategy& strategy, Mode mode)
      : l_QORVisPathFilter(strategy, FirstWins), _mode(mode) {}

  Mode GetMode() const { return _mode; }
  // Tells whether the path was added or modified.
  VisFilteringEnums AddPath(QORPathElement& path, const QORVisAnnotationValue& value);
  // Does the base's removal and then keeps a copy of the path for Visit.
  HRESULT RemovePath(QORPathElement& path);
  using l_QORVisPathFilter::GetPaths;
  bool IsPathVisible(const QORPathElement& path) const;

  HRESULT Publish(QORVisPublisher& publisher) override;
  void Visit(VisSGFilterVisitor& visitor) const override;

 protected:
  // Sets the reason only in the modes Plain and ForceShow, so the caller has to give it a starting
  // value.
  int LeavesOut(Place place, bool isBelowChosen, bool picks, VisFilteringEnums& reason) const override;
  void Enter(QORRep& rep, const QORVisPathEntry* entry, QORRender& render,
             std::vector<int>& saved) const override;
  void Leave(const QORVisPathEntry* entry, QORRender& render, std::vector<int>& saved) const override;

 private:
  void VisitPath(VisSGFilterVisitor& visitor, const QORVisPathEntry& entry) const;

  // Fixed for the life of the letter.
  const Mode _mode;
  // The last changes, for those who ask when they hear of them.
  QORHolder<QORPathElement> _removedPath;
  // Empty unless the last AddPath changed an existing entry and found its reps. Only then does the
  // value below belong to a change.
  QORRepPath _modifiedReps;
  QORVisAnnotationValue _modifiedValue;
};
