/*
 * Makes the screen fonts of annotations when first needed and picks among them by one index, style
 * * 7 + size. GetFonts loads the table under a lock and later returns it without one. The style
 * and size that a thread asks for sit in two thread-local values, which GetFontIndex reads, so
 * they must be set before an index is asked for. Measuring then goes through GetScreenFont with
 * that index.
 */
#include "primitives/QORCharacterFont.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <mutex>

#include "System/QORGetEnv.h"
#include "System/QORReportsAfterLock.h"
#include "System/QORString.h"
#include "base/HalvornToVisuFConnectTool.h"
#include "fonts/QORFont.h"
#include "settings/QORGeomVisuTessSetting.h"
#include "support/QORSupport.h"
#include "texturefonts/QORFreeType.h"
#include "viewpoint/QORViewpoint.h"

QORImplementRootClass(QORCharacterFont);

constinit thread_local uint32_t QORCharacterFont::_currentFont = 0;
constinit thread_local uint32_t QORCharacterFont::_currentHeight = 0;

namespace {

// Of the characters, in pixels.
constexpr int Heights[QORCharacterFont::Sizes] = {14, 5, 8, 11, 14, 17, 20};
constexpr int BoldWeight = 700;

// One for all, as the first to load also chooses the face for the others.
constinit std::mutex loadingMutex;

// The face that the registry finds in a font file, or the given one.
QORUnicodeString GetFaceOfFile(const char* file, const QORUnicodeString& face) {
  const QORFont* const font = QORFont::sGetFont(file, 0xFFFFFFFF, false);
  if (!font) return face;
  // Names are numbered from 1 up to the first null, while the call for further information counts
  // from 0, hence number - 1.
  for (int number = 1; const char* const name = QORFont::sGetFontName(number); ++number) {
    if (font->_fontName != name) continue;
    QORUnicodeString longTabName, shortTabName, family, weight, fullName, fontName;
    int isBold = 0, isItalic = 0, isVariablePitch = 0;
    float italicAngle = 0;
    QORFont::sGetFontOtherGeneralInformation(number - 1, longTabName, shortTabName, isBold, isItalic, family,
                                             isVariablePitch, italicAngle, weight, fullName, fontName);
    return family.IsEmpty() ? face : family;
  }
  return face;
}

QORUnicodeString ChooseFace(const QORUnicodeString& systemFace) {
  QORUnicodeString face = systemFace;
  // Recorded sessions are compared by what they draw.
  if (QORGetEnv("BVK_TKZ_IN") && QORGetEnv("BVK_TKZ_TMP")) face = GetFaceOfFile("Tahoma.ttf", face);
  // Comes second, so a file named here wins over the one for recorded sessions. A file that isn't
  // found leaves the face as it was.
  if (const char* const file = QORGetEnv("SET_DEFAULT_FONT"); file && *file) face = GetFaceOfFile(file, face);
  return face;
}

int GetStyle() {
  const uint32_t style = QORCharacterFont::_currentFont;
  // A style beyond the table counts as 0: 4 stays 4, but 5 gives 0.
  return style < uint32_t{QORCharacterFont::Styles} ? static_cast<int>(style) : 0;
}

}  // namespace

QORUnicodeString& QORCharacterFont::GetCurrentFontName() {
  // Fonts may be used while the process ends.
  static QORUnicodeString& _currentFontName = *new QORUnicodeString;
  return _currentFontName;
}

QORCharacterFont& QORCharacterFont::GetShared() {
  static QORCharacterFont* const font = new QORCharacterFont;
  return *font;
}

QORCharacterFont::QORCharacterFont() = default;

// Resets the values of the destroying thread only, as each thread has its own.
QORCharacterFont::~QORCharacterFont() {
  _currentFont = 0;
  _currentHeight = 0;
}

void QORCharacterFont::Destroy() {
  delete this;
}

const QORCharacterFont::Fonts& QORCharacterFont::GetFonts() const {
  // The acquire pairs with the store of true below, so a thread that sees the flag also sees the
  // finished fonts.
  if (_loaded.load(std::memory_order_acquire)) return _fonts;
  const QORReportingLock lock(loadingMutex);
  // Asked again under the lock, as another thread may have loaded while this one waited. The flag
  // is set even if Load found no system font, so that isn't tried again.
  if (!_loaded) Load(QORUnicodeString(), _fonts);
  _loaded = true;
  return _fonts;
}

void QORCharacterFont::CreateFreeTypeFaces(const QORUnicodeString& fontName) {
  const QORReportingLock lock(loadingMutex);
  // Overwrites the table in place, to which GetFonts hands out references; this is why nobody may
  // draw meanwhile.
  Load(fontName, _fonts);
  _loaded = true;
}

void QORCharacterFont::DestroyFreeTypeFaces() {
  const std::lock_guard lock(loadingMutex);
  // The flag falls before the fonts go, so the next GetFonts waits for the lock and loads anew.
  _loaded = false;
  _fonts = {};
}

