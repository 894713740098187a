#pragma once

#include <atomic>
#include <vector>

#include "Math/QORMathPoint.h"
#include "System/QORUnicodeString.h"
#include "base/QORVizBaseIUnknown.h"
#include "materials/VisMaterialEnum.h"
#include "materials/VisMaterialParameter.h"
#include "materials/VisMaterialTextureSampler.h"
#include "textures/IVisTexturePtr.h"

class QORCallbackManager;
class IVisTexture;
class QORGraphicMaterial;
class VisJSONValue;
class VisMaterialModel;
enum QORMaterialNotificationType : int32_t;

// A physically based material: a value for each parameter of its model, and the textures, samplers and
// modifiers bound to them. VisMaterialFactory makes them. Each change goes into the material's performance
// materials and is then sent as a VisMaterialNotification through its callback manager.
//
// Any thread may count and read it; one changes it, while no other looks.
class QOR_EXPORT VisMaterial : public QORVizBaseIUnknown {
 public:
  uint32_t AddRef() override;
  // After the last one the material lives on as long as a frame may use it.
  uint32_t Release() override;

  const VisMaterialModel* GetMaterialModel() const { return m_pModel; }
  int GetNumberOfParameters() const;
  int GetParameterIndex(const QORUnicodeString& name) const;
  QORUnicodeString GetParameterName(int index) const;
  HRESULT IsParameterTexturable(int index, bool& texturable) const;
  HRESULT IsMADSupported(int index, bool& supported) const;

  // E_INVALIDARG unless the parameter has this type and this number of elements. Nothing is clamped.
  HRESULT GetParameterValue1f(int index, float& x) const;
  HRESULT GetParameterValue2f(int index, float& x, float& y) const;
  HRESULT GetParameterValue3f(int index, float& x, float& y, float& z) const;
  HRESULT GetParameterValue4f(int index, float& x, float& y, float& z, float& w) const;
  HRESULT GetParameterValue1i(int index, int& value) const;
  // The buffer may be longer than the parameter.
  HRESULT GetParameterValuesf(int index, float* values, int oValAllocationSz) const;
  HRESULT GetParameterValuesi(int index, int* values, int iNbElem) const;
  // These five send nothing when the value stays, the two for arrays always do.
  HRESULT SetParameterValue1f(int index, float x);
  HRESULT SetParameterValue2f(int index, float x, float y);
  HRESULT SetParameterValue3f(int index, float x, float y, float z);
  HRESULT SetParameterValue4f(int index, float x, float y, float z, float w);
  HRESULT SetParameterValue1i(int index, int value);
  HRESULT SetParameterValuesf(int index, const float* values, int count);
  HRESULT SetParameterValuesi(int index, const int* values, int count);
  // To zero, not to the default, and without texture, sampler and modifier. A performance texture stays.
  HRESULT ResetParameterValue(int index);

  // What is drawn is value or texel × multiplier + addend. For colours that is in linear light, where half of
  // 255 shows as 188. S_FALSE: there is none, or no change.
  HRESULT GetParameterMADModifier1f(int index, float& multiplier, float& addend) const;
  HRESULT SetParameterMADModifier1f(int iIndex, float multiplier, float addend);
  HRESULT GetParameterMADModifier3f(int index, QORMathVectorf& multiplier, QORMathVectorf& addend) const;
  HRESULT SetParameterMADModifier3f(int iIndex, const QORMathVectorf& multiplier,
                                    const QORMathVectorf& addend);

  // Null unbinds. A texture in a format that no pixel image has becomes the performance texture, with
  // S_FALSE.
  HRESULT SetParameterTexture(int index, const IVisTexturePtr& texture);
  // For the real-time renderer, which prefers it.
  HRESULT SetParameterPerformanceTexture(int index, const IVisTexturePtr& texture);
  // Without one the output stays, and the answer is E_FAIL unless it held a texture.
  HRESULT GetParameterTexture(int index, IVisTexturePtr& texture) const;
  HRESULT GetParameterPerformanceTexture(int index, IVisTexturePtr& texture) const;
  // A parameter gets a default sampler with its first texture.
  HRESULT GetParameterSampler(int index, VisMaterialTextureSampler& sampler) const;
  HRESULT SetParameterSampler(int index, const VisMaterialTextureSampler& sampler);
  // UV slots are the business of material applications: always the default slot, and E_NOTIMPL.
  HRESULT GetParameterUvSlot(int index, VisMaterialEnum::UVSlot& slot) const;
  HRESULT SetParameterUvSlot(int index, VisMaterialEnum::UVSlot slot);

