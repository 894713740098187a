#include "format/BodySource.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <unordered_map>

#include "System/QORFiles.h"
#include "System/QORILockBytes2.h"
#include "format/QORQMVRep.h"
#include "format/QORReadWriteQmv.h"
#include "format/RepSubstitutes.h"
#include "surfacic/QORVizSurfacicRepProxy.h"

QORRep* BodySource::Read(QORILockBytes2* store, const std::string& url) {
  if (!store && url.empty()) return nullptr;
  const char* const path = url.c_str();
  qmvFileStatus* const read = ReadQmvFilesMonothread(store ? &store : nullptr, nullptr, nullptr, &path, 1, 0,
                                                     0, QORQMVCompoundStorage);
  QORRep* const root = read->root;
  std::free(read);
  return root;
}

BodySource::BodySource(QORILockBytes2* store, const std::string& url) : _store(store), _url(url) {
  if (_store) _store->AddRef();
}

BodySource::~BodySource() {
  if (_store) _store->Release();
}

bool BodySource::IsFile(const char* path) const {
  std::error_code error;
  return !_store && !_url.empty() &&
         std::filesystem::equivalent(QORNativePath(path), QORNativePath(_url.c_str()), error);
}

void BodySource::MakeProxies(const QORRep& owner, std::span<QORRep* const> bodies) {
  std::vector<QORReplacement> replacements;
  _bodyCount = bodies.size();
  for (size_t i = 0; i < bodies.size(); ++i) {
    auto* const proxy =
        QORQMVRep::FindAbove(*bodies[i]) == &owner ? RepSubstitutes::MakeProxy(*bodies[i]) : nullptr;
    if (!proxy) continue;
    proxy->SetRepPosInStreamer(static_cast<int>(i));
    proxy->SetSource(shared_from_this());
    replacements.push_back({bodies[i], proxy});
  }
  QORReplaceReps(replacements);
  for (const auto& [body, proxy] : replacements)
    _proxies.push_back({proxy, static_cast<QORVizSurfacicRepProxy*>(proxy)->GetRepPosInStreamer()});
}

bool BodySource::IsInUse(const Proxy& proxy) {
  return proxy.rep.GiveRep() && proxy.rep.GiveRep()->GetNbParents() != 0;
}

std::vector<QORReplacement> BodySource::ReadBodies(QORRep*& root) const {
  std::vector<QORReplacement> found;
  root = Read(_store, _url);
  const std::vector<QORRep*> bodies = root ? RepSubstitutes::FindBodies(*root) : std::vector<QORRep*>();
  if (bodies.size() != _bodyCount) return found;
  for (const Proxy& proxy : _proxies) {
    if (!IsInUse(proxy) || proxy.position < 0) continue;
    QORRep* const body = bodies[proxy.position];
    if (RepSubstitutes::IsFullRep(*body, *proxy.rep.GiveRep())) found.push_back({proxy.rep.GiveRep(), body});
  }
  return found;
}

HRESULT BodySource::ReplaceProxies() {
  const auto count = std::ranges::count_if(_proxies, IsInUse);
  if (count == 0) return S_OK;
  QORRep* root;
  const std::vector<QORReplacement> found = ReadBodies(root);
  const bool isWhole = std::ssize(found) == count;
  if (isWhole) {
    // The last proxy may have held this.
    const auto self = shared_from_this();
    std::erase_if(_proxies, IsInUse);
    QORReplaceReps(found);
  }
  // What has found another parent stays.
  if (root && root->GetNbParents() == 0) root->Destroy();
  return isWhole ? S_OK : E_FAIL;
}

void BodySource::SetBodies(std::span<QORRep* const> bodies) {
  std::unordered_map<const QORRep*, int> positions;
  for (size_t i = 0; i < bodies.size(); ++i) positions.emplace(bodies[i], static_cast<int>(i));
  for (Proxy& proxy : _proxies) {
    const auto found = positions.find(proxy.rep.GiveRep());
    proxy.position = found == positions.end() ? -1 : found->second;
  }
  _bodyCount = bodies.size();
}
