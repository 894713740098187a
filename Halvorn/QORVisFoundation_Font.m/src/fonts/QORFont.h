#pragma once

#include <cstdint>
#include <cstdio>
#include <initializer_list>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "System/QORMetaClass.h"
#include "System/QORUnicodeString.h"
#include "base/QORPermanent.h"
#include "fonts/GlyphSupport.h"

class OutlineGlyph;
class QORError;
class QORFont;
class QORString;
class SfntFontData;
struct DefaultFontFiles;
struct PixmapRenderingInformationType;
struct QOR2DGeomTextAttributeSet;
struct QOR2DGeomTextBoundingBox;
struct QOR2DGeomTextPixmap;
struct QOR2DGeomTextPixmapList;
struct QOR2DGeomTextPolylineList;
struct QOR2DGeomTextTriPrimitiveList;
struct QORFontHorHeader;
struct QORFontMetrics;
struct QORFontNames;
struct QORFontPanose;
struct QORFontPostScriptInfo;
struct QORFontVerHeader;
struct QORGlyphHorHeader;
struct QORGlyphVerHeader;

enum QORFontType : int32_t {
  QORFontTypeUndefined = -1,
  QORFontTypeStroke = 0,
  QORFontTypePostScript = 1,  // and Type 1
  QORFontTypeTrueType = 2,
  QORFontTypeCID = 3,
  QORFontTypeOpenType = 4
};

enum QORFontStyle : int32_t {
  QORFontStyleRegular = 0,
  QORFontStyleBold = 1,
  QORFontStyleItalic = 2,
  QORFontStyleBoldItalic = 3
};

// A font that the registry knows. Fonts are known by the names of their files; several entries may stand for
// one file.
struct EnvFontGeneralInformationType {
  std::string fontName;
  std::string fontPath;  // an entry without path is never found
  std::string fileExtension;
  std::string characterSet;  // "Undef" until a font class knows better
  int16_t fontType = 0;      // QORFontType
  uint32_t faceOffset = 0;   // of the face's table directory in a collection
  QORFont* font = nullptr;   // owned, made when it is first asked for
};

struct FontFile {
  std::string name, path;
};

// One slot for each 16-bit character code. Codes that a text never uses cost no memory.
class QOR_EXPORT QORGlyphTable {
 public:
  static constexpr int Count = 65536;

  QORGlyphTable();
  ~QORGlyphTable();  // what the slots hold is the font's to delete
  QORGlyphTable(const QORGlyphTable&) = delete;
  QORGlyphTable& operator=(const QORGlyphTable&) = delete;

  OutlineSupportBase*& operator[](char16_t code) { return _slots[code]; }
  OutlineSupportBase* operator[](char16_t code) const { return _slots[code]; }

 private:
  OutlineSupportBase** _slots;
};

// Releases the registry when it goes. The library's own never does: threads may show texts until the process
// has ended.
class QORFontStaticEnvironment {
 public:
  constexpr QORFontStaticEnvironment() = default;
  virtual ~QORFontStaticEnvironment();
};

// Base of all fonts, and the registry of those that the machine offers. The registry owns every font: callers
// of sGetFont keep plain pointers, which stay valid until sResetEnvironment.
//
// A concrete class reads its file in the constructor that takes the entry's index, fills the metrics and the
// glyphs, and may throw a QORFontResourceError. It lays texts out as lines in GetTextPolyLine; measuring and
// showing them is done here for all classes.
class QOR_EXPORT QORFont {
  QORDeclareRootClass;

  virtual ~QORFont();
  QORFont(const QORFont&) = delete;
  QORFont& operator=(const QORFont&) = delete;

