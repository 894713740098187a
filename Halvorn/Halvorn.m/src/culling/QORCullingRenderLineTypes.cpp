// 2D lines, whose type may be a symbol: then the outlines of its copies are recorded in their place.

#include <algorithm>
#include <cmath>

#include "System/QORFiles.h"
#include "System/QORGetEnv.h"
#include "System/QORHolder.h"
#include "System/QORMutex.h"
#include "System/QORReportsAfterLock.h"
#include "base/QORVizDisplayContext.h"
#include "culling/QORCullingRender.h"
#include "culling/QORDisplayList.h"
#include "fonts/QORFontFunctions.h"
#include "geometry/QOR2DViewport.h"
#include "geometry/QOR3DViewport.h"
#include "geometry/QOR3x3Matrix.h"
#include "settings/QORLinetypeRepository.h"
#include "support/QORSupport.h"
#include "twod/QOR2DArcEllipseGP.h"
#include "twod/QOR2DGeometricTextGP.h"
#include "twod/QOR2DLineGP.h"
#include "twod/QOR2DPolygonGP.h"
#include "twod/Vis2DLineTypeApplier.h"
#include "twod/Vis2DLineTypeServices.h"

using Code = QORDLOpcode;

namespace {

// A display context may have a font file of its own.
QORFont* GetLineTypeFont(const QORVizDisplayContext* context) {
  QORUnicodeString name, directory, path;
  if (context) context->GetLineTypeFontName(name, directory);
  // A directory of at most one character counts as none, and a path that can't be put together is
  // dropped as well.
  if (directory.GetLengthInChar() <= 1 || QORMakePath(directory, name, path) != 0) path = "";
  QORFont* font;
  QORFontGetLineTypeFont(path, font);
  return font;
}

// The part of an endless line on which symbols of this size may be seen. They are counted from its lower end,
// so that they stay where they are when the view moves.
QORHolder<QOR2DLineGP> GetFiniteLineByClipping(const QOR2DLineGP& line, const QOR3DViewport& view,
                                               double width, double height) {
  const float* points;
  int count, kind;
  line.Get(&points, &count, &kind);
  QORMathPoint from(points[0], points[1], 0), to(points[2], points[3], 0);
  // The ends are put in ascending order, by x or, on a vertical line, by y. Symbols are then
  // counted from the same end whichever way the line was given.
  if (from.x != to.x ? from.x > to.x : from.y > to.y) std::swap(from, to);
  QORMathVector along = to - from;
  along *= 1 / along.Norm();
  const QORMathVector aside = QORMathVector(-along.y, along.x, 0) * (height / 2);
  double first = INFINITY, last = -INFINITY;
  // The line is clipped three times, in the middle and half a symbol to either side, because
  // symbols may reach into the view when the line itself runs just outside it.
  for (const int side : {-1, 0, 1}) {
    QORMathPoint a = from + aside * side, b = to + aside * side;
    if (!view.ClipSegment(a, b)) continue;
    first = std::min(first, (a - from) * along);
    last = std::max(last, (b - from) * along);
  }
  // If no side was visible, first is still infinite and last minus infinity; the empty holder
  // tells RecordSymbols to draw nothing.
  if (!(first <= last)) return {};
  // Both ends fall on whole symbols. With a width of 5 and a visible part from 12 to 31, first
  // becomes 10 and last 10 + (4 + 2) * 5 = 40, which covers the end with some to spare.
  first = std::floor(first / width) * width;
  last = first + (std::floor((last - first) / width) + 2) * width;
  const QORMathPoint start = from + along * first, end = from + along * last;
  const float visible[] = {static_cast<float>(start.x), static_cast<float>(start.y),
                           static_cast<float>(end.x), static_cast<float>(end.y)};
  return QORHolder<QOR2DLineGP>(new QOR2DLineGP(visible, 2, QORCopyPoints, QORLineOpen));
}

}  // namespace

// Returns 0 for a line type without a symbol, which callers take as "record the primitive itself".
char16_t QORCullingRender::GetLineSymbol() const {
  constexpr int NoTable = 63, Symbols = 2;
  const int lineType = static_cast<int>(GetShownAttribute(GetCurrentAttribute()).GetLineType());
  if (lineType == NoTable) return 0;
  unsigned short pattern, ratio, type;
  QORGetLinetype(lineType, &pattern, &ratio, &type, GetSupport()->GetDisplayContext());
  // The pattern is a character only for this type of line; for others it mustn't be used as one.
  return type == Symbols ? pattern : 0;
}

