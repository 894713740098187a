/*
 * Gathers the face hits of a surfacic rep while it is drawn and turns them into volume paths at
 * the end of its visit. AddPickPath copies the face paths, AddVolumes ranks them and matches them
 * with the face lists of the volumes, and the copies are then emptied for the next rep.
 */
#include "picking/QORPickingVolumeRender.h"

#include <algorithm>
#include <unordered_map>

#include "System/QORHolder.h"
#include "primitives/QOR3DFaceGP.h"
#include "primitives/QOR3DVolumeGP.h"
#include "surfacic/QORSurfacicRep.h"

QORImplementClass(QORPickingVolumeRender, QORPickingRender);

int QORPickingVolumeRender::DrawRepresentation(QORRep& rep, int mode, void*& data) {
  if (rep.GetMetaObject()->IsAKindOf(QORSurfacicRep::MetaObject()))
    _hasVolumes = static_cast<QORSurfacicRep&>(rep).GeomNumberOfElt(QORVolumeElement) > 0;
  return QORPickingRender::DrawRepresentation(rep, mode, data);
}

void QORPickingVolumeRender::AddPickPath() {
  // Recording puts another object in _current_path, so a changed pointer tells that the hit was
  // taken. The old path is held to stay readable for the copy.
  const QORHolder<QORPickPath> path = QORHold(_current_path);
  QORPickingRender::AddPickPath();
  const bool isRecorded = _current_path != path.get();
  if (!_hasVolumes || !isRecorded || !path->HasSubElement() || path->GetDimension() != 2 ||
      _faceHits.GetPathCount() >= _faceHits.GetMaxPickLimit())
    return;
  _faceHits += new QORPickPath(*path);
}

int QORPickingVolumeRender::EndDrawRepresentation(QORRep& rep, void*& data) {
  // The flag is cleared first, so that the volume paths AddVolumes records are not copied into
  // _faceHits in turn.
  if (std::exchange(_hasVolumes, false)) AddVolumes(static_cast<QORSurfacicRep&>(rep));
  _faceHits.Reset();
  return QORPickingRender::EndDrawRepresentation(rep, data);
}

void QORPickingVolumeRender::AddVolumes(QORSurfacicRep& rep) {
  _faceHits.SortGraphicAttributeSet(QORPickNearest);
  const list<QORPickPath>& hits = _faceHits.GetPickPathList();
  std::unordered_map<const QOR3DFaceGP*, int> ranks;
  for (int i = 0; i < hits.Size(); ++i)
    if (const QOR3DFaceGP* const face = rep.GeomFace(hits[i]->GetCurrentSubElement()))
      ranks.try_emplace(face, i);
  if (ranks.empty()) return;

  for (int i = 0; i < rep.GeomNumberOfElt(QORVolumeElement); ++i) {
    QORGraphicPrimitive* const gp = rep.GeomElt(QORVolumeElement, i);
    if (!gp || !gp->GetMetaObject()->IsAKindOf(QOR3DVolumeGP::MetaObject())) continue;
    // With hit faces of ranks 4 and 1 the volume takes after hits[1]; a best still at hits.Size()
    // means no face was hit.
    int best = hits.Size();
    for (const QOR3DFaceGP* const face : static_cast<const QOR3DVolumeGP*>(gp)->GetFaceList())
      if (const auto found = ranks.find(face); found != ranks.end()) best = std::min(best, found->second);
    if (best == hits.Size()) continue;
    *_current_path = *hits[best];
    SetCurrentPath(rep.GetGeomIndex(gp));
    _current_path->SetDimension(3);
    AddPickPath();
  }
}
