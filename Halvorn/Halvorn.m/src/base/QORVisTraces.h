/*
 * Declares pointers to trace objects that are defined in one place; the pointers are const, so
 * users can't redirect them.
 */
#pragma once

#include "System/QORTrace.h"

// Traces that the applications which build reps share.
extern QOR_EXPORT QORTrace* const dbgQORGviBuildRep;
extern QOR_EXPORT QORTrace* const dbgQORGviDecodeRep;
extern QOR_EXPORT QORTrace* const dbgQORGviModifyRep;
extern QOR_EXPORT QORTrace* const dbgQORVisGeomVisu;
extern QOR_EXPORT QORTrace* const dbgQORVisMaterial;
extern QOR_EXPORT QORTrace* const dbgQORVisNewProp;
extern QOR_EXPORT QORTrace* const dbgQORVisTexture;
