#pragma once

#include "filters/QORVisFilter.h"

class l_QORVisClippingFilter;

// Cuts what lies below it with up to six planes, and keeps the side that their normals point to. Points and
// normals are 3 floats for each plane, in the frame of the filter's holder; flags are those of
// VisClipPlaneDesc, options identifiers of the caller's. Both may be null.
class QOR_EXPORT QORVisClippingFilter : public QORVisFilter {
 public:
  static QORVisClippingFilter* Create(int count, const float* points, const float* normals, const int* flags,
                                      const int* options, unsigned commonFlags);

  static constexpr unsigned _sQORVisClippingFilterType = 5;
  static unsigned GetFilterType() { return _sQORVisClippingFilterType; }
  int IsATypeOfFilter(unsigned type) const override;
  static constexpr unsigned char Kind = 177;
  unsigned char GetType() const override { return Kind; }

  void SetClippingPlane(int count, const float* points, const float* normals, const int* flags,
                        const int* options, unsigned commonFlags);

  // A pick also finds the cap where a capped plane cuts a solid.
  void ActivateCappingPicking() { _cappingPicking = true; }
  void DeactivateCappingPicking() { _cappingPicking = false; }
  bool IsCappingPickingActivated() const { return _cappingPicking; }
  // A pick also finds the outline of the cut through faces that are seen edge-on.
  void ActivateContourPicking() { _contourPicking = true; }
  void DeactivateContourPicking() { _contourPicking = false; }
  bool IsContourPickingActivated() const { return _contourPicking; }

 protected:
  QORVisClippingFilter();
  ~QORVisClippingFilter() override;

 private:
  bool _cappingPicking = false;
  bool _contourPicking = false;
};
