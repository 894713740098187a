/*
 * Chooses from the driver's extensions and two environment variables how direct rendering is done.
 * The texture loads here answer false and leave their outputs untouched, and the vertex offset is
 * ignored.
 */
#include "drawing/l_QORVisuVIDDirectRenderer.h"

#include "System/QORGetEnv.h"
#include "drawing/QORGraphicsDriver.h"

l_QORVisuVIDDirectRenderer::l_QORVisuVIDDirectRenderer(QORDrawRender& render,
                                                       l_QORVisuVIDDirectRendererShader&)
    : _render(render) {}
l_QORVisuVIDDirectRenderer::~l_QORVisuVIDDirectRenderer() = default;

void l_QORVisuVIDDirectRenderer::Reset() {
  ResetStates();
  ResetBuffers();
}

bool l_QORVisuVIDDirectRenderer::LoadTexturePixelImageInGPU(QORTexturePixelImage*, QORTextureFilter,
                                                            unsigned&) {
  return false;
}
bool l_QORVisuVIDDirectRenderer::LoadVisuTextureInGPU(QORVisuTexture*, unsigned&) {
  return false;
}
void l_QORVisuVIDDirectRenderer::SetVerticesOffset(unsigned, int) {}

l_QORVisuVIDDirectRenderer::DirectRenderingVersion l_QORVisuVIDDirectRenderer::GetVIDDirectRendererVersion() {
  // Worked out at the first call and kept for the process, so later changes to the environment
  // have no effect. Without a driver each extension answers 0, which ends in NoDirectRendering.
  static const DirectRenderingVersion version = [] {
    const bool hasFragments = IsOpenGLExtensionPresent("GL_ARB_fragment_program");
    const bool hasVertices = IsOpenGLExtensionPresent("GL_ARB_vertex_program");
    const bool hasBuffers = IsOpenGLExtensionPresent("GL_ARB_vertex_buffer_object");
    // Tested first, so VID_VBO wins over VID_FP: with buffers present and both set, the answer is
    // VertexBuffers.
    if (QORGetEnv("VID_VBO") && hasBuffers) return VertexBuffers;
    if (QORGetEnv("VID_FP") || !hasBuffers) return NoDirectRendering;
    return hasFragments && hasVertices ? VertexBuffersAndPrograms : VertexBuffers;
  }();
  return version;
}
