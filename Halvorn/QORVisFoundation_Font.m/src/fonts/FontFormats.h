#pragma once

#include <string>

#include "fonts/QORFont.h"

// What the registry and the texts need of the classes that read font files, in one place.

// Makes the font of a table entry; the extension of the file name chooses the class. Font errors pass.
QORFont* MakeFont(const char* fileName, int fontIndex);

// The object that serves texts of this version: the OpenType engine reads TrueType fonts from 18000 on. Null
// when it can't.
QORFont* GetFontForVersion(QORFont* font, unsigned version);

// Collections hold several fonts: how many, and where the directory of the one that the name means starts.
int GetEmbeddedFontCount(const std::string& path);
uint32_t GetEmbeddedFontOffset(const std::string& name, const std::string& path);
// The number of the font whose directory starts there.
int GetEmbeddedFontNumber(const std::string& path, uint32_t offset);

// What each class keeps about the table's fonts. A file that can't be read is reported and stops nothing.
void InitializeFontClasses();
// Fills the headers of QOROutlineFont::sEnvOutlineFontGenInfo from the font files.
void ReadOutlineFontHeaders();
void ResetFontClasses();
