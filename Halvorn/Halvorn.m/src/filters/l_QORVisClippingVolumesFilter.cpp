/*
 * Holds clipping volumes and the data made from them, which takes one of two routes. Methods other
 * than the full-screen one use octrees, which GetData makes on demand, keeps, and drops when the
 * volumes or the settings behind them change. The full-screen method projects the volumes for a
 * view instead: perspective data is remade at each request, while parallel data stays in saved
 * views and is reused along the same axis. Octrees and saved views can be exported and imported
 * behind a common header that ties a block to the volumes.
 */
#include "filters/l_QORVisClippingVolumesFilter.h"

#include <algorithm>
#include <new>

#include "Engine/VisSGFilterVisitor.h"
#include "Math/QORTolerance.h"
#include "System/QORThrLibraryManager.h"
#include "filters/QORVisClipVolOctreeDataComputer.h"
#include "filters/QORVisDataBlock.h"
#include "filters/l_QORVisClippingVolume.h"
#include "geometry/QOR4x4Matrix.h"
#include "render/QORRepRender.h"
#include "support/QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

using Letter = l_QORVisClippingVolumesFilter;
using Data = Letter::Data;

// Version 0 names neither the method nor the depth.
constexpr uint32_t ExportVersion = QORVisClippingVolume::CheckByHash;
// The check word, the axis and the up direction that ExportCylindricViewData writes between header
// and data; both places must change together.
constexpr uint32_t ViewSize = sizeof(uint32_t) + 2 * sizeof(QORMathDirectionf);

// Null where the library that projects volumes isn't installed.
template <class... Arguments>
auto FindProjector(const char* entry) {
  return reinterpret_cast<Data* (*)(QORVisClippingVolume**, unsigned, Arguments...)>(
      QORThrLibraryManager::GetFunctionAddress("QORVisPolyTools", entry));
}

// Also opposite ones.
bool IsSameAxis(const QORMathDirectionf& a, const QORMathDirectionf& b) {
  // The cross product of two unit directions is as long as the sine of their angle, which is 0 at
  // 0 and at 180 degrees.
  return (a ^ b).Norm() <= QORGetDefaultTolerance().GetEpsilon();
}

uint32_t CheckView(const QORMathDirectionf& axis, const QORMathDirectionf& up) {
  return l_QORVisClippingVolume::BinarySum32(&axis, sizeof axis) +
         l_QORVisClippingVolume::BinarySum32(&up, sizeof up);
}

void WriteData(QORVisBlockWriter& writer, const Data& data) {
  const uint32_t size = data.GetRequiredBufferSizeForSave();
  writer.WriteWords(size);
  data.SaveToBuffer(writer.Skip(size));
  // ReadData leaves this closing word unread, but GetBlockSize counts it.
  writer.WriteWords(0);
}

QORHolder<const Data> ReadData(QORVisBlockReader& reader) {
  uint32_t size;
  return QORHolder<const Data>(reader.Read(size) ? Data::CreateFromBuffer(reader.Take(size), size) : nullptr);
}

}  // namespace

Letter* Letter::Create(unsigned method) {
  return new Letter(method);
}

// There is one view from the start, and SetSavedCylindricViewsCount refuses 0, so ChooseView has a
// slot to return.
Letter::l_QORVisClippingVolumesFilter(unsigned method) : _views(1), _method(method) {}

Letter::~l_QORVisClippingVolumesFilter() = default;

std::vector<QORVisClippingVolume*> Letter::ListVolumes() const {
  std::vector<QORVisClippingVolume*> volumes;
  for (const auto& volume : _volumes) volumes.push_back(volume.get());
  return volumes;
}

void Letter::DropOctrees() {
  _octrees.reset();
  // Forgetting the failure as well lets GetData try again with the new volumes or settings.
  _isTooLarge = false;
}

