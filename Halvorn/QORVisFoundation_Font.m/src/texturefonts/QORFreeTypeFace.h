#pragma once

#include <memory>
#include <unordered_map>
#include <vector>

#include "System/QORBaseUnknown.h"
#include "System/QORUnicodeString.h"
#include "texturefonts/QORFreeType.h"

class QORFreeTypeFontFile;
struct FT_FaceRec_;
struct FT_SizeRec_;

// A font in one size and one render mode: measures texts and draws the pictures of glyphs. Faces that are
// linked to it help out with characters that it lacks; when there is none, the sign for missing characters
// does.
class QOR_EXPORT QORFreeTypeFace : public QORBaseUnknown {
 public:
  // Takes over the FreeType face. The file may be null.
  QORFreeTypeFace(QORFreeTypeFactory* factory, QORFreeTypeFontFile* file, FT_FaceRec_* face);
  // Another face of the same font, in the same size and mode.
  HRESULT Clone(QORFreeTypeFace** clone) const;

  const QORUnicodeString& GetFontFamily() const { return _family; }
  void SetFontFamily(const QORUnicodeString& family) { _family = family; }
  const QORUnicodeString& GetFontName() const;
  QORFreeType::FontWeight GetFontWeight() const { return _weight; }
  QORFreeType::FontStyle GetFontStyle() const { return _style; }

  HRESULT SetPixelSize(int pixelSize);
  HRESULT SetPointSize(int points, int dpiX, int dpiY);
  HRESULT GetGlobalMetrics(QORFreeType::GlobalMetrics* metrics) const;

  QORFreeType::RenderMode GetRenderMode() const { return _renderMode; }
  void SetRenderMode(QORFreeType::RenderMode mode);
  // Samples a pixel.
  int GetHorizontalSubpixels() const { return _horizontalSubpixels; }
  int GetVerticalSubpixels() const { return 1; }
  bool GetSubpixel() const { return _renderMode >= QORFreeType::RenderSubpixel; }

  QORFreeType::FaceOptions GetFaceOptions() const { return _options; }
  // Subpixel positioning stays as it is.
  void SetFaceOptions(QORFreeType::FaceOptions options);
  bool GetGasp() const { return _options.GetGasp(); }
  void SetGasp(bool on);
  bool GetKerning() const { return _options.GetKerning(); }
  void SetKerning(bool on) { _options.SetKerning(on); }
  bool GetLinking() const { return _options.GetLinking(); }
  void SetLinking(bool on);
  bool GetAutoKerning() const { return _options.GetAutoKerning(); }
  void SetAutoKerning(bool on);
  bool GetSubpixelPositioning() const { return _options.GetSubpixelPositioning(); }
  void SetSubpixelPositioning(bool on);
  int GetStrokeRadius() const { return _options.GetStrokeRadius(); }
  void SetStrokeRadius(int radius);
  // Texts are measured here, not by the system.
  bool GdiCompatible() const { return false; }

  bool HasCharCode(char32_t code) const { return GetCharIndex(code) != 0; }
  // E_FAIL for a missing character, whose sign the advance belongs to.
  HRESULT GetGlyphAdvance(char32_t code, QORFreeType::GlyphAdvance* advance) const;
  int GetKerningDistance(char32_t left, char32_t right) const;
  // What auto-kerning adds between two glyphs: a pixel or nothing.
  static int GetAutoKerningDistance(int rsbDelta, int lsbDelta) {
    return -((rsbDelta - lsbDelta + 32) & ~63);
  }

  HRESULT GetGlyphMetrics(char32_t code, QORFreeType::ImageMetrics* metrics) const;
  // Coverage, a byte a sample, the bottom row first.
  HRESULT GetBitmap(char32_t code, unsigned char* buffer, size_t size) const;

  // In pixels.
  HRESULT GetStringSize(const QORUnicodeString& text, int* width, int* height) const;
  // In 1/64 pixel. The direction is that of QORFreeTypePen.
  int GetStringAdvancePrecise(const QORUnicodeString& text) const;
  void GetStringAdvanceWidthHeight(const QORUnicodeString& text, int& width, int& height,
                                   int direction) const;

  // They are found again when they are needed. Faces that help each other out would live for ever.
  void ClearLinkedFaces() const;

 protected:
  ~QORFreeTypeFace() override;

 private:
  struct Glyph {
    char32_t code;
    bool isMissing;
    QORFreeType::GlyphAdvance advance;
  };
  struct Picture;

  unsigned GetCharIndex(char32_t code) const;
  const Glyph* FindGlyph(char32_t code) const;
  const Glyph* AddGlyph(const Glyph& glyph) const;
  const QORFreeTypeFace* FindLinkedFace(char32_t code) const;
  // Takes over the caller's reference.
  void AddLinkedFace(QORFreeTypeFace* face) const { _linkedFaces.push_back(face); }
  // The face that draws a character: this one, unless a linked one has to.
  const QORFreeTypeFace& ChooseFace(char32_t code) const;
  void ClearCache() const;
  // Several faces may share the FreeType face, which has one size at a time.
  FT_FaceRec_* Activate() const;
  void SetMetrics(int pixelSize);
  void ReadGasp();
  HRESULT DrawGlyph(char32_t code, Picture& picture) const;
  // Both draw the glyph that was loaded last.
  HRESULT RenderGlyph(Picture& picture) const;
  HRESULT StrokeGlyph(Picture& picture) const;

  QORFreeTypeFactory* _factory;
  QORFreeTypeFontFile* _file;
  std::shared_ptr<const void> _bytes;  // of a file in memory
  FT_FaceRec_* _face;
  FT_SizeRec_* _size = nullptr;
  QORUnicodeString _family;
  QORFreeType::FontWeight _weight;
  QORFreeType::FontStyle _style;
  QORFreeType::GlobalMetrics _metrics;
  QORFreeType::FaceOptions _options;
  QORFreeType::RenderMode _renderMode = QORFreeType::RenderMono;
  int _horizontalSubpixels = 1;

  mutable std::vector<QORFreeTypeFace*> _linkedFaces;
  mutable std::vector<Glyph> _glyphs;                   // sorted by code
  mutable std::unordered_map<uint32_t, int> _kernings;  // of two glyphs
};
