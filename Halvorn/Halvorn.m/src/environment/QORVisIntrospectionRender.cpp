/*
 * Draws a viewpoint's representations through the bounding box render it derives from, then puts
 * the resulting bounds into a data object. The constructor turns the flags into one constraint and
 * a choice of elements, which rule the whole measurement. Measure has to come before UpdateData,
 * which only copies out what has been gathered.
 */
#include "environment/QORVisIntrospectionRender.h"

#include "Math/QORMathTransformation.h"
#include "reps/Vis3DNodeGroupRep.h"
#include "viewpoint/QORViewpoint.h"

namespace {

using Render = QORVisIntrospectionRender;

// The order of the table decides: flags 9, Box with LowestZ, give BoxOnly.
Render::BoundConstraint ChooseConstraint(int flags) {
  constexpr std::pair<Render::Flag, Render::BoundConstraint> choices[] = {
      {Render::BoxOf3DElements, Render::BoxAndBox3D},
      {Render::Box, Render::BoxOnly},
      {Render::LowestZ, Render::MinAlongZ},
      {Render::LowestY, Render::MinAlongY},
      {Render::LowestX, Render::MinAlongX}};
  for (const auto& [flag, constraint] : choices) {
    if (flags & flag) return constraint;
  }
  return Render::NoBound;
}

}  // namespace

Render::QORVisIntrospectionRender(const QORSupport& support, int flags)
    : QOR3DBoundingBoxRender(support, QORMathTransformation(), ChooseConstraint(flags), true),
      _data(QORHandler<QORVisIntrospectionData>::Adopt(QORVisIntrospectionData::Create())) {
  if (flags & NoCompiledReps) SetIgnoreCompiledRep(1);
  for (const int property : {Highlight, Prehighlight, Furtive, Dialog}) Disable(property, true);
  // Holds for flags 2 and 6. With flags 3 the full box is wanted too, and that one needs the
  // markers and lines.
  if ((flags & ~NoCompiledReps) == BoxOf3DElements) {
    DisableMarkerElements();
    DisableLineicElements();
    DisableDynamicElements();
  }
}

// Without the camera.
void Render::Measure(QORViewpoint& viewpoint) {
  _showSpace = viewpoint.IsShowSpace();
  DrawRepList(viewpoint.GetRepList());
}

int Render::DrawRepresentation(QORRep& rep, int mode, void*& data) {
  QOR3DBoundingBoxRender::DrawRepresentation(rep, mode, data);
  auto* const group = QORSysDynamicCast<Vis3DNodeGroupRep>(&rep);
  if (!group || !group->HasFixedSize()) return 1;
  const QOR3DBoundingSphere& bounds = group->GetBoundsFor(*this);
  // The group counts as one point, its centre, since its extent would change with the camera. One
  // without volume adds nothing.
  if (bounds.HasVolume()) ImmediateDraw3DMarker(&bounds.GetCenter().x, 1, {});
  return 0;
}

int Render::EndDrawRepresentation(QORRep& rep, void*& data) {
  QOR3DBoundingBoxRender::EndDrawRepresentation(rep, data);
  return 1;
}

QORVisIntrospectionData* Render::UpdateData() {
  QORMathPoint min, max;
  QORMathPointf min3D, max3D;
  const BoundConstraint constraint = GetConstraint();
  if (constraint == BoxAndBox3D || constraint == BoxOnly) GetBoundingBox(min, max);
  if (constraint == BoxAndBox3D) GetBoundingBox3D(min3D, max3D);
  // Nothing was measured apart here, so this box includes lines and markers.
  if (constraint == BoxOnly) min3D = QORMathPointf(min), max3D = QORMathPointf(max);
  // Relies on the three constraints being consecutive: MinAlongY fills min[1], and the rest stays
  // as constructed.
  if (constraint >= MinAlongX && constraint <= MinAlongZ)
    GetBoundingBoxMinAlongAxis(min[constraint - MinAlongX]);
  _data->SetBB(min, max);
  _data->SetBBOf3DElements(min3D, max3D);
  return _data;
}
