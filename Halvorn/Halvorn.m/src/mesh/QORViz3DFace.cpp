/*
 * Keeps the geometry of a face in one allocated block and reads it through views that point into
 * it. NewBlock writes header and counts, ReadBlock finds the parts again, and CopyBlock joins the
 * two to copy or convert. A block is not resized: another index width or a new buffer slot takes a
 * new block, which ReplaceBlock puts in place while it carries over the reference count from the
 * header's last byte. Views and pointers taken earlier end with the old block.
 */
#include "mesh/QORViz3DFace.h"

#include <utility>

#include "System/QORError.h"
#include "adapters/VisSGAdapter.h"
#include "base/QORVizAllocator.h"
#include "base/QORVizMetaClass.h"
#include "mesh/QORVizArrays.h"
#include "mesh/QORVizFaceTree.h"
#include "mesh/QORVizVertexBuffer.h"
#include "render/QORRepRender.h"

// The block of a face holds, one right behind the other and only where there is something to hold:
//   header word, pointer to the vertex buffer, normal, the counts of triangles, strips and fans, where in the
//   block the fans' indices start (only beside strips), lengths of the strips, lengths of the fans, indices
//   of triangles, strips and fans.

namespace {

// ReadHeader fetches two bytes, so a new flag must lie below bit 16; the fourth byte counts
// references. The flag of a section is HasTriangles shifted by the section's number, which
// NewBlock and ReadBlock rely on.
enum Header : uint32_t {
  HasTriangles = 1 << 0,
  HasStrips = 1 << 1,
  HasFans = 1 << 2,
  HasNormal = 1 << 3,
  Bits8 = 1 << 4,
  Bits16 = 1 << 5,
  Packed = 1 << 6,
  Bits32 = 1 << 7,
  HasBufferSlot = 1 << 9,
};
constexpr uint32_t WidthBits[] = {Bits8, Bits16, Bits32};
constexpr size_t HeaderSize = sizeof(uint32_t);

using View = QORViz3DFaceView;

// Without the last byte, the reference count, which another thread may change meanwhile.
uint32_t ReadHeader(const uint8_t* block) {
  uint16_t header;
  std::memcpy(&header, block, sizeof header);
  return header;
}

// Without a width bit, as for the header 0 of a face with no block, the type is 32 bits.
unsigned IndexTypeOf(uint32_t header) {
  return header & Bits32 ? 2 : header & Bits8 ? 0 : header & Bits16 ? 1 : 2;
}

unsigned Float3Bytes(bool present) {
  return present ? 3 * sizeof(float) : 0;
}

// All indices lie side by side.
const void* FirstIndex(const View& view) {
  // Sections are tried in the order of the block, so the first one present has the lowest address.
  // This holds for a view of a block, not for the loose arrays that a constructor gathers.
  for (const void* indices : view.indices) {
    if (indices) return indices;
  }
  return nullptr;
}

unsigned LargestStored(const View& view) {
  return QORVizIndices::Max(FirstIndex(view), view.indexType, view.GetIndexCount());
}

// For the owner of the block that the view shows.
template <class T>
T* Writable(const T* part) {
  return const_cast<T*>(part);
}

}  // namespace

// Sizes of a block before it exists. With 8-byte pointers, ten triangles in 16 bits with a normal
// and a buffer slot take 4 + 8 + 12 + 4 = 28 bytes before the indices, then 30 * 2 = 60, together
// 88. NewBlock and ReadBlock must step over the same parts in the same order.
struct QORViz3DFace::Layout {
  unsigned count[3];
  unsigned indexCount[3];
  unsigned indexType;
  bool packed;
  bool withNormal;
  bool withVertexBuffer;
  QORVizVertexBuffer* buffer;

  // Two strips and one fan, without triangles, normal or slot, take six words after the header:
  // two counts, the fans' offset and three lengths, so the indices start at byte 28.
  size_t GetIndexOffset() const {
    return HeaderSize + (withVertexBuffer ? sizeof buffer : 0) + Float3Bytes(withNormal) +
           sizeof(uint32_t) *
               ((count[View::Triangles] != 0) + (count[View::Strips] != 0) + (count[View::Fans] != 0) +
                (count[View::Strips] && count[View::Fans]) + size_t{count[View::Strips]} + count[View::Fans]);
  }
  size_t GetBufferSize() const {
    return GetIndexOffset() +
           (size_t{indexCount[0]} + indexCount[1] + indexCount[2]) * QORVizIndices::Width(indexType);
  }
};

