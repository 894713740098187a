/*
 * Draws the outline of a plane that keeps its size on the screen. The object stores only the
 * origin, two directions, a length and a mode: GetOutline makes points from them for both drawing
 * and culling, and a mesh primitive is built or read out on request instead of being kept.
 */
#include "primitives/QOR3DFixedPlanGP.h"

#include "System/QORNewOrThrow.h"
#include "base/QORVizMetaClass.h"
#include "mesh/QORViz3DFixedPlan.h"
#include "mesh/QORViz3DLine.h"
#include "primitives/QORIGPVisitor.h"
#include "primitives/QORWorldScalePause.h"
#include "render/QORRepRender.h"
#include "stream/QORStreamer.h"

QORImplementClass(QOR3DFixedPlanGP, QORDynamicGP);

namespace {

constexpr unsigned char FixedPlanTag = 86;
constexpr int VisuModeVersion = 1100910;
// From here on the geometry is written only in streams with light data.
constexpr int LightDataVersion = 1101410;

}  // namespace

QOR3DFixedPlanGP::QOR3DFixedPlanGP(const QORMathPointf& origin, const QORMathDirectionf& first,
                                   const QORMathDirectionf& second, float length)
    : _origin(origin), _first(first + second), _second(first - second), _length(length) {}

QOR3DFixedPlanGP::~QOR3DFixedPlanGP() = default;

void QOR3DFixedPlanGP::Get(QORMathPointf& origin, QORMathDirectionf& first, QORMathDirectionf& second) const {
  origin = _origin;
  first = _first;
  second = _second;
}

const QORVizMetaClass& QOR3DFixedPlanGP::MetaClass() const {
  return QORVizMetaFixedPlan;
}

void QOR3DFixedPlanGP::Visit(QORIGPVisitor& visitor) const {
  visitor.Visit3DFixedPlanGP(*this);
}

int QOR3DFixedPlanGP::GetOutline(const QORRender& render, QORMathPointf points[5]) const {
  // Half the length in model units at the origin: a ratio of 0.2 and a length of 30 give 3 to each
  // side.
  const float half = render.GetMMFromModelRatio(_origin) * _length * 0.5f;
  return QORViz3DFixedPlan::GetOutline(_origin, half * _first, half * _second, _visuMode == 1, points);
}

void QOR3DFixedPlanGP::ImmediateDraw(QORRender& render, const QORViewpoint*, const QORViewport*) {
  const QORWorldScalePause pause(render, _origin);
  if (!pause.GetRender()) return;
  QORMathPointf points[5];
  const int count = GetOutline(*pause.GetRender(), points);
  pause.GetRender()->ImmediateDraw3DPolyline(&points[0].x, count, TessNone);
}

int QOR3DFixedPlanGP::DetailCulling(QORRender* render) {
  // Only these look at single points.
  if (!render || !render->GetMetaObject()->IsAKindOf(QORRepRender::MetaObject())) return render != nullptr;
  QORMathPointf points[5];
  // The outline is computed as for drawing, so the test follows the scale of this render.
  const int count = GetOutline(*render, points);
  return QORViz3DLine::IsInReach(render, &points[0].x, static_cast<unsigned>(count), QORLineOpen);
}

QORVizPrimitive* QOR3DFixedPlanGP::GetVizPrimitive(int& owned) const {
  // The primitive is new for each call, so changes to it reach this object only through
  // SetVizPrimitive.
  owned = 1;
  return QORNewOrThrow<QORViz3DFixedPlan>(_origin, _first, _second, _length, _visuMode);
}

void QOR3DFixedPlanGP::SetVizPrimitive(QORVizPrimitive* primitive, int keep) {
  if (!primitive) return;
  // The caller must pass a fixed plan, as the cast isn't checked. The values are copied out, so
  // the primitive can be released at once unless the caller keeps it.
  static_cast<const QORViz3DFixedPlan*>(primitive)->Get(_origin, _first, _second, _visuMode, _length);
  if (!keep) primitive->Release();
}

void QOR3DFixedPlanGP::Stream(QORStreamer& streamer, int writeTag) {
  if (writeTag) streamer.WriteUChar(FixedPlanTag);
  QORDynamicGP::Stream(streamer, 0);
  const int version = streamer.GetCurrentVersion();
  // Older versions get the geometry in any case.
  if (version >= LightDataVersion && !streamer.LightDataStreaming()) return;
  for (const float* const vector : {&_origin.x, &_first.x, &_second.x}) streamer.WriteFloat(vector, 3);
  streamer.WriteFloat(_length);
  // Written as 0 or 1, so a mode of 2 comes back as 1.
  if (version >= VisuModeVersion) streamer.WriteUChar(_visuMode != 0);
}

void QOR3DFixedPlanGP::UnStream(QORStreamer& streamer) {
  QORDynamicGP::UnStream(streamer);
  if (!streamer.LightDataStreaming()) return;
  for (float* const vector : {&_origin.x, &_first.x, &_second.x}) streamer.ReadFloat(vector, 3);
  streamer.ReadFloat(_length);
  // Older streams end here, and _visuMode keeps the value it had.
  if (streamer.GetCurrentVersion() < VisuModeVersion) return;
  unsigned char visuMode;
  streamer.ReadUChar(visuMode);
  _visuMode = visuMode;
}
