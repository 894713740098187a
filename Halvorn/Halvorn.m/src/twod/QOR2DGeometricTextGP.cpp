#include "twod/QOR2DGeometricTextGP.h"

#include "System/QORGetEnv.h"
#include "System/QORRecord.h"
#include "fonts/QORFont.h"

unsigned QOR2DGeometricTextGP::GetTextVersion() {
  static const unsigned version = [] {
    constexpr char key[] = "QOR2DGeometricTextVersion";
    int level = QORGetEnv("DisableVisLatestTextVersion")
                    ? 0
                    : static_cast<int>(QORFont::sGetVisuFontCurrentVersion());
    if (QORRecord* const record = QORRecord::GetMain()) {
      if (record->IsCapture()) record->SetSoftwareRecordLevel(key, level);
      if (record->IsReplay()) record->GetSoftwareRecordLevel(key, level);
    }
    return static_cast<unsigned>(level);
  }();
  return version;
}

void QOR2DGeometricTextGP::sComputeBoundingBox(QOR2DGeomTextAttributeSet& attributes,
                                               QOR2DGeomTextBoundingBox& box, float* corners) {
  if (!corners) return;
  using Attributes = QOR2DGeomTextAttributeSet;
  const QORMathVector2Df baseline(std::cos(box.baselineAngle), std::sin(box.baselineAngle));
  const QORMathVector2Df up(std::cos(box.upAngle), std::sin(box.upAngle));
  const QORMathVector2Df normal(-baseline.y, baseline.x);
  QORMathPoint2Df start = box.boxOrigin;
  QORMathVector2Df along = baseline * box.length, across = normal * box.thickness;
  switch (attributes.textPath) {
    case Attributes::Down:
      start += along * 0.5f;
      across = along * -1;
      along = up * -box.thickness;
      break;
    case Attributes::Left:
      start += up * box.bottom;
      along = along * -1;
      across = up * box.thickness;
      break;
    case Attributes::Up:
      start += up * box.bottom - along * 0.5f;
      across = along;
      along = up * box.thickness;
      break;
    default:
      start += normal * box.bottom;
  }
  const QORMathPoint2Df points[] = {start, start + along, start + along + across, start + across};
  for (const QORMathPoint2Df& point : points) *corners++ = point.x, *corners++ = point.y;
}
