#pragma once

#include "filters/VisClipPlaneDesc.h"
#include "filters/l_QORVisFilter.h"

class QORVisClippingFilter;

// Hands the planes of a QORVisClippingFilter to the renders, which clip by themselves.
class QOR_EXPORT l_QORVisClippingFilter : public l_QORVisFilter {
 public:
  explicit l_QORVisClippingFilter(QORVisClippingFilter& envelope) : _envelope(envelope) {}

  virtual void SetClippingPlane(int count, const float* points, const float* normals, const int* flags,
                                const int* options, unsigned commonFlags);

  using l_QORVisFilter::Pop;
  using l_QORVisFilter::Push;
  void Push(QORRepRender& render, QORVisFiltersStack& stack) override;
  void Pop(QORRepRender& render, QORVisFiltersStack& stack) override;

 protected:
  ~l_QORVisClippingFilter() override;

  // The planes with their flags; the options are the caller's own.
  HRESULT InternalStream(QORStreamer& streamer, int withKind) override;
  void InternalUnStream(QORStreamer& streamer) override;

 private:
  VisClipPlaneDesc _planes{};
  QORVisClippingFilter& _envelope;  // through which alone the letter is pushed
};
