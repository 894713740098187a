#include "primitives/QORFreeTypeTextGP.h"

#include <algorithm>
#include <cstdlib>

#include "System/QORTrace.h"
#include "primitives/QORWorldScalePause.h"
#include "texturefonts/QORFreeTypeFace.h"
#include "texturefonts/QORFreeTypeFontManager.h"
#include "texturefonts/QORFreeTypePen.h"
#include "texturefonts/QORFreeTypeTextFormat.h"
#include "texturefonts/QORFreeTypeTextureFont.h"
#include "texturefonts/QORFreeTypeTextureFontManager.h"
#include "twod/ConvertRTL.h"

QORImplementClass(QORFreeTypeTextGP, QORDynamicGP);

static constinit QORTrace Trace("QORFreeTypeTextGPTrace");

QORFreeTypeTextGP::QORFreeTypeTextGP(const QORMathPointf& position, const QORUnicodeString& text,
                                     QORFreeTypeTextFormat* format)
    : _text(text), _format(format), _position(position) {
  if (_format) _format->AddRef();
  if (Trace.IsActive() && _format && _format->GetFace())
    Trace.Print("%s,%s", _text.ConvertToChar(), _format->GetFontFamily().ConvertToChar());
}

QORFreeTypeTextGP::~QORFreeTypeTextGP() {
  if (_textureFont) _textureFont->Release();
  if (_format) _format->Release();
}

QORFreeTypeTextureFont* QORFreeTypeTextGP::GetTextureFont() const {
  FollowFormat();
  if (!_textureFont) {
    QORFreeTypeTextureFontManager* const manager = QORFreeTypeFontManager::Get().GetTextureFontManager();
    _textureFont = manager->GetRenderingResource(_format).font;
    if (_textureFont) _textureFont->AddRef();
    _hasFontOfFormat = true;
  }
  return _textureFont;
}

// The font manager may change the mode of all faces, and with it the units of the pen and the pictures.
void QORFreeTypeTextGP::FollowFormat() const {
  if (!_format || _format->GetRenderMode() == _renderMode) return;
  _renderMode = _format->GetRenderMode();
  if (_hasFontOfFormat && _textureFont) std::exchange(_textureFont, nullptr)->Release();
  _basePoints.reset();
  _isValid = false;
}

void QORFreeTypeTextGP::SetTextureFont(QORFreeTypeTextureFont* font) {
  if (font == _textureFont) return;
  if (font) font->AddRef();
  if (_textureFont) _textureFont->Release();
  _textureFont = font;
  _hasFontOfFormat = false;
  _isValid = false;
}

void QORFreeTypeTextGP::SetOrientation(int orientation) {
  _orientation = orientation >= 0 && orientation <= 3 ? orientation : 0;
  _basePoints.reset();
  _isValid = false;
}

void QORFreeTypeTextGP::SetOutlineColor(const float color[4]) {
  std::copy_n(color, 4, _outlineColor);
}

void QORFreeTypeTextGP::GetOutlineColor(float* color) const {
  if (color) std::copy_n(_outlineColor, 4, color);
}

void QORFreeTypeTextGP::SetShadowColor(const float color[4]) {
  std::copy_n(color, 4, _shadowColor);
}

void QORFreeTypeTextGP::GetShadowColor(float* color) const {
  if (color) std::copy_n(_shadowColor, 4, color);
}

void QORFreeTypeTextGP::SetShadowOffset(const float offset[3]) {
  std::copy_n(offset, 3, _shadowOffset);
}

void QORFreeTypeTextGP::GetShadowOffset(float* offset) const {
  if (offset) std::copy_n(_shadowOffset, 3, offset);
}

HRESULT QORFreeTypeTextGP::Get(int& first, const float*& positions, unsigned& vertexCount,
                               unsigned& positionSize, const float*& textureCoordinates,
                               unsigned& textureCoordinateSize, TessellationFormat& layout, int flipY) const {
  QORFreeTypeTextureFont* const font = GetTextureFont();
  if (!font || layout > Strip3D) return E_FAIL;
  const TessellationFormat wanted = layout == Any ? Quads2D : layout;
  if (!_isValid || _atlasToken != font->GetAtlasTextureToken() || _layout != wanted ||
      _isFlipped != (flipY != 0))
    Tesselate(*font, wanted, flipY != 0);
  if (!_isValid) return E_FAIL;
  first = 0;
  positions = _positions.data();
  positionSize = static_cast<unsigned>(_positions.size());
  textureCoordinates = _textureCoordinates.data();
  textureCoordinateSize = static_cast<unsigned>(_textureCoordinates.size());
  vertexCount = textureCoordinateSize / 2;
  layout = _layout;
  return S_OK;
}

