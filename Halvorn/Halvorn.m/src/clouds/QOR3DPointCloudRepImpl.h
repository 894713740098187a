#pragma once

#include <memory>

#include "System/QORHandler.h"
#include "clouds/OOCPointCloudNotifier.h"
#include "clouds/OOCPointCloudVisuProxy.h"
#include "clouds/QOR3DPointCloudRender.h"
#include "clouds/QORIOOCAnimation.h"

// The working half of a cloud: it lets the engine traverse its tree, in a frame and between frames, and asks
// the main thread to come back while something is missing. All but the notifier runs on that thread.
class QOR_EXPORT QOR3DPointCloudRepImpl {
 public:
  enum LoadingBits : int { BlocksSkipped = 1, EngineLoads = 2 };

  // Takes over the render. A movable cloud follows the view in each frame, another one only between frames.
  QOR3DPointCloudRepImpl(OOCPointCloudVisuProxy& proxy, QOR3DPointCloudRender* render, bool isMovable);
  ~QOR3DPointCloudRepImpl();

  // In a frame.
  void Visit(QORRender& render, QORRep* cloud);
  // Between frames: the answer to "OOCPointCloudTraverseMsg".
  void Traverse(QOR3DViewpoint& viewpoint, QORSupport* support, QORRep* cloud);
  void ForceTraverse() { _notifier.Raise(OOCPointCloudNotifier::Traverse); }
  int Loading() const;

  // See QOR3DPointCloudRender::SetEffect.
  bool SetEffect(QORPointCloudEffect* effect);
  QORPointCloudEffect* GetEffect() const { return _render ? _render->GetEffect() : nullptr; }
  QOR3DPointCloudRender* GetRender() const { return _render.get(); }
  OOCPointCloudVisuProxy& GetPointCloudProxy() const { return _proxy; }
  void GetBoundingBox(QORMathBox& box) const { _proxy.GetBoundingBox(box); }

  void DirtifyLOD();
  void ClearLOD();
  void DirtyAllNodes() { _proxy.DirtyAllNodes(); }
  void SetLODOnly(bool on);
  void SetUpdateIteration(uint64_t iteration);
  void TranslateOrigin(const QORMathPointf& origin);
  bool IsMovable() const { return _isMovable; }
  void SetIsMovable(bool on) { _isMovable = on; }

  void StartLoadingAnimation(const char* component, QORViewer* viewer, QOR3DPointCloudRep& cloud);
  void StopLoadingAnimation() { _animation = nullptr; }

 private:
  HRESULT Traverse(const QORMathPoint& eye);
  void TakeOrigin();

  OOCPointCloudVisuProxy& _proxy;
  OOCPointCloudRequest _request;
  std::unique_ptr<QOR3DPointCloudRender> _render;
  bool _isMovable;
  QORHandler<QORIOOCAnimation> _animation;
  OOCPointCloudNotifier _notifier;
};
