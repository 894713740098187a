#pragma once

#include "System/QORUnicodeString.h"

// The text as fonts without rules for letters show it: see QORComposeLetters. When the environment variable
// RTL_TEXT_SUPPORT is "visu", it also comes in the order in which it is shown from left to right, with Arabic
// letters joined; applications that order their texts themselves leave that out.
QOR_EXPORT QORUnicodeString ConvertRTL(const QORUnicodeString& text);
