/*
 * Carries vertex-buffer reps and their proxies to the stream and back. Write first tells the
 * streamer which primitives no reader would accept, then puts out the settings, the header of the
 * shared buffer, the sags of the levels, the pieces, and last the buffers of single faces. Read
 * takes the same order, lets a derived record finish, and only then holds the indices against the
 * vertices. FindUnreadable serves both sides: what Write reports as a loss, Read takes as a sign
 * of a corrupted stream.
 */
#include "format/VertexBufferRepForm.h"

#include <algorithm>
#include <limits>
#include <new>
#include <vector>

#include "base/QORVizMetaClass.h"
#include "mesh/QORViz3DEdge.h"
#include "mesh/QORViz3DFace.h"
#include "mesh/QORVizIndexed3DMarker.h"
#include "mesh/QORVizVertexBuffer.h"
#include "mesh/QORVizVertexBufferRep.h"
#include "primitives/QORPrimitiveStream.h"
#include "stream/QORQMVSetting.h"
#include "stream/QORStreamer.h"
#include "surfacic/QORVizSurfacicRepProxy.h"

namespace {

unsigned CountVertices(const QORVizVertexBuffer* buffer) {
  return buffer ? buffer->GetNumberOfVertices() : 0;
}

bool DoesWithout(const QORStreamer& streamer, QORQMVSetting::Flag flag) {
  return streamer.GetQMVSettings() && streamer.GetQMVSettings()->Has(flag);
}

QORViz3DFace* AsFace(QORVizPrimitive* primitive) {
  return primitive && primitive->IsAKindOf(QORVizMetaFace) ? static_cast<QORViz3DFace*>(primitive) : nullptr;
}

// Those of the face set and of the first levels; gaps are null.
std::vector<QORViz3DFace*> GetFaces(const QORVizVertexBufferRep& rep, unsigned levelCount) {
  // The place in this list is the number that stands before a face's own buffer in the stream.
  // With 5 faces in the set and 2 levels, the second level is 6. Leaving out the gaps would shift
  // the numbers behind them, and so would another levelCount when reading.
  std::vector<QORViz3DFace*> faces;
  const QORVizPrimitiveSet* const set = rep.GetSet(QORVizFace);
  for (unsigned i = 0; set && i < set->GetNumberOfPrimitives(); ++i)
    faces.push_back(AsFace(set->GetPrimitive(i)));
  for (unsigned level = 0; level < levelCount; ++level) faces.push_back(rep.LODFace(level));
  return faces;
}

// That of the rep, unless the face has its own.
QORVizVertexBuffer* GetBuffer(const QORViz3DFace& face, const QORVizVertexBufferRep& rep) {
  return face.GetVertexBuffer() ? face.GetVertexBuffer() : rep.GetVertexBuffer();
}

// Faces and edges are held against their own buffer if they have one, markers against that of the
// rep. Other kinds of primitive pass untested.
bool HasVertices(QORVizPrimitive& primitive, const QORVizVertexBufferRep& rep) {
  if (const QORViz3DFace* const face = AsFace(&primitive))
    return QORPrimitiveStream::LiesIn(*face, GetBuffer(*face, rep));
  if (const auto* const edge = dynamic_cast<const QORViz3DEdge*>(&primitive))
    return QORPrimitiveStream::Fits(
        *edge, edge->GetVertexBuffer() ? edge->GetVertexBuffer() : rep.GetVertexBuffer());
  const auto* const marker = dynamic_cast<const QORVizIndexed3DMarker*>(&primitive);
  unsigned vertex = 0;
  if (marker) marker->Get(vertex, nullptr);
  return !marker || vertex < CountVertices(rep.GetVertexBuffer());
}

// What the rep must not have: indices beyond its vertices, and faces that are none.
std::vector<const QORVizPrimitive*> FindUnreadable(const QORVizVertexBufferRep& rep) {
  std::vector<const QORVizPrimitive*> found;
  // Null primitives are mere gaps and pass.
  const auto look = [&](QORVizPrimitive* primitive, bool mustBeFace) {
    if (primitive && ((mustBeFace && !AsFace(primitive)) || !HasVertices(*primitive, rep)))
      found.push_back(primitive);
  };
  for (unsigned level = 0; level < rep.NumberOfLODs(); ++level) look(rep.LODFace(level), true);
  for (unsigned i = 0; i < rep.GetNbSets(); ++i) {
    const QORVizPrimitiveSet* const set = rep.GetSet(i);
    for (unsigned k = 0; set && k < set->GetNumberOfPrimitives(); ++k)
      look(set->GetPrimitive(k), set->GetGeomType() == QORVizFace);
  }
  return found;
}

bool HaveNormals(const QORVizVertexBufferRep& rep) {
  return std::ranges::all_of(GetFaces(rep, rep.NumberOfLODs()), [&](const QORViz3DFace* face) {
    return !face || QORPrimitiveStream::Fits(*face, GetBuffer(*face, rep));
  });
}

// For faces that have one, or need one to be read.
struct OwnBuffer {
  unsigned face;
  QORVizVertexBuffer* buffer;
  // Set only when ReplaceNormals made a new buffer, which it keeps alive until Write has put it
  // out. Otherwise buffer points to one that the face has.
  QORHolder<QORVizVertexBuffer> replaced;
};

std::vector<OwnBuffer> GetOwnBuffers(QORStreamer& streamer, const QORVizVertexBufferRep& rep,
                                     unsigned levelCount) {
  std::vector<OwnBuffer> buffers;
  const std::vector<QORViz3DFace*> faces = GetFaces(rep, levelCount);
  for (unsigned i = 0; i < faces.size(); ++i) {
    QORVizVertexBuffer* const buffer = faces[i] ? GetBuffer(*faces[i], rep) : nullptr;
    // A face that gets new normals needs a buffer of its own, even if it used that of the rep
    // until now.
    auto replaced = buffer ? QORPrimitiveStream::ReplaceNormals(streamer, *faces[i], *buffer) : nullptr;
    // Braces evaluate from left to right, so get() still finds the address before the move takes
    // the ownership.
    if (replaced)
      buffers.push_back({i, replaced.get(), std::move(replaced)});
    else if (buffer && faces[i]->GetVertexBuffer())
      buffers.push_back({i, buffer, nullptr});
  }
  return buffers;
}

template <class Rep>
Rep& Create(void** object) {
  Rep* const rep = Rep::CreateRep();
  if (!rep) throw std::bad_alloc();
  *object = static_cast<QORRep*>(rep);
  return *rep;
}

}  // namespace

