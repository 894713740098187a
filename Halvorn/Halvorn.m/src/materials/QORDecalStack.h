#pragma once

#include <map>
#include <vector>

#include "geometry/QOR4x4Matrix.h"

class QORDecalProjector;
class VisMaterialApplication;

// The decals that a traversal is under. A node places projectors with its matrix (InstantiateDecal), applies
// decals that were placed above it, or a material that hides all decals of higher layers. Then it calls
// CommitOperation, and PopOperation when it is left, unless that answered false. The visitor hears only of
// differences.
//
// Nothing is counted: whoever records an operation keeps projector and application until the pop.
class QOR_EXPORT QORDecalStack {
 public:
  class Visitor {
   public:
    virtual void PushDecal(const QORDecalProjector* projector, VisMaterialApplication* application,
                           const QOR4x4Matrix& matrix, const float* placement, void* userData) = 0;
    virtual void PopDecal(const QORDecalProjector* projector) = 0;

   protected:
    ~Visitor() = default;
  };

  QORDecalStack() : _levels(1) {}

  void InstantiateDecal(const QORDecalProjector* projector, VisMaterialApplication* application,
                        const QOR4x4Matrix& matrix, const float (&unused)[4], void* userData);
  // The placement is offset u, offset v, rotation, scale.
  void ApplyDecal(const QORDecalProjector* projector, uint32_t layer, const float (&placement)[4]);
  void ApplyMaterial(uint32_t layer);
  bool CommitOperation(Visitor& visitor);
  void PopOperation(Visitor& visitor);
  // Whether the traversal is below no node that recorded anything.
  bool IsOutside() const { return _levels.size() <= 1; }

 private:
  enum Kind { Instantiated, DecalApplied, MaterialApplied };
  struct Operation {
    const QORDecalProjector* projector;
    uint32_t m_InsertionPos;
    Kind kind;
  };
  // Without a projector the entry is a material, which hides what comes behind it.
  struct Entry {
    const QORDecalProjector* projector;
    float placement[4];
    uint32_t layer;
  };
  struct Instance {
    QOR4x4Matrix matrix;
    VisMaterialApplication* application;
    void* userData;
  };

  void Insert(size_t position, const Entry& entry, Kind kind);
  void Undo(const Operation& operation);
  void Tell(Visitor& visitor);

  std::vector<std::vector<Operation>> _levels;  // the last one takes those of the current node
  std::vector<Entry> m_PreviousStack;           // what the visitor knows
  std::vector<Entry> m_CurrentStack;            // by rising layer, decals before materials
  std::map<const QORDecalProjector*, Instance> m_DecalMap;
};
