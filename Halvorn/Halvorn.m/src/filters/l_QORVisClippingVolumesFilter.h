#pragma once

#include <vector>

#include "filters/l_QORVisFilter.h"

class QORVisClippingVolume;

// The closed volumes that a filter clips with. Renders do the clipping.
class QOR_EXPORT l_QORVisClippingVolumesFilter : public l_QORVisFilter {
 public:
  enum ClippingDirection { KeepsOutside = 0, KeepsInside = 1 };

  l_QORVisClippingVolumesFilter() = default;

  // Holds a reference; false for null and for one that it has already.
  bool AddVolume(QORVisClippingVolume* volume);
  unsigned GetVolumesCount() const { return static_cast<unsigned>(_volumes.size()); }
  // Null behind the last one.
  QORVisClippingVolume* GetVolume(unsigned index) const {
    return index < _volumes.size() ? _volumes[index] : nullptr;
  }

  void SetClippingDirectionMode(int mode) { _direction = mode; }
  int GetClippingDirectionMode() const { return _direction; }
  // Which kinds of elements are clipped, see QORDrawRender::IsClippingAllowed.
  void SetClippingDescFlags(unsigned flags) { _flags = flags; }
  unsigned GetClippingDescFlags() const { return _flags; }

  using l_QORVisFilter::Pop;
  using l_QORVisFilter::Push;
  void Push(QORRepRender& render, QORVisFiltersStack& stack) override;
  void Pop(QORRepRender& render, QORVisFiltersStack& stack) override;

 protected:
  ~l_QORVisClippingVolumesFilter() override;

 private:
  std::vector<QORVisClippingVolume*> _volumes;
  int _direction = KeepsOutside;
  unsigned _flags = 0;
};
