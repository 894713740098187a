// Threads that read one scene in any way, each in its own, get the same answers as one alone.

#include <random>
#include <thread>

#include "Question.h"
#include "exchange/QORExportToStrov.h"
#include "exchange/QORStrovReader.h"
#include "picking/PickSupport.h"
#include "picking/QORPickingInsideRender.h"
#include "picking/QORPickingNeighbourhoodRender.h"
#include "picking/QORPickingNoOutsideRender.h"
#include "scenegraph/QORSceneGraph.h"
#include "scenegraph/QORSceneGraphIndex.h"
#include "scenegraph/QORSceneGraphMetaDataManager.h"
#include "support/PlacedVisitor.h"
#include "support/Roads.h"
#include "support/SavedBytes.h"

namespace {

// The index is that of a window and also of the thread that owns it. The first two share a road,
// and Hall makes them differ by their view mode instead.
constexpr Road roads[] = {DisplayLists, DisplayLists, DrawInformation, Engine};
constexpr size_t ThreadCount = std::size(roads), WaysOfEach = 5;

// A scene whose parts have names and values, and a window for each thread.
class Hall {
 public:
  // Names and values are given before any window opens, and all windows get the same root as a
  // child. So the threads meet in one scene graph, while each has a stage of its own.
  explicit Hall(const Calls& calls) : scene(calls) {
    model.AttachTo(&scene.GetRoot());
    for (const auto& [place, node] : scene.GetNodes()) {
      const std::string name = std::to_string(place);
      model.GetIndex()->AddRepToIndex(node.rep, name.c_str());
      model.GetMetadataManager()->SetData(node.rep, "place", name.c_str());
    }
    for (const Road road : roads) {
      windows.push_back(scene.OpenWindow());
      windows.back()->GetRoot().AddChild(scene.GetRoot());
      Take(windows.back()->stage, road);
    }
    // The others compute what this one doesn't show, or it computes alone.
    QORSupport& other = windows[1]->stage.GetSupport();
    other.SetViewMode(QORViewMaterials, !other.ViewMode(QORViewMaterials));
  }

