#pragma once

#include "System/QORExport.h"

class QORGraphicWindow;
class QORRender;
class QORRepPath;
class QORViewpoint;
template <class T>
class list;

// Hands the picking in a window to the host, through its connect tool. A host derives from it to pick in a
// way of its own, and gives it to its pick options.
class QOR_EXPORT QOREPickingAlgo {
 public:
  explicit QOREPickingAlgo(QORGraphicWindow* window = nullptr) : _window(window) {}
  virtual ~QOREPickingAlgo();

  virtual short IsPickingPossible();
  // Here they stay as they are.
  virtual void ComputePickingCoords(float x, float y, float& pickX, float& pickY);
  // The two numbers mean something to the host only.
  virtual void Picking(float x, float y, QORRender* render, QORRepPath* path, list<QORViewpoint>& viewpoints,
                       int first, int second);

 protected:
  QORGraphicWindow* _window;
};