  // Measures a text. The second form also answers the borders of the character cells along the bottom, the
  // middle and the top of the line: `length` + 1 points each, which the caller frees with free.
  virtual void Compute2DGeomTextBoundingBox(QORUnicodeString text, QOR2DGeomTextAttributeSet attributes,
                                            QOR2DGeomTextBoundingBox& box);
  virtual void Compute2DGeomTextBoundingBox(int length, const char16_t* text,
                                            QOR2DGeomTextAttributeSet attributes,
                                            QOR2DGeomTextBoundingBox& box, float*& bottomLine,
                                            float*& middleLine, float*& topLine);

  // Turns a measured text into something to draw: mode 0 triangles, 2 lines, 1 a picture of each character, 3
  // one picture. Modes 11 to 19 and 21 to 29 draw the same as 0 and 2 in less detail, down to a tenth. The
  // answer is one of the lists below or null; the next call overwrites it, whatever the font.
  virtual void* Show2DText(int mode, float, unsigned char*, int length, const char* text,
                           QOR2DGeomTextAttributeSet& attributes, QOR2DGeomTextBoundingBox& box);
  virtual void* Show2DText(int mode, PixmapRenderingInformationType* pixmapInfo, int length,
                           const char16_t* text, QOR2DGeomTextAttributeSet& attributes,
                           QOR2DGeomTextBoundingBox& box);
  // Fills the first two lists with a text so small that filled letters would lose their thin parts: those
  // of the default stroke font stand in their places, as lines, and what it lacks stays filled. `pixels` is
  // the height of the text, times its ratio. False, and nothing is filled, where small texts are shown as
  // large ones.
  virtual bool ShowSmallText(const QORUnicodeString& text, const QOR2DGeomTextAttributeSet& attributes,
                             const QOR2DGeomTextBoundingBox& box, float pixels);
  static QOR2DGeomTextTriPrimitiveList s2DTextTriPrimitives;
  static QOR2DGeomTextPolylineList s2DTextPolylines;
  static QOR2DGeomTextPixmapList s2DTextPixmaps;
  static QOR2DGeomTextPixmap s2DTextPixmap;

  // Prepares the glyphs of a text.
  virtual void InitTextShow(const char16_t* text, int length);
  virtual void InitTextShow(const QORUnicodeString& text);
  // Triangles when the flag is set, else lines.
  virtual void* Tess2DText(int& flag, int length, const char* text, QOR2DGeomTextAttributeSet& attributes,
                           QOR2DGeomTextBoundingBox& box);
  // The text as lines from (0, 0). `out` must be empty or hold blocks of the C heap.
  virtual HRESULT GetTextPolyLine(QORUnicodeString text, QOR2DGeomTextAttributeSet& attributes,
                                  QOR2DGeomTextPolylineList& out);

  // The same as triangles; only for fonts that lay out whole texts.
  virtual HRESULT GetTextPolygon(QORUnicodeString text, QOR2DGeomTextAttributeSet& attributes,
                                 QOR2DGeomTextTriPrimitiveList& out);

  // The characters between two points of the text's line, and two lines beside them: last - first + 2 points
  // each, which the caller frees with free. The window is start x, y, end x, y and the distances of the
  // lines.
  void ComputeTextApplicativeMetrics(int& first, int& last, float*& lineA, float*& lineB,
                                     QORUnicodeString text, QOR2DGeomTextAttributeSet& attributes,
                                     const float* window);
  // Height in pixels below which pictures of characters can't be read.
  int16_t ComputeMinBitmapHeight() const;

  void Get(char name[100], char path[300], short& fontKind, short& textOverride, char characterSet[30],
           short metrics[5]) const;
  void GetFontPath(QORUnicodeString& a, QORUnicodeString& b) const { a = _fontPathA, b = _fontPathB; }
  void SetFontPath(const QORUnicodeString& a, const QORUnicodeString& b) { _fontPathA = a, _fontPathB = b; }
  QORFontType GetFontType() const { return _fontType; }
  // The first question reads the names of all fonts.
  QORFontStyle GetFontStyle() const;
  // Whether its characters have an inside. Texts are filled when sTextFill is on, too.
  bool CanBeFilled() const { return _fontKind != QORFontTypeStroke; }

