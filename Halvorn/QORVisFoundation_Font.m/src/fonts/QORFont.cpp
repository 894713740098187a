/*
 * Keeps the process-wide table of fonts and makes a font when it is first asked for. A request
 * goes from sGetFont through a search of the table, without regard to case, to CreateFont, which
 * may borrow the file of a substitute. Entries own the fonts they hold; sUnloadFont and the line
 * type fonts pass theirs to UnloadedFonts, and sResetEnvironment deletes them all, which ends the
 * life of pointers handed out before. sGetFont calls itself while holding the critical section, so
 * that must admit the same thread again. GetTableEntry stands apart: it finds a table in an open
 * font file.
 */
#include "fonts/QORFont.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <map>
#include <strings.h>

#include "System/QORFiles.h"
#include "System/QORListVal.h"
#include "fonts/FontFormats.h"
#include "fonts/QOR2DGeomText.h"
#include "fonts/QORFontCallbackManager.h"
#include "fonts/QORFontFunctions.h"
#include "fonts/QORFontMapManager.h"
#include "fonts/QORFontReport.h"
#include "fonts/QORVizFontCriticalSection.h"
#include "fonts/VisFontServices.h"
#include "outlines/OutlineGlyph.h"
#include "outlines/QOROutlineFont.h"
#include "outlines/QORStrokeFont.h"

QORImplementRootClass(QORFont);

constinit QORPermanent<QORFontStaticEnvironment> QORFont::sStaticEnvironment;

QORFontStaticEnvironment::~QORFontStaticEnvironment() {
  QORFont::sResetEnvironment();
  VisFontServices::sCleanup();
}

constinit int PrintSlantMatrix = 0;

namespace {

constexpr size_t MaxNameLength = 160, MaxPathLength = 1024;

bool IsSet(const char* text, size_t maxLength) {
  return text && strlen(text) <= maxLength;
}

void ReportMissing(const char* name) {
  QORFontCallbackManager::GetQORFontCallbackManager()->DispachQORFontCallback(QORFontNotFound,
                                                                              name ? name : "");
  ReportFontError(FoInNotExist, name);
}

bool IsItalicStroke(const std::string& name) {
  const size_t position = name.find("_Italic");
  return position != name.npos && position > 0;
}

// Stand-ins lie between the fonts that were found and those with the user's own characters.
EnvFontGeneralInformationType* FindEntry(const char* name, bool includeProxies) {
  const int firstProxy = QORFont::sEnvFontCount - QORFont::_numProxyFontsInEnv;
  for (int i = 0; i < QORFont::sEnvIncludingTTEFontCount; ++i) {
    if (!includeProxies && i == firstProxy) i = QORFont::sEnvFontCount;
    if (i == QORFont::sEnvIncludingTTEFontCount) break;
    EnvFontGeneralInformationType& entry = QORFont::sEnvFontGenInfo[i];
    if ((entry.font || !entry.fontPath.empty()) && strcasecmp(entry.fontName.c_str(), name) == 0)
      return &entry;
  }
  return nullptr;
}

// Has a missing font read the file of its substitute, whose name it answers.
std::string TakeSubstitute(EnvFontGeneralInformationType& entry, const char* name, unsigned version) {
  const QORFontMapManager& map = QORFontMapManager::sGetFontMapManager();
  if (!map.IsFontFileMissing(name)) return {};
  const QORUnicodeString file = map.GetSubstituteFontFile(name);
  if (file.IsEmpty() || file == name) return {};
  const QORFont* const font = QORFont::sGetFont(file.ConvertToChar(), version, false);
  if (!font) return {};
  const EnvFontGeneralInformationType& substitute = QORFont::sEnvFontGenInfo[font->_fontIndex];
  entry.fontPath = substitute.fontPath;
  entry.characterSet = substitute.characterSet;
  entry.fontType = substitute.fontType;
  entry.faceOffset = substitute.faceOffset;
  entry.fileExtension = substitute.fileExtension;
  // The entry keeps its own fontName, so later searches still find it under the missing font's
  // name; only the making of the font uses the answered one.
  return substitute.fontName;
}

void CreateFont(EnvFontGeneralInformationType& entry, const char* name, bool includeProxies,
                unsigned version) {
  const std::string substitute = includeProxies ? TakeSubstitute(entry, name, version) : std::string();
  const std::string& file = substitute.empty() ? entry.fontName : substitute;
  const auto index = static_cast<int>(&entry - QORFont::sEnvFontGenInfo);
  // MakeFont gets the index of the entry itself, not of the substitute. If it fails, the entry
  // stays without a font and the next request tries again.
  CatchFontErrors([&] { entry.font = MakeFont(file.c_str(), index); });
}

// By case: unlike sGetFont, those who change an entry mean exactly this one.
EnvFontGeneralInformationType* FindExactEntry(const char* name) {
  for (int i = 0; i < QORFont::sEnvFontCount; ++i) {
    if (QORFont::sEnvFontGenInfo[i].fontName == name) return &QORFont::sEnvFontGenInfo[i];
  }
  return nullptr;
}

// Texts keep plain pointers to fonts, so that an unloaded font stays until the environment is reset.
std::vector<QORFont*>& UnloadedFonts() {
  // Made with new and never destroyed, so it can still be used while other static objects are
  // being destroyed.
  static auto& fonts = *new std::vector<QORFont*>;
  return fonts;
}

// What stands in for the usual font of line types, by its path. UnloadedFonts owns it.
struct LineTypeFont {
  QORFont* font = nullptr;
  int64_t modificationTime = 0;
};
std::map<std::string, LineTypeFont>& LineTypeFonts() {
  static auto& fonts = *new std::map<std::string, LineTypeFont>;
  return fonts;
}

void Copy(char* to, size_t size, const std::string& from) {
  const size_t length = std::min(size - 1, from.size());
  memcpy(to, from.data(), length);
  to[length] = '\0';
}

}  // namespace

