#pragma once

#include "filters/QORVisFilter.h"

class IVisSGClippingFilter;

// Cuts what lies below it with up to six planes, and keeps the side that their normals point to. Points and
// normals are 3 floats for each plane, in the frame of the filter's holder; flags are those of
// VisClipPlaneDesc, options identifiers of the caller's. Both may be null.
class QOR_EXPORT QORVisClippingFilter : public QORVisFilter {
 public:
  static QORVisClippingFilter* Create(int count, const float* points, const float* normals, const int* flags,
                                      const int* options, unsigned commonFlags);
  QORVisClippingFilter(const QORVisClippingFilter& other);
  QORVisClippingFilter& operator=(const QORVisClippingFilter&) = delete;
  static void* operator new(size_t size) noexcept;
  static void operator delete(void* filter);
  HRESULT QueryInterface(const GUID& iid, void** out) override;
  IVisSGClippingFilter* GetIVisSGClippingFilter() const;

  static constexpr unsigned _sQORVisClippingFilterType = 5;
  static unsigned GetFilterType() { return _sQORVisClippingFilterType; }
  int IsATypeOfFilter(unsigned type) const override;
  static constexpr unsigned char Kind = 177;
  unsigned char GetType() const override { return Kind; }

  void SetClippingPlane(int count, const float* points, const float* normals, const int* flags,
                        const int* options, unsigned commonFlags);
  // The filter's own storage; each output may be null.
  void GetClippingPlane(int** count, float** points, float** normals, int** flags, int** options) const;

  // Clicks, and cursors that snap to what is near, also find the cap where a capped plane cuts a solid.
  // Without it they go on to what the cap covers. Files hold neither this nor the next one.
  void ActivateCappingPicking();
  void DeactivateCappingPicking();
  bool IsCappingPickingActivated() const;
  // A pick also finds the outline of the cut through faces that are seen edge-on.
  void ActivateContourPicking();
  void DeactivateContourPicking();
  bool IsContourPickingActivated() const;

 protected:
  QORVisClippingFilter(int count, const float* points, const float* normals, const int* flags,
                       const int* options, unsigned commonFlags);
  ~QORVisClippingFilter() override;
};
