/*
 * Holds a named array of 1 to 3 floats a vertex and picks the set that a material shows. Arrays
 * come in through SupplyCoordinates, either copied into existing room or put in place of the old
 * array, and _owner records whether the array must be freed. Allocate and EnsureCapacity hand
 * their new arrays to the same method. A copy for another number of vertices needs one of these
 * two first, as the counts must agree.
 */
#include "mesh/QORVisTextureCoordinateSet.h"

#include "drawinfo/QORVisGPUStorageManager.h"
#include "mesh/QORVizArrays.h"
#include "mesh/QORVizVertexBuffer.h"

namespace {

// _components has two bits, so 3 is also the most that a set can store.
bool IsDimension(unsigned components) {
  return components >= 1 && components <= 3;
}

bool IsStandard(const QORUnicodeString& identifier) {
  using Set = QORVisTextureCoordinateSet;
  for (const char* name : {Set::s_LegacyUVSet, Set::s_DefaultTCSet, Set::s_ExternalTCSet0,
                           Set::s_ExternalTCSet1, Set::s_ExternalTCSet2}) {
    if (identifier == name) return true;
  }
  return false;
}

// Keeps the first components; missing ones become 0.
void CopyVertices(const float* source, unsigned sourceComponents, float* target, unsigned components,
                  unsigned vertexCount) {
  // With 2 components in and 3 out, (u, v) becomes (u, v, 0); with 3 in and 2 out, the step of the
  // source skips the third.
  const unsigned common = std::min(sourceComponents, components);
  for (unsigned i = 0; i < vertexCount; ++i, source += sourceComponents, target += components) {
    std::fill(std::copy_n(source, common, target), target + components, 0.0f);
  }
}

}  // namespace

const QORVisTextureCoordinateSet* QORVisTextureCoordinateSet::FindShown(const QORVizVertexBuffer& buffer,
                                                                        std::optional<uint32_t> key) {
  static const auto& defaultName = *new QORUnicodeString(s_DefaultTCSet);
  static const auto& uvName = *new QORUnicodeString(s_LegacyUVSet);
  static const uint32_t defaultKey = defaultName.ComputeHashKey(), uvKey = uvName.ComputeHashKey();
  const QORVisTextureCoordinateSet* set =
      key == uvKey ? buffer.GetTextureCoordinateSetConst(uvName) : nullptr;
  // Without a key, value_or yields the default key and no extra set is searched, so the default
  // set is taken below.
  const unsigned extraCount =
      key.value_or(defaultKey) != defaultKey ? buffer.GetNumberOfExtraTextureCoordinateSets() : 0;
  for (unsigned i = 0; i < extraCount && !set; ++i) {
    const auto* const extra = buffer.GetExtraTextureCoordinateSetConst(i);
    if (extra && key == extra->GetIdentifier().ComputeHashKey()) set = extra;
  }
  if (!set || !set->HasCoordinates()) set = buffer.GetTextureCoordinateSetConst(defaultName);
  return set && set->HasCoordinates() ? set : nullptr;
}

QORVisTextureCoordinateSet::QORVisTextureCoordinateSet(const QORUnicodeString& identifier)
    : _identifier(identifier), _streamable(IsStandard(identifier)) {}

QORVisTextureCoordinateSet::~QORVisTextureCoordinateSet() {
  ReleaseCoordinates();
  if (StorageIDisValid()) QORVisGPUStorageManager::sFreeStorageInAllManagers(_storage, 0);
}

// Leaves the counts and _owner as they are, so a caller that goes on using the set writes them
// next. A second call frees null, which does nothing.
void QORVisTextureCoordinateSet::ReleaseCoordinates() {
  if (_owner) std::free(_coordinates);
  _coordinates = nullptr;
}

void QORVisTextureCoordinateSet::SetIdentifier(const QORUnicodeString& identifier) {
  _identifier = identifier;
  // A new name can end streaming but not start it: a set that was not streamable stays so until
  // SetStreamable is called.
  if (_streamable) SetStreamable(1);
}

void QORVisTextureCoordinateSet::SetStreamable(unsigned char streamable) {
  _streamable = streamable && IsStandard(_identifier);
}

