#pragma once

#include "reps/QOR3DRep.h"
#include "reps/QORLodLevels.h"

// Draws the one of its levels that fits the sag of the view; picks meet the finest one. Its bounds hold all
// of them. To hide or colour what was picked, take this rep: what is set for a level holds only for that one.
class QOR_EXPORT QOR3DLodRep : public QOR3DRep {
  QORDeclareClass;

  static QOR3DLodRep* CreateRep() { return new QOR3DLodRep; }

  // From fine to coarse. It takes the rep over and answers its index; -1 for null and for one that it has.
  int AddLod(QOR3DRep* rep, float sag);
  // Destroys it.
  void SuppressLod(unsigned index);
  unsigned NbLods() const { return _levels.GetCount(); }
  // Null and 0 beyond the count.
  QOR3DRep* GetLod(unsigned index) const { return _levels.GetRep(index); }
  float GetLodSag(unsigned index) const { return _levels.GetSag(index); }
  QORLodLevels& GetLevels() { return _levels; }

  void ComputeBoundingElement(int show) override;
  void UpdateTextureCoordinates(QORMappingOperator*) override { _levels.CheckTextureCoordinates(); }
  void DrawShading(QORRender& render, int inside) override;
  // The finest level is read, and nothing else.
  HRESULT StartIterationOnChildren(void*& iterator) override;
  HRESULT GetNextChild(void*& iterator, QORRep*& child) override;
  void ListGeometry(QORRepGeometry& geometry) override;
  void DrawPath(QORRender& render, int inside, QORRepPath& path) override;
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;

 protected:
  QOR3DLodRep() = default;
  ~QOR3DLodRep() override;

 private:
  unsigned ChooseLevel(QORRender& render);

  QORLodLevels _levels{*this};
};
