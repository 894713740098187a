#pragma once

#include <memory>
#include <span>
#include <string>
#include <vector>

#include "System/QORSysTypes.h"
#include "graph/QORRepWeakRef.h"
#include "reps/QORReplaceReps.h"

class HeldFile;

// The file that proxies came from, and which of its bodies they stand for. The proxies share it: so they find
// back when they have moved to another place, and when their file rep is gone.
class BodySource : public std::enable_shared_from_this<BodySource> {
 public:
  explicit BodySource(std::shared_ptr<HeldFile> file) : _file(std::move(file)) {}
  BodySource(const BodySource&) = delete;
  BodySource& operator=(const BodySource&) = delete;

  // Where the host says that the bodies are, too: for a file that somebody has written into.
  void SetUrl(const std::string& url) { _url = url; }
  const HeldFile& GetFile() const { return *_file; }

  // In place of these bodies, which are all those of the file; null without any. Those that no proxy would
  // show whole stay, and those that lie below another file rep than `owner`, which is null below none.
  static std::shared_ptr<BodySource> MakeProxies(std::shared_ptr<HeldFile> file,
                                                 std::span<QORRep* const> bodies, const QORRep* owner);
  // Reads what stands behind the proxies; what isn't there any more is missing. The caller destroys the root,
  // if there is one.
  std::vector<QORReplacement> ReadBodies(QORRep*& root) const;
  // Puts the bodies back into their places, and fails when one is missing.
  HRESULT ReplaceProxies();

 private:
  struct Proxy {
    QORRep_WR rep;
    int position;  // among the bodies of the file
  };

  void MakeProxies(std::span<QORRep* const> bodies, const QORRep* owner);
  static bool IsInUse(const Proxy& proxy);
  std::vector<QORReplacement> FindByShape(std::span<QORRep* const> bodies) const;

  const std::shared_ptr<HeldFile> _file;
  std::string _url;  // empty unless the host named another one
  std::vector<Proxy> _proxies;
  size_t _bodyCount = 0;
};
