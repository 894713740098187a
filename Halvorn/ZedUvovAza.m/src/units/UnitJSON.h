#pragma once

#include <nlohmann/json_fwd.hpp>

#include "System/QORExport.h"
#include "units/UnitRecords.h"

// The JSON library's hooks for the records that make up the sections of a document, so that
// `root["lights"] = lights` and `root.at("lights").get_to(lights)` work. For the library's own use.
//
// JSON has no numbers that aren't finite: an optional member with one is left out, others get 0.
// A missing key or a value of the wrong kind raises the JSON library's exception, and leaves the member that
// was being read as it was. Numbers are clamped to their type.
namespace vis::unit {

using Json = nlohmann::json;

QOR_EXPORT void to_json(Json& json, const Header& record);
QOR_EXPORT void to_json(Json& json, const Binary& record);
QOR_EXPORT void to_json(Json& json, const Image& record);
QOR_EXPORT void to_json(Json& json, const Texture& record);
QOR_EXPORT void to_json(Json& json, const MappingDescription& record);
QOR_EXPORT void to_json(Json& json, const Light& record);
QOR_EXPORT void to_json(Json& json, const LightInstance& record);
QOR_EXPORT void to_json(Json& json, const Ambiance& record);
QOR_EXPORT void to_json(Json& json, const Camera& record);
QOR_EXPORT void to_json(Json& json, const Camera2D& record);
QOR_EXPORT void to_json(Json& json, const RenderFrame& record);
QOR_EXPORT void to_json(Json& json, const Material& record);
QOR_EXPORT void to_json(Json& json, const MaterialApplication& record);
QOR_EXPORT void to_json(Json& json, const DecalProjector& record);

QOR_EXPORT void from_json(const Json& json, Header& record);
QOR_EXPORT void from_json(const Json& json, Binary& record);
QOR_EXPORT void from_json(const Json& json, Image& record);
QOR_EXPORT void from_json(const Json& json, Texture& record);
QOR_EXPORT void from_json(const Json& json, MappingDescription& record);
QOR_EXPORT void from_json(const Json& json, Light& record);
QOR_EXPORT void from_json(const Json& json, LightInstance& record);
QOR_EXPORT void from_json(const Json& json, Ambiance& record);
QOR_EXPORT void from_json(const Json& json, Camera& record);
QOR_EXPORT void from_json(const Json& json, Camera2D& record);
QOR_EXPORT void from_json(const Json& json, RenderFrame& record);
QOR_EXPORT void from_json(const Json& json, Material& record);
QOR_EXPORT void from_json(const Json& json, MaterialApplication& record);
QOR_EXPORT void from_json(const Json& json, DecalProjector& record);

}  // namespace vis::unit
