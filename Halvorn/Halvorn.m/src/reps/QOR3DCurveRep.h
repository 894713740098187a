#pragma once

#include <vector>

#include "reps/QOR3DRep.h"

class QOR3DPolylineGP;
class QORVisuController;

// A curve as polylines from fine to coarse, of which the one is drawn that fits the sag of the view. Its
// bounds are those of the first polyline until the caller sets others.
class QOR_EXPORT QOR3DCurveRep : public QOR3DRep {
  QORDeclareClass;

  static QOR3DCurveRep* CreateRep() { return new QOR3DCurveRep; }
  QOR3DCurveRep(const QOR3DCurveRep&) = delete;
  QOR3DCurveRep& operator=(const QOR3DCurveRep&) = delete;

  // Replaces that level, or adds a last one, and takes over the reference. A negative index is refused.
  virtual void AddWireframeLOD(int index, QOR3DPolylineGP* polyline, float sag);
  // Null and 0 for a level that is not there.
  void GetWireframeLOD(int index, QOR3DPolylineGP*& polyline, float& sag) const;
  int GetNbWireframeLODs() const { return static_cast<int>(_polylines.size()); }
  QORGraphicPrimitive* GetGeomElement(int index) override;
  int GetGeomIndex(const QORGraphicPrimitive* gp) override;
  // The finest level.
  void ListGeometry(QORRepGeometry& geometry) override;

  void DrawShading(QORRender& render, int inside) override;
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;

 protected:
  QOR3DCurveRep() = default;
  QOR3DCurveRep(QORModelIdentificator& identificator, QORVisuController* controller)
      : QOR3DRep(identificator, controller) {}
  ~QOR3DCurveRep() override;

  void DropDerived(bool isOtherShape) override;

 private:
  bool HasLevel(int index) const { return index >= 0 && index < GetNbWireframeLODs(); }

  std::vector<QOR3DPolylineGP*> _polylines;
  std::vector<float> _sags;
};
