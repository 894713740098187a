/*
 * Turns text into textured quads. Tesselate first makes sure that the atlas has the text's
 * characters, then follows a pen or the caller's points and writes four corners a character; the
 * two public variants differ in what they do with each finished quad. FindImage keeps metrics by
 * character, and FindTexture draws a picture and packs it. Since other fonts may share the atlas
 * and empty it, a picture counts as present while its generation equals that of the atlas.
 */
#include "texturefonts/QORFreeTypeTextureFont.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <set>

#include "texturefonts/QORFreeTypeDistanceTransform.h"
#include "texturefonts/QORFreeTypeFace.h"
#include "texturefonts/QORFreeTypePen.h"
#include "texturefonts/QORFreeTypeTextFormat.h"

using namespace QORFreeType;

namespace {

size_t GetLength(const QORUnicodeString& text) {
  return static_cast<size_t>(text.GetLengthInChar());
}

// Texts may lie anywhere.
int ToInt(float position) {
  // Converting a float that int cannot hold is undefined, so it is clamped first. NaN would come
  // through the clamp, so it becomes 0. The bound of 2^30 leaves room for the small sums made with
  // the result.
  constexpr float farthest = 1 << 30;
  return std::isnan(position) ? 0 : static_cast<int>(std::clamp(position, -farthest, farthest));
}

}  // namespace

QORImplementClass(QORFreeTypeTextureFont, QORBaseUnknown);

QORFreeTypeTextureFont::QORFreeTypeTextureFont(QORFreeTypeTextureAtlas* atlas, QORFreeTypeFace* face,
                                               FormatHint hint)
    : _atlas(atlas), _face(face), _hint(hint) {
  // Either way the font ends up with one reference to its atlas, which the destructor gives back.
  if (_atlas)
    _atlas->AddRef();
  else
    _atlas = new QORFreeTypeTextureAtlas;
  if (_face) _face->AddRef();
  GetFaceData();
}

QORFreeTypeTextureFont::QORFreeTypeTextureFont(QORFreeTypeTextureAtlas* atlas, QORFreeTypeFace* face)
    : QORFreeTypeTextureFont(atlas, face, FormatHint2D) {}

QORFreeTypeTextureFont::QORFreeTypeTextureFont(QORFreeTypeTextureAtlas* atlas,
                                               const QORFreeTypeTextFormat* format)
    : QORFreeTypeTextureFont(atlas, format->GetFace(), format->GetFormatHint()) {}

QORFreeTypeTextureFont::~QORFreeTypeTextureFont() {
  for (QORFreeTypeTextureFont* const font : _outlineFonts) font->Release();
  if (_face) _face->Release();
  _atlas->Release();
}

void QORFreeTypeTextureFont::GetFaceData() {
  if (!_face) return;
  _family = _face->GetFontFamily();
  _weight = _face->GetFontWeight();
  _style = _face->GetFontStyle();
  _renderMode = _face->GetRenderMode();
  _face->GetGlobalMetrics(&_metrics);
}

void QORFreeTypeTextureFont::SetFace(QORFreeTypeFace* face) {
  if (face == _face) return;
  if (face) face->AddRef();
  if (_face) _face->Release();
  _face = face;
  // These pictures and the outline fonts come from the old face. The pixels stay in the atlas,
  // unused, until it is emptied.
  _images.clear();
  for (QORFreeTypeTextureFont* const font : std::exchange(_outlineFonts, {})) font->Release();
  GetFaceData();
}

// Compares with the values that GetFaceData copied, not with the face as it is now. A format
// without a face fails at GetGlobalMetrics and is never compatible.
bool QORFreeTypeTextureFont::IsFormatCompatible(const QORFreeTypeTextFormat* format) const {
  GlobalMetrics metrics;
  return format && SUCCEEDED(format->GetGlobalMetrics(&metrics)) && metrics.pixelSize == _metrics.pixelSize &&
         format->GetFormatHint() == _hint && format->GetRenderMode() == _renderMode &&
         format->GetFontWeight() == _weight && format->GetFontStyle() == _style &&
         format->GetFontFamily() == _family;
}

