// The members of an ambiance as bags of parameters, and those bags in the user's preferences.

#include "ambiance/QORVisAmbiance.h"
#include "ambiance/QORVisParameters.h"
#include "ambiance/QORVisStreamer.h"
#include "geometry/QORToMatrix.h"

namespace {

using Ambiance = QORVisAmbiance;
using Bag = QORVisParameters;
using Sky = Ambiance::Background;
using Level = QORVisStreamer::Level;

constexpr float Unlimited = 1e10f;

// Put and Take choose among these overloads by the member's type. The fields refer to the object
// passed in, since Take fills its own member through them, so a list must not outlive that object.
// The names are the keys in the bag, and so in the preferences too.
QORVisFields FieldsOf(QORMathVectorf& angles) {
  return {QORVisFieldOf(angles.x, "RotationX").Range(0, 360, 1),
          QORVisFieldOf(angles.y, "RotationY").Range(0, 360, 1),
          QORVisFieldOf(angles.z, "RotationZ").Range(0, 360, 1)};
}

QORVisFields FieldsOf(Sky& m) {
  return {QORVisFieldOf(m.intensity, "Intensity").Range(0, 1, -1)};
}

QORVisFields FieldsOf(Sky::Color& m) {
  return {QORVisFieldOf(m.color, "Color")};
}

QORVisFields FieldsOf(Sky::Gradient& m) {
  return {QORVisFieldOf(m.top, "ColorTop"), QORVisFieldOf(m.bottom, "ColorBottom")};
}

QORVisFields FieldsOf(Sky::GradientWithHorizon& m) {
  return {QORVisFieldOf(m.top, "ColorTop"), QORVisFieldOf(m.bottom, "ColorBottom"),
          QORVisFieldOf(m.groundTop, "ColorGroundTop"), QORVisFieldOf(m.groundBottom, "ColorGroundBottom"),
          QORVisFieldOf(m.horizonHeight, "HorizonHeight").Range(-1, 1, 0.001f)};
}

QORVisFields FieldsOf(Ambiance::BackgroundGeometry& m) {
  return {QORVisFieldOf(m.size, "Size").Range(0, Unlimited), QORVisFieldOf(m.shootPosition, "ShootPosition")};
}

QORVisFields FieldsOf(Ambiance::Ground& m) {
  return {QORVisFieldOf(m.height, "Height").Range(-1, 1, -1)};
}

QORVisFields FieldsOf(Ambiance::Ground::Transparent& m) {
  return {QORVisFieldOf(m.reflectivity, "Reflectivity").Range(0, 1, 0.001f),
          QORVisFieldOf(m.glossiness, "Glossiness").Range(0, 1, 0.001f),
          QORVisFieldOf(m.shadowIntensity, "ShadowIntensity").Range(0, 1, 0.001f)};
}

QORVisFields FieldsOf(Ambiance::EnvironmentLight& m) {
  return {QORVisFieldOf(m.value, "Value").Range(0, Unlimited)};
}

QORVisFields FieldsOf(Ambiance::SkyLight& m) {
  return {QORVisFieldOf(m.sunDirection, "SunDirection"),
          QORVisFieldOf(m.observerAltitude, "ObserverAltitude").Range(0, Unlimited),
          QORVisFieldOf(m.intensity, "Intensity").Range(0, Unlimited)};
}

QORVisFields FieldsOf(Ambiance::RenderSettings::AmbientOcclusion& m) {
  return {QORVisFieldOf(m.radius, "Radius").Range(0, Unlimited),
          QORVisFieldOf(m.intensity, "Intensity").Range(0, 4, 0.01f),
          QORVisFieldOf(m.activation, "Activation"),
          QORVisFieldOf(m.hqaoRadius, "HQAORadius").Range(0, Unlimited)};
}

QORVisFields FieldsOf(Ambiance::RenderSettings::Reflections& m) {
  return {QORVisFieldOf(m.activation, "Activation")};
}

// A light as its bag has it.
struct FlatLight {
  Ambiance::Light light;
  QORMathDirectionf direction{0, 0, 1};
  // An integer copy of the light's axis for the state field; GetLight fills it and ModifyLight
  // casts it back to EAxis.
  int32_t axis = Ambiance::Light::eGlobal;
};

QORVisFields FieldsOf(FlatLight& m) {
  return {QORVisFieldOf(m.light.color, "Color"),
          QORVisFieldOf(m.light.value, "Value").Range(0, Unlimited),
          QORVisFieldOf(m.direction, "Direction"),
          QORVisFieldOf(m.light.castShadows, "CastShadows"),
          QORVisFieldOf(m.axis, "Axis").States("Global;Camera"),
          QORVisFieldOf(m.light.factice, "Factice")};
}

// A state that the lookup leaves unset reads as 0, so a bag without a Type is treated like one
// whose Type is 0.
int GetState(const Bag& bag, const char* name = "Type") {
  int state = 0;
  bag.GetParamState(name, state);
  return state;
}

// Takes a copy, since FieldsOf needs an object it can modify and the getters pass const content.
// The three tests are independent, and a kind that meets none of them adds nothing. An overload of
// FieldsOf for an ambiance type must stand above this template: lookup does not find a later one,
// and the requires test then drops its fields without an error.
template <class Member>
void Put(Member member, Bag& bag) {
  if constexpr (requires { FieldsOf(member); }) QORVisEnvBlock::ToParameters(FieldsOf(member), bag);
  if constexpr (requires { member.image; }) member.image.GetParameter("Image", bag);
  if constexpr (std::same_as<Member, Sky::BackPlate>)
    bag.SetParamState("SizeScaling", member.sizeScaling, QORUnicodeString("BestFit;FitWidth;FitHeight"));
}

// What the bag lacks has its default.
template <class Member>
Member Take(const Bag& bag) {
  // Starts from a fresh object, not from the ambiance's present one, so a setter fed by Take
  // replaces and does not merge: a light bag holding just a Color brings back the default Value
  // and Direction.
  Member member;
  if constexpr (requires { FieldsOf(member); }) QORVisEnvBlock::FromParameters(FieldsOf(member), bag);
  if constexpr (requires { member.image; }) member.image.SetParameter("Image", bag);
  if constexpr (std::same_as<Member, Sky::BackPlate>)
    member.sizeScaling = Sky::BackPlate::ESizeScaling{GetState(bag, "SizeScaling")};
  return member;
}

// Only ambiances convert between angles and rotations.
QORHandler<Ambiance> MakeScratch() {
  return QORHandler<Ambiance>::Adopt(Ambiance::Create(nullptr));
}

// Ties a member's level in the preferences to the type that Get and Set take. The transformation,
// the name and the lights are absent, as _Write and CreateFromSettings handle them apart.
struct StoredMember {
  const char* level;
  Ambiance::EObjectType type;
};
// The level names are stored keys, used for both writing and reading, so their exact spelling
// matters: after a change, values saved under the old key would no longer be found.
constexpr StoredMember StoredMembers[] = {{"Background", Ambiance::eBackground},
                                          {"BackgroundGeometry", Ambiance::eBackgroundGeometry},
                                          {"Ground", Ambiance::eGround},
                                          {"EnvironementLight", Ambiance::eEnvironmentLight},
                                          {"SkyLight", Ambiance::eSkyLight},
                                          {"RenderSettings.AO", Ambiance::eAmbientOcclusion},
                                          {"RenderSettings.Reflections", Ambiance::eReflections}};

}  // namespace

