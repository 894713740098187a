/*
 * Wraps a reference-counted triangle mesh that is filled once in Create and only read afterwards.
 * There are two counts: one for the volume object itself, and one in the letter, which copies of
 * the volume share. Reading calls go to the letter, and the check value is computed over the raw
 * bytes of its arrays.
 */
#include "filters/QORVisClippingVolume.h"

#include <utility>

#include "System/QORHolder.h"
#include "filters/QORVisDataBlock.h"
#include "filters/l_QORVisClippingVolume.h"

// The check values run over raw bytes, so the layout has to be fixed. A triangle is 24 bytes of
// normal, 12 of indices and 4 of explicit padding, 40 in all.
static_assert(sizeof(QORMathPoint) == 24 && sizeof(QORVisClippingVolume::Triangle) == 40);

QORVisClippingVolume::QORVisClippingVolume() : _letter(new l_QORVisClippingVolume) {}

QORVisClippingVolume::QORVisClippingVolume(const QORVisClippingVolume& other) : _letter(other._letter) {
  _letter->AddRef();
}

QORVisClippingVolume& QORVisClippingVolume::operator=(const QORVisClippingVolume& other) {
  // The new letter is retained before the old one is released, so assigning a volume to itself
  // can't destroy the mesh.
  other._letter->AddRef();
  std::exchange(_letter, other._letter)->Release();
  return *this;
}

QORVisClippingVolume::~QORVisClippingVolume() {
  _letter->Release();
}

QORVisClippingVolume* QORVisClippingVolume::Create(const QORMathPoint* points, unsigned pointCount,
                                                   const TriangleIndices* triangles, unsigned triangleCount) {
  if (!points || !triangles || pointCount == 0 || triangleCount == 0) return nullptr;
  // The holder owns the first reference, so a return on a bad triangle also gives up the
  // half-filled volume.
  QORHolder<QORVisClippingVolume> volume(new QORVisClippingVolume);
  l_QORVisClippingVolume& mesh = *volume->GetLetter();
  // Points go in before triangles, because SetTriangle receives only indices and must judge area
  // and range from the stored points.
  mesh.SetVerticesCount(pointCount);
  for (unsigned i = 0; i < pointCount; ++i) mesh.SetVertex(i, points[i]);
  mesh.SetTrianglesCount(triangleCount);
  for (unsigned i = 0; i < triangleCount; ++i)
    if (!mesh.SetTriangle(i, triangles[i].indices)) return nullptr;
  return volume.release();
}

void QORVisClippingVolume::Release() {
  if (--_references == 0) delete this;
}

unsigned QORVisClippingVolume::GetVerticesCount() const {
  return _letter->GetVerticesCount();
}

const QORMathPoint* QORVisClippingVolume::GetVertices() const {
  return _letter->GetVertices();
}

unsigned QORVisClippingVolume::GetTrianglesCount() const {
  return _letter->GetTrianglesCount();
}

const QORVisClippingVolume::Triangle* QORVisClippingVolume::GetTriangles() const {
  return _letter->GetTriangles();
}

HRESULT QORVisClippingVolume::GetVertex(unsigned index, QORMathPoint& vertex) const {
  if (index >= GetVerticesCount()) return E_INVALIDARG;
  vertex = GetVertices()[index];
  return S_OK;
}

HRESULT QORVisClippingVolume::GetTriangle(unsigned index, Triangle& triangle) const {
  if (index >= GetTrianglesCount()) return E_INVALIDARG;
  triangle = GetTriangles()[index];
  return S_OK;
}

uint32_t QORVisClippingVolume::ComputeCheckValue(unsigned mode) const {
  if (mode > CheckByHash) return 0;
  const auto check = [mode](const auto* items, size_t count) {
    constexpr uint32_t Seed = 1;
    const size_t size = count * sizeof *items;
    return mode == CheckBySum ? l_QORVisClippingVolume::BinarySum32(items, size)
                              : QORVisHashBlock(items, size, Seed);
  };
  // The two values are added modulo 2^32. For a cube with 12 triangles and 8 points, they cover
  // 480 and 192 bytes.
  return check(GetTriangles(), GetTrianglesCount()) + check(GetVertices(), GetVerticesCount());
}