const char* VertexBufferRepForm::GetExtendedClass() const {
  return QORVizVertexBufferRep::ClassName();
}

void VertexBufferRepForm::Stream(QORStreamer& streamer) {
  Write(streamer, static_cast<QORVizVertexBufferRep&>(*static_cast<QORBaseUnknown*>(GetImpl())));
}

void VertexBufferRepForm::Write(QORStreamer& streamer, QORVizVertexBufferRep& rep) {
  // The streamer gets the list before the rep and its pieces are written. The reports come before
  // the move, which takes the list away.
  std::vector<const QORVizPrimitive*> unreadable = FindUnreadable(rep);
  for (const QORVizPrimitive* const primitive : unreadable)
    QORPrimitiveStream::ReportMissingVertices(streamer, primitive->VizIsA());
  streamer.SetUnreadable(std::move(unreadable));
  rep.Stream(streamer, 0);
  streamer.WriteFloat(rep.GetSag());
  streamer.WriteInt(rep.GetScale());
  const bool withVertices =
      QORPrimitiveStream::Write(streamer, rep.GetVertexBuffer(), QORPrimitiveStream::Header);

  // Without its levels a rep that has nothing else would show nothing.
  const bool withLevels = !DoesWithout(streamer, QORQMVSetting::NoLODs) || !rep.GetSet(QORVizFace);
  // What follows goes by levelCount and not by NumberOfLODs, so that sags, pieces and face numbers
  // agree when levels are left out.
  const unsigned levelCount = withLevels ? rep.NumberOfLODs() : 0;
  streamer.WriteUChar(static_cast<unsigned char>(levelCount));
  for (unsigned level = 0; level < levelCount; ++level) streamer.WriteFloat(rep.LODSag(level));

  const std::vector<OwnBuffer> ownBuffers = GetOwnBuffers(streamer, rep, levelCount);
  // The largest count among the buffers: 100 in the rep, 240 and 60 in two faces give 240. The
  // streamer has it just while the pieces are written, and Read sets it for the same span.
  unsigned vertexCount = CountVertices(rep.GetVertexBuffer());
  for (const OwnBuffer& own : ownBuffers) vertexCount = std::max(vertexCount, CountVertices(own.buffer));
  streamer.WriteUInt(vertexCount);
  streamer.SetNumberOfVertices(static_cast<int>(vertexCount));
  WritePieces(streamer, rep, levelCount, withVertices);
  streamer.SetNumberOfVertices(0);
  streamer.WriteUInt(static_cast<unsigned>(ownBuffers.size()));
  for (const OwnBuffer& own : ownBuffers) {
    streamer.WriteUInt(own.face);
    QORPrimitiveStream::Write(streamer, own.buffer, QORPrimitiveStream::Whole);
  }
}

void VertexBufferRepForm::WritePieces(QORStreamer& streamer, QORVizVertexBufferRep& rep, unsigned levelCount,
                                      bool withVertices) {
  // Minus infinity lies below any finite sag, so as a limit it holds no level back, and one call
  // covers them all.
  const float allLevels = -std::numeric_limits<float>::infinity();
  float maxSag = 0;
  // Pieces carry the vertices from first on. If they are not to be written here, starting at 100
  // of 100 leaves none.
  unsigned first = withVertices ? 0 : CountVertices(rep.GetVertexBuffer());
  if (levelCount != 0) rep.StreamLODLevel(streamer, 0, &allLevels, maxSag, first);
  rep.StreamFaces(streamer, first);
  rep.StreamOtherSets(streamer, true, true, !DoesWithout(streamer, QORQMVSetting::NoIsoparametrics));
  QORVizPrimitiveSet* const others = rep.GetSet(QORVizOtherGeom);
  streamer.WriteBoolean(others != nullptr);
  if (others) QORVizVertexBufferRep::WriteSet(streamer, *others, true);
}

