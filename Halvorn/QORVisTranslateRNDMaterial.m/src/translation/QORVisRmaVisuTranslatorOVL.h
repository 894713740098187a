#pragma once

#include "System/QORExport.h"
#include "System/QORSysTypes.h"

class QORPhysicalMaterialHolder;
struct QORIShaderDesc;

// Old files describe some materials by the name of a template and the values of its parameters. The host's
// catalog "<template>_UnstreamQMV_WEQ" says what they mean for a physical material; without one the built-in
// defaults hold. The trace "QORVisRmaVisuTranslatorOVL" tells every step.

// S_OK for the name of such a template, else E_FAIL.
QOR_EXPORT HRESULT IsPLMRenderingMaterial(const char* name);
// Fails only when the holder has no material.
QOR_EXPORT HRESULT Translate(const QORIShaderDesc& description, QORPhysicalMaterialHolder& holder);
