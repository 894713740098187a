/*
 * Writes a body or a wire to a stream and reads it back, after one byte that tells which it is.
 * Primitives travel in their plain, packed form; a record for each then adds what makes it a UV
 * primitive: kind, identifier, shape, tangents and links to faces. Reader builds the UV primitive
 * from the two and puts it in the place of the packed one. Writer and Reader must agree on every
 * field and its order, and bad input is reported by marking the stream as corrupted.
 */
#include "UVRecords.h"

#include <algorithm>
#include <unordered_map>

#include "System/QORNewOrThrow.h"
#include "UVShapeRecord.h"
#include "format/VertexBufferRepForm.h"
#include "stream/QORStreamer.h"
#include "stream/QmvCharges.h"
#include "surfacic/QORVizMonoWireRep.h"
#include "surfacic/QORVizUV3DRep.h"
#include "surfacic/QORVizUVShapePrimitives.h"

namespace {

// The values of both enumerations are stored as bytes, so renumbering them would make existing
// streams unreadable.
enum RepKind : unsigned char { Body, Wire };
// What a primitive knows beside its identifier. The first is no UV primitive.
enum Kind : unsigned char { Packed, Bare, Canonical, WithTangents, Linear };
constexpr unsigned WideIndices = 2;

// Derived classes match too, and null matches nothing.
template <class... Class>
bool Is(QORVizPrimitive* primitive) {
  return (dynamic_cast<Class*>(primitive) || ...);
}

Kind GetKind(QORVizPrimitive* primitive) {
  // The special classes are tested before the plain ones they derive from; the other way round, a
  // canonical face would count as Bare and lose its shape.
  if (Is<QORVizUV3DCanonicalFace, QORVizUV3DCanonicalEdge, QORVizUV3DCanonicalLine>(primitive))
    return Canonical;
  if (Is<QORVizUV3DStdEdge, QORVizUV3DStdLine, QORVizUV3DStdLineWithPolarTangents>(primitive))
    return WithTangents;
  if (Is<QORVizUV3DLinearEdge>(primitive)) return Linear;
  return Is<QORVizUV3DFace, QORVizUV3DEdge, QORVizUV3DLine, QORVizUV3DMarker, QORVizUVIndexed3DMarker>(
             primitive)
             ? Bare
             : Packed;
}

// Faces come first: edges name them by 1 + their place.
std::vector<QORVizGeomType> ListTypes() {
  // Writer and Reader both walk this list, so the frames of a body match. The order also matters
  // to Reader: ReadLinks looks for UV faces, which replace the packed ones only while the frame of
  // faces is read.
  std::vector<QORVizGeomType> types{QORVizFace};
  for (int type = 0; type <= QORVizIsopar; ++type) {
    if (type != QORVizFace) types.push_back(static_cast<QORVizGeomType>(type));
  }
  return types;
}

// Serves one rep, since the places in _faces hold only within one body.
class Writer {
 public:
  explicit Writer(QORStreamer& streamer) : _streamer(streamer) {}

  void Write(QORVizUV3DRep& body) {
    _streamer.WriteFloat(body.GetMesh0Quality());
    _streamer.WriteBoolean(body.IsVBODrawable());
    VertexBufferRepForm::Write(_streamer, body);
    for (const QORVizGeomType type : ListTypes()) {
      const QORVizPrimitiveSet* const set = body.GetSet(type);
      // A missing set still gets its frame, empty, because Reader enters one for each type.
      const int frame = _streamer.BeginFrame();
      for (unsigned i = 0; set && i < set->GetNumberOfPrimitives(); ++i) {
        QORVizPrimitive* const primitive = set->GetPrimitive(i);
        const bool isEmpty = _streamer.IsUnreadable(primitive);
        // The place counts all primitives of the set, skipped ones too, so that Reader finds the
        // face at the same index. The face at index 4 is noted as 5, which leaves 0 to mean no
        // face.
        if (type == QORVizFace && Is<QORVizUV3DFace>(primitive) && !isEmpty) _faces[primitive] = i + 1;
        // An empty primitive still gets its byte, or the records after it would go to the wrong
        // primitives.
        Describe(isEmpty ? nullptr : primitive);
      }
      _streamer.EndFrame(frame);
    }
  }

