#pragma once

#include "base/QORVizBaseIUnknown.h"

class QORDecalProjector;
class QORGraphicMaterial;
class QORStreamer;

// The parts of an application that a stream holds, and how the numbers are written; their owner decides.
enum QORMatAppStreamSettings : uint32_t {
  QORStreamMaterial = 1,
  QORStreamInheritanceAsInt = 2,
  QORStreamInheritanceAsUInt = 4,
  QORStreamInheritanceAsLong = 8,
  QORStreamLayerAsInt = 16,
  QORStreamLayerAsUInt = 32,
  QORStreamLayerAsLong = 64,
  QORStreamUVTransform = 128,
  QORStreamMapping = 256,
  QORStreamLightMap = 512,

  QORStreamPlacement = QORStreamUVTransform | QORStreamMapping | QORStreamLightMap,
  QORStreamAllCompact =
      QORStreamMaterial | QORStreamInheritanceAsUInt | QORStreamLayerAsUInt | QORStreamPlacement,
  QORStreamAll = QORStreamMaterial | QORStreamInheritanceAsLong | QORStreamLayerAsLong | QORStreamPlacement
};

// Binds a material to geometry: with which layer and inheritance, placed by which decal projector, and how
// the texture coordinates are transformed.
class QOR_EXPORT VisMaterialApplication : public QORVizBaseIUnknown {
  QORDeclareClass;

  static constexpr uint32_t NoLayer = 0xFFFFFFFE;

  VisMaterialApplication() = default;
  VisMaterialApplication(const VisMaterialApplication& source);
  VisMaterialApplication& operator=(const VisMaterialApplication& source);

  void SetGraphicMaterial(QORGraphicMaterial* material);
  QORGraphicMaterial* GetGraphicMaterial() const { return _material; }
  // The lower layer wins.
  void SetLayer(uint32_t layer) { _layer = layer; }
  uint32_t GetLayer() const { return _layer; }
  // 0 to 3.
  void SetInheritance(uint32_t inheritance) { _inheritance = inheritance; }
  uint32_t GetInheritance() const { return _inheritance; }
  static bool DoesNewMaterialWin(uint32_t currentInheritance, uint32_t currentLayer, uint32_t newInheritance,
                                 uint32_t newLayer);

  // Attached: the projector is placed at the rep. Applied: the decal is drawn on the rep's geometry.
  void SetDecalProjector(const QORDecalProjector* projector, bool applied, bool attached);
  const QORDecalProjector* GetDecalProjector() const { return _decal; }
  bool IsDecalApplied() const { return _decalApplied; }
  bool IsDecalAttached() const { return _decalAttached; }

  void SetUVTranslation(float u, float v) { _uvTranslation[0] = u, _uvTranslation[1] = v; }
  void GetUVTranslation(float& u, float& v) const { u = _uvTranslation[0], v = _uvTranslation[1]; }
  void SetUVRotation(float rotation) { _uvRotation = rotation; }
  void GetUVRotation(float& rotation) const { rotation = _uvRotation; }
  // Negative scales are ignored.
  void SetUVScale(float scale) {
    if (scale >= 0) _uvScale = scale;
  }
  void GetUVScale(float& scale) const { scale = _uvScale; }

  // Whether it has a material that this streamer takes; without one, owners don't ask for the material.
  bool HasStreamableMaterial(const QORStreamer& streamer) const;
  // The reader passes what the writer passed.
  void Stream(QORStreamer& streamer, uint32_t settings) const;
  void Unstream(QORStreamer& streamer, uint32_t settings);

 protected:
  ~VisMaterialApplication() override;

 private:
  void _StreamMaterial(QORStreamer& streamer) const;
  void _UnstreamMaterial(QORStreamer& streamer);

  QORGraphicMaterial* _material = nullptr;
  const QORDecalProjector* _decal = nullptr;
  uint32_t _layer = NoLayer;
  float _uvTranslation[2] = {};
  float _uvRotation = 0;
  float _uvScale = 1;
  uint32_t _inheritance : 2 = 1;
  uint32_t _decalAttached : 1 = 0;
  uint32_t _decalApplied : 1 = 0;
};
