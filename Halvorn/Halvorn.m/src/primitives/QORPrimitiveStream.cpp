/*
 * Writes the graphic primitives of a rep to a stream and reads them back, with their attributes,
 * vertex buffers and the links from edges to faces. A primitive travels in a frame with its vertex
 * count, a class code and the data of its class. In a list of slots an origin byte comes first, so
 * that a repeated or shared primitive can be named instead of written again. The links follow
 * after all slots, since they name positions among them. Writer and reader must register shared
 * objects in the same order, because later references hold nothing but an index.
 */
#include "primitives/QORPrimitiveStream.h"

#include <array>
#include <bit>
#include <memory_resource>
#include <new>
#include <numeric>
#include <unordered_set>
#include <utility>
#include <vector>

#include "System/QORNewOrThrow.h"
#include "graph/QORGPSlots.h"
#include "mesh/QORLastingTextures.h"
#include "mesh/QORViz3DEdge.h"
#include "mesh/QORViz3DFace.h"
#include "mesh/QORViz3DFaceVertexBuffer.h"
#include "mesh/QORVizArrays.h"
#include "mesh/QORVizRenumbering.h"
#include "mesh/QORVizVertexBufferEditHelper.h"
#include "primitives/QOR3DAnnotationTextGP.h"
#include "primitives/QOR3DArcEllipseGP.h"
#include "primitives/QOR3DArrowGP.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFixedArrowGP.h"
#include "primitives/QOR3DFixedPlanGP.h"
#include "primitives/QOR3DImagePixelGP.h"
#include "primitives/QOR3DIndexedLineGP.h"
#include "primitives/QOR3DLightSourceGP.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QOR3DMarkerGP.h"
#include "primitives/QOR3DPlanarFaceGP.h"
#include "primitives/QOR3DReferencePlaneGP.h"
#include "primitives/QOR3DVolumeGP.h"
#include "primitives/QORFreeTypeTextGP.h"
#include "shapes/QOR3DCurvedPipeGP.h"
#include "shapes/QOR3DCylinderGP.h"
#include "stream/QORStreamer.h"
#include "stream/QmvCharges.h"
#include "twod/QOR2DAnnotationTextGP.h"
#include "twod/QOR2DArcEllipseGP.h"
#include "twod/QOR2DFixedArrowGP.h"
#include "twod/QOR2DGPTags.h"
#include "twod/QOR2DGeometricTextGP.h"
#include "twod/QOR2DImagePixelGP.h"
#include "twod/QOR2DLineGP.h"
#include "twod/QOR2DMarkerGP.h"
#include "twod/QOR2DNurbsGP.h"
#include "twod/QOR2DPolyBezierGP.h"
#include "twod/QOR2DPolyPolygonGP.h"
#include "twod/QOR2DPolygonGP.h"
#include "twod/QOR2DQuadStripGP.h"
#include "twod/QOR2DRectangleGP.h"
#include "twod/QOR2DSymbolGP.h"

