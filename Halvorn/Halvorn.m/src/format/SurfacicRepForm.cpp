/*
 * Puts surfacic reps and single wires into the stream and builds them again from it. ContentWriter
 * lays the primitives of a rep in one row of slots, with a byte for each that tells its list and
 * whether it has a look; ContentReader goes along that row and adds them to the new rep. The base
 * data of the rep stand before the row, the sags behind it. A surfacic rep then has its vertex
 * buffer, materials and groups. Parts are found by position alone, so a new order on one side
 * needs the same on the other.
 */
#include "format/SurfacicRepForm.h"

#include <mutex>
#include <new>
#include <utility>
#include <vector>

#include "graph/QORGPSlots.h"
#include "materials/VisMaterialApplication.h"
#include "mesh/QORVizVertexBuffer.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QOR3DVolumeGP.h"
#include "primitives/QORPrimitiveStream.h"
#include "stream/QORQMVSetting.h"
#include "stream/QORStreamer.h"
#include "surfacic/QORMonoWireRep.h"
#include "surfacic/QORPrimitiveBounds.h"
#include "surfacic/QORSetOwnLooks.h"
#include "surfacic/QORSurfacicRepExtras.h"

namespace {

// One byte for each primitive: the QORGeomType of an element or one of these, and a flag.
enum Role : unsigned char {
  // Starting at 16 leaves the numbers below to the element types. An edge with a look is 17 | 128
  // = 145, and clearing the flag gives 17 again.
  Face = 16,
  Edge,
  FirstOfIso,
  NextOfIso,
  Level,
  FaceOfVolume,
  HasAttributes = 128
};

class ContentWriter {
 public:
  ContentWriter(const QOR3DGeomRep& rep, bool withIsos) {
    QORGraphicAttributeSet look;
    // Add takes look by reference, so it sees what the Get call in the same argument list has put
    // there, in whatever order the arguments are evaluated.
    for (int i = 0; i < rep.GeomNumberOfFaces(); ++i)
      Add(Face, rep.GeomFace(i), rep.GetGeomFaceAttribut(i, look), look);
    for (int i = 0; i < rep.GeomNumberOfEdges(); ++i)
      Add(Edge, rep.GeomEdge(i), rep.GetGeomEdgesAttribut(look), look);
    for (int type = QORBoundaryEdge; type <= QORVolumeElement; ++type)
      AddElements(rep, static_cast<QORGeomType>(type));
    for (int i = 0, count; withIsos && i < rep.GeomNumberOfIsos(); ++i) {
      QOR3DLineGP** const lines = rep.GeomIso(i, &count);
      // The role marks where an iso begins: three lines give FirstOfIso, NextOfIso, NextOfIso, and
      // all of them carry the look of the iso.
      for (int k = 0; k < count; ++k)
        Add(k == 0 ? FirstOfIso : NextOfIso, lines[k], rep.GetGeomIsoAttribut(i, look), look);
    }
    for (int i = 0; i < rep.NumberOfLODs(); ++i) {
      Add(Level, rep.LODFace(i), rep.GetLODFaceAttribut(i, look), look);
      _sags.push_back(rep.LODSag(i));
    }
  }

  void Write(QORStreamer& streamer) const {
    QORPrimitiveStream::Write(streamer, _slots);
    streamer.WriteUChar(_roles.data(), static_cast<int>(_roles.size()));
    streamer.WriteFloat(_sags.data(), static_cast<int>(_sags.size()));
  }

 private:
  void AddElements(const QOR3DGeomRep& rep, QORGeomType type) {
    QORGraphicAttributeSet look;
    for (int i = 0, count = rep.GeomNumberOfElt(type); i < count; ++i) {
      Add(type, rep.GeomElt(type, i), rep.GetGeomEltAttribut(type, i, look), look);
      // The faces of a volume come right behind it, where FillVolume expects them. E_FAIL leaves
      // them without a look.
      const auto* const volume =
          type == QORVolumeElement ? QORSysDynamicCast<QOR3DVolumeGP>(rep.GeomElt(type, i)) : nullptr;
      for (int k = 0; volume && k < volume->GetFaceList().Size(); ++k)
        Add(FaceOfVolume, volume->GetFaceList()[k], E_FAIL, look);
    }
  }

