/*
 * Serves requests that clients leave as files in a job directory and writes the answers to a
 * result directory. ProcessClientJobs makes one pass over the names and gives each possible
 * request to Serve, which reads the method name and the arguments, deletes the file, runs the
 * clash and streams the result. A clash comes back as a tree of reps; it is flattened into rings,
 * each with a mesh and the placement gathered on the way down. One serialization context does both
 * the reading and the writing of a request, so the steps have to keep the order of the stream.
 */
#include "composites/QORSGClientManager.h"

#include <algorithm>
#include <cstdio>
#include <string_view>

#include "System/QORCheck.h"
#include "System/QORFiles.h"
#include "composites/QORCompMeshUtils.h"
#include "composites/QORCompTransform.h"
#include "composites/QORSGCompositeRingDefaultImpl.h"
#include "composites/QORSGCompositesFactory.h"
#include "composites/QORSGContext.h"
#include "composites/QORSGOperatorManager.h"
#include "geometry/QOR4x4Matrix.h"
#include "graph/QORRep.h"
#include "io/QORResourceUri.h"
#include "io/QORSGResourcesManager.h"
#include "serialization/QORSGSerializationSurrogateTemplate.h"
#include "serialization/QORSGStreamIO.h"

namespace {

using CompositePtr = QORCompositeTPtr<QORSGComposite>;
using ContextPtr = QORCompSerializationContext::Ptr;
using Rings = std::vector<QORSGCompositeRing::Ptr>;

constexpr char kClash[] = "QORSGOperatorManager::Clash";
// Marks a file that is still being written. A name such as "a__" is passed over as a request, and
// results carry the ending until they are complete.
constexpr char kUnfinished[] = "__";

struct ClashRequest {
  CompositePtr first, second;
  QORSGOperatorManager::ClashParameters parameters;
};

QORSGContext& Services() {
  return QORSGContext::Get(QORSGContext::Default);
}

// In a path, a backslash of the name would lead out of the directory.
bool MayBeRequest(const QORUnicodeString& name) {
  const std::string_view text = name.ConvertToChar();
  return text.size() >= 2 && !text.ends_with(kUnfinished) && QORGetPlainName(name) == name;
}

QORUnicodeString MakePath(const QORUnicodeString& directory, const QORUnicodeString& name) {
  QORUnicodeString path;
  QORMakePath(directory, name, path);
  return path;
}

// The one that the host shares with its client, or a new one: a context reads streams of one origin, and
// would take the composites of a request for those of the one before.
HRESULT GetSerializationContext(ContextPtr& context) {
  const auto& resources = Services().GetSGResourcesManager();
  // The manager may be missing, or may succeed without giving a context; both cases fall through
  // to the factory.
  if (resources && SUCCEEDED(resources->GetSerializationContextAssociation(0, context)) && context)
    return S_OK;
  return Services().GetSGCompositesFactory()->GetSerializationContext(nullptr, context);
}

QORCompStream::Ptr MakeStream(const QORUnicodeString& path) {
  return new QORSGStreamIO(Services().GetIOManager(), CreateUri("file://", path, 0, 0));
}

template <class T>
bool Read(const ContextPtr& context, T& value) {
  QOROnStackBorrowPtr<QORCompStream> stream;
  context->BorrowStream(stream);
  return SUCCEEDED(QORSGSerializationSurrogateTemplate<T>::UnStream(context, stream.Ptr(), value));
}

bool ReadRequest(const ContextPtr& context, ClashRequest& request) {
  QORCompSerializationContext::Composites composites;
  // The order is that of the stream, and the first failure ends the reading. The flushed list of
  // composites is dropped, as `request` holds references to the two it needs.
  return Read(context, request.first) && Read(context, request.second) && Read(context, request.parameters) &&
         SUCCEEDED(context->FlushUnStream(composites));
}

// One ring for each mesh; they share the transform.
void AddRingsOfLeaf(QORRep& leaf, const QOR4x4Matrix& placement, Rings& rings) {
  std::vector<QORCompMeshUtils::MeshPtr> meshes;
  // A leaf that can't be imported adds no ring and doesn't stop the others.
  if (FAILED(QORCompMeshUtils::ImportRep(&leaf, meshes))) return;
  const QORCompositeTPtr<QORCompTransform> transform = new QORCompTransformDefaultImpl;
  transform->SetFromQOR4x4Mat(placement);
  for (const auto& mesh : meshes) {
    // The reference points into the vector and holds until the next emplace_back, which comes in
    // the next round.
    const QORSGCompositeRing::Ptr& ring = rings.emplace_back(new QORSGCompositeRingDefaultImpl);
    ring->AddComposite(transform, QORRingAnnounce);
    ring->AddComposite(mesh, QORRingAnnounce);
  }
}

// Depth first, from the last child to the first.
Rings MakeRings(QORRep& root) {
  Rings rings;
  std::vector<std::pair<QORRep*, QOR4x4Matrix>> open{{&root, QOR4x4Matrix()}};
  while (!open.empty()) {
    // Moved out before pop_back destroys the entry; the emplace_back below may also move the
    // storage.
    auto [rep, placement] = std::move(open.back());
    open.pop_back();
    const list<QORRep>* const children = rep->GetChildren();
    if (!children || children->Size() == 0) {
      AddRingsOfLeaf(*rep, placement, rings);
      continue;
    }
    // The lower matrix goes on the left: with A on the root and B on a group below it, the leaves
    // of the group get B * A * the initial matrix. Each child is given its own copy, so siblings
    // don't affect each other.
    if (const QOR4x4Matrix* const matrix = rep->GetPlacement()) placement = *matrix * placement;
    for (int i = 0; QORRep* const child = (*children)[i]; ++i) open.emplace_back(child, placement);
  }
  return rings;
}

// It takes the place of an older result of that name.
HRESULT WriteResult(const ContextPtr& context, const Rings& rings, const QORUnicodeString& path) {
  // Written under a temporary name and renamed at the end, so a failure before that leaves an
  // older result untouched and no half-written file bears the final name.
  const QORUnicodeString unfinished = path + kUnfinished;
  const QORCompStream::Ptr stream = MakeStream(unfinished);
  HRESULT result = context->SetStream(stream);
  if (SUCCEEDED(result)) result = context->StreamHeaderInfo();
  if (SUCCEEDED(result)) result = QORSGSerializationSurrogateTemplate<Rings>::Stream(context, stream, rings);
  if (SUCCEEDED(result)) result = context->FlushStream();
  // What the context has flushed may still sit in the buffer of the stream; it has to be out
  // before the rename.
  if (SUCCEEDED(result)) result = stream->FlushBuffer();
  if (FAILED(result)) return result;
  return std::rename(QORNativePath(unfinished).c_str(), QORNativePath(path).c_str()) == 0 ? S_OK : E_FAIL;
}

}  // namespace

