// Bags with filters.

#include "Annotations.h"
#include "Engine/QORPathElement.h"
#include "Scene.h"
#include "System/QORBaseUnknown.h"
#include "filters/QORVisAlphaFilter.h"
#include "filters/QORVisAnnotation.h"
#include "filters/QORVisCircularScissorFilter.h"
#include "filters/QORVisClippingFilter.h"
#include "filters/QORVisClippingSectionsFilter.h"
#include "filters/QORVisClippingSphereFilter.h"
#include "filters/QORVisClippingVolume.h"
#include "filters/QORVisClippingVolumesFilter.h"
#include "filters/QORVisContextFilter.h"
#include "filters/QORVisCurveClippingFilter.h"
#include "filters/QORVisGASInheritFilter.h"
#include "filters/QORVisLayerFilter.h"
#include "filters/VisClipPlaneDesc.h"
#include "graph/QORRepPath.h"
#include "graph/QORRepWeakRef.h"
#include "materials/QORGraphicMaterial.h"
#include "reps/QOR3DFilterBagRep.h"
#include "sections/QORVisClippingProfile.h"
#include "support/Held.h"

namespace {

// Takes over the caller's reference to the filter. Held gives it up on return, and from then on
// the filter lives by the bag that it was added to.
QOR3DBagRep* MakeFiltered(QORVisFilter* made) {
  const Held<QORVisFilter> filter(made);
  QOR3DFilterBagRep* const bag = QOR3DFilterBagRep::CreateRep();
  bag->AddFilter(filter.get());
  return bag;
}

// Of the bag, or of its first child's first child and so on.
template <class Strategy>
struct FirstPart : Strategy {
  // The bag itself doesn't go into the path, which begins with its first child. Where the tree is
  // less deep than asked, this fails, with the reps found so far already added.
  HRESULT BuildRepPath(QORRepPath& reps, const QORPathElement&) override {
    QORRep* rep = bag;
    for (int i = 0; i < depth; ++i) {
      if (!rep->GetChildren() || rep->GetChildren()->Size() == 0) return E_FAIL;
      reps.AddRep(*(rep = (*rep->GetChildren())[0]), 1);
    }
    return S_OK;
  }
  // Not counted: the bag holds its filter and the filter holds this strategy, so a counted pointer
  // would close a ring that frees nothing.
  QORRep* bag;
  int depth;
};

template <class Strategy>
Held<FirstPart<Strategy>> ChoosePart(QORRep& bag, Dice& dice) {
  Held<FirstPart<Strategy>> strategy(new FirstPart<Strategy>);
  strategy->bag = &bag;
  // From 1 to 3, and plainly 1, so the path has at least one rep.
  strategy->depth = 1 + dice.Below("deeper", 3);
  return strategy;
}

// Of one part, by the first of its places, wherever that is now.
struct PlaceOf : QORVisAnnotationStrategy {
  PlaceOf(QORRep& top, QORRep& rep) : bag(&top), part(&rep) {}
  HRESULT BuildRepPath(QORRepPath& reps, const QORPathElement&) override {
    std::vector<QORRep*> way;
    // Climbs by first parents from the part to the bag, anew at each call, so a part that was
    // moved is found again. It fails if the part is gone, or if a rep without parents comes before
    // the bag. For the bag itself the way is empty, and that counts as success.
    for (QORRep* rep = part.GiveRep(); rep != bag; rep = rep->GetRepParents(0)) {
      if (!rep || rep->GetNbParents() == 0) return E_FAIL;
      way.push_back(rep);
    }
    // The way was gathered from the part upwards, but a path runs from the top down: a part in a
    // group is gathered as part, group and added as group, part.
    for (size_t i = way.size(); i-- > 0;) reps.AddRep(*way[i], 1);
    return S_OK;
  }
  QORRep* bag;
  // A weak reference, so that the annotation doesn't keep a deleted part alive. GiveRep is then
  // null, which BuildRepPath tests.
  QORRep_WR part;
};

// Its strategy finds the part by itself.
void AddPath(auto& filter, const auto& value) {
  // The path needs some element to be added at all, but which one is of no matter: the strategies
  // here ignore the element that they are given.
  const Held<QORBaseUnknown> object(new QORBaseUnknown);
  QORPathElement path;
  path.AddChildElement(object.get());
  filter.AddPath(&path, value);
}

}  // namespace

