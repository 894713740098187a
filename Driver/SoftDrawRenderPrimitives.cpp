// How the render takes primitives.

#include <algorithm>
#include <typeinfo>

#include "SoftDrawQueue.h"
#include "SoftDrawRender.h"
#include "SoftEdgeIndices.h"
#include "SoftEffect.h"
#include "SoftLineDrawing.h"
#include "SoftSupport.h"
#include "SoftTessellation.h"
#include "drawinfo/vIVertexAssembly.h"
#include "materials/QORGraphicMaterial.h"
#include "mesh/QORViz3DEdge.h"
#include "mesh/QORViz3DFace.h"
#include "mesh/QORViz3DLine.h"
#include "mesh/QORViz3DMarker.h"
#include "mesh/QORVizIndexed3DMarker.h"
#include "mesh/QORVizPrimitiveSet.h"
#include "mesh/QORVizVertexBuffer.h"
#include "primitives/QOR3DAnnotationTextGP.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DImagePixelGP.h"
#include "primitives/QOR3DIndexedLineGP.h"
#include "primitives/QOR3DPlanarFaceGP.h"
#include "primitives/QORCharacterFont.h"
#include "primitives/QORVizVoxelGP.h"
#include "shapes/QOR3DCurvedPipeGP.h"
#include "shapes/QOR3DCylinderGP.h"
#include "twod/QOR2DPolygonGP.h"
#include "viewpoint/QOR3DViewpoint.h"

// Faces.

// Most faces are never looked at. A hidden one may still bound a cap that shows.
void SoftDrawRender::DrawFace(const void* record, const QORVizVertexBuffer* buffer, auto&& getFace) {
  // Prepare runs before the test for a missing buffer, so a face without vertices still brings the
  // model and the look up to date.
  Prepare();
  if (!buffer) return;
  // A face counts as capped when caps are being gathered and its vertices may meet them. It then
  // has to be handed to _caps even if it is hidden in the picture.
  const bool isCapped =
      _caps.IsGathering() && _caps.MayMeet(buffer->GetVerticesReadOnly(), buffer->GetNumberOfVertices());
  // What isn't in the list itself may soon be gone.
  const bool canWait = record == _record;
  // A face that can wait isn't tested here but goes to the queue untested. One that can't wait is
  // drawn before this method returns, so the test comes now.
  const bool isHidden = !canWait && _geometry.IsHidden(*buffer, false);
  if (isHidden && !isCapped) return;
  // getFace comes after the test because it may have to make the primitive, as it does for
  // DrawBoundingGP. A hidden face that bounds no cap is spared that.
  const QORViz3DFace* const face = getFace();
  QORViz3DFaceView view;
  // The view is read if the caps need it or the face is drawn at once. A face that merely waits
  // goes to the queue without it. If GetView fails, the face is left out of both the caps and the
  // picture.
  if (!face || ((isCapped || !canWait) && !face->GetView(view))) return;
  if (isCapped) {
    _caps.AddLastingFace(buffer->GetVerticesReadOnly(), buffer->GetNumberOfVertices(), view);
    // The caps have just been given the buffer's own vertices. When these may go after the call,
    // the faces must be read before returning.
    if (!canWait) _caps.ReadFaces();
  }
  // The queue takes the shader as it is returned, while the direct call borrows a bare pointer
  // from a temporary that lives until the end of that statement. Don't split the statement without
  // keeping the shader in a variable.
  if (canWait)
    _queue.AddFace(*buffer, *face, _shading.GetShader(buffer));
  else if (!isHidden)
    _geometry.DrawFace(*buffer, view, _shading.GetShader(buffer).get());
}

// Draws a gp through the primitive it gives out. The gp itself serves as the record, since the
// display list points to it and not to the primitive. If DrawFace returns before calling getFace,
// owned stays 0 and primitive null, and there is nothing to release.
void SoftDrawRender::DrawBoundingGP(const QOR3DBoundingGP& gp) {
  int owned = 0;
  QORVizPrimitive* primitive = nullptr;
  DrawFace(&gp, gp.GetVertexBuffer(),
           [&] { return static_cast<const QORViz3DFace*>(primitive = gp.GetVizPrimitive(owned)); });
  if (!owned) return;
  // The face may still wait in the queue or with the caps, so what waits is finished before our
  // reference goes. Released first, the primitive could be gone when it is read.
  FinishWaiting();
  primitive->Release();
}

void SoftDrawRender::Draw3DFace(QOR3DFaceGP& gp) {
  DrawBoundingGP(gp);
}
void SoftDrawRender::Draw3DPlanarFace(QOR3DPlanarFaceGP& gp) {
  DrawBoundingGP(gp);
}