// A zeroed slot means that there is no glyph for a code, which the destructor of QORFont relies
// on.
QORGlyphTable::QORGlyphTable()
    : _slots(static_cast<OutlineSupportBase**>(std::calloc(Count, sizeof(OutlineSupportBase*)))) {
  if (!_slots) throw std::bad_alloc();
}

QORGlyphTable::~QORGlyphTable() {
  std::free(_slots);
}

QORFont::QORFont(int fontIndex) : _fontIndex(static_cast<int16_t>(fontIndex)) {
  // The entry is copied, so a later sChangeFontPath does not reach a font that exists. The index
  // must lie within the table.
  const EnvFontGeneralInformationType& entry = sEnvFontGenInfo[fontIndex];
  _fontName = entry.fontName;
  _fontFilePath = entry.fontPath;
  _fontKind = static_cast<uint16_t>(entry.fontType);
  _isLineFontLibrary = _fontName == "LINE.fontlib";
  _fontStyle.reset();
}

QORFontStyle QORFont::GetFontStyle() const {
  const QORVizFontCriticalSection lock;
  // Worked out on the first call and kept; only the value 1 counts as bold or italic.
  if (!_fontStyle) {
    int bold = 0, italic = 0;
    if (_fontIndex < sEnvFontCount)
      sGetFontStyle(_fontIndex, bold, italic);  // the user's own characters have none
    _fontStyle = static_cast<QORFontStyle>((bold == 1 ? QORFontStyleBold : 0) |
                                           (italic == 1 ? QORFontStyleItalic : 0));
  }
  return *_fontStyle;
}

QORFont::~QORFont() {
  for (int code = 0; code < QORGlyphTable::Count; ++code) {
    OutlineSupportBase* const glyph = _glyphs[static_cast<char16_t>(code)];
    if (!glyph) continue;
    // Outside stroke fonts the slots hold GlyphTableEntry objects with a description of their own,
    // which must go before the glyph that points to it.
    if (_fontKind != QORFontTypeStroke) delete static_cast<GlyphTableEntry*>(glyph)->description;
    delete glyph;
  }
}

void QORFont::Get(char name[100], char path[300], short& fontKind, short& textOverride, char characterSet[30],
                  short metrics[5]) const {
  const QORVizFontCriticalSection lock;
  Copy(name, 100, _fontName);
  Copy(path, 300, _fontFilePath);
  fontKind = static_cast<short>(_fontKind);
  textOverride = static_cast<short>(_fontTextOverride);
  const bool listed = _fontIndex >= 0 && _fontIndex < sEnvIncludingTTEFontCount;
  Copy(characterSet, 30, listed ? sEnvFontGenInfo[_fontIndex].characterSet : "");
  std::copy(std::begin(_fontMetrics), std::end(_fontMetrics), metrics);
}

