/*
 * Keeps a tessellated face in two parts: a counted vertex buffer, which may be shared, and an
 * index primitive that names vertices in it. Raw arrays pass through Build, which checks them,
 * creates both parts and computes the bounds; the constructors that get a finished buffer just
 * hold it. Setters that exchange a part give up the old one, take the new one and free the copy on
 * the GPU through ResetStorage. The bits of _allocMode steer later work: they decide whether the
 * bounds span the whole buffer or only the named vertices, and whether texture coordinates may be
 * computed.
 */
#include "primitives/QOR3DFaceGP.h"

#include <algorithm>
#include <numeric>
#include <span>
#include <utility>
#include <vector>

#include "Math/QORMathPolyBuffers.h"
#include "System/QORCheck.h"
#include "System/QORNewOrThrow.h"
#include "System/QORUnicodeString.h"
#include "adapters/VisSGAdapter.h"
#include "base/QORSizeInBytes.h"
#include "base/QORVizMetaClass.h"
#include "drawinfo/QORVisGPUStorageManager.h"
#include "mesh/QORVisTextureCoordinateSet.h"
#include "mesh/QORViz3DFaceVertexBuffer.h"
#include "mesh/QORVizFaceVertices.h"
#include "primitives/QORGPCellAdapter.h"
#include "primitives/QORIGPVisitor.h"
#include "render/QORRender.h"

QORImplementClass(QOR3DFaceGP, QOR3DBoundingGP);

namespace {

// 0x15 is 0x01 + 0x04 + 0x10, one bit in each of the pairs 0x03, 0x0C and 0x30 that HasVertices,
// HasNormals and HasTextures test, so all three answer yes.
constexpr char AllCopied = 0x15;
constexpr unsigned VertexSpace = 2;

// The signed and unsigned forms of one integer type may alias, so index arrays pass between the
// int interface and the unsigned primitive without a copy.
const unsigned* Unsigned(const int* array) {
  return reinterpret_cast<const unsigned*>(array);
}
const int* Signed(const unsigned* array) {
  return reinterpret_cast<const int*>(array);
}

// The positions that the indices name, each as often as it is named. Indices come from files too: what lies
// outside the buffer is left out.
std::vector<float> CollectPoints(const QORViz3DFaceView& view, const float* vertices, unsigned vertexCount) {
  std::vector<float> points;
  for (const auto section : {QORViz3DFaceView::Triangles, QORViz3DFaceView::Strips, QORViz3DFaceView::Fans}) {
    // A section without lengths is counted as triangles, so 4 of them give 12 indices. With
    // lengths the sum counts instead: two strips of 5 and 4 give 9.
    unsigned count = 3 * view.count[section];
    if (view.lengths[section]) {
      count = 0;
      for (unsigned i = 0; i < view.count[section]; ++i) count += view.lengths[section][i];
    }
    points.reserve(points.size() + 3 * size_t{count});
    for (unsigned i = 0; i < count; ++i) {
      // At gives the number of a vertex, not a float offset: vertex 4 has its position in floats
      // 12 to 14.
      const unsigned vertex = view.At(section, i);
      if (vertex >= vertexCount) continue;
      // Widened before the multiplication, as 3 times a large vertex number could wrap in 32 bits.
      const float* const p = vertices + 3 * size_t{vertex};
      points.insert(points.end(), p, p + 3);
    }
  }
  return points;
}

}  // namespace

// _storage is not copied and starts at 0. Otherwise two faces would name the same GPU storage, and
// the first to be reset or destroyed would free it for both.
QOR3DFaceGP::QOR3DFaceGP(const QOR3DFaceGP& source)
    : QOR3DBoundingGP(source), _allocMode(source._allocMode), _orientation(source._orientation) {
  if (source._face) _face = QORNewOrThrow<QORViz3DFace>(*source._face);
  HoldVertexBuffer(source._vertexBuffer);
}

QOR3DFaceGP::QOR3DFaceGP(QORVizVertexBuffer* buffer, QORVizPrimitive* face) {
  HoldVertexBuffer(buffer);
  if (face && face->IsAKindOf(QORVizMetaFace)) _face = static_cast<QORViz3DFace*>(face);
  // The box is computed while _allocMode is still 0, so HasVertices answers no and only the
  // vertices named by the face count. With the mode set first, the box would span the whole
  // buffer, including what belongs to other faces.
  QOR3DFaceGP::ComputeBox(1);
  _allocMode = AllCopied;
}

