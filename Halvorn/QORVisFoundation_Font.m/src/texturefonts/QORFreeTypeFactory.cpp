/*
 * Opens font files with FreeType and makes the other objects that draw texts. The FreeType library
 * starts when the first face is asked for and is shared by the faces, which hold a reference to
 * the factory so that it outlasts them. A new face must have a usable character map before it is
 * wrapped, and its VDMX table is handed to the font file.
 */
#include "texturefonts/QORFreeTypeFactory.h"

#include <ft2build.h>
#include <vector>
#include FT_FREETYPE_H
#include FT_TRUETYPE_TABLES_H
#include FT_TRUETYPE_TAGS_H

#include "Image/QORFreeTypeFile.h"
#include "texturefonts/QORFreeTypeFace.h"
#include "texturefonts/QORFreeTypeFontCollection.h"
#include "texturefonts/QORFreeTypeFontFile.h"
#include "texturefonts/QORFreeTypeTextFormat.h"

namespace {

// Symbol fonts have no Unicode map; others may have only one that FreeType doesn't know.
bool ChooseCharmap(FT_Face face) {
  // FreeType selects a Unicode map by itself on opening, so one that is already set is kept.
  if (face->charmap || FT_Select_Charmap(face, FT_ENCODING_MS_SYMBOL) == 0) return true;
  for (int i = 0; i < face->num_charmaps; ++i)
    if (FT_Set_Charmap(face, face->charmaps[i]) == 0) return true;
  return false;
}

void LoadVdmxTable(FT_Face face, QORFreeTypeFontFile& file) {
  FT_ULong size = 0;
  std::vector<unsigned char> table;
  // The first call, without a buffer, only asks for the length; the second one reads the table.
  if (FT_Load_Sfnt_Table(face, TTAG_VDMX, 0, nullptr, &size) == 0) table.resize(size);
  if (table.empty() || FT_Load_Sfnt_Table(face, TTAG_VDMX, 0, table.data(), &size) != 0)
    file.SetVdmx(false);
  else
    file.SetVdmxTable(table.data(), table.size());
}

}  // namespace

QORFreeTypeFactory::~QORFreeTypeFactory() {
  if (_library) FT_Done_FreeType(_library);
}

// Later calls find the library and succeed at once; after a failure the next call tries again.
HRESULT QORFreeTypeFactory::CreateLibrary() {
  return _library || FT_Init_FreeType(&_library) == 0 ? S_OK : E_FAIL;
}

HRESULT QORFreeTypeFactory::CreateFace(QORFreeTypeFontFile* file, int faceIndex, QORFreeTypeFace** out) {
  *out = nullptr;
  if (!file || FAILED(CreateLibrary())) return E_FAIL;
  const QORFreeTypeFontFile::Bytes& bytes = file->GetFontData();
  FT_Face face = nullptr;
  // FreeType doesn't copy fonts in memory, so the bytes must live as long as the face;
  // QORFreeTypeFace holds on to them.
  const FT_Error error =
      bytes
          ? FT_New_Memory_Face(_library, bytes->data(), static_cast<FT_Long>(bytes->size()), faceIndex, &face)
          : QOROpenFreeTypeFace(_library, file->GetPath().CastToCharPtr(), faceIndex, &face);
  if (error != 0) return E_FAIL;
  if (!ChooseCharmap(face)) {
    // Nothing else owns the FreeType face until QORFreeTypeFace takes it over, so it is freed
    // here.
    FT_Done_Face(face);
    return E_FAIL;
  }
  // The records are kept by the file, so further faces of it need not load them again.
  if (file->GetVdmx() && file->GetVdmxRecords().empty()) LoadVdmxTable(face, *file);
  *out = new QORFreeTypeFace(this, file, face);
  return S_OK;
}

HRESULT QORFreeTypeFactory::CreateFontCollection(QORFreeTypeFontCollection** collection) {
  *collection = new QORFreeTypeFontCollection(this);
  return S_OK;
}

HRESULT QORFreeTypeFactory::CreateFontFile(const QORUnicodeString& name, QORFreeTypeFontFile** file) {
  *file = new QORFreeTypeFontFile(name);
  return S_OK;
}

HRESULT QORFreeTypeFactory::CreateTextFormat(QORFreeTypeFace* face, QORFreeTypeTextFormat** format) {
  *format = face ? new QORFreeTypeTextFormat(face) : nullptr;
  return *format ? S_OK : E_FAIL;
}
