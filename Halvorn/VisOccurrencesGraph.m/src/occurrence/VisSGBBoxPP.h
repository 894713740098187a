#pragma once

#include <unordered_map>

#include "Math/QORMathPoint.h"
#include "occurrence/VisSGPostProcessHandler.h"

class QOR3DBoundingBoxRender;

// The box of an occurrence, in the frame of its father.
class QOR_EXPORT VisSGBBoxPP : public VisSGPostProcess,
                               public VisSGPooled<VisSGBBoxPP, VisSGObserverAllocationTable::Boxes> {
 public:
  static constexpr VisSGPostProcessType FeatureId = VisSGPostProcess_BBox;

  VisSGBBoxPP() : VisSGPostProcess(FeatureId) {}
  // A bag that only wraps one son shares its box. Null for what has no extent.
  static const VisSGBBoxPP* GetFirstBBox(const VisSGOccurrenceNode& node);

  QORMathPointf min, max;
};

class VisSGBBoxPPHandler : public VisSGPostProcessHandler {
 public:
  explicit VisSGBBoxPPHandler(VisSGOccurrenceObserver& observer);
  ~VisSGBBoxPPHandler() override;

  void EndUpdate(const Context&) override;
  void ErasePostProcess(Node& node) override;
  uint64_t GetPostProcessSize() const override { return sizeof(VisSGBBoxPP); }

 private:
  struct Box;
  struct Measuring;

  bool _UpdatePostProcess(const Context& context, Node& node) override;
  Box Measure(QORRep& rep);
  bool Store(Node& node, const Box& box);

  std::unique_ptr<Measuring> _measuring;  // during an update
};