// A face with a vertex buffer of its own is drawn from that one, otherwise from the current
// buffer. If there is neither, DrawFace gets null and draws nothing.
void SoftDrawRender::DrawQORViz3DFace(QORViz3DFace* face) {
  const QORVizVertexBuffer* const own = face->HasVertexBuffer() ? face->GetVertexBuffer() : nullptr;
  DrawFace(face, own ? own : GetCurrentVertexBuffer(), [face] { return face; });
}

void SoftDrawRender::Draw3DCylinder(QOR3DCylinderGP& gp, int) {
  Prepare();
  // The second argument tells the tubes whether the gp is what the list's record points to, the
  // same test by which DrawFace decides whether a face can wait.
  _tubes.Draw(gp, &gp == _record);
}

void SoftDrawRender::Draw3DCurvedPipe(QOR3DCurvedPipeGP& gp) {
  Prepare();
  _tubes.Draw(gp, &gp == _record);
}

void SoftDrawRender::ImmediateDrawTriangle(float* a, float* b, float* c) {
  Prepare();
  // The three corners may lie apart in memory, so they are packed into one run of nine floats.
  // That array ends with this call, so the triangle is drawn directly and doesn't go through the
  // queue.
  const float points[] = {a[0], a[1], a[2], b[0], b[1], b[2], c[0], c[1], c[2]};
  const QORViz3DFaceView face = SoftGeometry::GetTriangle();
  _geometry.DrawFace(points, 3, nullptr, 0, face);
  if (_caps.IsGathering()) _caps.AddFace(points, 3, face);
}

// What the list holds as a whole holds its primitives as long.
void SoftDrawRender::DrawPrimitiveSet(QORVizPrimitiveSet* set, QOR3DViewpoint* viewpoint,
                                      QOR3DViewport* viewport) {
  const void* const record = _record;
  for (unsigned i = 0; set && i < set->GetNumberOfPrimitives(); ++i) {
    // A primitive without a buffer in the set keeps the one that is current, which may be that of
    // the primitive before it.
    if (QORVizVertexBuffer* const buffer = set->GetVertexBuffer(i)) SetCurrentVertexBuffer(buffer);
    QORVizPrimitive* const primitive = set->GetPrimitive(i);
    // While a listed set is drawn, _record follows its primitives, so that the comparisons in
    // DrawFace and DrawEdge succeed for them and they can wait. This also holds for a set within a
    // set, and it renews _record after a dynamic primitive has cleared it.
    if (record == set) _record = primitive;
    if (primitive) primitive->Draw(*this, viewpoint, viewport);
  }
  // What follows may still compare itself with the record of the list, so the loop's last value
  // must not stay.
  _record = record;
}

// Lines.

void SoftDrawRender::Draw3DEdge(QOR3DEdgeGP& gp) {
  const QORVizVertexBuffer* const buffer = gp.GetVertexBuffer();
  if (!buffer) return;
  int owned = 0;
  QORViz3DEdge* const edge = gp.GetVizPrimitive(owned);
  if (!edge) return;
  DrawEdge(&gp, *edge, *buffer);
  // DrawEdge may have queued the edge. An edge that we own is released after the queue is
  // finished, so that the queue doesn't read it afterwards.
  if (owned) _queue.Finish(), edge->Release();
}

void SoftDrawRender::DrawQORViz3DEdge(QORViz3DEdge* edge) {
  if (GetCurrentVertexBuffer()) DrawEdge(edge, *edge, *GetCurrentVertexBuffer());
}

// By the depths that the faces have left.
void SoftDrawRender::WatchMark(int count, int kind, auto&& getPoint) {
  constexpr int Step = 4, MostSteps = 256;  // pixels
  const auto look = [&](const float* from, const float* to) {
    SoftRaster::Vertex a, b;
    // A line with a missing end, or with one that can't be projected, adds neither to the whole
    // length nor to what is seen, so it doesn't spoil the proportion between them.
    if (!from || !to || !_geometry.Project(from, a) || !_geometry.Project(to, b)) return;
    const double x = b.x - a.x, y = b.y - a.y,
                 length = std::max(std::abs(x), std::abs(y)) / SoftRaster::Subpixels;
    // The length is that along the longer axis of the screen. A line of 20 pixels gets 20 / 4 + 1
    // = 6 samples, each in the middle of its stretch and worth 3.3 pixels. One of 400 pixels gets
    // 101 samples, and 9 visible ones reach the 32 pixels that are enough.
    const int steps = static_cast<int>(std::min<double>(length / Step, MostSteps)) + 1;
    _markSight.whole += length;
    for (int i = 0; i < steps && !_markSight.IsEnough(); ++i)
      if (_raster.ShowsLine(a, b, _geometry.GetLook().lineStyle, (i + 0.5) / steps))
        _markSight.seen += length / steps;
  };
  // Segments take their points in pairs, other kinds join each point to the next: five points give
  // two segments or four joined lines. Once enough is seen the loop stops and the whole length
  // stays incomplete, which does no harm, as ShowsMark doesn't look at it then.
  for (int i = 0; i + 1 < count && !_markSight.IsEnough(); i += kind == QORLineSegments ? 2 : 1)
    look(getPoint(i), getPoint(i + 1));
}

