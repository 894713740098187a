#pragma once

#include "reps/QOR3DCustomRep.h"

class QOR3DArrowGP;
class QOR3DFixedArrowGP;
class QOR3DFixedPlanGP;
class QOR3DLineGP;
class QOR3DMarkerGP;

// The symbol of an axis system: a marker, three arrows and the corners of three planes, in this order; or one
// plane alone. It keeps its size on the screen, or zooms with the model; a change between the two replaces
// the primitives in their places.
class QOR_EXPORT QOR3DAxisSystemRep : public QOR3DCustomRep {
  QORDeclareClass;

  // The third one follows the setting AxisSystemLength.
  enum SizeMode : int { FixedSize = 0, Zoomable = 1, SizeOfSetting = 2 };
  enum Layout : int { NoLayout = -1, ThreeAxes = 0, MonoPlane = 1 };

  // Those with a length zoom, the others follow the setting.
  static QOR3DAxisSystemRep* CreateRep();
  static QOR3DAxisSystemRep* CreateRep(const QORMathPointf& origin, const QORMathDirectionf& x,
                                       const QORMathDirectionf& y, const QORMathDirectionf& z);
  static QOR3DAxisSystemRep* CreateRep(const QORMathPointf& origin, const QORMathDirectionf& x,
                                       const QORMathDirectionf& y, const QORMathDirectionf& z, float length);
  static QOR3DAxisSystemRep* CreateRep(const QORMathPointf& origin, const QORMathDirectionf& u,
                                       const QORMathDirectionf& v);
  static QOR3DAxisSystemRep* CreateRep(const QORMathPointf& origin, const QORMathDirectionf& u,
                                       const QORMathDirectionf& v, float length);

  // A Layout.
  int IsMonoPlane() const { return _layout; }
  SizeMode GetSizeMode() const { return _sizeMode; }
  // Model units when it zooms, else millimetres.
  float GetLength() const { return _sizeMode == Zoomable ? _modelLength : static_cast<float>(_pixelLength); }
  int GetAxisSystemLength() const { return _pixelLength; }
  HRESULT SetSizeModeAndLength(SizeMode mode, float length);
  // The rep itself if it follows the setting, else a new one that does and is the caller's; null on failure.
  QOR3DAxisSystemRep* GetFallbackRep(unsigned char& isNew);

  // Null in other layouts and size modes.
  QOR3DMarkerGP* GetOrigin() const;
  QOR3DFixedArrowGP* GetXAxis() const { return InternalGetAxisSystemArrow(FirstArrow); }
  QOR3DFixedArrowGP* GetYAxis() const { return InternalGetAxisSystemArrow(FirstArrow + 1); }
  QOR3DFixedArrowGP* GetZAxis() const { return InternalGetAxisSystemArrow(FirstArrow + 2); }
  QOR3DFixedPlanGP* GetXYPlane() const { return InternalGetAxisSystemPlane(FirstPlane); }
  QOR3DFixedPlanGP* GetYZPlane() const { return InternalGetAxisSystemPlane(FirstPlane + 1); }
  QOR3DFixedPlanGP* GetXZPlane() const { return InternalGetAxisSystemPlane(FirstPlane + 2); }
  QOR3DArrowGP* GetZoomableXAxis() const { return InternalGetAxisSystemZoomableArrow(FirstArrow); }
  QOR3DArrowGP* GetZoomableYAxis() const { return InternalGetAxisSystemZoomableArrow(FirstArrow + 1); }
  QOR3DArrowGP* GetZoomableZAxis() const { return InternalGetAxisSystemZoomableArrow(FirstArrow + 2); }
  QOR3DLineGP* GetZoomableXYPlane() const { return InternalGetAxisSystemZoomablePlane(FirstPlane); }
  QOR3DLineGP* GetZoomableYZPlane() const { return InternalGetAxisSystemZoomablePlane(FirstPlane + 1); }
  QOR3DLineGP* GetZoomableXZPlane() const { return InternalGetAxisSystemZoomablePlane(FirstPlane + 2); }
  QOR3DFixedPlanGP* GetPlane() const;
  QOR3DLineGP* GetZoomablePlane() const;

  void DrawShading(QORRender& render, int inside) override { InternalDrawShading(render, inside); }
  virtual void InternalDrawShading(QORRender& render, int inside);
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;

 protected:
  QOR3DAxisSystemRep();
  ~QOR3DAxisSystemRep() override;

  void DrawContentOnPath(QORRender& render, const QORRepPath& path) override;

 private:
  static constexpr int FirstArrow = 1, FirstPlane = 4;
  // What the primitives are made from, and what they give back.
  struct Frame;

  static QOR3DAxisSystemRep* Create(Layout layout, const Frame& frame, SizeMode mode, float length);
  template <class GP>
  GP* Find(Layout layout, bool zoomable, int index) const;
  QOR3DFixedArrowGP* InternalGetAxisSystemArrow(int index) const;
  QOR3DFixedPlanGP* InternalGetAxisSystemPlane(int index) const;
  QOR3DArrowGP* InternalGetAxisSystemZoomableArrow(int index) const;
  QOR3DLineGP* InternalGetAxisSystemZoomablePlane(int index) const;

  void StoreSize(SizeMode mode, float length);
  bool ReadFrame(Frame& frame) const;
  QORGraphicPrimitive* CreateArrow(const Frame& frame, int axis) const;
  QORGraphicPrimitive* CreatePlane(const Frame& frame, int first) const;
  bool Put(int index, QORGraphicPrimitive* gp);
  HRESULT Build(const Frame& frame);
  // The first one makes new primitives of the size mode; the second keeps fixed ones.
  HRESULT Rebuild();
  HRESULT ResizePrimitives();
  void SizeChanged(const QORMathPointf& centre, float radius);
  void FollowSetting();

  bool IsShown(QORRender& render, int index) const;
  void DrawPrimitives(QORRender& render, int withoutBit, bool facesAsEdges) const;

  int32_t _pixelLength;    // 0 while it zooms
  float _modelLength = 0;  // 0 while it doesn't
  Layout _layout = NoLayout;
  SizeMode _sizeMode = SizeOfSetting;
};