QOR3DFaceGP::QOR3DFaceGP(QORVizVertexBuffer* buffer, const int* triangles, int triangleCount,
                         const int* strips, int stripCount, const int* stripLengths, const int* fans,
                         int fanCount, const int* fanLengths, const float* normal) {
  HoldVertexBuffer(buffer);
  _face = QORNewOrThrow<QORViz3DFace>(Unsigned(triangles), triangleCount, Unsigned(strips), stripCount,
                                      Unsigned(stripLengths), Unsigned(fans), fanCount, Unsigned(fanLengths),
                                      normal, 0, nullptr);
  // As above, the mode must still be 0 here, so that the box follows the indices and not the whole
  // shared buffer.
  QOR3DFaceGP::ComputeBox(1);
  _allocMode = AllCopied;
}

// Unlike the constructors above, this sets the mode before Build, so the box spans all points.
// Null buffers leave a face without either part.
QOR3DFaceGP::QOR3DFaceGP(const QORMathPolyBuffers* buffers, float) : _allocMode(AllCopied) {
  if (!buffers) return;
  const QORMathPolyBuffers& b = *buffers;
  const int vertexFloats = 3 * b.pointCount;
  // For 10 points this gives 30 floats with a normal at each point, 3 with a single one and 0 with
  // none; Build tells the cases apart by this number.
  const int normalFloats = !b.normals ? 0 : b.oneNormal ? 3 : vertexFloats;
  Build({b.points, vertexFloats, b.normals, normalFloats, nullptr, 0, nullptr, b.surfaceParameters},
        b.triangles, b.triangleCount, b.strips, b.stripCount, b.stripLengths, b.fans, b.fanCount,
        b.fanLengths);
}

QOR3DFaceGP::QOR3DFaceGP(const float* vertices, int vertexFloats, const float* normals, int normalFloats,
                         const int* triangles, int triangleCount, const int* strips, int stripCount,
                         const int* stripLengths, const int* fans, int fanCount, const int* fanLengths,
                         const float* textures, int textureDimension, char allocMode, const float* tangents,
                         const float* uv)
    : _allocMode(allocMode) {
  Build({vertices, vertexFloats, normals, normalFloats, textures, textureDimension, tangents, uv}, triangles,
        triangleCount, strips, stripCount, stripLengths, fans, fanCount, fanLengths);
}

QOR3DFaceGP::QOR3DFaceGP(const float* vertices, int vertexFloats, const float* normals, int normalFloats,
                         const int* triangles, int triangleCount, const int* strips, int stripCount,
                         const int* stripLengths, const int* fans, int fanCount, const int* fanLengths,
                         const float* textures, int textureDimension, char allocMode, const float* tangents,
                         float, const float* uv)
    : QOR3DFaceGP(vertices, vertexFloats, normals, normalFloats, triangles, triangleCount, strips, stripCount,
                  stripLengths, fans, fanCount, fanLengths, textures, textureDimension, allocMode, tangents,
                  uv) {}

QOR3DFaceGP::~QOR3DFaceGP() {
  ReleaseVertexBuffer();
  if (_face) _face->Release();
  // Named with its class because no override of a derived class can run any more in a destructor;
  // it frees the GPU copy.
  QOR3DFaceGP::ResetStorage();
}

// A vertex buffer owns all of its arrays or none: beside others, those that are only borrowed are copied.
static unsigned GetBufferFlags(unsigned mode) {
  if (mode == QORBorrowArrays) return 0;
  // 3 * copy is copy plus twice copy, so for a one-bit flag it covers that bit and the next. The
  // copy flag is added only where both are clear; a choice already made for an array stays.
  for (const unsigned copy : {QORCopyPositions, QORCopyNormals, QORCopyTextureCoordinates})
    if ((mode & 3 * copy) == 0) mode |= copy;
  return mode;
}