  void Write(QORVizMonoWireRep& wire) {
    wire.QOR3DRep::Stream(_streamer, 0);
    _streamer.WriteFloat(wire.GetMesh0Quality());
    _streamer.WriteFloat(wire.GetSag());
    _streamer.WriteAttribute(wire.GetWireEdgeAttributes());
    _streamer.WriteAttribute(wire.GetWirePointsAttributes());
    // Reader takes the first part for a line and the other two for markers, so this order is
    // fixed.
    for (const unsigned index : {wire.WireEdge, wire.FirstPoint, wire.LastPoint}) {
      QORVizPrimitive* const primitive = wire.RetrievePrimitiveFromDrawingIndex(index);
      _streamer.WriteBoolean(primitive != nullptr);
      if (!primitive) continue;
      // ReadPart unstreams this plain form first and then lets Complete read the record.
      primitive->Stream(_streamer, 0);
      Describe(primitive);
    }
  }

 private:
  void Describe(QORVizPrimitive* primitive) {
    const Kind kind = GetKind(primitive);
    _streamer.WriteUChar(kind);
    // Also the way out for null, which GetKind calls Packed. Nothing but the kind is stored then.
    if (kind == Packed) return;
    // Complete makes the same charge at the same point.
    _streamer.Charge(QmvCharges::PrimitiveOfSet);
    _streamer.WriteUInt(primitive->GetId());
    if (kind == Canonical) WriteShape(_streamer, QORHolder<QORUVGeometry>(primitive->GetGeometry()).get());
    // Only the sign is kept: Reader sets 1 or -1.
    if (const auto* const face = dynamic_cast<QORVizUV3DCanonicalFace*>(primitive))
      _streamer.WriteBoolean(face->GetOrientation() > 0);
    auto* const edge = dynamic_cast<QORVizUV3DEdge*>(primitive);
    // A line with polar tangents is stored with its computed tangents and comes back as a
    // QORVizUV3DStdLine. No count is written, as ReadTangents expects three floats for each point.
    if (kind == WithTangents) {
      const std::vector<float> tangents = edge ? QORVizGetTangents(*edge, nullptr, nullptr)
                                               : QORVizGetTangents(static_cast<QORVizUV3DLine&>(*primitive));
      _streamer.WriteBoolean(!tangents.empty());
      _streamer.WriteFloat(tangents.data(), static_cast<int>(tangents.size()));
    }
    if (edge) WriteLinks(*edge);
  }

  void WriteLinks(const QORVizUV3DEdge& edge) {
    _streamer.WriteBoolean(edge.IsSeam());
    // Places 0 and 1 are written even without a face, because Reader recognises the second face by
    // its place. An edge whose only face has index 4 gives 2, 5, 0.
    unsigned count = 2;
    while (edge.GetFace(count)) ++count;
    _streamer.WriteUInt(count);
    for (unsigned i = 0; i < count; ++i) {
      // Null, and a face that isn't a noted UV face of this body, become 0, so that link is lost.
      const auto found = _faces.find(edge.GetFace(i));
      _streamer.WriteUInt(found == _faces.end() ? 0 : found->second);
    }
    // Needs a second face that was itself stored, as Reader attaches the list to that face.
    const bool hasSecondList = _faces.contains(edge.GetFace2()) && edge.GetIndicesInFace2();
    _streamer.WriteBoolean(hasSecondList);
    if (!hasSecondList) return;
    // Vertex numbers, whatever the edge's own form of index. Their count isn't stored: it has to
    // equal the edge's size, by which Reader goes.
    for (const unsigned vertex : edge.GetVerticesInFace(edge.GetFace2())) _streamer.WriteUInt(vertex);
  }

  QORStreamer& _streamer;
  // From a UV face to 1 + its index in the set. It is complete before the first edge is written,
  // and stays empty for a wire.
  std::unordered_map<const QORVizPrimitive*, unsigned> _faces;
};

// Takes the fields in the order in which Writer puts them. Once the stream is corrupted the loops
// stop, and what was built so far stays with the caller.
class Reader {
 public:
  explicit Reader(QORStreamer& streamer) : _streamer(streamer) {}

