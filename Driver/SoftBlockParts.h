#pragma once

#include <optional>
#include <span>
#include <vector>

#include "SoftBox.h"
#include "SoftRecords.h"
#include "SoftTriangleRun.h"

// Plain parts in a block of the engine, ready to be drawn in each frame until the block is recorded again.
// What is hidden costs a look at its box.
class SoftBlockParts final : public SoftParts {
 public:
  // Those that begin with these records, below a model.
  SoftBlockParts(const int* opcodes, void* const* values, int count, const SoftMatrix& model,
                 const QORGraphicAttributeSet& attributes);

  // How many they take; see SoftRecords::Take.
  int GetRecordCount() const { return _recordCount; }
  const QORGraphicAttributeSet& GetLastAttributes() const { return _lastAttributes; }
  void Show(const SoftPartLook& look, SoftDrawQueue& queue);

  float GetDistance(uint32_t run, const SoftGeometry& geometry) const override;
  void Draw(uint32_t run, SoftGeometry& geometry) const override;

 private:
  struct Part {
    SoftBox box;  // in the world
    const QORVizVertexBuffer* vertices;
    SoftTriangleRun triangles;
    const QOR4x4Matrix* matrix;  // null for none
    uint32_t outerModel;
    QORGraphicAttributeSet attributes;
  };
  class Reader;

  std::span<const Part> GetRun(uint32_t run) const;
  SoftMatrix GetModel(const Part& part) const {
    return part.matrix ? SoftMatrix(*part.matrix) * _models[part.outerModel] : _models[part.outerModel];
  }

  std::vector<Part> _parts;
  std::vector<SoftMatrix> _models;
  int _recordCount = 0;
  QORGraphicAttributeSet _lastAttributes;
  std::optional<SoftPartLook> _look;  // in this frame
};
