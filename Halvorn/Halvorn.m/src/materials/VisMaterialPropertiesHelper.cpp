/*
 * Reads and writes colour, transparency and alpha coefficient of a material through one of three
 * implementations, which SetMaterial chooses by the material's type. The classic one serves legacy
 * materials and is the base of the other two, which look into a holder for its physical material
 * or VisMaterial. Calls on the current material go through Forward, which locks the weak
 * reference, checks that there is content, and only then runs the operation. Without a successful
 * SetMaterial before them they answer E_FAIL.
 */
#include "materials/VisMaterialPropertiesHelper.h"

#include "System/QORCheck.h"
#include "System/QORHolder.h"
#include "System/QORSysWeakRef.h"
#include "materialmodels/QORIPhysicalMaterial.h"
#include "materials/QORPhysicalMaterialHolder.h"
#include "materials/VisMaterial.h"
#include "materials/VisMaterialHolder.h"
#include "materials/VisMaterialModel.h"
#include "materials/VisMaterialPrivateFactory.h"
#include "materials/VisMaterialValues.h"
#include "materials/l_QORGraphicMaterial.h"
#include "materials/l_VisMaterialModel.h"
#include "textures/IVisTexture.h"
#include "textures/QORTexturePixelImage.h"
#include "textures/VisTextureFactory.h"

namespace {

// S_FALSE still passes SUCCEEDED, so callers who test only for failure get the value either way.
// Those who care about textures must compare with S_OK.
HRESULT Answer(bool hasTexture) {
  return hasTexture ? S_FALSE : S_OK;
}

// Replaces the material's own failure code by E_FAIL, which keeps E_NOTIMPL free for a property
// that doesn't exist.
HRESULT Answer(HRESULT access, bool hasTexture) {
  return FAILED(access) ? E_FAIL : Answer(hasTexture);
}

}  // namespace

// The view of a legacy material, and the base of the others. Operations get the material, which the helper
// holds meanwhile.
class VisMaterialPropertiesClassicImpl {
 public:
  using Material = QORGraphicMaterial;

  explicit VisMaterialPropertiesClassicImpl(const Material* material) : _material(material) {}
  virtual ~VisMaterialPropertiesClassicImpl() = default;
  // Gives a counted reference for the length of one call, or an empty one when the material is
  // gone.
  QORBaseUnknown_var GetMaterial() const { return _material.Lock(); }

  // With deactivated properties the call fails and leaves r, g and b untouched.
  virtual HRESULT GetColor(Material& m, float& r, float& g, float& b) const {
    if (!m.GetMaterialPropertiesActivation()) return E_FAIL;
    m.GetColor(QORDiffuseColor, r, g, b);
    return Answer(IsColorTextured(m));
  }
  virtual HRESULT SetColor(Material& m, float r, float g, float b) const {
    if (!m.GetMaterialPropertiesActivation()) return E_FAIL;
    m.SetColor(QORDiffuseColor, r, g, b);
    return Answer(IsColorTextured(m));
  }
  virtual HRESULT GetColorTexture(Material& m, IVisTexturePtr& texture) const {
    // The texture function isn't asked. An image that neither modulates nor blends is still handed
    // out, although GetColor answers S_OK for it.
    if (!m.GetMaterialPropertiesActivation() || !m.GetTextureImage()) return E_FAIL;
    texture = VisTextureFactory::CreateTexture(m.GetTextureImage(), true, true);
    return texture ? S_OK : E_FAIL;
  }
  virtual HRESULT GetTransparency(Material& m, float& transparency) const {
    if (!m.GetMaterialPropertiesActivation()) return E_FAIL;
    transparency = m.GetCoefficient(QORTransparency);
    return S_OK;
  }
  virtual HRESULT SetTransparency(Material& m, float transparency) const {
    if (!m.GetMaterialPropertiesActivation()) return E_FAIL;
    m.SetCoefficient(QORTransparency, transparency);
    return S_OK;
  }
  // IsTransparent relies on this failure: without an alpha coefficient it doesn't put transparency
  // down to a texture.
  virtual HRESULT GetAlphaCoefficient(Material&, float&) const { return E_NOTIMPL; }
  virtual HRESULT SetAlphaCoefficient(Material&, float) const { return E_NOTIMPL; }
  // False for a holder that is empty.
  virtual bool HasContent(Material&) const { return true; }

 private:
  // An image alone isn't enough; it counts only if its function is modulate or blend.
  static bool IsColorTextured(const Material& m) {
    return m.GetTextureImage() &&
           (m.GetTextureFunction() == QORTextureModulate || m.GetTextureFunction() == QORTextureBlend);
  }

  const QORBaseUnknown_WR _material;
};

