/*
 * Gives the vertex and index descriptions a common base that counts references and deletes the
 * object with the last one. The vertex description keeps a list of records, one per component,
 * each with a buffer and the place of its values in it; the index description keeps one buffer
 * with type, offset and count. Both hold their buffers, so these live at least as long as a
 * description names them. Components and indices are set before the description is shared: the
 * reference count is atomic, but the records have no lock.
 */
#pragma once

#include <atomic>
#include <vector>

#include "Engine/VisCore.h"
#include "System/QORHolder.h"
#include "base/QORVizAllocator.h"

// The descriptions of vertices and indices that the core factory makes. One thread builds them.

template <class Description>
class l_VisDescription : public Description {
 public:
  // Because this is noexcept, a null from the allocator makes the new expression give null without
  // running the constructor, so the maker has to test the pointer.
  static void* operator new(size_t size) noexcept { return QORVizAllocator::PermanentAllocate(size); }
  static void operator delete(void* description) { QORVizAllocator::PermanentDeallocate(description); }

  HRESULT QueryInterface(const GUID&, void**) override { return E_FAIL; }
  uint32_t AddRef() override { return ++_references; }
  uint32_t Release() override {
    // The decrement itself gives the count. Reading _references again could show 0 to two threads,
    // and both would delete.
    const uint32_t left = --_references;
    if (left == 0) delete this;
    return left;
  }

 private:
  // Starts at 1, so the maker holds the first reference and has to release it.
  std::atomic<uint32_t> _references = 1;  // renders of several threads hold them
};

// One value for all vertices is copied to each of them as soon as their number is known: it is given with the
// value, or it is that of the positions.
class l_VisVerticesDescription final : public l_VisDescription<VisVerticesDescription> {
 public:
  using Component = _VisVertexComponent;
  using Cardinality = _VisVerticesDescriptionCardinality;

  HRESULT SetComponent(Component, VisRawBuffer*, unsigned vertexCount, unsigned multiplicity, _VisDataType,
                       unsigned offset, Cardinality, unsigned stride) override;
  HRESULT GetNumberOfComponents(unsigned& count) override;
  HRESULT GetComponent(unsigned index, Component&, VisRawBuffer*&, unsigned& vertexCount,
                       unsigned& multiplicity, _VisDataType&, unsigned& offset, Cardinality&,
                       unsigned& stride) override;
  HRESULT GetComponent(unsigned index, Component&, VisRawBuffer*&, unsigned& vertexCount,
                       unsigned& multiplicity, _VisDataType&, unsigned& offset, Cardinality&) override;
  HRESULT GetComponentByName(Component, VisRawBuffer*&, unsigned& vertexCount, unsigned& multiplicity,
                             _VisDataType&, unsigned& offset, Cardinality&, unsigned& stride) override;
  HRESULT GetComponentByName(Component, VisRawBuffer*&, unsigned& vertexCount, unsigned& multiplicity,
                             _VisDataType&, unsigned& offset, Cardinality&) override;
  HRESULT GetComponentValue(unsigned vertex, unsigned index, _VisDataType, void* value) override;
  HRESULT GetComponentCardinality(unsigned index, Cardinality&) override;
  HRESULT GetComponentNbVertices(unsigned index, unsigned& vertexCount) override;
  HRESULT GetComponentStride(unsigned index, unsigned& stride) override;
  HRESULT GetComponentIndex(Component, unsigned& index) override;

 private:
  struct Record {
    unsigned GetComponentCount() const { return VisDataTypeComponentCount(type) * multiplicity; }
    // Widened before the multiplication, so a large multiplicity cannot wrap to a small size that
    // passes the checks. A type of 12 bytes with multiplicity 2 gives 24.
    uint64_t GetElementSize() const { return uint64_t{multiplicity} * VisDataTypeSizeInBytes(type); }
    bool IsSingle() const { return cardinality != VisVerticesDescriptionCardinality_PerVertex; }
    HRESULT Check() const;
    // Makes a buffer of so many copies of the single value.
    HRESULT Expand(unsigned count);

    Component component;
    QORHolder<VisRawBuffer> buffer;
    unsigned vertexCount, multiplicity;
    _VisDataType type;
    unsigned offset;
    Cardinality cardinality;
    // Bytes from one value to the next; 0 means that they are packed.
    unsigned stride;
  };

  void _UpdateForLegacyCardinality(unsigned vertexCount);
  template <class T>
  HRESULT Get(unsigned index, T Record::*field, T& value) const;

  // Nothing is removed, so an index stays valid for the life of the description. Each component
  // occurs at most once.
  std::vector<Record> _records;
};

class l_VisIndicesDescription final : public l_VisDescription<VisIndicesDescription> {
 public:
  HRESULT SetIndices(VisRawBuffer*, unsigned indexCount, _VisDataType, unsigned offset) override;
  HRESULT GetIndices(VisRawBuffer*&, unsigned& indexCount, _VisDataType&, unsigned& offset) override;

 private:
  QORHolder<VisRawBuffer> _buffer;
  unsigned _count = 0;
  unsigned _offset = 0;
  _VisDataType _type = VisDataType_UInt32;
};