void SoftDrawRender::DrawEdge(const void* record, const QORViz3DEdge& edge,
                              const QORVizVertexBuffer& buffer) {
  if (edge.IsSeam()) return;
  Prepare();
  // While a mark is watched even a listed edge takes the way through AddLine, because WatchMark
  // has to see its points now. Otherwise a listed edge goes to the queue without a test here, and
  // another one is first tested for being hidden.
  if (record == _record && !_watchesMark)
    _queue.AddEdge(buffer, SoftEdgeIndices(edge));
  else if (!_geometry.IsHidden(buffer, true))
    AddLine(SoftEdgeIndices(edge), QORLineOpen, buffer.GetVerticesReadOnly(), buffer.GetNumberOfVertices());
}

void SoftDrawRender::AddLine(const SoftEdgeIndices& indices, int kind, const float* points, size_t count) {
  if (!points) return;
  const auto getPoint = [&](int i) {
    const size_t vertex = indices(i);
    // An index beyond the vertices gives null instead of an address outside the buffer. Callers of
    // getPoint must reckon with that; WatchMark skips such lines.
    return vertex < count ? points + 3 * vertex : nullptr;
  };
  if (_watchesMark) WatchMark(indices.count, kind, getPoint);
  _queue.AddLine(indices.count, kind, getPoint);
}

void SoftDrawRender::Draw3DIndexedLine(QOR3DIndexedLineGP& gp) {
  float* points;
  unsigned pointCount;
  gp.GetVertices(points, pointCount);
  Prepare();
  AddLine(SoftEdgeIndices(gp), gp.GetLineType(), points, pointCount);
}

void SoftDrawRender::DrawQORViz3DLine(QORViz3DLine* line) {
  const float* points;
  unsigned count, type;
  line->GetReadOnly(&points, &count, &type);
  ImmediateDraw3DLine(points, static_cast<int>(count), static_cast<int>(type), TessNone);
}

void SoftDrawRender::ImmediateDraw3DLine(const float* points, int count, int kind, TessFlag) {
  Prepare();
  const auto getPoint = [points](int i) { return points + 3 * i; };
  if (_watchesMark && points) WatchMark(count, kind, getPoint);
  // Without points the count becomes 0, so that there is no point to ask for and getPoint doesn't
  // reckon from null.
  _queue.AddLine(points ? count : 0, kind, getPoint);
}

// Draw information.

SoftStreams::Measure SoftDrawRender::GetMeasure() {
  // The ratio is taken where the point stands in the world, then divided by the scaling to hold
  // for lengths before the matrix: a ratio of 6 under a matrix that scales by 2 gives 3. The
  // function refers to this render and must not outlive it.
  return [this, model = QOR4x4Matrix(&_models.back().m[0][0])](const float* point) {
    return GetMMFromModelRatio(QORMathPointf(model * QORMathPoint(point[0], point[1], point[2]))) /
           model.GetScaling();
  };
}

void SoftDrawRender::SetVertexAssembly(const vIVertexAssembly* assembly) {
  const bool hasFixedSize = assembly && assembly->HasShaderOption(vShader_FixedSize);
  _streams.SetAssembly(assembly, hasFixedSize ? GetMeasure() : nullptr);
  // Only an assembly with back colours is remembered here, and PushSimpleDraw takes its longer way
  // for that kind alone. Null or another assembly clears the last one.
  _assembly = assembly && assembly->HasShaderOption(vShader_BackColors) ? assembly : nullptr;
  // The assembly counts as listed if a list with records is under replay and no immediate
  // primitive is drawing itself, for what such a primitive sets isn't held by the list.
  _isAssemblyListed = _recordCount != 0 && _movedViewDepth == 0;
}

