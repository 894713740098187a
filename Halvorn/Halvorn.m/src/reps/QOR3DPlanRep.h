#pragma once

#include "reps/QOR3DLeafRep.h"

// One plane symbol that keeps its size on the screen.
class QOR_EXPORT QOR3DPlanRep : public QOR3DLeafRep {
  QORDeclareClass;

  static QOR3DPlanRep* CreateRep();
  // The length is that of a diagonal, in millimetres.
  static QOR3DPlanRep* CreateRep(const QORMathPointf& origin, const QORMathDirectionf& first,
                                 const QORMathDirectionf& second, float length);
  QOR3DPlanRep(QORModelIdentificator& identificator, QORVisuController* controller)
      : QOR3DLeafRep(identificator, controller) {}
  QOR3DPlanRep(const QOR3DPlanRep&) = default;
  QOR3DPlanRep& operator=(const QOR3DPlanRep&) = default;

  // The directions are those of the diagonals. Without a symbol nothing is written.
  void Get(QORMathPointf& origin, QORMathDirectionf& first, QORMathDirectionf& second) const;

  unsigned GetSizeInBytes(int mode) override;
  void UnStream(QORStreamer& streamer) override;

 protected:
  QOR3DPlanRep() = default;
  QOR3DPlanRep(const QORMathPointf& origin, const QORMathDirectionf& first, const QORMathDirectionf& second,
               float length);
  ~QOR3DPlanRep() override;
};
