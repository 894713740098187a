#pragma once

#include "composites/QORSGComposite.h"

class QORCompModelIdentification;

// What large data needs to know of the host's data management. Hosts implement it and set it on context 0.
class QOR_EXPORT QORSGPLMHelper : public QORSGComposite {
 public:
  static constexpr QORTraitRawInfo Trait() {
    return {"1D4C3C9B-7A0E-4E1B-9C5F-2B6E8A3D5F70", QORTraitRawInfo::Manager};
  }

  // The context ends.
  virtual void ForgetContext(QORSGContext* context) = 0;
  // Called for each model that is about to be loaded at once; then EndForcedLoad (true).
  virtual void NotifyForcedLoad(QORCompositeTPtr<QORCompModelIdentification>& model) = 0;
  virtual bool IsDownloadAllowed() = 0;
  virtual void EndForcedLoad(bool complete) = 0;
};
