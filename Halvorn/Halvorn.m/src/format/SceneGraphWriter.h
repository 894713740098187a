#pragma once

#include <optional>
#include <unordered_map>
#include <vector>

#include "format/SceneGraphRecords.h"

class FullBodies;
class QORMetaClass;
class QORProtocolDmuStream;
class QORRep;
class QORVisActor;

// Writes a rep and all below it, see SceneGraphRecords.
class SceneGraphWriter {
 public:
  // Records go to the container from this streamer on.
  SceneGraphWriter(QORQMVContainer& container, QORStreamer& streamer, FullBodies& bodies);
  ~SceneGraphWriter();

  // False for a scene that no reader would take back.
  bool Write(QORRep& root);

 private:
  using Extent = SceneGraphRecords::Extent;
  struct Known {
    uint32_t number;
    Extent extent;
  };
  struct Form {
    unsigned char code = 0;
    QORProtocolDmuStream* extension = nullptr;
    bool isOfPrimitives = false;  // a custom rep stands for the class
    bool isOnDemand = false;
  };

  // Nothing when it fails.
  std::optional<Extent> Write(QORRep& rep, uint32_t depth, bool isLevel = false);
  bool WriteRecord(QORRep& rep, int childCount);
  // The rep itself, or what takes its place in the file.
  QORRep& GetSubstitute(QORRep& rep, int childCount);
  bool WriteActor(QORVisActor& actor, int childCount);
  bool WriteEmptyBag(QORRep& leftOut);
  Form& GetForm(const QORRep& rep);
  bool IsLeftOut(QORRep& rep) const;
  bool IsLeafWithoutForm(QORRep& rep);

  QORQMVContainer& _container;
  QORStreamer* _streamer;
  FullBodies& _bodies;
  int _streamCount = 1;
  uint32_t _recordCount = 0;
  std::unordered_map<const QORRep*, Known> _known;  // those with several parents
  std::unordered_map<const QORMetaClass*, Form> _forms;
  // They live to the end: the streamer knows what they hold by its address.
  std::vector<QORRep*> _substitutes;
};
