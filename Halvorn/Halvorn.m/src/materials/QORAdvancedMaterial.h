#pragma once

#include "materials/QORGraphicMaterial.h"

// A legacy material with two marks that hosts read: whether it may be saved, and whether it is a sticker.
class QOR_EXPORT QORAdvancedMaterial : public QORGraphicMaterial {
  QORDeclareClass;

  QORAdvancedMaterial() = default;
  QORAdvancedMaterial(const QORAdvancedMaterial& source);
  // Leaves the mark of a sticker.
  QORAdvancedMaterial& operator=(const QORAdvancedMaterial&) = default;

  void SetIsStreamable(unsigned on) { _isStreamable = on; }
  unsigned GetIsStreamable() const { return _isStreamable; }
  void SetisSticker(unsigned on);
  unsigned isSticker() const;

  // Effects are compiled by the graphics driver, and take no texts from here.
  static int AddInclude(const char*, const char*) { return 0; }
  static const char* GetInclude(const char*) { return nullptr; }
  static void RemoveInclude(const char*) {}
  int ForceCompile() { return 0; }

 protected:
  ~QORAdvancedMaterial() override = default;

 private:
  unsigned _isStreamable = 1;
};
