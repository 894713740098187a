#include "SoftPrimitives.h"

#include <algorithm>
#include <cmath>

#include "SoftCaps.h"
#include "SoftEffect.h"
#include "SoftGeometry.h"
#include "SoftShading.h"
#include "SoftSprites.h"
#include "SoftVertexColors.h"
#include "mesh/QORViz3DFace.h"

using namespace SoftLanes;

namespace {

constexpr unsigned Fans = VisDrawType_TriangleFan | VisDrawType_TriangleFanRestart;
constexpr unsigned Loops = VisDrawType_LineLoop | VisDrawType_LineLoopRestart;

}  // namespace

// Arrays.

const float* SoftPrimitives::GetFloats(const VisComponentRun& component, unsigned dimension,
                                       std::vector<float>& copy) {
  const bool isAligned = reinterpret_cast<uintptr_t>(component.bytes) % alignof(float) == 0;
  if (isAligned && component.dimension == dimension && component.stride == dimension * sizeof(float))
    return reinterpret_cast<const float*>(component.bytes);
  copy.assign(size_t{component.count} * dimension, 0);
  float* to = copy.data();
  for (unsigned vertex = 0; vertex < component.count; ++vertex, to += dimension)
    for (unsigned i = 0; i < std::min(dimension, component.dimension); ++i)
      to[i] = component.Get<float>(vertex, i);
  return copy.data();
}

bool SoftPrimitives::SetVertices(VisVerticesDescription& vertices) {
  ForgetVertices();
  const auto read = [&](VisComponentRun& component, _VisVertexComponent name, bool asBytes = false) {
    const bool isRead = component.Read(vertices, name) && (component.kind == VisDataType_Float ||
                                                           (asBytes && component.kind == VisDataType_UInt8));
    if (!isRead) component = {};
    return isRead;
  };
  if (!read(_positions, VisVertexComponent_Position)) return false;
  read(_normals, VisVertexComponent_Normal);
  read(_textures, VisVertexComponent_TexCoord0);
  read(_colors, VisVertexComponent_Color, true);
  read(_values, VisVertexComponent_TexCoord2);
  _points = GetFloats(_positions, 3, _positionCopy);
  _box.emplace(_points, _positions.count);
  return true;
}

void SoftPrimitives::ForgetVertices() {
  for (VisComponentRun* const component : {&_positions, &_normals, &_textures, &_colors, &_values})
    *component = {};
}

bool SoftPrimitives::ReadIndices(unsigned drawType, VisIndicesDescription* indices) {
  VisIndexRun run;
  _indices.clear();
  _lengths.clear();
  if (!run.Read(indices, _positions.count)) return false;
  _indices.reserve(run.count);
  run.ForEachStrip(drawType, [&](unsigned first, unsigned length) {
    _lengths.push_back(length);
    for (unsigned i = 0; i < length; ++i) _indices.push_back(run[first + i]);
  });
  return true;
}

// Index sets.

void SoftPrimitives::Draw(unsigned drawType, VisIndicesDescription* indices, const SoftMatrix& model,
                          const Look& look) {
  if (!ReadIndices(drawType, indices)) return;
  if (!HasInstances()) return DrawOnce(drawType, look, nullptr);
  ForEachInstance(model, look.effect, look.showsEffectColors,
                  [&](const VisComponentRun* colors) { DrawOnce(drawType, look, colors); });
}

void SoftPrimitives::ForEachInstance(const SoftMatrix& model, const SoftEffect* effect,
                                     bool showsEffectColors,
                                     const std::function<void(const VisComponentRun*)>& draw) {
  constexpr unsigned AnyVertex = ~0u;
  uint32_t color = 0;
  VisComponentRun colors;  // the same for each vertex
  colors.bytes = reinterpret_cast<const uint8_t*>(&color);
  colors.count = AnyVertex, colors.stride = 0;
  colors.dimension = 4, colors.kind = VisDataType_UInt8;
  _instances.Begin(effect);
  for (unsigned i = 0; i < _instances.GetCount(); ++i) {
    SoftInstances::Instance instance;
    if (!_instances.Get(i, instance)) continue;
    const SoftMatrix placed = instance.placement * model;
    _geometry.SetModel(placed);
    if (_caps.HasWalls()) _caps.SetModel(placed);
    color = instance.color.value_or(0);
    draw(instance.color && showsEffectColors ? &colors : nullptr);
  }
}

void SoftPrimitives::DrawOnce(unsigned drawType, const Look& look, const VisComponentRun* instanceColors) {
  if (drawType & VisDrawTypeMask_Triangles)
    DrawFaces(drawType, look, instanceColors);
  else if (drawType & VisDrawTypeMask_Lines)
    DrawLines(drawType, look);
  else
    DrawPoints(look);
}

