#pragma once

#include "System/QORSysTypes.h"
#include "stream/QORQMVSetting.h"

class QORQmvHeader;
class QORRep;
class QORSGExtendedData;
class QORUnicodeString;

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

  // Tessellated-geometry files, see QORSceneGraph. A file that can't be read leaves the root as it is.
  HRESULT LoadFromQMV(const QORUnicodeString& path, QORVizQMVAccessMode accessMode = QORQMVCompoundStorage);
  HRESULT LoadFromQMV(const char* buffer, int size, QORVizQMVAccessMode accessMode = QORQMVCompoundStorage);
  HRESULT SaveToQMV(const QORUnicodeString& path);
  // `target` is a version of the format; without a header the file gets one of the current settings. The
  // second form answers a block for the caller to free.
  HRESULT SaveToQMV(const QORUnicodeString& path, QORQMVSetting& settings, QORSettingQmv* unused,
                    QORVizTargetQMV target, QORQmvHeader* header = nullptr,
                    QORVizQMVAccessMode accessMode = QORQMVCompoundStorage);
  HRESULT SaveToQMV(char*& buffer, int& size, QORQMVSetting& settings, QORSettingQmv* unused,
                    QORVizTargetQMV target, QORQmvHeader* header = nullptr,
                    QORVizQMVAccessMode accessMode = QORQMVCompoundStorage);

  void SetDisplayed(unsigned char displayed) { _displayed = displayed; }
  unsigned char IsDisplayed() const { return _displayed; }
  // Holds a reference.
  void SetSGExtendedData(QORSGExtendedData* data);
  QORSGExtendedData* GetSGExtendedData() const { return _extendedData; }

 private:
  HRESULT TakeRoot(QORRep* root);

  QORRep* _root = nullptr;
  QORSGExtendedData* _extendedData = nullptr;
  unsigned char _displayed = 0;
};
