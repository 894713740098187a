#pragma once

#include "System/QORListVal.h"
#include "System/QORString.h"
#include "System/QORSysTypes.h"

class QOR2DGeometricTextGP;
class QORFont;
struct QORFontMetrics;

// The fonts for applications that don't use the class QORFont. All functions answer S_OK or E_FAIL.

QOR_EXPORT HRESULT QORFontGetFont(const QORUnicodeString& name, QORFont*& font);
// The font as documents of this version show it.
QOR_EXPORT HRESULT QORFontGetFontForVersion(const char* name, QORFont*& font, int version);
QOR_EXPORT HRESULT QORFontCheckFontForVersion(QORFont*& font, int version);
// The font whose characters are symbols on lines: that of the registry, or where a file is given, the one
// that it holds. It is read once, and again when it has changed.
QOR_EXPORT HRESULT QORFontGetLineTypeFont(const QORUnicodeString& file, QORFont*& font);
// Appends the names of all fonts.
QOR_EXPORT HRESULT QORFontGetFontList(QORListValQORUnicodeString& names);

QOR_EXPORT HRESULT QORFontGetFontNames(const QORFont* font, QORUnicodeString& name, QORUnicodeString& path);
QOR_EXPORT HRESULT QORFontGetFontMetrics(QORFont* font, QORFontMetrics& metrics);
QOR_EXPORT HRESULT QORFontGetFontGeneralInformation(const QORFont* font, QORString& name, int& fontType,
                                                    QORString& characterSet);
QOR_EXPORT HRESULT QORFontGetFontOtherGeneralInformation(const QORFont* font, QORString& longTabName,
                                                         QORString& shortTabName, int& isBold, int& isItalic,
                                                         QORString& familyName, int& isVariablePitch,
                                                         float& italicAngle, QORString& weight,
                                                         QORString& fullName, QORString& fontName);

// Cuts a text where another font has to help out. E_FAIL and nothing when the font shows all characters. A
// character that it has is never left to another font.
QOR_EXPORT HRESULT QORGetTextPartsAndFontByFont(const QORUnicodeString& text, QORFont* font,
                                                QORListValQORUnicodeString& parts, QORRawCollPV& fonts);
// The same with a primitive for each part, QOR2DGeometricTextGP, placed one behind the other. They are the
// caller's.
QOR_EXPORT HRESULT QORGetTextPartsByFont(QOR2DGeometricTextGP* text, QORRawCollPV& primitives);
