#pragma once

#include <memory>

#include "Engine/VisSGTypes.h"
#include "System/QORSysTypes.h"

// Raw buffers and the descriptions of what lies in them, as the render engine knows them, and the factory
// that makes them. Every object handed out carries one reference for the caller.

// An untyped block of bytes of fixed size, from which the graphics side makes its own buffer.
class QOR_EXPORT VisRawBuffer {
 public:
  enum UpdateStatus : int { UpToDate = 0, Updating = 1, WaitingForUpload = 2, Queuing = 3 };
  enum MapMode : unsigned { MapRead = 0, MapWrite = 1, MapReadWrite = 2 };

  virtual HRESULT QueryInterface(const GUID&, void** out) = 0;
  virtual uint32_t AddRef() = 0;
  virtual uint32_t Release() = 0;
  virtual ~VisRawBuffer();

  virtual unsigned GetSizeInBytes() const = 0;

  // Writers that want an upload stand between these two; Map and Unmap do it by themselves.
  virtual HRESULT StartUpdate() = 0;
  // The block becomes the buffer's content; it must be of the buffer's size.
  virtual HRESULT TransferData(std::shared_ptr<uint8_t[]>&& block) = 0;
  virtual HRESULT SetData(const void* data, unsigned size, unsigned offset) = 0;
  virtual HRESULT EndUpdate() = 0;

  // Null when the range lies outside the buffer or it is mapped already. A length of 0 is the whole size.
  virtual uint8_t* Map(unsigned mode, unsigned offset, unsigned length) = 0;
  virtual HRESULT Unmap(void*& pointer) = 0;

  virtual HRESULT GetData(void* destination, unsigned size, unsigned offset) = 0;
  virtual HRESULT GetContentHint(_VisRawBufferContentHint&) const = 0;
  virtual HRESULT GetDataPointer(unsigned offset, void*& pointer) = 0;

  virtual HRESULT GetUpdateStatus(UpdateStatus&) = 0;
  // For the graphics side, after an upload.
  virtual HRESULT DataUploaded() = 0;
  virtual HRESULT ResetUpdateStatus() = 0;
};

// Where each component of a primitive's vertices lies. A component has a data type, a multiplicity (values of
// that type a vertex), an offset and a stride in bytes; a stride of 0 is tightly packed. Components are
// reached by name or by index, in the order in which they were first set. Buffers come with a reference.
class QOR_EXPORT VisVerticesDescription {
 public:
  virtual HRESULT QueryInterface(const GUID&, void** out) = 0;
  virtual uint32_t AddRef() = 0;
  virtual uint32_t Release() = 0;
  virtual ~VisVerticesDescription();

  virtual HRESULT SetComponent(_VisVertexComponent, VisRawBuffer*, unsigned vertexCount,
                               unsigned multiplicity, _VisDataType, unsigned offset,
                               _VisVerticesDescriptionCardinality, unsigned stride) = 0;
  virtual HRESULT GetNumberOfComponents(unsigned& count) = 0;
  virtual HRESULT GetComponent(unsigned index, _VisVertexComponent&, VisRawBuffer*&, unsigned& vertexCount,
                               unsigned& multiplicity, _VisDataType&, unsigned& offset,
                               _VisVerticesDescriptionCardinality&, unsigned& stride) = 0;
  virtual HRESULT GetComponent(unsigned index, _VisVertexComponent&, VisRawBuffer*&, unsigned& vertexCount,
                               unsigned& multiplicity, _VisDataType&, unsigned& offset,
                               _VisVerticesDescriptionCardinality&) = 0;
  virtual HRESULT GetComponentByName(_VisVertexComponent, VisRawBuffer*&, unsigned& vertexCount,
                                     unsigned& multiplicity, _VisDataType&, unsigned& offset,
                                     _VisVerticesDescriptionCardinality&, unsigned& stride) = 0;
  virtual HRESULT GetComponentByName(_VisVertexComponent, VisRawBuffer*&, unsigned& vertexCount,
                                     unsigned& multiplicity, _VisDataType&, unsigned& offset,
                                     _VisVerticesDescriptionCardinality&) = 0;
  // Copies one element as it is; the type must describe the same bytes.
  virtual HRESULT GetComponentValue(unsigned vertex, unsigned index, _VisDataType, void* value) = 0;
  virtual HRESULT GetComponentCardinality(unsigned index, _VisVerticesDescriptionCardinality&) = 0;
  virtual HRESULT GetComponentNbVertices(unsigned index, unsigned& vertexCount) = 0;
  virtual HRESULT GetComponentStride(unsigned index, unsigned& stride) = 0;
  virtual HRESULT GetComponentIndex(_VisVertexComponent, unsigned& index) = 0;
};

// One run of indices of 8, 16 or 32 unsigned bits in a buffer.
class QOR_EXPORT VisIndicesDescription {
 public:
  virtual HRESULT QueryInterface(const GUID&, void** out) = 0;
  virtual uint32_t AddRef() = 0;
  virtual uint32_t Release() = 0;
  virtual ~VisIndicesDescription();

  virtual HRESULT SetIndices(VisRawBuffer*, unsigned indexCount, _VisDataType, unsigned offset) = 0;
  virtual HRESULT GetIndices(VisRawBuffer*&, unsigned& indexCount, _VisDataType&, unsigned& offset) = 0;
};

// The first factory made is the process's.
class QOR_EXPORT VisCoreFactory {
 public:
  // E_FAIL and null when there is none.
  static HRESULT GetCoreFactory(VisCoreFactory*&);

  // The copy of the data stays and may be rewritten; data may be null.
  virtual HRESULT CreateCPUGPURawBuffer(unsigned size, _VisRawBufferAllocationMode, _VisRawBufferContentHint,
                                        const void* data, VisRawBuffer**) = 0;
  // The copy of the data may go once the graphics side has it.
  virtual HRESULT CreateGPUOnlyRawBuffer(unsigned size, _VisRawBufferAllocationMode, _VisRawBufferContentHint,
                                         VisRawBuffer**) = 0;
  virtual HRESULT CreateGPUOnlyRawBuffer(unsigned size, _VisRawBufferAllocationMode, _VisRawBufferContentHint,
                                         const void* data, VisRawBuffer**) = 0;
  virtual HRESULT CreateVerticesDescription(VisVerticesDescription**) = 0;
  virtual HRESULT CreateIndicesDescription(VisIndicesDescription**) = 0;
  virtual ~VisCoreFactory();

 protected:
  VisCoreFactory();
  VisCoreFactory(const VisCoreFactory&) = delete;
  VisCoreFactory& operator=(const VisCoreFactory&) = delete;
};