namespace {

// Who counts vertices in place of floats sees nothing, or a few odd triangles.
class UnitCheck {
 public:
  void Add(const int* indices, size_t count) {
    if (!indices) return;
    for (const int* index = indices; index != indices + count; ++index) {
      // A negative index becomes a huge unsigned one: -1 turns into 4294967295, which still
      // divides by 3 but is caught in Report as lying beyond the floats.
      _largest = std::max(_largest, static_cast<unsigned>(*index));
      _areOffsets &= static_cast<unsigned>(*index) % 3 == 0;
    }
  }
  // Strips or fans, which lie back to back.
  void Add(const int* indices, int count, const int* lengths) {
    // The sum starts from a size_t, so it is not added up in int. Lengths 4 and 5 have the first 9
    // indices checked.
    if (indices && lengths && count > 0) Add(indices, std::accumulate(lengths, lengths + count, size_t{0}));
  }
  void Report(int vertexFloats) const {
    // cmp_greater_equal compares unsigned with int by value. With 9 floats, offset 6 is the last
    // that fits and 9 lies beyond. Faces without positions are exempt from this part.
    const bool isBeyond = vertexFloats > 0 && std::cmp_greater_equal(_largest, vertexFloats);
    QORCheckTrue(vertexFloats % 3 == 0 && !isBeyond,
                 "vertices are counted in floats, three for each, and indices lie within");
    QORCheckTrue(_areOffsets, "indices are offsets into the floats: 0, 3, 6 for the first three vertices");
  }

 private:
  unsigned _largest = 0;
  bool _areOffsets = true;
};

}  // namespace

void QOR3DFaceGP::Build(const Arrays& arrays, const int* triangles, int triangleCount, const int* strips,
                        int stripCount, const int* stripLengths, const int* fans, int fanCount,
                        const int* fanLengths) {
  UnitCheck check;
  // The count is clamped before it is widened; a negative one would become an enormous size_t and
  // send the check far past the array.
  check.Add(triangles, size_t{3} * std::max(triangleCount, 0));
  check.Add(strips, stripCount, stripLengths);
  check.Add(fans, fanCount, fanLengths);
  check.Report(arrays.vertexFloats);
  // A single normal lies with the indices.
  const bool oneNormal = arrays.normalFloats == 3;
  // A buffer is made only for positions or for normals per vertex. A single normal alone needs
  // none, as it goes to the index primitive below.
  if (arrays.vertexFloats != 0 || (arrays.normalFloats != 0 && !oneNormal)) {
    const auto writable = [](const float* array) { return const_cast<float*>(array); };
    // Float counts become vertex counts here, 30 floats making 10 vertices. The mode passes
    // through unsigned char, so that a char with its top bit set does not widen into a value with
    // all upper bits set.
    _vertexBuffer = new QORViz3DFaceMutableVertexBuffer(
        arrays.vertexFloats / 3, oneNormal ? 0 : arrays.normalFloats / 3, writable(arrays.vertices),
        oneNormal ? nullptr : writable(arrays.normals), writable(arrays.textures), arrays.textureDimension,
        writable(arrays.uv), writable(arrays.tangents),
        GetBufferFlags(static_cast<unsigned char>(_allocMode)));
    // The face keeps the reference that comes with creation, so only the share count rises here,
    // whereas HoldVertexBuffer raises both. ReleaseVertexBuffer lowers both in either case.
    if (_vertexBuffer) _vertexBuffer->IncreaseShareCount();
  }
  _face = QORNewOrThrow<QORViz3DFace>(Unsigned(triangles), triangleCount, Unsigned(strips), stripCount,
                                      Unsigned(stripLengths), Unsigned(fans), fanCount, Unsigned(fanLengths),
                                      oneNormal ? arrays.normals : nullptr, 0, nullptr);
  QOR3DFaceGP::ComputeBox(1);
}

// As this is noexcept, a null result makes the new expression yield null without running the
// constructor. The memory has to go back through VisSGFree, as operator delete does.
void* QOR3DFaceGP::operator new(size_t size) noexcept {
  return VisSGAllocate<VisSGPrimitiveAdapter<IVisSG3DFace, QORGraphicPrimitive>>(size);
}
void QOR3DFaceGP::operator delete(void* gp) {
  VisSGFree(gp);
}

HRESULT QOR3DFaceGP::QueryInterface(const IID& iid, void** out) {
  // The cell interface is answered by an adapter made for this face, not by the face itself; what
  // is neither cell nor face goes to the base class.
  if (iid == IID_IVisSGCell) return QORGPCellAdapter::Create(*this, QORGPCellAdapter::Face, out);
  return iid == IID_IVisSG3DFace ? AnswerInterface(out) : QOR3DBoundingGP::QueryInterface(iid, out);
}

const QORVizMetaClass& QOR3DFaceGP::MetaClass() const {
  return QORVizMetaFace;
}
const char* QOR3DFaceGP::VizIsA() const {
  return "QOR3DFaceGP";
}
IVisSG3DFace* QOR3DFaceGP::GetIVisSG3DFace() const {
  return static_cast<IVisSG3DFace*>(GetInterface());
}

