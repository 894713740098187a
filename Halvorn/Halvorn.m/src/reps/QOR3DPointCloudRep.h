#pragma once

#include <algorithm>
#include <memory>

#include "Math/QORMathBox.h"
#include "reps/QOR3DRep.h"

class QOR3DPointCloudRep;

// The host's way to tell which point of a cloud a pick means.
class OOCPCPickingHelper {
 public:
  virtual ~OOCPCPickingHelper() = default;
  // E_ABORT: the place where the ray leaves the box of the cloud will do. Other failures: none.
  virtual HRESULT GetPickedPoint(QOR3DPointCloudRep& cloud, QORMathPoint& point) = 0;
};

// A cloud with more points than memory holds. An engine of the host has them; the rep knows their box.
class QOR_EXPORT QOR3DPointCloudRep : public QOR3DRep {
  QORDeclareClass;

  // What the last pick has left in the cloud.
  enum FrustumType : int { NoFrustum = 0, SelectionFrustum = 1, PickedFrustum = 2 };

  // One without points, as files bring clouds back.
  static QOR3DPointCloudRep* CreateRep();

  // Takes it over.
  void SetOOCPCPickingHelper(OOCPCPickingHelper* helper) { _pickingHelper.reset(helper); }
  OOCPCPickingHelper* GetOOCPCPickingHelper() const { return _pickingHelper.get(); }
  void SetFrustumType(FrustumType type) { _frustumType = type; }
  FrustumType GetFrustumType() const { return _frustumType; }
  // Six planes whose normals point inwards.
  void SetSelectionFrustum(const double (&planes)[6][4]) {
    std::copy_n(&planes[0][0], 24, &_selection[0][0]);
  }
  void GetSelectionFrustum(double (&planes)[6][4]) const {
    std::copy_n(&_selection[0][0], 24, &planes[0][0]);
  }
  // Empty here: a class that has points tells theirs.
  virtual QORMathBox GetBoundingBox() const { return {}; }

  // The points stay with their engine.
  void Stream(QORStreamer& streamer, int writeTag) override;
  void UnStream(QORStreamer& streamer) override;

  void ComputeBoundingElement(int show) override;
  void DrawShading(QORRender& render, int inside) override;

 protected:
  QOR3DPointCloudRep();
  ~QOR3DPointCloudRep() override;

 private:
  bool HasPoints() const;

  std::unique_ptr<OOCPCPickingHelper> _pickingHelper;
  FrustumType _frustumType = NoFrustum;
  double _selection[6][4] = {};
};

// A cloud whose points are shown as boxes of one size.
class QOR_EXPORT QOR3DBlockCloudRep : public QOR3DPointCloudRep {
  QORDeclareClass;

 protected:
  QOR3DBlockCloudRep() = default;
  ~QOR3DBlockCloudRep() override;
};
