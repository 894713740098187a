#pragma once

#include <variant>
#include <vector>

#include "Math/QORMathTransformation.h"
#include "System/QORHandler.h"
#include "System/QORString.h"
#include "ambiance/QORVisAttachedStacks.h"
#include "ambiance/QORVisColor.h"
#include "base/QORVizBaseIUnknown.h"
#include "geometry/QOR4x4Matrix.h"
#include "materials/QORGraphicMaterial.h"
#include "textures/IVisTexturePtr.h"

class QORPixelImage;
class QORVisParameters;
class QORVisStreamer;

// The surroundings of a scene, in the compact form in which they are exchanged: background, ground, lights
// and a few render settings. Each member is a value that is read and set as a whole.
//
// A setter that changes something tells the environment stacks that show the ambiance. The getter of a kind
// of background or ground leaves its argument alone while another kind is set.
class QOR_EXPORT QORVisAmbiance : public QORVizBaseIUnknown {
 public:
  // A texture, or the path of one that isn't loaded.
  class QOR_EXPORT Image {
   public:
    Image& operator=(const QORString& path);
    Image& operator=(const IVisTexturePtr& texture);
    bool operator==(const Image& other) const;

    const QORString& GetPath() const { return _path; }
    IVisTexture* GetTexture() const;
    const IVisTexturePtr& GetTexturePtr() const { return _texture; }
    // The path is gone afterwards, also when it led to nothing.
    void LoadIVisTexture();
    // To and from the texture parameter of that name.
    void GetParameter(const QORString& name, QORVisParameters& bag) const;
    void SetParameter(const QORString& name, const QORVisParameters& bag);

   private:
    QORString _path;
    IVisTexturePtr _texture;
  };

  class Material {
   public:
    Material(QORGraphicMaterial* material = nullptr) : _material(material) {}
    QORGraphicMaterial* GetMaterial() const { return _material; }
    bool operator==(const Material& other) const { return GetMaterial() == other.GetMaterial(); }

   private:
    QORHandler<QORGraphicMaterial> _material;
  };

  struct Background {
    enum EType : int32_t { eNone, eUniform, eGradient, eGradientWithHorizon, eCubeMap, eLatLong, eBackPlate };
    static constexpr QORVisColorf Sky{0.72f, 0.96f, 1, 1}, Night{0.09f, 0.11f, 0.34f, 1},
        Soil{0.6f, 0.57f, 0.54f, 1};

    struct Color {
      QORVisColorf color = Sky;
      bool operator==(const Color&) const = default;
    };
    struct Gradient {
      QORVisColorf top = Sky, bottom = Night;
      bool operator==(const Gradient&) const = default;
    };
    struct GradientWithHorizon {
      QORVisColorf top = Sky, bottom = Night, groundTop = Soil, groundBottom = Soil;
      float horizonHeight = 0;
      bool operator==(const GradientWithHorizon&) const = default;
    };
    struct CubeMap {
      Image image;
      bool operator==(const CubeMap&) const = default;
    };
    struct LatLong {
      Image image;
      bool operator==(const LatLong&) const = default;
    };
    struct BackPlate {
      enum ESizeScaling : int32_t { eBestFit, eFitWidth, eFitHeight };
      Image image;
      ESizeScaling sizeScaling = eBestFit;
      bool operator==(const BackPlate&) const = default;
    };

    float intensity = 1;
    bool operator==(const Background&) const = default;
  };

  // What the background is projected on.
  struct BackgroundGeometry {
    enum EType : int32_t { eNone, eSphere };
    struct Sphere {
      bool operator==(const Sphere&) const = default;
    };

    float size = 1;
    QORMathPoint shootPosition;
    bool operator==(const BackgroundGeometry&) const = default;
  };

  struct Ground {
    enum EType : int32_t { eNone, eTransparent, ePhysical };
    struct Transparent {
      float reflectivity = 0, glossiness = 1, shadowIntensity = 1;
      bool operator==(const Transparent&) const = default;
    };
    struct Physical {
      Material material;
      bool operator==(const Physical&) const = default;
    };