namespace {

// Of(m) is used without a check in these methods, because Forward has asked HasContent before it
// runs them.
class VisMaterialPropertiesPhysicalImpl final : public VisMaterialPropertiesClassicImpl {
 public:
  using VisMaterialPropertiesClassicImpl::VisMaterialPropertiesClassicImpl;

  HRESULT GetColor(Material& m, float& r, float& g, float& b) const override {
    // Read into a local first, so that a failure leaves the caller's values alone.
    KLT::Float3 color;
    if (FAILED(Of(m)->GetParameter(Diffuse, color))) return E_FAIL;
    r = color.x, g = color.y, b = color.z;
    return Answer(IsColorTextured(m));
  }
  HRESULT SetColor(Material& m, float r, float g, float b) const override {
    return Answer(Of(m)->SetParameter(Diffuse, KLT::Float3{r, g, b}), IsColorTextured(m));
  }
  // Tries the image held in memory first and falls back to the file path. The caller's texture is
  // cleared at the start, so after a failure it is null.
  HRESULT GetColorTexture(Material& m, IVisTexturePtr& texture) const override {
    texture = nullptr;
    if (const QORPixelImage* const image = Of(m)->GetPixelImage(Diffuse))
      texture = VisTextureFactory::CreateTexture(image, true, true);
    else if (QORString path; SUCCEEDED(Of(m)->GetParameter(Diffuse, path)) && !path.IsEmpty())
      texture = VisTextureFactory::CreateTextureFromFile(path.CastToCharPtr(), true, true);
    if (!texture) return E_FAIL;
    // S_FALSE has another sense here: a texture was found, but the diffuse parameter is in scalar
    // mode and doesn't use it.
    return IsColorTextured(m) ? S_OK : S_FALSE;
  }
  HRESULT GetTransparency(Material& m, float& transparency) const override {
    return Answer(Of(m)->GetParameter(Transparency, transparency), IsTransparencyTextured(m));
  }
  HRESULT SetTransparency(Material& m, float transparency) const override {
    return Answer(Of(m)->SetParameter(Transparency, transparency), IsTransparencyTextured(m));
  }
  HRESULT GetAlphaCoefficient(Material& m, float& alpha) const override {
    // The modifier comes as a pair; the addend is dropped, as only the factor is asked for.
    float addend = 0;
    return Of(m)->GetMadModifier(Opacity, alpha, addend);
  }
  HRESULT SetAlphaCoefficient(Material& m, float alpha) const override {
    // Both halves are written together, so the present addend is read and put back. With factor
    // 0.5 and addend 0.2, setting 1 gives 1 and 0.2.
    return Of(m)->SetMadModifier(Opacity, alpha, GetModifier(*Of(m), Opacity).addend);
  }
  bool HasContent(Material& m) const override { return Of(m); }

 private:
  static constexpr auto Diffuse = KLT::ParameterFloat3::eDiffuse;
  static constexpr auto Transparency = KLT::ParameterFloat::eTransparency;
  static constexpr auto Opacity = KLT::ParameterFloat::eOpacity;

  static QORIPhysicalMaterial* Of(Material& m) {
    // The cast holds because SetMaterial creates this implementation only for REPhysicalMaterial.
    return static_cast<QORPhysicalMaterialHolder&>(m).GetMaterial();
  }
  static bool IsColorTextured(Material& m) {
    return Of(m)->GetParameterMode(Diffuse) != KLT::ParameterMode::eScalar;
  }
  // The alpha of the diffuse texture can carry the transparency, so a parameter without a texture
  // of its own may still count as textured.
  static bool IsTransparencyTextured(Material& m) {
    return Of(m)->GetParameterMode(Transparency) == KLT::ParameterMode::eTexture ||
           Of(m)->GetAlphaMode() == KLT::AlphaMode::eDiffuseChannel;
  }
};

// Indices are asked for at each call: a holder may be given a material of another model.
class VisMaterialPropertiesVisMaterialImpl final : public VisMaterialPropertiesClassicImpl {
 public:
  using VisMaterialPropertiesClassicImpl::VisMaterialPropertiesClassicImpl;

