#pragma once

#include <array>

#include "reps/QOR3DRep.h"

// A square of ground with a grid, under a model. A mark may show where the origin of the model falls on it.
class QOR_EXPORT QORGroundRep : public QOR3DRep {
  QORDeclareClass;

  // The size is half a side, and also how far the ground lies below the origin unless it lies on it. Types 0
  // to 6 choose the colours of the grid.
  static QORGroundRep* CreateRep(const QORMathPointf& modelOrigin, const QORMathDirectionf& vertical,
                                 float size, int showFace, int onOrigin, int type, int showOriginMark,
                                 int drawFromBelow);
  // The copy has default attributes. It lies where the source did before it was translated, and so does a
  // ground after an assignment.
  static QORGroundRep* CreateRep(const QORGroundRep& source) { return new QORGroundRep(source); }
  static QORGroundRep* CreateRep(const QORStreamer&) { return new QORGroundRep; }
  QORGroundRep& operator=(const QORGroundRep& source);

  void SetOrigin(const QORMathPointf& origin);
  // Another one brings the ground back to the origin of the model.
  void SetVertical(const QORMathDirectionf& vertical);
  const QORMathDirectionf& GetVertical() const { return _shape.vertical; }
  // Along the vertical, from where the ground was put; distances don't add up.
  void Translate(float distance);
  const QORMathPointf& GetNewOrigin() const { return _shape.origin; }

  void DrawShading(QORRender& render, int inside) override;
  void ListGeometry(QORRepGeometry& geometry) override;
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;

 protected:
  QORGroundRep(const QORMathPointf& modelOrigin, const QORMathDirectionf& vertical, float size, int showFace,
               int onOrigin, int type, int showOriginMark, int drawFromBelow);
  QORGroundRep(const QORGroundRep& source);
  ~QORGroundRep() override;

 private:
  // Each primitive has the look of its number.
  enum Element {
    Face,
    FirstGrid,
    SecondGrid,
    OriginMark,
    PrimitiveCount,
    FaceFromBelow = PrimitiveCount,
    Whole,
    LookCount
  };
  struct Shape {
    bool showsFace = false, showsOriginMark = false, drawsFromBelow = false;
    float size = 0;
    QORMathPointf modelOrigin, baseOrigin, origin;
    QORMathDirectionf vertical;
  };

  QORGroundRep() = default;

  void Build();
  bool IsSeenFromAbove(const QORRender& render) const;
  void DrawElements(QORRender& render, bool isFromAbove);

  Shape _shape;
  std::array<QORGraphicAttributeSet, LookCount> _looks;
  std::array<QORGraphicPrimitive*, PrimitiveCount> _gps{};
};
