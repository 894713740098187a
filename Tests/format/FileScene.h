#pragma once

#include <memory>
#include <string>
#include <vector>

#include "format/QORReadWriteQmv.h"
#include "graph/QORRep.h"

struct Destroyer {
  void operator()(QORRep* rep) const { rep->Destroy(); }
};
using Root = std::unique_ptr<QORRep, Destroyer>;

// What files have to bring back, in view of a Stage: reps and primitives of every class, in places that are
// used twice.
struct FileScene {
  FileScene();

  Root root;
  // Children of the root.
  enum Place {
    Wrapped,
    Part,
    PartAgain,
    Primitives,
    SamePrimitives,
    Scaled,
    Sheet,
    Plain,
    Body,
    BodyAgain,
    Painted,
    Others,
    Surfacic,
    Clipped,
    TextureText,
    Groups,
    Light,
    Cloud,
    Shapes,
    Bodies
  };
};

// A status of Load.
constexpr int Damaged = 4;

std::string Save(QORRep& root, QORVizTargetQMV target = 0);
qmvFileStatus Load(const std::string& file, int maxThreads = 1);
// The picture that a Stage shows.
std::vector<uint32_t> Draw(QORRep& root);
// Of a pick in that picture.
int CountHits(QORRep& root, float x, float y, float halfSize);

template <class Rep = QORRep>
Rep& Child(QORRep& bag, int place) {
  return static_cast<Rep&>(*(*bag.GetChildren())[place]);
}
