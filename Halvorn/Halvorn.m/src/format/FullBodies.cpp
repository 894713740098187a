/*
 * Finds the body behind a proxy in a map kept for each source; the roots read for it live until
 * this object ends, and the bodies handed out depend on them.
 */
#include "format/FullBodies.h"

#include "format/BodySource.h"
#include "surfacic/QORVizSurfacicRepProxy.h"

FullBodies::~FullBodies() {
  for (const auto& [source, file] : _files) {
    if (file.root) file.root->Destroy();
  }
}

QORRep* FullBodies::Find(const QORVizSurfacicRepProxy& proxy, bool& isLost) {
  const std::shared_ptr<BodySource>& source = proxy.GetSource();
  if (!source) return nullptr;
  const auto [place, isNew] = _files.try_emplace(source);
  File& file = place->second;
  // A source is read once; after a failed read its map stays empty and further proxies are lost
  // without another try.
  if (isNew) {
    for (const auto& [former, body] : source->ReadBodies(file.root)) file.bodies.emplace(former, body);
  }
  const auto found = file.bodies.find(&proxy);
  isLost = found == file.bodies.end();
  if (isLost) return nullptr;
  QORCopySettings(proxy, *found->second);
  return found->second;
}
