/*
 * Declares a rep whose constructors and Modify calls that take points all end in BuildLine, which
 * makes a new primitive instead of moving the points of the old one.
 */
#pragma once

#include "reps/QOR3DLeafRep.h"

// One straight segment. From a length of a million on it stands for an endless line, and has infinite bounds.
class QOR_EXPORT QOR3DLineRep : public QOR3DLeafRep {
  QORDeclareClass;

  static QOR3DLineRep* CreateRep() { return new QOR3DLineRep; }
  static QOR3DLineRep* CreateRep(const QORMathPointf& first, const QORMathPointf& second) {
    return new QOR3DLineRep(first, second);
  }
  // Six floats: x, y and z of the first point, then of the second. Null gives a rep without a
  // segment.
  static QOR3DLineRep* CreateRep(const float points[6]) { return new QOR3DLineRep(points); }

  // Zeros without a segment.
  void Get(QORMathPointf& first, QORMathPointf& second) const;
  void Get(float points[6]) const;
  void Modify(const QORMathPointf& first, const QORMathPointf& second) { BuildLine(first, second); }
  void Modify(const float points[6]);

  void DrawShading(QORRender& render, int inside) override;
  void UnStream(QORStreamer& streamer) override;

 protected:
  QOR3DLineRep() = default;
  QOR3DLineRep(const QORMathPointf& first, const QORMathPointf& second) { BuildLine(first, second); }
  explicit QOR3DLineRep(const float points[6]) { Modify(points); }
  // Has no segment until Modify or UnStream brings one.
  QOR3DLineRep(QORModelIdentificator& identificator, QORVisuController* controller)
      : QOR3DLeafRep(identificator, controller) {}
  QOR3DLineRep(const QORMathPointf& first, const QORMathPointf& second, QORModelIdentificator& identificator,
               QORVisuController* controller);
  ~QOR3DLineRep() override;

  // Sets the bounds together with the primitive, so new points have to come through here to keep
  // the two in step.
  void BuildLine(const QORMathPointf& first, const QORMathPointf& second);
};
