#pragma once

#include "filters/QORVisFilter.h"

class IVisSGClippingFilter;
class QORMathPoint;

// Keeps of what is below it what lies in one of up to six spheres. Boxes leave them aside.
// The flags tell which kinds of elements are clipped, see QORDrawRender::IsClippingAllowed.
class QOR_EXPORT QORVisClippingSphereFilter : public QORVisFilter {
 public:
  static QORVisClippingSphereFilter* Create(unsigned flags);
  static void* operator new(size_t size) noexcept;
  static void operator delete(void* filter);
  HRESULT QueryInterface(const GUID& iid, void** out) override;
  IVisSGClippingFilter* GetIVisSGClippingFilter() const;

  static constexpr unsigned _sQORVisClippingSphereFilterType = 7;
  static unsigned GetFilterType() { return _sQORVisClippingSphereFilterType; }
  int IsATypeOfFilter(unsigned type) const override;

  // E_FAIL for a seventh sphere, for an index without a sphere, and when nothing changes.
  HRESULT AddClippingSphere(const QORMathPoint& center, float radius);
  HRESULT SetClippingSphere(unsigned index, const QORMathPoint& center, float radius);
  HRESULT GetClippingSphere(unsigned index, QORMathPoint& center, float& radius) const;
  unsigned GetNumClippingSpheres() const;
  HRESULT SetClippingDescFlags(unsigned flags);
  unsigned GetClippingDescFlags() const;

 protected:
  explicit QORVisClippingSphereFilter(unsigned flags);
  ~QORVisClippingSphereFilter() override;
};
