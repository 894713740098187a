/*
 * Stores a mesh as four independent arrays. All setters and getters of arrays go through the
 * templates Set and Get, which hold the checks. A setter replaces the whole array, and a refused
 * call leaves it as it was.
 */
#include "composites/QORCompMesh.h"

namespace {

template <class T>
HRESULT Set(std::vector<T>& array, const T* data, int count) {
  if (!data || count < 1) return E_INVALIDARG;
  array.assign(data, data + count);
  return S_OK;
}

template <class T>
HRESULT Get(const std::vector<T>& array, T* out, int count) {
  // The sign is tested before the cast, which would turn -1 into a huge size.
  if (count < 0 || static_cast<size_t>(count) != array.size()) return E_INVALIDARG;
  // Null is fine for an empty array, where nothing is copied.
  if (!out && count) return E_INVALIDARG;
  std::ranges::copy(array, out);
  return S_OK;
}

}  // namespace

HRESULT QORCompMeshDefaultImpl::SetPrimitiveType(QORSGMeshPrimitiveType type) {
  // Setting the same type again is refused, too.
  if (_type != QORSGMeshUntyped) return E_UNEXPECTED;
  _type = type;
  return S_OK;
}

HRESULT QORCompMeshDefaultImpl::SetVerticesFromFloats(const float* data, int count) {
  return Set(_vertices, data, count);
}
// The pointer comes by reference but isn't moved; only the array behind it is written.
HRESULT QORCompMeshDefaultImpl::GetVerticesAsFloats(float*& out, int count) const {
  return Get(_vertices, out, count);
}

HRESULT QORCompMeshDefaultImpl::SetNormalsFromFloats(const float* data, int count) {
  return Set(_normals, data, count);
}
HRESULT QORCompMeshDefaultImpl::GetNormalsAsFloats(float*& out, int count) const {
  return Get(_normals, out, count);
}

HRESULT QORCompMeshDefaultImpl::SetIndicesFromUInt32(const unsigned* data, int count) {
  return Set(_indices, data, count);
}
HRESULT QORCompMeshDefaultImpl::GetIndicesAsUInt32(unsigned*& out, int count) const {
  return Get(_indices, out, count);
}

HRESULT QORCompMeshDefaultImpl::SetNormalsIndicesFromUInt32(const unsigned* data, int count) {
  return Set(_normalIndices, data, count);
}
HRESULT QORCompMeshDefaultImpl::GetNormalsIndicesAsUInt32(unsigned*& out, int count) const {
  return Get(_normalIndices, out, count);
}
