#pragma once

#include "System/QORSysTypes.h"

class QORRep;
class QORSGExtendedData;

// What stands behind a QORSceneGraph, for transactions, readers and writers.
class QOR_EXPORT QORSceneGraphImpl {
 public:
  QORSceneGraphImpl() = default;
  QORSceneGraphImpl(const QORSceneGraphImpl&) = delete;
  QORSceneGraphImpl& operator=(const QORSceneGraphImpl&) = delete;
  virtual ~QORSceneGraphImpl();

  HRESULT AttachTo(QORRep* root);
  HRESULT DetachFrom(QORRep* root);
  HRESULT Clear();
  QORRep* GetRootRep() const { return _root; }

  void SetDisplayed(unsigned char displayed) { _displayed = displayed; }
  unsigned char IsDisplayed() const { return _displayed; }
  // Holds a reference.
  void SetSGExtendedData(QORSGExtendedData* data);
  QORSGExtendedData* GetSGExtendedData() const { return _extendedData; }

 private:
  QORRep* _root = nullptr;
  QORSGExtendedData* _extendedData = nullptr;
  unsigned char _displayed = 0;
};
