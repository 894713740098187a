// How the sheet of a 2D viewpoint lies on the drawing.
#include <algorithm>
#include <cmath>
#include <utility>

#include "Math/QORTolerance.h"
#include "System/QORFatalError.h"
#include "geometry/QOR2DBoundingBox.h"
#include "geometry/QOR2DViewport.h"
#include "twod/QOR2DBagRep.h"
#include "viewpoint/QOR2DViewpoint.h"
#include "viewpoint/QORSheetContent.h"

namespace {

// Which part of an anchor says where it stands across, and which where up and down.
constexpr int Horizontal = QOR2DViewpoint::Left | QOR2DViewpoint::Right;
constexpr int Vertical = QOR2DViewpoint::Top | QOR2DViewpoint::Bottom;

}  // namespace

// Changes the matrix without calling Modify, unlike SetZoom and SetOrigin; a caller who wants the
// change to be noticed has to report it.
QOR2DViewpoint& QOR2DViewpoint::operator*=(const QOR3x3Matrix& matrix) {
  _matrix *= matrix;
  return *this;
}

// Inverts again at each call and writes to a member, so it can't be const, and a reference kept
// from an earlier call shows the newest result.
const QOR3x3Matrix& QOR2DViewpoint::GetInverseMatrix() {
  _matrix.GetInvertedMatrix(_inverseMatrix);
  return _inverseMatrix;
}

// A zoom that isn't finite is ignored and any other is brought within the limits. Modify is called
// only for a real change: with limits of 0.1 and 10, asking for 50 gives 10, and asking for 50
// again does nothing.
void QOR2DViewpoint::SetZoom(const float& zoom) {
  if (!std::isfinite(zoom)) return;
  const float allowed = std::clamp(zoom, _minimumZoom, _maximumZoom);
  if (allowed == _zoom) return;
  _zoom = allowed;
  Modify();
}

// The bounds aren't applied here. GetMapping corrects the origin whenever it is used, and
// CreateViewportFrom stores the corrected one.
void QOR2DViewpoint::SetOrigin(const QORMathPoint2Df& origin) {
  if (!std::isfinite(origin.x) || !std::isfinite(origin.y)) return;
  _sheet.origin = origin;
  Modify();
}

QORViewpointZoomType QOR2DViewpoint::GetZoomType() const {
  return _sheet.zoomType;
}

void QOR2DViewpoint::SetZoomType(QORViewpointZoomType type) {
  _sheet.zoomType = type;
  Modify();
}

void QOR2DViewpoint::SetAnchor(Anchor anchor) {
  _sheet.anchor = anchor;
  Modify();
}

int QOR2DViewpoint::GetTranslationBounds(float& xmin, float& xmax, float& ymin, float& ymax) const {
  xmin = _sheet.xmin;
  xmax = _sheet.xmax;
  ymin = _sheet.ymin;
  ymax = _sheet.ymax;
  return _hasBounds;
}

// The flag that GetTranslationBounds returns depends on xmin alone. KeepWithinBounds doesn't read
// it and works with the four limits as they are.
void QOR2DViewpoint::SetTranslationBounds(float xmin, float xmax, float ymin, float ymax) {
  _sheet.xmin = xmin;
  _sheet.xmax = xmax;
  _sheet.ymin = ymin;
  _sheet.ymax = ymax;
  _hasBounds = xmin != -Unbounded;
}

void QOR2DViewpoint::CreateClippedViewport(const QORMathPoint2Df& corner, const QORMathPoint2Df& opposite,
                                           unsigned mode) {
  // In mode 1 the corners are points of the model, which CreateViewportFrom turns into pixels.
  // From mode 2 on they are pixels already and also decide where GetMapping puts the anchor.
  _sheet.clippedMode = static_cast<int>(mode);
  _sheet.clippedCorners[0] = corner;
  _sheet.clippedCorners[1] = opposite;
  if (mode < 2) return;
  // Pixels: the lower left one first.
  QORMathPoint2Df &lowerLeft = _sheet.clippedCorners[0], &upperRight = _sheet.clippedCorners[1];
  // Pixel rows grow downwards, so the lower left corner has the smaller x and the larger y: (300,
  // 50) and (100, 200) become (100, 200) and (300, 50).
  if (lowerLeft.x > upperRight.x) std::swap(lowerLeft.x, upperRight.x);
  if (lowerLeft.y < upperRight.y) std::swap(lowerLeft.y, upperRight.y);
}