namespace {

// How a slot names its primitive.
enum Origin : unsigned char {
  Own,       // it follows
  Shared,    // it follows, and other reps name it as a shared object
  OtherRep,  // index of a shared object
  SameRep    // position of an earlier slot
};

// KnownBuffer is followed by the index of a registered buffer, OwnBuffer and SharedBuffer by data
// of the buffer itself. The values go into files, so their order must stay.
enum BufferOrigin : unsigned char { NoBuffer, OwnBuffer, KnownBuffer, SharedBuffer };

// Takes the place of the class code when a primitive writes nothing. It must stay without an entry
// in the table of creations, so that Read makes an empty face of it.
constexpr unsigned char NothingInIt = 255;

using Creation = QORGraphicPrimitive* (*)();
template <class GP>
QORGraphicPrimitive* Create() {
  return new GP;
}

// Codes without an entry stay null; Read and WriteRecord test for that.
constexpr std::array<Creation, 256> GetCreations() {
  std::array<Creation, 256> creations{};
  // Two with one code don't compile.
  const auto add = [&](int code, Creation creation) {
    // A throw reached during constant evaluation is an error, and so is an index beyond the 256
    // entries.
    if (std::exchange(creations[code], creation)) throw code;
  };
  // Each code must be the byte that the class's own Stream writes first, as Read picks the entry
  // by it.
  add(80, Create<QOR3DFaceGP>);
  add(81, Create<QOR3DPlanarFaceGP>);
  add(82, Create<QOR3DLineGP>);
  add(83, Create<QOR3DPolylineGP>);
  add(84, Create<QOR3DMarkerGP>);
  add(85, Create<QOR3DFixedArrowGP>);
  add(86, Create<QOR3DFixedPlanGP>);
  add(87, Create<QOR3DCylinderGP>);
  add(88, Create<QOR3DCurvedPipeGP>);
  add(89, Create<QOR3DAnnotationTextGP>);
  add(96, Create<QOR3DEdgeGP>);
  add(119, Create<QOR3DArrowGP>);
  add(134, Create<QOR3DInternalSmoothEdgeGP>);
  add(QOR3DLightSourceGP::Tag, Create<QOR3DLightSourceGP>);
  add(QOR3DArcEllipseGP::Tag, Create<QOR3DArcEllipseGP>);
  add(QOR3DArcCircleGP::Tag, Create<QOR3DArcCircleGP>);
  add(QOR3DReferencePlaneGP::Tag, Create<QOR3DReferencePlaneGP>);
  add(160, Create<QOR3DImagePixelGP>);
  add(162, Create<QOR3DEdgeGPWithCrvParams>);
  add(QORFreeTypeTextGP::Tag, Create<QORFreeTypeTextGP>);
  add(QOR3DVolumeGP::Tag, Create<QOR3DVolumeGP>);
  add(200, Create<QOR3DEdgeGPHighCurvatureStep>);
  add(QOR2DLineTag, Create<QOR2DLineGP>);
  add(QOR2DLineGeometryTag, Create<QOR2DLineGeometryGP>);
  add(QOR2DMarkerTag, Create<QOR2DMarkerGP>);
  add(QOR2DRectangleTag, Create<QOR2DRectangleGP>);
  add(QOR2DPolygonTag, Create<QOR2DPolygonGP>);
  add(QOR2DQuadStripTag, Create<QOR2DQuadStripGP>);
  add(QOR2DArcEllipseTag, Create<QOR2DArcEllipseGP>);
  add(QOR2DArcCircleTag, Create<QOR2DArcCircleGP>);
  add(QOR2DAnnotationTextTag, Create<QOR2DAnnotationTextGP>);
  add(QOR2DTextTag, Create<QOR2DTextGP>);
  add(QOR2DFixedArrowTag, Create<QOR2DFixedArrowGP>);
  add(QOR2DImagePixelTag, Create<QOR2DImagePixelGP>);
  add(QOR2DSymbolTag, Create<QOR2DSymbolGP>);
  add(QOR2DNurbsTag, Create<QOR2DNurbsGP>);
  add(QOR2DPolyBezierTag, Create<QOR2DPolyBezierGP>);
  add(QOR2DPolyPolygonTag, Create<QOR2DPolyPolygonGP>);
  add(181, Create<QOR2DGeometricTextGP>);
  return creations;
}
constexpr std::array<Creation, 256> creations = GetCreations();

// Gives null for a null primitive as well as for one of another kind, so callers can test and cast
// in one step.
template <class GP>
GP* As(QORGraphicPrimitive* gp) {
  return gp && gp->GetMetaObject()->IsAKindOf(GP::MetaObject()) ? static_cast<GP*>(gp) : nullptr;
}

// For primitives that are neither faces nor edges this is null, and Write then records 0 vertices.
const QORVizVertexBuffer* GetVertexBuffer(QORGraphicPrimitive& gp) {
  if (const auto* const face = As<QOR3DBoundingGP>(&gp)) return face->GetVertexBuffer();
  const auto* const edge = As<QOR3DEdgeGP>(&gp);
  return edge ? edge->GetVertexBuffer() : nullptr;
}

// An edge with indices.
QOR3DEdgeGP* AsEdge(QORGraphicPrimitive* gp) {
  // An edge without indices writes no data and is read back as an empty face, so it gets no links
  // either. Writer and reader both ask this method, which keeps them agreed on how many links
  // follow the slots.
  auto* const edge = As<QOR3DEdgeGP>(gp);
  int owned;
  return edge && edge->GetVizPrimitive(owned) ? edge : nullptr;
}

// For the lists that are needed while one rep is streamed. Most reps have so few primitives that the heap
// would cost more than they do.
class Scratch : public std::pmr::monotonic_buffer_resource {
 public:
  // Lists take memory from the room first and from the heap once it is used up. Nothing is given
  // back before the Scratch itself goes, so it must be declared before the lists that use it.
  Scratch() : monotonic_buffer_resource(_room, sizeof _room) {}