// Writes the header, the buffer, the counts and the fans' offset; normal, lengths and indices are
// for the caller to fill. The reference byte starts at 0, and the buffer gains a reference, which
// ReleaseBuffer gives back.
uint8_t* QORViz3DFace::NewBlock(const Layout& layout) {
  auto* const block = static_cast<uint8_t*>(QORVizAllocator::PermanentAllocate(layout.GetBufferSize()));
  if (!block) (new QORResourceError(0x20001))->Throw(__FILE__, __LINE__);

  uint32_t header = WidthBits[layout.indexType];
  if (layout.packed) header |= Packed;
  if (layout.withNormal) header |= HasNormal;
  if (layout.withVertexBuffer) header |= HasBufferSlot;
  for (int section = 0; section < 3; ++section) {
    if (layout.count[section]) header |= HasTriangles << section;
  }
  std::memcpy(block, &header, sizeof header);

  uint8_t* place = block + HeaderSize;
  if (layout.withVertexBuffer) {
    // The slot starts at byte 4, where an 8-byte pointer is misaligned, hence memcpy.
    std::memcpy(place, &layout.buffer, sizeof layout.buffer);
    place += sizeof layout.buffer;
    if (layout.buffer) layout.buffer->AddRef();
  }
  auto* word = reinterpret_cast<uint32_t*>(place + Float3Bytes(layout.withNormal));
  for (const unsigned count : layout.count) {
    if (count) *word++ = count;
  }
  if (layout.count[View::Strips] && layout.count[View::Fans]) {
    // Strips differ in length, so the offset spares a reader their sum. With indices from byte 28,
    // no triangles and strips of 5 and 6 indices in 16 bits, the fans start at 28 + 11 * 2 = 50.
    const size_t before = size_t{layout.indexCount[View::Triangles]} + layout.indexCount[View::Strips];
    *word = static_cast<uint32_t>(layout.GetIndexOffset() + before * QORVizIndices::Width(layout.indexType));
  }
  return block;
}

// False means no section, yet a block without sections still yields its width, packing and normal.
// The view points into the block and is valid no longer than that.
bool QORViz3DFace::ReadBlock(const uint8_t* block, View& view) {
  view = View();
  if (!block) return false;
  const uint32_t header = ReadHeader(block);
  view.indexType = IndexTypeOf(header);
  view.packed = (header & Packed) != 0;

  const uint8_t* place = block + HeaderSize + (header & HasBufferSlot ? sizeof(void*) : 0);
  if (header & HasNormal) view.normal = reinterpret_cast<const float*>(place);
  auto* word = reinterpret_cast<const uint32_t*>(place + Float3Bytes(header & HasNormal));
  for (int section = 0; section < 3; ++section) {
    if (header & (HasTriangles << section)) view.count[section] = *word++;
  }
  // This word exists under the same condition as in NewBlock; reading it otherwise would shift the
  // lengths and the indices.
  const uint32_t fanOffset = view.count[View::Strips] && view.count[View::Fans] ? *word++ : 0;
  for (const auto section : {View::Strips, View::Fans}) {
    if (!view.count[section]) continue;
    view.lengths[section] = word;
    word += view.count[section];
  }

  const auto* const indices = reinterpret_cast<const uint8_t*>(word);
  const size_t triangleBytes = size_t{3} * view.count[View::Triangles] * QORVizIndices::Width(view.indexType);
  if (view.count[View::Triangles]) view.indices[View::Triangles] = indices;
  if (view.count[View::Strips]) view.indices[View::Strips] = indices + triangleBytes;
  if (view.count[View::Fans]) {
    view.indices[View::Fans] = fanOffset ? block + fanOffset : indices + triangleBytes;
  }
  return (header & (HasTriangles | HasStrips | HasFans)) != 0;
}

