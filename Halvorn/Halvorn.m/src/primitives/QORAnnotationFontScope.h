#pragma once

#include "primitives/QORCharacterFont.h"

// The font that an annotation asks for, while it is drawn.
class QORAnnotationFontScope {
 public:
  QORAnnotationFontScope(int font, int height) {
    QORCharacterFont::_currentFont = static_cast<uint32_t>(font);
    QORCharacterFont::_currentHeight = static_cast<uint32_t>(height);
  }
  QORAnnotationFontScope(const QORAnnotationFontScope&) = delete;
  QORAnnotationFontScope& operator=(const QORAnnotationFontScope&) = delete;
  ~QORAnnotationFontScope() {
    QORCharacterFont::_currentFont = 0;
    QORCharacterFont::_currentHeight = 0;
  }
};
