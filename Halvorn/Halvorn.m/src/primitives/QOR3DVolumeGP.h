#pragma once

#include "System/list.h"
#include "primitives/QORGraphicPrimitive.h"

class QOR3DFaceGP;

// The faces that enclose one volume of a body. It has a reference on each and draws nothing; streaming the
// faces is the affair of its rep.
class QOR_EXPORT QOR3DVolumeGP : public QORGraphicPrimitive {
  QORDeclareClass;

  static constexpr unsigned char Tag = 187;

  QOR3DVolumeGP() = default;
  explicit QOR3DVolumeGP(unsigned char /*expectedFaces*/) {}
  QOR3DVolumeGP(const QOR3DVolumeGP&) = delete;

  // 0 for null, and without memory.
  int AppendFace(QOR3DFaceGP* face);
  const QORVizPtrList<QOR3DFaceGP>& GetFaceList() const { return _faces; }

  const char* VizIsA() const override { return "QOR3DVolumeGP"; }
  void Draw(QORRender&) override {}
  int DetailCulling(QORRender*) override { return 0; }
  // Without the faces.
  unsigned GetSizeInBytes(int mode) const override;
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;
  static void Skip(QORStreamer& streamer);

 protected:
  ~QOR3DVolumeGP() override;

 private:
  QORVizPtrList<QOR3DFaceGP> _faces;
};
