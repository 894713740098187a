#pragma once

#include "System/QORBaseUnknown.h"
#include "System/QORHolder.h"
#include "System/list.h"
#include "picking/QORPickPathList.h"

class QOR3DBagRep;
class QOR3DViewpoint;
class QOR4x4Matrix;
class QORMeasuredSurface;
class QORPickingRender;
class QORRep;
class QORSupport;

// Finds for each face of one scene the element of another scene that lies where the face does: two
// tessellations of one model, or a model and its simplified form. It may carry the colours over.
//   QORRepMapping mapping;
//   mapping.DoColorMapping(1);
//   mapping.DoMapping(colored, plain);
class QOR_EXPORT QORRepMapping : public QORBaseUnknown {
  QORDeclareClass;

  QORRepMapping();
  QORRepMapping(const QORRepMapping&) = delete;
  QORRepMapping& operator=(const QORRepMapping&) = delete;
  ~QORRepMapping() override;

  // The faces of the source get the colours of what they meet in the target. A colour shows where the source
  // has no colour index.
  HRESULT DoColorMapping(int on);
  // Of a custom rep, the first face that meets something counts.
  HRESULT DoMapping(QOR3DBagRep* target, QOR3DBagRep* source);
  // Four lists of one length: the reps that were met with their sub-elements, and the reps of the source with
  // the indices of the faces. -1 stands for a whole rep. They stay the mapping's, until its next run.
  HRESULT GetMapping(const list<QORRep>** targetReps, const list<int>** targetSubElements,
                     const list<QORRep>** sourceReps, const list<int>** sourceIndices) const;

 private:
  static constexpr int WholeRep = -1;

  // A face of the source.
  struct Element {
    QORRep& rep;
    int index;
    const QOR4x4Matrix& placement;
    float depth;  // how far the target may lie from it
  };

  void Clear();
  void Walk(QORRep& bag, const QOR4x4Matrix& placement);
  void MapRep(QORRep& rep, const QOR4x4Matrix& placement);
  bool Map(const Element& element, const QORMeasuredSurface& surface);
  bool LookAt(const QORMeasuredSurface& surface, const QOR4x4Matrix& placement, float depth);
  void CopyColor(QORRep& hit, int subElement, const Element& element) const;

  const QORHolder<QOR3DViewpoint> _viewpoint;
  const QORHolder<QORSupport> _support;
  QORPickPathList _hits;
  std::unique_ptr<QORPickingRender> _render;
  list<QORViewpoint> _viewpoints;
  list<QORRep> _targetReps, _sourceReps;
  list<int> _targetSubElements, _sourceIndices;
  bool _copiesColors = false;
};
