/*
 * Loads a city model into a scene graph in two stages. CityGMLReader first fills a
 * CityGMLDocument, and RepBuilder then turns its flat list of elements into nested bags with
 * custom reps for the faces, adding identifiers to the index and names to the metadata on the way.
 * The scene graph stays untouched until the whole file has been read and found to have faces or to
 * be an empty city; a failure after that clears it.
 */
#include "citygml/QORReadWriteCityGML.h"

#include <span>

#include "System/QORCheck.h"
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
#include "graph/QORDistinctChildren.h"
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
    const QORDistinctChildren distinct;
    QOR3DBagRep* const bag = MakeBag(0, nullptr);
    bag->SetMatrix(Move(_document.origin, 1));
    // What MakeBag took for its faces is gone from the map by now, so these are the coordinates
    // that no polygon claimed.
    for (const auto& [id, unused] : _document.textureCoordinates) {
      g_Logger.Log(_SGLogger::Warning, QORUnicodeString("Apply Material: could not retrieve rep # "),
                   QORUnicodeString(std::string_view(id)));
    }
    return bag;
  }

 private:
  static QOR4x4Matrix Move(const CityGMLDocument::Point& way, double times) {
    QOR4x4Matrix matrix;
    matrix.SetTranslation(QORMathVector(way.data()) * times);
    return matrix;
  }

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
    if (element.placement != None) {
      const auto& [shape, matrix] = _document.placements[element.placement];
      // Applied from the left: the shape's first point, the place, then minus the model's origin,
      // which the outermost bag adds again. With these at x = 1, 100 and 90, a corner at 0 comes
      // to 11 here and to 101 in the model.
      bag->SetMatrix(Move(_document.shapes[shape].origin, 1) * matrix * Move(_document.origin, -1));
    }
    const auto below = std::span(_document.elements).subspan(at + 1, element.end - at - 1);
    // If no part below has a material, the bag takes this one and nothing is passed down;
    // otherwise it goes on to the faces and children. A placement has nothing below, so its bag
    // always takes it and the shared faces stay plain.
    if (!material || std::ranges::none_of(below, [](const auto& part) { return bool(part.material); }))
      Dress(*bag, std::exchange(material, nullptr));
    // Going from a child to its end jumps over all that lies in the child. With children at 4 and
    // 6, an end of 8 and afterLastRing 6, this adds bag 4, the faces, then bag 6. Faces are looked
    // at before the end, as they may come last.
    for (size_t child = at + 1;; child = _document.elements[child].end) {
      if (child == element.afterLastRing) {
        QOR3DCustomRep* const faces =
            element.placement == None ? MakeFaces(element.lastRing) : GetShape(element.placement);
        Dress(*faces, material);
        bag->AddChildren(*faces);
      }
      if (child == element.end) break;
      if (!_document.IsEmpty(child)) bag->AddChildren(*MakeBag(child, material));
    }
    bag->SetInvalid();
    return bag.release();
  }

  // All places of a shape share its rep.
  QOR3DCustomRep* GetShape(size_t placement) {
    QOR3DCustomRep*& faces = _shapes[_document.placements[placement].shape];
    if (!faces) faces = MakeFaces(_document.FindRings(placement));
    return faces;
  }

  // The last polygon is the first face.
  QOR3DCustomRep* MakeFaces(size_t lastRing) {
    static constexpr auto LightBlue = QORGraphicAttributeSet::FromRGBA(0xC8C8FFFF, QORTypeSkin);
    QORHolder<QOR3DCustomRep> rep(QOROrThrow(QOR3DCustomRep::CreateRep()));
    // lastRing must not be None, as it's used as an index at once.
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
    // Taken out rather than copied, so of two polygons with one identifier only the first built
    // gets them.
    auto found = _document.textureCoordinates.extract(std::string(_document.GetText(id)));
    return found ? std::move(found.mapped()) : std::vector<float>();
  }

  CityGMLDocument& _document;
  QORSceneGraphIndexImpl& _index;
  QORSceneGraphMetaDataManagerImpl& _metadata;
  const QORUnicodeString _tagKey = "CityGmlTag";
  std::vector<float> _points;
  std::unordered_map<size_t, QOR3DCustomRep*> _shapes;
};

}  // namespace

HRESULT CityGMLImport(const QORUnicodeString& path, QORSceneGraphImpl* sceneGraph) {
  bool isBegun = false;
  const HRESULT result = FailWithoutMemory(path.CastToCharPtr(), [&]() -> HRESULT {
    CityGMLDocument document;
    if (!sceneGraph) return E_FAIL;
    // The reader is gone after this condition, so its pictures have left the process's list before
    // reps are made.
    if (FAILED(CityGMLReader(path, document).ReadDocument())) {
      QORReportNotRead(path, "This is no city model, or a damaged one");
      return E_FAIL;
    }
    if (!document.leftOut.empty()) {
      CheckFailure__("Surfaces of a city model are left out, as they can't be read or placed", __FILE__,
                     __LINE__, (document.leftOut + ": " + path.CastToCharPtr()).c_str());
      if (std::ranges::none_of(document.elements, [&](const auto& part) { return document.HasFaces(part); }))
        return E_FAIL;
    }
    QOR3DBagRep* const root = QOROrThrow(QOR3DBagRep::CreateRep());
    // Set before the scene graph changes, so that a failure within AttachTo clears it as well.
    isBegun = true;
    sceneGraph->AttachTo(root);
    if (QORVisBaseEnv::IsQORRepAddRefReleaseMode()) root->Release();
    if (!document.IsEmpty(0)) root->AddChild(RepBuilder(document, *sceneGraph).MakeModel());
    return S_OK;
  });
  // Done out here, where a failure that left the function above early is seen too.
  if (FAILED(result) && isBegun) sceneGraph->Clear();
  return result;
}
