/*
 * Measures and draws the glyphs of one font at one size and render mode. A request first settles
 * whether this face or a linked one, found through the font manager, has the character; the glyph
 * is then loaded into the single slot of the FreeType face, where it is measured or rendered.
 * Advances and kernings are cached, and a change of size or mode empties these caches along with
 * the linked faces. Horizontal values inside count samples, three a pixel in subpixel modes; the
 * widths of texts are divided back into pixels at the end.
 */
#include "texturefonts/QORFreeTypeFace.h"

#include <algorithm>
#include <cstring>
#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_GASP_H
#include FT_GLYPH_H
#include FT_OUTLINE_H
#include FT_SIZES_H
#include FT_STROKER_H

#include "fonts/QORVizFontCriticalSection.h"
#include "texturefonts/QORFreeTypeFactory.h"
#include "texturefonts/QORFreeTypeFontFile.h"
#include "texturefonts/QORFreeTypeFontManager.h"
#include "texturefonts/QORFreeTypePen.h"

using namespace QORFreeType;

namespace {

struct Rendering {
  FT_Int32 loadFlags;
  FT_Render_Mode mode;
};

Rendering GetRendering(RenderMode mode) {
  switch (mode) {
    case RenderAutoHinted:
      return {FT_LOAD_FORCE_AUTOHINT, FT_RENDER_MODE_NORMAL};
    case RenderUnhinted:
      return {FT_LOAD_NO_HINTING, FT_RENDER_MODE_NORMAL};
    case RenderLight:
      return {FT_LOAD_TARGET_LIGHT, FT_RENDER_MODE_LIGHT};
    case RenderMono:
      return {FT_LOAD_TARGET_MONO, FT_RENDER_MODE_MONO};
    // Three grey samples make a pixel.
    case RenderSubpixel:
      // SetPixelSize has already tripled the horizontal size for these modes, so the normal render
      // mode is right: FT_RENDER_MODE_LCD would triple the width once more.
      return {FT_LOAD_NO_BITMAP | FT_LOAD_TARGET_LCD, FT_RENDER_MODE_NORMAL};
    case RenderSubpixelAutoHinted:
      return {FT_LOAD_NO_BITMAP | FT_LOAD_FORCE_AUTOHINT, FT_RENDER_MODE_NORMAL};
    case RenderSubpixelUnhinted:
      return {FT_LOAD_NO_BITMAP | FT_LOAD_NO_HINTING, FT_RENDER_MODE_NORMAL};
    case RenderSubpixelLight:
      return {FT_LOAD_NO_BITMAP | FT_LOAD_TARGET_LIGHT, FT_RENDER_MODE_LIGHT};
    default:
      return {FT_LOAD_DEFAULT, FT_RENDER_MODE_NORMAL};
  }
}

bool HasSubpixels(RenderMode mode) {
  return mode == RenderSubpixel || mode == RenderSubpixelAutoHinted || mode == RenderSubpixelUnhinted ||
         mode == RenderSubpixelLight;
}

// The shift rounds down, also below zero: 100 becomes 1, and -65 becomes -2.
int ToPixels(FT_Pos position) {
  return static_cast<int>(position >> 6);
}

// No texture would hold its picture, which takes up to a gigabyte: such glyphs are damaged.
bool IsHuge(const FT_GlyphSlot slot) {
  constexpr int64_t MostSamples = 1 << 24;
  if (slot->format != FT_GLYPH_FORMAT_OUTLINE) return false;
  FT_BBox box;
  FT_Outline_Get_CBox(&slot->outline, &box);
  // The box is in 1/64 of a sample. 4096 by 4096 samples are just within the limit; the product is
  // taken in 64 bits, as a damaged outline could overflow 32.
  return int64_t{ToPixels(box.xMax - box.xMin)} * ToPixels(box.yMax - box.yMin) > MostSamples;
}

// One byte a sample, the bottom row first.
HRESULT CopyBitmap(const FT_Bitmap& bitmap, unsigned char* out) {
  const bool isMono = bitmap.pixel_mode == FT_PIXEL_MODE_MONO;
  if (!isMono && bitmap.pixel_mode != FT_PIXEL_MODE_GRAY && bitmap.pixel_mode != FT_PIXEL_MODE_LCD)
    return E_FAIL;
  for (unsigned row = bitmap.rows; row-- > 0; out += bitmap.width) {
    // Rows in FreeType's bitmap may be padded, so the source moves by the pitch, while the output
    // is packed by width.
    const unsigned char* const line = bitmap.buffer + static_cast<ptrdiff_t>(row) * bitmap.pitch;
    if (!isMono) std::memcpy(out, line, bitmap.width);
    // The leftmost sample is the highest bit of a byte: x = 10 reads bit 5 of the second byte.
    for (unsigned x = 0; isMono && x < bitmap.width; ++x) out[x] = line[x / 8] >> (7 - x % 8) & 1 ? 255 : 0;
  }
  return S_OK;
}

}  // namespace