// The source may be a view of the face's own block or of loose arrays, since sections are copied
// one by one. The new block has a reference count of 0, which the callers set.
uint8_t* QORViz3DFace::CopyBlock(const View& source, unsigned indexType, bool withVertexBuffer,
                                 QORVizVertexBuffer* buffer) {
  const Layout layout = {
      {source.count[View::Triangles], source.count[View::Strips], source.count[View::Fans]},
      {source.GetIndexCount(View::Triangles), source.GetIndexCount(View::Strips),
       source.GetIndexCount(View::Fans)},
      indexType,
      source.packed,
      source.normal != nullptr,
      withVertexBuffer,
      buffer};
  uint8_t* const block = NewBlock(layout);
  // Reading the new block back yields the places to fill, which works because NewBlock has already
  // written the counts.
  View copy;
  ReadBlock(block, copy);
  if (source.normal) std::memcpy(Writable(copy.normal), source.normal, Float3Bytes(true));
  for (int section = 0; section < 3; ++section) {
    if (!source.count[section]) continue;
    if (source.lengths[section]) {
      std::memcpy(Writable(copy.lengths[section]), source.lengths[section],
                  sizeof(unsigned) * source.count[section]);
    }
    QORVizIndices::Convert(source.indices[section], source.indexType, Writable(copy.indices[section]),
                           indexType, layout.indexCount[section]);
  }
  return block;
}

// Callers build the new block first, while the old one can still be read. That block already holds
// its reference to a shared vertex buffer, so releasing the old block's can't destroy the buffer
// in between.
void QORViz3DFace::ReplaceBlock(uint8_t* block) const {
  const uint8_t references = _block ? RefCountInData() : 0;
  ReleaseBuffer();
  _block = block;
  RefCountInData() = references;
}

void QORViz3DFace::ReleaseBuffer() const {
  QORVizFaceTree::Forget(*this);
  // The pointer lies in the block, so it is fetched before the block goes.
  QORVizVertexBuffer* const buffer = GetVertexBuffer();
  QORVizAllocator::PermanentDeallocate(std::exchange(_block, nullptr));
  if (buffer) buffer->Release();
}

// What is left is a bare header of 32-bit type. The buffer slot goes too, so SetVertexBuffer does
// nothing until a slot is made again.
void QORViz3DFace::EmptyGeometryBuffer() {
  ReplaceBlock(CopyBlock(View(), 2, false, nullptr));
}

QORViz3DFace::QORViz3DFace() : _block(CopyBlock(View(), 2, false, nullptr)) {
  RefCountInData() = 1;
}

// The new face shares the vertex buffer, if there is one, but has its own copy of the geometry and
// starts with one reference.
QORViz3DFace::QORViz3DFace(const QORViz3DFace& source) : QORVizPrimitive(source) {
  View view;
  source.GetView(view);
  _block = CopyBlock(view, view.indexType, source.HasVertexBuffer(), source.GetVertexBuffer());
  RefCountInData() = 1;
}

QORViz3DFace::QORViz3DFace(const unsigned* triangles, unsigned triangleCount, const unsigned* strips,
                           unsigned stripCount, const unsigned* stripLengths, const unsigned* fans,
                           unsigned fanCount, const unsigned* fanLengths, const float* normal,
                           unsigned char withVertexBuffer, const QORVizVertexBuffer* buffer)
    : QORViz3DFace(triangles, triangleCount, strips, stripCount, stripLengths, fans, fanCount, fanLengths, 2,
                   normal, 0, withVertexBuffer, buffer) {}

QORViz3DFace::QORViz3DFace(const void* triangles, unsigned triangleCount, const void* strips,
                           unsigned stripCount, const unsigned* stripLengths, const void* fans,
                           unsigned fanCount, const unsigned* fanLengths, unsigned indexType,
                           const float* normal, unsigned char packed, unsigned char withVertexBuffer,
                           const QORVizVertexBuffer* buffer) {
  // The view gathers the caller's arrays for CopyBlock; they stay with the caller. A buffer passed
  // without withVertexBuffer is ignored.
  View view;
  view.indices[View::Triangles] = triangles, view.count[View::Triangles] = triangleCount;
  view.indices[View::Strips] = strips, view.count[View::Strips] = stripCount;
  view.indices[View::Fans] = fans, view.count[View::Fans] = fanCount;
  view.lengths[View::Strips] = stripLengths, view.lengths[View::Fans] = fanLengths;
  view.indexType = std::min(indexType, 2u);
  view.packed = packed != 0;
  view.normal = normal;
  _block = CopyBlock(view, view.indexType, withVertexBuffer != 0, const_cast<QORVizVertexBuffer*>(buffer));
  RefCountInData() = 1;
}

QORViz3DFace::~QORViz3DFace() {
  ReleaseBuffer();
}