// Outline fonts are made on demand, one for each radius, and share this font's atlas. The list
// owns them, and the caller gets no reference of its own.
QORFreeTypeTextureFont* QORFreeTypeTextureFont::GetOutlineFont(int radius) {
  // Faces keep no other radii, and each call would make a new font.
  radius = std::clamp(radius, 0, FaceOptions::MaxStrokeRadius);
  for (QORFreeTypeTextureFont* const font : _outlineFonts)
    if (font->_face->GetStrokeRadius() == radius) return font;
  QORFreeTypeFace* face = nullptr;
  if (!_face || FAILED(_face->Clone(&face))) return nullptr;
  face->SetStrokeRadius(radius);
  QORFreeTypeTextureFont* const font = CreateOutlineFont(_atlas, face);
  // The new font has taken its own reference, so the one from Clone is given back.
  face->Release();
  return font;
}

QORFreeTypeTextureFont* QORFreeTypeTextureFont::CreateOutlineFont(QORFreeTypeTextureAtlas* atlas,
                                                                  QORFreeTypeFace* face) {
  return _outlineFonts.emplace_back(new QORFreeTypeTextureFont(atlas, face, _hint));
}

// Looks a character up and adds it with its metrics when it is new, but draws nothing. Inserting
// at the place of the binary search keeps the list sorted. The pointer holds until the next
// insertion or clearing, because the vector may move its elements.
QORFreeTypeTextureFont::Image* QORFreeTypeTextureFont::FindImage(char32_t code) {
  const auto place = std::lower_bound(_images.begin(), _images.end(), code,
                                      [](const Image& image, char32_t c) { return image.code < c; });
  if (place != _images.end() && place->code == code) return &*place;
  ImageMetrics metrics;
  // SecondHalf has no glyph to ask for, but it gets an entry too, as Tesselate makes one quad for
  // each index of the text.
  if (!_face || (code != SecondHalf && FAILED(_face->GetGlyphMetrics(code, &metrics)))) return nullptr;
  // The metrics describe the picture with its margin. With a margin of 6, a glyph of 10 x 14 at
  // left 1, top 12 becomes 22 x 26 at left -5, top 18.
  metrics.width += 2 * GetMargin();
  metrics.height += 2 * GetMargin();
  metrics.left -= GetMargin();
  metrics.top += GetMargin();
  return &*_images.insert(place, {code, 0, {}, metrics});
}

FreetypeFontStatus QORFreeTypeTextureFont::FindTexture(Image* image) {
  if (!image) return FontStatusNoGlyph;
  // An atlas without a texture has generation 0 as well, so equality alone would take a picture
  // that was never packed for a present one.
  if (image->generation != 0 && image->generation == _atlas->GetGeneration()) return FontStatusOk;
  // The face draws without the margin, so it is taken off again; ApplyDistanceTransform puts it
  // around the bitmap.
  const auto width = static_cast<size_t>(image->metrics.width - 2 * GetMargin());
  const auto height = static_cast<size_t>(image->metrics.height - 2 * GetMargin());
  ReserveBuffer(width * height);
  if (image->code != SecondHalf && FAILED(_face->GetBitmap(image->code, _buffer.data(), _buffer.size())))
    return FontStatusNoGlyph;
  if (HasDistances()) ApplyDistanceTransform(width, height);
  const FreetypeFontStatus status =
      _atlas->Pack(_buffer.data(), static_cast<unsigned>(image->metrics.width),
                   static_cast<unsigned>(image->metrics.height), 0, 0, image->uv);
  // Read after Pack, which may have made a new texture and raised the generation.
  if (status == FontStatusOk) image->generation = _atlas->GetGeneration();
  return status;
}

void QORFreeTypeTextureFont::ApplyDistanceTransform(size_t width, size_t height) {
  constexpr float levels = 16;
  const auto margin = static_cast<size_t>(GetMargin());
  const size_t fullWidth = width + 2 * margin, fullHeight = height + 2 * margin;
  // Starts as zeros, which form the empty frame around the glyph. For 10 x 14 with margin 6 it is
  // 22 x 26, and the first row goes to index 6 * 22 + 6 = 138.
  std::vector<unsigned char> framed(fullWidth * fullHeight);
  for (size_t row = 0; row < height; ++row)
    std::copy_n(_buffer.data() + row * width, width, &framed[(row + margin) * fullWidth + margin]);
  QORFreeTypeDistanceTransform transform;
  transform.SetScale(levels);
  transform.Apply(framed.data(), fullWidth, fullHeight, framed.data());
  _buffer = std::move(framed);
}

