/*
 * Lets 2D and 3D viewpoints be called through the view and root node interfaces without deriving
 * from them. A creating function wraps the given object in a tie, and each call on the tie goes
 * straight to that object, whose result comes back unchanged.
 */
#include "viewpoint/QORViewpointTies.h"

#include "Engine/QORIVisView.h"
#include "System/QORTie.h"
#include "viewpoint/QOR2DViewpoint.h"
#include "viewpoint/QOR3DViewpoint.h"

namespace {

// One template serves both kinds of viewpoint, so each must have an Invalidate that takes these
// arguments.
template <class Viewpoint>
class ViewTie final : public QORTie<QORIVisView, Viewpoint> {
 public:
  using QORTie<QORIVisView, Viewpoint>::QORTie;
  // The base depends on the template parameter, so its members are found only through this->.
  HRESULT Invalidate(void* token, QORVisRepresentationRole role) override {
    return this->Implementation()->Invalidate(token, role);
  }
};

// A new method of the root node interface needs its forwarding here and a counterpart in both
// viewpoint classes.
template <class Viewpoint>
class RootNodeTie final : public QORTie<QORIVisRootNode, Viewpoint> {
 public:
  using QORTie<QORIVisRootNode, Viewpoint>::QORTie;
  HRESULT AddRep(QORRep& rep, QORVisRepresentationRole role) override {
    return this->Implementation()->AddRep(rep, role);
  }
  HRESULT RemoveRep(QORRep& rep, QORVisRepresentationRole role, int unused) override {
    return this->Implementation()->RemoveRep(rep, role, unused);
  }
  HRESULT RemoveAll(QORVisRepresentationRole role) override {
    return this->Implementation()->RemoveAll(role);
  }
  bool Is3D() const override { return this->Implementation()->Is3D(); }
  HRESULT ComputeBoundingElement(QORVisRepresentationRole role) override {
    return this->Implementation()->ComputeBoundingElement(role);
  }
};

}  // namespace

QORBaseUnknown* CreateTIEQORIVisViewQOR3DViewpoint(QORBaseUnknown* viewpoint) {
  return QORCreateTie<ViewTie<QOR3DViewpoint>>(viewpoint);
}
QORBaseUnknown* CreateTIEQORIVisRootNodeQOR3DViewpoint(QORBaseUnknown* viewpoint) {
  return QORCreateTie<RootNodeTie<QOR3DViewpoint>>(viewpoint);
}
QORBaseUnknown* CreateTIEQORIVisViewQOR2DViewpoint(QORBaseUnknown* viewpoint) {
  return QORCreateTie<ViewTie<QOR2DViewpoint>>(viewpoint);
}
QORBaseUnknown* CreateTIEQORIVisRootNodeQOR2DViewpoint(QORBaseUnknown* viewpoint) {
  return QORCreateTie<RootNodeTie<QOR2DViewpoint>>(viewpoint);
}
