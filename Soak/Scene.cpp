/*
 * Makes a list of calls from one number, writes and reads it as text, and plays it into a graph of
 * bags and parts. Each call hands its own number to its Dice, so leaving one out doesn't change
 * the numbers of the others. Play looks a kind up in the tables, hangs what it makes below an
 * earlier bag and files it in _nodes under the call's place; later calls choose their targets
 * there. The words and the story record what was chosen, and ColorParts gives parts colours that
 * lead back to their places.
 */
#include "Scene.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <random>
#include <sstream>

#include "geometry/QOR4x4Matrix.h"
#include "graph/QORRepPath.h"
#include "graph/QORRepWeakRef.h"
#include "picking/QORPickPath.h"
#include "reps/QOR3DFilterBagRep.h"

namespace {

// Turned, moved and scaled, so that a part is seen.
QOR4x4Matrix ChoosePlace(Dice& dice) {
  const QORMathVectorf turn(dice.Between("turnX", -3, 3, 0.5f), dice.Between("turnY", -3, 3, 0.4f),
                            dice.Between("turnZ", -3, 3, 0));
  const QORMathVectorf move(dice.Between("x", -1.7f, 1.7f, 0), dice.Between("y", -1.2f, 1.2f, 0),
                            dice.Between("z", -2, 2, 0));
  const double size = dice.Between("size", 0.2f, 0.7f, 0.5f);
  return QOR4x4Matrix(QORMathVector(size, 0, 0), QORMathVector(0, size, 0), QORMathVector(0, 0, size),
                      QORMathVector()) *
         QOR4x4Matrix(move, turn, QORMathPointf());
}

// On a grid and by quarter turns, so that parts touch or lie in one plane. Some turn about their own axis.
QOR4x4Matrix ChooseSquarePlace(Dice& dice) {
  const QORMathVector axes[] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
  const int lies = dice.Below("lies", 3);
  // The three axes keep their cyclic order, so the frame stays right-handed: lies 0 gives u = x, v
  // = y, along = z, and lies 1 gives u = y, v = z, along = x.
  const QORMathVector &along = axes[(lies + 2) % 3], &u = axes[lies], &v = axes[(lies + 1) % 3];
  // Rounds to whole steps and then scales: 2.6 becomes 3, and so 0.3. Places thus run from -0.5 to
  // 0.5 in tenths.
  const auto getStep = [&](const char* name) { return 0.1 * std::round(dice.Between(name, -5, 5, 0)); };
  const QORMathVector move(getStep("x"), getStep("y"), getStep("z"));
  const double size = dice.Chance("small", 3) ? 0.25 : 0.5,
               spin = dice.Chance("spun", 3) ? dice.Between("spin", -3, 3, 0) : 0, c = size * std::cos(spin),
               s = size * std::sin(spin);
  // Turns u and v within their plane. Both keep the length size, as c and s are its cosine and
  // sine shares; without a spin they are size and 0.
  return QOR4x4Matrix(u * c + v * s, v * c - u * s, along * size, move);
}

// How a bag places its content. What goes far, or is made much larger, comes back below.
struct Frame {
  double x, y, z, distance;
  bool comesBack;
};
Frame ChooseFrame(Dice& dice) {
  return dice.One<Frame>("frame", {{"asItIs", {1, 1, 1, 0, false}},
                                   {"moved", {1, 1, 1, 0.3, false}},
                                   {"mirrored", {-1, 1, 1, 0, false}},
                                   {"stretched", {1.5, 0.7, 1, 0, false}},
                                   {"flat", {1, 1, 0.05, 0, false}},
                                   {"aLittleLarger", {1.0005, 1.0005, 1.0005, 0, false}},
                                   {"thousandth", {1e-3, 1e-3, 1e-3, 0, true}},
                                   {"thousand", {1e3, 1e3, 1e3, 0, true}},
                                   {"far", {1, 1, 1, 1e5, true}}});
}

template <class T>
auto Find(const std::string& kind) {
  const auto& all = T::GetAll();
  const auto found = all.find(kind);
  // Null tells Play to try the next table, so a name that stood in two tables would go to the one
  // asked first.
  return found == all.end() ? nullptr : found->second;
}

// Those that scenes are made of: all, or what the variable HALVORN_SOAK_KINDS names.
template <class Map>
std::vector<std::string> ListKinds(const Map& all) {
  const char* const only = std::getenv("HALVORN_SOAK_KINDS");
  std::vector<std::string> kinds;
  if (!only)
    for (const auto& [kind, function] : all) kinds.push_back(kind);
  // A variable that is set but empty leaves no kinds. Names from other tables are passed over, so
  // one list serves them all, and a name given twice is drawn more often.
  std::istringstream words(only ? only : "");
  for (std::string word; words >> word;)
    if (all.contains(word)) kinds.push_back(word);
  return kinds;
}

}  // namespace

