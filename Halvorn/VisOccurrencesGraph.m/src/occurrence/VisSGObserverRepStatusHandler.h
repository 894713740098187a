#pragma once

#include "System/QORExport.h"

class QORRep;

// Decides what an observer makes of each rep.
class QOR_EXPORT VisSGObserverRepStatusHandler {
 public:
  enum Status : int {
    NotObserved = 0,  // left to the renders
    InnerNode = 1,
    TerminalNode = 2  // drawn as a unit, with all below it
  };

  virtual ~VisSGObserverRepStatusHandler() = default;
  virtual VisSGObserverRepStatusHandler* Duplicate() const = 0;
  virtual Status GetStatus(QORRep& rep, bool& fullyCompiled) = 0;
  virtual bool IsRaytracing() const { return false; }
};

// Goes by the rep's class and asks its drawable. With another IsAuthorizedAsLeaf it also takes custom reps;
// who wants lights, and hear of all their edits, answers TerminalNode for them.
class QOR_EXPORT VisSGObserverDefaultRepStatusHandler : public VisSGObserverRepStatusHandler {
 public:
  VisSGObserverRepStatusHandler* Duplicate() const override {
    return new VisSGObserverDefaultRepStatusHandler;
  }
  Status GetStatus(QORRep& rep, bool& fullyCompiled) override;
  virtual bool IsAuthorizedAsLeaf(QORRep& rep);
  virtual bool IsAuthorizedAsNode(QORRep& rep) { return IsInNodeWhitelist(rep); }

  static bool IsInLeafWhitelist(const QORRep& rep);
  static bool IsInNodeWhitelist(const QORRep& rep);
};
