// What primitives that draw themselves add to the box. Pixels count downwards.

#include "Image/QORPixelImage.h"
#include "System/QORUnicodeString.h"
#include "bounds/QOR3DBoundingBoxRender.h"
#include "primitives/QORCharacterFont.h"
#include "primitives/QORTextPlace.h"
#include "twod/QOR2DTriangles.h"
#include "viewpoint/QOR2DViewpoint.h"
#include "viewpoint/QOR3DViewpoint.h"

// Turns calls that draw lines, polygons, texts and pictures at once into points, segments and
// triangles for the box. Flat coordinates get a depth of zero and then take the same way through
// the filters as those in space. While filters compute, flat lines and polygons are handed on
// piece by piece, otherwise as bare points. Texts and pictures are sized in pixels, so their
// corners are brought into the model through the viewpoint: in 3D by pixel steps or rays at the
// position, in 2D by AddPixels.
void QOR3DBoundingBoxRender::ImmediateDraw3DMarker(const float* points, int count, QORSymbolType) {
  if (IsFirstLook()) AddPoints(points, count, Marker);
}

void QOR3DBoundingBoxRender::ImmediateDraw3DLine(const float* points, int count, int kind, TessFlag) {
  if (IsFirstLook()) AddLine(points, count, kind, Line);
}

void QOR3DBoundingBoxRender::ImmediateDrawTriangle(float* a, float* b, float* c) {
  if (!_options.has2DReps) return;
  // The corners are added one by one, each through the filters on its own; AddPoints skips a null
  // corner.
  for (const float* corner : {a, b, c}) AddPoints(corner, 1, Surface);
}

void QOR3DBoundingBoxRender::Add2DPoints(const float* points, int count) {
  if (!IsFirstLook() || !_options.has2DReps || !points) return;
  for (int i = 0; i < count; ++i, points += 2) AddPoint({points[0], points[1], 0}, Surface);
}

void QOR3DBoundingBoxRender::Add2DTriangle(const float* a, const float* b, const float* c) {
  if (!IsFirstLook() || !_options.has2DReps || !a || !b || !c) return;
  // The third number of each row is left out and so becomes zero.
  const float corners[3][3] = {{a[0], a[1]}, {b[0], b[1]}, {c[0], c[1]}};
  EvaluateAsExtremityTriangle(corners[0], corners[1], corners[2]);
}

// What no filter cuts reaches as far as its points.

void QOR3DBoundingBoxRender::ImmediateDraw2DLine(const float* points, int count, int kind, TessFlag) {
  if (!GetfiltersComputing()) return Add2DPoints(points, count);
  if (!IsFirstLook() || !_options.has2DReps || !points) return;
  std::vector<float> placed;
  // AddLine steps by three floats, so a zero goes behind each pair.
  for (int i = 0; i < count; ++i) placed.insert(placed.end(), {points[2 * i], points[2 * i + 1], 0});
  AddLine(placed.data(), count, kind, Surface);
}

void QOR3DBoundingBoxRender::ImmediateDraw2DPolygon(const float* points, int count, int fill,
                                                    int primitiveCount, const int* kinds, const int* lengths,
                                                    const int* indices, TessFlag flag) {
  if (!GetfiltersComputing()) return Add2DPoints(points, count);
  if (!fill && primitiveCount <= 0) return ImmediateDraw2DLine(points, count, QORLineClosed, flag);
  // A fan around the first point: 5 points give the triangles 0 1 2, 0 2 3 and 0 3 4. This matches
  // the polygon if it is convex; for filled ones without primitives Draw2DPolygon passes the
  // triangles of the area instead.
  if (primitiveCount <= 0)
    for (int i = 2; i < count; ++i) Add2DTriangle(points, points + 2 * (i - 1), points + 2 * i);
  // The comma makes the answer to the visitor true after each triangle, as Add2DTriangle itself
  // returns nothing.
  const auto add = [this](auto... corners) { return Add2DTriangle(corners...), true; };
  QORVisit2DTriangles(points, count, primitiveCount, kinds, lengths, indices, add);
}

void QOR3DBoundingBoxRender::ImmediateDraw2DQuadStrip(const float* points, int count, const float*) {
  if (!GetfiltersComputing()) return Add2DPoints(points, count);
  // Each point forms a triangle with the two after it, so 6 points give 4 triangles, which fill 2
  // quads.
  for (int i = 2; i < count; ++i, points += 2) Add2DTriangle(points, points + 2, points + 4);
}

// The sizes are asked for only once a font is found, so a caller has to test the result before
// reading them. A text without width fails as well.
HRESULT QOR3DBoundingBoxRender::GetAnnotationSizes(const float* position, const QORUnicodeString& text,
                                                   QORAnchorPoint, float height, int, int& textHeight,
                                                   int& width, int& descent) const {
  if (!_characterFont) return E_FAIL;
  const int font =
      _characterFont->GetAnnotationFontIndex(height, GetPixelFromModelRatio(QORMathPointf(position)));
  if (font == QORCharacterFont::TooSmall) return E_FAIL;
  _characterFont->GetStringSize(text, &width, &textHeight, &descent, font);
  return width != 0 ? S_OK : E_FAIL;
}

