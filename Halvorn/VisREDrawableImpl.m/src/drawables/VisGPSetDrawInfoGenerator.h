#pragma once

#include <memory>

#include "drawinfo/vIDrawable.h"

class QORGraphicAttributeSet;
class QORGraphicPrimitive;
class vGPAnalyzer;

// Makes draw information of any primitives: one vertex stream for each layout, one index stream for all, and
// an assembly for each part. The streams keep the primitives, which must not change before they are filled.
class QOR_EXPORT VisGPSetDrawInfoGenerator {
 public:
  // The analyzer may be null, for the plain one.
  VisGPSetDrawInfoGenerator(vIDrawable::BufferFactory& factory, unsigned gpCount,
                            std::unique_ptr<vGPAnalyzer> analyzer);
  ~VisGPSetDrawInfoGenerator();

  // The semantic names its ranges. Without attributes it has those of the rep. What vGPSetSupportVisitor
  // refuses is left out.
  void AddGraphicPrimitive(const QORGraphicPrimitive& gp, const QORGraphicAttributeSet& attributes,
                           uint32_t semantic);
  void AddGraphicPrimitive(const QORGraphicPrimitive& gp, uint32_t semantic);
  // Once. Null after a failure.
  HRESULT GenerateDrawInformation(vDrawInformation*& info);

 private:
  class State;
  const std::unique_ptr<State> _state;
};