void QORFreeTypeTextGP::Tesselate(QORFreeTypeTextureFont& font, TessellationFormat layout, bool flipY) const {
  _positions.clear();
  _textureCoordinates.clear();
  unsigned cornerCount;
  float *corners, *uvs;
  _isValid = SUCCEEDED(font.TesselateString2D(ConvertRTL(_text), _position.x, _position.y, _basePoints.get(),
                                              flipY, nullptr, cornerCount, &corners, &uvs));
  if (!_isValid) return;
  _atlasToken = font.GetAtlasTextureToken();
  _layout = layout;
  _isFlipped = flipY;

  const bool is3D = layout >= Quads3D;
  const auto add = [&](unsigned corner) {
    _positions.insert(_positions.end(), corners + 2 * corner, corners + 2 * corner + 2);
    if (is3D) _positions.push_back(_position.z);
    _textureCoordinates.insert(_textureCoordinates.end(), uvs + 2 * corner, uvs + 2 * corner + 2);
  };
  for (unsigned quad = 0; quad < cornerCount; quad += 4) {
    if (layout == Quads2D || layout == Quads3D) {
      for (const unsigned corner : {0, 1, 2, 3}) add(quad + corner);
    } else if (layout == Triangles2D || layout == Triangles3D) {
      for (const unsigned corner : {0, 1, 3, 3, 1, 2}) add(quad + corner);
    } else {
      // Triangles without area lead from glyph to glyph.
      if (quad > 0) add(quad - 2), add(quad);
      for (const unsigned corner : {0, 1, 3, 2}) add(quad + corner);
    }
  }
  std::free(corners);
  std::free(uvs);
}

void QORFreeTypeTextGP::GetBoundingBox(QORMathPointf& minimum, QORMathPointf& maximum) const {
  if (!_format) return;
  FollowFormat();
  QORFreeType::GlobalMetrics metrics;
  _format->GetGlobalMetrics(&metrics);
  const QORUnicodeString text = ConvertRTL(_text);
  float width = 0, height = 0;
  if (_basePoints && _format->GetFace()) {
    const QORFreeTypeFace& face = *_format->GetFace();
    const QORFreeType::PenPoint& end = _basePoints[static_cast<size_t>(text.GetLengthInChar())];
    width = static_cast<float>(end.x / face.GetHorizontalSubpixels() >> 6);
    height = static_cast<float>(metrics.height + (end.y / face.GetVerticalSubpixels() >> 6));
  } else {
    _format->GetStringSize(text, &width, &height, _orientation);
  }
  const float up = _useInvert && _invert ? -1 : 1;
  minimum = QORMathPointf(_position.x, _position.y - static_cast<float>(metrics.descent) * up, _position.z);
  maximum = QORMathPointf(_position.x + width, minimum.y + up * height, _position.z);
}

void QORFreeTypeTextGP::PlaceCharacters() {
  const QORUnicodeString text = ConvertRTL(_text);
  const auto length = static_cast<size_t>(text.GetLengthInChar());
  const bool isBackward =
      _orientation == QORFreeTypePen::Upwards || _orientation == QORFreeTypePen::ReversedRightwards;
  _basePoints = std::make_unique<QORFreeType::PenPoint[]>(length + 1);
  QORFreeTypePen pen(_format->GetFace(), text);
  size_t step = 0;
  for (; pen.Next(_orientation); ++step)
    _basePoints[isBackward ? length - 1 - step : step] = {pen.X(), pen.Y()};
  _basePoints[step] = {pen.X(), pen.Y()};
  _isValid = false;
}

void QORFreeTypeTextGP::ImmediateDraw(QORRender& render, const QORViewpoint*, const QORViewport* viewport) {
  if (!viewport || !_format) return;
  const QORWorldScalePause pause(render);
  FollowFormat();
  if (!_basePoints) PlaceCharacters();
  if (QORRender* const target = pause.GetRender()) target->ImmediateDrawFreeTypeText(this);
}
