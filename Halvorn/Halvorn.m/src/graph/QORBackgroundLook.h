#pragma once

class QORRender;
class QORRep;

// While it lives, the render knows that the rep of a path is drawn over the 3D background of its support; for
// a rep that lies in the background, and for supports without one, it does nothing. For reps that don't enter
// the render by DrawRepresentation, which tells it the same.
class QORBackgroundLook {
 public:
  QORBackgroundLook(QORRender& render, const QORRep& rep);
  QORBackgroundLook(const QORBackgroundLook&) = delete;
  QORBackgroundLook& operator=(const QORBackgroundLook&) = delete;
  ~QORBackgroundLook();

 private:
  QORRender* const _render;
};