  void Read(QORVizUV3DRep& body) {
    // ReadLinks needs the body to find faces and the vertex buffer.
    _body = &body;
    body.SetMesh0Quality(ReadFloat());
    body.SetVBODrawable(_streamer.ReadBoolean());
    VertexBufferRepForm::Read(_streamer, body, [&] {
      // The settings of a file may leave a set out.
      for (const QORVizGeomType type : ListTypes()) {
        // By now the set must hold its packed primitives; their number, not the stream, sets the
        // number of records. Without a set the frame is left with its records unread.
        QORVizPrimitiveSet* const set = body.GetSet(type);
        QORStreamer::Frame frame;
        _streamer.EnterFrame(frame);
        for (unsigned i = 0; set && i < set->GetNumberOfPrimitives() && !_streamer.IsCorrupted(); ++i)
          set->SetPrimitive(i, Complete(set->GetPrimitive(i)).release());
        _streamer.LeaveFrame(frame);
      }
    });
  }

  void Read(QORVizMonoWireRep& wire) {
    wire.QOR3DRep::UnStream(_streamer);
    wire.SetMesh0Quality(ReadFloat());
    wire.SetSag(ReadFloat());
    QORGraphicAttributeSet ofEdge, ofPoints;
    _streamer.ReadAttribute(ofEdge);
    _streamer.ReadAttribute(ofPoints);
    // A part that wasn't written arrives as null.
    wire.SetWireEdge(ReadPart<QORViz3DLine>().release(), ofEdge);
    // Declarators are initialised from left to right, so the first point is read first. As
    // arguments of one call the two could be read in either order.
    QORHolder<QORViz3DMarker> first = ReadPart<QORViz3DMarker>(), last = ReadPart<QORViz3DMarker>();
    wire.SetWirePoints(first.release(), last.release(), ofPoints);
  }

 private:
  using Primitive = QORHolder<QORVizPrimitive>;

  float ReadFloat() {
    float value;
    return _streamer.ReadFloat(value), value;
  }
  unsigned ReadUInt() {
    unsigned value;
    return _streamer.ReadUInt(value), value;
  }

  template <class Class>
  QORHolder<Class> ReadPart() {
    if (!_streamer.ReadBoolean()) return nullptr;
    // Lives only until Complete has taken over its data, unless Complete answers this very
    // primitive.
    const QORHolder<Class> packed(QOROrThrow(new Class));
    packed->UnStream(_streamer);
    return QORHolder<Class>(static_cast<Class*>(Complete(packed.get()).release()));
  }

  // The UV primitive for a packed one, or that one again.
  Primitive Complete(QORVizPrimitive* packed) {
    unsigned char byte;
    _streamer.ReadUChar(byte);
    const auto kind = static_cast<Kind>(byte);
    // The packed primitive already has an owner, its set or ReadPart, so it is returned with a
    // further hold. On a corrupted stream it stays as it was.
    if (kind == Packed || _streamer.IsCorrupted()) return QORHold(packed);
    _streamer.Charge(QmvCharges::PrimitiveOfSet);
    const unsigned id = ReadUInt();
    // The packed class picks the maker; the kind then picks among the UV classes of that maker.
    if (auto* const face = dynamic_cast<QORViz3DFace*>(packed)) return MakeFace(*face, kind, id);
    if (auto* const edge = dynamic_cast<QORViz3DEdge*>(packed)) return MakeEdge(*edge, kind, id);
    if (auto* const line = dynamic_cast<QORViz3DLine*>(packed)) return MakeLine(*line, kind, id);
    return MakePoint(packed, id);
  }

