#pragma once

#include "Engine/QOR3DReferencePlaneProperties.h"
#include "geometry/QOR3DBoundingSphere.h"
#include "primitives/QORGraphicPrimitive.h"

// A construction plane. Another primitive, the fallback, draws it: a rectangle when it zooms with the model,
// else a plane symbol whose size follows the setting AxisSystemLength.
class QOR_EXPORT QOR3DReferencePlaneGP : public QORGraphicPrimitive {
  QORDeclareClass;

  static constexpr unsigned char Tag = 191;

  explicit QOR3DReferencePlaneGP(const QOR3DReferencePlaneProperties& properties = {});
  QOR3DReferencePlaneGP(const QOR3DReferencePlaneGP& source);

  void GetReferencePlaneProperties(QOR3DReferencePlaneProperties& properties) const {
    properties = _properties;
  }
  void SetReferencePlaneProperties(const QOR3DReferencePlaneProperties& properties);
  void GetBoundingSphere(QOR3DBoundingSphere& sphere) const;

  void Draw(QORRender& render) override;
  int DetailCulling(QORRender* render) override;
  // Old streams get the fallback in its place.
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;

 protected:
  ~QOR3DReferencePlaneGP() override;

 private:
  friend class QOR3DReferencePlaneRep;

  // With a reference for the caller.
  QORGraphicPrimitive* GetFallbackGP() const;
  void ComputePrimitive();

  int _axisSystemLength = 0;  // the setting that the fallback was made for
  QOR3DReferencePlaneProperties _properties;
  QORGraphicPrimitive* _fallback = nullptr;
};