// Gives the pixels that CreateViewportFrom worked out last, not the corners that were set; they
// follow a new zoom or origin only after that ran again.
int QOR2DViewpoint::GetClippedViewport(QORMathPoint2Df& corner, QORMathPoint2Df& opposite) const {
  corner = _sheet.clippedPixels[0];
  opposite = _sheet.clippedPixels[1];
  return _sheet.clippedMode;
}

// Pixels.

void QOR2DViewpoint::PlaceAnchor(float left, float right, float bottom, float top, float& x, float& y) const {
  // One bit of an axis chooses that side and none the middle. With both bits set the coordinate
  // isn't written, so callers must pass in a value that may stay, such as the present origin.
  const int across = _sheet.anchor & Horizontal, upDown = _sheet.anchor & Vertical;
  if (across != Horizontal) x = across == Left ? left : across == Right ? right : (left + right) * 0.5f;
  if (upDown != Vertical) y = upDown == Top ? top : upDown == Bottom ? bottom : (bottom + top) * 0.5f;
}

// Tells how the GL viewport lies in a view of the given size: it is enlarged to the full height
// and centred across. The GL viewport counts from below, hence the subtraction for the top. A
// viewport at (100, 50) of 200 by 300 in a view of 800 by 600 gives a top of 250, a scale of 2 and
// a margin of 200.
QOR2DViewpoint::Window QOR2DViewpoint::GetWindow(float width, float height) const {
  const double viewWidth = _glViewport[2], viewHeight = _glViewport[3];
  if (!(width > 0 && height > 0 && viewWidth > 0 && viewHeight > 0)) return {};
  const double scale = height / viewHeight;
  return {double(_glViewport[0]), height - (_glViewport[1] + viewHeight), scale,
          (width - viewWidth * scale) / 2};
}

// Finds the pixel where the anchor stands, the pixels for each unit of the sheet, and the origin
// that belongs at the anchor. Nearly everything else here goes through it, so that both directions
// of conversion agree. A scale of 0 means that there is no mapping, and callers must test for it
// before they divide.
QOR2DViewpoint::Mapping QOR2DViewpoint::GetMapping(float width, float height, float pixelsPerMM,
                                                   float ratio) const {
  float anchorX = 0, anchorY = 0;
  const Window window = GetWindow(width, height);
  const auto toX = [&](float x) {
    return static_cast<float>((x - window.left) * window.scale + window.margin);
  };
  const auto toY = [&](float y) { return static_cast<float>((y - window.top) * window.scale); };
  const QORMathPoint2Df &corner = _sheet.clippedCorners[0], &opposite = _sheet.clippedCorners[1];
  // The corners of a clipped window are pixels of the GL viewport, while the mapping counts in
  // those of the whole view; toX and toY lead from one to the other.
  if (_sheet.clippedMode >= 2)
    PlaceAnchor(toX(corner.x), toX(opposite.x), toY(corner.y), toY(opposite.y), anchorX, anchorY);
  else
    PlaceAnchor(static_cast<float>(window.margin), static_cast<float>(width - window.margin), height, 0,
                anchorX, anchorY);

  double unitX = 0, unitY = 0;  // pixels for a zoom of 1
  switch (_sheet.zoomType) {
    case QORZoomAbsolute:
      unitX = unitY = pixelsPerMM;
      break;
    case QORZoomRelative:
      // At a zoom of 1 the height shows two units: 600 pixels give 300 for each. GetScaleFactor
      // has to keep to the same rule.
      unitX = unitY = height * 0.5;
      break;
    case QORZoomStretched:
      unitX = width * 0.5;
      unitY = height * 0.5;
      break;
  }
  // The aspect ratios and the stretch act on x alone, so the zoom by itself always describes the
  // vertical scale.
  const double zoomX = static_cast<double>(_zoom) * _sheet.stretch / (static_cast<double>(_ratioWH) * ratio);
  Mapping mapping{zoomX * unitX, _zoom * unitY, anchorX, anchorY, _sheet.origin};
  // The mapping first takes the origin as it was set, to learn which part of the sheet would show;
  // only then can the origin be moved to keep that part within the bounds.
  if (mapping.scaleX != 0 && mapping.scaleY != 0) {
    const QORMathPoint2Df upperLeft = ToSheet(mapping, {0, 0}, width, height),
                          lowerRight = ToSheet(mapping, {width, height}, width, height);
    mapping.origin = KeepWithinBounds(upperLeft.x, lowerRight.x, lowerRight.y, upperLeft.y);
  }
  return mapping;
}

