/*
 * Clones a notification through the copy constructor of its own class, so a receiver that knows
 * only the base keeps all fields; sender and extension are copied as bare pointers.
 */
#include "Engine/QORModelEvents.h"

QORImplementClass(QORModelNotification, QORBaseUnknown);
QORImplementClass(QORModelEntityNotification, QORModelNotification);
QORImplementClass(QORModify, QORModelEntityNotification);
QORImplementClass(QORModifyAttribut, QORModelEntityNotification);
QORImplementInterface(QORIModelEvents, "{7C1E0B52-4C0B-4F6A-9E55-0D4B8F1A6E01}");

QORModelNotification* QORModify::Clone() const {
  return new QORModify(*this);
}
QORModelNotification* QORModifyAttribut::Clone() const {
  return new QORModifyAttribut(*this);
}
