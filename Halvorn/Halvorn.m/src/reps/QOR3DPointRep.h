/*
 * Declares a rep for one point whose position and symbol both live in its marker. Modify and
 * SetSymbol each change one of the two and carry the other over from the present marker.
 */
#pragma once

#include "primitives/QORGPTypes.h"
#include "reps/QOR3DLeafRep.h"

// One point, shown by a symbol.
class QOR_EXPORT QOR3DPointRep : public QOR3DLeafRep {
  QORDeclareClass;

  static QOR3DPointRep* CreateRep() { return new QOR3DPointRep; }
  static QOR3DPointRep* CreateRep(const QORMathPointf& point, QORSymbolType symbol) {
    return new QOR3DPointRep(point, symbol);
  }

  // The origin without a marker.
  QORMathPointf GetPoint() const;
  void Modify(const QORMathPointf& point);
  // GetPoint answers by value, so the point outlives the marker that is replaced. On a rep without
  // a marker this makes one at the origin.
  void SetSymbol(QORSymbolType symbol) { BuildPoint(GetPoint(), symbol); }

  void DrawShading(QORRender& render, int inside) override { DrawPrimitive(render, inside); }
  void UnStream(QORStreamer& streamer) override;

 protected:
  // Leaves the rep without a marker until one is read or built.
  QOR3DPointRep() = default;
  QOR3DPointRep(const QORMathPointf& point, QORSymbolType symbol) { BuildPoint(point, symbol); }
  QOR3DPointRep(QORModelIdentificator& identificator, void* unused) : QOR3DLeafRep(identificator, unused) {}
  QOR3DPointRep(const QORMathPointf& point, QORSymbolType symbol, QORModelIdentificator& identificator,
                void* unused);
  ~QOR3DPointRep() override;

  void BuildPoint(const QORMathPointf& point, QORSymbolType symbol);
};