    float height = 0;
    bool operator==(const Ground&) const = default;
  };

  struct QOR_EXPORT EnvironmentLight {
    enum EType : int32_t { eNone, eCubeMap, eLatLong };

    float value = 1;
    Image image;
    EType type = eNone;
    QOR4x4Matrix transformation;
    bool operator==(const EnvironmentLight& other) const;
  };

  // The sun stands above the horizon: its direction may point along its light or towards it.
  struct SkyLight {
    QORMathDirectionf sunDirection{1, 1, 1};
    float observerAltitude = 0;
    float intensity = 1;
    bool activation = false;
    bool operator==(const SkyLight&) const = default;
  };

  struct QOR_EXPORT Light {
    enum EAxis : int32_t { eGlobal, eCamera };

    // The third axis of the frame.
    void SetDirection(const QORMathDirectionf& direction);
    void GetDirection(QORMathDirectionf& direction) const;

    QORVisColorf color{1, 1, 1, 1};
    QOR4x4Matrix frame;
    float value = 1;
    bool castShadows = false;
    EAxis axis = eGlobal;
    bool factice = false;
    bool operator==(const Light& other) const;
  };

  struct RenderSettings {
    struct AmbientOcclusion {
      float radius = 1, hqaoRadius = 10000, intensity = 3;
      bool activation = true;
      bool operator==(const AmbientOcclusion&) const = default;
    };
    struct Reflections {
      bool activation = true;
      bool operator==(const Reflections&) const = default;
    };

    AmbientOcclusion ambientOcclusion;
    Reflections reflections;
  };

  // With default content, whatever the identifier; that of null and of clones is "Custom". An ambiance with
  // the name of a predefined environment, such as "Studio" or "City", is shown as that one, whatever it
  // holds.
  static QORVisAmbiance* Create(const char* id);
  // With default content when nothing is stored under the name.
  static QORVisAmbiance* CreateFromSettings(const char* name);
  QORVisAmbiance* Clone() const;
  const QORString& GetID() const { return _id; }
  // Only the content is assigned and compared. An assignment tells nobody.
  QORVisAmbiance& operator=(const QORVisAmbiance& other);
  bool operator==(const QORVisAmbiance& other) const { return _content == other._content; }

  // In degrees: about x, then about the turned y, then about the turned z.
  void GetRotationAngles(float& x, float& y, float& z) const;
  void SetRotationAngles(float x, float y, float z);
  void GetTranslation(QORMathVector& translation) const { translation = _transformation.GetVector(); }
  void SetTranslation(const QORMathVector& translation);
  void GetTransformation(QORMathTransformation& transformation) const { transformation = _transformation; }
  void SetTransformation(const QORMathTransformation& transformation);

  Background::EType GetBackgroundType() const {
    return static_cast<Background::EType>(_content.backgroundKind.index());
  }
  void GetBackground(Background& common) const { common = _content.background; }
  void GetBackground(Background::Color& kind) const { GetKind(_content.backgroundKind, kind); }
  void GetBackground(Background::Gradient& kind) const { GetKind(_content.backgroundKind, kind); }
  void GetBackground(Background::GradientWithHorizon& kind) const { GetKind(_content.backgroundKind, kind); }
  void GetBackground(Background::CubeMap& kind) const { GetKind(_content.backgroundKind, kind); }
  void GetBackground(Background::LatLong& kind) const { GetKind(_content.backgroundKind, kind); }
  void GetBackground(Background::BackPlate& kind) const { GetKind(_content.backgroundKind, kind); }
  void SetBackground(const Background& common) { Change(_content.background, common); }
  void SetBackground(const Background::Color& kind) { Change(_content.backgroundKind, kind); }
  void SetBackground(const Background::Gradient& kind) { Change(_content.backgroundKind, kind); }
  void SetBackground(const Background::GradientWithHorizon& kind) { Change(_content.backgroundKind, kind); }
  void SetBackground(const Background::CubeMap& kind) { Change(_content.backgroundKind, kind); }
  void SetBackground(const Background::LatLong& kind) { Change(_content.backgroundKind, kind); }
  void SetBackground(const Background::BackPlate& kind) { Change(_content.backgroundKind, kind); }
  void RemoveBackground() { Change(_content.backgroundKind, {}); }