void VertexBufferRepForm::UnStream(QORStreamer& streamer, void** object) const {
  Read(streamer, Create<QORVizVertexBufferRep>(object));
}

void VertexBufferRepForm::Read(QORStreamer& streamer, QORVizVertexBufferRep& rep,
                               const std::function<void()>& complete) {
  rep.UnStream(streamer);
  float sag;
  int scale;
  streamer.ReadFloat(sag);
  streamer.ReadInt(scale);
  rep.SetSag(sag);
  rep.SetScale(static_cast<QORZRWScaleCategory>(scale));
  const bool withVertices = QORPrimitiveStream::Read(streamer, rep._buffer, QORPrimitiveStream::Header);

  unsigned char levelCount;
  streamer.ReadUChar(levelCount);
  std::vector<float> sags(levelCount);
  streamer.ReadFloat(sags.data(), levelCount);
  // The levels must exist before the pieces, as ReadPieces expects a piece of levels only if
  // NumberOfLODs is not 0.
  if (levelCount != 0) rep.SetLevels(sags);

  unsigned vertexCount;
  streamer.ReadUInt(vertexCount);
  streamer.SetNumberOfVertices(static_cast<int>(vertexCount));
  if (!streamer.IsCorrupted()) ReadPieces(streamer, rep, withVertices);
  // Done after a failure, too, so that no later record meets this number.
  streamer.SetNumberOfVertices(0);
  if (streamer.IsCorrupted()) return;
  ReadOwnBuffers(streamer, GetFaces(rep, levelCount));
  if (complete && !streamer.IsCorrupted()) complete();
  // The own buffers are in place by now. Earlier, a face with more vertices than the rep would
  // have been judged by the wrong buffer.
  if (!FindUnreadable(rep).empty() || !HaveNormals(rep)) streamer.SetCorrupted();
}

void VertexBufferRepForm::ReadPieces(QORStreamer& streamer, QORVizVertexBufferRep& rep, bool withVertices) {
  const QORVizVertexBuffer* const buffer = rep.GetVertexBuffer();
  // The offsets run on from the levels to the faces, whose vertices land behind those of the
  // levels.
  unsigned vertexOffset = 0, normalOffset = 0, vertexCount = 0, normalCount = 0;
  // A buffer that another rep brought is read by other threads meanwhile.
  const auto readCounts = [&] {
    QORVizVertexBuffer::ReadNumberOfVerticesToUnstream(streamer, vertexCount, normalCount);
    // A record that doesn't bring the vertices must announce 0 of both kinds; anything else would
    // go into a buffer that others use.
    if (!withVertices && (vertexCount != 0 || normalCount != 0)) streamer.SetCorrupted();
    return !streamer.IsCorrupted();
  };
  if (rep.NumberOfLODs() != 0 && readCounts())
    rep.UnStreamLODLevel(streamer, 0, vertexOffset, normalOffset, vertexCount, normalCount);
  // The piece of levels has its counts even without a buffer, that of the faces only with one.
  if (buffer && !readCounts()) return;
  rep.UnStreamFaces(streamer, vertexOffset, normalOffset, vertexCount, normalCount);
  rep.UnStreamOtherSets(streamer);
  if (streamer.ReadBoolean()) rep.UnStreamSet(streamer, true, nullptr);
  // What the header announced must have arrived in full: of 100 vertices with 40 from the levels,
  // 60 must come from the faces, and 59 make the stream corrupted.
  if (withVertices && vertexOffset != CountVertices(buffer)) streamer.SetCorrupted();
}

void VertexBufferRepForm::ReadOwnBuffers(QORStreamer& streamer, std::span<QORViz3DFace* const> faces) {
  unsigned count;
  streamer.ReadUInt(count);
  for (; count > 0 && !streamer.IsCorrupted(); --count) {
    unsigned index;
    streamer.ReadUInt(index);
    // The last test also refuses a face that is named again after it got a buffer.
    if (index >= faces.size() || !faces[index] || faces[index]->HasVertexBuffer())
      return streamer.SetCorrupted();
    QORVizVertexBuffer* buffer;
    QORPrimitiveStream::Read(streamer, buffer, QORPrimitiveStream::Whole);
    faces[index]->ReserveVertexBufferSlot();
    faces[index]->SetVertexBuffer(buffer);
    // The face has a reference of its own by now, so the one from Read is given back.
    if (buffer) buffer->Release();
  }
}

const char* ProxyForm::GetExtendedClass() const {
  return QORVizSurfacicRepProxy::ClassName();
}

// Only the class of the new rep differs. Writing is inherited, since a proxy is a vertex-buffer
// rep, too.
void ProxyForm::UnStream(QORStreamer& streamer, void** object) const {
  Read(streamer, Create<QORVizSurfacicRepProxy>(object));
}
