#pragma once

#include "filters/QORVisFilter.h"

// Base of the filters that give chosen paths of the scene graph a look of their own.
class QOR_EXPORT QORVisAnnotation : public QORVisFilter {
 public:
  enum fAnnotationMode : int {
    Plain = 0,
    InvertInvisibilityNoPick = 1,  // leaves out what is on none of the paths
    InvertNoPick = 2,              // the same for picking only
    ForceShow = 3                  // also shows hidden reps
  };

  static constexpr unsigned _sQORVisAnnotationType = 3;
  static unsigned GetFilterType() { return _sQORVisAnnotationType; }
  int IsATypeOfFilter(unsigned type) const override {
    return type == GetFilterType() || QORVisFilter::IsATypeOfFilter(type);
  }
  fAnnotationMode GetMode() const { return _mode; }

 protected:
  explicit QORVisAnnotation(fAnnotationMode mode) : _mode(mode) {}

 private:
  const fAnnotationMode _mode;
};
