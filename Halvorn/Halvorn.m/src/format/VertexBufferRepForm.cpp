#include "format/VertexBufferRepForm.h"

#include <new>
#include <vector>

#include "base/QORVizMetaClass.h"
#include "format/QORStreamer.h"
#include "mesh/QORViz3DEdge.h"
#include "mesh/QORViz3DFace.h"
#include "mesh/QORViz3DFaceVertexBuffer.h"
#include "mesh/QORVizArrays.h"
#include "mesh/QORVizVertexBufferRep.h"

namespace {

// What stands for the vertices, as for faces.
enum BufferOrigin : unsigned char { NoBuffer, OwnBuffer, KnownBuffer, SharedBuffer };

unsigned CountVertices(const QORVizVertexBuffer* buffer) {
  return buffer ? buffer->GetNumberOfVertices() : 0;
}

// Whether the indices lie in the vertex buffer.
bool Fits(QORVizPrimitive* primitive, unsigned vertexCount) {
  if (!primitive) return true;
  if (primitive->IsAKindOf(QORVizMetaFace)) {
    const auto& face = static_cast<QORViz3DFace&>(*primitive);
    return face.GetNVert() == 0 || face.GetMaxIndex() < vertexCount;
  }
  if (!primitive->IsAKindOf(QORVizMetaEdge)) return true;
  const auto& edge = static_cast<QORViz3DEdge&>(*primitive);
  const void* indices;
  unsigned count, type;
  edge.GetReadOnly(indices, count, type, 0);
  return count == 0 || QORVizIndices::Max(indices, type, count) / (edge.IsPacked() ? 1 : 3) < vertexCount;
}

bool AllFit(const QORVizVertexBufferRep& rep) {
  const unsigned vertexCount = CountVertices(rep.GetVertexBuffer());
  for (unsigned level = 0; level < rep.NumberOfLODs(); ++level) {
    if (!Fits(rep.LODFace(level), vertexCount)) return false;
  }
  for (unsigned i = 0; i < rep.GetNbSets(); ++i) {
    QORVizPrimitiveSet* const set = rep.GetSet(i);
    for (unsigned k = 0; set && k < set->GetNumberOfPrimitives(); ++k) {
      if (!Fits(set->GetPrimitive(k), vertexCount)) return false;
    }
  }
  return true;
}

}  // namespace

const char* VertexBufferRepForm::GetExtendedClass() const {
  return QORVizVertexBufferRep::ClassName();
}

void VertexBufferRepForm::Stream(QORStreamer& streamer) {
  auto& rep = static_cast<QORVizVertexBufferRep&>(*static_cast<QORBaseUnknown*>(GetImpl()));
  rep.Stream(streamer, 0);
  streamer.WriteFloat(rep.GetSag());
  streamer.WriteInt(rep.GetScale());

  QORVizVertexBuffer* const buffer = rep.GetVertexBuffer();
  const bool isShared = buffer && buffer->GetRefCount() > 1;
  const int index = isShared ? streamer.FindIndex(buffer) : -1;
  streamer.WriteUChar(!buffer ? NoBuffer : index >= 0 ? KnownBuffer : isShared ? SharedBuffer : OwnBuffer);
  if (index >= 0) {
    streamer.WriteUInt(static_cast<unsigned>(index));
  } else if (buffer) {
    if (isShared) streamer.RegisterObject(buffer);
    buffer->PartStreamHeader(streamer);
  }

  streamer.WriteUChar(static_cast<unsigned char>(rep.NumberOfLODs()));
  for (unsigned level = 0; level < rep.NumberOfLODs(); ++level) streamer.WriteFloat(rep.LODSag(level));
  const float all = -1;
  float maxSag = 0;
  unsigned first = index >= 0 ? buffer->GetNumberOfVertices() : 0;
  streamer.SetNumberOfVertices(static_cast<int>(CountVertices(buffer)));
  rep.StreamLODLevel(streamer, 0, &all, maxSag, first);
  rep.StreamFaces(streamer, first);
  rep.StreamOtherSets(streamer, true, true, true);
  QORVizPrimitiveSet* const others = rep.GetSet(QORVizOtherGeom);
  streamer.WriteUChar(others != nullptr);
  if (others) QORVizVertexBufferRep::WriteSet(streamer, *others, true);
  streamer.SetNumberOfVertices(0);
}

void VertexBufferRepForm::UnStream(QORStreamer& streamer, void** object) const {
  QORVizVertexBufferRep* const rep = QORVizVertexBufferRep::CreateRep();
  if (!rep) throw std::bad_alloc();
  *object = static_cast<QORRep*>(rep);
  rep->UnStream(streamer);
  float sag;
  int scale;
  streamer.ReadFloat(sag);
  streamer.ReadInt(scale);
  rep->SetSag(sag);
  rep->SetScale(static_cast<QORZRWScaleCategory>(scale));

  unsigned char origin, levelCount;
  unsigned vertexOffset = 0;
  streamer.ReadUChar(origin);
  if (origin == KnownBuffer) {
    unsigned index;
    streamer.ReadUInt(index);
    rep->SetVertexBuffer(streamer.GetMultiRefObject<QORVizVertexBuffer>(static_cast<int>(index)));
    vertexOffset = CountVertices(rep->GetVertexBuffer());
    if (!rep->GetVertexBuffer()) streamer.SetCorrupted();
  } else if (origin != NoBuffer) {
    QORVizVertexBuffer* const buffer = new QORViz3DFaceMutableVertexBuffer;
    rep->SetVertexBuffer(buffer);
    buffer->Release();
    if (origin == SharedBuffer) streamer.RegisterObject(buffer);
    buffer->PartUnStreamHeader(streamer);
  }

  streamer.ReadUChar(levelCount);
  std::vector<float> sags(levelCount);
  streamer.ReadFloat(sags.data(), levelCount);
  if (levelCount != 0) rep->SetLevels(sags);
  if (!streamer.IsCorrupted()) ReadPieces(streamer, *rep, vertexOffset);
}

void VertexBufferRepForm::ReadPieces(QORStreamer& streamer, QORVizVertexBufferRep& rep,
                                     unsigned vertexOffset) {
  unsigned normalOffset = 0, vertexCount, normalCount;
  streamer.SetNumberOfVertices(static_cast<int>(CountVertices(rep.GetVertexBuffer())));
  QORVizVertexBuffer::ReadNumberOfVerticesToUnstream(streamer, vertexCount, normalCount);
  rep.UnStreamLODLevel(streamer, 0, vertexOffset, normalOffset, vertexCount, normalCount);
  if (rep.GetVertexBuffer())
    QORVizVertexBuffer::ReadNumberOfVerticesToUnstream(streamer, vertexCount, normalCount);
  rep.UnStreamFaces(streamer, vertexOffset, normalOffset, vertexCount, normalCount);
  rep.UnStreamOtherSets(streamer);
  unsigned char hasOthers;
  streamer.ReadUChar(hasOthers);
  if (hasOthers) rep.AddSet(QORVizVertexBufferRep::ReadSet(streamer).release());
  streamer.SetNumberOfVertices(0);
  if (vertexOffset != CountVertices(rep.GetVertexBuffer()) || !AllFit(rep)) streamer.SetCorrupted();
}