// The texture wins over the path, so the bag receives one or the other under the same name.
void Ambiance::Image::GetParameter(const QORString& name, Bag& bag) const {
  if (_texture)
    bag.SetParamTexture(name.CastToCharPtr(), _texture);
  else
    bag.SetParamTexture(name.CastToCharPtr(), _path);
}

void Ambiance::Image::SetParameter(const QORString& name, const Bag& bag) {
  IVisTexturePtr texture;
  QORString path;
  const bool loaded = SUCCEEDED(bag.GetParamTexture(name.CastToCharPtr(), texture)) && texture;
  if (!loaded) bag.GetParamTexture(name.CastToCharPtr(), path);
  // The same path again leaves the texture held for it in place. With _path "a.dds", a bag that
  // says "a.dds" changes nothing, while "b.dds" drops the texture and replaces the path.
  if (!loaded && path == _path) return;
  _texture = texture;
  _path = path;
}

// The index counts for lights only; the other types ignore it, and _Write passes 0 for them.
void Ambiance::Get(EObjectType type, unsigned index, Bag& bag) const {
  switch (type) {
    case eTransformation:
      Put(_content.angles, bag);
      bag.SetParamVector("Translation", _content.translation);
      return;
    case eName:
      bag.SetParamString("Name", _name);
      return;
    case eBackground:
      return GetBackground(bag);
    case eBackgroundGeometry:
      return GetBackgroundGeometry(bag);
    case eGround:
      return GetGround(bag);
    case eLight:
      return GetLight(index, bag);
    case eEnvironmentLight:
      return GetEnvironmentLight(bag);
    case eAmbientOcclusion:
      return GetAmbientOcclusion(bag);
    case eReflections:
      return GetReflections(bag);
    case eSkyLight:
      return GetSkyLight(bag);
  }
}