bool Letter::AddVolume(QORVisClippingVolume* volume) {
  if (!volume || std::ranges::any_of(_volumes, [&](const auto& held) { return held.get() == volume; }))
    return false;
  _volumes.push_back(QORHold(volume));
  DropOctrees();
  return true;
}

bool Letter::RemoveVolume(QORVisClippingVolume* volume) {
  if (std::erase_if(_volumes, [&](const auto& held) { return held.get() == volume; }) == 0) return false;
  DropOctrees();
  return true;
}

void Letter::RemoveAllVolumes() {
  _volumes.clear();
  DropOctrees();
}

void Letter::SetClippingMethod(unsigned method) {
  if (std::exchange(_method, method) != method) DropOctrees();
}

void Letter::SetDebugMode(unsigned char on) {
  if (std::exchange(_isDebug, on == 1) != (on == 1)) DropOctrees();
}

bool Letter::SetOctreeDepth(unsigned depth) {
  if (!QORVisClippingVolumeOctree::IsValidDepth(depth)) return false;
  if (std::exchange(_depth, depth) != depth) DropOctrees();
  return true;
}

const Data* Letter::GetData() const {
  // Octrees made or imported earlier are returned even while computing is forbidden. The
  // full-screen method gets null, since a change of method drops them and ImportData refuses that
  // method.
  if (_octrees || _isTooLarge || _method == FullScreenMethod || _volumes.empty() || !_mayCompute)
    return _octrees.get();
  try {
    std::vector<QORVisClippingVolumeAdditionalData> volumes;
    for (const auto& volume : _volumes) volumes.emplace_back(*volume);
    _octrees.reset(
        new QORVisClipVolOctreeDataComputer(volumes, _depth, _method == DistanceFieldMethod, _isDebug));
    if (!_octrees->GetOctree()->IsComplete()) _octrees.reset();
  } catch (const std::bad_alloc&) {
  }
  // Incomplete octrees and a failed allocation end alike: the mark keeps later calls from
  // repeating the attempt until DropOctrees clears it.
  _isTooLarge = !_octrees;
  return _octrees.get();
}

void Letter::SetSupportedViewpointsType(int type) {
  _viewpointsType = type;
  MakeRoomForUserViewpoints();
}

bool Letter::AddUserViewpoint(QOR3DViewpoint* viewpoint) {
  if (std::ranges::count(_viewpoints, viewpoint)) return false;
  _viewpoints.push_back(viewpoint);
  MakeRoomForUserViewpoints();
  return true;
}

void Letter::MakeRoomForUserViewpoints() {
  // This gives each user viewpoint room for a view of its own: three viewpoints raise a count of 1
  // to 3. Removing viewpoints lowers nothing.
  if (_viewpointsType == UserViewpoints && _views.size() < _viewpoints.size())
    _views.resize(_viewpoints.size());
}

bool Letter::SetSavedCylindricViewsCount(unsigned count) {
  if (count == 0) return false;
  if (count < _views.size()) {
    const auto kept = _views.begin() + count;
    // Empty slots among the first ones leave, so that views behind them move up. With an empty
    // slot, A, B and C and a count of 2, A and B stay.
    _views.erase(std::remove_if(_views.begin(), kept, [](const auto& view) { return !view.data; }), kept);
  }
  _views.resize(count);
  return true;
}

