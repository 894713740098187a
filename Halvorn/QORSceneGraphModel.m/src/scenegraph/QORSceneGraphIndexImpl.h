#pragma once

#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "scenegraph/QORSGRepLinks.h"

class QORSGElementPaths;
class QORSceneGraphImpl;
class QORStreamer;

// What stands behind a QORSceneGraphIndex.
class QOR_EXPORT QORSceneGraphIndexImpl {
 public:
  explicit QORSceneGraphIndexImpl(QORSceneGraphImpl* owner) : _owner(owner) {}
  QORSceneGraphIndexImpl(const QORSceneGraphIndexImpl&) = delete;
  QORSceneGraphIndexImpl& operator=(const QORSceneGraphIndexImpl&) = delete;
  virtual ~QORSceneGraphIndexImpl() = default;

  HRESULT AddRepToIndex(QORRep* rep, const QORUnicodeString& id);
  // Names that are taken keep their reps. These two report it.
  HRESULT Name(QORRep* rep, const QORUnicodeString& id);
  HRESULT Insert(const QORSceneGraphIndexImpl* other);
  // All names of the rep, where they are free.
  void HandOver(QORRep* rep, QORSceneGraphIndexImpl& to);
  // In place of its own; the other is left empty.
  void TakeEntries(QORSceneGraphIndexImpl& other);
  HRESULT RemoveRep(const QORUnicodeString& id);
  // Only the first name of the rep.
  HRESULT RemoveRep(QORRep* rep);
  HRESULT Clear();

  QORRep* GetRep(const QORUnicodeString& id) const;
  HRESULT GetRepID(QORRep* rep, QORUnicodeString& id);
  unsigned GetIndexSize();
  QORRep* GetIndexedRep(unsigned position);
  std::vector<QORHolder<QORRep>> HoldReps();

  // Reps go by their element identifiers: in the owner's graph, or along the given paths. Entries without one
  // are lost and logged. E_FAIL for a damaged stream.
  HRESULT Stream(QORStreamer* streamer);
  HRESULT UnStream(QORStreamer* streamer);
  HRESULT Stream(QORStreamer& streamer, QORSGElementPaths& paths);
  HRESULT UnStream(QORStreamer& streamer, QORSGElementPaths& paths);

 private:
  using Entries = std::map<std::string, QORSGRepLink, std::less<>>;
  using KeysByRep = std::set<std::pair<QORRep*, std::string_view>>;

  // Whether the rep has the name now.
  bool Add(QORRep* rep, std::string_view key);
  Entries::iterator Erase(Entries::iterator entry);
  // After Prepare(ByRep).
  Entries::iterator FindFirst(QORRep* rep);
  // Before anything asks where a rep lies.
  void FollowSuccessors();

  // What one may look at beside the keys: the entries by their reps; those of living reps, and their order.
  enum View { ByRep, Living, InOrder };
  bool IsReady(View view) const;
  void Prepare(View view);
  QORSGReaders::Lock Read(View view) {
    return _readers.Enter([=, this] { return IsReady(view); }, [=, this] { Prepare(view); });
  }

  QORSceneGraphImpl* const _owner;
  Entries _entries;
  uint64_t _checkedRevision = 0;
  QORSGSuccessions _successions;
  mutable QORSGReaders _readers;
  // Both are made when first needed. The keys are kept up to date from then on, the order is made again.
  std::optional<KeysByRep> _keysByRep;
  std::vector<QORRep*> _repsInOrder;
};
