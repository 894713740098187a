#pragma once

#include "reps/QOR3DBagRep.h"
#include "reps/QORLodLevels.h"

// A bag whose children are the finest level of an object. Further reps, which its matrix places too, stand in
// for them from their sags on, which are lengths of their own. To hide or colour what was picked, take this
// bag: what is set for a child holds only near by. It is observable only without such reps. A wrong argument
// is fatal.
class QOR_EXPORT QOR3DLodBagRep : public QOR3DBagRep {
  QORDeclareClass;

  static QOR3DLodBagRep* CreateRep();

  // It takes the rep over, and keeps all in the order of their sags. One that it has keeps its sag.
  void AddLodRep(QOR3DRep* ipRep, float sag);
  unsigned GetLodRepCount() const { return _levels.GetCount(); }
  QOR3DRep* GetLodRep(unsigned index) const;
  float GetLodRepSag(unsigned index) const;
  // Both hand the rep back.
  void RemoveLodRep(unsigned index);
  void RemoveLodRep(const QOR3DRep& rep);
  // Destroys them.
  void RemoveAllLodReps();
  QORLodLevels& GetLevels() { return _levels; }

  unsigned GetSizeInBytes(int mode) override;
  void UpdateTextureCoordinates(QORMappingOperator*) override { _levels.CheckTextureCoordinates(); }
  void DrawShading(QORRender& render, int inside) override;
  void DrawPath(QORRender& render, int inside, QORRepPath& path) override;
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;

 protected:
  QOR3DLodBagRep() = default;
  ~QOR3DLodBagRep() override;

  bool AddContent(QORContent content, QORSphereAroundAll& all) override;

 private:
  void CheckIndex(unsigned iIndex) const;
  void UpdateObservable();
  // 0 when it is the children's turn.
  unsigned ChooseLevel(QORRender& render);
  void DrawMoved(QORRender& render, auto draw);

  QORLodLevels _levels{*this};
};
