#pragma once

#include <map>
#include <span>
#include <vector>

#include "System/QORUnicodeString.h"
#include "scenegraph/QORSGRepLinks.h"

class QORSGElementPaths;
class QORSceneGraphImpl;
class QORStreamer;

// What stands behind a QORSceneGraphMetaDataManager.
class QOR_EXPORT QORSceneGraphMetaDataManagerImpl {
 public:
  explicit QORSceneGraphMetaDataManagerImpl(QORSceneGraphImpl* owner) : _owner(owner) {}
  QORSceneGraphMetaDataManagerImpl(const QORSceneGraphMetaDataManagerImpl&) = delete;
  QORSceneGraphMetaDataManagerImpl& operator=(const QORSceneGraphMetaDataManagerImpl&) = delete;
  virtual ~QORSceneGraphMetaDataManagerImpl() = default;

  HRESULT SetData(QORRep* rep, const QORUnicodeString& key, const QORUnicodeString& value);
  // The values of the other win.
  HRESULT Insert(const QORSceneGraphMetaDataManagerImpl* other);
  // All that the rep has, without the keys that it has there.
  void HandOver(QORRep* rep, QORSceneGraphMetaDataManagerImpl& to);
  // In place of its own; the other is left empty.
  void TakeEntries(QORSceneGraphMetaDataManagerImpl& other);
  HRESULT ClearRepMetadata(QORRep* rep);
  HRESULT Clear();

  bool HasData(QORRep* rep, const QORUnicodeString& key) const;
  HRESULT GetData(QORRep* rep, const QORUnicodeString& key, QORUnicodeString& value) const;
  unsigned GetDataCount(QORRep* rep) const;
  HRESULT GetData(QORRep* rep, unsigned position, QORUnicodeString& key, QORUnicodeString& value) const;

  unsigned GetElementsCount();
  QORRep* GetElement(unsigned position);
  std::vector<QORHolder<QORRep>> HoldReps();
  HRESULT SimpleSelect(std::vector<QORRep*>& reps, const QORUnicodeString& key,
                       const QORUnicodeString& value) const;

  // Reps go by their element identifiers: in the owner's graph, or along the given paths. The pairs of a rep
  // without one are lost. E_FAIL for a damaged stream.
  HRESULT Stream(QORStreamer* streamer);
  HRESULT UnStream(QORStreamer* streamer);
  HRESULT Stream(QORStreamer& streamer, QORSGElementPaths& paths);
  HRESULT UnStream(QORStreamer& streamer, QORSGElementPaths& paths);

 private:
  struct Pair {
    QORUnicodeString key, value;
  };
  struct Record {
    explicit Record(QORRep* rep) : link(rep) {}

    QORSGRepLink link;
    std::vector<Pair> pairs;  // in the order of their keys
  };

  static const QORUnicodeString* FindValue(std::span<const Pair> pairs, const QORUnicodeString& key);
  static void ReadPairs(QORStreamer& streamer, std::vector<Pair>& pairs);
  static void Sort(std::vector<Pair>& pairs);
  // Before anything asks for the record of a rep.
  void FollowSuccessors() const;

  // What one may look at: all records, those of living reps, and their order.
  enum View { All, Living, InOrder };
  bool IsReady(View view) const;
  void Prepare(View view) const;
  QORSGReaders::Lock Read(View view) const {
    return _readers.Enter([=, this] { return IsReady(view); }, [=, this] { Prepare(view); });
  }
  std::span<const Pair> GetPairs(QORRep* rep) const;
  std::vector<Pair>& MakePairs(QORRep* rep);

  QORSceneGraphImpl* const _owner;
  mutable std::map<QORRep*, Record> _records;
  mutable QORSGSuccessions _successions;
  mutable QORSGReaders _readers;
  mutable uint64_t _checkedRevision = 0;
  // Those of all records, or empty until they are needed. To walk over the records takes much longer.
  mutable std::vector<QORRep*> _reps;
  mutable bool _areRepsSorted = true;
};
