#pragma once

#include "System/QORSysTypes.h"
#include "geometry/QOR2DBoundingBox.h"
#include "geometry/QOR3DBoundingSphere.h"

class QOR2DRep;
class QOR3DBoundingGP;
class QOR3DRep;
class QORRep;
class QORSupport;
class QORViewer;
class QORVizViewer;

// Questions about a scene for applications that have no viewer at hand.

// What makes a rep not count, as bits. Null and hidden reps never do.
enum QORRepRefusal : int {
  QORRefuseWithoutRadius = 2,
  QORRefuseEmpty = 4,
  QORRefuseInfinite = 8,
  QORRefuseCompass = 16,
  QORRefuseReferent = 32
};
QOR_EXPORT int IsRepValid(QORRep* rep, int refusals);
// Around what counts in the rep and below it; empty when nothing does. A shared rep is measured once.
QOR_EXPORT QOR3DBoundingSphere GetBoundingSphere(QOR3DRep* rep, int refusals);
QOR_EXPORT QOR2DBoundingBox QORGet2DBoundingBox(QOR2DRep* rep, int refusals);
// The box of what the support would show of the rep.
QOR_EXPORT HRESULT ComputeBoundingBoxFromRep(QORSupport& support, QORRep& rep, QORMathPointf& min,
                                             QORMathPointf& max);

// Of a filter bag; E_FAIL for others.
QOR_EXPORT HRESULT QORVisGetLayerFilter(const QORRep* rep, unsigned char filter[]);
// Hides or shows all bags of this semantic type in the scene. It answers 0.
QOR_EXPORT HRESULT QORVisSetSemanticFilter(QORRep* rep, unsigned char type, unsigned filtered);

// The number of differences: one for other numbers of triangles, strips or fans, and one for each corner that
// lies elsewhere than that at the same place of the other face. -1 without two faces.
QOR_EXPORT int Compare2Faces(QOR3DBoundingGP* a, QOR3DBoundingGP* b);

// The way from an application's viewer to that of the visualization, which the application registers.
QOR_EXPORT int QORVizSetViewerAccessFunc(QORVizViewer* (*hook)(QORViewer*));
QOR_EXPORT QORVizViewer* QORVizGetVizViewer(QORViewer* viewer);

// Between Latin-1 and UTF-16: the high byte is cut off. Both answer an array from new[].
QOR_EXPORT char16_t* ConvertCharPtrToUnicode(const char* text);
QOR_EXPORT char* ConvertUnicodeToCharPtr(const char16_t* text);