// Drops the old geometry and hands out pointers into the new block, null for absent parts, for the
// caller to fill. The strip and fan lengths must add up to the index counts given, as later reads
// derive the sizes from the lengths. Two triangles in 8 bits and nothing else answer 4 + 4 + 6 =
// 14 bytes.
unsigned QORViz3DFace::Allocate(unsigned triangleCount, void*& triangles, unsigned stripCount,
                                unsigned stripIndexCount, unsigned*& stripLengths, void*& strips,
                                unsigned fanCount, unsigned fanIndexCount, unsigned*& fanLengths, void*& fans,
                                unsigned char withNormal, float*& normal, unsigned indexType,
                                unsigned char packed, unsigned char, unsigned char withVertexBuffer,
                                QORVizVertexBuffer* buffer) {
  const Layout layout = {{triangleCount, stripCount, fanCount},
                         {3 * triangleCount, stripIndexCount, fanIndexCount},
                         std::min(indexType, 2u),
                         packed != 0,
                         withNormal != 0,
                         withVertexBuffer != 0,
                         buffer};
  ReplaceBlock(NewBlock(layout));
  View view;
  GetView(view);
  triangles = Writable(view.indices[View::Triangles]);
  strips = Writable(view.indices[View::Strips]);
  fans = Writable(view.indices[View::Fans]);
  stripLengths = Writable(view.lengths[View::Strips]);
  fanLengths = Writable(view.lengths[View::Fans]);
  normal = Writable(view.normal);
  return static_cast<unsigned>(layout.GetBufferSize());
}

void* QORViz3DFace::operator new(size_t size) noexcept {
  return VisSGAllocate<VisSGPrimitiveAdapter<IVisSG3DFace, QORVizPrimitive>>(size);
}
void QORViz3DFace::operator delete(void* face) {
  VisSGFree(face);
}

const QORVizMetaClass& QORViz3DFace::MetaClass() const {
  return QORVizMetaFace;
}
const char* QORViz3DFace::VizIsA() const {
  return "QORViz3DFace";
}
QORVizPrimitive* QORViz3DFace::Duplicate() {
  return new QORViz3DFace(*this);
}
unsigned char QORViz3DFace::GetStreamId() const {
  return 1;
}
IVisSGObject* QORViz3DFace::GetInterface() const {
  return VisSGInterfaceOf(this);
}
IVisSG3DFace* QORViz3DFace::GetIVisSG3DFace() const {
  return static_cast<IVisSG3DFace*>(GetInterface());
}
HRESULT QORViz3DFace::QueryInterface(const GUID& iid, void** out) {
  const bool known = iid == IID_IVisSG3DFace || iid == IID_IVisSG3DMesh || iid == IID_IVisSG3DPrimitive;
  return known ? AnswerInterface(out) : QORVizPrimitive::QueryInterface(iid, out);
}
HRESULT QORViz3DFace::GetBorderEdges(unsigned&, QORViz3DEdge**&) {
  return E_NOTIMPL;
}

unsigned QORViz3DFace::AddRef() {
  // The count lies in the block, so without one there is nothing to count.
  return _block ? Count(RefCountInData()) : 0;
}

unsigned QORViz3DFace::Release() {
  if (!_block) return 0;
  const unsigned count = Uncount(RefCountInData());
  if (count == 0) Destroy();
  return count;
}

unsigned QORViz3DFace::GetRefCount() {
  return _block ? GetCount(RefCountInData()) : 0;
}

void QORViz3DFace::Draw(QORRender& render) {
  // A face without its own buffer is drawn with the one that the render has already.
  if (QORVizVertexBuffer* const buffer = GetVertexBuffer()) render.SetCurrentVertexBuffer(buffer);
  render.DrawQORViz3DFace(this);
}

int QORViz3DFace::DetailCulling(QORRender* render) {
  const QORVizVertexBuffer* buffer = GetVertexBuffer();
  if (!buffer && render) buffer = render->GetCurrentVertexBuffer();
  const float* const vertices = buffer ? buffer->GetVerticesReadOnly() : nullptr;
  View view;
  if (!render || !vertices || !GetView(view)) return 0;
  // Only these look at single points.
  if (!render->GetMetaObject()->IsAKindOf(QORRepRender::MetaObject())) return 1;
  // Checked once for the largest index, so the loops below may read three floats at each vertex.
  if (GetMaxIndex() >= buffer->GetNumberOfVertices()) return 0;
  QORRepRender& test = static_cast<QORRepRender&>(*render);
  for (const auto section : {View::Triangles, View::Fans, View::Strips}) {
    const unsigned count = view.GetIndexCount(section);
    for (unsigned i = 0; i < count; ++i) {
      const float* const p = vertices + size_t{3} * view.At(section, i);
      if (test.IsDrawable(p[0], p[1], p[2])) return 1;
    }
  }
  // A triangle can meet the box with its three corners outside it.
  bool isMet = false;
  view.ForEachTriangle([&](size_t a, size_t b, size_t c) {
    // ForEachTriangle is not told to stop, so the remaining triangles are passed over here.
    if (isMet) return;
    float triangle[9], *corner = triangle;
    for (const size_t vertex : {a, b, c}) corner = std::copy_n(vertices + 3 * vertex, 3, corner);
    isMet = test.CheckTriangleVersusBox(triangle, nullptr, 0) != 0;
  });
  return isMet;
}

