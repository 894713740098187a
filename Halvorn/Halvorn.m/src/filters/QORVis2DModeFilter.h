#pragma once

#include "filters/QORVisFilter.h"
#include "graph/QORSupportTypes.h"

class QORMathPlane;

// Shows a 3D scene through one plane: lines, points and sheets that lie in it are drawn as they are, and the
// mode tells whether everything else is hidden, lowlighted or not picked. Faces never lie in the plane.
class QOR_EXPORT QORVis2DModeFilter : public QORVisFilter {
 public:
  // The plane stands in the coordinates of the traversal's root.
  static QORVis2DModeFilter* Create(const QORMathPlane& plane, QORVis2DModeType type);
  static void* operator new(size_t size) noexcept;
  static void operator delete(void* filter);
  HRESULT QueryInterface(const GUID& iid, void** out) override;

  static constexpr unsigned _sQORVis2DModeFilterType = 1;
  static unsigned GetFilterType() { return _sQORVis2DModeFilterType; }
  int IsATypeOfFilter(unsigned type) const override;

  QORVis2DModeType Get2DModeType() const;
  void Set2DModeType(QORVis2DModeType type);
  const QORMathPlane& GetPlane() const;
  void SetPlane(const QORMathPlane& plane);

 protected:
  QORVis2DModeFilter(const QORMathPlane& plane, QORVis2DModeType type);
  ~QORVis2DModeFilter() override;
};