Calls MakeCalls(uint64_t number) {
  // The standard fixes the sequence of this engine, so a number gives the same calls again as long
  // as the tables and the variables stay the same. Each draw moves the later ones: a change in
  // their order changes what every number stands for.
  std::mt19937_64 random(number);
  const auto below = [&](uint32_t end) { return static_cast<uint32_t>(random() % end); };
  std::vector<std::string> kinds;
  const auto add = [&](const auto& all, uint32_t count) {
    const std::vector<std::string> names = ListKinds(all);
    for (; count > 0 && !names.empty(); --count) kinds.push_back(names[below(1u << 30) % names.size()]);
  };
  add(Bags::GetAll(), below(4));
  add(Parts::GetAll(), 1 + below(5));
  // Bags come early, so that others find them.
  for (size_t i = kinds.size(); i-- > 1;)
    if (below(2)) std::swap(kinds[i], kinds[below(static_cast<uint32_t>(i))]);
  add(Changes::GetAll(), below(6));
  if (below(2)) add(States::GetAll(), 1 + below(3));
  Calls calls;
  for (const std::string& kind : kinds)
    calls.push_back({static_cast<int>(calls.size()) + 1, kind, below(1u << 24), {}});
  // Ordinary work has standard views, and parts that stand on a grid.
  if ((below(4) == 0 || std::getenv("HALVORN_SOAK_SQUARE")) &&
      std::ranges::count(ListKinds(States::GetAll()), "square") != 0)
    calls.insert(calls.begin(), {static_cast<int>(calls.size()) + 1, "square", below(1u << 24), {}});
  // The square call stands first, because Play looks for it among the states already set when it
  // places a part. Its place is still the next free one, for instance 5 before calls 1 to 4, so no
  // other call is renumbered.
  return calls;
}

std::string Write(const Calls& calls) {
  std::string text;
  for (const Call& call : calls) {
    if (!text.empty()) text += ' ';
    // ReadCalls splits at these same signs, so a kind must not contain '/', a choice must not
    // contain '-', and neither may contain a space.
    text += std::to_string(call.place) + ':' + call.kind + '/' + std::to_string(call.number);
    for (const std::string& choice : call.plain) text += '-' + choice;
  }
  return text;
}

Calls ReadCalls(const std::string& text) {
  Calls calls;
  std::istringstream words(text);
  for (std::string word; words >> word;) {
    Call& call = calls.emplace_back();
    std::istringstream parts(word);
    std::string place, number, choice;
    std::getline(parts, place, ':'), std::getline(parts, call.kind, '/'), std::getline(parts, number, '-');
    // Both conversions throw when a word has no digits where they expect them.
    call.place = std::stoi(place), call.number = static_cast<uint32_t>(std::stoul(number));
    while (std::getline(parts, choice, '-')) call.plain.insert(choice);
  }
  return calls;
}

