#include "format/SurfacicRepForm.h"

#include <new>
#include <utility>
#include <vector>

#include "graph/QORGPSlots.h"
#include "materials/QORMappingOperator.h"
#include "materials/VisMaterialApplication.h"
#include "primitives/QOR3DEdgeGP.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QOR3DLineGP.h"
#include "primitives/QORPrimitiveStream.h"
#include "stream/QORQMVSetting.h"
#include "stream/QORStreamer.h"
#include "surfacic/QORSurfacicRep.h"

namespace {

// One byte for each primitive: the QORGeomType of an element or one of these, and a flag.
enum Role : unsigned char { Face = 16, Edge, FirstOfIso, NextOfIso, HasAttributes = 128 };

struct Content {
  explicit Content(const QORSurfacicRep& rep, bool withIsos) {
    QORGraphicAttributeSet look;
    for (int i = 0; i < rep.GeomNumberOfFaces(); ++i)
      Add(Face, rep.GeomFace(i), rep.GetGeomFaceAttribut(i, look), look);
    for (int i = 0; i < rep.GeomNumberOfEdges(); ++i)
      Add(Edge, rep.GeomEdge(i), rep.GetGeomEdgesAttribut(look), look);
    for (const QORGeomGPSet* set = rep.GetGeomGPSet(); set; set = set->GetNext()) {
      for (int i = 0; i < set->GetSize(); ++i)
        Add(set->GetType(), set->GetGP(i), rep.GetGeomEltAttribut(set->GetType(), i, look), look);
    }
    for (int i = 0, count; withIsos && i < rep.GeomNumberOfIsos(); ++i) {
      QOR3DLineGP** const lines = rep.GeomIso(i, &count);
      for (int k = 0; k < count; ++k)
        Add(k == 0 ? FirstOfIso : NextOfIso, lines[k], rep.GetGeomIsoAttribut(i, look), look);
    }
  }

  void Add(int role, QORGraphicPrimitive* gp, HRESULT hasLook, const QORGraphicAttributeSet& look) {
    if (!gp) return;
    slots.push_back({gp, SUCCEEDED(hasLook) ? look : QORGraphicAttributeSet()});
    roles.push_back(static_cast<unsigned char>(SUCCEEDED(hasLook) ? role | HasAttributes : role));
  }

  std::vector<QORGPSlot> slots;
  std::vector<unsigned char> roles;
};

// The primitives as they were read, until the rep has references of its own.
struct ReadSlots {
  ~ReadSlots() { Get().ReleaseAll(); }
  QORGPSlots Get() { return {count, storage}; }

  int32_t count = 0;
  QORGPSlotStorage storage;
};

template <class GP>
bool Is(const QORGPSlot& slot) {
  return slot.gp->GetMetaObject()->IsAKindOf(GP::MetaObject());
}

// Adds the primitive at this place, or all lines of the iso that starts there, and moves on.
bool AddNext(QORSurfacicRep& rep, std::span<const QORGPSlot> slots, std::span<const unsigned char> roles,
             size_t& next) {
  const QORGPSlot& slot = slots[next];
  const int role = roles[next] & ~HasAttributes;
  const bool hasLook = roles[next] & HasAttributes;
  const auto copyLook = [&] { return hasLook ? QORAllocateAttributes(slot.attributes) : nullptr; };
  if (role == FirstOfIso) {
    std::vector<QOR3DLineGP*> lines;
    do {
      if (!Is<QOR3DLineGP>(slots[next])) return false;
      lines.push_back(static_cast<QOR3DLineGP*>(slots[next].gp));
    } while (++next < slots.size() && (roles[next] & ~HasAttributes) == NextOfIso);
    for (QOR3DLineGP* const line : lines) line->AddRef();
    return SUCCEEDED(rep.AddGeomIso(lines.data(), copyLook(), static_cast<int>(lines.size())));
  }
  ++next;
  slot.gp->AddRef();
  if (role == Face) return SUCCEEDED(rep.AddGeomFace(slot.gp, copyLook()));
  if (role == Edge && Is<QOR3DEdgeGP>(slot))
    return SUCCEEDED(rep.AddGeomEdge(slot.gp)) &&
           (!hasLook || SUCCEEDED(rep.SetGeomEdgesAttribut(slot.attributes)));
  // An edge without its face has become a line.
  return SUCCEEDED(
      rep.AddGeomElt(role == Edge ? QORWireEdge : static_cast<QORGeomType>(role), slot.gp, copyLook()));
}

}  // namespace

const char* SurfacicRepForm::GetExtendedClass() const {
  return QORSurfacicRep::ClassName();
}

void SurfacicRepForm::Stream(QORStreamer& streamer) {
  auto& rep = static_cast<QORSurfacicRep&>(*static_cast<QORBaseUnknown*>(GetImpl()));
  const QORQMVSetting* const settings = streamer.GetQMVSettings();
  const Content content(rep, !settings || !settings->Has(QORQMVSetting::NoIsoparametrics));
  rep.QOR3DRep::Stream(streamer, 0);
  QORPrimitiveStream::Write(streamer, content.slots);
  streamer.WriteUChar(content.roles.data(), static_cast<int>(content.roles.size()));
  WriteMaterials(streamer, rep);
}

void SurfacicRepForm::UnStream(QORStreamer& streamer, void** object) const {
  QORSurfacicRep* const rep = QORSurfacicRep::CreateRep();
  if (!rep) throw std::bad_alloc();
  *object = static_cast<QORRep*>(rep);
  rep->QOR3DRep::UnStream(streamer);
  const QOR3DBoundingSphere bounds = std::as_const(*rep).GetBoundingElement();

  ReadSlots read;
  QORPrimitiveStream::Read(streamer, read.Get());
  std::vector<unsigned char> roles(static_cast<size_t>(read.count));
  streamer.ReadUChar(roles.data(), read.count);
  for (size_t next = 0; next < roles.size() && !streamer.IsCorrupted();) {
    if (!AddNext(*rep, read.Get().GetAll(), roles, next)) streamer.SetCorrupted();
  }
  ReadMaterials(streamer, *rep);
  rep->SetBoundingElement(bounds);
}

// Each application stands behind 1 + the index of its face; 0 ends the list.
void SurfacicRepForm::WriteMaterials(QORStreamer& streamer, const QORSurfacicRep& rep) {
  for (const auto& [face, materials] : rep._materialsOfFaces) {
    for (const QORMaterialApplication& application : materials.applications) {
      if (!application.GetVisuImpl()->HasStreamableMaterial(streamer)) continue;
      streamer.WriteUInt(static_cast<unsigned>(face) + 1);
      application.Stream(streamer, QORStreamAll);
    }
  }
  streamer.WriteUInt(0);
}

void SurfacicRepForm::ReadMaterials(QORStreamer& streamer, QORSurfacicRep& rep) {
  for (unsigned place; streamer.ReadUInt(place), place != 0 && !streamer.IsCorrupted();) {
    if (place > static_cast<unsigned>(rep.GeomNumberOfFaces())) return streamer.SetCorrupted();
    rep._materialsOfFaces[static_cast<int>(place) - 1].applications.emplace_back().Unstream(streamer,
                                                                                            QORStreamAll);
  }
}
