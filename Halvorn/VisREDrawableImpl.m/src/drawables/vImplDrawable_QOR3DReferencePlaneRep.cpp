/*
 * Draws a reference plane as an outline and, unless it is in wireframe, a filled face with an
 * optional orientation mark and label. Plane settles sizes and texts first; PlaneBuild then
 * collects the vertices and indices of all parts in its constructor, and Finish turns them into
 * two shared streams with one assembly per part. A plane that isn't zoomable is a symbol of fixed
 * size, whose vertices carry the size as an attribute. The vertex format depends on the plane and
 * is decided in two places, AddVertex and GetLayout, which must agree.
 */
#include "drawables/vImplDrawable_QOR3DReferencePlaneRep.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "System/QORCheck.h"
#include "System/QORGetEnv.h"
#include "drawables/vAssemblyBuilder.h"
#include "drawinfo/vICharacterFont.h"
#include "drawing/QORGraphicsDriver.h"
#include "graph/QORSupportTypes.h"
#include "reps/QOR3DReferencePlaneRep.h"
#include "settings/QORVisualizationSettings.h"
#include "strategies/vAttributePools.h"

using Stream = vIDrawInfoStream;
using Rendering = QOR3DReferencePlaneRenderingProperties;
using enum Stream::AttributeRole;
using enum vDrawableSemantic::Type;

namespace {

constexpr char OrientationMark[] = "\u25B6";
// One below the largest value of a byte, so a filled plane never gets full alpha, even when its
// opacity is 255.
constexpr unsigned MaxOpacity = 254;

// The plane with the sizes that it is drawn in.
struct Plane {
  explicit Plane(const QOR3DReferencePlaneProperties& properties)
      : rendering(properties.GetRenderingProperties()), isZoomable(properties.GetZoomable()) {
    constexpr float AutoSize = 35, AutoMargin = 1.1f, SymbolMargin = 5;
    properties.GetDimensions(origin, width, height);
    properties.GetDirections(u, v);
    // A symbol ignores its own dimensions and becomes a square. With automatic size, a dimension
    // of 0 and a range factor of 2 give 35 * 2 * 1.1 = 77, while a dimension of 100 gives 110. A
    // zoomable plane without automatic size keeps what GetDimensions returned.
    for (float* const size : {&width, &height}) {
      if (!isZoomable)
        *size = static_cast<float>(QORGetAxisSystemLength()) + SymbolMargin;
      else if (properties.GetAutoSize())
        *size = (*size == 0 ? AutoSize * properties.GetRangeScaleFactor() : *size) * AutoMargin;
    }
    // Either wireframe setting is enough to drop the face, and the texts go with it, since they
    // are only set for a filled plane.
    isFilled = !rendering.GetWireframeMode() && !rendering.GetForceWireframeMode();
    if (isFilled && rendering.GetOrientationVisibility()) mark = QORUnicodeString(OrientationMark);
    if (isFilled && rendering.GetLabelVisibility()) label = properties.GetLabel();
  }

  const Rendering rendering;
  const bool isZoomable;
  bool isFilled;
  QORMathPointf origin;
  QORMathDirectionf u, v;
  float width, height;
  QORUnicodeString mark, label;
};

// The vertices and indices of all parts.
class PlaneBuild {
 public:
  PlaneBuild(const Plane& plane, vIDrawable::BufferFactory& factory)
      : _plane(plane),
        _hasTexts(plane.mark.GetLengthInChar() + plane.label.GetLengthInChar() != 0),
        _assemblies(factory) {
    AddCorners();
    // The corners must be there already, as these indices name them by number 0 to 3 in their
    // order around the plane.
    AddPart(kLine, vTopology_Lines, {0, 1, 1, 2, 2, 3, 3, 0}, plane.isFilled ? WithBack : NoOptions);
    // Seen against the normal u ^ v, both triangles run counterclockwise. Turning the order round
    // would swap the sides that the front and back colours belong to.
    if (plane.isFilled) AddPart(kTriangle, vTopology_Triangles, {0, 2, 1, 0, 3, 2}, WithBack);
    AddText(plane.mark, WithBack | OfText);
    AddText(plane.label, WithBack | OfText | OfLabel);
  }

