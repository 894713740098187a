/*
 * Keeps a material's numbers in one packed array, at offsets that the model gives, and its
 * textures, samplers and modifiers in a short list of bindings. The public accessors check index,
 * type and element count against the model, then pass through the Fast functions to Load and
 * Store, which copy raw bits. Changes end in SendMaterialNotification, which drops the remembered
 * transparency, updates the performance materials and then calls the subscribers. Bound textures
 * are also registered with VisTextureUsers, so code that replaces one has to keep that
 * registration in step.
 */
#include "materials/VisMaterial.h"

#include <algorithm>
#include <cstring>

#include "System/QORCallbackManager.h"
#include "System/QORCheck.h"
#include "base/QORVisualizationScheduler.h"
#include "drawing/QORGraphicsDriver.h"
#include "materials/VisMaterialModel.h"
#include "materials/VisMaterialNotification.h"
#include "materials/VisTextureUsers.h"
#include "materials/l_VisMaterialModel.h"
#include "textures/IVisTexture.h"
#include "textures/IVisTextureUtils.h"

using enum VisMaterialParameter::Type;

// What a parameter has beside its values. A modifier of one element is kept as three equal ones.
struct VisMaterial::Binding {
  // The parameter it belongs to. GetBinding searches before it adds, so a parameter has at most
  // one binding.
  int index;
  bool hasModifier = false;
  QORMathVectorf multiplier = {1, 1, 1}, addend = {0, 0, 0};
  std::optional<VisMaterialTextureSampler> sampler = {};
  IVisTexturePtr texture = {}, performanceTexture = {};
};

namespace {

// Passed as the index of a change that isn't limited to one parameter.
constexpr int AllParameters = l_VisMaterialModel::AllParameters;

// Takes the new reference before giving up the old one, so attaching the same material again can't
// destroy it. The exchange hands each previous pointer to one caller alone, who releases it. Null
// detaches.
HRESULT Attach(std::atomic<VisMaterial*>& held, VisMaterial* material) {
  if (material) material->AddRef();
  if (VisMaterial* const previous = held.exchange(material)) previous->Release();
  return S_OK;
}

}  // namespace

// The values start at zero, not at the defaults of the model; without a model the array is empty.
VisMaterial::VisMaterial(const VisMaterialModel* model)
    : m_pModel(model), m_FloatValues(model ? model->GetLetter()->GetValueCount() : 0) {}

VisMaterial::VisMaterial(const VisMaterial& source)
    : QORVizBaseIUnknown(source),
      m_pModel(source.m_pModel),
      m_FloatValues(source.m_FloatValues),
      _bindings(source._bindings),
      _technique(source._technique) {
  // The copy shares the textures but is a user of its own. Release unregisters it once for each of
  // these, so they must be registered here.
  for (const Binding& binding : _bindings) {
    VisTextureUsers::Add(binding.texture, *this);
    VisTextureUsers::Add(binding.performanceTexture, *this);
  }
}

VisMaterial* VisMaterial::Copy() const {
  return new VisMaterial(*this);
}

// Passing null releases the two translations. The textures are already unregistered by then, in
// Release.
VisMaterial::~VisMaterial() {
  SetPerformanceMaterial(nullptr);
  SetEvisuPerformanceMaterial(nullptr);
  RemoveVisMaterial(this);
  if (QORCallbackManager* const manager = _callbackManager) manager->Release();
}

uint32_t VisMaterial::AddRef() {
  return ++std::atomic_ref(m_cRef);
}

// Adds a reference unless the count is already 0, where a plain AddRef would revive a material
// that is being destroyed. A failed exchange reloads the count: if two threads both read 1, one
// makes it 2, the other fails, reads 2 and makes it 3.
bool VisMaterial::AddRefIfAlive() {
  const std::atomic_ref held(m_cRef);
  uint32_t count = held;
  while (count != 0 && !held.compare_exchange_weak(count, count + 1)) {
  }
  return count != 0;
}

uint32_t VisMaterial::Release() {
  if (const uint32_t count = --std::atomic_ref(m_cRef)) return count;
  // This has to come before the count is set back to 1 below: until then AddRefIfAlive answers
  // false, afterwards it would succeed on a dying material.
  for (const Binding& binding : _bindings) {
    VisTextureUsers::Remove(binding.texture, *this);
    VisTextureUsers::Remove(binding.performanceTexture, *this);
  }
  m_cRef = 1;  // as the base expects it at the end
  // True means that the scheduler takes over the deletion. Either way the object may be gone after
  // this line, so no member may be touched.
  if (!QORVisualizationScheduler::DestroyMaterial(this)) delete this;
  return 0;
}

