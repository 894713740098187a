/*
 * Keeps the properties of a construction plane and derives from them the primitive that draws it.
 * ComputePrimitive makes this fallback anew whenever the properties change, after reading a
 * stream, and in Draw when a symbol no longer fits the setting for its length. Drawing and culling
 * are passed to the fallback. Streams hold the properties, not the fallback, except those of old
 * versions, which get the fallback alone. Stream and UnStream must keep the same order of fields
 * and the same version limits.
 */
#include "primitives/QOR3DReferencePlaneGP.h"

#include <algorithm>
#include <cstdlib>
#include <string>
#include <utility>
#include <vector>

#include "primitives/QOR3DFixedPlanGP.h"
#include "primitives/QOR3DLineGP.h"
#include "settings/QORVisualizationSettings.h"
#include "stream/QORStreamer.h"

QORImplementClass(QOR3DReferencePlaneGP, QORGraphicPrimitive);

namespace {

// From the first version the plane has a record of its own, from the second this ends with the
// rendering properties, and from the third also with the auto size bit. The values must rise in
// this order, as later fields follow earlier ones.
constexpr int OwnRecordVersion = 210042200, RenderingVersion = 210042460, AutoSizeVersion = 210042510;

// By so many millimetres the diagonal of the symbol is longer than the setting.
constexpr float SymbolMargin = 5;

struct Plane {
  explicit Plane(const QOR3DReferencePlaneProperties& properties) {
    properties.GetDimensions(origin, width, height);
    properties.GetDirections(first, second);
  }

  QORMathPointf origin;
  QORMathDirectionf first, second;
  float width, height;
};

// As it is drawn: a plane may find its size itself.
Plane GetDrawnPlane(const QOR3DReferencePlaneProperties& properties) {
  // With a range scale factor of 1, a width of 0 becomes 35 * 1.1 = 38.5, and a width of 100
  // becomes 110. The margin thus applies to given sizes too, but only if the plane is both
  // zoomable and auto sized.
  constexpr float AutoSize = 35, AutoMargin = 1.1f;
  Plane plane(properties);
  if (properties.GetAutoSize() && properties.GetZoomable()) {
    for (float* const size : {&plane.width, &plane.height})
      *size = (*size == 0 ? AutoSize * properties.GetRangeScaleFactor() : *size) * AutoMargin;
  }
  return plane;
}

// From the origin to two neighbouring corners of the rectangle.
std::pair<QORMathVectorf, QORMathVectorf> GetCorners(const QOR3DReferencePlaneProperties& properties) {
  const Plane plane = GetDrawnPlane(properties);
  // For a width of 40 and a height of 20, u is 20 long and v is 10, so the corners are (20, 10)
  // and (20, -10) in the plane. The other two are their opposites.
  const QORMathVectorf u = plane.first * (plane.width / 2), v = plane.second * (plane.height / 2);
  return {u + v, u - v};
}

void WriteRendering(QORStreamer& streamer, const QOR3DReferencePlaneRenderingProperties& rendering) {
  void* bytes = nullptr;
  unsigned size = 0;
  // A failed Marshal is written as a length of 0, which ReadRendering takes for default
  // properties, so the stream stays readable.
  if (!rendering.Marshal(bytes, size) || !bytes) size = 0;
  streamer.WriteUInt(size);
  streamer.WriteChar(static_cast<const char*>(bytes), static_cast<int>(size));
  // Marshal hands over memory that the caller must free; free accepts null.
  std::free(bytes);
}

QOR3DReferencePlaneRenderingProperties ReadRendering(QORStreamer& streamer) {
  QOR3DReferencePlaneRenderingProperties rendering;
  int size;
  streamer.ReadInt(size);
  // The count comes from the stream and is checked before memory is taken for it.
  if (size == 0 || !streamer.CheckCount(size, 1)) return rendering;
  std::vector<char> bytes(static_cast<size_t>(size));
  streamer.ReadChar(bytes.data(), size);
  rendering.UnMarshal(bytes.data(), static_cast<unsigned>(size));
  return rendering;
}

QORUnicodeString ReadLabel(QORStreamer& streamer) {
  QORUnicodeString label;
  int count;
  streamer.ReadLong(count);
  // The count is in 16 bit units, not bytes, so the check gets the size of one unit. An empty
  // label has no units after its count.
  if (count == 0 || !streamer.CheckCount(count, sizeof(char16_t))) return label;
  std::u16string units(static_cast<size_t>(count), u'\0');
  streamer.ReadShort(reinterpret_cast<short*>(units.data()), count);
  label.BuildFromUCChar(units.data(), count);
  return label;
}

}  // namespace

QOR3DReferencePlaneGP::QOR3DReferencePlaneGP(const QOR3DReferencePlaneProperties& properties)
    : _properties(properties) {
  ComputePrimitive();
}

// The copy shares the fallback and holds a reference of its own, which GetFallbackGP adds. When
// one of the two computes a new fallback, the other keeps the old one.
QOR3DReferencePlaneGP::QOR3DReferencePlaneGP(const QOR3DReferencePlaneGP& source)
    : QORGraphicPrimitive(source),
      _axisSystemLength(source._axisSystemLength),
      _properties(source._properties),
      _fallback(source.GetFallbackGP()) {}

QOR3DReferencePlaneGP::~QOR3DReferencePlaneGP() {
  Destroy(_fallback);
}

QORGraphicPrimitive* QOR3DReferencePlaneGP::GetFallbackGP() const {
  if (_fallback) _fallback->AddRef();
  return _fallback;
}