// Null leaves the array with the caller, even under TCAdopt. To turn 3 components into 2 for 4
// vertices, a copy allocates 8 floats and fills them from 12.
QORVisTextureCoordinateSet* QORVisTextureCoordinateSet::Build(unsigned vertexCount, unsigned sourceComponents,
                                                              unsigned components, const float* coordinates,
                                                              TCLifecycleManagement management) {
  if (vertexCount == 0 || !IsDimension(sourceComponents) || !IsDimension(components)) return nullptr;
  if ((management == TCReference || management == TCAdopt) && sourceComponents != components) return nullptr;
  auto* const set = new QORVisTextureCoordinateSet(s_DefaultTCSet);
  if (management == TCCopy) set->Allocate(vertexCount, components, !coordinates);
  if (coordinates) set->SupplyCoordinates(vertexCount, sourceComponents, coordinates, management);
  return set;
}

QORVisTextureCoordinateSet* QORVisTextureCoordinateSet::Build(unsigned vertexCount, unsigned components,
                                                              const float* coordinates) {
  return Build(vertexCount, components, components, coordinates, TCCopy);
}

HRESULT QORVisTextureCoordinateSet::Allocate(unsigned vertexCount, unsigned components, int zeroFill) {
  if (vertexCount == 0 || !IsDimension(components)) return E_INVALIDARG;
  return SupplyCoordinates(vertexCount, components,
                           QORVizNewFloats(size_t{vertexCount} * components, zeroFill != 0), TCAdopt);
}

HRESULT QORVisTextureCoordinateSet::SupplyCoordinates(unsigned vertexCount, unsigned components,
                                                      const float* coordinates,
                                                      TCLifecycleManagement management) {
  if (management == TCCopy) {
    if (vertexCount == 0 || components == 0 || !coordinates) return E_FAIL;
    if (!_coordinates || vertexCount != _vertexCount) return E_FAIL;
    CopyVertices(coordinates, components, _coordinates, _components, vertexCount);
  } else if (management == TCReference || management == TCAdopt) {
    // The same array may come in again with another owner or other counts; freeing it here would
    // leave a dangling pointer.
    if (coordinates != _coordinates) ReleaseCoordinates();
    _coordinates = const_cast<float*>(coordinates);
    _vertexCount = vertexCount;
    _components = components;
    _owner = management == TCAdopt;
  }
  return S_OK;
}

HRESULT QORVisTextureCoordinateSet::EnsureCapacity(unsigned vertexCount, unsigned components) {
  // From 4 vertices to 6 with 2 components, 12 floats are allocated, 8 copied and 4 left at 0.
  // Going down to 3 changes just the count; asking for 4 again then allocates, and the fourth
  // vertex is 0.
  if (vertexCount > _vertexCount || components != _components) {
    float* const grown = QORVizNewFloats(size_t{vertexCount} * components, true);
    if (_coordinates) {
      CopyVertices(_coordinates, _components, grown, components,
                   std::min<unsigned>(_vertexCount, vertexCount));
    }
    return SupplyCoordinates(vertexCount, components, grown, TCAdopt);
  }
  _vertexCount = vertexCount;
  _components = components;
  return S_OK;
}

HRESULT QORVisTextureCoordinateSet::NormalizeCoordinates() {
  const size_t count = size_t{_vertexCount} * _components;
  for (unsigned component = 0; _coordinates && component < _components; ++component) {
    // Starting at 0 puts 0 into the range: 2 and 4 become 0.5 and 1, while -1 and 3 become 0 and
    // 1. NaN doesn't move the range, as std::min and std::max keep their first argument when the
    // comparison is false.
    float min = 0, max = 0;
    for (size_t i = component; i < count; i += _components) {
      min = std::min(min, _coordinates[i]);
      max = std::max(max, _coordinates[i]);
    }
    for (size_t i = component; i < count; i += _components) {
      _coordinates[i] = max == min ? 0 : (_coordinates[i] - min) / (max - min);
    }
  }
  return S_OK;
}

HRESULT QORVisTextureCoordinateSet::Empty(bool resetIdentifier) {
  ReleaseCoordinates();
  _vertexCount = _components = _owner = 0;
  _streamable = 1;
  if (resetIdentifier) _identifier = s_DefaultTCSet;
  return S_OK;
}
