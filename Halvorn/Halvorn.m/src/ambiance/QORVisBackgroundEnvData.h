/*
 * Describes the background of an environment as plain data in two layers. The base has what all
 * kinds share, and a variant has what one kind needs to be drawn. QORVisBackgroundEnvExtendedData
 * joins them: it inherits the base and keeps the variant in a slot, whose content decides the
 * type. Code that changes a background calls one Modify for the base and another for the variant,
 * and neither disturbs the other layer. Most of the classes describe their members through Fields,
 * on which comparison rests.
 */
#pragma once

#include "System/QORHandler.h"
#include "ambiance/QORVisEnvBlock.h"
#include "ambiance/QORVisParameters.h"

class QORTexturePixelImage;

// Where a background lies, and its base colour. One of the variants below says what is drawn.
class QOR_EXPORT QORVisBackgroundEnvData : public QORVisEnvBlock {
 public:
  enum QORVisBackgroundType : uint32_t {
    Uniform = 0,
    CubeMap = 1,
    Sky = 2,
    Textured = 3,
    Shader = 4,
    Textured2D = 5
  };
  // The values double as positions in the table of names that Fields uses, so they must stay 0 and
  // 1.
  enum QORVisBackgroundPosition : uint32_t { BehindBackground = 0, FrontBackground = 1 };

  QORVisFields Fields() override;

  QORMathDirectionf _direction{0, 0, -1};
  QORVisColor _color{0, 0, 255, 255};
  uint32_t _position = BehindBackground;
  QORVisColor _secondColor{255, 255, 255, 255};
};

// The common ancestor lets the slot hold the variants behind one type, and Modify uses it to tell
// a variant from a base.
class QOR_EXPORT QORVisBackgroundEnvAdditionalData : public QORVisEnvBlock {};

class QOR_EXPORT QORVisUniformBackgroundEnvData : public QORVisBackgroundEnvAdditionalData {
 public:
  static constexpr auto Type = QORVisBackgroundEnvData::Uniform;

  QORVisFields Fields() override;

  float _intensity = 1;
};

// Six images, which are shared and compared by identity.
class QOR_EXPORT QORVisCubeMapEnvData : public QORVisBackgroundEnvAdditionalData {
 public:
  static constexpr auto Type = QORVisBackgroundEnvData::CubeMap;

  QORVisCubeMapEnvData();
  explicit QORVisCubeMapEnvData(QORTexturePixelImage* const faces[6]);
  QORVisCubeMapEnvData(const QORVisCubeMapEnvData& other);
  QORVisCubeMapEnvData& operator=(const QORVisCubeMapEnvData& other);
  ~QORVisCubeMapEnvData() override;
  // Needed because this class has no Fields of its own; the comparison of whole backgrounds calls
  // it for cube maps.
  bool operator==(const QORVisCubeMapEnvData& other) const;

  QORHandler<QORTexturePixelImage> _faces[6];
};

// A gradient from the horizon to the zenith.
class QOR_EXPORT QORVisSkyEnvData : public QORVisBackgroundEnvAdditionalData {
 public:
  static constexpr auto Type = QORVisBackgroundEnvData::Sky;

  QORVisFields Fields() override;

  uint32_t _skyLineType = 1;
  float _skyLineRatio = 100;
  QORVisColor _color{0, 0, 255, 255};
  QORVisColor _skyLineCol{200, 200, 255, 255};
  float _skyIntensity = 1;
};

// A cube of six picture files.
class QOR_EXPORT QORVisTexturedBackgroundEnvData : public QORVisBackgroundEnvAdditionalData {
 public:
  static constexpr auto Type = QORVisBackgroundEnvData::Textured;

  QORVisFields Fields() override;

  // Fields ties each position to a key such as "Top" or "Left", so a new order would put stored
  // pictures on the wrong faces.
  QORString _textureFiles[6];  // top, bottom, front, back, right, left
  float _intensity = 1;
  float _scale = 1;
};

class QOR_EXPORT QORVisShaderBackgroundEnvData : public QORVisBackgroundEnvAdditionalData {
 public:
  static constexpr auto Type = QORVisBackgroundEnvData::Shader;

