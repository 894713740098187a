#pragma once

#include "System/QORExport.h"

// Options of a simple pick.
class QOR_EXPORT QORPickOptions {
 public:
  QORPickOptions() = default;
  virtual ~QORPickOptions();

  // In pixels, a setting of the user: setting it here does nothing.
  void GetSimplePickWindowSize(int& size) const;
  void SetSimplePickWindowSize(int) {}
  // See QORPickingRender::SetSubSubElementsMode.
  void GetSubSubElementsModeForSimplePick(int& mode) const { mode = _subSubElementsMode; }
  void SetSubSubElementsModeForSimplePick(int mode) { _subSubElementsMode = mode; }

 private:
  QORPickOptions(const QORPickOptions&) = default;
  QORPickOptions& operator=(const QORPickOptions&) = default;

  int _subSubElementsMode = 0;
};
