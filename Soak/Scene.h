#pragma once

#include <map>
#include <string>
#include <vector>

#include "Dice.h"
#include "System/QORHolder.h"
#include "reps/QOR3DBagRep.h"
#include "support/Stage.h"

class QORPickPath;
class QORRepPath;

// One call that builds a scene, or changes it. Its place among the calls that it was made with stays its own
// when others go: later ones refer to it by that.
struct Call {
  int place;
  std::string kind;
  uint32_t number;
  std::set<std::string> plain;  // choices
};
using Calls = std::vector<Call>;

Calls MakeCalls(uint64_t number);
// One after another, as in "1:bag/77 2:box/5-size-color".
std::string Write(const Calls& calls);
Calls ReadCalls(const std::string& text);
inline const std::string& GetKind(const Calls& calls, int place) {
  return std::ranges::find(calls, place, &Call::place)->kind;
}

// The scene that calls make, on a support with the settings that a new one has.
class Scene {
 public:
  explicit Scene(const Calls& calls);
  ~Scene();
  // Whether new scenes are looked at from part of a pixel beside the usual place.
  static inline bool isSeenFromBeside = false;

  void Play(const Call& call);
  // An empty scene that is looked at in the same way.
  std::unique_ptr<Scene> OpenWindow();

  // What calls made, by their places. The root has place 0.
  struct Node {
    QOR3DRep* rep;
    QOR3DBagRep* content = nullptr;  // where the children of a bag go
    QOR3DBagRep* holder = nullptr;   // the bag that places a part, and holds nothing else
    QOR3DRep& GetTop() const;
  };
  const std::map<int, Node>& GetNodes() const { return _nodes; }
  QOR3DBagRep& GetRoot() const { return *_nodes.at(0).content; }
  Node& ChooseNode(Dice& dice);
  // Ends what a node holds, as a host does, and forgets the nodes that end with it.
  void Destroy(Node& node);
  QOR3DBagRep& ChooseBag(Dice& dice);
  // From the root to what a node made, by its first places.
  QORHolder<QORRepPath> MakePath(const Node& node) const;

  // The choices of all calls, as "kind.choice=value".
  struct Word {
    int place;
    std::string choice, text;
  };
  const std::vector<Word>& GetWords() const { return _words; }
  // A line for each call.
  const std::string& GetStory() const { return _story; }

  // From now on each part shows in a colour of its own, which nothing changes.
  void ColorParts();
  // The place of the part that a path leads through, or 0.
  int FindPart(const QORPickPath& path) const;
  // That of the part with such a colour, or 0.
  int FindPart(uint32_t color) const;
  static uint32_t GetColorOf(int place) { return (place * 0x3B1D07u ^ 0x9A5C61u) << 8 | 0xFF; }

  Stage stage;
  std::vector<QORRep*> marks;  // of what is selected

 private:
  Calls _states;  // those that set something of the support or the camera
  std::map<int, Node> _nodes;
  std::vector<Word> _words;
  std::string _story;
};

// Tables of what calls can do, by name. A new kind is a line in a table of any source in this folder.
template <class Function>
struct Kinds {
  Kinds(std::initializer_list<std::pair<const char*, Function>> lines) {
    for (const auto& [name, function] : lines) GetAll()[name] = function;
  }
  static std::map<std::string, Function>& GetAll() {
    static std::map<std::string, Function> all;
    return all;
  }
};
// A rep within a unit of the origin; the scene places it.
using Parts = Kinds<QOR3DRep* (*)(Dice&)>;
// An empty bag.
using Bags = Kinds<QOR3DBagRep* (*)(Dice&)>;
// Changes a part or a bag, before the first frame or after it.
using Changes = Kinds<void (*)(Scene::Node&, Dice&, Scene&)>;
// Sets something of the support or the camera.
using States = Kinds<void (*)(Stage&, Dice&)>;
