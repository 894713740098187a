/*
 * Checks at compile time that QORMakeGuid parses identifiers and nulls malformed text.
 */
#include "System/QORSysTypes.h"

static_assert(QORMakeGuid("{00000000-0000-0000-C000-000000000046}").Data4[0] == 0xC0);
static_assert(QORMakeGuid("not an identifier") == GUID{});
