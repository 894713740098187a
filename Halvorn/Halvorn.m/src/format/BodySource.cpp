#include "format/BodySource.h"

#include <algorithm>
#include <map>
#include <new>

#include "System/QORMutex.h"
#include "System/QORReportsAfterLock.h"
#include "base/QORVisualizationScheduler.h"
#include "culling/QORCullingRender.h"
#include "format/HeldFile.h"
#include "format/QORQMVRep.h"
#include "format/RepSubstitutes.h"
#include "graph/QORRepChange.h"
#include "occurrence/VisSGOccurrenceObserver.h"
#include "surfacic/QORVizSurfacicRepProxy.h"

std::shared_ptr<BodySource> BodySource::MakeProxies(std::shared_ptr<HeldFile> file,
                                                    std::span<QORRep* const> bodies, const QORRep* owner) {
  if (bodies.empty()) return nullptr;
  auto source = std::make_shared<BodySource>(std::move(file));
  source->MakeProxies(bodies, owner);
  return source;
}

void BodySource::MakeProxies(std::span<QORRep* const> bodies, const QORRep* owner) {
  std::vector<QORReplacement> replacements;
  _bodyCount = bodies.size();
  try {
    for (size_t i = 0; i < bodies.size(); ++i) {
      auto* const proxy =
          QORQMVRep::FindAbove(*bodies[i]) == owner ? RepSubstitutes::MakeProxy(*bodies[i]) : nullptr;
      if (!proxy) continue;
      proxy->SetRepPosInStreamer(static_cast<int>(i));
      proxy->SetSource(shared_from_this());
      replacements.push_back({bodies[i], proxy});
    }
    _proxies.reserve(replacements.size());
  } catch (const std::bad_alloc&) {  // the bodies stay
    for (const auto& [body, proxy] : replacements) proxy->Destroy();
    return;
  }
  QORReplaceReps(replacements);
  for (const auto& [body, proxy] : replacements)
    _proxies.push_back({proxy, static_cast<QORVizSurfacicRepProxy*>(proxy)->GetRepPosInStreamer()});
}

bool BodySource::IsInUse(const Proxy& proxy) {
  return proxy.rep.GiveRep() && proxy.rep.GiveRep()->GetNbParents() != 0;
}

std::vector<QORReplacement> BodySource::ReadBodies(QORRep*& root) const {
  root = QORReadHeldFile(*_file);
  const bool isHeld = root;
  if (!isHeld && !_url.empty()) {
    HeldFile named(nullptr, _url.c_str());
    root = QORReadHeldFile(named);
  }
  if (!root) return {};
  const std::vector<QORRep*> bodies = RepSubstitutes::FindBodies(*root);
  if (!isHeld || bodies.size() != _bodyCount) return FindByShape(bodies);
  std::vector<QORReplacement> found;
  for (const Proxy& proxy : _proxies)
    if (QORRep* const rep = proxy.rep.GiveRep()) found.push_back({rep, bodies[proxy.position]});
  return found;
}

// In another file their order says nothing.
std::vector<QORReplacement> BodySource::FindByShape(std::span<QORRep* const> all) const {
  std::multimap<size_t, QORRep*> bodies;
  for (QORRep* const body : all) bodies.emplace(RepSubstitutes::GetShapeSum(*body), body);
  std::vector<QORReplacement> found;
  for (const Proxy& proxy : _proxies) {
    QORRep* const rep = proxy.rep.GiveRep();
    if (!rep) continue;
    const auto [begin, end] = bodies.equal_range(RepSubstitutes::GetShapeSum(*rep));
    const auto body = std::find_if(
        begin, end, [&](const auto& entry) { return RepSubstitutes::IsFullRep(*entry.second, *rep); });
    if (body == end) continue;
    found.push_back({rep, body->second});
    bodies.erase(body);
  }
  return found;
}

// Frames wait for this edit. Hosts hear of materials and of what ends, and may wait for a frame then: that is
// done before the lock, and after it.
static void ReplaceBetweenFrames(std::span<const QORReplacement> bodies) {
  // Whoever looks above them is to find the scene alone: the bags of the file end beside frames.
  for (const auto& [proxy, body] : bodies)
    for (int left = body->GetNbParents(); left > 0; --left) body->GetRepParents(0)->RemoveChild(*body);
  QORTakeSettings(bodies);
  std::vector<QORHolder<QORRep>> leaving;
  {
    const QORFrameScope keeper;  // of what ends in the lock
    const QORReportingLock lock(QORCullingRender::GetCullingMutex());
    // The frame under way may have culled, and still draw them.
    for (const auto& [proxy, body] : bodies) QORTellChange(*proxy, QORChange::Arrays);
    leaving = QORTakePlaces(bodies);
    for (const auto& [proxy, body] : bodies) VisSGOccurrenceObserver::LeaveRep(*proxy);
  }
  for (const auto& [proxy, body] : bodies) proxy->Destroy();
}

HRESULT BodySource::ReplaceProxies() {
  const auto count = std::ranges::count_if(_proxies, IsInUse);
  if (count == 0) return S_OK;
  QORRep* root;
  std::vector<QORReplacement> found = ReadBodies(root);
  std::erase_if(found, [](const QORReplacement& one) { return one.former->GetNbParents() == 0; });
  const bool isWhole = std::ssize(found) == count;
  // The last proxy may have held this.
  const auto self = shared_from_this();
  ReplaceBetweenFrames(found);
  // Those of the others name their successors now.
  std::erase_if(_proxies, [](const Proxy& proxy) {
    return !QORSysDynamicCast<QORVizSurfacicRepProxy>(proxy.rep.GiveRep());
  });
  // What has found another parent stays.
  if (root && root->GetNbParents() == 0) root->Destroy();
  return isWhole ? S_OK : E_FAIL;
}
