#pragma once

#include <array>
#include <atomic>

#include "geometry/QOR4x4Matrix.h"
#include "textures/VisTextureReference.h"

// Image-based lighting that takes the place of the environment's on some geometry: a diffuse and a specular
// texture, where they lie, and a shape that corrects the parallax. Every setter raises the revision, by which
// holders notice changes.
class QOR_EXPORT QORMaterialIBLParameters {
 public:
  // Beside none, the values up to the last one are shapes that only drivers know.
  enum ECorrectionType : uint32_t { NoCorrection = 0, LastCorrection = 4 };

  QORMaterialIBLParameters() = default;
  QORMaterialIBLParameters(const QORMaterialIBLParameters& source) : _settings(source._settings) {}
  QORMaterialIBLParameters& operator=(const QORMaterialIBLParameters& source);
  // By the settings.
  bool operator==(const QORMaterialIBLParameters& other) const;

  void AddRef() const { ++m_RefCount; }
  // They outlive their last reference until the frames that may use them are drawn.
  void Release() const;

  void SetLocalDiffuseTexture(const VisTextureReference& texture) { Change().diffuseTexture = texture; }
  const VisTextureReference& GetLocalDiffuseTexture() const { return _settings.diffuseTexture; }
  void SetLocalDiffuseFactor(float factor) { Change().diffuseFactor = factor; }
  float GetLocalDiffuseFactor() const { return _settings.diffuseFactor; }
  void SetLocalSpecularTexture(const VisTextureReference& texture) { Change().specularTexture = texture; }
  const VisTextureReference& GetLocalSpecularTexture() const { return _settings.specularTexture; }
  void SetLocalSpecularFactor(float factor) { Change().specularFactor = factor; }
  float GetLocalSpecularFactor() const { return _settings.specularFactor; }
  void SetLocalTransformation(const QOR4x4Matrix& matrix) { Change().transformation = matrix; }
  const QOR4x4Matrix& GetLocalTransformation() const { return _settings.transformation; }

  void SetCorrection(ECorrectionType type) {
    Change().correction = type <= LastCorrection ? type : NoCorrection;
  }
  ECorrectionType GetCorrection() const { return _settings.correction; }
  bool IsCorrected() const { return _settings.correction != NoCorrection; }
  void SetCorrectionShapeSpace(const QOR4x4Matrix& matrix) { Change().shapeSpace = matrix; }
  const QOR4x4Matrix& GetCorrectionShapeSpace() const { return _settings.shapeSpace; }
  void SetCorrectionShapeSize(const float size[3]) { Change().shapeSize = {size[0], size[1], size[2]}; }
  const float* GetCorrectionShapeSize() const { return _settings.shapeSize.data(); }
  // There is only property 0; false for others.
  bool SetCorrectionShapeProperty(uint32_t index, float value);
  bool GetCorrectionShapeProperty(uint32_t index, float& value) const;

  uint32_t GetRevision() const { return _revision; }

 private:
  friend class QORCacheOfDestroyedElements;

  struct Settings {
    VisTextureReference diffuseTexture;
    VisTextureReference specularTexture;
    float diffuseFactor = 1;
    float specularFactor = 1;
    QOR4x4Matrix transformation;
    QOR4x4Matrix shapeSpace;
    ECorrectionType correction = NoCorrection;
    std::array<float, 3> shapeSize{};
    float shapeProperty = 0;
  };

  ~QORMaterialIBLParameters() = default;
  Settings& Change() { return ++_revision, _settings; }

  Settings _settings;
  uint32_t _revision = 0;
  mutable std::atomic<uint32_t> m_RefCount{1};
};
