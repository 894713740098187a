/*
 * Puts a template between a rep class and its final form, so that two bag classes and a light
 * source get the same four sealed drawing methods from one place. The template forwards drawing
 * calls and constructor arguments to its base. The derived classes add a meta-class and CreateRep,
 * which is the way to a new object, as their default constructors are protected.
 */
#pragma once

#include "reps/QOR3DLightSourceRep.h"
#include "reps/QOR3DPLMBagRep.h"

// Reps that observers of the scene graph see from their construction on, and whose drawing is final, as with
// QOR3DFinalRep and QOR3DFinalBagRep.

// It has no meta-class: a derived class names the base behind it.
template <class Base>
class QOR_EXPORT QORFinalDrawing : public Base {
 public:
  // Qualified with Base, as a plain call would come back to this override.
  void Draw(QORRender& render, int inside) final { Base::Draw(render, inside); }
  void DrawShading(QORRender& render, int inside) final { Base::DrawShading(render, inside); }
  void DrawPath(QORRender& render, int inside, QORRepPath& path) final {
    Base::DrawPath(render, inside, path);
  }
  int IsOkToDraw(QORRender& render, int inside) final { return Base::IsOkToDraw(render, inside); }

 protected:
  QORFinalDrawing() = default;
  // Passes the arguments on in order, as const references, so a base constructor that wants a
  // non-const reference can't be reached this way.
  explicit QORFinalDrawing(const auto&... arguments) : Base(arguments...) {}
};

class QOR_EXPORT QOR3DFinalFilterBagRep : public QORFinalDrawing<QOR3DFilterBagRep> {
  QORDeclareClass;

  static QOR3DFinalFilterBagRep* CreateRep() { return new QOR3DFinalFilterBagRep; }
  // Hands a QORFinalDrawing to the base, for which the implicit copy constructor wins over the
  // equally good template.
  QOR3DFinalFilterBagRep(const QOR3DFinalFilterBagRep&) = default;
  QOR3DFinalFilterBagRep& operator=(const QOR3DFinalFilterBagRep&) = default;

 protected:
  QOR3DFinalFilterBagRep();
  ~QOR3DFinalFilterBagRep() override;
};

class QOR_EXPORT QOR3DFinalPLMBagRep : public QORFinalDrawing<QOR3DPLMBagRep> {
  QORDeclareClass;

  static QOR3DFinalPLMBagRep* CreateRep() { return new QOR3DFinalPLMBagRep; }
  QOR3DFinalPLMBagRep(const QOR3DFinalPLMBagRep&) = default;
  QOR3DFinalPLMBagRep& operator=(const QOR3DFinalPLMBagRep&) = default;

 protected:
  QOR3DFinalPLMBagRep();
  ~QOR3DFinalPLMBagRep() override;
};

class QOR_EXPORT QOR3DFinalLightSourceRep : public QORFinalDrawing<QOR3DLightSourceRep> {
  QORDeclareClass;

  static QOR3DFinalLightSourceRep* CreateRep() { return new QOR3DFinalLightSourceRep; }
  static QOR3DFinalLightSourceRep* CreateRep(const QOR3DLightSourceRep& source) {
    return new QOR3DFinalLightSourceRep(source);
  }
  static QOR3DFinalLightSourceRep* CreateRep(QORLightSourceType type, QORLightSourceMode mode,
                                             const QORMathPointf& position,
                                             const QORMathDirectionf& direction, float spotAngle) {
    return new QOR3DFinalLightSourceRep(type, mode, position, direction, spotAngle);
  }
  QOR3DFinalLightSourceRep& operator=(const QOR3DFinalLightSourceRep&) = default;

 protected:
  QOR3DFinalLightSourceRep();
  explicit QOR3DFinalLightSourceRep(const QOR3DLightSourceRep& source);
  // Protected, unlike those of the two bags: outside code copies through CreateRep, which takes a
  // final light as a plain light source.
  QOR3DFinalLightSourceRep(const QOR3DFinalLightSourceRep& source);
  QOR3DFinalLightSourceRep(QORLightSourceType type, QORLightSourceMode mode, const QORMathPointf& position,
                           const QORMathDirectionf& direction, float spotAngle);
  ~QOR3DFinalLightSourceRep() override;
};
