/*
 * Keeps a process-wide list of light sources and finds which of them a viewpoint shows by climbing
 * from each light through its parents, instead of walking the scene down. Content first tells
 * whether a representation hangs in the viewpoint at all; WayUp then looks for a way on which the
 * light is visible and gathers the placements along it. One mutex guards the list and the cursor
 * of GetLight, while the count of users is a separate atomic.
 */
#include "environment/QORVisLightSourceManager.h"

#include <iterator>
#include <set>
#include <unordered_map>

#include "Engine/VKLMath.h"
#include "geometry/QOR4x4Matrix.h"
#include "graph/QORParentsLock.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DLightSourceRep.h"
#include "support/QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"

constinit std::atomic<unsigned> QORVisLightSourceManager::s_Ref{0};

namespace {

bool IsTopOf(const QOR3DViewpoint& viewpoint, const QORRep& rep) {
  return &rep == viewpoint.GetBag() || &rep == viewpoint.GetBagDialog();
}

// What hangs in the viewpoint. Of all others, which somebody else may be editing or ending, only the parents
// are read, and without a virtual call: a bag still is its children's parent when its destructor starts.
class Content {
 public:
  explicit Content(const QOR3DViewpoint& viewpoint) : _viewpoint(viewpoint) {}

  // Climbs to all parents until one leads to a top bag, and remembers the answer for each
  // representation passed. One Content serves all lights of a call, so bags they share are climbed
  // only once.
  bool Has(QORRep& rep) {
    if (IsTopOf(_viewpoint, rep)) return true;
    if (const auto known = _known.find(&rep); known != _known.end()) return known->second;
    bool isIn = false;
    for (int i = 0; !isIn; ++i) {
      QORRep* const parent = rep.QORRep::GetRepParents(i);
      if (!parent) break;
      isIn = Has(*parent);
    }
    return _known[&rep] = isIn;
  }

 private:
  const QOR3DViewpoint& _viewpoint;
  std::unordered_map<const QORRep*, bool> _known;
};

// The search for a way from one light up to the viewpoint, on which it is shown.
class WayUp {
 public:
  WayUp(const QOR3DViewpoint& viewpoint, Content& content) : _viewpoint(viewpoint), _content(content) {}

  // In show space the flag starts true and anything hidden blocks the way. In hidden space it
  // starts false, and something hidden or show-free must be met on the way: a light in a hidden
  // bag is found, one with nothing hidden above it isn't.
  bool _CheckLight(QORRep& rep, bool shownSoFar) {
    // Comes before the other questions, so that these are put only to what belongs to the
    // viewpoint.
    if (!_content.Has(rep)) return false;
    if (rep.IsHidden() && (rep.IsShowFree() || _viewpoint.IsShowSpace())) return false;
    const bool shown = shownSoFar || rep.IsShowFree() || rep.IsHidden();
    if (IsTopOf(_viewpoint, rep)) return shown;
    // The flag is part of the key because a way that fails with nothing hidden so far may succeed
    // for a child that is hidden.
    if (_deadEnds.contains({&rep, shown})) return false;
    for (int i = 0; QORRep* const parent = rep.GetRepParents(i); ++i) {
      if (!_CheckLight(*parent, shown)) continue;
      // Multiplied while the calls return, so a failed way leaves no trace. For a light in P in
      // the top bag T this makes P * (T * start); the light's own placement isn't in it.
      if (const QOR4x4Matrix* const placement = parent->GetPlacement()) _placement = *placement * _placement;
      return true;
    }
    _deadEnds.insert({&rep, shown});
    return false;
  }

  VKL::vTMatrix44<double> GetPlacement() const {
    VKL::vTMatrix44<double> placement;
    _placement.GetMatrix(placement.GetData());
    return placement;
  }

 private:
  const QOR3DViewpoint& _viewpoint;
  Content& _content;
  std::set<std::pair<const QORRep*, bool>> _deadEnds;
  QOR4x4Matrix _placement;
};

}  // namespace

void QORVisLightSourceManager::Instanciate() {
  ++s_Ref;
}

void QORVisLightSourceManager::Release() {
  // At zero it stays there, since an unsigned count would wrap and Get would go on answering.
  if (s_Ref > 0) --s_Ref;
}

// It is never destroyed: a frame may be asking it when another thread's last light goes.
QORVisLightSourceManager* QORVisLightSourceManager::Get() {
  static QORVisLightSourceManager* const s_Manager = new QORVisLightSourceManager;
  return s_Ref > 0 ? s_Manager : nullptr;
}

// The iterator is the light's handle for Remove. List iterators outlast other insertions and
// removals, so it holds until its own light goes.
QORVisLightSourceManager::Lights::iterator QORVisLightSourceManager::Add(QOR3DLightSourceRep* light) {
  const std::lock_guard lock(_mutex);
  return _lights.insert(_lights.end(), light);
}

void QORVisLightSourceManager::Remove(Lights::iterator place) {
  const std::lock_guard lock(_mutex);
  _lights.erase(place);
  // The cursor may have stood on the erased light. This index is above any valid one, so the next
  // GetLight starts from the beginning.
  _cursorIndex = SIZE_MAX;
}

QOR3DLightSourceRep* QORVisLightSourceManager::GetLight(unsigned index) const {
  const std::lock_guard lock(_mutex);
  if (index >= _lights.size()) return nullptr;
  _cursor =
      _cursorIndex <= index ? std::next(_cursor, index - _cursorIndex) : std::next(_lights.begin(), index);
  _cursorIndex = index;
  return *_cursor;
}

void QORVisLightSourceManager::GetLightList(QOR3DViewpoint& viewpoint,
                                            std::vector<QOR3DLightSourceRep*>& lights,
                                            Placements* placements) const {
  const std::lock_guard lock(_mutex);
  const QORParentsLock parents;
  Content content(viewpoint);
  for (QOR3DLightSourceRep* const light : _lights) {
    // A new one for each light, as it gathers that light's placement.
    WayUp way(viewpoint, content);
    if (light->IsBeingRead() || !way._CheckLight(*light, viewpoint.IsShowSpace())) continue;
    lights.push_back(light);
    // Pushed together with the light, so both lists keep the same indices if they had the same
    // length before.
    if (placements) placements->push_back(way.GetPlacement());
  }
}

void QORVisLightSourceManager::GetLightFromMain3DViewpoint(const QORSupport& support,
                                                           std::vector<QOR3DLightSourceRep*>& lights,
                                                           Placements* placements) const {
  for (QORViewpoint* const viewpoint : support.GetListOfViewpoint()) {
    if (QOR3DViewpoint* const main = QOR3DViewpoint::AsMain(viewpoint))
      return GetLightList(*main, lights, placements);
  }
}