const Data* Letter::GetData(QOR3DViewpoint* viewpoint, const QORSupport* support, const QOR4x4Matrix& current,
                            QOR4x4Matrix* dataMatrix, bool* dataMatrixSet) {
  // Octrees don't depend on the view. Both outputs stay untouched here and at the refusals below,
  // so dataMatrixSet tells a caller whether a matrix came.
  if (_method != FullScreenMethod) return GetData();
  if (!viewpoint || !support) return nullptr;
  if (_viewpointsType == UserViewpoints && !std::ranges::count(_viewpoints, viewpoint)) return nullptr;
  const bool isPerspective = viewpoint->GetProjectionType() == QORProjectionPerspective;
  if (_viewpointsType == static_cast<int>(isPerspective ? ParallelViewpoints : PerspectiveViewpoints))
    return nullptr;

  float width, height;
  support->GetWidthAndHeight(width, height);
  int x, y, ownWidth, ownHeight;
  viewpoint->GetGLViewport(x, y, ownWidth, ownHeight);
  if (ownWidth > 0 && ownHeight > 0) width = ownWidth, height = ownHeight;

  // Perspective data lies in pixels counted from the top left. At 800 by 600 this takes (0,0) to
  // (-1,1) and (800,600) to (1,-1). GetParallelData replaces it with a matrix of its own.
  const double fromPixels[] = {2. / width, 0, 0, 0, 0, -2. / height, 0, 0, 0, 0, 1, 0, -1, 1, 0, 1};
  QOR4x4Matrix matrix(fromPixels);
  const Data* const data = isPerspective ? GetPerspectiveData(*viewpoint, *support, current)
                                         : GetParallelData(*viewpoint, height / width, current, matrix);
  if (dataMatrix) *dataMatrix = matrix;
  if (dataMatrixSet) *dataMatrixSet = true;
  return data;
}

const Data* Letter::GetPerspectiveData(QOR3DViewpoint& viewpoint, const QORSupport& support,
                                       const QOR4x4Matrix& current) {
  static const auto project =
      FindProjector<QOR3DViewpoint*, const QORSupport*, const QOR4x4Matrix&>("CreateClipVolPerspData");
  // The data depends on the eye, so nothing is reused. The reset gives up the data of the previous
  // call, whose pointer must not be used any longer.
  _perspectiveData.reset(project && _mayCompute
                             ? project(ListVolumes().data(), GetVolumesCount(), &viewpoint, &support, current)
                             : nullptr);
  return _perspectiveData.get();
}

// A saved view serves whatever the zoom, the eye's place and the turn about the axis.
const Data* Letter::GetParallelData(const QOR3DViewpoint& viewpoint, double aspect,
                                    const QOR4x4Matrix& current, QOR4x4Matrix& dataMatrix) {
  // Saved views lie in the volumes' own space, so the inverse brings the sight, the eye and the
  // screen directions there.
  QOR4x4Matrix inverse;
  current.GetInvertedMatrix(inverse);
  const QORMathDirection axis = inverse * QORMathDirection(viewpoint.GetSightDirection());
  const QORMathDirectionf right = inverse * viewpoint.GetRightDirection(),
                          up = inverse * viewpoint.GetUpDirection();
  const QORMathVector eye(inverse * viewpoint.GetEyePosition()), offAxis = eye - axis * (axis * eye);

  bool found;
  const QORMathDirectionf viewAxis(axis);
  const size_t index = FindSavedCylindricView(viewAxis, found);
  // The search made this view older too, which is undone for a hit. A miss fills the slot in
  // place, so the reference stays good.
  SavedCylindricView& view = _views[index];
  if (found)
    --view.age;
  else
    _GenerateOrthoDataComputer(index, viewAxis, up);

  // With a window of 800 by 400, a zoom of 0.01 and a scaling of 1, scaleY is 0.01 and scaleX
  // 0.005: 100 units up or 200 units sideways reach the edge at 1.
  const double scaleY = viewpoint.GetZoom() * current.GetScaling(), scaleX = scaleY * aspect;
  const double turn = view.up.AngleTo(up, viewAxis), sine = std::sin(turn), cosine = std::cos(turn);
  // The first two vectors scale and make up for the turn between the saved up direction and the
  // present one. The last moves the eye to the center of the screen: an eye 10 units to the right
  // gives -0.05 at a scaleX of 0.005.
  dataMatrix.SetComponents(
      QORMathVector(cosine * scaleX, sine * scaleY, 0), QORMathVector(-sine * scaleX, cosine * scaleY, 0),
      QORMathVector(0, 0, view.axis * viewAxis < 0 ? -1 : 1),
      QORMathPoint(-scaleX * (QORMathVector(right) * offAxis), -scaleY * (QORMathVector(up) * offAxis), 0));
  return view.data.get();
}

