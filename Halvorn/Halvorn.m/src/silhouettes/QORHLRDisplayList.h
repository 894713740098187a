#pragma once

#include <memory>
#include <span>
#include <vector>

#include "System/QORHandler.h"
#include "filters/QORVisHLRClippingVolume.h"
#include "geometry/QOR4x4Matrix.h"
#include "graph/QORGraphicAttributeSet.h"

class QORModelIdentificator;
class QORRep;

// What a computation of hidden lines reads: the leaves that are seen, each with its place, its look and the
// volumes that cut it. Reps and identifiers stay the scene's. Indices count from 0.
class QOR_EXPORT QORHLRDisplayList {
 public:
  QORHLRDisplayList();
  QORHLRDisplayList(const QORHLRDisplayList&) = default;
  QORHLRDisplayList& operator=(const QORHLRDisplayList&) = default;
  virtual ~QORHLRDisplayList();

  // Volumes cut what is added until they are popped, the last one first. One that a rep lies outside of keeps
  // it out of the list.
  void PushClippingVolume(QORVisHLRClippingVolume* volume);
  void PopClippingVolume();
  bool IsClipping() const { return !_current.empty(); }

  // The mode has the bits of QORInheritanceBit for the colour, the thickness and the line type, as far as
  // they are imposed.
  void AddInstance(QORRep* rep, const QOR4x4Matrix& position, const QORGraphicAttributeSet& attributes,
                   unsigned gasMode, const QORModelIdentificator* modelId, unsigned viewNumber);
  void RemoveInstance(unsigned index);
  void Clear();

  int NbInstances() const { return static_cast<int>(_instances.size()); }
  // Views of a layout are numbered from 1; what lies in none has the number 0.
  unsigned GetNbViews() const;

  QORRep* GetInstanceRep(unsigned index) const { return _instances[index].rep; }
  const QOR4x4Matrix& GetInstancePosition(unsigned index) const { return _instances[index].position; }
  const QORGraphicAttributeSet& GetInstanceAttribute(unsigned index) const {
    return _instances[index].attributes;
  }
  // Null for none.
  const QORModelIdentificator* GetInstanceModelId(unsigned index) const { return _instances[index].modelId; }
  // Those that may cut a part of the rep away.
  std::span<const QORHandler<QORVisHLRClippingVolume>> GetInstanceClippingVolume(unsigned index) const {
    return _instances[index].volumes;
  }
  unsigned GetInstanceGasInheritanceMode(unsigned index) const { return _instances[index].gasMode; }
  unsigned GetInstanceViewNumber(unsigned index) const { return _instances[index].viewNumber; }
  // What a computation made of the rep to stand for what is left of it. The list destroys it.
  QORRep* GetInstanceClippedRep(unsigned index) const { return _instances[index].clippedRep.get(); }
  void SetInstanceClippedRep(unsigned index, QORRep* rep);

 private:
  struct Instance {
    QORRep* rep;
    QOR4x4Matrix position;
    QORGraphicAttributeSet attributes;
    const QORModelIdentificator* modelId;
    unsigned gasMode;
    unsigned viewNumber;
    std::vector<QORHandler<QORVisHLRClippingVolume>> volumes;
    std::shared_ptr<QORRep> clippedRep;
  };

  std::vector<Instance> _instances;
  std::vector<QORHandler<QORVisHLRClippingVolume>> _current;  // the innermost is the last
};
