#pragma once

#include <memory>
#include <vector>

#include "System/QORSysTypes.h"

class QORRep;
class QORSceneGraphImpl;
class QORSceneGraphMetaDataManagerImpl;
class QORUnicodeString;

// Pairs of texts that an application attaches to reps of a scene graph. They are saved with the graph, at
// most 65,535 of a rep, and vanish when the rep is destroyed. Pairs are in the order of their keys, reps in
// that of their addresses.
class QOR_EXPORT QORSceneGraphMetaDataManager {
 public:
  explicit QORSceneGraphMetaDataManager(QORSceneGraphImpl* owner);
  virtual ~QORSceneGraphMetaDataManager();

  HRESULT SetData(QORRep* rep, const QORUnicodeString& key, const QORUnicodeString& value);
  HRESULT Clear();

  bool HasData(QORRep* rep, const QORUnicodeString& key) const;
  HRESULT GetData(QORRep* rep, const QORUnicodeString& key, QORUnicodeString& value) const;
  unsigned GetDataCount(QORRep* rep) const;
  HRESULT GetData(QORRep* rep, unsigned position, QORUnicodeString& key, QORUnicodeString& value) const;

  // The reps that have any.
  unsigned GetElementsCount() const;
  QORRep* GetElement(unsigned position) const;
  HRESULT SimpleSelect(std::vector<QORRep*>& reps, const QORUnicodeString& key,
                       const QORUnicodeString& value) const;

  QORSceneGraphMetaDataManagerImpl* GetImpl() const { return _impl.get(); }

 private:
  const std::unique_ptr<QORSceneGraphMetaDataManagerImpl> _impl;
};
