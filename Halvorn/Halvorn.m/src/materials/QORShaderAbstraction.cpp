/*
 * Keeps an effect and its parameters in memory and carries them through a file. Stream writes the
 * count and all names, then the count again with type, index, values and texture of each
 * parameter, and the effect last; Unstream depends on exactly that order. Textures and the effect
 * travel through the stream's resource container. What was read replaces the earlier parameters.
 */
#include "materials/QORShaderAbstraction.h"

#include <cstring>

#include "format/QORResourceQMVContainer.h"
#include "materials/QORShaderAbstractionManager.h"
#include "stream/QmvCharges.h"

namespace {

// Stream and Unstream share these sizes, so a change here changes the file layout. The two- and
// three-component types also take four floats; types that give 0 store no numbers.
int GetStoredValueCount(QORShaderParameterType type) {
  if (type == QORShaderFloat) return 1;
  return type == QORShaderColor || type == QORShaderFloat2 || type == QORShaderFloat3 ? 4 : 0;
}

}  // namespace

void QORShaderAbstraction::AddParameter(int index, QORShaderParameterType type, const QORString& name,
                                        float x, float y, float z, float w, const QORString& texture) {
  _parameters.push_back({index, type, name, {x, y, z, w}, texture});
}

void QORShaderAbstraction::GetParameter(int position, int& index, QORShaderParameterType& type,
                                        QORString& name, float& x, float& y, float& z, float& w,
                                        QORString& texture) const {
  if (!Has(position)) return;
  const Parameter& parameter = _parameters[position];
  index = parameter.index, type = parameter.type, name = parameter.name, texture = parameter.texture;
  x = parameter.values[0], y = parameter.values[1], z = parameter.values[2], w = parameter.values[3];
}

void QORShaderAbstraction::GetParameterName(int position, QORString& name) const {
  if (Has(position)) name = _parameters[position].name;
}

void QORShaderAbstraction::Stream(QORStreamer& streamer) const {
  QORResourceQMVContainer* const resources = streamer.GetResourceQMVContainer();
  if (!resources) return;
  streamer.Charge(QmvCharges::EffectParameter * _parameters.size());
  streamer.WriteInt(GetNbParameters());
  for (const Parameter& parameter : _parameters) streamer.WriteString(parameter.name.CastToCharPtr());
  streamer.WriteInt(GetNbParameters());
  for (const Parameter& parameter : _parameters) {
    streamer.WriteInt(parameter.type);
    // Such an entry ends after its type, and Unstream likewise reads no index for it.
    if (parameter.type == QORShaderNoParameter) continue;
    streamer.WriteInt(parameter.index);
    streamer.WriteFloat(parameter.values.data(), GetStoredValueCount(parameter.type));
    if (parameter.type == QORShaderString)
      QORShaderAbstractionManager::StreamShaderTexture(streamer, parameter.texture);
    if (parameter.type == QORShaderMatrix) streamer.ReportLoss("Files don't hold the matrices of effects");
  }
  resources->AddResource(streamer, _effect);
}

void QORShaderAbstraction::Unstream(QORStreamer& streamer) {
  QORResourceQMVContainer* const resources = streamer.GetResourceQMVContainer();
  if (!resources) return;
  // Cleared before anything is read, so a refused count leaves an empty list rather than the old
  // one.
  _parameters.clear();
  int count, repeated;
  streamer.ReadInt(count);
  // Both checks must come before the resize, or a damaged count could claim a huge amount of
  // memory.
  if (!streamer.CheckCount(count, 2) || !streamer.Charge(QmvCharges::EffectParameter * count)) return;
  _parameters.resize(count);
  for (Parameter& parameter : _parameters) {
    parameter.name = streamer.ReadString().ConvertToChar();
    // Others may refer to it, and get copies.
    if (std::strlen(parameter.name.CastToCharPtr()) > QmvCharges::LongestName) streamer.SetCorrupted();
  }
  // Read only to get past it; the first count rules.
  streamer.ReadInt(repeated);
  if (streamer.IsCorrupted()) return _parameters.clear();
  for (int position = 0; position < count; ++position) {
    Parameter& parameter = _parameters[position];
    // An entry without a type has no stored index and keeps its own position.
    int type, index = position;
    streamer.ReadInt(type);
    if (type != QORShaderNoParameter) streamer.ReadInt(index);
    parameter.type = QORShaderParameterType{type};
    // Keeps the index within the list: with 3 parameters, a stored 7 at position 1 becomes 1.
    parameter.index = Has(index) ? index : position;
    streamer.ReadFloat(parameter.values.data(), GetStoredValueCount(parameter.type));
    if (type == QORShaderString)
      QORShaderAbstractionManager::UnstreamShaderTexture(streamer, parameter.texture);
  }
  resources->GetResource(streamer, _effect);
}
