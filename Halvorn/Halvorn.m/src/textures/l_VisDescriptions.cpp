/*
 * Records which raw buffers hold vertex components and indices and how the values lie in them.
 * SetComponent builds a Record, expands a single value when a vertex count is known, checks the
 * result and only then stores it, so a refused call leaves the stored records as they were. New
 * positions then bring a count to single values stored before them. The getters read the records
 * back by index or, through GetComponentIndex, by component. SetIndices and GetIndices keep one
 * index buffer, with no tie to the vertices.
 */
#include "textures/l_VisDescriptions.h"

#include <algorithm>
#include <cstring>

#include "System/QORCheck.h"
#include "textures/l_VisRawBuffer.h"

namespace {

constexpr auto BadComponentCount = static_cast<HRESULT>(0x8FFB03EC);
constexpr auto BadCardinality = static_cast<HRESULT>(0x8FFB00B6);
constexpr auto BadScalarKind = static_cast<HRESULT>(0x8FFB000B);

bool MayHold(const VisRawBuffer* buffer, _VisRawBufferContentHint content) {
  _VisRawBufferContentHint hint;
  return buffer && SUCCEEDED(buffer->GetContentHint(hint)) &&
         (hint == content || hint == VisRawBufferContent_Any);
}

bool IsKnown(_VisVertexComponent component) {
  return component >= VisVertexComponent_Position && component <= VisVertexComponent_Custom3;
}

// The copies lie without gaps: 12 bytes for 3 vertices give 36 bytes, written at 0, 12 and 24.
std::vector<uint8_t> Repeat(const void* value, size_t size, size_t count) {
  std::vector<uint8_t> copies(size * count);
  for (size_t at = 0; at < copies.size(); at += size) std::memcpy(&copies[at], value, size);
  return copies;
}

}  // namespace

// SetComponent calls this after Expand, so the record is judged as it will be stored. The count
// includes the multiplicity: one float with multiplicity 3 passes as a normal.
HRESULT l_VisVerticesDescription::Record::Check() const {
  if (component >= VisVertexComponent_Custom0) return S_OK;
  const unsigned count = GetComponentCount();
  const int kind = VisDataTypeScalarKind(type);
  if (component == VisVertexComponent_Normal)
    return count == 3 && kind == VisDataType_Float ? S_OK : BadComponentCount;
  if (component == VisVertexComponent_Color) {
    if (count != 3 && count != 4) return BadComponentCount;
    return kind == VisDataType_Float || kind == VisDataType_UInt8 ? S_OK : BadScalarKind;
  }
  if (count < (component == VisVertexComponent_Position ? 2 : 1) || count > 4) return BadComponentCount;
  // Normals, colours and custom components have returned above, so they may wait as a single value
  // until positions come. Any other component that is still single here has no vertex count to be
  // expanded to.
  if (IsSingle()) return BadCardinality;
  return kind == VisDataType_Float ? S_OK : BadScalarKind;
}

HRESULT l_VisVerticesDescription::Record::Expand(unsigned count) {
  const uint64_t size = GetElementSize();
  void* value = nullptr;
  // The size is checked here because GetDataPointer accepts an offset up to the very end. An
  // l_VisGPUOnlyRawBuffer without its block returns success and a null pointer, hence the last
  // test.
  if (offset + size > buffer->GetSizeInBytes() || FAILED(buffer->GetDataPointer(offset, value)) || !value)
    return E_FAIL;
  // Raw buffers have 32-bit sizes: 16 bytes for 300 million vertices make 4.8 billion, which the
  // cast below would cut.
  if (size * count > UINT32_MAX) return E_OUTOFMEMORY;
  VisRawBuffer* made = nullptr;
  const HRESULT result = l_VisCPUGPURawBuffer::AllocateCPUGPURawBuffer(
      static_cast<unsigned>(size * count), VisRawBufferAllocation_Derived, VisRawBufferContent_Vertices,
      Repeat(value, size, count).data(), &made);
  if (FAILED(result)) return result == E_OUTOFMEMORY ? result : BadCardinality;
  buffer.reset(made);
  vertexCount = count, offset = 0, cardinality = VisVerticesDescriptionCardinality_PerVertex;
  // The copies are packed, which a stride of 0 says. A stride equal to the element size says the
  // same and may stay: with 12-byte values 12 stays, but 16 becomes 0.
  if (stride != size) stride = 0;
  return S_OK;
}

