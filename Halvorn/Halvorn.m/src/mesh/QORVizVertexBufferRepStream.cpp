// The pieces of a vertex-buffer rep in streams.
#include <algorithm>
#include <cstdlib>
#include <memory>
#include <new>
#include <typeinfo>

#include "System/QORHolder.h"
#include "System/QORNewOrThrow.h"
#include "mesh/QORViz3DLODFace.h"
#include "mesh/QORVizExtendedPrimitiveSetWithMaterial.h"
#include "mesh/QORVizSimplePrimitiveSet.h"
#include "mesh/QORVizVertexBuffer.h"
#include "mesh/QORVizVertexBufferRep.h"
#include "stream/QORStreamer.h"

namespace {

// First versions with tags before the sets of faces, and with isoparametric curves.
constexpr int FaceTagVersion = 2100180;
constexpr int IsoparVersion = 210042440;

// These values stand in streams as tags, so changing one would make existing streams unreadable.
enum SetTag : unsigned char { SimpleSet = 1, ExtendedSet = 2, SetWithMaterial = 3 };
// Marks a plain face as a level; QORViz3DLODFace has a tag of its own.
constexpr unsigned char FaceTag = 1;

// The vertices from one to another, if there are any.
void StreamVertices(QORStreamer& streamer, QORVizVertexBuffer* buffer, unsigned first, int64_t last) {
  // `last` is signed and wide so that -1 can say "none", as for an empty buffer. With 100
  // vertices, 40 to 150 is cut to 40 to 99.
  if (buffer && last >= first && first < buffer->GetNumberOfVertices()) {
    buffer->PartStream(streamer, first,
                       static_cast<unsigned>(std::min<int64_t>(last, buffer->GetNumberOfVertices() - 1)));
  } else {
    // Zero counts are written in place of the vertices, so the stream still says how many follow.
    QORVizVertexBuffer::WriteNumberOfVerticesToUnstream(streamer, 0, 0);
  }
}

// A buffer that others have already is left alone.
void ReadVertices(QORStreamer& streamer, QORVizVertexBuffer* buffer, unsigned& vertexOffset,
                  unsigned& normalOffset, unsigned vertexCount, unsigned normalCount) {
  if (buffer && (vertexCount != 0 || normalCount != 0))
    buffer->PartUnStream(streamer, vertexOffset, normalOffset, vertexCount, normalCount);
}

// Null for a tag that stands for nothing.
QORViz3DFace* ReadLevel(QORStreamer& streamer) {
  unsigned char tag;
  streamer.ReadUChar(tag);
  QORViz3DFace* const face = tag == FaceTag                      ? QORNewOrThrow<QORViz3DFace>()
                             : tag == QORViz3DLODFace::StreamTag ? QORNewOrThrow<QORViz3DLODFace>()
                                                                 : nullptr;
  if (face) face->UnStream(streamer);
  return face;
}

// To an array from malloc.
template <class T>
void Append(T*& array, unsigned count, const T& item) {
  // Grows by one item at a time and moves plain bytes, so T must be trivially copyable. If realloc
  // fails, the old array is still valid and still belongs to the caller.
  void* const grown = std::realloc(static_cast<void*>(array), (size_t{count} + 1) * sizeof(T));
  if (!grown) throw std::bad_alloc();
  array = static_cast<T*>(grown);
  // The count is left to the caller, which lets two arrays share one.
  array[count] = item;
}

}  // namespace

// Sets without attributes get the default ones, and readers of old versions expect some for each face.
void QORVizVertexBufferRep::WriteSet(QORStreamer& streamer, QORVizPrimitiveSet& set, bool withTag) {
  // Derived sets write themselves, except one without attributes per primitive for a reader that
  // knows no tags; that one is expanded below.
  if (typeid(set) != typeid(QORVizPrimitiveSet) && (withTag || set.WithGAS()))
    return set.Stream(streamer, withTag);
  const bool isExtended = set.WithGAS() || !withTag;
  if (withTag) streamer.WriteUChar(isExtended ? ExtendedSet : SimpleSet);
  // The qualified call bypasses the override, so that only the base part is written and the
  // attributes can follow in the form chosen here.
  set.QORVizPrimitiveSet::Stream(streamer, 0);
  const QORGraphicAttributeSet* const attributes = set.GetGraphicAttributeSet();
  // A uniform set of 5 faces gets one attribute after a tag, but 5 equal ones without it.
  for (unsigned i = 0; i < (isExtended ? set.GetNumberOfPrimitives() : 1); ++i)
    streamer.WriteAttribute(attributes ? *attributes : QORGraphicAttributeSet(0xFD040400, 255));
}

