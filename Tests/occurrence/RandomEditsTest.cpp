// Random scenes with shared assemblies get random edits. After each round an observer is held against a plain
// walk of the reps, against a new observer, and against what its client was told.
#include <random>
#include <sstream>

#include "Engine/QORPathElement.h"
#include "Engine/VisSGTypes.h"
#include "Observed.h"
#include "filters/QORVisAnnotation.h"
#include "filters/QORVisClippingFilter.h"
#include "filters/QORVisClippingSphereFilter.h"
#include "filters/QORVisClippingVolume.h"
#include "filters/QORVisClippingVolumesFilter.h"
#include "filters/QORVisCurveClippingFilter.h"
#include "filters/QORVisZModeFilter.h"
#include "graph/QORRepChange.h"
#include "graph/QORRepPath.h"
#include "materials/QORDecalProjector.h"
#include "materials/QORGraphicMaterial.h"
#include "materials/QORMaterialApplicationOperations.h"
#include "occurrence/VisSGAnnotationFilterFeature.h"
#include "occurrence/VisSGAnnotationValueFeature.h"
#include "occurrence/VisSGAttributesFeature.h"
#include "occurrence/VisSGBBoxPP.h"
#include "occurrence/VisSGClippingVolumes.h"
#include "occurrence/VisSGLayerPriorityFeature.h"
#include "occurrence/VisSGMaterialFeature.h"
#include "occurrence/VisSGMaterialUpdateSubscriber.h"
#include "occurrence/VisSGObservableStatus.h"
#include "occurrence/VisSGRenderPropFeature.h"
#include "occurrence/VisSGTextureMatrixFeature.h"
#include "primitives/QOR3DFaceGP.h"
#include "reps/QOR3DFilterBagRep.h"
#include "reps/QORISO3DBagRep.h"
#include "scenegraph/QORSGVisuRepTransaction.h"
#include "support/OwnProcess.h"
#include "support/Stage.h"

namespace {

using Value = QORVisAnnotationValue;

class Bag : public QOR3DFilterBagRep {
 public:
  Bag() { VisSGObservableStatus::SetObservable(*this, 1); }
  HRESULT GetAttribute(_VisAttributeID id, _VisDataType type, void* data) override {
    if (id != VisAttributeID_TextureMatrix) return QOR3DFilterBagRep::GetAttribute(id, type, data);
    *static_cast<QOR4x4Matrix*>(data) = Shift(textureShift);
    return textureShift != 0 ? S_OK : E_FAIL;
  }
  float textureShift = 0;
};

// An element of a path that doesn't keep its rep alive.
struct Step : QORBaseUnknown {
  QORRep_WR rep;
};

struct Strategy : QORVisAnnotationStrategy {
  HRESULT BuildRepPath(QORRepPath& reps, const QORPathElement& path) override {
    path.InitToTopElement();
    while (const auto* const step = static_cast<Step*>(path.NextChildElement())) {
      if (!step->rep) return E_FAIL;
      reps.AddRep(*step->rep.GiveRep(), 1);
    }
    return S_OK;
  }
};

// Owns the references of its reps' creation.
class Scene {
 public:
  Scene(unsigned seed, bool withAllKinds) : _random(seed), _withAllKinds(withAllKinds) {
    for (auto& material : _materials) material.reset(new QORGraphicMaterial);
    for (auto& projector : _projectors) projector.reset(new QORDecalProjector);
    for (size_t i = 0; i < Bags + Leaves; ++i) Renew(i);
    for (auto& bag : _layered) bag = QORISO3DBagRep::CreateRep(0);
    for (int i = 0; i < 24; ++i) Link();
  }
  ~Scene() {
    for (QOR3DRep* const bag : _layered) End(*bag);
    std::ranges::shuffle(_reps, _random);
    for (QOR3DRep* const rep : _reps) End(*rep);
  }
  QOR3DRep& Root() const { return *_reps[0]; }