void SoftDrawRender::PushSimpleDraw(const vIndexBufferRange& range) {
  if (!_assembly) return DrawRange(range);
  // The geometry needs the current matrix before _planeSigns is asked which colour applies. The
  // full Prepare has to wait until that colour is known, as it passes the look on.
  PrepareModel();
  const SoftStreams::Measure measure = _assembly->HasShaderOption(vShader_FixedSize) ? GetMeasure() : nullptr;
  float front[4];
  std::ranges::copy(_look.color, front);
  // GetBackColor may overwrite the colour in _look, so the front colour was saved before. The flag
  // makes Prepare below pass the new colour on.
  if (_planeSigns.GetBackColor(*_assembly, measure, _look.color)) _lookChanged = true;
  Prepare();
  if (_assembly->HasShaderOption(vShader_ArrowText))
    _planeSigns.DrawText(*_assembly, _streams.GetIndices(range), measure, _look.GetColor());
  else
    DrawRange(range);
  // The sign's colour must not leak into what follows. The saved one is put back, and the flag
  // makes the next Prepare hand it to the geometry.
  std::ranges::copy(front, _look.color);
  _lookChanged = true;
}

// Signs have a colour for each side, which is current already.
void SoftDrawRender::DrawRange(const vIndexBufferRange& range) {
  Prepare();
  // Colours of the vertices are left aside for signs. The pointer made from them below owns
  // nothing: it refers to the colours in _streams, or is null, and mustn't be kept beyond this
  // call.
  const bool showsOwnColors = !_assembly && _streams.GetColors().bytes && _look.showsOwnColors;
  // The streams hold them.
  const SoftVertexColors::Colors colors(SoftVertexColors::Colors(),
                                        showsOwnColors ? &_streams.GetColors() : nullptr);
  const SoftEffect* const effect = SoftEffect::From(GetMaterialOfEffect());
  // This must come after Prepare, which would otherwise replace the adapted look with the plain
  // one.
  const bool showsEffectColors = SetOwnLook(effect, colors.get());
  if (!_primitives.HasInstances()) {
    DrawRangeOnce(range, colors);
  } else if (!LacksEffect()) {
    // An instance with colours of its own is drawn in these, another one in those of the vertices.
    // Instances stand under matrices of their own, so the model is marked as changed afterwards,
    // or the next primitive could stand where the last instance did.
    _primitives.ForEachInstance(_models.back(), effect, showsEffectColors,
                                [&](const auto& own) { DrawRangeOnce(range, own ? own : colors); });
    _modelChanged = true;
  }
}

void SoftDrawRender::DrawRangeOnce(const vIndexBufferRange& range, const SoftVertexColors::Colors& colors) {
  // Lines and faces go to the streams as a whole. Points are drawn one by one as symbols, each in
  // the colour of its vertex if there are colours, else in that of the look. An index without a
  // point is passed over.
  if (range.primitive != vTopology_Points) {
    const SoftStreams::OwnColors ownColors{colors, GetOwnAlpha(), !IsFlat()};
    return _streams.Draw(range, _shading, _caps, colors ? &ownColors : nullptr, _isAssemblyListed);
  }
  const SoftSymbol::Runs runs = SoftSymbol::GetPoint(_pointType, _pointSize);
  for (const uint32_t index : _streams.GetIndices(range)) {
    const float* const point = _streams.GetPoint(index);
    if (!point) continue;
    const uint32_t color =
        colors ? SoftLanes::ToColor(SoftVertexColors::Get(*colors, index)) : _look.GetColor();
    _sprites.DrawSymbol(point, runs, color, _softSupport.GetBackground());
  }
}

// Markers and pictures.

void SoftDrawRender::DrawQORViz3DMarker(QORViz3DMarker* marker) {
  const float* points;
  int count;
  QORSymbolType symbol;
  marker->GetReadOnly(&points, &count, &symbol);
  ImmediateDraw3DMarker(points, count, symbol);
}

void SoftDrawRender::DrawQORVizIndexed3DMarker(QORVizIndexed3DMarker* marker) {
  const QORVizVertexBuffer* const buffer = GetCurrentVertexBuffer();
  unsigned index;
  QORSymbolType symbol;
  marker->Get(index, &symbol);
  // An index outside the current buffer draws nothing. It is widened before the multiplication so
  // that the offset of a late vertex doesn't overflow 32 bits.
  if (buffer && index < buffer->GetNumberOfVertices())
    ImmediateDraw3DMarker(buffer->GetVerticesReadOnly() + 3 * size_t{index}, 1, symbol);
}

