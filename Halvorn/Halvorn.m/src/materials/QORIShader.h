#pragma once

#include "System/QORExport.h"

class IVisTexturePtr;
class QORString;

// An effect that draws a material, with parameters that its file names. Graphics drivers make them, see
// QORShaderManager. Setters answer 0 for a parameter that is none or is of another type.
class QOR_EXPORT QORIShader {
 public:
  virtual ~QORIShader() = default;
  virtual QORIShader* Clone() const = 0;

  // Whether its pixels are either left out or opaque.
  virtual bool IsAlphaTestEnabled() const { return false; }

  // Loads the effect.
  virtual void SetFileName(const QORString& path) = 0;
  // -1 for an unknown name.
  virtual int GetParameterIndex(const char* name) const = 0;
  virtual int SetParameterColor(int index, float r, float g, float b, float a) = 0;
  virtual int SetParameterTexture(int index, const IVisTexturePtr& texture) = 0;
};
