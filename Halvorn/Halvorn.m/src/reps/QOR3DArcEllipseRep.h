/*
 * Declares a rep for one elliptical arc and a subclass for circles, which passes its radius twice.
 * New reps come from CreateRep, as the constructors other than the copying ones are protected.
 * Later edits go through Modify and FixArc, which share the private Change.
 */
#pragma once

#include "reps/QOR3DLeafRep.h"

class QOR3DArcEllipseGP;

// One arc of an ellipse; QOR3DArcEllipseGP tells what the numbers mean.
class QOR_EXPORT QOR3DArcEllipseRep : public QOR3DLeafRep {
  QORDeclareClass;

  // Takes no arc values; UnStream can fill the rep afterwards.
  static QOR3DArcEllipseRep* CreateRep() { return new QOR3DArcEllipseRep; }
  static QOR3DArcEllipseRep* CreateRep(const QORMathPointf& center, const QORMathVectorf& normal,
                                       float radius1, float radius2, const QORMathVectorf& axis, float start,
                                       float end, int dense);
  // The copy may hold the same primitive as its source until Change gives one of them its own.
  QOR3DArcEllipseRep(const QOR3DArcEllipseRep&) = default;

  void Modify(const QORMathPointf& center, const QORMathVectorf& normal, const QORMathVectorf& axis);
  void Modify(const QORMathPointf& center, const QORMathVectorf& normal, float radius1, float radius2,
              const QORMathVectorf& axis, float start, float end, int dense);
  void Modify(const QORMathPointf& center, float radius1, float radius2, float start, float end);
  // The radii of a fixed arc are millimetres of the screen.
  virtual void FixArc(unsigned fixed);

  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;

 protected:
  QOR3DArcEllipseRep() = default;
  QOR3DArcEllipseRep(const QORMathPointf& center, const QORMathVectorf& normal, float radius1, float radius2,
                     const QORMathVectorf& axis, float start, float end, int dense);
  // Protected, so outside code can neither delete a rep directly nor put one on the stack.
  ~QOR3DArcEllipseRep() override;

 private:
  QOR3DArcEllipseGP* GetArc() const;
  // `auto` makes this a template whose body is in the .cpp file, so calls belong there.
  void Change(auto change);
};

// The same with one radius.
class QOR_EXPORT QOR3DArcCircleRep : public QOR3DArcEllipseRep {
  // The inherited Modify overloads that take radii still take two, so a caller must pass equal
  // ones to keep a circle.
  QORDeclareClass;

  static QOR3DArcCircleRep* CreateRep() { return new QOR3DArcCircleRep; }
  static QOR3DArcCircleRep* CreateRep(const QORMathPointf& center, const QORMathVectorf& normal, float radius,
                                      const QORMathVectorf& axis, float start, float end, int dense);
  QOR3DArcCircleRep(const QOR3DArcCircleRep&) = default;

 protected:
  QOR3DArcCircleRep() = default;
  QOR3DArcCircleRep(const QORMathPointf& center, const QORMathVectorf& normal, float radius,
                    const QORMathVectorf& axis, float start, float end, int dense)
      : QOR3DArcEllipseRep(center, normal, radius, radius, axis, start, end, dense) {}
  ~QOR3DArcCircleRep() override;
};