// Null if the tag is unknown; the stream is then marked as corrupted.
std::unique_ptr<QORVizPrimitiveSet> QORVizVertexBufferRep::ReadSet(QORStreamer& streamer, bool withTag) {
  // Without a tag the set is read as an extended one, which is the form WriteSet uses in that
  // case.
  unsigned char tag = ExtendedSet;
  if (withTag) streamer.ReadUChar(tag);
  std::unique_ptr<QORVizPrimitiveSet> set;
  if (tag == SimpleSet) set = std::make_unique<QORVizSimplePrimitiveSet>();
  if (tag == ExtendedSet) set = std::make_unique<QORVizExtendedPrimitiveSet>();
  if (tag == SetWithMaterial) set = std::make_unique<QORVizExtendedPrimitiveSetWithMaterial>();
  if (set) {
    set->UnStream(streamer);
  } else {
    streamer.SetCorrupted();
  }
  return set;
}

// With `data` the set is collected there and the rep stays as it is; without it, the rep takes the
// set over at once.
void QORVizVertexBufferRep::UnStreamSet(QORStreamer& streamer, bool withTag, _TemporarySwitchData* data) {
  std::unique_ptr<QORVizPrimitiveSet> set = ReadSet(streamer, withTag);
  if (!data) return AddSet(set.release());
  // Append may throw, so the set is released only after it is in the array; until then the
  // unique_ptr would delete it.
  Append(data->sets, data->setCount, set.get());
  ++data->setCount;
  set.release();
}

// Adds nothing to what the base class writes, and ignores its version argument.
void QORVizVertexBufferRep::Stream(QORStreamer& streamer, int) {
  QOR3DRep::Stream(streamer, 0);
}
void QORVizVertexBufferRep::UnStream(QORStreamer& streamer) {
  QOR3DRep::UnStream(streamer);
}

// Writes the levels of one band, preceded by their vertices, and returns how many there were.
// Thresholds have to fall from band to band. With 1.0 and 0.2, sags of 2, 0.5 and 0.1 put the
// first level into band 0 and the second into band 1, while the third fits neither.
int QORVizVertexBufferRep::StreamLODLevel(QORStreamer& streamer, int band, const float* thresholds,
                                          float& maxSag, unsigned& first) {
  // From the coarsest one on, which always belongs to the first band.
  std::vector<unsigned> levels;
  int64_t last = first;
  for (unsigned level = NumberOfLODs(); level-- > 0;) {
    const float sag = LODSag(level);
    const bool isCoarsest = level + 1 == NumberOfLODs();
    // The upper limit is inclusive and the lower is not, so a sag equal to a threshold falls into
    // the later band and no level is written twice.
    const bool isWanted = band == 0 ? isCoarsest || sag > thresholds[0]
                                    : !isCoarsest && sag > thresholds[band] && sag <= thresholds[band - 1];
    if (!isWanted || !LODFace(level)) continue;
    levels.push_back(level);
    maxSag = std::max(maxSag, sag);
    last = std::max<int64_t>(last, LODFace(level)->GetMaxIndex());
  }
  // Vertices go from `first` to the highest index that the levels use; without levels, -1 asks for
  // none.
  StreamVertices(streamer, _buffer, first, levels.empty() ? -1 : last);
  streamer.WriteUChar(static_cast<unsigned char>(levels.size()));
  for (const unsigned level : levels) {
    // An unreadable face is replaced by an empty one, because the count has been written and the
    // reader expects that many.
    if (streamer.IsUnreadable(LODFace(level)))
      QORHolder<QORViz3DFace>(new QORViz3DFace)->Stream(streamer, 1);
    else
      LODFace(level)->Stream(streamer, 1);
    streamer.WriteAttribute(*LODAttribute(level));
  }
  // The next piece starts behind these vertices: after 0 to 99, `first` is 100. A band without
  // levels leaves it alone.
  if (!levels.empty()) first = static_cast<unsigned>(last) + 1;
  return static_cast<int>(levels.size());
}

