#pragma once

#include "reps/QOR3DFinalBagRep.h"

class QOR3DViewpoint;
class QORNotification;

// A bag whose content depends on the camera: a derived class rebuilds it in OnViewpointModified. The bag
// doesn't keep its viewpoint alive, and either may end first. A copy follows the same viewpoint.
class QOR_EXPORT QORVisViewpointUpdate : public QOR3DFinalBagRep {
  QORDeclareClass;

  // Null for none.
  explicit QORVisViewpointUpdate(QOR3DViewpoint* viewpoint);
  QORVisViewpointUpdate(const QORVisViewpointUpdate& source);
  QORVisViewpointUpdate& operator=(const QORVisViewpointUpdate& source);

  virtual void OnViewpointModified(const QOR3DViewpoint* viewpoint);

 protected:
  ~QORVisViewpointUpdate() override;

 private:
  void Follow(QOR3DViewpoint* viewpoint);
  void OnViewpointModifiedCB(const char*, void*, QORNotification*, void*, int);
  void OnViewpointDestroyedCB(const char*, void*, QORNotification*, void*, int);

  QOR3DViewpoint* _viewpoint = nullptr;
};