size_t Letter::ChooseView(const QORMathDirectionf& axis, bool& found) const {
  size_t choice = 0;
  for (size_t i = 0; i < _views.size(); ++i) {
    const SavedCylindricView& view = _views[i];
    found = view.data && IsSameAxis(view.axis, axis);
    if (found) return i;
    // An empty slot wins over a filled one. Among filled ones a strictly greater age is needed:
    // ages 3, 7 and 5 give index 1.
    if (!view.data || (_views[choice].data && view.age > _views[choice].age)) choice = i;
  }
  return choice;
}

size_t Letter::FindSavedCylindricView(const QORMathDirectionf& axis, bool& found) {
  for (SavedCylindricView& view : _views) ++view.age;
  return ChooseView(axis, found);
}

bool Letter::_GenerateOrthoDataComputer(size_t index, const QORMathDirectionf& axis,
                                        const QORMathDirectionf& up) {
  static const auto project =
      FindProjector<const QORMathDirectionf&, const QORMathDirectionf&>("CreateClipVolOrthoData");
  if (index >= _views.size()) return false;
  const Data* const data =
      project && _mayCompute ? project(ListVolumes().data(), GetVolumesCount(), axis, up) : nullptr;
  // The new view starts at age 0. Without a projector or the permission to compute, its data is
  // null, so ChooseView treats the slot as empty.
  _views[index] = {axis, up, QORHolder<const Data>(data)};
  return true;
}

bool Letter::GenerateCylindricViewData(const QORMathDirectionf& axis, const QORMathDirectionf& up) {
  bool found;
  return _GenerateOrthoDataComputer(FindSavedCylindricView(axis, found), axis, up);
}

uint32_t Letter::GetBlockSize(const Data* data, uint32_t ownBytes) const {
  const uint32_t size = data ? data->GetRequiredBufferSizeForSave() : 0;
  const uint32_t headerWords = GetVolumesCount() + (_method == FullScreenMethod ? 3 : 4);
  // The 2 words are the data's size and the closing zero. Two volumes with octrees take 6 header
  // words, so 100 bytes of data make a block of (6 + 2) * 4 + 100 = 132 bytes.
  return size == 0 ? 0 : (headerWords + 2) * sizeof(uint32_t) + ownBytes + size;
}

void Letter::_ExportHeader(QORVisBlockWriter& writer) const {
  writer.WriteWords(ExportVersion, _volumes.size());
  for (const auto& volume : _volumes) writer.WriteWords(volume->ComputeCheckValue(ExportVersion));
  writer.WriteWords(_method);
  if (_method != FullScreenMethod) writer.WriteWords(_depth);
}

bool Letter::_ImportAndCheckHeader(QORVisBlockReader& reader, uint32_t& version) const {
  const auto follows = [&](uint32_t expected) {
    uint32_t word = 0;
    return reader.Read(word) && word == expected;
  };
  if (!reader.Read(version) || version > ExportVersion || !follows(GetVolumesCount())) return false;
  // The version read from the block picks the kind of check value, and the volumes must stand in
  // the order they had at the export.
  for (const auto& volume : _volumes)
    if (!follows(volume->ComputeCheckValue(version))) return false;
  return version == 0 || (follows(_method) && (_method == FullScreenMethod || follows(_depth)));
}

uint32_t Letter::GetDataSize() const {
  // Nothing is computed here: the size is 0 until GetData or ImportData has filled _octrees.
  return GetBlockSize(_octrees.get(), 0);
}

bool Letter::ExportData(unsigned char* out) const {
  if (!out || GetDataSize() == 0) return false;
  QORVisBlockWriter writer(out);
  _ExportHeader(writer);
  WriteData(writer, *_octrees);
  return true;
}