  void Edit() {
    QOR3DRep& rep = *_reps[Below(Bags + Leaves)];
    Bag& bag = static_cast<Bag&>(*_reps[Below(Bags)]);
    auto& leaf = static_cast<QOR3DCustomRep&>(*_reps[Bags + Below(Leaves)]);
    QORRep* const child = (*bag.GetChildren())[Below(2)];
    switch (Below(_withAllKinds ? 28 : 13)) {
      case 0:
      case 1:
        return Link();
      case 2:
        return void(bag.RemoveChild(child));
      case 3:  // comes back, or goes elsewhere
        if (child) bag.RemoveChild(child), (Below(2) ? &bag : _reps[Below(2)])->AddChild(child);
        return;
      case 4:
        return bag.SetMatrix(QOR4x4Matrix(QORMathVectorf(Below(3), Below(3), 0),
                                          QORMathVectorf(0, 0, Below(2)), QORMathPointf(0, 0, 0)));
      case 5:
        return bag.ResetMatrix();
      case 6:
        return rep.SetColor(Below(2) ? QORGraphicAttributeSet::DefaultColor : Below(3));
      case 7:
        return rep.SetShowMode(Below(4) == 0, 0);
      case 8:
        return rep.SetInheritanceMode(Below(2) ? QORInheritColor : QORInheritNothing);
      case 9:
        rep.RemoveAllMaterialApplication();
        return rep.AddMaterialApplication(
            QORMaterialApplication(_materials[Below(3)].get(), Below(3), Below(3)));
      case 10:
        return rep.RemoveAllMaterialApplication();
      case 11:
        return Below(3) ? void() : Renew(1 + Below(Bags + Leaves - 1));
      case 12:
        return AddFace(leaf);
      case 13:
        return AddClipping(bag);
      case 14:
        return Below(2) ? bag.EmptyFilters()
                        : void(bag.GetFilters().empty() || bag.RemoveFilter(bag.GetFilters()[0].get()));
      case 15:
      case 16:
      case 17:
        return Annotate(bag);
      case 18:
      case 19:
        return AddDecal(rep);
      case 20:
        return bag.textureShift = Below(3), QORTellChange(bag, QORChange::TextureMatrix);
      case 21:
        return void(QORSGVisuRepTransactionImpl(leaf).SetDrawingPriority(Below(9)));
      case 22:
        return rep.SetWorldScalable(Below(3) != 0);
      case 23:
        return &rep == &Root() ? void() : VisSGObservableStatus::SetObservable(rep, Below(4) != 0);
      case 24:
        return rep.SetLowlightMode(Below(4) == 0);
      case 25:
        _layered[Below(2)]->AddChild(&leaf);
        return void(bag.AddChild(_layered[Below(2)]));
      case 26:
        return _layered[Below(2)]->SetDrawLayer(Below(4));
      default:
        return EditFilter(bag);
    }
  }

 private:
  static constexpr size_t Bags = 8, Leaves = 5;
  unsigned Below(size_t count) { return _random() % count; }

