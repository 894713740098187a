#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <span>
#include <vector>

#include "SoftBox.h"
#include "SoftShader.h"
#include "SoftVertexColors.h"
#include "System/QORHolder.h"
#include "base/QORPermanentVector.h"
#include "drawinfo/vIDrawInfoStream.h"
#include "drawinfo/vIndexBufferRange.h"
#include "mesh/QORVizVertexBuffer.h"
#include "primitives/VisBufferRuns.h"

class SoftCaps;
class SoftDrawQueue;
class SoftGeometry;
class SoftShading;
struct SoftTriangleRun;
class vIVertexAssembly;

// What a stream holds, in the form that the geometry reads.
struct SoftStreamContent {
  struct Colors {
    std::vector<uint8_t> bytes;
    VisComponentRun run;  // over these
  };

  QORHolder<QORVizVertexBuffer> vertices;
  QORPermanentVector<uint32_t> indices;
  std::unique_ptr<Colors> colors;      // that the vertices bring along
  std::unique_ptr<const SoftBox> box;  // around the vertices, if they are many
};

// What a frame draws from.
struct SoftHeldStreams {
  static uint64_t GetNextId() {
    static constinit std::atomic<uint64_t> last{0};
    return ++last;
  }

  const uint64_t id = GetNextId();
  std::vector<std::shared_ptr<const SoftStreamContent>> contents;
};

// Turns ranges of vertex assemblies into triangles, lines and points. The driver has a buffer factory, whose
// streams are filled when they are first drawn and then keep their content in the form that the geometry
// reads. What lies in raw buffers is read again when those have changed, and the streams of other factories
// whenever their assembly is set.
class SoftStreams {
 public:
  SoftStreams(SoftGeometry& geometry, SoftDrawQueue& queue) : _geometry(geometry), _queue(queue) {}

  // One attribute as so many floats a vertex; empty when the stream lacks it.
  static std::vector<float> ReadColumn(vIDrawInfoStream& stream, vIDrawInfoStream::AttributeRole role,
                                       uint8_t dimension, size_t count);

  // Sets the mark when the assembly ends, which those of other factories don't tell.
  using Mark = std::shared_ptr<std::atomic<bool>>;
  static void MarkAtEnd(const vIVertexAssembly& assembly, const Mark& mark);

  // What an assembly of this driver holds as long as it lives, when that is all there is to it: no colours,
  // no size of its own, nothing in raw buffers. Without vertices for others.
  struct Lasting {
    const QORVizVertexBuffer* vertices = nullptr;
    std::span<const uint32_t> indices;
  };
  static Lasting FindLasting(const vIVertexAssembly& assembly);

  // How many units of the model a millimetre on the screen is, at a point.
  using Measure = std::function<double(const float*)>;
  // Where the vertices are drawn, those of symbols that keep their size as the measure says; empty when the
  // stream has no positions.
  static std::vector<float> ReadPoints(vIDrawInfoStream& stream, const Measure& measure);
  // Null for none. Symbols that keep their size are laid out by the measure.
  void SetAssembly(const vIVertexAssembly* assembly, const Measure& measure = {});
  // The colours that the vertices bring along; without bytes when they don't.
  const VisComponentRun& GetColors() const { return _colors ? *_colors : NoColors; }
  // How to show these, or others in their place.
  struct OwnColors {
    SoftVertexColors::Colors colors;
    SoftAlpha alpha;  // of faces
    bool hasOpaqueLines;
  };
  // Triangles or lines. What lies outside the streams is left out. Faces wait in the queue if the assembly
  // stays until that has finished.
  void Draw(const vIndexBufferRange& range, SoftShading& shading, SoftCaps& caps, const OwnColors* ownColors,
            bool stays);
  std::span<const uint32_t> GetIndices(const vIndexBufferRange& range);
  // Null for an index beyond the vertices.
  const float* GetPoint(uint32_t index) const {
    return index < _vertices->GetNumberOfVertices() ? _vertices->GetVerticesReadOnly() + 3 * size_t{index}
                                                    : nullptr;
  }

 private:
  const SoftStreamContent& Hold(SoftStreamContent content);
  const QORPermanentVector<uint32_t>& HoldIndices(QORPermanentVector<uint32_t> indices);
  void SetVertices(const SoftStreamContent& content) {
    _vertices = content.vertices.get();
    _colors = content.colors ? &content.colors->run : nullptr;
    _box = content.box.get();
  }
  bool AreBeside(bool asLines) const;
  void DrawTriangles(const SoftTriangleRun& run, SoftShading& shading, SoftCaps& caps,
                     const OwnColors* ownColors, bool stays);
  void DrawLine(std::span<const uint32_t> line, int kind, const OwnColors* ownColors);

  static const VisComponentRun NoColors;

  SoftGeometry& _geometry;
  SoftDrawQueue& _queue;
  const QORVizVertexBuffer* _vertices = nullptr;
  const QORPermanentVector<uint32_t>* _indices = nullptr;  // null without an index stream
  const VisComponentRun* _colors = nullptr;
  const SoftBox* _box = nullptr;

  // The geometry knows buffers by their address, and faces wait: nothing goes before the frame ends.
  SoftHeldStreams _held;
  const QORPermanentVector<uint32_t>* _numbers = nullptr;  // 0, 1, 2, …
};
