#pragma once

#include "Math/QORMathPoint.h"
#include "filters/l_QORVisCarrierFilter.h"

// The spheres of a QORVisClippingSphereFilter.
class QOR_EXPORT l_QORVisClippingSphereFilter : public l_QORVisCarrierFilter {
 public:
  static constexpr unsigned MaxSpheres = 6;

  static l_QORVisClippingSphereFilter* Create() { return new l_QORVisClippingSphereFilter; }

  // False when there is no room, no such sphere, or next to no change.
  bool AddClippingSphere(const QORMathPoint& center, float radius);
  bool SetClippingSphereInfo(unsigned index, const QORMathPoint& center, float radius);
  bool GetClippingSphereInfo(unsigned index, QORMathPoint& center, float& radius) const;
  unsigned GetNumClippingSpheres() const { return _count; }
  // E_FAIL when they are what they were.
  HRESULT SetClippingDescFlags(unsigned flags);
  unsigned GetClippingDescFlags() const { return _flags; }

  using l_QORVisFilter::Pop;
  using l_QORVisFilter::Push;
  void Push(QORRepRender& render, QORVisFiltersStack& stack) override;
  void Pop(QORRepRender& render, QORVisFiltersStack& stack) override;
  HRESULT Publish(QORVisPublisher& publisher) override;
  void Visit(VisSGFilterVisitor& visitor) const override;

 protected:
  l_QORVisClippingSphereFilter() = default;
  ~l_QORVisClippingSphereFilter() override;

 private:
  struct Sphere {
    QORMathPoint center;
    float radius = 0;
  };

  Sphere _spheres[MaxSpheres];
  unsigned _count = 0;
  unsigned _flags = 0;
};