// The bag must lie above the part along first parents, or the strategy finds no way between them.
// Without colour the value overrides nothing, and the mode alone does the work.
void AnnotatePart(QOR3DFilterBagRep& bag, QORRep& part, QORVisAnnotation::fAnnotationMode mode,
                  bool isColored) {
  QORVisAnnotation* annotation = nullptr;
  QORVisAnnotation::Create(annotation, Held<PlaceOf>(new PlaceOf(bag, part)).get(), mode);
  QORVisAnnotationValue value;
  if (isColored) {
    value.OverloadProperty(QORVisAnnotationValue::PropRGB);
    value.SetPropertyValue(QORVisAnnotationValue::ValueRGB, 0x20C06080);
  }
  AddPath(*annotation, value);
  bag.AddFilter(annotation);
  // Gives up the reference that came from Create. The bag has the filter by now.
  annotation->Release();
}

namespace {

// Hides the group that a part is in, and shows that part alone.
void Reveal(Scene::Node& node, Dice& dice, Scene& scene) {
  QOR3DRep& top = node.GetTop();
  // The cast isn't checked, so this change relies on a root that is a filter bag.
  auto& bag = static_cast<QOR3DFilterBagRep&>(scene.GetRoot());
  // The root has nothing above it to hide, and a top without parents isn't in the scene at
  // present. Past this line parent 0 exists.
  if (&top == &bag || top.GetNbParents() == 0) return;
  // If the group is the root itself, only the top of this node is hidden, as hiding the root would
  // take the whole scene away.
  QORRep* const group = top.GetRepParents(0);
  (group == &bag ? &top : group)->SetShowMode(1, 0);
  // The annotation goes to the root bag, above what was just hidden, and its strategy finds the
  // part at any depth below.
  AnnotatePart(bag, *node.rep, QORVisAnnotation::ForceShow, dice.Chance("colored", 2));
  // What is around it, or something else.
  QORRep& other = dice.Chance("other", 3) ? scene.ChooseNode(dice).GetTop() : *group;
  // The group may be the root bag, for which the path would be empty, so that case is left out.
  if (&other != &bag && dice.Chance("around", 2))
    AnnotatePart(bag, other, dice.Chance("plain", 2) ? QORVisAnnotation::Plain : QORVisAnnotation::ForceShow,
                 true);
}

// A stage shows the filter before it has a path.
void Annotate(QOR3DFilterBagRep& bag, Dice& dice, Stage* stage) {
  using Value = QORVisAnnotationValue;
  QORVisAnnotation* annotation = nullptr;
  QORVisAnnotation::Create(annotation, ChoosePart<QORVisAnnotationStrategy>(bag, dice).get(),
                           dice.One<QORVisAnnotation::fAnnotationMode>(
                               "mode", {{"plain", QORVisAnnotation::Plain},
                                        {"onlyThis", QORVisAnnotation::InvertInvisibilityNoPick},
                                        {"forceShow", QORVisAnnotation::ForceShow}}));
  // Added before its path, unlike in AnnotatePart, so that the path reaches a filter which the
  // stage has already drawn.
  bag.AddFilter(annotation);
  if (stage) stage->Draw();
  Value value;
  const auto property = dice.One<Value::fAnnProp>("property", {{"color", Value::PropRGB},
                                                               {"alpha", Value::PropAlpha},
                                                               {"invisible", Value::PropInvisibility},
                                                               {"material", Value::PropMaterial},
                                                               {"viewMode", Value::PropViewMode}});
  // Just the chosen property is marked as overriding. The values below are set without regard to
  // that, except that the number goes to alpha when alpha is chosen and to the colour otherwise.
  value.OverloadProperty(property);
  value.SetPropertyValue(property == Value::PropAlpha ? Value::ValueAlpha : Value::ValueRGB, 0x20C06080);
  value.SetPropertyValue(Value::ViewEdge, 1);
  if (property == Value::PropMaterial) {
    const Held<QORGraphicMaterial> material(new QORGraphicMaterial);
    // Switched on before the colour is set on it.
    material->SetMaterialPropertiesActivation(1);
    material->SetColor(QORDiffuseColor, 0.3f, 0.8f, 0.2f);
    value.SetMaterial(material.get());
  }
  AddPath(*annotation, value);
  annotation->Release();
}

QOR3DBagRep* MakeContext(Dice& dice) {
  // The strategy needs the bag before the filter exists, so MakeFiltered, which makes its bag
  // last, can't serve here.
  QOR3DFilterBagRep* const bag = QOR3DFilterBagRep::CreateRep();
  const Held<QORVisContextFilter> filter(QORVisContextFilter::Create(
      ChoosePart<QORVisContextFilterStrategy>(*bag, dice).get(), dice.Chance("onlyThis", 4)));
  // The overrides below are chosen one by one, so a value may carry none of them or all four.
  QORVisContextFilterValue value(0, 0, dice.Chance("low", 3));
  if (dice.Chance("color", 2)) value.OverloadColorRGB(200, 30, 220);
  if (dice.Chance("alpha", 3)) value.OverloadTransparency(120);
  if (dice.Chance("noFaces", 4)) value.OverloadViewMesh(0);
  if (dice.Chance("noWires", 4)) value.OverloadViewLine(0);
  AddPath(*filter, value);
  bag->AddFilter(filter.get());
  return bag;
}

// How far from the middle a cut runs: on the grid, where faces of square scenes may lie in it, or beside
// that.
double ChooseSide(Dice& dice) {
  // The plain choice is 0.31, beside the grid.
  return dice.Chance("flush", 2) ? 0.3 : 0.31;
}

// A prism with a slanted side.
Held<QORVisClippingVolume> MakeVolume(double x, double below) {
  // The bits of i pick the side along x, y and z. The left side lies at -9, while the right one
  // runs from x at y = -3 to x + 0.5 at y = 3, which makes the slant. Corner 3 is thus (x + 0.5,
  // 3, -below).
  std::vector<QORMathPoint> corners;
  for (int i = 0; i < 8; ++i)
    corners.emplace_back(i & 1 ? x + (i & 2 ? 0.5 : 0) : -9, i & 2 ? 3 : -3, i & 4 ? 3 : -below);
  // Two triangles for each of the six sides, all turning counterclockwise as seen from outside. A
  // change in the numbering of the corners must be followed here.
  const QORVisClippingVolume::TriangleIndices triangles[] = {
      {{0, 2, 3}}, {{0, 3, 1}}, {{4, 5, 7}}, {{4, 7, 6}}, {{0, 1, 5}}, {{0, 5, 4}},
      {{2, 6, 7}}, {{2, 7, 3}}, {{0, 4, 6}}, {{0, 6, 2}}, {{1, 3, 7}}, {{1, 7, 5}}};
  return Held<QORVisClippingVolume>(QORVisClippingVolume::Create(corners.data(), 8, triangles, 12));
}

// Shared by the change that puts a part on this layer and the bag that hides the layer, so the two
// only work together if they use the same number.
constexpr int Layer = 7;

const Changes changes = {{"layer", [](Scene::Node& node, Dice&, Scene&) { node.rep->SetLayerNumber(Layer); }},
                         {"reveal", Reveal},
                         {"annotate", [](Scene::Node& node, Dice& dice, Scene& scene) {
                            // Null for a node without a filter bag, which then stays as it is.
                            QOR3DFilterBagRep* const bag = node.FindFilterBag();
                            if (bag) Annotate(*bag, dice, &scene.stage);
                          }}};

std::vector<float> ChooseWalls(Dice& dice) {
  const float high = dice.Between("high", -1, 1, 0.5f), wide = dice.Between("wide", 0.3f, 6, 1);
  // At least 4 points, so the division by count - 1 below is never by zero.
  const int count = 4 + dice.Below("walls", 20);
  std::vector<float> points;
  for (int i = 0; i < count; ++i) {
    // x runs evenly from -1 to 1 and the height follows a parabola: both ends lie at -0.2 and the
    // middle at high - 0.2. With the plain 4 points, x is -1, -1/3, 1/3, 1 and the inner two lie
    // at about 0.24. A negative high bends it the other way.
    const float x = 2 * static_cast<float>(i) / static_cast<float>(count - 1) - 1;
    points.insert(points.end(), {wide * x, high * (1 - x * x) - 0.2f, 0});
  }
  return points;
}

const Bags bags = {
    {"annotated",
     [](Dice& dice) -> QOR3DBagRep* {
       QOR3DFilterBagRep* const bag = QOR3DFilterBagRep::CreateRep();
       Annotate(*bag, dice, nullptr);
       return bag;
     }},
    {"context", MakeContext},
    {"planes",
     [](Dice& dice) {
       const float slant = dice.Between("slant", -1, 1, 0);
       // Each array holds two planes, three numbers apiece, as many as can be asked for below.
       // With a single plane the second half isn't used.
       const float points[] = {dice.Between("at", -0.5f, 0.5f, 0), 0, 0, 0, 0.3f, 0},
                   across[] = {1, slant, 0, 0, -1, 0.3f}, facing[] = {slant, 0.2f, -1, 0, -1, 0.3f};
       const bool isCapped = dice.Chance("capped", 2);
       auto* const filter = QORVisClippingFilter::Create(1 + dice.Below("more", 2), points,
                                                         dice.Chance("facing", 3) ? facing : across, nullptr,
                                                         nullptr, isCapped ? VisClipPlaneDesc::Capped : 0);
       if (isCapped) filter->ActivateCappingPicking();
       return MakeFiltered(filter);
     }},
    {"sections",
     [](Dice& dice) {
       auto* const filter = QORVisClippingSectionsFilter::Create();
       if (dice.Chance("curved", 3)) {
         const std::vector<float> points = ChooseWalls(dice);
         const Held<QORVisClippingProfile> profile(
             QORVisClippingProfile::Create({}, {0, 0, 1}, dice.Chance("otherSide", 2) ? 1 : -1));
         // Three coordinates make one point. These all have z = 0, and the profile is made with z
         // as its direction.
         profile->SetPolygon(static_cast<int>(points.size() / 3), points.data());
         filter->AddClippingGeom(profile.get());
         return MakeFiltered(filter);
       }
       const float x = dice.Between("at", -0.5f, 0.5f, 0);
       const float away = dice.Chance("far", 3) ? 5000 : 0;  // then only its first wall comes by
       const float side = static_cast<float>(ChooseSide(dice));
       // A step in the plane y = 0: it runs at z = side as far as x, drops to -side and goes on
       // from there. With x = 0 and side = 0.31 the points are (-9, 0.31), (0, 0.31), (0, -0.31)
       // and (9, -0.31) in x and z.
       const float points[] = {away - 9, 0, side, away + x, 0, side, away + x, 0, -side, away + 9, 0, -side};
       const Held<QORVisClippingProfile> profile(QORVisClippingProfile::Create({}, {0, 1, 0}, -1));
       profile->SetPolygon(4, points);
       filter->AddClippingGeom(profile.get());
       return MakeFiltered(filter);
     }},
    {"spheres",
     [](Dice& dice) {
       auto* const filter = QORVisClippingSphereFilter::Create(0);
       filter->AddClippingSphere({dice.Between("at", -1, 1, 0), 0, 0}, 0.8f);
       return MakeFiltered(filter);
     }},
    {"volumes",
     [](Dice& dice) {
       using Filter = QORVisClippingVolumesFilter;
       auto* const filter = Filter::Create(
           dice.One<Filter::EClippingMethod>(
               "method", {{"plain", Filter::PlainMethod}, {"triangles", Filter::TriangleListMethod}}),
           0);
       filter->SetOctreeDepth(3);  // as exact as a deeper one, and made in no time
       if (dice.Chance("keeps", 2)) filter->SetClippingDirectionMode(Filter::KeepsInside);
       const float x = dice.Between("at", -0.5f, 0.5f, 0);
       filter->AddVolume(MakeVolume(x, ChooseSide(dice)).get());
       return MakeFiltered(filter);
     }},
    {"curves",
     [](Dice& dice) {
       // The last point, (x, 0), lies inside the triangle of the other three, so the outline has a
       // dent and isn't convex.
       const float x = dice.Between("at", -0.5f, 0.5f, 0),
                   points[] = {x - 1, -1, 0, x + 1, -0.8f, 0, x, 1, 0, x, 0, 0},
                   sweep[] = {dice.Between("slant", -0.5f, 0.5f, 0), 0, 1};
       // One count for each curve, passed by address, and here there is one curve of four points.
       const unsigned count = 4;
       return MakeFiltered(QORVisCurveClippingFilter::Create(1, &count, points, sweep, true, 0));
     }},
    {"scissor",
     [](Dice& dice) {
       const float center[] = {dice.Between("at", -0.5f, 0.5f, 0), 0};
       return MakeFiltered(QORVisCircularScissorFilter::Create(center, 0.8f, {}, {1, 0, 0}, {0, 1, 0}, {}));
     }},
    {"layers",
     [](Dice&) {
       unsigned char shown[QORVisLayerFilter::LayerCount];
       std::ranges::fill(shown, 1);
       // Every layer shows but this one, so the bag hides nothing until a part is given that
       // number by the layer change.
       shown[Layer] = 0;
       return MakeFiltered(QORVisLayerFilter::Create(shown, QORVisFilterReplace));
     }},
    {"faint", [](Dice&) { return MakeFiltered(QORVisAlphaFilter::Create(0.5f)); }},
    {"dressed",
     [](Dice& dice) {
       auto* const filter = QORVisGASInheritFilter::Create();
       filter->SetColoInheritance(FaceLook(dice.Color("color")), dice.Chance("frees", 2)
                                                                     ? QOREndInheritance(QORInheritColor)
                                                                     : QORInheritColor);
       return MakeFiltered(filter);
     }},
};

}  // namespace