// The model.

int VisMaterial::GetNumberOfParameters() const {
  return QORCheckPointer(m_pModel) ? m_pModel->GetNumberOfParameters() : 0;
}

int VisMaterial::GetParameterIndex(const QORUnicodeString& name) const {
  return QORCheckPointer(m_pModel) ? m_pModel->GetParameterIndex(name) : -1;
}

QORUnicodeString VisMaterial::GetParameterName(int index) const {
  return QORCheckPointer(m_pModel) ? m_pModel->GetParameterName(index) : QORUnicodeString();
}

// GetParameterIndex answers -1 for a name that isn't there.
static constexpr char NoParameter[] = "the material has no parameter of this name or index";

// Finds the description of a parameter, which stays the property of the model. On S_OK the pointer
// isn't null; an unknown index is reported and gives E_INVALIDARG.
HRESULT VisMaterial::Describe(int index, const VisMaterialParameter*& parameter) const {
  if (!QORCheckPointer(m_pModel)) return E_FAIL;
  parameter = m_pModel->GetLetter()->FindParam(index);
  if (parameter) return S_OK;
  Check_TRUE_Failed__("SUCCEEDED(m_pModel->GetParameter(iIndex, oParam))", __FILE__, __LINE__, NoParameter);
  return E_INVALIDARG;
}

// The output is written on success alone, so a caller's preset survives a failure.
HRESULT VisMaterial::IsParameterTexturable(int index, bool& texturable) const {
  const VisMaterialParameter* parameter;
  const HRESULT result = Describe(index, parameter);
  if (SUCCEEDED(result)) texturable = parameter->IsTexturable();
  return result;
}

HRESULT VisMaterial::IsMADSupported(int index, bool& supported) const {
  const VisMaterialParameter* parameter;
  const HRESULT result = Describe(index, parameter);
  if (SUCCEEDED(result)) supported = parameter->IsMADSupported();
  return result;
}

// Values.

// eFloat stands for both types that have floats.
HRESULT VisMaterial::DescribeValue(int iIndex, VisMaterialParameter::Type type,
                                   const VisMaterialParameter*& parameter) const {
  if (!QORCheckPointer(m_pModel)) return E_FAIL;
  // A negative index, such as a failed name lookup gives, is reported here; another unknown index
  // fails silently below. OrReport relies on this difference to avoid a second report.
  if (!QORCheckTrue(iIndex >= 0, NoParameter)) return E_INVALIDARG;
  parameter = m_pModel->GetLetter()->FindParam(iIndex);
  if (!parameter) return E_INVALIDARG;
  // The parameter's type is folded, not the requested one: an eFloatParam parameter matches a
  // request for eFloat, while an eInt parameter gives E_INVALIDARG.
  return type == (parameter->GetType() == eFloatParam ? eFloat : parameter->GetType()) ? S_OK : E_INVALIDARG;
}

// The count must match exactly: asking for 3 elements of a parameter with 4 is refused.
HRESULT VisMaterial::CheckValue(int index, VisMaterialParameter::Type type, int count) const {
  const VisMaterialParameter* parameter;
  if (const HRESULT result = DescribeValue(index, type, parameter); FAILED(result)) return result;
  return parameter->GetNumberOfElements() == count ? S_OK : E_INVALIDARG;
}

// Checks first, so the outputs stay as they are on a mismatch, and then reads through the virtual
// function, where a derived class can step in.
HRESULT VisMaterial::GetFloats(int index, int count, float& x, float& y, float& z, float& w) const {
  const HRESULT result = CheckValue(index, eFloat, count);
  return FAILED(result) ? result : FastGetParameterValue(index, count, x, y, z, w);
}

HRESULT VisMaterial::GetParameterValue1f(int index, float& x) const {
  float unused;
  return GetFloats(index, 1, x, unused, unused, unused);
}

HRESULT VisMaterial::GetParameterValue2f(int index, float& x, float& y) const {
  float unused;
  return GetFloats(index, 2, x, y, unused, unused);
}