// Both scales must differ from 0. With the anchor at (400, 300), 300 pixels for a unit and the
// origin at (0, 0), pixel (700, 0) is the point (1, 1): y turns round, since pixels count
// downwards.
QORMathPoint2Df QOR2DViewpoint::ToSheet(const Mapping& mapping, QORMathPoint2Df pixel, float width,
                                        float height) const {
  const Window window = GetWindow(width, height);
  double x = pixel.x, y = pixel.y;
  // A viewport that fills the view skips this, so pixels beyond its edge still give points beyond
  // the edge. In any other one they are held at its border.
  if (window.scale != 1 || window.margin != 0 || window.left != 0 || window.top != 0) {
    x = std::clamp(x - window.left, 0.0, double(_glViewport[2])) * window.scale + window.margin;
    y = std::clamp(y - window.top, 0.0, double(_glViewport[3])) * window.scale;
  }
  return {static_cast<float>((x - mapping.anchorX) / mapping.scaleX + mapping.origin.x),
          static_cast<float>((mapping.anchorY - y) / mapping.scaleY + mapping.origin.y)};
}

void QOR2DViewpoint::ComputeModelFromPixel(float pixelX, float pixelY, float& x, float& y, const float& width,
                                           const float& height, const float& pixelsPerMM,
                                           const float& ratio) {
  const Mapping mapping = GetMapping(width, height, pixelsPerMM, ratio);
  // What the caller passes in serves as the point of the sheet when there is no mapping, so x and
  // y must hold values beforehand. The matrix is applied in either case.
  QORMathPoint2Df point(x, y);
  if (mapping.scaleX != 0 && mapping.scaleY != 0) point = ToSheet(mapping, {pixelX, pixelY}, width, height);
  point = _matrix * point;
  x = point.x;
  y = point.y;
}

void QOR2DViewpoint::ComputeModelFromPixel(float x, float y, QORMathPoint& nearPoint, QORMathPoint& farPoint,
                                           float width, float height, float pixelsPerMM, float ratio) {
  float modelX = static_cast<float>(nearPoint.x), modelY = static_cast<float>(nearPoint.y);
  ComputeModelFromPixel(x, y, modelX, modelY, width, height, pixelsPerMM, ratio);
  // A sheet has no depth, so both ends of the line of sight are the same point at z = 0.
  nearPoint = farPoint = QORMathPoint(modelX, modelY, 0);
}

void QOR2DViewpoint::ComputeModelFromPixel(float x, float y, QORMathPointf& nearPoint,
                                           QORMathPointf& farPoint, float width, float height,
                                           float pixelsPerMM, float ratio) {
  float modelX = nearPoint.x, modelY = nearPoint.y;
  ComputeModelFromPixel(x, y, modelX, modelY, width, height, pixelsPerMM, ratio);
  nearPoint = farPoint = QORMathPointf(modelX, modelY, 0);
}

