#pragma once

#include <atomic>
#include <cstddef>
#include <vector>

#include "System/QORSysTypes.h"

class IVisSGCustomPrimitive;
class IVisSGObject;
class QORRender;
class VisIndicesDescription;
class VisRawBuffer;
class VisSGPrimitiveItem;
class VisVerticesDescription;

// Draws whose arguments the device finds in a buffer.
struct VisDrawIndirectInfo {
  unsigned drawCount = 0;
  VisRawBuffer* buffer = nullptr;
};

// Geometry of the render engine: vertices that any number of index sets connect, each in its own way. It is
// built once, by one thread, and then only read.
class QOR_EXPORT VisPrimitive {
 public:
  enum GeomType { StoredGeometry = 0, ComputedGeometry = 1 };

  static void* operator new(size_t size) noexcept;
  static void operator delete(void* primitive);

  VisPrimitive() = default;
  VisPrimitive(const VisPrimitive&) = delete;
  VisPrimitive& operator=(const VisPrimitive&) = delete;

  virtual HRESULT QueryInterface(const GUID& iid, void** out);
  virtual uint32_t AddRef() { return ++_uiRefCounter; }
  virtual uint32_t Release();
  virtual IVisSGObject* GetInterface() const;
  IVisSGCustomPrimitive* GetIVisSGCustomPrimitive() const;
  // The one behind an interface, without a reference; null when there is something else, or nothing.
  static VisPrimitive* From(IVisSGObject* object);
  // For the only holder. A frame under way may still need the primitive: it is never deleted directly.
  void Destroy();
  virtual ~VisPrimitive();

  virtual void Draw(QORRender& render);
  virtual int GetGeomType() const { return StoredGeometry; }
  // For derived primitives that the device computes or draws by itself.
  virtual void AddToGPGPU(QORRender&) {}
  virtual void ImmediateDraw(QORRender&) {}
  virtual const VisDrawIndirectInfo* GetDrawIndirectInfo() const { return nullptr; }

  // As graphic primitives answer.
  unsigned GetId() const { return 0; }
  int DetailCulling(QORRender*) const { return 1; }
  void Empty() {}
  void ResetDLs() {}

  HRESULT SetVerticesDescription(VisVerticesDescription* vertices);
  // Both descriptions come with a reference for the caller.
  HRESULT GetVerticesDescription(VisVerticesDescription*& vertices) const;
  HRESULT RetrieveIndicesDescription(unsigned index, VisIndicesDescription*& indices,
                                     unsigned& drawType) const;
  // The draw type is one of VisDrawType. Without indices the vertices follow one another.
  HRESULT StoreIndicesDescription(VisIndicesDescription* indices, unsigned drawType);
  HRESULT GetNumberOfIndicesDescription(unsigned& count) const;

  // The index sets whose draw type is in the mask, from the last to the first, each as an item that the
  // caller deletes. GetNext answers E_FAIL at the end.
  HRESULT StartIteration(void*& cursor, unsigned mask) const;
  HRESULT GetNext(void*& cursor, VisSGPrimitiveItem*& item) const;
  HRESULT EndIteration(void*& cursor) const;

  // Where a render keeps its copy, 0 for nowhere.
  unsigned GetStorageID() const { return _storage; }
  void SetStorageID(unsigned id) { _storage = id; }
  // A number of the owner's.
  unsigned GetLastVersionID() const { return _version; }
  void SetVersionID(unsigned version) { _version = version; }

 private:
  struct IndexSet {
    VisIndicesDescription* indices;
    unsigned drawType;
  };

  VisVerticesDescription* _vertices = nullptr;
  std::vector<IndexSet> _indexSets;
  std::atomic<uint32_t> _uiRefCounter{1};  // the groups that share it may be read on several threads
  unsigned _storage = 0;
  unsigned _version = 0;
};
