#pragma once

#include "geometry/QOR3x3Matrix.h"
#include "materials/QORMaterialApplication.h"
#include "materials/VisMaterialEnum.h"

class IVisTexturePtr;
class QOR3DRep;
class QOR4x4Matrix;
class QORDecalProjector;
class QORMaterialIBLParameters;
class QORRep;
class QORUnicodeString;

// What a material application itself doesn't offer. A null application is reported. The reps are not used.
class QOR_EXPORT QORMaterialApplicationOperations {
 public:
  using Application = const QORMaterialApplication;
  using UVSlot = VisMaterialEnum::UVSlot;

  // Of texture coordinates; each step acts after those before it.
  class QOR_EXPORT UVTransformation {
   public:
    UVTransformation() = default;
    UVTransformation(const QOR3x3Matrix& matrix) : _matrix(matrix) {}

    void ApplyRotation(float radians);
    // From 0 to 1.
    void ApplyScale(float scale);
    void ApplyTranslation(float du, float dv);
    const QOR3x3Matrix& GetMatrix() const { return _matrix; }

   private:
    QOR3x3Matrix _matrix;
  };

  static VisMaterialApplication* GetImpl(Application* application);
  // The caller owns it.
  static QORMaterialApplication* CreateMaterialApplication(QOR3DRep& rep);
  static void SetMaterial(Application* application, QORGraphicMaterial* material);
  static QORGraphicMaterial* GetMaterial(Application* application);
  static void SetInheritance(Application* application, int inheritance, uint32_t layer);
  static void GetInheritance(Application* application, int& inheritance, uint32_t& layer);

  static void AddDecalProjector(Application* application, const QORDecalProjector* projector, bool applied,
                                bool attached, QORRep* rep);
  static void RemoveDecalProjector(Application* application);
  static const QORDecalProjector* GetDecalProjector(Application* application);
  static bool IsDecalApplied(Application* application);
  static bool IsDecalAttached(Application* application);

  static void AddIBLParameters(Application* application, const QORMaterialIBLParameters* parameters,
                               QORRep* rep);
  static void RemoveIBLParameters(Application* application);
  static const QORMaterialIBLParameters* GetIBLParameters(Application* application);

  // The only channel is the light map, and the only property its mode.
  static bool IsChannelTextureSupported(UVSlot slot) { return slot == VisMaterialEnum::eUVSlot_Lightmap; }
  static HRESULT SetChannelTexture(Application* application, UVSlot iSlot, const IVisTexturePtr& texture);
  static const IVisTexturePtr& GetChannelTexture(Application* application, UVSlot slot);
  static HRESULT SetPropertyValue(Application* application, VisMaterialEnum::Property property,
                                  uint32_t value);
  static HRESULT GetPropertyValue(Application* application, VisMaterialEnum::Property property,
                                  uint32_t& value);

  // The mapping of one slot; other slots that share it keep what they have. It takes its coordinates from the
  // set of a name, which an operator may compute, or from a projection of the driver.
  static void SetExplicitMapping(Application* application, UVSlot slot, const QORUnicodeString& iName,
                                 QORMappingOperator* mappingOperator);
  static QORMappingOperator* GetExpliciteMappingInfo(Application* application, UVSlot slot,
                                                     QORUnicodeString& name);
  // A projection lies in the frame of each part, and is stretched with it. Seen from outside, a cubic one
  // runs to the right (u) and along z (v) on the sides, along x and y on the top, and along -x and y below.
  static void SetMappingOperator(Application* application, UVSlot slot, VisMaterialEnum::MappingOperator kind,
                                 const QOR4x4Matrix& projection);
  static VisMaterialEnum::MappingOperator GetMappingOperatorInfo(Application* application, UVSlot slot,
                                                                 QOR4x4Matrix& projection);
  static void SetGPUMapping(Application* application, UVSlot slot, VisMaterialEnum::MappingOperator kind,
                            const QOR4x4Matrix& projection) {
    SetMappingOperator(application, slot, kind, projection);
  }
  static VisMaterialEnum::MappingOperator GetGPUMappingInfo(Application* application, UVSlot slot,
                                                            QOR4x4Matrix& projection) {
    return GetMappingOperatorInfo(application, slot, projection);
  }
  static void SetUVTransform(Application* application, UVSlot slot, const UVTransformation& transformation);
  static QOR3x3Matrix GetUVTransform(Application* application, UVSlot slot);
  static void ResetMapping(Application* application, UVSlot iSlot);

  // For all slots.
  static void SetUVTransform(Application* application, float u, float v, float rotation, float scale,
                             QORRep* rep);
  static HRESULT SetUVTrfSemantic(Application* application, const VisMaterialEnum::UVTrfSemantic& semantic);
  static HRESULT GetUVTrfSemantic(Application* application, VisMaterialEnum::UVTrfSemantic& semantic);

  // For one parameter of a physically based material. E_INVALIDARG for other materials, S_FALSE for a
  // parameter that takes no texture.
  static HRESULT SetParameterUVSlot(Application* application, int parameter, UVSlot slot);
  static HRESULT GetParameterUVSlot(Application* application, int parameter, UVSlot& slot);
  // It lies in the sampler of the material, which must have one. The getter answers S_FALSE for the identity
  // too.
  static HRESULT SetParameterUVTransform(Application* application, int iParamID,
                                         const UVTransformation& transformation);
  static HRESULT GetParameterUVTransform(Application* application, int iParamID, QOR3x3Matrix& matrix);
};
