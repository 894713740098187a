#pragma once

#include <cstdint>
#include <tbb/concurrent_unordered_set.h>
#include <vector>

#include "SoftGeometry.h"
#include "SoftLook.h"
#include "SoftParts.h"
#include "graph/QORImposedLook.h"
#include "graph/QORVizElementType.h"

class QORDrawRender;
class QORViz3DFace;
class QORVizVertexBuffer;
class SoftDrawQueue;

// What plain parts have in common: all but their matrices and colours.
struct SoftPartLook {
  static constexpr bool IsOfLines(int type) { return type == QORVizEdges || type == QORVizOutlines; }
  bool HasLines() const { return IsOfLines(type); }
  // For a part with these attributes.
  void Set(const QORGraphicAttributeSet& attributes, const QORImposedLook& imposedOnPart,
           SoftGeometry& geometry) const;

  const QORDrawRender* render;
  QORVizElementType type;
  SoftLook look;
  SoftGeometry::Look geometryLook;
  QORImposedLook imposed;  // no more than a colour
};

// The records of plain parts: matrices, colours and faces, which is what most of a large scene is, or lines
// in place of the faces. They need no render: all processors read them, each a run of some parts at a time.
class SoftRecords final : public SoftParts {
 public:
  // Records of large faces, as far as runs have met any. They belong to no run any more: one processor draws
  // a run, but all share a large face. They outlast the frame; one that is no longer true costs little.
  using LargeFaces = tbb::concurrent_unordered_set<const void*>;

  SoftRecords(SoftDrawQueue& queue, LargeFaces& largeFaces) : _queue(queue), _largeFaces(largeFaces) {}

  // Hands the plain parts that begin here to the queue, and answers how many records they take. Where the
  // first one pushes a matrix, the last one pops it or one beside it; where it is a face, another one beside
  // it follows the last. The records stay until the queue has finished.
  int Take(const int* opcodes, void* const* values, int count, const SoftPartLook& look,
           const SoftMatrix& model);
  // What was set last in what was taken last; the buffer is null for none.
  const QORGraphicAttributeSet& GetLastAttributes() const { return _lastAttributes; }
  QORVizVertexBuffer* GetLastVertexBuffer() const { return _lastVertexBuffer; }
  static bool IsHighlighted(const QORGraphicAttributeSet& attributes) {
    return attributes.Has(QORGraphicAttributeSet::Highlighted) ||
           attributes.Has(QORGraphicAttributeSet::Lowlighted);
  }
  const QORImposedLook* GetLastImposedLook() const { return _lastImposedLook; }  // null for the one before
  static bool HaveSameLines(const QORGraphicAttributeSet& a, const QORGraphicAttributeSet& b) {
    return a.GetThickness() == b.GetThickness() && a.GetLineType() == b.GetLineType();
  }
  // Nothing but a colour.
  static bool IsPlain(const QORImposedLook& imposed) { return !(imposed.kinds & ~QORInheritColor); }
  // When the queue has finished.
  void Forget();

  float GetDistance(uint32_t run, const SoftGeometry& geometry) const override;
  void Draw(uint32_t run, SoftGeometry& geometry) const override;

 private:
  // Multiplied by whoever draws the run, so that the main thread waits for no matrix.
  struct Model {
    const QOR4x4Matrix* matrix;  // null for that of the render
    uint32_t outer;              // the one around it, or the number of a root
  };
  struct Level {
    const QOR4x4Matrix* matrix;
    uint32_t model;  // none until a run begins below it
  };
  struct Run {
    const int* opcodes;
    void* const* values;
    int count;
    uint32_t model, look;
    QORGraphicAttributeSet attributes;  // before the first record
    const QORImposedLook* imposed;      // likewise; null for that of the look
    const QORVizVertexBuffer* buffer;   // likewise
  };
  class Reader;

  int Measure(const int* opcodes, void* const* values, int count, const SoftPartLook& look);
  uint32_t GetModel();
  static void FetchRun(const Run& run);
  void DrawFace(const void* record, const QORViz3DFace& face, const QORVizVertexBuffer& buffer,
                SoftGeometry& geometry) const;

  SoftDrawQueue& _queue;
  LargeFaces& _largeFaces;
  std::vector<Run> _runs;
  std::vector<Model> _models;
  std::vector<SoftMatrix> _roots;
  std::vector<SoftPartLook> _looks;
  std::vector<Level> _levels;  // those open while records are taken
  // The matrices that are open at the first record that isn't plain, the innermost first, and the end of
  // their list.
  std::vector<const int*> _open;
  const int* _end = nullptr;
  QORGraphicAttributeSet _lastAttributes;
  QORVizVertexBuffer* _lastVertexBuffer = nullptr;
  const QORImposedLook* _lastImposedLook = nullptr;
};
