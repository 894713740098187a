#pragma once

#include "System/QORBaseUnknown.h"

class QORRep;
enum QORVisRepresentationRole : int;
enum QORViewpointPriority : int;

// A view as the application side reaches it.
class QOR_EXPORT QORIVisView : public QORBaseUnknown {
  QORDeclareClass;
  // Tells what changed, by role; the token marks who asks.
  virtual HRESULT Invalidate(void* token, QORVisRepresentationRole) = 0;
};

// The top of what a view shows: its reps by role.
class QOR_EXPORT QORIVisRootNode : public QORBaseUnknown {
  QORDeclareClass;
  virtual HRESULT AddRep(QORRep&, QORVisRepresentationRole) = 0;
  virtual HRESULT RemoveRep(QORRep&, QORVisRepresentationRole, int) = 0;
  virtual HRESULT RemoveAll(QORVisRepresentationRole) = 0;
  virtual bool Is3D() const = 0;
  virtual HRESULT ComputeBoundingElement(QORVisRepresentationRole) = 0;
};

// Answered by application objects that make their representation when it is asked for.
class QOR_EXPORT QORI3DGeoVisu : public QORBaseUnknown {
  QORDeclareClass;
  virtual QORRep* BuildRep() = 0;
};

// The number by which viewpoints of a priority are ordered.
inline int ConvertPriority(QORViewpointPriority priority) {
  return priority;
}
