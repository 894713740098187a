/*
 * Collects typeless pointers in one list per kind and destroys them when the last reference to the
 * cache goes. Each cache enters itself in a process-wide list on construction and leaves it first
 * thing on destruction, which lets IsStoredInAnyCache search all living caches. Two levels of
 * locks are in play: the one for the list of caches is taken before that of a single cache, and
 * code that holds a cache's own lock must not ask for the list.
 */
#include "drawing/QORCacheOfDestroyedElements.h"

#include <algorithm>
#include <cstdlib>
#include <mutex>

#include "Engine/VisCore.h"
#include "drawinfo/vDrawInformation.h"
#include "drawinfo/vIVertexAssembly.h"
#include "filters/l_QORVisFilter.h"
#include "linetypes/QORACADdata.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORMaterialIBLParameters.h"
#include "materials/VisMaterial.h"
#include "materials/VisMaterialApplication.h"
#include "mesh/QORVizPrimitive.h"
#include "mesh/QORVizPrimitiveSet.h"
#include "mesh/QORVizVertexBuffer.h"
#include "primitives/QORGraphicPrimitive.h"
#include "primitives/VisPrimitive.h"
#include "textures/IVisTexture.h"

using Lock = std::lock_guard<QORMutex>;

namespace {

// Constant initialization makes the mutex and the list pointer ready before any constructor of a
// static object runs, so a cache may be made that early.
constinit QORMutex existingCachesMutex;

}  // namespace

constinit std::vector<const QORCacheOfDestroyedElements*>* QORCacheOfDestroyedElements::_sExistingCaches =
    nullptr;

QORCacheOfDestroyedElements::QORCacheOfDestroyedElements() {
  const Lock lock(existingCachesMutex);
  if (!_sExistingCaches) _sExistingCaches = new std::vector<const QORCacheOfDestroyedElements*>;
  _sExistingCaches->push_back(this);
}

QORCacheOfDestroyedElements::~QORCacheOfDestroyedElements() {
  {
    // Leaving the list first keeps searches in other threads from reaching a dying cache. The lock
    // ends with the block, so destructors of the objects below may search the caches themselves.
    const Lock lock(existingCachesMutex);
    std::erase(*_sExistingCaches, this);
  }
  for (int kind = 0; kind < KindCount; ++kind) {
    // Nothing may be added to this cache from here on: it could grow the list being walked, or
    // land in a kind already passed and never be destroyed.
    for (void* object : _objects[kind]) Destroy({static_cast<Kind>(kind), object});
  }
  for (const auto& destructor : _delayed) {
    // Calling an empty function would throw, and out of a destructor that ends the process.
    if (destructor) destructor();
  }
}

// Past the operations by which owners end an object: those would hand it to a cache again.
void QORCacheOfDestroyedElements::Destroy(Entry entry) {
  // The first cast must name the very type from which the pointer became void*, as another base
  // may lie at a different address. Only then may a second cast go to the base through which the
  // object is deleted.
  void* const object = entry.object;
  switch (entry.kind) {
    case GP:
      return delete static_cast<QORGraphicPrimitive*>(object);
    case Material:
      static_cast<QORGraphicMaterial*>(object)->QORBaseUnknown::Release();
      return;
    case NewMaterial:
      return delete static_cast<QORVizBaseIUnknown*>(static_cast<VisMaterial*>(object));
    case MaterialApplication:
      return delete static_cast<QORVizBaseIUnknown*>(static_cast<VisMaterialApplication*>(object));
    case IBLParameters:
      return delete static_cast<QORMaterialIBLParameters*>(object);
    case PrimitiveSet:
      return delete static_cast<QORVizPrimitiveSet*>(object);
    case VizPrimitive:
      return delete static_cast<QORVizPrimitive*>(object);
    case VertexBuffer:
      return delete static_cast<QORVizVertexBuffer*>(object);
    case MallocedFloat:
      return std::free(object);
    case NewedFloat:
      return delete[] static_cast<float*>(object);
    case NewPrimitive:
      return delete static_cast<VisPrimitive*>(object);
    case Filter:
      return delete static_cast<l_QORVisFilter*>(object);
    case RawBuffer:
      return delete static_cast<VisRawBuffer*>(object);
    case DrawDescDeferredDestroyer:
      return delete static_cast<vDrawDescDeferredDestroyer*>(object);
    case DrawInformation:
      return static_cast<vDrawInformation*>(object)->ImmediateDestroy();
    case VertexAssembly:
      return delete static_cast<vIVertexAssembly*>(object);
    case Texture:
      return delete static_cast<VKL::vSmartPtrObject*>(static_cast<IVisTexture*>(object));
    case ACADdata:
      return delete static_cast<QORVizBaseIUnknown*>(static_cast<QORACADdata*>(object));
    case KindCount:
      return;
  }
}

uint32_t QORCacheOfDestroyedElements::AddRef() {
  const Lock lock(_mutex);
  return QORVizBaseIUnknown::AddRef();
}

uint32_t QORCacheOfDestroyedElements::Release() {
  {
    const Lock lock(_mutex);
    if (m_cRef != 1) return --m_cRef;
  }
  // The lock is a member, so it has to be released before the object that contains it is deleted.
  delete this;  // nobody else holds it
  return 0;
}

void QORCacheOfDestroyedElements::Add(Entry entry) {
  const Lock lock(_mutex);
  // Null is dropped here. An object must come only once, since each entry is destroyed without a
  // look for duplicates.
  if (entry.object) _objects[entry.kind].push_back(entry.object);
}

void QORCacheOfDestroyedElements::AddDelayedDestructor(std::function<void()> destructor) {
  const Lock lock(_mutex);
  _delayed.push_back(std::move(destructor));
}

bool QORCacheOfDestroyedElements::IsEmpty() const {
  const Lock lock(_mutex);
  return _delayed.empty() &&
         std::ranges::all_of(_objects, [](const auto& objects) { return objects.empty(); });
}

bool QORCacheOfDestroyedElements::ChangesDrawings() const {
  const Lock lock(_mutex);
  return !_objects[DrawDescDeferredDestroyer].empty();
}

bool QORCacheOfDestroyedElements::IsStored(Entry entry) const {
  const Lock lock(_mutex);
  const auto& objects = _objects[entry.kind];
  // Searches from the newest entry back, so an object that was just added is found at once.
  return std::find(objects.rbegin(), objects.rend(), entry.object) != objects.rend();
}

bool QORCacheOfDestroyedElements::IsStoredInAnyCache(Entry entry) {
  // Held during the whole search, this lock makes a cache that is about to end wait in its
  // destructor, so no pointer in the list dangles. Without any cache so far, the answer is false.
  const Lock lock(existingCachesMutex);
  return _sExistingCaches &&
         std::ranges::any_of(*_sExistingCaches, [&](const auto* cache) { return cache->IsStored(entry); });
}