  BackgroundGeometry::EType GetBackgroundGeometryType() const {
    return static_cast<BackgroundGeometry::EType>(_content.geometryKind.index());
  }
  void GetBackgroundGeometry(BackgroundGeometry& common) const { common = _content.geometry; }
  void GetBackgroundGeometry(BackgroundGeometry::Sphere& kind) const { GetKind(_content.geometryKind, kind); }
  void SetBackgroundGeometry(const BackgroundGeometry& common) { Change(_content.geometry, common); }
  void SetBackgroundGeometry(const BackgroundGeometry::Sphere& kind) { Change(_content.geometryKind, kind); }
  void RemoveBackgroundGeometry() { Change(_content.geometryKind, {}); }

  Ground::EType GetGroundType() const { return static_cast<Ground::EType>(_content.groundKind.index()); }
  void GetGround(Ground& common) const { common = _content.ground; }
  void GetGround(Ground::Transparent& kind) const { GetKind(_content.groundKind, kind); }
  void GetGround(Ground::Physical& kind) const { GetKind(_content.groundKind, kind); }
  void SetGround(const Ground& common) { Change(_content.ground, common); }
  void SetGround(const Ground::Transparent& kind) { Change(_content.groundKind, kind); }
  void SetGround(const Ground::Physical& kind) { Change(_content.groundKind, kind); }
  void RemoveGround() {
    if (std::holds_alternative<std::monostate>(_content.groundKind)) return;
    _content.groundKind.emplace<std::monostate>();
    _SetModify(false);
  }

  unsigned GetNumLights() const { return static_cast<unsigned>(_content.lights.size()); }
  void GetLight(unsigned index, Light& light) const;
  // Answers the new number.
  unsigned AddLight(const Light& light);
  void ModifyLight(unsigned index, const Light& light);
  void RemoveLight(unsigned index);
  void EmptyLights() { Change(_content.lights, {}); }

  // Each of the two switches the other off. What is removed keeps its other values.
  EnvironmentLight::EType GetEnvironmentLightType() const { return _content.environmentLight.type; }
  void GetEnvironmentLight(EnvironmentLight& light) const { light = _content.environmentLight; }
  void SetEnvironmentLight(const EnvironmentLight& light);
  void RemoveEnvironmentLight() { Change(_content.environmentLight.type, EnvironmentLight::eNone); }
  void GetSkyLight(SkyLight& light) const { light = _content.skyLight; }
  void SetSkyLight(const SkyLight& light);
  void RemoveSkyLight() { Change(_content.skyLight.activation, false); }

  void GetAmbientOcclusion(RenderSettings::AmbientOcclusion& occlusion) const {
    occlusion = _content.occlusion;
  }
  void SetAmbientOcclusion(const RenderSettings::AmbientOcclusion& occlusion);
  void GetReflections(RenderSettings::Reflections& reflections) const { reflections = _content.reflections; }
  void SetReflections(const RenderSettings::Reflections& reflections) {
    Change(_content.reflections, reflections);
  }

  // Those of background and environment light; one that both name is loaded once.
  void LoadAllIVisTexture();
  // The mean luminance over the sphere, of an environment light by latitude and longitude; else 0.
  double GetIlluminance() const { return CalculateAmbianceIlluminance(); }
  double CalculateAmbianceIlluminance() const;
  double CalculateImageIlluminance(const QORPixelImage* image) const;

