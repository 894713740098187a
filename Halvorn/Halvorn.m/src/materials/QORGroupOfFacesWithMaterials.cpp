/*
 * Gives groups of faces their own materials and decides which materials a single face is shown
 * with. A group streams its name, its face numbers and its materials. QORGroupsOfFaces owns the
 * groups and indexes their materials by face while a group is added. Find relies on that index
 * alone, so a group must have its faces, for instance from Unstream, before it is passed to Add.
 */
#include "materials/QORGroupOfFacesWithMaterials.h"

#include <algorithm>

#include "materials/QORGraphicMaterial.h"
#include "materials/QORMaterialApplication.h"
#include "materials/VisMaterialApplication.h"
#include "stream/QORStreamer.h"
#include "stream/QmvCharges.h"

// Without applications, a name or a face is enough to make a group worth storing. With
// applications, at least one needs a streamable material; faces alone no longer count.
bool QORGroupOfFacesWithMaterials::GetStreamable() const {
  if (GetNumberOfMaterialApplication() == 0) return _faces.Size() != 0 || !_name.IsEmpty();
  return std::ranges::any_of(GetListOfMaterialApplication(), [](const QORMaterialApplication* application) {
    return application->GetGraphicMaterial() && application->GetGraphicMaterial()->GetStreamable();
  });
}

void QORGroupOfFacesWithMaterials::Stream(QORStreamer& streamer) const {
  streamer.Charge(QmvCharges::GroupOfFaces + QmvCharges::FaceOfGroup * _faces.Size());
  streamer.WriteString(_name.ConvertToChar());
  streamer.WriteInt(_faces.Size());
  for (const int face : _faces) streamer.WriteInt(face);
  _materials.Stream(streamer, QORStreamAllCompact);
}

void QORGroupOfFacesWithMaterials::Unstream(QORStreamer& streamer) {
  streamer.Charge(QmvCharges::GroupOfFaces);
  _name = streamer.ReadString();
  int count;
  streamer.ReadInt(count);
  // The count comes from the stream, so it is checked and charged before the loop. If it is
  // refused, the group keeps its name but gets neither faces nor materials.
  if (!streamer.CheckCount(count, 1) || !streamer.Charge(QmvCharges::FaceOfGroup * count)) return;
  for (int face; count > 0; --count) {
    streamer.ReadInt(face);
    _faces.Append(face);
  }
  _materials.Unstream(streamer, QORStreamAllCompact);
}

QORGroupOfFacesWithMaterials& QORGroupsOfFaces::Add(std::unique_ptr<QORGroupOfFacesWithMaterials> group) {
  // The index holds plain pointers into the group. They survive growth of _groups because only the
  // unique_ptr moves, not the group.
  for (const int face : group->GetListOfFaces()) _ofFace[face].push_back(&group->GetMaterials());
  return *_groups.emplace_back(std::move(group));
}

void QORGroupsOfFaces::Clear() {
  // The index goes first, as it points into the groups.
  _ofFace.clear();
  _groups.clear();
}

bool QORGroupsOfFaces::HaveMaterials() const {
  return std::ranges::any_of(_groups,
                             [](const auto& group) { return group->GetMaterials().GetGraphicMaterial(); });
}

QORVisAppliedMaterial* QORGroupsOfFaces::Find(int face, QORVisAppliedMaterial* own) const {
  if (_groups.empty() || (own && own->CoversFace())) return own;
  const auto found = _ofFace.find(face);
  if (found == _ofFace.end()) return own;
  QORVisAppliedMaterial* shown = own && own->GetGraphicMaterial() ? own : nullptr;
  // Materials that cover the face beat those that do not; on a tie, own stays, and between groups
  // IsAbove decides. With own not covering, a group A that does not cover loses, a covering B
  // wins, and a covering C must then be above B.
  const auto isBetter = [&](const QORVisAppliedMaterial& materials) {
    if (!shown || materials.CoversFace() != shown->CoversFace()) return !shown || materials.CoversFace();
    return shown != own && materials.GetMaterialApplication()->IsAbove(*shown->GetMaterialApplication());
  };
  for (QORVisAppliedMaterial* const materials : found->second) {
    if (materials->GetGraphicMaterial() && isBetter(*materials)) shown = materials;
  }
  return shown ? shown : own;
}
