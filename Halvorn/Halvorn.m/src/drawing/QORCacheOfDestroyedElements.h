/*
 * Declares a reference-counted store that takes over objects of many unrelated classes and ends
 * them together. The typed Add functions turn a pointer into an Entry, whose constructor picks the
 * kind from the pointer's static type, and the private Add files it under that kind. The same
 * Entry serves the queries, so an object is looked up only among those of its kind. Adding, asking
 * and counting references all go through one mutex per cache.
 */
#pragma once

#include <array>
#include <functional>
#include <vector>

#include "System/QORMutex.h"
#include "base/QORVizBaseIUnknown.h"

// Declarations are enough here because Entry only turns pointers into void*. Destroying needs the
// complete classes, which is why it stays in the source file.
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
 private:
  // In the order of destruction.
  enum Kind {
    // The values index _objects and the destructor walks them upwards from 0, so moving a line
    // changes what is destroyed first.
    GP,
    Material,
    NewMaterial,
    MaterialApplication,
    IBLParameters,
    PrimitiveSet,
    VizPrimitive,
    VertexBuffer,
    // Both array kinds are float*, but this one ends with free and the next with delete[]; mixing
    // them up is undefined behaviour.
    MallocedFloat,
    NewedFloat,
    NewPrimitive,
    Filter,
    RawBuffer,
    // The one kind that ChangesDrawings looks for.
    DrawDescDeferredDestroyer,
    DrawInformation,
    VertexAssembly,
    Texture,
    ACADdata,
    // Not a kind but their number, which sizes _objects and ends the destructor's loop, so it must
    // stay last.
    KindCount
  };

 public:
  // An object of any kind but the arrays, which their type doesn't tell apart.
  struct Entry {
    // These constructors are implicit on purpose of the calls below: Add(object) compiles for each
    // listed class and chooses the kind by overload. A bare float* matches none of them and is
    // refused by the compiler.
    Entry(const QORGraphicPrimitive* object) : Entry(GP, object) {}
    Entry(const QORGraphicMaterial* object) : Entry(Material, object) {}
    Entry(const VisMaterial* object) : Entry(NewMaterial, object) {}
    Entry(const VisMaterialApplication* object) : Entry(MaterialApplication, object) {}
    Entry(const QORMaterialIBLParameters* object) : Entry(IBLParameters, object) {}
    Entry(const QORVizPrimitiveSet* object) : Entry(PrimitiveSet, object) {}
    Entry(const QORVizPrimitive* object) : Entry(VizPrimitive, object) {}
    Entry(const QORVizVertexBuffer* object) : Entry(VertexBuffer, object) {}
    Entry(const VisPrimitive* object) : Entry(NewPrimitive, object) {}
    Entry(const l_QORVisFilter* object) : Entry(Filter, object) {}
    Entry(const VisRawBuffer* object) : Entry(RawBuffer, object) {}
    Entry(const vDrawDescDeferredDestroyer* object) : Entry(DrawDescDeferredDestroyer, object) {}
    Entry(const vDrawInformation* object) : Entry(DrawInformation, object) {}
    Entry(const vIVertexAssembly* object) : Entry(VertexAssembly, object) {}
    Entry(const IVisTexture* object) : Entry(Texture, object) {}
    Entry(const QORACADdata* object) : Entry(ACADdata, object) {}
    // Kind is private, so outside code can't name one and reaches the arrays through the
    // MallocedFloat and NewedFloat functions. Dropping const lets queries take const pointers;
    // they only compare the address.
    Entry(Kind kind, const void* object) : kind(kind), object(const_cast<void*>(object)) {}

    Kind kind;
    void* object;
  };

  QORCacheOfDestroyedElements();
  QORCacheOfDestroyedElements(const QORCacheOfDestroyedElements&) = delete;
  QORCacheOfDestroyedElements& operator=(const QORCacheOfDestroyedElements&) = delete;
  // Both are overridden so that the count changes under _mutex.
  uint32_t AddRef() override;
  uint32_t Release() override;

  // The cache takes the object over.
  void AddGP(QORGraphicPrimitive* object) { Add(object); }
  void AddMaterial(QORGraphicMaterial* object) { Add(object); }
  void AddMaterial(VisMaterial* object) { Add(object); }
  void AddMaterialApplication(VisMaterialApplication* object) { Add(object); }
  void AddIBLParameters(QORMaterialIBLParameters* object) { Add(object); }
  void AddPrimitiveSet(QORVizPrimitiveSet* object) { Add(object); }
  void AddVizPrimitive(QORVizPrimitive* object) { Add(object); }
  void AddVertexBuffer(QORVizVertexBuffer* object) { Add(object); }
  // The array must come from malloc, as it is given to free in the end; AddNewedFloat is for those
  // from new[].
  void AddMallocedFloat(float* object) { Add({MallocedFloat, object}); }
  void AddNewedFloat(float* object) { Add({NewedFloat, object}); }
  void AddVisPrimitive(VisPrimitive* object) { Add(object); }
  void AddFilter(l_QORVisFilter* object) { Add(object); }
  void AddRawBuffer(VisRawBuffer* object) { Add(object); }
  void AddDrawDescDeferredDestroyer(vDrawDescDeferredDestroyer* object) { Add(object); }
  void AddDrawInformation(vDrawInformation* object) { Add(object); }
  void AddVertexAssembly(vIVertexAssembly* object) { Add(object); }
  void AddIVisTexture(IVisTexture* object) { Add(object); }
  void AddACADdata(QORACADdata* object) { Add(object); }
  // Runs after all objects are gone.
  void AddDelayedDestructor(std::function<void()> destructor);

  bool IsEmpty() const;
  // Whether its end changes what living objects draw.
  bool ChangesDrawings() const;
  // Compares addresses within one kind, so the same address filed under another kind gives false.
  bool IsStored(Entry entry) const;
  bool IsStoredMallocedFloat(const float* array) const { return IsStored({MallocedFloat, array}); }
  bool IsStoredNewedFloat(const float* array) const { return IsStored({NewedFloat, array}); }
  static bool IsStoredInAnyCache(Entry entry);
  static bool IsStoredInAnyCacheMallocedFloat(const float* array) {
    return IsStoredInAnyCache({MallocedFloat, array});
  }
  static bool IsStoredInAnyCacheNewedFloat(const float* array) {
    return IsStoredInAnyCache({NewedFloat, array});
  }

 protected:
  // Not public, so that outside code can't delete a cache or put one on the stack; it ends through
  // Release.
  ~QORCacheOfDestroyedElements() override;

 private:
  void Add(Entry entry);
  static void Destroy(Entry entry);

  // Never destroyed: caches may end while libraries unload.
  static std::vector<const QORCacheOfDestroyedElements*>* _sExistingCaches;

  // Guards the reference count as well as both containers below; mutable because the const queries
  // lock it too.
  mutable QORMutex _mutex;
  // The index is the only record of an object's class, and Destroy relies on it for its casts.
  std::array<std::vector<void*>, KindCount> _objects;
  // Run in the order in which they were added.
  std::vector<std::function<void()>> _delayed;
};
