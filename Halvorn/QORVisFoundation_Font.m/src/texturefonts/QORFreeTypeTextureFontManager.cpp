/*
 * Chooses for a text format the font, atlas and shader to draw it with. The constructor fills a
 * table of materials, each with its own atlas, and FindFont reuses a compatible font or makes one
 * in the atlas of the first material that serves the format. Shaders wait until
 * GetRenderingResource needs them. The manager holds a reference to each font until GC or its own
 * end.
 */
#include "texturefonts/QORFreeTypeTextureFontManager.h"

#include "System/QORReferenceCount.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORVisMaterialServices.h"
#include "texturefonts/QORFreeTypeTextFormat.h"
#include "texturefonts/QORFreeTypeTextureAtlas.h"
#include "texturefonts/QORFreeTypeTextureFont.h"

using namespace QORFreeType;

QORFreeTypeTextureFontManager::QORFreeTypeTextureFontManager() {
  CreateMaterials();
}

QORFreeTypeTextureFontManager::~QORFreeTypeTextureFontManager() {
  DestroyFonts();
  DestroyMaterials();
}

void QORFreeTypeTextureFontManager::CreateMaterials() {
  constexpr unsigned subpixelModes =
      RenderSubpixel | RenderSubpixelAutoHinted | RenderSubpixelUnhinted | RenderSubpixelLight;
  constexpr unsigned plainModes = RenderHinted | RenderAutoHinted | RenderUnhinted | RenderLight | RenderMono;
  static constexpr struct {
    const char* effect;
    unsigned size, paddingX, paddingY;
    FormatHint hint;
    // A set of RenderMode bits. With 0, the first kind never passes Serves and is reached just as
    // the fallback, while ~0u takes any mode.
    unsigned renderModes;
  } kinds[] = {{nullptr, 512, 4, 4, FormatHint2D, 0},  // for whatever no other one serves
               {"TextureFontText2D.fx", 512, 1, 1, FormatHint2D, plainModes},
               {"TextureFontText3D.fx", 512, 4, 4, FormatHint3D, ~0u},
               {"TextureFontText2DSubpixel.fx", 1024, 3, 0, FormatHint2D, subpixelModes},
               {"TextureFontText3DAT.fx", 512, 1, 1, FormatHint3DAlphaTested, ~0u}};
  for (const auto& kind : kinds) {
    QORFreeTypeTextureAtlas* const atlas = CreateTextureAtlas(kind.size, kind.size);
    atlas->SetPaddingX(kind.paddingX);
    atlas->SetPaddingY(kind.paddingY);
    // The entry takes over the atlas's first reference, which DestroyMaterials gives back.
    _materials.push_back({kind.effect, nullptr, atlas, kind.hint, kind.renderModes});
  }
}

QORFreeTypeTextureAtlas* QORFreeTypeTextureFontManager::CreateTextureAtlas(unsigned width, unsigned height) {
  return new QORFreeTypeTextureAtlas(width, height);
}

QORFreeTypeTextureFont* QORFreeTypeTextureFontManager::CreateTextureFont(
    QORFreeTypeTextureAtlas* atlas, const QORFreeTypeTextFormat* format) {
  return new QORFreeTypeTextureFont(atlas, format);
}

bool QORFreeTypeTextureFontManager::Serves(size_t material, const QORFreeTypeTextFormat& format) const {
  // RenderDefault counts as RenderHinted, so in 2D it finds the plain material.
  const RenderMode mode = format.GetRenderMode() == RenderDefault ? RenderHinted : format.GetRenderMode();
  return _materials[material].hint == format.GetFormatHint() &&
         (_materials[material].renderModes & mode) != 0;
}

const QORFreeTypeTextureFontManager::Font* QORFreeTypeTextureFontManager::FindFont(
    const QORFreeTypeTextFormat* format) {
  if (!format || _materials.empty()) return nullptr;
  // Material 0 serves no format by its mask, so its fonts are accepted without that test;
  // otherwise each lookup would add another font for the same format.
  for (const Font& known : _fonts)
    if (known.font->IsFormatCompatible(format) && (known.material == 0 || Serves(known.material, *format)))
      return &known;
  size_t material = 0;
  while (material < _materials.size() && !Serves(material, *format)) ++material;
  // Nothing serves the format, so it gets the fallback.
  if (material == _materials.size()) material = 0;
  return &_fonts.emplace_back(CreateTextureFont(_materials[material].atlas, format), material);
}

// The caller gets no reference. Who keeps the font has to add one, or the next GC may release it.
QORFreeTypeTextureFont* QORFreeTypeTextureFontManager::GetFont(const QORFreeTypeTextFormat* format) {
  const Font* const found = FindFont(format);
  return found ? found->font : nullptr;
}

QORFreeTypeTextureFontManager::Resource QORFreeTypeTextureFontManager::GetRenderingResource(
    const QORFreeTypeTextFormat* format) {
  const Font* const found = FindFont(format);
  if (!found) return {};
  const auto [font, index] = *found;  // a host that is told of the shader may make texts, which add fonts
  Material& material = _materials[index];
  // Made once and then kept for all fonts of this material. If that gives null, the next call
  // tries again.
  if (!material.shader) material.shader = QORVisMaterialServices::CreateShaderFromRessources(material.effect);
  return {font, material.atlas, material.shader};
}

void QORFreeTypeTextureFontManager::GC() {
  std::erase_if(_fonts, [](const Font& known) {
    // One holder means that just the manager is left. The atlas stays, and the font's pictures
    // take up room there until it is emptied.
    if (!QORIsHeldOnce(known.font)) return false;
    known.font->Release();
    return true;
  });
}

void QORFreeTypeTextureFontManager::DestroyFonts() {
  for (const Font& known : _fonts) known.font->Release();
  _fonts.clear();
}

void QORFreeTypeTextureFontManager::DestroyMaterials() {
  for (const Material& material : _materials) {
    // Null as long as no text has asked for this material; the atlas is there from the start.
    if (material.shader) material.shader->Release();
    material.atlas->Release();
  }
  _materials.clear();
}
