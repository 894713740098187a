#pragma once

#include <array>
#include <functional>
#include <set>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "composites/QORSGComposite.h"

class QOR4x4Matrix;
class QORLDHBaseLoadFilter;
class QORRepPath;
class QORSGCompositeRing;

// Loads or unloads whole branches of the scene graph at once, whatever the frames ask for. A branch starts at
// a rep or at the leaf of a path. It is followed through bags, as long as the filter takes them; without a
// filter everything is taken. The filter judges each place of a rep, and one that it takes suffices. What
// arrives with the content of a part is loaded as well.
//
// Loading needs the host's QORSGPLMHelper on context 0. A loader that holds keeps what it loaded from being
// collected until ForceRelease, or until its own end. Loaders belong to one thread.
class QOR_EXPORT QORLDHRecursiveLoader {
 public:
  QORLDHRecursiveLoader(QORSGContext& context, bool holds);
  // The copy holds the same composites, and gives them back by itself.
  QORLDHRecursiveLoader(const QORLDHRecursiveLoader& other);
  ~QORLDHRecursiveLoader();

  // What fails doesn't stop the others: E_FAIL afterwards.
  HRESULT ForceLoad(QORRep* rep);
  HRESULT ForceLoad(const std::vector<QORRep*>& reps);
  HRESULT ForceLoad(QORRepPath& path);
  HRESULT ForceLoad(QORRepPath& path, const QORLDHBaseLoadFilter& filter);
  HRESULT ForceLoad(const std::vector<QORRepPath*>& paths);
  HRESULT ForceLoad(const std::vector<QORRepPath*>& paths, const QORLDHBaseLoadFilter& filter);
  HRESULT ForceUnload(QORRep* rep);
  HRESULT ForceUnload(const std::vector<QORRep*>& reps);
  HRESULT ForceUnload(QORRepPath& path);
  HRESULT ForceUnload(QORRepPath& path, const QORLDHBaseLoadFilter& filter);
  HRESULT ForceUnload(const std::vector<QORRepPath*>& paths);
  HRESULT ForceUnload(const std::vector<QORRepPath*>& paths, const QORLDHBaseLoadFilter& filter);

  HRESULT ForceRelease();

 private:
  struct Visited {
    QORCompositeTPtr<QORRep> rep;  // kept until the next call
    bool isAccepted = false;
    bool isWhole = false;  // and all below it, too
  };
  using Place = std::pair<const QORRep*, std::array<double, 16>>;
  using Rings = std::vector<QORCompositeTPtr<QORSGCompositeRing>>;
  using OutOfCorePtr = QORCompositeTPtr<QORCompOutOfCore>;
  struct Hash {
    size_t operator()(const OutOfCorePtr& composite) const {
      return std::hash<QORCompOutOfCore*>()(composite.Get());
    }
  };

  void ClearVisitedReps();
  bool IsNewPlace(const QORRep& rep, const QOR4x4Matrix& matrix);
  HRESULT Visit(const std::vector<QORRep*>& reps);
  HRESULT Visit(const std::vector<QORRepPath*>& paths, const QORLDHBaseLoadFilter& filter);
  HRESULT VisitRep(QORRep* rep, const QORLDHBaseLoadFilter& filter, const QOR4x4Matrix& matrix);
  HRESULT VisitRepPath(QORRepPath* path, const QORLDHBaseLoadFilter& filter);
  Rings GetRingsOfAccepted() const;
  HRESULT LoadAll(const std::function<HRESULT()>& visit);
  HRESULT ForceLoadOnVisitedReps(const Rings& rings);
  HRESULT ForceUnloadOnVisitedReps();

  QORSGContext& _context;
  std::unordered_map<QORRep*, Visited> _visited;
  std::set<Place> _places;  // of visited reps with several parents
  std::unordered_set<OutOfCorePtr, Hash> _held;
  const bool _holds;
};
