#pragma once

#include <atomic>
#include <memory>
#include <new>
#include <vector>

#include "System/QORHandler.h"
#include "System/QORUnicodeString.h"
#include "System/list.h"
#include "base/QORVizAllocator.h"
#include "base/QORVizBaseIUnknown.h"
#include "materials/QORMappingOperator.h"
#include "materials/QORMaterialNotification.h"
#include "materials/VisMaterialEnum.h"
#include "textures/IVisTexturePtr.h"

class QORCallbackManager;
class QORDecalProjector;
class QORGraphicMaterial;
class QORMaterialApplication;
class QORMaterialIBLParameters;
class QORStreamer;
class VisMaterial;
class VisMaterialMapping;
struct VisMappingOperatorInfo;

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

// An operator of the application that computes the set of texture coordinates of this name.
class QOR_EXPORT VisTCProjector {
 public:
  VisTCProjector() = default;
  VisTCProjector(const QORUnicodeString& name, QORMappingOperator* mappingOperator)
      : _operator(mappingOperator), _name(name) {}

  const QORUnicodeString& GetName() const { return _name; }
  void SetName(const QORUnicodeString& name) { _name = name; }
  QORMappingOperator* GetApplicativeMOP() const { return _operator; }
  void SetApplicativeMOP(QORMappingOperator* mappingOperator) { _operator = mappingOperator; }
  bool operator==(const VisTCProjector& other) const {
    return _name == other._name && _operator.Get() == other._operator.Get();
  }

 private:
  QORHandler<QORMappingOperator> _operator;
  QORUnicodeString _name;
};

// Binds a material to geometry: with which layer and inheritance, placed by which decal projector, in which
// light, and where the texture coordinates come from. Changes, also those of the material and the operators,
// are sent as QORMaterialNotification through its callback manager and the VisMaterialNotifDispatcher.
class QOR_EXPORT VisMaterialApplication : public QORVizBaseIUnknown {
  QORDeclareClass;

  using UVSlot = VisMaterialEnum::UVSlot;
  static constexpr uint32_t NoLayer = 0xFFFFFFFE;

  static void* operator new(size_t size) { return QORVizAllocator::PermanentNew(size); }
  static void operator delete(void* application) { QORVizAllocator::PermanentDeallocate(application); }

  VisMaterialApplication();
  VisMaterialApplication(const VisMaterialApplication& source);
  // Sends nothing.
  VisMaterialApplication& operator=(const VisMaterialApplication& source);

  // Counted on any thread. The application outlives its last reference until the frames that may show it are
  // drawn.
  uint32_t AddRef() override;
  uint32_t Release() override;

  void SetGraphicMaterial(QORGraphicMaterial* material);
  QORGraphicMaterial* GetGraphicMaterial() const { return _material; }
  // What a holder of a physically based material holds, and what is drawn of that; else null.
  const VisMaterial* GetNonPerformanceMaterial() const;
  const VisMaterial* GetPerformanceMaterial() const;
  // The lower layer wins.
  void SetLayer(uint32_t layer);
  uint32_t GetLayer() const { return _layer; }
  // 0 to 3.
  void SetInheritance(uint32_t inheritance);
  uint32_t GetInheritance() const { return _inheritance; }
  static bool DoesNewMaterialWin(uint32_t currentInheritance, uint32_t currentLayer, uint32_t newInheritance,
                                 uint32_t newLayer);
  // What a face shows below reps: its own material always wins. Both may be null.
  static const VisMaterialApplication* ChooseForFace(const VisMaterialApplication* own,
                                                     const VisMaterialApplication* ofReps) {
    return own && own->GetGraphicMaterial() ? own : ofReps;
  }

  // Of those that a rep has, but for decals: the one on top with a material, or else the one on top; and the
  // one on top with a light map. Null without any.
  static VisMaterialApplication* ChooseForRep(const list<QORMaterialApplication>& applications);
  // The decals that a face wears above its own material, the one on top first.
  static std::vector<QORHandler<VisMaterialApplication>> ListDecalsOfFace(
      const list<QORMaterialApplication>& applications);
  static VisMaterialApplication* FindLightMap(const list<QORMaterialApplication>& applications);

  // Attached: the projector is placed at the rep. Applied: the decal is drawn on the rep's geometry.
  void SetDecalProjector(const QORDecalProjector* projector, bool applied, bool attached);
  const QORDecalProjector* GetDecalProjector() const { return _decal; }
  bool IsDecalApplied() const { return _decalApplied; }
  bool IsDecalAttached() const { return _decalAttached; }

  void SetIBLParameters(const QORMaterialIBLParameters* parameters);
  const QORMaterialIBLParameters* GetIBLParameters() const { return _iblParameters; }
  void SetLightMapTexture(const IVisTexturePtr& texture);
  const IVisTexturePtr& GetLightMapTexture() const { return _lightMap; }
  // False for a mode that does not exist.
  bool SetLightMapMode(VisMaterialEnum::LightMapMode mode);
  VisMaterialEnum::LightMapMode GetLightMapMode() const {
    return VisMaterialEnum::LightMapMode{_lightMapMode};
  }

