#pragma once

#include "System/QORCallbackManager.h"

class QORRep;
class QORVizVertexBuffer;

enum class RepEvent : int {
  QORRepDeleted,
  QORSurfacicRepDeleted,
  QOR3DBagRepDeleted,
  QOR3DCurvedPipeRepDeleted,
  QOR3DCurveRepDeleted,
  QOR3DCylinderRepDeleted,
  QOR3DLodRepDeleted,
  QOR3DLodBagRepDeleted,
  QOR3DCustomRepDeleted,
  QOR3DLineRepDeleted,
  QOR3DPlanRepDeleted,
  QOR3DPointRepDeleted,
  QORMonoWireRepDeleted,
  QORVizMonoWireRepDeleted,
  QORVizUV3DRepDeleted,
  QORVizVertexBufferRepDeleted,
  QORVizVertexBufferDeleted,
  QORSurfacicRepModified,
};

// Applications that keep data about reps subscribe here to hear of their end, by a QORRepEvent on the thread
// that destroys them. Handlers must not throw, as destructors call them. Some events come within a frame, or
// while a linked file is read: a handler must not wait for a thread that works with scenes.
// DeactivateQORRepCallbacks=1 in the environment silences it.
class QOR_EXPORT QORRepCallbackManager : public QORCallbackManager {
  QORDeclareClass;

  static QORRepCallbackManager* GetQORRepCallbackManager();

  // E_FAIL for null, and when the callbacks are off.
  HRESULT DispatchQORRepCallbacks(RepEvent kind, QORRep* rep);
  HRESULT DispatchQORVizVertexBufferCallbacks(RepEvent kind, QORVizVertexBuffer* buffer);

  // The events, one for each kind. The first one is for classes of a host's own: the library never sends it.
  // Derived classes send that of their base. Others have none, such as canonical reps: keep a QORRep_WR.
  static const char* VISU_MANAGER_REP_DELETED();
  static const char* VISU_MANAGER_SURFACIC_REP_DELETED();
  static const char* VISU_MANAGER_3DBAG_REP_DELETED();
  static const char* VISU_MANAGER_3DCURVEDPIPE_REP_DELETED();
  static const char* VISU_MANAGER_3DCURVE_REP_DELETED();
  static const char* VISU_MANAGER_3DCYLINDER_REP_DELETED();
  static const char* VISU_MANAGER_3DLOD_REP_DELETED();
  static const char* VISU_MANAGER_3DLODBAG_REP_DELETED();
  static const char* VISU_MANAGER_3DCUSTOM_REP_DELETED();
  static const char* VISU_MANAGER_3DLINE_REP_DELETED();
  static const char* VISU_MANAGER_3DPLAN_REP_DELETED();
  static const char* VISU_MANAGER_3DPOINT_REP_DELETED();
  static const char* VISU_MANAGER_MONOWIRE_REP_DELETED();
  static const char* VISU_MANAGER_VIZMONOWIRE_REP_DELETED();
  static const char* VISU_MANAGER_VIZUV3D_REP_DELETED();
  static const char* VISU_MANAGER_VIZVERTEXBUFFER_REP_DELETED();
  static const char* VISU_MANAGER_VIZVERTEXBUFFER_DELETED();
  static const char* VISU_MANAGER_SURFACIC_REP_MODIFIED();

 private:
  QORRepCallbackManager() = default;

  HRESULT Dispatch(RepEvent kind, auto* object);
};
