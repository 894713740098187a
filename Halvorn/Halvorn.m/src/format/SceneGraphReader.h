#pragma once

#include <atomic>
#include <deque>
#include <exception>
#include <mutex>
#include <span>
#include <vector>

#include "System/QORLargePages.h"
#include "format/SceneGraphRecords.h"
#include "serialization/QORCompSerializationContext.h"

class QOR3DRep;
class QORProtocolDmuStream;
class QORRep;

// Reads what SceneGraphWriter wrote, in three steps: one thread finds the records, several read them, and
// then the reps are put together: branches that share nothing on several threads, the rest on one.
class SceneGraphReader {
 public:
  using Composites = QORCompositeTPtr<QORCompSerializationContext>;

  // The streamer stands before the first record. The composites of the reps were read already; null when the
  // file has none.
  SceneGraphReader(QORQMVContainer& container, QORStreamer& streamer, Composites composites, int maxThreads);
  ~SceneGraphReader();

  // With the reference of its creation; null when anything is damaged.
  QORRep* Read();

 private:
  struct Record {
    QORStreamer::Part part;
    SceneGraphRecords::Extent extent;
    uint16_t stream;
    unsigned char code;
    bool isOpen;  // children are missing
    QORRep* rep;
  };
  // A node of the tree, in which a record may stand several times. The first time its children follow.
  struct Place {
    uint32_t record, childCount;
  };
  // The places of a bag and of all below it, none of which names a rep that stands before.
  struct Branch {
    uint32_t begin, end;
  };

  bool FindRecords();
  // Fills the place; false when there is no valid record.
  bool FindRecord(QORStreamer& streamer, Place& place);
  bool HasForm(unsigned char code);
  // Takes the place of those within it.
  void AddBranch(const Branch& branch);

  // Calls `work` on several threads, which share so many tasks; throws what the first of them threw.
  class Turns;
  void RunInTurns(size_t count, size_t worthyThreads, auto&& work);

  void ReadRecords();
  // Records that need nothing of each other.
  void ReadStage(std::span<const uint32_t> records);
  void ReadSome(std::span<const uint32_t> records, Turns& turns);
  void ReadRecord(QORStreamer& streamer, Record& record);

  struct OpenBag;
  void Link();
  void FetchBranch(size_t branch, bool withChild) const;
  // Puts the rep of one place into its bag, or opens it as one.
  void Link(const Place& place, std::vector<OpenBag>& open);
  void LinkLevels();
  void CutSharedReps();
  void Discard();

  QORQMVContainer& _container;
  const Composites _composites;
  std::vector<QORStreamer*> _streams;
  std::deque<QORStreamer> _further;  // all but the first of them
  const int _maxThreads;
  const QORProtocolDmuStream* _forms[256] = {};
  QORLargeVector<Record> _records;
  QORLargeVector<Place> _places;
  QORLargeVector<Branch> _branches;
  // Levels of detail have no parents, by which a damaged scene is taken apart: they get into their places
  // last.
  struct Level {
    QORRep* rep;
    QOR3DRep** place;
    QORRep* holder;
  };
  std::vector<Level> _levels;
  std::vector<QORRep*> _unmeasuredHolders;  // of levels; files don't have their bounds
  std::mutex _levelsMutex;
  std::atomic<size_t> _levelCount{0};  // that the records announce
  std::atomic<bool> _isDamaged{false};
  std::exception_ptr _error;  // the first one; set by the thread that makes _hasError true
  std::atomic<bool> _hasError{false};
};
