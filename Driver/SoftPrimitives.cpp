/*
 * Draws arrays of vertices, with sets of indices, as faces, lines or points. SetVertices comes
 * first; Draw then reads the indices and runs DrawOnce a single time, or for each shown instance
 * after moving the geometry to it. Faces wait in a queue, so what they read is held by shared
 * pointers and replaced rather than changed. Lines go to the geometry and points to the sprites,
 * both from a copy of the indices.
 */
#include "SoftPrimitives.h"

#include <algorithm>
#include <cmath>

#include "SoftCaps.h"
#include "SoftDrawQueue.h"
#include "SoftEffect.h"
#include "SoftGeometry.h"
#include "SoftShading.h"
#include "SoftSprites.h"
#include "mesh/QORViz3DFace.h"

using namespace SoftLanes;

namespace {

constexpr unsigned Fans = VisDrawType_TriangleFan | VisDrawType_TriangleFanRestart;
constexpr unsigned Loops = VisDrawType_LineLoop | VisDrawType_LineLoopRestart;

}  // namespace

// Arrays.

const float* SoftPrimitives::GetFloats(const VisComponentRun& component, unsigned dimension,
                                       std::vector<float>& copy) {
  // Three aligned floats with a stride of 12 bytes are used where they lie. With a stride of 32,
  // or another dimension, they are copied, and what the source lacks stays 0, such as z of flat
  // points.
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

bool SoftPrimitives::SetVertices(VisVerticesDescription& description) {
  ForgetVertices();
  const auto vertices = std::make_shared<Vertices>();
  // A component of an unfit type is emptied, so that later tests of its bytes find it missing.
  // Bytes pass for colours alone.
  const auto read = [&](VisComponentRun& component, _VisVertexComponent name, bool asBytes = false) {
    const bool isRead =
        component.Read(description, name) &&
        (component.kind == VisDataType_Float || (asBytes && component.kind == VisDataType_UInt8));
    if (!isRead) component = {};
    return isRead;
  };
  if (!read(vertices->positions, VisVertexComponent_Position)) return false;
  read(vertices->normals, VisVertexComponent_Normal);
  read(vertices->textures, VisVertexComponent_TexCoord0);
  read(vertices->colors, VisVertexComponent_Color, true);
  read(vertices->values, VisVertexComponent_TexCoord2);
  // The copy belongs to the same object as the pointer, so both last as long as a waiting face
  // shares the vertices.
  vertices->points = GetFloats(vertices->positions, 3, vertices->pointCopy);
  vertices->box.emplace(vertices->points, vertices->positions.count);
  if (vertices->normals.bytes)
    vertices->directions = GetFloats(vertices->normals, 3, vertices->directionCopy);
  if (const VisComponentRun& textures = vertices->textures; textures.bytes) {
    // A fourth coordinate is dropped.
    const unsigned dimension = std::min(textures.dimension, 3u);
    vertices->coordinates = {GetFloats(textures, dimension, vertices->coordinateCopy), dimension,
                             textures.count};
  }
  // Set only when complete; after a failure the empty vertices of ForgetVertices remain.
  _vertices = vertices;
  return true;
}

void SoftPrimitives::ForgetVertices() {
  // A new object instead of a cleared one, since queued faces may still share the old one.
  _vertices = std::make_shared<Vertices>();
  _run = {};
  _face = nullptr;
}

bool SoftPrimitives::ReadIndices(VisIndicesDescription* indices) {
  _run = {};
  _indices.clear();
  _lengths.clear();
  // The face was made from the former indices; DrawFaces makes the next one when it needs it.
  _face = nullptr;
  return _run.Read(indices, _vertices->positions.count);
}

// Appends the strips one after another and their lengths beside them: strips of 4 and 3 give 7
// indices and the lengths 4, 3.
void SoftPrimitives::CopyIndices(unsigned drawType, std::vector<uint32_t>& indices,
                                 std::vector<unsigned>& lengths) const {
  indices.reserve(_run.count);
  _run.ForEachStrip(drawType, [&](unsigned first, unsigned length) {
    lengths.push_back(length);
    for (unsigned i = 0; i < length; ++i) indices.push_back(_run[first + i]);
  });
}

// Index sets.

void SoftPrimitives::Draw(unsigned drawType, VisIndicesDescription* indices, const SoftMatrix& model,
                          const Look& look) {
  if (!ReadIndices(indices)) return;
  // Triangles do without this copy, as MakeFace reads their indices itself.
  if (!(drawType & VisDrawTypeMask_Triangles)) CopyIndices(drawType, _indices, _lengths);
  if (!HasInstances()) return DrawOnce(drawType, look, nullptr);
  ForEachInstance(model, look.effect, look.showsEffectColors,
                  [&](const SoftVertexColors::Colors& colors) { DrawOnce(drawType, look, colors); });
}

void SoftPrimitives::ForEachInstance(const SoftMatrix& model, const SoftEffect* effect,
                                     bool showsEffectColors,
                                     const std::function<void(const SoftVertexColors::Colors&)>& draw) {
  // The same for each vertex.
  struct OneColor {
    explicit OneColor(uint32_t value) : color(value) {
      constexpr unsigned AnyVertex = ~0u;
      // The run points into this very object, which therefore must stay where it was made.
      run.bytes = reinterpret_cast<const uint8_t*>(&color);
      // A stride of 0 leads each vertex to the same four bytes, and the huge count lets any usual
      // index pass.
      run.count = AnyVertex, run.stride = 0;
      run.dimension = 4, run.kind = VisDataType_UInt8;
    }
    const uint32_t color;
    VisComponentRun run;
  };
  _instances.Begin(effect);
  for (unsigned i = 0; i < _instances.GetCount(); ++i) {
    SoftInstances::Instance instance;
    if (!_instances.Get(i, instance)) continue;
    const SoftMatrix placed = instance.placement * model;
    _geometry.SetModel(placed);
    if (_caps.HasWalls()) _caps.SetModel(placed);
    if (!instance.color || !showsEffectColors) {
      draw(nullptr);
      continue;
    }
    // The owner goes along with the pointer to its run, so that the colour outlives this loop for
    // faces that wait.
    const auto own = std::make_shared<OneColor>(*instance.color);
    draw(SoftVertexColors::Colors(own, &own->run));
  }
}

void SoftPrimitives::DrawOnce(unsigned drawType, const Look& look,
                              const SoftVertexColors::Colors& instanceColors) {
  if (drawType & VisDrawTypeMask_Triangles)
    DrawFaces(drawType, look, instanceColors);
  else if (drawType & VisDrawTypeMask_Lines)
    DrawLines(drawType, look);
  else
    DrawPoints(look);
}

// It may wait in many places.
struct SoftPrimitives::Face : SoftMesh {
  std::shared_ptr<const Vertices> vertices;
  QORHolder<VisRawBuffer> indices;  // that are read where they lie, or else copied
  std::vector<uint32_t> corners;
  std::vector<unsigned> lengths;
};

// Most meshes have a list of indices that a face can take as it is, and millions of them.
std::shared_ptr<SoftPrimitives::Face> SoftPrimitives::MakeFace(unsigned drawType) {
  using View = QORViz3DFaceView;
  const View::Section section = drawType == VisDrawType_Triangles ? View::Triangles
                                : drawType & Fans                 ? View::Fans
                                                                  : View::Strips;
  const auto made = std::make_shared<Face>();
  made->vertices = _vertices;
  made->points = _vertices->points, made->pointCount = _vertices->positions.count;
  made->normals = _vertices->directions, made->normalCount = _vertices->normals.count;
  made->isBorrowed = true;
  made->face.packed = true;
  // A width of 0 means that there are no indices to lend. Then, and where they are misaligned,
  // they are copied.
  const bool isAligned = _run.width != 0 && reinterpret_cast<uintptr_t>(_run.bytes) % _run.width == 0;
  if (section == View::Triangles && isAligned) {
    // The face holds the buffer, for it may be drawn after the caller has let go of it.
    made->indices = QORHold(_run.buffer.get());
    made->face.indices[section] = _run.bytes;
    // Widths of 1, 2 and 4 bytes become 0, 1 and 2.
    made->face.indexType = _run.width / 2;
  } else {
    CopyIndices(drawType, made->corners, made->lengths);
    // Taken once the copy is complete, since a growing vector moves its data.
    made->face.indices[section] = made->corners.data();
  }
  // 12 indices make 4 triangles; of fans and strips the number of lengths counts.
  made->face.count[section] =
      section == View::Triangles ? _run.count / 3 : static_cast<unsigned>(made->lengths.size());
  made->face.lengths[section] = made->lengths.data();
  return made;
}

void SoftPrimitives::DrawFaces(unsigned drawType, const Look& look,
                               const SoftVertexColors::Colors& instanceColors) {
  // Made for the first instance and shared by the rest, which differ in model and colour only.
  if (!_face) _face = MakeFace(drawType);
  // Comes before the test for hidden ones, so that a face reaches the caps even when it isn't
  // drawn itself.
  if (_caps.IsGathering() && _caps.MayMeet(_face->points, _face->pointCount))
    _caps.AddFace(_face->points, _face->pointCount, _face->face);
  if (_geometry.IsHidden(*_vertices->box, false)) return;
  SoftShading::Shader shader = _shading.GetShader(_vertices->coordinates);
  if (look.showsOwnColors || instanceColors) {
    const SoftVertexColors::Colors own(_vertices, &_vertices->colors);
    // The colour of an instance goes before those of the vertices. The former shader is wrapped,
    // not replaced.
    shader = std::make_shared<SoftVertexColors>(instanceColors ? instanceColors : own, std::move(shader),
                                                look.ownAlpha, look.hasOpaqueLines);
  }
  _queue.AddFace(_face, shader);
}

void SoftPrimitives::DrawLines(unsigned drawType, const Look& look) {
  if (_geometry.IsHidden(*_vertices->box, true)) return;
  const int kind = drawType == VisDrawType_Lines ? QORLineSegments
                   : drawType & Loops            ? QORLineClosed
                                                 : QORLineOpen;
  const SoftVertexColors colors({_vertices, &_vertices->colors}, nullptr, look.ownAlpha, look.hasOpaqueLines);
  const uint32_t* line = _indices.data();
  for (const unsigned length : _lengths) {
    // The lambda has its own copy of the pointer to the strip. After a strip of 4 the next one
    // starts at index 4.
    _geometry.DrawLine(
        _vertices->points, _vertices->positions.count, static_cast<int>(length), kind,
        [line](int i) { return line[i]; }, look.showsOwnColors ? &colors : nullptr);
    line += length;
  }
}

const SoftSymbol::Runs& SoftPrimitives::GetSquare(float size) {
  constexpr float Largest = 256;
  // Rounds to whole pixels from 1 to 256: 2.4 gives 2, 2.6 gives 3, and 0 gives 1.
  const auto width = static_cast<size_t>(std::clamp(size + 0.5f, 1.0f, Largest));
  if (_squares.size() <= width) _squares.resize(width + 1);
  if (!_squares[width]) _squares[width] = SoftSymbol::GetSized(NOTUSED, static_cast<float>(width));
  // Good until the next call, which may enlarge the vector and move its elements.
  return _squares[width];
}

// The farther away, the smaller.
void SoftPrimitives::DrawCloud(const Look& look) {
  // Needs an effect, which DrawPoints has checked.
  const auto get = [&](const char* name) { return look.effect->Get<1>(name)[0]; };
  const bool isConic = get("u_ProjectionConic") != 0,
             hasBytes = _vertices->colors.kind == VisDataType_UInt8 && _vertices->colors.dimension == 4;
  // Parallel views show points as far apart as they are wide: narrower ones would leave gaps between rows.
  constexpr float Rounding = 1e-3f;
  // The small part taken off keeps noise from adding a pixel: 3.0004 stays 3, while 3.2 becomes 4.
  const float smallest = get("u_MinPointSize"), largest = get("u_MaxPointSize"),
              flat = std::ceil(get("u_OrthoPointSize") - Rounding);
  const SoftCloudColors colors(*look.effect);
  const SoftMatrix& toEye = _geometry.GetModelToEye();
  for (const uint32_t index : _indices) {
    if (index >= _vertices->positions.count) continue;
    // Null for a vertex beyond the end of a component, which may be shorter than the positions.
    const auto at = [&](const VisComponentRun& run) {
      return index < run.count ? run.bytes + size_t{index} * run.stride : nullptr;
    };
    const std::optional<uint32_t> color =
        colors.Get(hasBytes ? at(_vertices->colors) : nullptr, at(_vertices->values));
    if (!color) continue;
    const float* const point = _vertices->points + 3 * size_t{index};
    float size = flat;
    if (isConic) {
      // The eye looks along -z, so the sign turns. With planes at 1 and 11, a depth of 6 is
      // halfway, and sizes from 10 down to 2 give 6.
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
    // The points are read without a check of their own, so an index beyond them is skipped here.
    if (index >= _vertices->positions.count) continue;
    const uint32_t color =
        look.showsOwnColors ? ToColor(SoftVertexColors::Get(_vertices->colors, index)) : look.color;
    _sprites.DrawSymbol(_vertices->points + 3 * size_t{index}, runs, color, look.background);
  }
}
