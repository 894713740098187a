/*
 * Gives a filter visitor its defaults: the visiting operations do nothing, so a derived class
 * overrides just those it wants to hear.
 */
#include "Engine/VisSGFilterVisitor.h"

VisSGFilterVisitor::~VisSGFilterVisitor() = default;

// A visitor that wants paths has to override this as well as VisitPath, since the default asks for
// the annotations themselves.
int VisSGFilterVisitor::GetVisitType() {
  return VisitFilters;
}
void VisSGFilterVisitor::VisitAnnotation(const QORVisAnnotation&) {}
void VisSGFilterVisitor::VisitPath(const QORRepPath&, const QORVisAnnotationValue&) {}
void VisSGFilterVisitor::VisitClippingPlane(const float*, const float*, unsigned, bool) {}
void VisSGFilterVisitor::VisitClippingSections() {}
void VisSGFilterVisitor::BeginClippingVolumes(const void*, unsigned, unsigned,
                                              const QORVisClippingVolumesDataComputer*) {}
void VisSGFilterVisitor::VisitClippingVolume(const QORVisClippingVolume*) {}
void VisSGFilterVisitor::EndClippingVolumes() {}
void VisSGFilterVisitor::VisitClippingCurve(int, const float*, const float*, int) {}
void VisSGFilterVisitor::VisitClippingSphere(const float*, float) {}
void VisSGFilterVisitor::SetClippingDescription(int, unsigned) {}