void Ambiance::Set(EObjectType type, unsigned index, const Bag& bag) {
  switch (type) {
    case eTransformation: {
      const auto angles = Take<QORMathVectorf>(bag);
      QORMathVector translation;
      bag.GetParamVector("Translation", translation);
      SetRotationAngles(angles.x, angles.y, angles.z);
      return SetTranslation(translation);
    }
    case eName:
      bag.GetParamString("Name", _name);
      return;
    case eBackground:
      return SetBackground(bag);
    case eBackgroundGeometry:
      return SetBackgroundGeometry(bag);
    case eGround:
      return SetGround(bag);
    case eLight:
      return ModifyLight(index, bag);
    case eEnvironmentLight:
      return SetEnvironmentLight(bag);
    case eAmbientOcclusion:
      return SetAmbientOcclusion(bag);
    case eReflections:
      return SetReflections(bag);
    case eSkyLight:
      return SetSkyLight(bag);
  }
}

void Ambiance::GetBackground(Bag& bag) const {
  bag.SetParamState("Type", GetBackgroundType(),
                    QORUnicodeString("None;Uniform;Gradient;GradientWithHorizon;CubeMap;LatLong;Backplate;"));
  // The common part and the active kind share one flat bag, so a kind must not reuse the name
  // Intensity or Type.
  Put(_content.background, bag);
  std::visit([&bag](const auto& kind) { Put(kind, bag); }, _content.backgroundKind);
}

// The type of the argument selects the overload: Sky sets the common part, and each kind sets
// itself. The common part is set even when the type is None, and a number outside the cases sets
// no kind.
void Ambiance::SetBackground(const Bag& bag) {
  SetBackground(Take<Sky>(bag));
  switch (GetState(bag)) {
    case Sky::eNone:
      return RemoveBackground();
    case Sky::eUniform:
      return SetBackground(Take<Sky::Color>(bag));
    case Sky::eGradient:
      return SetBackground(Take<Sky::Gradient>(bag));
    case Sky::eGradientWithHorizon:
      return SetBackground(Take<Sky::GradientWithHorizon>(bag));
    case Sky::eCubeMap:
      return SetBackground(Take<Sky::CubeMap>(bag));
    case Sky::eLatLong:
      return SetBackground(Take<Sky::LatLong>(bag));
    case Sky::eBackPlate:
      return SetBackground(Take<Sky::BackPlate>(bag));
  }
}