FreetypeFontStatus QORFreeTypeTextureFont::FindTextures(const QORUnicodeString& text) {
  FreetypeFontStatus status = FontStatusOk;
  for (size_t i = 0; i < GetLength(text) && status == FontStatusOk; ++i)
    status = FindTexture(FindImage(GetCharacter(text, i)));
  return status;
}

// Counts each character once, as repeated ones share a picture: "noon" needs two. The sizes are in
// order of first use, the same order in which FindTextures packs into an emptied atlas.
bool QORFreeTypeTextureFont::FitsIntoAtlas(const QORUnicodeString& text) {
  std::set<char32_t> characters;
  std::vector<QORFreeTypeTextureAtlas::Size> sizes;
  for (size_t i = 0; i < GetLength(text); ++i) {
    const char32_t character = GetCharacter(text, i);
    if (!characters.insert(character).second) continue;
    const Image* const image = FindImage(character);
    if (!image) return false;
    sizes.push_back({image->metrics.width, image->metrics.height});
  }
  return _atlas->CouldHold(sizes);
}

HRESULT QORFreeTypeTextureFont::CacheString(const QORUnicodeString& text) {
  // Drawing what never fits would take seconds, and throw out the letters of all other texts.
  if (!FitsIntoAtlas(text)) return E_FAIL;
  FreetypeFontStatus status = FindTextures(text);
  // Emptying alone would come back in every frame when the scene has more letters than find room.
  for (bool grows = true; status == FontStatusAtlasFull && grows;) {
    constexpr unsigned sameSize = 1, doubled = 2;
    // Doubling empties the atlas, too. At the size limit it changes nothing, so the atlas is
    // emptied at its size for one last try. From 512 the tries are 1024, 2048 and 2048 again.
    grows = _atlas->PackingTry(doubled);
    if (!grows) _atlas->PackingTry(sameSize);
    // PackingTry leaves the generation as it is until the next texture is made. Without this, old
    // pictures would still pass for present and keep coordinates of the emptied atlas.
    _images.clear();
    status = FindTextures(text);
  }
  return status == FontStatusOk ? S_OK : E_FAIL;
}

// May add metrics through FindImage, but packs nothing.
bool QORFreeTypeTextureFont::Cached(const QORUnicodeString& text) {
  for (size_t i = 0; i < GetLength(text); ++i) {
    const Image* const image = FindImage(GetCharacter(text, i));
    if (!image || image->generation == 0 || image->generation != _atlas->GetGeneration()) return false;
  }
  return true;
}

namespace {

// Widens a range of samples to whole pixels, with at least two samples to spare on each side for the filter
// that makes colours of them.
void SnapSubpixelQuadToPixels(int samples, float texel, float& begin, float& end, float& uvBegin,
                              float& uvEnd) {
  // With 3 samples a pixel, the range 7 to 12 starts in pixel 2 with 1 sample before it and 0
  // behind. Both are too few, so a pixel is added on each side: the result is pixels 1 to 5, with
  // 4 samples before and 3 behind, and the texture coordinates move outwards by as many texels.
  constexpr int spare = 2;
  const int first = ToInt(begin);
  int pixel = first / samples, before = first - pixel * samples;
  const int length = ToInt(end - begin) + before;
  int count = (length + samples - 1) / samples, behind = count * samples - length;
  if (before < spare) --pixel, ++count, before += samples;
  if (behind < spare) ++count, behind += samples;
  begin = static_cast<float>(pixel);
  end = static_cast<float>(pixel + count);
  uvBegin -= static_cast<float>(before) * texel;
  uvEnd += static_cast<float>(behind) * texel;
}

}  // namespace

