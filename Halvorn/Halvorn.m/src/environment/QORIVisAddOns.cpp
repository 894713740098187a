/*
 * Ties the add-on interfaces to the ids that QORFindAddOn passes when it instantiates a component.
 */
#include "environment/QORIVisAddOns.h"

QORImplementInterface(QORIVisMoreAmbiances, "{9C255080-BB5B-4470-82D1-4B03638A99D7}");
QORImplementInterface(QORIVisRayTracerFactory, "{9C590D56-D22F-404E-B3DB-2D7C69BCBEAF}");
QORImplementInterface(QORIVisRayTracingWarningPanelFactory, "{D335D603-ED8C-4FE7-BB2B-556D00FAE0D1}");
