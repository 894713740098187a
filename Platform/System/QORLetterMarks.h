#pragma once

#include <functional>
#include <string>

#include "System/QORExport.h"
#include "System/QORUnicodeString.h"

// Accents and points that stand as characters of their own behind their letter.

QOR_EXPORT bool QORIsLetterMark(char16_t code);
// Marks of one class lie on the same side of the letter; a text has the classes in rising order.
QOR_EXPORT int QORGetMarkClass(char16_t mark);

// Makes letters and their marks the one character that both are, if there is such a one and a font, say, has
// it. The places of these marks then hold QORJoinedMark, which shows nothing.
constexpr char16_t QORJoinedMark = 0xFFFF;
QOR_EXPORT void QORJoinMarks(std::u16string& text,
                             const std::function<bool(char16_t letter, char16_t whole)>& isWanted);
// The same for all letters, without the empty places: for fonts that place no marks.
QOR_EXPORT QORUnicodeString QORComposeLetters(const QORUnicodeString& text);
