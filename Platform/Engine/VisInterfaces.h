#pragma once

// Everything through which the application side and the visualization talk.
#include "Engine/QOR3DReferencePlaneProperties.h"
#include "Engine/QORIVisView.h"
#include "Engine/QORModelEvents.h"
#include "Engine/QORPathElement.h"