void SoftDrawRender::ImmediateDraw3DMarker(const float* points, int count, QORSymbolType symbol) {
  Prepare();
  _sprites.DrawMarkers(points, count, symbol, _look.GetColor(),
                       static_cast<SoftSupport*>(GetSupport())->GetBackground());
}

void SoftDrawRender::ImmediateDraw3DImagePixel(const float* position, const QORPixelImage* image, int dx,
                                               int dy, int) {
  Prepare();
  if (image) _sprites.DrawImage(position, *image, dx, dy, true, _look.GetColor(), _look.isHighlighted);
}

// Texts.

// They keep their size, in the font by which picking measures them.
void SoftDrawRender::DrawText(const float* position, const QORUnicodeString& text, QORAnchorPoint anchor,
                              float height) {
  const QORCharacterFont* const fonts = GetCharacterFont();
  if (!fonts) return;
  Prepare();
  SoftRaster::Vertex at;
  if (!_geometry.Project(position, at)) return;
  // On a sheet one ratio holds everywhere, while in space the ratio depends on where the text
  // stands. The frame's viewpoint must be set by now.
  const bool isSheet = !_frameViewpoint->Is3D();
  const float pixelSize =
      isSheet ? GetPixelFromModelRatio() : GetPixelFromModelRatio(QORMathPointf(position));
  const int index = fonts->GetAnnotationFontIndex(height, pixelSize);
  if (index != QORCharacterFont::TooSmall)
    return _texts.Draw(text, at, anchor, *fonts, index, _look.GetColor());
  // On a sheet a dash shows that there is something to read.
  if (isSheet && height > 0)
    _sprites.DrawDash(position, height < pixelSize ? 1 : text.GetLengthInChar(), _look.GetColor());
}

void SoftDrawRender::ImmediateDraw3DAnnotationText(const float* position, const QORUnicodeString& text,
                                                   QORAnchorPoint anchor, float height, int) {
  DrawText(position, text, anchor, height);
}

void SoftDrawRender::ImmediateDrawFreeTypeText(const QORFreeTypeTextGP* gp) {
  // The colour is passed along directly, so bringing the model up to date is enough.
  PrepareModel();
  if (gp) _texts.Draw(*gp, _look.color);
}

// 2D elements. Those of a drawing have no depth.

class SoftDrawRender::OnSheet {
 public:
  explicit OnSheet(SoftDrawRender& render) : _geometry(render._geometry) {
    // Holds the geometry on the sheet while it lives, but not for flat elements or when depth
    // isn't tested. The destructor sets false and not the former state, so two of these must not
    // be nested: the inner one would end the outer one early.
    _geometry.SetOnSheet(!render.IsFlat() && render._raster.TestsDepth());
  }
  OnSheet(const OnSheet&) = delete;
  ~OnSheet() { _geometry.SetOnSheet(false); }

 private:
  SoftGeometry& _geometry;
};

// Gives 2D points a height of 0. The result lies in _points, which the next call overwrites, so
// use it before calling again. A negative count is taken as 0.
const float* SoftDrawRender::To3D(const float* points, int count) {
  _points.resize(3 * static_cast<size_t>(std::max(count, 0)));
  for (int i = 0; i < count; ++i) {
    _points[3 * i] = points[2 * i];
    _points[3 * i + 1] = points[2 * i + 1];
    _points[3 * i + 2] = 0;
  }
  return _points.data();
}

void SoftDrawRender::ImmediateDraw2DLine(const float* points, int count, int kind, TessFlag flag) {
  const OnSheet onSheet(*this);
  ImmediateDraw3DLine(To3D(points, count), count, kind, flag);
}

void SoftDrawRender::ImmediateDraw2DMarker(const float* points, int count, QORSymbolType symbol) {
  const OnSheet onSheet(*this);
  ImmediateDraw3DMarker(To3D(points, count), count, symbol);
}

void SoftDrawRender::ImmediateDraw2DImagePixel(const float* position, const QORPixelImage* image, int, int dx,
                                               int dy) {
  const OnSheet onSheet(*this);
  Prepare();
  if (image)
    _sprites.DrawImage(To3D(position, 1), *image, dx, dy, false, _look.GetColor(), _look.isHighlighted);
}

void SoftDrawRender::ImmediateDraw2DAnnotationText(const float* position, const QORUnicodeString& text,
                                                   QORAnchorPoint anchor, float height, int,
                                                   const QORGraphicAttributeSet*,
                                                   const QORGraphicAttributeSet*) {
  const OnSheet onSheet(*this);
  DrawText(To3D(position, 1), text, anchor, height);
}