float QORCullingRender::GetLineSymbolHeight() const {
  constexpr float Height = 4, SmallestScale = 0x1p-23f;
  const QOR4x4Matrix* const top = GetTopMatrix();
  if (!top) return Height;
  QORMathVectorf u, v, w;
  QORMathPointf origin;
  top->GetComponents(u, v, w, origin);
  const float scale = QOR3x3Matrix(QORMathVector2Df(u.x, u.y), QORMathVector2Df(v.x, v.y),
                                   QORMathPoint2Df(origin.x, origin.y))
                          .GetScaling();
  // Dividing by the scale cancels what the matrix does to the height: under a scale of 2 symbols
  // are made 2 high and appear as 4. A scale near 0 would make them boundless, so it is ignored.
  return scale > SmallestScale ? Height / scale : Height;
}

void QORCullingRender::Draw2DLine(QOR2DLineGP& gp) {
  if (Has(NoLineicElements)) return;
  const char16_t symbol = Records() ? GetLineSymbol() : 0;
  symbol ? RecordSymbols(gp, symbol) : Record(&gp, Code::Line2D);
}

void QORCullingRender::RecordSymbols(const QOR2DLineGP& gp, char16_t symbol) {
  QOR2DLineGP* symbols = nullptr;
  {
    // The lock covers the font from its lookup to the last use; the recording below does without
    // it.
    const QORReportingLock lock(s_MutexForQORFont);  // symbols are letters, too
    QORFont* const font = GetLineTypeFont(GetSupport()->GetDisplayContext());
    const float height = GetLineSymbolHeight();
    QORHolder<QOR2DLineGP> visiblePart;
    // An endless line would take endless symbols, so it is cut to the view first. That needs the
    // width of one symbol, and thus a font.
    if (font && gp.GetTessStatus(_toleranceScale) == TessInfinite) {
      const QORViewport& viewport = *GetViewport();
      const double width = Vis2DLineTypeApplier(symbol, height, *font, _toleranceScale).GetWidth();
      visiblePart = GetFiniteLineByClipping(gp,
                                            viewport.Is3D()
                                                ? static_cast<const QOR3DViewport&>(viewport)
                                                : QOR3DViewport(static_cast<const QOR2DViewport&>(viewport)),
                                            width, height);
      if (!visiblePart) return;
    }
    Vis2DLineTypeServices::Apply2DLineType(visiblePart ? *visiblePart : gp, symbol, height, font, symbols,
                                           _toleranceScale);
  }
  static const bool isCaptured = QORGetEnv("Stream_Vis2DLineType_Input") != nullptr;
  if (isCaptured) Vis2DLineTypeServices::DrawLineWithCaptureRender(*GetSupport());
  // If no outlines came back, the line is recorded as it is.
  Record(symbols ? symbols : &gp, Code::Line2D);
  if (symbols) symbols->Release();  // it lives on until the frame ends
}

void QORCullingRender::Draw2DPolygon(QOR2DPolygonGP& gp) {
  if (gp.IsFilled()) return Record(&gp, Code::Polygon2D);
  if (Has(NoLineicElements)) return;
  const float* points;
  int count, fill, primitiveCount;
  const int *kinds, *lengths, *indices;
  gp.Get(&points, &count, &fill, &primitiveCount, &kinds, &lengths, &indices);
  // Only a plain outline of points can become a line with symbols. One with primitives of its own,
  // or without points, stays a polygon.
  if (primitiveCount > 0 || count == 0 || !Records() || !GetLineSymbol()) return Record(&gp, Code::Polygon2D);
  // The line is closed, so that symbols also run along the edge from the last point to the first.
  Draw2DLine(*QORHolder<QOR2DLineGP>(new QOR2DLineGP(points, count, QORCopyPoints, QORLineClosed)));
}

void QORCullingRender::Draw2DArcCircle(QOR2DArcCircleGP& gp) {
  RecordArc(gp, Code::ArcCircle2D);
}

void QORCullingRender::Draw2DArcEllipse(QOR2DArcEllipseGP& gp) {
  RecordArc(gp, Code::ArcEllipse2D);
}

void QORCullingRender::RecordArc(const QOR2DArcEllipseGP& gp, int opcode) {
  // Filled arcs have no use for a line type, and those without a symbol stay arcs too.
  if (gp.IsFilled()) return RecordWithView(&gp, opcode);
  if (Has(NoLineicElements)) return;
  if (!Records() || !GetLineSymbol()) return RecordWithView(&gp, opcode);
  QOR2DLineGP* line = nullptr;
  if (FAILED(Vis2DLineTypeServices::GetPolylineFromEllipse(&gp, line, _toleranceScale))) return;
  // The polyline takes the same way as any other 2D line, which looks up the symbol again and
  // records its copies.
  Draw2DLine(*line);
  line->Release();
}
