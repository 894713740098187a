/*
 * Answers questions about tessellated-geometry files: how fine they are, whether they suit the
 * session and whether their scene can be kept. Some functions walk through a scene that is there
 * already; others read a file first, ask the scene and destroy it again. QORVisGenerateQmv goes a
 * step further and writes what it has read into a new buffer. The comparison with the session
 * needs only a header, and no scene.
 */
#include "format/QORQmvServices.h"

#include <cmath>
#include <cstdlib>

#include "format/QORQmvHeader.h"
#include "format/QORReadWriteQmv.h"
#include "graph/QORSceneWalk.h"
#include "primitives/QOR3DLineGP.h"
#include "scenegraph/QORSceneGraphImpl.h"
#include "surfacic/QORSurfacicRep.h"

namespace {

// Ends the scene of a file that was only read to be asked.
float TakeSag(QORRep* root) {
  const float sag = QORVisGetSag(root);
  if (root) root->Destroy();
  return sag;
}

}  // namespace

float QORVisGetSag(QORRep* rep) {
  float sag = 0;
  QORVisitEachRepOnce(rep, [&sag](QORRep& next) {
    const auto* const body = QORSysDynamicCast<QORSurfacicRep>(&next);
    // Zero doubles as "nothing found yet": bodies with sags of 0, 0 and 0.2 are all visited, and
    // the walk ends at the third with 0.2.
    if (body && body->GeomSag() > 0) sag = body->GeomSag();
    return sag == 0;
  });
  return sag;
}

float QORVisGetSag(char* buffer, int size) {
  return TakeSag(QORReadQmv(buffer, size));
}

void QORVisGetSag(char** files, int count, float*& sags) {
  // Zeroed memory, so a file whose scene yields no sag needs no treatment of its own.
  sags = files && count > 0 ? static_cast<float*>(std::calloc(count, sizeof(float))) : nullptr;
  if (!sags) return;
  QORRep** const roots = QORReadQmv(files, count, {});
  // All the scenes are in memory together when this loop starts; each goes as soon as its sag is
  // known.
  for (int i = 0; roots && i < count; ++i) sags[i] = TakeSag(roots[i]);
  std::free(roots);
}

int QORVisGenerateQmv(char* in, int inSize, char*& out, int& outSize, QORSettingQmv setting) {
  QORSceneGraphImpl scene;  // keeps what the file says besides the reps
  // A file that can't be loaded leaves `out` and `outSize` as the caller had them.
  if (FAILED(scene.LoadFromQMV(in, inSize))) return QORQmvNoAccess;
  QORQMVSetting settings(QORQMVSetting::Usual);
  unsigned written;
  // The scene graph goes along, so that its extended data and annotations get into the new file.
  // The null before it stands for the header, which is then made from the session.
  const int status = QmvWriteMain(scene.GetRootRep(), QORQMVCompoundStorage, QORGetUsualQmvTarget(), out,
                                  written, settings, &setting, nullptr, &scene);
  // QmvWriteMain sets the size on failure too, and refuses more than 0x7FFFFFFF bytes, so the cast
  // keeps the value.
  outSize = static_cast<int>(written);
  return status;
}

HRESULT CompareQmvHeaderWithSession(QORQmvHeader* header, unsigned char mode) {
  constexpr int FirstComparable = 1101220, FirstWithWireSettings = 1101330;
  constexpr double SagTolerance = 1e-4f;
  if (!header || header->GetVersionNumber() < FirstComparable) return E_FAIL;
  QORQmvHeader session;
  if (FAILED(session.FillFromSession(header->GetVersionNumber(), mode != 0))) return E_FAIL;
  // A header of version 1101300 is not asked about these two, whatever it holds.
  if (header->GetVersionNumber() >= FirstWithWireSettings &&
      (session.GetWireGaps() != header->GetWireGaps() ||
       session.GetEdgeSmoothness() != header->GetEdgeSmoothness()))
    return E_FAIL;

  struct Settings {
    // Takes only what decides: the accuracy of curves and the first tessellation value are fetched
    // and dropped, so a difference in them doesn't make a file outdated.
    explicit Settings(const QORQmvHeader& header) {
      double curves;
      unsigned unused;
      header.Get3DSagInformations(mode3D, sag3D, curves);
      header.Get2DSagInformations(mode2D, sag2D);
      header.GetTessellationInformations(unused, optimizedMesh);
      header.GetAdaptiveQualityForTessellation(adaptiveQuality);
    }
    int mode3D, mode2D;
    double sag3D, sag2D;
    unsigned optimizedMesh, adaptiveQuality;
  };
  const Settings a(*header), b(session);
  // Sags of 0.2 and 0.20005 count as equal, 0.2 and 0.2002 don't. The adaptive quality is compared
  // as on or off, so 1 equals 2.
  const bool isEqual = a.mode3D == b.mode3D && a.mode2D == b.mode2D &&
                       std::abs(a.sag3D - b.sag3D) <= SagTolerance &&
                       std::abs(a.sag2D - b.sag2D) <= SagTolerance && a.optimizedMesh == b.optimizedMesh &&
                       !a.adaptiveQuality == !b.adaptiveQuality;
  return isEqual ? S_OK : E_FAIL;
}

unsigned ComputeCacheVersionFromQMV(QORRep& rep) {
  return QORVisitEachRepOnce(&rep, [](QORRep& next) {
    auto* const body = QORSysDynamicCast<QOR3DGeomRep>(&next);
    // Reps of other kinds have no say.
    if (!body) return true;
    if (body->GetZRWId() == 0) return false;
    for (const QORGeomType type : {QORBoundaryEdge, QORInternalSharpeEdge, QORInternalSmoothEdge}) {
      for (int i = 0; i < body->GeomNumberOfElt(type); ++i)
        if (QORSysDynamicCast<QOR3DLineGP>(body->GeomElt(type, i))) return false;
    }
    return true;
  });
}
