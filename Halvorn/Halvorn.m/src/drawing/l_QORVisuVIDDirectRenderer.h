#pragma once

#include "System/QORExport.h"

class QORDrawRender;
class QORTexturePixelImage;
class QORVisuTexture;
class l_QORVisuVIDDirectRendererShader;
enum QORTextureFilter : int;

// A renderer past the display lists, which a graphics driver may give to its draw render.
class QOR_EXPORT l_QORVisuVIDDirectRenderer {
 public:
  enum DirectRenderingVersion : int {
    NoDirectRendering = 0,
    VertexBuffers = 1,
    VertexBuffersAndPrograms = 2
  };

  l_QORVisuVIDDirectRenderer(QORDrawRender& render, l_QORVisuVIDDirectRendererShader& shader);
  virtual ~l_QORVisuVIDDirectRenderer();

  QORDrawRender& GetDrawRender() const { return _render; }
  void Reset();
  virtual bool LoadTexturePixelImageInGPU(QORTexturePixelImage* image, QORTextureFilter filter, unsigned& id);
  virtual bool LoadVisuTextureInGPU(QORVisuTexture* texture, unsigned& id);
  virtual void SetVerticesOffset(unsigned buffer, int offset);

  // What the graphics device allows. With the variable VID_VBO set, buffers are used wherever there are some;
  // with VID_FP set, else nothing.
  static DirectRenderingVersion GetVIDDirectRendererVersion();

 protected:
  virtual void ResetStates() = 0;
  virtual void ResetBuffers() = 0;

 private:
  QORDrawRender& _render;
};