 private:
  alignas(void*) char _room[2048];
};

// The first slot of each primitive of a rep.
class Places {
 public:
  // A hash table of slot positions, with -1 for free entries. It has at least twice as many
  // entries as there are slots, and a power of two so that a mask can wrap the index: 5 slots give
  // bit_ceil(10) = 16. No slots give one free entry, so that a search still ends.
  Places(std::span<const QORGPSlot> slots, Scratch& scratch)
      : _slots(slots), _table(std::bit_ceil(2 * slots.size()), -1, &scratch) {
    int next = 0;
    for (const QORGPSlot& slot : slots) {
      int& place = Entry(slot.gp);
      // A primitive that occurs again keeps its first position: slots A, B, A leave A at 0.
      if (place < 0) place = next;
      ++next;
    }
  }
  // -1 for a primitive of another rep.
  int Find(const QORGraphicPrimitive* gp) { return gp ? Entry(gp) : -1; }

 private:
  // Returns the entry of the primitive or, if it has none, the free one where it would go. The
  // search goes on to the next entry on a collision and ends because at least half of the table is
  // free.
  int& Entry(const QORGraphicPrimitive* gp) {
    // Drops the low four bits, which are mostly alike for heap blocks, and takes the upper half of
    // the product so that neighbouring addresses spread.
    size_t i = reinterpret_cast<size_t>(gp) / 16 * 0x9E3779B97F4A7C15u >> 32;
    for (;; ++i) {
      int& place = _table[i & (_table.size() - 1)];
      if (place < 0 || _slots[place].gp == gp) return place;
    }
  }