  // What the font file says, in font units. S_OK, or E_FAIL for what the file lacks. Like texts, questions
  // make fonts read what they need. Texts hold s_MutexForQORFont (twod/QOR2DGeometricTextGP.h) meanwhile: so
  // must whoever asks a font while other threads make or show texts.
  HRESULT GetFontHorHeader(QORFontHorHeader& header);
  HRESULT GetFontVerHeader(QORFontVerHeader& header);
  HRESULT GetFontMetrics(QORFontMetrics& metrics);
  HRESULT GetFontNames(QORFontNames& names);
  HRESULT GetFontPanoseInfo(QORFontPanose& panose);
  HRESULT GetFontPostscriptInfo(QORFontPostScriptInfo& info);
  HRESULT GetGlyphHorHeader(char16_t code, QORGlyphHorHeader& header);
  HRESULT GetGlyphVerHeader(char16_t code, QORGlyphVerHeader& header);
  // Widths of the characters 0 to count - 1, which the caller frees with delete[].
  HRESULT GetPrintFontMetrics(int& ascender, int& descender, int& capHeight, int& stemWidth, int& firstChar,
                              int& lastChar, int& count, int*& widths);

  // The registry. It looks for fonts at the first call, and again after sResetEnvironment or a failure.
  // TrueType fonts of a host lie in a folder "Fonts" below one that the environment variable QORFontPath
  // names.
  //
  // The font of this name, or null after a report. From version 18000 on, TrueType fonts are read by the
  // OpenType engine; 0xFFFFFFFF counts as 0. With proxies, the substitutes of missing fonts are found, too.
  static QORFont* sGetFont(const char* name, unsigned version, bool includeProxies);
  static const char* sGetDefaultFont();
  static void sGetDefaultFont(const char*& name, const char*& variablePitchName, const char*& fixedPitchName);
  static int sGetFontCount();
  static const char* sGetFontName(int number);  // from 1
  // From here on fonts have their index in the table.
  static void sGetFontGeneralInformation(int index, QORString& name, int& fontType, QORString& characterSet);
  static void sGetFontOtherGeneralInformation(int index, QORString& longTabName, QORString& shortTabName,
                                              int& isBold, int& isItalic, QORString& familyName,
                                              int& isVariablePitch, float& italicAngle, QORString& weight,
                                              QORString& fullName, QORString& fontName);
  static void sGetFontOtherGeneralInformation(int index, QORUnicodeString& longTabName,
                                              QORUnicodeString& shortTabName, int& isBold, int& isItalic,
                                              QORUnicodeString& familyName, int& isVariablePitch,
                                              float& italicAngle, QORUnicodeString& weight,
                                              QORUnicodeString& fullName, QORUnicodeString& fontName);
  static void sGetFontStyle(int index, int& bold, int& italic);
  // The next sGetFont makes a new object. To take a font from another file: unload it, change its path, ask.
  // Both compare names exactly.
  static void sUnloadFont(const char* name);
  static void sChangeFontPath(const char* name, const char* newPath);
  static void sResetEnvironment();
  // The version that new texts have.
  static unsigned sGetVisuFontCurrentVersion() { return 21000; }

  static void sComputeGeomAttributeSet(QOR2DGeomTextAttributeSet& out, const float* position,
                                       QORUnicodeString text, float height, int horizontalAnchor,
                                       int verticalAnchor, int pitchMode, const QORFont* font, int textPath,
                                       float angle, float spacing, float ratio, float slantAngle, int kerning,
                                       unsigned version);
  // Without a font, the default one measures the text.
  static void sComputeTextGlobalMetrics(QOR2DGeomTextBoundingBox& box, QORUnicodeString text,
                                        QOR2DGeomTextAttributeSet& attributes, const QORFont* font);