HRESULT VisMaterial::GetParameterValue3f(int index, float& x, float& y, float& z) const {
  float unused;
  return GetFloats(index, 3, x, y, z, unused);
}

HRESULT VisMaterial::GetParameterValue4f(int index, float& x, float& y, float& z, float& w) const {
  return GetFloats(index, 4, x, y, z, w);
}

HRESULT VisMaterial::GetParameterValue1i(int index, int& value) const {
  const HRESULT result = CheckValue(index, eInt, 1);
  return FAILED(result) ? result : FastGetParameterValue(index, 1, &value);
}

// Here the size is the room in the buffer, not the number wanted: with room for 16 and a parameter
// of 4 elements, 4 are written and the rest is left alone. Too little room is reported and gives
// E_FAIL.
HRESULT VisMaterial::GetParameterValuesf(int index, float* values, int oValAllocationSz) const {
  const VisMaterialParameter* parameter;
  if (const HRESULT result = DescribeValue(index, eFloat, parameter); FAILED(result)) return result;
  const VisMaterialParameter& oParam = *parameter;
  if (!QORCheckTrue(oValAllocationSz >= oParam.GetNumberOfElements())) return E_FAIL;
  return FastGetParameterValue(index, oParam.GetNumberOfElements(), values);
}

HRESULT VisMaterial::GetParameterValuesi(int index, int* values, int iNbElem) const {
  const VisMaterialParameter* parameter;
  if (const HRESULT result = DescribeValue(index, eInt, parameter); FAILED(result)) return result;
  const VisMaterialParameter& oParam = *parameter;
  if (!QORCheckTrue(iNbElem >= oParam.GetNumberOfElements())) return E_FAIL;
  return FastGetParameterValue(index, oParam.GetNumberOfElements(), values);
}

// A negative index has been reported.
static HRESULT OrReport(HRESULT result, const VisMaterial& material, int index) {
  if (FAILED(result) && index >= 0)
    CheckFailure__("A parameter takes another type or number of values", __FILE__, __LINE__,
                   material.GetParameterName(index).ConvertToChar());
  return result;
}

// Setters report a wrong type or count, while the getters just return the code. The comparison
// with the current value happens in the virtual function for four floats.
HRESULT VisMaterial::SetFloats(int index, int count, float x, float y, float z, float w) {
  const HRESULT result = OrReport(CheckValue(index, eFloat, count), *this, index);
  return FAILED(result) ? result : FastSetParameterValue(index, count, x, y, z, w);
}

HRESULT VisMaterial::SetParameterValue1f(int index, float x) {
  return SetFloats(index, 1, x, 0, 0, 0);
}

HRESULT VisMaterial::SetParameterValue2f(int index, float x, float y) {
  return SetFloats(index, 2, x, y, 0, 0);
}

HRESULT VisMaterial::SetParameterValue3f(int index, float x, float y, float z) {
  return SetFloats(index, 3, x, y, z, 0);
}

HRESULT VisMaterial::SetParameterValue4f(int index, float x, float y, float z, float w) {
  return SetFloats(index, 4, x, y, z, w);
}

// Reading the current value also checks type and count, so no separate check is needed before
// storing.
HRESULT VisMaterial::SetParameterValue1i(int index, int value) {
  int current = 0;
  const HRESULT result = OrReport(GetParameterValue1i(index, current), *this, index);
  return FAILED(result) || current == value ? result : FastSetParameterValue(index, 1, &value);
}

// Unlike the size given to the getter for arrays, this count must be exactly that of the
// parameter.
HRESULT VisMaterial::SetParameterValuesf(int index, const float* values, int count) {
  const HRESULT result = OrReport(CheckValue(index, eFloat, count), *this, index);
  return FAILED(result) ? result : FastSetParameterValue(index, count, values);
}

HRESULT VisMaterial::SetParameterValuesi(int index, const int* values, int count) {
  const HRESULT result = OrReport(CheckValue(index, eInt, count), *this, index);
  return FAILED(result) ? result : FastSetParameterValue(index, count, values);
}