  // Null when the factory refuses something.
  vDrawInformation* Finish(const QORGraphicAttributeSet& attributes);

 private:
  // Shader options, as bits.
  enum Options : unsigned {
    NoOptions = 0,
    WithBack = 1 << vShader_VertexColors | 1 << vShader_BackColors,
    OfText = 1 << vShader_ArrowText,
    OfLabel = 1 << vShader_Label
  };
  struct Part {
    vDrawableSemantic::Type semantic;
    vIndexBufferRange range;
    unsigned options;
  };

  void Add(std::initializer_list<float> values) { _values.insert(_values.end(), values); }
  void AddVertex(const auto& position, std::array<float, 2> uv = {}, std::array<float, 4> text = {});
  void AddCorners();
  void AddPart(vDrawableSemantic::Type semantic, vPrimitiveTopology topology,
               const std::vector<uint16_t>& indices, unsigned options);
  void AddText(const QORUnicodeString& text, unsigned options);
  Stream::VBDesc GetLayout(VisRawBuffer* buffer) const;
  std::array<QORGraphicAttributeSet, 2> GetLooks(const QORGraphicAttributeSet& attributes) const;

  // Only a reference, so the plane has to outlive the build.
  const Plane& _plane;
  // Decided before the first vertex is added, because the corners share a stream with the texts
  // and need the same attributes. It stays true when a text turns out to have no layout.
  const bool _hasTexts;
  std::vector<float> _values;
  std::vector<uint16_t> _indices;
  uint32_t _vertexCount = 0;
  std::vector<Part> _parts;
  vAssemblyBuilder _assemblies;
};

void PlaneBuild::AddVertex(const auto& position, std::array<float, 2> uv, std::array<float, 4> text) {
  const QORMathVectorf normal = _plane.u ^ _plane.v;
  const auto [red, green, blue] = _plane.rendering.GetBackColor();
  Add({position.x, position.y, position.z, normal.x, normal.y, normal.z});
  for (const uint8_t channel : {red, green, blue}) Add({static_cast<float>(channel) / 255});
  if (_hasTexts) Add({uv[0], uv[1]});
  // Symbols need this to keep their size, and texts to find their place. A vertex thus has 9
  // floats for a zoomable plane without texts, 13 for a symbol without texts and 19 with texts.
  if (_hasTexts || !_plane.isZoomable) Add({_plane.origin.x, _plane.origin.y, _plane.origin.z, _plane.width});
  if (_hasTexts) Add({text[0], text[1], text[2], text[3]});
  ++_vertexCount;
}

Stream::VBDesc PlaneBuild::GetLayout(VisRawBuffer* buffer) const {
  Stream::VBDesc layout;
  const auto add = [&](Stream::AttributeRole role, uint8_t count) {
    layout.AddAttrib({role, Stream::eFloat, count, 0, 0, buffer});
  };
  // The order and the counts repeat those of AddVertex, and the same two conditions guard the
  // optional ones. A change in only one of the methods would shift the attributes that follow.
  add(ePosition, 3), add(eNormal, 3), add(eColor, 3);
  if (_hasTexts) add(eUV, 2);
  if (_hasTexts || !_plane.isZoomable) add(eFixedSizeOriginAndLengthInMM, 4);
  if (_hasTexts) add(eArrowTextScreenAndTextureCoord, 4);
  layout.ComputeOffsetsAndStrides();
  layout.vertexCount = _vertexCount;
  return layout;
}

// Those of a symbol are directions; its size comes beside them.
void PlaneBuild::AddCorners() {
  const QORMathVectorf halfU = _plane.u * (_plane.width / 2), halfV = _plane.v * (_plane.height / 2);
  QORMathVectorf a = halfU + halfV, b = halfU - halfV;
  // This leaves the corners one unit from the origin, whatever the width is.
  if (!_plane.isZoomable) a = QORMathDirectionf(a), b = QORMathDirectionf(b);
  const QORMathPointf& origin = _plane.origin;
  // This order goes around the plane. With u and v along x and y, width 4, height 2 and the origin
  // at 0, it gives (2, 1), (2, -1), (-2, -1), (-2, 1).
  for (const QORMathPointf& corner : {origin + a, origin + b, origin - a, origin - b}) AddVertex(corner);
}

void PlaneBuild::AddPart(vDrawableSemantic::Type semantic, vPrimitiveTopology topology,
                         const std::vector<uint16_t>& indices, unsigned options) {
  // The range begins where the shared index list ends now, so it must be made before the indices
  // are appended. The outline gets start 0 and count 8, the face start 8 and count 6. The number
  // of parts so far serves as the assembly's number, which holds because Finish adds one assembly
  // per part in the same order.
  _parts.push_back({semantic,
                    {static_cast<uint32_t>(_indices.size()), static_cast<uint32_t>(indices.size()),
                     static_cast<uint32_t>(_parts.size()), topology},
                    options});
  _indices.insert(_indices.end(), indices.begin(), indices.end());
}

// All corners stand at one point of the plane, and their places on the screen are told beside it.
void PlaneBuild::AddText(const QORUnicodeString& text, unsigned options) {
  constexpr float Margin = 2;
  vICharacterFont* const fonts = text.GetLengthInChar() != 0 ? GetGlobalCharacterFont() : nullptr;
  vITextureFont* const pTextureFont = fonts ? fonts->GetTextureFont(0) : nullptr;
  std::vector<vITextureFont::Corner> corners;
  // A text that can't be laid out is dropped before anything has been added, and the plane is
  // still drawn. The last condition keeps the vertex numbers within 16 bits.
  if (!pTextureFont || FAILED(pTextureFont->AddCharacters(text)) ||
      FAILED(pTextureFont->LayOut(text, corners)) || corners.size() < 4 ||
      _vertexCount + corners.size() > UINT16_MAX)
    return;
  float strWd = 0, strHt = 0;
  pTextureFont->GetStringSize(text, strWd, strHt);
  const bool isLabel = options & OfLabel;
  // The label is moved by the font's descent, the mark by half the height of its first character,
  // cut to a whole number. Heights of 11 and 0 give -5.5, hence -5, and the mark then reaches from
  // 6 to -5, about centred.
  const float rise = isLabel ? pTextureFont->GetDescent()
                             : std::trunc((corners[0].position[1] - corners[1].position[1]) * -0.5f);
  const QORMathVectorf place = _plane.v * _plane.height;
  std::vector<uint16_t> indices;
  // Four corners make one character, drawn as two triangles that share the side 1 2. The indices
  // are pushed before the vertices, while the vertex count is still that of the first corner:
  // after the plane's four, the first character gets 4 5 6 6 5 7.
  for (size_t i = 0; i + 4 <= corners.size(); i += 4) {
    for (const unsigned corner : {0, 1, 2, 2, 1, 3})
      indices.push_back(static_cast<uint16_t>(_vertexCount + corner));
    for (const vITextureFont::Corner& corner : std::span(corners).subspan(i, 4))
      AddVertex(place, {corner.uv[0], corner.uv[1]},
                {corner.position[0] + Margin, corner.position[1] + rise, strWd + Margin, strHt});
  }
  AddPart(kTriangle, vTopology_Triangles, indices, options);
}

std::array<QORGraphicAttributeSet, 2> PlaneBuild::GetLooks(const QORGraphicAttributeSet& attributes) const {
  // In wireframe the rep's own attributes decide the colour, and both looks are the same, so the
  // index by kind works here too.
  if (!_plane.isFilled) {
    QORGraphicAttributeSet look = attributes;
    look.SetType(QORTypeOverlay);
    return {look, look};
  }
  const auto [red, green, blue] = _plane.rendering.GetFrontColor();
  // Packs the colour from the high byte down: 255, 128, 0 with an opacity of 255 becomes
  // 0xFF8000FE.
  const uint32_t rgba = uint32_t{red} << 24 | uint32_t{green} << 16 | uint32_t{blue} << 8 |
                        std::min<uint32_t>(_plane.rendering.GetOpacity(), MaxOpacity);
  std::array looks{QORGraphicAttributeSet::FromRGBA(rgba, QORTypeEdge),
                   QORGraphicAttributeSet::FromRGBA(rgba, QORTypeSkin)};
  for (QORGraphicAttributeSet& look : looks) look.SetTransparentMode(1);
  return looks;
}

vDrawInformation* PlaneBuild::Finish(const QORGraphicAttributeSet& attributes) {
  const auto values = vAssemblyBuilder::MakeRawBuffer(_values, VisRawBufferContent_Vertices);
  const auto indices = vAssemblyBuilder::MakeRawBuffer(_indices, VisRawBufferContent_Indices);
  if (!values) return nullptr;
  vIDrawInfoStream* const vertexStream =
      _assemblies.AddRawVertexStream(GetLayout(values.get()), "pVertexStream");
  vIDrawInfoStream* const indexStream = _assemblies.AddRawIndexStream(
      indices.get(), Stream::eUShort, static_cast<unsigned>(_indices.size() * sizeof(uint16_t)),
      "pIndexStream");
  if (!vertexStream || !indexStream) return nullptr;

  vAttributePools pools;
  vDrawDesc draws;
  std::vector<GPIdxMap> maps(2);
  // Lines come first and triangles second, as in the looks, because the loop indexes both with
  // isFace. Texts count as triangles. In wireframe the second map has no ranges.
  maps[0].m_GPId = kLine, maps[1].m_GPId = kTriangle;
  const auto looks = GetLooks(attributes);
  for (const Part& part : _parts) {
    // The parts share both streams but differ in shader options, which belong to the assembly.
    vIVertexAssembly* const assembly = _assemblies.AddAssembly(vertexStream, indexStream);
    if (!assembly) return nullptr;
    assembly->SetShaderOptions(part.options);
    if (!_plane.isZoomable) assembly->SetShaderOption(vShader_FixedSize);
    const bool isFace = part.semantic == kTriangle;
    maps[isFace].m_IdxMap.push_back(part.range);
    const DrawRecord draw{part.range, pools.Refer(looks[isFace]), static_cast<uint8_t>(part.semantic),
                          DrawRecord::Filled};
    draws.AddDraw({QORViewWithoutAxes, 0}, std::span(&draw, 1));
  }
  return _assemblies.Finish(maps, pools, draws);
}

}  // namespace

