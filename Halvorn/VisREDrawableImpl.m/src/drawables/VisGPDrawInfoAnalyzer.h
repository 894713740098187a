#pragma once

#include <memory>

#include "Engine/VKLMath.h"
#include "drawables/vGPAnalyzer.h"
#include "strategies/AttributesInfo.h"
#include "strategies/vGPPart.h"

// What one part of a primitive needs of the streams.
struct vGPPartInfo {
  vGPAnalyzer::Entries entries;
  VKL::vBoxVolume box;
  uint32_t listIndexCount = 0;
  std::vector<uint32_t> stripIndexCounts;  // strips that are joined count as one
  std::vector<vTextureSet> textureSets;
  const QORGraphicPrimitive* vertexSource = nullptr;  // whose vertices it has, if not its own
  const void* vertexKey = nullptr;                    // parts with the same have the same vertices
  uint32_t vertexCount = 0;
  AttributesInfo layout;
  vPrimitiveTopology topology = vTopology_Nothing;
  bool isIndexed = false;
  bool hasFixedSize = false;
};

// Counts the parts of the primitives that visit it, as the fillers will write them. It copies no geometry.
class QOR_EXPORT VisGPDrawInfoAnalyzer final : public QORGPDefaultVisitor {
 public:
  using FIndexOptions = uint32_t;  // of vGPPart
  enum VertexFormat : uint32_t { Normals2D = 1 };
  enum AnalysisOption : uint32_t { Vertices = 1, IndexCounts = 2, Boxes = 4, Everything = 7 };

  // Null without the option Vertices.
  static std::unique_ptr<VisGPDrawInfoAnalyzer> Create(uint32_t vertexFormat, FIndexOptions indexOptions,
                                                       uint32_t analysisOptions);

  // Without one, parts have no entries.
  void SetAnalyzer(std::unique_ptr<vGPAnalyzer> analyzer) { _analyzer = std::move(analyzer); }
  // Forgets the parts. The attributes are those of the next primitive, or null.
  void Reset(const QORGraphicAttributeSet* attributes);
  void ClearParts() { _parts.clear(); }
  void VisitGraphicPrimitive(const QORGraphicPrimitive& gp) override;
  const std::vector<vGPPartInfo>& GetParts() const { return _parts; }

 private:
  void DescribeVertices(const QORGraphicPrimitive& gp, const vGPPart& part, vGPPartInfo& info) const;
  void CountIndices(const vGPPart& part, vGPPartInfo& info) const;

  std::vector<vGPPartInfo> _parts;
  const QORGraphicAttributeSet* _attributes = nullptr;
  std::unique_ptr<vGPAnalyzer> _analyzer;
  uint32_t _vertexFormat = 0, _indexOptions = 0, _analysisOptions = 0;
};