  // A negative index says that the model has no colour parameter, hence E_NOTIMPL. A parameter
  // that exists but can't be read gives E_FAIL.
  HRESULT GetColor(Material& m, float& r, float& g, float& b) const override {
    const int index = Letter(m).GetColorParameterIndex();
    return index < 0 ? E_NOTIMPL : Answer(Of(m)->GetParameterValue3f(index, r, g, b), IsColorTextured(m));
  }
  HRESULT SetColor(Material& m, float r, float g, float b) const override {
    const int index = Letter(m).GetColorParameterIndex();
    return index < 0 ? E_NOTIMPL : Answer(Of(m)->SetParameterValue3f(index, r, g, b), IsColorTextured(m));
  }
  HRESULT GetColorTexture(Material& m, IVisTexturePtr& texture) const override {
    const int index = Letter(m).GetColorTextureParameterIndex();
    if (index < 0) return E_NOTIMPL;
    // Goes through a local, so the caller's texture is replaced only on success; the physical
    // implementation clears it instead.
    const IVisTexturePtr drawn = VisMaterialValues::GetDrawnTexture(*Of(m), index);
    if (!drawn) return E_FAIL;
    texture = drawn;
    return S_OK;
  }
  HRESULT GetTransparency(Material& m, float& transparency) const override {
    const int index = Letter(m).GetTransparencyParameterIndex();
    return index < 0 ? E_NOTIMPL
                     : Answer(Of(m)->GetParameterValue1f(index, transparency), IsTransparencyTextured(m));
  }
  HRESULT SetTransparency(Material& m, float transparency) const override {
    const int index = Letter(m).GetTransparencyParameterIndex();
    return index < 0 ? E_NOTIMPL
                     : Answer(Of(m)->SetParameterValue1f(index, transparency), IsTransparencyTextured(m));
  }
  // Uses a fixed parameter rather than an index from the letter, and passes on the material's own
  // result, so other codes than E_FAIL can come out.
  HRESULT GetAlphaCoefficient(Material& m, float& alpha) const override {
    return Of(m)->GetParameterValue1f(l_VisMaterialModel::eAlphaCoefficent, alpha);
  }
  HRESULT SetAlphaCoefficient(Material& m, float alpha) const override {
    return Of(m)->SetParameterValue1f(l_VisMaterialModel::eAlphaCoefficent, alpha);
  }
  // The model is required as well, because Letter dereferences it without a check.
  bool HasContent(Material& m) const override { return Of(m) && Of(m)->GetMaterialModel(); }

 private:
  static VisMaterial* Of(Material& m) { return static_cast<VisMaterialHolder&>(m).GetVisMaterial(); }
  static const l_VisMaterialModel& Letter(Material& m) { return *Of(m)->GetMaterialModel()->GetLetter(); }
  // The index is tested first, as GetParam must not see a negative one. A transparency parameter
  // may also be a plain number, which can't have a texture.
  static bool HasTexture(Material& m, int index) {
    return index >= 0 && Letter(m).GetParam(index).IsTexturable() &&
           VisMaterialValues::GetDrawnTexture(*Of(m), index);
  }
  static bool IsColorTextured(Material& m) {
    return HasTexture(m, Letter(m).GetColorTextureParameterIndex());
  }
  static bool IsTransparencyTextured(Material& m) {
    // Stays 0 if the parameter can't be read, which then counts as not using the alpha.
    int usesAlpha = 0;
    Of(m)->GetParameterValue1i(l_VisMaterialModel::eUseAlphaDiffuseChannel, usesAlpha);
    // With usesAlpha at 1 and a drawn colour texture, GetTransparency answers S_FALSE even if the
    // transparency has no texture itself.
    return HasTexture(m, Letter(m).GetTransparencyParameterIndex()) || (usesAlpha && IsColorTextured(m));
  }
};

}  // namespace

using Helper = VisMaterialPropertiesHelper;

// Defined here, where the implementation class is complete; unique_ptr needs that to delete it,
// and the header only declares the class.
Helper::VisMaterialPropertiesHelper() = default;
Helper::~VisMaterialPropertiesHelper() = default;

HRESULT Helper::SetMaterial(QORGraphicMaterial* ipMat) {
  if (!QORCheckPointer(ipMat)) return E_FAIL;
  // A refused material leaves the helper empty, so it can't go on answering for the previous one.
  // A null argument returns earlier and keeps the previous material.
  m_pImpl.reset();
  // Reports the text and passes the result through, so that a refusal is a single return
  // statement.
  const auto refuse = [](const char* text, HRESULT result) {
    return CheckFailure__(text, __FILE__, __LINE__), result;
  };
  const QORGraphicMaterialType type = ipMat->GetMatType();
  // Types outside the enum's range give E_FAIL. Those between the supported ones get E_NOTIMPL
  // further down.
  if (type < QORPlainMaterial || type > REVisMaterial) return refuse("Material type unknown.", E_FAIL);
  if (type == REVisMaterial)
    m_pImpl = std::make_unique<VisMaterialPropertiesVisMaterialImpl>(ipMat);
  else if (type == REPhysicalMaterial)
    m_pImpl = std::make_unique<VisMaterialPropertiesPhysicalImpl>(ipMat);
  else if (type != QORPlainMaterial)
    return refuse("Material type not supported.", E_NOTIMPL);
  else if (ipMat->IsShader())
    return refuse("Basic material with Shader is not supported.", E_NOTIMPL);
  else
    m_pImpl = std::make_unique<VisMaterialPropertiesClassicImpl>(ipMat);
  return S_OK;
}

