/*
 * Holds the current primitive of a rep and copies its geometry out through a helper. Attach
 * chooses the primitive and drops the old helper; the next size or fill request makes a new one.
 * Filling first computes the needed size, and that step also guarantees that the helper exists.
 * Attach must have succeeded once before identifiers or buffers are asked for.
 */
#include "scenegraph/QORSGPrimitiveReadOnlyTransactionImpl.h"

#include "System/QORUnicodeString.h"
#include "primitives/QORGraphicPrimitive.h"
#include "reps/VisPrimitiveGroupRep.h"
#include "scenegraph/QORSceneGraphImpl.h"

using Reader = QORSGPrimitiveReadOnlyTransactionImpl;

Reader::QORSGPrimitiveReadOnlyTransactionImpl(QORSceneGraphImpl& sceneGraph, QORRep& rep)
    : QORSGTransactionImpl(sceneGraph), _rep(rep) {}

Reader::~QORSGPrimitiveReadOnlyTransactionImpl() = default;

HRESULT Reader::Attach(int64_t wanted) {
  // The position comes in 64 bits so that steps beyond either end of the int range are caught
  // here, before the narrowing.
  if (wanted < 0 || wanted > INT32_MAX) return E_FAIL;
  const int position = static_cast<int>(wanted);
  QORHolder<VisPrimitive> visPrimitive;
  QORHolder<QORGraphicPrimitive> gp;
  if (QORSceneGraphImpl::IsAVisPrimitiveGroupRep(&_rep)) {
    visPrimitive.reset(static_cast<VisPrimitiveGroupRep&>(_rep).GetVisPrimitive(position));
  } else {
    if (!_primitives) _primitives.emplace(_rep);
    gp = _primitives->Get(position);
  }
  // Both candidates are locals up to here, so a failure leaves primitive, position and helper as
  // they were.
  if (!visPrimitive && !gp) return E_FAIL;
  // The helper belongs to the previous primitive and must not answer for the next.
  _helper.reset();
  _visPrimitive = std::move(visPrimitive);
  _gp = std::move(gp);
  _position = position;
  return S_OK;
}

const SGPrimHelper* Reader::GetHelper() const {
  // Without a primitive this would dereference null. A class without a helper leaves it null, and
  // creation is tried again at the next call.
  if (!_helper) _helper = _gp ? SGPrimHelper::Create(*_gp) : SGPrimHelper::Create(*_visPrimitive);
  return _helper.get();
}

HRESULT Reader::GetPrimitiveID(QORUnicodeString& id) const {
  if (const HRESULT result = _sceneGraph.GetElementID(id, &_rep); FAILED(result)) return result;
  QORUnicodeString segment;
  // A number of 0 means that the primitive has no identifier, so its position is used: number 17
  // appends "/#17", position 3 without a number "/prims[3]".
  if (const unsigned number = _gp ? _gp->GetZRWId() : 0) {
    segment.BuildFromNum(number, "/#%u");
  } else {
    segment.BuildFromNum(_position, "/prims[%d]");
  }
  id += segment;
  return S_OK;
}

uint64_t Reader::ComputeSize(QORSGPrimitiveBufferType type) const {
  const SGPrimHelper* const helper = GetHelper();
  if (!helper) return 0;
  // Computed in 64 bits: 400000000 vertices need 4800000000 bytes for their positions, more than
  // an unsigned can hold.
  const uint64_t floatEach = uint64_t{sizeof(float)} * helper->GetVertexCount();
  switch (type) {
    case SGBufferVertices:
      return 3 * floatEach;
    case SGBufferIndices16:
      return uint64_t{sizeof(uint16_t)} * helper->GetIndexCount();
    case SGBufferIndices32:
      return uint64_t{sizeof(uint32_t)} * helper->GetIndexCount();
    case SGBufferTexCoords2D:
      return helper->ContainsTexCoords() ? 2 * floatEach : 0;
    case SGBufferTexCoords3D:
      return helper->ContainsTexCoords() ? 3 * floatEach : 0;
    case SGBufferUVCoords:
      return helper->ContainsUVCoords() ? 2 * floatEach : 0;
    case SGBufferNormals:
      return helper->ContainsNormals() ? 3 * floatEach : 0;
  }
  return 0;
}

unsigned Reader::GetBufferSize(QORSGPrimitiveBufferType type) const {
  const uint64_t size = ComputeSize(type);
  // A size beyond 32 bits is reported as 0, never cut off, and FillBuffer then fails.
  return size <= UINT32_MAX ? static_cast<unsigned>(size) : 0;
}

HRESULT Reader::FillBuffer(void* buffer, unsigned size, QORSGPrimitiveBufferType type) const {
  const unsigned needed = GetBufferSize(type);
  // A size above 0 proves that GetHelper has made the helper, so the cases below use it unchecked.
  // For 100 vertices, positions need 1200 bytes and UV coordinates 800.
  if (needed == 0 || size < needed) return E_FAIL;
  float* const floats = static_cast<float*>(buffer);
  switch (type) {
    case SGBufferVertices:
      return _helper->FillVertexBuffer(floats);
    case SGBufferIndices16:
      return _helper->FillIndexBuffer16(static_cast<uint16_t*>(buffer), 0);
    case SGBufferIndices32:
      return _helper->FillIndexBuffer32(static_cast<uint32_t*>(buffer), 0);
    case SGBufferTexCoords2D:
      return _helper->FillTexCoordBuffer(floats, 2);
    case SGBufferTexCoords3D:
      return _helper->FillTexCoordBuffer(floats, 3);
    case SGBufferUVCoords:
      return _helper->FillUVBuffer(floats);
    case SGBufferNormals:
      return _helper->FillNormalBuffer(floats);
  }
  return E_FAIL;
}