// What FreeType drew; a stroked glyph is ours to free.
struct QORFreeTypeFace::Picture {
  // A picture that isn't stroked points into the glyph slot of the face, so it holds only until
  // the next glyph is loaded there.
  ~Picture() {
    if (stroked) FT_Done_Glyph(stroked);
  }

  FT_Glyph stroked = nullptr;
  const FT_Bitmap* bitmap = nullptr;
  int top = 0, left = 0;
};

// The references and the shared bytes keep alive what the FreeType face reads from. Each object
// makes a size of its own, because clones share one FreeType face and would otherwise overwrite
// each other's size.
QORFreeTypeFace::QORFreeTypeFace(QORFreeTypeFactory* factory, QORFreeTypeFontFile* file, FT_Face face)
    : _factory(factory),
      _file(file),
      _face(face),
      _family(face->family_name),
      _weight(face->style_flags & FT_STYLE_FLAG_BOLD ? FontWeightBold : FontWeightNormal),
      _style(face->style_flags & FT_STYLE_FLAG_ITALIC ? FontStyleItalic : FontStyleUpright) {
  if (_factory) _factory->AddRef();
  if (_file) {
    _file->AddRef();
    _bytes = _file->GetFontData();
  }
  FT_New_Size(_face, &_size);
  SetMetrics(0);
}

// The order matters: the size goes before the face that it belongs to, and the factory last, since
// its end closes the library that both need. The font's bytes are a member and so outlive this
// body.
QORFreeTypeFace::~QORFreeTypeFace() {
  ClearLinkedFaces();
  if (_size) FT_Done_Size(_size);
  FT_Done_Face(_face);
  if (_file) _file->Release();
  if (_factory) _factory->Release();
}

HRESULT QORFreeTypeFace::Clone(QORFreeTypeFace** clone) const {
  // Each object calls FT_Done_Face once in its destructor, so the shared face needs one more
  // reference for the clone.
  FT_Reference_Face(_face);
  QORFreeTypeFace* const face = new QORFreeTypeFace(_factory, _file, _face);
  face->_family = _family;
  face->SetFaceOptions(_options);
  face->SetSubpixelPositioning(GetSubpixelPositioning());
  // Comes after the options, because switching gasp on may already have picked another mode.
  face->SetRenderMode(_renderMode);
  face->SetPixelSize(_metrics.pixelSize);
  *clone = face;
  return S_OK;
}

const QORUnicodeString& QORFreeTypeFace::GetFontName() const {
  return _file ? _file->GetName() : _family;
}

FT_Face QORFreeTypeFace::Activate() const {
  // Without a size of its own, because FT_New_Size failed, the object works with whichever size
  // the face has.
  if (_size && _face->size != _size) FT_Activate_Size(_size);
  return _face;
}

// The caches go first, even if the size is then refused; on failure the metrics keep their old
// values.
HRESULT QORFreeTypeFace::SetPixelSize(int pixelSize) {
  ClearCache();
  if (pixelSize < 0) return E_FAIL;
  const auto size = static_cast<unsigned>(pixelSize);
  // Only the width is multiplied: 12 pixels in a subpixel mode are set as 36 by 12.
  if (FT_Set_Pixel_Sizes(Activate(), size * static_cast<unsigned>(_horizontalSubpixels), size) != 0)
    return E_FAIL;
  SetMetrics(pixelSize);
  return S_OK;
}

