#pragma once

#include <cstddef>
#include <functional>
#include <string>
#include <vector>

#include "Math/QORMathBox.h"

class QOR3DPointCloudRender;

// What a cloud asks of its engine when it is traversed. The engine may change the settings.
struct OOCPointCloudRequest {
  enum Mode : int32_t { Evaluate = 1, Draw = 2, DrawLevelsOnly = 3 };

  double eye[3] = {};  // in the model's coordinates
  int32_t settings[2] = {20, 50};
  int32_t mode = Evaluate;
  uint8_t flags[4] = {0, 0, 1, 0};
  int32_t depth = 3;
  uint8_t originFollowsLevels = 0;  // set by the engine
  uint8_t furtherFlags[3] = {};
  uint8_t isIssued = 0;
};
static_assert(offsetof(OOCPointCloudRequest, mode) == 32 && offsetof(OOCPointCloudRequest, depth) == 40 &&
              offsetof(OOCPointCloudRequest, isIssued) == 48);

// The host's engine of a cloud that is larger than memory. It keeps the points in blocks, below a tree whose
// nodes have coarse levels, and loads them on threads of its own. All calls come from the main thread.
//
// Traverse walks the tree and asks the render for each node whether it lies outside, how much it matters and
// whether its block may be loaded, and then hands it blocks that are loaded and levels of nodes that aren't.
// The first time it also completes the render's layouts.
class OOCPointCloudVisuProxy {
 public:
  // No traversal took place, and what was drawn before should stay.
  static constexpr HRESULT NotTraversed = static_cast<HRESULT>(0x80040170);
  static constexpr int TraversalKind = 2;
  struct Origin {
    double point[3];
    double reserved[3];
  };

  virtual ~OOCPointCloudVisuProxy() = default;

  virtual void GetBoundingBox(QORMathBox& box) = 0;
  virtual HRESULT Traverse(QOR3DPointCloudRender& render, const std::vector<std::string>& requestedData,
                           OOCPointCloudRequest& request, int kind) = 0;
  // Calls back on the main thread when the coarse levels are ready.
  virtual HRESULT BuildLOD(bool on, std::function<void()> isReady, int) = 0;
  virtual bool IsLODPending() = 0;
  virtual uint16_t GetVersion() = 0;
  // Near which the points lie, so that floats can hold them from there. False without one.
  virtual bool GetOrigin(Origin& origin) = 0;
  virtual void DirtyAllNodes() = 0;
  virtual int IsLoading() = 0;
  virtual void OnEffectChanged() = 0;
  // For clouds of blocks. The kept side is that to which the normal points: normal * p >= offset.
  virtual void SetBlockDimension(float x, float y, float z) = 0;
  virtual void ClipByPlane(const double normal[3], double offset, const double blockDimension[3]) = 0;
  virtual void RemoveClipping() = 0;
  virtual void SetUpdateIteration(uint64_t iteration) = 0;
  virtual float GetMaximumSpacing() = 0;
};
