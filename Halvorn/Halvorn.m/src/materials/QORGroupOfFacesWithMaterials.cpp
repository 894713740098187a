#include "materials/QORGroupOfFacesWithMaterials.h"

#include <algorithm>

#include "materials/QORGraphicMaterial.h"
#include "materials/QORMaterialApplication.h"
#include "materials/VisMaterialApplication.h"
#include "stream/QORStreamer.h"
#include "stream/QmvCharges.h"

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
  if (!streamer.CheckCount(count, 1) || !streamer.Charge(QmvCharges::FaceOfGroup * count)) return;
  for (int face; count > 0; --count) {
    streamer.ReadInt(face);
    _faces.Append(face);
  }
  _materials.Unstream(streamer, QORStreamAllCompact);
}

void QORMaterialsOfGroups::Add(QORGroupOfFacesWithMaterials& group) {
  const QORMaterialApplication* const top = group.GetMaterialApplication();
  if (!top || !top->GetGraphicMaterial()) return;
  for (const int face : group.GetListOfFaces()) {
    QORVisAppliedMaterial*& shown = _ofFace[face];
    if (!shown || top->IsAbove(*shown->GetMaterialApplication())) shown = &group.GetMaterials();
  }
}

QORVisAppliedMaterial* QORMaterialsOfGroups::Find(int face, QORVisAppliedMaterial* own) const {
  if (_ofFace.empty() || (own && own->GetGraphicMaterial())) return own;
  const auto found = _ofFace.find(face);
  return found != _ofFace.end() ? found->second : own;
}