  // Members are destroyed in reverse order: the windows go first, then the model, and last the
  // scene whose root both refer to.
  Scene scene;
  QORSceneGraph model;
  std::vector<std::unique_ptr<Scene>> windows;
};

// What one thread works with. It clicks into the window that the next one draws.
struct Reader {
  // Only references, so a reader must not outlive its hall.
  Hall& hall;
  Stage& own;
  Stage& next;
};

// A way fills the text or the picture. An empty picture means that only the text is compared.
struct Seen {
  std::string text;
  Picture picture;
};

// Sorting makes the order of the hits irrelevant, while repeated hits still count: parts 3, 1 and
// 3 give "1 3 3 | ". The bar ends each pick, so a hit that moves from one pick to the next changes
// the text.
std::string TellParts(const Reader& reader, const list<QORPickPath>& hits) {
  std::multiset<int> parts;
  for (const QORPickPath* const hit : hits) parts.insert(reader.hall.scene.FindPart(*hit));
  std::string text;
  for (const int part : parts) text += std::to_string(part) + ' ';
  return text + "| ";
}

// Clicks at a grid of pixel centres, 20 pixels apart, and joins the answers in a fixed order, so
// that the texts of two runs can be compared as they are.
template <class Render>
Seen Click(const Reader& reader) {
  Seen seen;
  for (float y = 5.5f; y < Stage::Height; y += 20)
    for (float x = 5.5f; x < Stage::Width; x += 20)
      seen.text += TellParts(reader, PickBy<Render>(reader.next.GetSupport(), x, y, 2).All());
  return seen;
}

// The steps of 24 are smaller than the extent of 35, so neighbouring selections overlap and a part
// may be told several times.
template <class Render>
Seen Select(const Reader& reader) {
  Seen seen;
  for (float x = 40; x < Stage::Width; x += 24)
    seen.text += TellParts(reader, PickBy<Render>(reader.next.GetSupport(), x, 75, 35).All());
  return seen;
}

Seen Snap(const Reader& reader) {
  Seen seen;
  for (float y = 12.5f; y < Stage::Height; y += 32)
    for (float x = 12.5f; x < Stage::Width; x += 32) {
      // Made anew for each point, so that no hits of the point before are told again.
      QORPickPathList hits;
      QORPickingNeighbourhoodRender(reader.next.GetSupport(), x, y, 8, hits)
          .Draw(reader.next.GetSupport().GetListOfViewpoint(), 0, 0);
      seen.text += TellParts(reader, hits.GetPickPathList());
    }
  return seen;
}

// Failure gives a fixed text, so two readers that both fail agree. Numbers are written with six
// decimals, and smaller differences go unnoticed.
Seen Measure(const Reader& reader) {
  QORMathPoint low, high;
  if (FAILED(reader.own.MeasureBox(reader.hall.scene.GetRoot(), low, high))) return {"no box", {}};
  std::string text;
  for (const double value : {low.x, low.y, low.z, high.x, high.y, high.z})
    text += std::to_string(value) + ' ';
  return {text, {}};
}

// The counter lives in a visitor that is local to the call, so threads that count the same root at
// once don't share it.
std::string CountTriangles(QORRep& root) {
  struct : PlacedVisitor {
    void VisitTriangle(QORVizMeshIterator::QORVizMeshItem&) override { ++count; }
    int count = 0;
  } visitor;
  visitor.VisitTriangles(1);
  visitor.Visit(root);
  return std::to_string(visitor.count);
}

Seen ListTriangles(const Reader& reader) {
  return {CountTriangles(reader.hall.scene.GetRoot()), {}};
}

Seen ListNames(const Reader& reader) {
  Seen seen;
  for (const auto& [place, node] : reader.hall.scene.GetNodes()) {
    QORUnicodeString name;
    reader.hall.model.GetIndex()->GetRepID(node.rep, name);
    seen.text += std::string(name.ConvertToChar()) + ' ';
  }
  return seen;
}

// The values are sorted before they are joined, so the order in which the manager lists its
// elements doesn't matter, but how often each value occurs does.
Seen ListValues(const Reader& reader) {
  QORSceneGraphMetaDataManager& values = *reader.hall.model.GetMetadataManager();
  std::multiset<std::string> places;
  for (unsigned i = 0; i < values.GetElementsCount(); ++i) {
    QORUnicodeString place;
    values.GetData(values.GetElement(i), "place", place);
    places.insert(place.ConvertToChar());
  }
  Seen seen;
  for (const std::string& place : places) seen.text += place + ' ';
  return seen;
}

// How large it is depends on which bounds were known by then.
Seen Save(const Reader& reader) {
  // Reads the saved bytes back and compares by the number of triangles, not by the bytes or their
  // size. The count has to be taken before the opened root is destroyed.
  const std::string bytes = SaveToBytes(reader.hall.scene.GetRoot());
  const qmvFileStatus opened = QmvReadMain(QORQMVCompoundStorage, 6, nullptr, bytes.data(),
                                           static_cast<unsigned>(bytes.size()), nullptr, nullptr, 1, nullptr);
  if (!opened.root) return {"can't be opened", {}};
  const std::string triangles = CountTriangles(*opened.root);
  opened.root->Destroy();
  return {triangles, {}};
}

// Unlike for a saved file, the size is part of the answer here, so two packages must be equally
// long as well as hold equally many triangles.
Seen Export(const Reader& reader) {
  char* bytes = nullptr;
  uint64_t size = 0;
  QORExportToStrov().Export(&reader.hall.scene.GetRoot(), &reader.own.GetSupport(), QORStrovExportSettings(),
                            bytes, size);
  QORRep* opened = nullptr;
  // The result is kept in a variable so that the bytes can be freed before it is looked at,
  // whether opening worked or not.
  const bool isOpened = QORStrovReader().Open(bytes, size, opened);
  ::operator delete(bytes);
  if (!isOpened) return {"can't be opened", {}};
  const std::string triangles = CountTriangles(*opened);
  opened->Destroy();
  return {triangles + " in " + std::to_string(size) + " bytes", {}};
}

struct Way {
  const char* name;
  Seen (*read)(const Reader&);
};
constexpr Way ways[] = {{"frame",
                         [](const Reader& reader) {
                           reader.own.Draw();
                           return Seen{"", reader.own.GetPixels()};
                         }},
                        {"click", Click<QORPickingRender>},
                        {"selection of what is inside", Select<QORPickingInsideRender>},
                        {"selection of what is touched", Select<QORPickingNoOutsideRender>},
                        {"snap", Snap},
                        {"box", Measure},
                        {"triangles", ListTriangles},
                        {"names", ListNames},
                        {"values", ListValues},
                        {"file", Save},
                        {"package", Export}};

// Four threads read one hall at the same time, and each keeps its answers. Afterwards this thread
// alone asks a second, equal hall for the same things in turn, and any answer that differs is
// reported.
const Question threads("threads", [](const Calls& calls) {
  Hall together(calls), alone(calls);
  const auto getReader = [](Hall& hall, size_t i) {
    // The last thread wraps round to the first window: with four threads, number 3 clicks into
    // window 0.
    return Reader{hall, hall.windows[i]->stage, hall.windows[(i + 1) % ThreadCount]->stage};
  };
  // The same calls choose the same ways again. How the threads overlap in time still varies from
  // run to run.
  std::mt19937 random(calls.empty() ? 0 : calls[0].number);
  // Only two ways in a scene, and none that comes before them: what they share is then made while both read.
  const Way* const pair[] = {&ways[random() % std::size(ways)], &ways[random() % std::size(ways)]};
  std::vector<const Way*> chosen[ThreadCount];
  for (auto& each : chosen)
    while (each.size() < WaysOfEach) each.push_back(pair[random() % 2]);
  // Each thread appends only to the vector with its own index, so no lock is needed.
  std::vector<Seen> seen[ThreadCount];
  {
    // A jthread joins when it is destroyed. The end of this block therefore waits for all threads,
    // and only then may their answers be read.
    std::vector<std::jthread> all;
    for (size_t i = 0; i < ThreadCount; ++i)
      all.emplace_back([&, i] {
        for (const Way* const way : chosen[i]) seen[i].push_back(way->read(getReader(together, i)));
      });
  }
  for (size_t i = 0; i < ThreadCount; ++i)
    for (size_t k = 0; k < WaysOfEach; ++k) {
      const Way& way = *chosen[i][k];
      // Taken from the other hall, by the reader with the same index, so road, view mode and
      // neighbouring window are the same as in the thread.
      const Seen expected = way.read(getReader(alone, i));
      const std::string which = std::string(way.name) + " of the window by " + roadNames[roads[i]];
      if (!expected.picture.empty()) {
        const Answer answer =
            Compare({"alone", expected.picture}, {"together", seen[i][k].picture}, " in a " + which);
        if (!answer.difference.empty()) return answer;
      }
      if (expected.text != seen[i][k].text)
        return Answer{which + " differs: " + seen[i][k].text + " in place of " + expected.text, {}};
    }
  return Answer();
});

}  // namespace
