/*
 * Keeps the mark of a sticker in the letter and not in the object, so the copy constructor hands
 * it on by a call of its own.
 */
#include "materials/QORAdvancedMaterial.h"

#include "materials/l_QORGraphicMaterial.h"

QORImplementClass(QORAdvancedMaterial, QORGraphicMaterial);

QORAdvancedMaterial::QORAdvancedMaterial(const QORAdvancedMaterial& source)
    : QORGraphicMaterial(source), _isStreamable(source._isStreamable) {
  SetisSticker(source.isSticker());
}

void QORAdvancedMaterial::SetisSticker(unsigned on) {
  GetLetter().SetSticker(on);
}

unsigned QORAdvancedMaterial::isSticker() const {
  return GetLetter().IsSticker();
}
