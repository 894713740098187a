#pragma once

#include <functional>

#include "System/QORBaseUnknown.h"

class QOR3DViewpoint;
class QORNotification;

// The viewpoint through which custom passes draw, with the application's two callbacks: one that follows the
// viewpoint of the frame, and one that may change the two matrices that the engine is about to use. It is
// invalid until the engine has seen it, and again after every change, also of the viewpoint.
class QOR_EXPORT CustomPassCamera : public QORBaseUnknown {
 public:
  enum EUpdateReason : int {};  // its values are the engine's
  using UpdateCallback = std::function<int(unsigned camera, QOR3DViewpoint*, QOR3DViewpoint*, EUpdateReason)>;
  // Matrices of 16 numbers.
  using PassThroughCallback =
      std::function<int(unsigned camera, const double* m1, const double* m2, double* out1, double* out2)>;

  // The viewpoint may be null.
  CustomPassCamera(QOR3DViewpoint* viewpoint, UpdateCallback update, PassThroughCallback passThrough);
  CustomPassCamera(const CustomPassCamera& other);
  CustomPassCamera& operator=(const CustomPassCamera& other);
  ~CustomPassCamera() override;

  QOR3DViewpoint* GetViewPoint() const { return _viewpoint; }
  bool IsInvalid() const { return !_valid; }
  void SetValid() { _valid = true; }

  void SetCallBack(UpdateCallback update);
  void SetCallBackPassThrough(PassThroughCallback passThrough);
  // 0 without a callback.
  int Notify(unsigned camera, QOR3DViewpoint* first, QOR3DViewpoint* second, EUpdateReason reason) const;
  // Without a callback the matrices pass as they are, and the answer is 1.
  int NotifyPassThrough(unsigned camera, const double* m1, const double* m2, double* out1,
                        double* out2) const;

 private:
  void _AttachViewpoint(QOR3DViewpoint* viewpoint);
  void _OnViewpointModifiedCB(const char*, void*, QORNotification*, void*, int) { _SetInvalid(); }
  void _SetInvalid() { _valid = false; }

  UpdateCallback _update;
  PassThroughCallback _passThrough;
  QOR3DViewpoint* _viewpoint = nullptr;  // one reference
  bool _valid = false;
};
