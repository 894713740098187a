#pragma once

#include <vector>

#include "System/QORBaseUnknown.h"
#include "texturefonts/QORFreeType.h"

class QORFreeTypeTextFormat;
class QORFreeTypeTextureAtlas;
class QORFreeTypeTextureFont;
class QORGraphicMaterial;

// Shares texture fonts among texts of the same format, and atlases among the fonts of one kind of text. Used
// under the font lock.
class QOR_EXPORT QORFreeTypeTextureFontManager : public QORBaseUnknown {
 public:
  QORFreeTypeTextureFontManager();

  // What a text is drawn with; the manager keeps the references. The shader is null unless the
  // resources have its effect. Texts do without: hosts are told of new materials, and texts hold locks.
  struct Resource {
    QORFreeTypeTextureFont* font = nullptr;
    QORFreeTypeTextureAtlas* atlas = nullptr;
    QORGraphicMaterial* shader = nullptr;
  };
  Resource GetRenderingResource(const QORFreeTypeTextFormat* format);
  QORFreeTypeTextureFont* GetFont(const QORFreeTypeTextFormat* format);

  static QORFreeTypeTextureAtlas* CreateTextureAtlas(unsigned width, unsigned height);
  static QORFreeTypeTextureFont* CreateTextureFont(QORFreeTypeTextureAtlas* atlas,
                                                   const QORFreeTypeTextFormat* format);

  // Drops the fonts that nobody else uses.
  void GC();
  void DestroyFonts();
  void DestroyMaterials();

 protected:
  ~QORFreeTypeTextureFontManager() override;

 private:
  // Texts of a hint and of some render modes.
  struct Material {
    const char* effect;
    QORGraphicMaterial* shader;  // once somebody has asked for it
    QORFreeTypeTextureAtlas* atlas;
    QORFreeType::FormatHint hint;
    unsigned renderModes;
  };
  struct Font {
    QORFreeTypeTextureFont* font;
    size_t material;
  };

  void CreateMaterials();
  const Font* FindFont(const QORFreeTypeTextFormat* format);
  bool Serves(size_t material, const QORFreeTypeTextFormat& format) const;

  std::vector<Material> _materials;
  std::vector<Font> _fonts;
};
