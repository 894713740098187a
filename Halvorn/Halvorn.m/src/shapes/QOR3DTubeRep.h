#pragma once

#include <memory>
#include <vector>

#include "reps/QOR3DRep.h"

class QOR3DLineGP;

// What the reps of cylinders and pipes share: up to five levels of detail, of which a render takes the one
// that its sag allows. Each has half the sides of the one before; the last is the centre line, and its sag
// the radius. Levels that are empty are not drawn.
class QOR_EXPORT QOR3DTubeRep : public QOR3DRep {
 public:
  int GetNumLod() const { return _levelCount; }
  // 0 outside the levels.
  float GetGeomSag(int level) const { return level >= 0 && level < _levelCount ? _sags[level] : 0; }
  float GeomSag() const { return GetGeomSag(0); }
  // Any level but the centre line.
  QORGraphicPrimitive* GetCurvedGeomElement(int level) const;
  // Null when the last level is no line.
  QOR3DLineGP* GetLastLod() const;
  // The points of the first and the last ring of a level, which stay empty when it has none.
  virtual void GetEndCircles(QORGraphicPrimitive& level, std::vector<float>& first,
                             std::vector<float>& last) const = 0;

  void ComputeBoundingElement(int show) override;
  void UpdateTextureCoordinates(QORMappingOperator* mapping) override;
  vDrawInformation* GetDrawInformation() override;
  void DrawShading(QORRender& render, int inside) override;
  // The finest level.
  void ListGeometry(QORRepGeometry& geometry) override;
  void DrawPath(QORRender& render, int inside, QORRepPath& path) override;
  // Made when it is first asked for, and anew after a change of the levels.
  QOROutlineBuilder* GetOutlineBuilder() override;
  void DropDerived(bool isOtherShape) override;
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;

 protected:
  static constexpr int MaxLevels = 5;

  QOR3DTubeRep();
  QOR3DTubeRep(QORModelIdentificator& identificator, void* unused);
  QOR3DTubeRep(const QOR3DTubeRep&) = delete;
  ~QOR3DTubeRep() override;

  // Gives a new rep, which may be null, its place for draw information.
  static void PrepareForRenderEngine(QOR3DTubeRep* rep);
  // Both leave empty levels, and none for a radius that is not a positive number. The first has circles of
  // 16, 8 and 4 chords.
  void ComputeSag(float radius);
  void ComputeSag(float sag, float radius);
  virtual void TakeBoundsOfFinestLevel();
  unsigned GetSizeOfLevels(int mode, size_t object);

  // One that has the finest level; null for an empty rep.
  virtual std::unique_ptr<QOROutlineBuilder> MakeOutlineBuilder() const = 0;
  // Whether the class could have made the levels that were read.
  virtual bool HasSoundLevels() const { return true; }
  // Whether there is nothing to be seen at this scale of tolerances.
  virtual bool IsDegenerate(float toleranceScale) const;

  int _levelCount = 0;
  float _sags[MaxLevels] = {};
  QORGraphicPrimitive* _levels[MaxLevels] = {};  // one reference each

 private:
  class Painter;

  std::unique_ptr<QOROutlineBuilder> _outlineBuilder;

  void DropLevels();
  bool IsDegenerateFor(QORRender& render) const;
};
