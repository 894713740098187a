#pragma once

#include "Math/QORMathPoint.h"
#include "System/QORHandler.h"
#include "base/QORVizBaseCodeExtension.h"
#include "geometry/QOR4x4Matrix.h"

class QOR3DViewpoint;
class QORHLRDisplayList;
class QORHLROutputMaker;
class QORRep;
template <class T>
class list;

// A computation of hidden lines, which another library implements: it reads the instances of a display list
// as the viewpoint shows them, and hands what can be seen of their lines to an output maker.
class QOR_EXPORT QORHLRPlaneView {
 public:
  QORHLRPlaneView() = default;
  // The copy shares the list and the maker.
  QORHLRPlaneView(const QORHLRPlaneView&) = default;
  QORHLRPlaneView& operator=(const QORHLRPlaneView&) = default;
  virtual ~QORHLRPlaneView();

  virtual void SetViewPoint(QOR3DViewpoint* viewpoint);
  // Does nothing without a viewpoint and a list.
  virtual void ComputeHLR();

  // Each takes the object over and deletes it when another one comes. Those that are left at the end are the
  // caller's.
  void SetDisplayList(QORHLRDisplayList* displayList);
  void SetOutputMaker(QORHLROutputMaker* maker);

  // The picture that the lines are for, in pixels, and the ratio of a pixel's sides.
  void SetPictureSize(float width, float height, float ratio);
  // Only a positive one counts.
  void SetSceneToleranceScale(float scale);
  void SetViewMode(int mode) { _viewMode = mode; }
  // Lines of the tessellation do in place of exact curves.
  void ForcePolyhedralHLRMode() { _isPolyhedral = true; }
  // From now on the points of lines are relative to this one, as far from the origin floats are coarse. False
  // for a computation that doesn't do so.
  virtual bool SetOrigin(const QORMathPoint&) { return false; }

 protected:
  virtual void DoComputeHLR() = 0;

  QORHLRDisplayList* _displayList = nullptr;
  QORHLROutputMaker* _outputMaker = nullptr;
  QORHandler<QOR4x4Matrix> _toEye;
  QORMathPointf _eye{1, 1, 1};
  QORMathPointf _target;
  bool _isPerspective = false;
  int _viewMode = 0;
  bool _isPolyhedral = false;
  float _sceneToleranceScale = 1;
  float _width = 1000;
  float _height = 1000;
  float _pixelRatio = 1;
};

// The way to that library: an extension of the class of some rep in the scene.
class QOR_EXPORT QORProtocolHLRPlaneView : public QORVizBaseCodeExtension {
  QORDeclareClass;

  static constexpr char Protocol[] = "QORProtocolHLRPlaneView";
  static QORVizBaseCodeExtensionID* GetProtocolID();

  // A new one, for the caller to delete. Frames of other threads wait meanwhile.
  virtual QORHLRPlaneView* GetPlaneView() = 0;

  // That of the first rep which has one, each before its children; null without any.
  static QORHLRPlaneView* FindPlaneView(const list<QORRep>& reps);

 protected:
  ~QORProtocolHLRPlaneView() override;
};
