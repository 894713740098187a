/*
 * Turns the rings of a derived class into a mesh for readers, and keeps the texture coordinates of
 * that mesh. GetTubeSize gives the counts and FillMesh the vertices; NewStrips and NewFans index
 * them, so they must agree with the order in which FillMesh writes. DetailCulling runs the same
 * mesh against a render's box. Textures of the host can be set aside while others lie in their
 * place, and are later given back or dropped.
 */
#include "shapes/QOR3DTubeGP.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <memory>

#include "mesh/QORLastingTextures.h"
#include "mesh/QORVisTextureCoordinateSet.h"
#include "mesh/QORVizArrays.h"
#include "render/QORRepRender.h"
#include "stream/QORStreamer.h"

namespace {

// A count of 0 gives null without an error, which has to be told apart from a failed allocation.
int* NewIntegers(size_t count) {
  void* const block = count == 0 ? nullptr : std::malloc(count * sizeof(int));
  if (count != 0 && !block) throw std::bad_alloc();
  return static_cast<int*>(block);
}

// These blocks come from malloc, so the delete[] that unique_ptr would use by default is wrong for
// them.
struct Free {
  void operator()(void* block) const { std::free(block); }
};
using Integers = std::unique_ptr<int[], Free>;

int* NewLengths(int count, int length) {
  int* const lengths = NewIntegers(count);
  std::fill_n(lengths, count, length);
  return lengths;
}

// Each goes once around, and ends where it began.
int* NewStrips(int count, int pointsPerRing) {
  // The first cap takes the first pointsPerRing vertices, so strips start after it. With 4 points
  // the first strip runs over offsets 12, 15 and so on to 33, then 12 and 15 again to close; the
  // second starts at 36.
  const int pairs = 2 * pointsPerRing;
  int* const strips = NewIntegers(size_t(count) * (pairs + 2));
  for (int strip = 0, *next = strips; strip < count; ++strip) {
    for (int i = 0; i < pairs + 2; ++i) *next++ = 3 * (pointsPerRing + strip * pairs + i % pairs);
  }
  return strips;
}

int* NewFans(int vertexCount, int pointsPerRing, bool isLastReversed) {
  int* const fans = NewIntegers(size_t{2} * pointsPerRing);
  // Neither fan has a centre; it spreads from a point of its ring. For 2 rings of 4 points there
  // are 16 vertices, and the last cap is 36, 39, 42, 45, or 45, 42, 39, 36 when reversed.
  for (int i = 0; i < pointsPerRing; ++i) {
    fans[i] = 3 * i;
    fans[pointsPerRing + i] = 3 * (isLastReversed ? vertexCount - 1 - i : vertexCount - pointsPerRing + i);
  }
  return fans;
}

}  // namespace

QOR3DTubeGP::~QOR3DTubeGP() = default;

void QOR3DTubeGP::GetReadOnly(int* allocated, const float** vertices, int* vertexFloats,
                              const float** normals, int* normalFloats, const int** triangles,
                              int* triangleCount, const int** strips, int* stripCount,
                              const int** stripLengths, const int** fans, int* fanCount,
                              const int** fanLengths, const float** textures, int* textureFloats,
                              int* textureDimension) const {
  // Goes first, since outputs that aren't set below, such as the triangles, keep what the base
  // class leaves in them.
  QOR3DBoundingGP::GetReadOnly(allocated, vertices, vertexFloats, normals, normalFloats, triangles,
                               triangleCount, strips, stripCount, stripLengths, fans, fanCount, fanLengths,
                               textures, textureFloats, textureDimension);
  const Size size = GetTubeSize();
  // Two caps and two rings of points for each strip make 2 * rings * pointsPerRing vertices: 2
  // rings of 4 give 4 + 8 + 4 = 16.
  const int floats = static_cast<int>(3 * size.GetVertexCount());
  *allocated = floats != 0;
  if (floats == 0) return;
  float *const ownVertices = QORVizNewFloats(floats), *const ownNormals = QORVizNewFloats(floats);
  float* const ownTextures = textures && !_textures.empty() ? QORVizNewFloats(floats) : nullptr;
  const bool isLastReversed = FillMesh(ownVertices, ownNormals, ownTextures);
  *vertices = ownVertices, *normals = ownNormals;
  *vertexFloats = *normalFloats = floats;
  *stripCount = size.rings - 1;
  *strips = NewStrips(*stripCount, size.pointsPerRing);
  *stripLengths = NewLengths(*stripCount, 2 * size.pointsPerRing + 2);
  *fanCount = 2;
  *fans = NewFans(floats / 3, size.pointsPerRing, isLastReversed);
  *fanLengths = NewLengths(2, size.pointsPerRing);
  if (textures) *textures = ownTextures;
  if (textureFloats && ownTextures) *textureFloats = floats;
  if (textureDimension) *textureDimension = 3;
}

unsigned QOR3DTubeGP::GetTriangleCount() const {
  const auto [rings, pointsPerRing] = GetTubeSize();
  // A strip has two triangles for each point of a ring and a cap has two fewer than its points: 3
  // rings of 8 give 2 * (16 + 6) = 44. The maximum keeps rings of fewer than 2 points from
  // subtracting.
  return rings == 0 ? 0 : 2 * ((rings - 1) * pointsPerRing + std::max(pointsPerRing - 2, 0));
}

