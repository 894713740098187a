#include "citygml/QORReadWriteCityGML.h"

#include <cfloat>
#include <span>

#include "System/QORFiles.h"
#include "System/QORHolder.h"
#include "System/QORNewOrThrow.h"
#include "System/QORUuid.h"
#include "base/QORVisBaseEnv.h"
#include "citygml/CityGMLFace.h"
#include "citygml/CityGMLReader.h"
#include "format/GuardMemory.h"
#include "geometry/CreateBoundingSphere.h"
#include "geometry/QOR4x4Matrix.h"
#include "primitives/QOR3DPlanarFaceGP.h"
#include "reps/QOR3DBagRep.h"
#include "reps/QOR3DCustomRep.h"
#include "scenegraph/QORSceneGraphImpl.h"
#include "scenegraph/QORSceneGraphIndex.h"
#include "scenegraph/QORSceneGraphIndexImpl.h"
#include "scenegraph/QORSceneGraphMetaDataManager.h"
#include "scenegraph/QORSceneGraphMetaDataManagerImpl.h"
#include "scenegraph/_SGLogger.h"

namespace {

constexpr size_t None = CityGMLDocument::None;

// Makes the reps of a document.
class RepBuilder {
 public:
  RepBuilder(CityGMLDocument& document, QORSceneGraphImpl& sceneGraph)
      : _document(document),
        _index(*sceneGraph.GetIndex()->GetImpl()),
        _metadata(*sceneGraph.GetMetadataManager()->GetImpl()) {}

  QOR3DBagRep* MakeModel() {
    QOR3DBagRep* const bag = MakeBag(0, nullptr);
    if (const auto [x, y, z] = _document.origin; x != 0 || y != 0 || z != 0) {
      bag->SetMatrix(QOR4x4Matrix(QORMathVector(1, 0, 0), QORMathVector(0, 1, 0), QORMathVector(0, 0, 1),
                                  QORMathVector(x, y, z)));
      // So far out, the centre of a sphere is rounded by as much as a wall is thick.
      const QOR3DBoundingSphere sphere = bag->GetBoundingElement();
      const auto rounding = static_cast<float>(FLT_EPSILON * std::hypot(x, y, z));
      bag->SetBoundingElement(QOR3DBoundingSphere(sphere.GetCenter(), sphere.GetRadius() + 2 * rounding));
    }
    for (const auto& [id, unused] : _document.textureCoordinates) {
      g_Logger.Log(_SGLogger::Warning, QORUnicodeString("Apply Material: could not retrieve rep # "),
                   QORUnicodeString(std::string_view(id)));
    }
    return bag;
  }

 private:
  void Index(QORRep* rep, CityGMLDocument::Range id) {
    _index.AddRepToIndex(rep, QORUnicodeString(_document.GetText(id)));
  }

  static void Dress(QOR3DRep& rep, QORGraphicMaterial* material) {
    if (!material) return;
    rep.SetMaterialInheritance(1);
    rep.SetGraphicMaterial(material);
  }

  // The material is that of the element above, if it left that to its parts.
  QOR3DBagRep* MakeBag(size_t at, QORGraphicMaterial* material) {
    const CityGMLDocument::Element& element = _document.elements[at];
    QORHolder<QOR3DBagRep> bag(QOROrThrow(QOR3DBagRep::CreateRep()));
    if (element.tag.first != None) {
      _metadata.SetData(bag.get(), _tagKey, QORUnicodeString(_document.GetText(element.tag)));
      if (element.id.first != None) Index(bag.get(), element.id);
      bag->SetUuid(QORUuid());
    }
    // A material of a bag would outweigh those of its parts.
    if (element.material) material = element.material;
    const auto below = std::span(_document.elements).subspan(at + 1, element.end - at - 1);
    if (!material || std::ranges::none_of(below, [](const auto& part) { return bool(part.material); }))
      Dress(*bag, std::exchange(material, nullptr));
    for (size_t child = at + 1;; child = _document.elements[child].end) {
      if (child == element.afterLastRing) {
        QOR3DCustomRep* const faces = MakeFaces(element.lastRing);
        Dress(*faces, material);
        bag->AddChildren(*faces);
      }
      if (child == element.end) break;
      if (!_document.IsEmpty(child)) bag->AddChildren(*MakeBag(child, material));
    }
    bag->SetInvalid();
    return bag.release();
  }

  // The last polygon is the first face.
  QOR3DCustomRep* MakeFaces(size_t lastRing) {
    static constexpr auto LightBlue = QORGraphicAttributeSet::FromRGBA(0xC8C8FFFF, QORTypeSkin);
    QORHolder<QOR3DCustomRep> rep(QOROrThrow(QOR3DCustomRep::CreateRep()));
    if (_document.rings[lastRing].id.count > 0) Index(rep.get(), _document.rings[lastRing].id);
    _points.clear();
    for (size_t at = lastRing; at != None; at = _document.rings[at].previous) {
      const CityGMLDocument::Ring& ring = _document.rings[at];
      const auto points =
          std::span(_document.coordinates).subspan(ring.coordinates.first, ring.coordinates.count);
      rep->AddGP(CityGMLBuildPlanarFace(points, TakeTextureCoordinates(ring.id), _document.hasTextures),
                 LightBlue);
      _points.insert(_points.end(), points.begin(), points.end());
    }
    rep->SetBoundingElement(QORGetSphereAround(_points.data(), static_cast<int>(_points.size() / 3)));
    return rep.release();
  }

  std::vector<float> TakeTextureCoordinates(CityGMLDocument::Range id) {
    if (id.count == 0 || _document.textureCoordinates.empty()) return {};
    auto found = _document.textureCoordinates.extract(std::string(_document.GetText(id)));
    return found ? std::move(found.mapped()) : std::vector<float>();
  }

  CityGMLDocument& _document;
  QORSceneGraphIndexImpl& _index;
  QORSceneGraphMetaDataManagerImpl& _metadata;
  const QORUnicodeString _tagKey = "CityGmlTag";
  std::vector<float> _points;
};

}  // namespace

HRESULT CityGMLImport(const QORUnicodeString& path, QORSceneGraphImpl* sceneGraph) {
  bool isBegun = false;
  const HRESULT result = FailWithoutMemory(path.CastToCharPtr(), [&]() -> HRESULT {
    CityGMLDocument document;
    if (!sceneGraph) return E_FAIL;
    if (FAILED(CityGMLReader(path, document).ReadDocument())) {
      QORReportNotRead(path, "This is no city model, or a damaged one");
      return E_FAIL;
    }
    QOR3DBagRep* const root = QOROrThrow(QOR3DBagRep::CreateRep());
    isBegun = true;
    sceneGraph->AttachTo(root);
    if (QORVisBaseEnv::IsQORRepAddRefReleaseMode()) root->Release();
    if (!document.IsEmpty(0)) root->AddChild(RepBuilder(document, *sceneGraph).MakeModel());
    return S_OK;
  });
  if (FAILED(result) && isBegun) sceneGraph->Clear();
  return result;
}