  // For the readers of font files.
  //
  // Finds a table of an open font file, whose directory starts at an offset.
  static HRESULT GetTableEntry(FILE* file, const char* tag, unsigned& offset, unsigned& length,
                               unsigned directoryOffset);
  // The glyph of a character in such a file, or 0.
  static HRESULT GetGlyphIndex(FILE* file, char16_t code, int& glyph, unsigned faceOffset);
  // Those of many; see SfntFontData::GetGlyphIndicesForRange.
  static HRESULT GetAllGlyphIndices(FILE* file, int* glyphs, unsigned first, unsigned last,
                                    unsigned faceOffset);
  // Adds the files of this folder below each font root, one for each name.
  static void sLookForFilesFromGivenSubDirectory(std::vector<FontFile>& files, const char* subDirectory,
                                                 std::initializer_list<const char*> extensions);
  // Writes an error on standard error, once for each kind. The class name is "QORFont".
  static void sSendErrorMessage(const char* className, const QORError* error);

  // The table: fonts, then stand-ins for missing ones, then those with the user's own characters, which
  // sEnvFontCount leaves out. It is read under the font lock.
  static EnvFontGeneralInformationType* sEnvFontGenInfo;
  static int sEnvFontCount;  // -1 until the registry found fonts
  static int sEnvIncludingTTEFontCount;
  static int _numProxyFontsInEnv;
  // The folders below which fonts are looked for. The library's own one is the last.
  static std::string* sEnvFontRoot;
  static int16_t sEnvFontRootCount;
  static std::span<const std::string> sGetFontRoots() { return {sEnvFontRoot, size_t(sEnvFontRootCount)}; }
  // Null while the registry is empty.
  static const char* sGetDefaultStrokeFontName();
  static QORFont* sDefaultStrokeFont;

  static constexpr double sVisualizationPixelHeight = 5 / 18.;
  static constexpr double sPixmapBaseHeightInMM = 50 / 3.;
  static double sApplicativePixelHeight[2];  // for applications
  static int16_t sTextFill;
  static double sTextQual;  // how far outlines may be off, in font heights

  static bool sTestFont;  // QOR_TEST_FONT: links between fonts come from files
  static bool sTTFR17;    // QOR_TTF_R17: the OpenType engine leaves TrueType fonts alone

  // What the font classes fill and texts read.
  double _pixelFactor = 2 / sVisualizationPixelHeight;
  int16_t _fontIndex = 0;  // in the table
  std::string _fontName;
  std::string _fontFilePath;
  uint16_t _fontKind = 0;  // QORFontType of the file
  // 1 proportional, 0 all characters have one width; 0xFFFF leaves it to the text.
  uint16_t _fontTextOverride = 0xFFFF;
  bool _isLineFontLibrary = false;  // "LINE.fontlib" holds line types
  // The cell of a character: top, unit height, bottom, right, left.
  int16_t _fontMetrics[5] = {};
  int GetUnitHeight() const { return _fontMetrics[1] ? _fontMetrics[1] : 100; }
  // Of all glyphs: top, bottom, right, left; of those in texts: top, bottom.
  int16_t _glyphExtents[6] = {};
  // GlyphTableEntry, or QORStrokeGlyph in a stroke font.
  QORGlyphTable _glyphs;
  char16_t _replacementCode = u'_';
  OutlineSupportBase* _replacementGlyph = nullptr;  // one of _glyphs
  // What a PostScript font is replaced by.
  void* m_pSubstituteData = nullptr;

 protected:
  explicit QORFont(int fontIndex);
  QORFont() = default;

