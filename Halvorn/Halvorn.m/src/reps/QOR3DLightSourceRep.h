#pragma once

#include "reps/QOR3DRep.h"

// The place of a light in the scene graph, where it shines in the shown and in the hidden space alike. A
// support asks whether it casts shadows; it has no primitive yet that would tell a driver of its shape.
class QOR_EXPORT QOR3DLightSourceRep : public QOR3DRep {
  QORDeclareClass;

  static QOR3DLightSourceRep* CreateRep();
  QOR3DLightSourceRep(const QOR3DLightSourceRep&) = delete;
  QOR3DLightSourceRep& operator=(const QOR3DLightSourceRep&) = delete;

  void SetShadowFlag(unsigned char on);
  unsigned char GetShadowFlag() const { return _shadowFlag; }

 protected:
  QOR3DLightSourceRep();
  ~QOR3DLightSourceRep() override;

 private:
  unsigned char _shadowFlag = 0;
};
