/*
 * Carries an effect's name between the effect and the records of files. Both setting an effect and
 * reading a record end with the name that the effect itself reports.
 */
#include "materials/QORShaderEffectAbstraction.h"

#include "stream/QORStreamer.h"

QORImplementClass(QORIShaderEffectProvider, QORBaseUnknown, QORMetaClass::Interface);

void QORShaderEffectAbstraction::SetEffect(QORIShaderEffect* effect) {
  _effect = effect;
  if (!effect) return;
  _name = effect->GetName();
  _shaderBuffer = _providerName = _uuid = QORUnicodeString();
}

void QORShaderEffectAbstraction::Stream(QORStreamer& streamer) const {
  streamer.WriteString(_name.ConvertToChar());
  streamer.WriteString(_shaderBuffer.ConvertToChar());
}

void QORShaderEffectAbstraction::Unstream(QORStreamer& streamer) {
  _name = streamer.ReadString();
  _shaderBuffer = streamer.ReadString();
  if (!_effect) return;
  _effect->SetName(_name.ConvertToChar());
  // Asked back, because the effect has the last word on the name that it was just given.
  _name = _effect->GetName();
}
