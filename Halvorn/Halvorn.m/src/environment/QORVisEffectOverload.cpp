/*
 * Holds one effect and, while it is active, adds it to the environment data that Overload is
 * given. The Modify methods edit the held effect through Change or AfterEdit, so the next Overload
 * works with the new values.
 */
#include "environment/QORVisEffectOverload.h"

#include "ambiance/QORVisInfiniteEnvironmentExtendedData.h"

QORImplementClass(QORVisEffectOverload, QORVisInfiniteEnvironmentOverload);

QORVisEffectOverload::QORVisEffectOverload(const QORVisEffectData& data, unsigned removeSimilar)
    : _data(data), _removesSimilar(removeSimilar) {}

QORVisEffectOverload::~QORVisEffectOverload() = default;

QORVisEffectOverload* QORVisEffectOverload::Create(const QORVisEffectData& data, unsigned removeSimilar) {
  return new QORVisEffectOverload(data, removeSimilar);
}

void QORVisEffectOverload::Overload(QORVisInfiniteEnvironmentExtendedData& data) const {
  if (!_data._activation) return;
  // Must come before the addition: the new effect is similar to itself and would be removed again.
  if (_removesSimilar) data.Effects().RemoveSimilarCustomEffects(_data);
  data.Effects().AddCustomEffect(_data);
}

HRESULT QORVisEffectOverload::Activate(bool on) {
  Change(_data._activation, on);
  return S_OK;
}

HRESULT QORVisEffectOverload::ModifyPosition(QORVisEffectPositionEnum position) {
  Change<uint32_t>(_data._position, position);
  return S_OK;
}

HRESULT QORVisEffectOverload::ModifyRecursivity(unsigned passes) {
  Change(_data._recursivity, passes);
  return S_OK;
}

// Marks a change only when the bag accepted the edit, and passes the bag's answer on, so a caller
// sees a failure as it was.
HRESULT QORVisEffectOverload::AfterEdit(HRESULT result) {
  if (SUCCEEDED(result)) SetModify();
  return result;
}

HRESULT QORVisEffectOverload::ModifyParamValue(const char* name, const QORString& textureFile) {
  return AfterEdit(_data._parameters.SetParamTexture(name, textureFile));
}

HRESULT QORVisEffectOverload::ModifyParamValue(const char* name, const QORVisColorf& color) {
  return AfterEdit(_data._parameters.SetParamColorRGBA(name, color));
}

HRESULT QORVisEffectOverload::ModifyParamValue(const char* name, float value) {
  return AfterEdit(_data._parameters.SetParamValue(name, value));
}

HRESULT QORVisEffectOverload::ModifyParameters(const QORVisParameters& parameters) {
  // No result of the merge is looked at, so this counts as a change even if the values are the
  // same.
  _data._parameters.Update(parameters, "", "");
  return AfterEdit(S_OK);
}

HRESULT QORVisEffectOverload::GetData(QORVisEffectData& data) const {
  data = _data;
  return S_OK;
}

HRESULT QORVisEffectOverload::GetParameters(QORVisParameters& parameters) const {
  parameters = Bag();
  return S_OK;
}