  Primitive MakeFace(const QORViz3DFace& packed, Kind kind, unsigned id) {
    using View = QORViz3DFaceView;
    View view;
    packed.GetView(view);
    // The pointer argument only names the class to build and is never followed. A canonical face
    // takes its shape as one more argument.
    const auto make = [&]<class Face>(Face*, auto... shape) {
      return QOROrThrow(new Face(view.indices[View::Triangles], view.count[View::Triangles],
                                 view.indices[View::Strips], view.count[View::Strips],
                                 view.lengths[View::Strips], view.indices[View::Fans], view.count[View::Fans],
                                 view.lengths[View::Fans], view.indexType, view.normal, view.packed,
                                 packed.GetVertexBuffer() != nullptr, packed.GetVertexBuffer(), shape...));
    };
    QORVizUV3DFace* face = nullptr;
    QORVizUV3DCanonicalFace* canonical = nullptr;
    if (kind == Canonical) {
      // The shape is read while the arguments are built, hence before the orientation, just as
      // Describe wrote them.
      face = canonical = make(canonical, ReadShape(_streamer).get());
      canonical->SetOrientation(_streamer.ReadBoolean() ? 1 : -1);
    } else {
      face = make(face);
    }
    face->SetId(id);
    return Primitive(face);
  }

  // From QORVizArrayPool, or null.
  float* ReadTangents(unsigned pointCount) {
    constexpr unsigned Size = 3 * sizeof(float);
    // The flag is read even when there are no points, so the stream stays in step. The count is
    // checked before memory is taken: 10 points need 120 bytes.
    if (!_streamer.ReadBoolean() || pointCount == 0 || !_streamer.CheckCount(pointCount, Size))
      return nullptr;
    auto* const tangents =
        static_cast<float*>(QOROrThrow(QORVizArrayPool::AllocateArray(size_t{Size} * pointCount)));
    _streamer.ReadFloat(tangents, static_cast<int>(3 * pointCount));
    return tangents;
  }

  // `make` answers a new primitive of the class that it is given a pointer to.
  template <class Plain, class WithShape, class Standard>
  QORHolder<Plain> MakeCurve(Kind kind, unsigned pointCount, auto&& make) {
    // Owns the curve before its shape or tangents are read, since that may throw and would
    // otherwise leak it.
    QORHolder<Plain> made;
    if (kind == Canonical) {
      WithShape* const curve = make(static_cast<WithShape*>(nullptr));
      made.reset(curve);
      curve->SetGeometry(ReadShape(_streamer).get());
    } else if (kind == WithTangents) {
      Standard* const curve = make(static_cast<Standard*>(nullptr));
      made.reset(curve);
      curve->SetTangents(ReadTangents(pointCount));
    } else {
      made.reset(make(static_cast<Plain*>(nullptr)));
    }
    return made;
  }

  Primitive MakeEdge(const QORViz3DEdge& packed, Kind kind, unsigned id) {
    const void* indices;
    unsigned count, type;
    packed.GetReadOnly(indices, count, type, 0);
    const auto make = [&]<class Edge>(Edge*) {
      return QOROrThrow(new Edge(indices, count, type, packed.IsPacked(), 1, 1, 0));
    };
    // A linear edge adds nothing to the stream but its kind, so there is nothing to read for it
    // here.
    QORHolder<QORVizUV3DEdge> edge =
        kind == Linear
            ? QORHolder<QORVizUV3DEdge>(make(static_cast<QORVizUV3DLinearEdge*>(nullptr)))
            : MakeCurve<QORVizUV3DEdge, QORVizUV3DCanonicalEdge, QORVizUV3DStdEdge>(kind, count, make);
    edge->SetId(id);
    // Links were written last, and the faces need the finished edge to point back to.
    ReadLinks(*edge);
    return edge;
  }

