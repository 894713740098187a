#pragma once

#include <memory>

#include "base/QORVizBaseCodeExtension.h"
#include "drawinfo/vIDrawable.h"

// The protocol by which a render engine gives drawables its buffer factories. It is implemented for the class
// "vIDrawable"; the newest registration counts.
class QOR_EXPORT QORIBufferFactory : public QORVizBaseCodeExtension {
 public:
  static constexpr const char* Protocol = "QORIBufferFactory";
  static QORVizBaseCodeExtensionID* ClassID();
  QORVizBaseCodeExtensionID* GetID() const override { return ClassID(); }

  // For one build of the rep. The caller deletes it.
  virtual vIDrawable::BufferFactory* CreateBufferFactory(QORRep& rep) = 0;

  // The same from the implementation in force; null without one.
  static std::unique_ptr<vIDrawable::BufferFactory> CreateFor(QORRep& rep);
};
