#pragma once

#include <array>
#include <functional>
#include <vector>

#include "System/QORMutex.h"
#include "base/QORVizBaseIUnknown.h"

class IVisTexture;
class QORACADdata;
class QORGraphicMaterial;
class QORGraphicPrimitive;
class QORMaterialIBLParameters;
class QORVizPrimitive;
class QORVizPrimitiveSet;
class QORVizVertexBuffer;
class VisMaterial;
class VisMaterialApplication;
class VisPrimitive;
class VisRawBuffer;
class l_QORVisFilter;
class vDrawDescDeferredDestroyer;
class vDrawInformation;
class vIVertexAssembly;

// Graphic objects that a frame may still use although their owners let them go. The last Release destroys
// them all, kind by kind: users before what they use. Objects get here through QORVisualizationScheduler.
class QOR_EXPORT QORCacheOfDestroyedElements : public QORVizBaseIUnknown {
 public:
  // In the order of destruction.
  enum Kind {
    GP,
    Material,
    NewMaterial,  // VisMaterial
    MaterialApplication,
    IBLParameters,
    PrimitiveSet,
    VizPrimitive,
    VertexBuffer,
    MallocedFloat,
    NewedFloat,
    NewPrimitive,  // VisPrimitive
    Filter,
    RawBuffer,
    DrawDescDeferredDestroyer,
    DrawInformation,
    VertexAssembly,
    Texture,
    ACADdata,
    KindCount
  };

  QORCacheOfDestroyedElements();
  QORCacheOfDestroyedElements(const QORCacheOfDestroyedElements&) = delete;
  QORCacheOfDestroyedElements& operator=(const QORCacheOfDestroyedElements&) = delete;
  uint32_t AddRef() override;
  uint32_t Release() override;

  // The cache takes the object over; it must not be null.
  void Add(Kind kind, void* object);
  void AddDelayedDestructor(std::function<void()> destructor);
  bool IsEmpty() const;
  bool IsStored(Kind kind, const void* object) const;
  static bool IsStoredInAnyCache(Kind kind, const void* object);
  // False for a kind that its owners always destroy at once.
  static bool CanKeep(Kind kind) { return destroyers[kind] != nullptr; }

 protected:
  ~QORCacheOfDestroyedElements() override;

 private:
  using Destroyer = void (*)(void* object);
  template <class T>
  static void Delete(void* object) {
    delete static_cast<T*>(object);
  }
  static const std::array<Destroyer, KindCount> destroyers;

  mutable QORMutex _mutex;
  std::array<std::vector<void*>, KindCount> _objects;
  std::vector<std::function<void()>> _delayed;
};