void Ambiance::GetBackgroundGeometry(Bag& bag) const {
  bag.SetParamState("Type", GetBackgroundGeometryType(), QORUnicodeString("None;Sphere;"));
  if (GetBackgroundGeometryType() != BackgroundGeometry::eNone) Put(_content.geometry, bag);
}

void Ambiance::SetBackgroundGeometry(const Bag& bag) {
  // Size and shoot position are set whatever the type; Sphere() then only selects the shape and
  // takes nothing from the bag.
  SetBackgroundGeometry(Take<BackgroundGeometry>(bag));
  if (GetState(bag) == BackgroundGeometry::eNone) RemoveBackgroundGeometry();
  if (GetState(bag) == BackgroundGeometry::eSphere) SetBackgroundGeometry(BackgroundGeometry::Sphere());
}

void Ambiance::GetGround(Bag& bag) const {
  bag.SetParamState("Type", GetGroundType(), QORUnicodeString("None;Transparent;Physical;"));
  if (GetGroundType() != Ground::eNone) Put(_content.ground, bag);
  std::visit([&bag](const auto& kind) { Put(kind, bag); }, _content.groundKind);
}

void Ambiance::SetGround(const Bag& bag) {
  const int type = GetState(bag);
  // Returns before the bag's Height is read, unlike SetBackground, which sets its common part for
  // None as well.
  if (type == Ground::eNone) return RemoveGround();
  SetGround(Take<Ground>(bag));
  if (type == Ground::eTransparent) SetGround(Take<Ground::Transparent>(bag));
  if (type == Ground::ePhysical) SetGround(Ground::Physical());
}

void Ambiance::GetLight(unsigned index, Bag& bag) const {
  FlatLight flat;
  GetLight(index, flat.light);
  flat.light.GetDirection(flat.direction);
  flat.axis = flat.light.axis;
  Put(flat, bag);
}

void Ambiance::ModifyLight(unsigned index, const Bag& bag) {
  auto flat = Take<FlatLight>(bag);
  // Take filled only the flat copies of direction and axis; without these two steps the light
  // would keep its default ones.
  flat.light.SetDirection(flat.direction);
  flat.light.axis = Light::EAxis{flat.axis};
  ModifyLight(index, flat.light);
}

void Ambiance::GetEnvironmentLight(Bag& bag) const {
  const EnvironmentLight& light = _content.environmentLight;
  bag.SetParamState("Type", light.type, QORUnicodeString("None;CubeMap;LatLong;"));
  if (light.type == EnvironmentLight::eNone) return;
  Put(light, bag);
  // The light keeps a matrix but the bag holds angles, so the matrix goes into a scratch ambiance,
  // whose SetTransformation works out the angles. Several triples can describe one rotation: 180,
  // 180, 180 may come back as 0, 0, 0.
  double elements[16];
  light.transformation.GetMatrix(elements);
  const QORHandler<Ambiance> scratch = MakeScratch();
  scratch->SetTransformation(QORMathTransformation(elements));
  Put(scratch->_content.angles, bag);
}

void Ambiance::SetEnvironmentLight(const Bag& bag) {
  if (GetState(bag) == EnvironmentLight::eNone) return SetEnvironmentLight(EnvironmentLight());
  auto light = Take<EnvironmentLight>(bag);
  light.type = EnvironmentLight::EType{GetState(bag)};
  const auto angles = Take<QORMathVectorf>(bag);
  // The way back: the scratch turns the angles into a rotation, and QORToMatrix makes of it the
  // matrix that the light keeps.
  const QORHandler<Ambiance> scratch = MakeScratch();
  scratch->SetRotationAngles(angles.x, angles.y, angles.z);
  light.transformation = QORToMatrix(scratch->_transformation);
  SetEnvironmentLight(light);
}

void Ambiance::GetSkyLight(Bag& bag) const {
  bag.SetParamBool("Activation", _content.skyLight.activation);
  if (_content.skyLight.activation) Put(_content.skyLight, bag);
}