void QORViz3DFace::Empty() {
  EmptyGeometryBuffer();
  ResetDLs();
}

// Mode 3 counts the object alone, 0 the block alone, other modes both. The size is worked out anew
// from the view; packing and the buffer's address don't affect it.
unsigned QORViz3DFace::GetSizeInBytes(int mode) {
  if (mode == 3) return sizeof(QORViz3DFace);
  View view;
  GetView(view);
  const Layout layout = {
      {view.count[0], view.count[1], view.count[2]},
      {view.GetIndexCount(View::Triangles), view.GetIndexCount(View::Strips), view.GetIndexCount(View::Fans)},
      view.indexType,
      false,
      view.normal != nullptr,
      HasVertexBuffer() != 0,
      nullptr};
  return static_cast<unsigned>(layout.GetBufferSize() + (mode ? sizeof(QORViz3DFace) : 0));
}

bool QORViz3DFace::GetView(View& view) const {
  return ReadBlock(_block, view);
}

void QORViz3DFace::GetReadOnly(const void*& triangles, unsigned& triangleCount, const void*& strips,
                               unsigned& stripCount, const unsigned*& stripLengths, const void*& fans,
                               unsigned& fanCount, const unsigned*& fanLengths, unsigned& indexType,
                               int unpack) const {
  // Unpacking may replace the block, so the view is taken afterwards. The face stays unpacked,
  // although this method is const.
  if (unpack && IsPacked()) const_cast<QORViz3DFace*>(this)->Unpack();
  View view;
  GetView(view);
  triangles = view.indices[View::Triangles], triangleCount = view.count[View::Triangles];
  strips = view.indices[View::Strips], stripCount = view.count[View::Strips];
  fans = view.indices[View::Fans], fanCount = view.count[View::Fans];
  stripLengths = view.lengths[View::Strips], fanLengths = view.lengths[View::Fans];
  indexType = view.indexType;
}

void QORViz3DFace::GetReadOnly(const unsigned*& triangles, unsigned& triangleCount, const unsigned*& strips,
                               unsigned& stripCount, const unsigned*& stripLengths, const unsigned*& fans,
                               unsigned& fanCount, const unsigned*& fanLengths, const float*& normal) const {
  auto* const self = const_cast<QORViz3DFace*>(this);
  // The caller gets 32-bit float offsets whatever the face holds, by a lasting change to the face
  // itself. Both steps may replace the block, so pointers from earlier calls are lost.
  if (IsPacked()) self->Unpack();
  if (GetIndexType() != 2) self->ConvertIndicesTo(2, 0);
  View view;
  GetView(view);
  triangles = static_cast<const unsigned*>(view.indices[View::Triangles]);
  strips = static_cast<const unsigned*>(view.indices[View::Strips]);
  fans = static_cast<const unsigned*>(view.indices[View::Fans]);
  triangleCount = view.count[View::Triangles], stripCount = view.count[View::Strips];
  fanCount = view.count[View::Fans];
  stripLengths = view.lengths[View::Strips], fanLengths = view.lengths[View::Fans];
  normal = view.normal;
}

// Counts indices, not distinct vertices: two triangles with a common side give 6.
unsigned QORViz3DFace::GetNVert() const {
  View view;
  GetView(view);
  return view.GetIndexCount();
}

unsigned QORViz3DFace::GetHeader() const {
  return _block ? ReadHeader(_block) : 0;
}
unsigned QORViz3DFace::GetIndexType() const {
  return IndexTypeOf(GetHeader());
}
int QORViz3DFace::IsPacked() const {
  return (GetHeader() & Packed) != 0;
}
// Tells of the slot, which may hold null.
int QORViz3DFace::HasVertexBuffer() const {
  return (GetHeader() & HasBufferSlot) != 0;
}

