/*
 * Carries values over from another support's notes and looks up context data, which is stored for
 * the Default kind alone.
 */
#include "support/QORSupportNotes.h"

void QORSupportNotes::Copy(const QORSupportNotes& source) {
  _copied = source._copied;
  // The setter raises the change flag, so it is called only when the two differ.
  if (_globalClippingPlanes != source._globalClippingPlanes)
    SetGlobalClippingPlanesActivationFlag(source._globalClippingPlanes);
}

const VisContextData& QORSupportNotes::GetContextData(VisContextData::Kind kind) const {
  // Not deleted, so references to it stay valid until the process ends.
  static const VisContextData& none = *new VisContextData;
  return kind == VisContextData::Default ? _contextData : none;
}

bool QORSupportNotes::SetContextData(VisContextData::Kind kind, const VisContextData& data) {
  if (kind == VisContextData::Default) _contextData = data;
  return kind == VisContextData::Default;
}
