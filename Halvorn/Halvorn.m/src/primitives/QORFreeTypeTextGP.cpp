/*
 * Turns a text into textured rectangles from the atlas of a texture font. A format leads to a
 * texture font, that font to corner and texture arrays, and Get hands the arrays out in the layout
 * asked for, rebuilding them only when the atlas token, layout, flip or validity has changed.
 * FollowFormat drops what depends on the render mode, so it has to run before the cached font or
 * pen points are used. The critical section guards state that const methods fill on demand; nested
 * calls enter it again, so it must be re-entrant.
 */
#include "primitives/QORFreeTypeTextGP.h"

#include <algorithm>
#include <cstdlib>

#include "System/QORTrace.h"
#include "fonts/QORVizFontCriticalSection.h"
#include "primitives/QORWorldScalePause.h"
#include "stream/QORStreamer.h"
#include "texturefonts/QORFreeTypeFace.h"
#include "texturefonts/QORFreeTypeFontManager.h"
#include "texturefonts/QORFreeTypePen.h"
#include "texturefonts/QORFreeTypeTextFormat.h"
#include "texturefonts/QORFreeTypeTextureFont.h"
#include "texturefonts/QORFreeTypeTextureFontManager.h"
#include "twod/ConvertRTL.h"

QORImplementClass(QORFreeTypeTextGP, QORDynamicGP);

static constinit QORTrace Trace("QORFreeTypeTextGPTrace");

// What a stream tells of the font, enough to ask the manager for a format later. The numbers stay
// as they were read and turn into FontWeight, FontStyle and FormatHint in GetTextFormat.
struct QORFreeTypeTextGP::FontName {
  QORUnicodeString family;
  int pixelSize, weight, style, hint;
};

QORFreeTypeTextGP::QORFreeTypeTextGP() = default;

QORFreeTypeTextGP::QORFreeTypeTextGP(const QORMathPointf& position, const QORUnicodeString& text,
                                     QORFreeTypeTextFormat* format)
    : _text(text), _format(format), _position(position) {
  // The text holds a reference of its own, given back by the destructor or by UnStream.
  if (_format) _format->AddRef();
  if (Trace.IsActive() && _format && _format->GetFace())
    Trace.Print("%s,%s", _text.ConvertToChar(), _format->GetFontFamily().ConvertToChar());
}

QORFreeTypeTextGP::~QORFreeTypeTextGP() {
  if (_textureFont) _textureFont->Release();
  if (_format) _format->Release();
}

QORFreeTypeTextFormat* QORFreeTypeTextGP::GetTextFormat() const {
  using namespace QORFreeType;
  constexpr int MaxPixelSize = 1024;  // a few bytes of a file must not ask for glyphs of any size
  const QORVizFontCriticalSection lock;
  // A text that was read has only a name, and its format is fetched at the first need. As long as
  // the lookup leaves _format null, each further call asks again.
  if (!_format && _fontName) {
    const auto& [family, pixelSize, weight, style, hint] = *_fontName;
    // A stored size of 5000 is asked for as 1024 and one of -3 as 0. The name keeps the number
    // that was read, and Stream writes that one back.
    QORFreeTypeFontManager::Get().GetTextFormat(family, std::clamp(pixelSize, 0, MaxPixelSize),
                                                FontWeight{weight}, FontStyle{style}, FormatHint{hint},
                                                &_format);
  }
  return _format;
}

QORFreeTypeTextureFont* QORFreeTypeTextGP::GetTextureFont() const {
  const QORVizFontCriticalSection lock;
  FollowFormat();
  if (!_textureFont) {
    QORFreeTypeTextureFontManager* const manager = QORFreeTypeFontManager::Get().GetTextureFontManager();
    _textureFont = manager->GetFont(_format);
    if (_textureFont) _textureFont->AddRef();
    // Marks the font as derived from the format, so that FollowFormat may drop it and Stream does
    // not report it as lost. A font from SetTextureFont has the flag off and survives a change of
    // mode.
    _hasFontOfFormat = true;
  }
  return _textureFont;
}

