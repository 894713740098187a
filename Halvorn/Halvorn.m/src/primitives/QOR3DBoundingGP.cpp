/*
 * Base behaviour for 3D primitives that carry a box and a sphere around their geometry. The
 * geometry queries answer "nothing here" by default, and the static clearing functions free arrays
 * that a query built for its caller. The larger part moves the bounds through a stream in one of
 * three forms: ten plain floats, six steps relative to the box of the current rep, or nothing at
 * all. Writer and reader each work out the form from the state of the stream, so both sides must
 * stay in step. In the two short forms the sphere is not stored but rebuilt from the box.
 */
#include "primitives/QOR3DBoundingGP.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <cstring>

#include "adapters/VisSGAdapter.h"
#include "base/QORSizeInBytes.h"
#include "base/QORVizMetaClass.h"
#include "geometry/CreateBoundingSphere.h"
#include "primitives/QORIGPVisitor.h"
#include "stream/QORSGPlayRepData.h"
#include "stream/QORStreamer.h"

QORImplementClass(QOR3DBoundingGP, QORGraphicPrimitive);

namespace {

// Frees through a pointer to the caller's pointer, so that it can be set to null as well. The
// array must come from malloc, since std::free releases it.
template <class T>
void Free(const T** array) {
  std::free(const_cast<T*>(*array));
  *array = nullptr;
}

}  // namespace

QOR3DBoundingGP::QOR3DBoundingGP(const QOR3DBoundingGP& source) = default;
QOR3DBoundingGP::~QOR3DBoundingGP() = default;

// The block is sized for the adapter as well as the primitive. As the operator is noexcept, a null
// result makes the new expression yield null without running the constructor.
void* QOR3DBoundingGP::operator new(size_t size) noexcept {
  return VisSGAllocate<VisSGPrimitiveAdapter<IVisSG3DMesh, QORGraphicPrimitive>>(size);
}
// Must stay paired with operator new above, whose block came from VisSGAllocate.
void QOR3DBoundingGP::operator delete(void* gp) {
  VisSGFree(gp);
}

HRESULT QOR3DBoundingGP::QueryInterface(const IID& iid, void** out) {
  return iid == IID_IVisSG3DMesh ? AnswerInterface(out) : QORGraphicPrimitive::QueryInterface(iid, out);
}

const QORVizMetaClass& QOR3DBoundingGP::MetaClass() const {
  return QORVizMetaBounding;
}
const char* QOR3DBoundingGP::VizIsA() const {
  return "QOR3DBoundingGP";
}
IVisSG3DMesh* QOR3DBoundingGP::GetIVisSG3DMesh() const {
  return static_cast<IVisSG3DMesh*>(GetInterface());
}

void QOR3DBoundingGP::Draw(QORRender&) {}
void QOR3DBoundingGP::Visit(QORIGPVisitor& visitor) const {
  visitor.Visit3DBoundingGP(*this);
}

unsigned QOR3DBoundingGP::GetSizeInBytes(int mode) const {
  return QORSizeInBytes(mode, sizeof(QOR3DBoundingGP), 0, 0,
                        [this](int m) { return QORGraphicPrimitive::GetSizeInBytes(m); });
}

// There are no positions at this level to measure, so the bounds stay as they were last set or
// read.
void QOR3DBoundingGP::ComputeBox() {}

// Replaces box and sphere together, so neither is left describing older points.
void QOR3DBoundingGP::SetBoundsAround(const float* points, int floatCount, float scale) {
  QORCreateBounds(_sphereCenter, _sphereRadius, _boxCenter, _boxDimensions, points, floatCount, scale);
}

void QOR3DBoundingGP::SetBoxCenter(const float* center) {
  std::memcpy(_boxCenter, center, sizeof _boxCenter);
}
void QOR3DBoundingGP::SetBoxDimensions(const float* halfExtents) {
  std::memcpy(_boxDimensions, halfExtents, sizeof _boxDimensions);
}
void QOR3DBoundingGP::SetSphereCenter(const float* center) {
  std::memcpy(_sphereCenter, center, sizeof _sphereCenter);
}