Scene::Scene(const Calls& calls) {
  stage.GetSupport().SetCullingPrecision(2);  // as in a new one
  QOR3DViewpoint& viewpoint = stage.GetViewpoint();
  if (isSeenFromBeside) viewpoint.SetEyePosition(viewpoint.GetEyePosition() + QORMathVector(0.007, 0.004, 0));
  QOR3DBagRep* const root = QOR3DFilterBagRep::CreateRep();
  stage.Add(root);
  // The root must be there before the first call: ChooseNode and ChooseBag step back through the
  // nodes and rely on finding it at the latest.
  _nodes[0] = {root, root};
  for (const Call& call : calls) Play(call);
}

Scene::~Scene() = default;

QOR3DRep& Scene::Node::GetTop() const {
  return holder ? *holder : *rep;
}

QOR3DFilterBagRep* Scene::Node::FindFilterBag() const {
  QORRep* bag = content ? rep : holder;
  // A bag is tested itself, a part from its holder upwards, by first parents. The loop ends on a
  // filter bag or on null, which makes the cast below right.
  while (bag && !QORSysDynamicCast<QOR3DFilterBagRep>(bag))
    bag = bag->GetNbParents() > 0 ? bag->GetRepParents(0) : nullptr;
  return static_cast<QOR3DFilterBagRep*>(bag);
}

Scene::Node& Scene::ChooseNode(Dice& dice) {
  const int place = dice.Below("of", _nodes.rbegin()->first + 1);
  // A place without a node goes to the nearest one before it: with nodes 0, 2 and 5, a 4 gives
  // node 2. Calls that were left out thus leave no hole.
  return std::prev(_nodes.upper_bound(place))->second;
}

QOR3DBagRep& Scene::ChooseBag(Dice& dice) {
  auto node = _nodes.upper_bound(dice.Below("in", _nodes.rbegin()->first + 1));
  // Parts have no content and are passed over; the root has one and ends the search.
  while (!(--node)->second.content) {
  }
  return *node->second.content;
}

QORHolder<QORRepPath> Scene::MakePath(const Node& node) const {
  std::vector<QORRep*> reps = {node.rep};
  while (reps.back() != &GetRoot() && reps.back()->GetNbParents() > 0)
    reps.push_back(reps.back()->GetRepParents(0));
  QORHolder<QORRepPath> path(new QORRepPath);
  // The reps were gathered from the bottom up, and the path wants them from the root down.
  for (size_t i = reps.size(); i-- > 0;) path->AddRep(*reps[i], 1);
  return path;
}

void Scene::Play(const Call& call) {
  Dice dice(call.number, call.plain);
  if (const auto makePart = Find<Parts>(call.kind)) {
    QOR3DRep* const part = makePart(dice);
    const bool isSquare = std::ranges::count(_states, "square", &Call::kind) != 0;
    QOR3DBagRep* const holder = MakeBag(isSquare ? ChooseSquarePlace(dice) : ChoosePlace(dice), part);
    ChooseBag(dice).AddChild(*holder);
    _nodes[call.place] = {part, nullptr, holder};
  } else if (const auto makeBag = Find<Bags>(call.kind)) {
    QOR3DBagRep* const bag = makeBag(dice);
    QOR3DBagRep* content = bag;
    const Frame frame = ChooseFrame(dice);
    const QOR4x4Matrix matrix(QORMathVector(frame.x, 0, 0), QORMathVector(0, frame.y, 0),
                              QORMathVector(0, 0, frame.z), QORMathVector(frame.distance, 0, 0));
    // Leaves a bag that is "asItIs" without a matrix. There is no need to test y, as no frame
    // differs in y alone.
    if (frame.x != 1 || frame.distance != 0 || frame.z != 1) bag->SetMatrix(matrix);
    if (frame.comesBack) {
      content = QOR3DBagRep::CreateRep();
      QOR4x4Matrix back;
      matrix.GetInvertedMatrix(back);
      // Undoes the outer matrix: a thousand outside and a thousandth inside give 1. What is in the
      // bag keeps its size and place, but is reached through extreme numbers.
      content->SetMatrix(back);
      bag->AddChild(*content);
    }
    ChooseBag(dice).AddChild(*bag);
    // Filed only after ChooseBag, or else the bag could be chosen as its own parent.
    _nodes[call.place] = {bag, content};
  } else if (const auto change = Find<Changes>(call.kind)) {
    change(ChooseNode(dice), dice, *this);
  } else if (const auto set = Find<States>(call.kind)) {
    set(stage, dice);
    _states.push_back(call);
  }
  // The kind goes first, with an empty choice, which LeaveOutKnown takes as a reason to drop the
  // whole call. The choices are read now because the dice have them only after the call has
  // played.
  _words.push_back({call.place, "", call.kind});
  _story += std::to_string(call.place) + ' ' + call.kind + ':';
  for (const auto& [choice, value] : dice.GetChoices()) {
    const std::string text = choice + (value.empty() ? "" : '=' + value);
    _words.push_back({call.place, choice, call.kind + '.' + text});
    _story += ' ' + text;
  }
  _story += '\n';
}