void QOR3DFaceGP::Draw(QORRender& render) {
  if (StorageIDisValid()) render.UpdateFrameCounterOnGPUStorage(GetStorageID(), 0);
  render.Draw3DFace(*this);
}

int QOR3DFaceGP::DetailCulling(QORRender* render) {
  if (!render) return 1;
  // The index primitive holds no positions, so the render gets the buffer before the primitive is
  // asked. Without a render or a primitive the answer is 1.
  render->SetCurrentVertexBuffer(_vertexBuffer);
  return _face ? _face->DetailCulling(render) : 1;
}

void QOR3DFaceGP::Visit(QORIGPVisitor& visitor) const {
  visitor.Visit3DFaceGP(*this);
}

unsigned QOR3DFaceGP::GetSizeInBytes(int mode) const {
  // Modes 2 and 3 leave the index primitive out; in the others it is asked for its size in mode 1.
  // The vertex buffer, which other faces may share, is not added here.
  const size_t owned = _face && mode != 2 && mode != 3 ? _face->GetSizeInBytes(1) : 0;
  return QORSizeInBytes(mode, sizeof(QOR3DFaceGP), 0, owned,
                        [this](int m) { return QOR3DBoundingGP::GetSizeInBytes(m); });
}

// Overwrites the member without releasing it, so it may only run while no buffer is held: in a
// constructor or after ReleaseVertexBuffer. It takes a reference and a share, which
// ReleaseVertexBuffer gives back together.
void QOR3DFaceGP::HoldVertexBuffer(QORVizVertexBuffer* buffer) {
  _vertexBuffer = buffer;
  if (!buffer) return;
  buffer->AddRef();
  buffer->IncreaseShareCount();
}

void QOR3DFaceGP::ReleaseVertexBuffer() {
  // The member is cleared first, so the face never points to a buffer it has given up. The share
  // count must fall before Release, which may destroy the buffer.
  QORVizVertexBuffer* const buffer = std::exchange(_vertexBuffer, nullptr);
  if (!buffer) return;
  buffer->DecreaseShareCount();
  buffer->Release();
}

void QOR3DFaceGP::SetVertexBuffer(QORVizVertexBuffer* buffer) {
  // Setting the buffer already held must stop here: releasing it first could destroy it before it
  // is held again.
  if (buffer == _vertexBuffer) return;
  ReleaseVertexBuffer();
  HoldVertexBuffer(buffer);
  ResetStorage();
}

QORViz3DFace* QOR3DFaceGP::GetVizPrimitive(int& owned) const {
  owned = 0;
  return _face;
}

void QOR3DFaceGP::SetVizPrimitive(QORVizPrimitive* primitive, int copy) {
  // The cast is unchecked, so the caller must pass a QORViz3DFace or null. Without copy the face
  // takes over the passed reference; with it the caller keeps its own.
  auto* face = static_cast<QORViz3DFace*>(primitive);
  if (face && copy) face = new QORViz3DFace(*face);
  if (QORViz3DFace* const old = std::exchange(_face, face)) {
    // Passing the current primitive again without copy must not release it. The storage is still
    // reset, which covers a primitive that was changed in place.
    if (old != face) old->Release();
  }
  ResetStorage();
}

void QOR3DFaceGP::Empty() {
  ReleaseVertexBuffer();
  // The primitive object stays and only loses its contents, while the buffer is let go entirely.
  if (_face) _face->Empty();
  ResetStorage();
}

void QOR3DFaceGP::EmptyVBO() {
  if (_face) _face->Empty();
  // The storage id is kept and ResetStorage is not called, since the copy on the GPU is still
  // needed once the indices are gone. The flag is the top bit of the same word.
  _storage |= EmptyFlag;
}

void QOR3DFaceGP::ResetStorage() {
  // The id is needed for freeing, so it is cleared only afterwards. SetStorageID leaves the flag
  // alone: 0x80000005 holds id 5 and becomes 0x80000000, which still counts as empty.
  if (StorageIDisValid()) QORVisGPUStorageManager::sFreeStorageInAllManagers(GetStorageID(), VertexSpace);
  SetStorageID(0);
}

void QOR3DFaceGP::ComputeBox() {
  ComputeBox(1);
}