  void ReadLinks(QORVizUV3DEdge& edge) {
    edge.SetSeam(_streamer.ReadBoolean());
    const QORVizPrimitiveSet* const faces = _body->GetSet(QORVizFace);
    const unsigned count = ReadUInt();
    // The count comes from the stream and has no upper limit here, so corruption has to end the
    // loop.
    for (unsigned i = 0; i < count && !_streamer.IsCorrupted(); ++i) {
      const unsigned place = ReadUInt();
      if (place == 0) continue;
      // A place that holds no UV face makes the stream corrupted. This works only because faces
      // were completed before edges.
      auto* const face = faces ? dynamic_cast<QORVizUV3DFace*>(faces->GetPrimitive(place - 1)) : nullptr;
      if (!face) return _streamer.SetCorrupted();
      // Place 1 is the second face even when place 0 was empty. The face learns of the edge too,
      // so both directions agree.
      i == 1 ? edge.SetFace2(face) : edge.AddFace(face);
      face->AddEdge(&edge);
    }
    if (_streamer.ReadBoolean() && _streamer.CheckCount(edge.GetSize(), 1)) {
      std::vector<unsigned> second(edge.GetSize());
      // An edge that isn't packed keeps three times the vertex number: vertex 7 becomes 21 there
      // and stays 7 in a packed edge.
      std::ranges::generate(second, [&] { return ReadUInt() * (edge.IsPacked() ? 1 : 3); });
      edge.ChangeIndicesInFace2(second.data(), WideIndices);
    }
    // Nobody looks at indices again.
    const QORVizUV3DFace* const face = edge.GetFace2();
    if (!face) return;
    // A face's own buffer goes before that of the body. With 100 vertices 99 passes and 100 marks
    // the stream as corrupted, as does having no buffer at all.
    const QORVizVertexBuffer* const buffer =
        face->GetVertexBuffer() ? face->GetVertexBuffer() : _body->GetVertexBuffer();
    for (const unsigned vertex : edge.GetVerticesInFace(face)) {
      if (!buffer || vertex >= buffer->GetNumberOfVertices()) _streamer.SetCorrupted();
    }
  }

  Primitive MakeLine(const QORViz3DLine& packed, Kind kind, unsigned id) {
    const float* points;
    unsigned count, type;
    packed.GetReadOnly(&points, &count, &type);
    // A line brings its own points, so unlike an edge it has no links to read. Their count also
    // gives the length of the tangents.
    QORHolder<QORVizUV3DLine> line = MakeCurve<QORVizUV3DLine, QORVizUV3DCanonicalLine, QORVizUV3DStdLine>(
        kind, count, [&]<class Line>(Line*) { return QOROrThrow(new Line(points, count, type, 1, 0)); });
    line->SetId(id);
    return line;
  }

  Primitive MakePoint(QORVizPrimitive* packed, unsigned id) {
    QORSymbolType symbol;
    // This marker names a vertex instead of holding points, so it is rebuilt from that number and
    // its symbol.
    if (const auto* const indexed = dynamic_cast<QORVizIndexed3DMarker*>(packed)) {
      unsigned vertex;
      indexed->Get(vertex, &symbol);
      return Primitive(QOROrThrow(new QORVizUVIndexed3DMarker(vertex, symbol)));
    }
    const auto* const marker = dynamic_cast<QORViz3DMarker*>(packed);
    // A record with a UV kind for some other class can't come from Writer. The packed primitive is
    // still returned, so that the caller has something to put in place.
    if (!marker) return _streamer.SetCorrupted(), QORHold(packed);
    const float* points;
    int count;
    marker->GetReadOnly(&points, &count, &symbol);
    auto* const point = QOROrThrow(new QORVizUV3DMarker(points, count, symbol, 1));
    point->SetId(id);
    return Primitive(point);
  }

  QORStreamer& _streamer;
  QORVizUV3DRep* _body = nullptr;  // only bodies have edges
};

template <class Rep>
void ReadAs(QORStreamer& streamer, QORRep*& rep) {
  Rep* const made = QOROrThrow(Rep::CreateRep());
  // Handed out before reading starts, so that the caller can destroy a half-read rep even if
  // reading throws.
  rep = made;
  Reader(streamer).Read(*made);
}

}  // namespace

bool UVRecords::Write(QORStreamer& streamer, QORRep& rep) {
  auto* const body = QORSysDynamicCast<QORVizUV3DRep>(&rep);
  auto* const wire = QORSysDynamicCast<QORVizMonoWireRep>(&rep);
  // Leaves before the first byte, so a refused rep adds nothing to the stream.
  if (!body && !wire) return false;
  streamer.WriteUChar(body ? Body : Wire);
  body ? Writer(streamer).Write(*body) : Writer(streamer).Write(*wire);
  return true;
}

void UVRecords::Read(QORStreamer& streamer, QORRep*& rep) {
  unsigned char kind;
  streamer.ReadUChar(kind);
  // On an unknown kind rep is left as the caller set it.
  if (kind > Wire) return streamer.SetCorrupted();
  kind == Body ? ReadAs<QORVizUV3DRep>(streamer, rep) : ReadAs<QORVizMonoWireRep>(streamer, rep);
}