std::unique_ptr<Scene> Scene::OpenWindow() {
  auto window = std::make_unique<Scene>(_states);
  window->stage.GetSupport().SetViewMode(QORViewMaterials,
                                         stage.GetSupport().ViewMode(QORViewMaterials) != 0);
  return window;
}

void Scene::Destroy(Node& node) {
  // Weak references, taken before anything ends, show afterwards which reps are gone. Null members
  // are skipped, as they would look like ended ones. The node passed in may itself be erased, so
  // callers must not use it afterwards.
  std::multimap<int, QORRep_WR> reps;
  for (const auto& [place, each] : _nodes)
    for (QORRep* const rep :
         {each.rep, static_cast<QOR3DRep*>(each.holder), static_cast<QOR3DRep*>(each.content)})
      if (rep) reps.emplace(place, rep);
  node.GetTop().Destroy();
  for (const auto& [place, rep] : reps)
    if (!rep) _nodes.erase(place);
}

void Scene::ColorParts() {
  QORSupport& support = stage.GetSupport();
  // FindPart compares colours exactly, so nothing may shade them: lighting, materials,
  // transparency and highlights all have to go.
  support.DisableLighting(1);
  for (QORRep* const mark : marks) mark->Destroy();
  marks.clear();
  support.SetViewMode(QORViewMaterials | QORViewOutlines | QORViewTransparent, 0);
  support.SetSeeThruMode(0);  // it has a view mode of its own, with materials
  support.SetInfiniteEnvironment(static_cast<QORVisInfiniteEnvironment*>(nullptr));
  for (const auto& [place, node] : _nodes)
    for (QOR3DRep* const rep : {node.rep, static_cast<QOR3DRep*>(node.holder)}) {
      if (!rep) continue;
      rep->SetInheritanceMode(QORInheritNothing);
      rep->SetHighlightMode(0, 0);
      rep->SetLowlightMode(0);
      // Bags end here, having no holder. For a part, the holder alone gets the colour and the mode
      // that includes it, replacing the one set just above.
      if (rep != node.holder) continue;
      rep->SetGraphicAttributeSet(FaceLook(GetColorOf(place)));
      rep->SetInheritanceMode(QORInheritColor | QORInheritAlpha);
    }
}

int Scene::FindPart(const QORPickPath& path) const {
  for (int i = 0; i < path.Size(); ++i)
    for (const auto& [place, node] : _nodes)
      if (node.holder && node.holder == path[i]) return place;
  return 0;
}

int Scene::FindPart(uint32_t color) const {
  // Colours can be traced back because the factor in GetColorOf is odd: places below 2^24 all get
  // different ones. Place 1 has 0xA14166FF.
  for (const auto& [place, node] : _nodes)
    if (node.holder && GetColorOf(place) == color) return place;
  return 0;
}
