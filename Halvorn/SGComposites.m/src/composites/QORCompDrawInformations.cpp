/*
 * Manages the lifetime of the draw informations and drawable data that a composite holds, for one
 * geometry or for many. Objects are destroyed through the helpers End, Clear and Replace, which
 * also keep the fields from pointing at what is gone. SetVDrawInformation goes round them, because
 * the old pointer is then the caller's.
 */
#include "composites/QORCompDrawInformations.h"

#include "drawinfo/vDrawInformation.h"
#include "drawinfo/vDrawableData.h"

namespace {

void End(vDrawInformation*& info) {
  // The field is nulled before Destroy runs, so code that Destroy reaches finds no pointer to the
  // dying object, and a second End does nothing.
  if (vDrawInformation* const ended = std::exchange(info, nullptr)) ended->Destroy();
}

void End(vDrawableData*& data) {
  if (vDrawableData* const ended = std::exchange(data, nullptr)) ended->Destroy();
}

void Clear(vDrawableData*& data) {
  // Data that survives stays in its field until it is replaced or the composite is destroyed.
  if (data && !data->SurviveDrawInfoClear()) End(data);
}

void Replace(vDrawableData*& data, vDrawableData* next) {
  // Setting the same data again must not destroy it.
  if (data == next) return;
  End(data);
  data = next;
}

uint32_t GetSize(const vDrawableData* data) {
  return data ? static_cast<uint32_t>(data->GetSizeInBytes()) : 0;
}

}  // namespace

void InitDrawInformationDescriptor(QORCompDrawInformations::BatchingParameters& parameters) {
  parameters = {};
}

QORCompDrawInformationSingle::~QORCompDrawInformationSingle() {
  End(_info);
  // Not Clear: here the data has to go even if it survives clears.
  End(_data);
}

uint32_t QORCompDrawInformationSingle::GetSizeInBytes(int withObject) {
  return (withObject ? sizeof(*this) : 0) + GetSize(_data);
}

HRESULT QORCompDrawInformationSingle::AddVDrawInformation(vDrawInformation* info, const QOR4x4Matrix&,
                                                          const QOR3DBoundingSphere& sphere) {
  // Adding the same draw information again only updates the sphere. The matrix is ignored, as
  // GetMatrixList answers a fixed one.
  if (info != _info) End(_info);
  _info = info;
  _sphere = sphere;
  return S_OK;
}

HRESULT QORCompDrawInformationSingle::SetVDrawInformation(unsigned i, vDrawInformation* info) {
  if (i != 0) return E_FAIL;
  _info = info;
  return S_OK;
}

HRESULT QORCompDrawInformationSingle::GetVDrawInformation(unsigned i, vDrawInformation*& info) const {
  if (i != 0) return E_FAIL;
  info = _info;
  return S_OK;
}

void QORCompDrawInformationSingle::ClearVDrawInformations() {
  End(_info);
  Clear(_data);
}

void QORCompDrawInformationSingle::SetIDrawableData(vDrawableData* data) {
  Replace(_data, data);
}

const QOR4x4Matrix* QORCompDrawInformationSingle::GetMatrixList() const {
  // One matrix shared by all composites and never deleted, so the pointer stays valid during
  // static destruction, too.
  static const auto& identity = *new QOR4x4Matrix;
  return &identity;
}

QORCompDrawInformationsImpl::~QORCompDrawInformationsImpl() {
  QORCompDrawInformationsImpl::ClearVDrawInformations();
  End(_data);
}

uint32_t QORCompDrawInformationsImpl::GetSizeInBytes(int withObject) {
  // Counts the elements in use, not the reserved capacity. sizeof doesn't evaluate _infos[0], so
  // an empty list is no problem.
  const size_t lists = _infos.size() * sizeof(_infos[0]) + _matrices.size() * sizeof(QOR4x4Matrix) +
                       _spheres.size() * sizeof(QOR3DBoundingSphere);
  return (withObject ? sizeof(*this) : 0) + GetSize(_data) + static_cast<uint32_t>(lists);
}

HRESULT QORCompDrawInformationsImpl::AddVDrawInformation(vDrawInformation* info, const QOR4x4Matrix& matrix,
                                                         const QOR3DBoundingSphere& sphere) {
  // The three lists grow together, so that index i means the same geometry in each.
  _infos.push_back(info);
  _matrices.push_back(matrix);
  _spheres.push_back(sphere);
  return S_OK;
}

HRESULT QORCompDrawInformationsImpl::SetVDrawInformation(unsigned i, vDrawInformation* info) {
  if (i >= _infos.size()) return E_FAIL;
  _infos[i] = info;
  return S_OK;
}

HRESULT QORCompDrawInformationsImpl::GetVDrawInformation(unsigned i, vDrawInformation*& info) const {
  if (i >= _infos.size()) return E_FAIL;
  info = _infos[i];
  return S_OK;
}

void QORCompDrawInformationsImpl::ClearVDrawInformations() {
  // Taken by reference, so that End nulls the element itself.
  for (vDrawInformation*& info : _infos) End(info);
  _infos.clear();
  _matrices.clear();
  _spheres.clear();
  Clear(_data);
}

void QORCompDrawInformationsImpl::SetIDrawableData(vDrawableData* data) {
  Replace(_data, data);
}
