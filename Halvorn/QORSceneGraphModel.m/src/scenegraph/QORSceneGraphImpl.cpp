#include "scenegraph/QORSceneGraphImpl.h"

#include <utility>

#include "base/QORVisBaseEnv.h"
#include "rep/QORRep.h"
#include "scenegraph/QORSGExtendedData.h"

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