// The font manager may change the mode of all faces, and with it the units of the pen and the pictures.
void QORFreeTypeTextGP::FollowFormat() const {
  if (!GetTextFormat() || _format->GetRenderMode() == _renderMode) return;
  _renderMode = _format->GetRenderMode();
  // Only a font that came from the format goes. The member is null before the release, and the
  // next GetTextureFont fetches a font for the new mode.
  if (_hasFontOfFormat && _textureFont) std::exchange(_textureFont, nullptr)->Release();
  // Otherwise Tesselate would pass pen points in the old units to the font. Null makes the next
  // ImmediateDraw place them anew.
  _basePoints.reset();
  _isValid = false;
}

void QORFreeTypeTextGP::SetTextureFont(QORFreeTypeTextureFont* font) {
  // Setting the font already held changes nothing. A null font gives up the present one, and
  // GetTextureFont then falls back on the format.
  if (font == _textureFont) return;
  if (font) font->AddRef();
  if (_textureFont) _textureFont->Release();
  _textureFont = font;
  _hasFontOfFormat = false;
  _isValid = false;
}

void QORFreeTypeTextGP::SetOrientation(int orientation) {
  // UnStream comes through here too, so the pen is only ever given 0 to 3.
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
  const QORVizFontCriticalSection lock;
  QORFreeTypeTextureFont* const font = GetTextureFont();
  // The layout is the caller's number, and beyond Strip3D there is no order of corners to build.
  if (!font || layout > Strip3D) return E_FAIL;
  const TessellationFormat wanted = layout == Any ? Quads2D : layout;
  // Another token means that the atlas has changed since the arrays were made, so their texture
  // coordinates may no longer meet the glyphs.
  if (!_isValid || _atlasToken != font->GetAtlasTextureToken() || _layout != wanted ||
      _isFlipped != (flipY != 0))
    Tesselate(*font, wanted, flipY != 0);
  // Tesselate leaves the flag off when the font fails; the caller's variables are then untouched.
  if (!_isValid) return E_FAIL;
  first = 0;
  positions = _positions.data();
  positionSize = static_cast<unsigned>(_positions.size());
  textureCoordinates = _textureCoordinates.data();
  textureCoordinateSize = static_cast<unsigned>(_textureCoordinates.size());
  // Each vertex has two texture coordinates in every layout, while its position has two or three
  // floats. One glyph as Triangles3D gives 6 vertices, 12 texture floats and 18 position floats.
  vertexCount = textureCoordinateSize / 2;
  layout = _layout;
  return S_OK;
}

void QORFreeTypeTextGP::Tesselate(QORFreeTypeTextureFont& font, TessellationFormat layout, bool flipY) const {
  _positions.clear();
  _textureCoordinates.clear();
  unsigned cornerCount;
  float *corners, *uvs;
  // Stays off until the arrays are complete, so an early return cannot leave them looking usable.
  _isValid = false;
  // The pen points were placed for the converted text, so the same conversion is needed here for
  // their indices to fit.
  if (FAILED(font.TesselateString2D(ConvertRTL(_text), _position.x, _position.y, _basePoints.get(), flipY,
                                    nullptr, cornerCount, &corners, &uvs)))
    return;
  // The arrays are owned here once the call has succeeded, and are freed on every way out, also
  // when a vector throws.
  const std::unique_ptr<float, decltype(&std::free)> ownCorners(corners, std::free), ownUVs(uvs, std::free);
  // Read after the glyphs were fetched: should that change the token, the new one belongs to these
  // coordinates.
  _atlasToken = font.GetAtlasTextureToken();
  _layout = layout;
  _isFlipped = flipY;

  const bool is3D = layout >= Quads3D;
  // The font gives two floats a corner, so corner 5 lies at floats 10 and 11. Its z, where wanted,
  // is that of the text's position.
  const auto add = [&](unsigned corner) {
    _positions.insert(_positions.end(), corners + 2 * corner, corners + 2 * corner + 2);
    if (is3D) _positions.push_back(_position.z);
    _textureCoordinates.insert(_textureCoordinates.end(), uvs + 2 * corner, uvs + 2 * corner + 2);
  };
  for (unsigned quad = 0; quad < cornerCount; quad += 4) {
    if (layout == Quads2D || layout == Quads3D) {
      for (const unsigned corner : {0, 1, 2, 3}) add(quad + corner);
    } else if (layout == Triangles2D || layout == Triangles3D) {
      // The second glyph becomes 4, 5, 7 and 7, 5, 6: two triangles that share the diagonal from 5
      // to 7 and turn the same way.
      for (const unsigned corner : {0, 1, 3, 3, 1, 2}) add(quad + corner);
    } else {
      // Triangles without area lead from glyph to glyph.
      if (quad > 0) add(quad - 2), add(quad);
      // In this order a glyph ends with its corner 2, which is why the joint above repeats quad -
      // 2 and then quad. Two glyphs give 0, 1, 3, 2, 2, 4, 4, 5, 7, 6.
      for (const unsigned corner : {0, 1, 3, 2}) add(quad + corner);
    }
  }
  _isValid = true;
}