// The allocated flag is not written here: the caller sets it to zero beforehand, or Clear would
// test an unset value.
void QOR3DBoundingGP::GetReadOnly(int*, const float** vertices, int* vertexFloats, const float** normals,
                                  int* normalFloats, const int** triangles, int* triangleCount,
                                  const int** strips, int* stripCount, const int** stripLengths,
                                  const int** fans, int* fanCount, const int** fanLengths,
                                  const float** textures, int* textureFloats, int* textureDimension) const {
  *vertices = *normals = nullptr;
  *triangles = *strips = *stripLengths = *fans = *fanLengths = nullptr;
  *vertexFloats = *normalFloats = *triangleCount = *stripCount = *fanCount = 0;
  if (textures) *textures = nullptr;
  if (textureFloats) *textureFloats = 0;
  if (textureDimension) *textureDimension = 0;
}

void QOR3DBoundingGP::GetVerticesReadOnly(int*, const float** vertices, int* vertexFloats) const {
  *vertices = nullptr;
  *vertexFloats = 0;
}
void QOR3DBoundingGP::GetUVReadOnly(int*, const float** uv, int* uvFloats) const {
  *uv = nullptr;
  *uvFloats = 0;
}
int QOR3DBoundingGP::HasVertices() const {
  return 0;
}
int QOR3DBoundingGP::HasNormals() const {
  return 0;
}
void QOR3DBoundingGP::GetTextureCoordinatesReadOnly(const float** textures, int* dimension) const {
  *textures = nullptr;
  *dimension = 0;
}
void QOR3DBoundingGP::GetTextureCoordinatesReadOnly(const float** textures) const {
  *textures = nullptr;
}
// Null makes QOR3DEdgeGP::DetailCulling return 1 before it uses the render.
QORVizVertexBuffer* QOR3DBoundingGP::GetVertexBuffer() const {
  return nullptr;
}
// The array is neither kept nor freed, so it remains the caller's.
void QOR3DBoundingGP::SetTextureCoordinates(float*, int) {}
void QOR3DBoundingGP::SetVertexBuffer(QORVizVertexBuffer*) {}

// Counts decide what is freed and must be those the query returned. They are not reset, but the
// freed pointers become null, so a second call with the same outputs frees nothing more.
void QOR3DBoundingGP::Clear(int* allocated, const float** vertices, int* vertexFloats, const float** normals,
                            int* normalFloats, const int** triangles, int* triangleCount, const int** strips,
                            int* stripCount, const int** stripLengths, const int** fans, int* fanCount,
                            const int** fanLengths) {
  if (!*allocated) return;
  if (*vertexFloats) Free(vertices);
  if (*normalFloats) Free(normals);
  if (*triangleCount) Free(triangles);
  // The lengths have no count of their own and go with their strips; the same holds for fans
  // below.
  if (*stripCount) Free(strips), Free(stripLengths);
  if (*fanCount) Free(fans), Free(fanLengths);
}
void QOR3DBoundingGP::ClearVertices(int* allocated, const float** vertices, int* vertexFloats) {
  if (*allocated && *vertexFloats) Free(vertices);
}
// Texture coordinates come as one float array with a float count, just like positions, so the same
// code serves.
void QOR3DBoundingGP::ClearUV(int* allocated, const float** uv, int* uvFloats) {
  ClearVertices(allocated, uv, uvFloats);
}

namespace {

constexpr int PackedVersion = 210042410;
constexpr float Steps = 65535;

// How the bounds stand in a stream: as they are, relative to the box of the rep, or not at all.
struct Packing {
  using Data = QORSGPlayRepData;

  // Built at the same point in Stream and UnStream, after the base fields. A rule changed here
  // changes how existing streams are read.
  explicit Packing(const QORStreamer& streamer) {
    // Older streams get no data, which leaves both flags false and selects the plain floats.
    const Data* const data =
        streamer.GetCurrentVersion() >= PackedVersion ? streamer.GetPlayRepData() : nullptr;
    // Both short forms need the box of the rep, so without it the plain form is used whatever the
    // flags say.
    if (!streamer.GetCurrentRepBoundingBox(min, max) || !data) return;
    isQuantised = data->IsActivated(Data::QuantisedBounds);
    isLeftOut = data->IsActivated(Data::NoBounds);
  }