void QOR3DFaceGP::ComputeBox(float scale) {
  const float* points = _vertexBuffer ? _vertexBuffer->GetVerticesReadOnly() : nullptr;
  QORViz3DFaceView view;
  // Without positions or a primitive the previous bounds stay as they are, as they do below when
  // no valid vertex is named.
  if (!points || !_face) return;
  int count = 3 * static_cast<int>(_vertexBuffer->GetNumberOfVertices());
  // Declared outside the block because `points` may refer to its data until SetBoundsAround is
  // done.
  std::vector<float> named;
  // With the vertex bits set the whole buffer counts: 100 vertices give 300 floats. Otherwise a
  // face that names 6 vertices is bounded by their 18 floats.
  if (!HasVertices()) {
    // The buffer may serve other faces as well.
    if (!_face->GetView(view)) return;
    named = CollectPoints(view, points, _vertexBuffer->GetNumberOfVertices());
    if (named.empty()) return;
    points = named.data();
    count = static_cast<int>(named.size());
  }
  SetBoundsAround(points, count, scale);
}

void QOR3DFaceGP::GetReadOnly(int* allocated, const float** vertices, int* vertexFloats,
                              const float** normals, int* normalFloats, const int** triangles,
                              int* triangleCount, const int** strips, int* stripCount,
                              const int** stripLengths, const int** fans, int* fanCount,
                              const int** fanLengths, const float** textures, int* textureFloats,
                              int* textureDimension) const {
  *allocated = 0;
  QOR3DBoundingGP::GetReadOnly(allocated, vertices, vertexFloats, normals, normalFloats, triangles,
                               triangleCount, strips, stripCount, stripLengths, fans, fanCount, fanLengths,
                               textures, textureFloats, textureDimension);
  // Without a buffer the results of the base class stand, even if there are indices.
  if (!_vertexBuffer) return;
  const int vertexCount = static_cast<int>(_vertexBuffer->GetNumberOfVertices());
  if (_face) {
    const unsigned *t = nullptr, *s = nullptr, *sl = nullptr, *f = nullptr, *fl = nullptr;
    unsigned tc = 0, sc = 0, fc = 0;
    const float* normal = nullptr;
    _face->GetReadOnly(t, tc, s, sc, sl, f, fc, fl, normal);
    *triangles = Signed(t), *triangleCount = static_cast<int>(tc);
    *strips = Signed(s), *stripCount = static_cast<int>(sc), *stripLengths = Signed(sl);
    *fans = Signed(f), *fanCount = static_cast<int>(fc), *fanLengths = Signed(fl);
    QORViz3DFaceView view;
    _face->GetView(view);
    // Built from the view and the buffer together, because a single normal lies with the indices
    // while normals per vertex lie in the buffer.
    const QORVizFaceVertices own(view, _vertexBuffer);
    *normals = own.GetNormals().data(), *normalFloats = static_cast<int>(own.GetNormals().size());
    *vertices = own.GetPositions().data(), *vertexFloats = static_cast<int>(own.GetPositions().size());
  }
  // Texture results are given only if all three pointers are there; the shorter overload passes
  // null for them. The float count is vertices times dimension, 100 vertices with 2 coordinates
  // giving 200.
  if (!textures || !textureFloats || !textureDimension) return;
  GetTextureCoordinatesReadOnly(textures, textureDimension);
  *textureFloats = vertexCount * *textureDimension;
}

void QOR3DFaceGP::GetReadOnly(int* allocated, const float** vertices, int* vertexFloats,
                              const float** normals, int* normalFloats, const int** triangles,
                              int* triangleCount, const int** strips, int* stripCount,
                              const int** stripLengths, const int** fans, int* fanCount,
                              const int** fanLengths, void** unused) const {
  if (unused) *unused = nullptr;
  GetReadOnly(allocated, vertices, vertexFloats, normals, normalFloats, triangles, triangleCount, strips,
              stripCount, stripLengths, fans, fanCount, fanLengths, nullptr, nullptr, nullptr);
}