int16_t QORFont::ComputeMinBitmapHeight() const {
  const QORVizFontCriticalSection lock;
  if (_fontIndex < 0 || _fontIndex >= sEnvIncludingTTEFontCount) return 12;
  const std::string& set = sEnvFontGenInfo[_fontIndex].characterSet;
  const char* const dense[] = {"japanese", "korean", "traditional chinese", "simplified chinese"};
  const auto isSet = [&](const char* name) { return strcasecmp(set.c_str(), name) == 0; };
  return std::any_of(std::begin(dense), std::end(dense), isSet) ? 16 : 12;
}

QORFont* QORFont::sGetFont(const char* name, unsigned version, bool includeProxies) {
  std::optional<QORVizFontCriticalSection> lock(std::in_place);
  sInitializeStaticData();
  if (sEnvFontCount - (includeProxies ? 0 : _numProxyFontsInEnv) < 1) return nullptr;
  EnvFontGeneralInformationType* const entry =
      IsSet(name, MaxNameLength) ? FindEntry(name, includeProxies) : nullptr;
  if (!entry) {
    lock.reset();  // a host that is told of it may make texts, as other threads do
    ReportMissing(name);
    return nullptr;
  }
  if (!entry->font) CreateFont(*entry, name, includeProxies, version);
  QORFont* const font = entry->font ? GetFontForVersion(entry->font, version) : nullptr;
  if (!font) return nullptr;

  const auto* const stroke = dynamic_cast<const QORStrokeFont*>(font);
  font->SetFontType(stroke && stroke->HasCJKGlyphs ? QORFontTypeUndefined
                                                   : static_cast<QORFontType>(font->_fontKind));
  // Small texts are drawn with it.
  if (!sDefaultStrokeFont && !stroke)
    sDefaultStrokeFont = sGetFont(sDefaultStrokeFontName, 0xFFFFFFFF, false);
  return font;
}

int QORFont::sGetFontCount() {
  const QORVizFontCriticalSection lock;
  sInitializeStaticData();
  return std::max(sEnvFontCount, 0);
}

// Numbers start at 1, unlike the indices of the functions below: 1 names entry 0. The pointer
// belongs to the entry and does not outlive a reset.
const char* QORFont::sGetFontName(int number) {
  const QORVizFontCriticalSection lock;
  sInitializeStaticData();
  if (sEnvFontCount < 1 || number < 1) return nullptr;
  if (number <= sEnvFontCount) return sEnvFontGenInfo[number - 1].fontName.c_str();
  ReportFontError(FoInTooBig, number, sEnvFontCount);
  return nullptr;
}

void QORFont::sGetFontGeneralInformation(int index, QORString& name, int& fontType, QORString& characterSet) {
  const QORVizFontCriticalSection lock;
  sInitializeStaticData();
  if (sEnvFontCount < 1) return;
  // The range takes in the user's own characters. When nothing is found the arguments stay as they
  // were, and the callers below rely on that.
  if (index < 0 || index >= sEnvIncludingTTEFontCount) {
    ReportFontError(FoInTooBig, index, sEnvFontCount);
    return;
  }
  const EnvFontGeneralInformationType& entry = sEnvFontGenInfo[index];
  name = entry.fontName.c_str();
  fontType = entry.fontType;
  characterSet = entry.characterSet.c_str();
}

void QORFont::sGetFontOtherGeneralInformation(int index, QORUnicodeString& longTabName,
                                              QORUnicodeString& shortTabName, int& isBold, int& isItalic,
                                              QORUnicodeString& familyName, int& isVariablePitch,
                                              float& italicAngle, QORUnicodeString& weight,
                                              QORUnicodeString& fullName, QORUnicodeString& fontName) {
  const QORVizFontCriticalSection lock;
  QORString name, characterSet;
  // Preset so that a failed lookup leaves through the same return as a stroke font, with the
  // arguments untouched.
  int fontType = QORFontTypeStroke;
  sGetFontGeneralInformation(index, name, fontType, characterSet);
  if (fontType == QORFontTypeStroke) return;
  QOROutlineFont::sGetFontOtherGeneralInformation(index, longTabName, shortTabName, isBold, isItalic,
                                                  familyName, isVariablePitch, italicAngle, weight, fullName,
                                                  fontName);
  const QORUnicodeString file = name.ConvertToUnicode();
  const QORFontMapManager& map = QORFontMapManager::sGetFontMapManager();
  if (_numProxyFontsInEnv > 0 && map.IsFontFileMissing(file)) {
    familyName = map.GetMappedFamilyName(file);
    fullName = map.GetMappedFullName(file);
  }
}

