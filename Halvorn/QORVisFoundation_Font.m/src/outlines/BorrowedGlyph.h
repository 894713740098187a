#pragma once

#include <memory>

#include "System/QORSysTypes.h"

class OutlineGlyph;
class QORFont;
class QORStrokeGlyph;

// Characters that a font lacks, as another font has them: in that one's shape, and as high as capitals are
// here. Null when no font of this machine has them. They live no longer than the registry's fonts.
std::unique_ptr<QORStrokeGlyph> BorrowStrokes(const QORFont& font, char16_t code);
std::unique_ptr<OutlineGlyph> BorrowOutline(const QORFont& font, char16_t code);
