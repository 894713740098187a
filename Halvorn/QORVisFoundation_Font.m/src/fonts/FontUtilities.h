#pragma once

#include <string>

#include "System/QORUnicodeString.h"

// What the system knows of an installed font with this full name, of which 49 characters count. Without one
// the face name becomes empty and the other values stay.
QOR_EXPORT void GetTrueTypeGeneralInformation(const QORUnicodeString& fullName, int& height,
                                              int& averageWidth, int& weight, int& italic, int& characterSet,
                                              int& pitchAndFamily, QORUnicodeString& faceName);

// 0 for a symbol font, whose characters have codes of its own, else 1.
QOR_EXPORT int UnicodeDetermination(const char* fontName, int weight, int italic,
                                    const QORUnicodeString& faceName);

// Reads pairs of hexadecimal digits. 0 on success; else 1 and the value up to the fault.
QOR_EXPORT int HexaStringToInt(const char* text, int& value);

// The whole of a font file or of one that belongs to it; false when it can't be read.
bool ReadFontText(const std::string& path, std::string& text);

// Whether a session is being recorded or replayed: it must not depend on the machine's fonts.
bool IsSessionRecorded();
