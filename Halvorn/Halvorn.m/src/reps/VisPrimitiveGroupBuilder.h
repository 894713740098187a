#pragma once

#include <memory>
#include <vector>

#include "Engine/VisCore.h"
#include "System/QORHolder.h"

class QOR3DBoundingSphere;
class QOR3DRep;

// Makes a rep of one primitive through the factories of the render engine:
//   VisPrimitiveGroupBuilder builder;
//   const auto buffer = builder.MakeBuffer(points);
//   builder.AddComponent(VisVertexComponent_Position, buffer, count, 3, VisDataType_Float);
//   builder.SetAttribute(VisAttributeID_ElementKind, QORTypeVolume);
//   QOR3DRep* const rep = builder.CreateRep(VisDrawType_Triangles);
// Without a kind it is an overlay, which nothing hides or cuts. It is black, or white before a dark
// background, unless it has colours or its rep imposes one. The caps where it is cut are so in spite of its
// colours: give them one by VisAttributeID_ColorIndex, or 255 there and Red, Green and Blue. Components are
// floats, colours also 4 bytes. Their alpha counts with VisAttributeID_Transparent. After a step that failed
// there is no rep, and a report.
class QOR_EXPORT VisPrimitiveGroupBuilder {
 public:
  using Buffer = QORHolder<VisRawBuffer>;

  VisPrimitiveGroupBuilder();

  // A copy of an array.
  template <class Array>
  Buffer MakeBuffer(const Array& values, _VisRawBufferContentHint content = VisRawBufferContent_Vertices) {
    return CopyBytes(std::data(values), std::size(values) * sizeof *std::data(values), content);
  }
  // The block becomes the buffer's.
  Buffer MakeBuffer(std::shared_ptr<uint8_t[]> block, size_t size, _VisRawBufferContentHint content);

  // A stride of 0 is tightly packed.
  void AddComponent(_VisVertexComponent component, const Buffer& buffer, size_t count, unsigned dimension,
                    _VisDataType type, unsigned offset = 0, unsigned stride = 0);
  // Without indices the vertices follow one another.
  void SetIndices(const std::vector<uint32_t>& indices);
  void SetAttribute(_VisAttributeID id, uint32_t value) { _attributes.push_back({id, value}); }
  // A point or a matrix for each: see VisInstanceRun. Picks don't tell which one they hit.
  void SetInstances(size_t count, Buffer buffer);

  // With the reference of its creation, and the sphere around its points, or this one. Around instances,
  // which may lie anywhere, the host sets one: without it they aren't seen.
  QOR3DRep* CreateRep(unsigned drawType);
  QOR3DRep* CreateRep(unsigned drawType, const QOR3DBoundingSphere& sphere);

 private:
  struct Attribute {
    _VisAttributeID id;
    uint32_t value;
  };

  QOR3DRep* MakeRep(unsigned drawType);
  QOR3DBoundingSphere GetSphereAroundPoints() const;
  Buffer CopyBytes(const void* bytes, size_t size, _VisRawBufferContentHint content);
  bool Note(HRESULT result) { return _isSound &= result >= 0; }

  VisCoreFactory* _factory = nullptr;
  bool _isSound = true;
  QORHolder<VisVerticesDescription> _vertices;
  QORHolder<VisIndicesDescription> _indices;
  Buffer _instances;
  std::vector<Attribute> _attributes;
};
