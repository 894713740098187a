#pragma once

#include "render/QORDelegateRender.h"

class vDrawInformation;

// Through it the culling render draws the primitives of a rep that has draw information: each as a range of
// the buffers that were made for the whole rep. Without draw information they go to the owner as they are.
class QOR_EXPORT QORCullingDelegateRender : public QORDelegateRender {
 public:
  explicit QORCullingDelegateRender(QORRender& owner);
  void Clean(const QORSupport& support);

  void SetDrawInformation(vDrawInformation* information) { _drawInformation = information; }
  int PrepareGPMaps(unsigned kind, unsigned count, unsigned lodCount) override;
  bool SelectGPMap(unsigned kind, unsigned count, unsigned lodCount) {
    return PrepareGPMaps(kind, count, lodCount) != 0;
  }

 private:
  vDrawInformation* _drawInformation = nullptr;
};

using QORVDrawInformationRender = QORCullingDelegateRender;