  void Add(int role, QORGraphicPrimitive* gp, HRESULT hasLook, const QORGraphicAttributeSet& look) {
    if (!gp) return;
    // Without a look the slot gets a default set, not what look may still hold from an earlier
    // primitive.
    _slots.push_back({gp, SUCCEEDED(hasLook) ? look : QORGraphicAttributeSet()});
    _roles.push_back(static_cast<unsigned char>(SUCCEEDED(hasLook) ? role | HasAttributes : role));
  }

  std::vector<QORGPSlot> _slots;
  std::vector<unsigned char> _roles;
  std::vector<float> _sags;
};

// It has the primitives as they were read, until the rep has references of its own.
class ContentReader {
 public:
  ContentReader(QORStreamer& streamer, QOR3DGeomRep& rep) : _streamer(streamer), _rep(rep) {}
  ContentReader(const ContentReader&) = delete;
  ContentReader& operator=(const ContentReader&) = delete;
  ~ContentReader() { GetSlots().ReleaseAll(); }

  // The slots come first because they bring _count, which sizes the roles. A primitive that can't
  // be added makes the stream corrupted and ends the loop.
  void Read() {
    QORPrimitiveStream::Read(_streamer, GetSlots());
    _roles.resize(static_cast<size_t>(_count));
    _streamer.ReadUChar(_roles.data(), _count);
    while (_next < _count && !_streamer.IsCorrupted()) {
      if (!AddNext()) _streamer.SetCorrupted();
    }
    if (_rep.IsSurfacic() && !_streamer.IsCorrupted())
      for (const QORGeomType type : {QORBoundaryEdge, QORInternalSharpeEdge, QORInternalSmoothEdge})
        SeparateLooks(type);
  }

  QORGPSlots GetSlots() { return {_count, _storage}; }

 private:
  // The -1 beyond the end equals no role, so the loops that run over NextOfIso or FaceOfVolume
  // stop there without a check of their own.
  int GetRole(int place) const { return place < _count ? _roles[place] & ~HasAttributes : -1; }
  template <class GP>
  GP* As(int place) {
    return QORSysDynamicCast<GP>(GetSlots()[place].gp);
  }
  bool HasLook(int place) const { return _roles[place] & HasAttributes; }
  QORGraphicAttributeSet* CopyLook(int place) {
    return HasLook(place) ? QORAllocateAttributes(GetSlots()[place].attributes) : nullptr;
  }
  template <class GP>
  static GP* Share(GP* gp) {
    // The holder adds a reference and release keeps it, so the rep gets one beside that of the
    // reader, which the destructor gives back.
    return QORHold(gp).release();
  }

  void SeparateLooks(QORGeomType type) {
    std::vector<QORGraphicAttributeSet> looks;
    for (int place = 0; place < _count; ++place)
      if (GetRole(place) == type) looks.push_back(GetSlots()[place].attributes);
    if (!looks.empty()) QORSetOwnLooks(static_cast<QORSurfacicRep&>(_rep), type, looks);
  }

  // Adds the next primitive, with those that belong to it.
  bool AddNext() {
    // _next moves on before the primitive is looked at, and AddIso and FillVolume move it over
    // those that belong to it. Each call thus gets on by at least one, and the loop in Read ends.
    const int place = _next++, role = GetRole(place);
    const QORGPSlot& slot = GetSlots()[place];
    if (role == FirstOfIso) return AddIso(place);
    if (role == Level) return AddLevel(place);
    if (role == Face) return SUCCEEDED(_rep.AddGeomFace(Share(slot.gp), CopyLook(place)));
    // The look of plain edges is common to the rep, and the writer gives it to each of them. A
    // primitive that is no QOR3DEdgeGP falls through and ends as a wire edge.
    if (role == Edge && As<QOR3DEdgeGP>(place))
      return SUCCEEDED(_rep.AddGeomEdge(Share(slot.gp))) &&
             (!HasLook(place) || SUCCEEDED(_rep.SetGeomEdgesAttribut(slot.attributes)));
    if (role == QORVolumeElement && !FillVolume(place)) return false;
    // An edge without its face has become a line.
    if (role == Edge) _roles[place] = _roles[place] - Edge + QORWireEdge;
    // The role is read anew, as an edge may just have become a wire edge: 145 - 17 + QORWireEdge
    // keeps the flag of 128 and changes the rest.
    const auto type = static_cast<QORGeomType>(GetRole(place));
    if (!_rep.IsMonoWire()) return SUCCEEDED(_rep.AddGeomElt(type, Share(slot.gp), CopyLook(place)));
    if (type == QORBoundaryPoint && HasLook(place)) _rep.SetGeomEltAttribut(type, 0, slot.attributes);
    return SUCCEEDED(_rep.AddGeomElt(type, Share(slot.gp), QORAllocateAttributes(slot.attributes)));
  }