// Reads what StreamLODLevel wrote, in the same order: vertices, count, then a face and its
// attributes per level. Returns the number of levels.
int QORVizVertexBufferRep::UnStreamLODLevel(QORStreamer& streamer, int, unsigned& vertexOffset,
                                            unsigned& normalOffset, unsigned vertexCount,
                                            unsigned normalCount, _TemporarySwitchData* data) {
  ReadVertices(streamer, data ? data->vertexBuffer : _buffer, vertexOffset, normalOffset, vertexCount,
               normalCount);
  const unsigned known = GetNbLODsUnStreamed();
  unsigned char count;
  streamer.ReadUChar(count);
  // More levels than the rep has places for would give a negative slot, so none is read.
  if (count + known > NumberOfLODs()) return 0;
  for (unsigned i = 0; i < count; ++i) {
    QORViz3DFace* const face = ReadLevel(streamer);
    QORGraphicAttributeSet attributes;
    streamer.ReadAttribute(attributes);
    if (data) {
      // Both arrays use `lodCount` as their position, so it may go up only after the second
      // Append.
      Append(data->lodFaces, data->lodCount, face);
      Append(data->lodAttributes, data->lodCount, attributes);
      ++data->lodCount;
    } else {
      // Levels arrive from the coarsest on, which has the highest slot. With 4 levels and 1 known,
      // the next two go to slots 2 and 1.
      SetLevel(NumberOfLODs() - known - i - 1, face, attributes);
    }
  }
  return count;
}

// `first` is where the levels stopped, so the faces add just the vertices still to come.
void QORVizVertexBufferRep::StreamFaces(QORStreamer& streamer, unsigned first) {
  if (_buffer) StreamVertices(streamer, _buffer, first, int64_t{_buffer->GetNumberOfVertices()} - 1);
  QORVizPrimitiveSet* const faces = GetSet(QORVizFace);
  // A byte tells whether a set follows, as UnStreamFaces can't know otherwise.
  streamer.WriteUChar(faces != nullptr);
  if (faces) WriteSet(streamer, *faces, streamer.GetCurrentVersion() >= FaceTagVersion);
}

// The counterpart of StreamFaces; both must ask the same version whether a tag comes before the
// set.
void QORVizVertexBufferRep::UnStreamFaces(QORStreamer& streamer, unsigned& vertexOffset,
                                          unsigned& normalOffset, unsigned vertexCount, unsigned normalCount,
                                          _TemporarySwitchData* data) {
  ReadVertices(streamer, data ? data->vertexBuffer : _buffer, vertexOffset, normalOffset, vertexCount,
               normalCount);
  unsigned char hasFaces;
  streamer.ReadUChar(hasFaces);
  if (hasFaces) UnStreamSet(streamer, streamer.GetCurrentVersion() >= FaceTagVersion, data);
}

// Writes the chosen sets with a count in front. Isoparametric curves are dropped for versions that
// don't know them, even if asked for.
void QORVizVertexBufferRep::StreamOtherSets(QORStreamer& streamer, bool withPoints, bool withEdges,
                                            bool withIsopars) {
  const bool knowsIsopars = streamer.GetCurrentVersion() >= IsoparVersion;
  std::vector<QORVizPrimitiveSet*> written;
  for (unsigned i = 0; i < _setCount; ++i) {
    const QORVizGeomType type = _sets[i] ? _sets[i]->GetGeomType() : QORVizOtherGeom;
    // Both ranges depend on the order of the enumerators. The second ends at QORVizWireEdge, so
    // wires are written along with the points.
    const bool isEdge = type <= QORVizInternalSmoothEdge || type == QORVizEdge;
    const bool isPoint = type >= QORVizBoundaryPoint && type <= QORVizWireEdge;
    if ((isEdge && withEdges) || (isPoint && withPoints) ||
        (type == QORVizIsopar && withIsopars && knowsIsopars))
      written.push_back(_sets[i]);
  }
  // The sets are collected first because their number has to come before them.
  streamer.WriteUChar(static_cast<unsigned char>(written.size()));
  for (QORVizPrimitiveSet* const set : written) WriteSet(streamer, *set, true);
}

void QORVizVertexBufferRep::UnStreamOtherSets(QORStreamer& streamer, _TemporarySwitchData* data) {
  unsigned char count;
  streamer.ReadUChar(count);
  // Checked before any set is read: the new ones, those of the rep and those collected in `data`
  // must together fit into MaxSets.
  if (count + _setCount + (data ? data->setCount : 0) > MaxSets) return streamer.SetCorrupted();
  for (int i = 0; i < count; ++i) UnStreamSet(streamer, true, data);
}
