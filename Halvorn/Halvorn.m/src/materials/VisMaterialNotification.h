#pragma once

#include "materials/QORMaterialNotification.h"

// Sent by a physically based material that changed.
class QOR_EXPORT VisMaterialNotification : public QORMaterialNotification {
  QORDeclareClass;

  VisMaterialNotification(QORMaterialNotificationType type, bool isSparse)
      : QORMaterialNotification(type), _isSparse(isSparse) {}

  // It was given a sparse texture.
  const bool& GetIsSparse() const { return _isSparse; }

 private:
  bool _isSparse;
};
