#include "scenegraph/QORSceneGraphImpl.h"

#include <utility>

#include "System/QORUnicodeString.h"
#include "base/QORVisBaseEnv.h"
#include "format/QORDescribeQmv.h"
#include "format/QORReadWriteQmv.h"
#include "graph/QORRep.h"
#include "stream/QORSGExtendedData.h"

static constexpr int FullLevel = static_cast<int>(QORVizSemanticLevel::High);

QORSceneGraphImpl::~QORSceneGraphImpl() {
  Clear();
}

HRESULT QORSceneGraphImpl::AttachTo(QORRep* root) {
  if (!root) return E_INVALIDARG;
  if (root == _root) return S_OK;
  Clear();
  _root = root;
  if (QORVisBaseEnv::IsQORRepAddRefReleaseMode()) root->AddRef();
  return S_OK;
}

HRESULT QORSceneGraphImpl::DetachFrom(QORRep* root) {
  if (!root || root != _root) return E_FAIL;
  // Without counted links Clear would destroy the rep, which the caller keeps.
  if (!QORVisBaseEnv::IsQORRepAddRefReleaseMode()) _root = nullptr;
  return Clear();
}

HRESULT QORSceneGraphImpl::Clear() {
  SetSGExtendedData(nullptr);
  QORRep* const root = std::exchange(_root, nullptr);
  if (!root) return S_OK;
  if (QORVisBaseEnv::IsQORRepAddRefReleaseMode())
    root->Release();
  else
    root->Destroy();
  return S_OK;
}

void QORSceneGraphImpl::SetSGExtendedData(QORSGExtendedData* data) {
  if (data) data->AddRef();
  if (_extendedData) _extendedData->Release();
  _extendedData = data;
}

// Files.

HRESULT QORSceneGraphImpl::TakeRoot(QORRep* root) {
  if (!root) return E_FAIL;
  // The reader attached it; the reference of its creation is left over.
  if (QORVisBaseEnv::IsQORRepAddRefReleaseMode()) root->Release();
  return S_OK;
}

HRESULT QORSceneGraphImpl::LoadFromQMV(const QORUnicodeString& path, int accessMode) {
  return TakeRoot(
      QmvReadMain(accessMode, FullLevel, path.CastToCharPtr(), nullptr, 0, nullptr, nullptr, 0, this).root);
}

HRESULT QORSceneGraphImpl::LoadFromQMV(const char* buffer, int size, int accessMode) {
  return TakeRoot(QmvReadMain(accessMode, FullLevel, nullptr, buffer, static_cast<unsigned>(size), nullptr,
                              nullptr, 0, this)
                      .root);
}

HRESULT QORSceneGraphImpl::SaveToQMV(const QORUnicodeString& path) {
  if (!_root) return S_OK;
  QORQMVSetting settings(QORQMVSetting::Usual);
  return SaveToQMV(path, settings, nullptr, QORDescribeQmv::GetCurrentVersion());
}

HRESULT QORSceneGraphImpl::SaveToQMV(const QORUnicodeString& path, QORQMVSetting& settings,
                                     QORSettingQmv* unused, QORVizTargetQMV target, QORQmvHeader* header,
                                     QORVizQMVAccessMode accessMode) {
  if (!_root) return E_FAIL;
  return QmvWriteMain(_root, accessMode, target, path.CastToCharPtr(), settings, unused, header, this) == 0
             ? S_OK
             : E_FAIL;
}

HRESULT QORSceneGraphImpl::SaveToQMV(char*& buffer, int& size, QORQMVSetting& settings, QORSettingQmv* unused,
                                     QORVizTargetQMV target, QORQmvHeader* header,
                                     QORVizQMVAccessMode accessMode) {
  if (!_root) return E_FAIL;
  unsigned written;
  const int status = QmvWriteMain(_root, accessMode, target, buffer, written, settings, unused, header, this);
  size = static_cast<int>(written);
  return status == 0 ? S_OK : E_FAIL;
}
