#pragma once

#include "System/QORUnicodeString.h"

// The text in the order in which it is shown from left to right, with Arabic letters joined. Only when the
// environment variable RTL_TEXT_SUPPORT is "visu"; applications that order their texts themselves leave it
// out.
QOR_EXPORT QORUnicodeString ConvertRTL(const QORUnicodeString& text);
