#pragma once

#include <atomic>
#include <vector>

#include "System/QORSysTypes.h"
#include "System/list.h"

class QOR3DEdgeGP;
class QOR3DFaceGP;
class QORViz3DFace;
class QORVizVertexBuffer;

// The faces of a body share one vertex buffer while it is only shown, and have one each while it is edited.
// These services go from one form to the other. They rewrite the indices, and leave it to the caller to give
// the faces their new buffers. What is in edition, stands in several reps or names vertices that aren't there
// makes them fail before they have changed anything. With `redraw` the host is asked for a new frame.

// A face with the edges that lie on its vertices. Nothing is counted.
struct QORVizEditModeList_ {
  QORViz3DFace* vizFace = nullptr;  // null: the entry is skipped
  QOR3DFaceGP* faceGP = nullptr;
  int level = 0;  // 0 a face of the body, else 1 + its level of detail
  QORVizPtrList<QOR3DEdgeGP> edges;
  QORVizVertexBuffer* vertexBuffer = nullptr;
};

// Each entry on this buffer gets a new one, with the vertices that it uses and a reference for the caller;
// null when the buffer has no vertices.
QOR_EXPORT HRESULT QORVizExplodeGeometry(const QORVizPtrList<QORVizEditModeList_>& entries,
                                         QORVizVertexBuffer* buffer, int redraw);
// Entries whose buffer serves other faces, too, get new ones, and the faces with them. Answers whether any
// did.
QOR_EXPORT bool QORVizLeaveSharedBuffers(std::vector<QORVizEditModeList_>& entries);
// Welds the buffers of the entries into one, which has a reference for the caller. The vertices of the
// coarsest level come first.
QOR_EXPORT HRESULT QORVizStripGeometry(const QORVizPtrList<QORVizEditModeList_>& entries,
                                       QORVizVertexBuffer*& buffer, int redraw);

// Over the life of the process: what was exploded, and what came out of welding.
QOR_EXPORT extern std::atomic<int32_t> QORInputNbVertices, QORInputNbNormals;
QOR_EXPORT extern std::atomic<int32_t> QOROutputNbVertices, QOROutputNbNormals;