  std::span<const QORGPSlot> _slots;
  std::pmr::vector<int> _table;
};

// Positions of the two faces of an edge among the slots, -1 for a face that is missing or belongs
// to another rep.
struct Link {
  int faces[2];
};

// An edge that lies without the face it belongs to becomes a line.
void WriteAsLine(QORStreamer& streamer, const QOR3DEdgeGP& edge) {
  QOR3DBoundingGP *face1, *face2;
  const float* positions;
  const int* indices;
  int count, owned;
  // Asked before any position is read, since the indices may lie beyond the vertices. Such an edge
  // becomes a line without points.
  const bool isReadable = QORPrimitiveStream::Fits(*edge.GetVizPrimitive(owned), edge.GetVertexBuffer());
  if (!isReadable) QORPrimitiveStream::ReportMissingVertices(streamer, edge.IsA());
  edge.GetReadOnly(&face1, &face2, &positions, &indices, &count);
  std::vector<float> points;
  // The indices count floats, not vertices: index 6 takes floats 6 to 8, which is the third point.
  for (int i = 0; isReadable && positions && i < count; ++i)
    points.insert(points.end(), positions + indices[i], positions + indices[i] + 3);
  constexpr int Open = 1;
  QOR3DLineGP* const line = new QOR3DLineGP(points.data(), static_cast<int>(points.size() / 3), 0, Open);
  line->SetZRWId(edge.GetZRWId());
  QORPrimitiveStream::Write(streamer, *line);
  line->Release();
}

// A single normal is that of all vertices. Otherwise faces that lack one are drawn without any.
QORVizVertexBuffer* CopyAsDrawn(const QORVizVertexBuffer& buffer) {
  // Lists each vertex in order, so that the copy keeps the numbering the faces rely on.
  std::vector<unsigned> all(buffer.GetNumberOfVertices());
  std::iota(all.begin(), all.end(), 0);
  const bool isUniform = buffer.GetNumberOfNormals() == 1 && buffer.GetNormalsReadOnly();
  // Asks for one normal per vertex if a single one stands for all, and for none otherwise.
  QORVizVertexBuffer* const copy =
      QORVizRenumbering::CopyVertices(buffer, all, isUniform ? buffer.GetNumberOfVertices() : 0);
  if (!copy) throw std::bad_alloc();
  QORVizVertexBufferEditHelper edit;
  if (!isUniform || FAILED(edit.Reset(copy, nullptr))) return copy;
  // Repeats the single normal at offsets 0, 3, 6 and so on. The size_t keeps the product from
  // wrapping at 32 bits.
  for (unsigned i = 0; i < edit.GetNumberOfNormals(); ++i)
    std::copy_n(buffer.GetNormalsReadOnly(), 3, edit.GetNormals() + size_t{3} * i);
  return copy;
}

// The code of the class, and what the class writes.
void WriteRecord(QORStreamer& streamer, QORGraphicPrimitive& gp) {
  // Tells afterwards whether the class wrote anything, and where its code lies.
  const int start = streamer.GetCurrentPosition();
  // The qualified call passes by the override, so a line that holds arrays is written in the form
  // of its base class. An edge without indices is not streamed at all.
  if (auto* const line = As<QOR3DIndexedLineGPVBO>(&gp); line && line->HasArrays())
    line->QOR3DIndexedLineGP::Stream(streamer, 1);
  else if (!As<QOR3DEdgeGP>(&gp) || AsEdge(&gp))
    gp.Stream(streamer, 1);
  if (streamer.GetCurrentPosition() == start) streamer.WriteUChar(NothingInIt);
  // After a failure the byte at the start may not be there.
  if (streamer.IsCorrupted()) return;
  // Faces and edges write nothing when they hold nothing.
  const auto code = static_cast<unsigned char>(streamer.GetBuffer()[start]);
  // Read makes an empty face of a code it has no entry for. That loses nothing of an empty face or
  // edge, so only other classes are reported.
  if (!creations[code] && !As<QOR3DFaceGP>(&gp) && !As<QOR3DEdgeGP>(&gp))
    streamer.ReportLoss("Files can't hold this primitive: an empty face takes its place", gp.IsA());
}

}  // namespace

void QORPrimitiveStream::Write(QORStreamer& streamer, QORGraphicPrimitive& gp) {
  const QORVizVertexBuffer* const buffer = GetVertexBuffer(gp);
  const unsigned vertexCount = buffer ? buffer->GetNumberOfVertices() : 0;
  streamer.Charge(QmvCharges::Primitive);
  // The frame encloses the count and the record, so that a reader can leave a record whose class
  // it can't create.
  const int frame = streamer.BeginFrame();
  streamer.WriteUInt(vertexCount);
  // The class finds the count in the streamer while it writes. Read sets the same count before
  // UnStream.
  streamer.SetNumberOfVertices(static_cast<int>(vertexCount));
  WriteRecord(streamer, gp);
  streamer.SetNumberOfVertices(0);
  streamer.EndFrame(frame);
}

QORGraphicPrimitive* QORPrimitiveStream::Read(QORStreamer& streamer) {
  streamer.Charge(QmvCharges::Primitive);
  QORStreamer::Frame frame;
  streamer.EnterFrame(frame);
  unsigned vertexCount;
  unsigned char code;
  streamer.ReadUInt(vertexCount);
  streamer.ReadUChar(code);
  QORGraphicPrimitive* const gp = creations[code] ? creations[code]() : new QOR3DFaceGP;
  // Creation can yield null instead of throwing where a class has a noexcept operator new.
  if (!gp) throw std::bad_alloc();
  if (creations[code]) {
    streamer.SetNumberOfVertices(static_cast<int>(vertexCount));
    gp->UnStream(streamer);
    streamer.SetNumberOfVertices(0);
    // A class must use up its frame to the last byte; a remainder means that the data and its
    // reader don't match. Unknown codes are exempt, as their data isn't read.
    if (streamer.GetRemaining() != 0) streamer.SetCorrupted();
  }
  streamer.LeaveFrame(frame);
  return gp;
}