// Without a name, from the current face.
void QORCharacterFont::Load(const QORUnicodeString& fontName, Fonts& fonts) {
  QORScreenFontDescription system;
  if (!QORScreenFont::GetSystemFont(system)) return;
  QORUnicodeString& current = GetCurrentFontName();
  // Chosen once for all instances, and even when a name is given. That name serves this table only
  // and doesn't become the current face.
  if (current.IsEmpty()) current = ChooseFace(system.family);
  const QORUnicodeString& name = fontName.IsEmpty() ? current : fontName;

  const float scale = QORGetDisplayerPointToPixelScale();
  // Fractions are cut off: at a scale of 1.25, 11 becomes 13. A scale of 0 or less leaves the
  // height alone.
  const auto getPixels = [&](int height) { return scale > 0 ? static_cast<int>(height * scale) : height; };
  // The option 2 moves letters such as "AV" together; the others change nothing here.
  const char* const options = QORGetEnv("QORVisUseFreeType");
  // Must be set before the styles are filled, as each copies it from here.
  system.kerning = options && QORFreeType::FaceOptions(std::atoi(options)).GetKerning();
  QORScreenFontDescription styles[Styles];
  std::fill_n(styles, Styles, system);
  styles[2].weight = styles[4].weight = BoldWeight;
  styles[3].italic = styles[4].italic = true;
  // Messages and captions have the same font here, which also tells what height reads well.
  const int wanted = QORScreenFont({name, system.height, system.weight, system.italic}).GetMetrics().height;
  for (int style = 0; style < Styles; ++style) {
    QORScreenFont* const sizes = fonts.fonts[style];
    for (int size = 0; size < Sizes; ++size)
      sizes[size] = QORScreenFont(
          {name, -getPixels(Heights[size]), styles[style].weight, styles[style].italic, system.kerning});
    // Begins at 1, as size 0 is the default and out of the rising order. It stops at the first
    // height that reaches the wanted one, or at the largest size: with heights 6, 10, 13, 17 and
    // 15 wanted, it takes 17.
    int size = 1;
    while (size + 1 < Sizes && sizes[size].GetMetrics().height < wanted) ++size;
    fonts.defaultHeights[style] = sizes[size].GetMetrics().height;
  }
}

const QORScreenFont& QORCharacterFont::GetScreenFont(int index) const {
  static const QORScreenFont none;
  // Index 17 is style 2, size 3. Any index outside the table, TooSmall included, gives the empty
  // font without loading anything.
  return index >= 0 && index < Styles * Sizes ? GetFonts().fonts[index / Sizes][index % Sizes] : none;
}

int QORCharacterFont::GetFontIndex(float height) const {
  const int style = GetStyle();
  int size = 0;
  // A size asked for by the thread goes before the height. Sizes count from 1, so 3 with style 2
  // gives index 2 * 7 + 2 = 16, and 9 is cut to the last size.
  if (_currentHeight != 0) {
    size = static_cast<int>(std::min(_currentHeight, uint32_t{Sizes})) - 1;
  } else if (height != 0) {
    const QORScreenFont* const sizes = GetFonts().fonts[style];
    // Heights rise from size 1 on, so the last match is the largest that fits. Without a match,
    // size 0 stays.
    for (int i = 1; i < Sizes; ++i)
      if (static_cast<float>(sizes[i].GetMetrics().height) <= height) size = i;
  }
  return style * Sizes + size;
}

int QORCharacterFont::GetAnnotationFontIndex(float height, float pixelSize) const {
  if (height == 0) return GetFontIndex(0);
  const float pixels = height / pixelSize;
  // Written as a negation so that NaN is caught along with zero and negative values.
  if (!(pixels > 0)) return TooSmall;
  const int index = GetFontIndex(pixels);
  // Size 0 here means that no font was low enough, unless the thread itself asked for size 1,
  // which is also index 0 of its style.
  return _currentHeight == 0 && index % Sizes == 0 ? TooSmall : index;
}

int QORCharacterFont::GetFontHeight(int index) const {
  return GetScreenFont(index).GetMetrics().height;
}

int QORCharacterFont::GetDefaultHeight() const {
  return GetFonts().defaultHeights[GetStyle()];
}

void QORCharacterFont::GetStringSize(const QORUnicodeString& text, int* width, int* height, int* descent,
                                     int index) const {
  const QORScreenFont& font = GetScreenFont(index);
  *width = font.GetTextWidth(text);
  *height = font.GetMetrics().height;
  *descent = font.GetMetrics().descent;
}

void GetModelSizeOfAnnotation(const QORUnicodeString* text, QORViewpoint* viewpoint, float& width,
                              float& height) {
  QORVizViewer* viewer = text && viewpoint ? viewpoint->GetVizViewer() : nullptr;
  QORSupport* support = nullptr;
  // Leaves before either output is touched, which is how they keep their values.
  if (!viewer || !HalvornToVisuFConnectTool::GetSupport(viewer, support) || !support) return;
  const QORCharacterFont* const font = support->GetCharacterFont();
  if (!font) return;
  const float pixelsPerMM = support->GetMMInSupportUnit(), ratio = support->GetRatioWH();
  float viewWidth = 0, viewHeight = 0;
  HalvornToVisuFConnectTool::GetGraphicSize(viewer, viewWidth, viewHeight);

  constexpr float TextHeight = 5;
  const float scale = viewpoint->GetScaleFactor(viewWidth, viewHeight, pixelsPerMM, ratio);
  int pixelWidth, pixelHeight, descent;
  // Dividing by scale and zoom turns the fixed text height into the height that GetFontIndex
  // compares with the fonts.
  font->GetStringSize(*text, &pixelWidth, &pixelHeight, &descent,
                      font->GetFontIndex(TextHeight / (scale * viewpoint->GetZoom())));
  const auto getPoint = [&](int x, int y) {
    QORMathPointf nearPoint, farPoint;
    viewpoint->ComputeModelFromPixel(static_cast<float>(x), static_cast<float>(y), nearPoint, farPoint,
                                     viewWidth, viewHeight, pixelsPerMM, ratio);
    return nearPoint;
  };
  // The last pixel of a text 100 wide is 99, hence the - 1. Both points are taken on the near
  // side, so their difference is the extent there.
  const QORMathVectorf size = getPoint(pixelWidth - 1, pixelHeight - 1) - getPoint(0, 0);
  // The sign depends on how the view is turned, and only the size matters.
  width = std::abs(size.x);
  height = std::abs(size.y);
}