// Takes the steps of ComputeModelFromPixel backwards, but without holding the result at the border
// of the window. Without a mapping the pixel stays as the caller passed it.
void QOR2DViewpoint::ComputePixelFromModel(float x, float y, float& pixelX, float& pixelY, const float& width,
                                           const float& height, const float& pixelsPerMM,
                                           const float& ratio) {
  const Mapping mapping = GetMapping(width, height, pixelsPerMM, ratio);
  if (mapping.scaleX == 0 || mapping.scaleY == 0) return;
  const QORMathPoint2Df point = GetInverseMatrix() * QORMathPoint2Df(x, y);
  const Window window = GetWindow(width, height);
  const double wholeX = (double{point.x} - mapping.origin.x) * mapping.scaleX + mapping.anchorX,
               wholeY = (double{mapping.origin.y} - point.y) * mapping.scaleY + mapping.anchorY;
  // Only x has a margin to take off, because the window is scaled to fill the height exactly.
  pixelX = static_cast<float>((wholeX - window.margin) / window.scale + window.left);
  pixelY = static_cast<float>(wholeY / window.scale + window.top);
}

void QOR2DViewpoint::ComputePixelFromModel(const QORMathPointf& point, QORMathPoint2Df& pixel, float width,
                                           float height, float pixelsPerMM, float ratio) {
  ComputePixelFromModel(point.x, point.y, pixel.x, pixel.y, width, height, pixelsPerMM, ratio);
}

// Units of the sheet for one pixel, measured upwards, so width, ratio and stretch play no part. A
// height of 600 and a zoom of 2 give 2 / 1200, or 1 / 600.
float QOR2DViewpoint::GetScaleFactor(float, float height, float pixelsPerMM, float) {
  switch (_sheet.zoomType) {
    case QORZoomAbsolute:
      return 1 / (pixelsPerMM * _zoom);
    case QORZoomRelative:
    case QORZoomStretched:
      return 2 / (_zoom * height);
  }
  return 0;
}

// What the view shows.

void QOR2DViewpoint::CreateViewport(float width, float height, float pixelsPerMM, float ratio) {
  CreateViewportFrom(width * 0.5f, height * 0.5f, width * 0.5f, height * 0.5f, width, height, pixelsPerMM,
                     ratio);
}

void QOR2DViewpoint::CreateViewportFrom(float centerX, float centerY, float halfWidth, float halfHeight,
                                        float width, float height, float pixelsPerMM, float ratio) {
  QORAssertFatal(_viewport);
  const auto getPoint = [&](int sideX, int sideY) {
    QORMathPoint2Df point;
    ComputeModelFromPixel(centerX + static_cast<float>(sideX) * halfWidth,
                          centerY + static_cast<float>(sideY) * halfHeight, point.x, point.y, width, height,
                          pixelsPerMM, ratio);
    return point;
  };
  // Moves the origin without a word: the view only follows. A window of picking shows a part of it.
  constexpr double WholeView = 0.4;
  // CreateViewport passes half the width, a share of 0.5, and so stores the corrected origin. A
  // picking window with a half width of 10 in 800 has a share of 0.0125 and leaves it alone.
  if (static_cast<double>(halfWidth) / width > WholeView)
    _sheet.origin = GetMapping(width, height, pixelsPerMM, ratio).origin;
  const QORMathPoint2Df upperLeft = getPoint(-1, -1), lowerRight = getPoint(1, 1);
  float left = upperLeft.x, top = upperLeft.y, right = lowerRight.x, bottom = lowerRight.y;

  // Corners in the model are converted anew each time, as zoom and origin may have changed. They
  // are sorted again afterwards, because the matrix can turn them round. Other modes keep the
  // former pixels.
  if (_sheet.clippedMode == 1 || _sheet.clippedMode == 2) {
    QORMathPoint2Df pixels[2] = {_sheet.clippedCorners[0], _sheet.clippedCorners[1]};
    for (QORMathPoint2Df& pixel : pixels) {
      if (_sheet.clippedMode == 1)
        ComputePixelFromModel(QORMathPointf(pixel.x, pixel.y, 0), pixel, width, height, pixelsPerMM, ratio);
    }
    _sheet.clippedPixels[0] =
        QORMathPoint2Df(std::min(pixels[0].x, pixels[1].x), std::max(pixels[0].y, pixels[1].y));
    _sheet.clippedPixels[1] =
        QORMathPoint2Df(std::max(pixels[0].x, pixels[1].x), std::min(pixels[0].y, pixels[1].y));
  }
  if (!_matrix.IsIdentity()) {
    // A turned sheet shows more than lies between two corners.
    for (const QORMathPoint2Df& corner :
         {getPoint(-1, -1), getPoint(1, -1), getPoint(-1, 1), getPoint(1, 1)}) {
      left = std::min(left, corner.x);
      right = std::max(right, corner.x);
      bottom = std::min(bottom, corner.y);
      top = std::max(top, corner.y);
    }
  }
  static_cast<QOR2DViewport*>(_viewport)->SetParameter(left, right, bottom, top);
}