  void SetUVTranslation(float u, float v);
  void GetUVTranslation(float& u, float& v) const { u = _uvTranslation[0], v = _uvTranslation[1]; }
  void SetUVRotation(float rotation);
  void GetUVRotation(float& rotation) const { rotation = _uvRotation; }
  // Negative scales are ignored.
  void SetUVScale(float scale);
  void GetUVScale(float& scale) const { scale = _uvScale; }
  // Whether any of the three is set.
  bool MovesTextures() const;
  void SetUVTrfSemantic(const VisMaterialEnum::UVTrfSemantic& semantic) { _uvSemantic = semantic; }
  const VisMaterialEnum::UVTrfSemantic& GetUVTrfSemantic() const { return _uvSemantic; }

  // Replaces the mapping at the index; with any other index finds or appends it. Answers where it is.
  int AddMapping(const VisMappingOperatorInfo& info, int index);
  const VisMappingOperatorInfo& GetMapping(int id) const;
  int GetNumberOfMappings() const;
  int GetMappingOnUVSlot(UVSlot slot) const;
  // Whether textures lie where a projection puts them, and not at coordinates of the vertices.
  bool IsProjected() const;
  void SetMappingOnUVSlot(UVSlot slot, int id);
  void ResetMappingOnUVSlot(UVSlot slot);
  // The slot from which the texture of a parameter takes its coordinates, at first the default one. A
  // material that is drawn by another model forgets them all.
  void SetParameterUVSlot(int parameter, UVSlot iSlot);
  UVSlot GetParameterUVSlot(int parameter, bool unused = false) const;
  std::vector<int> GetParameterListWithModifiedUVSlot(bool unused = false) const;
  bool _IsDefaultMappingInfo() const { return !m_MappingInfo; }
  const VisMaterialMapping& _GetMapping() const;

  // S_FALSE when there was one of this name, which it replaces.
  HRESULT AddTCProjector(const VisTCProjector& iProjector, int unused = 0);
  // An empty one where there is none.
  const VisTCProjector& GetTCProjector(const QORUnicodeString& name) const;
  uint32_t GetNumberOfTCProjectors() const { return static_cast<uint32_t>(_projectors.size()); }
  // That of the projector which has the name of the slot's mapping.
  QORMappingOperator* GetExplicitMappingOperator(UVSlot slot) const;
  // What computes the texture coordinates: its own operator, or else that of its material. May be null.
  QORMappingOperator* FindMappingOperator() const;

  // Whether texture coordinates were computed since the last change of what computes them, or of whether the
  // material shows. Coordinates that are moved later don't count.
  bool IsMapped() const { return _mappedAs == GetMappingState(); }
  void SetMapped() const { _mappedAs = GetMappingState(); }

  // Made at the first call.
  QORCallbackManager* GetCallbackManager();
  // From now on, as for a writer's copy that no rep wears: those who listen to its material are elsewhere.
  void SendNothing() { _isSilent = true; }

  // A summary in JSON, for people to read; and -1, 0 or 1 as those of two applications are ordered.
  HRESULT Serialize(QORUnicodeString& text) const;
  HRESULT CompareSerialization(const VisMaterialApplication& other, int& result) const;
  // The nominal memory, by which applications are accounted for.
  uint32_t GetSizeInBytes(bool includeOwn) const;

  // Whether it has a material that this streamer takes; without one, owners don't ask for the material.
  bool HasStreamableMaterial(const QORStreamer& streamer) const;
  // Light maps go only to streams that keep them outside, unless the variable "VisStreamLightmapInQmv" is
  // set.
  bool IsLightmapStreamed(const QORStreamer& streamer) const;
  // The reader passes what the writer passed.
  void Stream(QORStreamer& streamer, uint32_t settings) const;
  void Unstream(QORStreamer& streamer, uint32_t settings);

 protected:
  ~VisMaterialApplication() override;
  virtual void MaterialApplicationModified(QORMaterialNotificationType type);

 private:
  void _StreamMaterial(QORStreamer& streamer) const;
  void _UnstreamMaterial(QORStreamer& streamer);
  void StreamLightMap(QORStreamer& streamer) const;
  void UnstreamLightMap(QORStreamer& streamer);
  template <class T>
  void Change(T& member, T value);
  VisMaterialMapping& GetOwnMapping();
  uint64_t GetMappingState() const;
  void Listen(bool on);
  void PassOn(const char*, void*, QORNotification* notification, void*, int);

  uint32_t _layer = NoLayer;
  QORHandler<QORGraphicMaterial> _material;
  QORHandler<const QORDecalProjector> _decal;
  QORHandler<const QORMaterialIBLParameters> _iblParameters;
  IVisTexturePtr _lightMap;
  std::vector<VisTCProjector> _projectors;
  std::unique_ptr<VisMaterialMapping> m_MappingInfo;
  QORCallbackManager* _callbackManager = nullptr;
  float _uvTranslation[2] = {};
  float _uvRotation = 0;
  float _uvScale = 1;
  VisMaterialEnum::UVTrfSemantic _uvSemantic = VisMaterialEnum::eUVTrfSemanticDefault;
  mutable std::atomic<uint64_t> _mappedAs{0};  // by renders on any thread
  uint8_t _inheritance = 1;
  uint8_t _lightMapMode = 0;
  bool _decalAttached = false;
  bool _decalApplied = false;
  bool _isSilent = false;
};