void QORFreeTypeTextGP::GetBoundingBox(QORMathPointf& minimum, QORMathPointf& maximum) const {
  const QORVizFontCriticalSection lock;
  if (!GetTextFormat()) return;
  FollowFormat();
  QORFreeType::GlobalMetrics metrics;
  _format->GetGlobalMetrics(&metrics);
  const QORUnicodeString text = ConvertRTL(_text);
  float width = 0, height = 0;
  if (_basePoints && _format->GetFace()) {
    const QORFreeTypeFace& face = *_format->GetFace();
    // The entry behind the last character is where the pen came to rest. The text only changes in
    // UnStream, which drops the points, so the index fits them.
    const QORFreeType::PenPoint& end = _basePoints[static_cast<size_t>(text.GetLengthInChar())];
    constexpr float Unit = 1 / 64.f;  // as the format measures
    // The pen counts x in horizontal subpixels: with 3 to a pixel, an end at 1920 is 640 units of
    // 1/64, a width of 10.
    width = static_cast<float>(end.x / face.GetHorizontalSubpixels()) * Unit;
    height = static_cast<float>(metrics.height) + static_cast<float>(end.y) * Unit;
  } else {
    // Before the first draw there are no pen points, so the format measures the text itself.
    _format->GetStringSize(text, &width, &height, _orientation);
  }
  // At y 100 with descent 4 and height 20 the box runs from 96 to 116, inverted from 104 to 84.
  // The minimum is then the text's own lower edge, not the smaller y.
  const float up = _useInvert && _invert ? -1 : 1;
  minimum = QORMathPointf(_position.x, _position.y - static_cast<float>(metrics.descent) * up, _position.z);
  maximum = QORMathPointf(_position.x + width, minimum.y + up * height, _position.z);
}

// Needs a format, which ImmediateDraw has checked. Points are stored by character, whichever end
// the pen starts from.
void QORFreeTypeTextGP::PlaceCharacters() {
  const QORUnicodeString text = ConvertRTL(_text);
  const auto length = static_cast<size_t>(text.GetLengthInChar());
  const bool isBackward =
      _orientation == QORFreeTypePen::Upwards || _orientation == QORFreeTypePen::ReversedRightwards;
  auto points = std::make_unique<QORFreeType::PenPoint[]>(length + 1);
  QORFreeTypePen pen(_format->GetFace(), text);
  size_t step = 0;
  // With three characters a backward pen fills 2, 1, 0 and a forward one 0, 1, 2; the resting
  // place goes to 3 either way. The pen must therefore stop after at most length steps.
  for (; pen.Next(_orientation); ++step) points[isBackward ? length - 1 - step : step] = {pen.X(), pen.Y()};
  points[step] = {pen.X(), pen.Y()};
  _basePoints = std::move(points);
  // The pen points are an input of Tesselate, so arrays made without them or with older ones no
  // longer count.
  _isValid = false;
}

