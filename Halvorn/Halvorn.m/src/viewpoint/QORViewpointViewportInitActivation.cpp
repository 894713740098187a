/*
 * Keeps four independent on/off switches for the whole process, which start from the environment
 * and can then be changed by the setters. The getters and setters share one object, made on first
 * use.
 */
#include "viewpoint/QORViewpointViewportInitActivation.h"

#include <atomic>

#include "System/QORGetEnv.h"

namespace {

// Only the presence of a variable counts, so a value of 0 turns its switch on too. Each switch is
// atomic by itself; two read in a row may stem from different moments.
struct Switches {
  std::atomic<bool> viewpoint2D = QORGetEnv("QOR2DViewpointInitActivation") != nullptr;
  std::atomic<bool> viewpoint3D = QORGetEnv("QOR3DViewpointInitActivation") != nullptr;
  std::atomic<bool> viewport2D = QORGetEnv("QOR2DViewportInitActivation") != nullptr;
  std::atomic<bool> viewport3D = QORGetEnv("QOR3DViewportInitActivation") != nullptr;
};

// The first call of a getter or setter reads all four variables; later changes to the environment
// have no effect.
Switches& GetSwitches() {
  static Switches switches;
  return switches;
}

}  // namespace

bool QORViewpointViewportInitActivation::Viewpoint2D() {
  return GetSwitches().viewpoint2D;
}
void QORViewpointViewportInitActivation::Viewpoint2D(bool on) {
  GetSwitches().viewpoint2D = on;
}

bool QORViewpointViewportInitActivation::Viewpoint3D() {
  return GetSwitches().viewpoint3D;
}
void QORViewpointViewportInitActivation::Viewpoint3D(bool on) {
  GetSwitches().viewpoint3D = on;
}

bool QORViewpointViewportInitActivation::Viewport2D() {
  return GetSwitches().viewport2D;
}
void QORViewpointViewportInitActivation::Viewport2D(bool on) {
  GetSwitches().viewport2D = on;
}

bool QORViewpointViewportInitActivation::Viewport3D() {
  return GetSwitches().viewport3D;
}
void QORViewpointViewportInitActivation::Viewport3D(bool on) {
  GetSwitches().viewport3D = on;
}