HRESULT QORFreeTypeFace::SetPointSize(int points, int dpiX, int dpiY) {
  ClearCache();
  if (points < 0 || dpiX < 0 || dpiY < 0) return E_FAIL;
  // FreeType takes points in 1/64 here, so 10 points are passed as 640.
  const FT_F26Dot6 size = FT_F26Dot6{points} * 64;
  if (FT_Set_Char_Size(Activate(), size, size, static_cast<unsigned>(dpiX * _horizontalSubpixels),
                       static_cast<unsigned>(dpiY)) != 0)
    return E_FAIL;
  // Whole pixels, rounded down: 10 points at 96 dpi are 960 / 72 = 13. The VDMX records and the
  // gasp table are looked up by this number.
  SetMetrics(points * dpiY / 72);
  return S_OK;
}

// Must run after each change of the FreeType size, as it copies the scaled values from there. The
// pixel size is stored before ReadGasp, which looks up the table by it.
void QORFreeTypeFace::SetMetrics(int pixelSize) {
  const FT_Size_Metrics& size = Activate()->size->metrics;
  int yMax, yMin;
  _metrics.pixelSize = pixelSize;
  // VDMX records hold the exact extent for a size and win over the scaled values. A yMax of 15 and
  // a yMin of -4 give a height of 19, an ascent of 15 and a descent of 4.
  if (pixelSize > 0 && _file && SUCCEEDED(_file->GetVdmxMetrics(pixelSize, &yMax, &yMin))) {
    _metrics.height = yMax - yMin;
    _metrics.ascent = yMax;
    _metrics.descent = -yMin;
  } else {
    _metrics.height = ToPixels(size.ascender - size.descender);
    _metrics.ascent = ToPixels(size.ascender);
    // The descender is negative and rounds down before the sign turns: -200 gives -4, hence a
    // descent of 4.
    _metrics.descent = -ToPixels(size.descender);
  }
  _metrics.lineSpacing = ToPixels(size.height);
  // The advance was scaled with the tripled width, so it is brought back to pixels.
  _metrics.maxAdvance = ToPixels(size.max_advance) / _horizontalSubpixels;
  if (GetGasp()) ReadGasp();
}

HRESULT QORFreeTypeFace::GetGlobalMetrics(GlobalMetrics* metrics) const {
  if (metrics) *metrics = _metrics;
  return S_OK;
}

void QORFreeTypeFace::ReadGasp() {
  const FT_Int flags = FT_Get_Gasp(_face, static_cast<unsigned>(_metrics.pixelSize));
  // This has to come before the flags are tested: the value is -1, which would look as if each
  // flag were set. The mode then stays as it was.
  if (flags == FT_GASP_NO_TABLE) return;
  const bool isSmooth = flags & FT_GASP_SYMMETRIC_SMOOTHING;
  // The symmetric flags are asked first and lead to subpixel modes. Without them, gridfit and gray
  // together give RenderHinted, gray alone RenderUnhinted, and no gray RenderMono.
  if (flags & FT_GASP_SYMMETRIC_GRIDFIT)
    SetRenderMode(isSmooth ? RenderSubpixel : RenderSubpixelLight);
  else if (isSmooth)
    SetRenderMode(RenderSubpixelUnhinted);
  else if (!(flags & FT_GASP_DO_GRAY))
    SetRenderMode(RenderMono);
  else
    SetRenderMode(flags & FT_GASP_DO_GRIDFIT ? RenderHinted : RenderUnhinted);
}

// Setting the size again applies the new horizontal scale and may lead back here through
// SetMetrics and ReadGasp. That ends because the mode is stored first and the table gives the same
// answer for the same size, so the second call returns at once.
void QORFreeTypeFace::SetRenderMode(RenderMode mode) {
  if (mode == _renderMode) return;
  _renderMode = mode;
  _horizontalSubpixels = HasSubpixels(mode) ? 3 : 1;
  SetPixelSize(_metrics.pixelSize);
}

// Goes through the single setters rather than copying the word, so that caches are emptied and the
// gasp table is read.
void QORFreeTypeFace::SetFaceOptions(FaceOptions options) {
  SetGasp(options.GetGasp());
  SetKerning(options.GetKerning());
  SetLinking(options.GetLinking());
  SetAutoKerning(options.GetAutoKerning());
  SetStrokeRadius(options.GetStrokeRadius());
}

// Switching it off keeps the mode that the table chose last.
void QORFreeTypeFace::SetGasp(bool on) {
  _options.SetGasp(on);
  ClearCache();
  if (on) ReadGasp();
}

void QORFreeTypeFace::SetLinking(bool on) {
  _options.SetLinking(on);
  ClearCache();
}