void QORFont::sGetFontOtherGeneralInformation(int index, QORString& longTabName, QORString& shortTabName,
                                              int& isBold, int& isItalic, QORString& familyName,
                                              int& isVariablePitch, float& italicAngle, QORString& weight,
                                              QORString& fullName, QORString& fontName) {
  QORString* const texts[] = {&longTabName, &shortTabName, &familyName, &weight, &fullName, &fontName};
  QORUnicodeString values[std::size(texts)];
  // The incoming texts go in too: the other overload leaves them alone for stroke fonts, and empty
  // values would then wipe them on the way back.
  for (size_t i = 0; i < std::size(texts); ++i) values[i] = texts[i]->ConvertToUnicode();
  sGetFontOtherGeneralInformation(index, values[0], values[1], isBold, isItalic, values[2], isVariablePitch,
                                  italicAngle, values[3], values[4], values[5]);
  for (size_t i = 0; i < std::size(texts); ++i) *texts[i] = QORString(values[i]);
}

void QORFont::sGetFontStyle(int index, int& bold, int& italic) {
  const QORVizFontCriticalSection lock;
  bold = italic = 0;
  QORString name, characterSet;
  int fontType = QORFontTypeStroke;
  sGetFontGeneralInformation(index, name, fontType, characterSet);
  if (fontType == QORFontTypeStroke) {
    // For a stroke font only the name tells, and it is never bold. A bad index ends here too, with
    // an empty name and thus no italics.
    italic = IsItalicStroke(name.CastToCharPtr());
    return;
  }
  QORUnicodeString unused;
  int isVariablePitch = 0;
  float italicAngle = 0;
  QOROutlineFont::sGetFontOtherGeneralInformation(index, unused, unused, bold, italic, unused,
                                                  isVariablePitch, italicAngle, unused, unused, unused);
}

void QORFont::sUnloadFont(const char* name) {
  const QORVizFontCriticalSection lock;
  if (!IsSet(name, MaxNameLength)) return;
  sInitializeStaticData();
  EnvFontGeneralInformationType* const entry = FindExactEntry(name);
  if (!entry || !entry->font) return;
  // Dropped so that the next request for a font other than a stroke font looks it up again instead
  // of keeping the unloaded one.
  if (entry->font == sDefaultStrokeFont) sDefaultStrokeFont = nullptr;
  UnloadedFonts().push_back(std::exchange(entry->font, nullptr));
}

void QORFont::sChangeFontPath(const char* name, const char* newPath) {
  const QORVizFontCriticalSection lock;
  if (!IsSet(name, MaxNameLength) || !IsSet(newPath, MaxPathLength)) return;
  sInitializeStaticData();
  // Changes only what the next making of the font reads; a loaded font goes on with the old file
  // until it is unloaded.
  if (EnvFontGeneralInformationType* const entry = FindExactEntry(name)) entry->fontPath = newPath;
}

HRESULT QORFontGetLineTypeFont(const QORUnicodeString& file, QORFont*& font) {
  constexpr char Name[] = "LINE.font";
  constexpr unsigned AnyVersion = 0xFFFFFFFF;
  const QORVizFontCriticalSection lock;
  font = QORFont::sGetFont(Name, AnyVersion, false);
  if (file.IsEmpty()) return font ? S_OK : E_FAIL;
  font = nullptr;
  const std::string path = file.ConvertToChar();
  EnvFontGeneralInformationType* const entry = FindExactEntry(Name);
  if (!entry || !IsSet(path.c_str(), MaxPathLength)) return E_FAIL;

  // A new path gets an empty record at once. If no font can be made it stays empty, so that the
  // next call tries again.
  LineTypeFont& known = LineTypeFonts()[path];
  QORFileInfo info;
  const bool isThere = QORGetFileInfo(file, info) == 0;
  // A file that has vanished does not drop the known font; only another modification time has it
  // made anew.
  if (!known.font || (isThere && info.modificationTime != known.modificationTime)) {
    // Fonts are made from their entry.
    QORFont* const usual = std::exchange(entry->font, nullptr);
    // The entry is lent out: emptied and given the other path, it makes sGetFont create a new
    // font. Afterwards the usual font and path go back, so all of this must stay under one lock.
    const std::string usualPath = std::exchange(entry->fontPath, path);
    QORFont::sGetFont(Name, AnyVersion, false);
    known = {std::exchange(entry->font, usual), info.modificationTime};
    entry->fontPath = usualPath;
    // A font replaced because its file changed is not deleted here, as texts may still point to
    // it; it waits in UnloadedFonts like the others.
    if (known.font) UnloadedFonts().push_back(known.font);
  }
  font = known.font;
  return font ? S_OK : E_FAIL;
}

