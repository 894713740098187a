#pragma once

#include "base/QORVizBaseCodeExtension.h"

class IVisSGObject;

// The protocol by which other libraries let the scene-graph factory make objects of their interfaces. It is
// implemented for the class "IID_" followed by the name under which the interface is declared.
class QOR_EXPORT VisSGFactoryCodeExtension : public QORVizBaseCodeExtension {
 public:
  static constexpr const char* Protocol = "VisSGFactoryCodeExtension";
  static QORVizBaseCodeExtensionID* ClassID();
  QORVizBaseCodeExtensionID* GetID() const override { return ClassID(); }

  // The data is what the caller of the factory gave. The object carries a reference for that caller.
  virtual HRESULT CreateObject(void* data, IVisSGObject** object) = 0;
};
