#include "filters/l_QORVisClippingFilter.h"

#include <algorithm>

#include "bounds/QOR3DBoundingBoxRender.h"
#include "filters/QORVisClippingFilter.h"
#include "picking/QORPickingRender.h"
#include "stream/QORStreamer.h"

namespace {

// First versions with a record, and with flags that tell which kinds of lines are cut. Before, all were.
constexpr int RecordVersion = 1101820;
constexpr int LineFlagsVersion = 210042001;
constexpr uint32_t AllLines = 0x3C;

QORPickingRender* AsPickingRender(QORRepRender& render) {
  return render.GetMetaObject()->IsAKindOf(QORPickingRender::MetaObject())
             ? static_cast<QORPickingRender*>(&render)
             : nullptr;
}

}  // namespace

l_QORVisClippingFilter::~l_QORVisClippingFilter() = default;

void l_QORVisClippingFilter::SetClippingPlane(int count, const float* points, const float* normals,
                                              const int* flags, const int* options, unsigned commonFlags) {
  _planes.count = points && normals ? std::clamp(count, 0, VisClipPlaneDesc::MaxPlanes) : 0;
  for (int i = 0; i < _planes.count; ++i) {
    std::copy_n(points + 3 * i, 3, _planes.points[i]);
    std::copy_n(normals + 3 * i, 3, _planes.normals[i]);
    _planes.flags[i] = commonFlags | (flags ? flags[i] : 0);
    _planes.flags[0] |= _planes.flags[i];  // it stands for the whole set
    _planes.options[i] = options ? options[i] : 0;
    _planes.runIds[i] = -1;
  }
}

void l_QORVisClippingFilter::Push(QORRepRender& render, QORVisFiltersStack&) {
  if (_planes.count == 0) return;
  if (QORPickingRender* const picking = AsPickingRender(render))
    picking->AddClippingPlanes(&_planes, &_envelope);
  else if (render.IsA3DBoundingBoxRender())
    static_cast<QOR3DBoundingBoxRender&>(render).AddClippingPlanes(this);
  else
    render.AddClippingPlanes(reinterpret_cast<float*>(&_planes));
}

void l_QORVisClippingFilter::Pop(QORRepRender& render, QORVisFiltersStack&) {
  if (_planes.count == 0) return;
  if (QORPickingRender* const picking = AsPickingRender(render))
    picking->RemoveClippingPlanes(&_planes, &_envelope);
  else if (render.IsA3DBoundingBoxRender())
    static_cast<QOR3DBoundingBoxRender&>(render).RemoveClippingPlanes(this);
  else
    render.RemoveClippingPlanes(reinterpret_cast<float*>(&_planes));
}

HRESULT l_QORVisClippingFilter::InternalStream(QORStreamer& streamer, int withKind) {
  if (streamer.GetCurrentVersion() < RecordVersion) return E_FAIL;
  if (withKind) streamer.WriteUChar(QORVisClippingFilter::Kind);
  streamer.WriteInt(_planes.count);
  for (int i = 0; i < _planes.count; ++i) streamer.WriteFloat(_planes.points[i], 3);
  for (int i = 0; i < _planes.count; ++i) streamer.WriteFloat(_planes.normals[i], 3);
  for (int i = 0; i < _planes.count; ++i) streamer.WriteLong(static_cast<int>(_planes.flags[i]));
  return S_OK;
}

void l_QORVisClippingFilter::InternalUnStream(QORStreamer& streamer) {
  constexpr unsigned VectorSize = 3 * sizeof(float), FlagsSize = sizeof(uint32_t);
  _planes = {};
  int count;
  streamer.ReadInt(count);
  if (!streamer.CheckCount(count, 2 * VectorSize + FlagsSize) || count == 0) return;
  _planes.count = std::min(count, VisClipPlaneDesc::MaxPlanes);
  const int64_t surplus = count - _planes.count;
  for (int i = 0; i < _planes.count; ++i) streamer.ReadFloat(_planes.points[i], 3);
  streamer.Advance(surplus * VectorSize);
  for (int i = 0; i < _planes.count; ++i) streamer.ReadFloat(_planes.normals[i], 3);
  streamer.Advance(surplus * VectorSize);
  for (int i = 0; i < _planes.count; ++i) streamer.ReadULong(_planes.flags[i]);
  streamer.Advance(surplus * FlagsSize);
  std::fill_n(_planes.runIds, _planes.count, -1);
  if (streamer.GetCurrentVersion() < LineFlagsVersion) _planes.flags[0] |= AllLines;
}
