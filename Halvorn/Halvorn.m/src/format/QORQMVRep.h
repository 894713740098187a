#pragma once

#include <atomic>
#include <memory>
#include <string>
#include <vector>

#include "reps/QOR3DBagRep.h"
#include "stream/QORQMVSetting.h"

class BodySource;
class HeldFile;
class LinkArrival;
class QORILockBytes2;
struct QORVizReadQMVSingleDescriptor;

// A bag that knows the tessellated-geometry file its content comes from, and reads it when it is asked for a
// level while it is empty, or gets a part before its content has come: that is refused when the file can't be
// read. Only where there is no file yet the parts are the content. Below the level High proxies stand in for
// the surfacic reps that it reads; for High, and for saving, the file is read
// again. It stays the one that was opened: others may save in its place, rename or delete it; its room on the
// disk is free once the proxies and this rep are gone. Only when somebody has written into it these bodies
// are missing, and SwitchTo fails. SetUrl may then name a file that holds the same bodies, in any order.
//
// It takes no names and metadata from the file: those come with LoadFromQMV of a QORSceneGraph, and
// AppendChildScene brings them into another one.
//
// Empty gives the content back, with whatever was edited in it. The next level that is asked for, or the next
// reader of geometry, brings that of the file as it is by then, unless you have added others in its place. As
// with all bags the former parts live on: to free their memory, add them to a bag of your own before, and
// destroy that afterwards. Removing or destroying all parts without Empty is an edit: the rep then stays
// empty, also in files.
//
// Any number of threads may come first to one, by iterators, visitors or SafeGetChildren: one of them reads
// the file, for all. Frames, fits of a view and iterators wait while the parts take their place. To picks,
// measuring, saving and exports on other threads that is an edit: let QORSwitchToQMVReps load such reps
// before. To replace proxies by full bodies is an edit, too, for which only frames wait. Observers of the
// scene hear of the parts meanwhile; they may read it, but not wait for a thread that works with scenes. No
// class of a host may come first to one while it computes its bounds.
//
// One that is saved while its content isn't there comes back as a link, unless it is the root: that is read
// first. Names in files are not followed: it loads once the host has set the name itself.
class QOR_EXPORT QORQMVRep : public QOR3DBagRep {
  QORDeclareClass;

  // Without a source there is nothing to read.
  static QORQMVRep* CreateRep(const char* url = nullptr);
  static QORQMVRep* CreateRep(QORILockBytes2* store);
  // As that of any bag, a copy has no parts yet: copies of them are its content, or ask it for a level first.
  QORQMVRep(const QORQMVRep& source);
  QORQMVRep& operator=(const QORQMVRep& source);

  QORILockBytes2* GetILockBytes2() const { return _store; }
  void SetUrl(const char* url);
  const char* GetUrl() const { return _url.c_str(); }
  int GetCurrentLevel() const { return _currentLevel; }
  void SetCurrentLevel(int level) { _currentLevel = level; }
  int GetNeededLevel() const { return _neededLevel; }
  void SetNeededLevel(int level) { _neededLevel = level; }
  // S_FALSE when everything stays as it is: full bodies, which may have been edited, don't become proxies
  // again, nor do parts come back that somebody removed. Empty it first for either.
  HRESULT SwitchTo(QORVizSemanticLevel level);
  HRESULT SwitchToFull() { return SwitchTo(QORVizSemanticLevel::High); }
  // Whether its content is still to be read: it has never come, or was given back.
  bool IsLink() const;
  // The nearest one above a rep, by first parents; or null.
  static QORQMVRep* FindAbove(const QORRep& rep);
  // What its proxies share; null without them.
  const std::shared_ptr<BodySource>& GetSource() const { return _source; }
  // Reads the content when it is missing; null when there is none.
  list<QORRep>* SafeGetChildren();
  HRESULT AddChild(QORRep& child) override;
  HRESULT AddChild(QORRep* child) override;
  void Empty() override;

  void GetBoundingBox(QORMathPointf& min, QORMathPointf& max) const;
  void SetBoundingBox(const QORMathPointf& min, const QORMathPointf& max);
  // What stands for the rep while it is culled: nothing.
  virtual QORRep* GetCullingRep() { return nullptr; }

  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;

 protected:
  QORQMVRep() = default;
  ~QORQMVRep() override;

 private:
  friend QORRep* AddQMVRepHeader(const QORVizReadQMVSingleDescriptor& descriptor, QORRep* rep,
                                 std::shared_ptr<HeldFile> file);

  HRESULT Load(bool withProxies);
  // Null once there is content; `isNew` asks the caller to read it.
  std::shared_ptr<LinkArrival> FindArrival(bool& isNew);
  HRESULT HangIn(LinkArrival& arrival);
  // Whether parts may be added: the content of the file is there, or there is none to be lost.
  bool IsReadyForParts();

  QORILockBytes2* _store = nullptr;
  std::string _url;
  bool _isNamedByHost = true;  // and not by a file
  std::shared_ptr<BodySource> _source;
  int _currentLevel = 0;
  int _neededLevel = 0;
  QORMathPointf _boxMin, _boxMax;
  std::atomic<bool> _isLoaded{false};
  bool _wasGivenBack = false;
  bool _isRootOfFile = false;             // it has the matrix and the look of the file's own root
  std::shared_ptr<LinkArrival> _arrival;  // while content is missing that somebody has asked for
};

// Puts a rep that was read below a rep that knows its source, and gives that back; plain bags are merged into
// it, and 2D reps stay as they are. Null when that fails. It gets proxies unless the file lay in memory, from
// where it can't be read again.
QOR_EXPORT QORRep* AddQMVRepHeader(const QORVizReadQMVSingleDescriptor& descriptor, QORRep* rep);
// The same for a file that is held already; null for one that can't be read again.
QORRep* AddQMVRepHeader(const QORVizReadQMVSingleDescriptor& descriptor, QORRep* rep,
                        std::shared_ptr<HeldFile> file);
// Asks the highest ones of these reps in the graph for a level.
QOR_EXPORT void QORSwitchToQMVReps(QORRep* rep, QORVizSemanticLevel level);
