/*
 * Declares a light source whose creators return it ready for use, and whose overrides of
 * RemoveParent and Destroy work together to end it once.
 */
#pragma once

#include "reps/QOR3DLightSourceRep.h"

// A light that ends when its last parent lets it go. To all who ask it is a QOR3DLightSourceRep.
class QOR_EXPORT QOR3DSlaveLightSourceRep : public QOR3DLightSourceRep {
 public:
  static QOR3DSlaveLightSourceRep* CreateRep();
  static QOR3DSlaveLightSourceRep* CreateRep(const QOR3DLightSourceRep& source);
  static QOR3DSlaveLightSourceRep* CreateRep(QORLightSourceType type, QORLightSourceMode mode,
                                             const QORMathPointf& position,
                                             const QORMathDirectionf& direction, float spotAngle);

  void Destroy() override;
  using QOR3DLightSourceRep::RemoveParent;
  // Forwards, so that both forms end the light. The using declaration keeps the overload with a
  // count visible, which these two would hide.
  void RemoveParent(QORRep& parent) override { RemoveParent(&parent); }
  HRESULT RemoveParent(QORRep* parent) override;

 protected:
  template <class... Arguments>
  explicit QOR3DSlaveLightSourceRep(const Arguments&... arguments) : QOR3DLightSourceRep(arguments...) {}
  ~QOR3DSlaveLightSourceRep() override = default;

 private:
  // Defined in the source file, so only code there can use it.
  template <class... Arguments>
  static QOR3DSlaveLightSourceRep* Create(const Arguments&... arguments);

  // Set by Destroy, read by RemoveParent.
  bool _isEnding = false;
};
