#pragma once

#include "units/UnitExport.h"

// Makes the items of a unit document. They are appended, and are the caller's to release, also those made
// before a failure. A document without the item's section gives E_FAIL; a malformed text or record raises an
// exception derived from std::exception. The handler may be null.
namespace vis::unit {

QOR_EXPORT HRESULT FromStrov(const SerializedData& data, QORVisAmbiance*& ambiance, CallbackHandler* handler);
QOR_EXPORT HRESULT FromStrov(const SerializedData& data, std::vector<QOR2DViewpoint*>& viewpoints);
QOR_EXPORT HRESULT FromStrov(const SerializedData& data, std::vector<QOR3DViewpoint*>& viewpoints);
QOR_EXPORT HRESULT FromStrov(const SerializedData& data, std::vector<QOR3DLightSourceRep*>& lights);
// A shader material is read as its base, and is null without one. Without applications, as in version 3.2,
// there is one for each material.
QOR_EXPORT HRESULT FromStrov(const SerializedData& data, std::vector<QORMaterialApplication*>& applications,
                             CallbackHandler* handler);
// One for each image. A document without images is no failure.
QOR_EXPORT HRESULT FromStrov(const SerializedData& data, std::vector<IVisTexturePtr>& textures,
                             CallbackHandler* handler);

}  // namespace vis::unit