HRESULT VisMaterial::ResetParameterValue(int index) {
  const VisMaterialParameter* parameter;
  if (const HRESULT result = Describe(index, parameter); FAILED(result)) return result;
  if (parameter->GetType() != eTexture) {
    // Zeros as floats serve integer parameters too, because the bits of 0.0f read back as the
    // integer 0. At least one element is kept so that the data pointer is valid.
    const std::vector<float> zeros(std::max(parameter->GetNumberOfElements(), 1));
    FastSetParameterValue(index, static_cast<int>(zeros.size()), zeros.data());
  }
  if (FindBinding(index)) {
    Binding& binding = GetBinding(index);
    VisTextureUsers::Remove(binding.texture, *this);
    // The fields not named here return to their initial state: no modifier, multiplier 1, addend
    // 0, no texture, no sampler. The performance texture is carried over, which is why its
    // registration isn't removed above.
    binding = {.index = index, .performanceTexture = binding.performanceTexture};
  }
  // Sent even if nothing was bound, in addition to the notification that storing the zeros has
  // sent.
  SendMaterialNotification(QORMaterialChanged, AllParameters, false);
  return S_OK;
}

// Where they begin; -1 after a report.
int VisMaterial::FindValues(int index, int iNbElem) const {
  if (!QORCheckPointer(m_pModel) || !QORCheckTrue(iNbElem > 0)) return -1;
  const l_VisMaterialModel::ParamInfo* const pInfo = m_pModel->GetLetter()->FindParam(index);
  if (!QORCheckPointer(pInfo)) return -1;
  const size_t offset = pInfo->offset;
  // Guards the end of the whole array, not of the one parameter: offset 6 with 3 elements fails in
  // an array of 8, since 9 > 8. That the count suits the parameter must be checked by the caller.
  return QORCheckTrue(offset + iNbElem <= m_FloatValues.size()) ? pInfo->offset : -1;
}

// Copies bits without converting, so floats and integers share the array. A conversion would lose
// large integers: 16777217 would come back from a float as 16777216.
HRESULT VisMaterial::Load(int index, int count, void* oVal) const {
  const int offset = QORCheckPointer(oVal) ? FindValues(index, count) : -1;
  if (offset < 0) return E_FAIL;
  std::memcpy(oVal, &m_FloatValues[offset], count * sizeof(float));
  return S_OK;
}

// Writes before it notifies, so subscribers already read the new value. It doesn't compare, so
// storing an equal value notifies as well.
HRESULT VisMaterial::Store(int index, int count, const void* iVal) {
  const int offset = QORCheckPointer(iVal) ? FindValues(index, count) : -1;
  if (offset < 0) return E_FAIL;
  std::memcpy(&m_FloatValues[offset], iVal, count * sizeof(float));
  SendMaterialNotification(QORMaterialChanged, index, false);
  return S_OK;
}

HRESULT VisMaterial::FastGetParameterValue(int index, int count, float* oVal) const {
  return Load(index, count, oVal);
}

HRESULT VisMaterial::FastGetParameterValue(int index, int count, int* oVal) const {
  return Load(index, count, oVal);
}

HRESULT VisMaterial::FastSetParameterValue(int index, int count, const float* iVal) {
  return Store(index, count, iVal);
}

HRESULT VisMaterial::FastSetParameterValue(int index, int count, const int* iVal) {
  return Store(index, count, iVal);
}

// On success all four outputs are written, and those beyond the count become 0: with 2 elements, z
// and w are 0. The callers for fewer components discard them.
HRESULT VisMaterial::FastGetParameterValue(int index, int iNbElem, float& x, float& y, float& z,
                                           float& w) const {
  float values[4] = {};
  if (!QORCheckTrue(iNbElem <= 4) || FAILED(Load(index, iNbElem, values))) return E_FAIL;
  x = values[0], y = values[1], z = values[2], w = values[3];
  return S_OK;
}

HRESULT VisMaterial::FastSetParameterValue(int index, int iNbElem, float x, float y, float z, float w) {
  const float values[] = {x, y, z, w};
  const int offset = QORCheckTrue(iNbElem <= 4) ? FindValues(index, iNbElem) : -1;
  if (offset < 0) return E_FAIL;
  // Equal values are not stored, which spares the notification. They are compared as floats, so -0
  // over 0 counts as no change.
  return std::equal(values, values + iNbElem, &m_FloatValues[offset]) ? S_OK : Store(index, iNbElem, values);
}

// Modifiers, textures and samplers.

const VisMaterial::Binding* VisMaterial::FindBinding(int index) const {
  // The pointer returned from here is good until a binding is added, since the vector may then
  // move.
  const auto found = std::ranges::find(_bindings, index, &Binding::index);
  return found == _bindings.end() ? nullptr : &*found;
}