QORMathPoint2Df QOR2DViewpoint::KeepWithinBounds(float left, float right, float bottom, float top) const {
  const Sheet& bounds = _sheet;
  QORMathPoint2Df origin = _sheet.origin;
  // Moves the view by no more than it sticks out. With bounds from 0 to 100, a view from -10 to 40
  // moves by 10, one from 70 to 120 by -20, and one from 20 to 60 not at all.
  if (right - left <= bounds.xmax - bounds.xmin)
    origin.x += left < bounds.xmin ? bounds.xmin - left : std::min(bounds.xmax - right, 0.0f);
  if (top - bottom <= bounds.ymax - bounds.ymin)
    origin.y += bottom < bounds.ymin ? bounds.ymin - bottom : std::min(bounds.ymax - top, 0.0f);
  // A view larger than the bounds has its anchor at theirs.
  QORMathPoint2Df anchor = _sheet.origin;
  PlaceAnchor(bounds.xmin, bounds.xmax, bounds.ymin, bounds.ymax, anchor.x, anchor.y);
  if (right - left > bounds.xmax - bounds.xmin) origin.x = anchor.x;
  if (top - bottom > bounds.ymax - bounds.ymin) origin.y = anchor.y;

  return origin;
}

void QOR2DViewpoint::ReframeOn(const QOR2DBoundingBox& box, float width, float height, float pixelsPerMM,
                               float ratio) {
  // The origin lies on the sheet, which the matrix places in the model.
  QOR2DBoundingBox framed(box.xmin, box.xmax, box.ymin, box.ymax);
  if (!_matrix.IsIdentity()) framed *= GetInverseMatrix();
  const float boxWidth = std::abs(framed.xmax - framed.xmin), boxHeight = std::abs(framed.ymax - framed.ymin);
  QORMathPoint2Df lowerLeft(0, height), upperRight(width, 0);
  if (_sheet.clippedMode >= 2) {
    lowerLeft = _sheet.clippedCorners[0];
    upperRight = _sheet.clippedCorners[1];
  }
  const Mapping mapping = GetMapping(width, height, pixelsPerMM, ratio);
  // Upper right minus lower left makes both lengths positive on the sheet, which the test below
  // relies on. Written as a negation, it also turns away lengths that are not numbers.
  const QORMathVector2Df view =
      ToSheet(mapping, upperRight, width, height) - ToSheet(mapping, lowerLeft, width, height);
  const float viewWidth = view.x, viewHeight = view.y;
  // A window beside the drawing shows nothing, and a box without limits is nowhere.
  if (!(viewWidth > 0 && viewHeight > 0 && std::isfinite(boxWidth + boxHeight))) return;

  BeginModification();
  PlaceAnchor(framed.xmin, framed.xmax, framed.ymin, framed.ymax, _sheet.origin.x, _sheet.origin.y);
  const double smallest = QORGetDefaultTolerance().GetEpsilon();
  if (_sheet.zoomType == QORZoomStretched) {
    if (boxWidth > smallest && boxHeight > smallest) {
      // The zoom takes care of the height and the stretch of what the width needs beyond that. A
      // view of 4 by 2 on a box of 1 by 1 gives a factor of 2 and doubles the stretch.
      const float factor = viewHeight / boxHeight;
      _sheet.stretch *= viewWidth / boxWidth / factor;
      SetZoom(_zoom * factor);
    }
  } else if (boxWidth > smallest || boxHeight > smallest) {
    // Picks the smaller factor by multiplying crosswise, so a box without height or width is never
    // divided by. A view of 4 by 2 on a box of 2 by 2 compares 8 with 4 and takes the height: a
    // factor of 1.
    const float factor =
        viewWidth * boxHeight > viewHeight * boxWidth ? viewHeight / boxHeight : viewWidth / boxWidth;
    if ((_sheet.zoomType == QORZoomAbsolute || _sheet.zoomType == QORZoomRelative) &&
        std::abs(1 - factor) > smallest)
      SetZoom(factor * _zoom);
  }
  // A box that is a mere point never reaches SetZoom, so the limits are applied here too. Modify
  // follows in any case, since the origin has moved even if the zoom has not.
  _zoom = std::max(std::min(_zoom, _maximumZoom), _minimumZoom);
  Modify();
  EndModification(1);
}