  bool AddIso(int first) {
    while (GetRole(_next) == NextOfIso) ++_next;
    std::vector<QOR3DLineGP*> lines;
    for (int place = first; place < _next; ++place) {
      if (!lines.emplace_back(As<QOR3DLineGP>(place))) return false;
    }
    // References are taken only when all places have proved to be lines, so an iso refused above
    // leaves none behind.
    for (QOR3DLineGP* const line : lines) line->AddRef();
    return SUCCEEDED(_rep.AddGeomIso(lines.data(), CopyLook(first), static_cast<int>(lines.size())));
  }

  bool AddLevel(int place) {
    float sag;
    _streamer.ReadFloat(sag);
    return _rep.IsSurfacic() && SUCCEEDED(static_cast<QORSurfacicRep&>(_rep).AddLOD(
                                    Share(As<QOR3DFaceGP>(place)), CopyLook(place), sag));
  }

  // Old versions hold an empty face in its place. One that reps share is filled by the first of them, and
  // they may be read at the same time.
  bool FillVolume(int place) {
    static constinit std::mutex mutex;
    // The test for an empty volume and the filling need one lock: two readers could otherwise both
    // find it empty and add its faces twice.
    const std::lock_guard lock(mutex);
    QOR3DVolumeGP* const volume = As<QOR3DVolumeGP>(place);
    const bool isEmpty = volume && volume->GetFaceList().Size() == 0;
    // The loop also runs for a volume that has its faces already, or AddNext would meet them as
    // elements.
    for (; GetRole(_next) == FaceOfVolume; ++_next) {
      if (isEmpty && !volume->AppendFace(As<QOR3DFaceGP>(_next))) return false;
    }
    return true;
  }

  QORStreamer& _streamer;
  QOR3DGeomRep& _rep;
  int32_t _count = 0, _next = 0;
  QORGPSlotStorage _storage;
  std::vector<unsigned char> _roles;
};

// The look of plain edges stands beside them; other edges without a look of their own show it, too.
bool LosesLookOfEdges(const QOR3DGeomRep& rep) {
  QORGraphicAttributeSet look;
  // The common look travels in the slots of plain edges, so without such edges it has no place. It
  // is missed only if the rep has other edges to show it.
  if (rep.GeomNumberOfEdges() != 0 || FAILED(rep.GetGeomEdgesAttribut(look))) return false;
  for (const QORGeomType type :
       {QORBoundaryEdge, QORInternalSharpeEdge, QORInternalSmoothEdge, QORWireEdge}) {
    if (rep.GeomNumberOfElt(type) != 0) return true;
  }
  return false;
}

void WriteGeometry(QORStreamer& streamer, QOR3DGeomRep& rep) {
  if (LosesLookOfEdges(rep)) streamer.ReportLoss("Files hold a common look of edges only beside plain edges");
  const QORQMVSetting* const settings = streamer.GetQMVSettings();
  // Named with its class, the call writes the base part and does not go to an override.
  rep.QOR3DGeomRep::Stream(streamer, 0);
  ContentWriter(rep, !settings || !settings->Has(QORQMVSetting::NoIsoparametrics)).Write(streamer);
}

template <class Rep>
Rep& ReadGeometry(QORStreamer& streamer, void** object) {
  Rep* const rep = Rep::CreateRep();
  if (!rep) throw std::bad_alloc();
  *object = static_cast<QORRep*>(rep);
  rep->QOR3DGeomRep::UnStream(streamer);
  // A copy from before the primitives go in; it is set at the end, so whatever the Add calls do to
  // the bounds does not last.
  QOR3DBoundingSphere bounds = std::as_const(*rep).GetBoundingElement();
  ContentReader reader(streamer, *rep);
  reader.Read();
  // The box comes from the primitives, which the reader has until its destructor releases them.
  if (streamer.GetCurrentVersion() < QOR3DBoundingSphere::BoxVersion)
    QORGiveBox(bounds, reader.GetSlots().GetAll());
  rep->SetBoundingElement(bounds);
  return *rep;
}

}  // namespace