void QORPrimitiveStream::WriteOptional(QORStreamer& streamer, QORGraphicPrimitive* gp) {
  streamer.WriteBoolean(gp != nullptr);
  if (gp) Write(streamer, *gp);
}

QORGraphicPrimitive* QORPrimitiveStream::ReadOptional(QORStreamer& streamer, const QORMetaClass* meta) {
  if (!streamer.ReadBoolean()) return nullptr;
  QORGraphicPrimitive* const gp = Read(streamer);
  // The caller gets the reference that Read created. A primitive of the wrong kind is released
  // below.
  if (gp->GetMetaObject()->IsAKindOf(meta)) return gp;
  // An empty face is also what Read makes of a code it doesn't know, so a plain face counts as
  // nothing here. Another wrong kind means that the stream is corrupted.
  if (gp->GetMetaObject() != QOR3DFaceGP::MetaObject()) streamer.SetCorrupted();
  gp->Release();
  return nullptr;
}

// Works in two passes: the first collects the edges and counts the references their faces get from
// them, the second writes the slots. The links of the edges that were written as such come last.
void QORPrimitiveStream::Write(QORStreamer& streamer, std::span<const QORGPSlot> slots) {
  const int count = static_cast<int>(slots.size());
  streamer.WriteUInt(static_cast<unsigned>(count));
  Scratch scratch;
  Places places(slots, scratch);
  // What other reps hold has more references than those of this one and its edges.
  std::pmr::vector<uint32_t> references(slots.size(), 1, &scratch);
  std::pmr::vector<Link> links(&scratch);
  for (int i = 0; i < count; ++i) {
    const auto* const edge = AsEdge(slots[i].gp);
    // A repeated edge holds its faces only once, so only its first slot counts.
    if (!edge || places.Find(slots[i].gp) != i) continue;
    QOR3DBoundingGP* faces[2];
    edge->GetBoundingGPs(&faces[0], &faces[1]);
    Link& link = links.emplace_back(Link{{places.Find(faces[0]), places.Find(faces[1])}});
    for (const int face : link.faces) {
      // A face with two edges in this rep comes to 1 + 2 = 3; a fourth reference shows that
      // something else holds it.
      if (face >= 0) ++references[face];
    }
  }

  auto link = links.begin();
  std::pmr::vector<Link> written(&scratch);
  for (int i = 0; i < count; ++i) {
    QORGraphicPrimitive& gp = *slots[i].gp;
    const int first = places.Find(&gp);
    const auto* const edge = first == i ? AsEdge(&gp) : nullptr;
    // Moves on at the first slot of each edge, whichever branch follows, to stay in step with the
    // first pass.
    const Link* const faces = edge ? &*link++ : nullptr;
    // Stays -1 unless the primitive has references from elsewhere; only then is it looked up among
    // the registered objects.
    int index = -1;
    if (first != i) {
      streamer.WriteUChar(SameRep);
      streamer.WriteUInt(static_cast<unsigned>(first));
    } else if (gp.GetRefCount() > references[i] && (index = streamer.FindIndex(&gp)) >= 0) {
      streamer.WriteUChar(OtherRep);
      streamer.WriteUInt(static_cast<unsigned>(index));
    } else if (edge && faces->faces[0] < 0 && edge->GetVertexBuffer()) {
      // Own even if others hold the edge, because a line takes its place and the edge isn't
      // registered. It isn't added to the written edges either, as the reader finds no edge here
      // and expects no links.
      streamer.WriteUChar(Own);
      WriteAsLine(streamer, *edge);
      streamer.ReportLoss("Files hold an edge whose face is gone from its rep as a line");
    } else {
      // Reps of arcs keep that themselves.
      if (const auto* const arc = As<QOR3DArcEllipseGP>(&gp);
          streamer.GetCurrentVersion() < QOR3DArcEllipseGP::FixedVersion && arc && arc->IsFixed())
        streamer.ReportLoss("Only files of newer versions hold arcs of fixed size");
      const bool isShared = gp.GetRefCount() > references[i];
      streamer.WriteUChar(isShared ? Shared : Own);
      // Registered before its contents are written, since Read takes the index before it reads
      // them. Objects registered within thus get the same indices on both sides.
      if (isShared) streamer.RegisterObject(&gp);
      Write(streamer, gp);
      if (edge) written.push_back(*faces);
    }
    streamer.WriteAttribute(slots[i].attributes);
  }
  for (const Link& edge : written) {
    // Shifted by one so that 0 stands for no face: positions -1 and 0 become 0 and 1.
    for (const int face : edge.faces) streamer.WriteUInt(static_cast<unsigned>(face + 1));
  }
}

