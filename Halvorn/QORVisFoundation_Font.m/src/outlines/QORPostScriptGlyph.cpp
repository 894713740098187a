/*
 * Turns a charstring into flattened contours, triangles and small pixel images. Tessellate goes
 * through MakeOutline, then orients, groups and triangulates the contours and keeps both results
 * under the pass number. Pass 0 also sets the metrics, and since DrawPixmap takes its box from
 * them, pass 0 has to run before an image is asked for. Images take another path: GetPixmap
 * searches a list by angle and on a miss draws with the related TrueType face, not from the
 * charstring.
 */
#include "outlines/QORPostScriptGlyph.h"

#include <algorithm>
#include <cmath>

#include "Image/QORPixelImage.h"
#include "Image/QORScreenFont.h"
#include "Math/QORMathConstant.h"
#include "fonts/QORFontReport.h"
#include "outlines/CharStringInterpreter.h"
#include "outlines/GlyphContours.h"
#include "outlines/GlyphTriangles.h"
#include "outlines/QORPostScriptFont.h"

QORPostScriptGlyph::QORPostScriptGlyph(char16_t code, std::string name,
                                       const std::vector<unsigned char>& charString, QORPostScriptFont& font,
                                       int part, unsigned char byteCode)
    : OutlineGlyph(static_cast<int>(charString.size()), charString.data()),
      name(std::move(name)),
      font(font),
      part(part),
      _byteCode(byteCode) {
  this->code = code;
}

std::unique_ptr<GlyphContours> QORPostScriptGlyph::MakeOutline(QOROutlineFont& outlineFont, int pass,
                                                               int updateFontExtents) {
  GlyphOutlineBuilder builder;
  CharStringInterpreter interpreter(builder);
  // What was drawn before a fault is shown.
  CatchFontErrors([&] { interpreter.InterpretType1CharString(*this); });
  const double quality = pass == 0 ? QORFont::sTextQual : outlineFont.Quality;
  // The quality is relative to the font's height in word 1, so a font on a finer grid gets the
  // same relative detail.
  std::unique_ptr<GlyphContours> outline = builder.Flatten(quality * outlineFont._fontMetrics[1]);
  if (pass == 0) {
    const GlyphCell box = outline->ComputeBounds();
    const int advance = interpreter.GetAdvance();
    // A box with top 0, as for a space, borrows the advance as its height: top 0 and advance 250
    // give top 250.
    top = box.top != 0 ? box.top : advance;
    bottom = box.bottom, right = advance, left = 0;
    if (auto* const entry = static_cast<GlyphTableEntry*>(outlineFont._glyphs[code])) {
      entry->top = static_cast<int16_t>(top), entry->bottom = static_cast<int16_t>(bottom);
      entry->right = static_cast<int16_t>(right), entry->left = static_cast<int16_t>(left);
    }
    if (updateFontExtents) {
      int16_t* const all = outlineFont._glyphExtents;
      // The extents can only grow here: words 0 and 2 keep maxima, words 1 and 3 minima.
      all[0] = static_cast<int16_t>(std::max<int>(all[0], top));
      all[1] = static_cast<int16_t>(std::min<int>(all[1], bottom));
      all[2] = static_cast<int16_t>(std::max<int>(all[2], right));
      all[3] = static_cast<int16_t>(std::min<int>(all[3], left));
    }
  }
  return outline;
}

void QORPostScriptGlyph::Tessellate(QOROutlineFont& outlineFont, int pass, int updateFontExtents) {
  std::unique_ptr<GlyphContours> outline = MakeOutline(outlineFont, pass, updateFontExtents);
  outline->ComputeOrientations();
  outline->GroupHoles();
  triangles[pass] = outline->Triangulate();
  // The move comes last because it empties outline, which Triangulate still needs.
  contours[pass] = std::move(outline);
}