QORVizVertexBuffer* QORViz3DFace::GetVertexBuffer() const {
  QORVizVertexBuffer* buffer = nullptr;
  if (HasVertexBuffer()) std::memcpy(&buffer, _block + sizeof(uint32_t), sizeof buffer);
  return buffer;
}

void QORViz3DFace::SetVertexBuffer(QORVizVertexBuffer* buffer) {
  if (!HasVertexBuffer()) return;
  QORVizVertexBuffer* const old = GetVertexBuffer();
  // Added before the old one is released, so that setting the same buffer again can't destroy it.
  if (buffer) buffer->AddRef();
  std::memcpy(_block + sizeof(uint32_t), &buffer, sizeof buffer);
  if (old) old->Release();
}

// The slot lies before the indices, so making room for it takes a new block, and pointers into the
// old one end.
void QORViz3DFace::ReserveVertexBufferSlot() {
  if (HasVertexBuffer()) return;
  View view;
  GetView(view);
  ReplaceBlock(CopyBlock(view, view.indexType, true, nullptr));
}

const float* QORViz3DFace::GetNormalReadOnly() const {
  View view;
  GetView(view);
  return view.normal;
}

unsigned QORViz3DFace::GetMaxIndex() const {
  unsigned min, max;
  GetIndicesRange(min, max);
  return max;
}
unsigned QORViz3DFace::GetMinIndex() const {
  unsigned min, max;
  GetIndicesRange(min, max);
  return min;
}

void QORViz3DFace::GetIndicesRange(unsigned& min, unsigned& max) const {
  View view;
  // Zero for both also stands for a face without indices, so callers can't tell it from one that
  // uses vertex 0 alone.
  min = max = 0;
  const unsigned count = GetView(view) ? view.GetIndexCount() : 0;
  if (count == 0) return;
  QORVizIndices::Visit(FirstIndex(view), view.indexType, [&](auto* indices) {
    unsigned smallest = indices[0], largest = indices[0];
    for (unsigned i = 1; i < count; ++i) {
      smallest = std::min<unsigned>(smallest, indices[i]);
      largest = std::max<unsigned>(largest, indices[i]);
    }
    // The range is in vertex numbers: float offsets 6 to 27 give 2 to 9.
    min = view.packed ? smallest : smallest / 3;
    max = view.packed ? largest : largest / 3;
  });
}

HRESULT QORViz3DFace::ConvertIndicesTo(unsigned indexType, int checkRange) {
  View view;
  GetView(view);
  if (indexType == view.indexType) return S_OK;
  if (indexType > 2) return E_FAIL;
  // Stored values count here, not vertex numbers: unpacked, vertex 100 is stored as 300 and needs
  // 16 bits.
  if (checkRange && QORVizIndices::NarrowestType(LargestStored(view)) > indexType) return E_FAIL;
  ReplaceBlock(CopyBlock(view, indexType, HasVertexBuffer() != 0, GetVertexBuffer()));
  return S_OK;
}

unsigned QORViz3DFace::CompressIndices() {
  View view;
  GetView(view);
  ConvertIndicesTo(QORVizIndices::NarrowestType(LargestStored(view)), 0);
  return GetIndexType();
}

void QORViz3DFace::Unpack() {
  View view;
  GetView(view);
  if (!view.packed) return;
  // Packed index 100 fits in 8 bits but its offset 300 doesn't, so widening comes before
  // multiplying.
  const unsigned type = QORVizIndices::NarrowestType(3 * LargestStored(view));
  if (type > view.indexType) {
    ConvertIndicesTo(type, 0);
    // The conversion freed the block that the view pointed into.
    GetView(view);
  }
  // One pass covers triangles, strips and fans, as their indices are adjacent.
  QORVizIndices::Multiply(Writable(FirstIndex(view)), view.indexType, view.GetIndexCount(), 3);
  // Writes one byte, so a reference count that changes meanwhile in the last byte is not
  // overwritten.
  _block[0] &= static_cast<uint8_t>(~Packed);
}

// The whole block moves, and with it the vertex buffer and its reference, so no buffer count
// changes.
void QORViz3DFace::Swap(QORViz3DFace* other) {
  if (!other || !_block || !other->_block) return;
  std::swap(_block, other->_block);
  std::swap(_block[3], other->_block[3]);  // each keeps its references
}