void QORFreeTypeTextGP::ImmediateDraw(QORRender& render, const QORViewpoint*, const QORViewport* viewport) {
  if (!viewport) return;
  // The font manager and its textures serve one thread at a time, as does what is kept here.
  const QORVizFontCriticalSection lock;
  if (!GetTextFormat()) return;
  // Lives until the end of the draw, because its render is the one drawn with. That render may be
  // null, and then nothing is drawn.
  const QORWorldScalePause pause(render, GetPosition());
  // Comes before the test of the points, since it may drop them; they are then placed again within
  // the same draw.
  FollowFormat();
  if (!_basePoints) PlaceCharacters();
  if (QORRender* const target = pause.GetRender()) target->ImmediateDrawFreeTypeText(this);
}

void QORFreeTypeTextGP::Stream(QORStreamer& streamer, int writeTag) {
  if (writeTag) streamer.WriteUChar(Tag);
  QORDynamicGP::Stream(streamer, 0);
  for (const float value : {_position.x, _position.y, _position.z}) streamer.WriteFloat(value);
  streamer.WriteString(_text.ConvertToChar());

  // The name that was read stays, also where another font has to take its place.
  QORFreeType::GlobalMetrics metrics;
  bool hasFont, hasOwnTextureFont;
  {
    const QORVizFontCriticalSection lock;  // somebody may be drawing the text
    // The metrics are only asked for when no name was read, and they supply the pixel size written
    // below.
    hasFont = _fontName || (_format && SUCCEEDED(_format->GetGlobalMetrics(&metrics)));
    hasOwnTextureFont = _textureFont && !_hasFontOfFormat;
  }
  // Tells UnStream whether a family and four numbers follow.
  streamer.WriteBoolean(hasFont);
  if (hasFont) {
    const FontName name =
        _fontName ? *_fontName
                  : FontName{_format->GetFontFamily(), metrics.pixelSize, _format->GetFontWeight(),
                             _format->GetFontStyle(), _format->GetFormatHint()};
    streamer.WriteString(name.family.ConvertToChar());
    for (const int value : {name.pixelSize, name.weight, name.style, name.hint}) streamer.WriteInt(value);
  }
  if (hasOwnTextureFont) streamer.ReportLoss("Files don't hold a text's own texture font", IsA());

  streamer.WriteUChar(_outline);
  streamer.WriteUChar(_shadow);
  streamer.WriteFloat(_outlineColor, 4);
  streamer.WriteFloat(_shadowColor, 4);
  streamer.WriteFloat(_shadowOffset, 3);
  for (const int value : {_outlineRadius, _invert, _useInvert, _orientation}) streamer.WriteInt(value);
}

// Reads in the order in which Stream writes, except for the tag, which is not read here.
void QORFreeTypeTextGP::UnStream(QORStreamer& streamer) {
  QORDynamicGP::UnStream(streamer);
  for (float* const value : {&_position.x, &_position.y, &_position.z}) streamer.ReadFloat(*value);
  _text = streamer.ReadString();

  SetTextureFont(nullptr);
  // A format that stayed would keep GetTextFormat from ever looking at the name just read.
  if (_format) std::exchange(_format, nullptr)->Release();
  _fontName = streamer.ReadBoolean() ? std::make_unique<FontName>() : nullptr;
  if (_fontName) {
    FontName& name = *_fontName;
    name.family = streamer.ReadString();
    for (int* const value : {&name.pixelSize, &name.weight, &name.style, &name.hint})
      streamer.ReadInt(*value);
  }

  streamer.ReadUChar(_outline);
  streamer.ReadUChar(_shadow);
  streamer.ReadFloat(_outlineColor, 4);
  streamer.ReadFloat(_shadowColor, 4);
  streamer.ReadFloat(_shadowOffset, 3);
  int orientation;
  for (int* const value : {&_outlineRadius, &_invert, &_useInvert, &orientation}) streamer.ReadInt(*value);
  // SetTextureFont returns early when there was no font, so it is this call that surely drops the
  // arrays and pen points of the old text.
  SetOrientation(orientation);
}