  QORVisFields Fields() override;

  QORString _shaderFile;
  QORVisParameters _parameters;
};

class QOR_EXPORT QORVisTextured2DBackgroundEnvData : public QORVisBackgroundEnvAdditionalData {
 public:
  static constexpr auto Type = QORVisBackgroundEnvData::Textured2D;

  QORVisFields Fields() override;

  QORString _textureFile;
};

// This and the clouds are for hosts that draw skies of their own.
class QOR_EXPORT QORVisRealisticSkyEnvData : public QORVisBackgroundEnvAdditionalData {
 public:
  QORVisFields Fields() override;

  QORString _textureFile = "stars.dds";
};

class QOR_EXPORT QORVisCloudEnvData : public QORVisBackgroundEnvAdditionalData {
 public:
  QORVisFields Fields() override;

  QORString _textureFile;
  uint32_t _options[2] = {1, 0};
  QORMathDirectionf _direction{1, 0, 0};
  float _factors[5] = {0.05f, 1, 0.01f, 0.6f, 1};
  // Components run from 0 to 1 here, whereas the QORVisColor defaults above use 0 to 255.
  QORVisColorf _darkColors[3] = {
      {0.356863f, 0.356863f, 0.356863f, 1}, {0.1f, 0.1f, 0.1f, 1}, {0.1f, 0.1f, 0.12f, 1}};
  QORVisColorf _lightColors[3] = {{1, 1, 1, 1}, {1, 0.470588f, 0.004f, 1}, {0.14f, 0.14f, 0.16f, 1}};
};

// A background with its variant, as an environment holds it.
class QOR_EXPORT QORVisBackgroundEnvExtendedData : public QORVisBackgroundEnvData {
 public:
  // Copies the shared part only; a variant has to be added with Modify.
  explicit QORVisBackgroundEnvExtendedData(const QORVisBackgroundEnvData& base)
      : QORVisBackgroundEnvData(base) {}
  QORVisBackgroundEnvExtendedData* Clone() const;
  bool operator==(const QORVisBackgroundEnvExtendedData& other) const;

  // The type is asked of the slot and not stored beside it, so the two cannot disagree.
  QORVisBackgroundType GetType() const { return _variant.GetType(); }
  // These getters are const but hand out a modifiable variant, so a caller can change the
  // background through a const reference. Ask again after Modify with a variant, which may replace
  // the object.
  QORVisUniformBackgroundEnvData* GetUniformData() const {
    return _variant.Get<QORVisUniformBackgroundEnvData>();
  }
  QORVisCubeMapEnvData* GetCubeMapData() const { return _variant.Get<QORVisCubeMapEnvData>(); }
  QORVisSkyEnvData* GetSkyData() const { return _variant.Get<QORVisSkyEnvData>(); }
  QORVisTexturedBackgroundEnvData* GetTexturedData() const {
    return _variant.Get<QORVisTexturedBackgroundEnvData>();
  }
  QORVisShaderBackgroundEnvData* GetShaderData() const {
    return _variant.Get<QORVisShaderBackgroundEnvData>();
  }
  QORVisTextured2DBackgroundEnvData* GetTextured2DData() const {
    return _variant.Get<QORVisTextured2DBackgroundEnvData>();
  }

  // The base's assignment is named in full because the one of this class hides it. It copies the
  // shared fields and leaves the slot alone.
  void Modify(const QORVisBackgroundEnvData& base) { QORVisBackgroundEnvData::operator=(base); }
  template <std::derived_from<QORVisBackgroundEnvAdditionalData> Variant>
  void Modify(const Variant& variant) {
    _variant.Set(variant);
  }

 private:
  // The variants stand in the order of their Type numbers, from Uniform, 0, to Textured2D, 5. The
  // realistic sky and the clouds have no Type and are not among them.
  QORVisSlot<QORVisBackgroundEnvAdditionalData, QORVisUniformBackgroundEnvData, QORVisCubeMapEnvData,
             QORVisSkyEnvData, QORVisTexturedBackgroundEnvData, QORVisShaderBackgroundEnvData,
             QORVisTextured2DBackgroundEnvData>
      _variant;
};