  // Each member as a bag of parameters, for editors and stores. What a bag lacks is set to its default. The
  // index is that of a light.
  enum EObjectType : int {
    eTransformation = 1,
    eName,
    eBackground,
    eBackgroundGeometry,
    eGround,
    eLight,
    eEnvironmentLight,
    eAmbientOcclusion,
    eReflections,
    eSkyLight
  };
  void Get(EObjectType type, unsigned index, QORVisParameters& bag) const;
  void Set(EObjectType type, unsigned index, const QORVisParameters& bag);
  void GetBackground(QORVisParameters& bag) const;
  void SetBackground(const QORVisParameters& bag);
  void GetBackgroundGeometry(QORVisParameters& bag) const;
  void SetBackgroundGeometry(const QORVisParameters& bag);
  void GetGround(QORVisParameters& bag) const;
  void SetGround(const QORVisParameters& bag);
  void GetEnvironmentLight(QORVisParameters& bag) const;
  void SetEnvironmentLight(const QORVisParameters& bag);
  void GetSkyLight(QORVisParameters& bag) const;
  void SetSkyLight(const QORVisParameters& bag);
  void GetAmbientOcclusion(QORVisParameters& bag) const;
  void SetAmbientOcclusion(const QORVisParameters& bag);
  void GetReflections(QORVisParameters& bag) const;
  void SetReflections(const QORVisParameters& bag);
  void GetLight(unsigned index, QORVisParameters& bag) const;
  void ModifyLight(unsigned index, const QORVisParameters& bag);

 private:
  friend class QORVisInfiniteEnvironment;
  friend class QORVisInfiniteEnvironmentStack;
  friend class l_QORSupport;

  // The alternatives stand in the order of their types.
  using BackgroundKind =
      std::variant<std::monostate, Background::Color, Background::Gradient, Background::GradientWithHorizon,
                   Background::CubeMap, Background::LatLong, Background::BackPlate>;
  using GeometryKind = std::variant<std::monostate, BackgroundGeometry::Sphere>;
  using GroundKind = std::variant<std::monostate, Ground::Transparent, Ground::Physical>;

  struct Content {
    QORMathVectorf angles;
    QORMathVector translation;
    Background background;
    BackgroundKind backgroundKind;
    BackgroundGeometry geometry;
    GeometryKind geometryKind;
    Ground ground;
    GroundKind groundKind;
    EnvironmentLight environmentLight;
    SkyLight skyLight;
    std::vector<Light> lights;
    RenderSettings::AmbientOcclusion occlusion;
    bool hasDefaultOcclusion = true;
    RenderSettings::Reflections reflections;

    bool operator==(const Content&) const = default;
  };

  explicit QORVisAmbiance(const char* id);
  ~QORVisAmbiance() override;

  template <class T>
  void Change(T& member, const std::type_identity_t<T>& value) {
    if (member == value) return;
    member = value;
    _SetModify(false);
  }
  template <class Kind>
  static void GetKind(const auto& current, Kind& kind) {
    if (const Kind* const set = std::get_if<Kind>(&current)) kind = *set;
  }

  void _Write(QORVisStreamer& streamer, const QORString& name) const;
  void _Attach(QORVisInfiniteEnvironmentStack* stack) {
    if (stack) _stacks.Attach(stack);
  }
  void _Detach(QORVisInfiniteEnvironmentStack* stack) { _stacks.Detach(stack); }
  void _SetModify(bool recomputeDeferredDraw) const { _stacks.SetModify(recomputeDeferredDraw); }
  bool _IsDefaultAmbientOcclusion() const { return _content.hasDefaultOcclusion; }
  void _SetID(const QORString& id) { _id = id; }
  const QORString& _GetName() const { return _name; }
  void _SetName(const QORString& name) { _name = name; }

  QORVisAttachedStacks _stacks;
  Content _content;
  QORMathTransformation _transformation;  // follows from the content
  QORString _id, _name;
};
