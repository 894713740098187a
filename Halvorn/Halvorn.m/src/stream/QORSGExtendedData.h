#pragma once

#include "base/QORVizBaseIUnknown.h"

class QORSGPlayRepData;
class QORSGVisuData;
class QORStreamer;

// Base of what a scene graph, or a stream of it, carries along beside its reps.
class QOR_EXPORT QORSGExtendedData : public QORVizBaseIUnknown {
  QORDeclareClass;

  enum QORSGExtendedDataType { SGVisuDataType = 1, SGPlayRepDataType = 2 };

  // Null for a type that doesn't exist.
  static QORSGExtendedData* CreateExtendedData(int type);

  virtual QORSGVisuData* SafeCastToQORSGVisuData() { return nullptr; }
  virtual QORSGPlayRepData* SafeCastToQORSGPlayRepData() { return nullptr; }
  virtual bool IsStreamable() const { return false; }
  virtual bool SimpleQMVStorage() const { return false; }
  virtual QORSGExtendedDataType GetType() const = 0;
  virtual void Stream(QORStreamer&) {}
  virtual void UnStream(QORStreamer&) {}
};
