#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "SoftBox.h"
#include "SoftInstances.h"
#include "SoftMapping.h"
#include "SoftMatrix.h"
#include "SoftShader.h"
#include "SoftSymbol.h"
#include "SoftVertexColors.h"
#include "primitives/VisBufferRuns.h"

class SoftCaps;
class SoftDrawQueue;
class SoftEffect;
class SoftGeometry;
class SoftShading;
class SoftSprites;

// Draws the index sets of primitives of the render engine, whose arrays lie in raw buffers.
class SoftPrimitives {
 public:
  struct Look {
    bool showsOwnColors;         // of the vertices
    SoftAlpha ownAlpha;          // of faces in these colours
    bool hasOpaqueLines;         // in these colours
    uint32_t color, background;  // of points
    unsigned pointType;          // a QORSymbolType, which also tells the shape of points with a size
    float pointSize;             // in pixels, 0 for none
    const SoftEffect* effect;    // that places or colours them, or null
    bool showsEffectColors;      // of instances and clouds
    float nearPlane, farPlane;
  };

  SoftPrimitives(SoftGeometry& geometry, SoftDrawQueue& queue, SoftShading& shading, SoftCaps& caps,
                 SoftSprites& sprites)
      : _geometry(geometry), _queue(queue), _shading(shading), _caps(caps), _sprites(sprites) {}

  // False without positions. The arrays are read until what waits has been drawn.
  bool SetVertices(VisVerticesDescription& vertices);
  void ForgetVertices();
  const VisComponentRun& GetColors() const { return _vertices->colors; }  // without bytes for none

  void SetInstanceCount(unsigned count) { _instances.SetCount(count); }
  void SetInstanceBuffer(VisRawBuffer* buffer) { _instances.SetBuffer(buffer); }
  bool HasInstances() const { return _instances.IsOn(); }
  // Calls `draw` with the model moved to each of them, which is left moved, and with the colours that it
  // gives its vertices, or null.
  void ForEachInstance(const SoftMatrix& model, const SoftEffect* effect, bool showsEffectColors,
                       const std::function<void(const SoftVertexColors::Colors&)>& draw);

  // Without indices the vertices follow one another. Instances move the model, and leave it moved.
  void Draw(unsigned drawType, VisIndicesDescription* indices, const SoftMatrix& model, const Look& look);

 private:
  bool ReadIndices(VisIndicesDescription* indices);
  // With the lengths of the strips that they make.
  void CopyIndices(unsigned drawType, std::vector<uint32_t>& indices, std::vector<unsigned>& lengths) const;
  void DrawOnce(unsigned drawType, const Look& look, const SoftVertexColors::Colors& instanceColors);
  void DrawFaces(unsigned drawType, const Look& look, const SoftVertexColors::Colors& instanceColors);
  void DrawLines(unsigned drawType, const Look& look);
  void DrawPoints(const Look& look);
  void DrawCloud(const Look& look);
  const SoftSymbol::Runs& GetSquare(float size);

  // The arrays of a primitive, which the faces that wait keep.
  struct Vertices {
    VisComponentRun positions, normals, textures, colors, values;
    const float *points = nullptr, *directions = nullptr;
    SoftCoordinates coordinates;
    std::vector<float> pointCopy, directionCopy, coordinateCopy;
    std::optional<SoftBox> box;
  };
  struct Face;
  // The component as so many floats a vertex, where it lies or else in the copy.
  static const float* GetFloats(const VisComponentRun& component, unsigned dimension,
                                std::vector<float>& copy);
  std::shared_ptr<Face> MakeFace(unsigned drawType);

  SoftGeometry& _geometry;
  SoftDrawQueue& _queue;
  SoftShading& _shading;
  SoftCaps& _caps;
  SoftSprites& _sprites;

  std::shared_ptr<const Vertices> _vertices = std::make_shared<Vertices>();
  VisIndexRun _run;
  std::vector<uint32_t> _indices;  // of lines and points
  std::vector<unsigned> _lengths;
  std::shared_ptr<const Face> _face;  // of the same run, once it is needed

  SoftInstances _instances;
  std::vector<SoftSymbol::Runs> _squares;  // by their width
};
