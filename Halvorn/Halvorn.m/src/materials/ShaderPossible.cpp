/*
 * Settles the shader level on the first call: 0 without a graphical API, 128 when QORSHADER is
 * set, 2 with both ARB program extensions, otherwise 0.
 */
#include "materials/ShaderPossible.h"

#include "System/QORGetEnv.h"
#include "base/QORVisBaseEnv.h"
#include "drawing/QORGraphicsDriver.h"

int ShaderPossible() {
  static const int possible = [] {
    if (QORVisBaseEnv::IsQORVisNoGraphicalAPI()) return 0;
    if (QORGetEnv("QORSHADER")) return 128;
    const bool hasPrograms = IsOpenGLExtensionPresent("GL_ARB_fragment_program") &&
                             IsOpenGLExtensionPresent("GL_ARB_vertex_program");
    return hasPrograms ? 2 : 0;
  }();
  return possible;
}