  static void End(QOR3DRep& rep) {
    rep.Empty();
    rep.Destroy();
  }
  void Renew(size_t i) {
    if (_reps[i]) End(*_reps[i]);
    _reps[i] = i < Bags ? static_cast<QOR3DRep*>(new Bag) : MakeSquare(Below(3), 0, 0, 1, 0xFF0000FF);
  }
  void Link() {
    const size_t parent = Below(Bags);
    _reps[parent]->AddChild(_reps[parent + 1 + Below(Bags + Leaves - parent - 1)]);
  }
  void AddFace(QOR3DCustomRep& leaf) {
    const float points[] = {0, 0, 0, float(Below(4)), 1, 0, 0, 1, 1}, normal[] = {0, 0, 1};
    const int triangle[] = {0, 3, 6};
    leaf.AddGP(new QOR3DFaceGP(points, 9, normal, 3, triangle, 1, nullptr, 0, nullptr, nullptr, 0, nullptr,
                               nullptr, 0, 5, nullptr, nullptr),
               FaceLook(0));
  }
  void AddClipping(Bag& bag) {
    const float points[] = {float(Below(3)), 0, 0, 1, 1, 1}, normal[] = {0, 0, 1};
    const unsigned count = 2;
    Held<QORVisFilter> filter;
    if (const unsigned kind = Below(5); kind == 0) {
      filter.reset(QORVisClippingFilter::Create(1, points, normal, nullptr, nullptr, 0));
    } else if (kind == 1) {
      filter.reset(QORVisClippingSphereFilter::Create(0));
    } else if (kind == 2) {
      filter.reset(QORVisZModeFilter::Create(Below(2)));
    } else if (kind == 3) {
      auto* const volumes =
          QORVisClippingVolumesFilter::Create(QORVisClippingVolumesFilter::TriangleListMethod, 0);
      filter.reset(volumes);
      volumes->SetOctreeDepth(1);
    } else if (&bag == &Root() && bag.GetFilters().size() < VisSGClippingCurves::MaxCurves) {
      filter.reset(QORVisCurveClippingFilter::Create(1, &count, points, normal, true, 0));
    }
    bag.AddFilter(filter.get());
    EditFilter(bag);
  }
  void EditFilter(Bag& bag) {
    for (const auto& filter : bag.GetFilters()) {
      if (filter->IsATypeOfFilter(QORVisClippingSphereFilter::GetFilterType()))
        static_cast<QORVisClippingSphereFilter&>(*filter).AddClippingSphere(QORMathPoint(Below(3), 0, 0), 1);
      if (filter->IsATypeOfFilter(QORVisClippingVolumesFilter::GetFilterType()))
        EditVolumes(static_cast<QORVisClippingVolumesFilter&>(*filter));
    }
  }
  void EditVolumes(QORVisClippingVolumesFilter& filter) {
    const QORMathPoint corners[] = {{0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
    const QORVisClippingVolume::TriangleIndices sides[] = {
        {{0, 2, 1}}, {{0, 1, 3}}, {{1, 2, 3}}, {{2, 0, 3}}};
    filter.SetClippingDirectionMode(Below(2) ? filter.KeepsInside : filter.KeepsOutside);
    Below(4) ? filter.AddVolume(
                   Held<QORVisClippingVolume>(QORVisClippingVolume::Create(corners, 4, sides, 4)).get())
             : filter.RemoveAllVolumes();
  }
  void Annotate(Bag& bag) {
    QORVisAnnotation* annotation = nullptr;
    for (const auto& filter : bag.GetFilters()) {
      if (filter->IsATypeOfFilter(QORVisAnnotation::GetFilterType()) && Below(4))
        annotation = static_cast<QORVisAnnotation*>(filter.get());
    }
    if (!annotation) {
      const Held<Strategy> strategy(new Strategy);
      QORVisAnnotation::Create(annotation, strategy.get(),
                               Below(4) ? QORVisAnnotation::Plain : QORVisAnnotation::ForceShow);
      bag.AddFilter(Held<QORVisAnnotation>(annotation).get());
    }
    if (Held<QORPathElement> held; annotation->GetNumPaths() && Below(4) == 0) {
      std::shared_ptr<Value> value;
      QORPathElement* path = nullptr;
      annotation->GetPath(0, path, value);
      held.reset(path);
      return Below(3) ? void(annotation->RemovePath(path)) : annotation->Clear();
    }
    QORPathElement path;
    for (QORRep* rep = (*bag.GetChildren())[Below(2)]; rep;
         rep = rep->GetChildren() ? (*rep->GetChildren())[Below(3)] : nullptr) {
      const Held<Step> step(new Step);
      step->rep = rep;
      path.AddChildElement(step.get());
    }
    Value value;
    value.OverloadProperty(Below(2) ? Value::PropRGB : Value::PropMaterial);
    value.SetPropertyValue(Value::ValueRGB, Below(200) << 8);
    value.SetMaterial(_materials[Below(3)].get());
    value.SetInheritance(Value::InheritRGB, static_cast<Value::fAnnInheritanceMode>(Below(3)));
    annotation->AddPath(&path, value);
  }
  void AddDecal(QOR3DRep& rep) {
    // A projector is attached once on a path, so each rep has its own.
    const size_t own = std::ranges::find(_reps, &rep) - _reps.begin();
    const bool attaches = Below(3) != 0;
    if (attaches) rep.RemoveAllMaterialApplication();
    const QORMaterialApplication decal(_materials[Below(3)].get(), 1, Below(3));
    QORMaterialApplicationOperations::AddDecalProjector(&decal, _projectors[attaches ? own : Below(2)].get(),
                                                        !attaches || Below(3), attaches, nullptr);
    rep.AddMaterialApplication(decal);
  }

  std::mt19937 _random;
  const bool _withAllKinds;
  std::array<QOR3DRep*, Bags + Leaves> _reps{};
  QORISO3DBagRep* _layered[2];
  Held<QORGraphicMaterial> _materials[3];
  Held<QORDecalProjector> _projectors[Bags + Leaves];
};

std::string Text(const auto&... parts) {
  std::ostringstream text;
  ((text << parts << ' '), ...);
  return text.str();
}

std::string MatrixText(const QOR4x4Matrix& matrix) {
  std::string text;
  for (int i = 0; i < 16; ++i) text += Text(matrix.GetElements()[i] + 0.0);
  return text;
}

// What applies to an occurrence, by kind, in words that don't depend on the observer.
using Look = std::array<std::string, VisSGFeature_None>;

struct Cuts : VisSGClippingVisitor, VisSGClippingVolumes::MatrixIterator {
  void VisitMatrix(uint32_t index, const QOR4x4Matrix& matrix) override {
    volumes[index] = MatrixText(matrix);
  }
  void VisitPlane(uint32_t id, Float4 e) override { planes[id] = Text(e[0], e[1], e[2], e[3]); }
  void VisitSphere(uint32_t id, const double* c, double radius) override {
    spheres[id] = Text(c[0], c[1], c[2], radius);
  }
  void VisitCurves(const std::vector<Float4>&, const std::map<uint32_t, QOR4x4Matrix>& matrices) override {
    for (const auto& [id, matrix] : matrices) curves[id] = MatrixText(matrix);
  }
  std::map<uint32_t, std::string> planes, spheres, curves, volumes;
};

std::string CutsText(const VisSGOccurrenceObserver& observer, const VisSGFilterFeature* feature) {
  Cuts cuts;
  observer.GetClippingPlanes()->VisitPlanes(cuts);
  observer.GetClippingSpheres()->VisitSpheres(cuts);
  observer.GetClippingCurves()->VisitCurves(cuts);
  observer.GetClippingVolumes()->IterateOnMatrices(cuts);
  std::string text;
  for (; feature; feature = feature->GetEnclosingFeature()) {
    for (const uint32_t id :
         observer.GetClippingPlanes()->GetCollectionIdentifiers(feature->GetCollection(feature->Planes)))
      text += "p" + cuts.planes.at(id);
    for (const uint32_t id :
         observer.GetClippingSpheres()->GetCollectionIdentifiers(feature->GetCollection(feature->Spheres)))
      text += "s" + cuts.spheres.at(id);
    for (const uint32_t id :
         observer.GetClippingCurves()->GetCollectionIdentifiers(feature->GetCollection(feature->Curves)))
      text += "c" + cuts.curves.at(id);
    if (const int index = feature->GetCollection(feature->Volumes); index >= 0) {
      const auto& volume = observer.GetClippingVolumes()->GetCollection(index);
      text += Text("v", volume.volumeKey, volume.computer.Get(), volume.mode, cuts.volumes.at(index));
    }
  }
  return text;
}

QOR4x4Matrix MatrixOf(const VisSGOccurrenceObserver& observer, const Node* node) {
  const auto* const feature = Node::Nearest<VisSGMatrixFeature>(node);
  return observer.GetMatrixPool()->GetMatrix(feature ? feature->GetPoolId() : 0);
}

QORGraphicMaterial* MaterialOf(const VisSGOccurrenceObserver& observer, const Node* node) {
  const auto* const feature = Node::Nearest<VisSGMaterialFeature>(node);
  return observer.GetMaterialUpdateSubscriber()->GetMaterial(feature ? feature->GetMaterialId() : 0);
}

VisSGAttributesFeature::TempAttr AttributesOf(const Node* node) {
  const auto* const feature = Node::Nearest<VisSGAttributesFeature>(node);
  return feature ? feature->GetResolved() : VisSGAttributesFeature::TempAttr();
}

Look LookOf(const VisSGOccurrenceObserver& observer, const Node* node) {
  Look look;
  const auto* const matrix = Node::Nearest<VisSGMatrixFeature>(node);
  look[VisSGFeature_Matrix] = Text(MatrixText(MatrixOf(observer, node)), !matrix || matrix->IsScalable());
  const auto [set, flags, viewMode] = AttributesOf(node);
  look[VisSGFeature_Attributes] = Text(set.GetFirstWord(), set.GetSecondWord(), flags, viewMode);
  look[VisSGFeature_Material] = Text(MaterialOf(observer, node));
  if (const auto* const material = Node::Nearest<VisSGMaterialFeature>(node)) {
    for (auto* decal = material->GetDecalNode(); decal; decal = decal->parent)
      look[VisSGFeature_Material] +=
          Text(decal->item.decalProj, decal->item.material, MatrixText(decal->item.matrix));
  }
  if (const auto* const filters = Node::Nearest<VisSGAnnotationFilterFeature>(node)) {
    for (const void* const annotation : filters->GetAnnoteFilters())
      look[VisSGFeature_AnnotationFilter] += Text(annotation);
  }
  if (auto* const feature = Node::Nearest<VisSGAnnotationValueFeature>(node)) {
    const Value& value = feature->GetEffectiveValue();
    look[VisSGFeature_AnnotationValue] =
        Text(value.IsPropertyOverloaded(Value::PropRGB), value.GetPropertyValue(Value::ValueRGB),
             value.GetInheritance(Value::InheritRGB),
             observer.GetMaterialUpdateSubscriber()->GetMaterial(feature->GetAVMatId()));
  }
  if (const auto* const box = node->IsCullable() ? VisSGBBoxPP::GetFirstBBox(*node) : nullptr)
    look[VisSGFeature_Geometry] = Text(box->min.x, box->max.x, box->max.z);
  if (const auto* const own = Node::Nearest<VisSGRenderPropFeature>(node))
    look[VisSGFeature_RenderProperties] =
        Text(own->IsRaytracable(), own->GetDecalCount(), own->GetFilterCounts()[2]);
  if (const auto* const own = Node::Nearest<VisSGTextureMatrixFeature>(node))
    look[VisSGFeature_TextureMatrix] = MatrixText(*own->GetTextureMatrix());
  look[VisSGFeature_Filter] = CutsText(observer, Node::Nearest<VisSGFilterFeature>(node));
  if (const auto* const own = Node::Nearest<VisSGLayerPriorityFeature>(node))
    look[VisSGFeature_LayerPriority] =
        Text(own->GetDrawPriority(), own->IsIsoPriority(), own->GetIsoPriority());
  return look;
}

void ExpectSame(const VisSGOccurrenceObserver& edited, Node& node, const VisSGOccurrenceObserver& fresh,
                Node& expected) {
  ASSERT_EQ(node.GetSGNode(), expected.GetSGNode());
  ASSERT_EQ(LookOf(edited, &node), LookOf(fresh, &expected));
  constexpr uint64_t Compared = Node::UnobservedShowInHierarchy | Node::UnobservedNoShowInHierarchy |
                                Node::FullyCompiled | Node::Observable | Node::AFForceShow |
                                Node::AFForceShowInHierarchy;
  ASSERT_EQ(node.GetFlags() & Compared, expected.GetFlags() & Compared);
  ASSERT_EQ(node.GetNbLeafNodesSafe(), expected.GetNbLeafNodesSafe());
  const auto boxText = [](const VisSGBBoxPP* box) {
    return box ? Text(box->min.x, box->min.y, box->max.x, box->max.y) : "";
  };
  ASSERT_EQ(boxText(VisSGBBoxPP::GetFirstBBox(node)), boxText(VisSGBBoxPP::GetFirstBBox(expected)));
  ASSERT_EQ(node.GetSons().size(), expected.GetSons().size());
  for (size_t i = 0; i < node.GetSons().size() && !testing::Test::HasFailure(); ++i)
    ExpectSame(edited, *node.GetSons()[i], fresh, *expected.GetSons()[i]);
}

// The reference: what is passed down a path.
struct Walked {
  Path path;
  QOR4x4Matrix matrix;
  unsigned color = 0;
  bool imposesColor = false, hidden = false;
  const QORMaterialApplication* material = nullptr;
};

void Walk(QORRep& rep, Walked at, std::vector<Walked>& leaves) {
  at.path.push_back(&rep);
  if (rep.GetPlacement()) at.matrix = *rep.GetPlacement() * at.matrix;
  if (!at.imposesColor) at.color = rep.GetRepGAS().GetColor();
  at.imposesColor |= (rep.GetInheritanceMode() & QORInheritColor) != 0;
  at.hidden |= rep.GetRepGAS().GetShowMode() != 0;
  const QORMaterialApplication* const own = rep.GetMaterialApplication();
  if (own && own->GetMaterialInheritance() && (!at.material || own->GetLayer() <= at.material->GetLayer()))
    at.material = own;
  if (!rep.GetChildren()) leaves.push_back(at);
  VisSGObserver::ForEachChild(rep, [&](QORRep& child) { Walk(child, at, leaves); });
}

// Late matrices, a late notifier, postponed deletions.
class RandomEdits : public testing::TestWithParam<std::tuple<bool, bool, bool>> {
 protected:
  void Run(bool withAllKinds, auto&& check) {
    const auto [lateMatrices, lateNotifier, postpones] = GetParam();
    VisSGOccurrenceObserver::dbgForceNodesDeletionMode(postpones ? 2 : 0);
    for (unsigned seed = 0; seed < 12 && !HasFailure(); ++seed) {
      auto scene = std::make_unique<Scene>(seed, withAllKinds);
      Observed observed(scene->Root(), {lateMatrices, lateNotifier});
      for (unsigned round = 0; round < 60 && !HasFailure(); ++round) {
        SCOPED_TRACE(Text("seed", seed, "round", round));
        for (unsigned edits = round % 7 + 1; edits-- > 0;) scene->Edit();
        observed.CatchUp();
        observed.observer->SanityCheck_Parents();
        check(*scene, observed);
      }
      if (seed % 2) continue;  // else the scene ends first
      scene.reset();
      observed.CatchUp();
      EXPECT_TRUE(observed.entries.empty());
      EXPECT_FALSE(observed.observer->HasRootRep());
    }
    VisSGOccurrenceObserver::dbgForceNodesDeletionMode(0);
  }
};

INSTANTIATE_TEST_SUITE_P(Modes, RandomEdits,
                         testing::Combine(testing::Bool(), testing::Bool(), testing::Bool()));

TEST_P(RandomEdits, AgainstAPlainWalk) {
  Run(false, [](Scene& scene, Observed& observed) {
    std::vector<Walked> leaves;
    Walk(scene.Root(), {}, leaves);
    std::map<Path, Node*> announced;
    for (const auto& [key, entry] : observed.entries) announced[PathOf(entry.node)] = entry.node;
    ASSERT_EQ(observed.entries.size(), leaves.size());
    const VisSGOccurrenceObserver& observer = *observed.observer;
    for (uint32_t position = 0; const Walked& leaf : leaves) {
      const Node* const node = announced[leaf.path];
      ASSERT_TRUE(node);
      EXPECT_EQ(MatrixText(MatrixOf(observer, node)), MatrixText(leaf.matrix));
      EXPECT_EQ(AttributesOf(node).attributes.GetColor(), leaf.color);
      EXPECT_EQ(AttributesOf(node).attributes.GetShowMode(), leaf.hidden);
      EXPECT_EQ(MaterialOf(observer, node), leaf.material ? leaf.material->GetGraphicMaterial() : nullptr);
      EXPECT_EQ(observer.getDrawOrder(node, false), 2 + 2 * position++);
    }
  });
}

TEST_P(RandomEdits, AgainstAFreshObserver) {
  std::array<bool, VisSGFeature_None> wasMet{};
  bool hadVolumes = false;
  Run(true, [&](Scene& scene, Observed& observed) {
    const Observed fresh(scene.Root(), {std::get<0>(GetParam())});
    ExpectSame(*observed.observer, *observed.observer->GetRoot(), *fresh.observer,
               *fresh.observer->GetRoot());
    EXPECT_EQ(observed.observer->GetClippingPlanes()->GetNumPlanes(),
              fresh.observer->GetClippingPlanes()->GetNumPlanes());
    hadVolumes |= fresh.observer->GetClippingVolumes()->HasCollections();
    for (const auto& [key, entry] : fresh.entries) {
      for (size_t kind = 0; const std::string& text : LookOf(*fresh.observer, entry.node))
        wasMet[kind++] |= !text.empty();
    }
  });
  EXPECT_TRUE(hadVolumes);
  wasMet[VisSGFeature_Geometry] |= !std::get<0>(GetParam());  // boxes come with late matrices
  EXPECT_EQ(wasMet, (std::array{true, true, true, true, true, true, true, true, true, true}));
}

TEST_P(RandomEdits, WithLazyFilters) {
  ExpectNoFailureWith("VisSGFilterFeatureLazyness", "1", [&] {
    Run(true, [&](Scene& scene, Observed& observed) {
      const Observed fresh(scene.Root(), {std::get<0>(GetParam())});
      ExpectSame(*observed.observer, *observed.observer->GetRoot(), *fresh.observer,
                 *fresh.observer->GetRoot());
    });
  });
}

TEST_P(RandomEdits, TheClientKnowsAll) {
  // The kinds that may tell of a change to each.
  Flags causes[VisSGFeature_None];
  for (uint32_t kind = 0; kind < VisSGFeature_None; ++kind)
    causes[kind] = static_cast<VisSGFeatureType>(kind);
  causes[VisSGFeature_Material].SetMatrixUpdate();  // decals move, as cuts do
  causes[VisSGFeature_Filter].SetMatrixUpdate();
  causes[VisSGFeature_Geometry].SetAttributesUpdate();  // what is hidden has no box
  causes[VisSGFeature_TextureMatrix].SetMaterialUpdate();
  std::map<uintptr_t, Look> table;
  Run(true, [&](Scene&, Observed& observed) {
    EXPECT_EQ(observed.entries.size(), observed.observer->GetRoot()->GetNbLeafNodesSafe());
    for (auto& [key, entry] : observed.entries) {
      const Look look = LookOf(*observed.observer, entry.node);
      for (uint32_t kind = 0; kind < VisSGFeature_None; ++kind) {
        if (entry.heard.HasAnyFlagsOf(causes[kind])) table[key][kind] = look[kind];
      }
      entry.heard.Clear();
      ASSERT_EQ(table[key], look);
    }
  });
}

}  // namespace
