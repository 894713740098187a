#pragma once

#include <vector>

#include "System/QORListVal.h"
#include "texturefonts/QORFreeType.h"

class QORFreeTypeFace;
class QORFreeTypeFontCollection;
class QORFreeTypeTextFormat;
class QORFreeTypeTextureFontManager;
struct EnvFontGeneralInformationType;

// The way to texts that are drawn as pictures of glyphs: knows the fonts of the registry, keeps the faces
// that are in use, and decides how texts of each kind look. Any thread may ask; what it answers is used by
// one at a time, as texts do under the font lock.
class QOR_EXPORT QORFreeTypeFontManager {
 public:
  static QORFreeTypeFontManager& Get();
  QORFreeTypeFontManager(const QORFreeTypeFontManager&) = delete;
  QORFreeTypeFontManager& operator=(const QORFreeTypeFontManager&) = delete;

  // The size in pixels, negative for the height of a line, 0 for the default size. The default font takes the
  // place of a missing one.
  HRESULT GetTextFormat(const QORUnicodeString& family, int size, QORFreeType::FontWeight weight,
                        QORFreeType::FontStyle style, QORFreeType::FormatHint hint,
                        QORFreeTypeTextFormat** format);
  // A face like this one that has the character, with a reference for the caller.
  HRESULT GetLinkedFace(const QORFreeTypeFace* face, char32_t code, QORFreeTypeFace** linked);

  HRESULT Contains(const QORUnicodeString& family, QORFreeType::FontWeight weight,
                   QORFreeType::FontStyle style) const;
  void GetFontList(QORListValQORUnicodeString& families) const;

  // For all texts of a kind, also those that exist.
  HRESULT GetGlobalFontOptions(QORFreeType::FormatHint hint, QORFreeType::FaceOptions& options,
                               QORFreeType::RenderMode& mode) const;
  HRESULT SetGlobalFontOptions(QORFreeType::FormatHint hint, QORFreeType::FaceOptions options,
                               QORFreeType::RenderMode mode);
  // Kept for those who draw: weights of a sample and its two neighbours, for red, green and blue.
  static constexpr int LCDFilterSize = 9;
  void GetLCDFilter(float* filter) const;
  void SetLCDFilter(const float* filter);
  float GetFontGamma() const { return _fontGamma; }
  void SetFontGamma(float gamma) { _fontGamma = gamma; }

  // Beyond this number, faces that nobody uses are closed.
  void SetMaxOpenFaces(size_t count) { _maxOpenFaces = count; }

  // Made when it is first asked for; releasing the resources makes room for a new one.
  QORFreeTypeTextureFontManager* GetTextureFontManager();
  void ReleaseRenderingResources();

 private:
  struct Look {
    QORFreeType::FaceOptions options;
    QORFreeType::RenderMode mode = QORFreeType::RenderDefault;
  };
  struct FaceKey {
    QORUnicodeString family;
    QORFreeType::FontWeight weight;
    QORFreeType::FontStyle style;
    QORFreeType::FormatHint hint;
    int pixelSize;
    auto operator<=>(const FaceKey&) const = default;
  };
  struct FaceRec {
    FaceKey key;
    QORFreeTypeFace* face;
  };

  QORFreeTypeFontManager();
  ~QORFreeTypeFontManager() = delete;  // texts may be released while the process ends

  void GetSystemFonts();
  void SetDefaultOptions(QORFreeType::FormatHint hint);
  // The number of a registry font in its collection file; 0 for other files.
  static int GetTTCFaceIndexFromName(const EnvFontGeneralInformationType& font);
  void ApplyGlobalOptions(QORFreeType::FormatHint hint);
  void SetDefaultFont();
  void SetDefaultLCDFilter();
  std::vector<FaceRec>::iterator FindPlace(const FaceKey& key);
  // The manager's own reference.
  QORFreeTypeFace* FindFace(const FaceKey& key);
  QORFreeTypeFace* FindOrOpenFace(const FaceKey& key);
  // With a reference for the caller.
  QORFreeTypeFace* OpenFace(const FaceKey& key, const Look& look);
  void InsertFace(const FaceKey& key, QORFreeTypeFace* face);
  void GC();

  QORFreeTypeFactory* _factory = nullptr;
  QORFreeTypeFontCollection* _collection = nullptr;
  QORFreeTypeTextureFontManager* _textureFontManager = nullptr;
  Look _looks[QORFreeType::FormatHintCount];
  std::vector<FaceRec> _faces;  // sorted
  size_t _maxOpenFaces = 100;
  QORUnicodeString _defaultFamily;
  int _defaultPixelSize = 14;
  float _fontGamma = 1;
  float _lcdFilter[LCDFilterSize];
};
