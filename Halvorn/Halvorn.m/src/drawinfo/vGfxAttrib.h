#pragma once

#include <vector>

#include "System/QORHandler.h"
#include "graph/QORGraphicAttributeSet.h"

class VisMaterialApplication;
class VisRawBuffer;

// The looks that draws refer to: one record for each pool of a vDrawInformation.

struct vGfxAttribGAS {
  QORGraphicAttributeSet gas;
};

class QOR_EXPORT vGfxAttribMat {
 public:
  explicit vGfxAttribMat(const QORGraphicAttributeSet& set = {},
                         VisMaterialApplication* application = nullptr);
  vGfxAttribMat(const vGfxAttribMat& other);
  vGfxAttribMat& operator=(const vGfxAttribMat& other);
  ~vGfxAttribMat();

  void SetMaterialApplication(VisMaterialApplication* application);
  // Null without one; the other two then answer no inheritance and no layer.
  VisMaterialApplication* GetMaterial() const { return _application; }
  unsigned GetInheritance() const;
  unsigned GetLayer() const;

  QORGraphicAttributeSet gas;
  std::vector<QORHandler<VisMaterialApplication>> decals;  // of a face, the one on top first

 private:
  QORHandler<VisMaterialApplication> _application;
};

struct vGfxAttribPoint {
  QORGraphicAttributeSet gas;
  uint32_t pointType = 0;
  float pointSize = 0;
};

// Of a VisPrimitive. The buffers are borrowed.
struct vGfxAttribSGXa {
  QORGraphicAttributeSet gas;
  uint32_t pointType = 0;
  float pointSize = 0;
  uint32_t instanceCount = 0;
  VisRawBuffer* instanceBuffer = nullptr;
  uint32_t indirectDrawCount = 0;
  VisRawBuffer* indirectDrawBuffer = nullptr;
  VisRawBuffer* boneTransformationBuffer = nullptr;
  VisRawBuffer* bonePositionsBuffer = nullptr;
  uint32_t boneCount = 0;
  uint32_t boneInstanceCount = 0;
};
