#pragma once

#include "System/QORBaseUnknown.h"
#include "System/QORMetaClass.h"

// What a viewpoint shows of the model, in model coordinates: a set of planes in 3D, a rectangle in 2D.
class QOR_EXPORT QORViewport : public QORBaseUnknown {
  QORDeclareClass;

 public:
  // A raw copy: over the viewport that block points to, or into a new block of its own when it points to
  // none.
  virtual QORViewport* Clone(QORViewport** block) = 0;
  virtual QORViewport* Clone() = 0;
  virtual int SizeOf() = 0;
  virtual int Is3D() const;

  // A viewpoint releases only a viewport that was allocated for it.
  int IsMalloced() const { return _malloced; }
  void IsMalloced(int malloced) { _malloced = malloced; }

 protected:
  QORViewport() = default;
  // How the source was allocated says nothing about the copy.
  QORViewport(const QORViewport& source) : QORBaseUnknown(source) {}
  QORViewport& operator=(const QORViewport&) { return *this; }

  int _malloced = 1;
};
