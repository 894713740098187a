// A file that was opened by its name, edited, and saved here and there is whole, also when the first one has
// gone, and when something that was taken out came back.

#include <filesystem>

#include "Question.h"
#include "format/QORQMVRep.h"
#include "format/QORReadWriteQmv.h"
#include "io/QORVizReadQMVDescriptor.h"
#include "iterators/QORVizIteratorVisitor.h"
#include "support/ReportCapture.h"
#include "support/TemporaryDirectory.h"

namespace {

// How many triangles a model has, and parts of each class.
class Content : QORVizIteratorVisitor {
 public:
  // Triangles are told by the visitor, parts by a walk of its own. VisitTriangle already reaches
  // this class, though it is called during construction, since the base is complete by then.
  explicit Content(QORRep& root) {
    VisitTriangles(1);
    Visit(root);
    Count(root);
  }
  // Compares numbers, not places: a part that was put back elsewhere in its bag makes no
  // difference.
  bool operator==(const Content& other) const { return _counts == other._counts; }
  std::string Tell() const {
    std::string text;
    for (const auto& [what, count] : _counts)
      text += (text.empty() ? "" : ", ") + std::to_string(count) + ' ' + what;
    return text;
  }

 private:
  void VisitTriangle(QORVizMeshIterator::QORVizMeshItem&) override { ++_counts["triangles"]; }
  // Only what has no list of children counts as a part. A bag adds nothing itself, even when it is
  // empty.
  void Count(QORRep& rep) {
    if (!rep.GetChildren())
      ++_counts[rep.IsA()];
    else
      for (QORRep* const child : *rep.GetChildren()) Count(*child);
  }

  std::map<std::string, int> _counts;
};

bool Save(QORRep& root, const std::string& path) {
  return QORWriteQmv(&root, path.c_str(), 7, nullptr, 0) == 0;
}

QORRep* Read(const std::string& path) {
  return QORReadQmv(path.c_str(), 7, QORQMVCompoundStorage);
}

// What a user does with the file, by one step for each call.
class Session {
 public:
  // The file must have a first child, so the caller checks for that before it makes a session.
  // File and directory are only referred to and must outlive it.
  Session(QORQMVRep& file, const TemporaryDirectory& directory)
      : _bag(static_cast<QOR3DBagRep&>(*(*file.GetChildren())[0])), _file(file), _directory(directory) {}

  // False when something fails.
  bool Do(const std::string& step) {
    // One part at most is out at a time; a second takeOut does nothing.
    if (step == "takeOut" && !_out && _bag.GetChildren()->Size() > 0) {
      _out = (*_bag.GetChildren())[0];
      // Taken before RemoveChild, which could otherwise drop the last reference. putBack releases
      // it only after the bag has the part again.
      _out->AddRef();
      _bag.RemoveChild(*_out);
    }
    if (step == "putBack" && _out) _bag.AddChild(*_out), _out->Release(), _out = nullptr;
    // The first file goes only when a saveAs has left a second one. A later save writes it anew.
    if (step == "removeFirst" && std::filesystem::exists(_directory.Path("second")))
      std::filesystem::remove(_directory.Path("first"));
    if (step == "save") return Save(_file, _directory.Path("first"));
    if (step == "saveAs") return Save(_file, _directory.Path("second"));
    // A step that doesn't apply now counts as done, so steps may come in any order. Only saving
    // can fail.
    return true;
  }

 private:
  QOR3DBagRep& _bag;
  QORQMVRep& _file;
  const TemporaryDirectory& _directory;
  QORRep* _out = nullptr;
};

const Question session("session", [](const Calls& calls) {
  Scene scene(calls);
  const TemporaryDirectory directory;
  const ReportCapture reports;
  const std::string path = directory.Path("first");
  if (!Save(scene.GetRoot(), path)) return Answer{"it can't be saved", {}};
  QORRep* const plain = Read(path);
  int status;
  auto* const file = static_cast<QORQMVRep*>(QORReadQMVRepSync(path.c_str(), status, QORQMVCompoundStorage));
  if (!plain || !file) return Answer{"it can't be opened", {}};
  // Counted before any step, as the measure for what is left at the end.
  const Content whole(*plain);
  plain->Destroy();
  if (file->GetChildren()->Size() == 0) return Answer();
  std::string story;
  Session session(*file, directory);
  for (const Call& call : calls) {
    Dice dice(call.number, call.plain);
    const std::string step = dice.One<const char*>("step", {{"none", ""},
                                                            {"save", "save"},
                                                            {"saveAs", "saveAs"},
                                                            {"takeOut", "takeOut"},
                                                            {"putBack", "putBack"},
                                                            {"removeFirst", "removeFirst"}});
    // Steps left out don't enter the story, which thus names just what was asked of the session.
    if (step.empty() || IsLeftOut("session", scene, {"step=" + step})) continue;
    story += ' ' + step;
    if (!session.Do(step)) return Answer{"it can't be saved again after" + story, {}};
  }
  // Whatever is still out has to return before the last save, or it would be missed in the count.
  // With nothing out this does nothing.
  session.Do("putBack");
  const std::string last = directory.Path("last");
  QORRep* const again = Save(*file, last) ? Read(last) : nullptr;
  if (!again) return Answer{"it can't be opened again after" + story, {}};
  const Content left(*again);
  // Both can go now, as the counts are kept in left and whole.
  for (QORRep* const each : {static_cast<QORRep*>(file), again}) each->Destroy();
  return left == whole ? Answer()
                       : Answer{left.Tell() + " are left of " + whole.Tell() + " after" + story, {}};
});

}  // namespace
