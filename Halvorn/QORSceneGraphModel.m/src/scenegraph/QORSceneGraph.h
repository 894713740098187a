#pragma once

#include "System/QORSysTypes.h"

class QORRep;
class QORSceneGraphImpl;
class QORSceneGraphIndex;
class QORSceneGraphMetaDataManager;
class QORUnicodeString;
class QORVisScene;

// Entry to a scene as a model: applications attach a root rep and work on what hangs below it.
class QOR_EXPORT QORSceneGraph {
 public:
  QORSceneGraph();
  QORSceneGraph(const QORSceneGraph&) = delete;
  QORSceneGraph& operator=(const QORSceneGraph&) = delete;
  virtual ~QORSceneGraph();

  // The root is kept alive while it is attached; another one takes its place.
  HRESULT AttachTo(QORRep* root);
  HRESULT DetachFrom(QORRep* root);
  HRESULT Clear();
  QORRep* GetRootRep() const;

  // Tessellated-geometry files. A failed load keeps the root, a failed save the former file; a model without
  // root is saved as nothing.
  HRESULT LoadFromQMV(const QORUnicodeString& path);
  HRESULT SaveToQMV(const QORUnicodeString& path);

  // Null while the model has none.
  QORSceneGraphIndex* GetIndex() const { return nullptr; }
  QORSceneGraphMetaDataManager* GetMetadataManager() const { return nullptr; }
  QORVisScene* GetVisScene() const { return nullptr; }

  QORSceneGraphImpl* GetImpl() const { return _impl; }

 private:
  QORSceneGraphImpl* _impl;
};
