/*
 * Ties a camera to a viewpoint and to two optional callbacks. The camera holds a reference and a
 * subscription on its viewpoint, and both change only in _AttachViewpoint.
 */
#include "passes/CustomPassCamera.h"

#include <cstring>

#include "viewpoint/QOR3DViewpoint.h"

CustomPassCamera::CustomPassCamera(QOR3DViewpoint* viewpoint, UpdateCallback update,
                                   PassThroughCallback passThrough)
    : _update(std::move(update)), _passThrough(std::move(passThrough)) {
  _AttachViewpoint(viewpoint);
}

// Goes through the other constructor so that the copy gets its own reference and subscription;
// copying the bare pointer would release the viewpoint once too often.
CustomPassCamera::CustomPassCamera(const CustomPassCamera& other)
    : CustomPassCamera(other._viewpoint, other._update, other._passThrough) {}

CustomPassCamera& CustomPassCamera::operator=(const CustomPassCamera& other) {
  SetCallBack(other._update);
  SetCallBackPassThrough(other._passThrough);
  _AttachViewpoint(other._viewpoint);
  return *this;
}

CustomPassCamera::~CustomPassCamera() {
  _AttachViewpoint(nullptr);
}

void CustomPassCamera::_AttachViewpoint(QOR3DViewpoint* viewpoint) {
  // Attaching the same viewpoint again must do nothing, or Release could drop the last reference
  // before AddRef.
  if (viewpoint == _viewpoint) return;
  const char* const modified = QORViewpoint::VIEWPOINT_MODIFIED();
  if (_viewpoint) {
    // Unsubscribing comes before Release, after which the viewpoint may be gone.
    RemoveCallbacksOn(this, _viewpoint, modified, nullptr);
    _viewpoint->Release();
  }
  _viewpoint = viewpoint;
  if (!viewpoint) return;
  viewpoint->AddRef();
  AddCallback(this, viewpoint, modified, &CustomPassCamera::_OnViewpointModifiedCB);
}

void CustomPassCamera::SetCallBack(UpdateCallback update) {
  _update = std::move(update);
  _SetInvalid();
}

void CustomPassCamera::SetCallBackPassThrough(PassThroughCallback passThrough) {
  _passThrough = std::move(passThrough);
  _SetInvalid();
}

int CustomPassCamera::Notify(unsigned camera, QOR3DViewpoint* first, QOR3DViewpoint* second,
                             EUpdateReason reason) const {
  return _update ? _update(camera, first, second, reason) : 0;
}

int CustomPassCamera::NotifyPassThrough(unsigned camera, const double* m1, const double* m2, double* out1,
                                        double* out2) const {
  if (_passThrough) return _passThrough(camera, m1, m2, out1, out2);
  // Without a callback both matrices pass unchanged. Each may be copied onto itself, but out1 must
  // not overlap m2, which is read later.
  std::memmove(out1, m1, 16 * sizeof(double));
  std::memmove(out2, m2, 16 * sizeof(double));
  return 1;
}