HRESULT l_VisVerticesDescription::SetComponent(Component component, VisRawBuffer* buffer,
                                               unsigned vertexCount, unsigned multiplicity, _VisDataType type,
                                               unsigned offset, Cardinality cardinality, unsigned stride) {
  if (!buffer || vertexCount == 0 || !IsKnown(component)) return E_INVALIDARG;
  Record record{component, QORHold(buffer), vertexCount, multiplicity, type, offset, cardinality, stride};
  const uint64_t sizeInBytes = record.GetElementSize();
  if (!QORCheckTrue(sizeInBytes % 4 == 0, "The memory alignement is not good !"))
    return l_VisRawBuffer::BadAlignment;
  unsigned index;
  const bool hasPositions = SUCCEEDED(GetComponentIndex(VisVertexComponent_Position, index));
  // A single value given with vertexCount 1 takes the count of the stored positions: with 500
  // positions, one colour becomes 500. Such a call gets in here only when there are positions, so
  // index is valid where Expand needs it.
  if (record.IsSingle() && (vertexCount > 1 || hasPositions)) {
    const HRESULT result = record.Expand(vertexCount > 1 ? vertexCount : _records[index].vertexCount);
    if (FAILED(result)) return result;
  }
  if (const HRESULT result = record.Check(); FAILED(result)) return result;
  if (!MayHold(record.buffer.get(), VisRawBufferContent_Vertices)) return E_INVALIDARG;

  // A component set again replaces its record at the same index. The lookup overwrites index,
  // which until here was that of the positions.
  Record& stored = SUCCEEDED(GetComponentIndex(component, index)) ? _records[index] : _records.emplace_back();
  stored = std::move(record);
  if (component == VisVertexComponent_Position) _UpdateForLegacyCardinality(stored.vertexCount);
  return S_OK;
}

// Gives the single values one copy for each position. Records that are per vertex already keep
// their count, even if it differs, so later positions do not resize them.
void l_VisVerticesDescription::_UpdateForLegacyCardinality(unsigned vertexCount) {
  for (Record& record : _records) {
    if (record.IsSingle() && FAILED(record.Expand(vertexCount))) return;
  }
}

HRESULT l_VisVerticesDescription::GetNumberOfComponents(unsigned& count) {
  count = static_cast<unsigned>(_records.size());
  return S_OK;
}

// E_FAIL means a known component that is not stored, E_INVALIDARG a value outside the enumeration.
// The index is 0xFFFFFFFF in both cases.
HRESULT l_VisVerticesDescription::GetComponentIndex(Component component, unsigned& index) {
  index = 0xFFFFFFFF;
  const auto found = std::ranges::find(_records, component, &Record::component);
  if (found == _records.end()) return IsKnown(component) ? E_FAIL : E_INVALIDARG;
  index = static_cast<unsigned>(found - _records.begin());
  return S_OK;
}

HRESULT l_VisVerticesDescription::GetComponent(unsigned index, Component& component, VisRawBuffer*& buffer,
                                               unsigned& vertexCount, unsigned& multiplicity,
                                               _VisDataType& type, unsigned& offset, Cardinality& cardinality,
                                               unsigned& stride) {
  if (index >= _records.size()) return E_INVALIDARG;
  const Record& record = _records[index];
  // The caller gets a reference of its own and has to release it.
  buffer = QORHold(record.buffer.get()).release();
  component = record.component, vertexCount = record.vertexCount, multiplicity = record.multiplicity;
  type = record.type, offset = record.offset, cardinality = record.cardinality, stride = record.stride;
  return S_OK;
}

