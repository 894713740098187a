#pragma once

#include "System/QORExport.h"
#include "System/QORSysTypes.h"

class QORRep;

// Ends all below a rep that no model holds any more, and on request the rep, whose pointer then becomes null.
// What also has a parent outside of this tree only leaves the tree. E_INVALIDARG for null.
QOR_EXPORT HRESULT QORCleanRepsWithoutModel(QORRep*& rep, bool destroyRoot);