void QORPrimitiveStream::Read(QORStreamer& streamer, QORGPSlots slots) {
  constexpr unsigned MinSlotSize = 10;
  unsigned count;
  streamer.ReadUInt(count);
  // Checked before the reserve below, so that a corrupted count doesn't decide how much is
  // allocated.
  if (!streamer.CheckCount(count, MinSlotSize)) return;
  Scratch scratch;
  std::pmr::vector<QORGraphicPrimitive*> places(&scratch);
  places.reserve(count);
  // In the order of reading, which is also that of the links after the slots.
  std::pmr::vector<QOR3DEdgeGP*> edges(&scratch);
  std::unordered_set<const QORGraphicPrimitive*> shared;  // the rep has one reference on each
  while (places.size() < count && !streamer.IsCorrupted()) {
    unsigned char origin;
    streamer.ReadUChar(origin);
    QORGraphicPrimitive* gp = nullptr;
    if (origin == Own || origin == Shared) {
      // Takes the index before the primitive exists; the object is entered under it once it has
      // been read.
      const int object = origin == Shared ? streamer.RegisterObject<QORGraphicPrimitive>(nullptr) : -1;
      gp = Read(streamer);
      if (object >= 0) {
        streamer.AddMultiRefObject(gp, object);
        shared.insert(gp);
      }
      // Only edges that were read here have links to follow. Repeated ones and those of other reps
      // got theirs with their first record.
      if (auto* const edge = AsEdge(gp)) edges.push_back(edge);
    } else {
      unsigned index;
      streamer.ReadUInt(index);
      // Only earlier positions are valid. A later one leaves the primitive null, which is refused
      // below.
      if (origin == SameRep && index < places.size()) gp = places[index];
      if (origin == OtherRep) {
        gp = streamer.GetMultiRefObject<QORGraphicPrimitive>(static_cast<int>(index));
        // A primitive that was just read brings its reference along, but one of another rep needs
        // a new one. The set sees to it that this happens once, however many slots name it.
        if (gp && shared.insert(gp).second) gp->AddRef();
      }
    }
    QORGraphicAttributeSet attributes;
    streamer.ReadAttribute(attributes);
    const QORGraphicAttributeSet* const own = &attributes;
    // An unknown origin ends here too, as it leaves the primitive null.
    if (!gp || !slots.Add(&gp, &own, 1)) return streamer.SetCorrupted();
    places.push_back(gp);
  }
  for (QOR3DEdgeGP* const edge : edges) {
    if (streamer.IsCorrupted()) return;
    QOR3DBoundingGP* faces[2] = {};
    for (QOR3DBoundingGP*& face : faces) {
      unsigned place;
      streamer.ReadUInt(place);
      if (place == 0) continue;
      // Place 1 is the first slot. A place beyond the slots, or one that holds no face, is
      // refused.
      face = place <= count ? As<QOR3DBoundingGP>(places[place - 1]) : nullptr;
      if (!face) streamer.SetCorrupted();
    }
    // The vertices are those of the first face.
    int owned;
    // Checked before the edge is tied to the face, as its indices come from the stream and could
    // reach beyond the vertices.
    if (faces[0] && !Fits(*edge->GetVizPrimitive(owned), faces[0]->GetVertexBuffer()))
      streamer.SetCorrupted();
    if (streamer.IsCorrupted()) return;
    edge->SetBoundingGPs(faces[0], faces[1]);
  }
}