void QORFreeTypeFace::SetAutoKerning(bool on) {
  _options.SetAutoKerning(on);
  ClearCache();
}

void QORFreeTypeFace::SetSubpixelPositioning(bool on) {
  _options.SetSubpixelPositioning(on);
  ClearCache();
}

// Advances and kernings are taken from the glyph without the pen, so they stay valid and only the
// linked faces are dropped.
void QORFreeTypeFace::SetStrokeRadius(int radius) {
  _options.SetStrokeRadius(radius);
  ClearLinkedFaces();
}

// Linked faces, too, were chosen for the size and the mode of that time.
void QORFreeTypeFace::ClearCache() const {
  _glyphs.clear();
  _kernings.clear();
  ClearLinkedFaces();
}

unsigned QORFreeTypeFace::GetCharIndex(char32_t code) const {
  // Symbol fonts keep their characters from 0xF000 on: if 0x41 isn't found, 0xF041 is tried. The
  // result is 0 when neither is there.
  constexpr FT_ULong firstSymbol = 0xF000;
  const FT_UInt index = FT_Get_Char_Index(_face, code);
  const bool isSymbolFont = _face->charmap && _face->charmap->encoding == FT_ENCODING_MS_SYMBOL;
  return index == 0 && isSymbolFont ? FT_Get_Char_Index(_face, code + firstSymbol) : index;
}

// Inserts where the order by code is kept, which the binary search in FindGlyph relies on. The
// pointer holds only until the next insertion or ClearCache.
const QORFreeTypeFace::Glyph* QORFreeTypeFace::AddGlyph(const Glyph& glyph) const {
  const auto place = std::lower_bound(_glyphs.begin(), _glyphs.end(), glyph.code,
                                      [](const Glyph& known, char32_t code) { return known.code < code; });
  return &*_glyphs.insert(place, glyph);
}

// Null for a character that only another face may have.
const QORFreeTypeFace::Glyph* QORFreeTypeFace::FindGlyph(char32_t code) const {
  const auto found = std::lower_bound(_glyphs.begin(), _glyphs.end(), code,
                                      [](const Glyph& known, char32_t c) { return known.code < c; });
  if (found != _glyphs.end() && found->code == code) return &*found;
  const FT_UInt index = GetCharIndex(code);
  // Glyph 0 is the sign for missing characters. Only code 0 may ask for it; for others it means
  // that the face lacks them.
  if (index == 0 && code != 0) return nullptr;
  if (FT_Load_Glyph(Activate(), index, GetRendering(_renderMode).loadFlags) != 0) return nullptr;
  const FT_GlyphSlot slot = _face->glyph;
  const bool isExact = GetSubpixelPositioning() &&
                       (_renderMode == RenderSubpixelUnhinted || _renderMode == RenderSubpixelLight);
  // The linear advance, untouched by hinting, is in 1/65536 and is brought to 1/64: 7.5 samples
  // are 491520, and shifted by 10 that gives 480.
  const FT_Pos width = isExact ? slot->linearHoriAdvance >> 10 : slot->advance.x;
  return AddGlyph({code,
                   false,
                   {static_cast<int>(width), static_cast<int>(slot->advance.y),
                    static_cast<int>(slot->rsb_delta), static_cast<int>(slot->lsb_delta)}});
}

// What a linked face answers is cached here under the same code, and so is a failure, so the
// search for another face isn't repeated until the cache is emptied.
HRESULT QORFreeTypeFace::GetGlyphAdvance(char32_t code, GlyphAdvance* advance) const {
  const QORVizFontCriticalSection lock;
  const Glyph* glyph = FindGlyph(code);
  if (!glyph) {
    GlyphAdvance linkedAdvance;
    const QORFreeTypeFace& face = ChooseFace(code);
    const bool isMissing = &face == this || FAILED(face.GetGlyphAdvance(code, &linkedAdvance));
    glyph = AddGlyph({code, isMissing, linkedAdvance});
  }
  // Taken before the sign is looked up, as FindGlyph(0) may insert into the vector and move the
  // entry that the pointer shows.
  const HRESULT result = glyph->isMissing ? E_FAIL : S_OK;
  if (glyph->isMissing) glyph = FindGlyph(0);
  if (glyph) *advance = glyph->advance;
  return result;
}

