/*
 * Answers questions about a font for code that holds just a format. The getters pass through to
 * the face, and without one they give neutral values or E_FAIL. GetStringSize lets the face
 * measure, while CropString walks the text with a pen of its own. The face is held by one
 * reference from constructor to destructor.
 */
#include "texturefonts/QORFreeTypeTextFormat.h"

#include <cmath>

#include "fonts/QORVizFontCriticalSection.h"
#include "texturefonts/QORFreeTypeFace.h"
#include "texturefonts/QORFreeTypePen.h"

using namespace QORFreeType;

// The getters return references, so the empty text has to outlive the call.
static const QORUnicodeString& GetEmptyText() {
  static const QORUnicodeString text;
  return text;
}

QORFreeTypeTextFormat::QORFreeTypeTextFormat(QORFreeTypeFace* face) : _face(face) {
  if (_face) _face->AddRef();
}

QORFreeTypeTextFormat::~QORFreeTypeTextFormat() {
  if (_face) _face->Release();
}

const QORUnicodeString& QORFreeTypeTextFormat::GetFontFamily() const {
  return _face ? _face->GetFontFamily() : GetEmptyText();
}

const QORUnicodeString& QORFreeTypeTextFormat::GetFontName() const {
  return _face ? _face->GetFontName() : GetEmptyText();
}

FontWeight QORFreeTypeTextFormat::GetFontWeight() const {
  return _face ? _face->GetFontWeight() : FontWeightNormal;
}

FontStyle QORFreeTypeTextFormat::GetFontStyle() const {
  return _face ? _face->GetFontStyle() : FontStyleUpright;
}

RenderMode QORFreeTypeTextFormat::GetRenderMode() const {
  return _face ? _face->GetRenderMode() : RenderHinted;
}

HRESULT QORFreeTypeTextFormat::GetGlobalMetrics(GlobalMetrics* metrics) const {
  return _face ? _face->GetGlobalMetrics(metrics) : E_FAIL;
}

HRESULT QORFreeTypeTextFormat::GetStringSize(const QORUnicodeString& text, float* width, float* height,
                                             int direction) const {
  if (!_face) return E_FAIL;
  const QORVizFontCriticalSection lock;
  constexpr float unit = 1 / 64.f;
  int preciseWidth, preciseHeight;
  _face->GetStringAdvanceWidthHeight(text, preciseWidth, preciseHeight, direction);
  if (width) *width = static_cast<float>(preciseWidth) * unit;
  if (height) *height = static_cast<float>(preciseHeight) * unit;
  return S_OK;
}

HRESULT QORFreeTypeTextFormat::CropString(const QORUnicodeString& text, float maxWidth, size_t* count,
                                          float* width, float* height) const {
  const QORVizFontCriticalSection lock;
  GlobalMetrics metrics;
  // Fails without a face, which is why _face is used untested below.
  if (FAILED(GetGlobalMetrics(&metrics))) return E_FAIL;
  // Pen positions count 1/64 samples, so whole pixels are scaled to that: with 3 samples a pixel,
  // a maxWidth of 10.7 becomes 64 * 3 * 10 = 1920.
  const double limit = 64.0 * _face->GetHorizontalSubpixels() * std::trunc(maxWidth);
  const auto length = static_cast<size_t>(text.GetLengthInChar());
  QORFreeTypePen pen(_face, text);
  // X(fitting + 1) is where the text ends with one more character; the index may reach length, the
  // end of the text.
  size_t fitting = 0;
  while (fitting < length && pen.X(fitting + 1) <= limit) ++fitting;
  if (count) *count = fitting;
  if (width) *width = static_cast<float>(pen.PixelX(fitting));
  if (height) *height = static_cast<float>(metrics.height);
  return S_OK;
}
