/*
 * Declares a leaf rep for points that share one symbol. It can be made empty, to be filled by
 * UnStream, or directly from an array.
 */
#pragma once

#include "primitives/QORGPTypes.h"
#include "reps/QOR3DLeafRep.h"

// Points in memory, all shown by one symbol.
class QOR_EXPORT QOR3DCloudOfPointsRep : public QOR3DLeafRep {
  QORDeclareClass;

  static QOR3DCloudOfPointsRep* CreateRep() { return new QOR3DCloudOfPointsRep; }
  // The points, of three floats each, are copied.
  static QOR3DCloudOfPointsRep* CreateRep(const float* points, int count, QORSymbolType symbol) {
    return new QOR3DCloudOfPointsRep(points, count, symbol);
  }
  QOR3DCloudOfPointsRep(const QOR3DCloudOfPointsRep&) = default;

  void SetSymbolType(QORSymbolType symbol);

  void DrawShading(QORRender& render, int inside) override;
  void UnStream(QORStreamer& streamer) override;

 protected:
  QOR3DCloudOfPointsRep() = default;
  QOR3DCloudOfPointsRep(const float* points, int count, QORSymbolType symbol) {
    // Build may refuse the points, so even this constructor can leave a rep that draws nothing.
    Build(points, count, symbol);
  }
  QOR3DCloudOfPointsRep(const float* points, int count, QORSymbolType symbol,
                        QORModelIdentificator& identificator, void* unused);
  ~QOR3DCloudOfPointsRep() override;

 private:
  // Meant for construction, when there is no primitive yet: it sets one without regard to a former
  // one. Later changes go through ReplacePrimitive.
  void Build(const float* points, int count, QORSymbolType symbol);
};
