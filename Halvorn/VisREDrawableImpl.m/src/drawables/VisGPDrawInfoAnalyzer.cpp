/*
 * Turns graphic primitives into descriptions of their parts: layout, counts and key of the
 * vertices and, if asked for, index counts and a box. Create fixes the options; Reset starts a new
 * collection with the attributes for the primitives to come. Each call of VisitGraphicPrimitive
 * then appends its parts to _parts, where they gather until the next Reset.
 */
#include "drawables/VisGPDrawInfoAnalyzer.h"

#include "primitives/QOR3DBoundingGP.h"

using enum vIDrawInfoStream::AttributeRole;

namespace {

// Points and symbols get a margin, since a box without a size counts as empty.
VKL::vBoxVolume GetBox(const QORGraphicPrimitive& gp, const vGPPart& part) {
  const vVertexColumn& positions = part.vertices[ePosition];
  const auto* const bounded = dynamic_cast<const QOR3DBoundingGP*>(&gp);
  const bool isSymbol = part.vertices.Has(eFixedSizeOriginAndLengthInMM);
  vPointBounds bounds;
  if (part.vertexSource) {
    // Only the vertices the line names go in; the rest of the column would make the box too big.
    for (uint32_t i = 0; i < part.line.count; ++i) bounds.Add(positions, part.line[i]);
  } else if (bounded && bounds.Add(*bounded)) {
    // It keeps its box.
  } else if (!part.order.empty()) {
    for (const uint32_t vertex : part.order) bounds.Add(positions, vertex);
  } else {
    bounds.Add(isSymbol ? part.vertices[eFixedSizeOriginAndLengthInMM] : positions);
  }
  // A single point has equal lower and upper bounds, and without the margin its box would pass for
  // empty.
  return bounds.GetBox(isSymbol || part.topology == vTopology_Points ? 2 * VKL::vTConstants<float>::kEpsilon
                                                                     : 0);
}

}  // namespace

std::unique_ptr<VisGPDrawInfoAnalyzer> VisGPDrawInfoAnalyzer::Create(uint32_t vertexFormat,
                                                                     FIndexOptions indexOptions,
                                                                     uint32_t analysisOptions) {
  // Callers must expect null when the options don't ask for vertices, whatever else they ask for.
  if (!(analysisOptions & Vertices)) return nullptr;
  auto analyzer = std::make_unique<VisGPDrawInfoAnalyzer>();
  analyzer->_vertexFormat = vertexFormat;
  analyzer->_indexOptions = indexOptions;
  analyzer->_analysisOptions = analysisOptions;
  return analyzer;
}

void VisGPDrawInfoAnalyzer::Reset(const QORGraphicAttributeSet* attributes) {
  ClearParts();
  // Only the pointer is kept, so the attributes must outlive the visits that follow.
  _attributes = attributes;
}

// The key is the buffer if the vertices can be used as they lie there. A normal with step 0 is one
// for the whole face and has to be spread first, so the key is then the source or, without one,
// the primitive.
void VisGPDrawInfoAnalyzer::DescribeVertices(const QORGraphicPrimitive& gp, const vGPPart& part,
                                             vGPPartInfo& info) const {
  const vVertexArrays& vertices = part.vertices;
  info.layout.roles = 0;
  for (uint8_t role = ePosition; role < vVertexArrays::RoleCount; ++role) {
    if (vertices.Has(vVertexArrays::Role{role})) info.layout.Add(vVertexArrays::Role{role});
  }
  info.layout.Set(AttributesInfo::Normals2D, vertices.Has(eNormal) && _vertexFormat & Normals2D);
  if (vertices.Has(eUV)) info.layout.SetTextureDimension(vertices[eUV].dimension);
  info.textureSets = vertices.GetFurtherTextureSets();
  info.vertexCount = part.GetVertexCount();
  info.vertexSource = part.vertexSource;
  // A face with one normal puts it on its vertices.
  if (vertices.buffer && (!vertices.Has(eNormal) || vertices[eNormal].step != 0))
    info.vertexKey = vertices.buffer;
  else
    info.vertexKey = part.vertexSource ? part.vertexSource : &gp;
}

void VisGPDrawInfoAnalyzer::CountIndices(const vGPPart& part, vGPPartInfo& info) const {
  std::vector<uint32_t>& strips = info.stripIndexCounts;
  uint32_t all = 0, inStrips = 0;
  part.ForEachIndex([&](uint32_t) { ++all; },
                    [&](uint32_t length) {
                      inStrips += length;
                      // Joined strips become one with an extra index between each two: lengths 4
                      // and 5 give 4 + 1 + 5 = 10.
                      if (_indexOptions & vGPPart::JoinStrips && !strips.empty())
                        strips[0] += 1 + length;
                      else
                        strips.push_back(length);
                    });
  // The first callback counts the indices of strips too: 15 in all, with strips of 4 and 5, leave
  // 6 for lists.
  info.listIndexCount = all - inStrips;
}

void VisGPDrawInfoAnalyzer::VisitGraphicPrimitive(const QORGraphicPrimitive& gp) {
  for (unsigned index = 0; index < vGPPart::MaxParts; ++index) {
    const vGPPart part(gp, index, _indexOptions);
    // The first part without vertices ends the visit, so parts have to be numbered without gaps.
    if (part.GetVertexCount() == 0) return;
    vGPPartInfo& info = _parts.emplace_back();
    info.topology = part.topology;
    info.isIndexed = part.isIndexed;
    info.hasFixedSize = part.hasFixedSize;
    DescribeVertices(gp, part, info);
    if (_analysisOptions & IndexCounts) CountIndices(part, info);
    if (_analysisOptions & Boxes) info.box = GetBox(gp, part);
    // Gets the primitive but not the index of the part, so it is asked about the whole primitive
    // each time.
    if (_analyzer) info.entries = _analyzer->Analyze(gp, _attributes);
  }
}
