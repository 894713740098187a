/*
 * Keeps objects alive past the moment their owners drop them, and destroys them when the last
 * reference to the cache goes. Each kind has its own list and a function that knows the real type
 * behind the untyped pointer. All living caches are also listed globally, so that one question can
 * search them all. Each cache guards its lists and its count with its own mutex, and another mutex
 * guards the global list.
 */
#include "base/QORCacheOfDestroyedElements.h"

#include <algorithm>
#include <cstdlib>
#include <mutex>

#include "Engine/VisCore.h"
#include "drawing/vDrawInformation.h"
#include "filters/l_QORVisFilter.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/VisMaterialApplication.h"
#include "mesh/QORVizPrimitive.h"
#include "mesh/QORVizPrimitiveSet.h"
#include "mesh/QORVizVertexBuffer.h"
#include "primitives/QORGraphicPrimitive.h"
#include "textures/IVisTexture.h"
#include "textures/VisPrimitive.h"

using Lock = std::lock_guard<QORMutex>;

namespace {

// The caches alive.
constinit QORMutex cachesMutex;
// Allocated once and not destroyed, so a cache that ends while the process exits can still take
// itself off the list.
std::vector<const QORCacheOfDestroyedElements*>& Caches() {
  static auto& caches = *new std::vector<const QORCacheOfDestroyedElements*>;
  return caches;
}

}  // namespace

// A kind without a function here is destroyed at once by its owners.
constinit const std::array<QORCacheOfDestroyedElements::Destroyer, QORCacheOfDestroyedElements::KindCount>
    QORCacheOfDestroyedElements::destroyers = [] {
      std::array<Destroyer, KindCount> functions{};
      functions[GP] = &Delete<QORGraphicPrimitive>;
      // Gives back a reference instead of deleting, so a material that others still hold can live
      // on.
      functions[Material] = [](void* material) {
        static_cast<QORGraphicMaterial*>(material)->QORBaseUnknown::Release();
      };
      // The untyped pointer must first become the type it was stored as; only then can the
      // compiler adjust it to the base through which it is deleted.
      functions[MaterialApplication] = [](void* application) {
        delete static_cast<QORVizBaseIUnknown*>(static_cast<VisMaterialApplication*>(application));
      };
      functions[Texture] = [](void* texture) {
        delete static_cast<VKL::vSmartPtrObject*>(static_cast<IVisTexture*>(texture));
      };
      functions[DrawInformation] = &Delete<vDrawInformation>;
      functions[Filter] = &Delete<l_QORVisFilter>;
      functions[RawBuffer] = &Delete<VisRawBuffer>;
      functions[NewPrimitive] = &Delete<VisPrimitive>;
      functions[PrimitiveSet] = &Delete<QORVizPrimitiveSet>;
      functions[VizPrimitive] = &Delete<QORVizPrimitive>;
      functions[VertexBuffer] = &Delete<QORVizVertexBuffer>;
      functions[MallocedFloat] = [](void* array) { std::free(array); };
      functions[NewedFloat] = [](void* array) { delete[] static_cast<float*>(array); };
      return functions;
    }();

QORCacheOfDestroyedElements::QORCacheOfDestroyedElements() {
  const Lock lock(cachesMutex);
  Caches().push_back(this);
}

// Leaves the global list first, so that no search reaches a cache whose lists are being emptied.
// That lock ends before the objects do, and other threads can use the list meanwhile. Delayed
// destructors run last.
QORCacheOfDestroyedElements::~QORCacheOfDestroyedElements() {
  {
    const Lock lock(cachesMutex);
    std::erase(Caches(), this);
  }
  for (int kind = 0; kind < KindCount; ++kind) {
    // Calls without a null check, so a kind that CanKeep refuses must not be added.
    for (void* object : _objects[kind]) destroyers[kind](object);
  }
  for (const auto& destructor : _delayed) {
    if (destructor) destructor();
  }
}

uint32_t QORCacheOfDestroyedElements::AddRef() {
  const Lock lock(_mutex);
  return QORVizBaseIUnknown::AddRef();
}

uint32_t QORCacheOfDestroyedElements::Release() {
  {
    const Lock lock(_mutex);
    // The lock must end before the deletion, since the mutex is a member of what is deleted.
    if (m_cRef != 1) return --m_cRef;
  }
  delete this;  // nobody else holds it
  return 0;
}

void QORCacheOfDestroyedElements::Add(Kind kind, void* object) {
  const Lock lock(_mutex);
  _objects[kind].push_back(object);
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

bool QORCacheOfDestroyedElements::IsStored(Kind kind, const void* object) const {
  const Lock lock(_mutex);
  const auto& objects = _objects[kind];
  // Searches from the end, so what came last is found first.
  return std::find(objects.rbegin(), objects.rend(), object) != objects.rend();
}

bool QORCacheOfDestroyedElements::IsStoredInAnyCache(Kind kind, const void* object) {
  const Lock lock(cachesMutex);
  // Takes the mutex of each cache while holding the global one; taking them in the opposite order
  // elsewhere could deadlock.
  return std::ranges::any_of(Caches(), [&](const auto* cache) { return cache->IsStored(kind, object); });
}
