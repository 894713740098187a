#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "System/QORSysTypes.h"

class QORRep;

// Names the 3D reps below a root by texts that lead back to them, also after a save and a load. Such an
// element identifier is a path of segments between "/":
//   rootrep     the root
//   reps[2]     the child at this position, see QORSGGetChild
//   #17         the first rep from here down with this modeller identifier, or the first bag with this UUID
//
// What it finds out about large bags is kept, so that all reps of a graph are named, or found, in linear
// time.
class QORSGElementPaths {
 public:
  explicit QORSGElementPaths(QORRep* root);
  QORSGElementPaths(const QORSGElementPaths&) = delete;
  QORSGElementPaths& operator=(const QORSGElementPaths&) = delete;
  ~QORSGElementPaths();

  // To be called first whenever the graph may have changed since the last use.
  void Refresh();

  // By way of first parents. E_INVALIDARG when they don't lead to the root, E_FAIL for a rep that isn't 3D.
  HRESULT GetID(QORRep* rep, std::string& id) { return GetID(rep, id, false); }
  // For files, which must not lose what belongs to a rep that also stands elsewhere: by whatever parents lead
  // to the root, which has one whatever it is.
  HRESULT GetStoredID(QORRep* rep, std::string& id);
  // Null when the path leads nowhere.
  QORRep* FindRepFromPath(std::string_view path);

 private:
  struct Search;
  struct Tables;

  HRESULT GetID(QORRep* rep, std::string& id, bool byAnyParent);
  bool IsBelowByFirstParents(const QORRep* rep) const;
  QORRep* GetParentInGraph(QORRep& rep, bool byAnyParent) const;
  QORRep* Follow(QORRep& start, std::string_view segment);
  template <class Key>
  QORRep* Find(QORRep& start, const Key& key);
  unsigned GetPosition(QORRep& rep, QORRep& parent);
  void AppendSegment(std::string& id, QORRep& rep, QORRep& parent);

  QORRep* const _root;
  const std::unique_ptr<Tables> _tables;
};
