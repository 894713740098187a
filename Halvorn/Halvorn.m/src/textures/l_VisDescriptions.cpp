#include "textures/l_VisDescriptions.h"

#include <algorithm>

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

}  // namespace

HRESULT l_VisVerticesDescription::Record::Check() const {
  if (!QORCheckTrue(GetElementSize() % 4 == 0)) return l_VisRawBuffer::BadAlignment;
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
  if (cardinality != VisVerticesDescriptionCardinality_PerVertex) return BadCardinality;
  return kind == VisDataType_Float ? S_OK : BadScalarKind;
}

HRESULT l_VisVerticesDescription::SetComponent(Component component, VisRawBuffer* buffer,
                                               unsigned vertexCount, unsigned multiplicity, _VisDataType type,
                                               unsigned offset, Cardinality cardinality, unsigned stride) {
  if (vertexCount == 0 || !IsKnown(component) || !MayHold(buffer, VisRawBufferContent_Vertices))
    return E_INVALIDARG;
  Record record{component, QORHold(buffer), vertexCount, multiplicity, type, offset, cardinality, stride};
  const HRESULT result = record.Check();
  if (FAILED(result)) return result;
  unsigned index;
  (SUCCEEDED(GetComponentIndex(component, index)) ? _records[index] : _records.emplace_back()) =
      std::move(record);
  return S_OK;
}

HRESULT l_VisVerticesDescription::GetNumberOfComponents(unsigned& count) {
  count = static_cast<unsigned>(_records.size());
  return S_OK;
}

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

HRESULT l_VisVerticesDescription::GetComponentValue(unsigned vertex, unsigned index, _VisDataType type,
                                                    void* value) {
  if (index >= _records.size()) return E_INVALIDARG;
  const Record& record = _records[index];
  const unsigned size = VisDataTypeSizeInBytes(type), count = VisDataTypeComponentCount(type);
  if (size != record.GetElementSize() || count != record.GetComponentCount()) return E_INVALIDARG;
  if (record.cardinality != VisVerticesDescriptionCardinality_PerVertex) vertex = 0;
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