// Adds an empty binding when there is none, so checks on the parameter belong before this call.
// The reference lasts until the next binding is added.
VisMaterial::Binding& VisMaterial::GetBinding(int index) {
  const auto found = std::ranges::find(_bindings, index, &Binding::index);
  return found == _bindings.end() ? _bindings.emplace_back(Binding{index}) : *found;
}

// Takes a count of 1 or 3, which must be that of the parameter. Without a modifier the outputs are
// the neutral 1 and 0 and the answer is S_FALSE, which still counts as success.
HRESULT VisMaterial::GetModifier(int index, int count, QORMathVectorf& multiplier,
                                 QORMathVectorf& addend) const {
  const VisMaterialParameter* parameter;
  if (const HRESULT result = Describe(index, parameter); FAILED(result)) return result;
  const VisMaterialParameter& oParam = *parameter;
  if (!QORCheckTrue(oParam.IsMADSupported()) ||
      !(count == 1 ? QORCheckTrue(oParam.GetNumberOfElements() == 1)
                   : QORCheckTrue(oParam.GetNumberOfElements() == 3)))
    return E_INVALIDARG;
  const Binding* const binding = FindBinding(index);
  multiplier = binding ? binding->multiplier : QORMathVectorf(1, 1, 1);
  addend = binding ? binding->addend : QORMathVectorf(0, 0, 0);
  return binding && binding->hasModifier ? S_OK : S_FALSE;
}

HRESULT VisMaterial::GetParameterMADModifier1f(int index, float& multiplier, float& addend) const {
  QORMathVectorf multipliers, addends;
  const HRESULT result = GetModifier(index, 1, multipliers, addends);
  // The three elements are equal for a parameter of one element, so x stands for them.
  if (SUCCEEDED(result)) multiplier = multipliers.x, addend = addends.x;
  return result;
}

HRESULT VisMaterial::GetParameterMADModifier3f(int index, QORMathVectorf& multiplier,
                                               QORMathVectorf& addend) const {
  return GetModifier(index, 3, multiplier, addend);
}

HRESULT VisMaterial::CheckModifiable(int index) const {
  const VisMaterialParameter* parameter;
  if (const HRESULT result = Describe(index, parameter); FAILED(result)) return result;
  const VisMaterialParameter& oParam = *parameter;
  return QORCheckTrue(oParam.IsMADSupported()) ? S_OK : E_FAIL;
}

HRESULT VisMaterial::StoreModifier(int index, const QORMathVectorf& multiplier,
                                   const QORMathVectorf& addend) {
  Binding& binding = GetBinding(index);
  // Stays set until ResetParameterValue. Going from 2 and 0 back to 1 and 0 therefore leaves a
  // modifier, a neutral one, and GetModifier answers S_OK.
  binding.hasModifier = true;
  binding.multiplier = multiplier;
  binding.addend = addend;
  SendMaterialNotification(QORMaterialChanged, index, false);
  return S_OK;
}

HRESULT VisMaterial::SetParameterMADModifier1f(int iIndex, float multiplier, float addend) {
  if (const HRESULT result = CheckModifiable(iIndex); FAILED(result)) return result;
  float oMCoef = 1, oACoef = 0;
  // S_FALSE passes here and brings the neutral values, so setting 1 and 0 on a parameter without a
  // modifier ends below as no change. A parameter with another number of elements stops here with
  // E_FAIL.
  if (!QORCheckTrue(SUCCEEDED(GetParameterMADModifier1f(iIndex, oMCoef, oACoef)))) return E_FAIL;
  if (oMCoef == multiplier && oACoef == addend) return S_FALSE;
  return StoreModifier(iIndex, {multiplier, multiplier, multiplier}, {addend, addend, addend});
}

HRESULT VisMaterial::SetParameterMADModifier3f(int iIndex, const QORMathVectorf& multiplier,
                                               const QORMathVectorf& addend) {
  if (const HRESULT result = CheckModifiable(iIndex); FAILED(result)) return result;
  QORMathVectorf oMCoef, oACoef;
  if (!QORCheckTrue(SUCCEEDED(GetParameterMADModifier3f(iIndex, oMCoef, oACoef)))) return E_FAIL;
  return oMCoef == multiplier && oACoef == addend ? S_FALSE : StoreModifier(iIndex, multiplier, addend);
}

