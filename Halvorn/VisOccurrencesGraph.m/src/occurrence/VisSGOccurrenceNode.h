#pragma once

#include <cstdint>

class QORRep;

// A rep at the end of one path from an observer's root: a rep with two parents occurs twice. The flags tell
// renders what they may leave to the observer.
class VisSGOccurrenceNode {
 public:
  enum Flag : uint64_t {
    // A hidden or a shown rep below this one is not represented by the observer.
    UnobservedNoShowInHierarchy = 1 << 0,
    UnobservedShowInHierarchy = 1 << 1,
    Observable = 1 << 4,
    // An annotation shows this occurrence, or one below it.
    AFForceShow = 1 << 5,
    AFForceShowInHierarchy = 1 << 6,
    MissingChildInOccurrenceGraph = uint64_t{1} << 45
  };

  explicit VisSGOccurrenceNode(QORRep* rep) : _rep(rep) {}
  virtual ~VisSGOccurrenceNode() = default;

  QORRep* GetSGNode() const { return _rep; }
  // Any of them.
  bool Has(uint64_t flags) const { return _flags & flags; }
  void Set(uint64_t flags, bool on) { _flags = on ? _flags | flags : _flags & ~flags; }
  bool IsObservable() const { return Has(Observable); }

 private:
  uint64_t _flags = 0;
  QORRep* _rep;
};