const GlyphPixmap* QORPostScriptGlyph::GetPixmap(float angle, bool forSmallText) {
  // In degrees: an image drawn at 30 also serves 27 or 35.
  constexpr float tolerance = 5;
  const auto find = [&] {
    return std::find_if(_pixmaps.begin(), _pixmaps.end(), [&](const Pixmaps& pixmaps) {
      return std::abs(std::fmod(angle - pixmaps.angle + 180, 360.f) - 180) <= tolerance;
    });
  };
  auto found = find();
  if (found == _pixmaps.end()) {
    RenderTextToDIB(angle);
    // Searched again because push_back may have moved the elements, which makes the old iterator
    // invalid.
    found = find();
  }
  if (_pixmaps.empty()) return nullptr;
  // A miss even now, as for an angle that is not a number, takes the newest image. The test for an
  // empty list above makes the step back legal.
  if (found == _pixmaps.end()) --found;
  return (forSmallText ? found->small : found->large).get();
}

void QORPostScriptGlyph::RenderTextToDIB(float angle) {
  if (!font.GetRelatedTrueType()) return;
  // Both sizes are drawn at once, so a later request for either finds its image. The numbers are
  // the pixels that the height in word 1 takes.
  _pixmaps.push_back({angle, DrawPixmap(angle, 60), DrawPixmap(angle, 20)});
}

// Rotates the corners of the cell, sizes an image around them and lets the screen font draw into
// it. The related face must exist; RenderTextToDIB checks that.
std::unique_ptr<GlyphPixmap> QORPostScriptGlyph::DrawPixmap(float angle, int size) const {
  const RelatedTrueTypeRecord& face = *font.GetRelatedTrueType();
  const int capHeight = font._fontMetrics[1], fullHeight = font._glyphExtents[0] - font._glyphExtents[1];
  // Scale 0 avoids a division by zero; the box then shrinks to nothing and the image to 2 by 2
  // pixels.
  const double scale = capHeight ? static_cast<double>(size) / capHeight : 0;
  const double cosine = std::cos(angle * QORDegreeToRadian), sine = std::sin(angle * QORDegreeToRadian);
  // For size 60 a corner lies at most 480 pixels from the origin on either axis, so the image
  // can't exceed 962 by 962.
  const double limit = 8. * size;  // which only a damaged font reaches
  double xMin = 0, xMax = 0, yMin = 0, yMax = 0;
  for (const int x : {left, right}) {
    for (const int y : {bottom, top}) {
      const double px = std::clamp((x * cosine - y * sine) * scale, -limit, limit);
      const double py = std::clamp((x * sine + y * cosine) * scale, -limit, limit);
      xMin = std::min(xMin, px), xMax = std::max(xMax, px);
      yMin = std::min(yMin, py), yMax = std::max(yMax, py);
    }
  }
  // The 2 extra pixels leave a margin of one around the box: xMin -3.2 and xMax 40.5 give width 46
  // and originX 4.2.
  const int width = static_cast<int>(std::ceil(xMax - xMin)) + 2;
  const int height = static_cast<int>(std::ceil(yMax - yMin)) + 2;
  const double originX = 1 - xMin, originY = 1 - yMin;
  auto* const image = new QORPixelImage(width, height, L);
  auto pixmap =
      std::make_unique<GlyphPixmap>(image, static_cast<float>(originX), static_cast<float>(originY));
  if (unsigned char* const pixels = image->GetPixelsToModify()) {
    // The face is asked for by full height, not cap height: extents 900 and -300 with cap height
    // 700 and size 60 give 1200 * 60 / 700, rounded to 103.
    const auto faceHeight =
        static_cast<int>(std::lround(std::clamp(capHeight ? fullHeight * scale : fullHeight, 1., limit)));
    const QORScreenFont screenFont({face.faceName, faceHeight, face.weight, face.italic != 0});
    screenFont.DrawCharacter(face.isUnicode ? code : _byteCode, angle, static_cast<int>(originX),
                             static_cast<int>(std::ceil(originY)), pixels, width, height);
  }
  return pixmap;
}
