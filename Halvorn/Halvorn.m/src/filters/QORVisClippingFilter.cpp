#include "filters/QORVisClippingFilter.h"

#include "filters/QORFilterNotification.h"
#include "filters/l_QORVisClippingFilter.h"

QORVisClippingFilter::QORVisClippingFilter() {
  l_QORVisClippingFilter* const letter = new l_QORVisClippingFilter(*this);
  SetLetter(letter);
  letter->Release();
}

QORVisClippingFilter::~QORVisClippingFilter() = default;

QORVisClippingFilter* QORVisClippingFilter::Create(int count, const float* points, const float* normals,
                                                   const int* flags, const int* options,
                                                   unsigned commonFlags) {
  QORVisClippingFilter* const filter = new QORVisClippingFilter;
  filter->SetClippingPlane(count, points, normals, flags, options, commonFlags);
  return filter;
}

int QORVisClippingFilter::IsATypeOfFilter(unsigned type) const {
  return type == GetFilterType() || QORVisFilter::IsATypeOfFilter(type);
}

void QORVisClippingFilter::SetClippingPlane(int count, const float* points, const float* normals,
                                            const int* flags, const int* options, unsigned commonFlags) {
  static_cast<l_QORVisClippingFilter*>(GetLetter())
      ->SetClippingPlane(count, points, normals, flags, options, commonFlags);
  SendFilterNotification(QORFilterNotificationType{});
}
