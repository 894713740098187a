/*
 * Holds two subscriptions on one viewpoint, for its changes and for its end, and passes changes to
 * OnViewpointModified, which does nothing here. Constructors, assignment, destructor and the
 * viewpoint's end all go through Follow, so pointer and subscriptions change together.
 */
#include "reps/QORVisViewpointUpdate.h"

#include "viewpoint/QOR3DViewpoint.h"

QORImplementClass(QORVisViewpointUpdate, QOR3DFinalBagRep);

QORVisViewpointUpdate::QORVisViewpointUpdate(QOR3DViewpoint* viewpoint) {
  Follow(viewpoint);
}

QORVisViewpointUpdate::QORVisViewpointUpdate(const QORVisViewpointUpdate& source) : QOR3DFinalBagRep(source) {
  Follow(source._viewpoint);
}

QORVisViewpointUpdate& QORVisViewpointUpdate::operator=(const QORVisViewpointUpdate& source) {
  QOR3DFinalBagRep::operator=(source);
  Follow(source._viewpoint);
  return *this;
}

QORVisViewpointUpdate::~QORVisViewpointUpdate() {
  Follow(nullptr);
}

void QORVisViewpointUpdate::OnViewpointModified(const QOR3DViewpoint*) {}

void QORVisViewpointUpdate::Follow(QOR3DViewpoint* viewpoint) {
  // The old subscriptions are found by the old pointer, so they must go before it is overwritten.
  RemoveSubscriberCallbacks(this, _viewpoint);
  _viewpoint = viewpoint;
  AddCallback(this, viewpoint, QORViewpoint::VIEWPOINT_MODIFIED(),
              &QORVisViewpointUpdate::OnViewpointModifiedCB);
  AddCallback(this, viewpoint, QOR3DViewpoint::VIEWPOINT3D_DESTROYED(),
              &QORVisViewpointUpdate::OnViewpointDestroyedCB);
}

void QORVisViewpointUpdate::OnViewpointModifiedCB(const char*, void*, QORNotification*, void*, int) {
  OnViewpointModified(_viewpoint);
}

void QORVisViewpointUpdate::OnViewpointDestroyedCB(const char*, void*, QORNotification*, void*, int) {
  // Forgets the viewpoint, so that the destructor won't later reach for one that has ended.
  Follow(nullptr);
}