void QOR3DReferencePlaneGP::SetReferencePlaneProperties(const QOR3DReferencePlaneProperties& properties) {
  // The exchange stores the new properties first and compares the old ones after, so
  // ComputePrimitive already sees the new values. Equal properties keep the fallback.
  if (std::exchange(_properties, properties) != properties) ComputePrimitive();
}

void QOR3DReferencePlaneGP::ComputePrimitive() {
  // The pointer is null before the old fallback goes, so it never refers to something already
  // given up.
  Destroy(std::exchange(_fallback, nullptr));
  _axisSystemLength = QORGetAxisSystemLength();
  const Plane plane(_properties);
  if (_properties.GetZoomable()) {
    const auto [a, b] = GetCorners(_properties);
    // In this order the points run round the rectangle: (20, 10), (20, -10), (-20, -10), (-20,
    // 10). Swapping two would draw crossing lines. The array is local, hence the copying of
    // points.
    const QORMathPointf corners[] = {plane.origin + a, plane.origin + b, plane.origin - a, plane.origin - b};
    _fallback = new QOR3DLineGP(&corners[0].x, 4, QORCopyPoints, QORLineClosed);
  } else {
    _fallback = new QOR3DFixedPlanGP(plane.origin, plane.first, plane.second,
                                     static_cast<float>(_axisSystemLength) + SymbolMargin);
  }
}

void QOR3DReferencePlaneGP::GetBoundingSphere(QOR3DBoundingSphere& sphere) const {
  const QORMathPointf origin = Plane(_properties).origin;
  if (_properties.GetZoomable()) {
    const auto [a, b] = GetCorners(_properties);
    // The two diagonals differ in length if the directions aren't perpendicular, so the longer one
    // counts.
    sphere = QOR3DBoundingSphere(origin, std::max(a.Norm(), b.Norm()));
  } else {
    // Takes the setting as it is now, not the remembered one, since Draw will rebuild the symbol
    // for it. A length of 10 gives max(11, 7.5) = 11, and a length of 1 gives max(2, 3) = 3.
    const auto length = static_cast<float>(QORGetAxisSystemLength());
    sphere = QOR3DBoundingSphere(origin, 0, std::max(length + 1, (length + SymbolMargin) / 2));
  }
}

void QOR3DReferencePlaneGP::Draw(QORRender& render) {
  // A rectangle doesn't depend on the setting, so only the symbol is made anew.
  if (!_properties.GetZoomable() && _axisSystemLength != QORGetAxisSystemLength()) ComputePrimitive();
  if (_fallback) _fallback->Draw(render);
}

int QOR3DReferencePlaneGP::DetailCulling(QORRender* render) {
  return _fallback ? _fallback->DetailCulling(render) : 1;
}

void QOR3DReferencePlaneGP::Stream(QORStreamer& streamer, int writeTag) {
  const int version = streamer.GetCurrentVersion();
  if (version < OwnRecordVersion) {
    if (!writeTag || !_fallback) return;
    // The fallback borrows the id of this plane while it is written, and gets 0 again afterwards.
    _fallback->SetZRWId(GetZRWId());
    _fallback->Stream(streamer, writeTag);
    return _fallback->SetZRWId(0);
  }
  if (writeTag) streamer.WriteUChar(Tag);
  // The 0 keeps the base from writing a second tag.
  QORGraphicPrimitive::Stream(streamer, 0);
  if (!streamer.LightDataStreaming()) return;
  // Older readers know no auto size, so they get the computed size, such as 38.5 for a width of 0.
  // Newer ones get the raw size and the bit.
  const Plane plane = version < AutoSizeVersion ? GetDrawnPlane(_properties) : Plane(_properties);
  const QORUnicodeString& label = _properties.GetLabel();
  streamer.WriteBoolean(_properties.GetZoomable() != 0);
  streamer.WriteFloat(&plane.origin.x, 3);
  streamer.WriteFloat(&plane.first.x, 3);
  streamer.WriteFloat(plane.width);
  streamer.WriteFloat(&plane.second.x, 3);
  streamer.WriteFloat(plane.height);
  streamer.WriteLong(label.GetLengthInChar());
  streamer.WriteShort(reinterpret_cast<const short*>(label.ConvertToUCChar()), label.GetLengthInChar());
  if (version >= RenderingVersion) WriteRendering(streamer, _properties.GetRenderingProperties());
  if (version >= AutoSizeVersion) streamer.WriteBit(_properties.GetAutoSize());
}

void QOR3DReferencePlaneGP::UnStream(QORStreamer& streamer) {
  QORGraphicPrimitive::UnStream(streamer);
  if (!streamer.LightDataStreaming()) return;
  // Starts from the present properties, and the reads below overwrite all five values in the order
  // in which Stream wrote them.
  Plane plane(_properties);
  unsigned char zoomable;
  streamer.ReadUChar(zoomable);
  streamer.ReadFloat(&plane.origin.x, 3);
  streamer.ReadFloat(&plane.first.x, 3);
  streamer.ReadFloat(plane.width);
  streamer.ReadFloat(&plane.second.x, 3);
  streamer.ReadFloat(plane.height);
  _properties.SetZoomable(zoomable == 1);
  _properties.SetDirections(plane.first, plane.second);
  _properties.SetDimensions(plane.origin, plane.width, plane.height);
  _properties.SetLabel(ReadLabel(streamer));
  if (streamer.GetCurrentVersion() >= RenderingVersion)
    _properties.SetRenderingProperties(ReadRendering(streamer));
  if (streamer.GetCurrentVersion() >= AutoSizeVersion) _properties.SetAutoSize(streamer.ReadBit());
  // Must come last, as the fallback depends on the size, the directions and the auto size flag
  // read above.
  ComputePrimitive();
}
