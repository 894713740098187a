#pragma once

#include "System/QORBaseUnknown.h"

class QOR3DPointCloudRep;
class QORViewer;

// Shows in a viewer that a cloud is loading, until it is released. Components of the host, found by the names
// "QOR3DPointCloudAnimation" and "QOR3DBlockCloudAnimation".
class QOR_EXPORT QORIOOCAnimation : public QORBaseUnknown {
  QORDeclareClass;

  virtual void Start(QORViewer* viewer, QOR3DPointCloudRep& cloud) = 0;
  // At each visit of the cloud.
  virtual void SetViewer(QORViewer* viewer) = 0;
};
