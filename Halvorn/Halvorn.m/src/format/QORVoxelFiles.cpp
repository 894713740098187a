/*
 * Reads the trees of cubes that a file keeps in a container beside its scene, and answers overlap
 * tests on them. The readers open the file, find that container and take trees from its stream
 * until the wanted number is reached or one is damaged. Extraction falls back on the scene when no
 * tree could be read. For a path that ends at a file rep, the test uses the tree that the rep has
 * for culling, placed by the matrices along the path.
 */
#include "format/QORVoxelFiles.h"

#include <memory>

#include "System/QORHolder.h"
#include "builders/QORVizGenerateVoxels.h"
#include "format/QORProtocolDmuStream.h"
#include "format/QORQMVContainer.h"
#include "format/QORQMVRep.h"
#include "format/QORQmvHeader.h"
#include "format/QORReadWriteQmv.h"
#include "geometry/QOR4x4Matrix.h"
#include "graph/QORRepPath.h"
#include "graph/QORSGHelper.h"
#include "reps/QORVizVoxelRep.h"
#include "stream/QmvCharges.h"

namespace {

constexpr int ReadingMode = 33;
constexpr float EdgeOfExtractedCubes = 10;

// Null for a file without voxels.
QORQMVContainer* FindVoxels(QORQMVContainer* file) {
  const QORQMVContainer* const applications =
      file ? file->GetChildContainer("Applicative Containers") : nullptr;
  QORQMVContainer* const voxels = applications ? applications->GetChildContainer("Voxels") : nullptr;
  return voxels && voxels->GetStreamer() ? voxels : nullptr;
}

// Null for one that is damaged.
QORVizVoxelRep* ReadRep(QORStreamer& streamer) {
  // The rep is created only when the streamer accepts the charge. If the stream turns out damaged,
  // the holder lets go of the half-read rep.
  QORHolder<QORVizVoxelRep> rep(streamer.Charge(QmvCharges::Rep) ? QORVizVoxelRep::CreateRep() : nullptr);
  if (rep) rep->UnStream(streamer);
  return streamer.IsCorrupted() ? nullptr : rep.release();
}

QORVizPtrList<QORVizVoxelRep> ReadReps(QORQMVContainer* file, int most) {
  QORVizPtrList<QORVizVoxelRep> reps;
  QORQMVContainer* const voxels = FindVoxels(file);
  if (!voxels) return reps;
  QORForceQmvLibraryLoading();
  QORStreamer& streamer = *voxels->GetStreamer();
  // Version 0 has a single tree and no count before it; reading a count there would eat the first
  // bytes of the tree.
  int count = 1;
  if (voxels->GetVersion() != 0) streamer.ReadInt(count);
  // The count sizes no allocation here, so a damaged one costs no more than the reads up to the
  // first failure.
  for (int i = 0; i < std::min(count, most); ++i) {
    QORVizVoxelRep* const rep = ReadRep(streamer);
    if (!rep) break;
    reps.AppendItem(rep);
  }
  return reps;
}

template <class Source>
QORVizVoxelRep* ReadVoxel(Source source, QORQmvHeader** header) {
  const std::unique_ptr<QORQMVContainer> file(GetMainQMVContainer(source, ReadingMode));
  if (file && header) {
    auto read = std::make_unique<QORQmvHeader>();
    // The caller's pointer stays untouched when the header can't be read, so it has to be set
    // beforehand.
    if (read->ReadFrom(*file)) *header = read.release();
  }
  return ReadReps(file.get(), 1)[0];
}

void AddFileReps(QORRep& rep, const QORRepPath& path, QORVizPtrList<QORRepPath>& found) {
  if (QORSysDynamicCast<QORQMVRep>(&rep)) {
    found.AppendItem(new QORRepPath(path));
    return;
  }
  const list<QORRep>* const children = rep.GetChildren();
  for (int i = 0; children && (*children)[i]; ++i) {
    // Each child gets its own copy of the path, so siblings don't end up in each other's. A rep
    // under two parents is found once for each.
    QORRepPath longer(path);
    longer.AddRep(*(*children)[i], 1);
    AddFileReps(*(*children)[i], longer, found);
  }
}

}  // namespace

QORVizVoxelRep* QORReadVoxel(const char* path, QORQmvHeader** header) {
  return ReadVoxel(path, header);
}

QORVizVoxelRep* QORReadVoxel(QORILockBytes2* store, QORQmvHeader** header) {
  return ReadVoxel(store, header);
}

QORVizPtrList<QORVizVoxelRep> QORReadVoxels(const char* path) {
  const std::unique_ptr<QORQMVContainer> file(GetMainQMVContainer(path, ReadingMode));
  return ReadReps(file.get(), INT32_MAX);
}

unsigned char* QORVizExtractVoxelTreeFromQMVFile(const char* path, unsigned& size) {
  size = 0;
  QORHolder<QORVizVoxelRep> rep(QORReadVoxel(path, nullptr));
  if (!rep) {
    QORRep* const scene = QORReadQmv(path, QORSettingQmv(7), QORQMVCompoundStorage);
    if (!scene) return nullptr;
    // The scene is needed until the cubes are made, and is destroyed right after, even when none
    // came out.
    rep.reset(QORVizGenerateVoxels(scene, EdgeOfExtractedCubes));
    scene->Destroy();
  }
  const QORVizOctree* const octree = rep && rep->GetVoxelGP() ? rep->GetVoxelGP()->GetOctree() : nullptr;
  unsigned char* const buffer = octree ? octree->BuildBuffer() : nullptr;
  if (buffer) size = octree->ComputeStreamSize();
  return buffer;
}

QORVizPtrList<QORRepPath> GetQMVReps(const QORRepPath& path) {
  QORVizPtrList<QORRepPath> found;
  if (QORRep* const last = path[path.Size() - 1]) AddFileReps(*last, path, found);
  return found;
}

int Intersect(const QORRepPath& path, const float* query, float tolerance) {
  auto* const last = QORSysDynamicCast<QORQMVRep>(path[path.Size() - 1]);
  const auto* const voxels = last ? QORSysDynamicCast<QORVizVoxelRep>(last->GetCullingRep()) : nullptr;
  if (!voxels) return -1;
  QOR4x4Matrix placement;
  // Goes from the start of the path down, with each deeper matrix on the left: a path of A, B and
  // C gives C * B * A.
  for (int i = 0; i < path.Size(); ++i)
    if (path[i]) placement = QORSGHelper::GetMatrix(*path[i]) * placement;
  return Intersect(voxels, query, tolerance, placement.IsIdentity() ? nullptr : &placement);
}

int Intersect(const QORVizVoxelRep* a, const QORVizVoxelRep* b, float tolerance, const QOR4x4Matrix* matrixA,
              const QOR4x4Matrix* matrixB) {
  return QORVizVoxelRep::Intersection(a, b, tolerance, matrixA, matrixB);
}

int Intersect(const QORVizVoxelRep* rep, const float* query, float tolerance, const QOR4x4Matrix* matrix) {
  return QORVizVoxelRep::Intersection(rep, query, tolerance, matrix);
}

void ComputeChildPosition(unsigned child, const float* center, float halfSize, float* childCenter,
                          float& childHalfSize) {
  QORVizOctree::ComputeChildPosition(child, center, halfSize, childCenter, childHalfSize);
}
