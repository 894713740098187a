#pragma once

#include "primitives/QORIGPVisitor.h"

// Finds out whether all primitives that visit it can become draw information. Streams are filled late, so a
// primitive must own its arrays.
class QOR_EXPORT vGPSetSupportVisitor final : public QORGPDefaultVisitor {
 public:
  static bool Supports(const QORGraphicPrimitive& gp);

  bool IsSupported() const { return _isSupported; }
  void Reset() { _isSupported = true; }

  void VisitGraphicPrimitive(const QORGraphicPrimitive&) override { _isSupported = false; }
  void Visit3DCylinderGP(const QOR3DCylinderGP& gp) override;
  void Visit3DFaceGP(const QOR3DFaceGP& gp) override;
  void Visit3DLineGP(const QOR3DLineGP& gp) override;
  void Visit3DBoundingGP(const QOR3DBoundingGP&) override {}
  void Visit3DEdgeGP(const QOR3DEdgeGP&) override {}
  void Visit3DIndexedLineGP(const QOR3DIndexedLineGP&) override {}
  void Visit3DMarkerGP(const QOR3DMarkerGP&) override {}
  void Visit3DFixedPlanGP(const QOR3DFixedPlanGP&) override {}
  void Visit3DFixedArrowGP(const QOR3DFixedArrowGP&) override {}
  void Visit3DArrowGP(const QOR3DArrowGP&) override {}

 private:
  bool _isSupported = true;
};
