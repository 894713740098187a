#pragma once

#include <memory>

#include "filters/QORVisAnnotationValue.h"
#include "filters/QORVisFilter.h"
#include "filters/QORVisPathStrategy.h"

class IVisSGAnnotation;
class QOR3DFilterBagRep;
class QORRep;

// Gives single occurrences below it a look of their own, or hides them, without touching the reps that they
// share with others. An occurrence is named by a path of the application's objects, which the strategy turns
// into one of reps before the next draw, and again when those have died or moved. Of several in a bag the
// last one counts as the upper.
class QOR_EXPORT QORVisAnnotation : public QORVisFilter {
 public:
  enum fAnnotationMode : int {
    Plain = 0,
    InvertInvisibilityNoPick = 1,  // leaves out what is on none of the paths
    InvertNoPick = 2,              // the same for picking only
    ForceShow = 3,                 // also shows hidden reps on its paths, but not below them
    NoMode = 4
  };

  // The output must come in null. The bag is not used.
  static HRESULT Create(QORVisAnnotation*& annotation, QORVisAnnotationStrategy* strategy,
                        fAnnotationMode mode);
  static HRESULT Create(QORVisAnnotation*& annotation, QOR3DFilterBagRep* bag,
                        QORVisAnnotationStrategy* strategy, fAnnotationMode mode);
  static void* operator new(size_t size) noexcept;
  static void operator delete(void* filter);
  HRESULT QueryInterface(const GUID& iid, void** out) override;
  IVisSGAnnotation* GetIVisSGAnnotation() const;

  static constexpr unsigned _sQORVisAnnotationType = 3;
  static unsigned GetFilterType() { return _sQORVisAnnotationType; }
  int IsATypeOfFilter(unsigned type) const override;
  fAnnotationMode GetMode() const;
  // With a reference for the caller.
  HRESULT GetStrategy(QORVisAnnotationStrategy*& strategy) const;

  // Both are copied; a path that it has already gets the new value.
  HRESULT AddPath(QORPathElement* path, const QORVisAnnotationValue& value);
  // E_FAIL unless one of its paths begins with this one.
  HRESULT RemovePath(QORPathElement* path);
  void Clear();
  // Resolves the new paths at once.
  void Initialize();

  // In the order of their coming. The caller releases the copy of the path; the value is shared.
  unsigned GetNumPaths() const;
  HRESULT GetPath(unsigned index, QORPathElement*& path, std::shared_ptr<QORVisAnnotationValue>& value) const;
  // E_FAIL when the path, or a beginning of it, is annotated as invisible.
  HRESULT IsPathVisible(QORPathElement* path) const;

  // Whether a path may end below the bag that the traversal with this stack comes to next.
  bool ReachesInto(const QORRep& bag, const QORVisFiltersStack& stack) const;

  void Visit(VisSGFilterVisitor& visitor) const override;

 protected:
  QORVisAnnotation(QORVisAnnotationStrategy& strategy, fAnnotationMode mode);
  ~QORVisAnnotation() override;
};