void Ambiance::SetSkyLight(const Bag& bag) {
  bool on = false;
  bag.GetParamBool("Activation", on);
  // Switched off, the light falls back to its defaults: direction, altitude and intensity in the
  // bag are not read, and GetSkyLight does not write them either.
  SkyLight light = on ? Take<SkyLight>(bag) : SkyLight();
  light.activation = on;
  SetSkyLight(light);
}

void Ambiance::GetAmbientOcclusion(Bag& bag) const {
  Put(_content.occlusion, bag);
}

void Ambiance::SetAmbientOcclusion(const Bag& bag) {
  SetAmbientOcclusion(Take<RenderSettings::AmbientOcclusion>(bag));
}

void Ambiance::GetReflections(Bag& bag) const {
  Put(_content.reflections, bag);
}

void Ambiance::SetReflections(const Bag& bag) {
  SetReflections(Take<RenderSettings::Reflections>(bag));
}

void Ambiance::_Write(QORVisStreamer& streamer, const QORString& name) const {
  // Hands the streamer a member's bag together with the line of code that would set it again. For
  // the light at index 2 that line ends in ", 2, parameters)".
  const auto write = [&](EObjectType type, unsigned index) {
    Bag bag;
    Get(type, index, bag);
    streamer.WriteParametersFor(bag, "ambiance->Set(QORVisAmbiance::EObjectType{" + std::to_string(type) +
                                         "}, " + std::to_string(index) + ", parameters)");
  };
  streamer.AddName(name);
  const Level object(streamer, name);
  streamer.WriteUInt("Version", 0);
  streamer.WriteString("Name", _name);
  // Must precede the code of the members, which all call on this ambiance variable.
  streamer.WriteCode("QORVisAmbiance* ambiance = QORVisAmbiance::Create(" + QORVisStreamer::Quote(_id) +
                     ");\n");
  write(eTransformation, 0);
  for (const StoredMember& member : StoredMembers) {
    {
      // The inner braces end the member's level early, so that Lights becomes a neighbour of
      // Ground and not its child, which is where CreateFromSettings looks for it.
      const Level level(streamer, member.level);
      write(member.type, 0);
    }
    if (member.type != eGround) continue;
    const Level lights(streamer, "Lights");
    streamer.WriteInt("Num", static_cast<int>(GetNumLights()));
    for (unsigned i = 0; i < GetNumLights(); ++i) {
      const Level light(streamer, "Light_", i);
      // The code must add a light before it sets one, since the next line addresses it by index.
      streamer.WriteCode("ambiance->AddLight(QORVisAmbiance::Light());\n");
      write(eLight, i);
    }
  }
}

Ambiance* Ambiance::CreateFromSettings(const char* name) {
  Ambiance* const ambiance = Create(name);
  QORVisStreamer streamer(QORVisStreamer::EnvironmentRepository);
  const auto read = [&streamer] {
    Bag bag;
    streamer.ReadParameters(bag);
    return bag;
  };
  const Level object(streamer, name);
  streamer.ReadString("Name", ambiance->_name);
  ambiance->Set(eTransformation, 0, read());
  for (const StoredMember& member : StoredMembers) {
    const Level level(streamer, member.level);
    ambiance->Set(member.type, 0, read());
  }
  const Level lights(streamer, "Lights");
  int count = 0;
  streamer.ReadInt("Num", count);
  // Num comes from the preferences. A negative count such as -3 is made 0 here, before the
  // comparison with an unsigned index could turn it into a huge one.
  for (unsigned i = 0; i < streamer.LimitCount(std::max(count, 0)); ++i) {
    const Level light(streamer, "Light_", i);
    // Empty light levels are skipped, so i cannot serve as the index; AddLight's result minus 1 is
    // the new light. If Light_1 is empty, Light_2 takes the place directly after Light_0.
    if (const Bag bag = read(); bag.GetParamNumber() > 0)
      ambiance->ModifyLight(ambiance->AddLight({}) - 1, bag);
  }
  return ambiance;
}