bool QORPrimitiveStream::Write(QORStreamer& streamer, QORVizVertexBuffer* buffer, Vertices vertices) {
  // A buffer with a single reference has no other holder, so it is neither looked up nor
  // registered.
  const bool isShared = buffer && buffer->GetRefCount() > 1;
  const int index = isShared ? streamer.FindIndex(buffer) : -1;
  streamer.WriteUChar(!buffer ? NoBuffer : index >= 0 ? KnownBuffer : isShared ? SharedBuffer : OwnBuffer);
  if (index >= 0) streamer.WriteUInt(static_cast<unsigned>(index));
  if (!buffer || index >= 0) return false;
  if (isShared) streamer.RegisterObject(buffer);
  // With the header alone, the vertices are left to the caller, who learns from the result that
  // the buffer was begun here and not just named or left out.
  vertices == Whole ? buffer->Stream(streamer) : buffer->PartStreamHeader(streamer);
  return true;
}

bool QORPrimitiveStream::Read(QORStreamer& streamer, QORVizVertexBuffer*& buffer, Vertices vertices) {
  unsigned char origin;
  streamer.ReadUChar(origin);
  buffer = nullptr;
  if (origin == NoBuffer) return false;
  if (origin == KnownBuffer) {
    unsigned index;
    streamer.ReadUInt(index);
    buffer = streamer.GetMultiRefObject<QORVizVertexBuffer>(static_cast<int>(index));
    // The new holder gets a reference of its own. An index without a buffer marks the stream as
    // corrupted and leaves null.
    buffer ? static_cast<void>(buffer->AddRef()) : streamer.SetCorrupted();
    return false;
  }
  buffer = QORNewOrThrow<QORViz3DFaceMutableVertexBuffer>();
  // Registered before its contents are read, in the same order as in Write.
  if (origin == SharedBuffer) streamer.RegisterObject(buffer);
  vertices == Whole ? buffer->UnStream(streamer) : buffer->PartUnStreamHeader(streamer);
  return true;
}

bool QORPrimitiveStream::Fits(const QORViz3DFace& face, const QORVizVertexBuffer* buffer) {
  // An empty face fits even without a buffer, and its highest index isn't asked for.
  if (face.GetNVert() == 0) return true;
  if (!buffer) return false;
  const unsigned last = face.GetMaxIndex(), normalCount = buffer->GetNumberOfNormals();
  // Normals must be absent, reach the highest index or give way to one of the face itself. With a
  // highest index of 7 and 8 vertices, 8 normals fit, but a single one fits only if the face has
  // its own.
  return last < buffer->GetNumberOfVertices() &&
         (normalCount == 0 || last < normalCount || face.GetNormalReadOnly());
}

// Leaves the normals out of account, unlike Fits. ReplaceNormals finds by the difference the faces
// that lack only normals.
bool QORPrimitiveStream::LiesIn(const QORViz3DFace& face, const QORVizVertexBuffer* buffer) {
  return face.GetNVert() == 0 || (buffer && face.GetMaxIndex() < buffer->GetNumberOfVertices());
}

bool QORPrimitiveStream::Fits(const QORViz3DEdge& edge, const QORVizVertexBuffer* buffer) {
  const void* indices;
  unsigned count, type;
  edge.GetReadOnly(indices, count, type, 0);
  if (count == 0) return true;
  // Indices of an edge that isn't packed count floats: a highest one of 21 means vertex 21 / 3 = 7
  // and needs 8 vertices. Those of a packed edge count vertices.
  return buffer &&
         QORVizIndices::Max(indices, type, count) / (edge.IsPacked() ? 1 : 3) < buffer->GetNumberOfVertices();
}

void QORPrimitiveStream::ReportMissingVertices(QORStreamer& streamer, const char* className) {
  streamer.ReportLoss("A primitive whose indices lie beyond its vertices is written as an empty one",
                      className);
}

QORHolder<QORVizVertexBuffer> QORPrimitiveStream::ReplaceNormals(QORStreamer& streamer,
                                                                 const QORViz3DFace& face,
                                                                 const QORVizVertexBuffer& buffer) {
  // Null means that the buffer can stay as it is, or that the indices lie beyond the vertices,
  // which other normals wouldn't change.
  if (Fits(face, &buffer) || !LiesIn(face, &buffer)) return nullptr;
  QORLastingTextures(buffer).ReportOthers(streamer);
  return QORHold(streamer.GetSubstitute(buffer, [&] { return CopyAsDrawn(buffer); }));
}
