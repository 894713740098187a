#pragma once

#include <memory>
#include <span>
#include <string>
#include <vector>

#include "System/QORSysTypes.h"
#include "graph/QORRepWeakRef.h"
#include "reps/QORReplaceReps.h"

class QORILockBytes2;

// The file that proxies came from, and which of its bodies they stand for. The proxies share it: so they find
// back when they have moved to another place, and when their file rep is gone.
class BodySource : public std::enable_shared_from_this<BodySource> {
 public:
  // The content of a file, or null when it can't be read. The store goes first.
  static QORRep* Read(QORILockBytes2* store, const std::string& url);

  BodySource(QORILockBytes2* store, const std::string& url);
  BodySource(const BodySource&) = delete;
  BodySource& operator=(const BodySource&) = delete;
  ~BodySource();

  void SetUrl(const std::string& url) { _url = url; }
  bool IsFile(const char* path) const;

  // In place of these bodies, which are all those of the file. Those that no proxy would show whole stay, and
  // those that lie below another file rep than `owner`.
  void MakeProxies(const QORRep& owner, std::span<QORRep* const> bodies);
  // Reads the file for what stands behind the proxies that are in use; what it doesn't hold any more is
  // missing. The caller destroys the root, if there is one.
  std::vector<QORReplacement> ReadBodies(QORRep*& root) const;
  // Puts all bodies back into their places, or none.
  HRESULT ReplaceProxies();
  // The file has been written anew. These reps, or what they stand for, are now its bodies.
  void SetBodies(std::span<QORRep* const> bodies);

 private:
  struct Proxy {
    QORRep_WR rep;
    int position;  // among the bodies of the file; -1 when it isn't there any more
  };

  // Also in no bag for a while.
  static bool IsInUse(const Proxy& proxy);

  QORILockBytes2* const _store;
  std::string _url;
  std::vector<Proxy> _proxies;
  size_t _bodyCount = 0;
};