HRESULT Helper::Forward(auto&& operation) const {
  if (!QORCheckPointer(m_pImpl)) return E_FAIL;
  // Keeps the material alive until the operation is over, even if its last owner lets go
  // meanwhile.
  const QORBaseUnknown_var held = m_pImpl->GetMaterial();
  // The cast is valid because the weak reference was made from a QORGraphicMaterial.
  auto* const material = static_cast<QORGraphicMaterial*>(held.Get());
  return material && m_pImpl->HasContent(*material) ? operation(*material) : E_FAIL;
}

HRESULT Helper::IsTransparent(bool& transparent) const {
  return Forward([&](QORGraphicMaterial& m) {
    transparent = m.GetLetter().IsTransparent();
    float transparency = 0, alpha = 0;
    // S_FALSE means that the material is transparent though its numbers say opaque, so the cause
    // lies elsewhere, as in a texture. Transparency 0 with alpha 1 gives S_FALSE; transparency 0.3
    // gives S_OK, and so does an opaque material.
    return Answer(transparent && SUCCEEDED(m_pImpl->GetTransparency(m, transparency)) && transparency == 0 &&
                  SUCCEEDED(m_pImpl->GetAlphaCoefficient(m, alpha)) && alpha == 1);
  });
}

HRESULT Helper::GetColor(float& r, float& g, float& b) const {
  return Forward([&](auto& m) { return m_pImpl->GetColor(m, r, g, b); });
}

HRESULT Helper::SetColor(float r, float g, float b) {
  return Forward([&](auto& m) { return m_pImpl->SetColor(m, r, g, b); });
}

HRESULT Helper::GetColorTexture(IVisTexturePtr& texture) const {
  return Forward([&](auto& m) { return m_pImpl->GetColorTexture(m, texture); });
}

HRESULT Helper::GetTransparency(float& transparency) const {
  return Forward([&](auto& m) { return m_pImpl->GetTransparency(m, transparency); });
}

HRESULT Helper::SetTransparency(float transparency) {
  return Forward([&](auto& m) { return m_pImpl->SetTransparency(m, transparency); });
}

HRESULT Helper::GetAlphaCoefficient(float& alpha) const {
  return Forward([&](auto& m) { return m_pImpl->GetAlphaCoefficient(m, alpha); });
}

HRESULT Helper::SetAlphaCoefficient(float alpha) {
  return Forward([&](auto& m) { return m_pImpl->SetAlphaCoefficient(m, alpha); });
}

HRESULT Helper::IsEmissive(bool& emissive) const {
  return Forward([&](QORGraphicMaterial& m) {
    const VisMaterialPrivateFactory factory;
    // Null for a material that is no wrapper, which is how legacy and physical materials come to
    // E_FAIL.
    const QORHolder<VisMaterial> material(factory.GetVisMaterialFromWrapper(&m));
    if (!material) return E_FAIL;
    // Asks the form that is drawn, not the source. This may create the translation, which stays
    // with the material; the holder above keeps both alive during the question.
    const VisMaterial* const drawn = factory.GetPerformanceMaterial(*material, false);
    emissive = drawn->GetMaterialModel()->GetLetter()->IsEmissive(drawn);
    return S_OK;
  });
}

HRESULT Helper::IsConvertedFromREPhysicalMaterial(bool& converted) const {
  // Set before Forward, which may fail without running the operation.
  converted = false;
  return Forward([&](QORGraphicMaterial& m) {
    const QORHolder<VisMaterial> material(VisMaterialPrivateFactory().GetVisMaterialFromWrapper(&m));
    converted = material && material->isConvertedFromREPhysicalMaterial();
    return material ? S_OK : E_FAIL;
  });
}

const VisMaterialModel* Helper::GetMaterialModel(const VisMaterialModelVersion::TypeDesc& desc) {
  // Uses the private factory because it accepts all models.
  return VisMaterialPrivateFactory().GetMaterialModel(desc);
}

// The array must have room for four integers. It isn't touched when the wrapper yields no
// material.
HRESULT Helper::GetPLMID(QORGraphicMaterial* wrapper, int* identifier) {
  constexpr int Size = 4;
  const QORHolder<VisMaterial> material(VisMaterialFactory().GetVisMaterialFromWrapper(wrapper));
  return material ? material->GetParameterValuesi(l_VisMaterialModel::ePLMID, identifier, Size) : E_FAIL;
}

VisMaterialTextureSampler Helper::GetSamplerWithTransform(const QOR3x3Matrix& transform) {
  return VisMaterialTextureSamplerWithTransform(transform);
}