void QOR3DFaceGP::GetVerticesReadOnly(int* allocated, const float** vertices, int* vertexFloats) const {
  *allocated = 0;
  *vertices = _vertexBuffer ? _vertexBuffer->GetVerticesReadOnly() : nullptr;
  *vertexFloats = _vertexBuffer ? 3 * static_cast<int>(_vertexBuffer->GetNumberOfVertices()) : 0;
}
void QOR3DFaceGP::GetUVReadOnly(int* allocated, const float** uv, int* uvFloats) const {
  *allocated = 0;
  *uv = _vertexBuffer ? _vertexBuffer->GetUVReadOnly() : nullptr;
  *uvFloats = _vertexBuffer ? 2 * static_cast<int>(_vertexBuffer->GetNumberOfUV()) : 0;
}
// Answers from _allocMode alone, as do the next two, and not from the buffer: a default face stays
// at 0 even after SetVertexBuffer gives it positions.
int QOR3DFaceGP::HasVertices() const {
  return (_allocMode & 0x03) != 0;
}
int QOR3DFaceGP::HasNormals() const {
  return (_allocMode & 0x0C) != 0;
}
int QOR3DFaceGP::HasTextures() const {
  return (_allocMode & 0x30) != 0;
}
void QOR3DFaceGP::GetTextureCoordinatesReadOnly(const float** textures, int* dimension) const {
  GetTextureCoordinatesReadOnly(textures);
  *dimension = _vertexBuffer ? static_cast<int>(_vertexBuffer->GetNumberOfTextureCoordinates()) : 0;
}
void QOR3DFaceGP::GetTextureCoordinatesReadOnly(const float** textures) const {
  *textures = _vertexBuffer ? _vertexBuffer->GetTexturesReadOnly() : nullptr;
}
unsigned QOR3DFaceGP::GetNVert() const {
  return _face ? _face->GetNVert() : 0;
}

void QOR3DFaceGP::ComputeTextureCoordinates(const QORMappingOperator& mapping) {
  ComputeTextureCoordinates(mapping, QORUnicodeString(QORVisTextureCoordinateSet::s_DefaultTCSet));
}
void QOR3DFaceGP::ComputeTextureCoordinates(const QORMappingOperator& mapping, const QORUnicodeString& set) {
  if (HasTextures() || HasVertices()) MapTextures(mapping, nullptr, set);
}
void QOR3DFaceGP::ComputeTextureCoordinates(const QORMappingOperator* mapping, QORBaseUnknown* context) {
  ComputeTextureCoordinates(mapping, context, QORUnicodeString(QORVisTextureCoordinateSet::s_DefaultTCSet));
}
void QOR3DFaceGP::ComputeTextureCoordinates(const QORMappingOperator* mapping, QORBaseUnknown* context,
                                            const QORUnicodeString& set) {
  // Narrower than the overload that takes a reference: only 0x10 counts here, so a mode of 0x20
  // passes HasTextures but does not get through.
  if (mapping && ((_allocMode & 0x10) != 0 || HasVertices())) MapTextures(*mapping, context, set);
}

void QOR3DFaceGP::MapTextures(const QORMappingOperator& mapping, QORBaseUnknown* context,
                              const QORUnicodeString& set) {
  if (!_vertexBuffer) return;
  // The face's own normal goes along because a single normal is not in the buffer. Tangents follow
  // from the texture coordinates, so they are computed after them, and the GPU copy is dropped
  // last.
  _vertexBuffer->ComputeTextures(mapping, set, context, _face ? _face->GetNormalReadOnly() : nullptr);
  _vertexBuffer->ComputeTangentBinormal(_face);
  ResetStorage();
}

bool QOR3DFaceGP::HandleHostTextures(QORHostTextures step) {
  if (!(HasTextures() || HasVertices()) || !_vertexBuffer || !_vertexBuffer->HandleHostTextures(step))
    return false;
  // Only after this step are the tangents computed anew and the GPU copy dropped; for other steps
  // the buffer's answer is simply passed on.
  if (step == QORHostTextures::ComeBack) {
    _vertexBuffer->ComputeTangentBinormal(_face);
    ResetStorage();
  }
  return true;
}

// The arrays passed to these empty methods are neither read nor taken over, so they remain the
// caller's to free.
void QOR3DFaceGP::AddTextureCoordinates(float*, int, const QORMappingOperator&) {}
void QOR3DFaceGP::RemoveTextureCoordinates(const QORMappingOperator&) {}
void QOR3DFaceGP::SetTextureCoordinates(float*, int, char) {}
void QOR3DFaceGP::SetUV(float*) {}
void QOR3DFaceGP::FlagTextureCoordinates(const QORMappingOperator&) {}
void QOR3DFaceGP::CleanUnflaggedTextureCoordinates() {}
void QOR3DFaceGP::ResetTextureCoordinatesFlag() {}
void QOR3DFaceGP::SortAndStrip() {}