HRESULT VisMaterial::CheckTexturable(int index) const {
  const VisMaterialParameter* parameter;
  if (const HRESULT result = Describe(index, parameter); FAILED(result)) return result;
  const VisMaterialParameter& oParam = *parameter;
  return QORCheckTrue(oParam.IsTexturable()) ? S_OK : E_INVALIDARG;
}

// Serves both kinds of texture; `which` selects the field. The same object again changes nothing.
// Another object that compares equal is swapped in silently with S_FALSE. A different one is
// swapped in, notified and gives S_OK. Null for a parameter without a binding doesn't create one.
HRESULT VisMaterial::SetTexture(int index, IVisTexturePtr Binding::*which, const IVisTexturePtr& texture) {
  if (const HRESULT result = CheckTexturable(index); FAILED(result)) return result;
  const Binding* const current = FindBinding(index);
  // One that looks the same now may be painted on later.
  const bool looksTheSame = current ? current->*which == texture : !texture;
  if (looksTheSame && (!current || (current->*which).Get() == texture.Get())) return S_FALSE;
  // May move the list, so `current` must not be used from here on.
  Binding& binding = GetBinding(index);
  VisTextureUsers::Remove(binding.*which, *this);
  VisTextureUsers::Add(texture, *this);
  binding.*which = texture;
  if (looksTheSame) return S_FALSE;
  // Comes after the texture is in place, because it sends a notification of its own: the first
  // texture of a parameter thus causes two. A sampler that was set earlier is kept.
  if (!binding.sampler) SetParameterSampler(index, {});
  SendMaterialNotification(QORMaterialChanged, index, texture && texture->IsSparse());
  return S_OK;
}

HRESULT VisMaterial::SetParameterTexture(int index, const IVisTexturePtr& texture) {
  if (!texture || IVisTextureUtils::ConvertFormatTo_QORPixelImage(texture->GetFormat()) != BADFORMAT)
    return SetTexture(index, &Binding::texture, texture);
  // The ordinary texture, if there is one, stays bound beside it. Success is turned into S_FALSE,
  // so S_OK tells the caller that the ordinary texture was replaced.
  const HRESULT result = SetParameterPerformanceTexture(index, texture);
  return FAILED(result) ? result : S_FALSE;
}

HRESULT VisMaterial::SetParameterPerformanceTexture(int index, const IVisTexturePtr& texture) {
  return SetTexture(index, &Binding::performanceTexture, texture);
}

// The index isn't checked against the model: an unknown one has no binding and gives E_FAIL
// without a report.
HRESULT VisMaterial::GetTexture(int index, IVisTexturePtr Binding::*which, IVisTexturePtr& texture) const {
  const Binding* const binding = FindBinding(index);
  if (!binding || !(binding->*which)) return E_FAIL;
  texture = binding->*which;
  return S_OK;
}

HRESULT VisMaterial::GetParameterTexture(int index, IVisTexturePtr& texture) const {
  return GetTexture(index, &Binding::texture, texture);
}

HRESULT VisMaterial::GetParameterPerformanceTexture(int index, IVisTexturePtr& texture) const {
  return GetTexture(index, &Binding::performanceTexture, texture);
}

HRESULT VisMaterial::GetParameterSampler(int index, VisMaterialTextureSampler& sampler) const {
  const Binding* const binding = FindBinding(index);
  if (!binding || !binding->sampler) return E_FAIL;
  sampler = *binding->sampler;
  return S_OK;
}

// A sampler may be set before there is a texture.
HRESULT VisMaterial::SetParameterSampler(int index, const VisMaterialTextureSampler& sampler) {
  if (const HRESULT result = CheckTexturable(index); FAILED(result)) return result;
  Binding& binding = GetBinding(index);
  // A missing sampler differs from every given one, so even a default sampler is stored and
  // notified the first time.
  if (binding.sampler == sampler) return S_FALSE;
  binding.sampler = sampler;
  SendMaterialNotification(QORMaterialChanged, index, false);
  return S_OK;
}

HRESULT VisMaterial::GetParameterUvSlot(int, VisMaterialEnum::UVSlot& slot) const {
  slot = VisMaterialEnum::eUVSlot_Default;
  return S_FALSE;
}

HRESULT VisMaterial::SetParameterUvSlot(int, VisMaterialEnum::UVSlot) {
  return E_NOTIMPL;
}

// The whole.