void SoftPrimitives::DrawFaces(unsigned drawType, const Look& look, const VisComponentRun* instanceColors) {
  using View = QORViz3DFaceView;
  const View::Section section = drawType == VisDrawType_Triangles ? View::Triangles
                                : drawType & Fans                 ? View::Fans
                                                                  : View::Strips;
  View face;
  face.packed = true;
  face.indices[section] = _indices.data();
  face.count[section] =
      static_cast<unsigned>(section == View::Triangles ? _indices.size() / 3 : _lengths.size());
  face.lengths[section] = _lengths.data();
  const size_t count = _positions.count;
  if (_caps.IsGathering() && _caps.MayMeet(_points, count)) _caps.AddFace(_points, count, face);
  if (_geometry.IsHidden(*_box, false)) return;

  const float* const normals = _normals.bytes ? GetFloats(_normals, 3, _normalCopy) : nullptr;
  SoftCoordinates coordinates;
  if (_textures.bytes) {
    coordinates.dimension = std::min(_textures.dimension, 3u);
    coordinates.values = GetFloats(_textures, coordinates.dimension, _textureCopy);
    coordinates.count = _textures.count;
  }
  const SoftShading::Shader shader = _shading.GetShader(coordinates);
  const SoftVertexColors colored(instanceColors ? *instanceColors : _colors, shader, look.ownAlpha);
  _geometry.DrawFace(_points, count, normals, _normals.count, face,
                     look.showsOwnColors || instanceColors ? &colored : shader.get());
}

void SoftPrimitives::DrawLines(unsigned drawType, const Look& look) {
  if (_geometry.IsHidden(*_box, true)) return;
  const int kind = drawType == VisDrawType_Lines ? QORLineSegments
                   : drawType & Loops            ? QORLineClosed
                                                 : QORLineOpen;
  const uint32_t* line = _indices.data();
  for (const unsigned length : _lengths) {
    if (look.showsOwnColors)
      SoftVertexColors::DrawLine(_geometry, _colors, _points, _positions.count, {line, length}, kind,
                                 look.hasOpaqueLines);
    else
      _geometry.DrawLine(_points, _positions.count, static_cast<int>(length), kind,
                         [line](int i) { return line[i]; });
    line += length;
  }
}

const SoftSymbol::Runs& SoftPrimitives::GetSquare(float size) {
  constexpr float Largest = 256;
  const auto width = static_cast<size_t>(std::clamp(size + 0.5f, 1.0f, Largest));
  if (_squares.size() <= width) _squares.resize(width + 1);
  if (!_squares[width]) _squares[width] = SoftSymbol::GetSized(NOTUSED, static_cast<float>(width));
  return _squares[width];
}

// The farther away, the smaller.
void SoftPrimitives::DrawCloud(const Look& look) {
  const auto get = [&](const char* name) { return look.effect->Get<1>(name)[0]; };
  const bool isConic = get("u_ProjectionConic") != 0,
             hasBytes = _colors.kind == VisDataType_UInt8 && _colors.dimension == 4;
  const float smallest = get("u_MinPointSize"), largest = get("u_MaxPointSize"),
              flat = get("u_OrthoPointSize");
  const SoftCloudColors colors(*look.effect);
  const SoftMatrix& toEye = _geometry.GetModelToEye();
  for (const uint32_t index : _indices) {
    if (index >= _positions.count) continue;
    const auto at = [&](const VisComponentRun& run) {
      return index < run.count ? run.bytes + size_t{index} * run.stride : nullptr;
    };
    const std::optional<uint32_t> color = colors.Get(hasBytes ? at(_colors) : nullptr, at(_values));
    if (!color) continue;
    const float* const point = _points + 3 * size_t{index};
    float size = flat;
    if (isConic) {
      const auto depth = static_cast<float>(-toEye.Get(point, 2));
      const float part = (depth - look.nearPlane) / (look.farPlane - look.nearPlane);
      size = std::lerp(largest, smallest, std::clamp(part, 0.0f, 1.0f));
    }
    _sprites.DrawSymbol(point, GetSquare(size), look.showsEffectColors ? *color : look.color,
                        look.background);
  }
}

void SoftPrimitives::DrawPoints(const Look& look) {
  if (look.effect && look.effect->GetBuiltIn() == SoftBuiltIn::PointCloud) return DrawCloud(look);
  const SoftSymbol::Runs runs = SoftSymbol::GetPoint(look.pointType, look.pointSize);
  for (const uint32_t index : _indices) {
    if (index >= _positions.count) continue;
    const uint32_t color = look.showsOwnColors ? ToColor(SoftVertexColors::Get(_colors, index)) : look.color;
    _sprites.DrawSymbol(_points + 3 * size_t{index}, runs, color, look.background);
  }
}
