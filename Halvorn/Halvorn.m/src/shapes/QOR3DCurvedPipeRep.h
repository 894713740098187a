#pragma once

#include "shapes/QOR3DTubeRep.h"

class QOR3DCurvedPipeGP;

// A pipe along a line. It only works out the sags of its levels: its maker fills them, with pipes and, as the
// last one, the centre line.
class QOR_EXPORT QOR3DCurvedPipeRep : public QOR3DTubeRep {
  QORDeclareClass;

  static QOR3DCurvedPipeRep* CreateRep();
  // Null for a radius that isn't positive, a negative sag and numbers that aren't finite.
  static QOR3DCurvedPipeRep* CreateRep(float radius, float sag);

  // Takes over the reference; the finest level gives the bounds. What the level held is not released. Outside
  // the levels nothing happens.
  void AddLOD(int level, QORGraphicPrimitive* gp);
  // In all levels that hold the former one, unless that is in edition. Only then is the reference taken over.
  void Modify(QORGraphicPrimitive* former, QORGraphicPrimitive* gp);

  // Null for an empty rep.
  QORGraphicPrimitive** GetLod() { return _levelCount == 0 ? nullptr : _levels; }
  // The finest level, if it is a pipe.
  QOR3DCurvedPipeGP* GeomCurvedPipe() const;
  // The finest level, for the number of any.
  QORGraphicPrimitive* GetGeomElement(int index) override;
  unsigned GetSizeInBytes(int mode) override { return GetSizeOfLevels(mode, sizeof *this); }

 protected:
  QOR3DCurvedPipeRep() = default;
  QOR3DCurvedPipeRep(float radius, float sag) { ComputeSag(sag, radius); }
  ~QOR3DCurvedPipeRep() override;

  std::unique_ptr<QOROutlineBuilder> MakeOutlineBuilder() const override;
  void GetEndCircles(QORGraphicPrimitive& level, std::vector<float>& first,
                     std::vector<float>& last) const override;
};
