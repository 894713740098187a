/*
 * Converts the records of a unit document to JSON and back from one table of members for each
 * record. A table, an overload of Members, hands key and reference pairs to a visitor; Write
 * passes a visitor that stores them in an object, Read one that fetches them. Both choose by type
 * how a value is treated and call themselves for nested values, while the WriteMember and
 * ReadMember overloads deal with optional members. The to_json and from_json hooks at the end make
 * this available to the JSON library.
 */
#include "units/UnitJSON.h"

#include <algorithm>
#include <cmath>
#include <concepts>
#include <limits>
#include <nlohmann/json.hpp>

namespace vis::unit {
namespace {

// Pairs a key with a reference into the record, so a copy of a Member still reads and writes the
// record itself.
template <class T>
struct Member {
  const char* key;
  T& value;
};
// For a constant record T is deduced as a const type, which is how the same table serves writing
// and reading.
template <class T>
Member(const char*, T&) -> Member<T>;

// The writer's records are constant, the reader's are not.
template <class T, class... Records>
concept Is = (std::same_as<std::remove_const_t<T>, Records> || ...);

// One table of members a record, in the order in which they are read.
#define KEY(member)   \
  Member {            \
#member, r.member \
  }

// The tables have to stand above Write and Read: these find them by ordinary lookup, as
// argument-dependent lookup doesn't look into an unnamed namespace. The macro makes the key from
// the member's name, so renaming a member in its record changes the document format.
void Members(Is<Header> auto& r, auto visit) {
  visit(KEY(content), KEY(generator), KEY(version));
}

// The record's data pointer is left out on purpose of the table: it is neither written nor read,
// and is filled in after reading.
void Members(Is<Binary> auto& r, auto visit) {
  visit(KEY(uri), KEY(extUri), KEY(byteLength));
}

void Members(Is<Image> auto& r, auto visit) {
  visit(KEY(name), KEY(binary), KEY(byteOffset), KEY(byteLength), KEY(format), KEY(usage), KEY(uid));
}

void Members(Is<Operator> auto& r, auto visit) {
  visit(KEY(type), KEY(transform));
}

// The key "operator" is a C++ keyword and can't be a member's name, so this pair is spelled out
// instead of made by the macro.
void Members(Is<MappingDescription> auto& r, auto visit) {
  visit(KEY(slot), Member{"operator", r.mappingOperator}, KEY(uvTransform));
}

void Members(Is<Texture> auto& r, auto visit) {
  visit(KEY(image), KEY(uWrap), KEY(vWrap), KEY(minFilter), KEY(magFilter), KEY(borderColor), KEY(mapping));
}

// Shared by the light kinds, which call it before they visit their own members. Under the name
// Members it would, having no constraint, also accept records that lack a table, where now the
// compiler stops.
void LightMembers(auto& r, auto visit) {
  visit(KEY(name), KEY(type), KEY(emissionColor), KEY(emissionValue));
}

void Members(Is<PointLight> auto& r, auto visit) {
  LightMembers(r, visit);
  visit(KEY(emissionMode), KEY(profileTexture));
}

void Members(Is<EnvironmentLight> auto& r, auto visit) {
  LightMembers(r, visit);
  visit(KEY(image), KEY(projection));
}

void Members(Is<SkyLight> auto& r, auto visit) {
  LightMembers(r, visit);
  visit(KEY(sun_direction), KEY(enabled), KEY(intensity), KEY(altitude));
}

void Members(Is<SpotLight> auto& r, auto visit) {
  LightMembers(r, visit);
  visit(KEY(emissionMode), KEY(cutoffAngle), KEY(falloffAngle));
}

void Members(Is<DirectionalLight> auto& r, auto visit) {
  LightMembers(r, visit);
  visit(KEY(emissionMode));
}

void Members(Is<SphereLight, DiskLight> auto& r, auto visit) {
  LightMembers(r, visit);
  visit(KEY(emissionMode), KEY(radius));
}

void Members(Is<RectangleLight> auto& r, auto visit) {
  LightMembers(r, visit);
  visit(KEY(emissionMode), KEY(width), KEY(height));
}

void Members(Is<TubeLight> auto& r, auto visit) {
  LightMembers(r, visit);
  visit(KEY(emissionMode), KEY(radius), KEY(width));
}

void Members(Is<LightInstance> auto& r, auto visit) {
  visit(KEY(matrix), KEY(light), KEY(castShadows), KEY(cameraAligned));
}

void Members(Is<Background> auto& r, auto visit) {
  visit(KEY(type), KEY(colors), KEY(horizonHeight), KEY(image), KEY(sizeScaling), KEY(intensity));
}

void Members(Is<BackgroundGeometry> auto& r, auto visit) {
  visit(KEY(type), KEY(size), KEY(shootPosition));
}

void Members(Is<TransparentGround> auto& r, auto visit) {
  visit(KEY(type), KEY(height), KEY(color), KEY(reflectivity), KEY(glossiness), KEY(shadowIntensity));
}

void Members(Is<PhysicalGround> auto& r, auto visit) {
  visit(KEY(type), KEY(height), KEY(color), KEY(material));
}

void Members(Is<AmbientOcclusion> auto& r, auto visit) {
  visit(KEY(activation), KEY(radius), KEY(intensity));
}

void Members(Is<Reflection> auto& r, auto visit) {
  visit(KEY(activation));
}

void Members(Is<RenderSettings> auto& r, auto visit) {
  visit(KEY(ambientOcclusion), KEY(reflection));
}

void Members(Is<Ambiance> auto& r, auto visit) {
  visit(KEY(name), KEY(transform), KEY(background), KEY(backgroundGeometry), KEY(ground),
        KEY(environmentLight), KEY(directionalLights), KEY(renderSettings));
}

void Members(Is<Autoexposure> auto& r, auto visit) {
  visit(KEY(autoexposure), KEY(clampMin), KEY(clampMax), KEY(regionOfInterest));
}

void Members(Is<MotionBlur> auto& r, auto visit) {
  visit(KEY(strength));
}

void Members(Is<ToneMapper> auto& r, auto visit) {
  visit(KEY(type), KEY(crushBlack), KEY(burnHighlight), KEY(saturation), KEY(colorCorrection));
}

void Members(Is<Bloom> auto& r, auto visit) {
  visit(KEY(intensity), KEY(lightThreshold));
}

void Members(Is<Vignetting> auto& r, auto visit) {
  visit(KEY(power));
}

void Members(Is<Camera> auto& r, auto visit) {
  visit(KEY(name), KEY(type), KEY(matrix), KEY(autoNearFar), KEY(nearFar), KEY(sensorSize), KEY(sensorShift),
        KEY(iso), KEY(exposure), KEY(autoexposure), KEY(shutterSpeed), KEY(motionBlur), KEY(gammaCorrection),
        KEY(toneMapper), KEY(bloom), KEY(vignetting), KEY(colorGrading), KEY(scale), KEY(focalLength),
        KEY(focusDistance), KEY(aperture), KEY(blades), KEY(bladesRotation), KEY(projectionDir));
}

void Members(Is<Camera2D> auto& r, auto visit) {
  visit(KEY(name), KEY(type), KEY(zoom), KEY(zoomRatio), KEY(zoomType), KEY(origin));
}

void Members(Is<RenderFrame> auto& r, auto visit) {
  visit(KEY(name), KEY(camera), KEY(resolution), KEY(layer));
}

// Both records have the same keys and differ only in the type of value, which Write and Read work
// out for themselves.
void Members(Is<ScalarMaterialParameter, ColorMaterialParameter> auto& r, auto visit) {
  visit(KEY(value), KEY(texture), KEY(MADCoefficients));
}

void Members(Is<TextureMaterialParameter> auto& r, auto visit) {
  visit(KEY(texture), KEY(MADCoefficients));
}

void Members(Is<BasicMaterial> auto& r, auto visit) {
  visit(KEY(type), KEY(useGASColor), KEY(AmbientColor), KEY(AmbientCoeff), KEY(DiffuseColor),
        KEY(DiffuseCoeff), KEY(SpecularColor), KEY(SpecularCoeff), KEY(TransparencyCoeff),
        KEY(ReflectionCoeff), KEY(ShininessCoeff), KEY(Texture), KEY(TextureFunction), KEY(TextureMapping),
        KEY(ProjectionPlaneS), KEY(ProjectionPlaneT), KEY(UseAlphaChannel));
}

void Members(Is<PhysicalMaterial> auto& r, auto visit) {
  visit(KEY(name), KEY(type), KEY(uri), KEY(useGASColor), KEY(uv0Transform), KEY(uv1Transform),
        KEY(transparent), KEY(opacity), KEY(alphaTest), KEY(diffuse), KEY(diffuseAlpha),
        KEY(useAlphaDiffuseChannel), KEY(emissive), KEY(specular), KEY(glossiness), KEY(occlusionMap),
        KEY(bumpMap), KEY(normalMap), KEY(normalScale), KEY(normalMapFlipY), KEY(displacement),
        KEY(fresnelTransparency), KEY(coating), KEY(proceduralCoating), KEY(coatingSpecular),
        KEY(coatingGlossiness), KEY(coatingNormalBump), KEY(coatingNormalScale), KEY(coatingNormalMap),
        KEY(anisotropy), KEY(anisotropyAngle), KEY(flakes), KEY(flakesColor), KEY(pearlFlakesColor),
        KEY(flakesScale), KEY(flakesBump), KEY(flakesRoughness), KEY(flakesDensity), KEY(pearlFlakesBump),
        KEY(pearlFlakesDensity), KEY(scatteringCoefficient), KEY(absorptionCoefficient));
}

// One table for three generations of a material. KVPBR2021xMaterial, for example, has since2021
// true and since2022 false, so it gets subtype, sheen and sheenColor but not flipFlop or
// abbeNumber. The branches have to be if constexpr in a template: a discarded one isn't
// instantiated, so a record need not have the members named there.
template <Is<KVPBRMaterial, KVPBR2021xMaterial, KVPBR2022xMaterial> Record>
void Members(Record& r, auto visit) {
  constexpr bool since2021 = !Is<Record, KVPBRMaterial>, since2022 = Is<Record, KVPBR2022xMaterial>;
  visit(KEY(name), KEY(type));
  if constexpr (since2021) visit(KEY(subtype));
  visit(KEY(useGASColor), KEY(albedo), KEY(metallic), KEY(roughness), KEY(anisotropy),
        KEY(anisotropyRotation), KEY(normal));
  if constexpr (since2021) visit(KEY(displacement), KEY(translucency));
  visit(KEY(transparency), KEY(cutoutOpacity), KEY(cutoutFromAlbedoAlpha), KEY(alphaTest));
  if constexpr (!since2022) visit(KEY(sheen));
  if constexpr (since2021) visit(KEY(sheenColor), KEY(sheenRoughness));
  visit(KEY(specular), KEY(specularTint), KEY(flakeCoverage), KEY(flakeColor), KEY(flakeSize),
        KEY(flakeRoughness));
  if constexpr (since2022) visit(KEY(flipFlop), KEY(flipFlopColor));
  visit(KEY(clearcoat), KEY(clearcoatRoughness), KEY(clearcoatNormal), KEY(emissionEnergyNormalization),
        KEY(emissionColor), KEY(emissionValue), KEY(emissionMode), KEY(thinWalled), KEY(ior));
  if constexpr (since2022) visit(KEY(abbeNumber));
  visit(KEY(attenuationColor), KEY(attenuationDistance), KEY(subsurfaceColor));
  if constexpr (since2021) visit(KEY(subsurfaceAnisotropy));
}

void Members(Is<ShaderParameter> auto& r, auto visit) {
  visit(KEY(parameterName), KEY(parameterType), KEY(parameterValue));
}

void Members(Is<ShaderMaterial> auto& r, auto visit) {
  visit(KEY(name), KEY(shaderName), KEY(type), KEY(activeTechnique), KEY(shaderParameters), KEY(useGASColor),
        KEY(baseMaterial));
}

void Members(Is<TextureMapping> auto& r, auto visit) {
  visit(KEY(parameter), KEY(mapping));
}

void Members(Is<MaterialApplication> auto& r, auto visit) {
  visit(KEY(material), KEY(layer), KEY(inheritance), KEY(textureMappings), KEY(isDecalApplied),
        KEY(isDecalAttached), KEY(decalProjector));
}

void Members(Is<DecalProjector> auto& r, auto visit) {
  visit(KEY(uid), Member{"operator", r.mappingOperator}, KEY(boundingShape), KEY(mode), KEY(implicitScale));
}

#undef KEY

template <class T>
concept Text = std::same_as<T, std::string>;
// Strings have reserve too, so they have to be excluded, or they would be written as arrays of
// characters.
template <class T>
concept List = !Text<T> && requires(T list) {
  list.reserve(0);
};
// Meant for std::array. A std::pair would match as well, but lacks the value_type, size and
// indexing that the code relies on.
template <class T>
concept FixedArray = requires {
  std::tuple_size<T>::value;
};
template <class T>
concept Variant = requires {
  std::variant_size<T>::value;
};

// An array is finite only if its elements are. Lists and records count as finite here, since their
// contents are looked at one by one when they are written.
template <class T>
bool IsFinite(const T& value) {
  if constexpr (std::floating_point<T>)
    return std::isfinite(value);
  else if constexpr (FixedArray<T>)
    return std::ranges::all_of(value, IsFinite<typename T::value_type>);
  else
    return true;
}

// Declared ahead because WriteMember and Write call each other, and lookup by argument wouldn't
// find a function of the unnamed namespace later.
template <class T>
Json Write(const T& value);

template <class T>
void WriteMember(const char* key, Json& object, const T& value) {
  object[key] = Write(value);
}

// An absent value leaves no key behind. An optional {1, NaN, 2} is dropped as a whole, while the
// same array in a plain member is written element by element as [1, 0, 2].
template <class T>
void WriteMember(const char* key, Json& object, const std::optional<T>& value) {
  if (value && IsFinite(*value)) WriteMember(key, object, *value);
}

template <class T>
Json Write(const T& value) {
  if constexpr (std::is_arithmetic_v<T> || Text<T>) {
    return IsFinite(value) ? Json(value) : Json(0.0);
  } else if constexpr (std::is_enum_v<T>) {
    return WordOf(value);
  } else if constexpr (List<T> || FixedArray<T>) {
    Json::array_t array;
    array.reserve(value.size());
    for (const auto& element : value) array.push_back(Write(element));
    return array;
  } else if constexpr (Variant<T>) {
    // Only the held kind is written, with nothing around it; its type member is what lets ReadKind
    // find the kind again.
    return std::visit([](const auto& kind) { return Write(kind); }, value);
  } else {
    Json object;  // stays null where no member is present
    // The members are visited from left to right, but the order doesn't show in the text, because
    // nlohmann::json keeps its keys sorted.
    Members(value, [&](auto... members) { (WriteMember(members.key, object, members.value), ...); });
    return object;
  }
}

// Reads through double, truncates towards zero and clamps. For a 32-bit int, 3e9 becomes
// 2147483647 and -7.9 becomes -7; for an unsigned type, -5 becomes 0.
template <class T>
T ReadNumber(const Json& json) {
  using Limits = std::numeric_limits<T>;
  if constexpr (std::same_as<T, uint64_t>) {
    // Above 2^53 a double can't hold every integer: 9007199254740993 would come back as
    // 9007199254740992.
    if (json.is_number_unsigned()) return json.get<T>();  // a double would round it
  } else if (json.is_boolean()) {
    // The library converts no boolean to double, so true and false are turned into 1 and 0 here.
    // For uint64_t a boolean raises an exception.
    return json.get<bool>();
  }
  const double number = json.get<double>();
  // The comparison has to include equality. The largest uint64_t rounds up to 2^64 as a double,
  // and casting that back would be undefined.
  if (number >= static_cast<double>(Limits::max())) return Limits::max();
  return number > static_cast<double>(Limits::lowest()) ? static_cast<T>(number) : Limits::lowest();
}

// Needed because the library also lets other values be iterated: without the check a lone 5 would
// be read as the list [5], and null as an empty one.
void RequireArray(const Json& json) {
  if (!json.is_array()) json.get<Json::array_t>();  // raises the library's own error
}

template <class T>
void Read(const Json& json, T& value);
// These plain functions win over the template for their types, provided that they are declared
// before the templates that call Read. Otherwise such members would silently take the template's
// general way.
void Read(const Json& json, Ground& ground);
void Read(const Json& json, ShaderParameterValue& value);

// Starts from a default value and returns it only when complete, so an exception leaves the
// caller's target untouched.
template <class T>
T Fresh(const Json& json) {
  T value{};
  Read(json, value);
  return value;
}

// A missing key clears the member, so a record that is read into twice keeps nothing of the first
// time. A null under the key isn't the same as a missing key: it is read like any value, and
// raises for a number.
template <class T>
void GetOptional(const char* key, const Json& object, std::optional<T>& value) {
  if (const auto found = object.find(key); found != object.end())
    value = Fresh<T>(*found);
  else
    value.reset();
}

template <class T>
void ReadMember(const char* key, const Json& object, T& value) {
  Read(object.at(key), value);
}

template <class T>
void ReadMember(const char* key, const Json& object, std::optional<T>& value) {
  GetOptional(key, object, value);
  // An absent subtype is filled in, so after reading the member always has a value, and writing
  // the record again adds the key.
  if constexpr (std::same_as<T, MaterialSubtype>) value = value.value_or(MaterialSubtype::Generic);
}

// Lights and materials: the kind is the one whose records start with the object's type.
template <class... Kinds>
void ReadKind(const Json& json, std::variant<Kinds...>& value) {
  // The constant operator[] has no defined result for a key that an object lacks, so at has to be
  // used for objects.
  const Json& word = json.is_object() ? json.at("type") : json["type"];  // each raises its own error
  // The kinds have to share one type for their type member, and each must start with a value of
  // its own. If none matches, the variant keeps what it held, which for one made by Fresh is its
  // first kind.
  const auto type = Fresh<std::common_type_t<decltype(Kinds::type)...>>(word);
  ((type == Kinds().type ? void(value = Fresh<Kinds>(json)) : void()), ...);
}

// The order of the branches matters: bool is an arithmetic type too, but takes only true and
// false, not numbers. Arrays and lists are built aside and assigned when complete; a record is
// filled in place, so after an exception the members before the failing one are already new.
template <class T>
void Read(const Json& json, T& value) {
  if constexpr (std::same_as<T, bool> || Text<T>) {
    value = json.get<T>();
  } else if constexpr (std::is_arithmetic_v<T>) {
    value = ReadNumber<T>(json);
  } else if constexpr (std::is_enum_v<T>) {
    // An enum never raises for a value of the wrong kind; anything but a string becomes the
    // fallback of its type.
    value = json.is_string() ? ValueOf<T>(json.get_ref<const std::string&>()) : Fallback<T>;
  } else if constexpr (FixedArray<T>) {
    RequireArray(json);
    T array;
    // Surplus elements are ignored and missing ones raise: three floats can be read from [1, 2, 3,
    // 4], but not from [1, 2].
    for (size_t i = 0; i < array.size(); ++i) Read(json.at(i), array[i]);
    value = array;
  } else if constexpr (List<T>) {
    RequireArray(json);
    T elements;
    elements.reserve(json.size());
    for (const Json& element : json) Read(element, elements.emplace_back());
    value = std::move(elements);
  } else if constexpr (Variant<T>) {
    ReadKind(json, value);
  } else {
    // On a null, find answers as for a missing key, so a record with only optional members, which
    // Write leaves null when empty, reads back as empty.
    Members(value, [&](auto... members) { (ReadMember(members.key, json, members.value), ...); });
  }
}

// Fresh finishes before the assignment, so a failed try doesn't change ground. Exceptions other
// than the JSON library's pass through.
template <class Kind>
bool TryGround(const Json& json, Ground& ground) {
  try {
    ground = Fresh<Kind>(json);
    return true;
  } catch (const Json::exception&) {
    return false;
  }
}

// The kind follows from which record can be read without an exception, not from the type word as
// in ReadKind. What both can read becomes a PhysicalGround, so the order of the tries counts. A
// ground that neither can read becomes the default one and doesn't fail the ambiance around it.
void Read(const Json& json, Ground& ground) {
  if (!TryGround<PhysicalGround>(json, ground) && !TryGround<TransparentGround>(json, ground)) ground = {};
}

// The longest shape that the leading numbers fill.
void Read(const Json& json, ShaderParameterValue& value) {
  // Booleans count as numbers, as they do in ReadNumber, so a lone true gives the float 1.
  const auto isNumber = [](const Json& element) { return element.is_number() || element.is_boolean(); };
  const auto count =
      json.is_array() ? std::find_if_not(json.begin(), json.end(), isNumber) - json.begin() : 0;
  // [1, 2, 3, 4, 5] has five leading numbers and gives the four floats 1 to 4; [1, 2, "a", 4] has
  // two and gives 1 and 2. The elements past the chosen shape are dropped, and a string or an
  // empty array gives 0.
  if (count >= 16)
    value = Fresh<Matrix4>(json);
  else if (count >= 4)
    value = Fresh<Float4>(json);
  else if (count == 3)
    value = Fresh<Float3>(json);
  else if (count == 2)
    value = Fresh<Float2>(json);
  else if (isNumber(json))
    value = Fresh<float>(json);
  else
    value = 0;
}

}  // namespace

// The hooks have to be in this namespace and outside the unnamed one, since the library finds them
// through the namespace of the record, or of the kinds for a variant such as Light.
#define HOOKS(Record)                                \
  void to_json(Json& json, const Record& record) {   \
    json = Write(record);                            \
  }                                                  \
  void from_json(const Json& json, Record& record) { \
    Read(json, record);                              \
  }

// Needed only for records that are handed to the library directly, on their own or in a vector.
// Nested ones, such as Background or Operator, are reached through Write and Read. A new entry
// also needs its two declarations in the header.
HOOKS(Header)
HOOKS(Binary)
HOOKS(Image)
HOOKS(Texture)
HOOKS(MappingDescription)
HOOKS(Light)
HOOKS(LightInstance)
HOOKS(Ambiance)
HOOKS(Camera)
HOOKS(Camera2D)
HOOKS(RenderFrame)
HOOKS(Material)
HOOKS(MaterialApplication)
HOOKS(DecalProjector)

}  // namespace vis::unit