HRESULT QORSGClientManagerDefaultImpl::ProcessClientJobs() {
  std::vector<QORUnicodeString> names;
  if (QORListDirectory(_jobDirectory, names) != 0) return E_FAIL;
  std::vector<QORUnicodeString> refused;
  for (const QORUnicodeString& name : names) {
    if (!MayBeRequest(name) || SUCCEEDED(Serve(name))) continue;
    // Reported on the first failure and not on each pass. If "r1" fails in passes 1 and 2, pass 2
    // is silent.
    if (!std::ranges::count(_refused, name))
      CheckFailure__("A request can't be served", __FILE__, __LINE__, name.ConvertToChar());
    refused.push_back(name);
  }
  // Replaced, not extended: a name that was absent or served in this pass is forgotten, and is
  // reported again if it fails later.
  _refused = std::move(refused);
  return S_OK;
}

HRESULT QORSGClientManagerDefaultImpl::RetrieveMethodID(const ContextPtr& context,
                                                        const QORUnicodeString& path,
                                                        QORUnicodeString& method) {
  HRESULT result = context->SetStream(MakeStream(path));
  if (SUCCEEDED(result)) result = context->UnStreamHeaderInfo();
  // Leaves the stream just behind the method name, where ReadRequest goes on.
  return FAILED(result) || Read(context, method) ? result : E_FAIL;
}

HRESULT QORSGClientManagerDefaultImpl::Serve(const QORUnicodeString& name) {
  const QORUnicodeString path = MakePath(_jobDirectory, name);
  QOROnStackBorrowPtr<QORSGOperatorManager> operators;
  ContextPtr context;
  QORUnicodeString method;
  ClashRequest request;
  // The checks run from left to right, and the file is still in place if one fails, so the request
  // is tried again in the next pass.
  if (FAILED(Services().GetExtraManager(QORSGOperatorManager::Trait(), operators)) ||
      FAILED(GetSerializationContext(context)) || FAILED(RetrieveMethodID(context, path, method)) ||
      method != kClash || !ReadRequest(context, request))
    return E_FAIL;
  // A request that stayed would be served again and again.
  if (_QORDeleteFile(path) != 0) return E_FAIL;

  Rings rings;
  // With null the rings stay empty, and a result is still written, so the client gets an answer.
  if (QORRep* const clashes = operators->Clash(request.first, request.second, request.parameters)) {
    rings = MakeRings(*clashes);
    // After MakeRings, which still walks the tree.
    clashes->Destroy();
  }
  return WriteResult(context, rings, MakePath(_resultDirectory, name));
}
