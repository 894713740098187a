#pragma once

#include "reps/QOR3DRep.h"

class QOR3DAnnotationTextGP;
class QOR3DFixedArrowGP;
class QORVisuController;

// The axes of a matrix as three labelled arrows that keep their size on the screen. Lengths are millimetres.
class QOR_EXPORT QOR3DAxisRep : public QOR3DRep {
  QORDeclareClass;

  static QOR3DAxisRep* CreateRep();
  // With the labels x, y and z. A negative length becomes 10.
  static QOR3DAxisRep* CreateRep(const QOR4x4Matrix& matrix, int length, int headLength);
  // Unless all lengths are positive, all become 10.
  static QOR3DAxisRep* CreateRep(const QOR4x4Matrix& matrix, int lengthX, const char* textX, int lengthY,
                                 const char* textY, int lengthZ, const char* textZ);
  QOR3DAxisRep(const QOR3DAxisRep&) = delete;
  QOR3DAxisRep& operator=(const QOR3DAxisRep&) = delete;
  static void* operator new(size_t size) noexcept;
  static void operator delete(void* rep);

  using QOR3DRep::QueryInterface;
  HRESULT QueryInterface(const IID& iid, void** out) override;
  virtual QOR4x4Matrix* GetMatrix() const { return _matrix; }
  // The arrows carry their labels themselves: the texts are null.
  virtual void Get(QOR3DFixedArrowGP* arrows[3], QOR3DAnnotationTextGP* texts[3]) const;
  QORGraphicPrimitive* GetGeomElement(int index) override;
  int GetGeomIndex(const QORGraphicPrimitive* gp) override;

  void DrawShading(QORRender& render, int inside) override;
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;

 protected:
  QOR3DAxisRep() = default;
  QOR3DAxisRep(const QOR4x4Matrix& matrix, int length, int headLength);
  QOR3DAxisRep(const QOR4x4Matrix& matrix, int lengthX, const char* textX, int lengthY, const char* textY,
               int lengthZ, const char* textZ);
  QOR3DAxisRep(QORModelIdentificator& identificator, QORVisuController* controller)
      : QOR3DRep(identificator, controller) {}
  ~QOR3DAxisRep() override;

 private:
  void AddArrow(int axis, int length, int headLength, const char* text);

  QOR3DFixedArrowGP* _arrows[3] = {};
  QOR4x4Matrix* _matrix = nullptr;
};