// Its area would take the tessellator's time in every frame.
void SoftDrawRender::Draw2DPolygon(QOR2DPolygonGP& gp) {
  const float* points;
  int count, fill, primitiveCount;
  const int *kinds, *lengths, *indices;
  gp.Get(&points, &count, &fill, &primitiveCount, &kinds, &lengths, &indices);
  // The base class serves polygons that aren't filled or that already come with primitives. For
  // the others the gp gives its area as triangles.
  if (!fill || primitiveCount > 0) return QORDrawRender::Draw2DPolygon(gp);
  const QOR2DArea::Triangles& area = gp.GetArea();
  // The number of kinds is passed as the number of primitives. As it is above 0,
  // ImmediateDraw2DPolygon takes the triangles as they are and doesn't divide the outline again.
  // An empty area draws nothing.
  if (area.kinds.Size() > 0)
    ImmediateDraw2DPolygon(area.points.GetFloats(), area.points.Size(), fill, area.kinds.Size(),
                           area.kinds.Get(), area.lengths.Get(), area.indices.Get(), TessNone);
}

void SoftDrawRender::ImmediateDraw2DPolygon(const float* points, int count, int fill, int primitiveCount,
                                            const int* kinds, const int* lengths, const int* indices,
                                            TessFlag flag) {
  if (primitiveCount == 0 && !fill) return ImmediateDraw2DLine(points, count, 2, flag);
  Prepare();
  _geometry.SetLit(false);  // a drawing has its own colours, also in space
  if (_look.leavesMarks) _geometry.SetFaceColor(_look.GetColor());
  if (primitiveCount > 0)
    _triangles.Set(points, primitiveCount, kinds, lengths, indices);
  else
    _triangles.Set(points, count);
  AddArea(_look.color[3] < 1, _triangles.points, _triangles.corners);
  // Light and perhaps the face colour were set past _look. Without the flag the next primitive
  // would be drawn with them.
  _lookChanged = true;
}

void SoftDrawRender::AddArea(bool isClear, const auto&... face) {
  const OnSheet onSheet(*this);
  std::optional<SoftRaster::Blending> blending;
  // Blending lasts until the end of this scope and so covers AddFace. It is made last and ends
  // first, while the geometry is still on the sheet.
  if (isClear) blending.emplace(_raster);
  _queue.AddFace(face...);
}

void SoftDrawRender::ImmediateDraw2DQuadStrip(const float* points, int count, const float* colors) {
  constexpr unsigned char Opaque = 255;
  ImmediateDraw2DQuadStrip(points, count, colors, Opaque);
}

void SoftDrawRender::ImmediateDraw2DQuadStrip(const float* points, int count, const float* colors,
                                              const unsigned char& alpha) {
  if (!points || !colors) return;
  Prepare();
  const auto [mesh, shader] =
      SoftAreas::MakeQuadStrip(points, count, colors, static_cast<float>(alpha) / 255);
  // A highlighted strip leaves out its own colours and its alpha: the mesh goes without the
  // shader, unlit and unblended, to show the colour of the highlight. Otherwise an alpha of 128
  // reaches the shader as 128 / 255, about 0.5, and the strip is blended.
  if (!_look.isHighlighted) return AddArea(alpha < 255, mesh, shader);
  _geometry.SetLit(false);
  AddArea(false, mesh);
  _lookChanged = true;
}

// Immediate primitives size themselves by the view: each gets that of the frame, moved to where it stands, as
// display lists may be older.

bool SoftDrawRender::MoveInto(QORMovedView& view) const {
  const SoftMatrix& model = _models.back();
  return view.Move(*_frameViewpoint, _frameViewpoint->GetViewport(), QOR4x4Matrix(&model.m[0][0]),
                   model.GetPlane());
}

// Many stand under one matrix.
bool SoftDrawRender::MoveView() {
  // An immediate primitive that draws another keeps the view it was given, so nothing is moved a
  // second time.
  if (_movedViewDepth != 0 || !_frameViewpoint) return false;
  // The moved view is kept until it is marked stale. If the move fails it stays stale, and the
  // next primitive tries again.
  if (_movedViewIsStale) _movedViewIsStale = !MoveInto(_movedView);
  return !_movedViewIsStale;
}