// Faces already linked are asked first, in the order they were added. One that the manager
// supplies joins the list, which holds its reference until ClearLinkedFaces.
const QORFreeTypeFace* QORFreeTypeFace::FindLinkedFace(char32_t code) const {
  for (const QORFreeTypeFace* const face : _linkedFaces)
    if (face->HasCharCode(code)) return face;
  QORFreeTypeFace* face = nullptr;
  if (FAILED(QORFreeTypeFontManager::Get().GetLinkedFace(this, code, &face))) return nullptr;
  AddLinkedFace(face);
  return face;
}

// A glyph that is there but damaged stays this face's: two faces could hand it to each other for ever.
const QORFreeTypeFace& QORFreeTypeFace::ChooseFace(char32_t code) const {
  // Code 0 stands for the sign itself and SecondHalf for an empty place, so no other face is
  // searched for them. Callers compare the result with this face to see whether to pass the
  // request on.
  const bool needsHelp = code != 0 && code != SecondHalf && GetLinking() && !HasCharCode(code);
  const QORFreeTypeFace* const linked = needsHelp ? FindLinkedFace(code) : nullptr;
  return linked ? *linked : *this;
}

// The list is emptied before the first release, so that a call that comes back here finds no face
// that was already let go.
void QORFreeTypeFace::ClearLinkedFaces() const {
  // A face that dies here may be linked to this one.
  for (QORFreeTypeFace* const face : std::exchange(_linkedFaces, {})) face->Release();
}

int QORFreeTypeFace::GetKerningDistance(char32_t left, char32_t right) const {
  if (!FT_HAS_KERNING(_face)) return 0;
  const FT_UInt leftGlyph = GetCharIndex(left), rightGlyph = GetCharIndex(right);
  // A pair can only be kerned within one font. If this face lacks the left character, a linked
  // face answers, provided it has both; a pair split between two faces gets 0.
  if (leftGlyph == 0 || rightGlyph == 0) {
    const QORFreeTypeFace& face = ChooseFace(left);
    return &face != this && face.HasCharCode(right) ? face.GetKerningDistance(left, right) : 0;
  }
  // The left glyph takes the upper 16 bits: glyphs 36 and 57 give 36 * 65536 + 57 = 2359353.
  const auto [entry, isNew] = _kernings.try_emplace(leftGlyph << 16 | rightGlyph);
  if (isNew) {
    // Unhinted modes take the distance as scaled; the others get it rounded to the grid, to match
    // their fitted advances.
    const bool isFitted = _renderMode != RenderUnhinted && _renderMode != RenderSubpixelUnhinted;
    FT_Vector distance{};
    FT_Get_Kerning(Activate(), leftGlyph, rightGlyph, isFitted ? FT_KERNING_DEFAULT : FT_KERNING_UNFITTED,
                   &distance);
    entry->second = static_cast<int>(distance.x);
  }
  return entry->second;
}

HRESULT QORFreeTypeFace::DrawGlyph(char32_t code, Picture& picture) const {
  const bool isStroked = GetStrokeRadius() != 0;
  // The pen needs an outline, so bitmaps embedded in the font are refused when stroking.
  const FT_Int32 flags = GetRendering(_renderMode).loadFlags | (isStroked ? FT_LOAD_NO_BITMAP : 0);
  const auto draw = [&](FT_UInt index) {
    // The size is checked between loading and rendering, before memory for the picture is taken.
    if (FT_Load_Glyph(Activate(), index, flags) != 0 || IsHuge(_face->glyph)) return E_FAIL;
    return isStroked ? StrokeGlyph(picture) : RenderGlyph(picture);
  };
  // A damaged glyph looks like a missing one.
  const FT_UInt index = GetCharIndex(code);
  // Glyph 0 is the second choice, unless it was the first one already.
  return SUCCEEDED(draw(index)) || (index != 0 && SUCCEEDED(draw(0))) ? S_OK : E_FAIL;
}

HRESULT QORFreeTypeFace::RenderGlyph(Picture& picture) const {
  const FT_GlyphSlot slot = _face->glyph;
  if (FT_Render_Glyph(slot, GetRendering(_renderMode).mode) != 0) return E_FAIL;
  picture.bitmap = &slot->bitmap;
  picture.top = slot->bitmap_top;
  picture.left = slot->bitmap_left;
  return S_OK;
}

