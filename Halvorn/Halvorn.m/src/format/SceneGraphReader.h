#pragma once

#include <atomic>
#include <deque>
#include <exception>
#include <optional>
#include <span>
#include <vector>

#include "format/SceneGraphRecords.h"
#include "serialization/QORCompSerializationContext.h"

class QORProtocolDmuStream;
class QORRep;

// Reads what SceneGraphWriter wrote, in three steps: one thread finds the records, several read them, and one
// puts the reps together.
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
    int stream;
    const QORProtocolDmuStream* form;
    QORRep* rep;
    std::optional<SceneGraphRecords::Extent> extent;  // none as long as children are missing
  };
  // A node of the tree, in which a record may stand several times. The first time its children follow.
  struct Place {
    uint32_t record, childCount;
  };

  bool FindRecords();
  // Fills the place; false when there is no valid record.
  bool FindRecord(QORStreamer& streamer, Place& place);
  const QORProtocolDmuStream* GetForm(unsigned char code);

  void ReadRecords();
  // Records that need nothing of each other.
  void ReadStage(std::span<const uint32_t> records);
  // As one of several threads, which take so many records at once.
  void ReadSome(std::span<const uint32_t> records, std::atomic<size_t>& next, size_t atOnce);
  void ReadRecord(QORStreamer& streamer, Record& record);

  bool Link();
  void Discard();

  QORQMVContainer& _container;
  const Composites _composites;
  std::vector<QORStreamer*> _streams;
  std::deque<QORStreamer> _further;  // all but the first of them
  const int _maxThreads;
  const QORProtocolDmuStream* _forms[256] = {};
  std::vector<Record> _records;
  std::vector<Place> _places;
  std::atomic<bool> _isDamaged{false};
  std::exception_ptr _error;  // the first one; set by the thread that makes _hasError true
  std::atomic<bool> _hasError{false};
};