void QOR3DBoundingBoxRender::ImmediateDraw3DAnnotationText(const float* position,
                                                           const QORUnicodeString& text,
                                                           QORAnchorPoint anchor, float height, int option) {
  const QOR3DViewpoint* const viewpoint = IsFirstLook() ? Get3DViewpoint() : nullptr;
  int textHeight, width, descent;
  if (!viewpoint ||
      FAILED(GetAnnotationSizes(position, text, anchor, height, option, textHeight, width, descent)))
    return;
  const double pixel = GetPixelFromModelRatio(QORMathPointf(position));
  const QORMathVector right = QORMathVector(viewpoint->GetRightDirection()) * pixel;
  // Pixels need not be square: with directions of length 1, a pixel of 0.5 in the model and a
  // ratio of 2, a step to the right is 0.5 long and a step up 0.25.
  const QORMathVector up = QORMathVector(viewpoint->GetUpDirection()) * (pixel / viewpoint->GetRatioWH());
  // This is the lower left corner of the text, reached by going back from the position by what the
  // anchor leaves to its left and below it.
  const QORMathPoint start = QORMathPoint(position) - right * QORGetTextLeft(anchor, width) -
                             up * QORGetTextBelow(anchor, textHeight, descent);
  for (const int x : {0, width}) {
    for (const int y : {0, textHeight}) AddPoint(start + right * x + up * y, Surface);
  }
}

void QOR3DBoundingBoxRender::ImmediateDraw3DImagePixel(const float* position, const QORPixelImage* image,
                                                       int dx, int dy, int) {
  QOR3DViewpoint* const viewpoint = IsFirstLook() && image ? Get3DViewpoint() : nullptr;
  if (!viewpoint) return;
  int width, height;
  image->GetSize(width, height);
  const QORMathPoint place(position);
  // The position counts too, even where dx and dy move the picture away from it.
  AddPoint(place, Surface);
  QORMathPoint2Df centre;
  viewpoint->ComputePixelFromModel(QORMathPointf(position), centre, _width, _height, _mmInSupportUnit,
                                   _pixelRatioWH);
  // The corners lie as far from the eye as the position.
  const QORMathVector sight(viewpoint->GetSightDirection());
  for (const float x : {-0.5f, 0.5f}) {
    for (const float y : {-0.5f, 0.5f}) {
      QORMathPoint nearPoint, farPoint;
      viewpoint->ComputeModelFromPixel(centre.x + dx + x * width, centre.y - dy + y * height, nearPoint,
                                       farPoint, _width, _height, _mmInSupportUnit, _pixelRatioWH);
      const QORMathVector ray = farPoint - nearPoint;
      // Follows the ray of the corner to the plane through the position at right angles to the
      // sight. With depths of 1 for the near point, 11 for the far one and 6 for the position, the
      // factor is 5 / 10, half the ray.
      AddPoint(nearPoint + ray * ((place - nearPoint) * sight / (ray * sight)), Surface);
    }
  }
}

// A rectangle of the 2D viewpoint's picture, by its lower left corner.
void QOR3DBoundingBoxRender::AddPixels(float left, float bottom, float width, float height) {
  // Callers must have made sure of a 2D viewpoint. A bottom of 100 and a height of 20 give the
  // rows 100 and 80. The first look and the 2D option are tested in Add2DPoints, for callers that
  // don't do it.
  for (const float x : {left, left + width}) {
    for (const float y : {bottom, bottom - height}) {
      float point[2];
      Get2DViewpoint()->ComputeModelFromPixel(x, y, point[0], point[1], _width, _height, _mmInSupportUnit,
                                              _pixelRatioWH);
      Add2DPoints(point, 1);
    }
  }
}

void QOR3DBoundingBoxRender::ImmediateDraw2DAnnotationText(const float* position,
                                                           const QORUnicodeString& text,
                                                           QORAnchorPoint anchor, float height, int option,
                                                           const QORGraphicAttributeSet*,
                                                           const QORGraphicAttributeSet*) {
  if (!IsFirstLook() || !_options.has2DReps) return;
  const float place[] = {position[0], position[1], 0};
  if (Get3DViewpoint()) return ImmediateDraw3DAnnotationText(place, text, anchor, height, option);
  QOR2DViewpoint* const viewpoint = Get2DViewpoint();
  if (!viewpoint || !_characterFont) return;

  // A text too small for any font shows as a strip, or as a dot.
  const bool isDot = height / GetPixelFromModelRatio() < 1;
  // These sizes stay in use only if no font fits: a text of 12 characters becomes a strip of 12 by
  // 3 pixels.
  int width = isDot ? 1 : text.GetLengthInChar(), textHeight = isDot ? 1 : 3, descent = 0;
  const int font = _characterFont->GetAnnotationFontIndex(height, GetPixelFromModelRatio());
  if (font != QORCharacterFont::TooSmall)
    _characterFont->GetStringSize(text, &width, &textHeight, &descent, font);
  if (width == 0) return;
  float x, y;
  viewpoint->ComputePixelFromModel(place[0], place[1], x, y, _width, _height, _mmInSupportUnit,
                                   _pixelRatioWH);
  // The remainder gives the column of an anchor, so one test covers the centred anchors of
  // different rows, as long as anchors are numbered by threes.
  const bool isCentred = anchor % 3 == BOTTOMCENTER;
  AddPixels(x - QORGetTextLeft(anchor, width) - (isCentred ? 1 : 0.5f),
            y + QORGetTextBelow(anchor, textHeight, descent) + 0.5f, width, textHeight);
}

void QOR3DBoundingBoxRender::ImmediateDraw2DImagePixel(const float* position, const QORPixelImage* image, int,
                                                       int dx, int dy) {
  QOR2DViewpoint* const viewpoint = Get2DViewpoint();
  if (!viewpoint || !image) return;
  int width, height;
  image->GetSize(width, height);
  float x, y;
  viewpoint->ComputePixelFromModel(position[0], position[1], x, y, _width, _height, _mmInSupportUnit,
                                   _pixelRatioWH);
  x += dx, y -= dy;
  // Skips a picture that ends left of column 0 or starts below the last row: x = -30 and a width
  // of 20 end at -10, so nothing is added.
  if (x + width >= 0 && y - height <= _height) AddPixels(x + 0.5f, y - 0.5f, width, height);
}