// Works in two passes. ReframeOn fits the plain box first, which gives a scale at which content of
// fixed screen size can be measured; the second pass corrects scale and origin for it.
void QOR2DViewpoint::Reframe(float width, float height, float pixelsPerMM, float ratio) {
  const QOR2DBoundingBox box = GetShownBox();
  if (box.IsInfinite()) return;
  ReframeOn(box, width, height, pixelsPerMM, ratio);
  const Mapping mapping = GetMapping(width, height, pixelsPerMM, ratio);
  if (!box.HasVolume() || mapping.scaleX == 0 || mapping.scaleY == 0) return;

  // Again, with room for what keeps its size on the screen.
  const Window window = GetWindow(width, height);
  // The mapping counts in pixels of the enlarged window; divided by its scale they are pixels of
  // the real one, 300 instead of 600 at a scale of 2.
  const double pixelsX = mapping.scaleX / window.scale, pixelsY = mapping.scaleY / window.scale;
  const QOR3x3Matrix& toSheet = GetInverseMatrix();
  QORSheetContent content(pixelsPerMM);
  if (IsShowSpace()) {
    for (const BagIndex layer : {Main, Furtive, OnTop, Prehighlight})
      content.Add(*_bags[layer], toSheet, pixelsY);
  } else {
    QOR2DBoundingBox framed = box;
    content.Add(framed *= toSheet);
  }
  // Taking off both margins and dividing by the scale leads back to the size of the GL viewport:
  // 800 less 400, divided by 2, is 200.
  QORMathVector2Df view(width - 2 * static_cast<float>(window.margin), height);
  view = view / static_cast<float>(window.scale);
  if (_sheet.clippedMode >= 2) view = _sheet.clippedCorners[1] - _sheet.clippedCorners[0];
  double scaleX = content.FitScale(0, pixelsX, std::abs(view.x)),
         scaleY = content.FitScale(1, pixelsY, std::abs(view.y));
  // Unless the zoom is stretched, both axes must change alike, so the tighter one decides: shares
  // of 0.8 and 0.9 both become 0.8.
  if (_sheet.zoomType != QORZoomStretched) {
    const double shrinking = std::min(scaleX / pixelsX, scaleY / pixelsY);
    scaleX = pixelsX * shrinking, scaleY = pixelsY * shrinking;
  }
  const auto [left, right] = content.GetRange(0, scaleX);
  const auto [bottom, top] = content.GetRange(1, scaleY);
  BeginModification();
  PlaceAnchor(static_cast<float>(left), static_cast<float>(right), static_cast<float>(bottom),
              static_cast<float>(top), _sheet.origin.x, _sheet.origin.y);
  // The stretch takes only what x changes beyond y, as the zoom scales both. Shares of 0.5 for x
  // and 0.8 for y multiply the stretch by 0.625 and the zoom by 0.8, which gives x its 0.5 again.
  _sheet.stretch *= static_cast<float>(scaleX / pixelsX * (pixelsY / scaleY));
  SetZoom(static_cast<float>(_zoom * scaleY / pixelsY));
  Modify();
  EndModification(1);
}
