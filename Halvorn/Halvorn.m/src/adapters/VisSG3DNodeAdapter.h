/*
 * Connects a 3D rep with the visitor protocol and reports its bounding sphere. The interface given
 * as template argument picks, at compile time, how the rep is prepared and walked.
 */
#pragma once

#include "adapters/VisSGNodeAdapter.h"
#include "reps/QOR3DRep.h"
#include "reps/QORMapOnce.h"

// Adapter of a 3D rep, for IVisSG3DNode and the interfaces below it.
template <class Interface>
class VisSG3DNodeAdapter : public VisSGNodeAdapter<Interface> {
 public:
  HRESULT GetBoundingElement(QOR3DBoundingSphere& sphere) override {
    sphere = static_cast<QOR3DRep*>(this->Rep())->GetBoundingElement();
    return S_OK;
  }

  HRESULT PrepareVisit(VisSGVisitor& visitor) override {
    // This comes before either kind of preparation, so that the rep is ready when its contents are
    // read.
    QORMapBeforeReading(*this->Rep());
    if constexpr (IsPlain) return VisSGVisit::PreparePlain(*this, visitor, Rep3D());
    return VisSGVisit::Prepare(*this, visitor, std::derived_from<Interface, IVisSG3DNodeGroup>);
  }
  // The order of the tests matters: an interface that iterates primitives is walked by them,
  // exactly IVisSG3DNode by the rep's geometry, and the rest by children.
  HRESULT Visit(VisSGVisitor& visitor, bool& goOn) override {
    if constexpr (std::derived_from<Interface, IVisSG3DPrimitiveIterator>)
      return VisSGVisit::NodeAndPrimitives(*this, visitor, goOn);
    else if constexpr (IsPlain)
      return VisSGVisit::NodeAndGeometry(*this, visitor, goOn, Rep3D());
    else
      return VisSGVisit::NodeAndChildren(*this, visitor, goOn);
  }

 private:
  static constexpr bool IsPlain = std::same_as<Interface, IVisSG3DNode>;

  QOR3DRep& Rep3D() { return *static_cast<QOR3DRep*>(this->Rep()); }
};
