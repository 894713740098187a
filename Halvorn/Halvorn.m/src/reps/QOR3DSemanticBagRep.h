#pragma once

#include "reps/QOR3DBagRep.h"

// A bag that says what its children are, and hides them in the view modes that leave such things out.
class QOR_EXPORT QOR3DSemanticBagRep : public QOR3DBagRep {
  QORDeclareClass;

  // All other types are always shown.
  enum HidableType : unsigned char { Axes = 3, Wires = 4, Points = 5 };

  static QOR3DSemanticBagRep* CreateRep(unsigned char type = 0) { return new QOR3DSemanticBagRep(type); }

  unsigned char GetType() const { return _type; }
  void SetType(unsigned char type);

  void DrawShading(QORRender& render, int inside) override;
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;

 protected:
  explicit QOR3DSemanticBagRep(unsigned char type = 0) : _type(type) {}
  ~QOR3DSemanticBagRep() override;

  void DrawContentOnPath(QORRender& render, int inside, QORRepPath& path) override;

 private:
  // The bit of the view mode that hides it, or 0.
  int GetHidingMode() const;

  unsigned char _type;
};
