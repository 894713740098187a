#pragma once

#include "System/QORSysTypes.h"

class QORRep;
class QORSGReadOnlyTransaction;
class QORSGReadWriteTransaction;
class QORSGVisuTransaction;
class QORSceneGraphImpl;
class QORSceneGraphIndex;
class QORSceneGraphMetaDataManager;
class QORUnicodeString;
class QORVisScene;

// Entry to a scene as a model: applications attach a root rep and work on what hangs below it. Names and
// metadata are the graph's: a rep that another graph shows or saves as well has none there.
class QOR_EXPORT QORSceneGraph {
 public:
  QORSceneGraph();
  QORSceneGraph(const QORSceneGraph&) = delete;
  QORSceneGraph& operator=(const QORSceneGraph&) = delete;
  virtual ~QORSceneGraph();

  // The root is kept alive while it is attached, whatever windows open and close. The reference of its
  // creation is the caller's from then on, and his to give back, also when a bag takes the root later; that
  // of a rep that hangs in a bag stays with the bag. Another root replaces this one. One that was loaded or
  // imported ends when it is detached, unless somebody holds it, whose Release then ends it.
  HRESULT AttachTo(QORRep* root);
  HRESULT DetachFrom(QORRep* root);
  HRESULT Clear();
  QORRep* GetRootRep() const;

  // Closing sets the pointer to null, and discards what was not committed.
  HRESULT CreateReadOnlyTransaction(QORSGReadOnlyTransaction*& transaction);
  HRESULT CreateReadWriteTransaction(QORSGReadWriteTransaction*& transaction);
  HRESULT CreateVisuTransaction(QORSGVisuTransaction*& transaction);
  HRESULT CloseTransaction(QORSGReadOnlyTransaction*& transaction);
  HRESULT CloseTransaction(QORSGReadWriteTransaction*& transaction);
  HRESULT CloseTransaction(QORSGVisuTransaction*& transaction);

  // Tessellated-geometry files, with index and metadata. A failed load changes nothing, a failed save keeps
  // the former file; a model without root is saved as nothing.
  HRESULT LoadFromQMV(const QORUnicodeString& path);
  HRESULT SaveToQMV(const QORUnicodeString& path);
  // Replaces the model by a file in CityGML ("gml"). One that fails changes nothing, unless memory ran out.
  HRESULT ImportFromFile(const QORUnicodeString& path);
  // Fails: there is no format to export to.
  HRESULT ExportToFile(const QORUnicodeString& path);

  // They end when the root goes.
  QORSceneGraphIndex* GetIndex() const;
  QORSceneGraphMetaDataManager* GetMetadataManager() const;
  // Null until the graph is displayed, as that of a 3D viewpoint is.
  QORVisScene* GetVisScene() const;

  QORSceneGraphImpl* GetImpl() const { return _impl; }

 private:
  QORSceneGraphImpl* _impl;
};
