#pragma once

class QORViewpoint;
class QORViewport;
struct SoftMatrix;

// The view of the frame in the frame of a model, as raw copies.
struct SoftMovedView {
  SoftMovedView() = default;
  SoftMovedView(const SoftMovedView&) = delete;
  SoftMovedView& operator=(const SoftMovedView&) = delete;
  ~SoftMovedView();
  // False when the source has no viewport.
  bool Move(QORViewpoint& source, const SoftMatrix& model);

  QORViewpoint* viewpoint = nullptr;
  QORViewport* viewport = nullptr;
};
