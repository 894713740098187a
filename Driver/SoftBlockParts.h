#pragma once

#include <optional>
#include <span>
#include <vector>

#include "SoftBox.h"
#include "SoftRecords.h"

class QORVizVertexBuffer;
class vIVertexAssembly;

// The plain parts in a list of an engine's block, ready to be drawn in each frame until the block is recorded
// again: faces, or lines in place of them. What is out of view costs a look at its box, and what has moved a
// few products.
class SoftBlockParts final : public SoftParts {
 public:
  SoftBlockParts(const int* opcodes, void* const* values, int count, QORVizElementType type);

  // Some of the matrices above the parts have changed.
  void Move() { _isPlaced = false; }
  bool IsPlaced() const { return _isPlaced; }
  // What has moved, below the model of the last frame.
  void Place();
  // The records are replayed anew, below this model.
  void Rewind(const SoftMatrix& model);

  // Parts that follow one another, with all that lies between them. The first record pushes a matrix, the
  // last one pops it or one beside it.
  struct Passage {
    int firstRecord = 0, recordCount = 0;
    uint32_t firstPart = 0, partCount = 0;
    uint32_t firstGroup = 0, groupCount = 0;
    // In force at the end; null for those from before.
    const QORImposedLook* lastImposedLook = nullptr;
    QORVizVertexBuffer* lastVertexBuffer = nullptr;
    std::optional<const vIVertexAssembly*> lastAssembly;
    QORGraphicAttributeSet lastAttributes;
  };
  // The one that begins with this record, or null. They are asked for in their order.
  const Passage* FindPassage(int record);
  const QORGraphicAttributeSet& GetFirstAttributes(const Passage& passage) const {
    return _parts[passage.firstPart].attributes;
  }
  const QORImposedLook* GetFirstImposedLook(const Passage& passage) const {
    return _imposedLooks[_parts[passage.firstPart].imposedLook];
  }
  // Those that may be in view. The geometry is left with the model of the world.
  void Show(const Passage& passage, const SoftPartLook& look, SoftGeometry& geometry, SoftDrawQueue& queue);

  float GetDistance(uint32_t run, const SoftGeometry& geometry) const override;
  void Draw(uint32_t run, SoftGeometry& geometry) const override;

 private:
  enum class Shape { Triangles, TriangleStrips, Segments, LineStrips, Face, Edge, Line };
  struct Part {
    SoftBox box;                         // in the world
    const QORVizVertexBuffer* vertices;  // null for a line with points of its own
    const void* source;                  // indices, or a primitive
    const QOR4x4Matrix* matrix;          // null for none
    QORGraphicAttributeSet attributes;
    uint32_t outerModel;
    uint32_t ownBox;
    uint32_t imposedLook;
    uint32_t indexCount;
    Shape shape;
  };
  struct Model {
    const QOR4x4Matrix* matrix;
    uint32_t outer;
    SoftMatrix toWorld;
  };
  // What one processor takes at a time.
  struct Group {
    SoftBox box;
    uint32_t firstPart, partCount;
  };
  struct Shown {
    uint32_t group, look;
  };
  class Reader;

  std::span<const Part> GetParts(const Group& group) const {
    return std::span(_parts).subspan(group.firstPart, group.partCount);
  }
  SoftMatrix GetModel(const Part& part) const {
    const SoftMatrix& outer = _models[part.outerModel].toWorld;
    return part.matrix ? SoftMatrix(*part.matrix) * outer : outer;
  }
  static void Draw(const Part& part, SoftGeometry& geometry);

  const bool _hasLines;
  std::vector<Part> _parts;
  std::vector<Model> _models;  // the first one is that around the list
  bool _isPlaced = false;
  std::vector<SoftBox> _boxes;                       // in the frames of the parts
  std::vector<const QORImposedLook*> _imposedLooks;  // the first one is null, for that of the render
  std::vector<Group> _groups;
  std::vector<Passage> _passages;

  // In this frame.
  size_t _nextPassage = 0;
  std::vector<SoftPartLook> _looks;
  std::vector<Shown> _shown;
};
