/*
 * Declares three drawables that build the draw information of a rep and can leave out its draws by
 * view mode; that of axis systems extends the drawable of custom reps, the others extend
 * vExtIDrawable directly.
 */
#pragma once

#include "drawables/vImplDrawable_GPReps.h"

// The drawables of the symbols of axes and planes.

class QOR_EXPORT vImplDrawable_QOR3DAxisRep final : public vExtIDrawable {
 public:
  // The level of detail and the data have no effect on the result.
  HRESULT ComputeDrawInfoWithFactory(QORRep& rep, unsigned lod, vDrawInformation*& info,
                                     BufferFactory& factory, DrawInfoLifecycle lifecycle,
                                     vDrawableData* data) override;
  // True for view mode 0 and wherever QORViewWithoutAxes is set.
  bool SkipDrawsForViewMode(uint32_t viewMode) override;
};

// Also with its hidden primitives.
class QOR_EXPORT vImplDrawable_QOR3DAxisSystemRep final : public vImplDrawable_QOR3DCustomRep {
 public:
  HRESULT ComputeDrawInfoWithFactory(QORRep& rep, unsigned lod, vDrawInformation*& info,
                                     BufferFactory& factory, DrawInfoLifecycle lifecycle,
                                     vDrawableData* data) override;
  bool SkipDrawsForViewMode(uint32_t viewMode) override;
};

class QOR_EXPORT vImplDrawable_QOR3DPlanRep final : public vExtIDrawable {
 public:
  HRESULT ComputeDrawInfoWithFactory(QORRep& rep, unsigned lod, vDrawInformation*& info,
                                     BufferFactory& factory, DrawInfoLifecycle lifecycle,
                                     vDrawableData* data) override;
  // True for view mode 0 alone.
  bool SkipDrawsForViewMode(uint32_t viewMode) override;
};
