/*
 * Finds the primitive of a stored sub-element once its rep is loaded. GetGraphicalObject loads the
 * rep, and PickAgain draws it through the copied viewpoint with a small pick window around the
 * stored intersection. The index may change there, so this comes before the base class looks up
 * the primitive.
 */
#include "picking/QORSmartLoadingModelForSubElement.h"

#include <algorithm>

#include "System/QORHolder.h"
#include "picking/QORPickPathList.h"
#include "picking/QORPickingRender.h"
#include "reps/QOR3DBagRep.h"
#include "support/QORSupport.h"
#include "viewpoint/QOR3DViewpoint.h"

QORImplementClass(QORSmartLoadingModelForSubElement, QORLightModelForSubElement);

void QORSmartLoadingModelForSubElement::Set3DViewpoint(QOR3DViewpoint* viewpoint) {
  // PickAgain adds a bag to the viewpoint, which the copy keeps away from the caller's.
  if (viewpoint) _viewpoint = QORHandler<QOR3DViewpoint>::Adopt(new QOR3DViewpoint(*viewpoint));
}

QORGraphicPrimitive* QORSmartLoadingModelForSubElement::GetGraphicalObject() {
  if (!HasRepWeakRef()) return nullptr;
  if (!_isResolved) {
    QORRep* const rep = LoadRep();
    if (rep && _viewpoint && GetIndex() >= 0) PickAgain(*rep);
    _viewpoint = nullptr;
  }
  return QORLightModelForSubElement::GetGraphicalObject();
}

void QORSmartLoadingModelForSubElement::PickAgain(QORRep& rep) {
  const QORHolder<QORSupport> support(
      new QORSupport(static_cast<int>(_width), static_cast<int>(_height), nullptr));
  QOR3DBagRep* const bag = QOR3DBagRep::CreateRep();
  // Puts the rep where it lay when it was picked.
  bag->SetMatrix(GetMatrix());
  bag->AddChild(rep);
  _viewpoint->AddRep(bag);
  support->AddViewpoint(_viewpoint.Get(), 1);

  QORMathPoint2Df pixel;
  _viewpoint->ComputePixelFromModel(GetIntersection(), pixel, _width, _height, _mmInSupportUnit,
                                    support->GetRatioWH());
  QORPickPathList hits;
  const float size = static_cast<float>(_windowSize);
  QORPickingRender pick(*support, pixel.x, pixel.y, size, size, hits);
  list<QORViewpoint> viewpoints;
  viewpoints.AppendItem(_viewpoint);
  support->DrawWithRender(&pick, viewpoints);
  hits.SortGraphicAttributeSet(QORPickNearest);

  std::vector<int> numbers;
  for (QORPickPath* const hit : hits.GetPickPathList()) {
    hit->InitToLeafRep();
    // Only hits whose leaf is the loaded rep itself count.
    if (hit->HasSubElement() && hit->NextFatherRep() == &rep) numbers.push_back(hit->GetCurrentSubElement());
  }
  // The old index stays if it is among the hits or if nothing is hit. Otherwise the nearest wins:
  // index 7 with hits 3 and 9 becomes 3.
  if (!numbers.empty() && !std::ranges::count(numbers, GetIndex())) SetIndex(numbers[0]);

  support->RemoveViewpoint(_viewpoint.Get());
  _viewpoint->RemoveRep(bag);
  // The rep is still needed after this, so the bag lets go of it before it is destroyed.
  bag->Empty();
  bag->Destroy();
}