HRESULT vImplDrawable_QOR3DReferencePlaneRep::IsCompilable(QORRep& rep, bool checkRoot, bool& compilable,
                                                           bool& observable, vDrawableData*& data) {
  // Read once per process, so setting the variable after the first call changes nothing. When it
  // is set, symbols in wireframe mode are reported as not compilable; other planes go to the base
  // class.
  static const bool symbolsAreVolatile = QORGetEnv("VisuRefPlaneForceVolatile") != nullptr;
  if (symbolsAreVolatile) {
    const auto* const pRep = dynamic_cast<const QOR3DReferencePlaneRep*>(&rep);
    if (!QORCheckPointer(pRep)) return E_FAIL;
    QOR3DReferencePlaneProperties properties;
    pRep->GetReferencePlaneProperties(properties);
    if (properties.GetRenderingProperties().GetWireframeMode() && !properties.GetZoomable()) {
      compilable = observable = false;
      data = nullptr;
      return S_OK;
    }
  }
  return vExtIDrawable::IsCompilable(rep, checkRoot, compilable, observable, data);
}

HRESULT vImplDrawable_QOR3DReferencePlaneRep::ComputeDrawInfoWithFactory(QORRep& rep, unsigned,
                                                                         vDrawInformation*& info,
                                                                         BufferFactory& factory,
                                                                         DrawInfoLifecycle, vDrawableData*) {
  info = nullptr;
  factory.AttachMemento(rep, nullptr);
  const auto* const pRep = dynamic_cast<const QOR3DReferencePlaneRep*>(&rep);
  if (!QORCheckPointer(pRep)) return E_FAIL;
  QOR3DReferencePlaneProperties properties;
  pRep->GetReferencePlaneProperties(properties);
  // A named local, because the temporary build below refers to it until Finish returns.
  const Plane plane(properties);
  return (info = PlaneBuild(plane, factory).Finish(rep.GetRepGAS())) ? S_OK : E_FAIL;
}