HRESULT l_VisVerticesDescription::GetComponent(unsigned index, Component& component, VisRawBuffer*& buffer,
                                               unsigned& vertexCount, unsigned& multiplicity,
                                               _VisDataType& type, unsigned& offset,
                                               Cardinality& cardinality) {
  unsigned stride;
  return GetComponent(index, component, buffer, vertexCount, multiplicity, type, offset, cardinality, stride);
}

HRESULT l_VisVerticesDescription::GetComponentByName(Component component, VisRawBuffer*& buffer,
                                                     unsigned& vertexCount, unsigned& multiplicity,
                                                     _VisDataType& type, unsigned& offset,
                                                     Cardinality& cardinality, unsigned& stride) {
  unsigned index;
  const HRESULT result = GetComponentIndex(component, index);
  if (FAILED(result)) return result;
  return GetComponent(index, component, buffer, vertexCount, multiplicity, type, offset, cardinality, stride);
}

HRESULT l_VisVerticesDescription::GetComponentByName(Component component, VisRawBuffer*& buffer,
                                                     unsigned& vertexCount, unsigned& multiplicity,
                                                     _VisDataType& type, unsigned& offset,
                                                     Cardinality& cardinality) {
  unsigned stride;
  return GetComponentByName(component, buffer, vertexCount, multiplicity, type, offset, cardinality, stride);
}

// The type asked for may differ from the stored one if total size and component count agree: a
// type of three floats can read one float with multiplicity 3.
HRESULT l_VisVerticesDescription::GetComponentValue(unsigned vertex, unsigned index, _VisDataType type,
                                                    void* value) {
  if (index >= _records.size()) return E_INVALIDARG;
  const Record& record = _records[index];
  const unsigned size = VisDataTypeSizeInBytes(type), count = VisDataTypeComponentCount(type);
  if (size != record.GetElementSize() || count != record.GetComponentCount()) return E_INVALIDARG;
  if (record.IsSingle()) vertex = 0;
  // A stride of 0 means packed values. With offset 4 and stride 16, vertex 2 begins at 4 + 2 * 16
  // = 36. The sum has 64 bits, so a large vertex number fails the check below instead of wrapping
  // round.
  const uint64_t offset = record.offset + uint64_t{vertex} * (record.stride ? record.stride : size);
  if (vertex >= record.vertexCount || offset + size > record.buffer->GetSizeInBytes()) return E_INVALIDARG;
  return record.buffer->GetData(value, size, static_cast<unsigned>(offset));
}

template <class T>
HRESULT l_VisVerticesDescription::Get(unsigned index, T Record::*field, T& value) const {
  if (index >= _records.size()) return E_INVALIDARG;
  value = _records[index].*field;
  return S_OK;
}

HRESULT l_VisVerticesDescription::GetComponentCardinality(unsigned index, Cardinality& cardinality) {
  return Get(index, &Record::cardinality, cardinality);
}

HRESULT l_VisVerticesDescription::GetComponentNbVertices(unsigned index, unsigned& vertexCount) {
  return Get(index, &Record::vertexCount, vertexCount);
}

HRESULT l_VisVerticesDescription::GetComponentStride(unsigned index, unsigned& stride) {
  return Get(index, &Record::stride, stride);
}

HRESULT l_VisIndicesDescription::SetIndices(VisRawBuffer* buffer, unsigned indexCount, _VisDataType type,
                                            unsigned offset) {
  // Relies on the unsigned types lying together in the enumeration, from UInt8 to UInt32.
  const bool isUnsigned = type >= VisDataType_UInt8 && type <= VisDataType_UInt32;
  if (indexCount == 0 || !isUnsigned || !MayHold(buffer, VisRawBufferContent_Indices)) return E_INVALIDARG;
  _buffer = QORHold(buffer);
  _count = indexCount, _type = type, _offset = offset;
  return S_OK;
}

HRESULT l_VisIndicesDescription::GetIndices(VisRawBuffer*& buffer, unsigned& indexCount, _VisDataType& type,
                                            unsigned& offset) {
  if (!_buffer) return E_FAIL;
  buffer = QORHold(_buffer.get()).release();
  indexCount = _count, type = _type, offset = _offset;
  return S_OK;
}
