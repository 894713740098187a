/*
 * Passes calls on to the QORSceneGraphMetaDataManagerImpl that the constructor makes for the given
 * owner, and returns its answers unchanged. That object can't be exchanged and ends with the
 * manager, so what GetImpl() hands out must not be used longer. GetElementsCount() and
 * GetElement() are const here but not there: both may drop records of destroyed reps and bring the
 * order up to date while they read.
 */
#include "scenegraph/QORSceneGraphMetaDataManager.h"

#include "scenegraph/QORSceneGraphMetaDataManagerImpl.h"

QORSceneGraphMetaDataManager::QORSceneGraphMetaDataManager(QORSceneGraphImpl* owner)
    : _impl(std::make_unique<QORSceneGraphMetaDataManagerImpl>(owner)) {}

// Defined here because the header only declares the implementation's type, and unique_ptr needs
// the complete type to delete it.
QORSceneGraphMetaDataManager::~QORSceneGraphMetaDataManager() = default;

HRESULT QORSceneGraphMetaDataManager::SetData(QORRep* rep, const QORUnicodeString& key,
                                              const QORUnicodeString& value) {
  return _impl->SetData(rep, key, value);
}

HRESULT QORSceneGraphMetaDataManager::Clear() {
  return _impl->Clear();
}

bool QORSceneGraphMetaDataManager::HasData(QORRep* rep, const QORUnicodeString& key) const {
  return _impl->HasData(rep, key);
}

HRESULT QORSceneGraphMetaDataManager::GetData(QORRep* rep, const QORUnicodeString& key,
                                              QORUnicodeString& value) const {
  return _impl->GetData(rep, key, value);
}

unsigned QORSceneGraphMetaDataManager::GetDataCount(QORRep* rep) const {
  return _impl->GetDataCount(rep);
}

HRESULT QORSceneGraphMetaDataManager::GetData(QORRep* rep, unsigned position, QORUnicodeString& key,
                                              QORUnicodeString& value) const {
  return _impl->GetData(rep, position, key, value);
}

unsigned QORSceneGraphMetaDataManager::GetElementsCount() const {
  return _impl->GetElementsCount();
}

QORRep* QORSceneGraphMetaDataManager::GetElement(unsigned position) const {
  return _impl->GetElement(position);
}

HRESULT QORSceneGraphMetaDataManager::SimpleSelect(std::vector<QORRep*>& reps, const QORUnicodeString& key,
                                                   const QORUnicodeString& value) const {
  return _impl->SimpleSelect(reps, key, value);
}
