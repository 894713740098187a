/*
 * Asks the font manager for an upright text format and wraps the result in a Held for the caller.
 */
#pragma once

#include "support/Held.h"
#include "texturefonts/QORFreeTypeFontManager.h"
#include "texturefonts/QORFreeTypeTextFormat.h"

// Upright letters of an installed font.
inline Held<QORFreeTypeTextFormat> GetTextFormat(const char* family, int pixelSize,
                                                 QORFreeType::FontWeight weight,
                                                 QORFreeType::FormatHint hint) {
  // Starts as null, so that a call which sets nothing leaves an empty Held instead of a stray
  // pointer.
  QORFreeTypeTextFormat* format = nullptr;
  QORFreeTypeFontManager::Get().GetTextFormat(family, pixelSize, weight, QORFreeType::FontStyleUpright, hint,
                                              &format);
  return Held<QORFreeTypeTextFormat>(format);
}
