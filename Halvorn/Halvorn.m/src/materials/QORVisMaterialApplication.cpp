/*
 * Gives the object model its class record, with QORVizBaseIUnknown as base.
 */
#include "materials/QORVisMaterialApplication.h"

QORImplementClass(QORVisMaterialApplication, QORVizBaseIUnknown);