int QOR3DTubeGP::DetailCulling(QORRender* render) {
  const Size size = GetTubeSize();
  if (!render || size.rings == 0) return 0;
  // Only these look at single points.
  if (!render->GetMetaObject()->IsAKindOf(QORRepRender::MetaObject())) return 1;
  QORRepRender& test = static_cast<QORRepRender&>(*render);
  std::vector<float> points(3 * size.GetVertexCount());
  const bool isLastReversed = FillMesh(points.data(), nullptr, nullptr);
  // One drawable vertex settles the answer, before strips and fans are allocated.
  for (size_t i = 0; i < points.size(); i += 3) {
    if (test.IsDrawable(points[i], points[i + 1], points[i + 2])) return 1;
  }
  // The surface may cross the box between its points.
  constexpr int WideIndices = 2;
  // Has to match the length that NewStrips gives a strip, or the later strips would be read from
  // the wrong place.
  const int stripLength = 2 * size.pointsPerRing + 2;
  const Integers strips(NewStrips(size.rings - 1, size.pointsPerRing)),
      fans(NewFans(static_cast<int>(size.GetVertexCount()), size.pointsPerRing, isLastReversed));
  for (int i = 0; i < size.rings - 1; ++i) {
    const int* const strip = strips.get() + size_t(i) * stripLength;
    if (test.CheckTriangleStripVersusBox(points.data(), stripLength, strip, WideIndices, nullptr, 0))
      return 1;
  }
  return std::ranges::any_of(std::array{0, size.pointsPerRing}, [&](int first) {
    return test.CheckTriangleFanVersusBox(points.data(), size.pointsPerRing, fans.get() + first, WideIndices,
                                          nullptr, 0) != 0;
  });
}

void QOR3DTubeGP::GetTextureCoordinatesReadOnly(const float** textures, int* dimension) const {
  GetTextureCoordinatesReadOnly(textures);
  *dimension = 3;
}

void QOR3DTubeGP::GetTextureCoordinatesReadOnly(const float** textures) const {
  *textures = _textures.empty() ? nullptr : _textures.data();
}

bool QOR3DTubeGP::HandleHostTextures(QORHostTextures step) {
  // Setting aside needs nothing to be aside yet, and the other steps need something there;
  // otherwise nothing happens.
  if ((_hostTextures != nullptr) != (step != QORHostTextures::SetAside)) return false;
  if (step == QORHostTextures::SetAside) {
    // Made even from an empty vector: the pointer not being null is what marks the textures as set
    // aside.
    _hostTextures = std::make_unique<std::vector<float>>(std::move(_textures));
    return true;
  }
  const auto host = std::move(_hostTextures);
  if (step == QORHostTextures::Replace) return false;
  _textures = std::move(*host);
  // It may have been modelled anew.
  if (!_textures.empty()) NeedTextures();
  return true;
}

float* QOR3DTubeGP::NeedTextures() {
  // Values already there are kept as far as they fit, and new ones are 0.
  _textures.resize(3 * GetTubeSize().GetVertexCount());
  return _textures.data();
}

void QOR3DTubeGP::SetTextureCoordinates(const float* textures, int dimension) {
  if (!textures || dimension < 0 || dimension > 3) return;
  float* const own = NeedTextures();
  // Components that aren't given become 0. With 2 for each vertex, the second vertex takes floats
  // 2 and 3 and then a 0.
  for (size_t i = 0; i < _textures.size(); ++i)
    own[i] = i % 3 < size_t(dimension) ? textures[i / 3 * dimension + i % 3] : 0;
}

void QOR3DTubeGP::SetTextureCoordinates(float* textures, int dimension) {
  SetTextureCoordinates(static_cast<const float*>(textures), dimension);
}

std::vector<float> QOR3DTubeGP::GetLastingTextures(QORStreamer& streamer) const {
  if (!_hostTextures || _hostTextures->empty()) return _textures;
  QORLastingTextures::ReportMapped(streamer);
  // A copy is resized, so the coordinates that were set aside stay as they are until they are
  // given back.
  std::vector<float> textures = *_hostTextures;
  textures.resize(3 * GetTubeSize().GetVertexCount());  // it may have been modelled anew
  return textures;
}

void QOR3DTubeGP::ReadTextures(QORStreamer& streamer, int count) {
  _textures.clear();
  if (count == 0 || !streamer.CheckCount(count, 3 * sizeof(float))) return;
  // The rings must be known before this call, since they decide which count is right.
  if (size_t(count) != GetTubeSize().GetVertexCount()) return streamer.SetCorrupted();
  streamer.ReadFloat(NeedTextures(), 3 * count);
}

GPEditAuthorization QOR3DTubeGPEditHelper::IsEditionPossible(QOR3DTubeGP* gp, QORRep* rep) {
  return Authorize(gp, rep);
}

HRESULT QOR3DTubeGPEditHelper::Reset(QOR3DTubeGP* gp, QORRep* rep) {
  return Attach(gp, rep, nullptr);
}

void QOR3DTubeGPEditHelper::GetTextureCoordinates(float** textures, int* dimension) const {
  *textures = GetTube() && !GetTube()->_textures.empty() ? GetTube()->_textures.data() : nullptr;
  *dimension = GetTube() ? 3 : 0;
}

void QOR3DTubeGPEditHelper::SetTextureCoordinates(const float* textures, unsigned dimension) {
  // A dimension too large for an int turns negative, and is refused like one above 3.
  if (GetTube()) GetTube()->SetTextureCoordinates(textures, static_cast<int>(dimension));
}
