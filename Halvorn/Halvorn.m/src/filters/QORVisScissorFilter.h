#pragma once

#include "filters/QORVisFilter.h"

class IVisSGScissorFilter;
class QORGraphicAttributeSet;
class QORMathDirectionf;
class QORMathPointf;

// Base of the filters that keep what lies inside a boundary, drawn in a plane of the model. The plane has an
// origin and the axes u and v, in the frame of the filter's holder; points of the boundary are two floats
// each, along these. The attributes are those of its outline.
class QOR_EXPORT QORVisScissorFilter : public QORVisFilter {
 public:
  static void* operator new(size_t size) noexcept;
  static void operator delete(void* filter);
  HRESULT QueryInterface(const GUID& iid, void** out) override;
  IVisSGScissorFilter* GetIVisSGScissorFilter() const;

  // The outline is hidden at first, and after each change of the boundary.
  void SetBoundariesVisible(unsigned visible);
  unsigned GetBoundariesVisible() const;

 protected:
  explicit QORVisScissorFilter(l_QORVisFilter* letter) : QORVisFilter(letter) {}
  ~QORVisScissorFilter() override;
};
