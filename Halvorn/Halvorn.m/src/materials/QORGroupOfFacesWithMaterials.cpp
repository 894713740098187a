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
  streamer.Charge(QmvCharges::GroupOfFaces);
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
  if (!streamer.CheckCount(count, 1)) return;
  for (int face; count > 0; --count) {
    streamer.ReadInt(face);
    _faces.Append(face);
  }
  _materials.Unstream(streamer, QORStreamAllCompact);
}
