/*
 * Stores a bounding box as drawable data in a rep's draw information composite, so that the place
 * of its content is known without geometry. SetBoundingBox has to come first:
 * GetNumberOfGeometries passes that data on with a count of zero, and GetBoundingBox reads the box
 * back. A rep without a composite makes the storing and the counting fail.
 */
#include "drawables/vImplDrawable_LDHReps.h"

#include "drawinfo/vDrawableData.h"
#include "drawinfo/vImplDrawableUtils.h"
#include "geometry/QORAABox.h"
#include "graph/QORRep.h"

namespace {

class vLDHRepDrawableData final : public vDrawableData {
 public:
  explicit vLDHRepDrawableData(const QORAABox& box) : vDrawableData(Compilable), _box(box) {}

  size_t GetSizeInBytes() const override { return sizeof(*this); }
  bool GetAABox(QORAABox& box) const override {
    box = _box;
    return true;
  }

 private:
  QORAABox _box;
};

}  // namespace

HRESULT vImplDrawable_QOR3DLDHGeomRep::IsCompilable(QORRep&, bool, bool& compilable, bool& observable,
                                                    vDrawableData*&) {
  compilable = observable = true;
  return S_OK;
}

// A null list counts as no children. S_FALSE still comes with both flags true, so a caller that
// tests only with SUCCEEDED sees no difference.
HRESULT vImplDrawable_QOR3DLDHBagRep::IsCompilable(QORRep& rep, bool, bool& compilable, bool& observable,
                                                   vDrawableData*&) {
  const list<QORRep>* const children = rep.GetChildren();
  compilable = observable = true;
  return children && children->Size() != 0 ? S_FALSE : S_OK;
}

HRESULT vImplDrawable_QOR3DLDHGeomRep::GetNumberOfGeometries(QORRep& rep, DrawInfoLifecycle, unsigned& count,
                                                             const QOR4x4Matrix*& matrices,
                                                             const QOR3DBoundingSphere*& spheres,
                                                             vDrawableData*& data) {
  const QORCompDrawInformations* const composite = vImplDrawableUtils::GetComposite(rep);
  if (!composite) return E_FAIL;
  count = 0, matrices = nullptr, spheres = nullptr, data = composite->GetIDrawableData();
  return S_OK;
}

HRESULT vImplDrawable_QOR3DLDHGeomRep::SetBoundingBox(QORRep& rep, const QORAABox& box) {
  QORCompDrawInformations* const composite = vImplDrawableUtils::GetComposite(rep);
  // The box in the data has no setter, so a changed box means a new object. No pointer to it is
  // kept here; the composite is its only holder.
  if (composite) composite->SetIDrawableData(new vLDHRepDrawableData(box));
  return composite ? S_OK : E_FAIL;
}

HRESULT vImplDrawable_QOR3DLDHGeomRep::GetBoundingBox(QORRep& rep, QORAABox& box) {
  const vDrawableData* const data = vImplDrawableUtils::GetRepDrawableData(rep);
  return !data ? E_FAIL : data->GetAABox(box) ? S_OK : S_FALSE;
}
