#pragma once

#include "System/list.h"

class QOR3DViewpoint;
class QORHLRCullingRender;
class QORHLRPlaneView;
class QORHLRVisuOutputMaker;
class QORSupport;
class QORViewpoint;

// Where hidden lines are removed, this decides who does it: a computation that a host brings along, or else
// the driver, or nobody. The computation takes the place of the culling pass for the main 3D viewpoints. What
// it finds joins the display lists of its viewpoint, so that the drawing pass needs to know nothing of it.
// This object holds what these lists refer to, and must outlive that pass.
class QORHLRFrame {
 public:
  explicit QORHLRFrame(QORSupport& support) : _support(support) {}
  QORHLRFrame(const QORHLRFrame&) = delete;
  QORHLRFrame& operator=(const QORHLRFrame&) = delete;
  ~QORHLRFrame();

  // False when the driver does it: then an ordinary culling pass is to follow. Where nobody does, all edges
  // are shown.
  bool Cull(list<QORViewpoint>& viewpoints);

 private:
  static void MarkLineDrawings(list<QORViewpoint>& viewpoints);
  void CullPlainly(list<QORViewpoint>& viewpoints, int viewMode);
  void CullWithout(QORHLRCullingRender& render, QORHLRVisuOutputMaker& maker, QORHLRPlaneView& planeView,
                   QOR3DViewpoint& viewpoint);

  QORSupport& _support;
  list<QORViewpoint> _results;  // each shows the lines of one viewpoint
};