const char* SurfacicRepForm::GetExtendedClass() const {
  return QORSurfacicRep::ClassName();
}

void SurfacicRepForm::Stream(QORStreamer& streamer) {
  auto& rep = static_cast<QORSurfacicRep&>(*static_cast<QORBaseUnknown*>(GetImpl()));
  WriteGeometry(streamer, rep);
  QORPrimitiveStream::Write(streamer, rep.GetVertexBuffer(), QORPrimitiveStream::Whole);
  WriteMaterials(streamer, rep);
}

void SurfacicRepForm::UnStream(QORStreamer& streamer, void** object) const {
  QORSurfacicRep& rep = ReadGeometry<QORSurfacicRep>(streamer, object);
  QORVizVertexBuffer* buffer;
  QORPrimitiveStream::Read(streamer, buffer, QORPrimitiveStream::Whole);
  // Read hands over a reference, and reset takes it without adding another.
  rep._buffer.reset(buffer);
  ReadMaterials(streamer, rep);
}

// The materials of a face stand behind 1 + its index; 0 ends them. Then the groups, behind their number.
void SurfacicRepForm::WriteMaterials(QORStreamer& streamer, const QORSurfacicRep& rep) {
  // Own materials on faces 0 and 2 give 1, materials, 3, materials, 0. A rep without extras writes
  // just the 0.
  for (int face = 0; rep._extras && face < rep.GeomNumberOfFaces(); ++face) {
    const QORVisAppliedMaterial* const materials = rep.FindOwnMaterials(face);
    if (!materials || materials->GetNumberOfMaterialApplication() == 0) continue;
    streamer.WriteUInt(static_cast<unsigned>(face) + 1);
    materials->Stream(streamer, QORStreamAllCompact);
  }
  streamer.WriteUInt(0);

  // Groups that are not streamable are sorted out first, because the number in front must count
  // only those that follow.
  std::vector<const QORGroupOfFacesWithMaterials*> groups;
  for (unsigned i = 0; i < rep.GetNumberOfGroups(); ++i) {
    if (const auto* const group = rep._extras->groups.Get(i); group->GetStreamable()) groups.push_back(group);
  }
  streamer.WriteUInt(static_cast<unsigned>(groups.size()));
  for (const QORGroupOfFacesWithMaterials* const group : groups) group->Stream(streamer);
}

void SurfacicRepForm::ReadMaterials(QORStreamer& streamer, QORSurfacicRep& rep) {
  // Places must rise, which rules out a face named twice: 3 after 3 is corrupted. The upper limit
  // needs the faces, so the geometry has to be read before.
  for (unsigned place, last = 0; streamer.ReadUInt(place), place != 0 && !streamer.IsCorrupted();
       last = place) {
    if (place <= last || place > static_cast<unsigned>(rep.GeomNumberOfFaces()))
      return streamer.SetCorrupted();
    rep.NeedMaterials(static_cast<int>(place) - 1).Unstream(streamer, QORStreamAllCompact);
  }

  unsigned count;
  streamer.ReadUInt(count);
  if (!streamer.CheckCount(count, 1)) return;
  for (; count > 0 && !streamer.IsCorrupted(); --count) {
    auto group = std::make_unique<QORGroupOfFacesWithMaterials>();
    group->Unstream(streamer);
    rep.TakeGroup(std::move(group));
  }
}

const char* MonoWireRepForm::GetExtendedClass() const {
  return QORMonoWireRep::ClassName();
}

void MonoWireRepForm::Stream(QORStreamer& streamer) {
  WriteGeometry(streamer, static_cast<QORMonoWireRep&>(*static_cast<QORBaseUnknown*>(GetImpl())));
}

void MonoWireRepForm::UnStream(QORStreamer& streamer, void** object) const {
  ReadGeometry<QORMonoWireRep>(streamer, object);
}