// The view that a primitive was given stays as it is while the primitive pushes matrices.
void SoftDrawRender::FollowImmediateMatrix() {
  // If a primitive began with 2 matrices on the stack and pushes a third, it gets _innerView; once
  // it is back at 2, it gets _movedView again. That one isn't overwritten meanwhile, as the
  // primitive still holds pointers into it. If the inner move fails, _movedView serves too.
  const bool isBelow = _models.size() != _movedViewDepth && MoveInto(_innerView);
  const QORMovedView& view = isBelow ? _innerView : _movedView;
  ChangeViewpoint(view.viewpoint);
  ChangeViewport(view.viewport);
}

// Sizes on the screen are measured by the part of the picture that the viewpoint fills.
void SoftDrawRender::InMovedView(auto&& draw) {
  const float width = _width, height = _height;
  int x, y, viewWidth, viewHeight;
  _frameViewpoint->GetGLViewport(x, y, viewWidth, viewHeight);
  if (viewWidth >= 1 && viewHeight >= 1)
    SetWidthAndHeight(static_cast<float>(viewWidth), static_cast<float>(viewHeight));
  // The depth must be known before draw runs, because matrices pushed there are compared with it.
  // With at least one matrix on the stack it isn't 0, which stands for no primitive drawing
  // itself.
  _movedViewDepth = _models.size();
  draw();
  _movedViewDepth = 0;
  SetWidthAndHeight(width, height);
}

// They may change the rep or the set that they belong to, but for texts and images, which come in thousands.
void SoftDrawRender::DrawDynamicGP(QORDynamicGP& gp) {
  // The comparison is of exact classes, so one derived from the text or the image also finishes
  // what was borrowed.
  if (typeid(gp) != typeid(QOR3DAnnotationTextGP) && typeid(gp) != typeid(QOR3DImagePixelGP))
    FinishBorrowed();
  _record = nullptr;  // what it draws is not in the list
  if (!MoveView()) return QORDrawRender::DrawDynamicGP(gp);
  InMovedView([&] { DrawDynamicGP(gp, _movedView.viewpoint, _movedView.viewport); });
}

void SoftDrawRender::DrawQORVizDynamicPrimitive(QORVizDynamicPrimitive& primitive) {
  FinishBorrowed();
  _record = nullptr;
  if (!MoveView()) return QORDrawRender::DrawQORVizDynamicPrimitive(primitive);
  InMovedView([&] { DrawQORVizDynamicPrimitive(primitive, _movedView.viewpoint, _movedView.viewport); });
}

// Primitives of the render engine, and trees of cubes.

// Who draws one that isn't in the list itself may fill its buffers anew at once.
void SoftDrawRender::DrawVisPrimitive(VisPrimitive& primitive) {
  QORDrawRender::DrawVisPrimitive(primitive);
  // For a primitive of the list the buffers stay, and what was queued may wait.
  if (&primitive != _record) FinishBorrowed();
}

HRESULT SoftDrawRender::SetVisVerticesDescription(VisVerticesDescription* description) {
  return description && _primitives.SetVertices(*description) ? S_OK : E_FAIL;
}

HRESULT SoftDrawRender::SetVisIndicesDescription(VisIndicesDescription* description) {
  _setIndices = description;
  return S_OK;
}

// Lines and points that aren't among the faces have no effect. Their lists aren't told of every material, so
// the current one may still be that of a part before them.
const QORGraphicMaterial* SoftDrawRender::GetMaterialOfEffect() const {
  return GetCurrentAttribute().GetType() >= QORTypeSkin ? _material : nullptr;
}

// An effect says what the buffer of the instances holds.
bool SoftDrawRender::LacksEffect() const {
  const QORGraphicMaterial* const material = GetMaterialOfEffect();
  return material && !material->IsShader() && material->getShaderMode() != QORNoShader;
}

bool SoftDrawRender::SetOwnLook(const SoftEffect* effect, const VisComponentRun* ownColors) {
  const bool isBuiltIn = !HasFixedColor() && effect && effect->GetBuiltIn() != SoftBuiltIn::None;
  if (!ownColors && !isBuiltIn) return false;
  // Works on a copy, so _look keeps the colour that was set, and the flag below makes the next
  // Prepare bring it back. With vertex colours and no built-in effect, red at alpha 0.5 becomes
  // white at 0.5, which leaves the vertex colours as they are.
  SoftLook look = _look;
  const auto common = isBuiltIn ? effect->GetCommonColor() : std::nullopt;
  const auto own = common.value_or(std::array{1.0f, 1.0f, 1.0f, look.color[3]});
  if (_look.showsOwnColors) std::copy_n(own.begin(), 3, look.color);
  // An alpha that is imposed from above stays, even if the effect has one of its own.
  if (!(GetImposedLook().kinds & QORInheritAlpha)) look.color[3] = own[3];
  if (ownColors && ownColors->dimension == 4) look.hasColorOfTable = false;
  if (isBuiltIn) look.material = nullptr;
  _state.SetLook(look);
  _lookChanged = true;
  return isBuiltIn && _look.showsOwnColors;
}

