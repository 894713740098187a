#pragma once

#include "System/QORExport.h"

class QOR3DRep;
class QORRender;
class vDrawInformation;

// Hands a render the draw information of a modelled body in place of its primitives, whichever class of rep
// holds them.
class QOR_EXPORT QORBodyReplay {
 public:
  // Whether the render records draw information, and the driver draws it.
  static bool IsWanted(QORRender& render);

  QORBodyReplay(QORRender& render, QOR3DRep& rep, const vDrawInformation& info)
      : _render(render), _rep(rep), _info(info) {}

  void Draw() const;

 private:
  void ForEachDraw(auto action) const;

  QORRender& _render;
  QOR3DRep& _rep;
  const vDrawInformation& _info;
};