HRESULT VisMaterial::SetActiveTechnique(const QORUnicodeString& name) {
  if (!QORCheckPointer(m_pModel)) return E_FAIL;
  const int index = m_pModel->GetTechniqueIndex(name);
  // An unknown name leaves the active technique as it was. A known one is notified even when it is
  // active already.
  if (index < 0) return E_INVALIDARG;
  _technique = index;
  SendMaterialNotification(QORMaterialChanged, AllParameters, false);
  return S_OK;
}

HRESULT VisMaterial::GetActiveTechnique(QORUnicodeString& name) const {
  // An empty name is taken to mean that there is no such technique.
  if (!QORCheckPointer(m_pModel) || m_pModel->GetTechniqueName(_technique).IsEmpty()) return E_FAIL;
  name = m_pModel->GetTechniqueName(_technique);
  return S_OK;
}

bool VisMaterial::IsTransparent() const {
  const Transparency known = _transparency.load(std::memory_order_relaxed);
  // Without a model nothing can be worked out, and Unknown is answered as not transparent.
  if (known != Transparency::Unknown || !m_pModel) return known == Transparency::Transparent;
  const l_VisMaterialModel& letter = *m_pModel->GetLetter();
  const bool transparent = letter.IsTransparent(this);
  // An answer that depends on the texels is not remembered but worked out at each call. Threads
  // that get here together store the same result, as the material doesn't change while it is read,
  // so relaxed order is enough.
  if (!letter.IsTransparencyInTexels(*this))
    _transparency = transparent ? Transparency::Transparent : Transparency::Opaque;
  return transparent;
}

HRESULT VisMaterial::ConvertToLegacyMaterial(QORGraphicMaterial* iopMat) const {
  if (!QORCheckPointer(iopMat)) return E_INVALIDARG;
  if (!QORCheckPointer(m_pModel)) return E_FAIL;
  m_pModel->GetLetter()->InitLegacyMaterial(this, iopMat);
  return S_OK;
}

// Const because the translation isn't part of the material's own state. The material holds a
// reference to it until it is replaced, detached with null or the material ends.
HRESULT VisMaterial::SetPerformanceMaterial(VisMaterial* material) const {
  return Attach(_performance, material);
}

HRESULT VisMaterial::SetEvisuPerformanceMaterial(VisMaterial* material) const {
  return Attach(_evisuPerformance, material);
}

QORCallbackManager* VisMaterial::GetCallbackManager() const {
  QORCallbackManager* manager = _callbackManager;
  if (manager) return manager;
  auto* const made = new QORCallbackManager;
  // When two threads get here together, one manager wins. The failed exchange puts the winner into
  // `manager`, and the loser releases its own. The caller gets no reference of its own: the
  // material keeps it until its destructor.
  if (_callbackManager.compare_exchange_strong(manager, made)) return made;
  made->Release();
  return manager;
}

void VisMaterial::HearOfTexels(const IVisTexture& texture) {
  // Goes by index and reads the size anew each round, because subscribers run inside the loop and
  // a binding they add may move the list. A texture bound to two parameters notifies twice, but
  // once if it fills both places of one binding.
  for (size_t i = 0; i < _bindings.size(); ++i) {
    const Binding& binding = _bindings[i];
    if (binding.texture.Get() == &texture || binding.performanceTexture.Get() == &texture)
      SendMaterialNotification(QORMaterialChanged, binding.index, texture.IsSparse());
  }
}

// The translations first: subscribers ask them how the material looks now.
void VisMaterial::SendMaterialNotification(QORMaterialNotificationType type, int index, bool isSparse) {
  // Must come first: a subscriber that asks IsTransparent during the dispatch would otherwise get
  // the answer from before the change.
  _transparency.store(Transparency::Unknown, std::memory_order_relaxed);
  for (VisMaterial* const translation : {GetPerformanceMaterial(), GetEvisuPerformanceMaterial()})
    if (translation) m_pModel->GetLetter()->UpdatePerformanceMaterial(*this, *translation, index);
  // Without a manager nobody has subscribed. GetCallbackManager isn't used here, as it would make
  // one.
  if (QORCallbackManager* const manager = _callbackManager) {
    // Lives on the stack, so a subscriber must not keep its address after the callback.
    VisMaterialNotification notification(type, isSparse);
    manager->DispatchCallbacks(nullptr, &notification, this);
  }
}