template <class Adapt>
HRESULT QORFreeTypeTextureFont::Tesselate(const QORUnicodeString& text, float x, float y,
                                          const PenPoint* points, bool flipY, unsigned& vertexCount,
                                          float** positions, float** uvs, const Adapt& adapt) {
  // Cleared before anything can fail, so the caller may free the arrays after an error or an empty
  // text as well.
  vertexCount = 0;
  *positions = *uvs = nullptr;
  // From here on each character has an image, so FindImage below returns no null and inserts
  // nothing.
  if (!_face || (!Cached(text) && FAILED(CacheString(text)))) return E_FAIL;
  const auto length = static_cast<size_t>(text.GetLengthInChar());
  if (length == 0) return S_OK;
  constexpr size_t floatsPerQuad = 8;
  auto* position = static_cast<float*>(std::malloc(length * floatsPerQuad * sizeof(float)));
  auto* uv = static_cast<float*>(std::malloc(length * floatsPerQuad * sizeof(float)));
  if (!position || !uv) {
    std::free(position);
    std::free(uv);
    return E_FAIL;
  }
  *positions = position;
  *uvs = uv;
  vertexCount = static_cast<unsigned>(4 * length);

  const double samplesX = _face->GetHorizontalSubpixels(), samplesY = _face->GetVerticalSubpixels();
  const auto place = [](int pen, double origin) {
    // Adds pen and origin in 1/64 sample and goes down to a whole sample: pen 100 and origin 2.5
    // give (100 + 160) / 64, so 4. Floor also takes negative positions downwards, -10 / 64 to -1.
    return static_cast<float>(std::floor((pen + std::trunc(64 * origin)) / 64));
  };
  const auto put = [](float*& out, float a, float b) { *out++ = a, *out++ = b; };
  QORFreeTypePen pen(_face, text);
  for (size_t i = 0; i < length; ++i) {
    if (!points) pen.Next(QORFreeTypePen::Rightwards);
    const Image& image = *FindImage(GetCharacter(text, i));
    const auto width = static_cast<float>(image.metrics.width),
               height = static_cast<float>(image.metrics.height);
    // The part under the baseline. With height 14 and top 12 it is 2, so the quad reaches from 2
    // below the baseline to 12 above; flipY changes both signs.
    const auto below = height - static_cast<float>(image.metrics.top);
    const float up = flipY ? -1 : 1;
    Quad quad;
    quad.left = place(points ? points[i].x : pen.X(), samplesX * x) + static_cast<float>(image.metrics.left);
    quad.right = quad.left + width;
    quad.bottom = place(points ? points[i].y : pen.Y(), samplesY * y) - below * up;
    quad.top = quad.bottom + height * up;
    std::copy_n(image.uv, 4, quad.uv);
    adapt(quad);
    put(position, quad.left, quad.bottom), put(uv, quad.uv[0], quad.uv[1]);
    put(position, quad.right, quad.bottom), put(uv, quad.uv[2], quad.uv[1]);
    put(position, quad.right, quad.top), put(uv, quad.uv[2], quad.uv[3]);
    put(position, quad.left, quad.top), put(uv, quad.uv[0], quad.uv[3]);
  }
  return S_OK;
}

HRESULT QORFreeTypeTextureFont::TesselateString2D(const QORUnicodeString& text, float x, float y,
                                                  const PenPoint* points, unsigned char flipY, EffectParams*,
                                                  unsigned& vertexCount, float** positions, float** uvs) {
  const int samples = _face ? _face->GetHorizontalSubpixels() : 1;
  return Tesselate(text, x, y, points, flipY, vertexCount, positions, uvs, [&](Quad& quad) {
    // With one sample a pixel, samples are pixels already. The atlas width is read here, for each
    // quad, because caching the text may have enlarged the atlas.
    if (samples > 1)
      SnapSubpixelQuadToPixels(samples, 1 / _atlas->Width(), quad.left, quad.right, quad.uv[0], quad.uv[2]);
  });
}

HRESULT QORFreeTypeTextureFont::TesselateString2DBasic(const QORUnicodeString& text, float x, float y,
                                                       const PenPoint* points, unsigned char flipY,
                                                       EffectParams*, unsigned& vertexCount,
                                                       float** positions, float** uvs, int& lastRight,
                                                       int& top, int& width, int& height) {
  lastRight = top = 0;
  if (_face) _face->GetStringSize(text, &width, &height);
  return Tesselate(text, x, y, points, flipY, vertexCount, positions, uvs, [&](const Quad& quad) {
    // Each quad overwrites this, so the last one's edge remains, while top keeps the maximum.
    lastRight = ToInt(quad.right);
    top = std::max(top, ToInt(quad.top));
  });
}
