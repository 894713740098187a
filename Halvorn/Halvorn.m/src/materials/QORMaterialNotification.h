#pragma once

#include "System/QORNotification.h"

enum QORMaterialNotificationType : int32_t {
  QORMaterialChanged = 0,
  QORMaterialMappingChanged = 1  // where the texture lies
};

// Sent by materials, texture images and mapping operators that changed.
class QOR_EXPORT QORMaterialNotification : public QORNotification {
  QORDeclareClass;

  explicit QORMaterialNotification(QORMaterialNotificationType type) : m_type(type) {}

  QORMaterialNotificationType GetMaterialNotificationType() const { return m_type; }

 private:
  const QORMaterialNotificationType m_type;
};
