#pragma once

#include <memory>

#include "System/QORSysTypes.h"

class QORRep;
class QORSceneGraphImpl;
class QORSceneGraphIndexImpl;
class QORUnicodeString;

// The names that an application gives to reps of a scene graph, in the order of their bytes. A rep may have
// several; they are saved with the graph, and vanish when the rep is destroyed.
class QOR_EXPORT QORSceneGraphIndex {
 public:
  explicit QORSceneGraphIndex(QORSceneGraphImpl* owner);
  virtual ~QORSceneGraphIndex();

  // A name that is taken keeps its rep; that is reported, but no failure.
  HRESULT AddRepToIndex(QORRep* rep, const QORUnicodeString& id);
  HRESULT RemoveRep(const QORUnicodeString& id);
  HRESULT Clear();

  QORRep* GetRep(const QORUnicodeString& id) const;
  // The first name of the rep.
  HRESULT GetRepID(QORRep* rep, QORUnicodeString& id) const;
  unsigned GetIndexSize() const;
  QORRep* GetIndexedRep(unsigned position) const;

  QORSceneGraphIndexImpl* GetImpl() const { return _impl.get(); }

 private:
  const std::unique_ptr<QORSceneGraphIndexImpl> _impl;
};
