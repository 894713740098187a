/*
 * Lets a 3D viewpoint be used through two interfaces, QORIVisView and QORIVisRootNode. Each has a
 * tie class that passes every call, with its arguments and its result unchanged, to the viewpoint
 * it was made for, so the ties hold no logic of their own. The classes are local to the file; the
 * two functions at its end are the way to make them.
 */
#include "viewpoint/QOR3DViewpointTies.h"

#include "Engine/QORIVisView.h"
#include "System/QORTie.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

class TIEQORIVisViewQOR3DViewpoint final : public QORTie<QORIVisView, QOR3DViewpoint> {
 public:
  using QORTie::QORTie;
  HRESULT Invalidate(void* token, QORVisRepresentationRole role) override {
    return Implementation()->Invalidate(token, role);
  }
};

class TIEQORIVisRootNodeQOR3DViewpoint final : public QORTie<QORIVisRootNode, QOR3DViewpoint> {
 public:
  using QORTie::QORTie;
  HRESULT AddRep(QORRep& rep, QORVisRepresentationRole role) override {
    return Implementation()->AddRep(rep, role);
  }
  HRESULT RemoveRep(QORRep& rep, QORVisRepresentationRole role, int unused) override {
    return Implementation()->RemoveRep(rep, role, unused);
  }
  HRESULT RemoveAll(QORVisRepresentationRole role) override { return Implementation()->RemoveAll(role); }
  bool Is3D() const override { return Implementation()->Is3D(); }
  HRESULT ComputeBoundingElement(QORVisRepresentationRole role) override {
    return Implementation()->ComputeBoundingElement(role);
  }
};

}  // namespace

// Takes and returns the root class, so callers need to know neither the tie nor the viewpoint.
QORBaseUnknown* CreateTIEQORIVisViewQOR3DViewpoint(QORBaseUnknown* viewpoint) {
  return QORCreateTie<TIEQORIVisViewQOR3DViewpoint>(viewpoint);
}

QORBaseUnknown* CreateTIEQORIVisRootNodeQOR3DViewpoint(QORBaseUnknown* viewpoint) {
  return QORCreateTie<TIEQORIVisRootNodeQOR3DViewpoint>(viewpoint);
}
