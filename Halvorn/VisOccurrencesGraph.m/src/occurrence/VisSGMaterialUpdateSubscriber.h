#pragma once

#include <memory>

#include "occurrence/VisSGCounted.h"

class QORGraphicMaterial;
class QOREventSubscriber;
class QORNotification;
class VisMaterialApplication;
class VisSGOccurrenceObserver;

// Numbers the material applications that features use, from 1 on, and keeps them alive. When a material
// changes, each observer that uses it hears the numbers.
class QOR_EXPORT VisSGMaterialUpdateSubscriber : public VisSGCounted {
 public:
  explicit VisSGMaterialUpdateSubscriber(bool noSubscription);

  // One use more, and less. The number is free again after the last.
  uint32_t AddRefMat(VisSGOccurrenceObserver& observer, VisMaterialApplication* iApplication);
  void ReleaseMat(VisSGOccurrenceObserver& observer, uint32_t id);
  void ReleaseMat(VisSGOccurrenceObserver& observer, VisMaterialApplication* iMat);

  // Null for a number that isn't in use.
  VisMaterialApplication* GetMaterialApplication(uint32_t id) const;
  QORGraphicMaterial* GetMaterial(uint32_t id) const;
  // No number in use is higher.
  uint32_t GetMaxMaterialId() const;
  uint64_t GetSize() const;

 private:
  struct Impl;
  ~VisSGMaterialUpdateSubscriber() override;
  void Watch(uint32_t id);
  void Watch(uint32_t id, size_t place, QOREventSubscriber* publisher);
  void OnMaterialUpdate(const char*, void*, QORNotification*, void* publisher, int);

  const std::unique_ptr<Impl> m_Impl;
  const bool _subscribes;
};