  // Left unset by the constructor when there is no box; they are read only when one of the flags
  // below is true.
  float min[3], max[3];
  bool isQuantised = false, isLeftOut = false;
};

// Limits a step to 0..65535 before the cast, since converting a float outside the range of the
// type is undefined. For example, -3 gives 0 and 70000 gives 65535.
unsigned short Clamp(float step) {
  return step > 0 ? static_cast<unsigned short>(std::min(step, Steps)) : 0;  // also for no number
}

}  // namespace

void QOR3DBoundingGP::Stream(QORStreamer& streamer, int writeTag) {
  QORGraphicPrimitive::Stream(streamer, writeTag);
  if (writeTag) return;
  const Packing packing(streamer);
  if (packing.isQuantised) return StreamQuantised(streamer, packing.min, packing.max);
  if (packing.isLeftOut) return;
  streamer.WriteFloat(_boxCenter, 3);
  streamer.WriteFloat(_boxDimensions, 3);
  streamer.WriteFloat(_sphereCenter, 3);
  streamer.WriteFloat(_sphereRadius);
}

void QOR3DBoundingGP::UnStream(QORStreamer& streamer) {
  QORGraphicPrimitive::UnStream(streamer);
  const Packing packing(streamer);
  if (packing.isQuantised) return UnStreamQuantised(streamer, packing.min, packing.max);
  if (packing.isLeftOut) return SetBounds(packing.min, packing.max, 0.5f);
  streamer.ReadFloat(_boxCenter, 3);
  streamer.ReadFloat(_boxDimensions, 3);
  streamer.ReadFloat(_sphereCenter, 3);
  streamer.ReadFloat(_sphereRadius);
}

// The half extents stand for the whole ones, which makes use of the finer half of the steps.
void QOR3DBoundingGP::StreamQuantised(QORStreamer& streamer, const float* min, const float* max) const {
  unsigned short steps[6] = {};
  for (int axis = 0; axis < 3; ++axis) {
    const float extent = max[axis] - min[axis], middle = _boxCenter[axis] - min[axis];
    if (!(extent > 0)) continue;
    // The low side rounds down and the high side up, so rounding to steps does not cut the box.
    // With a rep from 0 to 10, centre 5 and half extent 2, the ends 4 and 6 become steps 26214 and
    // 39321.
    steps[axis] = Clamp(std::floor((middle - _boxDimensions[axis] / 2) * Steps / extent));
    steps[axis + 3] = Clamp(std::ceil((middle + _boxDimensions[axis] / 2) * Steps / extent));
  }
  streamer.WriteUShort(steps, 6);
}

void QOR3DBoundingGP::UnStreamQuantised(QORStreamer& streamer, const float* min, const float* max) {
  unsigned short steps[6];
  streamer.ReadUShort(steps, 6);
  float low[3], high[3];
  for (int axis = 0; axis < 3; ++axis) {
    const float extent = max[axis] - min[axis];
    // Step 0 is the low end of the rep and 65535 the high end. On a flat axis the writer left both
    // steps at 0, so both ends fall on the rep's minimum.
    low[axis] = min[axis] + steps[axis] * extent / Steps;
    high[axis] = min[axis] + steps[axis + 3] * extent / Steps;
  }
  // The distance between the ends is already the half extent: ends 4 and 6 give centre 5 and half
  // extent 2. Hence the factor 1.
  SetBounds(low, high, 1);
}

// The dimensions become those of the box; `half` makes half extents of them.
void QOR3DBoundingGP::SetBounds(const float* min, const float* max, float half) {
  float square = 0;
  for (int axis = 0; axis < 3; ++axis) {
    _sphereCenter[axis] = _boxCenter[axis] = (min[axis] + max[axis]) / 2;
    _boxDimensions[axis] = max[axis] - min[axis];
    // Sums the squared half extents, whose root is half the diagonal. Differences of 2, 4 and 4
    // with a factor of 0.5 give 1 + 4 + 4 = 9, a radius of 3.
    square += half * half * _boxDimensions[axis] * _boxDimensions[axis];
  }
  _sphereRadius = std::sqrt(square);
}