  HRESULT SetActiveTechnique(const QORUnicodeString& name);
  HRESULT GetActiveTechnique(QORUnicodeString& name) const;

  // As its model sees it; remembered, since culling asks for every part.
  bool IsTransparent() const;
  virtual bool isConvertedFromREPhysicalMaterial() const { return false; }
  // Adds the class and the best-known parameters, for people to read.
  virtual HRESULT Serialize(VisJSONValue& json) const;

  // Made at the first call.
  QORCallbackManager* GetCallbackManager() const;
  // A texture of it tells that it was updated, which is a change of the material.
  void HearOfTexels(const IVisTexture& texture);
  // False once nobody holds it: it may be about to end on another thread.
  bool AddRefIfAlive();

 protected:
  explicit VisMaterial(const VisMaterialModel* model = nullptr);
  // Without subscribers and performance materials.
  VisMaterial(const VisMaterial& source);
  ~VisMaterial() override;
  virtual VisMaterial* Copy() const;

  // All access to floats passes here, without a look at the parameter's type.
  virtual HRESULT FastSetParameterValue(int index, int count, const float* iVal);
  virtual HRESULT FastSetParameterValue(int index, int iNbElem, float x, float y, float z, float w);
  virtual HRESULT FastGetParameterValue(int index, int count, float* oVal) const;
  virtual HRESULT FastGetParameterValue(int index, int iNbElem, float& x, float& y, float& z, float& w) const;
  HRESULT FastSetParameterValue(int index, int count, const int* iVal);
  HRESULT FastGetParameterValue(int index, int count, int* oVal) const;

  HRESULT ConvertToLegacyMaterial(QORGraphicMaterial* iopMat) const;

 private:
  friend class VisMaterialFactory;
  friend class VisMaterialHolder;
  friend class VisMaterialPrivateFactory;
  struct Binding;
  enum class Transparency : uint8_t { Unknown, Opaque, Transparent };

  HRESULT SetPerformanceMaterial(VisMaterial* material) const;
  HRESULT SetEvisuPerformanceMaterial(VisMaterial* material) const;
  VisMaterial* GetPerformanceMaterial() const { return _performance; }
  VisMaterial* GetEvisuPerformanceMaterial() const { return _evisuPerformance; }
  void SendMaterialNotification(QORMaterialNotificationType type, int index, bool isSparse);

  HRESULT Describe(int index, const VisMaterialParameter*& parameter) const;
  HRESULT DescribeValue(int iIndex, VisMaterialParameter::Type type,
                        const VisMaterialParameter*& parameter) const;
  HRESULT CheckValue(int index, VisMaterialParameter::Type type, int count) const;
  HRESULT CheckTexturable(int index) const;
  int FindValues(int index, int iNbElem) const;
  HRESULT GetFloats(int index, int count, float& x, float& y, float& z, float& w) const;
  HRESULT SetFloats(int index, int count, float x, float y, float z, float w);
  HRESULT Load(int index, int count, void* oVal) const;
  HRESULT Store(int index, int count, const void* iVal);
  const Binding* FindBinding(int index) const;
  Binding& GetBinding(int index);
  HRESULT GetModifier(int index, int count, QORMathVectorf& multiplier, QORMathVectorf& addend) const;
  HRESULT CheckModifiable(int index) const;
  HRESULT StoreModifier(int index, const QORMathVectorf& multiplier, const QORMathVectorf& addend);
  HRESULT GetTexture(int index, IVisTexturePtr Binding::*which, IVisTexturePtr& texture) const;
  HRESULT SetTexture(int index, IVisTexturePtr Binding::*which, const IVisTexturePtr& texture);

  const VisMaterialModel* const m_pModel;
  std::vector<float> m_FloatValues;  // an integer parameter keeps its bits here, so that none is lost
  std::vector<Binding> _bindings;    // few
  int _technique = 0;
  mutable std::atomic<Transparency> _transparency = Transparency::Unknown;
  mutable std::atomic<QORCallbackManager*> _callbackManager = nullptr;
  mutable std::atomic<VisMaterial*> _performance = nullptr;
  mutable std::atomic<VisMaterial*> _evisuPerformance = nullptr;
};
