/*
 * Keeps each attribute in a member that can be empty, so that a value never set can be told from
 * one set to 0. GetValue and SetValue pass the identifiers from color index to transparent on to
 * the attribute set, find the four-byte values through FindWord and handle the rest in branches of
 * their own. Outside the set, a pair of identifier and type that no branch takes gives
 * E_INVALIDARG.
 */
#include "graph/VisAttribute.h"

#include <cstring>

#include "System/QORFatalError.h"
#include "System/QORReferenceCount.h"
#include "base/QORVisBaseEnv.h"
#include "geometry/VisMatrixValue.h"
#include "graph/QORSupportTypes.h"

namespace {

bool IsInSet(_VisAttributeID id) {
  return id >= VisAttributeID_ColorIndex && id <= VisAttributeID_Transparent;
}

// Materials need faces.
uint32_t ToRenderingMode(uint32_t viewMode) {
  return (viewMode & QORViewMaterials ? QORViewMaterials | QORViewFaces : viewMode & QORViewFaces) |
         (viewMode & QORViewEdges);
}

}  // namespace

VisAttribute::VisAttribute() = default;

VisAttribute::~VisAttribute() {
  // With lifecycle checks on, an attribute may only be destroyed at a count of exactly 1, so
  // deleting one that others still hold fails here.
  if (QORVisBaseEnv::GetCheckLifecycle() == 1) QORAssertFatal(_uiRefCounter == 1);
}

uint32_t VisAttribute::Release() const {
  if (const uint32_t left = QORReleaseUnlessLast(_uiRefCounter)) return left;
  delete this;
  return 0;
}

VisAttribute* VisAttribute::GetDefault() {
  // The static pointer keeps the first reference for good, so callers that release theirs never
  // bring the count down to deletion.
  static VisAttribute* const shared = [] {
    auto* const attribute = new VisAttribute;
    // Stored although it is plain, so that GetValue has a set to ask and does not fail for want of
    // one.
    attribute->SetGAS({});
    return attribute;
  }();
  return QORHold(shared).release();
}

std::optional<uint32_t>* VisAttribute::FindWord(_VisAttributeID id) {
  switch (id) {
    case VisAttributeID_RenderingMode:
      return &_renderingMode;
    case VisAttributeID_PointType:
      return &_pointType;
    case VisAttributeID_PointSize:
      return &_pointSize;
    case VisAttributeID_InstanceCount:
      return &_instanceCount;
    default:
      return nullptr;
  }
}

HRESULT VisAttribute::GetValue(_VisAttributeID id, _VisDataType type, void* value) const {
  if (!value) return E_FAIL;
  if (IsInSet(id)) return _set ? _set->GetAttribute(id, type, value) : E_FAIL;
  const auto* const word = const_cast<VisAttribute*>(this)->FindWord(id);
  if (word && (type == VisDataType_UInt32 || (id == VisAttributeID_PointSize && type == VisDataType_Float))) {
    if (!*word) return E_FAIL;
    // The bits are copied and not converted: a point size written as the integer 0x40000000 reads
    // as 2.0 when asked for as a float.
    std::memcpy(value, &**word, sizeof(uint32_t));
  } else if (id == VisAttributeID_TextureMatrix && VisIsMatrix4x4(type)) {
    if (!_textureMatrix) return E_FAIL;
    VisWriteMatrix(*_textureMatrix, type, value);
  } else if (id == VisAttributeID_FixedSize && (type == VisDataType_Float || type == VisDataType_Double)) {
    if (!_fixedSize) return E_FAIL;
    if (type == VisDataType_Float)
      *static_cast<float*>(value) = *_fixedSize;
    else
      *static_cast<double*>(value) = *_fixedSize;
  } else if (id == VisAttributeID_InstanceBuffer && type == VisDataType_Pointer) {
    if (!_instanceBuffer) return E_FAIL;
    *static_cast<VisRawBuffer**>(value) = QORHold(_instanceBuffer->get()).release();
  } else {
    return E_INVALIDARG;
  }
  return S_OK;
}

HRESULT VisAttribute::SetValue(_VisAttributeID id, _VisDataType type, void* value) {
  if (!value) return E_FAIL;
  if (IsInSet(id)) return GetGAS()->SetAttribute(id, type, value);
  if (auto* const word = FindWord(id); word && type == VisDataType_UInt32) {
    uint32_t given;
    std::memcpy(&given, value, sizeof(given));
    // Only the bits for materials, faces and edges are kept, so the word read back can differ from
    // the one given: Materials alone comes back as Materials and Faces.
    if (id == VisAttributeID_RenderingMode) given = ToRenderingMode(given);
    if (id == VisAttributeID_RenderingMode && given == 0 && *word)
      word->reset();
    else
      *word = given;
  } else if (id == VisAttributeID_TextureMatrix && VisIsMatrix4x4(type)) {
    if (!_textureMatrix) _textureMatrix.reset(new QOR4x4Matrix);
    if (!_textureMatrix) return E_FAIL;
    *_textureMatrix = VisReadMatrix(type, value);
  } else if (id == VisAttributeID_FixedSize && type == VisDataType_Float) {
    _fixedSize = *static_cast<const float*>(value);
  } else if (id == VisAttributeID_FixedSize && type == VisDataType_Double) {
    // Kept as a float, so a double of 0.1 reads back as about 0.1000000015.
    _fixedSize = static_cast<float>(*static_cast<const double*>(value));
  } else if (id == VisAttributeID_InstanceBuffer && type == VisDataType_Pointer) {
    // The value is the address of a buffer pointer, not the buffer itself.
    _instanceBuffer = QORHold(*static_cast<VisRawBuffer**>(value));
  } else {
    return E_INVALIDARG;
  }
  return S_OK;
}
