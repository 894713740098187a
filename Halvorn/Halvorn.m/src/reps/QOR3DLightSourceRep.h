#pragma once

#include <atomic>
#include <list>
#include <memory>

#include "System/QORHolder.h"
#include "reps/QOR3DRep.h"

class QOR3DLightSourceGP;

// The place of a light in the scene graph, where it shines in the shown and in the hidden space alike. A
// support asks whether it casts shadows; its primitive, element 0, tells a driver the rest.
class QOR_EXPORT QOR3DLightSourceRep : public QOR3DRep {
  QORDeclareClass;

  static QOR3DLightSourceRep* CreateRep();
  // One to be read, which no view looks at until the streamer has ended.
  static QOR3DLightSourceRep* CreateRep(const QORStreamer& streamer);
  bool IsBeingRead() const { return _isRead && !*_isRead; }
  QOR3DLightSourceRep(const QOR3DLightSourceRep&) = delete;
  QOR3DLightSourceRep& operator=(const QOR3DLightSourceRep&) = delete;

  void SetShadowFlag(unsigned char on);
  unsigned char GetShadowFlag() const { return _shadowFlag; }

  QORGraphicPrimitive* GetGeomElement(int index) override;
  int GetGeomIndex(const QORGraphicPrimitive* gp) override;
  void DrawShading(QORRender& render, int inside) override;
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;

 protected:
  using Flag = std::shared_ptr<const std::atomic<bool>>;
  explicit QOR3DLightSourceRep(Flag isRead = nullptr);
  ~QOR3DLightSourceRep() override;

 private:
  static QOR3DLightSourceRep* Create(Flag isRead);

  const Flag _isRead;
  QORHolder<QOR3DLightSourceGP> _gp;
  std::list<QOR3DLightSourceRep*>::iterator _place;  // with the manager
  unsigned char _shadowFlag = 0;
};
