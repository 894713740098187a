#pragma once

#include <functional>

#include "strategies/vBodyView.h"
#include "strategies/vImplDrawable_CommonDef.h"

// Lists the draws of all that a body has beside its faces, for each view mode that shows it and with the look
// that it has there. The strategies have laid out the ranges.
class vBodyDrawLists {
 public:
  // The dominant attributes, from which edges take their colour, may be null.
  vBodyDrawLists(const vBodyView& body, TemporaryDrawInfo& build, const QORGraphicAttributeSet* dominant);

  void AddAll();

  // The draws over a semantic's ranges; neighbours in a stream that look alike make one.
  // `lookOf` answers the attribute word of an element, or nothing to leave it out.
  static std::vector<DrawRecord> Gather(const GPIdxMap& map, uint8_t flags,
                                        const std::function<std::optional<uint32_t>(size_t)>& lookOf);

 private:
  using Attributes = QORGraphicAttributeSet;

  void AddEdges(vBodySemantic semantic, ViewModeKey key);
  void AddLines(vBodySemantic semantic, ViewModeKey key, uint8_t flags);
  std::vector<DrawRecord> GatherLines(vBodySemantic semantic, ViewModeKey key, uint8_t flags) const;
  void AddPoints(vBodySemantic semantic, ViewModeKey key);
  void AddIsopars();

  const vBodyView& _body;
  TemporaryDrawInfo& _build;
  const Attributes _dominant;
};
