/*
 * Makes new line primitives out of font symbols and of elliptic arcs, and hands them out through a
 * reference. An arc goes through GetPolylineFromEllipse first; the line it yields counts as
 * tessellated, so Apply2DLineType then bends the symbols along it.
 */
#include "twod/Vis2DLineTypeServices.h"

#include "culling/Vis2DLineTypeCaptureRender.h"
#include "twod/QOR2DArcEllipseGP.h"
#include "twod/QOR2DLineGP.h"
#include "twod/Vis2DLineTypeApplier.h"

HRESULT Vis2DLineTypeServices::Apply2DLineType(const QOR2DLineGP& line, const char16_t& code,
                                               const float& glyphHeight, QORFont* font, QOR2DLineGP*& out,
                                               float accuracy) {
  // A height that is NaN fails the comparison as well and gives null.
  out = font && glyphHeight > 0 ? Vis2DLineTypeApplier(code, glyphHeight, *font, accuracy).Apply(line)
                                : nullptr;
  return out ? S_OK : E_FAIL;
}

HRESULT Vis2DLineTypeServices::GetPolylineFromEllipse(const QOR2DArcEllipseGP* arc, QOR2DLineGP*& out,
                                                      float accuracy) {
  std::vector<QORMathPoint2Df> points;
  QORMathVector2Df tangents[2];
  // On failure out keeps its old value, so callers go by the result.
  if (!arc || FAILED(arc->Tessellate(accuracy, points, tangents))) return E_FAIL;
  out = new QOR2DLineGeometryGP(&points[0].x, static_cast<int>(points.size()), &tangents[0].x, QORCopyPoints,
                                QORLineOpen);
  out->SetTessStatus(TessDone);
  return S_OK;
}

void Vis2DLineTypeServices::DrawLineWithCaptureRender(QORSupport& support) {
  Vis2DLineTypeCaptureRender::CaptureOnce(support);
}
