/*
 * Settles whether shapes use the render engine, finds the draw information for renders that
 * record, and changes the type of a rep.
 */
#include "shapes/QORShapeDrawing.h"

#include <cstring>

#include "System/QORGetEnv.h"
#include "drawinfo/vImplDrawableUtils.h"
#include "graph/QORRep.h"

namespace QORShapeDrawing {

bool UsesRenderEngine() {
  // The environment is read once, so the answer holds for the whole run.
  static const bool on = [] {
    const char* const value = QORGetEnv("QORDevForOVL");
    return !value || std::strcmp(value, "1") != 0;
  }();
  return on;
}

const vDrawInformation* FindDrawLists(QORRender& render, QORRep& rep) {
  return render.GetGPUStorageManager() && vImplDrawableUtils::AsRecorder(render) ? rep.GetDrawInformation()
                                                                                 : nullptr;
}

void SetType(QORRep& rep, QORAttributeType type) {
  QORGraphicAttributeSet attributes = rep.GetRepGAS();
  attributes.SetType(type);
  rep.SetGraphicAttributeSet(attributes);
}

}  // namespace QORShapeDrawing