  // How a class turns texts into lines and triangles: glyph by glyph, from the glyph table; or the whole text
  // at once, in font units (the text's matrix is still to be applied) or in those of the text.
  enum TextLayout { GlyphByGlyph, TextInFontUnits, TextInTextUnits };
  virtual TextLayout GetTextLayout() const { return GlyphByGlyph; }
  // The tables of the font file, read at the first call; null for formats without such tables. The getters
  // above answer from them.
  virtual SfntFontData* GetSfntFontData() { return nullptr; }
  // The font that shows a character. One that helps out comes with its glyph, which otherwise may stay unset.
  virtual QORFont& FindSfntGlyph(char16_t code, int& glyph);
  // Whether the font that shows a letter has another one, too.
  virtual bool HasBeside(char16_t letter, char16_t other);
  // See QORJoinMarks. All that measures or shows a text does so first.
  std::u16string JoinMarks(std::u16string_view text);
  // Fills the glyph table for a text that is about to be measured or shown.
  virtual void PrepareGlyphs(const char16_t* text, int length);
  // Measures a character, or all of a text where neighbours matter. The text's version is set, its marks are
  // joined.
  virtual void MeasureCharacter(char16_t code, const QOR2DGeomTextAttributeSet& attributes,
                                GlyphMeasure& measure);
  virtual void MeasureCharacters(std::u16string_view text, const QOR2DGeomTextAttributeSet& attributes,
                                 std::span<GlyphMeasure> measures);

  // Whether letters stand for symbols.
  virtual bool IsForSymbols() const { return false; }
  // Shows a letter of the default stroke font in the place of one of this font: at a point, and so wide, in
  // units that the matrix turns into those of the text. False for what the stroke font lacks.
  bool ShowStrokes(char16_t code, QORMathPoint2Df at, int advance, const QORMathPoint2Df& origin,
                   const float* matrix, float pixels) const;

  void SetFontType(QORFontType type) { _fontType = type; }
  void SetFontStyle(QORFontStyle style) { _fontStyle = style; }

  // What the text that is being turned into triangles has so far, in fonts that lay out whole texts.
  int textPrimitiveTotal = 0, textVertexTotal = 0, textIndexTotal = 0;

 private:
  class Tables;

  void* ShowWholeText(int mode, int length, const char16_t* text, QOR2DGeomTextAttributeSet& attributes,
                      const QOR2DGeomTextBoundingBox& box);
  // `pixels` is that of a small text, else 0.
  void* ShowGlyphs(int mode, int length, const char16_t* text, const QOR2DGeomTextAttributeSet& attributes,
                   const QOR2DGeomTextBoundingBox& box, unsigned version, float pixels = 0);
  void* ShowPixmaps(int mode, const PixmapRenderingInformationType& info, int length, const char16_t* text,
                    QOR2DGeomTextAttributeSet& attributes, QOR2DGeomTextBoundingBox& box);
  // Of an outline font: the glyph or the one for missing characters, null without either.
  OutlineGlyph* GetOutlineGlyph(char16_t code) const;

  // Building the table, and its steps. They throw font errors.
  static void sInitializeStaticData();
  static void sFindFontRoots(bool withSystemFonts);
  static std::vector<FontFile> sFindFontFiles(bool withSystemFonts);
  // A collection's own name stands for its first font; the others get names with numbers.
  static void sUpdateFontNameListForTTC(std::vector<FontFile>& files, size_t first);
  // Adds the files with the user's own characters.
  static void sUpdateFontNameListForTTE(std::vector<FontFile>& files);
  // The fonts that would suit the user, be they installed or not.
  static DefaultFontFiles sComputeDefaultFontName();
  static void sChooseDefaultFonts(const std::vector<FontFile>& files);

  static const char *sDefaultFontName, *sDefaultVariablePitchFontName, *sDefaultFixedPitchFontName;
  static const char* sDefaultStrokeFontName;
  static QORPermanent<QORFontStaticEnvironment> sStaticEnvironment;

  QORUnicodeString _fontPathA, _fontPathB;
  QORFontType _fontType = QORFontTypeUndefined;
  mutable std::optional<QORFontStyle> _fontStyle = QORFontStyleRegular;  // none until somebody asks
};

// Non-zero: slanted characters keep their height along the slant. Set by applications that print.
extern QOR_EXPORT int PrintSlantMatrix;