void SoftDrawRender::EdgeFaces() {
  if (!_look.leavesMarks) return;
  // Call this after Prepare, which would otherwise put the usual face colour back. The flag makes
  // the next Prepare do just that.
  _geometry.SetFaceColor(_lineDrawing.GetMarkWithLine(GetOutlineColor().data()));
  _lookChanged = true;
}

void SoftDrawRender::DrawIndexSet(VisIndicesDescription* indices) {
  if (_primitives.HasInstances() && LacksEffect()) return;
  const SoftEffect* const effect = SoftEffect::From(GetMaterialOfEffect());
  Prepare();
  const bool showsOwnColors = _look.showsOwnColors && _primitives.GetColors().bytes;
  const bool showsEffectColors = SetOwnLook(effect, showsOwnColors ? &_primitives.GetColors() : nullptr);
  EdgeFaces();
  // The cast holds only for a viewpoint in space. On a sheet the depths from 0 to 1 stand in for
  // the near and far planes.
  auto* const viewpoint = _frameViewpoint->Is3D() ? static_cast<QOR3DViewpoint*>(_frameViewpoint) : nullptr;
  _primitives.Draw(_drawType, indices, _models.back(),
                   {showsOwnColors, GetOwnAlpha(), !IsFlat(), _look.GetColor(), _softSupport.GetBackground(),
                    _pointType, _pointSize, effect, showsEffectColors,
                    viewpoint ? viewpoint->GetNearPlane() : 0, viewpoint ? viewpoint->GetFarPlane() : 1});
  _modelChanged |= _primitives.HasInstances();
}

// The cubes of the last level.
void SoftDrawRender::ImmediateDrawVoxelTree(QORVizVoxelGP* gp, const QORMathPointf*, const QORMathDirectionf*,
                                            float) {
  if (!gp || !gp->GetOctree()) return;
  Prepare();
  EdgeFaces();
  const auto watch = [this](const double* center, const double* halfEdges, bool isLast) {
    float corners[6];
    // The entries 0, 4 and 8 are the diagonal of a 3 by 3 matrix, so the cube lies along the axes.
    // A centre at 5 with a half edge of 2 reaches from 3 to 7.
    for (int axis = 0; axis < 3; ++axis) {
      corners[axis] = static_cast<float>(center[axis] - halfEdges[4 * axis]);
      corners[3 + axis] = static_cast<float>(center[axis] + halfEdges[4 * axis]);
    }
    // False keeps the iterator from going into a hidden cube. While caps are gathered hidden cubes
    // are visited too, since they may bound a cap that shows.
    if (!_caps.IsGathering() && _geometry.IsHidden(SoftBox(corners, 2), false)) return false;
    if (isLast) DrawCube(corners);
    return true;
  };
  QORVizOctreeIterator(gp->GetOctree(), nullptr).VisitCubes(watch);
}

void SoftDrawRender::DrawCube(const float* lowestAndHighest) {
  // Corners have a bit for each axis.
  static constexpr uint8_t Sides[] = {0, 4, 6, 2, 1, 3, 7, 5, 0, 1, 5, 4, 2, 6, 7, 3, 0, 2, 3, 1, 4, 5, 7, 6};
  static constexpr unsigned SideLengths[] = {4, 4, 4, 4, 4, 4};
  float points[24];
  // i / 3 is the corner and i % 3 the axis, whose bit picks the lowest or the highest value. For i
  // = 17 that is corner 5 and axis 2: the bit is 1, so entry 5 is taken, the highest z. The first
  // side, 0 4 6 2, has the bit of x clear throughout and so lies at the lowest x.
  for (int i = 0; i < 24; ++i) points[i] = lowestAndHighest[3 * (i / 3 >> i % 3 & 1) + i % 3];
  QORViz3DFaceView face;
  face.packed = true;
  face.indexType = 0;
  face.indices[QORViz3DFaceView::Fans] = Sides;
  face.count[QORViz3DFaceView::Fans] = 6;
  face.lengths[QORViz3DFaceView::Fans] = SideLengths;
  if (_caps.IsGathering()) _caps.AddFace(points, 8, face);
  _geometry.DrawFace(points, 8, nullptr, 0, face, _shading.GetShader(SoftCoordinates()).get());
}