HRESULT QORFreeTypeFace::StrokeGlyph(Picture& picture) const {
  const FT_GlyphSlot slot = _face->glyph;
  // After a failed first attempt DrawGlyph comes here again with the same picture, whose glyph
  // must be freed before the pointer is overwritten.
  if (picture.stroked) FT_Done_Glyph(std::exchange(picture.stroked, nullptr));
  // The radius is in 1/16 pixel and FreeType wants 1/64, so 24 becomes 96, which is 1.5 pixels.
  constexpr int radiusUnit = 64 / 16;
  FT_Stroker stroker;
  if (FT_Get_Glyph(slot, &picture.stroked) != 0 || FT_Stroker_New(slot->library, &stroker) != 0)
    return E_FAIL;
  FT_Stroker_Set(stroker, GetStrokeRadius() * radiusUnit, FT_STROKER_LINECAP_ROUND, FT_STROKER_LINEJOIN_ROUND,
                 0);
  // The last argument lets FreeType free the old glyph when it puts the new one in its place. On
  // an error the old one stays and the destructor of Picture frees it.
  const FT_Error error = FT_Glyph_Stroke(&picture.stroked, stroker, 1);
  FT_Stroker_Done(stroker);
  if (error != 0 || FT_Glyph_To_Bitmap(&picture.stroked, GetRendering(_renderMode).mode, nullptr, 1) != 0)
    return E_FAIL;
  // The cast holds only now that FT_Glyph_To_Bitmap has succeeded and turned the outline into a
  // bitmap glyph.
  const auto* const glyph = reinterpret_cast<const FT_BitmapGlyphRec*>(picture.stroked);
  picture.bitmap = &glyph->bitmap;
  picture.top = glyph->top;
  picture.left = glyph->left;
  return S_OK;
}

HRESULT QORFreeTypeFace::GetGlyphMetrics(char32_t code, ImageMetrics* metrics) const {
  if (const QORFreeTypeFace& face = ChooseFace(code); &face != this)
    return face.GetGlyphMetrics(code, metrics);
  if (!metrics) return S_OK;
  Picture picture;
  if (FAILED(DrawGlyph(code, picture))) return E_FAIL;
  *metrics = {static_cast<int>(picture.bitmap->width), static_cast<int>(picture.bitmap->rows),
              GetSubpixel() && !GetStrokeRadius() ? 3 : 1, picture.top, picture.left};
  return S_OK;
}

HRESULT QORFreeTypeFace::GetBitmap(char32_t code, unsigned char* buffer, size_t size) const {
  if (const QORFreeTypeFace& face = ChooseFace(code); &face != this)
    return face.GetBitmap(code, buffer, size);
  Picture picture;
  if (FAILED(DrawGlyph(code, picture))) return E_FAIL;
  // Without a buffer the call just tells whether the glyph can be drawn.
  if (!buffer) return S_OK;
  const FT_Bitmap& bitmap = *picture.bitmap;
  const size_t needed = size_t{bitmap.width} * bitmap.rows;
  // A picture of 10 by 12 samples needs 120 bytes; a smaller buffer is left untouched.
  if (needed > size) return E_FAIL;
  // A blank such as a space may have no samples at all and succeeds without a copy.
  return needed ? CopyBitmap(bitmap, buffer) : S_OK;
}

// The width is rounded down to whole pixels, so 1000 / 64 gives 15. The height is that of the
// face, whatever the text holds.
HRESULT QORFreeTypeFace::GetStringSize(const QORUnicodeString& text, int* width, int* height) const {
  *width = GetStringAdvancePrecise(text) >> 6;
  *height = _metrics.height;
  return S_OK;
}

int QORFreeTypeFace::GetStringAdvancePrecise(const QORUnicodeString& text) const {
  int width, height;
  GetStringAdvanceWidthHeight(text, width, height, QORFreeTypePen::Rightwards);
  return width;
}

void QORFreeTypeFace::GetStringAdvanceWidthHeight(const QORUnicodeString& text, int& width, int& height,
                                                  int direction) const {
  QORFreeTypePen pen(this, text);
  // Next moves the pen by one step, and only the place where it ends counts, so the body is empty.
  while (pen.Next(direction)) {
  }
  // The pen counts samples: 1920 in a subpixel mode is 640, or 10 pixels. The height is that of
  // one line plus the pen's vertical way.
  width = pen.X() / _horizontalSubpixels;
  height = _metrics.height * 64 + pen.Y();
}