bool Letter::ImportData(const unsigned char* data, uint32_t size) {
  QORVisBlockReader reader(data, size);
  uint32_t version;
  if (_method == FullScreenMethod || !_ImportAndCheckHeader(reader, version)) return false;
  QORHolder<const Data> imported = ReadData(reader);
  const QORVisClipVolOctreeDataComputer* const octrees = imported ? imported->GetOctree() : nullptr;
  if (!octrees || (octrees->IsSignedDistances() && _method != DistanceFieldMethod)) return false;
  // The data must be what its header says.
  const auto isOf = [](const QORVisClippingVolumeAdditionalData& mesh, const auto& volume) {
    return mesh.GetVertices().size() == volume->GetVerticesCount() &&
           mesh.GetTriangles().size() == volume->GetTrianglesCount();
  };
  const auto hasDepth = [&](const QORVisClippingVolumeOctree& octree) { return octree.Depth() == _depth; };
  // Meshes are compared in order and by their counts; the check values in the header speak for the
  // content.
  if (!std::ranges::equal(octrees->GetVolumes(), _volumes, isOf) ||
      (version > 0 && !std::ranges::all_of(octrees->GetOctrees(), hasDepth)))
    return false;
  // This comes last, so a refused block leaves the present octrees in place.
  _octrees = std::move(imported);
  return true;
}

const Letter::SavedCylindricView* Letter::FindViewToExport(const QORMathDirectionf& axis) const {
  bool found;
  // ChooseView is called directly, so that asking for a size or exporting makes no view older.
  const size_t index = ChooseView(axis, found);
  return found && _method == FullScreenMethod ? &_views[index] : nullptr;
}

uint32_t Letter::GetCylindricViewDataSize(const QORMathDirectionf& axis) const {
  const SavedCylindricView* const view = FindViewToExport(axis);
  return view ? GetBlockSize(view->data.get(), ViewSize) : 0;
}

bool Letter::ExportCylindricViewData(const QORMathDirectionf& axis, unsigned char* out) const {
  if (!out || GetCylindricViewDataSize(axis) == 0) return false;
  const SavedCylindricView& view = *FindViewToExport(axis);
  QORVisBlockWriter writer(out);
  _ExportHeader(writer);
  // The saved directions go out, not the requested axis, which may be the opposite one.
  writer.Write(CheckView(view.axis, view.up), view.axis, view.up);
  WriteData(writer, *view.data);
  return true;
}

bool Letter::ImportCylindricViewData(const QORMathDirectionf& axis, const unsigned char* data,
                                     uint32_t size) {
  QORVisBlockReader reader(data, size);
  uint32_t version, check;
  SavedCylindricView view;
  if (_method != FullScreenMethod || !_ImportAndCheckHeader(reader, version) ||
      !reader.Read(check, view.axis, view.up) || !IsSameAxis(view.axis, axis) ||
      check != CheckView(view.axis, view.up))
    return false;
  view.data = ReadData(reader);
  if (!view.data || !view.data->GetFullScreen()) return false;
  bool found;
  // The block was read into a local view, so a refused one changes no slot. An accepted one
  // replaces the view along the axis, if there is one.
  _views[ChooseView(axis, found)] = std::move(view);
  return true;
}

void Letter::Push(QORRepRender& render, QORVisFiltersStack&) {
  if (!_volumes.empty()) render.AddClippingVolumes(this);
}

void Letter::Pop(QORRepRender& render, QORVisFiltersStack&) {
  if (!_volumes.empty()) render.RemoveClippingVolumes(this);
}

void Letter::Visit(VisSGFilterVisitor& visitor) const {
  visitor.BeginClippingVolumes(GetID(), _method, _direction, GetData());
  visitor.SetClippingDescription(VisSGFilterVisitor::ClippingVolumes, _flags);
  for (const auto& volume : _volumes) visitor.VisitClippingVolume(volume.get());
  visitor.EndClippingVolumes();
}