void QORFont::sResetEnvironment() {
  const QORVizFontCriticalSection lock;
  ResetFontClasses();
  s2DTextPixmap.Clear();
  s2DTextPixmaps.Free();
  for (QORFont* const font : UnloadedFonts()) delete font;
  UnloadedFonts().clear();
  LineTypeFonts().clear();
  // Must run before the array and the counts go. It includes the entries with the user's own
  // characters; an entry without a font is null, which delete accepts.
  for (int i = 0; i < sEnvIncludingTTEFontCount; ++i) delete sEnvFontGenInfo[i].font;
  delete[] std::exchange(sEnvFontGenInfo, nullptr);
  delete[] std::exchange(sEnvFontRoot, nullptr);
  sEnvFontRootCount = 0;
  sEnvFontCount = -1;
  sEnvIncludingTTEFontCount = _numProxyFontsInEnv = 0;
  sDefaultStrokeFont = nullptr;
}

void PrintFontError(const char* className, const QORError& error) {
  constexpr char stars[] =
      "*******************************************************************************\n";
  fprintf(stderr,
          "%s* ERROR IN %s CLASS:\n* %s\n"
          "* --------------------------------------------------------------------------- *\n* %s\n%s",
          stars, className, error.GetMessageText(0).ConvertToChar(), error.GetMessageText(1).ConvertToChar(),
          stars);
}

void QORFont::sSendErrorMessage(const char* className, const QORError* error) {
  const QORVizFontCriticalSection lock;
  static auto& reported = *new QORSetValQORUnicodeString;
  // Goes by the message id alone, so one that was printed for some class is not printed again for
  // another.
  if (error && reported.Add(error->GetMsgId())) PrintFontError(className, *error);
}

namespace {

uint32_t ReadBigEndian(const unsigned char* bytes, int count) {
  uint32_t value = 0;
  // Font files store numbers with the highest byte first: 00 01 00 0C gives 65548.
  for (int i = 0; i < count; ++i) value = value << 8 | bytes[i];
  return value;
}

// Tags count up to the first character that is neither a digit nor a letter, whatever their case: "CFF"
// finds "CFF ".
bool IsSameTag(const char* a, const char* b) {
  const auto isPart = [](char c) {
    return (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z');
  };
  for (int i = 0; i < 4; ++i) {
    const bool inA = isPart(a[i]), inB = isPart(b[i]);
    // Both must end at the same place. Whatever follows the end is ignored, so "OS/2" counts as
    // "OS".
    if (!inA || !inB) return inA == inB;
    if ((a[i] | 0x20) != (b[i] | 0x20)) return false;
  }
  return true;
}

}  // namespace

HRESULT QORFont::GetTableEntry(FILE* file, const char* tag, unsigned& offset, unsigned& length,
                               unsigned directoryOffset) {
  offset = length = 0;
  if (!file || !tag || fseek(file, 0, SEEK_END) != 0) return E_FAIL;
  char name[4] = {};
  // A shorter tag is filled up with zeros, which end the comparison just as the spaces in the file
  // do.
  memcpy(name, tag, strnlen(tag, sizeof(name)));
  const long fileSize = ftell(file);
  unsigned char head[12], record[16];
  if (fseek(file, directoryOffset, SEEK_SET) != 0 || fread(head, sizeof(head), 1, file) != 1) return E_FAIL;
  // The header is 12 bytes with the number of tables at byte 4; each record after it has 16 bytes,
  // with the tag first, the offset at 8 and the length at 12.
  for (uint32_t left = ReadBigEndian(head + 4, 2); left > 0; --left) {
    if (fread(record, sizeof(record), 1, file) != 1) return E_FAIL;
    if (!IsSameTag(reinterpret_cast<const char*>(record), name)) continue;
    const uint32_t start = ReadBigEndian(record + 8, 4), size = ReadBigEndian(record + 12, 4);
    // Added in 64 bits, because 0xFFFFFFF0 + 0x20 would wrap to 0x10 in 32 and pass.
    if (uint64_t{start} + size > static_cast<uint64_t>(fileSize)) return E_FAIL;
    // Table offsets count from the start of the file, even when the directory begins elsewhere, as
    // in a font collection.
    offset = start, length = size;
    return S_OK;
  }
  return E_FAIL;
}
